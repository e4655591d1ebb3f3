// What the desktop tells all programs on an X server.
#include <cstdlib>

#include "platform/display/X11Display.h"

namespace qz {
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const std::string_view settings(reinterpret_cast<const char*>(data), size);
  for (const char* name : {"Gtk/FontName", "Net/ThemeName", "A", ""})
    if (settings.find(FindDesktopSetting(settings, name)) == settings.npos) abort();
  return 0;
}
}  // namespace qz
