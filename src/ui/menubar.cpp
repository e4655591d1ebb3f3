#include "ui/menubar.h"

#include <algorithm>
#include <utility>

#include "graphics/runPicture.h"
#include "platform/toolbox/QuickDrawText.h"
#include "qzruntime/ui/application.h"
#include "qzruntime/ui/menubar.h"
#include "runtime/ObjectModel/ExceptionClasses.h"
#include "runtime/alert.h"
#include "strings/comparison.h"
#include "ui/MacOSMenu.h"
#include "ui/Menu.h"
#include "ui/application.h"

namespace qz {
namespace {
constexpr char kFile[] = "Menu";

struct MenuItem {
  RuntimeObject object;
  Menu* menu;  // owned
};

struct SpecialItemEvents {
  Event<uint8_t()> Action{"Action() As Boolean"};
};
SpecialItemEvents quitHooks, preferencesHooks;
}  // namespace

Menu& MenuOf(RuntimeObject* item) { return *Instance<MenuItem>(item)->menu; }

// ---- The classes ----

ObjectDefinition* MenuItemClass() {
  constexpr uint32_t kReplaced = 0x8000;
  static ObjectDefinition* const definition = Define(
      {.name = "MenuItem",
       .objectSize = sizeof(MenuItem),
       .initializer = Code<MenuItemInitializer>(),
       .finalizer = Code<MenuItemFinalizer>(),
       .properties =
           {Property<RuntimeMenuItemNameGetter, RuntimeMenuItemNameSetter>("Name As String"),
            Property<RuntimeMenuItemIndexGetter, RuntimeMenuItemIndexSetter>("Index As Integer"),
            Property<RuntimeMenuItemTagGetter, RuntimeMenuItemTagSetter>("Tag As Variant"),
            Property<RuntimeMenuItemBalloonHelpGetter, RuntimeMenuItemBalloonHelpSetter>("BalloonHelp As String"),
            Property<RuntimeMenuItemDisabledHelpGetter, RuntimeMenuItemDisabledHelpSetter>(
                "DisabledBalloonHelp As String"),
            Property<RuntimeMenuItemTextGetter, RuntimeMenuItemTextSetter>("Text As String"),
            Property<RuntimeMenuItemCheckedGetter, RuntimeMenuItemCheckedSetter>("Checked As Boolean"),
            Property<RuntimeMenuItemEnabledGetter, RuntimeMenuItemEnabledSetter>("Enabled As Boolean"),
            Property<RuntimeMenuItemVisibleGetter, RuntimeMenuItemVisibleSetter>("Visible As Boolean"),
            Property<RuntimeMenuItemCommandKeyGetter, RuntimeMenuItemCommandKeySetter>("CommandKey As String", 0,
                                                                                       kReplaced),
            Property<RuntimeMenuItemCommandKeyGetter, RuntimeMenuItemCommandKeySetter>("KeyboardShortcut As String"),
            Property<RuntimeMenuItemBoldGetter, RuntimeMenuItemBoldSetter>("_Bold As Boolean"),
            Property<RuntimeMenuItemItalicsGetter, RuntimeMenuItemItalicsSetter>("_Italic As Boolean"),
            Property<RuntimeMenuItemUnderlineGetter, RuntimeMenuItemUnderlineSetter>("_Underline As Boolean"),
            Property<RuntimeMenuItemAutoEnableGetter, RuntimeMenuItemAutoEnableSetter>("AutoEnable As Boolean"),
            Property<RuntimeMenuItemEnabledIconGetter, RuntimeMenuItemEnabledIconSetter>("Icon As Picture")},
       .methods = {Method<RuntimeMenuItemDefaultConstructor>("MenuItem()"),
                   Method<MenuItemConstructor>("MenuItem(Text As String, Tag As Variant)"),
                   Method<RuntimeEnableMenu>("Enable()"), Method<RuntimeCloseMenuItem>("Close()"),
                   Method<RuntimeMenuItemItem>("Item(index As Integer) As MenuItem"),
                   Method<RuntimeMenuItemCount>("Count() As Integer"),
                   Method<RuntimeMenuItemChild>("Child(name As String) As MenuItem"),
                   Method<RuntimeMenuItemAppend>("Append(item As MenuItem)"),
                   Method<RuntimeMenuItemInsert>("Insert(index As Integer, item As MenuItem)"),
                   Method<RuntimeMenuItemRemoveIndex>("Remove(index As Integer)"),
                   Method<RuntimeMenuItemRemoveItem>("Remove(item As MenuItem)"),
                   Method<RuntimeMenuItemRemoveByName>("Remove(name As String)"),
                   Method<RuntimeMenuItemLookup>("_Lookup(name As String) As MenuItem"),
                   Method<RuntimeMenuItemLookupArray>("_Lookup(name As String, index As Integer) As MenuItem"),
                   Method<RuntimeMenuItemPopUpByCursor>("PopUp() As MenuItem"),
                   Method<RuntimeMenuItemPopUp>("PopUp(GlobalMouseX As Integer, GlobalMouseY As Integer) As MenuItem"),
                   Method<RuntimeMenuItemSwap>("_Swap(name As String, swapWith As MenuItem)")},
       .events = Events(MenuItemHooks)});
  return definition;
}

ObjectDefinition* MenuBarClass() {
  static ObjectDefinition* const definition =
      Define({.name = "MenuBar",
              .super = MenuItemClass(),
              .methods = {Method<MenuBarInstallClone>("_InstallClone(installThis As MenuItem)")},
              .entryPoints = {Code<MenuBarInitializer>()}});
  return definition;
}
ObjectDefinition* MenuBarInstallerInterface() {
  static ObjectDefinition* const definition =
      Define({.name = "_MenuBarInstaller", .isAnInterface = true, .methods = {Method("_Install(owner As MenuBar)")}});
  return definition;
}

ObjectDefinition* QuitMenuItemClass() {
  static ObjectDefinition* const definition = Define({.name = "QuitMenuItem",
                                                      .super = MenuItemClass(),
                                                      .events = Events(quitHooks),
                                                      .handlers = {Handler<QuitMenuAction>(MenuItemHooks.Action)}});
  return definition;
}
ObjectDefinition* PrefsMenuItemClass() {
  static ObjectDefinition* const definition = Define({.name = "PrefsMenuItem",
                                                      .super = MenuItemClass(),
                                                      .events = Events(preferencesHooks),
                                                      .handlers = {Handler<PrefsMenuAction>(MenuItemHooks.Action)}});
  return definition;
}
ObjectDefinition* AppleMenuItemClass() {
  static ObjectDefinition* const definition = Define({.name = "AppleMenuItem", .super = MenuItemClass()});
  return definition;
}

QZ_EXPORT uint8_t QuitMenuAction(RuntimeObject* item) {
  const auto own = quitHooks.Action.Fire(item);
  if (!own.result && !own.raised) ApplicationQuit(gApplicationObject, 1);
  return 1;
}
QZ_EXPORT uint8_t PrefsMenuAction(RuntimeObject* item) {
  preferencesHooks.Action.Fire(item);
  return 1;
}

QZ_EXPORT void MenuBarInitializer(RuntimeObject*) {}  // a menu item is all that it is
QZ_EXPORT void MenuItemInitializer(RuntimeObject* item) { Instance<MenuItem>(item)->menu = new Menu(item); }
QZ_EXPORT void MenuItemFinalizer(RuntimeObject* item) { delete std::exchange(Instance<MenuItem>(item)->menu, nullptr); }
QZ_EXPORT void RuntimeMenuItemDefaultConstructor(RuntimeObject*) {}
QZ_EXPORT void MenuItemConstructor(RuntimeObject* item, stringStorage* text, RuntimeObject* tag) {
  RuntimeMenuItemTextSetter(item, 0, text);
  RuntimeMenuItemTagSetter(item, 0, tag);
}

// ---- Properties ----

namespace {
// What the user sees of a menu has to follow.
template <class Value>
void Change(Value& value, std::type_identity_t<Value> to) {
  std::swap(value, to);  // the old one goes last
  SetMenuBarDirty();
}
uint8_t HasFace(RuntimeObject* item, uint8_t bit) { return (MenuOf(item).shown.face & bit) != 0; }
void ChangeFace(RuntimeObject* item, uint8_t bit, bool on) {
  uint8_t& face = MenuOf(item).shown.face;
  Change(face, static_cast<uint8_t>(on ? face | bit : face & ~bit));
}
}  // namespace

#define QZ_GETTER(type, name, expression)              \
  QZ_EXPORT type name(RuntimeObject* item, intptr_t) { \
    if (!item) return RaiseNilObject();                \
    return expression;                                 \
  }
#define QZ_SETTER(type, name, statement)                           \
  QZ_EXPORT void name(RuntimeObject* item, intptr_t, type value) { \
    if (!item) return void(RaiseNilObject());                      \
    statement;                                                     \
  }
QZ_GETTER(stringStorage*, RuntimeMenuItemNameGetter, MenuOf(item).name.ExtractStringStorage())
QZ_SETTER(stringStorage*, RuntimeMenuItemNameSetter, MenuOf(item).name = string(value))
QZ_GETTER(int32_t, RuntimeMenuItemIndexGetter, MenuOf(item).index)
QZ_SETTER(int32_t, RuntimeMenuItemIndexSetter, MenuOf(item).index = value)
QZ_GETTER(RuntimeObject*, RuntimeMenuItemTagGetter, RuntimeLockObject(MenuOf(item).tag.get()))
QZ_SETTER(RuntimeObject*, RuntimeMenuItemTagSetter, MenuOf(item).tag = Object(value))
QZ_GETTER(stringStorage*, RuntimeMenuItemBalloonHelpGetter, MenuOf(item).help.ExtractStringStorage())
QZ_SETTER(stringStorage*, RuntimeMenuItemBalloonHelpSetter, MenuOf(item).help = string(value))
QZ_GETTER(stringStorage*, RuntimeMenuItemDisabledHelpGetter, MenuOf(item).disabledHelp.ExtractStringStorage())
QZ_SETTER(stringStorage*, RuntimeMenuItemDisabledHelpSetter, MenuOf(item).disabledHelp = string(value))
QZ_GETTER(stringStorage*, RuntimeMenuItemTextGetter, MenuOf(item).text.ExtractStringStorage())
QZ_SETTER(stringStorage*, RuntimeMenuItemTextSetter, SetText(MenuOf(item), string(value)))
QZ_GETTER(uint8_t, RuntimeMenuItemCheckedGetter, MenuOf(item).shown.checked)
QZ_SETTER(uint8_t, RuntimeMenuItemCheckedSetter, Change(MenuOf(item).shown.checked, value != 0))
QZ_GETTER(uint8_t, RuntimeMenuItemEnabledGetter, MenuOf(item).shown.enabled)
QZ_SETTER(uint8_t, RuntimeMenuItemEnabledSetter, Enable(item, value != 0))
QZ_GETTER(uint8_t, RuntimeMenuItemVisibleGetter, MenuOf(item).visible)
QZ_SETTER(uint8_t, RuntimeMenuItemVisibleSetter, Change(MenuOf(item).visible, value != 0))
QZ_GETTER(stringStorage*, RuntimeMenuItemCommandKeyGetter, MenuOf(item).commandKey.ExtractStringStorage())
QZ_SETTER(stringStorage*, RuntimeMenuItemCommandKeySetter, SetCommandKey(MenuOf(item), string(value)))
QZ_GETTER(uint8_t, RuntimeMenuItemBoldGetter, HasFace(item, kBold))
QZ_SETTER(uint8_t, RuntimeMenuItemBoldSetter, ChangeFace(item, kBold, value))
QZ_GETTER(uint8_t, RuntimeMenuItemItalicsGetter, HasFace(item, kItalic))
QZ_SETTER(uint8_t, RuntimeMenuItemItalicsSetter, ChangeFace(item, kItalic, value))
QZ_GETTER(uint8_t, RuntimeMenuItemUnderlineGetter, HasFace(item, kUnderline))
QZ_SETTER(uint8_t, RuntimeMenuItemUnderlineSetter, ChangeFace(item, kUnderline, value))
QZ_GETTER(uint8_t, RuntimeMenuItemAutoEnableGetter, MenuOf(item).autoEnable)
QZ_SETTER(uint8_t, RuntimeMenuItemAutoEnableSetter, MenuOf(item).autoEnable = value)
QZ_GETTER(RuntimeObject*, RuntimeMenuItemEnabledIconGetter, RuntimeLockObject(MenuOf(item).icon.get()))
QZ_SETTER(RuntimeObject*, RuntimeMenuItemEnabledIconSetter, Change(MenuOf(item).icon, Object(value)))
QZ_GETTER(RuntimeObject*, RuntimeMenuItemDisabledIconGetter, RuntimeLockObject(MenuOf(item).disabledIcon.get()))
QZ_SETTER(RuntimeObject*, RuntimeMenuItemDisabledIconSetter, MenuOf(item).disabledIcon = Object(value))
#undef QZ_GETTER
#undef QZ_SETTER

// ---- Methods ----

QZ_EXPORT void RuntimeEnableMenu(RuntimeObject* item) { RuntimeMenuItemEnabledSetter(item, 0, 1); }

QZ_EXPORT void RuntimeCloseMenuItem(RuntimeObject* item) {
  const auto menuBar = Object::Adopt(CurrentMenuBar());
  if (!menuBar) return;
  const Object held(item);
  RemoveChild(MenuOf(menuBar.get()), item);
  WalkBroad(menuBar.get(), [&](RuntimeObject* menu) {
    RemoveChild(MenuOf(menu), item);
    return true;
  });
}

QZ_EXPORT RuntimeObject* RuntimeMenuItemItem(RuntimeObject* menu, int32_t index) {
  const std::vector<Object>& items = MenuOf(menu).children;
  if (index < 0 || static_cast<size_t>(index) >= items.size()) return RaiseOutOfBounds();
  return RuntimeLockObject(items[static_cast<size_t>(index)].get());
}
QZ_EXPORT int32_t RuntimeMenuItemCount(RuntimeObject* menu) {
  return static_cast<int32_t>(MenuOf(menu).children.size());
}
QZ_EXPORT RuntimeObject* RuntimeMenuItemChild(RuntimeObject* menu, stringStorage* name) {
  return ChildNamed(MenuOf(menu), string(name)).Detach();
}

QZ_EXPORT void RuntimeMenuItemAppend(RuntimeObject* menu, RuntimeObject* item) {
  if (item) InsertChild(MenuOf(menu), MenuOf(menu).children.size(), item);
}
QZ_EXPORT void RuntimeMenuItemInsert(RuntimeObject* menu, int32_t index, RuntimeObject* item) {
  if (index < 0 || static_cast<size_t>(index) > MenuOf(menu).children.size()) return void(RaiseOutOfBounds());
  if (item) InsertChild(MenuOf(menu), static_cast<size_t>(index), item);
}
QZ_EXPORT void RuntimeMenuItemRemoveIndex(RuntimeObject* menu, int32_t index) {
  if (index < 0 || static_cast<size_t>(index) >= MenuOf(menu).children.size()) return void(RaiseOutOfBounds());
  RemoveChild(MenuOf(menu), static_cast<size_t>(index));
}
QZ_EXPORT void RuntimeMenuItemRemoveItem(RuntimeObject* menu, RuntimeObject* item) { RemoveChild(MenuOf(menu), item); }
QZ_EXPORT void RuntimeMenuItemRemoveByName(RuntimeObject* menu, stringStorage* name) {
  RemoveChild(MenuOf(menu), ChildNamed(MenuOf(menu), string(name)).get());
}

QZ_EXPORT RuntimeObject* RuntimeMenuItemLookup(RuntimeObject* menu, stringStorage* name) {
  return RuntimeMenuItemLookupArray(menu, name, kNoIndex);
}
QZ_EXPORT RuntimeObject* RuntimeMenuItemLookupArray(RuntimeObject* menu, stringStorage* name, int32_t index) {
  const string wanted(name);
  if (!menu || wanted.empty()) return nullptr;
  Object found;
  WalkDeep({Object(menu)}, [&](RuntimeObject* item) {
    const Menu& each = MenuOf(item);
    if (each.index == index && CompareNames(each.name, wanted) == 0) found = Object(item);
    return !found;
  });
  return found.Detach();
}
Object MenuItemLookupByClass(RuntimeObject* menu, ObjectDefinition* itsClass) {
  Object found;
  if (!menu || !itsClass) return found;
  WalkDeep({Object(menu)}, [&](RuntimeObject* item) {
    if (ObjectIsa(item, itsClass)) found = Object(item);
    return !found;
  });
  return found;
}

QZ_EXPORT void RuntimeMenuItemSwap(RuntimeObject* menu, stringStorage* name, RuntimeObject* swapWith) {
  if (!swapWith) return FailedAssertion(kFile, 0, "kid");
  std::vector<Object>& items = MenuOf(menu).children;
  const Object old = ChildNamed(MenuOf(menu), string(name));
  const auto place = std::ranges::find(items, old.get(), &Object::get);
  if (place != items.end()) Change(*place, Object(swapWith));
}

QZ_EXPORT void MenuBarInstallClone(RuntimeObject* menuBar, RuntimeObject* installThis) {
  if (!installThis) return;
  Menu& clone = MenuOf(installThis);
  auto install = [&](RuntimeObject* item) {  // false: done
    Menu& menu = MenuOf(item);
    const auto isElement = [&](const Object& each) { return CompareNames(MenuOf(each.get()).name, clone.name) == 0; };
    const auto first = std::ranges::find_if(menu.children, isElement);
    if (first == menu.children.end()) return true;
    const auto end = std::find_if_not(first, menu.children.end(), isElement);
    clone.index = 0;
    for (auto each = first; each != end; ++each) clone.index = std::max(clone.index, MenuOf(each->get()).index + 1);
    InsertChild(menu, static_cast<size_t>(end - menu.children.begin()), installThis);
    return false;
  };
  if (install(menuBar)) WalkBroad(menuBar, install);
}

QZ_EXPORT RuntimeObject* RuntimeMenuReference(stringStorage* name) {
  auto menuBar = Object::Adopt(CurrentMenuBar());
  return menuBar ? RuntimeMenuItemLookup(menuBar.get(), name) : nullptr;
}
QZ_EXPORT RuntimeObject* RuntimeMenuArrayReference() {
  FailedAssertion("RuntimeMain", 2762, "0");  // by which support knows it
  return nullptr;
}
QZ_EXPORT RuntimeObject* RuntimeCloneMenu() {
  FailedAssertion("RuntimeMain", 2768, "0");
  return nullptr;
}
}  // namespace qz
