// The pen of a drawing tablet.
#pragma once
#include <cstdint>

namespace qz {
struct Pen {
  enum Type : uint8_t { kNone, kTip, kEraser };
  Type type = kNone;      // that points; kNone: something else does, as a mouse
  uint16_t pressure = 0;  // UINT16_MAX: all that the tablet can tell
  uint32_t buttons = 0;   // 1 << 0 while the tip touches the tablet, and so on
};
}  // namespace qz
