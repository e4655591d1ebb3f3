// Bringing texts into other encodings, and choosing one that two texts can share.
#pragma once
#include "strings/KOVAstring.h"

namespace qz {
// The text in that encoding. Comes back as it is when either encoding is unknown or there is no such conversion. The
// last result is remembered, so that a label which is converted at each redraw costs nothing.
string ConvertEncoding(const string& text, uint32_t encoding);

// The same for bytes that are known to be in the first encoding, whatever their label; nothing is remembered.
string ConvertText(const string& text, uint32_t from, uint32_t to);

// The encoding in which texts of these two can share their bytes; kEncodingUnknown when there is none.
uint32_t CommonEncoding(uint32_t first, uint32_t second, bool allowUnicode);

// Converts both to one encoding where they need it, and answers it; kEncodingUnknown when there is none.
uint32_t ConvertToSameEncoding(string& first, string& second);

uint32_t GetEncodingFromFont(const string& fontName);  // kEncodingUnknown when nobody knows the font
uint32_t GetSystemEncoding();                          // that of the font "System"
string ConvertToSystemEncoding(const string& text);

bool ContainsOnlyLowBytes(const char* bytes, size_t length);  // no byte of 0x80 or more
}  // namespace qz
