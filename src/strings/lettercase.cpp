/*
 * Changes the case of texts and trims white space without leaving the encoding of the text. Change
 * chooses by label between functions for UTF-8, for UTF-16 and for a script; encodings that fit
 * none of them go through UTF-16 and back. For trimming, SpaceSize recognizes one space at a time,
 * two functions walk with it from either end, and TrimWhitespace cuts at what they find. The
 * exports at the end wrap all this for callers that hold bare storage.
 */
#include "strings/lettercase.h"

#include <algorithm>

#include "platform/toolbox/Script.h"
#include "platform/toolbox/TextEncodingConverter.h"
#include "qzruntime/strings/basicstr.h"
#include "strings/TextEncodingUtil.h"
#include "strings/TextKind.h"
#include "strings/characters.h"
#include "strings/unicode.h"

namespace qz {
namespace {
// The first two make a new text, as another case may take another number of bytes. The last works
// in place and so can't change the length.
struct Case {
  string (*ofUTF8)(std::string_view text);
  string (*ofUCS2)(std::string_view text);
  void (*ofScript)(char* text, size_t length, uint32_t encoding);
};

string Change(const string& text, const Case& wanted) {
  uint32_t encoding = text.Encoding();
  if (encoding == kUTF16) return wanted.ofUCS2(text.Bytes());
  if (NeedsUTF16(encoding))
    return ChangeAsUTF16(text, [&](const string& units) { return wanted.ofUCS2(units.Bytes()); });
  // `read` only decides how the bytes are understood; the result still gets the label in
  // `encoding`.
  const uint32_t read = encoding == kUnknownEncoding ? EncodingToRead(text) : encoding;
  // What isn't ASCII in a text of that label is mostly UTF-8, and left alone otherwise.
  if (read == kUTF8 || read == kASCII || ContainsOnlyLowBytes(text.CString(), text.Length())) {
    // Low bytes mean the same here, so a Mac Roman text of plain ASCII comes this way too and
    // needs its own label put back.
    string result = wanted.ofUTF8(text.Bytes());
    result.Label(encoding);
    return result;
  }
  string result(text.Bytes(), encoding);
  // Without memory for the copy `result` is empty though `text` isn't, and then there is no
  // character 0 to point at.
  if (!result.empty()) wanted.ofScript(&result.MutableChar(0), result.Length(), read);
  return result;
}

size_t CharacterSize(std::string_view text, uint32_t encoding) {  // of a script; only the text may end earlier
  return IsCharDBCS(static_cast<uint8_t>(text[0]), encoding) ? 2 : 1;
}

// The size of the white-space character that a text begins with; 0 when there is none.
size_t SpaceSize(std::string_view text, uint32_t encoding) {
  if (text.empty()) return 0;
  // A single last byte is no UTF-16 unit and never a space.
  if (encoding == kUTF16) return text.size() > 1 && IsUnicodeSpace(UTF16Units(text)[0]) ? 2 : 0;
  if (!(text[0] & 0x80)) return IsUnicodeSpace(text[0]);
  if (encoding == kASCII || encoding == kUnknownEncoding) return 0;
  std::string_view rest = text;
  // Decoding moves `rest` on, so the difference of the sizes is what the character took: 3 for
  // U+3000.
  if (encoding == kUTF8) return IsUnicodeSpace(UTF8DecodeAndAdvance(rest)) ? text.size() - rest.size() : 0;
  text = text.substr(0, CharacterSize(text, encoding));
  return CharacterType(text, encoding).blank ? text.size() : 0;
}
}  // namespace

// The functions have to stand in the order of Case. The first two have the same type, so the
// compiler wouldn't notice a swap.
string Uppercase(const string& text) { return Change(text, {UTF8ToUpper, UCS2ToUpper, UppercaseText}); }
string Lowercase(const string& text) { return Change(text, {UTF8ToLower, UCS2ToLower, LowercaseText}); }
string Titlecase(const string& text) { return Change(text, {UTF8Capitalize, UCS2Capitalize, TitlecaseText}); }

size_t leadingWhitespaceBytes(const string& text) {
  size_t start = 0;
  while (size_t size = SpaceSize(text.Bytes().substr(start), text.Encoding())) start += size;
  return start;
}

size_t trailingWhitespaceStart(const string& text) {
  std::string_view bytes = text.Bytes();
  uint32_t encoding = text.Encoding();
  if (encoding != kUnknownEncoding && KindOf(encoding) == TextKind::kDoubleByte) {
    // Only a walk from the first byte finds its characters.
    size_t end = 0;
    for (size_t i = 0; i < bytes.size();) {
      size_t space = SpaceSize(bytes.substr(i), encoding);
      i += space ? space : CharacterSize(bytes.substr(i), encoding);
      // Moves only behind what isn't space, so spaces between words stay and those at the end fall
      // away.
      if (!space) end = i;
    }
    // A last byte that begins a character counts as two: " \x83" gives 1 + 2 = 3 for a text of 2
    // bytes.
    return std::min(end, bytes.size());
  }
  size_t unit = encoding == kUTF16 ? 2 : 1, end = bytes.size();
  // UTF-16 of odd length ends in half a unit, which isn't space, so nothing is trimmed there.
  while (end > 0 && end % unit == 0) {
    size_t last = encoding == kUTF8 ? BackupUTF8(bytes, end, 1) : end - unit;
    // The space must fill all that was stepped over, or other bytes would be cut along with it.
    if (SpaceSize(bytes.substr(last, end - last), encoding) != end - last) break;
    end = last;
  }
  return end;
}

string TrimWhitespace(const string& text, bool leading, bool trailing) {
  if (NeedsUTF16(text.Encoding())) {
    // What is left keeps its bytes, also those that make no character.
    const string units = text.GetUTF16String();
    const size_t front = leading ? leadingWhitespaceBytes(units) / 2 : 0;
    const size_t behind = trailing ? (units.Length() - trailingWhitespaceStart(units)) / 2 : 0;
    // In a text of nothing but white space both ends count everything: 3 spaces give 3 - 6 = -3.
    // Hence the signed arithmetic.
    const int64_t left = CountCharacters(text.storage()) - static_cast<int64_t>(front + behind);
    return string::Adopt(StringDBCSMid3(text.storage(), static_cast<int32_t>(front + 1), static_cast<int32_t>(left)));
  }
  size_t start = leading ? leadingWhitespaceBytes(text) : 0;
  size_t end = trailing ? trailingWhitespaceStart(text) : text.Length();
  // `end` can lie before `start` for the same reason; the negative length gives the empty text.
  return mid(text, static_cast<int>(start), static_cast<int>(end) - static_cast<int>(start));
}

// These borrow their argument and give the caller a reference of its own. Null comes back as null.
QZ_EXPORT stringStorage* StringUCase(stringStorage* text) { return Uppercase(string(text)).Detach(); }
QZ_EXPORT stringStorage* StringLCase(stringStorage* text) { return Lowercase(string(text)).Detach(); }
QZ_EXPORT stringStorage* StringTitleCase(stringStorage* text) { return Titlecase(string(text)).Detach(); }

QZ_EXPORT stringStorage* runTrim(stringStorage* text) { return TrimWhitespace(string(text), true, true).Detach(); }
QZ_EXPORT stringStorage* runLTrim(stringStorage* text) { return TrimWhitespace(string(text), true, false).Detach(); }
QZ_EXPORT stringStorage* runRTrim(stringStorage* text) { return TrimWhitespace(string(text), false, true).Detach(); }
}  // namespace qz
