// The MemoryBlock class, and the stream over a block.
#pragma once
#include <span>

#include "files/FileIO/RandomAccessMechanism.h"
#include "runtime/ObjectModel/ObjectDefinition.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"

namespace qz {
ObjectDefinition* MemoryBlockClass();

std::span<unsigned char> BytesOf(RuntimeObject* block);  // of a sized block; none over a pointer, or for null
bool IsLittleEndian(RuntimeObject* block);

// Reads and writes a block, which it holds. Writing makes a sized one longer; closing cuts off the room to spare.
class MemoryBlockMechanism : public RandomAccessMechanism {
 public:
  ~MemoryBlockMechanism() override { Close(); }
  void Open(RuntimeObject* block);  // null raises NilObjectException

  bool ReadData(void* buffer, uint32_t count, int32_t* actual) override;
  bool WriteData(const void* buffer, uint32_t count) override;
  bool Close() override;
  bool IsEOF() override;
  bool SeekFromStart(uint64_t position) override;
  uint64_t GetLength() override;  // all bits set over a pointer
  bool SetLength(uint64_t length) override;
  uint64_t GetPosition() override { return static_cast<uint64_t>(position_); }

 private:
  int32_t End() const;  // of what can be read

  Object block_;
  int32_t position_ = 0;
  int32_t length_ = 0;   // what counts as written
  int32_t grownTo_ = 0;  // the size that writing gave the block; another one is the application's own
};
}  // namespace qz
