/*
 * Connects a source object to a destination through interface calls. Two kinds of binder remember
 * both ends and register with the source, so that each DataChanged fetches the value afresh and
 * passes it on; their bind ends with one such reload, which brings the destination in step at
 * once. The other two kinds keep no state: they introduce one end to the other and have no further
 * part in it.
 */
#include "controls/binders.h"

#include "controls/RuntimeControl.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/controls/binders.h"
#include "runtime/CallApplication.h"
#include "runtime/notifiers.h"

namespace qz {
namespace {
// Both references are weak, so a binder keeps neither end alive, and a reload has to get both
// anew.
struct Binder {
  RuntimeObject object;
  WeakReference source, destination;  // the source's list of receivers holds the binder
};

void ReleaseBinder(RuntimeObject* object) {
  Instance<Binder>(object)->source = Instance<Binder>(object)->destination = {};
}

// Takes the binder off its former source before it joins the new one, so that a binder bound twice
// isn't still told of changes by the first source.
void Rebind(RuntimeObject* object, RuntimeObject* source, RuntimeObject* destination) {
  Binder* binder = Instance<Binder>(object);
  // Null on the first bind, and also when the former source has gone; then there is no list to
  // leave.
  if (const Object before(binder->source.get()); before)
    Ask<void, RuntimeObject*>(before.get(), DataNotifierClass(), "removeDataNotificationReceiver", object);
  binder->source = WeakReference(source);
  binder->destination = WeakReference(destination);
  // Comes after both references are set, so that a notification from here on finds the new pair.
  Ask<void, RuntimeObject*>(source, DataNotifierClass(), "addDataNotificationReceiver", object);
}

void Enable(RuntimeObject* destination, bool enable) {
  if (AsControl(destination)) controlEnabledSetter(destination, 0, enable);
}
}  // namespace

ObjectDefinition* EnablingBinderClass() {
  // The object size has to cover Binder, because Rebind and ReleaseBinder write its fields in the
  // instance.
  static ObjectDefinition* const definition =
      Define({.name = "enablingBinder",
              .objectSize = sizeof(Binder),
              .finalizer = Code<ReleaseBinder>(),
              .methods = {Method<enablingBinderBind>("bind(source As Object, dest As Object)"),
                          Method<enablingBinderReload>("DataChanged()")},
              .interfaces = {DataNotificationReceiverClass(), BindingInterfaceClass()}});
  return definition;
}
ObjectDefinition* StringBinderClass() {
  static ObjectDefinition* const definition =
      Define({.name = "stringBinder",
              .objectSize = sizeof(Binder),
              .finalizer = Code<ReleaseBinder>(),
              .methods = {Method<stringBinderBind>("bind(source As Object, dest As Object)"),
                          Method<stringBinderReload>("DataChanged()")},
              .interfaces = {BindingInterfaceClass(), DataNotificationReceiverClass()}});
  return definition;
}
ObjectDefinition* ActionBinderClass() {
  static ObjectDefinition* const definition =
      Define({.name = "actionBinder",
              .methods = {Method<actionBinderBind>("bind(source As Object, dest As Object)")},
              .interfaces = {BindingInterfaceClass()}});
  return definition;
}
ObjectDefinition* ListBinderClass() {
  static ObjectDefinition* const definition =
      Define({.name = "listBinder",
              .methods = {Method<listBinderBind>("bind(source As Object, dest As Object)")},
              .interfaces = {BindingInterfaceClass()}});
  return definition;
}

QZ_EXPORT void enablingBinderBind(RuntimeObject* binder, RuntimeObject* source, RuntimeObject* destination) {
  Rebind(binder, source, destination);
  enablingBinderReload(binder);
}
QZ_EXPORT void enablingBinderReload(RuntimeObject* binder) {
  // Held as Objects, so that both ends last until the reload is over.
  const Object source(Instance<Binder>(binder)->source.get()), destination(Instance<Binder>(binder)->destination.get());
  Enable(destination.get(), Ask<uint8_t>(source.get(), BooleanProviderClass(), "getBoolean"));
}

QZ_EXPORT void stringBinderBind(RuntimeObject* binder, RuntimeObject* source, RuntimeObject* destination) {
  Rebind(binder, source, destination);
  stringBinderReload(binder);
}
QZ_EXPORT void stringBinderReload(RuntimeObject* binder) {
  const Object source(Instance<Binder>(binder)->source.get()), destination(Instance<Binder>(binder)->destination.get());
  const string text = string::Adopt(Ask<stringStorage*>(source.get(), StringProviderClass(), "getString"));
  // A source without this method counts as available. One that answers 0 still has its text passed
  // on, but its destination ends up disabled.
  const bool isAvailable = !interfaceMethodProc(source.get(), DataAvailableProviderClass(), "dataAvailable") ||
                           Ask<uint8_t>(source.get(), DataAvailableProviderClass(), "dataAvailable");
  if (bindTypedText) bindTypedText(destination.get(), source.get());  // first: the one before mustn't get this text
  Ask<void, stringStorage*>(destination.get(), StringInterfaceClass(), "setString", text.storage());
  Enable(destination.get(), isAvailable);
}

QZ_EXPORT void actionBinderBind(RuntimeObject*, RuntimeObject* source, RuntimeObject* destination) {
  Ask<void, RuntimeObject*>(source, ActionSourceClass(), "addActionNotificationReceiver", destination);
}
// Asks the destination and hands it the source, the other way round from actionBinderBind.
QZ_EXPORT void listBinderBind(RuntimeObject*, RuntimeObject* source, RuntimeObject* destination) {
  Ask<void, RuntimeObject*>(destination, ListInterfaceClass(), "BindList", source);
}
}  // namespace qz
