// The language's shapes.
#pragma once
#include "controls/ClickablePane.h"

namespace qz {
inline ClickEvents RectHooks, RoundRectHooks, OvalHooks, LineHooks;

ObjectDefinition* RectangleClass();
ObjectDefinition* RoundRectClass();
ObjectDefinition* OvalClass();
ObjectDefinition* LineClass();  // LineControl.cpp
}  // namespace qz
