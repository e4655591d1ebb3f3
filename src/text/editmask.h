// Input masks: which characters a field takes, place by place.
//
//   #  a digit               9  a digit, or nothing       A  a letter or digit     a  the same, or nothing
//   ?  a letter              & C  any character           > <  from here on in upper, in lower case
//   . , : /  the separators of numbers, times and dates as people here write them
//   \  the next character stands for itself, as all others do
#pragma once
#include <optional>

#include "strings/KOVAstring.h"

namespace qz {
class EditControl;

struct MaskedText {
  string accepted;  // the beginning that fits, in the case that the mask asks for; in UTF-8
  string literals;  // what the mask has next, up to the next character that has to be typed
  bool fits;        // all of it does; otherwise there are no literals
};
// Nothing: the mask has a "~" where a character would go, and an exception is raised.
std::optional<MaskedText> ApplyEditMask(const string& text, const string& mask);

// What the user adds to a field with a mask, as EditControlTextChanging tells it. (What they only delete isn't
// examined: the editor makes that itself.) As much as fits is added, with the literals that follow, as one step that
// can be undone. No text goes for something that doesn't fit: an insertion that would push some out of the mask is
// refused, and so is one in place of other text that doesn't fit as a whole. One of which nothing fits leaves the
// selection as it was.
//
// Nobody has to type literals. What fits only behind those at the caret goes there, in an empty field behind those that
// the mask begins with; and "0301234567" is pasted as "(030) 123-4567". Who types those that the field has just added
// changes nothing.
//
// Without any change the mask is a new one: the text is cut to what fits.
//
// A limit above 0 is the most characters that the text may have. The editor has seen to it already; here it only
// leaves out literals.
struct Misfit {
  string text;       // as the edit would have made it
  int32_t position;  // of the first character that doesn't fit, from 1
};
std::optional<Misfit> MakeMaskedEdit(EditControl& pane, const string& mask, int32_t limit, int32_t start, int32_t count,
                                     int32_t place, const string& text, bool isDrop);
}  // namespace qz
