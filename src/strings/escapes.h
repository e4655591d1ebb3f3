// Texts made safe to stand in a URL or between quotes, and back.
//
//   a b/c   a%20b%2Fc            EncodeURLComponent
//   "it's"  \"it\'s\"            EncodeBackslashEscape
#pragma once
#include "qzruntime/strings/escapes.h"
#include "strings/KOVAstring.h"

namespace qz {
// Of the bytes as they are; the result is ASCII.
string EncodeURLComponent(const string& text);
string EncodeBackslashEscape(const string& text);

// Decoding labels the bytes with what the caller knows of them, and doesn't test them. An escape always takes as many
// bytes as a whole one, where the text has them: a broken "%" stays "%", an unknown "\q" is "q".
string DecodeURLComponent(const string& text, uint32_t encoding);
string DecodeBackslashEscape(const string& text);  // UTF-8
}  // namespace qz
