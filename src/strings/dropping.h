// Texts that are used up from the front, such as what a connection has received.
//
// The text begins later in its block then: compiled code finds it by the storage's `text`. Nothing else moves, however
// long the rest is.
#pragma once
#include "strings/KOVAstring.h"

namespace qz {
// Of a text with more bytes than that. False, and nothing has changed: somebody else holds it, too.
bool DropFront(stringStorage* text, size_t count);
inline bool HasLostFront(const stringStorage* text) {
  return text->text != reinterpret_cast<const unsigned char*>(text + 1);
}
}  // namespace qz
