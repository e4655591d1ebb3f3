// Lists in a busy window: their handlers, the listeners of their selection and the tags of their cells also change rows
// of any list. QZ_SEED=<number> repeats one run.
#include <gtest/gtest.h>

#include <array>
#include <string>

#include "listbox/ListSource.h"
#include "listbox/ListboxControl.h"
#include "qzruntime/application/yielding.h"
#include "qzruntime/listbox/ListboxControl.h"
#include "qzruntime/ui/DragItem.h"
#include "runtime/notifiers.h"
#include "support/BusyWindow.h"
#include "support/InChild.h"
#include "support/Subclass.h"

namespace qz {
namespace {
using namespace busy;

// Up to four lists in one window get random input and random changes for 3000 passes, while their
// handlers, listeners and tags make further changes in the middle of whatever the lists are doing.
// RunPasses makes a listbox subclass with these handlers; each pass then fills up the window,
// posts input, changes some lists directly, checks them and lets the events run. No particular
// rows are expected: a run passes if the selection agrees with its count, handlers were called
// often enough and nothing crashes.
constexpr int kLists = 4, kPasses = 3000;

// The comma has the changes made before the answer is drawn, so the list gets its answer when its
// rows may be different already.
uint8_t MayAnswer(RuntimeObject*, int32_t) { return DoAnything(), Random(4) == 0; }
uint8_t MayTakeCellClick(RuntimeObject*, int32_t, int32_t, int32_t, int32_t) { return DoAnything(), Random(4) == 0; }
// Text and answer are drawn separately, so a drag may be allowed without a text, or refused with
// one.
uint8_t MayFillDrag(RuntimeObject*, RuntimeObject* item, int32_t) {
  DoAnything();
  if (Random(2)) dragItemTextSetter(item, 0, string("dragged").storage());
  return Random(2) == 0;
}
uint8_t MayMoveRows(RuntimeObject*, int32_t, int32_t) { return DoAnything(), Random(4) == 0; }
// Asked repeatedly while something is dragged, so it acts and refuses only one time in ten;
// otherwise few drags would get as far as a drop.
uint8_t MayRefuseDrag(RuntimeObject*, int32_t, int32_t, RuntimeObject*, int32_t) {
  if (!Random(10)) DoAnything();
  return Random(10) == 0;
}
void MayChangeRows(RuntimeObject*, RuntimeObject*, int32_t) { DoAnything(); }
uint8_t MayTakeKey(RuntimeObject*, stringStorage*) { return DoAnything(), Random(4) == 0; }
uint8_t MayTakeTyped(RuntimeObject*, int32_t, int32_t, stringStorage*) { return DoAnything(), Random(4) == 0; }
// The order is random even for the same two rows, so sorting must end without a consistent one.
uint8_t CompareRows(RuntimeObject*, int32_t, int32_t, int32_t, int32_t* result) {
  if (!Random(30)) DoAnything();
  *result = Random(3) - 1;
  return Random(2) == 0;
}

// The finalizer acts when the last reference goes, so replacing a cell's tag or removing its row
// can change lists in the middle of that step.
Object NewTag() {
  static ObjectDefinition* const tags =
      Define({.name = "BusyTag", .objectSize = sizeof(RuntimeObject), .finalizer = Code<Act<>>()});
  return Object::Adopt(CreateInstance(tags));
}
Object NewListener() {
  static ObjectDefinition* const ears =
      Define({.name = "BusyEar",
              .methods = {Method<Act<>>("selectionChanging()"), Method<Act<>>("selectionChanged()")},
              .interfaces = {ListSelectionNotificationReceiverClass()}});
  return Object::Adopt(CreateInstance(ears));
}

// Painting asks for cell after cell, hence the small chance of acting.
uint8_t PaintBackground(RuntimeObject*, RuntimeObject*, int32_t, int32_t) {
  if (!Random(100)) DoAnything();
  return Random(2) == 0;
}
uint8_t PaintText(RuntimeObject*, RuntimeObject*, int32_t, int32_t, int32_t, int32_t) {
  if (!Random(30)) DoAnything();
  return Random(2) == 0;
}

Object rowSource;  // whose rows any of the lists may show

void ChangeList(RuntimeObject* list) {
  const int32_t count = listCountGetter(list, 0);
  // From -1 to count: with 3 rows, 0 to 3 less 0 or 1. The column likewise goes from -1, which
  // stands for all, to 2, the one behind the last of two.
  const int32_t row = Random(count + 1) - Random(2);  // perhaps none
  const int32_t column = Random(4) - 1;
  const string text(std::to_string(Random(20)).c_str()), table("a\tb\rc\td\re");
  // Above 60 rows the list is emptied, which keeps it small. Otherwise each label has one chance
  // in 32, and 31 goes to default.
  switch (count > 60 ? 0 : Random(32)) {
    case 0:
      return RuntimeListEmpty(list);
    case 1:
    case 2:
      return RuntimeListAddRow(list, text.storage());
    case 3:
    case 4:
      return RuntimeListAddParent(list, text.storage());
    case 5:
      return RuntimeListInsertParent(list, row, text.storage(), Random(4));
    case 6:
    case 7:
    case 8:
      return RuntimeRemoveRow(list, row);
    case 9:
    case 10:
    case 11:
      return listSetSelected(list, row, Random(4) != 0);
    case 12:
      return listSelectionSetter(list, 0, row);
    case 13:
    case 14:
      return listSetExpanded(list, row, 1);
    case 15:
      return listSetExpanded(list, row, 0);
    case 16:
      return listColumnPressHeader(list, 0);
    case 17:
      return listSetCell(list, row, column, Random(3) ? text.storage() : table.storage());
    case 18:
      return listSetCellTag(list, row, column, NewTag().get());
    case 19:
      return listAddLSNR(list, NewListener().get());
    case 20:
      return listScrollPositionSetter(list, 0, row);
    case 21:
      return listVScrollBarSetter(list, 0, static_cast<uint8_t>(Random(2)));
    case 22:
      return listHierarchicalSetter(list, 0, static_cast<uint8_t>(Random(4) != 0));
    case 23:
    case 24:
    case 25:
      return listEditCell(list, row, column);
    case 26:
    case 27:
      return listBind(list, Random(3) ? rowSource.get() : nullptr);
    case 28:
      return listListDataInsertedRow(list, row);
    case 29:
      return listListDataRemovedRow(list, row);
    case 30:
      // From -1 to 28. All lists bound to rowSource share this number, but only the one at hand is
      // told to reload.
      source::count = Random(30) - 1;
      return listListDataReload(list);
    default:
      return RuntimeControlMove(list, Random(100), Random(100), Random(150), Random(150));
  }
}
// Rows and columns that aren't there can raise; caught here, so that the pass or the handler goes
// on.
void Change(RuntimeObject* list) {
  CatchException([&] { ChangeList(list); });
}
void PostDrag() {
  // The start is drawn once and captured, so all the posts belong to one drag. One drag in four
  // leaves the button down for whatever input comes next.
  auto post = [x = 10 + Random(200), y = 30 + Random(200)](Input::Kind kind, int dx, int dy) {
    TheDisplay().Post({.kind = kind, .x = x + dx, .y = y + dy});
  };
  const int dx = Random(60) - 30, dy = Random(60) - 30;
  post(Input::kMove, 0, 0), post(Input::kDown, 0, 0), post(Input::kMove, 4, 4), post(Input::kMove, dx, dy);
  if (Random(4)) post(Input::kUp, dx, dy);
}
void PostInput() {
  if (!Random(4)) return PostDrag();
  constexpr uint32_t kHome = 0xFF50;  // the arrows and the paging keys come next
  const uint32_t held = std::array{0u, 0u, 0u, +Input::kShift, +Input::kControl}[static_cast<size_t>(Random(5))];
  if (!Random(5)) return TheDisplay().Post({.kind = Input::kKey, .held = held, .key = kHome + Random(8)});
  if (!Random(4)) {  // into a cell, perhaps
    const char typed = "a\r\x1B\t"[Random(4)];
    // Return becomes 0xFF00 | 0x0D = 0xFF0D, while the letter keeps its own code.
    const uint32_t key = typed == 'a' ? 'a' : 0xFF00u | static_cast<uint32_t>(typed);
    return TheDisplay().Post({.kind = Input::kKey, .held = held, .key = key, .text = std::string(1, typed)});
  }
  Input input = NextInput(10 + Random(200), 30 + Random(200));
  input.held = held;
  TheDisplay().Post(input);
}

void Check(RuntimeObject* list) {
  const int32_t count = listCountGetter(list, 0);
  int32_t selected = 0;
  for (int32_t row = 0; row < count; ++row) selected += listGetSelected(list, row);
  // A failed ASSERT leaves only Check, so the passes go on after it.
  ASSERT_EQ(selected, listSelCountGetter(list, 0));
  // A provider may remove its rows meanwhile.
  for (int32_t row = 0; row < listCountGetter(list, 0); ++row) RemoveReference(listGetCell(list, row, -1));
}

void RunPasses(uint32_t seed) {
  auto withRow = [](RuntimeObject*, int32_t) { DoAnything(), DoAnything(); };
  RuntimeClass* lists = Subclass("BusyList", ListboxClass(),
                                 {On(ListboxHooks.Change, Act),
                                  On(ListboxHooks.GotFocus, Act),
                                  On(ListboxHooks.LostFocus, Act),
                                  On(ControlHooks.Close, Act),
                                  On(ListboxHooks.ExpandRow, withRow),
                                  On(ListboxHooks.CollapseRow, withRow),
                                  On(ListboxHooks.SortColumn, MayAnswer),
                                  On(ListboxHooks.HeaderPressed, MayAnswer),
                                  On(ListboxHooks.CompareRows, CompareRows),
                                  On(ListboxHooks.CellBackgroundPaint, PaintBackground),
                                  On(ListboxHooks.CellTextPaint, PaintText),
                                  On(ListboxHooks.DoubleClick, Act),
                                  On(ListboxHooks.CellAction, Act<int32_t, int32_t>),
                                  On(ListboxHooks.CellClick, MayTakeCellClick),
                                  On(ListboxHooks.CellGotFocus, Act<int32_t, int32_t>),
                                  On(ListboxHooks.CellLostFocus, Act<int32_t, int32_t>),
                                  On(ListboxHooks.CellTextChange, Act<int32_t, int32_t>),
                                  On(ListboxHooks.CellKeyDown, MayTakeTyped),
                                  On(ListboxHooks.DragRow, MayFillDrag),
                                  On(ListboxHooks.DragReorderRows, MayMoveRows),
                                  On(ComponentHooks.DragOver, MayRefuseDrag),
                                  On(ComponentHooks.DropObject, MayChangeRows),
                                  On(ListboxHooks.KeyDown, MayTakeKey),
                                  On(ListboxHooks.MouseDown, MayTakeClick)});
  Begin(seed);
  rowSource = source::Make(10);
  source::whenAsked = [](const std::string&) {
    if (!Random(50)) DoAnything();
    source::fields = Random(5) - 1;
  };
  postInput = PostInput;
  // Without this, DoAnything would have no way to ChangeList.
  change = Change;
  for (int pass = 0; pass < kPasses; ++pass) {
    // Done in each pass, so that lists which have gone are replaced. The window is asked for
    // before each list, as it may have gone too.
    while (HasWindow({30, 10, 230, 210}) && controls.size() < kLists) {
      auto made = Object::Adopt(WindowAllocateObject(window.get(), lists));
      auto* list = Instance<ListboxControl>(made.get());
      list->control.bounds = RectAt(Random(100), Random(100), 50 + Random(90), 50 + Random(90));
      list->control.visible = list->control.enabled = list->selectionType = 1;
      list->scrollBarVertical = static_cast<uint8_t>(Random(2));
      list->hasHeading = list->columnsResizable = static_cast<uint8_t>(Random(2));
      list->columnCount = 2;
      list->enableDrag = static_cast<uint8_t>(Random(2));
      list->hierarchical = static_cast<uint8_t>(Random(2));
      list->enableDragReorder = static_cast<uint8_t>(Random(4) != 0);
      // 2 or 3 is kCheckBox or kEditable of CellEntry, for one of the two columns; the other keeps
      // its type.
      list->columnTypes[Random(2)] = static_cast<uint8_t>(2 + Random(2));  // check boxes, or texts to edit
      Add(made);
      if (Random(2)) controlAcceptTextDrop(made.get());
    }
    PostInput();
    // The Object holds the list while Change runs, even if a handler closes it meanwhile.
    for (int i = 0; i < 5 && !controls.empty(); ++i) Change(Object(controls[Random(int(controls.size()))]).get());
    // Goes through a copy, since reading cells asks the provider, whose handler may change
    // controls during the loop. The copy also holds each list until it has been checked.
    for (const Object& each : std::vector<Object>(controls)) Check(each.get());
    RuntimeDoEvents(nullptr, -1);
  }
  End();
  // This and rowSource outlive a run, so both are cleared before another seed begins.
  source::whenAsked = nullptr;
  rowSource = {};
  // Without this, a run in which handlers were hardly ever called would pass as well.
  EXPECT_GT(calls, kPasses);
}

TEST(BusyListWindow, BreaksNothing) { RunSeeds(RunPasses); }
}  // namespace
}  // namespace qz
