// The tag that explains what the mouse rests on, or shows what it drags. There is at most one.
#pragma once
#include <string_view>

#include "platform/toolbox/Rect.h"

namespace qz {
void ShowHelpTag(Point mouse, std::string_view text);  // below the mouse, on its screen; the text is in UTF-8
void MoveHelpTag(Point mouse);                         // along with it
void HideHelpTag();
}  // namespace qz
