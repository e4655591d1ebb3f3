/*
 * Cuts texts, measures them and turns characters into numbers and back, by characters in the
 * functions with DBCS in their names and by bytes in the others. The cuts by characters run
 * through CutText and turn character counts into byte offsets, with which left and mid do the
 * work. Arguments are borrowed; a returned text belongs to the caller.
 */
#include "qzruntime/strings/basicstr.h"

#include <algorithm>

#include "strings/TextEncodingUtil.h"
#include "strings/TextKind.h"
#include "strings/characters.h"
#include "strings/unicode.h"

namespace qz {
namespace {
uint8_t ByteAt(std::string_view text, size_t i) { return static_cast<uint8_t>(text[i]); }

// `cut` takes a text and answers a part of it.
template <class Cut>
stringStorage* CutText(stringStorage* text, Cut cut) {
  // Null takes this way too, as an empty text, so that no label is read from it.
  if (!text || !IsCutAsUTF8(text)) return cut(string(text)).Detach();
  const string whole = string(text).GetUTF8String(), part = cut(whole);
  // If the cut kept everything, the original storage goes back, which saves the conversion and
  // leaves its bytes untouched. Else the part returns to the encoding of the text.
  return (part.storage() == whole.storage() ? string(text) : ConvertOnce(part, text->encoding)).Detach();
}
}  // namespace

QZ_EXPORT stringStorage* StringDBCSLeft(stringStorage* text, int32_t count) {
  return CutText(text, [&](const string& whole) { return left(whole, CharacterStart(whole.storage(), count)); });
}

QZ_EXPORT stringStorage* StringDBCSRight(stringStorage* text, int32_t count) {
  return CutText(text, [&](const string& whole) { return mid(whole, LastCharacters(whole.storage(), count)); });
}

QZ_EXPORT stringStorage* StringDBCSMid2(stringStorage* text, int32_t start) {
  return CutText(text,
                 [&](const string& whole) { return mid(whole, CharacterStart(whole.storage(), int64_t{start} - 1)); });
}

QZ_EXPORT stringStorage* StringDBCSMid3(stringStorage* text, int32_t start, int32_t length) {
  // Places in front of the text use up the length: Mid("abc", 0, 2) is "a".
  const int64_t first = int64_t{start} - 1;
  return CutText(text, [&](const string& whole) {
    // For Mid("abc", 0, 2), first is -1, so begin is 0, and end is the start of character -1 + 2 =
    // 1, which is byte 1. The sums are 64-bit, as start and length may both be near INT32_MAX.
    const size_t begin = CharacterStart(whole.storage(), first);
    const size_t end = length > 0 ? CharacterStart(whole.storage(), first + length) : 0;
    return mid(whole, begin, std::max(begin, end) - begin);
  });
}

QZ_EXPORT stringStorage* StringLeft(stringStorage* text, int32_t count) { return left(string(text), count).Detach(); }
QZ_EXPORT stringStorage* StringRight(stringStorage* text, int32_t count) { return right(string(text), count).Detach(); }
QZ_EXPORT stringStorage* StringMid2(stringStorage* text, int32_t start) {
  // The limit comes before the subtraction, as INT32_MIN - 1 would overflow.
  return mid(string(text), std::max(start, 1) - 1).Detach();
}
QZ_EXPORT stringStorage* StringMid3(stringStorage* text, int32_t start, int32_t length) {
  // Unlike in StringMid2, a start before the text is passed on, since it uses up length.
  // -INT32_MAX - 1 is INT32_MIN and just fits.
  return mid(string(text), std::max(start, -INT32_MAX) - 1, length).Detach();
}

QZ_EXPORT int32_t StringDBCSLen(stringStorage* text) { return CountCharacters(text); }
QZ_EXPORT int32_t StringLen(stringStorage* text) { return Length(text); }

QZ_EXPORT int32_t StringDBCSAsc(stringStorage* text) {
  std::string_view bytes = Bytes(text);
  if (bytes.empty()) return 0;
  if (IsCutAsUTF8(text)) return StringDBCSAsc(string(text).GetUTF8String().storage());
  switch (KindOf(text)) {
    case TextKind::kUTF8:
      return UTF8Decode(bytes) & (kIllFormed - 1);  // an ill-formed byte is its own code
    case TextKind::kUTF16:
      return bytes.size() < 2 ? 0 : UTF16Units(bytes)[0];
    default:  // its bytes as a number
      uint32_t code = 0;
      // 0x82 0xA0 becomes 0x82A0. A character of four bytes fills all 32 bits, so its code may
      // come out negative.
      for (size_t i = 0, size = CharacterStart(text, 1); i < size; ++i) code = code << 8 | ByteAt(bytes, i);
      return static_cast<int32_t>(code);
  }
}

QZ_EXPORT int32_t StringAsc(stringStorage* text) { return Length(text) ? ByteAt(Bytes(text), 0) : 0; }

QZ_EXPORT stringStorage* StringDBCSChr(int32_t code) {
  // Negative codes go this way too and give one byte: -1 is 0xFF.
  if (code < 256) return StringChr(code);
  char bytes[] = {static_cast<char>(code >> 8), static_cast<char>(code)};
  return string({bytes, 2}, kUnknownEncoding).Detach();
}

QZ_EXPORT stringStorage* StringChr(int32_t code) {
  char byte = static_cast<char>(code);
  // The whole code decides about the label, not the byte that is left of it: 321 gives the byte of
  // "A" and is unlabelled all the same.
  return string({&byte, 1}, code >= 0 && code < 128 ? kASCII : kUnknownEncoding).Detach();
}
}  // namespace qz
