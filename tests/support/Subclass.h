// A class as an application makes it: "Class name Inherits super", with handlers of some events.
#pragma once
#include <map>
#include <string>

#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "strings/KOVAstring.h"

inline RuntimeClass* Subclass(const char* name, qz::ObjectDefinition* super,
                              const std::map<std::string, RuntimeFunction>& handlers) {
  RuntimeClass* base = qz::LookupObjectDefinition(super);
  RuntimeClass* made = qz::NewClass({base, base->methodCount, base->interfaceCount, base->eventCount,
                                     base->memberFunctionCount, base->propertyCount});
  made->name = qz::string(name).Detach();
  for (int32_t i = 0; i < made->eventCount; ++i)
    if (auto found = handlers.find(std::string(qz::Bytes(made->events[i].name))); found != handlers.end())
      made->events[i].code = found->second;
  return made;
}
