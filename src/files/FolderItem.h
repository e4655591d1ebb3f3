// The language's FolderItem objects, as far as other folders make them.
#pragma once
#include <string_view>

#include "qzruntime/abi.h"

namespace qz {
RuntimeObject* NewFolderItem(std::string_view systemPath);  // with a reference for the caller; null: there is none
}
