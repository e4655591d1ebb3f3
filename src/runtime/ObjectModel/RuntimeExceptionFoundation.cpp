#include "runtime/ObjectModel/RuntimeExceptionFoundation.h"

#include <cstring>
#include <utility>

#include "qzruntime/runtime/ObjectModel/ExceptionClasses.h"
#include "runtime/ObjectModel/CallStack.h"
#include "runtime/ObjectModel/ExceptionClasses.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/ObjectModel/RunningCode.h"
#include "runtime/alert.h"
#include "runtime/memory.h"
#include "values/RuntimeArrayFoundation.h"

namespace qz {
namespace {
constexpr char kFile[] = "RuntimeExceptionFoundation";

ExceptionFunction unhandledHook, raiseMonitor;

bool LeavesTheEvent() { return running.innermost == running.around; }

// While an exception waits in the innermost record, others are dropped, and nothing is made for them: the waiting one
// may be the spare.
bool IsOneWaiting() {
  return running.innermost && running.innermost->caught && !(LeavesTheEvent() && running.wasOccupied);
}

void Deliver(RuntimeObject* exception) {
  if (IsOneWaiting()) return;
  if (LeavesTheEvent()) running.raised = true;
  RuntimeHandler* record = running.innermost;
  if (!record || record->caught) return RuntimeUnhandledException(exception);
  record->caught = RuntimeLockObject(exception);
}

QZ_RAISES void KeepCallers(RuntimeException* exception) {
  static struct {
    const void* addresses[16384];  // the innermost; only endless recursion has more
    int32_t count;
  } found;
  found.count = 0;
  auto add = [](const StackFrame& frame, void*) {
    found.addresses[found.count++] = frame.returnAddress;
    return found.count < std::ssize(found.addresses);
  };
  CrawlStack(nullptr, add, nullptr);
  ForgetCallers(exception);
  size_t size = found.count * sizeof(void*);
  exception->callers = static_cast<const void**>(OSalloclen(size));
  if (!exception->callers) return;
  memcpy(exception->callers, found.addresses, size);
  exception->callerCount = found.count;
}

// Without memory a spare one serves, whose count of 0 keeps it from being released.
Object NewException(RuntimeClass* exceptionClass) {
  if (RuntimeObject* made = NewObject(exceptionClass)) return Object::Adopt(made);
  static RuntimeException spare;
  RuntimeExceptionFinalizer(&spare.object);
  spare.object = {exceptionClass->methods, exceptionClass, exceptionClass->events, 0, 0, nullptr, nullptr};
  spare.errorNumber = 0;
  return Object::Adopt(&spare.object);
}
}  // namespace

QZ_EXPORT void RuntimeOpenHandler(RuntimeHandler* record) {
  *record = {running.innermost, nullptr};
  running.innermost = record;
}

QZ_EXPORT void RuntimeCloseHandler(RuntimeHandler* record) { running.innermost = record->outer; }

QZ_EXPORT QZ_RAISES void RuntimeRaiseException(RuntimeObject* exception) {
  if (!exception || IsOneWaiting()) return;
  if (IsRuntimeException(exception)) KeepCallers(Instance<RuntimeException>(exception));
  if (raiseMonitor) raiseMonitor(exception);
  Deliver(exception);
}

QZ_EXPORT void RuntimeReraiseException(RuntimeObject* exception) {
  if (exception) Deliver(exception);
}

void SetUnhandledExceptionHook(ExceptionFunction hook) { unhandledHook = hook; }
void SetExceptionMonitor(ExceptionFunction monitor) { raiseMonitor = monitor; }

QZ_EXPORT void RuntimeUnhandledException(RuntimeObject* exception) {
  if (!unhandledHook) return FailedAssertion(kFile, 796, "0");
  unhandledHook(exception);
}

bool IsRuntimeException(RuntimeObject* exception) {
  RuntimeClass* root = LookupObjectDefinition(RuntimeExceptionClass());
  return root && RuntimeObjectIsa(exception, root);
}

void ForgetCallers(RuntimeException* exception) {
  OSfreelen(std::exchange(exception->callers, nullptr), exception->callerCount * sizeof(void*));
  exception->callerCount = 0;
  RuntimeUnlockArray(std::exchange(exception->stack, nullptr));
}

QZ_RAISES Raised RaiseExceptionClass(RuntimeClass* exceptionClass) {
  if (!exceptionClass) {
    FailedAssertion(kFile, 707, "exclass");
    return {};
  }
  if (!IsOneWaiting()) RuntimeRaiseException(NewException(exceptionClass).get());
  return {};
}

QZ_RAISES Raised RaiseExceptionClass(ObjectDefinition* definition) {
  return RaiseExceptionClass(LookupObjectDefinition(definition));
}

QZ_RAISES Raised RaiseExceptionClassWMessage(ObjectDefinition* definition, const string& message, int32_t errorNumber) {
  RuntimeClass* exceptionClass = LookupObjectDefinition(definition);
  if (!exceptionClass || IsOneWaiting()) return {};
  Object made = NewException(exceptionClass);
  auto* exception = Instance<RuntimeException>(made.get());
  exception->message = message.ExtractStringStorage();
  exception->errorNumber = errorNumber;
  RuntimeRaiseException(made.get());
  return {};
}

QZ_RAISES Raised RaiseNilObject() { return RaiseExceptionClass(NilObjectExceptionClass()); }
QZ_RAISES Raised RaiseOutOfBounds() { return RaiseExceptionClass(OutOfBoundsExceptionClass()); }
QZ_RAISES Raised RaiseIllegalCast() { return RaiseExceptionClass(IllegalCastExceptionClass()); }
QZ_RAISES Raised RaiseOutOfMemory() { return RaiseExceptionClass(OutOfMemoryExceptionClass()); }

QZ_EXPORT QZ_RAISES void RaiseNilObjectException() { (void)RaiseNilObject(); }
QZ_EXPORT QZ_RAISES void RaiseOutOfBoundsException() { (void)RaiseOutOfBounds(); }
QZ_EXPORT QZ_RAISES void RuntimeNilObject() { (void)RaiseNilObject(); }
QZ_EXPORT QZ_RAISES void RuntimeRaiseFunctionNotFoundException(stringStorage* function, stringStorage* library) {
  string message = "Could not load " + string(function) + " from " + string(library);
  (void)RaiseExceptionClassWMessage(FunctionNotFoundExceptionClass(), message, 0);
}
}  // namespace qz
