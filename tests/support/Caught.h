// What a function raises.
#pragma once
#include <string>

#include "runtime/ObjectModel/RuntimeExceptionFoundation.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "strings/KOVAstring.h"

// The name of the exception's class; empty when nothing was raised.
template <class Run>
std::string Caught(Run run) {
  RuntimeHandler record;
  RuntimeOpenHandler(&record);
  run();
  RuntimeCloseHandler(&record);
  if (!record.caught) return "";
  std::string name(qz::Bytes(RuntimeClassOf(record.caught)->name));
  RuntimeUnlockObject(record.caught);
  return name;
}
