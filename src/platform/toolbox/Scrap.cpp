/*
 * Hands one content in several types to the display's clipboard or drag, and reads back what this
 * or another program put there. SetScrap copies the scrap and offers the display one function for
 * each type, which converts when a program asks. These functions own the copy while Given only
 * watches it, so Given expires once the display has let go of them; that is how CurrentScrap knows
 * whether the content is still ours. For another program's content it builds a scrap of functions
 * that fetch and convert later. Without a display, Unshared owns the copy instead.
 */
#include "platform/toolbox/Scrap.h"

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <functional>
#include <map>
#include <memory>

#include "platform/display/Display.h"
#include "platform/toolbox/TextEncodingConverter.h"

namespace qz {
namespace {
constexpr char kText[] = "text/plain", kImage[] = "image/png", kURLs[] = "text/uri-list";
constexpr std::string_view kOwnTypes = "application/x-qzruntime-";  // and the letters' codes, which can be any bytes
constexpr char kNothing[] = "application/x-qzruntime-none";         // there is something, but not for other programs
constexpr OSType kWideText = "utxt"_type, kPlainText = "TEXT"_type;
constexpr uint32_t kMacRoman = 0, kUTF16 = 0x100, kUTF8 = 0x08000100;

std::string TypeName(OSType flavor) {
  // Room for eight digits and the closing zero: a type of 1 is written as 00000001.
  char code[9];
  snprintf(code, sizeof code, "%08x", flavor);
  return std::string(kOwnTypes) + code;
}
OSType FlavorOf(const std::string& type) {  // 0: it is another program's
  OSType flavor = 0;
  // from_chars leaves flavor at 0 where no hexadecimal digit follows, so kNothing, whose ending
  // begins with n, yields no type.
  if (type.starts_with(kOwnTypes))
    std::from_chars(type.data() + kOwnTypes.size(), type.data() + type.size(), flavor, 16);
  return flavor;
}

std::string Convert(std::string_view text, uint32_t from, uint32_t to) {
  // LongestConversion gives the room, then the text is cut to the bytes written. A failed
  // conversion leaves an empty text.
  std::string converted(LongestConversion(text.size(), from, to), '\0');
  converted.resize(ConvertText(text, from, to, converted.data(), converted.size()).value_or(0));
  return converted;
}

std::string WithLineEnds(std::string text, char end) {  // CR and LF together are one
  size_t length = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] == '\r' && i + 1 < text.size() && text[i + 1] == '\n') ++i;
    // The write position is never ahead of the read position, so the text can be rewritten in
    // place: "a\r\nb" shrinks from four bytes to three.
    text[length++] = text[i] == '\r' || text[i] == '\n' ? end : text[i];
  }
  text.resize(length);
  return text;
}

std::string ToPNG(const std::string& picture) {
  return pictureConversions.toPNG ? pictureConversions.toPNG(picture) : "";
}
std::string FromPNG(const std::string& image) {
  return pictureConversions.fromPNG ? pictureConversions.fromPNG(image) : "";
}

// Whether a type also goes out under its own code. kFileURLs doesn't, as SetScrap offers it as
// text/uri-list.
bool Leaves(const Scrap::Flavor& flavor) {
  return flavor.reach == Reach::kEverywhere && flavor.type != "hfs "_type && flavor.type != "MTv2"_type &&
         flavor.type != kFileURLs;
}

// What this program has given last. The display has it until another program gives something.
std::weak_ptr<const Scrap>& Given(Exchange which) {
  static auto& scraps = *new std::map<Exchange, std::weak_ptr<const Scrap>>;
  return scraps[which];
}
// The same, as long as there is no X server that would have it.
std::shared_ptr<const Scrap>& Unshared(Exchange which) {
  static auto& scraps = *new std::map<Exchange, std::shared_ptr<const Scrap>>;
  return scraps[which];
}
std::shared_ptr<const Scrap> OwnScrap(Exchange which) {  // null: what is there comes from another program
  if (!Given(which).expired())
    if (Display* display = FindDisplay()) {
      Unshared(which) = nullptr;
      display->ClipboardTypes(which);  // which hears of other programs first
    }
  // Locked after ClipboardTypes: if that call made the display drop our functions, the last
  // reference went with them and this is null.
  return Given(which).lock();
}
}  // namespace

const Scrap::Flavor* Scrap::Find(OSType flavor) const {
  const auto found = std::ranges::find(flavors_, flavor, &Flavor::type);
  return found == flavors_.end() ? nullptr : &*found;
}
void Scrap::Put(OSType flavor, OfferedBytes data, Reach reach) {
  // The new entry goes to the end, so a replaced type changes its place, and pointers from an
  // earlier Find no longer hold.
  std::erase_if(flavors_, [&](const Flavor& each) { return each.type == flavor; });
  flavors_.push_back({flavor, std::move(data), reach});
}
bool Scrap::Has(OSType flavor) const { return Find(flavor); }
bool Scrap::HasContent(OSType flavor) const { return Has(flavor) && !Find(flavor)->data.IsEmpty(); }
std::string Scrap::Get(OSType flavor) const { return Has(flavor) ? Find(flavor)->data() : ""; }

