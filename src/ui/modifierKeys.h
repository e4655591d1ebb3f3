// Which modifier keys are held now, by the bits of Events.h: for code that has no event to read them from.
#pragma once
#include <cstdint>

namespace qz {
uint32_t CurrentModifierKeys();           // Command, Shift, Option and Control; others don't count, here or below
bool ModifierKeysDown(uint32_t wanted);   // every one of these
bool IsOurCopyClick(uint32_t modifiers);  // Shift and Option without Command: the click copies what lies there
}  // namespace qz
