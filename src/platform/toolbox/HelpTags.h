// The tag that explains what the mouse rests on, or shows what it drags. There is at most one.
#pragma once
#include <string_view>

#include "platform/toolbox/Rect.h"

namespace qz {
// Below the mouse, on its screen. The text is in UTF-8; the picture is one of toolbox/Pictures.h, and is made smaller
// where it is large.
void ShowHelpTag(Point mouse, std::string_view text);
bool ShowPictureTag(Point mouse, std::string_view picture);  // false: it is none
void MoveHelpTag(Point mouse);                               // along with it
void HideHelpTag();
}  // namespace qz
