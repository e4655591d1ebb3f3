/*
 * Links every TextMemory into one list, through which ForgetText reaches them all.
 */
#include "strings/remembered.h"

namespace qz {
namespace {
TextMemory* memories;
}

// Nothing takes a memory out of the list again.
TextMemory::TextMemory() : next_(std::exchange(memories, this)) {}

void ForgetText(stringStorage* text) {
  for (TextMemory* memory = memories; memory; memory = memory->next_) memory->Forget(text);
}
}  // namespace qz
