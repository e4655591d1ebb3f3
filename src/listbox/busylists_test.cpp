// Handlers that change or close the list which is calling them.
#include <random>

#include "listbox/ListSource.h"
#include "listbox/ListTest.h"
#include "qzruntime/runtime/ClassLib/RuntimeThread.h"
#include "runtime/notifiers.h"
#include "support/Threads.h"

namespace qz {
namespace {
// Tests what is left of a list when code that it calls removes, adds, sorts or collapses rows, or
// closes the list, in the middle of the operation that called. The earlier tests prepare rows, set
// a function such as whenChanged, start one operation and compare Rows() with what both changes
// together must leave; the last two try random and systematic combinations. whenChanged and
// whenChanging are set after the rows and the selection are ready, since preparing those could set
// them off too.
class BusyLists : public ListTest {
 protected:
  void Fill() {
    RuntimeListEmpty(self());
    AddRows("a b c d");
  }
  // Looked up at each call, so closures made before NewList act on the new list.
  RuntimeObject* self() { return list.get(); }
};

TEST_F(BusyLists, ChangeRowsWhileOneGoes) {
  Show();
  // Row 1, b, is being removed when act runs. Asking for row 1 again must take no second row, or
  // only a d would be left; with e inserted at 0, it is still b that goes.
  struct {
    std::function<void()> act;
    const char* rows;
  } cases[] = {
      {[&] { RuntimeRemoveRow(self(), 1); }, "a c d"},  // it is going already
      {[&] { RuntimeRemoveRow(self(), 0); }, "c d"},
      {[&] { RuntimeListEmpty(self()); }, ""},
      {[&] { AddRows("e"), SetCell(listLastIndexGetter(self(), 0), 0, "f"); }, "a c d f"},
      {[&] { RuntimeListInsertRow(self(), 0, Text("e").storage(), 0); }, "e a c d"},
  };
  for (auto& c : cases) {
    whenChanged = nullptr;
    Fill();
    Select({1});
    whenChanged = c.act;
    RuntimeRemoveRow(self(), 1);
    EXPECT_EQ(Rows(), c.rows);
  }
  whenChanged = nullptr;
  Fill();
  Select({1});
  whenChanged = [&] { AddRows("new"); };
  RuntimeListEmpty(self());
  EXPECT_EQ(Rows(), "new");

  whenChanged = nullptr;
  Fill();
  Select({0});
  // The loop ends only with an empty list: if requests for the row that is going were ignored each
  // time, the test would hang here.
  whenChanged = [&] {
    while (Count() > 0) RuntimeRemoveRow(self(), 0);
  };
  RuntimeRemoveRow(self(), 0);
  EXPECT_EQ(Rows(), "");
}

std::function<void()> whenChanging;
// Takes the function out before calling it, so it runs once: it changes rows itself and could
// bring the listener back here.
void HearChanging(RuntimeObject*) {
  if (const auto act = std::exchange(whenChanging, nullptr)) act();
}
void HearChanged(RuntimeObject*) {}
ObjectDefinition* ListenerClass() {
  static ObjectDefinition* const definition =
      Define({.name = "BusyListener",
              .methods = {Method<HearChanging>("selectionChanging()"), Method<HearChanged>("selectionChanged()")},
              .interfaces = {ListSelectionNotificationReceiverClass()}});
  return definition;
}

TEST_F(BusyLists, ChangeRowsBeforeTheyGo) {
  const Object listener = Object::Adopt(CreateInstance(ListenerClass()));
  // The list holds f x y a, with x and y selected. Once e is inserted at 0, x is row 2, so
  // removing row 2 means the row that is going already: e f y a is left, or e f a after a
  // collapse.
  struct {
    std::function<void()> act;  // when the listener hears that x will go
    const char *removed, *collapsed;
  } cases[] = {
      {[&] { RuntimeRemoveRow(self(), 1); }, "f y a", "f a"},  // it is going already
      {[&] { RuntimeListInsertRow(self(), 0, Text("e").storage(), 0), RuntimeRemoveRow(self(), 2); }, "e f y a",
       "e f a"},
      {[&] { RuntimeListEmpty(self()); }, "", ""},
      {[&] { listSetExpanded(self(), 0, 0); }, "f a", "f a"},
      {[&] { ControlClose(self()); }, "", ""},
  };
  whenExpanded = [&](int32_t) { AddRows("x y"); };
  for (auto& c : cases) {
    for (bool collapses : {false, true}) {
      NewList();
      Show();
      listHierarchicalSetter(self(), 0, 1);
      RuntimeListAddParent(self(), Text("f").storage());
      AddRows("a");
      listSetExpanded(self(), 0, 1);
      Select({1, 2});
      // Added after Select, so the first change that it hears of is the removal or the collapse.
      listAddLSNR(self(), listener.get());
      whenChanging = c.act;
      collapses ? listSetExpanded(self(), 0, 0) : RuntimeRemoveRow(self(), 1);
      EXPECT_EQ(Rows(), collapses ? c.collapsed : c.removed);
      if (PaneOf(self())) ControlClose(self());
    }
  }
}

// The expansion of f begins first and also ends first, while that of g is still open, unlike
// nested ones, which end in reverse. What g's handler adds after that must still lie in g, and b,
// added last, outside.
TEST_F(BusyLists, ExpandInSeveralThreads) {
  Show();
  listHierarchicalSetter(self(), 0, 1);
  RuntimeListAddParent(self(), Text("f").storage());
  RuntimeListAddParent(self(), Text("g").storage());
  AddRows("a");
  bool hasBegun = false, isSecondThere = false, isOver = false;
  const Object thread = NewThread([&] { listSetExpanded(self(), 0, 1), isOver = true; });
  whenExpanded = [&](int32_t row) {  // the one that began first ends first
    hasBegun = true;
    isSecondThere |= row == 1;
    while (row == 0 ? !isSecondThere : !isOver) LetThreadsRun(1);
    if (row == 1) AddRows("x");
  };
  threadRun(thread.get());
  while (!hasBegun) LetThreadsRun(1);
  listSetExpanded(self(), 1, 1);
  AddRows("b");
  EXPECT_EQ(Rows(), "f g x a b");
}

// A row goes into the folder if it is added by the thread that runs the handler, or by one started
// since the expansion began. So y lies in it and log doesn't, though both come while the handler
// waits.
TEST_F(BusyLists, HaveInAFolderWhatItsHandlerAdds) {
  Show();
  listHierarchicalSetter(self(), 0, 1);
  RuntimeListAddParent(self(), Text("f").storage());
  AddRows("a");
  bool isExpanding = false, isLogged = false, isFilled = false;
  const Object log = NewThread([&] {
    while (!isExpanding) LetThreadsRun(1);
    AddRows("log"), isLogged = true;
  });
  const Object filling = NewThread([&] { AddRows("y"), isFilled = true; });
  whenExpanded = [&](int32_t) {
    AddRows("x");
    threadRun(filling.get());
    isExpanding = true;
    while (!isLogged || !isFilled) LetThreadsRun(1);
    AddRows("z");
  };
  threadRun(log.get());
  listSetExpanded(self(), 0, 1);
  EXPECT_EQ(Rows(), "f x y z a log");
  listSetExpanded(self(), 0, 0);
  EXPECT_EQ(Rows(), "f a log");

  // The same where a thread expands it.
  isLogged = isFilled = false;
  const Object expanding = NewThread([&] { listSetExpanded(self(), 0, 1), isExpanding = false; });
  // Still true from the first round. Left so, the wait below could end before the handler begins,
  // and b would come too early.
  isExpanding = false;
  threadRun(expanding.get());
  while (!isExpanding) LetThreadsRun(1);
  AddRows("b"), isLogged = true;
  while (isExpanding) LetThreadsRun(1);
  EXPECT_EQ(Rows(), "f x y z a log b");
}

TEST_F(BusyLists, ChangeRowsWhileTheyAreSorted) {
  NewList(true);
  Show();
  // A sort is given up if rows change while they are compared: with 0 added, they stay d c b a 0.
  // In the last case the inner sort finishes, and the outer one must not spoil its order.
  struct {
    std::function<void()> act;
    const char* rows;
  } cases[] = {
      {[&] { RuntimeListEmpty(self()); }, ""},
      {[&] { AddRows("0"); }, "d c b a 0"},
      {[&] { compares = nullptr, RuntimeListResort(self()); }, "a b c d"},
  };
  for (auto& c : cases) {
    compares = nullptr;
    RuntimeListEmpty(self());
    AddRows("d c b a");
    bool once = true;
    compares = [&](int32_t, int32_t, int32_t*) {
      if (std::exchange(once, false)) {
        // Copied before the call, as the last case clears compares, which may destroy this closure
        // while it runs; no capture is read afterwards.
        const std::function<void()> act = c.act;
        act();
      }
      return false;
    };
    listColumnPressHeader(self(), 0);
    EXPECT_EQ(Rows(), c.rows);
  }
}

TEST_F(BusyLists, DoAnythingInAnyHandler) {
  NewList(true);
  listVScrollBarSetter(self(), 0, 1);
  Show();
  listHierarchicalSetter(self(), 0, 1);
  std::mt19937 random(30);
  auto below = [&](int32_t count) { return static_cast<int32_t>(random() % static_cast<uint32_t>(count)); };
  // From -1 to Count(): with 3 rows, 0 to 3 less 0 or 1. The + 1 also keeps the divisor above 0
  // for an empty list.
  auto row = [&] { return below(Count() + 1) - below(2); };  // perhaps none
  const Object source = source::Make(5);
  const std::function<void()> acts[] = {
      [&] { AddRows("b a c"); },
      [&] { RuntimeListAddParent(self(), Text("folder").storage()); },
      [&] { RuntimeListInsertParent(self(), row(), Text("inner").storage(), below(4)); },
      [&] { RuntimeRemoveRow(self(), row()); },
      [&] { RuntimeRemoveRow(self(), row()); },
      [&] { listSetSelected(self(), row(), 1); },
      [&] { listSetSelected(self(), row(), 1); },
      [&] { listSelectionSetter(self(), 0, row()); },
      [&] { listSetExpanded(self(), row(), 1); },
      [&] { listSetExpanded(self(), row(), 0); },
      [&] { listColumnPressHeader(self(), 0); },
      [&] { SetCell(row(), below(3) - 1, "x\ty"); },
      [&] { below(9) ? AddRows("d") : RuntimeListEmpty(self()); },
      [&] { below(9) ? AddRows("e") : SetCell(-1, -1, "1\r2\t3\r4"); },
      [&] { listBind(self(), below(3) ? nullptr : source.get()); },
      [&] { listListDataInsertedRow(self(), row()); },
      [&] { listListDataRemovedRow(self(), row()); },
      [&] { source::count = below(8) - 1, listListDataReload(self()); },
  };
  int depth = 0;
  std::function<void()> act = [&] {
    // Handlers call act again, so depth stops it at three within one another.
    if (depth == 3 || !below(3)) return;
    ++depth;
    const size_t which = random() % std::size(acts);
    CatchException([&] { acts[which](); });
    --depth;
  };
  whenChanged = act;
  whenExpanded = whenCollapsed = [&](int32_t) { act(), act(); };
  sortsItself = [&](int32_t) { return act(), below(4) == 0; };
  // Answers at random, even for the same two rows, so a sort must end without a consistent order.
  compares = [&](int32_t, int32_t, int32_t* result) {
    if (!below(20)) act();
    *result = below(3) - 1;
    return below(2) == 0;
  };
  source::whenAsked = [&](const std::string&) {
    if (!below(5)) act();
    source::fields = below(4) - 1;
  };
  for (int round = 0; round < 10000; ++round) {
    act();
    int32_t selected = 0;
    for (int32_t i = 0; i < Count(); ++i) selected += listGetSelected(self(), i);
    ASSERT_EQ(selected, listSelCountGetter(self(), 0)) << round;
    ASSERT_LT(listSelectionGetter(self(), 0), std::max(Count(), 1)) << round;
    // Asking a provider for a cell can run act, so Count() is read anew, and a row that has gone
    // may raise.
    for (int32_t i = 0; i < Count(); ++i) Caught([&] { Cell(i, 0); });
    if (Count() > 100) RuntimeListEmpty(self());
  }
  // This isn't part of the fixture and would go on referring to locals of this test.
  source::whenAsked = nullptr;
}

TEST_F(BusyLists, CloseInAnyHandler) {
  const std::function<void()> uses[] = {
      [&] { listSelectionSetter(self(), 0, 1); },
      [&] { listSetSelected(self(), 2, 1); },
      [&] { RuntimeRemoveRow(self(), 1); },
      [&] { RuntimeListEmpty(self()); },
      [&] { SetCell(-1, -1, "x\ty"); },
      [&] { RuntimeListInitialValueSetter(self(), 0, Text("x\ty").storage()); },
      [&] { listSetExpanded(self(), 4, 1); },
      [&] { listSetExpanded(self(), 4, 1), listSetExpanded(self(), 4, 0); },
      [&] { listColumnPressHeader(self(), 0); },
  };
  auto close = [&] { ControlClose(self()); };
  for (size_t i = 0; i < std::size(uses); ++i) {
    for (int handler = 0; handler < 5; ++handler) {
      // Cleared before the new list is built, or a handler of the last round could close it too
      // early.
      whenChanged = nullptr, whenExpanded = whenCollapsed = nullptr, sortsItself = nullptr, compares = nullptr;
      NewList(true);
      Show();
      Fill();
      RuntimeListAddParent(self(), Text("folder").storage());
      Select({1});
      if (handler == 0) whenChanged = close;
      if (handler == 1) whenExpanded = [&](int32_t) { close(); };
      if (handler == 2) whenCollapsed = [&](int32_t) { close(); };
      if (handler == 3) sortsItself = [&](int32_t) { return close(), false; };
      if (handler == 4) compares = [&](int32_t, int32_t, int32_t*) { return close(), false; };
      Caught(uses[i]);
      // Not every use reaches every handler; where none has closed the list, it is closed here, so
      // the count must be 0 either way.
      if (PaneOf(self())) close();
      EXPECT_EQ(Count(), 0);
    }
  }
}
}  // namespace
}  // namespace qz
