// The language's cursors.
#pragma once
#include "platform/toolbox/Cursors.h"
#include "runtime/ObjectModel/ObjectDefinition.h"

namespace qz {
ObjectDefinition* MouseCursorClass();
ObjectDefinition* CursorsModule();

RuntimeObject* NewMouseCursor(const MouseCursor& cursor);  // with a reference for the caller
MouseCursor CursorOf(RuntimeObject* mouseCursor);          // null for Nil

MouseCursor GetCustomCursor(int16_t id);  // from the application's resources; where it isn't there, the arrow

void UpdateMouseCursor();  // to that of the pane under the mouse
}  // namespace qz
