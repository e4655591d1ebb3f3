// The contents of a file in a virtual volume as a stream.
//
// A stream that has changed the length tells the file's record when it is flushed or closed: of several, the last one
// decides. What was closed is on the disk.
#pragma once
#include <memory>

#include "files/VirtualVolumes/VHFS.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"

namespace qz {
class VFile final : public RandomAccessMechanism {
 public:
  VFile(VHFSVolume& volume, std::shared_ptr<VFSFile> file, uint32_t length);
  ~VFile() override { Close(); }

  void KeepOpen(Object volume) { owner_ = std::move(volume); }  // as long as this is

  bool ReadData(void* buffer, uint32_t count, int32_t* actual) override;
  bool WriteData(const void* buffer, uint32_t count) override;
  bool Close() override;
  bool IsEOF() override { return position_ >= length_; }
  bool SeekFromStart(uint64_t position) override;  // as far as the file has room, which may be behind its end
  uint64_t GetLength() override { return length_; }
  bool SetLength(uint64_t length) override;  // takes room, but gives none back
  uint64_t GetPosition() override { return position_; }
  bool FlushToDisk() override;

 private:
  friend VHFSVolume;
  bool StoreLength();

  VHFSVolume& volume_;
  std::shared_ptr<VFSFile> file_;  // null once it is closed
  Object owner_;
  uint32_t position_ = 0, length_;
  bool hasNewLength_ = false, hasChanged_ = false;
};
}  // namespace qz
