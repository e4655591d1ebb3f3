// What the user does with a list, and what the application hears of it.
#include "controls/BevelButton.h"
#include "listbox/ListTest.h"
#include "listbox/panes.h"
#include "platform/clock.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/ui/menubar.h"
#include "ui/Menu.h"
#include "ui/clipboard.h"
#include "ui/menubar.h"
#include "ui/mouseCursor.h"

namespace qz {
namespace {
using namespace std::chrono_literals;

// Its list has two columns of 85 points, and rows of 20 from 11 on: five of them show.
class ListInput : public ListTest {
 protected:
  // The handlers are functions without captures, shared by all lists of the class, so what steers
  // them has to be static. SetUp clears the flags and TearDown the functions, lest one test reach
  // into the next.
  static inline std::function<void()> whenClicked, whenActed;
  static inline bool takesMouse, takesCellClick, takesKeys;

  // Each number is followed by a comma, and the last comma becomes the space before the next
  // event: Cell with 1, 0, 49 and 10 is logged as "Cell1,0,49,10 ".
  static void Note(const char* event, std::initializer_list<int32_t> numbers) {
    log += event;
    for (int32_t each : numbers) log += std::to_string(each) + ",";
    log.back() = ' ';
  }
  static RuntimeClass* ClickedClass() {
    return Subclass("Clicked", ListboxClass(),
                    {On(ListboxHooks.Change,
                        [](RuntimeObject*) {
                          log += "Change ";
                          // It is emptied before it is called, so a Change from within doesn't run
                          // it again, and it may set another for the next Change.
                          if (whenChanged) std::exchange(whenChanged, nullptr)();
                        }),
                     On(ListboxHooks.DoubleClick, [](RuntimeObject*) { log += "DoubleClick "; }),
                     On(ListboxHooks.ExpandRow,
                        [](RuntimeObject* list, int32_t row) {
                          Note("Expand", {row});
                          RuntimeListAddRow(list, string("child").storage());
                        }),
                     On(ListboxHooks.CollapseRow, [](RuntimeObject*, int32_t row) { Note("Collapse", {row}); }),
                     On(ListboxHooks.HeaderPressed,
                        [](RuntimeObject*, int32_t column) -> uint8_t { return Note("Head", {column}), 0; }),
                     On(ListboxHooks.CellClick,
                        [](RuntimeObject*, int32_t row, int32_t column, int32_t x, int32_t y) -> uint8_t {
                          // A click that the handler doesn't take is left out of the log, though
                          // whenClicked runs either way.
                          if (takesCellClick) Note("Cell", {row, column, x, y});
                          if (whenClicked) std::exchange(whenClicked, nullptr)();
                          return takesCellClick;
                        }),
                     On(ListboxHooks.CellAction,
                        [](RuntimeObject*, int32_t row, int32_t column) {
                          Note("Action", {row, column});
                          if (whenActed) std::exchange(whenActed, nullptr)();
                        }),
                     On(ListboxHooks.MouseDown,
                        [](RuntimeObject*, int32_t x, int32_t y) -> uint8_t {
                          if (takesMouse) Note("Down", {x, y});
                          return takesMouse;
                        }),
                     On(ComponentHooks.ConstructContextualMenu,
                        [](RuntimeObject*, RuntimeObject*, int32_t, int32_t) -> uint8_t { return log += "Menu ", 1; }),
                     On(ListboxHooks.MouseUp,
                        [](RuntimeObject*, int32_t x, int32_t y) {
                          Note("Up", {x, y});
                        }),
                     On(ListboxHooks.KeyDown, [](RuntimeObject*, stringStorage* key) -> uint8_t {
                       if (takesKeys) log += "Key" + std::string(string(key).Bytes()) + " ";
                       return takesKeys;
                     })});
  }

