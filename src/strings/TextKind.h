// How a text's bytes make characters. Four kinds, told by the label; every function of the language that counts,
// compares or changes characters chooses by them.
//
//   UTF-8        a character begins at every byte that is not 10xxxxxx
//   UTF-16       a character is one 16-bit unit, big-endian; a surrogate pair counts as two
//   double-byte  a character is two bytes where its first is a lead byte, else one; only a walk from the start can tell
//   single-byte  a character is a byte; also ASCII, the empty text, and unlabelled text of a font's script like that
#pragma once
#include <cstddef>
#include <cstdint>
#include <string_view>

#include "strings/KOVAstring.h"

namespace qz {
enum class TextKind { kUTF8, kUTF16, kDoubleByte, kSingleByte };
TextKind KindOf(uint32_t encoding);
inline TextKind KindOf(const stringStorage* text) { return KindOf(EncodingOf(text)); }
inline TextKind KindOf(const string& text) { return KindOf(text.Encoding()); }

// The units of a UTF-16 text in host order. An odd last byte is no unit.
class UTF16Units {
 public:
  explicit UTF16Units(std::string_view bytes)
      : bytes_(reinterpret_cast<const uint8_t*>(bytes.data())), count_(bytes.size() / 2) {}
  size_t size() const { return count_; }
  uint16_t operator[](size_t i) const { return static_cast<uint16_t>(bytes_[2 * i] << 8 | bytes_[2 * i + 1]); }

 private:
  const uint8_t* bytes_;
  size_t count_;
};

// What the bytes of an encoding mean, by byte value. Of a double-byte encoding only the lead bytes are filled.
struct CharTables {
  bool doubleByte;
  uint8_t leadByte[256];  // 1 where the byte begins a character of two
  uint8_t uppercase[256];
  uint8_t lowercase[256];
  uint8_t caseBits[256];      // the bits in which it differs from the others that have its capital
  uint8_t sortPosition[256];  // its place in the script's order; ASCII capitals are in the order of their codes
};
const CharTables& SelectCharTables(uint32_t encoding);  // made on first use, kept for good
const CharTables& SelectFontCharTables();               // of the current font's script

// Byte positions, from 1, of the first and the last byte of the n-th character of a double-byte text. 0 for n below 1;
// beyond the last character the first position past the text.
size_t DBCSCharStart(const CharTables& tables, std::string_view text, int64_t n);
size_t DBCSCharEnd(const CharTables& tables, std::string_view text, int64_t n);

// Whether a byte begins a character of two, in an encoding or in the current font's script.
bool IsCharDBCS(uint8_t byte, uint32_t encoding);
bool IsCharDBCS(uint8_t byte);
}  // namespace qz
