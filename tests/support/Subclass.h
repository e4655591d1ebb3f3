// Classes as an application makes them.
//
//   Subclass("Form", WindowBaseClass(), {On(WindowHooks.Open, [](RuntimeObject* window) { ... })})
//
// is "Class Form Inherits Window" with a handler of Open. A handler is a function or a lambda without captures, and one
// with another result or other parameters than its event doesn't compile. The events of some classes stand in no
// header; a test declares such a one as its class does: On(Event<void()>("Action()"), ...).
#pragma once
#include <stdexcept>
#include <string>
#include <vector>

#include "runtime/ObjectModel/Event.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"

namespace qz {
struct HandledEvent {
  const char* declaration;
  RuntimeFunction handler;
};
template <class Signature>
HandledEvent On(const Event<Signature>& event, typename Event<Signature>::Handler handler) {
  return {event.declaration, reinterpret_cast<RuntimeFunction>(handler)};
}

// In the event table. The nearest class that declares the event has it; none is an error in the test.
inline int32_t PlaceOfEvent(const char* declaration, const ObjectDefinition* itsClass) {
  const MemberDeclaration event = ParseDeclaration(declaration);
  for (; itsClass; itsClass = itsClass->super)
    for (const ObjectHook& each : itsClass->hooks)
      if (each.name == event.name && each.parameterText == event.parameterText && each.resultText == event.resultText)
        return each.index;
  throw std::logic_error(declaration + std::string(" is no event of the class"));
}

inline RuntimeClass* Subclass(const char* name, ObjectDefinition* super, const std::vector<HandledEvent>& events = {}) {
  RuntimeClass* base = LookupObjectDefinition(super);
  RuntimeClass* made = NewClass({base, base->methodCount, base->interfaceCount, base->eventCount,
                                 base->memberFunctionCount, base->propertyCount});
  made->name = string(name).Detach();
  for (const HandledEvent& each : events) made->events[PlaceOfEvent(each.declaration, super)].code = each.handler;
  return made;
}

// A method of such a class. Nothing checks whether the code fits the name by which it is linked.
template <class Function>
RuntimeEntry CompiledMethod(const std::string& linkName, Function* code) {
  return {reinterpret_cast<RuntimeFunction>(code), string(linkName.c_str()).Detach()};
}

// "Class name Implements interface", with the one of its methods that a test needs.
inline RuntimeClass* Implementing(const std::string& name, ObjectDefinition* interface, const std::string& method,
                                  RuntimeEventHandler code) {
  RuntimeClass* made = NewClass({.interfaceCount = 1});
  made->name = string(name.c_str()).Detach();
  RuntimeEntry* methods = RuntimeNewVtable(1);
  *methods = CompiledMethod(name + "." + method + "%%o<" + name + ">", code);
  *Interfaces(made) = {LookupObjectDefinition(interface), 1, methods};
  return made;
}
}  // namespace qz
