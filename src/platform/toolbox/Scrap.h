// What travels between panes and between programs: one content in several types, by the four-letter names under which
// programs know them.
//
//   Scrap scrap;
//   scrap.Put("utxt"_type, utf16);                                // big-endian
//   scrap.Put("TEXT"_type, [text] { return ToMacRoman(text); });  // when somebody asks for it
//   SetScrap(scrap);                                              // on the clipboard
//   ...
//   std::string text = CurrentScrap().Get("utxt"_type);
//
// Other programs see texts alone, in UTF-8 and with LF at the end of a line. Theirs can be asked for as either of those
// two types, with CR there. All types reach other programs like this one.
#pragma once
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/display/ClipboardData.h"
#include "platform/toolbox/OSType.h"

namespace qz {
class Scrap {
 public:
  using Flavors = std::vector<std::pair<OSType, OfferedBytes>>;

  void Put(OSType flavor, OfferedBytes data);  // in place of what it had of that type
  bool Has(OSType flavor) const;               // without taking the data over, which can be large
  std::string Get(OSType flavor) const;        // empty: it has no such data
  const Flavors& All() const { return flavors_; }

 private:
  Flavors flavors_;
};

void SetScrap(const Scrap& scrap, Exchange which = Exchange::kClipboard);
Scrap CurrentScrap(Exchange which = Exchange::kClipboard);
void PutScrapFlavor(OSType flavor, std::string_view data);  // beside what this program has put on the clipboard
}  // namespace qz
