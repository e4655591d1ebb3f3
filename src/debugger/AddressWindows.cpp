#include "debugger/AddressWindows.h"

#include <algorithm>

#include "platform/ownmemory.h"

namespace qz {
namespace {
constexpr uint64_t kPage = 4096;
constexpr uint64_t kRoom = 16 << 20;          // on both sides of a region: heaps and stacks grow
constexpr uint64_t kLowest = 256 << 20;       // an executable that isn't moved lies below, and keeps its addresses
constexpr uint64_t kEnd = uint64_t{1} << 32;  // of the numbers
constexpr uint64_t kLargest = 1 << 30, kSmallest = 1 << 20;  // parts of a region that get a window
constexpr uint64_t kEndOfLarge = kEnd - (1 << 30);           // the last numbers are left to the smallest
}  // namespace

// None: nothing is there, or no numbers are left for a window of that size.
std::optional<AddressWindows::Window> AddressWindows::Around(uint64_t address, uint64_t largest) const {
  auto region = RegionAround(address);
  if (!region) return {};
  auto less = [](uint64_t from, uint64_t count) { return from - std::min(from, count); };
  uint64_t begin =
      std::max<uint64_t>(less(std::max<uint64_t>(region->begin, less(address, largest / 2)), kRoom), kPage);
  uint64_t end = std::min<uint64_t>(region->end, begin + largest) + kRoom;
  uint64_t number = kLowest;
  for (const Window& each : windows_) {  // an address has one number
    if (each.begin > address) end = std::min(end, each.begin);
    if (each.begin < address) begin = std::max(begin, each.begin + each.size);
    number = std::max(number, each.number + each.size);
  }
  if (end <= kLowest) number = begin;
  if (number + (end - begin) > (largest > kSmallest ? kEndOfLarge : kEnd)) return {};
  return Window{begin, end - begin, number};
}

uint32_t AddressWindows::KnownNumberOf(const void* pointer) const {
  auto address = reinterpret_cast<uintptr_t>(pointer);
  for (const Window& each : windows_)
    if (each.Has(address)) return each.NumberOf(address);
  return 0;
}

uint32_t AddressWindows::NumberOf(const void* pointer) {
  if (uint32_t known = KnownNumberOf(pointer)) return known;
  auto address = reinterpret_cast<uintptr_t>(pointer);
  for (uint64_t largest = kLargest; largest >= kSmallest; largest /= 2) {
    auto window = Around(address, largest);
    if (!window) continue;
    windows_.push_back(*window);
    return window->NumberOf(address);
  }
  return 0;
}

uintptr_t AddressWindows::AddressOf(uint32_t number) const {
  for (const Window& each : windows_)
    if (number - each.number < each.size) return each.begin + (number - each.number);
  return number < kLowest ? number : 0;
}
}  // namespace qz
