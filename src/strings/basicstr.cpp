#include "qzruntime/strings/basicstr.h"

#include <algorithm>

#include "strings/TextKind.h"
#include "strings/unicode.h"

namespace qz {
namespace {
size_t CountCharacters(std::string_view text, uint32_t encoding) {
  switch (KindOf(encoding)) {
    case TextKind::kUTF8:
      return CountUTF8(text);
    case TextKind::kUTF16:
      return text.size() / 2;
    case TextKind::kDoubleByte: {
      const CharTables& tables = SelectCharTables(encoding);
      size_t count = 0;
      for (size_t i = 0; i < text.size(); i += 1 + tables.leadByte[static_cast<uint8_t>(text[i])]) ++count;
      return count;
    }
    default:
      return text.size();
  }
}

// How many bytes that many characters take at the beginning or the end of a text; all where there are fewer.
int32_t SizeOfFirst(int64_t count, std::string_view text, uint32_t encoding) {
  if (count <= 0) return 0;
  auto size = static_cast<int64_t>(text.size());
  switch (KindOf(encoding)) {
    case TextKind::kUTF8:
      return AdvanceUTF8(text, 0, count);
    case TextKind::kUTF16:
      return std::min(count * 2, size);
    case TextKind::kDoubleByte:
      return std::min<int64_t>(DBCSCharEnd(SelectCharTables(encoding), text, count), size);
    default:
      return std::min(count, size);
  }
}

int32_t SizeOfLast(int64_t count, std::string_view text, uint32_t encoding) {
  if (count <= 0) return 0;
  switch (KindOf(encoding)) {
    case TextKind::kUTF8:
      return text.size() - BackupUTF8(text, text.size(), count);
    case TextKind::kDoubleByte:  // only a walk from the beginning finds its characters
      return text.size() - SizeOfFirst(CountCharacters(text, encoding) - count, text, encoding);
    default:
      return SizeOfFirst(count, text, encoding);
  }
}

uint8_t ByteAt(std::string_view text, size_t i) { return static_cast<uint8_t>(text[i]); }
}  // namespace

QZ_EXPORT stringStorage* StringDBCSLeft(stringStorage* text, int32_t count) {
  return left(string(text), SizeOfFirst(count, Bytes(text), EncodingOf(text))).Detach();
}

QZ_EXPORT stringStorage* StringDBCSRight(stringStorage* text, int32_t count) {
  return right(string(text), SizeOfLast(count, Bytes(text), EncodingOf(text))).Detach();
}

QZ_EXPORT stringStorage* StringDBCSMid2(stringStorage* text, int32_t start) {
  return mid(string(text), SizeOfFirst(int64_t{start} - 1, Bytes(text), EncodingOf(text))).Detach();
}

QZ_EXPORT stringStorage* StringDBCSMid3(stringStorage* text, int32_t start, int32_t length) {
  // Places in front of the text use up the length: Mid("abc", 0, 2) is "a".
  int64_t skipped = int64_t{start} - 1;
  int64_t wanted = length + std::min<int64_t>(skipped, 0);
  int32_t begin = SizeOfFirst(skipped, Bytes(text), EncodingOf(text));
  int32_t size = SizeOfFirst(wanted, Bytes(text).substr(begin), EncodingOf(text));
  return mid(string(text), begin, size).Detach();
}

QZ_EXPORT stringStorage* StringLeft(stringStorage* text, int32_t count) { return left(string(text), count).Detach(); }
QZ_EXPORT stringStorage* StringRight(stringStorage* text, int32_t count) { return right(string(text), count).Detach(); }
QZ_EXPORT stringStorage* StringMid2(stringStorage* text, int32_t start) {
  return mid(string(text), std::max(start, 1) - 1).Detach();
}
QZ_EXPORT stringStorage* StringMid3(stringStorage* text, int32_t start, int32_t length) {
  return mid(string(text), std::max(start, -INT32_MAX) - 1, length).Detach();
}

QZ_EXPORT int32_t StringDBCSLen(stringStorage* text) { return CountCharacters(Bytes(text), EncodingOf(text)); }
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
