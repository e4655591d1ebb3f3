/*
 * Compares and searches texts byte by byte. Both comparisons reduce a difference to its sign, and
 * the one without case looks up bytes that differ in a table built at compile time. No call keeps
 * state for the next.
 */
#include "strings/bytetext.h"

#include <algorithm>
#include <array>
#include <cstring>

namespace qz {
namespace {
// The first entry of kFrom87 is for 0x87, so 0x8A finds its capital 0x80 at index 3.
constexpr auto kCapitals = [] {
  std::array<unsigned char, 256> capitals{};
  for (int byte = 0; byte < 256; ++byte) capitals[byte] = byte >= 'a' && byte <= 'z' ? byte - 'a' + 'A' : byte;
  constexpr unsigned char kFrom87[] = {0xE7, 0xCB, 0xE5, 0x80, 0xCC, 0x81, 0x82, 0x83, 0xE9, 0xE6, 0xE8, 0xEA, 0xED,
                                       0xEB, 0xEC, 0x84, 0xEE, 0xF1, 0xEF, 0x85, 0xCD, 0xF2, 0xF4, 0xF3, 0x86};
  std::copy(std::begin(kFrom87), std::end(kFrom87), capitals.begin() + 0x87);
  capitals[0xBE] = 0xAE;
  capitals[0xBF] = 0xAF;
  capitals[0xCF] = 0xCE;
  capitals[0xD8] = 0xD9;
  capitals[0xF5] = 'I';
  return capitals;
}();

int Sign(int64_t difference) { return (difference > 0) - (difference < 0); }
}  // namespace

unsigned char utoupper(unsigned char byte) { return kCapitals[byte]; }

int ustrcmp(std::string_view a, std::string_view b) { return Sign(a.compare(b)); }

int ustrcmpi(std::string_view a, std::string_view b) {
  int tie = 0;
  for (size_t i = 0, common = std::min(a.size(), b.size()); i < common; ++i) {
    unsigned char x = a[i], y = b[i];
    if (x == y) continue;
    if (int order = Sign(utoupper(x) - utoupper(y))) return order;
    // The first such pair decides if nothing else does: 0x80 against 0x8A gives -1, but "a"
    // against "A" leaves 0.
    if (tie == 0 && (x | y) >= 0x80) tie = Sign(x - y);
  }
  // Length outranks the tie, so 0x8A alone comes before 0x80 0x41.
  if (a.size() != b.size()) return a.size() < b.size() ? -1 : 1;
  return tie;
}

int ustrcmpi(const char* a, const char* b) {
  if (a && b) return ustrcmpi(std::string_view(a), std::string_view(b));
  return (a != nullptr) - (b != nullptr);
}

int64_t umemcmp(std::string_view haystack, std::string_view needle) {
  // memmem would find an empty needle at the start.
  if (haystack.empty() || needle.empty()) return -1;
  auto* found = static_cast<const char*>(memmem(haystack.data(), haystack.size(), needle.data(), needle.size()));
  return found ? found - haystack.data() : -1;
}
}  // namespace qz
