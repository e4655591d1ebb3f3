// A list with all that its cells can show: folders, pictures, check boxes, alignments, borders and grid lines. Another
// list beside it tells what its user does there.
#include <string>
#include <vector>

#include "qzruntime/graphics/RuntimeGraphics.h"
#include "qzruntime/graphics/runPicture.h"
#include "qzruntime/listbox/ListboxControl.h"
#include "windows.h"

namespace {
// ---- The music ----

struct Song {
  // All four are texts that go into the cells unchanged, the length and the price included.
  const char *title, *player, *length, *price;
};
// The title is also the key by which ExpandRow finds the album again, so no two albums may share
// one.
struct Album {
  std::string title;
  uint32_t color;
  std::vector<Song> songs;
};
// The order here is the order of the folder rows, and FillSongs counts on it for its fixed row
// numbers.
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
// These are the numbers the list expects, counted up from the first: thick solid is 4, double thin
// solid 5. Inserting or reordering names would change the lines drawn.
enum Border { kThinDotted = 2, kThinSolid, kThickSolid, kDoubleThinSolid };
constexpr int32_t kCheckBox = 2;

// CreateControls sets both before the window's Open event fills them. Events of the first list
// write into the second through Tell.
RuntimeObject *songs, *told;

void Tell(const std::string& event) {
  Print(event);
  RuntimeListAddRow(told, Text(event));
  // The row count lies just past the last index, so this asks for the end of the list, where the
  // newest event stands.
  listScrollPositionSetter(told, 0, listCountGetter(told, 0));
}
std::string TitleOf(int32_t row) { return Take(listGetCell(songs, row, kTitle)); }

void ShowCover(int32_t row, uint32_t color) {
  RuntimeObject* cover = newPicture(16, 16, 32);
  RuntimeObject* g = pictureGraphicsGetter(cover, 0);
  graphicsForeColorSetter(g, 0, color);
  RuntimeGraphicsFillRoundRect(g, 0, 0, 16, 16, 5, 5);
  graphicsForeColorSetter(g, 0, 0xFFFFFE);  // pure white would be transparent
  // The hole is centred: (16 - 6) / 2 = 5.
  RuntimeGraphicsFillOval(g, 5, 5, 6, 6);
  listSetRowPicture(songs, row, cover);
  RuntimeUnlockObject(g);
  RuntimeUnlockObject(cover);
}

void ShowSongs(const Album& album) {
  for (const Song& song : album.songs) {
    RuntimeListAddRow(songs, Text(song.title));
    // This is the index of the row just added, which need not be the bottom one: while a folder
    // opens, its songs go in right beneath it and push later albums down.
    const int32_t row = listLastIndexGetter(songs, 0);
    listCellTypeSetter(songs, row, kPlay, kCheckBox);
    listSetCell(songs, row, kPlayer, Text(song.player));
    listSetCell(songs, row, kTime, Text(song.length));
    listSetCell(songs, row, kPrice, Text(song.price));
  }
}

RuntimeClass* SongsClass() {
  RuntimeClass* made = Subclass("Songs", "Listbox", 0);
  // Songs are added only when their folder opens. The search ends with the first matching title,
  // and a row that matches no album adds nothing.
  On(made, "ExpandRow", [](RuntimeObject*, int32_t row) {
    Tell("Open " + TitleOf(row));
    for (const Album& album : kAlbums)
      if (album.title == TitleOf(row)) return ShowSongs(album);
  });
  On(made, "CollapseRow", [](RuntimeObject*, int32_t row) { Tell("Close " + TitleOf(row)); });
  On(made, "HeaderPressed", [](RuntimeObject* self, int32_t column) -> uint8_t {
    // A negative direction means descending, which gives for instance "Sort by Price, downwards".
    // The 0 returned below leaves the sorting to the list.
    const bool isDown = listColumnSortDirectionGetter(self, column) < 0;
    Tell("Sort by " + Take(listGetHeading(self, column)) + (isDown ? ", downwards" : ""));
    return 0;
  });
  On(made, "Change", [](RuntimeObject* self) {
    // A title is asked for only when exactly one row is selected. Otherwise the count is told,
    // also for an emptied selection: "0 rows".
    const int32_t count = listSelCountGetter(self, 0);
    Tell("Selected: " + (count == 1 ? TitleOf(listSelectionGetter(self, 0)) : std::to_string(count) + " rows"));
  });
  On(made, "CellAction", [](RuntimeObject* self, int32_t row, int32_t column) {
    Tell((listCellCheckGetter(self, row, column) ? "Play " : "Don't play ") + TitleOf(row));
  });
  On(made, "DoubleClick", [](RuntimeObject*) { Tell("Double click"); });
  // Tell returns nothing, so the comma supplies the 0, which leaves the key to the list; otherwise
  // the arrow keys would no longer move the selection.
  On(made, "KeyDown", [](RuntimeObject*, stringStorage*) -> uint8_t { return Tell("Key"), 0; });
  return made;
}

void FillSongs() {
  // Column -1 sets all headings at once, split at the tabs; they follow the order of Column.
  listSetHeading(songs, -1, Text("Title\tPlay\tPlayer\tTime\tPrice"));
  listColumnAlignmentSetter(songs, kTime, kRight);
  // Prices have none to two digits after the point, such as "1", "0.5" and "10.75", so aligning
  // them to the right would not line up their points.
  listColumnAlignmentSetter(songs, kPrice, kDecimal);
  listColumnAlignmentOffsetSetter(songs, kPrice, -18);
  for (const Album& album : kAlbums) {
    RuntimeListAddParent(songs, Text(album.title));
    const int32_t row = listLastIndexGetter(songs, 0);
    listSetCellBold(songs, row, kTitle, 1);
    ShowCover(row, album.color);
  }
  // The second album opens first, while it is still row 1; opening the first would have moved it
  // to row 4. Afterwards Winter Evenings is row 0 with songs in 1 to 3, and Harbour Songs is row 4
  // with songs in 5 to 7, so Salt is row 7. Both calls also run ExpandRow, which writes to the
  // other list.
  listSetExpanded(songs, 1, 1);
  listSetExpanded(songs, 0, 1);
  constexpr int32_t kSalt = 7;
  // The four setters share one signature, so a loop can draw the box around a single cell.
  for (auto set : {listSetCellBorderTop, listSetCellBorderLeft, listSetCellBorderBottom, listSetCellBorderRight})
    set(songs, kSalt, kPlayer, kThickSolid);
  listSetCellBorderBottom(songs, kSalt, kPrice, kDoubleThinSolid);
}

// ---- The window ----

void CreateControls(RuntimeObject* window) {
  // Both lists share their top, height and these properties. The height of 242 leaves 20 above and
  // below in a window 282 high.
  auto add = [&](RuntimeClass* itsClass, const char* name, int32_t left, int32_t width) {
    return Add(window, itsClass, name, {left, 20, width, 242},
               {{"HasHeading", true},
                {"HeadingIndex", -1},
                {"ScrollBarVertical", true},
                {"AutoHideScrollbars", true},
                {"DefaultRowHeight", 20},
                {"ColumnsResizable", true},
                {"UseFocusRing", true}});
  };
  songs = add(SongsClass(), "Songs", 20, 502);
  Set(songs, {{"ColumnCount", 5},
              {"ColumnWidths", "170, 40, 120, 60, 70"},
              {"Hierarchical", true},
              {"SelectionType", 1},
              {"GridLinesHorizontal", kThinDotted},
              {"GridLinesVertical", kThinSolid}});
  told = add(ClassNamed("Listbox"), "Told", 540, 200);
}

void CreateMenus(RuntimeObject* application) {
  RuntimeObject* bar = New("MenuBar");
  RuntimeObject* edit = AddItem(bar, "Edit");
  AddItem(edit, "Copy", "EditCopy", "C");  // the list enables and serves it
  AddItem(edit, "Select All", "EditSelectAll", "A");
  AppMenuBarSetter(application, 0, bar);
  RuntimeUnlockObject(bar);
}
}  // namespace

int main() {
  return RunApplication([](RuntimeObject* application) {
    CreateMenus(application);
    RuntimeClass* windowClass = Subclass("Music", "Window", 0);
    On(windowClass, "CreateControls", CreateControls);
    // Filling waits for Open because it needs both lists, which CreateControls makes.
    On(windowClass, "Open", [](RuntimeObject*) {
      listSetHeading(told, 0, Text("What happened"));
      FillSongs();
    });
    OpenWindow(windowClass, "Music", {100, 100, 760, 282});
  });
}
