// The runtime classes behind descriptions, made on first use, superclasses first.
#pragma once
#include "runtime/ObjectModel/ObjectDefinition.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"

namespace qz {
// The library's own class, the same one at each call. An application's class of that name never stands for it: nobody
// outside knows what the library keeps in its objects.
RuntimeClass* LookupObjectDefinition(ObjectDefinition* definition);

RuntimeObject* CreateInstance(ObjectDefinition* definition);  // a new object, for the caller
bool ObjectIsa(RuntimeObject* object, ObjectDefinition* definition);

// The description of an object's class, or of the nearest superclass that has one: the application's classes have none.
ObjectDefinition* DefinitionOf(RuntimeObject* object);
}  // namespace qz
