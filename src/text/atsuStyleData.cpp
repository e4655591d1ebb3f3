// Unicode text with flattened style runs into text in the encodings of its fonts with a style scrap, and back.
#include <algorithm>
#include <unordered_map>

#include "platform/toolbox/Fonts.h"
#include "platform/toolbox/QuickDrawText.h"
#include "platform/toolbox/TextEncodingConverter.h"
#include "qzruntime/text/atsuText.h"
#include "strings/KOVAstring.h"
#include "text/StyleData.h"

// Converts UTF-16 text with style runs into bytes of several script encodings with a style scrap,
// and back; a handle is a plain container of bytes that both directions read and fill. On the way
// out, the letters of a run are composed and encoded one at a time, and a scrap entry begins with
// each run that has text and wherever the script changes. On the way back, the font of an entry
// tells the encoding of its bytes. Text and scrap therefore agree only while an entry's font
// belongs to the script its text was encoded in, which EntryFor sees to.
struct atsuHandle {
  std::string bytes;
};

namespace qz {
namespace {
constexpr size_t kMostBytes = 32000, kMostEntries = 1600;

// A script's encoding, which is also its number, and the font that plain text in it gets. The order is that in which a
// character looks for its script: the East Asian ones have letters of others too.
constexpr struct {
  uint32_t encoding;
  // Null makes EntryFor use the application font.
  const char* font;
} kScripts[] = {{0, nullptr},       {29, "Geneva CE"},     {7, "Geneva CY"}, {6, "Geneva GR"},
                {4, "Geeza Pro"},   {5, "Arial Hebrew"},   {21, "Thonburi"}, {1, "Osaka"},
                {3, "AppleGothic"}, {2, "Apple LiGothic"}, {25, "STHeiti"}};

// Characters as bytes of a script.
class Encoder {
 public:
  // Stays with the script while that has the character, and takes one that is only similar where no script has it. What
  // isn't even that becomes "?".
  std::string_view Encode(std::u16string_view character, size_t& script) {
    // The first round takes exact matches alone, the second whatever has a similar character. In
    // both, the current script goes first: a Latin letter amid Japanese text stays in the Japanese
    // encoding, which has it, and starts no new entry.
    for (const bool isExact : {true, false}) {
      if (const Bytes& found = Find(character, script); found.length && found.isExact >= isExact) return found.Text();
      for (size_t other = 0; other < std::size(kScripts); ++other) {
        const Bytes& found = Find(character, other);
        if (!found.length || found.isExact < isExact) continue;
        script = other;
        return found.Text();
      }
    }
    return "?";
  }

 private:
  struct Bytes {
    char bytes[8];
    size_t length = 0;  // 0: the script lacks the character
    bool isExact = false;
    std::string_view Text() const { return {bytes, length}; }
  };

  // Remembers failures too: a new entry starts with length 0, which stays if the function returns
  // early. The reference and the text in it hold as long as the encoder, since a growing
  // unordered_map doesn't move its elements.
  const Bytes& Find(std::u16string_view character, size_t script) {
    auto [known, isNew] = known_[script].try_emplace(std::u16string(character));
    Bytes& found = known->second;
    if (!isNew) return found;
    const uint32_t encoding = kScripts[script].encoding;
    constexpr char kLost = 1;
    const std::string_view units(reinterpret_cast<const char*>(character.data()), character.size() * 2);
    const auto length = ConvertText(units, kHostUTF16, encoding, found.bytes, sizeof found.bytes, kLost);
    // The marker at the front means that the encoding lacks the character, unless the character is
    // U+0001 itself.
    const bool isLost = found.bytes[0] == kLost && character[0] != kLost;
    if (!length || *length > sizeof found.bytes || isLost) return found;
    found.length = *length;
    // Only a round trip tells an exact match from a similar one: the bytes must turn back into the
    // same units.
    char back[8];
    const auto size = ConvertText(found.Text(), encoding, kHostUTF16, back, sizeof back);
    found.isExact = size && *size <= sizeof back && std::string_view(back, *size) == units;
    return found;
  }

