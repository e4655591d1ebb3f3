// Dragged rows, with real clicks, and what handlers may do meanwhile.
#include "application/mainloop.h"
#include "listbox/ListTest.h"
#include "listbox/panes.h"
#include "platform/clock.h"
#include "qzruntime/ui/DragItem.h"
#include "text/editControl.h"
#include "ui/Drag.h"

namespace qz {
namespace {
using namespace std::chrono_literals;

// A list with rows of 20 points, from 11 on, and room for five of them.
class RowDrags : public ListTest {
 protected:
  static inline std::string given;  // what DragRow puts into the item; none: it answers False
  // What DragReorderRows answers. True leaves the rows where they are, as if the application had
  // moved them.
  static inline bool movesItself;
  // Each runs once, inside the DragRow or the DragReorderRows handler, to do there what an
  // application might.
  static inline std::function<void()> whenDragged, whenDropped;

  static RuntimeClass* DraggedClass() {
    return Subclass("Dragged", ListboxClass(),
                    {On(ListboxHooks.Change, [](RuntimeObject*) { log += "Change "; }),
                     On(ListboxHooks.DoubleClick, [](RuntimeObject*) { log += "DoubleClick "; }),
                     On(ListboxHooks.DragRow,
                        [](RuntimeObject*, RuntimeObject* item, int32_t row) -> uint8_t {
                          log += "Drag" + std::to_string(row) + " ";
                          // It is emptied before it is called, so that a drag begun within it
                          // doesn't run it again.
                          if (whenDragged) std::exchange(whenDragged, nullptr)();
                          dragItemTextSetter(item, 0, Text(given).storage());
                          return !given.empty();
                        }),
                     On(ListboxHooks.DragReorderRows, [](RuntimeObject*, int32_t row, int32_t parent) -> uint8_t {
                       log += "Drop" + std::to_string(row) + "," + std::to_string(parent) + " ";
                       if (whenDropped) std::exchange(whenDropped, nullptr)();
                       return movesItself;
                     })});
  }
  void SetUp() override {
    ControlWindow::SetUp();
    given.clear();
    movesItself = false;
    NewList();
  }
  void TearDown() override {
    // They are static, and would outlive the locals of a test that they refer to.
    whenDragged = whenDropped = nullptr;
    ListTest::TearDown();
  }
  void NewList() {
    static RuntimeClass* const itsClass = DraggedClass();
    // The list is 102 points high. Without its frame, one point at each edge, 100 are left for
    // five rows of 20.
    list = Make(itsClass, {10, 10, 112, 182});
    Self().selectionType = Self().enableDragReorder = 1;
    Self().defaultRowHeight = 20;
    Self().headingIndex = -1;
    ControlWindow::Add(list, "Dragged");
  }
  ListboxControl& Self() { return *Instance<ListboxControl>(list.get()); }
  void Fill(const char* texts) {
    RuntimeListEmpty(list.get());
    AddRows(texts);
    // Time passes so that the next press isn't taken for the second click of a double one.
    Clock::SkipTo(Clock::Now() + 2s);
    Yield();
  }

