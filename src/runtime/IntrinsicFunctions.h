// The global functions of the language that compiled code finds by name.
#pragma once

namespace qz {
void CreateIntrinsicFunctions();
}
