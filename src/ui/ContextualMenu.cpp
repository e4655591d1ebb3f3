/*
 * Pops up menus away from the menu bar and passes on what was chosen. The ways in share LetChoose,
 * which builds the menu from its root item, waits for the user and turns the chosen command back
 * into an item. They differ in what follows: RuntimeMenuItemPopUp first offers the item its own
 * click, ContextualMenuImp tells a listener, and the ContextualMenu control fires Action with the
 * row's text. For a click on a control or window, events first collect the items, going outwards
 * from the clicked object, and a second round outwards offers the choice.
 */
#include "ui/ContextualMenu.h"

#include <utility>

#include "controls/ContainerControl.h"
#include "platform/toolbox/Menus.h"
#include "qzruntime/ui/ContextualMenu.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/alert.h"
#include "ui/ClassLib/CommonRunView.h"
#include "ui/ClassLib/window.h"
#include "ui/MacOSMenu.h"
#include "ui/Menu.h"
#include "ui/menubar.h"

namespace qz {
namespace {
constexpr char kFile[] = "ContextualMenu";

// So that the mouse isn't on an item yet, and a plain click chooses none.
Point BesideMouse() {
  const Point mouse = GetGlobalMouse();
  // A Point takes the vertical first: a mouse at h 100, v 50 gives {50, 102}.
  return {mouse.v, ToCoordinate(mouse.h + 2)};
}

Object LetChoose(RuntimeObject* menu, Point place) {  // null: nothing was chosen
  WindowsAboutToYield();                              // a window that appears later closes the menu
  const auto choice = PopUpMenuSelect(BuildMenu(menu), place);
  return choice ? ItemOfCommand(choice->command) : Object();
}
}  // namespace

// ---- Any menu ----

QZ_EXPORT RuntimeObject* RuntimeMenuItemPopUp(RuntimeObject* menu, int32_t x, int32_t y) {
  if (!menu) return FailedAssertion(kFile, 0, "mnuItem"), nullptr;
  const Object held(menu);
  EnableMenus();
  Object item = LetChoose(menu, {ToCoordinate(y), ToCoordinate(x)});
  // Null has two meanings for the caller: nothing was chosen, or the item's own click has already
  // dealt with it. Otherwise the caller gets the reference and must release it.
  if (!item || RuntimeMenuItemClick(item.get())) return nullptr;
  return item.Detach();
}
QZ_EXPORT RuntimeObject* RuntimeMenuItemPopUpByCursor(RuntimeObject* menu) {
  const Point place = BesideMouse();
  return RuntimeMenuItemPopUp(menu, place.h, place.v);
}

Object CreateRunMenuItem(const string& name, const string& text) {
  auto item = Object::Adopt(CreateInstance(MenuItemClass()));
  if (!item) return item;
  MenuOf(item.get()).name = name;
  SetText(MenuOf(item.get()), text);
  return item;
}

// The item's own click isn't run here. The listener hears of the result before the caller gets it.
Object ContextualMenuImp::ShowContextualMenu(const Point* place) {
  Object item = LetChoose(root.get(), place ? *place : BesideMouse());
  if (listener) item ? listener->ItemChosen(*this, item.get()) : listener->NothingChosen(*this);
  return item;
}

// ---- The control ----

namespace {
struct ContextualMenu {
  RuntimeControl control;
  uint8_t useMacCMM;    // kept for the application: all menus look the same
  RuntimeObject* rows;  // the menu; null: it has none yet
};

RuntimeObject* RowsOf(RuntimeObject* object) {
  // A reference to the field, so that the menu made on first use is stored there. The field owns
  // it, and callers only borrow it.
  RuntimeObject*& rows = Instance<ContextualMenu>(object)->rows;
  if (!rows) rows = CreateInstance(MenuItemClass());
  return rows;
}
}  // namespace

ObjectDefinition* ContextualMenuClass() {
  constexpr uint32_t kReplaced = 0x8000;
  static ObjectDefinition* const definition =
      Define({.name = "ContextualMenu",
              .super = ControlClass(),
              .objectSize = sizeof(ContextualMenu),
              .finalizer = Code<RuntimeContextualMenuDestructor>(),
              .properties = {Field("UseCMM As Boolean", QZ_FIELD(ContextualMenu, useMacCMM), kReplaced),
                             Field("UseMacCMM As Boolean", QZ_FIELD(ContextualMenu, useMacCMM))},
              .methods = {Method<contextualMenuResetContent>("DeleteAllRows()"),
                          Method<contextualMenuAddRow>("AddRow(Text As String)"),
                          Method<contextualMenuAddSeparator>("AddSeparator()"), Method<contextualMenuOpen>("Open()")},
              .events = Events(ContextualMenuHooks)});
  return definition;
}

QZ_EXPORT void RuntimeContextualMenuDestructor(RuntimeObject* menu) { contextualMenuResetContent(menu); }
QZ_EXPORT void contextualMenuResetContent(RuntimeObject* menu) {
  // The field is emptied before the menu is released, so nothing that runs during the release
  // finds the old rows. The next AddRow starts a new menu.
  RuntimeUnlockObject(std::exchange(Instance<ContextualMenu>(menu)->rows, nullptr));
}
QZ_EXPORT void contextualMenuAddRow(RuntimeObject* menu, stringStorage* text) {
  RuntimeMenuItemAppend(RowsOf(menu), CreateRunMenuItem("", string(text)).get());
}
QZ_EXPORT void contextualMenuAddSeparator(RuntimeObject* menu) { contextualMenuAddRow(menu, string("-").storage()); }
QZ_EXPORT void contextualMenuOpen(RuntimeObject* menu) {
  // The rows are held as well as the control: DeleteAllRows may empty the field while the menu is
  // still in use here.
  const Object held(menu), rows(RowsOf(menu));
  const Object row = LetChoose(rows.get(), BesideMouse());
  if (!row) return;
  const string text = MenuOf(row.get()).text;
  ContextualMenuHooks.Action.Fire(menu, text.storage());
}

// ---- What controls and windows want to show for a click ----

namespace {
// What a control lies in, its window last; around a ContainerControl, what it is shown in. Null: nothing, or it closed.
RuntimeObject* Around(RuntimeObject* object) {
  const RuntimeControl* control = AsControl(object);
  // A view that isn't a control may itself be shown by one; the step then leads past that control
  // to its parent or window. A plain window is shown by none and ends the walk.
  if (!control) control = ControlShowing(object);
  if (!control) return nullptr;
  RuntimeControl* parent = ParentOf(*control);
  return parent ? &parent->object : control->window.get();
}

// Asks the object, then what is around it, until ask(object) answers true. False: none did. Controls without a
// rectangle have no such events.
template <class AskControl, class AskWindow>
bool AskOutwards(RuntimeObject* object, AskControl askControl, AskWindow askWindow) {
  // The next object is looked up only after the current one has answered, while that one is still
  // held, so a window closed by its handler ends the walk.
  for (Object asked(object); asked; asked = Object(Around(asked.get()))) {
    RuntimeControl* control = AsControl(asked.get());
    if (control ? ObjectIsa(asked.get(), RectControlClass()) && askControl(*control) : askWindow(asked.get()))
      return true;
  }
  return false;
}
}  // namespace

// True only if a ContextualMenuAction handler took the choice. An item whose own click handled it
// gives false too.
bool DisplayObjectContextualMenu(RuntimeObject* object, int x, int y) {
  const Object held(object);
  EnableMenus();
  if (RuntimeObject* container = ContainerOf(object)) object = container;
  const RuntimeControl* clicked = AsControl(object);
  const Window* window = WindowAround(clicked ? clicked->window.get() : object);
  if (!window) return false;
  // Worked out before any event fires, so the menu appears where the click was even if a handler
  // moves the window.
  const Point place = window->ToGlobal({ToCoordinate(y), ToCoordinate(x)});

  const Object base = CreateRunMenuItem("", "");
  if (!base) return false;
  // The answer isn't used: true merely stops the asking. Handlers that answer false can still have
  // added items, and those further out add to the same base.
  AskOutwards(
      object,
      [&](RuntimeControl& control) {
        // Controls get the place relative to their own corner: x 120 in a control whose left is
        // 100 arrives as 20. Windows get x and y unchanged.
        const Rect bounds = control.pane ? control.pane->Bounds() : control.bounds;
        return ComponentHooks.ConstructContextualMenu.Fire(&control.object, base.get(), x - bounds.left, y - bounds.top)
            .result;
      },
      [&](RuntimeObject* view) { return WindowHooks.ConstructContextualMenu.Fire(view, base.get(), x, y).result; });

  if (BuildMenu(base.get())->items.empty()) return false;
  const auto chosen = Object::Adopt(RuntimeMenuItemPopUp(base.get(), place.h, place.v));
  if (!chosen) return false;
  return AskOutwards(
      object,
      [&](RuntimeControl& control) {
        return ComponentHooks.ContextualMenuAction.Fire(&control.object, chosen.get()).result;
      },
      [&](RuntimeObject* view) { return WindowHooks.ContextualMenuAction.Fire(view, chosen.get()).result; });
}
}  // namespace qz
