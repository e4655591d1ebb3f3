// Raising from inside the library: `return RaiseNilObject();` leaves at once with a neutral value (null, 0, false).
// In a void function: `return void(RaiseNilObject());`.
#pragma once
#include <optional>

#include "qzruntime/runtime/ObjectModel/RuntimeExceptionFoundation.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"

namespace qz {
struct ObjectDefinition;
class string;

struct [[nodiscard]] Raised {
  // Without this, a raise at the end of a function would be a plain jump, and the exception's Stack would not name the
  // function that raised.
  ~Raised() {}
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
Raised RaiseExceptionClass(ObjectDefinition* definition);  // those of the library are in ExceptionClasses.h
Raised RaiseExceptionClassWMessage(ObjectDefinition* definition, const string& message, int32_t errorNumber);

// For functions that only raise on behalf of their callers: stacks leave them out.
#define QZ_RAISES __attribute__((section("qz_raising")))

// Runs it, and answers the exception that leaves it; null: none.
template <class Run>
Object CatchException(Run run) {
  RuntimeHandler record;
  RuntimeOpenHandler(&record);
  run();
  RuntimeCloseHandler(&record);
  return Object::Adopt(record.caught);
}

void InitExceptions();                              // makes the library's, while there is memory
bool IsRuntimeException(RuntimeObject* exception);  // has the fields below; any object can be raised

// The fields of every exception, behind the object's head.
struct RuntimeException {
  RuntimeObject object;
  int32_t errorNumber;
  stringStorage* message;
  const void** callers;  // where the functions go on that ran when it was raised
  int32_t callerCount;
  RuntimeArray* stack;  // their names, made when somebody asks
};
void ForgetCallers(RuntimeException* exception);

using ExceptionFunction = void (*)(RuntimeObject* exception);
void SetUnhandledExceptionHook(ExceptionFunction hook);   // null: none
void SetExceptionMonitor(ExceptionFunction monitor);      // told of each raise before it is delivered; null: nobody
void UnhandledExceptionFilter(RuntimeObject* exception);  // start-up's hook: asks the application, then ends it

}  // namespace qz
