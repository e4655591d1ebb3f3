#include <algorithm>
#include <cstring>
#include <optional>

#include "platform/ownmemory.h"
#include "platform/toolbox/Fonts.h"
#include "platform/toolbox/Script.h"
#include "platform/toolbox/TextEncodingConverter.h"
#include "strings/TextEncodingUtil.h"
#include "text/AtsuEdit.h"
#include "text/TextUnits.h"

namespace qz {
size_t CountCharacters(std::u16string_view units) {
  size_t count = units.size();
  for (size_t i = 1; i < units.size(); ++i) count -= IsSecondHalf(units[i]) && IsFirstHalf(units[i - 1]);
  return count;
}

size_t FindParagraphMark(std::u16string_view text, size_t from) {
  using EightUnits = uint16_t __attribute__((vector_size(16)));
  for (; from + 8 <= text.size(); from += 8) {
    EightUnits units;
    memcpy(&units, text.data() + from, sizeof units);
    const auto marks = (units == '\r') | (units == '\n');
    uint64_t halves[2];
    memcpy(halves, &marks, sizeof halves);
    if (halves[0] | halves[1]) break;
  }
  while (from < text.size() && text[from] != '\r' && text[from] != '\n') ++from;
  return from;
}

// ---- In ----

TextUnits ConvertStringToUnicode(std::string_view bytes, uint32_t encoding) {
  if (!CanConvertText(encoding, kHostUTF16)) encoding = kUTF16;
  if (encoding == kUTF16) bytes.remove_suffix(bytes.size() % 2);
  const size_t room = LongestConversion(bytes.size(), encoding, kHostUTF16) / 2;
  const auto units = std::make_shared_for_overwrite<char16_t[]>(std::max<size_t>(room, 1));
  UseLargePages(units.get(), room * sizeof(char16_t));
  const std::optional<size_t> length =
      ConvertText(bytes, encoding, kHostUTF16, reinterpret_cast<char*>(units.get()), room * sizeof(char16_t));
  TextUnits text(std::u16string_view(units.get(), length.value_or(0) / sizeof(char16_t)));
  text.owner = units;
  return text;
}

TextUnits AtsuEdit::ToUnits(const string& text) {
  if (text.Encoding() == kUTF8) return ConvertStringToUnicode(text.GetUTF8String().Bytes(), kUTF8);
  uint32_t encoding = EncodingToRead(text);
  if (!IsTelling(text.Encoding()) && encoding == GetSystemEncoding()) {  // an old text, perhaps in the font's script
    UpdateSelTextEncoding();
    if (!IsUnicodeBase(GetTextEncodingBase(inputEncoding_))) encoding = inputEncoding_;
  }
  return ConvertStringToUnicode(text.Bytes(), encoding);
}

void AtsuEdit::InsertString(const string& text) {
  if (!text.empty()) InsertUnicodeText(ToUnits(text));
}

// ---- Out ----

string ConvertUnicodeToString(std::u16string_view units, uint32_t encoding) {
  const std::string_view bytes(reinterpret_cast<const char*>(units.data()), units.size() * 2);
  const uint32_t to = CanConvertText(kHostUTF16, encoding) ? encoding : kUTF16;
  const std::optional<size_t> length = ConvertText(bytes, kHostUTF16, to, nullptr, 0);
  string text;
  if (char* buffer = text.AllocateBuffer(length.value_or(0))) {
    ConvertText(bytes, kHostUTF16, to, buffer, *length);
    text.Label(encoding);
  }
  return text;
}

string AtsuEdit::GetTextString(int32_t start, int32_t end, uint32_t encoding) const {
  const auto length = static_cast<int64_t>(GetTextLength());
  if (encoding == kUnknownEncoding) encoding = textEncoding_;
  const int64_t from = std::max(start, 0), to = end < 0 ? length : std::min<int64_t>(end, length);
  if (from >= to) return {};
  return ConvertUnicodeToString(GetUnicodeText(static_cast<uint32_t>(from), static_cast<uint32_t>(to - from)),
                                encoding);
}

string AtsuEdit::GetAsciiText(uint32_t start, uint32_t count) const {
  return ConvertUnicodeToString(GetUnicodeText(start, count), textEncoding_);
}

// ---- Following the font ----

namespace {
std::optional<uint32_t> EncodingOfFont(const string& name) {
  auto is = [&](const char* role) { return name.Compare(role) == 0; };
  if (is("System.UTF8") || is("SmallSystem.UTF8")) return kUTF8;
  if (is("System.UTF16") || is("SmallSystem.UTF16")) return kUTF16;
  if (is("System") || is("SmallSystem")) return GetApplicationTextEncoding();
  const uint32_t encoding = FontNameToEncoding(name.GetUTF8String().Bytes());
  if (encoding == kUnknownEncoding) return {};
  return encoding;
}
}  // namespace

void AtsuEdit::FollowFont(const string& name, int32_t start, int32_t end) {
  auto covers = [&](uint32_t from, uint32_t to) {
    return start <= static_cast<int64_t>(from) && (end < 0 || end >= static_cast<int64_t>(to));
  };
  const bool isWhole = covers(0, GetTextLength());
  if (!isWhole && !covers(selStart_, selEnd_)) return;
  const std::optional<uint32_t> encoding = EncodingOfFont(name);
  if (!encoding) return;
  inputEncoding_ = *encoding;
  if (isWhole) textEncoding_ = *encoding;
}

void AtsuEdit::UpdateSelTextEncoding() {
  inputEncoding_ = textEncoding_;
  if (GetTextLength() == 0) return;
  const string name = GetFont(static_cast<int32_t>(selStart_), static_cast<int32_t>(selEnd_));
  if (!name.empty()) inputEncoding_ = EncodingOfFont(name).value_or(textEncoding_);
}
}  // namespace qz
