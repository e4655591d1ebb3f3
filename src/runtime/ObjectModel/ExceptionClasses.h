// The language's exceptions. All have the members of RuntimeException, and none of their own.
#pragma once
#include "runtime/ObjectModel/ObjectDefinition.h"
#include "runtime/ObjectModel/RuntimeExceptionFoundation.h"

namespace qz {
ObjectDefinition* RuntimeExceptionClass();

ObjectDefinition* NilObjectExceptionClass();
ObjectDefinition* NoOpenTransportClass();
ObjectDefinition* RegistryAccessErrorExceptionClass();
ObjectDefinition* SystemServiceNotAvailableExceptionClass();
ObjectDefinition* IllegalCastExceptionClass();
ObjectDefinition* InvalidParentExceptionClass();
ObjectDefinition* StackOverflowExceptionClass();
ObjectDefinition* TypeMismatchExceptionClass();
ObjectDefinition* OutOfBoundsExceptionClass();
ObjectDefinition* OutOfMemoryExceptionClass();
ObjectDefinition* KeyNotFoundExceptionClass();
ObjectDefinition* EndExceptionClass();  // leaves the running code when the application quits
ObjectDefinition* UnsupportedFormatExceptionClass();
ObjectDefinition* KeyChainExceptionClass();
ObjectDefinition* OLEExceptionClass();
ObjectDefinition* FunctionNotFoundExceptionClass();
ObjectDefinition* IllegalLockingException();
ObjectDefinition* ThreadRunningExceptionClass();
ObjectDefinition* ThreadEndExceptionClass();  // leaves the code of a killed thread

void AddRuntimeExceptions();  // to the classes that are found by name
}  // namespace qz
