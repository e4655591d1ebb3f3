#include "network/MemoryManager.h"

#include <algorithm>
#include <cstring>
#include <new>
#include <utility>
#include <vector>

#include "strings/dropping.h"

namespace qz {
namespace {
constexpr size_t kMostSpares = 16;       // blocks that all buffers share: an idle socket holds none
constexpr size_t kShortestShown = 4096;  // below, a copy takes no longer
std::vector<std::unique_ptr<char[]>>& Spares() {
  static auto& spares = *new std::vector<std::unique_ptr<char[]>>;
  return spares;
}
}  // namespace

MemoryBuffer::Block MemoryBuffer::TakeBlock() {
  if (Spares().empty()) return std::make_unique_for_overwrite<char[]>(kBlock);
  Block block = std::move(Spares().back());
  Spares().pop_back();
  return block;
}
void MemoryBuffer::GiveBack(Block block) {
  if (Spares().size() < kMostSpares) Spares().push_back(std::move(block));
}

void MemoryBuffer::AppendData(std::string_view bytes) {
  while (!bytes.empty()) {
    if (!RoomInLast()) nodes_.push_back({TakeBlock()});
    size_t count = std::min(bytes.size(), RoomInLast());
    memcpy(nodes_.back().block.get() + nodes_.back().end, bytes.data(), count);
    nodes_.back().end += count;
    count_ += count;
    bytes.remove_prefix(count);
  }
}

std::string_view MemoryBuffer::GetDataPointer() const {
  if (nodes_.empty()) return {};
  const Node& first = nodes_.front();
  return {first.block.get() + first.begin, first.end - first.begin};
}

void MemoryBuffer::DeleteBytes(size_t count) {
  count = std::min(count, count_);
  count_ -= count;
  taken_ += count;
  for (Shown& each : shown_)
    if (count_ < kShortestShown || each.begin + each.text.Length() <= taken_) each = {};
  while (!nodes_.empty()) {
    Node& first = nodes_.front();
    size_t held = first.end - first.begin;
    if (count < held) {
      first.begin += count;
      return;
    }
    count -= held;
    GiveBack(std::move(first.block));
    nodes_.pop_front();
  }
}

size_t MemoryBuffer::CopyData(char* destination, size_t count, size_t from) const {
  size_t copied = 0;
  for (const Node& node : nodes_) {
    size_t held = node.end - node.begin, skipped = std::min(from, held);
    size_t part = std::min(held - skipped, count - copied);
    memcpy(destination + copied, node.block.get() + node.begin + skipped, part);
    from -= skipped;
    copied += part;
    if (copied == count) break;
  }
  return copied;
}
string MemoryBuffer::Copy(size_t from, size_t count, uint32_t encoding) const {
  string text;
  if (char* bytes = text.AllocateBuffer(count)) CopyData(bytes, count, from);
  text.Label(encoding);
  return text;
}

void MemoryBuffer::Clear() { DeleteBytes(count_); }

void MemoryBuffer::Swap(MemoryBuffer& other) {
  nodes_.swap(other.nodes_);
  std::swap(count_, other.count_);
  std::swap(taken_, other.taken_);
  std::swap(shown_, other.shown_);
}

string MemoryBuffer::Take(int64_t count, uint32_t encoding) {
  size_t held = std::min(count_, kLongestText);
  string text = Copy(0, count < 0 ? held : std::min(held, static_cast<size_t>(count)), encoding);
  DeleteBytes(text.Length());
  return text;
}

string MemoryBuffer::Look(uint32_t encoding) {
  size_t held = std::min(count_, kLongestText);
  for (Shown& each : shown_) {
    if (each.text.empty()) continue;
    size_t gone = taken_ - each.begin, known = each.text.Length() - gone;
    if (!gone && known == held && each.text.Encoding() == encoding) return each.text;
    if (!DropFront(each.text.storage(), gone)) continue;
    each.begin = taken_;
    each.text.Label(encoding);
    if (known < held) each.text += Copy(known, held - known, encoding);
    return each.text;
  }
  string text = Copy(0, held, encoding);
  if (held >= kShortestShown) shown_[0] = std::exchange(shown_[1], {text, taken_});
  return text;
}

std::array<iovec, 2> MemoryBuffer::Room() {
  if (Spares().empty())
    if (Block block{new (std::nothrow) char[kBlock]}) Spares().push_back(std::move(block));
  size_t room = RoomInLast();
  char* end = room ? nodes_.back().block.get() + nodes_.back().end : nullptr;
  if (Spares().empty()) return {iovec{end, room}};
  return {iovec{end, room}, iovec{Spares().back().get(), kBlock - room}};
}

void MemoryBuffer::Fill(size_t count) {
  count_ += count;
  size_t first = std::min(count, RoomInLast());
  if (first) nodes_.back().end += first;
  if (count > first) nodes_.push_back({TakeBlock(), 0, count - first});
}
}  // namespace qz
