// Streams over bytes in memory.
#pragma once
#include <string_view>

#include "files/FileIO/RandomAccessMechanism.h"

namespace qz {
// Reads a block that stays where it is. A place behind the end becomes the end.
class FilePtr : public RandomAccessMechanism {
 public:
  void Open(std::string_view block);

  bool ReadData(void* buffer, uint32_t count, int32_t* actual) override;
  bool WriteData(const void* buffer, uint32_t count) override;  // refused, as SetLength: a mistake in the library
  bool Close() override { return true; }
  bool IsEOF() override { return position_ >= block_.size(); }
  bool SeekFromStart(uint64_t position) override;
  uint64_t GetLength() override { return block_.size(); }
  bool SetLength(uint64_t length) override;
  uint64_t GetPosition() override { return position_; }

 private:
  std::string_view block_;
  size_t position_ = 0;
};

// Reads a text, which it holds until it is closed.
class StringStorageMechanism final : public FilePtr {
 public:
  static constexpr int32_t kIsReadOnly = 100;

  void Open(const string& text);
  bool WriteData(const void*, uint32_t) override { return Fail(kIsReadOnly); }
  bool SetLength(uint64_t) override { return Fail(kIsReadOnly); }
  bool Close() override;

 private:
  string text_;
};

// Grows as it is written. Without memory a write fails, and so do all later ones.
class FileHandle final : public RandomAccessMechanism {
 public:
  ~FileHandle() override;
  std::string_view Bytes() const { return {bytes_, length_}; }  // valid until the next write
  string Extract();  // what was written, without an encoding; empty after a failure. The stream is empty afterwards.

  bool ReadData(void* buffer, uint32_t count, int32_t* actual) override;
  bool WriteData(const void* buffer, uint32_t count) override;
  bool Close() override { return !hasFailed_; }
  bool IsEOF() override { return position_ >= length_; }
  bool SeekFromStart(uint64_t position) override;
  uint64_t GetLength() override { return length_; }
  bool SetLength(uint64_t length) override;  // new bytes are 0
  uint64_t GetPosition() override { return position_; }

 private:
  bool Reserve(uint64_t size);

  char* bytes_ = nullptr;
  size_t room_ = 0, length_ = 0, position_ = 0;
  bool hasFailed_ = false;
};
}  // namespace qz
