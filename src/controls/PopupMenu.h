// A button that shows the chosen row and opens the others as a menu.
#pragma once
#include "controls/ComboBox.h"

namespace qz {
ComboBox* NewPopupMenu(const FontStructure& font, SubPane* owner, int32_t tabPanelIndex, const Rect& bounds);
}
