// The debugger names places by 32-bit numbers. A region of memory gets a range of them, its window, when the first
// address in it is told; from then on the debugger may add to the number, or take from it, and reach its neighbours.
// Where an executable stays at its fixed address, its variables have their own addresses for numbers, without a window.
#pragma once
#include <cstdint>
#include <optional>
#include <vector>

namespace qz {
class AddressWindows {
 public:
  uint32_t NumberOf(const void* address);             // 0: null, or nothing is there
  uint32_t KnownNumberOf(const void* address) const;  // 0: it is in no window
  uintptr_t AddressOf(uint32_t number) const;         // likewise

 private:
  struct Window {
    uint64_t begin, size, number;
    bool Has(uint64_t address) const { return address - begin < size; }
    uint32_t NumberOf(uint64_t address) const { return static_cast<uint32_t>(number + (address - begin)); }
  };
  std::optional<Window> Around(uint64_t address, uint64_t largest) const;

  std::vector<Window> windows_;
};
}  // namespace qz
