/* An address book: a list with folders, which show their people while they are open. People are sorted by town, and
 * those of one town by name. Every event of the list is printed when it happens. */
#include <stdio.h>
#include <stdlib.h>

#include "compiled.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/listbox/ListboxControl.h"
#include "qzruntime/strings/comparison.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "qzruntime/ui/application.h"

static const struct Person {
  const char *folder, *name, *town;
} people[] = {{"Family", "Rosa", "Turin"},   {"Family", "Emil", "Bergen"}, {"Family", "Anna", "Turin"},
              {"Work", "Ines", "Porto"},     {"Work", "Bela", "Bergen"},   {"Work", "Carl", "Porto"},
              {"Neighbours", "Olga", "Lund"}};
enum { kCount = sizeof people / sizeof *people, kName = 0, kTown = 1 };

static RuntimeObject* list;

/* ---- Help with texts, which the compiler would put in place ---- */

static void SetCell(int32_t row, int32_t column, const char* value) {
  stringStorage* text = Literal(value);
  listSetCell(list, row, column, text);
  RuntimeUnlockString(text);
}
static void AddFolder(const char* name) {
  stringStorage* text = Literal(name);
  RuntimeListAddParent(list, text);
  RuntimeUnlockString(text);
}
static int CellIs(int32_t row, const char* value) {
  stringStorage* text = listGetCell(list, row, kName);
  const int is = strcmp(CString(text), value) == 0;
  RuntimeUnlockString(text);
  return is;
}
static int32_t RowOf(const char* name) {
  int32_t row = listCountGetter(list, 0) - 1;
  while (row >= 0 && !CellIs(row, name)) --row;
  return row;
}
static void PrintList(const char* title) {
  printf("-- %s\n", title);
  stringStorage* text = listGetCell(list, -1, -1);
  for (const char* c = CString(text); *c; ++c) fputs(*c == '\r' ? "\n" : *c == '\t' ? ", " : (char[]){*c, 0}, stdout);
  puts("");
  RuntimeUnlockString(text);
}

/* ---- The list's events ---- */

static void ExpandRow(RuntimeObject* self, int32_t row) {
  printf("ExpandRow %d\n", row);
  for (int i = 0; i < kCount; ++i) {
    if (!CellIs(row, people[i].folder)) continue;
    stringStorage* name = Literal(people[i].name);
    RuntimeListAddRow(self, name); /* into the folder */
    RuntimeUnlockString(name);
    SetCell(listLastIndexGetter(self, 0), kTown, people[i].town);
  }
}
static void CollapseRow(RuntimeObject* self, int32_t row) {
  (void)self;
  printf("CollapseRow %d\n", row);
}
static void Change(RuntimeObject* self) {
  stringStorage* name = listTextGetter(self, 0);
  printf("Change: %d selected, first %s\n", listSelCountGetter(self, 0), name ? CString(name) : "nobody");
  RuntimeUnlockString(name);
}
static uint8_t SortColumn(RuntimeObject* self, int32_t column) {
  (void)self;
  printf("SortColumn %d\n", column);
  return 0;
}
static int32_t CompareCells(int32_t row1, int32_t row2, int32_t column) {
  stringStorage *a = listGetCell(list, row1, column), *b = listGetCell(list, row2, column);
  const int32_t order = RuntimeStringCompare(a, b);
  RuntimeUnlockString(a);
  RuntimeUnlockString(b);
  return order;
}
static uint8_t CompareRows(RuntimeObject* self, int32_t row1, int32_t row2, int32_t column, int32_t* result) {
  (void)self;
  *result = CompareCells(row1, row2, column);
  if (*result == 0) *result = CompareCells(row1, row2, kName);
  return 1;
}

/* ---- The window ---- */

static void Layout(RuntimeObject* self) {
  WindowMove(self, 100, 100, 300, 200);
  WindowVisibleSetter(self, 0, 1);
}
static void CreateControls(RuntimeObject* self) {
  RuntimeClass* listClass = Subclass("People", "Listbox", 0);
  Answer(listClass, "ExpandRow", (RuntimeFunction)ExpandRow);
  Answer(listClass, "CollapseRow", (RuntimeFunction)CollapseRow);
  Answer(listClass, "Change", (RuntimeFunction)Change);
  Answer(listClass, "SortColumn", (RuntimeFunction)SortColumn);
  Answer(listClass, "CompareRows", (RuntimeFunction)CompareRows);
  list = WindowAllocateObject(self, listClass);
  RuntimeControlMove(list, 10, 10, 280, 180);
  ControlVisibleSetter(list, 0, 1);
  controlEnabledSetter(list, 0, 1);
  listColumnCountSetter(list, 0, 2);
  listHierarchicalSetter(list, 0, 1);
  listSelectionTypeSetter(list, 0, 1);
  listHeadingIndexSetter(list, 0, -1);
  listVScrollBarSetter(list, 0, 1);
  WindowAddControl(self, listClass->name, list);
}

static void Open(RuntimeObject* self) {
  (void)self;
  RuntimeHandler record;
  RuntimeOpenHandler(&record);
  AddFolder("Work");
  AddFolder("Neighbours");
  AddFolder("Family");
  listSetExpanded(list, RowOf("Work"), 1);
  listSetExpanded(list, RowOf("Family"), 1);
  PrintList("opened");

  listSelectionSetter(list, 0, RowOf("Anna"));
  listColumnPressHeader(list, kTown);
  PrintList("by town");

  listSetSelected(list, RowOf("Carl"), 1);
  RuntimeRemoveRow(list, RowOf("Anna"));
  listColumnSortDirectionSetter(list, kName, -1);
  listColumnPressHeader(list, kName);
  PrintList("without Anna, by name, from the end");

  listSetExpanded(list, RowOf("Work"), 0);
  PrintList("without Work");
  Leave(&record);
  MT_ApplicationQuit(0);
}

static void AppOpen(RuntimeObject* self) {
  (void)self;
  RuntimeClass* windowClass = Subclass("Addresses", "Window", 0);
  Answer(windowClass, "Layout", (RuntimeFunction)Layout);
  Answer(windowClass, "CreateControls", (RuntimeFunction)CreateControls);
  Answer(windowClass, "Open", (RuntimeFunction)Open);
  RuntimeObject* window = RuntimeNewObject(windowClass);
  WindowDefaultConstructor(window);
  RuntimeUnlockObject(window);
}

int main(void) {
  RuntimeInit();
  RuntimeInitExternalClasses();
  RuntimeClass* appClass = Subclass("App", "Application", 0);
  Answer(appClass, "Open", (RuntimeFunction)AppOpen);
  RegisterApplication(appClass);
  RuntimeRun();
  RuntimeUnlockObject(list);
  return RuntimeExit();
}