  // Indexed by the position in kScripts, not by the encoding.
  std::unordered_map<std::u16string, Bytes> known_[std::size(kScripts)];
};

// The other encodings have no accents that stand alone.
std::u16string WithWholeLetters(std::u16string_view text) {
  auto isAccent = [](char16_t unit) {
    return (unit >= 0x0300 && unit < 0x0370) || unit == 0x3099 || unit == 0x309A ||  // Latin, Greek, Cyrillic; kana
           (unit >= 0x1160 && unit < 0x1200);                                        // the rest of a Korean syllable
  };
  std::u16string letters;
  for (size_t at = 0, end; at < text.size(); at = end) {
    // Gathers a unit with the accents after it, so that e and U+0301 go to ComposeText together
    // and come back as one letter. Units without accents are copied as they are.
    end = at + 1;
    while (end < text.size() && isAccent(text[end])) ++end;
    if (end == at + 1)
      letters += text[at];
    else
      letters += ComposeText(text.substr(at, end - at));
  }
  return letters;
}

std::string Converted(std::string_view text, uint32_t from, uint32_t to) {
  // The first call has no room and just measures. If the conversion fails, the result is empty.
  std::string converted(ConvertText(text, from, to, nullptr, 0).value_or(0), 0);
  ConvertText(text, from, to, converted.data(), converted.size());
  return converted;
}

StyleScrapEntry EntryFor(TextStyle style, size_t script, size_t start) {
  // The application font counts as belonging to no script, so it gives way to the script's own
  // font where there is one.
  const bool isOfScript = style.font != kApplicationFont && FontToScript(style.font) == kScripts[script].encoding;
  if (!isOfScript) style.font = kScripts[script].font ? GetFNum(kScripts[script].font) : int16_t{kApplicationFont};
  StyleScrapEntry entry{.start = static_cast<int32_t>(start), .style = style};
  // GetFontInfo measures the font of the current port, so that is switched for a moment and then
  // put back.
  const PortText before = GetPortText();
  TextFont(style.font);
  TextSize(ToCoordinate(style.size >> 16));
  const FontInfo heights = GetFontInfo();
  SetPortText(before);
  entry.height = static_cast<int16_t>(heights.ascent + heights.descent + heights.leading);
  entry.ascent = heights.ascent;
  return entry;
}
}  // namespace

// Without bytes to copy, the handle gets size zero bytes.
QZ_EXPORT atsuHandle* atsuNewHandle(const void* bytes, uint32_t size) {
  return new atsuHandle{bytes ? std::string(static_cast<const char*>(bytes), size) : std::string(size, 0)};
}
QZ_EXPORT void atsuDisposeHandle(atsuHandle* handle) { delete handle; }
QZ_EXPORT uint32_t atsuGetHandleSize(atsuHandle* handle) {
  return handle ? static_cast<uint32_t>(handle->bytes.size()) : 0;
}
QZ_EXPORT void* atsuGetHandleBytes(atsuHandle* handle) { return handle ? handle->bytes.data() : nullptr; }

QZ_EXPORT int32_t ATSUConvertToTEStyledText(atsuHandle* unicodeText, atsuHandle* styleRuns, atsuHandle* text,
                                            atsuHandle* scrap) {
  if (!unicodeText || !text) return kATSUParameterError;
  if (!scrap) {
    text->bytes = Converted(unicodeText->bytes, kHostUTF16, kUTF8);
    return 0;
  }
  const std::u16string units(reinterpret_cast<const char16_t*>(unicodeText->bytes.data()),
                             unicodeText->bytes.size() / 2);
  std::vector<FlatStyleRun> runs;
  uint32_t styled = 0;
  if (styleRuns) runs = UnflattenStyleRuns(styleRuns->bytes, static_cast<uint32_t>(units.size()));
  for (const FlatStyleRun& run : runs) styled += run.length;
  // What the runs leave uncovered gets the application font. Ten units with runs of 4 and 3 get a
  // last run of 3.
  if (styled < units.size()) runs.push_back({static_cast<uint32_t>(units.size()) - styled, {.font = kApplicationFont}});

  Encoder encoder;
  std::string bytes;
  std::vector<StyleScrapEntry> entries;
  auto convert = [&] {
    size_t script = 0, start = 0;
    for (const FlatStyleRun& run : runs) {
      // Composed run by run, so an accent that starts a run doesn't join the letter before it.
      // Composing can shorten the part, so start moves on by the run's own length.
      const std::u16string part = WithWholeLetters(std::u16string_view(units).substr(start, run.length));
      start += run.length;
      for (size_t at = 0, length; at < part.size(); at += length) {
        // For the last unit this reads the string's closing zero, which is no second half.
        length = IsFirstHalf(part[at]) && IsSecondHalf(part[at + 1]) ? 2 : 1;
        const size_t before = script;
        const std::string_view added = encoder.Encode(std::u16string_view(part).substr(at, length), script);
        const bool isNew = at == 0 || script != before;
        // Checked before either is added to, so text and scrap still fit each other when a limit
        // ends the conversion; the caller gets that beginning along with kATSUTextTooLong.
        if (bytes.size() + added.size() > kMostBytes || entries.size() + isNew > kMostEntries) return false;
        if (isNew) entries.push_back(EntryFor(run.style, script, bytes.size()));
        bytes += added;
      }
    }
    return true;
  };
  const bool isWhole = convert();
  text->bytes = std::move(bytes);
  scrap->bytes = WriteStyleScrap(entries);
  return isWhole ? 0 : int32_t{kATSUTextTooLong};
}

QZ_EXPORT int32_t ATSUConvertFromTEStyledText(atsuHandle* text, atsuHandle* scrap, atsuHandle* unicodeText,
                                              atsuHandle* styleRuns) {
  if (!text || !unicodeText) return kATSUParameterError;
  const std::vector<StyleScrapEntry> entries = scrap ? ReadStyleScrap(scrap->bytes) : std::vector<StyleScrapEntry>();
  if (entries.empty() && !styleRuns) return kATSUParameterError;
  const std::string_view source = text->bytes;
  std::string units;
  std::vector<FlatStyleRun> runs;
  auto add = [&](std::string_view part, uint32_t encoding, const TextStyle& style) {
    const std::string added = Converted(part, encoding, kHostUTF16);
    // Run lengths count UTF-16 units, not bytes of the source.
    runs.push_back({static_cast<uint32_t>(added.size() / 2), style});
    units += added;
  };
  if (entries.empty()) add(source, kUTF8, {.font = kApplicationFont});
  for (size_t i = 0; i < entries.size(); ++i) {
    // An entry reaches from its start to that of the next. The first begins at 0 whatever it says
    // and the last takes the rest: ten bytes with starts 0 and 4 give bytes 0 to 3 and 4 to 9.
    // Starts beyond the text are pulled back to its end.
    auto place = [&](size_t entry) {
      return std::min<size_t>(static_cast<size_t>(entries[entry].start), source.size());
    };
    const size_t start = i ? place(i) : 0, end = i + 1 < entries.size() ? place(i + 1) : source.size();
    add(source.substr(start, end - start), FontToScript(entries[i].style.font), entries[i].style);
  }
  unicodeText->bytes = std::move(units);
  if (styleRuns) styleRuns->bytes = FlattenStyleRuns(runs);
  return 0;
}
}  // namespace qz
