#include "platform/toolbox/Scrap.h"

#include <algorithm>
#include <cstdio>

#include "platform/display/Display.h"
#include "platform/toolbox/TextEncodingConverter.h"

namespace qz {
namespace {
constexpr char kText[] = "text/plain";
constexpr OSType kWideText = "utxt"_type, kPlainText = "TEXT"_type;
constexpr uint32_t kMacRoman = 0, kUTF16 = 0x100, kUTF8 = 0x08000100;

std::string TypeName(OSType flavor) {  // for the system; the letters can be any bytes
  char name[48];
  snprintf(name, sizeof name, "application/x-qzruntime-%08x", flavor);
  return name;
}

ClipboardData& Content() {  // what this program has put there since it was cleared
  static auto& content = *new ClipboardData;
  return content;
}
bool Has(const std::string& type) {
  return std::ranges::any_of(Content(), [&](const auto& each) { return each.first == type; });
}
void Put(const std::string& type, std::string data) {
  std::erase_if(Content(), [&](const auto& each) { return each.first == type; });
  Content().emplace_back(type, std::move(data));
}

bool IsOurs() {
  const std::vector<std::string> types = TheDisplay().ClipboardTypes();
  return std::ranges::all_of(Content(),
                             [&](const auto& each) { return std::ranges::find(types, each.first) != types.end(); });
}

// Of what is on the clipboard now; empty: nothing does.
std::string TypeThatHolds(OSType flavor) {
  const std::vector<std::string> types = TheDisplay().ClipboardTypes();
  auto has = [&](const std::string& type) { return std::ranges::find(types, type) != types.end(); };
  if (has(TypeName(flavor))) return TypeName(flavor);
  // Where a program like this one has only the other of the two, that tells how the text was meant.
  const bool isText = flavor == kWideText || flavor == kPlainText;
  return isText && has(kText) && !has(TypeName(kWideText)) && !has(TypeName(kPlainText)) ? kText : "";
}

std::string Convert(std::string_view text, uint32_t from, uint32_t to) {
  std::string converted(LongestConversion(text.size(), from, to), '\0');
  converted.resize(ConvertText(text, from, to, converted.data(), converted.size()).value_or(0));
  return converted;
}

std::string WithLineFeeds(const std::string& text) {
  std::string lines;
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] == '\r' && i + 1 < text.size() && text[i + 1] == '\n') continue;
    lines += text[i] == '\r' ? '\n' : text[i];
  }
  return lines;
}
}  // namespace

void ClearCurrentScrap() {
  Content().clear();
  TheDisplay().SetClipboard({});
}

void PutScrapFlavor(OSType flavor, std::string_view data) {
  if (!IsOurs()) Content().clear();
  const bool isWide = flavor == kWideText;
  if (isWide || (flavor == kPlainText && !Has(TypeName(kWideText))))
    Put(kText, WithLineFeeds(Convert(data, isWide ? kUTF16 : kMacRoman, kUTF8)));
  Put(TypeName(flavor), std::string(data));
  TheDisplay().SetClipboard(Content());
}

bool HasScrapFlavor(OSType flavor) { return !TypeThatHolds(flavor).empty(); }

std::optional<std::string> GetScrapFlavorData(OSType flavor) {
  const std::string type = TypeThatHolds(flavor);
  if (type.empty()) return std::nullopt;
  std::optional<std::string> data = TheDisplay().Clipboard(type);
  if (!data || type != kText) return data;
  return Convert(*data, kUTF8, flavor == kWideText ? kUTF16 : kMacRoman);
}
}  // namespace qz
