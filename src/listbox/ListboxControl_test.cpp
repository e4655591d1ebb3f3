/*
 * Drives a list through the runtime functions that a program calls, and compares what it then
 * holds, selects, shows and reports. Most tests open the window with Show first, since rows added
 * earlier are dropped, then fill the list and act on it. Results are read back as text: cells
 * joined by tabs and rows by carriage returns, or a log of events followed by a slash and the
 * selected rows. Where the runtime has no function for a question, the tests ask the pane behind
 * the control. Bars and scroll limits are settled only after a Yield, so tests of these call it
 * before they look.
 */
#include "listbox/ListTest.h"
#include "listbox/panes.h"
#include "runtime/notifiers.h"
#include "support/Alerts.h"

namespace qz {
namespace {
using Listboxes = ListTest;

// Properties set before the window opens are kept in the control and reach the pane in Show, while
// rows added that early are lost. After ControlClose the list again has no rows and reports -1 as
// its selection.
TEST_F(Listboxes, TakeWhatWasSetBeforeTheWindowOpened) {
  RuntimeObject* self = list.get();
  listColumnCountSetter(self, 0, 3);
  listColumnWidthsSetter(self, 0, string("50").storage());
  listColumnAlignmentSetter(self, 2, 3);
  listColumnAlignmentOffsetSetter(self, 2, -4);
  listHasHeadingSetter(self, 0, 1);
  listHeadingIndexSetter(self, 0, 1);
  listRequiresSelectionSetter(self, 0, 1);
  // As the list has a heading, the first line becomes the headings and the other two become rows.
  // Both kinds of line end are accepted in one text.
  RuntimeListInitialValueSetter(self, 0, string("H1\tH2\r\nb\t2\na\t1").storage());
  AddRows("lost");
  // The cell is empty, the count is 0 and the selection -1, which together read 0-1.
  EXPECT_EQ(Cell(0, 0) + std::to_string(Count()) + std::to_string(listSelectionGetter(self, 0)), "0-1");

  Show();
  EXPECT_EQ(log, "Sort1 ") << "the first selection is no change";
  // The heading index 1 sorts by the second column, so the row with 1 comes before the one with 2.
  EXPECT_EQ(Cell(-1, -1), "a\t1\rb\t2");
  // A column without a heading of its own answers with its number, here 2.
  EXPECT_EQ(string::Adopt(listGetHeading(self, -1)).Bytes(), "H1\tH2\t2");
  // The one width that was given is kept, and the two columns without one get an equal share each.
  EXPECT_EQ(string::Adopt(listColumnWidthsGetter(self, 0)).Bytes(), "50, 1*, 1*");
  // Alignment 3 and offset -4 make 3 * 10 - 4 = 26.
  EXPECT_EQ(listColumnAlignmentGetter(self, 2) * 10 + listColumnAlignmentOffsetGetter(self, 2), 26);
  // Row 0 is selected because a selection is required, not because anybody chose it.
  EXPECT_EQ(listSelectionGetter(self, 0), 0);
  EXPECT_EQ(listSortedColumnGetter(self, 0), 1);

  ControlClose(self);
  AddRows("lost");
  EXPECT_EQ(Rows() + Cell(0, 0) + std::to_string(listSelectionGetter(self, 0)), "-1");
}

// The count stays between 1 and 64: 0 becomes 1, and 100 becomes 64, but a negative number also
// becomes 64 rather than 1. Both rounds expect the same, as the control answers before Show and
// the pane after it.
TEST_F(Listboxes, CountColumns) {
  for (bool isShown : {false, true}) {
    for (auto [wished, count] : {std::pair{0, 1}, {5, 5}, {100, 64}, {-3, 64}}) {
      listColumnCountSetter(list.get(), 0, wished);
      EXPECT_EQ(listColumnCountGetter(list.get(), 0), count);
    }
    if (!isShown) Show();
  }
}

TEST_F(Listboxes, ReadAndWriteText) {
  Show();
  // A row or column of -1 stands for all of them. A text that reaches below the last row adds
  // rows, and writing to row 3 of a list of two leaves an empty row 2 between. Writing one row
  // uses the first line alone, so z is dropped. An empty text leaves a single row as it is but
  // empties the whole list, whose columns remain.
  struct {
    const char* before;
    int32_t row, column;
    const char *text, *after;
    int32_t columns;
  } cases[] = {
      {"a\tb\rc\td", 1, 1, "x", "a\tb\rc\tx", 2},
      {"a\tb\rc\td", -1, 1, "1\t2\r3\t4", "a\t2\rc\t4", 2},
      {"a\tb\rc\td", -1, 0, "1\r\n2\r3", "1\tb\r2\td\r3", 2},
      {"a", -1, 0, "1\r", "1\r", 1},
      {"a\rb", 3, -1, "x\ty\rz", "a\rb\r\rx\ty", 2},
      {"a\rb", 1, -1, "", "a\rb", 1},
      {"a\tb\tc", -1, -1, "1\t2\r", "1\t2\r", 2},
      {"a\tb", -1, -1, "", "", 2},
      {"\ra\r", -1, -1, "\ra\r", "a\r", 1},  // nothing stands in front of the first text
  };
  for (auto& c : cases) {
    // Writing the whole list sets the number of columns as well. Without this, the two columns
    // left by x and y would still be there in the next case, which expects one.
    SetCell(-1, -1, c.before);
    SetCell(c.row, c.column, c.text);
    EXPECT_EQ(Cell(-1, -1), c.after) << c.text;
    EXPECT_EQ(listColumnCountGetter(list.get(), 0), c.columns) << c.text;
  }

  SetCell(-1, -1, "a");
  // Column 2 gets its cell before column 1 does, so the text of the whole row isn't in the order
  // of the columns.
  SetCell(0, 2, "c");
  SetCell(0, 1, "b");
  EXPECT_EQ(Cell(0, -1), "a\tc\tb") << "in the order in which they were made";
  // The 299 tabs would make 300 cells. The columns stop at 64, yet the row keeps 255 cells, which
  // 254 tabs separate.
  SetCell(0, -1, std::string(299, '\t').c_str());
  EXPECT_EQ(listColumnCountGetter(list.get(), 0), 64);
  EXPECT_EQ(Cell(0, -1), std::string(254, '\t'));

  // All rows up to this one would have to be made first, as for row 3 above. The call has to end
  // in an exception and not in an index that wraps round.
  EXPECT_EQ(Caught([&] { SetCell(INT32_MAX, -1, "x"); }), "OutOfMemoryException");

  // Headings and widths may come in UTF-16. Only the first line of the headings counts, so b is
  // dropped, and the widths are compared byte by byte without a conversion, so they are no longer
  // UTF-16 by then.
  const string headings = Text("a\t\xC4\x8D\rb").GetUTF16String(), widths = string("*, 2*").GetUTF16String();
  listColumnCountSetter(list.get(), 0, 2);
  listSetHeading(list.get(), -1, headings.storage());
  EXPECT_EQ(string::Adopt(listGetHeading(list.get(), -1)).GetUTF8String().Bytes(), "a\t\xC4\x8D");
  listColumnWidthsSetter(list.get(), 0, widths.storage());
  EXPECT_EQ(string::Adopt(listColumnWidthsGetter(list.get(), 0)).Bytes(), "*, 2*");

  // The byte 8A is ä in Mac Roman. RuntimeSetRow keeps text and label as they are, whereas the
  // same text set with listSetCell reads back as the two UTF-8 bytes of ä.
  const string roman("\x8A", kMacRoman);
  RuntimeSetRow(list.get(), 0, roman.storage());
  EXPECT_EQ(string::Adopt(RuntimeGetRow(list.get(), 0)).Encoding(), kMacRoman);
  listSetCell(list.get(), 0, 0, roman.storage());
  EXPECT_EQ(Cell(0, 0), "\xC3\xA4");
}

// Each property belongs to one cell, is 0 until it is set, and can be set in columns up to 255
// even if the list shows fewer.
TEST_F(Listboxes, KeepWhatCellsHold) {
  AddRows("lost");
  Show();
  AddRows("a b");
  RuntimeObject* self = list.get();
  struct {
    int32_t (*get)(RuntimeObject*, int32_t, int32_t);
    void (*set)(RuntimeObject*, int32_t, int32_t, int32_t);
  } numbers[] = {{listCellTypeGetter, listCellTypeSetter},
                 {listCellAlignmentGetter, listCellAlignmentSetter},
                 {listCellAlignmentOffsetGetter, listCellAlignmentOffsetSetter},
                 {listGetCellBorderTop, listSetCellBorderTop},
                 {listGetCellBorderRight, listSetCellBorderRight}};
  // Setting 3 in row 1 must leave row 0 alone: 3 * 10 + 0 = 30. Row 2 is the first that doesn't
  // exist, because the row added before Show was lost, and column 256 is the first beyond a row's
  // cells.
  for (auto& each : numbers) {
    EXPECT_EQ(each.get(self, 1, 1), 0);
    each.set(self, 1, 1, 3);
    EXPECT_EQ(each.get(self, 1, 1) * 10 + each.get(self, 0, 1), 30);
    EXPECT_EQ(Caught([&] { each.set(self, 2, 0, 1); }), "OutOfBoundsException");
    EXPECT_EQ(Caught([&] { each.get(self, 0, 256); }), "OutOfBoundsException");
  }
  listSetCellBold(self, 0, 255, 1);
  listSetCellItalic(self, 0, 255, 1);
  // Bold and italic are separate: taking bold away leaves 0 * 10 + 1 = 1.
  listSetCellBold(self, 0, 255, 0);
  EXPECT_EQ(listGetCellBold(self, 0, 255) * 10 + listGetCellItalic(self, 0, 255), 1);
  listCellCheckSetter(self, 0, 1, 1);
  EXPECT_TRUE(listCellCheckGetter(self, 0, 1));

  listSetCellTag(self, 1, 0, window);
  // The getter hands over a reference, which Adopt takes on; a bare pointer here would leak it.
  EXPECT_EQ(Object::Adopt(listGetCellTag(self, 1, 0)).get(), window);
  listSetRowPicture(self, 0, window);
  EXPECT_EQ(Object::Adopt(listGetRowPicture(self, 0)).get(), window);
  RuntimeListEmpty(self);
}

// Indexes just outside the range raise OutOfBoundsException and change nothing.
TEST_F(Listboxes, RefuseWhatIsNotThere) {
  Show();
  AddRows("a b");
  RuntimeObject* self = list.get();
  // With the greatest number of columns, 64 is the first index that is refused. Under a lower
  // count the column functions would refuse earlier, and the limit itself would go untested.
  listColumnCountSetter(self, 0, 64);
  const string x("x");
  // The meaning of -1 differs by function: as a row it stands for all headings or all cells, so -2
  // is tested there, whereas the getters for a column's alignment and sort direction refuse it.
  const std::function<void()> refused[] = {[&] { RuntimeRemoveRow(self, 2); },
                                           [&] { RuntimeRemoveRow(self, -1); },
                                           [&] { RuntimeSetRow(self, 2, x.storage()); },
                                           [&] { listSetCell(self, 2, 0, x.storage()); },
                                           [&] { listGetCell(self, -2, 0); },
                                           [&] { listGetCell(self, 0, 300); },
                                           [&] { listSetExpanded(self, 2, 1); },
                                           [&] { listColumnAlignmentGetter(self, -1); },
                                           [&] { listColumnTypeSetter(self, 64, 1); },
                                           [&] { listGetHeading(self, 64); },
                                           [&] { listSetHeading(self, -2, x.storage()); },
                                           [&] { listColumnSortDirectionGetter(self, 64); },
                                           [&] { listColumnSortDirectionGetter(self, -1); },
                                           [&] { listHeadingIndexSetter(self, 0, 64); },
                                           [&] { listColumnPressHeader(self, -1); }};
  for (size_t i = 0; i < std::size(refused); ++i) EXPECT_EQ(Caught(refused[i]), "OutOfBoundsException") << i;
  EXPECT_EQ(Rows(), "a b");
  listColumnCountSetter(self, 0, 3);
  EXPECT_EQ(string::Adopt(listGetHeading(self, 3)).Bytes(), "3") << "the one behind the last column";
}

// A position outside the list is moved to its nearest end, without an exception. After top and end
// have been added the last index is 4, and a row inserted at 2 pushes b from 2 to 3.
TEST_F(Listboxes, InsertRowsWhereTheyFit) {
  Show();
  AddRows("a b c");
  RuntimeListInsertRow(list.get(), -5, Text("top").storage(), 0);
  RuntimeListInsertRow(list.get(), 999, Text("end").storage(), 0);
  EXPECT_EQ(listLastIndexGetter(list.get(), 0), 4);
  RuntimeListInsertRow(list.get(), 2, Text("x").storage(), 0);
  EXPECT_EQ(Rows(), "top a x b c end");
}

// Change is raised when rows become selected or cease to be, but not when selected rows only get
// other numbers. The number in the log is the first selected row at that moment.
TEST_F(Listboxes, SelectRows) {
  Show();
  AddRows("0 1 2 3 4 5 6 7 8 9");
  RuntimeObject* self = list.get();
  // Setting the selection raises Change even if that row is already the selected one.
  // listSetSelected is quieter: it does nothing for a row that is selected already, or for row 99,
  // which doesn't exist.
  EXPECT_EQ(After([&] { listSelectionSetter(self, 0, 3), listSelectionSetter(self, 0, 3); }), "Change3 Change3 ");
  EXPECT_EQ(After([&] { listSetSelected(self, 4, 1), listSetSelected(self, 4, 1), listSetSelected(self, 99, 1); }),
            "Change3 ");
  // The new row pushes 4 to 5, and removing row 0 then makes 3 and 5 into 2 and 4. Neither is a
  // change of selection. Removing row 2 is one, after which the other selected row has moved from
  // 4 to 3.
  EXPECT_EQ(StateAfter([&] { RuntimeListInsertRow(self, 4, nullptr, 0); }), "/ 3 5");
  EXPECT_EQ(StateAfter([&] { RuntimeRemoveRow(self, 0); }), "/ 2 4");
  EXPECT_EQ(StateAfter([&] { RuntimeRemoveRow(self, 2); }), "Change3 / 3");
  EXPECT_EQ(listSelCountGetter(self, 0), 1);
  EXPECT_EQ(StateAfter([&] { listSelectionSetter(self, 0, -5); }), "Change-1 / ");

  // What a handler of Change selects takes effect but raises no further Change; otherwise such a
  // handler would call itself again and again.
  whenChanged = [&] { listSelectionSetter(self, 0, 7); };
  EXPECT_EQ(StateAfter([&] { listSelectionSetter(self, 0, 2); }), "Change2 / 7") << "without a second Change";
}

// The receiver's methods are plain functions without data of their own, so what they hear is
// collected here.
std::string heard;
void HearChanging(RuntimeObject*) { heard += "changing "; }
void HearChanged(RuntimeObject*) { heard += "changed "; }
// The definition is made once and kept, since a class must not be defined anew for every object.
ObjectDefinition* EarClass() {
  static ObjectDefinition* const definition =
      Define({.name = "TestEar",
              .methods = {Method<HearChanging>("selectionChanging()"), Method<HearChanged>("selectionChanged()")},
              .interfaces = {ListSelectionNotificationReceiverClass()}});
  return definition;
}

// Receivers are told before and after a change of the selection, and no more once they are
// removed. Removing row 0 only moves the selection from 1 to 0 and is not reported; removing it
// once more takes the selected row itself and is.
TEST_F(Listboxes, TellOthersOfTheSelection) {
  Show();
  AddRows("a b c");
  const auto ear = Object::Adopt(CreateInstance(EarClass()));
  listAddLSNR(list.get(), ear.get());
  auto hears = [&](const std::function<void()>& act) { return heard.clear(), act(), heard; };
  EXPECT_EQ(hears([&] { listSelectionSetter(list.get(), 0, 1); }), "changing changed ");
  EXPECT_EQ(hears([&] { RuntimeRemoveRow(list.get(), 0); }), "");
  EXPECT_EQ(hears([&] { RuntimeRemoveRow(list.get(), 0); }), "changing changed ");
  listRemoveLSNR(list.get(), ear.get());
  EXPECT_EQ(hears([&] { listSelectionSetter(list.get(), 0, 0); }), "");
}

// Sorting ignores case, so A comes before b, and a direction of 0 leaves the rows in their order.
TEST_F(Listboxes, Sort) {
  struct {
    const char* rows;
    int32_t direction;
    const char* sorted;
  } cases[] = {{"b A c", 1, "A b c"}, {"b A c", -1, "c b A"}, {"b A c", 0, "b A c"}, {"a", 1, "a"}};
  Show();
  RuntimeObject* self = list.get();
  RuntimeListResort(self);
  for (auto& c : cases) {
    RuntimeListEmpty(self);
    AddRows(c.rows);
    // The column -1 reaches column 0 as well, whose direction the next line then uses.
    listColumnSortDirectionSetter(self, -1, c.direction);
    listColumnPressHeader(self, 0);
    EXPECT_EQ(Rows(), c.sorted);
  }
  // With no sorted column, or one that doesn't exist, a sort isn't even announced to the
  // application.
  for (int32_t column : {-1, 99}) {
    listSortedColumnSetter(self, 0, column);
    EXPECT_EQ(After([&] { RuntimeListResort(self); }), "");
  }

  listColumnSortDirectionSetter(self, 0, 1);
  RuntimeListEmpty(self);
  AddRows("d b c a");
  Select({0});
  // Setting the heading index sorts at once. The selected row d goes from 0 to 3, and the
  // selection goes with it.
  EXPECT_EQ(StateAfter([&] { listHeadingIndexSetter(self, 0, 0); }), "Sort0 Change3 / 3");
  Select({0, 1});
  listColumnSortDirectionSetter(self, 0, -1);
  // Now a and b are selected. Turned round, the rows are d c b a, which puts these two at 3 and 2.
  EXPECT_EQ(StateAfter([&] { RuntimeListResort(self); }), "Sort0 Change2 / 2 3");

  // Returning true from SortColumn means that the application has sorted the rows itself. The list
  // leaves the rows alone but still takes note of the sorted column.
  sortsItself = [&](int32_t) { return true; };
  Select({1});
  listColumnSortDirectionSetter(self, 0, 1);
  listSortedColumnSetter(self, 0, -1);
  // A single selected row is selected anew after the sort, so a Change is heard although it stays
  // at 1.
  EXPECT_EQ(StateAfter([&] { listColumnPressHeader(self, 0); }), "Sort0 Change1 / 1");
  EXPECT_EQ(Rows(), "d c b a");
  EXPECT_EQ(listSortedColumnGetter(self, 0), 0);
}

// A sort carries the selection along by row and not by index. The rows h a g b f c e d end as a to
// h, so 0, 2 and 5, which are h, g and c, become 7, 6 and 2.
TEST_F(Listboxes, KeepRowsSelectedWhileTheyAreSorted) {
  Show();
  RuntimeObject* self = list.get();
  listSortedColumnSetter(self, 0, 0);
  auto fill = [&] { RuntimeListEmpty(self), AddRows("h a g b f c e d"); };
  struct {
    std::vector<int32_t> selected;
    // It is called in the midst of the sort and may add to the selection or replace all rows. What
    // it leaves selected is what counts afterwards, not what was selected before.
    std::function<bool(int32_t)> handler;
    const char* after;
    int32_t scrolled;
  } cases[] = {
      {{0, 2, 5}, nullptr, "Sort0 Change2 / 2 6 7", 0},
      {{0}, nullptr, "Sort0 Change7 / 7", 3},  // a single one is shown
      {{}, nullptr, "Sort0 / ", 0},
      // What the handler does itself stays.
      {{0, 2}, [&](int32_t) { return listSetSelected(self, 4, 1), false; }, "Sort0 Change0 Change5 / 5 6 7", 0},
      {{0},
       [&](int32_t) { return fill(), listSelectionSetter(self, 0, 1), false; },
       "Sort0 Change-1 Change1 Change0 / 0",
       0},
      {{0, 2}, [](int32_t) { return true; }, "Sort0 / 0 2", 0},
      {{0},
       [&](int32_t) { return fill(), listSetSelected(self, 1, 1), listSetSelected(self, 2, 1), true; },
       "Sort0 Change-1 Change1 Change1 / 1 2",
       0},
  };
  for (auto& c : cases) {
    fill();
    Select(c.selected);
    // Starting from the top, any later position is due to the sort: showing row 7 as the last of
    // five scrolls to 3.
    listScrollPositionSetter(self, 0, 0);
    sortsItself = c.handler;
    EXPECT_EQ(StateAfter([&] { RuntimeListResort(self); }), c.after);
    EXPECT_EQ(listScrollPositionGetter(self, 0), c.scrolled) << c.after;
  }
}

// Rows keep the encodings in which they are added. As in Mac Roman é follows e, and in Unicode z, they are sorted as
// Unicode together.
TEST_F(Listboxes, HoldRowsInSeveralEncodings) {
  Show();
  RuntimeObject* self = list.get();
  for (const string& row : {string("f", kUTF8), string("\x8E", kMacRoman), string("z\x8E", kMacRoman),
                            string("z", kUTF8), string("f\x8E", kMacRoman), string("é", kUTF8), string("e", kMacRoman)})
    RuntimeListAddRow(self, row.storage());
  listColumnPressHeader(self, 0);
  EXPECT_EQ(Cell(-1, 0), "e\rf\rfé\rz\rzé\ré\ré");
  // The row still has its one Mac Roman byte for é, though reading all rows together gave a common
  // encoding.
  EXPECT_EQ(Cell(4, 0), "z\x8E");

  // The byte FF occurs in no UTF-8 text, and the label doesn't say what it is. It is passed on as
  // it stands, behind rows that are converted as before.
  const string raw("\xFF", kUnknownEncoding);
  RuntimeListAddRow(self, raw.storage());
  EXPECT_EQ(Cell(-1, -1), "e\rf\rfé\rz\rzé\ré\ré\r\xFF") << "one without a label doesn't harm the others";
}

TEST_F(Listboxes, CompareRowsAsTheApplicationDoes) {
  NewList(true);
  Show();
  RuntimeObject* self = list.get();
  // The handler reads cells of the very list that is being sorted, so the row numbers it gets have
  // to stay valid until the last comparison is done.
  compares = [&](int32_t a, int32_t b, int32_t* result) {  // by length; the same length is left to the texts
    *result = static_cast<int32_t>(Cell(a, 0).size()) - static_cast<int32_t>(Cell(b, 0).size());
    return *result != 0;
  };
  AddRows("ccc b aaa dd a");
  listColumnPressHeader(self, 0);
  // The length puts b and a in front; both have one letter, so their texts decide, and likewise
  // for aaa and ccc.
  EXPECT_EQ(Rows(), "a b dd aaa ccc");
  listColumnSortDirectionSetter(self, 0, -1);
  RuntimeListResort(self);
  // A descending sort turns round both the application's answers and the comparison of texts.
  EXPECT_EQ(Rows(), "ccc aaa dd b a");
}

// Rows added in a handler of ExpandRow become children of the folder that is opening, even if a
// folder within it is opened meanwhile. Sorting keeps children below their folder, and closing
// removes them along with all that lies deeper.
TEST_F(Listboxes, HaveFolders) {
  Show();
  RuntimeObject* self = list.get();
  listHierarchicalSetter(self, 0, 1);
  AddRows("x");
  RuntimeListAddParent(self, Text("f").storage());
  AddRows("b");
  whenExpanded = [&](int32_t row) {
    if (Cell(row, 0) == "f") {
      RuntimeListInsertRow(self, 0, Text("top").storage(), 0);  // the folder moves down
      AddRows("f2 f1");
      RuntimeListAddParent(self, Text("g").storage());
      // The last index is that of g, which was just added at 5. Expanding it calls this handler a
      // second time before the first call ends, and f3 must then still become a child of f, behind
      // those of g.
      listSetExpanded(self, listLastIndexGetter(self, 0), 1);
      AddRows("f3");
    } else {
      AddRows("g2 g1");
    }
  };
  // Row 0 is top by then, which is no folder, so the second call raises nothing.
  EXPECT_EQ(After([&] { listSetExpanded(self, 1, 1), listSetExpanded(self, 0, 1); }), "Expand1 Expand5 ");
  EXPECT_EQ(Rows(), "top x f f2 f1 g g2 g1 f3 b");
  EXPECT_TRUE(listGetExpanded(self, 2));
  AddRows("a");

  listColumnPressHeader(self, 0);
  EXPECT_EQ(Rows(), "a b f f1 f2 f3 g g1 g2 top x");
  Select({4, 7, 9});
  // The selected rows are f2, g1 and top. The children go one by one from above: when f2 goes, g1
  // is at 5 and the first one selected; when g1 goes, top is at 4; without g2 it ends at 3.
  EXPECT_EQ(StateAfter([&] { listSetExpanded(self, 2, 0); }), "Collapse2 Change5 Change4 / 3");
  EXPECT_EQ(Rows(), "a b f top x");
  EXPECT_FALSE(listGetExpanded(self, 2));
}

// The list has room for five rows of 20. Bars that hide themselves appear once rows or columns
// don't fit, and the space they take limits how far one can scroll.
TEST_F(Listboxes, Scroll) {
  RuntimeObject* self = list.get();
  listVScrollBarSetter(self, 0, 1);
  listHScrollBarSetter(self, 0, 1);
  listAutoHideScrollbarSetter(self, 0, 1);
  Show();
  auto bars = [&] {
    std::string shown;
    for (SubPane* bar : PaneOf(self)->Children())
      if (const Rect& place = bar->Bounds(); bar->IsShown())
        shown += std::to_string(place.left) + "," + std::to_string(place.top) + "-" + std::to_string(place.right) +
                 "," + std::to_string(place.bottom) + " ";
    return shown;
  };
  AddRows("0 1 2 3 4");
  Yield();
  EXPECT_EQ(bars(), "");
  AddRows("5 6 7 8 9");
  Yield();
  // Ten rows don't fit, so the bar takes 15 points at the right, inside the frame.
  EXPECT_EQ(bars(), "166,11-181,111 ");
  listColumnWidthsSetter(self, 0, string("300").storage());
  Yield();
  // Each bar is a point longer than the space beside the other, so they overlap in the corner.
  EXPECT_EQ(bars(), "11,96-167,111 166,11-181,97 ");

  auto scrolled = [&](int32_t row) {
    return listScrollPositionSetter(self, 0, row), listScrollPositionGetter(self, 0);
  };
  EXPECT_EQ(scrolled(3), 3);
  EXPECT_EQ(scrolled(-3), 0);
  // The lower bar leaves 85 points, thus four whole rows, and 10 - 4 = 6.
  EXPECT_EQ(scrolled(99), 6) << "four rows can be seen";
  listSelectionSetter(self, 0, 2);
  // The list scrolls no further than it must: row 2 lay above and becomes the first, while row 7
  // lies below and becomes the last of four, from 4 on.
  EXPECT_EQ(listScrollPositionGetter(self, 0), 2);
  listSelectionSetter(self, 0, 7);
  EXPECT_EQ(listScrollPositionGetter(self, 0), 4);
  listScrollPositionXSetter(self, 0, 999);
  // 300 points of columns in a view of 155 leave 145 to scroll.
  EXPECT_EQ(listScrollPositionXGetter(self, 0), 145);

  listScrollPositionXSetter(self, 0, 0);
  // The places count from the edge of the control, whose first point is frame. Row 4 is on top and
  // covers 1 to 20, row 5 begins at 21, and 99 is already on the lower bar.
  struct {
    int32_t x, y, row, column;
  } places[] = {{0, 0, -1, -1}, {0, 1, 4, 0}, {100, 20, 4, 0}, {100, 21, 5, 0}, {155, 80, 7, 0}, {155, 99, -1, -1}};
  for (auto& place : places) {
    EXPECT_EQ(listRowFromXY(self, place.x, place.y), place.row) << place.x << "," << place.y;
    EXPECT_EQ(listColFromXY(self, place.x, place.y), place.column) << place.x << "," << place.y;
  }

  listVScrollBarSetter(self, 0, 0);
  EXPECT_EQ(scrolled(5), 5);
  listVScrollBarSetter(self, 0, 1);
  EXPECT_EQ(listScrollPositionGetter(self, 0), 5) << "a new bar begins where the list is";
  EXPECT_EQ(scrolled(0), 0);

  while (Count() > 2) RuntimeRemoveRow(self, 0);
  listColumnWidthsSetter(self, 0, string("50%").storage());
  Yield();
  // Two rows and half the width fit again, so both bars go and the list returns to its beginning.
  EXPECT_EQ(bars(), "");
  EXPECT_EQ(listScrollPositionGetter(self, 0) + listScrollPositionXGetter(self, 0), 0);
}

// After rows are removed or the list grows, it scrolls back until the last page is full, but not
// before the next Yield.
TEST_F(Listboxes, HideNoRowsAboveAnEmptyPlace) {
  RuntimeObject* self = list.get();
  Show();
  auto scrolled = [&] { return listScrollPositionGetter(self, 0); };
  for (const bool hasBars : {false, true}) {
    listVScrollBarSetter(self, 0, hasBars), listHScrollBarSetter(self, 0, hasBars);
    // 160 points fit into the bare 170 but not into the 155 beside a bar. A vertical bar thus
    // brings the horizontal one, and four rows remain in place of five.
    listColumnWidthsSetter(self, 0, string("160").storage());  // too wide beside a vertical bar
    RuntimeControlMove(self, 10, 10, 172, 102);
    SetCell(-1, -1, "0\r1\r2\r3\r4\r5\r6\r7\r8\r9");
    // Without bars the last full page begins at 5, and 6 still stands. Asking for the last row, 9,
    // gives the full page instead.
    listScrollPositionSetter(self, 0, 6);
    Yield();
    EXPECT_EQ(scrolled(), 6) << "a program may leave a place empty where there is no bar";

    listScrollPositionSetter(self, 0, listLastIndexGetter(self, 0));
    Yield();
    EXPECT_EQ(scrolled(), hasBars ? 6 : 5) << "the last page";

    listScrollPositionSetter(self, 0, 5);
    RuntimeRemoveRow(self, 9), RuntimeRemoveRow(self, 8);
    EXPECT_EQ(scrolled(), 5) << "a program may go on to remove rows";
    Yield();
    // Eight rows are left: 8 - 4 with bars, 8 - 5 without.
    EXPECT_EQ(scrolled(), hasBars ? 4 : 3);
    RuntimeControlMove(self, 10, 10, 172, 122);
    Yield();
    // Twenty points more show one more row: 8 - 5 and 8 - 6.
    EXPECT_EQ(scrolled(), hasBars ? 3 : 2) << "it has grown";
    RuntimeListEmpty(self);
    AddRows("a b c d e");
    Yield();
    EXPECT_EQ(scrolled(), 0);
    EXPECT_EQ(listRowFromXY(self, 5, 5), 0);
  }
}

TEST_F(Listboxes, KnowWhereRowsLie) {
  RuntimeObject* self = list.get();
  listHScrollBarSetter(self, 0, 1);
  Show();  // four rows and a half
  AddRows("0 1 2 3 4 5 6 7 8 9");
  listColumnCountSetter(self, 0, 4);
  listColumnWidthsSetter(self, 0, string("100,100,200,100").storage());
  auto& pane = *PaneOf<RuntimeListbox>(self);
  pane.SetScrollRow(2);
  // Rows 2 to 5 show whole and 6 in part, which counts as being in view.
  EXPECT_EQ(pane.GetLastVirtualRowInView(), 6);

  // Rects are top, left, bottom, right, and rows are cut at 96, where the bar begins. A span that
  // starts above the view gives nothing, even though rows 2 and 3 of it show. A count of INT32_MAX
  // must not overflow when the first row is added.
  struct {
    int32_t first, count;
    Rect bounds, visible;  // empty: none
  } spans[] = {{2, 1, {11, 11, 31, 181}, {11, 11, 31, 181}},
               {5, 2, {71, 11, 111, 181}, {71, 11, 96, 181}},
               {3, INT32_MAX, {31, 11, 131, 181}, {31, 11, 96, 181}},
               {7, 1, {}, {}},
               {1, 3, {}, {}},
               {2, 0, {}, {}}};
  for (auto& c : spans) {
    const auto span = pane.GetVisibleSpanBounds(c.first, c.count).value_or(NuListbox::Span{});
    EXPECT_TRUE(span.bounds == c.bounds && span.visible == c.visible) << c.first;
  }
  // Row 2 covers 11 to 30, so 31 is the top point of row 3.
  const auto place = pane.RowFromPoint(15, 31);
  ASSERT_TRUE(place);
  EXPECT_EQ(std::tuple(place->row, place->x, place->y), std::tuple(3, 5, 0));
  EXPECT_FALSE(pane.RowFromPoint(15, 10));
  pane.SetScrollRow(9);
  // Row 9 is now the only one in view, and 31 lies just below it.
  EXPECT_FALSE(pane.RowFromPoint(15, 31));

  // The columns begin at 0, 100, 200 and 400, and the view is 170 wide. A column to the left of
  // the view is brought to its left edge, 150 to 100. Column 2 is wider than the view and starts
  // at its left edge, but where it already fills the view's left part, as at 250 or 330, nothing
  // moves.
  struct {
    int32_t from, column, to;
  } columns[] = {{0, 0, 0}, {0, 1, 28}, {150, 1, 100}, {0, 2, 200}, {250, 2, 250}, {330, 2, 330}, {330, 1, 100}};
  for (auto& c : columns) {
    listScrollPositionXSetter(self, 0, c.from);
    pane.MakeSureCellVisible(9, c.column);
    EXPECT_EQ(pane.ScrollX(), c.to) << c.from << " " << c.column;
  }
  // A column of -1 asks for nothing, not even for the row.
  pane.MakeSureCellVisible(0, -1);
  EXPECT_EQ(pane.GetScrollRow(), 9);
  pane.MakeSureCellVisible(0, 0);
  EXPECT_EQ(pane.GetScrollRow(), 0);
}

// A cell's own type and alignment go before those of its column. Row 1 has an alignment of its own
// and then doesn't take the column's offset of -4, while row 2 sets only the offset and keeps
// alignment 3. Column 64 answers 0 throughout, whatever was set there.
TEST_F(Listboxes, KnowHowCellsLook) {
  RuntimeObject* self = list.get();
  Show();
  AddRows("a b c");
  listTextSizeSetter(self, 0, 14);
  listColumnTypeSetter(self, 0, 2);
  listColumnAlignmentSetter(self, 0, 3);
  listColumnAlignmentOffsetSetter(self, 0, -4);
  listCellTypeSetter(self, 1, 0, 3);
  listCellAlignmentSetter(self, 1, 0, 1);
  listCellAlignmentOffsetSetter(self, 2, 0, 7);
  listCellTypeSetter(self, 1, 64, 3);
  listCellAlignmentSetter(self, 1, 64, 3);
  auto& pane = *PaneOf<RuntimeListbox>(self);
  struct {
    int32_t row, column, type, alignment, offset, size;
  } cells[] = {{0, 0, 2, 3, -4, 14}, {1, 0, 3, 1, 0, 14}, {2, 0, 2, 3, 7, 14}, {1, 64, 0, 0, 0, 0}};
  for (auto& c : cells) {
    EXPECT_EQ(pane.GetCellType(c.row, c.column), c.type) << c.row;
    EXPECT_EQ(pane.GetCellAlignment(c.row, c.column), alignmentOptions{c.alignment}) << c.row;
    EXPECT_EQ(pane.GetCellAlignmentOffset(c.row, c.column), c.offset) << c.row;
    EXPECT_EQ(pane.GetCellFontSize(c.row, c.column), c.size) << c.row;
  }

  SetCell(-1, -1, "a\t1\rb\t2\rc\t3");
  EXPECT_EQ(pane.GetSelectedText().Bytes(), "");
  Select({0, 2});
  EXPECT_EQ(pane.GetSelectedText().Bytes(), "a\t1\rc\t3");
}

// Fewer columns only hide the rest: column 2 keeps its alignment though one column shows. Column 3
// was never there and is refused.
TEST_F(Listboxes, KeepTheAlignmentOfHiddenColumns) {
  listColumnCountSetter(list.get(), 0, 3);
  listColumnAlignmentSetter(list.get(), 2, 3);
  Show();
  listColumnCountSetter(list.get(), 0, 1);
  EXPECT_EQ(listColumnAlignmentGetter(list.get(), 2), 3);
  EXPECT_EQ(Caught([&] { listColumnAlignmentGetter(list.get(), 3); }), "OutOfBoundsException");
}

// The bars belong to the list's pane, so its parent loses a single child. The reference to the
// children stays good because the parent remains open.
TEST_F(Listboxes, CloseWithTheirScrollBars) {
  listVScrollBarSetter(list.get(), 0, 1);
  Show();
  const auto& others = PaneOf(list.get())->GetParent()->Children();
  const size_t before = others.size();
  ControlClose(list.get());
  EXPECT_EQ(others.size(), before - 1);
}

// Without a pane both functions answer -1, together -2, and each raises an alert. The alerts have
// to be taken here, where they are expected.
TEST_F(Listboxes, ReportQuestionsForPlacesWithoutAPane) {
  EXPECT_EQ(listRowFromXY(list.get(), 1, 1) + listColFromXY(list.get(), 1, 1), -2);
  const std::vector<std::string> alerts = TakeAlerts();
  ASSERT_EQ(alerts.size(), 2u);
  EXPECT_NE(alerts[0].find("Failure Condition: lb\r"), alerts[0].npos) << alerts[0];
}

std::string reordered;
// Both classes use the same kind of pane, which is told of place 3 and parent 1 each time. The
// pane has to choose the event by the class: a Listbox hears both numbers, an OldListbox the place
// alone. The handler's answer comes back through the delegate.
TEST_F(Listboxes, TellOfDraggedRowsInTheirOwnWay) {
  static RuntimeClass* const classes[] = {
      Subclass("Reordered", ListboxClass(),
               {On(ListboxHooks.DoubleClick, [](RuntimeObject*) { reordered += "double "; }),
                On(ListboxHooks.DragReorderRows,
                   [](RuntimeObject*, int32_t place, int32_t parent) -> uint8_t {
                     reordered += std::to_string(place) + "," + std::to_string(parent) + " ";
                     return 1;
                   })}),
      Subclass("OldReordered", OldListboxClass(),
               {On(OldListboxHooks.DragReorderRows, [](RuntimeObject*, int32_t place) -> uint8_t {
                 reordered += std::to_string(place) + " ";
                 return 0;
               })})};
  // The string outlives the test, so a repeated run would otherwise begin with what the last one
  // heard.
  reordered.clear();
  for (RuntimeClass* itsClass : classes) {
    const Object made = Make(itsClass, {10, 10, 100, 100});
    Add(made, "Rows");
    auto* pane = PaneOf<RuntimeListbox>(made.get());
    NuListboxDelegate& delegate = *pane;
    delegate.ListboxDoubleClick(pane);
    EXPECT_EQ(delegate.ListboxDragReorderRows(pane, 3, 1), itsClass == classes[0]);
  }
  EXPECT_EQ(reordered, "double 3,1 3 ");
}
}  // namespace
}  // namespace qz
