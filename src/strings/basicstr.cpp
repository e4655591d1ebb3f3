#include "qzruntime/strings/basicstr.h"

#include <algorithm>

#include "strings/TextKind.h"
#include "strings/characters.h"
#include "strings/unicode.h"

namespace qz {
namespace {
uint8_t ByteAt(std::string_view text, size_t i) { return static_cast<uint8_t>(text[i]); }
}  // namespace

QZ_EXPORT stringStorage* StringDBCSLeft(stringStorage* text, int32_t count) {
  return left(string(text), CharacterStart(text, count)).Detach();
}

QZ_EXPORT stringStorage* StringDBCSRight(stringStorage* text, int32_t count) {
  return mid(string(text), LastCharacters(text, count)).Detach();
}

QZ_EXPORT stringStorage* StringDBCSMid2(stringStorage* text, int32_t start) {
  return mid(string(text), CharacterStart(text, int64_t{start} - 1)).Detach();
}

QZ_EXPORT stringStorage* StringDBCSMid3(stringStorage* text, int32_t start, int32_t length) {
  // Places in front of the text use up the length: Mid("abc", 0, 2) is "a".
  int64_t first = int64_t{start} - 1;
  size_t begin = CharacterStart(text, first), end = length > 0 ? CharacterStart(text, first + length) : 0;
  return mid(string(text), begin, std::max(begin, end) - begin).Detach();
}

QZ_EXPORT stringStorage* StringLeft(stringStorage* text, int32_t count) { return left(string(text), count).Detach(); }
QZ_EXPORT stringStorage* StringRight(stringStorage* text, int32_t count) { return right(string(text), count).Detach(); }
QZ_EXPORT stringStorage* StringMid2(stringStorage* text, int32_t start) {
  return mid(string(text), std::max(start, 1) - 1).Detach();
}
QZ_EXPORT stringStorage* StringMid3(stringStorage* text, int32_t start, int32_t length) {
  return mid(string(text), std::max(start, -INT32_MAX) - 1, length).Detach();
}

QZ_EXPORT int32_t StringDBCSLen(stringStorage* text) { return CountCharacters(text); }
QZ_EXPORT int32_t StringLen(stringStorage* text) { return Length(text); }

QZ_EXPORT int32_t StringDBCSAsc(stringStorage* text) {
  std::string_view bytes = Bytes(text);
  if (bytes.empty()) return 0;
  switch (KindOf(text)) {
    case TextKind::kUTF8:
      return UTF8Decode(bytes) & (kIllFormed - 1);  // an ill-formed byte is its own code
    case TextKind::kUTF16:
      return bytes.size() < 2 ? 0 : UTF16Units(bytes)[0];
    case TextKind::kDoubleByte:
      if (bytes.size() > 1 && IsCharDBCS(bytes[0], text->encoding)) return ByteAt(bytes, 0) << 8 | ByteAt(bytes, 1);
      [[fallthrough]];
    default:
      return ByteAt(bytes, 0);
  }
}

QZ_EXPORT int32_t StringAsc(stringStorage* text) { return Length(text) ? ByteAt(Bytes(text), 0) : 0; }

QZ_EXPORT stringStorage* StringDBCSChr(int32_t code) {
  if (code < 256) return StringChr(code);
  char bytes[] = {static_cast<char>(code >> 8), static_cast<char>(code)};
  return string({bytes, 2}, kUnknownEncoding).Detach();
}

QZ_EXPORT stringStorage* StringChr(int32_t code) {
  char byte = static_cast<char>(code);
  return string({&byte, 1}, code >= 0 && code < 128 ? kASCII : kUnknownEncoding).Detach();
}
}  // namespace qz
