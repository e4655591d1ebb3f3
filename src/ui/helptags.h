// Which pane explains itself to the user: the one that the mouse rests on for a second.
#pragma once
#include "ui/SubPane.h"

namespace qz {
void ShowBalloonHelp(SubPane* pane);  // that the mouse is on; null: none that has a text
void BalloonHelpChanged(SubPane* pane);
}  // namespace qz
