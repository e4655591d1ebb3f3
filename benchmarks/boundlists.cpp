// A list that shows a million rows of another object, beside one with a hundred: until it is drawn, and scrolled to its
// end.
#include <string>

#include "../examples/compiled.h"
#include "bench.h"
#include "ownwindow.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/listbox/ListboxControl.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/notifiers.h"

namespace {
using namespace qz;

constexpr int kColumns = 5;
// What CountRows answers for the source. It must be set before the list is bound, as measure()
// does.
int32_t rowCount;

// The runtime's part comes first and the row's own number behind it; objectSize in RowAt covers
// both.
struct Row {
  RuntimeObject object;
  int32_t number;
};
int32_t CountColumns(RuntimeObject*) { return kColumns; }
// Made afresh at each request from the two numbers: row 7 gives "7 / 2" in column 2.
stringStorage* TextAt(RuntimeObject* row, int32_t column) {
  return NewText(std::to_string(Instance<Row>(row)->number) + " / " + std::to_string(column), kEncodingUTF8);
}
int32_t CountRows(RuntimeObject*) { return rowCount; }
// A row comes into being when it is asked for and carries nothing but its number, so a million
// rows take no memory beforehand. The class is defined once, at the first call.
RuntimeObject* RowAt(RuntimeObject*, int32_t number) {
  static ObjectDefinition* const rows = Define({.name = "BenchRow",
                                                .objectSize = sizeof(Row),
                                                .methods = {Method<CountColumns>("FieldCount() As Integer"),
                                                            Method<TextAt>("getIndString(v As Integer) As String")},
                                                .interfaces = {TupleInterfaceClass()}});
  RuntimeObject* row = CreateInstance(rows);
  Instance<Row>(row)->number = number;
  return row;
}
ObjectDefinition* SourceClass() {
  static ObjectDefinition* const definition = Define(
      {.name = "BenchSource",
       .methods = {Method<CountRows>("GetCount() As Integer"), Method<RowAt>("GetRow(v As Integer) As tupleInterface")},
       .interfaces = {ListDataProviderClass()}});
  return definition;
}
}  // namespace

void BenchBoundLists() {
  static RuntimeClass* const windows = Subclass("BoundWindow", "Window", 0);
  static RuntimeClass* const lists = Subclass("BoundRows", "Listbox", 0);
  On(windows, "Layout", [](RuntimeObject* self) { WindowVisibleSetter(self, 0, 1); });
  RuntimeObject* window = OpenOwn(windows);
  RuntimeObject* list = WindowAllocateObject(window, lists);
  RuntimeControlMove(list, 10, 10, 300, 200);
  ControlVisibleSetter(list, 0, 1);
  controlEnabledSetter(list, 0, 1);
  listColumnCountSetter(list, 0, kColumns);
  listVScrollBarSetter(list, 0, 1);
  listHeadingIndexSetter(list, 0, -1);
  WindowAddControl(window, lists->name, list);
  // Opening the window and its first drawing are done here, so that they don't count in the first
  // measurement.
  UntilDrawn();

  const Object source = Object::Adopt(CreateInstance(SourceClass()));
  struct Times {
    double bind, scroll;
  };
  // Binds the same list again for each count, so only the number of rows differs. A repetition of
  // the scrolling has two moves, to the end and back to 0, each drawn before the next; without
  // that wait, both could end up in one drawing.
  auto measure = [&](int32_t count) {
    rowCount = count;
    const double bind = Measure([&] { listBind(list, source.get()), UntilDrawn(); }, 100);
    auto scroll = [&] {
      for (const int32_t place : {count, 0}) listScrollPositionSetter(list, 0, place), UntilDrawn();
    };
    return Times{bind, Measure(scroll, 100)};
  };
  const Times hundred = measure(100), million = measure(1'000'000);
  // Here the peer is the same list with a hundred rows: a ratio near 1 means that the time doesn't
  // grow with the rows.
  Report("bind a list to a million rows and draw it", million.bind, "a hundred rows", hundred.bind);
  Report("scroll it to its end and back", million.scroll, "a hundred rows", hundred.scroll);
  RuntimeUnlockObject(list);
  Close(window);
}
