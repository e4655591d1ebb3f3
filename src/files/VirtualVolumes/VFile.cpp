/*
 * Reads and writes the data of one file as a stream with a position. The data lies behind a record
 * of kRecordSize bytes, whose first 8 hold the length as a double. A new length stays in memory
 * until FlushToDisk or Close stores it, and the blocks may reach further than it says.
 */
#include "files/VirtualVolumes/VFile.h"

#include <algorithm>
#include <utility>

namespace qz {
namespace {
// Record and data together stay within INT32_MAX. WriteData subtracts the position from this, so
// SeekFromStart admits none beyond it.
constexpr uint32_t kLongest = INT32_MAX - VHFSVolume::kRecordSize;
}

VFile::VFile(VHFSVolume& volume, std::shared_ptr<VFSFile> file, uint32_t length)
    : volume_(volume), file_(std::move(file)), length_(length) {
  volume_.streams_.push_back(this);
}

bool VFile::ReadData(void* buffer, uint32_t count, int32_t* actual) {
  if (actual) *actual = 0;
  if (!file_) return Fail(kFileNotOpen);
  // With length 100 and position 90, a count of 20 gives 10 and still succeeds. A position behind
  // the length gives 0.
  uint32_t wanted = std::min(count, length_ - std::min(position_, length_));
  uint32_t got = file_->Read(VHFSVolume::kRecordSize + uint64_t{position_}, buffer, wanted);
  position_ += got;
  if (actual) *actual = static_cast<int32_t>(got);
  return got == wanted || Fail(kIOError);
}

bool VFile::WriteData(const void* buffer, uint32_t count) {
  if (!file_) return Fail(kFileNotOpen);
  if (!volume_.canWrite()) return Fail(kVolumeIsReadOnly);
  if (count > kLongest - position_) return Fail(kDiskFull);
  hasChanged_ = true;
  if (!file_->Write(VHFSVolume::kRecordSize + uint64_t{position_}, buffer, count)) return Fail(kDiskFull);
  position_ += count;
  if (position_ > length_) {
    length_ = position_;
    hasNewLength_ = true;
  }
  return true;
}

bool VFile::SeekFromStart(uint64_t position) {
  if (!file_) return Fail(kFileNotOpen);
  if (position > kLongest || !file_->Reaches(VHFSVolume::kRecordSize + position)) return Fail(kReadAtEnd);
  position_ = static_cast<uint32_t>(position);
  return true;
}
bool VFile::SetLength(uint64_t length) {
  if (!file_) return Fail(kFileNotOpen);
  if (!volume_.canWrite()) return Fail(kVolumeIsReadOnly);
  // A shorter length gives back no blocks and leaves the position where it was.
  if (length > kLongest || !file_->Extend(VHFSVolume::kRecordSize + length)) return Fail(kDiskFull);
  length_ = static_cast<uint32_t>(length);
  hasNewLength_ = hasChanged_ = true;
  return true;
}

bool VFile::StoreLength() {
  if (!hasNewLength_) return true;
  char bytes[8];
  StoreBig<double>(bytes, length_);
  // The flag stays set if this fails, so that the next call tries again.
  if (!file_->Write(0, bytes, sizeof bytes)) return false;
  hasNewLength_ = false;
  return true;
}
bool VFile::FlushToDisk() {
  if (!file_) return false;
  return !(hasChanged_ || volume_.canWrite()) || (StoreLength() && volume_.volume_->Flush()) || Fail(kIOError);
}

// The stream is closed even if storing fails. The owner goes last, because volume_ may be gone
// after that.
bool VFile::Close() {
  if (!file_) return false;
  bool hasArrived = !hasChanged_ || (StoreLength() && volume_.volume_->Flush()) || Fail(kIOError);
  std::erase(volume_.streams_, this);
  file_.reset();
  owner_ = {};  // may close the volume
  return hasArrived;
}
}  // namespace qz