void SetScrap(const Scrap& scrap, Exchange which) {
  const auto kept = std::make_shared<const Scrap>(scrap);
  ClipboardData data;
  auto offer = [&](const std::string& type, OSType flavor, auto convert) {
    // The reach is checked now, the conversion runs later. The function shares kept, so the
    // caller's scrap may be gone by then.
    if (const Scrap::Flavor* its = scrap.Find(flavor); its && its->reach == Reach::kEverywhere)
      data.emplace_back(type, [kept, flavor, convert] { return convert(kept->Get(flavor)); });
  };
  const OSType text = scrap.Has(kWideText) ? kWideText : kPlainText;
  offer(kText, text, [encoding = text == kWideText ? kUTF16 : kMacRoman](const std::string& bytes) {
    return WithLineEnds(Convert(bytes, encoding, kUTF8), '\n');
  });
  offer(kImage, "PICT"_type, ToPNG);
  offer(kURLs, kFileURLs, std::identity());
  for (const Scrap::Flavor& each : scrap.All())
    if (Leaves(each)) offer(TypeName(each.type), each.type, std::identity());
  // The function returns nothing but still holds kept. Without it a scrap whose types all stay
  // here would expire when SetScrap returns, and CurrentScrap would not find it.
  if (data.empty() && !scrap.All().empty()) data.emplace_back(kNothing, [kept] { return std::string(); });
  Given(which) = kept;
  Display* display = FindDisplay();
  // Without a display the functions in data die with this call, so this reference alone keeps the
  // scrap alive.
  Unshared(which) = display ? nullptr : kept;
  if (display) display->SetClipboard(std::move(data), which);
}

Scrap CurrentScrap(Exchange which) {
  if (const std::shared_ptr<const Scrap> own = OwnScrap(which)) return *own;
  Display* display = FindDisplay();
  if (!display) return {};
  Scrap scrap;
  const std::vector<std::string> types = display->ClipboardTypes(which);
  auto take = [&](const std::string& type, OSType flavor, auto convert) {
    // A type already taken stays, so the exact bytes from a program like this one win over the
    // conversions tried after them.
    if (scrap.Has(flavor) || std::ranges::find(types, type) == types.end()) return;
    // Fetched at the time of Get, not now; a fetch without a result hands convert an empty text.
    scrap.Put(flavor, [which, type, convert] { return convert(TheDisplay().Clipboard(type, which).value_or("")); });
  };
  for (const std::string& type : types)
    if (const OSType flavor = FlavorOf(type)) take(type, flavor, std::identity());
  // Where a program like this one has only one of the two, that tells how the text was meant.
  const bool hasText = scrap.Has(kWideText) || scrap.Has(kPlainText);
  // Foreign text/plain becomes both utxt and TEXT. hasText is settled before the loop, because the
  // first round adds utxt and would otherwise end it.
  for (OSType flavor : {kWideText, kPlainText}) {
    if (hasText) break;
    take(kText, flavor, [encoding = flavor == kWideText ? kUTF16 : kMacRoman](std::string bytes) {
      return Convert(WithLineEnds(std::move(bytes), '\r'), kUTF8, encoding);
    });
  }
  take(kImage, "PICT"_type, FromPNG);
  take(kURLs, kFileURLs, std::identity());
  return scrap;
}

void AddToScrap(const Scrap& added) {
  const std::shared_ptr<const Scrap> own = OwnScrap(Exchange::kClipboard);
  // Another program's content is not merged: the scrap then begins empty and replaces it.
  Scrap scrap = own ? *own : Scrap();
  for (const Scrap::Flavor& each : added.All()) scrap.Put(each.type, each.data, each.reach);
  SetScrap(scrap);
}

void PutScrapFlavor(OSType flavor, std::string_view data) {
  Scrap added;
  added.Put(flavor, std::string(data));
  AddToScrap(added);
}

void KeepScrap() {
  if (OpenedDisplay()) OpenedDisplay()->KeepClipboard();
}

bool DragToOthers(Point mouse) { return TheDisplay().DragOver(mouse.h, mouse.v); }
void EndDragToOthers(bool drops) { TheDisplay().EndDrag(drops); }
void AnswerDrag(bool takesIt, bool hasDropped) { TheDisplay().AnswerDrag(takesIt, hasDropped); }
}  // namespace qz
