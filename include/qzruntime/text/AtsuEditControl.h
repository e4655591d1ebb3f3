/* Typing into the edit field that has the keys, for callers that take events themselves. */
#pragma once
#include "qzruntime/abi.h"

/* One character as the event queue delivers it, with the code of its key (0: none) and the modifiers, as keys.h
 * names them. Answers whether a field has taken it. */
QZ_EXPORT uint8_t HandlePumpedUnicodeEvent(uint32_t character, int32_t keyCode, int32_t modifiers);
