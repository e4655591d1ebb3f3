// The tag that explains what the mouse rests on. There is at most one.
#pragma once
#include <string_view>

#include "platform/toolbox/Rect.h"

namespace qz {
void ShowHelpTag(Point mouse, std::string_view text);  // below the mouse, on its screen; the text is in UTF-8
void HideHelpTag();
}  // namespace qz
