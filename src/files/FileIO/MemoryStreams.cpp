/*
 * Implements streams over memory: a fixed block, a text that is held, and a block that grows with
 * writing. The reading ones share ReadFrom, which moves the position, and then decrypt just the
 * bytes that were copied. Places and lengths are bytes, and a seek beyond the end stops at the
 * end.
 */
#include "files/FileIO/MemoryStreams.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <utility>

#include "runtime/alert.h"

namespace qz {
namespace {
// Copies what there is from the position on; false at the end.
bool ReadFrom(std::string_view bytes, size_t& position, void* buffer, uint32_t count, int32_t* actual) {
  if (actual) *actual = 0;
  // Reading nothing succeeds even at the end.
  if (!count) return true;
  if (position >= bytes.size()) return false;
  // The limit lets the count fit into *actual.
  size_t got = std::min<size_t>({count, bytes.size() - position, INT32_MAX});
  memcpy(buffer, bytes.data() + position, got);
  position += got;
  if (actual) *actual = static_cast<int32_t>(got);
  return true;
}
}  // namespace

void FilePtr::Open(std::string_view block) {
  block_ = block;
  position_ = 0;
}
bool FilePtr::ReadData(void* buffer, uint32_t count, int32_t* actual) {
  size_t from = position_;
  bool hasRead = ReadFrom(block_, position_, buffer, count, actual);
  ApplyDecryption(buffer, position_ - from);
  return hasRead;
}
bool FilePtr::WriteData(const void*, uint32_t) { return FailedAssertion("file", 0, "0"), false; }
bool FilePtr::SetLength(uint64_t) { return FailedAssertion("file", 0, "0"), false; }
bool FilePtr::SeekFromStart(uint64_t position) {
  position_ = std::min<uint64_t>(position, block_.size());
  return true;
}

void StringStorageMechanism::Open(const string& text) {
  text_ = text;
  // The view must refer to the member, which lives as long as the stream is open, and not to the
  // argument.
  FilePtr::Open(text_.Bytes());
}
bool StringStorageMechanism::Close() {
  // The view goes first, because it points into the text released next.
  FilePtr::Open({});
  text_ = {};
  return true;
}

FileHandle::~FileHandle() { free(bytes_); }

string FileHandle::Extract() {
  string text;
  if (!hasFailed_) text.ConstructFromBuffer(bytes_, length_);
  // The block itself is kept for further writing.
  length_ = position_ = 0;
  return text;
}

bool FileHandle::Reserve(uint64_t size) {
  if (size <= room_) return true;
  // If realloc fails, the old block and its contents remain valid.
  void* larger = size <= INT32_MAX ? realloc(bytes_, size) : nullptr;
  if (!larger) return false;
  bytes_ = static_cast<char*>(larger);
  room_ = size;
  return true;
}

bool FileHandle::ReadData(void* buffer, uint32_t count, int32_t* actual) {
  size_t from = position_;
  bool hasRead = ReadFrom(Bytes(), position_, buffer, count, actual);
  ApplyDecryption(buffer, position_ - from);
  return hasRead;
}
bool FileHandle::WriteData(const void* buffer, uint32_t count) {
  size_t end = position_ + count;
  // Asks for slack first and for the exact size if that fails. A first write of 10 bytes reserves
  // 2058.
  if (end > room_ && !Reserve(std::max(end + 2048, room_ * 2)) && !Reserve(end)) hasFailed_ = true;
  if (hasFailed_) return false;
  if (count) memcpy(bytes_ + position_, buffer, count);
  // Encrypts the stream's copy, so the caller's buffer stays unchanged.
  ApplyEncryption(bytes_ + position_, count);
  position_ = end;
  length_ = std::max(length_, end);
  return true;
}
bool FileHandle::SeekFromStart(uint64_t position) {
  position_ = std::min<uint64_t>(position, length_);
  return true;
}
bool FileHandle::SetLength(uint64_t length) {
  if (!Reserve(length)) return false;
  // Bytes from before an earlier shortening may still be there, so they are cleared.
  if (length > length_) memset(bytes_ + length_, 0, length - length_);
  length_ = length;
  position_ = std::min(position_, length_);
  return true;
}
}  // namespace qz
