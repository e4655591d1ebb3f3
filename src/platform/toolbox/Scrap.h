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
// Other programs see texts in UTF-8 with LF at the end of a line, "PICT" as a PNG image, and files as a list of URLs.
// Theirs can be asked for as these types, texts as either of the two, with CR there. All types reach other programs
// like this one, except "hfs " and "MTv2", whose numbers mean something in this process alone. Within it a content
// stays as it is.
//
// Whether another program has a type is told by its name. Nothing is fetched or converted before somebody asks for it.
// Without an X server this program is the only one.
#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "platform/display/ClipboardData.h"
#include "platform/toolbox/OSType.h"
#include "platform/toolbox/Rect.h"

namespace qz {
// The URLs of files, each on a line of its own (text/uri-list). No program knows it by letters.
constexpr OSType kFileURLs = 1;

enum class Reach : uint8_t { kEverywhere, kThisProgram };

class Scrap {
 public:
  struct Flavor {
    OSType type;
    OfferedBytes data;
    Reach reach;
  };

  // In place of what it had of that type.
  void Put(OSType flavor, OfferedBytes data, Reach reach = Reach::kEverywhere);
  bool Has(OSType flavor) const;            // without taking the data over, which can be large
  bool HasContent(OSType flavor) const;     // likewise, but not where it is known to be empty
  std::string Get(OSType flavor) const;     // empty: it has no such data
  const Flavor* Find(OSType flavor) const;  // null: it has none
  const std::vector<Flavor>& All() const { return flavors_; }

 private:
  std::vector<Flavor> flavors_;
};

// Who knows pictures tells how their data become others. Empty: they are no picture.
struct PictureConversions {
  std::string (*toPNG)(const std::string& picture);
  std::string (*fromPNG)(const std::string& image);
};
inline PictureConversions pictureConversions;

void SetScrap(const Scrap& scrap, Exchange which = Exchange::kClipboard);
Scrap CurrentScrap(Exchange which = Exchange::kClipboard);
void AddToScrap(const Scrap& added);  // beside what this program has put on the clipboard
void PutScrapFlavor(OSType flavor, std::string_view data);
void KeepScrap();  // on the clipboard, when the process is about to end

// ---- Drags between programs, whose data are in Exchange::kDrag ----

// Ours, over their windows. They are told and never waited for. True: the one there has agreed to take a copy.
bool DragToOthers(Point mouse);
void EndDragToOthers(bool drops);
void AnswerDrag(bool takesIt, bool hasDropped);  // theirs, after each kDragMoved and kDragDropped
}  // namespace qz
