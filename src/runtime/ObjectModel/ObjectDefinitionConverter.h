// The runtime classes behind descriptions, made on first use, superclasses first.
#pragma once
#include "runtime/ObjectModel/ObjectDefinition.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"

namespace qz {
// The same one at each call. Where the application registered a class of that name, it is that one.
RuntimeClass* LookupObjectDefinition(ObjectDefinition* definition);

RuntimeObject* CreateInstance(ObjectDefinition* definition);  // a new object, for the caller
bool ObjectIsa(RuntimeObject* object, ObjectDefinition* definition);

// The description of an object's class, or of the nearest superclass that has one: the application's classes have none.
ObjectDefinition* DefinitionOf(RuntimeObject* object);
}  // namespace qz
