/* SelectColor. */
#pragma once
#include "qzruntime/abi.h"

/* Lets the user choose a colour, 0x00RRGGBB, starting with the given one. False: cancelled, and the colour stays. */
QZ_EXPORT uint8_t selectColor(uint32_t* color, stringStorage* prompt);
