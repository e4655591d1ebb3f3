/*
 * Builds numbers, strings, lines and the scrambling of data on the ReadData and WriteData of the
 * derived streams. Numbers follow the stream's byte order, whereas encoded integers are made of
 * single bytes and don't depend on it. Reader and writer must agree on byte order and on where
 * scrambling starts, as the data records neither.
 */
#include "files/FileIO/RandomAccessMechanism.h"

#include <algorithm>
#include <utility>

namespace qz {
namespace {
constexpr uint32_t kScramblerSeed = 0x6D74'9E37;  // stored data depends on it
}  // namespace

bool RandomAccessMechanism::WriteByte(int32_t value) { return WriteNumber(static_cast<uint8_t>(value), true); }
bool RandomAccessMechanism::WriteShort(int32_t value) {
  return WriteNumber(static_cast<uint16_t>(value), isBigEndian_);
}
bool RandomAccessMechanism::WriteLong(int32_t value) { return WriteNumber(value, isBigEndian_); }
// Doubles are big-endian even in a little-endian stream, unless doublesFollow_ is set.
bool RandomAccessMechanism::WriteDouble(double value) { return WriteNumber(value, isBigEndian_ || !doublesFollow_); }
bool RandomAccessMechanism::ReadByte(uint8_t& value) { return ReadNumber(value, true); }
bool RandomAccessMechanism::ReadShort(int16_t& value) { return ReadNumber(value, isBigEndian_); }
bool RandomAccessMechanism::ReadLong(int32_t& value) { return ReadNumber(value, isBigEndian_); }
bool RandomAccessMechanism::ReadDouble(double& value) { return ReadNumber(value, isBigEndian_ || !doublesFollow_); }

bool RandomAccessMechanism::WritePString(const string& text) {
  // The length has to fit into one byte, so a longer text is cut after 255 bytes.
  uint32_t length = std::min(text.Length(), 255u);
  return WriteByte(static_cast<int32_t>(length)) && WriteData(text.CString(), length);
}
bool RandomAccessMechanism::ReadPString(string& text) {
  text = {};
  uint8_t length;
  if (!ReadByte(length)) return false;
  char bytes[255];
  int32_t actual = 0;
  if (!ReadData(bytes, length, &actual)) return false;
  // If the stream ends early, the text holds what came and the call still succeeds.
  text.ConstructFromBuffer(bytes, static_cast<size_t>(actual));
  return true;
}
bool RandomAccessMechanism::WriteLine(const string& text) {
  string line = text + '\r';
  // A wrong length means that the joined text couldn't be made.
  return line.Length() == text.Length() + 1 && WriteData(line.CString(), line.Length());
}

bool RandomAccessMechanism::WriteEncodedInt(int32_t value) {
  bool isNegative = value < 0 && value != INT32_MIN;  // the most negative one is a magnitude of its own
  uint32_t rest = isNegative ? 0u - static_cast<uint32_t>(value) : static_cast<uint32_t>(value);
  unsigned char bytes[5];
  uint32_t count = 0;
  // The first byte holds 6 bits, the sign at 0x40 and at 0x80 whether more follows; later bytes
  // hold 7 bits each. 300 is stored as AC 04 and -300 as EC 04. Five bytes have room for 34 bits,
  // enough for every value.
  bytes[count++] = static_cast<unsigned char>((rest & 0x3F) | (isNegative ? 0x40 : 0));
  for (rest >>= 6; rest; rest >>= 7) {
    bytes[count - 1] |= 0x80;
    bytes[count++] = rest & 0x7F;
  }
  return WriteData(bytes, count);
}
bool RandomAccessMechanism::ReadEncodedInt(int32_t& value) {
  uint8_t byte;
  if (!ReadByte(byte)) return false;
  bool isNegative = byte & 0x40;
  uint32_t magnitude = byte & 0x3F;
  // The shift stops at 32, so surplus bytes are consumed without a shift as wide as the type,
  // which would be undefined.
  for (int shift = 6; byte & 0x80; shift = std::min(shift + 7, 32)) {
    if (!ReadByte(byte)) return false;
    if (shift < 32) magnitude |= static_cast<uint32_t>(byte & 0x7F) << shift;
  }
  // INT32_MIN arrives without a sign as 0x80000000, and the cast restores it.
  value = static_cast<int32_t>(isNegative ? 0u - magnitude : magnitude);
  return true;
}

bool RandomAccessMechanism::SetEncryption(bool on) {
  // Switching on again while it is on keeps the running key, so the sequence isn't restarted.
  if (on && !isScrambled_) key_ = kScramblerSeed;
  return std::exchange(isScrambled_, on);
}
void RandomAccessMechanism::Scramble(void* bytes, size_t count) {
  for (auto* byte = static_cast<unsigned char*>(bytes); count--; ++byte) {
    unsigned char plain = *byte;
    *byte = static_cast<unsigned char>(plain ^ key_);
    // The key takes in each plain byte, so data must be unscrambled in the same order from the
    // same start.
    key_ ^= plain;
  }
}
void RandomAccessMechanism::Unscramble(void* bytes, size_t count) {
  for (auto* byte = static_cast<unsigned char*>(bytes); count--; ++byte) {
    *byte = static_cast<unsigned char>(*byte ^ key_);
    // The byte is plain again by now, so the key changes just as it did in Scramble.
    key_ ^= *byte;
  }
}
}  // namespace qz
