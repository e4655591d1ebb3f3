#include "runtime/ObjectModel/RuntimeExceptionFoundation.h"

#include <vector>

#include "runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "runtime/alert.h"
#include "strings/KOVAstring.h"

namespace qz {
namespace {
constexpr char kFile[] = "RuntimeExceptionFoundation";

RuntimeHandler* innermost;
ExceptionFunction unhandledHook;

// Records whose exception waits, with the event that was running when it came.
uint64_t event;
struct Waiting {
  RuntimeHandler* record;
  uint64_t event;
};
std::vector<Waiting>& WaitingRecords() {
  static auto& records = *new std::vector<Waiting>;
  return records;
}

// Hands the exception to the innermost record.
void Deliver(RuntimeObject* exception) {
  if (!innermost) return RuntimeUnhandledException(exception);
  auto& waiting = WaitingRecords();
  if (!innermost->caught) {
    innermost->caught = RuntimeLockObject(exception);
    waiting.push_back({innermost, event});
    return;
  }
  for (const Waiting& each : waiting)
    if (each.record == innermost && each.event != event) return RuntimeUnhandledException(exception);
}

void FinalizeException(RuntimeObject* object) {
  auto* exception = reinterpret_cast<RuntimeException*>(object);
  RemoveReference(std::exchange(exception->message, nullptr));
}
}  // namespace

QZ_EXPORT void RuntimeOpenHandler(RuntimeHandler* record) {
  *record = {innermost, nullptr};
  innermost = record;
}

QZ_EXPORT void RuntimeCloseHandler(RuntimeHandler* record) {
  innermost = record->outer;
  if (record->caught) std::erase_if(WaitingRecords(), [&](const Waiting& each) { return each.record == record; });
}

RuntimeHandler* SwapHandlers(RuntimeHandler* next) { return std::exchange(innermost, next); }

void BeginEvent() { ++event; }

QZ_EXPORT void RuntimeRaiseException(RuntimeObject* exception) {
  if (exception) Deliver(exception);
}

QZ_EXPORT void RuntimeReraiseException(RuntimeObject* exception) {
  if (exception) Deliver(exception);
}

void SetUnhandledExceptionHook(ExceptionFunction hook) { unhandledHook = hook; }

QZ_EXPORT void RuntimeUnhandledException(RuntimeObject* exception) {
  if (!unhandledHook) return FailedAssertion(kFile, 796, "0");
  unhandledHook(exception);
}

RuntimeClass* ExceptionClass(const char* name) {
  if (RuntimeClass* known = FindClass(name)) return known;
  constexpr std::string_view kRoot = "RuntimeException";
  RuntimeClass* made = RuntimeNewClass(name == kRoot ? nullptr : ExceptionClass(kRoot.data()), 0, 0, 0, 0, 0);
  if (!made) return nullptr;
  made->name = string(name).Detach();
  made->instanceSize = sizeof(RuntimeException);
  if (name == kRoot) made->finalizer = FinalizeException;
  return made;
}

Raised RaiseExceptionClass(RuntimeClass* exceptionClass) {
  if (!exceptionClass) {
    FailedAssertion(kFile, 707, "exclass");
    return {};
  }
  RuntimeRaiseException(Object::Adopt(RuntimeNewObject(exceptionClass)).get());
  return {};
}

// Making an exception can fail and raise in turn. Where there is no memory for one, there is none for the next either.
static Raised Raise(const char* name) {
  static int inTheMaking;
  if (inTheMaking == 10) {
    FailedAssertion(kFile, 0, name);
    return {};
  }
  ++inTheMaking;
  RuntimeClass* exceptionClass = ExceptionClass(name);
  auto exception = Object::Adopt(exceptionClass ? RuntimeNewObject(exceptionClass) : nullptr);
  --inTheMaking;
  RuntimeRaiseException(exception.get());
  return {};
}
Raised RaiseNilObject() { return Raise("NilObjectException"); }
Raised RaiseOutOfBounds() { return Raise("OutOfBoundsException"); }
Raised RaiseIllegalCast() { return Raise("IllegalCastException"); }
Raised RaiseOutOfMemory() { return Raise("OutOfMemoryException"); }

QZ_EXPORT void RaiseNilObjectException() { (void)RaiseNilObject(); }
QZ_EXPORT void RaiseOutOfBoundsException() { (void)RaiseOutOfBounds(); }
QZ_EXPORT void RuntimeNilObject() { (void)RaiseNilObject(); }
}  // namespace qz
