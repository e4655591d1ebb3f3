// What the captions of controls and menu items need before they are drawn.
#pragma once
#include "strings/KOVAstring.h"

namespace qz {
// The caption without its "&" markers, each of which makes the character behind it the mnemonic. "&&" shows one "&",
// and so does one before a space. `mnemonic` receives the last one's character, or 0: a byte in single-byte text,
// otherwise its Unicode value.
string StripAmpersand(const string& caption, uint32_t* mnemonic = nullptr);

// In the encoding of the current port's font. ASCII and unlabelled texts stay as they are.
string ConvertToFontScript(const string& text);
}  // namespace qz
