/* What the library tells of the system and its look. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT const int32_t gMacSystemVersion; /* in decimal digits: 0x1040 is 10.4.0 */
QZ_EXPORT const uint8_t gMacOSXAndUp;
QZ_EXPORT const uint8_t gUseCarbonFocusHandling; /* 0: the library's own panes keep the keyboard focus */
QZ_EXPORT const uint8_t gAquaMenus;              /* the Aqua look */
QZ_EXPORT const RGBColor gColors[6];             /* of the interface */

QZ_EXPORT int32_t gDrawOSXTextCoreGraphics; /* 1 while text is drawn smoothed */

/* Set by RuntimeInit. */
QZ_EXPORT FontStructure gSmallDialogFont;
QZ_EXPORT stringStorage* gEllipsis;
