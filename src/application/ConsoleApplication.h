// The classes of programs without windows.
#pragma once
#include "runtime/ObjectModel/ObjectDefinition.h"

namespace qz {
ObjectDefinition* ConsoleApplicationClass();
ObjectDefinition* ServiceApplicationClass();
ObjectDefinition* StdInputStreamClass();
ObjectDefinition* StdOutputStreamClass();

void SetConsoleApplicationObject(RuntimeObject* application);  // which is held
RuntimeObject* GetConsoleApplicationObject();                  // borrowed
}  // namespace qz
