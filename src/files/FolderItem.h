// The language's FolderItem objects, for the library's own code, and the classes beside them.
#pragma once
#include "files/FolderItemImp/FolderItemImp.h"
#include "platform/saving.h"
#include "runtime/ObjectModel/ObjectDefinition.h"

namespace qz {
ObjectDefinition* FolderItemClass();
ObjectDefinition* PermissionsClass();
ObjectDefinition* SpecialFoldersClass();

// With a reference for the caller; null: there is no such item.
RuntimeObject* NewFolderItem(FolderItemRef imp);
RuntimeObject* NewFolderItem(std::string_view systemPath);

FolderItemImp* ImpOf(RuntimeObject* item);               // null for Nil, and for an object whose constructor failed
FolderItemImp* ImpOf(RuntimeObject* item, LookAt look);  // for who looks there at what is on the disk
int32_t BitsOf(RuntimeObject* permissions);
}  // namespace qz
