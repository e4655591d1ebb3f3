// The characters of a text, numbered from 0, and the bytes where they begin. The text's end is where the one behind its
// last would begin.
//
// In UTF-8 and double-byte text they are found by walking. Of long texts the places are remembered, so that loops over
// their letters or matches take the same time for each, in any order.
#pragma once
#include "platform/toolbox/TextEncodingConverter.h"
#include "strings/KOVAstring.h"
#include "strings/places.h"

namespace qz {
int64_t CountCharacters(stringStorage* text);
size_t CharacterStart(stringStorage* text, int64_t number);  // the text's end where it has fewer
size_t LastCharacters(stringStorage* text, int64_t count);   // where they begin; the text's start where it has fewer
Place CharacterAt(stringStorage* text, size_t byte);         // the one that this byte of the text belongs to

// Whether the bytes of some characters mean something else on their own, as in the mail encodings.
inline bool IsCutAsUTF8(const stringStorage* text) {
  return text->encoding != kUTF8 && SwitchesSets(text->encoding) && CanConvertText(text->encoding, kUTF8);
}

// What is known of a text serves one that was made from it, by leaving out what it begins or ends with, or by joining
// another to it: so a text that is used up or grows can be asked for its length in each round.
void InheritCharacters(stringStorage* from, size_t skipped, stringStorage* made);
}  // namespace qz
