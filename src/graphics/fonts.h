// Fonts by name and style, as controls and graphics keep them.
//
// A name is that of an installed font, or stands for a role: "System" and "SmallSystem" are the theme's fonts, also
// with ".UTF8" or ".UTF16" behind; "System.SystemFont" and "System.ApplicationFont" have the numbers 0 and 1. "Sans",
// "Serif" and "Monospace" are what the machine has for these.
#pragma once
#include <cstdint>

#include "qzruntime/graphics/fonts.h"
#include "strings/KOVAstring.h"

namespace qz {
int16_t LookupFont(const string& name);                    // its number in Fonts.h; 0 when there is no such font
int16_t LookupFontSize(const string& name, int32_t size);  // the size; when that is 0 or less, the usual one

// In each of these records the name is owned.
bool CopyFont(FontStructure& target, const FontStructure& other);  // whether that changed anything
void EstablishFont(const FontStructure& font);                     // for the text of the current port
uint8_t getMacStyle(const FontStructure& font);                    // as TextFaceBits
void SetMacStyle(FontStructure& font, uint8_t style);              // adds what is in the style; takes nothing away
}  // namespace qz
