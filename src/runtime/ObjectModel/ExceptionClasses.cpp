#include "runtime/ObjectModel/ExceptionClasses.h"

#include "qzruntime/runtime/ObjectModel/ExceptionClasses.h"
#include "runtime/ObjectModel/CallStack.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/intrinsicClass.h"
#include "runtime/memory.h"
#include "values/RuntimeArrayFoundation.h"

namespace qz {
ObjectDefinition* RuntimeExceptionClass() {
  static ObjectDefinition* const definition =
      Define({.name = "RuntimeException",
              .objectSize = sizeof(RuntimeException),
              .finalizer = Code<RuntimeExceptionFinalizer>(),
              .properties = {Field("Message As String", QZ_FIELD(RuntimeException, message)),
                             Field("ErrorNumber As Integer", QZ_FIELD(RuntimeException, errorNumber))},
              .methods = {Method<RuntimeExceptionStack>("Stack() As String()")},
              .entryPoints = {Code<RuntimeExceptionInitializer>()}});
  return definition;
}

#define SUBCLASSES(EACH)                                                        \
  EACH(NilObjectExceptionClass, "NilObjectException")                           \
  EACH(NoOpenTransportClass, "NoOpenTransportException")                        \
  EACH(RegistryAccessErrorExceptionClass, "RegistryAccessErrorException")       \
  EACH(SystemServiceNotAvailableExceptionClass, "ServiceNotAvailableException") \
  EACH(IllegalCastExceptionClass, "IllegalCastException")                       \
  EACH(InvalidParentExceptionClass, "InvalidParentException")                   \
  EACH(StackOverflowExceptionClass, "StackOverflowException")                   \
  EACH(TypeMismatchExceptionClass, "TypeMismatchException")                     \
  EACH(OutOfBoundsExceptionClass, "OutOfBoundsException")                       \
  EACH(OutOfMemoryExceptionClass, "OutOfMemoryException")                       \
  EACH(KeyNotFoundExceptionClass, "KeyNotFoundException")                       \
  EACH(EndExceptionClass, "EndException")                                       \
  EACH(UnsupportedFormatExceptionClass, "UnsupportedFormatException")           \
  EACH(KeyChainExceptionClass, "KeyChainException")                             \
  EACH(OLEExceptionClass, "OLEException")                                       \
  EACH(FunctionNotFoundExceptionClass, "FunctionNotFoundException")             \
  EACH(IllegalLockingException, "IllegalLockingException")                      \
  EACH(ThreadRunningExceptionClass, "ThreadAlreadyRunningException")            \
  EACH(ThreadEndExceptionClass, "ThreadEndException")

#define DESCRIBE(Function, className)                                                                          \
  ObjectDefinition* Function() {                                                                               \
    static ObjectDefinition* const definition = Define({.name = className, .super = RuntimeExceptionClass()}); \
    return definition;                                                                                         \
  }
SUBCLASSES(DESCRIBE)

#define LIST(Function, className) Function,
static constexpr ObjectDefinition* (*kClasses[])() = {RuntimeExceptionClass, SUBCLASSES(LIST)};

void InitExceptions() {
  for (auto describe : kClasses) LookupObjectDefinition(describe());
}

void AddRuntimeExceptions() {
  for (auto describe : kClasses) addIntrinsicClass(describe());
}

QZ_EXPORT RuntimeArray* RuntimeExceptionStack(RuntimeObject* object) {
  auto* exception = Instance<RuntimeException>(object);
  if (!exception->stack) {
    ArrayReference names = NewArray(kElementString);
    if (!names) return nullptr;
    string name;
    int32_t offset;
    for (const void* caller : std::span(exception->callers, exception->callerCount))
      if (DecodeStackInformation({nullptr, caller}, name, offset)) AppendString(names.get(), name.storage());
    exception->stack = names.Detach();
  }
  return RuntimeLockArray(exception->stack);
}

QZ_EXPORT void RuntimeExceptionInitializer(RuntimeObject* object) { ForgetCallers(Instance<RuntimeException>(object)); }
QZ_EXPORT void RuntimeExceptionFinalizer(RuntimeObject* object) {
  auto* exception = Instance<RuntimeException>(object);
  RemoveReference(std::exchange(exception->message, nullptr));
  ForgetCallers(exception);
}
}  // namespace qz
