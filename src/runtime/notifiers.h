// Objects that tell others when something happened, and the interfaces by which they know each other.
#pragma once
#include "runtime/CallApplication.h"
#include "runtime/ObjectModel/ObjectDefinition.h"

namespace qz {
ObjectDefinition* ActionSourceClass();                // the interface of what has receivers
ObjectDefinition* ActionNotificationReceiverClass();  // the interface of a receiver: PerformAction()

// The interfaces by which lists show the rows of a source, and texts those of another.
ObjectDefinition* StringProviderClass();    // getString() As String
ObjectDefinition* StringInterfaceClass();   // setString(Str As String)
ObjectDefinition* TupleInterfaceClass();    // a row: FieldCount() and getIndString(v As Integer), from 1
ObjectDefinition* ListDataProviderClass();  // GetCount() and GetRow(v As Integer) As tupleInterface, from 1
ObjectDefinition* ListDataNotifierClass();  // has receivers of this kind:
ObjectDefinition* ListDataNotificationReceiverClass();
ObjectDefinition* ListInterfaceClass();  // shows the rows of a source: BindList(data As listDataProvider)

ObjectDefinition* BooleanProviderClass();           // getBoolean() and setBoolean(value As Boolean)
ObjectDefinition* DataAvailableProviderClass();     // dataAvailable() As Boolean
ObjectDefinition* DataNotifierClass();              // has receivers of this kind:
ObjectDefinition* DataNotificationReceiverClass();  // dataChanged()
ObjectDefinition* ListSelectionNotifierClass();     // likewise:
ObjectDefinition* ListSelectionNotificationReceiverClass();
ObjectDefinition* BindingInterfaceClass();      // connects two objects: bind(source As Object, dest As Object)
ObjectDefinition* BindingPartInterfaceClass();  // has parts to bind to: getBoundPart(v As String) As Object

bool supportsInterface(RuntimeObject* object, ObjectDefinition* interface);
// The object's code for a method of the interface, regardless of case; null: it has none.
RuntimeFunction interfaceMethodProc(RuntimeObject* object, ObjectDefinition* interface, std::string_view method);

// Calls it, where the object has it. Otherwise, and when it raises, the answer is the neutral one.
template <class Result, class... Parameters>
Result Ask(RuntimeObject* object, ObjectDefinition* interface, const char* method,
           std::type_identity_t<Parameters>... arguments) {
  RuntimeFunction code = interfaceMethodProc(object, interface, method);
  if (!code) return Result();
  auto called =
      CallApplication(reinterpret_cast<Result (*)(RuntimeObject*, Parameters...)>(code), object, arguments...);
  if constexpr (!std::is_void_v<Result>) return called.raised ? Result() : called.result;
}

// The receivers of an object, each held. Part of an instance, which begins as zeros: its finalizer calls Clear.
struct NotifierHandler {
  void AddHandler(RuntimeObject* receiver);     // also a second time
  void RemoveHandler(RuntimeObject* receiver);  // once
  bool Has(const RuntimeObject* receiver) const;
  void Clear();

  struct Node;
  Node* first;  // the newest

 protected:
  // Calls it on each, the newest first. The caller holds the object that these are part of.
  void Notify(ObjectDefinition* interface, std::string_view method);
};
struct ActionNotifierHandler : NotifierHandler {
  void PerformAction() { Notify(ActionNotificationReceiverClass(), "PerformAction"); }
};
struct DataNotifierHandler : NotifierHandler {
  void DataChanged() { Notify(DataNotificationReceiverClass(), "DataChanged"); }
};
struct ListDataNotifierHandler : NotifierHandler {
  void DataReload() { Notify(ListDataNotificationReceiverClass(), "listDataReload"); }
};
}  // namespace qz
