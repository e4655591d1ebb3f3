// Texts in upper and lower case, and without the white space around them, in any encoding. Each keeps its label.
//
// Unicode text goes by the case table of unicode.h, other text by what its script knows. A word begins behind white
// space only: "3D o'NEIL" becomes "3d O'neil".
#pragma once
#include "qzruntime/strings/lettercase.h"
#include "strings/KOVAstring.h"

namespace qz {
string Uppercase(const string& text);
string Lowercase(const string& text);
string Titlecase(const string& text);

// Of ASCII and unlabelled text only the ASCII white space counts.
size_t leadingWhitespaceBytes(const string& text);
size_t trailingWhitespaceStart(const string& text);  // where the text ends without it
string TrimWhitespace(const string& text, bool leading, bool trailing);
}  // namespace qz
