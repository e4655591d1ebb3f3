// The language's shapes: controls that a window shows without a worker of their own.
#pragma once
#include "controls/ClickablePane.h"

namespace qz {
inline ClickEvents RectHooks, RoundRectHooks, OvalHooks, LineHooks;

ObjectDefinition* RectangleClass();
ObjectDefinition* RoundRectClass();
ObjectDefinition* OvalClass();
ObjectDefinition* LineClass();  // LineControl.cpp
}  // namespace qz
