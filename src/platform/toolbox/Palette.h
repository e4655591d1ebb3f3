// The colours of the built-in theme, 0x00RRGGBB. All that the system draws by itself takes them from here.
#pragma once
#include <cstdint>

namespace qz::theme {
enum Color : uint32_t {
  kWindow = 0xF6F5F4,  // and dialogs
  kField = 0xFFFFFF,   // and lists, and documents
  kText = 0x2E3436,
  kDimText = 0x9A9996,  // of what is disabled
  kLine = 0xC6C1BC,     // and borders
  kDimLine = 0xDAD8D6,

  kButton = 0xFFFFFF,
  kPressedButton = 0xDAD6D2,
  kAccent = 0x3584E4,  // the default button, what is on, where the keys go
  kAccentLine = 0x1B6ACB,
  kPressedAccent = 0x1C62B8,
  kAccentText = 0xFFFFFF,

  kSelection = 0xB3D7FF,     // behind selected letters, which stay dark
  kDimSelection = 0xDAD6D2,  // a selected row, while the keys go elsewhere
  kHeading = 0xFAFAFA,       // of a list
  kHeadingText = 0x77767B,
  kHighlight = 0x808080,  // around what would take a drop

  kStop = 0xD93A2F,  // the signs of alerts; a note has the accent
  kCaution = 0xFFC928,

  kTitleBar = 0xEBE9E7,  // in memory, as is the desktop
  kDesktop = 0x5B7793
};
}  // namespace qz::theme
