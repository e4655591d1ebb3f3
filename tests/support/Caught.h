// What a function raises.
#pragma once
#include <string>

#include "runtime/ObjectModel/RuntimeExceptionFoundation.h"
#include "strings/KOVAstring.h"

// The name of the exception's class; empty when nothing was raised.
template <class Run>
std::string Caught(Run run) {
  qz::Object exception = qz::CatchException(run);
  return exception ? std::string(qz::Bytes(exception->runtimeClass->name)) : "";
}
