// A list with all that its cells can show: folders, pictures, check boxes, alignments, borders and grid lines. Another
// list beside it tells what its user does there.
//
//   music                 for the user to try
//   music seen.png        does by itself what the script below says, and leaves a picture
#include <string>

#include "compiled.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/graphics/RuntimeGraphics.h"
#include "qzruntime/graphics/runPicture.h"
#include "qzruntime/listbox/ListboxControl.h"
#include "qzruntime/system/Clipboard.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "qzruntime/ui/application.h"
#include "qzruntime/ui/menubar.h"
#include "screenshot.h"
#include "script.h"
#include "strings/KOVAstring.h"

namespace {
using namespace qz;
using script::Take;

string Text(const std::string& text) { return {text, kUTF8}; }

// ---- The music ----

struct Song {
  const char *title, *player, *length, *price;
};
struct Album {
  std::string title;
  uint32_t color;
  std::vector<Song> songs;
};
const std::vector<Album> kAlbums = {
    {"Winter Evenings",
     0x4A7FB5,
     {{"First Snow", "Eva Falk", "3:12", "0.99"},
      {"The Long Way Home through the Forest", "Eva Falk", "12:40", "2.5"},
      {"Lanterns", "Carl Dahl & Friends", "4:05", "0.99"}}},
    {"Harbour Songs",
     0xC2703D,
     {{"Low Tide", "Anna Berg", "2:58", "1.25"},
      {"Gulls", "Anna Berg", "3:33", "1"},
      {"Salt", "Gustav Holm", "5:21", "10.75"}}},
    {"Studies", 0x5B8C5A, {{"No. 1", "Ida Lund", "1:10", "0.5"}, {"No. 2", "Ida Lund", "1:44", "0.5"}}}};

// ---- The lists ----

enum Column { kTitle, kPlay, kPlayer, kTime, kPrice };
enum Alignment { kRight = 3, kDecimal };
enum Border { kThinDotted = 2, kThinSolid, kThickSolid, kDoubleThinSolid };
constexpr int32_t kCheckBox = 2;

RuntimeObject *songs, *told;

void Tell(const std::string& event) {
  script::Print(event);
  RuntimeListAddRow(told, Text(event).storage());
  listScrollPositionSetter(told, 0, listCountGetter(told, 0));
}
std::string TitleOf(int32_t row) { return Take(listGetCell(songs, row, kTitle)); }

void ShowCover(int32_t row, uint32_t color) {
  RuntimeObject* cover = newPicture(16, 16, 32);
  RuntimeObject* g = pictureGraphicsGetter(cover, 0);
  graphicsForeColorSetter(g, 0, color);
  RuntimeGraphicsFillRoundRect(g, 0, 0, 16, 16, 5, 5);
  graphicsForeColorSetter(g, 0, 0xFFFFFE);  // pure white would be transparent
  RuntimeGraphicsFillOval(g, 5, 5, 6, 6);
  listSetRowPicture(songs, row, cover);
  RuntimeUnlockObject(g);
  RuntimeUnlockObject(cover);
}

void ShowSongs(const Album& album) {
  for (const Song& song : album.songs) {
    RuntimeListAddRow(songs, Text(song.title).storage());
    const int32_t row = listLastIndexGetter(songs, 0);
    listCellTypeSetter(songs, row, kPlay, kCheckBox);
    listSetCell(songs, row, kPlayer, Text(song.player).storage());
    listSetCell(songs, row, kTime, Text(song.length).storage());
    listSetCell(songs, row, kPrice, Text(song.price).storage());
  }
}

RuntimeClass* SongsClass() {
  RuntimeClass* made = Subclass("Songs", "Listbox", 0);
  On(made, "ExpandRow", [](RuntimeObject*, int32_t row) {
    Tell("Open " + TitleOf(row));
    for (const Album& album : kAlbums)
      if (album.title == TitleOf(row)) return ShowSongs(album);
  });
  On(made, "CollapseRow", [](RuntimeObject*, int32_t row) { Tell("Close " + TitleOf(row)); });
  On(made, "HeaderPressed", [](RuntimeObject* self, int32_t column) -> uint8_t {
    const bool isDown = listColumnSortDirectionGetter(self, column) < 0;
    Tell("Sort by " + Take(listGetHeading(self, column)) + (isDown ? ", downwards" : ""));
    return 0;
  });
  On(made, "Change", [](RuntimeObject* self) {
    const int32_t count = listSelCountGetter(self, 0);
    Tell("Selected: " + (count == 1 ? TitleOf(listSelectionGetter(self, 0)) : std::to_string(count) + " rows"));
  });
  On(made, "CellAction", [](RuntimeObject* self, int32_t row, int32_t column) {
    Tell((listCellCheckGetter(self, row, column) ? "Play " : "Don't play ") + TitleOf(row));
  });
  On(made, "DoubleClick", [](RuntimeObject*) { Tell("Double click"); });
  On(made, "KeyDown", [](RuntimeObject*, stringStorage*) -> uint8_t { return Tell("Key"), 0; });
  return made;
}

RuntimeObject* Add(RuntimeObject* window, RuntimeClass* itsClass, int32_t left, int32_t width) {
  RuntimeObject* list = WindowAllocateObject(window, itsClass);
  RuntimeControlMove(list, left, 20, width, 242);
  ControlVisibleSetter(list, 0, 1);
  controlEnabledSetter(list, 0, 1);
  listHasHeadingSetter(list, 0, 1);
  listHeadingIndexSetter(list, 0, -1);
  listVScrollBarSetter(list, 0, 1);
  listDefaultRowHeightSetter(list, 0, 20);
  Assign<uint8_t>(list, "UseFocusRing", 1);
  Assign<uint8_t>(list, "AutoHideScrollbars", 1);
  Assign<uint8_t>(list, "ColumnsResizable", 1);
  WindowAddControl(window, itsClass->name, list);
  RuntimeUnlockObject(list);  // the window holds it
  return list;
}

void FillSongs() {
  listSetHeading(songs, -1, Text("Title\tPlay\tPlayer\tTime\tPrice").storage());
  listColumnAlignmentSetter(songs, kTime, kRight);
  listColumnAlignmentSetter(songs, kPrice, kDecimal);
  listColumnAlignmentOffsetSetter(songs, kPrice, -18);
  for (const Album& album : kAlbums) {
    RuntimeListAddParent(songs, Text(album.title).storage());
    const int32_t row = listLastIndexGetter(songs, 0);
    listSetCellBold(songs, row, kTitle, 1);
    ShowCover(row, album.color);
  }
  listSetExpanded(songs, 1, 1);
  listSetExpanded(songs, 0, 1);
  constexpr int32_t kSalt = 7;
  for (auto set : {listSetCellBorderTop, listSetCellBorderLeft, listSetCellBorderBottom, listSetCellBorderRight})
    set(songs, kSalt, kPlayer, kThickSolid);
  listSetCellBorderBottom(songs, kSalt, kPrice, kDoubleThinSolid);
}

// ---- The window ----

const char* picture;

void TellWhatIsCopied() {  // the first row of it
  RuntimeObject* clipboard = New("Clipboard");
  const string text = string::Adopt(clipboardTextGetter(clipboard, 0)).GetUTF8String();
  Tell("Copied " + std::string(text.Bytes().substr(0, text.Bytes().find('\r'))));
  RuntimeUnlockObject(clipboard);
}
void LeavePicture() { MT_ApplicationQuit(SaveScreenshot(TheDisplay(), {100, 100, 760, 282}, picture) ? 0 : 1); }

const std::vector<script::Step> kScript = {
    {"mousemove 200 130 click 1", "Window: activate"},
    {"mousemove 291 130 mousedown 1 mousemove 330 130 mouseup 1 mousemove 520 130 click 1", "Sort by Title"},
    {"sleep 0.6 mousemove 520 130 click 1", "Sort by Time"},
    {"mousemove 200 170 mousedown 1 mousemove 200 210 mouseup 1", "Sort by Time, downwards"},
    {"mousemove 341 190 click 1", "Selected: 3 rows"},
    {"mousemove 131 230 click 1", "Play Gulls"},
    {"key ctrl+c key Home", "Open Studies"},
    {"", "Key", TellWhatIsCopied},
    {"", "Copied", LeavePicture}};

RuntimeClass* WindowClass() {
  RuntimeClass* made = Subclass("Music", "Window", 0);
  On(made, "Layout", [](RuntimeObject* self) { WindowVisibleSetter(self, 0, 1); });
  On(made, "CreateControls", [](RuntimeObject* self) {
    songs = Add(self, SongsClass(), 20, 502);
    listColumnCountSetter(songs, 0, 5);
    listColumnWidthsSetter(songs, 0, Text("170, 40, 120, 60, 70").storage());
    listHierarchicalSetter(songs, 0, 1);
    listSelectionTypeSetter(songs, 0, 1);
    listHGridLinesSetter(songs, 0, kThinDotted);
    listVGridLinesSetter(songs, 0, kThinSolid);
    told = Add(self, Subclass("Told", "Listbox", 0), 540, 200);
  });
  On(made, "Open", [](RuntimeObject*) {
    listSetHeading(told, 0, Text("What happened").storage());
    FillSongs();
  });
  On(made, "Activate", [](RuntimeObject*) { script::Print("Window: activate"); });
  return made;
}

RuntimeObject* NewItem(RuntimeObject* menu, const char* text, const char* name, const char* key) {
  RuntimeObject* item = New("MenuItem");
  RuntimeMenuItemTextSetter(item, 0, Text(text).storage());
  RuntimeMenuItemNameSetter(item, 0, Text(name).storage());
  RuntimeMenuItemCommandKeySetter(item, 0, Text(key).storage());
  RuntimeMenuItemAppend(menu, item);
  RuntimeUnlockObject(item);  // the menu has it
  return item;
}

void AppOpen(RuntimeObject* self) {
  AppAutoCloseSetter(self, 0, 1);
  RuntimeObject* bar = New("MenuBar");
  RuntimeObject* edit = NewItem(bar, "Edit", "", "");
  NewItem(edit, "Copy", "EditCopy", "C");  // the list enables and serves it
  NewItem(edit, "Select All", "EditSelectAll", "A");
  AppMenuBarSetter(self, 0, bar);
  RuntimeUnlockObject(bar);

  RuntimeObject* window = RuntimeNewObject(WindowClass());
  WindowMove(window, 100, 100, 760, 282);
  WindowDefaultConstructor(window);
  WindowMove(window, 100, 100, 760, 282);  // now that it has been placed by itself
  RuntimeUnlockObject(window);
  if (picture) script::Play(kScript);
}
}  // namespace

int main(int count, char** arguments) {
  if (count > 1) picture = arguments[1];
  script::Run(AppOpen);
  return RuntimeExit();
}
