// Finding and loading the plug-ins that lie beside the application.
#pragma once
#include "files/FolderItemImp/FolderItemImp.h"

namespace qz {
void LoadPluginFiles(FolderItemImp& folder);  // those in it, in the order of their names
}  // namespace qz
