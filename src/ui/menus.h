// Menus, as far as start-up asks for them.
#pragma once

namespace qz {
void TryInstallCMM();  // prepares contextual menus
}
