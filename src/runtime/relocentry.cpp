#include "runtime/relocentry.h"

#include <cstring>
#include <iterator>
#include <new>

#include "platform/libraries.h"
#include "runtime/SimpleVector.h"
#include "runtime/alert.h"
#include "runtime/memory.h"

namespace qz {
// Only their addresses are taken, so none has its parameters here. The label keeps them apart from the functions' own
// declarations. Weak, so that one which isn't built is null.
namespace entrypoints {
#define ENTRY(name, ...) [[gnu::weak]] void name() asm(#name);
#define ALIAS(name, function, ...) ENTRY(function)
#include "runtime/relocentry.inc"
#undef ENTRY
#undef ALIAS
}  // namespace entrypoints

namespace {
constexpr char kFile[] = "relocentry";

// From the sizes of the result and of the parameters in bytes, as "4(41)". Pointers count as four. Two bits tell each
// size; for eight bytes there is no code but that of nothing.
consteval uint32_t ProcedureInformation(const char* sizes = "") {
  uint32_t word = *sizes ? 5 : 0;  // the calling convention
  for (int shift = 4; *sizes; ++sizes) {
    if (*sizes == '(' || *sizes == ')') continue;
    uint32_t code = *sizes == '4' ? 3 : *sizes == '8' ? 0 : *sizes - '0';
    word |= code << shift;
    shift += 2;
  }
  return word;
}

constexpr RelocEntry kFixedEntries[] = {
#define ENTRY(name, ...) {#name, entrypoints::name, ProcedureInformation(__VA_ARGS__), 0},
#define ALIAS(name, function, ...) {#name, entrypoints::function, ProcedureInformation(__VA_ARGS__), 0},
#include "runtime/relocentry.inc"
};
constexpr int32_t kFixedCount = std::size(kFixedEntries);

SimpleVector<const RelocEntry*>& AddedEntries() {
  static auto& entries = *new SimpleVector<const RelocEntry*>;
  return entries;
}

StringMap<const RelocEntry*>& EntriesByName() {
  static auto& entries = *[] {
    auto* made = new StringMap<const RelocEntry*>;
    for (const RelocEntry& each : kFixedEntries) made->Add(each.name, &each);
    return made;
  }();
  return entries;
}

// One block: the entry, then its name.
const RelocEntry* NewEntry(const char* name, RuntimeFunction function) {
  void* block = OSalloclen(sizeof(RelocEntry) + strlen(name) + 1);
  if (!block) return nullptr;
  char* copy = strcpy(static_cast<char*>(block) + sizeof(RelocEntry), name);
  return new (block) RelocEntry{copy, function, 0, 0};
}
}  // namespace

const RelocEntry* resolveRelocEntry(const MapKey& name) {
  const RelocEntry* found = nullptr;
  EntriesByName().Lookup(name, found);
  return found;
}

RuntimeFunction FindEntryPoint(const char* name) {
  if (!name) return nullptr;
  const RelocEntry* entry = resolveRelocEntry(name);
  if (entry && strcmp(entry->name, name) == 0) return entry->function;
  // Two functions can have names that differ in their case alone.
  if (RuntimeFunction exported = FindOwn(ThisLibrary(), name)) return exported;
  return entry ? entry->function : nullptr;
}

void AddRelocEntry(const char* name, RuntimeFunction function) {
  if (!function) return;
  if (const RelocEntry* known = resolveRelocEntry(name)) {
    if (known->function != function) FailedAssertion(kFile, 3250, "functionPtr == oldEntry->code");
    return;
  }
  const RelocEntry* added = NewEntry(name, function);
  if (!added) return FailedAssertion(kFile, 3254, "newEntry");
  AddedEntries().Append(added);
  EntriesByName().Add(added->name, added);
}

int32_t GetRelocEntryTableSize() { return kFixedCount + static_cast<int32_t>(AddedEntries().mQtyItems); }

const RelocEntry* GetRelocEntry(int32_t index) {
  if (index < 0 || index >= GetRelocEntryTableSize()) return nullptr;
  return index < kFixedCount ? &kFixedEntries[index] : AddedEntries()[static_cast<size_t>(index - kFixedCount)];
}
}  // namespace qz
