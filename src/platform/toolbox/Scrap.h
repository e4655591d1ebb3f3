// The clipboard, by the four-letter types under which programs know its data. There can be several of one content:
//
//   ClearCurrentScrap();
//   PutScrapFlavor("utxt"_type, utf16);  // big-endian
//   PutScrapFlavor("TEXT"_type, macRoman);
//
// Other programs see texts, with the line ends that they expect. Theirs can be asked for as either of those two types.
#pragma once
#include <optional>
#include <string>
#include <string_view>

#include "platform/toolbox/OSType.h"

namespace qz {
void ClearCurrentScrap();
void PutScrapFlavor(OSType flavor, std::string_view data);     // in place of what it had of that type
bool HasScrapFlavor(OSType flavor);                            // without taking the data over, which can be large
std::optional<std::string> GetScrapFlavorData(OSType flavor);  // nothing: it has no such data
}  // namespace qz
