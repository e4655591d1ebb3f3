// The order of texts without regard to case: below, at or above 0, which means that they are equal. There are two;
// choose by what is compared.
//
//   CompareTexts   what people read and write: the language's `=` and `<`, sorting, keys of a Dictionary, cells of
//                  lists, fields of a database. Every letter equals its capital.
//   CompareNames   what programs call things: menu items, controls, fonts, types of files, properties, methods. Only
//                  the letters of ASCII equal their capitals, so a name means the same thing in every encoding.
//                  IndexOf and the keys of a Collection go by it too.
#pragma once
#include "qzruntime/strings/comparison.h"
#include "strings/KOVAstring.h"

namespace qz {
inline int CompareTexts(const string& a, const string& b) { return RuntimeStringCompare(a.storage(), b.storage()); }
inline int CompareNames(const string& a, const string& b) { return a.Compare(b); }
}  // namespace qz
