// What the mouse pointer looks like over the application's windows.
//
//   EstablishCursor(GetCursor(SystemCursor::kIBeam));
#pragma once
#include <cstdint>
#include <memory>
#include <string_view>

namespace qz {
struct PointerLook;                                      // platform/display/Display.h
using MouseCursor = std::shared_ptr<const PointerLook>;  // null: none

enum class SystemCursor : uint8_t {
  // On a desktop, those of the user's cursor theme.
  kArrow,
  kCopy,
  kAlias,
  kIBeam,
  kWatch,
  kClosedHand,
  kOpenHand,
  kPointingHand,
  kSplitLeftRight,
  kSplitUpDown,
  kNotAllowed,
  // The same everywhere.
  kLeftRight,
  kUpDown,
  kRisingDiagonal,
  kFallingDiagonal,
  kAllDirections,
  kMagnifyLarger,
  kMagnifySmaller,
  kInvisible
};
MouseCursor GetCursor(SystemCursor which);

// From resources; null: they are broken.
MouseCursor ReadCursor(std::string_view resource);       // 'CURS', black and white
MouseCursor ReadColorCursor(std::string_view resource);  // 'crsr'

void EstablishCursor(const MouseCursor& cursor);  // null: leaves it as it is
inline void SetCursorArrow() { EstablishCursor(GetCursor(SystemCursor::kArrow)); }
void HideCursor();  // until ShowCursor has been called as often
void ShowCursor();
void ObscureCursor();             // until the mouse moves: somebody types
void ShowBusyCursor(bool shows);  // the watch, whatever is established or obscured
}  // namespace qz
