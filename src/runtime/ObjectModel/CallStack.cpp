#include "runtime/ObjectModel/CallStack.h"

#include <unwind.h>

#include <new>
#include <utility>

#include "platform/symbols.h"

// The linker sets these around the functions that QZ_RAISES marks (RuntimeExceptionFoundation.h).
extern "C" __attribute__((visibility("hidden"))) const char __start_qz_raising[], __stop_qz_raising[];

namespace qz {
namespace {
struct Walk {
  const char* first;
  bool (*function)(const StackFrame&, void*);
  void* value;
  const char* returnAddress;  // of the frame whose base isn't known yet
};

// The unwinder tells of each function where the stack ended when it made its call. That is the base of the one called,
// which came before. So the outermost one, the system's entry into the thread, is never told.
_Unwind_Reason_Code Visit(_Unwind_Context* context, void* pointer) {
  auto& walk = *static_cast<Walk*>(pointer);
  auto* base = reinterpret_cast<const char*>(_Unwind_GetCFA(context));
  const char* code = std::exchange(walk.returnAddress, reinterpret_cast<const char*>(_Unwind_GetIP(context)));
  bool raises = code > __start_qz_raising && code <= __stop_qz_raising;
  const bool counts = code && base >= walk.first && !raises;
  return counts && !walk.function({base, code}, walk.value) ? _URC_END_OF_STACK : _URC_NO_REASON;
}
}  // namespace

void CrawlStack(const void* first, bool (*function)(const StackFrame&, void*), void* value) {
  auto* own = static_cast<const char*>(__builtin_dwarf_cfa());
  Walk walk = {first ? static_cast<const char*>(first) : own + 1, function, value, nullptr};
  _Unwind_Backtrace(Visit, &walk);
}

bool DecodeStackInformation(const StackFrame& frame, string& name, int32_t& offset) try {
  // The call may be the last instruction of its function.
  auto place = FindFunction(static_cast<const char*>(frame.returnAddress) - 1);
  if (!place) return false;
  name = string(place->function, kUTF8);
  offset = static_cast<int32_t>(place->offset) + 1;
  return true;
} catch (const std::bad_alloc&) {
  return false;
}
}  // namespace qz
