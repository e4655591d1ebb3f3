// The bytes that a socket has received or has yet to send: a queue of large blocks. Held bytes never move, so that one
// call of the system can take or bring a whole block.
#pragma once
#include <sys/uio.h>

#include <array>
#include <cstddef>
#include <deque>
#include <memory>
#include <string_view>

namespace qz {
class MemoryBuffer {
 public:
  static constexpr size_t kBlock = 1 << 20;

  MemoryBuffer() = default;
  ~MemoryBuffer() { Clear(); }
  MemoryBuffer(const MemoryBuffer&) = delete;
  MemoryBuffer& operator=(const MemoryBuffer&) = delete;

  size_t Count() const { return count_; }
  void AppendData(std::string_view bytes);
  std::string_view GetDataPointer() const;                 // what the first block holds; empty when nothing is there
  void DeleteBytes(size_t count);                          // from the front, as many as there are
  size_t CopyData(char* destination, size_t count) const;  // from the front; answers how many there were
  void Clear();

  // To receive without a copy: the room behind the last byte, a block long, and how much of it was filled.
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
  size_t RoomInLast() const { return nodes_.empty() ? 0 : kBlock - nodes_.back().end; }

  std::deque<Node> nodes_;
  size_t count_ = 0;
};
}  // namespace qz
