#include "runtime/ObjectModel/RuntimeExceptionFoundation.h"

#include <utility>

#include "runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "runtime/alert.h"
#include "strings/KOVAstring.h"

namespace qz {
namespace {
constexpr char kFile[] = "RuntimeExceptionFoundation";

HandlerChain chain;
ExceptionFunction unhandledHook;

// Hands the exception to the innermost record.
void Deliver(RuntimeObject* exception) {
  RuntimeHandler* record = chain.innermost;
  if (!record || (record->caught && record == chain.occupied)) return RuntimeUnhandledException(exception);
  if (!record->caught) record->caught = RuntimeLockObject(exception);
}

void FinalizeException(RuntimeObject* object) {
  auto* exception = reinterpret_cast<RuntimeException*>(object);
  RemoveReference(std::exchange(exception->message, nullptr));
}

struct Classes {
  RuntimeClass* root = ExceptionClass("RuntimeException");
  RuntimeClass* nilObject = ExceptionClass("NilObjectException");
  RuntimeClass* outOfBounds = ExceptionClass("OutOfBoundsException");
  RuntimeClass* illegalCast = ExceptionClass("IllegalCastException");
  RuntimeClass* outOfMemory = ExceptionClass("OutOfMemoryException");
};
const Classes& Known() {
  static const Classes classes;
  return classes;
}
}  // namespace

QZ_EXPORT void RuntimeOpenHandler(RuntimeHandler* record) {
  *record = {chain.innermost, nullptr};
  chain.innermost = record;
}

QZ_EXPORT void RuntimeCloseHandler(RuntimeHandler* record) { chain.innermost = record->outer; }

HandlerChain SwapHandlers(HandlerChain next) { return std::exchange(chain, next); }

RunningEvent::RunningEvent() : outer_(chain.occupied) {
  chain.occupied = chain.innermost && chain.innermost->caught ? chain.innermost : nullptr;
}
RunningEvent::~RunningEvent() { chain.occupied = outer_; }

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
  RuntimeClass* made = NewClass({.super = name == kRoot ? nullptr : ExceptionClass(kRoot.data())});
  if (!made) return nullptr;
  made->name = string(name).Detach();
  made->instanceSize = sizeof(RuntimeException);
  if (name == kRoot) made->finalizer = FinalizeException;
  return made;
}

void InitExceptions() { Known(); }

bool IsRuntimeException(RuntimeObject* exception) { return Known().root && RuntimeObjectIsa(exception, Known().root); }

Raised RaiseExceptionClass(RuntimeClass* exceptionClass) {
  if (!exceptionClass) {
    FailedAssertion(kFile, 707, "exclass");
    return {};
  }
  if (auto exception = Object::Adopt(NewObject(exceptionClass))) {
    RuntimeRaiseException(exception.get());
  } else {
    static RuntimeException spare;  // for lack of memory; its count of 0 keeps it from being released
    spare.object.methodTable = exceptionClass->methods;
    spare.object.runtimeClass = exceptionClass;
    RuntimeRaiseException(&spare.object);
  }
  return {};
}
Raised RaiseNilObject() { return RaiseExceptionClass(Known().nilObject); }
Raised RaiseOutOfBounds() { return RaiseExceptionClass(Known().outOfBounds); }
Raised RaiseIllegalCast() { return RaiseExceptionClass(Known().illegalCast); }
Raised RaiseOutOfMemory() { return RaiseExceptionClass(Known().outOfMemory); }

QZ_EXPORT void RaiseNilObjectException() { (void)RaiseNilObject(); }
QZ_EXPORT void RaiseOutOfBoundsException() { (void)RaiseOutOfBounds(); }
QZ_EXPORT void RuntimeNilObject() { (void)RaiseNilObject(); }
}  // namespace qz