  // This calls the SetUp of ControlWindow and not that of ListTest, as it makes a list of its own
  // class. The fields are written straight into the control, which works because the list isn't in
  // the window yet.
  void SetUp() override {
    ControlWindow::SetUp();
    log.clear();
    takesMouse = takesCellClick = takesKeys = false;
    static RuntimeClass* const itsClass = ClickedClass();
    // Top, left, bottom, right: without the frame of one point that leaves 170 by 100.
    list = Make(itsClass, {10, 10, 112, 182});
    Self().selectionType = 1;
    Self().defaultRowHeight = 20;
    Self().headingIndex = -1;
    Self().columnCount = 2;
  }
  void TearDown() override {
    whenClicked = whenActed = nullptr;
    ListTest::TearDown();
  }

  ListboxControl& Self() { return *Instance<ListboxControl>(list.get()); }
  RuntimeListbox& Pane() { return *PaneOf<RuntimeListbox>(list.get()); }
  // Adding the list gives it its pane, and only then can rows be added. What happens up to here is
  // cleared from the log.
  void ShowRows(int count) {
    ControlWindow::Add(list, "Clicked");
    for (int i = 0; i < count; ++i) RuntimeListAddRow(list.get(), string(std::to_string(i).c_str()).storage());
    Yield();
    log.clear();
  }

  // "press 3" is in the middle of the third row in sight, "press 30,40" a place in the window, likewise "drag" and
  // "click"; "up" releases the button, "right" clicks the other one. "key" wants a name, and "+shift" or "+ctrl" holds
  // that for all that follow.
  std::string Do(const std::string& script) {
    // The script is carried out word by word. Held keys last until the end of the script, while
    // the place of the mouse is kept for the next one.
    constexpr std::pair<const char*, uint32_t> kKeys[] = {{"Home", 0xFF50},     {"Left", 0xFF51}, {"Up", 0xFF52},
                                                          {"Right", 0xFF53},    {"Down", 0xFF54}, {"PageUp", 0xFF55},
                                                          {"PageDown", 0xFF56}, {"End", 0xFF57}};
    log.clear();
    uint32_t held = 0;
    std::istringstream words(script);
    for (std::string word, at; words >> word;) {
      // Each input is handled before the next is posted, since Yield follows at once. Keys go
      // without a place; all else happens where the mouse was last.
      auto post = [&](Input input) {
        input.held = held;
        if (input.kind != Input::kKey) input.x = kLeft + mouse_.h, input.y = kTop + mouse_.v;
        TheDisplay().Post(input);
        Yield();
      };
      if (word == "+shift") held |= Input::kShift;
      if (word == "+ctrl") held |= Input::kControl;
      // A second is long enough to keep the next click from making a double click with the last.
      if (word == "later") Clock::SkipTo(Clock::Now() + 1s);
      if (word == "rest") Clock::SkipTo(Clock::Now() + 50ms), Yield();
      if (word == "up") post({.kind = Input::kUp});
      if (word == "key") {
        words >> word;
        for (auto [name, key] : kKeys)
          if (word == name) post({.kind = Input::kKey, .key = key});
      }
      if (word != "press" && word != "drag" && word != "click" && word != "right") continue;
      words >> at;
      const size_t comma = at.find(',');
      const bool isRow = comma == at.npos;
      // A single number is a row in sight: 3 gives 1 + 20 * 3 = 61, the middle of 51 to 71. With a
      // comma the first number is across and the second down.
      mouse_ = {ToCoordinate(isRow ? 1 + 20 * std::stoi(at) : std::stoi(at.substr(comma + 1))),
                ToCoordinate(isRow ? 60 : std::stoi(at))};
      // The mouse arrives before a button goes down, as it would on a real screen; for "drag" the
      // move is all there is.
      post({.kind = Input::kMove});
      const int button = word == "right" ? 2 : 1;
      if (word != "drag") post({.kind = Input::kDown, .button = button});
      if (word != "drag" && word != "press") post({.kind = Input::kUp, .button = button});
    }
    return log + "/ " + SelectedRows();
  }

