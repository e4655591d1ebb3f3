#include "ui/TrayItem.h"

#include "qzruntime/ui/TrayItem.h"
#include "runtime/ObjectModel/Event.h"

namespace qz {
namespace {
struct TrayItem {
  RuntimeObject object;
  RuntimeObject* icon;
  stringStorage* helpTag;
};

struct TrayItemEvents {
  Event<void(int32_t)> Action{"Action(cause As Integer)"};
};
TrayItemEvents TrayItemHooks;
}  // namespace

ObjectDefinition* TrayItemClass() {
  static ObjectDefinition* const definition =
      Define({.name = "TrayItem",
              .objectSize = sizeof(TrayItem),
              .initializer = Code<TrayItemInitializer>(),
              .finalizer = Code<TrayItemFinalizer>(),
              .properties = {Field<TrayItemSetPicture>("Icon As Picture", QZ_FIELD(TrayItem, icon)),
                             Field<TrayItemSetHelpTag>("HelpTag As String", QZ_FIELD(TrayItem, helpTag))},
              .events = Events(TrayItemHooks),
              .entryPoints = {Code<KillAllTrayItems>(), Code<FindTrayItemByID>(), Code<FireTrayItemActionEvent>()}});
  return definition;
}

QZ_EXPORT void AddTrayItem(RuntimeObject*, RuntimeObject*) {}
QZ_EXPORT void RemoveTrayItem(RuntimeObject*, RuntimeObject*) {}
QZ_EXPORT void KillAllTrayItems() {}
QZ_EXPORT RuntimeObject* FindTrayItemByID(int32_t) { return nullptr; }
QZ_EXPORT void FireTrayItemActionEvent(RuntimeObject* item, int32_t cause) { TrayItemHooks.Action.Fire(item, cause); }

QZ_EXPORT void TrayItemSetPicture(RuntimeObject* item, intptr_t, RuntimeObject* icon) {
  objSetter(item, offsetof(TrayItem, icon), icon);
}
QZ_EXPORT void TrayItemSetHelpTag(RuntimeObject* item, intptr_t, stringStorage* text) {
  stringSetter(item, offsetof(TrayItem, helpTag), text);
}
QZ_EXPORT void TrayItemInitializer(RuntimeObject*) {}  // all fields begin as 0
QZ_EXPORT void TrayItemFinalizer(RuntimeObject* item) {
  TrayItemSetPicture(item, 0, nullptr);
  TrayItemSetHelpTag(item, 0, nullptr);
}
}  // namespace qz
