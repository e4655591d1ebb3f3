// A growing list of pieces of data in two temporary files, one for the data and one for where each piece begins.
//
//   auto list = ListChunk::New();                 null: there is no room for it
//   if (auto* stream = list->Add()) stream->WriteData(...);
//   if (auto* stream = list->Get(i)) stream->ReadData(...);
#pragma once
#include <memory>

#include "files/FileIO/DataFile.h"

namespace qz::database {
class ListChunk {
 public:
  static std::unique_ptr<ListChunk> New(int32_t* error = nullptr);

  // The stream of the data, where the new piece begins or the i-th does, from 0. Who reads knows where it ends. Null:
  // there is none, or the files fail.
  RandomAccessMechanism* Add();
  RandomAccessMechanism* Get(int64_t i);
  int64_t Count() const { return count_; }
  int32_t lastError() const { return data_.lastError() ? data_.lastError() : index_.lastError(); }

 private:
  ListChunk() = default;

  DataFile index_, data_;
  int64_t count_ = 0;
};
}  // namespace qz::database
