// The parts of a text's style by number, as callers name them: the tags of style data, of menus and of exported
// functions. Each takes one value.
#pragma once
#include <cstdint>

#include "platform/toolbox/TextLayout.h"

namespace qz {
enum StyleTag : uint32_t {
  kBoldTag = 256,  // these five: 0 or 1
  kItalicTag = 257,
  kUnderlineTag = 258,
  kCondensedTag = 259,
  kExtendedTag = 260,
  kFontTag = 261,  // a number of Fonts.h
  kSizeTag = 262,  // points, times 65536
  kColorTag = 263  // 0x00RRGGBB
};

// False, and nothing changed, for another tag, or a size or font that can't be.
bool SetStyleAttribute(TextStyle& style, uint32_t tag, int32_t value);
}  // namespace qz
