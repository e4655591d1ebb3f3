// The main loop, as far as the rest of the library asks for it.
#pragma once

namespace qz {
bool IsAppShuttingDown();  // Quit was called: the loop ends after this pass
}
