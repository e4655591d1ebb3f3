// Cursors from resources, as both kinds, and shown.
#include "platform/toolbox/Cursors.h"

#include "platform/display/Display.h"

namespace qz {
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  [[maybe_unused]] static const bool isThere = (SetDisplay(NewMemoryDisplay(400, 300)), true);
  const std::string_view resource(reinterpret_cast<const char*>(data), size);
  for (const MouseCursor& cursor : {ReadCursor(resource), ReadColorCursor(resource)}) EstablishCursor(cursor);
  return 0;
}
}  // namespace qz
