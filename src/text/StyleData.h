// Styles as files and the clipboard keep them, beside a text: "styl", whose entries say where they begin, and "ustl",
// whose runs say how long they are. Both are big-endian.
//
//   "styl"   0  u16  number of entries        an entry   0  i32  where it begins, in bytes of the text
//            2       entries of 20 bytes                 4  i16  line height
//                                                        6  i16  ascent
//                                                        8  i16  font number
//                                                       10  u8   face, and a byte of no meaning
//                                                       12  i16  size in points
//                                                       14  u16  red, green, blue
//
//   "ustl"   0  u16  version, 0               a run      0  u32  length in UTF-16 units
//            2  u32  length of all runs                  4  u32  size of what follows
//            6       8 bytes, 0                          8  u16  0
//           14  u32  number of runs                     10  u32  number of attributes
//           18  u32  where they begin: 24               14       8 bytes, 0
//           22  u16  0                                  22       attributes: u32 tag, u32 size, value
//
// Data comes from outside: reading stops at the first entry that doesn't fit the data, and keeps those before it.
// Fonts stand in "styl" by the number that files keep (StoredFontNumber in Fonts.h), in "ustl" by name; here they are
// numbers of Fonts.h.
#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/toolbox/TextLayout.h"

namespace qz {
struct StyleScrapEntry {
  int32_t start = 0;  // the engine counts UTF-16 units here, the conversions below bytes
  int16_t height = 0, ascent = 0;
  TextStyle style;
};
// At most 32,767 entries: more don't fit the count's sign.
std::string WriteStyleScrap(std::span<const StyleScrapEntry> entries);
// Also ends before an entry that begins in front of the one before it, or in front of the text.
std::vector<StyleScrapEntry> ReadStyleScrap(std::string_view data);

struct FlatStyleRun {
  uint32_t length = 0;  // in UTF-16 units
  TextStyle style;
};
std::string FlattenStyleRuns(std::span<const FlatStyleRun> runs);
// Runs end with the text: the one that would go past it is cut, and the last.
std::vector<FlatStyleRun> UnflattenStyleRuns(std::string_view data, uint32_t textLength);
}  // namespace qz
