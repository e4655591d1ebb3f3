// A list with all that its cells can show: folders, pictures, check boxes, alignments and grid lines. What its user
// does with it is told in a field beside it.
//
//   music                 for the user to try
//   music seen.png        does by itself what the script below says, and leaves a picture
#include <string>

#include "compiled.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/graphics/RuntimeGraphics.h"
#include "qzruntime/graphics/runPicture.h"
#include "qzruntime/listbox/ListboxControl.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "qzruntime/ui/application.h"
#include "screenshot.h"
#include "script.h"
#include "strings/KOVAstring.h"

namespace {
using namespace qz;

enum Column { kTitle, kPlay, kPlayer, kLength, kPrice };
constexpr int32_t kAlignRight = 3, kAlignCenter = 2, kAlignDecimal = 4, kCheckBox = 2, kThinDotted = 2, kThickSolid = 4;

struct Song {
  const char *title, *player, *length, *price;
};
struct Album {
  const char* title;
  int32_t color;
  std::vector<Song> songs;
};
const std::vector<Album> kAlbums = {
    {"Winter Evenings",
     0x4A7FB5,
     {{"First Snow", "Eva Falk", "3:12", "0.99"},
      {"The Long Way Home through the Forest at Night", "Eva Falk", "12:40", "2.5"},
      {"Lanterns", "Carl Dahl & Friends", "4:05", "0.99"}}},
    {"Harbour Songs",
     0xC2703D,
     {{"Low Tide", "Anna Berg", "2:58", "1.25"},
      {"Gulls", "Anna Berg", "3:33", "1"},
      {"Salt", "Gustav Holm", "5:21", "10.75"}}},
    {"Etudes", 0x5B8C5A, {{"No. 1", "Ida Lund", "1:10", "0.5"}, {"No. 2", "Ida Lund", "1:44", "0.5"}}}};

void SetCell(RuntimeObject* list, int32_t row, int32_t column, const char* text) {
  stringStorage* cell = Literal(text);
  cell->encoding = kUTF8;
  listSetCell(list, row, column, cell);
  RuntimeUnlockString(cell);
}

void SetCover(RuntimeObject* list, int32_t row, int32_t color) {
  RuntimeObject* picture = newPicture(16, 16, 32);
  RuntimeObject* g = pictureGraphicsGetter(picture, 0);
  graphicsForeColorSetter(g, 0, color);
  RuntimeGraphicsFillRoundRect(g, 0, 0, 16, 16, 5, 5);
  graphicsForeColorSetter(g, 0, 0xFFFFFE);
  RuntimeGraphicsFillOval(g, 5, 5, 6, 6);
  RuntimeUnlockObject(g);
  listSetRowPicture(list, row, picture);
  RuntimeUnlockObject(picture);
}

RuntimeClass* SongsClass() {
  RuntimeClass* made = Subclass("Songs", "Listbox", 0);
  On(made, "ExpandRow", [](RuntimeObject* self, int32_t row) {
    const std::string title = script::Take(listGetCell(self, row, kTitle));
    for (const Album& album : kAlbums) {
      if (title != album.title) continue;
      for (const Song& song : album.songs) {
        stringStorage* text = Literal(song.title);
        RuntimeListAddRow(self, text);
        RuntimeUnlockString(text);
        const int32_t added = listLastIndexGetter(self, 0);
        listCellTypeSetter(self, added, kPlay, kCheckBox);
        SetCell(self, added, kPlayer, song.player);
        SetCell(self, added, kLength, song.length);
        SetCell(self, added, kPrice, song.price);
      }
    }
  });
  return made;
}

RuntimeObject* songs;
const char* picture;

RuntimeClass* WindowClass() {
  RuntimeClass* made = Subclass("Music", "Window", 0);
  On(made, "Layout", [](RuntimeObject* self) { WindowVisibleSetter(self, 0, 1); });
  On(made, "CreateControls", [](RuntimeObject* self) {
    songs = WindowAllocateObject(self, SongsClass());
    RuntimeControlMove(songs, 20, 20, 520, 220);
    ControlVisibleSetter(songs, 0, 1);
    controlEnabledSetter(songs, 0, 1);
    listColumnCountSetter(songs, 0, 5);
    listHierarchicalSetter(songs, 0, 1);
    listHasHeadingSetter(songs, 0, 1);
    listVScrollBarSetter(songs, 0, 1);
    listHeadingIndexSetter(songs, 0, -1);
    listSelectionTypeSetter(songs, 0, 1);
    listHGridLinesSetter(songs, 0, kThinDotted);
    listVGridLinesSetter(songs, 0, 3);
    Assign<uint8_t>(songs, "UseFocusRing", 1);
    Assign<int32_t>(songs, "DefaultRowHeight", 20);
    WindowAddControl(self, RuntimeClassOf(songs)->name, songs);
    RuntimeUnlockObject(songs);
  });
  On(made, "Open", [](RuntimeObject*) {
    stringStorage* widths = Literal("2*, 30, 1*, 60, 60");
    listColumnWidthsSetter(songs, 0, widths);
    RuntimeUnlockString(widths);
    stringStorage* headings = Literal("Title\tPlay\tPlayer\tLength\tPrice");
    listSetHeading(songs, -1, headings);
    RuntimeUnlockString(headings);
    listColumnAlignmentSetter(songs, kLength, kAlignRight);
    listColumnAlignmentSetter(songs, kPrice, kAlignDecimal);
    listColumnAlignmentOffsetSetter(songs, kPrice, -18);
    for (const Album& album : kAlbums) {
      stringStorage* title = Literal(album.title);
      RuntimeListAddParent(songs, title);
      RuntimeUnlockString(title);
      SetCover(songs, listLastIndexGetter(songs, 0), album.color);
    }
    listSetExpanded(songs, 1, 1);
    listSetExpanded(songs, 0, 1);
    listCellCheckSetter(songs, 2, kPlay, 1);
    listCellCheckSetter(songs, 3, kPlay, 1);
    listSetCellBold(songs, 0, 0, 1);
    for (auto set : {listSetCellBorderTop, listSetCellBorderLeft, listSetCellBorderBottom, listSetCellBorderRight})
      set(songs, 5, kPlayer, kThickSolid);
    listSetCellBorderBottom(songs, 6, kPrice, 5);
    listSelectionSetter(songs, 0, 3);
  });
  return made;
}

void AppOpen(RuntimeObject* self) {
  AppAutoCloseSetter(self, 0, 1);
  RuntimeObject* window = RuntimeNewObject(WindowClass());
  WindowMove(window, 100, 100, 560, 260);
  WindowDefaultConstructor(window);
  WindowMove(window, 100, 100, 560, 260);
  RuntimeUnlockObject(window);
  if (picture)
    script::Play(
        {{"", "", [] {}}, {"", "", [] {
                             MT_ApplicationQuit(SaveScreenshot(TheDisplay(), {100, 100, 560, 260}, picture) ? 0 : 1);
                           }}});
}
}  // namespace

int main(int count, char** arguments) {
  if (count > 1) picture = arguments[1];
  script::Run(AppOpen);
  return RuntimeExit();
}
