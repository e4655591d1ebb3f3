// The functions that run on the current thread's stack, from the inside out.
#pragma once
#include "strings/KOVAstring.h"

namespace qz {
struct StackFrame {
  const void* base;           // above all that the function keeps on the stack; that of its caller lies higher
  const void* returnAddress;  // where the function goes on when what it calls returns
};

// Calls function(frame, value) for each until it answers false, beginning with the one whose base is `first`; null:
// with the caller. Functions marked QZ_RAISES are left out.
void CrawlStack(const void* first, bool (*function)(const StackFrame& frame, void* value), void* value);

// The function's name, and how far behind its beginning it goes on. False: nobody knows its name.
bool DecodeStackInformation(const StackFrame& frame, string& name, int32_t& offset);
}  // namespace qz
