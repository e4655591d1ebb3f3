// The order of texts without regard to case: below, at or above 0, which means that they are equal. There are two;
// choose by what is compared.
//
//   CompareTexts   what people read and write: the language's `=` and `<`, sorting, IndexOf, keys of a Dictionary or a
//                  Collection, cells of lists, fields of a database. Every letter equals its capital.
//   CompareNames   what programs call things: menu items, controls, fonts, types of files, properties, methods. Only
//                  the letters of ASCII equal their capitals, so a name means the same thing in every encoding.
#pragma once
#include <optional>
#include <span>

#include "qzruntime/strings/comparison.h"
#include "strings/KOVAstring.h"

namespace qz {
inline int CompareTexts(const string& a, const string& b) { return RuntimeStringCompare(a.storage(), b.storage()); }
inline int CompareNames(const string& a, const string& b) { return a.Compare(b); }

// Each encoding has an order of its own, so a list in several has none by CompareTexts: what it says of two texts can
// contradict what it says of a third. Whoever sorts a list asks for the encoding whose order it has. Where it has none,
// the list is sorted as if all were UTF-8.
std::optional<uint32_t> EncodingToSort(std::span<stringStorage* const> texts);

// The text as UTF-8, whatever its label; without memory it is empty. EncodingToRead tells how unlabelled bytes are
// read; what nobody can read stays as it is.
string ReadAsUTF8(const string& text);
}  // namespace qz