  // The mouse moves there first, then the button goes down, with the modifiers in held.
  void Press(int x, int y, uint32_t held = 0) {
    Post(Input::kMove, x, y);
    TheDisplay().Post({.kind = Input::kDown, .x = kLeft + x, .y = kTop + y, .held = held});
    Yield();
  }
  void Move(int x, int y) {
    Post(Input::kMove, x, y);
    Yield();
  }
  void Release(int x, int y) {
    Post(Input::kUp, x, y);
    Yield();
  }
  Clock::Test clock{1h};
  // Row 0 reaches from 11 to 31, so its middle is at 21.
  static int Middle(int row) { return 21 + 20 * row; }
  // To the edge above a row in sight. Answers the events, and which rows are selected.
  std::string Drag(int from, int to, int x = 60) {
    // One point below the edge is in the upper half of row to, which means the gap before it. The
    // gap after the fifth row would need 112, outside the content; 109 is in the lower half of
    // that row and means the same.
    const int y = std::min(12 + 20 * to, 109);
    return StateAfter([&] { Press(60, Middle(from)), Move(x, y), Release(x, y); });
  }
};

TEST_F(RowDrags, GoToAnotherPlace) {
  struct {
    std::vector<int32_t> selected;
    int from, to;
    const char *events, *rows;
  } cases[] = {
      {{}, 0, 4, "Drag0 Drop3,-1 Change / 3", "1 2 3 0 4"},
      {{3}, 3, 1, "Drag3 Drop1,-1 Change / 1", "0 3 1 2 4"},
      {{1, 3}, 3, 0, "Drag3 Drop0,-1 Change / 0 1", "1 3 0 2 4"},
      {{1, 3}, 1, 2, "Drag1 Drop1,-1 Change / 1 2", "0 1 3 2 4"},
      {{0, 2, 4}, 2, 3, "Drag2 Drop1,-1 Change / 1 2 3", "1 0 2 4 3"},
      {{1, 3}, 2, 2, "Drag2 Drop2,-1 Change / 2", "0 1 2 3 4"},  // one that isn't selected goes alone
  };
  for (auto& c : cases) {
    Fill("0 1 2 3 4");
    Select(c.selected);
    EXPECT_EQ(Drag(c.from, c.to), c.events);
    EXPECT_EQ(Rows(), c.rows) << c.events;
  }
  Fill("0 1 2");
  // At 92 there is no row, so the gap is 3, the count of rows, less the dragged one.
  EXPECT_EQ(Drag(0, 4), "Drag0 Drop2,-1 Change / 2") << "below all rows";
  // The handler answers True now, so the order from the drag before stays, and so does the
  // selection.
  movesItself = true;
  EXPECT_EQ(Drag(0, 3), "Drag0 Drop2,-1 Change / 0");
  EXPECT_EQ(Rows(), "1 2 0");
}

TEST_F(RowDrags, BeginOnceTheMouseHasMoved) {
  Fill("0 1 2 3 4");
  Select({1, 2});
  EXPECT_EQ(StateAfter([&] { Press(60, Middle(3)); }), "/ 3") << "at once";
  // Three points each way aren't enough to begin a drag.
  EXPECT_EQ(StateAfter([&] { Move(63, Middle(3) + 3); }), "/ 3");
  EXPECT_EQ(StateAfter([&] { Release(63, Middle(3) + 3); }), "Change / 3") << "a click";
  Select({1, 2});
  // A press on one of several selected rows keeps them, as they might be dragged. The release then
  // selects that row alone.
  EXPECT_EQ(StateAfter([&] { Press(60, Middle(2)); }), "/ 1 2");
  EXPECT_EQ(StateAfter([&] { Release(60, Middle(2)); }), "Change / 2");
  EXPECT_EQ(StateAfter([&] { Press(60, Middle(2)), Release(60, Middle(2)); }), "DoubleClick / 2");
  Clock::SkipTo(Clock::Now() + 2s);
  // This click comes just before the next press on the same row, which must still become a drag
  // and not a double click.
  Press(60, Middle(2)), Release(60, Middle(2));
  EXPECT_EQ(Drag(2, 0), "Drag2 Drop0,-1 Change / 0") << "soon after a click";
  EXPECT_EQ(StateAfter([&] { Press(60, Middle(0)), Release(60, Middle(0)); }), "Change / 0") << "no second one";
  // With these keys the mouse selects rows from 1 on to where it goes, and no DragRow comes.
  for (const uint32_t held : {+Input::kShift, +Input::kControl}) {
    Select({1});
    EXPECT_EQ(StateAfter([&] { Press(60, Middle(2), held), Move(60, Middle(3)), Release(60, Middle(3)); }),
              "Change / 1 2 3");
  }
}

TEST_F(RowDrags, EndInManyWays) {
  Fill("0 1 2 3 4");
  EXPECT_EQ(StateAfter([&] {
              Press(60, Middle(1)), Move(60, Middle(3));
              // The key ends the drag while the button is down. The release that follows drops
              // nothing, but the change of selection is still told once.
              PostKey(0xFF1B), Yield();
              Release(60, Middle(3));
            }),
            "Drag1 Change / 1")
      << "Escape";
  // The point is outside the list, which ends at 182 and 112.
  EXPECT_EQ(StateAfter([&] { Press(60, Middle(2)), Move(60, Middle(3)), Release(195, 140); }), "Drag2 Change / 2")
      << "elsewhere";
  EXPECT_EQ(Rows(), "0 1 2 3 4");
  // Without reordering, an item that the handler doesn't fill leaves nothing to drag, and RowPress
  // itself tells the change.
  Self().enableDragReorder = 0, Self().enableDrag = 1;
  EXPECT_EQ(Drag(0, 3), "Drag0 Change / 0") << "nothing was given to it";
  given = "words";
  // Now a drag does begin, but the list doesn't take its own rows back, so no Drop is logged.
  EXPECT_EQ(Drag(0, 3), "Drag0 Change / 0");
  EXPECT_EQ(Rows(), "0 1 2 3 4");
}

TEST_F(RowDrags, HeedNoOtherButton) {
  Fill("0 1 2 3 4");
  for (const int button : {2, 3}) {
    EXPECT_EQ(StateAfter([&] {
                // The first button stays down while another one is pressed and released over row
                // 3. That must neither drop the rows nor end the drag.
                Press(60, Middle(0)), Move(60, Middle(3));
                for (const Input::Kind kind : {Input::kDown, Input::kUp}) {
                  TheDisplay().Post({.kind = kind, .x = kLeft + 60, .y = kTop + Middle(3), .button = button});
                  Yield();
                }
              }),
              "Drag0 / 0");
    // The middle of row 0 counts as its lower half, so the gap is 1. Less the dragged row itself
    // that is 0.
    EXPECT_EQ(StateAfter([&] { Release(60, Middle(0)); }), "Drop0,-1 Change / 0");
    Clock::SkipTo(Clock::Now() + 2s);
  }
}

TEST_F(RowDrags, BringWhatTheyAreGivenElsewhere) {
  constexpr FontStructure kFont{};
  // The field lies right below the list, so y = 130 is inside it.
  EditControl* field = newEditControl(nullptr, PaneOf(list.get())->GetWindow(), 0, {115, 10, 145, 180}, true, kFont);
  Fill("0 1 2 3 4");
  given = "words";
  for (const bool reorders : {false, true}) {
    Self().enableDrag = 1, Self().enableDragReorder = reorders;
    field->SetText("");
    EXPECT_EQ(StateAfter([&] { Press(60, Middle(1)), Move(60, 130), Release(60, 130); }), "Drag1 Change / 1");
    EXPECT_EQ(field->GetText(kUTF8).Bytes(), "words");
  }
  // Reordering is still on from the last round: a filled item can also be dropped in its own list.
  EXPECT_EQ(Drag(1, 0), "Drag1 Drop0,-1 Change / 0");
}

// The levels are 12 points apart, from 31 on.
TEST_F(RowDrags, GoIntoFolders) {
  listHierarchicalSetter(list.get(), 0, 1);
  RuntimeListEmpty(list.get());
  auto add = [&](const char* text, int32_t level, bool isFolder) {
    (isFolder ? RuntimeListInsertParent : RuntimeListInsertRow)(list.get(), Count(), Text(text).storage(), level);
  };
  add("a", 0, false), add("F", 0, true), add("G", 1, true), add("b", 2, false), add("c", 0, false);
  for (int32_t folder : {1, 2}) PaneOf<RuntimeListbox>(list.get())->GetItemRow(folder).state = RowEntry::kExpanded;
  // An empty dropped means that the place was refused, since the row would go into itself. F,
  // dragged to before b, would get G as its parent, and G is in F. For a at x = 55 before c, the
  // level is 2 and the parent G, row 2, told as 1 without a.
  struct {
    int from, to, x;
    const char* dropped;
  } cases[] = {
      {0, 2, 31, "Drop1,0 "},  // right behind a folder whose child follows, only into it
      {0, 4, 31, "Drop3,-1 "}, {0, 4, 43, "Drop3,0 "},   {0, 4, 55, "Drop3,1 "}, {0, 4, 150, "Drop3,1 "},
      {0, 4, 38, "Drop3,0 "},  {4, 1, 150, "Drop1,-1 "}, {1, 3, 60, ""},         {1, 2, 60, ""},
      {1, 5, 60, "Drop4,-1 "}, {2, 4, 55, ""},           {2, 4, 43, "Drop3,1 "},
  };
  for (auto& c : cases) {
    Clock::SkipTo(Clock::Now() + 2s);
    // With nothing selected beforehand, the pressed row is dragged alone.
    Select({});
    const std::string events = After([&] { Drag(c.from, c.to, c.x); });
    EXPECT_EQ(events, "Drag" + std::to_string(c.from) + " " + c.dropped + "Change ") << c.from << c.to << " " << c.x;
    EXPECT_EQ(Rows(), "a F G b c") << "the application moves them";
  }
}

TEST_F(RowDrags, ScrollAtTheEdges) {
  Fill("0 1 2 3 4 5 6 7 8");
  // One more row is scrolled for each 50 ms that the mouse rests near an edge.
  auto rest = [&] { Clock::SkipTo(Clock::Now() + 50ms), Yield(); };
  auto top = [&] { return listScrollPositionGetter(list.get(), 0); };
  Press(60, Middle(1)), Move(60, 108);
  // The move itself may have scrolled already, so the count starts from here.
  const int32_t first = top();
  rest(), rest();
  EXPECT_EQ(top(), first + 2);
  for (int i = 0; i < 9; ++i) rest();
  // With nine rows and room for five, 4 is the furthest that the list can go.
  EXPECT_EQ(top(), 4);
  Move(60, 13);
  for (int i = 0; i < 9; ++i) rest();
  EXPECT_EQ(top(), 0);
  Move(60, 109);
  for (int i = 0; i < 9; ++i) rest();
  // The gap is after the ninth row. Without the dragged one its number is 8.
  EXPECT_EQ(StateAfter([&] { Release(60, 109); }), "Drop8,-1 Change / 8");
  EXPECT_EQ(Rows(), "0 2 3 4 5 6 7 8 1");
}

TEST_F(RowDrags, OfOthersScrollTheListToo) {
  Fill("0 1 2 3 4 5 6 7 8");
  // The drag comes from outside and the list takes text. It scrolls like for its own rows, but no
  // row may move.
  controlAcceptTextDrop(list.get());
  TheDisplay().SetClipboard({{"text/plain", "words"}}, Exchange::kDrag);
  Post(Input::kDragOver, 60, 108), Yield();
  for (int i = 0; i < 9; ++i) Clock::SkipTo(Clock::Now() + 50ms), Yield();
  EXPECT_EQ(listScrollPositionGetter(list.get(), 0), 4);
  Post(Input::kDragLeave, 0, 0), Yield();
  EXPECT_EQ(Rows(), "0 1 2 3 4 5 6 7 8");
}

TEST_F(RowDrags, ShowWhereTheyGo) {
  Fill("0 1 2 3 4");
  // The point is far to the right of the marker's round end, on the line at the upper edge of that
  // row.
  auto isMarked = [&](int row) { return ColorAt(170, 11 + 20 * row) == 0x2E3436; };
  Press(60, Middle(1));
  EXPECT_FALSE(isMarked(3));
  // Five points below the middle of row 2 is in its lower half, so the marker is at the edge of
  // row 3.
  Move(60, Middle(2) + 5);
  EXPECT_TRUE(isMarked(3));
  Move(60, Middle(3) + 5);
  EXPECT_TRUE(!isMarked(3) && isMarked(4));
  // Leaving the list hides the marker, but the drag goes on and shows it again when the mouse is
  // back.
  Move(195, 140);
  EXPECT_FALSE(isMarked(4));
  Move(60, Middle(3) + 5);
  EXPECT_TRUE(isMarked(4));
  Release(60, Middle(3) + 5);
  EXPECT_FALSE(isMarked(4));
}

TEST_F(RowDrags, HandlersMayChangeTheRows) {
  RuntimeObject* self = list.get();
  struct {
    std::function<void()> act;
    // The mouse goes to the gap before row 4. In a drop the gap was chosen before the handler
    // acts, and follows the row behind it: with 0 removed, 1 and 3 still go before 4. When the
    // handler acts at the beginning, the gap is chosen among the changed rows, and there it is the
    // end.
    const char *dropped, *dragged;  // the rows, where that happens while 1 and 3 are dropped or begin to be dragged
  } cases[] = {
      {[=] { RuntimeRemoveRow(self, 0); }, "2 1 3 4", "2 4 1 3"},
      {[=] { RuntimeRemoveRow(self, 1); }, "0 2 3 4", "0 2 4 3"},
      {[=] { RuntimeRemoveRow(self, 4); }, "0 2 1 3", "0 2 1 3"},
      {[=] { RuntimeListInsertRow(self, 0, Text("new").storage(), 0); }, "new 0 2 1 3 4", "new 0 2 1 3 4"},
      {[=] { listColumnSortDirectionSetter(self, 0, -1), listSortedColumnSetter(self, 0, 0), RuntimeListResort(self); },
       "3 1 4 2 0", "4 2 3 1 0"},
      {[=] { RuntimeListEmpty(self); }, "", ""},
      {[=] { listSelectionSetter(self, 0, 0); }, "0 2 1 3 4", "1 2 3 0 4"},
  };
  for (auto& c : cases) {
    for (const bool isDropped : {true, false}) {
      Fill("0 1 2 3 4");
      // One of the cases sorts the list, which must not last into the next round.
      listSortedColumnSetter(self, 0, -1);
      Select({1, 3});
      (isDropped ? whenDropped : whenDragged) = c.act;
      Drag(3, 4);
      EXPECT_EQ(Rows(), isDropped ? c.dropped : c.dragged) << isDropped;
    }
  }
}

TEST_F(RowDrags, MayFollowWhileADropIsHandled) {
  Fill("0 1 2 3 4");
  // A whole second drag runs inside the handler of the first drop. The first then leaves the rows
  // alone, as its rowDrag_ is no longer the current one, and the change is told once.
  whenDropped = [&] { Press(60, Middle(4)), Move(60, 12), Release(60, 12); };
  EXPECT_EQ(Drag(0, 3), "Drag0 Drop2,-1 Drag4 Drop0,-1 Change / 0");
  EXPECT_EQ(Rows(), "4 0 1 2 3");
  // The next drag works as usual, so nothing of the two before is left.
  EXPECT_EQ(Drag(0, 3), "Drag0 Drop2,-1 Change / 2");
  EXPECT_EQ(Rows(), "0 1 4 2 3");
}

TEST_F(RowDrags, EndWithTheirList) {
  // The list is closed inside DragRow, inside DragReorderRows, between press and movement, and
  // during the drag. The later mouse events must find nothing to act on.
  for (int when = 0; when < 4; ++when) {
    Fill("0 1 2 3 4");
    const auto close = [&] { ControlClose(list.get()); };
    if (when == 0) whenDragged = close;
    if (when == 1) whenDropped = close;
    Press(60, Middle(1));
    if (when == 2) close();
    Move(60, Middle(3));
    if (when == 3) close();
    Move(60, Middle(4)), Release(60, Middle(4));
    EXPECT_FALSE(PaneOf(list.get())) << when;
    // False shows that no drag is still running without its list.
    EXPECT_FALSE(CancelDrag()) << when;
    NewList();
  }
}
}  // namespace
}  // namespace qz
