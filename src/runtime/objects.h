// Types by name, and the application's code for an event.
#pragma once
#include "qzruntime/runtime/objects.h"
#include "runtime/ObjectModel/MemberDeclaration.h"
#include "strings/KOVAstring.h"

namespace qz {
struct ObjectHook;

struct ArrayType : PropertyType {
  const PropertyType* elementType;
  int32_t dimensions;
};

// "Integer", "String", or the class of that name, described or not. Regardless of case; null for the empty name.
const PropertyType* TypeNamed(DeclaredType type);
const PropertyType* ArrayOf(const PropertyType* element);

string GetName(const PropertyType* type);                // "String()" for an array
string BuildLinkNameTypeCode(const PropertyType* type);  // "i4", "a1s", "o<Pen>"; see ObjectDefinition.h

// The application's handler of an event, or null. For a null object too.
RuntimeFunction FindObjectCode(RuntimeObject* object, const ObjectHook* hook);
// The library's own handler of an event, as the classes of the object bind it.
RuntimeFunction FindObjectCodeInstance(RuntimeObject* object, const ObjectHook* hook);
}  // namespace qz
