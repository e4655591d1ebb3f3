#include "platform/Handles.h"

#include <limits>
#include <unordered_map>

namespace qz::handles {
namespace {
struct Entry {
  const void* type;
  void* pointer;
};
std::unordered_map<int32_t, Entry>& Entries() {
  static auto& entries = *new std::unordered_map<int32_t, Entry>;
  return entries;
}
int32_t newest;
}  // namespace

int32_t Add(const void* type, void* pointer) {
  do newest = newest == std::numeric_limits<int32_t>::max() ? 1 : newest + 1;
  while (!Entries().try_emplace(newest, Entry{type, pointer}).second);
  return newest;
}

void* Find(const void* type, int32_t number) {
  auto found = Entries().find(number);
  return found != Entries().end() && found->second.type == type ? found->second.pointer : nullptr;
}

void Remove(int32_t number) { Entries().erase(number); }
}  // namespace qz::handles
