// What the running application can choose of the library.
#pragma once

namespace qz {
inline bool drawsControlsItself = false;  // as RuntimeThreed answers. Nothing but a test sets it
}  // namespace qz
