// Replacing parts of texts. Where nothing is replaced, the result is the source itself.
#pragma once
#include "qzruntime/strings/replacing.h"
#include "strings/KOVAstring.h"

namespace qz {
string replace(const string& source, const string& find, const string& replacement);  // the first, in any case
string replaceAll(const string& source, const string& find, const string& replacement);
string replaceB(const string& source, const string& find, const string& replacement);  // the first of the same bytes
string replaceAllB(const string& source, const string& find, const string& replacement);
}  // namespace qz