 private:
  // The words "later" and "rest" skip this clock ahead instead of waiting.
  Clock::Test clock_{1h};
  Point mouse_{};
};

// The application may work on for long in its handlers.
TEST_F(ListInput, IsSeenBeforeTheApplicationHearsOfIt) {
  ShowRows(5);
  listCellTypeSetter(list.get(), 0, 0, 2);
  Do("click 1");
  // The pixels are copied, as the picture itself is gone when the function returns. Three hundred
  // lines have to be within its height.
  auto screen = [] {
    const Surface seen = TheDisplay().Snapshot();
    const unsigned char* pixels = cairo_image_surface_get_data(seen.get());
    return std::vector(pixels, pixels + cairo_image_surface_get_stride(seen.get()) * 300);
  };
  for (const char* script : {"key Down", "click 25,21"}) {
    std::vector<unsigned char> seen;
    const std::vector<unsigned char> before = screen();
    // The picture taken inside the handler must equal the final one and differ from the one
    // before, so the list has to be drawn before the event is raised.
    whenChanged = whenActed = [&] { seen = screen(); };
    Do(script);
    EXPECT_TRUE(seen == screen()) << script;
    EXPECT_TRUE(seen != before) << script;
    // Each script uses up one of the two functions. The other still refers to seen, which ends
    // with this round.
    whenChanged = whenActed = nullptr;
  }
}

TEST_F(ListInput, SelectsRows) {
  ShowRows(8);
  // Dragging selects as it goes, but Change waits for the release. A range that has grown doesn't
  // shrink when the mouse turns back from 4 to 3. With Control the first row decides: if it was
  // selected, the drag deselects. A required selection keeps its last row, so 1 2 3 ends as 3.
  struct {
    const char* before;
    bool requiresSelection, isSingle;
    const char *script, *after;
  } cases[] = {
      {"", false, false, "click 2", "Change / 1"},
      {"1 2", false, false, "click 2", "Change / 1"},
      {"1", false, false, "click 2", "Change / 1"},
      {"", false, false, "press 2 drag 4", "/ 1 2 3"},
      {"", false, false, "press 2 drag 4 drag 3 up", "Change / 1 2 3"},
      {"", false, true, "press 2 drag 4 up", "Change / 3"},
      {"3 4", false, false, "+shift click 2", "Change / 1 2 3 4"},
      {"3 4", false, false, "+shift click 1 click 5", "Change Change / 0 1 2 3 4"},
      {"", false, false, "+shift click 4", "Change / 3"},
      {"1", false, true, "+shift click 4", "Change / 3"},
      {"1 2", false, false, "+ctrl click 4", "Change / 1 2 3"},
      {"1 2 4", false, false, "+ctrl press 2 drag 5 up", "Change / "},
      {"1 2 4", false, false, "+ctrl press 3 drag 5 up", "Change / 1"},
      {"1 2 3", true, false, "+ctrl press 2 drag 4 up", "Change / 3"},
      {"1", true, false, "+ctrl click 2", "Change / 1"},
      {"1", false, false, "+ctrl click 2", "Change / "},
      {"1 2", false, false, "+ctrl key Up", "/ 1 2"},
      {"1 2", false, false, "key Up", "Change / 1"},
      {"1 2", false, false, "key Down", "Change / 2"},
      {"2", false, false, "key Down", "Change / 3"},
      {"7", false, false, "key Down", "/ 7"},
      {"0", false, false, "key Up", "/ 0"},
      {"", false, false, "key Down", "Change / 0"},
      {"", false, false, "+shift key Down", "/ "},
      {"2", false, false, "+shift key Down key Up key Up", "Change Change Change / 0 1 2 3"},
      {"2", false, true, "+shift key Down", "Change / 3"},
      {"2", false, false, "key Home key End key PageUp key PageDown", "/ 2"},
      {"", false, false, "right 3", "Change Menu / 2"},
      {"", false, false, "press 2 right 3 drag 4 up", "Change Change Menu / 2"},  // that ends the press
  };
  for (auto& c : cases) {
    // Else the first click of this case could complete a double click begun in the last one.
    Do("later");
    listRequiresSelectionSetter(list.get(), 0, c.requiresSelection);
    listSelectionTypeSetter(list.get(), 0, !c.isSingle);
    std::istringstream rows(c.before);
    std::vector<int32_t> before;
    for (int32_t row; rows >> row;) before.push_back(row);
    Select(before);
    listScrollPositionSetter(list.get(), 0, 0);
    EXPECT_EQ(Do(c.script), c.after) << c.before << ": " << c.script;
    // Some scripts end with the button down, which would carry the press over into the next case.
    Do("up");
  }
}

// A handler of Change that lets events through.
TEST_F(ListInput, TellsWhatIsSelectedDuringChange) {
  ShowRows(5);
  auto click = [this](int row) { PostClick(60, 1 + 20 * row), Yield(); };
  const Object all = Object::Adopt(CreateInstance(MenuItemClass()));
  MenuOf(all.get()).name = "EditSelectAll";
  struct {
    std::function<void()> meanwhile;
    const char* after;
  } cases[] = {
      {[&] { click(3); }, "Change Change / 2"},
      {[&] { click(3), click(4); }, "Change Change / 3"},
      {[&] { PostKey(0xFF54), Yield(); }, "Change Change / 1"},
      {[&] { Pane().HandleRuntimeMenuCommand(all.get()); }, "Change Change / 0 1 2 3 4"},
      {[&] { whenChanged = [&] { click(4); }, click(3); }, "Change Change Change / 3"},
      {[&] { listSelectionSetter(list.get(), 0, 2), listSetSelected(list.get(), 3, 1); }, "Change / 2 3"},
      {[&] { whenClicked = [&] { listSelectionSetter(list.get(), 0, 2); }, takesCellClick = true, click(4); },
       "Change Cell3,0,49,10 / 2"},
  };
  // The result has to be the same when rows can be dragged, where a press may also be the start of
  // a drag.
  for (const bool canDrag : {false, true}) {
    listEnableDragSetter(list.get(), 0, canDrag);
    for (auto& c : cases) {
      Do("later");
      // The last case leaves it on, and it would swallow the first click of the next round.
      takesCellClick = false;
      whenChanged = c.meanwhile;
      EXPECT_EQ(Do("click 1"), c.after) << canDrag;
    }
  }
}

// Two rows end at 51, so a click at 81 hits none. It clears the selection unless one is required;
// then the row stays, yet Change is raised all the same.
TEST_F(ListInput, KnowsTheEmptyPlaceBelow) {
  ShowRows(2);
  Select({1});
  EXPECT_EQ(Do("click 4"), "Change / ");
  listRequiresSelectionSetter(list.get(), 0, 1);
  Select({1});
  EXPECT_EQ(Do("click 4"), "Change / 1");
  listSelectionTypeSetter(list.get(), 0, 0);
  // With a single selection that is required, the last row takes the place of the empty one.
  EXPECT_EQ(Do("press 1 drag 4 up"), "Change / 1") << "the last row";
  listRequiresSelectionSetter(list.get(), 0, 0);
  EXPECT_EQ(Do("press 1 drag 4 up"), "Change / ");
}

TEST_F(ListInput, HearsDoubleClicks) {
  ShowRows(5);
  EXPECT_EQ(Do("click 2 click 2"), "Change DoubleClick / 1");
  // A double click uses up both clicks, so the third is a first one again and the fourth completes
  // the next pair.
  EXPECT_EQ(Do("later click 2 click 2 click 2"), "Change DoubleClick Change / 1");
  EXPECT_EQ(Do("later click 2 click 2 click 2 click 2"), "Change DoubleClick Change DoubleClick / 1");
  EXPECT_EQ(Do("later click 2 click 3 click 3"), "Change Change DoubleClick / 2");
  // A press that has left its row isn't half of a double click, even if it ends on the row where
  // it began.
  EXPECT_EQ(Do("later press 2 drag 3 drag 2 up click 2"), "Change Change / 1");
  EXPECT_EQ(Do("later click 20,30 click 150,30"), "Change Change / 0") << "so far from each other";
  RuntimeControlMove(list.get(), 10, 10, 171, 102);
  EXPECT_EQ(Do("later click 20,30 click 150,30"), "Change DoubleClick / 0") << "but of any row, once it has its size";
  // The right button never makes a double click here: each one selects and opens the menu.
  EXPECT_EQ(Do("later right 2 right 2"), "Change Menu Change Menu / 1");
  Do("later click 2");
  // The second click falls on the same place but on what was row 2 before, so it counts as a first
  // click.
  RuntimeRemoveRow(list.get(), 0);
  EXPECT_EQ(Do("click 2"), "Change / 1") << "another row";
}

TEST_F(ListInput, ScrollsOnBeyondTheEdge) {
  ShowRows(9);
  Self().scrollBarVertical = 1;
  for (bool hasBar : {false, true}) {
    listVScrollBarSetter(list.get(), 0, hasBar);
    listScrollPositionSetter(list.get(), 0, 0);
    // The mouse is below the list, whose last visible row is 4, and the selection goes one row
    // further at once. From then on each rest of 50 ms adds another.
    EXPECT_EQ(Do("press 4 drag 60,130"), "/ 3 4 5");
    EXPECT_EQ(Do(""), "/ 3 4 5") << "not yet";
    EXPECT_EQ(Do("rest rest"), "/ 3 4 5 6 7");
    EXPECT_EQ(Do("rest rest rest"), "/ 3 4 5 6 7 8");
    // Nine rows with five in sight can't scroll beyond 4.
    EXPECT_EQ(listScrollPositionGetter(list.get(), 0), 4);
    // Above the list it goes the other way, back to the top. The rows below stay selected, as a
    // range doesn't shrink.
    EXPECT_EQ(Do("drag 60,0 rest rest rest rest rest up later"), "Change / 0 1 2 3 4 5 6 7 8");
    EXPECT_EQ(listScrollPositionGetter(list.get(), 0), 0);
  }
  // Beside the list only the height counts, and 71 is the top of row 3.
  EXPECT_EQ(Do("press 2 drag 300,71 up"), "Change / 1 2 3") << "beside the list";
  listSelectionTypeSetter(list.get(), 0, 0);
  // The view now ends at 99, so row 4 shows from 91 on. Moves over that visible part select it but
  // must not scroll.
  RuntimeControlMove(list.get(), 10, 10, 182, 90);
  EXPECT_EQ(Do("press 2 drag 60,95 drag 61,95 drag 62,95 up"), "Change / 4") << "of which only a part shows";
  EXPECT_EQ(listScrollPositionGetter(list.get(), 0), 0);
}

// Keys and the wheel scroll within the same limits, whether the list has bars or not.
TEST_F(ListInput, Scrolls) {
  ShowRows(20);
  listColumnWidthsSetter(list.get(), 0, string("300,300").storage());
  for (bool hasBars : {false, true}) {
    listVScrollBarSetter(list.get(), 0, hasBars);
    listHScrollBarSetter(list.get(), 0, hasBars);
    const int32_t rows = hasBars ? 4 : 5;
    auto after = [&](const char* script) {
      Do(script);
      return listScrollPositionGetter(list.get(), 0);
    };
    auto turn = [&](int x, int y) {
      TheDisplay().Post({.kind = Input::kWheel, .x = kLeft + 50, .y = kTop + 50, .wheelX = -x, .wheelY = -y});
      Yield();
      return std::pair(listScrollPositionXGetter(list.get(), 0), listScrollPositionGetter(list.get(), 0));
    };
    Do("click 1");
    // A page is one row less than what shows, so the last row in sight becomes the first.
    EXPECT_EQ(after("key PageDown"), rows - 1);
    EXPECT_EQ(after("key End"), 20 - rows);
    EXPECT_EQ(after("key PageDown"), 20 - rows);
    // From 20 - rows back by rows - 1 is 21 - 2 * rows: with five rows 15 - 4 = 11.
    EXPECT_EQ(after("key PageUp"), 21 - 2 * rows);
    EXPECT_EQ(after("key Home"), 0);
    EXPECT_EQ(turn(0, -3), std::pair(0, 0));
    EXPECT_EQ(turn(0, 1), std::pair(0, 3)) << "three rows for a notch";
    // A notch sideways is 16 points, two are 32.
    EXPECT_EQ(turn(2, 0), std::pair(32, 3));
    // 600 points of columns in a view of 155 beside the bar leave 445, in the full 170 they leave
    // 430.
    EXPECT_EQ(turn(100, 100), std::pair(hasBars ? 445 : 430, 20 - rows));
    EXPECT_EQ(turn(-100, -100), std::pair(0, 0));
  }
}

// CellClick, MouseDown and KeyDown come before the list acts. If one of them returns true, nothing
// is selected and no Change follows.
TEST_F(ListInput, TellsTheApplicationFirst) {
  ShowRows(5);
  takesCellClick = true;
  // The place counts from the corner of the cell: 60 - 11 = 49 across and 41 - 31 = 10 down.
  EXPECT_EQ(Do("click 2"), "Cell1,0,49,10 / ");
  EXPECT_EQ(Do("click 150,20"), "Cell0,1,54,9 / ");
  listColumnWidthsSetter(list.get(), 0, string("40,40").storage());
  // The columns end at 91, and the rest counts as one more column, number 2, in which 100 lies at
  // 9.
  EXPECT_EQ(Do("click 100,20"), "Cell0,2,9,9 / ") << "right of all columns";
  EXPECT_EQ(Do("right 1"), "Cell0,1,9,10 / ");
  takesCellClick = false;
  EXPECT_EQ(Do("click 100,20"), "Change / 0");
  takesMouse = true;
  // MouseDown counts from the edge of the control and not of the cell, thus 60 - 10 and 41 - 10.
  // MouseUp follows because the press was taken.
  EXPECT_EQ(Do("click 2"), "Down50,31 Up50,31 / 0");
  takesKeys = true;
  EXPECT_EQ(Do("key Down"), "Key\x1F / 0");
  TheDisplay().Post({.kind = Input::kKey, .key = 'u', .text = "ü"});
  EXPECT_EQ(Do(""), "/ 0");
  EXPECT_EQ(After([&] { Pane().HandleUnicodeInput(U'ü', 0, 0); }), "Keyü ");
}

TEST_F(ListInput, HandlersMayChangeTheRows) {
  ShowRows(5);
  // The third row is pressed and becomes the second while CellClick runs. The list has to select
  // the row itself, now at 1, and not the number it began with.
  whenClicked = [this] { RuntimeRemoveRow(list.get(), 0); };
  EXPECT_EQ(Do("click 3"), "Change / 1") << "the row that was clicked";
  whenClicked = [this] { RuntimeListEmpty(list.get()); };
  EXPECT_EQ(Do("click 3"), "Change / ");
  // The handler closes the list in the midst of its own click, so the list must not touch its pane
  // after such a call.
  whenClicked = [this] { ControlClose(list.get()); };
  // The list was emptied just before, and without a row there would be nothing to click.
  RuntimeListAddRow(list.get(), nullptr);
  Do("click 1");
  EXPECT_EQ(PaneOf<RuntimeListbox>(list.get()), nullptr);
}

TEST_F(ListInput, TicksBoxes) {
  // It has to be set before the list gets its pane in ShowRows.
  Self().columnTypes[1] = 2;
  ShowRows(3);
  const Rect box = *Pane().CheckBoxRect(1, 1);
  const std::string at = std::to_string(box.left + 5) + "," + std::to_string(box.top + 5);
  auto isChecked = [&] { return listCellCheckGetter(list.get(), 1, 1); };
  EXPECT_EQ(Do("click " + at), "Action1,1 / ") << "selects nothing";
  EXPECT_TRUE(isChecked());
  // CellAction is raised even when the button is released elsewhere, but the box keeps its state.
  // Coming back before the release ticks it after all.
  EXPECT_EQ(Do("press " + at + " drag 20,20 up"), "Action1,1 / ");
  EXPECT_TRUE(isChecked()) << "it was released elsewhere";
  EXPECT_EQ(Do("press " + at + " drag 20,20 drag " + at + " up"), "Action1,1 / ");
  EXPECT_FALSE(isChecked());
  EXPECT_EQ(Do("click 150,40"), "Change / 1") << "beside the box";
  EXPECT_EQ(Do("right " + at), "Change Menu / 1");
  EXPECT_FALSE(isChecked());
  // The row is removed while the button is down, which moves the pressed one from 1 to 0. The
  // action names the new number, and the selection moves likewise.
  Do("press " + at);
  RuntimeRemoveRow(list.get(), 0);
  EXPECT_EQ(Do("up"), "Action0,1 / 0") << "the row has moved away from the mouse";
}

TEST_F(ListInput, OpensFolders) {
  Self().hierarchical = 1;
  ShowRows(1);
  RuntimeListAddParent(list.get(), string("folder").storage());
  Yield();
  const Rect triangle = *Pane().TriangleRect(1);
  const std::string click = "click " + std::to_string(triangle.left + 6) + "," + std::to_string(triangle.top + 6);
  // The handler of ExpandRow adds the child, which closing the folder takes away again.
  EXPECT_EQ(Do(click), "Expand1 / ");
  EXPECT_EQ(Rows(), "0 folder child");
  EXPECT_EQ(Do(click), "Collapse1 / ");
  EXPECT_EQ(Rows(), "0 folder");
  // The second Right finds the folder open and raises nothing.
  EXPECT_EQ(Do("later click 2 +ctrl key Right key Right key Left"), "Change Expand1 Collapse1 / 1");
}

TEST_F(ListInput, CopiesRows) {
  ShowRows(3);
  auto item = [](const char* name) {
    auto made = Object::Adopt(CreateInstance(MenuItemClass()));
    MenuOf(made.get()).name = name;
    return made;
  };
  // The two names differ in case, and both are understood.
  const Object copy = item("EditCopy"), all = item("editselectall");
  // False tells the caller that the command wasn't carried out, as with "select all" where a
  // single row is the most.
  EXPECT_FALSE(Pane().HandleRuntimeMenuCommand(copy.get())) << "nothing is selected";
  EXPECT_TRUE(Pane().HandleRuntimeMenuCommand(all.get()));
  EXPECT_EQ(Do(""), "/ 0 1 2");
  EXPECT_TRUE(Pane().HandleRuntimeMenuCommand(copy.get()));
  EXPECT_EQ(GetStringFromClipboard().Bytes(), "0\r1\r2");
  listSelectionTypeSetter(list.get(), 0, 0);
  EXPECT_FALSE(Pane().HandleRuntimeMenuCommand(all.get()));
}

// ---- Headings, which lie from 11 to 30 ----

class ListHeadings : public ListInput {
 protected:
  // These are set before ShowRows, which is when the pane takes them over. The rows then begin at
  // 31.
  void SetUp() override {
    ListInput::SetUp();
    Self().hasHeading = Self().columnsResizable = 1;
    ShowRows(3);
  }
  void SetWidths(const char* widths) {
    listColumnWidthsSetter(list.get(), 0, string(widths).storage());
    Yield();
  }
  std::string Widths() {
    std::string widths;
    for (int i = 0; i < Pane().ColumnCount(); ++i) widths += std::to_string(Pane().GetColumns().Width(i)) + " ";
    return widths;
  }
};

TEST_F(ListHeadings, Sort) {
  EXPECT_EQ(Do("click 50,20"), "Head0 / ");
  EXPECT_EQ(Rows(), "0 1 2");
  // Pressing the heading of the sorted column turns its direction round. Going to another column
  // and back doesn't, and neither does listColumnPressHeader.
  EXPECT_EQ(Do("click 50,20"), "Head0 / ");
  EXPECT_EQ(Rows(), "2 1 0");
  Do("click 150,20");
  Do("click 50,20");
  EXPECT_EQ(Rows(), "2 1 0") << "each remembers its direction";
  listColumnPressHeader(list.get(), 0);
  EXPECT_EQ(Rows(), "2 1 0") << "the program turns nothing round";
  EXPECT_EQ(Do("press 50,20 drag 50,60 up"), "/ ") << "released elsewhere";
  EXPECT_EQ(Do("right 50,20"), "Menu / ");
  // The same place now belongs to row 0.
  listHasHeadingSetter(list.get(), 0, 0);
  EXPECT_EQ(Do("click 50,20"), "Change / 0");
}

TEST_F(ListHeadings, ResizeColumns) {
  // The width is the distance from the column's left edge to the mouse, wherever the press was:
  // from 11 to 90 is 79, for a press at 70 as at 73. It can't fall below 0. Of 170 shared points,
  // 64 for the first column leave 106 for the second. With a second column of width 0, a press at
  // its edge widens that one.
  struct {
    const char *before, *script, *after;
  } cases[] = {
      {"60,50", "click 69,20", "60 50 "},  // a press alone moves nothing
      {"60,50", "press 70,20 drag 90,20 up", "79 50 "},
      {"60,50", "press 73,20 drag 90,70 up", "79 50 "},
      {"60,50", "press 70,20 drag 0,20 up", "0 50 "},
      {"60,50", "press 121,20 drag 141,20 up", "60 70 "},
      {"1*,1*", "press 95,20 drag 75,20 up", "64 106 "},
      {"1*,1*", "press 95,20 drag 400,20 up", "170 0 "},
      {"1*,1*", "press 178,20 drag 100,20 up", "85 85 "},  // the last one takes what the others leave
      {"60,0", "press 71,20 drag 91,20 up", "60 20 "},     // a hidden one opens
  };
  for (auto& c : cases) {
    SetWidths(c.before);
    Do(c.script);
    EXPECT_EQ(Widths(), c.after) << c.before << ": " << c.script;
  }
  // With 70 points scrolled away, the edge of the first column lies at 11 + 100 - 70 = 41. Dragged
  // to 31 it becomes 90 wide, which leaves 60 to scroll. Were the width worked out again at rest,
  // it would be 31 - 11 + 60 = 80 and go on shrinking.
  SetWidths("100,140");
  listScrollPositionXSetter(list.get(), 0, 70);
  listHScrollBarSetter(list.get(), 0, 1);
  EXPECT_EQ(Do("press 41,20 drag 31,20 rest rest"), "/ ");
  EXPECT_EQ(Widths(), "90 140 ") << "though the list has moved under the resting mouse";
  Do("up");
  Pane().SetUserResizable(false);
  SetWidths("60,50");
  EXPECT_EQ(Do("press 70,20 drag 90,20 up"), "/ ");
  EXPECT_EQ(Widths(), "60 50 ");
}

// The pointer changes at an edge that can be dragged: at 70, near the 71 where the first column
// ends. It doesn't within a heading, down among the rows, or at the end of the last column, which
// only takes what is left.
TEST_F(ListHeadings, ShowWhatCanBeMoved) {
  SetWidths("60,1*");
  auto isSplit = [&](int x, int y) {
    Do("drag " + std::to_string(x) + "," + std::to_string(y));
    UpdateMouseCursor();
    return TheDisplay().GetPointer() == GetCursor(SystemCursor::kSplitLeftRight);
  };
  EXPECT_TRUE(isSplit(70, 20));
  EXPECT_FALSE(isSplit(50, 20));
  EXPECT_FALSE(isSplit(70, 50));
  EXPECT_FALSE(isSplit(178, 20));
}
}  // namespace
}  // namespace qz
