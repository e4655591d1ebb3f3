// The bytes that a socket or a serial port has received or has yet to send: a queue of large blocks. Held bytes never
// move, so that one call of the system can take or bring a whole block.
#pragma once
#include <sys/uio.h>

#include <array>
#include <cstddef>
#include <deque>
#include <memory>
#include <string_view>

#include "strings/KOVAstring.h"

namespace qz {
class MemoryBuffer {
 public:
  static constexpr size_t kBlock = 64 << 10;

  MemoryBuffer() = default;
  ~MemoryBuffer() { Clear(); }
  MemoryBuffer(const MemoryBuffer&) = delete;
  MemoryBuffer& operator=(const MemoryBuffer&) = delete;

  size_t Count() const { return count_; }
  void AppendData(std::string_view bytes);
  std::string_view GetDataPointer() const;  // what the first block holds; empty when nothing is there
  void DeleteBytes(size_t count);           // from the front, as many as there are
  size_t CopyData(char* destination, size_t count, size_t from = 0) const;  // answers how many there were
  void Clear();
  void Swap(MemoryBuffer& other);

  // As texts, which end at the longest possible one.
  string Take(int64_t count, uint32_t encoding);  // as many bytes as there are; all of them for a negative count
  string Look(uint32_t encoding);                 // all of them, and they stay

  // To receive without a copy: the room behind the last byte, a block long, and how much of it was filled. Without
  // memory it is shorter, or none.
  std::array<iovec, 2> Room();
  void Fill(size_t count);

 private:
  using Block = std::unique_ptr<char[]>;
  struct Node {
    Block block;
    size_t begin = 0, end = 0;  // of the bytes that it holds
  };
  static Block TakeBlock();
  static void GiveBack(Block block);
  string Copy(size_t from, size_t count, uint32_t encoding) const;
  size_t RoomInLast() const { return nodes_.empty() ? 0 : kBlock - nodes_.back().end; }

  std::deque<Node> nodes_;
  size_t count_ = 0;
  size_t taken_ = 0;  // bytes that have left since the queue exists
  // What Look has answered. Whoever takes line after line off a full queue, or waits for the rest of a long request,
  // looks at everything each time, and may still hold the text before. So the one before that follows the queue: its
  // front is dropped, and what has come is added. Nothing else is copied.
  struct Shown {
    string text;
    size_t begin = 0;  // as `taken_` was then
  } shown_[2];
};
}  // namespace qz
