// Raising from inside the library: `return RaiseNilObject();` leaves at once with a neutral value (null, 0, false).
// In a void function: `return void(RaiseNilObject());`.
#pragma once
#include <optional>

#include "qzruntime/runtime/ObjectModel/RuntimeExceptionFoundation.h"

namespace qz {
struct [[nodiscard]] Raised {
  template <class T>
  operator T() const {
    return T{};
  }
  template <class T>
  operator std::optional<T>() && = delete;  // would compile to an optional that holds 0
};
Raised RaiseNilObject();
Raised RaiseOutOfBounds();
Raised RaiseIllegalCast();
Raised RaiseOutOfMemory();
Raised RaiseExceptionClass(RuntimeClass* exceptionClass);

// The class of that name. Until a built-in one is registered, a plain class stands in, so that every failure is caught.
RuntimeClass* ExceptionClass(const char* name);
void InitExceptions();                              // makes those that the library raises, while there is memory
bool IsRuntimeException(RuntimeObject* exception);  // has the fields below; any object can be raised

// The fields of every exception, behind the object's head.
struct RuntimeException {
  RuntimeObject object;
  int32_t errorNumber;
  stringStorage* message;
  RuntimeArray* stack;
};

using ExceptionFunction = void (*)(RuntimeObject* exception);
void SetUnhandledExceptionHook(ExceptionFunction hook);   // null: none
void UnhandledExceptionFilter(RuntimeObject* exception);  // start-up's hook: asks the application, then ends it

// The open records of a language thread.
struct HandlerChain {
  RuntimeHandler* innermost = nullptr;
  RuntimeHandler* occupied = nullptr;  // in which an exception waited already when the running event handler began
};
HandlerChain SwapHandlers(HandlerChain next);  // when another thread goes on; answers those of the one so far

// Lives while an event handler of the application runs: what that raises does not count as a second raise of the code
// that waits for it.
class RunningEvent {
 public:
  RunningEvent();
  ~RunningEvent();
  RunningEvent(const RunningEvent&) = delete;
  RunningEvent& operator=(const RunningEvent&) = delete;

 private:
  RuntimeHandler* outer_;
};
}  // namespace qz
