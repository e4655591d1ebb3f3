// Plug-ins, as far as start-up asks for them.
#pragma once

namespace qz {
void LoadPlugins();  // and registers their classes
}
