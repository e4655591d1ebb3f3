// The one abstract stream of bytes: files, memory, texts, database files and virtual volumes.
//
// A new stream is at its beginning and big-endian. Whoever opens it closes it; destroying it closes it too.
#pragma once
#include <cstdint>

#include "platform/ByteOrder.h"
#include "platform/files.h"
#include "strings/KOVAstring.h"

namespace qz {
class RandomAccessMechanism {
 public:
  // What the language asks for in GetFileHandle and gives to the constructors of its streams.
  enum HandleType : int32_t {
    kWin32Handle = 1,
    kFilePointer = 2,
    kFileNumber = 3,
    kMacFileRefNum = 4,       // the number of an open file
    kMacFileSpecPointer = 5,  // a number that stands for an FSSpec
  };

  RandomAccessMechanism() = default;
  virtual ~RandomAccessMechanism() = default;
  RandomAccessMechanism(const RandomAccessMechanism&) = delete;
  RandomAccessMechanism& operator=(const RandomAccessMechanism&) = delete;

  // `actual`, which may be null, is how many bytes were read: at the end fewer than asked for. Memory that has none
  // left answers false, a file true and 0.
  virtual bool ReadData(void* buffer, uint32_t count, int32_t* actual) = 0;
  virtual bool WriteData(const void* buffer, uint32_t count) = 0;  // all of them
  virtual bool Close() = 0;                                        // whether all that was written has arrived
  virtual bool IsEOF() = 0;
  virtual bool SeekFromStart(uint64_t position) = 0;
  virtual uint64_t GetLength() = 0;
  virtual bool SetLength(uint64_t length) = 0;
  virtual uint64_t GetPosition() = 0;
  // False: something that was written since the last time isn't on the disk. It has to be written again.
  virtual bool FlushToDisk() { return true; }
  virtual int32_t GetFileHandle(int32_t) { return -1; }
  // Another number than the last time where somebody else may have changed the bytes since then.
  virtual uint64_t ChangeMark() { return 0; }

  // The first failure, which nothing clears: a File Manager code, or one of the stream's own. Only kReadAtEnd, which
  // callers accept, gives way to another.
  int32_t lastError() const { return lastError_; }

  // Numbers in the stream's byte order. Each answers whether all of its bytes were there.
  void SetBigEndian() { isBigEndian_ = true; }
  void SetLittleEndian() { isBigEndian_ = false; }
  void SetDoublesFollowByteOrder() { doublesFollow_ = true; }  // else they are big-endian always
  bool WriteByte(int32_t value);
  bool WriteShort(int32_t value);
  bool WriteLong(int32_t value);
  bool WriteDouble(double value);
  bool ReadByte(uint8_t& value);
  bool ReadShort(int16_t& value);
  bool ReadLong(int32_t& value);
  bool ReadDouble(double& value);

  // The same for any type, in the order that the caller names.
  template <Number T>
  bool WriteNumber(T value, bool isBigEndian) {
    char bytes[sizeof(T)];
    if (isBigEndian)
      StoreBig<T>(bytes, value);
    else
      StoreLittle<T>(bytes, value);
    return WriteData(bytes, sizeof bytes);
  }
  template <Number T>
  bool ReadNumber(T& value, bool isBigEndian) {
    char bytes[sizeof(T)];
    int32_t actual = 0;
    if (!ReadData(bytes, sizeof bytes, &actual) || actual != sizeof bytes) return false;
    value = isBigEndian ? LoadBig<T>(bytes) : LoadLittle<T>(bytes);
    return true;
  }

  bool WritePString(const string& text);  // a byte with the length, and at most 255 bytes
  bool ReadPString(string& text);         // without an encoding
  bool WriteLine(const string& text);     // and a carriage return

  // 1 to 5 bytes, the lowest bits first: 6 in the first byte, whose 0x40 is the sign, 7 in each other; 0x80 says that
  // one more follows. 300 is AC 04, -300 is EC 04.
  bool WriteEncodedInt(int32_t value);
  bool ReadEncodedInt(int32_t& value);

  // While it is on, the bytes that a file or a memory stream moves are mixed with those before them. It keeps stored
  // texts from being read by chance, and protects nothing. Answers the setting until now.
  bool SetEncryption(bool on);

 protected:
  void ApplyEncryption(void* bytes, size_t count) {  // to what is stored
    if (isScrambled_) Scramble(bytes, count);
  }
  void ApplyDecryption(void* bytes, size_t count) {  // to what was fetched
    if (isScrambled_) Unscramble(bytes, count);
  }
  bool isScrambled() const { return isScrambled_; }
  bool Fail(int32_t error) {  // answers false
    if (!lastError_ || lastError_ == kReadAtEnd) lastError_ = error;
    return false;
  }

 private:
  void Scramble(void* bytes, size_t count);
  void Unscramble(void* bytes, size_t count);

  int32_t lastError_ = 0;
  bool isScrambled_ = false;
  bool isBigEndian_ = true;
  bool doublesFollow_ = false;
  uint32_t key_ = 0;
};
}  // namespace qz
