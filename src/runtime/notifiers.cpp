#include "runtime/notifiers.h"

#include "runtime/CallApplication.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/SimpleVector.h"
#include "strings/bytetext.h"

namespace qz {
struct NotifierHandler::Node {
  Node* next;
  RuntimeObject* receiver;
};

ObjectDefinition* ActionNotificationReceiverClass() {
  static ObjectDefinition* const definition =
      Define({.name = "actionNotificationReceiver", .isAnInterface = true, .methods = {Method("PerformAction()")}});
  return definition;
}

ObjectDefinition* ActionSourceClass() {
  static ObjectDefinition* const definition =
      Define({.name = "actionSource",
              .isAnInterface = true,
              .methods = {Method("addActionNotificationReceiver(receiver As actionNotificationReceiver)"),
                          Method("removeActionNotificationReceiver(receiver As actionNotificationReceiver)")}});
  return definition;
}

ObjectDefinition* StringProviderClass() {
  static ObjectDefinition* const definition =
      Define({.name = "StringProvider", .isAnInterface = true, .methods = {Method("getString() As String")}});
  return definition;
}
ObjectDefinition* StringInterfaceClass() {
  static ObjectDefinition* const definition =
      Define({.name = "StringInterface", .isAnInterface = true, .methods = {Method("setString(Str As String)")}});
  return definition;
}
ObjectDefinition* TupleInterfaceClass() {
  static ObjectDefinition* const definition =
      Define({.name = "tupleInterface",
              .isAnInterface = true,
              .methods = {Method("FieldCount() As Integer"), Method("getIndString(v As Integer) As String")}});
  return definition;
}
ObjectDefinition* ListDataProviderClass() {
  static ObjectDefinition* const definition =
      Define({.name = "listDataProvider",
              .isAnInterface = true,
              .methods = {Method("GetCount() As Integer"), Method("GetRow(v As Integer) As tupleInterface")}});
  return definition;
}
ObjectDefinition* ListDataNotifierClass() {
  static ObjectDefinition* const definition =
      Define({.name = "listDataNotifier",
              .isAnInterface = true,
              .methods = {Method("addListDataNotificationReceiver(receiver As listDataNotificationReceiver)"),
                          Method("removeListDataNotificationReceiver(receiver As listDataNotificationReceiver)")}});
  return definition;
}
ObjectDefinition* ListDataNotificationReceiverClass() {
  static ObjectDefinition* const definition =
      Define({.name = "listDataNotificationReceiver",
              .isAnInterface = true,
              .methods = {Method("listDataInsertedRow(v As Integer)"), Method("listDataRemovedRow(v As Integer)"),
                          Method("listDataReload()")}});
  return definition;
}

ObjectDefinition* ListInterfaceClass() {
  static ObjectDefinition* const definition = Define(
      {.name = "ListInterface", .isAnInterface = true, .methods = {Method("BindList(data As listDataProvider)")}});
  return definition;
}
ObjectDefinition* BooleanProviderClass() {
  static ObjectDefinition* const definition =
      Define({.name = "BooleanProvider",
              .isAnInterface = true,
              .methods = {Method("getBoolean() As Boolean"), Method("setBoolean(value As Boolean)")}});
  return definition;
}
ObjectDefinition* DataAvailableProviderClass() {
  static ObjectDefinition* const definition = Define(
      {.name = "DataAvailableProvider", .isAnInterface = true, .methods = {Method("dataAvailable() As Boolean")}});
  return definition;
}
ObjectDefinition* DataNotifierClass() {
  static ObjectDefinition* const definition =
      Define({.name = "dataNotifier",
              .isAnInterface = true,
              .methods = {Method("addDataNotificationReceiver(receiver As dataNotificationReceiver)"),
                          Method("removeDataNotificationReceiver(receiver As dataNotificationReceiver)")}});
  return definition;
}
ObjectDefinition* DataNotificationReceiverClass() {
  static ObjectDefinition* const definition =
      Define({.name = "dataNotificationReceiver", .isAnInterface = true, .methods = {Method("dataChanged()")}});
  return definition;
}
ObjectDefinition* ListSelectionNotifierClass() {
  static ObjectDefinition* const definition = Define(
      {.name = "listSelectionNotifier",
       .isAnInterface = true,
       .methods = {Method("addListSelectionNotificationReceiver(receiver As listSelectionNotificationReceiver)"),
                   Method("removeListSelectionNotificationReceiver(receiver As listSelectionNotificationReceiver)")}});
  return definition;
}
ObjectDefinition* ListSelectionNotificationReceiverClass() {
  static ObjectDefinition* const definition =
      Define({.name = "listSelectionNotificationReceiver",
              .isAnInterface = true,
              .methods = {Method("selectionChanging()"), Method("selectionChanged()")}});
  return definition;
}
ObjectDefinition* BindingInterfaceClass() {
  static ObjectDefinition* const definition = Define({.name = "bindingInterface",
                                                      .isAnInterface = true,
                                                      .methods = {Method("bind(source As Object, dest As Object)")}});
  return definition;
}
ObjectDefinition* BindingPartInterfaceClass() {
  static ObjectDefinition* const definition = Define({.name = "bindingPartInterface",
                                                      .isAnInterface = true,
                                                      .methods = {Method("getBoundPart(v As String) As Object")}});
  return definition;
}

bool supportsInterface(RuntimeObject* object, ObjectDefinition* interface) { return ObjectIsa(object, interface); }

RuntimeFunction interfaceMethodProc(RuntimeObject* object, ObjectDefinition* interface, std::string_view method) {
  RuntimeClass* itsClass = RuntimeClassOf(object);
  RuntimeClass* wanted = itsClass ? LookupObjectDefinition(interface) : nullptr;
  if (!wanted) return nullptr;
  for (int32_t i = itsClass->interfaceCount; i-- > 0;) {
    const RuntimeInterfaceEntry& entry = Interfaces(itsClass)[i];
    if (entry.interfaceClass != wanted) continue;
    for (int32_t at = 0; at < entry.methodCount; ++at) {
      std::string_view name =
          Bytes(entry.methods[at].name);  // "Reset%%o<Timer>"; compiled ones "Timer.Reset%%o<Timer>"
      name = name.substr(0, name.find('%'));
      name.remove_prefix(name.find('.') + 1);  // npos wraps to 0
      if (ustrcmpi(name, method) == 0) return entry.methods[at].code;
    }
    return nullptr;
  }
  return nullptr;
}

void NotifierHandler::AddHandler(RuntimeObject* receiver) {
  if (void* room = OSalloclen(sizeof(Node)))
    first = new (room) Node{first, RuntimeLockObject(receiver)};
  else
    (void)RaiseOutOfMemory();
}

void NotifierHandler::RemoveHandler(RuntimeObject* receiver) {
  for (Node** link = &first; *link; link = &(*link)->next) {
    Node* node = *link;
    if (node->receiver != receiver) continue;
    *link = node->next;
    OSfreelen(node, sizeof(Node));
    return RuntimeUnlockObject(receiver);
  }
}

bool NotifierHandler::Has(const RuntimeObject* receiver) const {
  const Node* node = first;
  while (node && node->receiver != receiver) node = node->next;
  return node;
}

void NotifierHandler::Clear() {
  while (first) RemoveHandler(first->receiver);
}

void NotifierHandler::Notify(ObjectDefinition* interface, std::string_view method) {
  if (!first) return;
  SimpleVector<Object> receivers;  // one may remove itself, or others, which then aren't called any more
  for (Node* node = first; node; node = node->next) receivers.Append(Object(node->receiver));
  for (const Object& each : receivers) {
    if (!Has(each.get())) continue;
    if (RuntimeFunction code = interfaceMethodProc(each.get(), interface, method))
      CallApplication(reinterpret_cast<RuntimeEventHandler>(code), each.get());
  }
}
}  // namespace qz
