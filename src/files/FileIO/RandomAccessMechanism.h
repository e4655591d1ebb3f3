// The one abstract stream of bytes: files, memory, strings.
#pragma once
#include <cstdint>

namespace qz {
class RandomAccessMechanism {
 public:
  RandomAccessMechanism() = default;
  virtual ~RandomAccessMechanism() = default;
  RandomAccessMechanism(const RandomAccessMechanism&) = delete;
  RandomAccessMechanism& operator=(const RandomAccessMechanism&) = delete;

  // `actual` may be null; at the end fewer bytes are read than asked for.
  virtual bool ReadData(void* buffer, uint32_t count, int32_t* actual) = 0;
  virtual bool WriteData(const void* buffer, uint32_t count) = 0;
  virtual bool Close() = 0;
  virtual bool IsEOF() = 0;
  virtual bool SeekFromStart(uint64_t position) = 0;
  virtual uint64_t GetLength() = 0;
  virtual bool SetLength(uint64_t length) = 0;
  virtual uint64_t GetPosition() = 0;
  virtual void FlushToDisk() {}
};
}  // namespace qz
