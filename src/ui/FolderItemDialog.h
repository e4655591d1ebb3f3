// The language's dialogs for files and folders. The dialog itself is FileDialog.h.
#pragma once
#include "runtime/ObjectModel/ObjectDefinition.h"

namespace qz {
ObjectDefinition* FolderItemDialogClass();
ObjectDefinition* OpenDialogClass();
ObjectDefinition* SaveAsDialogClass();
ObjectDefinition* SelectFolderDialogClass();
}  // namespace qz
