// Readers and writers for the library's own data, over a stream that the caller owns.
#pragma once
#include "files/FileIO/RandomAccessMechanism.h"

namespace qz {
class OutputStream {
 public:
  OutputStream(RandomAccessMechanism* mechanism, uint32_t encoding) : mechanism_(mechanism), encoding_(encoding) {}
  bool SetEncryption(bool on);
  bool WriteData(const void* bytes, uint32_t count);
  bool WriteByte(int32_t value);
  bool WriteShort(int32_t value);
  bool WriteLong(int32_t value);
  bool WriteEncodedInt(int32_t value);
  bool WriteEncodedString(const string& text);  // its length as an encoded integer, and its bytes
  bool WriteLine(const string& text);           // in the stream's encoding, with a carriage return

 private:
  RandomAccessMechanism* mechanism_;
  uint32_t encoding_;
};

class InputStream {
 public:
  explicit InputStream(RandomAccessMechanism* mechanism) : mechanism_(mechanism) {}
  bool SetEncryption(bool on);
  bool ReadData(void* buffer, uint32_t count);
  bool ReadByte(uint8_t& value);
  bool ReadShort(int16_t& value);
  bool ReadLong(int32_t& value);
  bool ReadEncodedInt(int32_t& value);
  bool ReadEncodedShort(int16_t& value);  // the low 16 bits
  bool ReadEncodedString(string& text);   // without an encoding; false when it isn't all there

 private:
  RandomAccessMechanism* mechanism_;
};
}  // namespace qz
