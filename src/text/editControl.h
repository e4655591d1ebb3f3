// Editors, as far as the shutdown asks for them.
#pragma once

namespace qz {
void editControlShellShutdown();  // releases what the editors share
}
