#include "listbox/ListColumn.h"

#include <algorithm>
#include <utility>

#include "listbox/panes.h"
#include "qzruntime/listbox/ListColumn.h"
#include "runtime/ObjectModel/ExceptionClasses.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"

namespace qz {
namespace {
enum Whose : intptr_t { kOwn, kSmallest, kLargest };
constexpr int32_t kAll = -1;

struct ColumnWidth {
  enum Set : uint8_t { kNever, kExpression, kPixels };
  stringStorage* expression;
  int32_t pixels;
  Set set;  // last
};
struct ListColumn {
  RuntimeObject object;
  RuntimeObject* list;  // counted; null: a program has made it
  int32_t column;       // or kAll
  ColumnWidth widths[3];
  uint8_t userResizable, isResizableSet;
};
ListColumn& Of(RuntimeObject* column) { return *Instance<ListColumn>(column); }

void Store(ColumnWidth& width, const string& expression) {
  string::Adopt(std::exchange(width.expression, AddReference(expression.storage())));
}

// ---- In the list ----

string ExpressionOf(const Columns& columns, int column, intptr_t whose) {
  return whose == kOwn        ? columns.WidthExpression(column)
         : whose == kSmallest ? columns.MinimumExpression(column)
                              : columns.MaximumExpression(column);
}
int32_t PixelsOf(const Columns& columns, int column, intptr_t whose) {
  return whose == kOwn ? columns.Width(column) : whose == kSmallest ? columns.Minimum(column) : columns.Maximum(column);
}

// What stays as it is isn't drawn again. False: raised.
bool Change(RuntimeListbox& pane, int column, intptr_t whose, const string& expression) {
  if (ExpressionOf(pane.GetColumns(), column, whose).Bytes() == expression.Bytes()) return true;
  return whose == kOwn        ? pane.SetColWidthExpression(column, expression)
         : whose == kSmallest ? pane.SetMinColWidthExpression(column, expression)
                              : pane.SetMaxColWidthExpression(column, expression);
}
bool Change(RuntimeListbox& pane, int column, intptr_t whose, int32_t pixels) {
  if (PixelsOf(pane.GetColumns(), column, whose) == pixels) return true;
  if (whose == kOwn) pane.SetColWidthActual(column, pixels);
  if (whose == kSmallest) pane.SetMinColWidthActual(column, pixels);
  if (whose == kLargest) pane.SetMaxColWidthActual(column, pixels);
  return true;
}

// Calls change(column) for the column, or for all, until it answers false.
template <class Apply>
bool ForColumns(const RuntimeListbox& pane, int32_t column, Apply change) {
  const int32_t end = column == kAll ? pane.ColumnCount() : column + 1;
  for (int32_t i = std::max(column, 0); i < end; ++i)
    if (!change(i)) return false;
  return true;
}

RuntimeListbox* PaneOfColumn(RuntimeObject* column) {  // null: the list isn't there
  return Of(column).list ? PaneOf<RuntimeListbox>(Of(column).list) : nullptr;
}

// The list's value while that is there, or else the stored one.
template <class Value, class Read>
Value Get(RuntimeObject* column, Value stored, Read read) {
  const RuntimeListbox* pane = PaneOfColumn(column);
  if (!pane) return stored;
  return pane->HasColumn(Of(column).column) ? read(pane->GetColumns(), Of(column).column) : RaiseOutOfBounds();
}
// False: raised.
template <class Apply>
bool SetInList(RuntimeObject* column, Apply change) {
  RuntimeListbox* pane = PaneOfColumn(column);
  if (!pane) return true;
  const int32_t place = Of(column).column;
  if (place != kAll && !pane->HasColumn(place)) return RaiseOutOfBounds();
  return ForColumns(*pane, place, [&](int i) { return change(*pane, i); });
}
}  // namespace

ObjectDefinition* ListColumnClass() {
  static ObjectDefinition* const definition = Define(
      {.name = "ListColumn",
       .objectSize = sizeof(ListColumn),
       .initializer = Code<RuntimeListColumnConstructor>(),
       .finalizer = Code<RuntimeListColumnDestructor>(),
       .properties = {
           Property<listColUserResizableGetter, listColUserResizableSetter>("UserResizable As Boolean"),
           Property<listColWidthExpressionGetter, listColWidthExpressionSetter>("WidthExpression As String", kOwn),
           Property<listColWidthExpressionGetter, listColWidthExpressionSetter>("MinWidthExpression As String",
                                                                                kSmallest),
           Property<listColWidthExpressionGetter, listColWidthExpressionSetter>("MaxWidthExpression As String",
                                                                                kLargest),
           Property<listColWidthActualGetter, listColWidthActualSetter>("WidthActual As Integer", kOwn),
           Property<listColWidthActualGetter, listColWidthActualSetter>("MinWidthActual As Integer", kSmallest),
           Property<listColWidthActualGetter, listColWidthActualSetter>("MaxWidthActual As Integer", kLargest)}});
  return definition;
}

QZ_EXPORT void RuntimeListColumnConstructor(RuntimeObject* column) { Of(column).list = nullptr; }
QZ_EXPORT void RuntimeListColumnDestructor(RuntimeObject* column) {
  for (ColumnWidth& width : Of(column).widths) string::Adopt(std::exchange(width.expression, nullptr));
  RuntimeUnlockObject(std::exchange(Of(column).list, nullptr));
}

// ---- Its properties ----

QZ_EXPORT uint8_t listColUserResizableGetter(RuntimeObject* column, intptr_t) {
  return Get(column, Of(column).userResizable,
             [](const Columns& columns, int i) { return static_cast<uint8_t>(columns[i].userResizable); });
}
QZ_EXPORT void listColUserResizableSetter(RuntimeObject* column, intptr_t, uint8_t resizable) {
  if (!SetInList(column, [&](RuntimeListbox& pane, int i) { return pane.SetColUserResizable(i, resizable), true; }))
    return;
  Of(column).userResizable = resizable;
  Of(column).isResizableSet = true;
}

QZ_EXPORT stringStorage* listColWidthExpressionGetter(RuntimeObject* column, intptr_t whose) {
  return Get(column, string(Of(column).widths[whose].expression),
             [&](const Columns& columns, int i) { return ExpressionOf(columns, i, whose); })
      .Detach();
}
QZ_EXPORT void listColWidthExpressionSetter(RuntimeObject* column, intptr_t whose, stringStorage* expression) {
  const string text(expression);
  if (!SetInList(column, [&](RuntimeListbox& pane, int i) { return Change(pane, i, whose, text); })) return;
  Store(Of(column).widths[whose], text);
  Of(column).widths[whose].set = ColumnWidth::kExpression;
}

QZ_EXPORT int32_t listColWidthActualGetter(RuntimeObject* column, intptr_t whose) {
  return Get(column, Of(column).widths[whose].pixels,
             [&](const Columns& columns, int i) { return PixelsOf(columns, i, whose); });
}
QZ_EXPORT void listColWidthActualSetter(RuntimeObject* column, intptr_t whose, int32_t width) {
  if (!SetInList(column, [&](RuntimeListbox& pane, int i) { return Change(pane, i, whose, width); })) return;
  Of(column).widths[whose].pixels = width;
  Of(column).widths[whose].set = ColumnWidth::kPixels;
}

// ---- Column ----

QZ_EXPORT RuntimeObject* listColumnGetter(RuntimeObject* list, int32_t column) {
  const auto* pane = PaneOf<RuntimeListbox>(list);
  if (!pane) return nullptr;
  if (column != kAll && !pane->HasColumn(column)) return RaiseOutOfBounds();
  RuntimeObject* made = CreateInstance(ListColumnClass());
  if (!made) return nullptr;
  ListColumn& fields = Of(made);
  fields.list = RuntimeLockObject(list);
  fields.column = column;
  if (column == kAll) {  // nothing that they have in common
    for (const Whose whose : {kOwn, kSmallest}) Store(fields.widths[whose], "0");
    Store(fields.widths[kLargest], "-1");
    fields.widths[kLargest].pixels = -1;
    return made;
  }
  fields.userResizable = pane->GetColumns()[column].userResizable;
  fields.isResizableSet = true;
  for (const Whose whose : {kOwn, kSmallest, kLargest}) {
    Store(fields.widths[whose], ExpressionOf(pane->GetColumns(), column, whose));
    fields.widths[whose].pixels = PixelsOf(pane->GetColumns(), column, whose);
    fields.widths[whose].set = ColumnWidth::kExpression;
  }
  return made;
}

QZ_EXPORT void listColumnSetter(RuntimeObject* list, int32_t column, RuntimeObject* given) {
  auto* pane = PaneOf<RuntimeListbox>(list);
  if (!pane || !given) return;
  if (column != kAll && !pane->HasColumn(column)) return void(RaiseOutOfBounds());
  const ListColumn& fields = Of(given);
  ForColumns(*pane, column, [&](int i) {
    if (fields.isResizableSet) pane->SetColUserResizable(i, fields.userResizable);
    for (const Whose whose : {kOwn, kSmallest, kLargest}) {
      const ColumnWidth& width = fields.widths[whose];
      if (width.set == ColumnWidth::kExpression && !Change(*pane, i, whose, string(width.expression))) return false;
      if (width.set == ColumnWidth::kPixels) Change(*pane, i, whose, width.pixels);
    }
    return true;
  });
}
}  // namespace qz
