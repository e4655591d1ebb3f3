#include "platform/toolbox/Scrap.h"

#include <algorithm>
#include <charconv>
#include <cstdio>

#include "platform/display/Display.h"
#include "platform/toolbox/TextEncodingConverter.h"

namespace qz {
namespace {
constexpr char kText[] = "text/plain";
constexpr std::string_view kOwnTypes = "application/x-qzruntime-";  // and the letters' codes, which can be any bytes
constexpr OSType kWideText = "utxt"_type, kPlainText = "TEXT"_type;
constexpr uint32_t kMacRoman = 0, kUTF16 = 0x100, kUTF8 = 0x08000100;

std::string TypeName(OSType flavor) {
  char code[9];
  snprintf(code, sizeof code, "%08x", flavor);
  return std::string(kOwnTypes) + code;
}
OSType FlavorOf(const std::string& type) {  // 0: it is another program's
  OSType flavor = 0;
  if (type.starts_with(kOwnTypes))
    std::from_chars(type.data() + kOwnTypes.size(), type.data() + type.size(), flavor, 16);
  return flavor;
}

std::string Convert(std::string_view text, uint32_t from, uint32_t to) {
  std::string converted(LongestConversion(text.size(), from, to), '\0');
  converted.resize(ConvertText(text, from, to, converted.data(), converted.size()).value_or(0));
  return converted;
}

std::string WithLineEnds(std::string text, char end) {  // CR and LF together are one
  size_t length = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] == '\r' && i + 1 < text.size() && text[i + 1] == '\n') ++i;
    text[length++] = text[i] == '\r' || text[i] == '\n' ? end : text[i];
  }
  text.resize(length);
  return text;
}

// What this program has copied last. The display has it until another program copies something.
std::weak_ptr<const Scrap>& Copied() {
  static auto& scrap = *new std::weak_ptr<const Scrap>;
  return scrap;
}
}  // namespace

void Scrap::Put(OSType flavor, OfferedBytes data) {
  std::erase_if(flavors_, [&](const auto& each) { return each.first == flavor; });
  flavors_.emplace_back(flavor, std::move(data));
}
bool Scrap::Has(OSType flavor) const {
  return std::ranges::any_of(flavors_, [&](const auto& each) { return each.first == flavor; });
}
std::string Scrap::Get(OSType flavor) const {
  const auto found = std::ranges::find_if(flavors_, [&](const auto& each) { return each.first == flavor; });
  return found == flavors_.end() ? "" : found->second();
}

void SetScrap(const Scrap& scrap, Exchange which) {
  const auto kept = std::make_shared<const Scrap>(scrap);
  ClipboardData data;
  for (OSType flavor : {kWideText, kPlainText}) {
    if (!data.empty() || !scrap.Has(flavor)) continue;
    data.emplace_back(kText, [kept, flavor] {
      return WithLineEnds(Convert(kept->Get(flavor), flavor == kWideText ? kUTF16 : kMacRoman, kUTF8), '\n');
    });
  }
  for (auto& [flavor, bytes] : scrap.All())
    data.emplace_back(TypeName(flavor), [kept, flavor] { return kept->Get(flavor); });
  if (which == Exchange::kClipboard) Copied() = kept;
  TheDisplay().SetClipboard(std::move(data), which);
}

Scrap CurrentScrap(Exchange which) {
  Scrap scrap;
  const std::vector<std::string> types = TheDisplay().ClipboardTypes(which);
  auto get = [which](const std::string& type) { return TheDisplay().Clipboard(type, which).value_or(""); };
  for (const std::string& type : types)
    if (const OSType flavor = FlavorOf(type)) scrap.Put(flavor, [get, type] { return get(type); });
  // Where a program like this one has only one of the two, that tells how the text was meant.
  if (scrap.Has(kWideText) || scrap.Has(kPlainText) || std::ranges::find(types, kText) == types.end()) return scrap;
  for (OSType flavor : {kWideText, kPlainText}) {
    scrap.Put(flavor, [get, flavor] {
      return Convert(WithLineEnds(get(kText), '\r'), kUTF8, flavor == kWideText ? kUTF16 : kMacRoman);
    });
  }
  return scrap;
}

void PutScrapFlavor(OSType flavor, std::string_view data) {
  if (!Copied().expired()) TheDisplay().ClipboardTypes();  // which hears of other programs first
  const std::shared_ptr<const Scrap> ours = Copied().lock();
  Scrap scrap = ours ? *ours : Scrap();
  scrap.Put(flavor, std::string(data));
  SetScrap(scrap);
}
}  // namespace qz
