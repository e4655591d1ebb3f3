#include "database/ListChunk.h"

namespace qz::database {
std::unique_ptr<ListChunk> ListChunk::New(int32_t* error) {
  std::unique_ptr<ListChunk> made(new ListChunk);
  if (made->index_.OpenTemporary() && made->data_.OpenTemporary()) return made;
  if (error) *error = made->lastError();
  return nullptr;
}

RandomAccessMechanism* ListChunk::Add() {
  uint64_t end = data_.GetLength();
  if (!data_.SeekFromStart(end) || !index_.SeekFromStart(static_cast<uint64_t>(count_) * sizeof end) ||
      !index_.WriteNumber(end, true))
    return nullptr;
  ++count_;
  return &data_;
}

RandomAccessMechanism* ListChunk::Get(int64_t i) {
  uint64_t start;
  if (i < 0 || i >= count_ || !index_.SeekFromStart(static_cast<uint64_t>(i) * sizeof start) ||
      !index_.ReadNumber(start, true) || !data_.SeekFromStart(start))
    return nullptr;
  return &data_;
}
}  // namespace qz::database
