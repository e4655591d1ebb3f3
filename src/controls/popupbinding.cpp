// How a pop-up menu is bound to other objects.
#include <utility>

#include "controls/RuntimePopupMenu.h"
#include "controls/datasource.h"
#include "qzruntime/controls/RuntimePopupMenu.h"
#include "qzruntime/values/VariantBoxes.h"
#include "qzruntime/values/VariantConversions.h"

namespace qz {
namespace {
PopupMenuControl* Menu(RuntimeObject* object) { return Instance<PopupMenuControl>(object); }

struct PopupRowTag {
  RuntimeObject object;
  WeakReference menu;
  DataNotifierHandler receivers;
};
PopupRowTag* Provider(RuntimeObject* object) { return Instance<PopupRowTag>(object); }
}  // namespace

// ---- To a DataControl ----

QZ_DATA_ACCESSORS(Popup, PopupMenuControl, ComboBox)

const DataAwareControl PopupMenuControl::dataAware{
    .dataField = offsetof(PopupMenuControl, dataField),
    .show =
        [](RuntimeObject* menu, const string& value) {
          ComboBox* widget = PaneOf<ComboBox>(menu);
          if (!widget) return;  // a handler has closed it
          auto textOf = [&](int32_t row) { return widget->GetPopupItem(row); };
          widget->ShowValue(FindShownRow(value, widget->GetCount(), textOf), value);
        },
    .read =
        [](RuntimeObject* menu) {
          const ComboBox* widget = PaneOf<ComboBox>(menu);
          if (!widget) return std::optional<string>();
          return widget->TakesText() ? widget->GetText() : TextChosen(widget->GetText());  // who can type can clear it
        },
    .setWritable = EnableBoundControl};

// ---- To any object ----

QZ_EXPORT void popupAddDNR(RuntimeObject* menu, RuntimeObject* receiver) { Menu(menu)->receivers.AddHandler(receiver); }
QZ_EXPORT void popupRemoveDNR(RuntimeObject* menu, RuntimeObject* receiver) {
  Menu(menu)->receivers.RemoveHandler(receiver);
}
QZ_EXPORT uint8_t popupDataAvailable(RuntimeObject* menu) { return RuntimeComboBoxSelectionGetter(menu, 0) >= 0; }

QZ_EXPORT void popupBindList(RuntimeObject* menu, RuntimeObject* provider) {
  const Object held(menu), before = Object::Adopt(std::exchange(Menu(menu)->boundList, RuntimeLockObject(provider)));
  RuntimeComboBoxEmpty(menu);
  const auto count = Ask<int32_t>(provider, ListDataProviderClass(), "GetCount");
  for (int32_t number = 1; number <= count && Menu(menu)->boundList == provider; ++number) {
    const Object row = Object::Adopt(Ask<RuntimeObject*, int32_t>(provider, ListDataProviderClass(), "GetRow", number));
    auto field = [&](int32_t which) {
      return string::Adopt(Ask<stringStorage*, int32_t>(row.get(), TupleInterfaceClass(), "getIndString", which));
    };
    if (!interfaceMethodProc(row.get(), TupleInterfaceClass(), "getIndString")) continue;
    const int32_t fields = interfaceMethodProc(row.get(), TupleInterfaceClass(), "FieldCount")
                               ? Ask<int32_t>(row.get(), TupleInterfaceClass(), "FieldCount")
                               : 1;
    if (fields < 1) continue;
    const string text = field(1), tag = fields > 1 ? field(2) : string();
    const int32_t place = RuntimeComboBoxCountGetter(menu, 0);
    RuntimeComboBoxAddRow(menu, text.storage());
    if (fields > 1) setPopupRowTag(menu, place, Object::Adopt(StringToVariant(tag.storage())).get());
  }
}

// ---- The chosen row's tag ----

ObjectDefinition* PopupRowTagClass() {
  static ObjectDefinition* const definition = Define(
      {.name = "sys$popupRowTag",
       .objectSize = sizeof(PopupRowTag),
       .finalizer = Code<popupRowTagDestructor>(),
       .methods = {Method<popupRowTagGetString>("getString() As String"),
                   Method<popupRowTagAddDNR>("addDataNotificationReceiver(receiver As dataNotificationReceiver)"),
                   Method<popupRowTagRemoveDNR>("removeDataNotificationReceiver(receiver As dataNotificationReceiver)"),
                   Method<popupRowTagDataAvailable>("dataAvailable() As Boolean"),
                   Method<popupRowTagDataChanged>("dataChanged()")},
       .interfaces = {StringProviderClass(), DataNotifierClass(), DataAvailableProviderClass(),
                      DataNotificationReceiverClass()}});
  return definition;
}

QZ_EXPORT RuntimeObject* popupGetBoundPart(RuntimeObject* menu, stringStorage* name) {
  if (string(name).Compare("RowTagProvider") != 0) return nullptr;
  Object provider = Object::Adopt(CreateInstance(PopupRowTagClass()));
  if (!provider) return nullptr;
  Provider(provider.get())->menu = WeakReference(menu);
  popupAddDNR(menu, provider.get());  // which keeps it as long as the menu lives
  return provider.Detach();
}

QZ_EXPORT void popupRowTagDestructor(RuntimeObject* provider) {
  Provider(provider)->receivers.Clear();
  Provider(provider)->menu = {};
}

QZ_EXPORT stringStorage* popupRowTagGetString(RuntimeObject* provider) {
  const Object menu(Provider(provider)->menu.get());
  const int32_t row = menu ? RuntimeComboBoxSelectionGetter(menu.get(), 0) : -1;
  const Object tag = row < 0 ? Object() : Object::Adopt(getPopupRowTag(menu.get(), row));
  return tag ? VariantToString(tag.get()) : nullptr;
}
QZ_EXPORT uint8_t popupRowTagDataAvailable(RuntimeObject* provider) {
  const Object menu(Provider(provider)->menu.get());
  return menu && popupDataAvailable(menu.get());
}
QZ_EXPORT void popupRowTagAddDNR(RuntimeObject* provider, RuntimeObject* receiver) {
  Provider(provider)->receivers.AddHandler(receiver);
}
QZ_EXPORT void popupRowTagRemoveDNR(RuntimeObject* provider, RuntimeObject* receiver) {
  Provider(provider)->receivers.RemoveHandler(receiver);
}
QZ_EXPORT void popupRowTagDataChanged(RuntimeObject* provider) { Provider(provider)->receivers.DataChanged(); }
}  // namespace qz
