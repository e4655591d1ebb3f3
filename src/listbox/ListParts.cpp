// What a list has to bind to.
#include "qzruntime/listbox/ListParts.h"

#include <utility>

#include "listbox/ListboxControl.h"
#include "listbox/panes.h"
#include "qzruntime/listbox/ListboxControl.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/notifiers.h"
#include "strings/bytetext.h"
#include "strings/numbertext.h"

namespace qz {
namespace {
// The data of all three classes below, so that the helpers can take a part of any of them. ofFocus
// points into the list's own data, which the counted reference in list keeps there.
struct ListPart {
  RuntimeObject object;
  RuntimeObject* list;       // counted; null: a program has made the part itself
  NotifierHandler* ofFocus;  // the list's; null: it tells of the selection
  int32_t column;            // whose texts it has
  DataNotifierHandler receivers;
};
RuntimeObject* ListOf(RuntimeObject* part) { return Instance<ListPart>(part)->list; }
DataNotifierHandler& Receivers(RuntimeObject* part) { return Instance<ListPart>(part)->receivers; }

// Asks the pane's selection at each call, as the part keeps no row of its own. With rows 2 and 5
// selected the answer is 2.
int32_t SelectedRow(RuntimeObject* part) {  // the first; -1: none, or the list isn't there
  const auto* pane = ListOf(part) ? PaneOf<RuntimeListbox>(ListOf(part)) : nullptr;
  return pane ? pane->Selected().First() : -1;
}
// The common end of the three finalizers. The receivers go first, then the list is let go; its
// pointer is already null by then, so that nothing reached from the unlocking finds the old one in
// the part.
void Release(RuntimeObject* part) {
  Receivers(part).Clear();
  RuntimeUnlockObject(std::exchange(Instance<ListPart>(part)->list, nullptr));
}
}  // namespace

// Defined at the first call and kept for good. objectSize must stay that of ListPart here and in
// the next two classes, as their functions read the instance as one.
ObjectDefinition* ListboxActionClass() {
  static ObjectDefinition* const definition =
      Define({.name = "Sys$ListboxAction",
              .objectSize = sizeof(ListPart),
              .finalizer = Code<listboxActionDestructor>(),
              .methods = {Method<lbaAddActionNotificationReceiver>(
                              "addActionNotificationReceiver(receiver As actionNotificationReceiver)"),
                          Method<lbaRemoveActionNotificationReceiver>(
                              "removeActionNotificationReceiver(receiver As actionNotificationReceiver)")},
              .interfaces = {ActionSourceClass()}});
  return definition;
}
// Is a receiver and a notifier at once: the list calls its selectionChanged, and it passes that on
// to its own receivers as a change of its boolean.
ObjectDefinition* ListSelectionProviderClass() {
  static ObjectDefinition* const definition =
      Define({.name = "listSelectionProvider",
              .objectSize = sizeof(ListPart),
              .finalizer = Code<listSelectionDestructor>(),
              .methods = {Method<listSelectionAddDataNotificationReceiver>(
                              "addDataNotificationReceiver(receiver As dataNotificationReceiver)"),
                          Method<listSelectionRemoveDataNotificationReceiver>(
                              "removeDataNotificationReceiver(receiver As dataNotificationReceiver)"),
                          Method<listSelectionGetBoolean>("getBoolean() As Boolean"),
                          Method<listSelectionSetBoolean>("setBoolean(value As Boolean)"),
                          Method<listSelectionChanging>("selectionChanging()"),
                          Method<listSelectionChanged>("selectionChanged()")},
              .interfaces = {BooleanProviderClass(), DataNotifierClass(), ListSelectionNotificationReceiverClass()}});
  return definition;
}
// Works like the selection provider, but gives a text instead of a boolean, and can write it back
// to the list.
ObjectDefinition* ListColumnValueProviderClass() {
  static ObjectDefinition* const definition = Define(
      {.name = "listColumnValueProvider",
       .objectSize = sizeof(ListPart),
       .finalizer = Code<lcvpDestructor>(),
       .methods = {Method<lcvpGetString>("getString() As String"), Method<lcvpSetString>("setString(Str As String)"),
                   Method<lcvpAddDataNotificationReceiver>(
                       "addDataNotificationReceiver(receiver As dataNotificationReceiver)"),
                   Method<lcvpRemoveDataNotificationReceiver>(
                       "removeDataNotificationReceiver(receiver As dataNotificationReceiver)"),
                   Method<lcvpSelectionChanging>("selectionChanging()"),
                   Method<lcvpSelectionChanged>("selectionChanged()"),
                   Method<lcvpDataAvailable>("dataAvailable() As Boolean")},
       .interfaces = {ListSelectionNotificationReceiverClass(), StringProviderClass(), StringInterfaceClass(),
                      DataNotifierClass(), DataAvailableProviderClass()}});
  return definition;
}

namespace {
// Null without memory.
RuntimeObject* MakePart(ObjectDefinition* itsClass, RuntimeObject* list) {
  RuntimeObject* part = CreateInstance(itsClass);
  // The part counts the list, so the list object outlives a part that still points to it; Release
  // gives that count back.
  if (part) Instance<ListPart>(part)->list = RuntimeLockObject(list);
  return part;
}
// Receivers added to such a part go straight into the list's own handler for that event. They are
// not tied to the part, and stay there when it goes.
RuntimeObject* MakeFocusPart(RuntimeObject* list, NotifierHandler& receivers) {
  RuntimeObject* part = MakePart(ListboxActionClass(), list);
  if (part) Instance<ListPart>(part)->ofFocus = &receivers;
  return part;
}
// The list holds it until it closes.
RuntimeObject* MakeSelectionPart(ObjectDefinition* itsClass, RuntimeObject* list, int32_t column) {
  RuntimeObject* part = MakePart(itsClass, list);
  if (!part) return nullptr;
  Instance<ListPart>(part)->column = column;
  // Registers the part for changes of the selection, which is what makes the list call its
  // selectionChanged. The column is set before, so that the part is complete by then.
  listAddLSNR(list, part);
  return part;
}
}  // namespace

// Finds a part by its name and makes a new one at each call; an unknown name gives null. The
// number of a column follows the prefix: "columnValueProvider_2" gives a provider for column 2,
// and the number isn't checked here.
QZ_EXPORT RuntimeObject* listGetBoundPart(RuntimeObject* list, stringStorage* given) {
  const std::string_view name = Bytes(given);
  auto isCalled = [name](const char* part) { return ustrcmpi(name, part) == 0; };
  if (isCalled("gotFocusAction")) return MakeFocusPart(list, Instance<ListboxControl>(list)->gotFocus);
  if (isCalled("lostFocusAction")) return MakeFocusPart(list, Instance<ListboxControl>(list)->lostFocus);
  if (isCalled("getSelectionProvider")) return MakeSelectionPart(ListSelectionProviderClass(), list, 0);
  constexpr std::string_view kColumn = "columnValueProvider_";  // and its number
  // A name shorter than the prefix is compared whole and so differs; no check of its length is
  // needed before.
  if (ustrcmpi(name.substr(0, kColumn.size()), kColumn) != 0) return nullptr;
  return MakeSelectionPart(ListColumnValueProviderClass(), list, uatol(name.substr(kColumn.size())));
}

// ---- The focus ----

QZ_EXPORT void listboxActionDestructor(RuntimeObject* part) { Release(part); }
QZ_EXPORT void lbaAddActionNotificationReceiver(RuntimeObject* part, RuntimeObject* receiver) {
  // A part that a program has made has no handler of a list, and then adding and removing do
  // nothing.
  if (NotifierHandler* receivers = Instance<ListPart>(part)->ofFocus) receivers->AddHandler(receiver);
}
QZ_EXPORT void lbaRemoveActionNotificationReceiver(RuntimeObject* part, RuntimeObject* receiver) {
  if (NotifierHandler* receivers = Instance<ListPart>(part)->ofFocus) receivers->RemoveHandler(receiver);
}

// ---- Whether a row is selected ----

QZ_EXPORT void listSelectionDestructor(RuntimeObject* part) { Release(part); }
QZ_EXPORT void listSelectionAddDataNotificationReceiver(RuntimeObject* part, RuntimeObject* receiver) {
  Receivers(part).AddHandler(receiver);
}
QZ_EXPORT void listSelectionRemoveDataNotificationReceiver(RuntimeObject* part, RuntimeObject* receiver) {
  Receivers(part).RemoveHandler(receiver);
}
// Goes through listSelectionGetter, so a row with a cell being edited counts, too. A part without
// a list answers false.
QZ_EXPORT uint8_t listSelectionGetBoolean(RuntimeObject* part) {
  return ListOf(part) && listSelectionGetter(ListOf(part), 0) >= 0;
}
// Does nothing: the boolean follows the list's selection and can't be set from this side.
QZ_EXPORT void listSelectionSetBoolean(RuntimeObject*, uint8_t) {}
QZ_EXPORT void listSelectionChanging(RuntimeObject*) {}
// Called by the list. The receivers are told only that something changed, and fetch the new value
// through getBoolean.
QZ_EXPORT void listSelectionChanged(RuntimeObject* part) { Receivers(part).DataChanged(); }

// ---- The text of the selected row in a column ----

QZ_EXPORT void lcvpDestructor(RuntimeObject* part) { Release(part); }
QZ_EXPORT void lcvpAddDataNotificationReceiver(RuntimeObject* part, RuntimeObject* receiver) {
  Receivers(part).AddHandler(receiver);
}
QZ_EXPORT void lcvpRemoveDataNotificationReceiver(RuntimeObject* part, RuntimeObject* receiver) {
  Receivers(part).RemoveHandler(receiver);
}
// The text is the caller's to release. Without a selected row the answer is null, which
// dataAvailable tells beforehand.
QZ_EXPORT stringStorage* lcvpGetString(RuntimeObject* part) {
  const int32_t row = SelectedRow(part);
  return row < 0 ? nullptr : listGetCell(ListOf(part), row, Instance<ListPart>(part)->column);
}
// Writes into the first selected row and does nothing when there is none. It goes through
// listSetCell, so the rules for setting a cell hold here as well.
QZ_EXPORT void lcvpSetString(RuntimeObject* part, stringStorage* text) {
  if (const int32_t row = SelectedRow(part); row >= 0)
    listSetCell(ListOf(part), row, Instance<ListPart>(part)->column, text);
}
QZ_EXPORT uint8_t lcvpDataAvailable(RuntimeObject* part) { return SelectedRow(part) >= 0; }
QZ_EXPORT void lcvpSelectionChanging(RuntimeObject*) {}
// Told whenever the list's selection changes, as then the text may come from another row.
QZ_EXPORT void lcvpSelectionChanged(RuntimeObject* part) { Receivers(part).DataChanged(); }
}  // namespace qz
