/*
 * Lets a window-like container lie inside another window, shown there by a canvas control made for
 * it. That control waits in the container's view until embedding hands it to the host; from then
 * on the host holds the control and the control holds the container. Embedding finds the place,
 * makes the pane, sizes it and then opens the container, in that order, because the program's
 * handlers run at the end. Events that the control receives are fired again as the container's,
 * and the container's properties are read from and written to the control. When the two part, the
 * container's view takes back position and visibility.
 */
#include "controls/ContainerControl.h"

#include <utility>

#include "controls/RuntimePagePanel.h"
#include "graphics/Graphics.h"
#include "qzruntime/controls/Canvas.h"
#include "qzruntime/controls/ContainerControl.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/runtime/accessors.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "runtime/ObjectModel/ExceptionClasses.h"
#include "runtime/alert.h"
#include "ui/ClassLib/CommonRunView.h"
#include "ui/MacOSMenu.h"

namespace qz {
namespace {
constexpr char kFile[] = "Common/CommonRunView";

struct EmbeddedWindowControl {
  // Must stay the first member: the pass-through properties add offsets within RuntimeControl and
  // CanvasControl to the address of the whole object.
  CanvasControl canvas;
  // Weak, because the container owns the control through its view's unplaced until it is embedded.
  // A counted reference here would close a circle that keeps both alive.
  WeakReference container;
  RuntimeObject* held;           // the same, counted, once it is embedded
  stringStorage* initialParent;  // the name of a control of the host
  // hasOpened is set once, by OpenContainer(), and until then the pane fires neither Moved nor the
  // two size events. isBeingSized means that a Resized is still owed when the user lets go of the
  // window's edge.
  uint8_t hasOpened, isBeingSized;
  uint8_t isDropped;  // its container goes its own way
};
EmbeddedWindowControl* Embedded(RuntimeObject* control) { return Instance<EmbeddedWindowControl>(control); }

// The control of a container. Null: it has none any more.
RuntimeObject* ControlOf(RuntimeObject* container) {
  RuntimeControl* control = container ? ControlShowing(container) : nullptr;
  return control ? &control->object : nullptr;
}

// What lies in it moves with it, and is drawn on its colour.
class ContainerPane final : public RuntimeCanvas {
 public:
  using RuntimeCanvas::RuntimeCanvas;

  void Redraw(Graphics& graphics) override {
    if (const auto color = BackColor()) {
      graphics.RGBForeColor(*color);
      graphics.FillRect(Bounds());
    }
    RuntimeCanvas::Redraw(graphics);
  }
  // The control has a Paint handler in any case, ewcPaint(), so asking the control would tell
  // nothing about the program. The container's own handler decides.
  bool IsPaintedByProgram() const override { return WindowHooks.Paint.HandlerOf(Container()); }
  // Sets the background colour as well, so that erasing on this surface gives the container's
  // colour and not the one the base has left.
  void EstablishDrawingSurface() override {
    RuntimeCanvas::EstablishDrawingSurface();
    if (const auto color = BackColor()) RGBBackColor(*color);
  }

  // Fires Moved when the left or top edge differs; a new width alone doesn't count. The old bounds
  // are copied first because the base call replaces them. HasOpened() is asked after that call, so
  // a pane that began to close meanwhile fires nothing.
  void MovePane(const Rect& bounds) override {
    const Rect before = Bounds();
    const Hold hold(std::vector<SubPane*>{this});
    RuntimeCanvas::MovePane(bounds);
    const bool hasMoved = before.left != bounds.left || before.top != bounds.top;
    if (hasMoved && HasOpened()) WindowHooks.Moved.Fire(Container());
  }
  // Compares the size before and after the base call, not with the bounds asked for. Going from
  // 200 by 100 to 200 by 100 at another place ends early, without an event.
  void ResizePane(const Rect& bounds) override {
    const int width = Width(), height = Height();
    const Hold hold(std::vector<SubPane*>{this});
    RuntimeCanvas::ResizePane(bounds);
    if ((width == Width() && height == Height()) || !HasOpened()) return;
    const bool isBeingSized = GetWindow() && GetWindow()->IsBeingSized();
    // Noted before the event fires. During sizing by the user each step fires Resizing and leaves
    // the flag set, for EndContainerSizing() to follow with one Resized. Any other change of size
    // fires Resized at once and clears the flag, so that no second one comes later.
    Embedded(Control())->isBeingSized = isBeingSized;
    (isBeingSized ? WindowHooks.Resizing : WindowHooks.Resized).Fire(Container());
  }

  // From the focus outwards, as keys do.
  bool HandleRuntimeMenuCommand(RuntimeObject* item) override {
    const Hold hold(this);
    // A container without a focus of its own isn't offered the item here; it goes straight to the
    // base.
    if (Container() && !SharesKeyboard(Control()) && OfferToViews(item, Container())) return true;
    // A handler may have closed the pane without taking the item. The base must not run on such a
    // pane, so the answer is then false.
    return !hold.IsClosing() && RuntimeCanvas::HandleRuntimeMenuCommand(item);
  }

 private:
  // Null when the control or its container has gone. BackColor() then answers no colour, and
  // HasOpened() false.
  RuntimeObject* Container() const { return Control() ? ContainerOf(Control()) : nullptr; }
  std::optional<RGBColor> BackColor() const {
    const RuntimeView* view = Container() ? View(Container()) : nullptr;
    return view && view->hasBackColor ? std::optional(ToRGBColor(view->backColor)) : std::nullopt;
  }
  // The order matters: Container() is null when there is no control, so Embedded() is reached with
  // a real one.
  bool HasOpened() const { return !IsClosing() && Container() && Embedded(Control())->hasOpened; }
};
}  // namespace

namespace {
using Flag = declaration::OfProperty<eWindowBoolPassThroughGetter, eWindowBoolPassThroughSetter>;
// The accessors are shared by all flags, and the field's offset reaches them as their extra
// argument. The field must be a uint8_t. Setting it stores the value and does no more; a flag
// whose change has to act at once needs a setter of its own, as Enabled has.
ObjectInstanceTemplate ControlsFlag(Flag declaration, size_t field) {
  return Property<eWindowBoolPassThroughGetter, eWindowBoolPassThroughSetter>(declaration,
                                                                              static_cast<intptr_t>(field));
}

// Private and protected together, for members that are declared here to be withheld: properties of
// windows without an accessor, and methods such as Show().
constexpr uint32_t kHidden = kPrivate | kProtected;
ObjectInstanceTemplate OnlyWindows(declaration::OfProperty<nullptr, nullptr> declaration) {  // it has none
  return Property<nullptr>(declaration, 0, kHidden);
}
}  // namespace

// Defined at the first call and kept for the whole run. Some properties mix both ways:
// TabPanelIndex is read straight from the field but written through the control's own setter, and
// so are AutoDeactivate and HelpTag.
ObjectDefinition* ContainerControlClass() {
  static ObjectDefinition* const definition = Define(
      {.name = "ContainerControl",
       .super = WindowBaseClass(),
       .properties = {Property<nullptr, eWindowInitialParentSetter>("InitialParent As String"),
                      Property<eWindowIntPassThroughGetter, eWindowTabPanelIndexSetter>(
                          "TabPanelIndex As Integer", offsetof(RuntimeControl, tabPanelIndex)),
                      Property<eWindowParentGetter, eWindowParentSetter>("Parent As RectControl"),
                      Property<eWindowContainingWindowGettter>("Window As Window"),
                      Property<eWindowControlGetter>("_Control As RectControl"),
                      ControlsFlag("LockLeft As Boolean", offsetof(RuntimeControl, lockLeft)),
                      ControlsFlag("LockTop As Boolean", offsetof(RuntimeControl, lockTop)),
                      ControlsFlag("LockRight As Boolean", offsetof(RuntimeControl, lockRight)),
                      ControlsFlag("LockBottom As Boolean", offsetof(RuntimeControl, lockBottom)),
                      Property<eWindowEnabledGetter, eWindowEnabledSetter>("Enabled As Boolean"),
                      Property<eWindowBoolPassThroughGetter, eWindowAutoDeactivateSetter>(
                          "AutoDeactivate As Boolean", offsetof(RuntimeControl, autoDeactivate)),
                      ControlsFlag("AcceptFocus As Boolean", offsetof(CanvasControl, acceptFocus)),
                      ControlsFlag("AcceptTabs As Boolean", offsetof(CanvasControl, acceptTabs)),
                      ControlsFlag("UseFocusRing As Boolean", offsetof(CanvasControl, useFocusRing)),
                      Property<eWindowStringPassThroughGetter, eWindowHelpTagSetter>("HelpTag As String",
                                                                                     offsetof(RuntimeControl, helpTag)),
                      Property<eWindowStringPassThroughGetter, eWindowDisabledBalloonHelpSetter>(
                          "DisabledBalloonHelp As String", offsetof(RuntimeControl, disabledBalloonHelp)),
                      ControlsFlag("EraseBackground As Boolean", offsetof(CanvasControl, eraseBackground)),
                      OnlyWindows("Placement As Integer"),
                      OnlyWindows("Title As String"),
                      OnlyWindows("FullScreen As Boolean"),
                      OnlyWindows("MenuBarVisible As Boolean"),
                      OnlyWindows("CloseBox As Boolean"),
                      OnlyWindows("CloseButton As Boolean"),
                      OnlyWindows("GrowIcon As Boolean"),
                      OnlyWindows("Resizeable As Boolean"),
                      OnlyWindows("ZoomIcon As Boolean"),
                      OnlyWindows("MaximizeButton As Boolean"),
                      OnlyWindows("MinimizeButton As Boolean"),
                      OnlyWindows("Frame As Integer"),
                      OnlyWindows("Composite As Boolean"),
                      OnlyWindows("LiveResize As Boolean"),
                      OnlyWindows("MacProcId As Integer"),
                      OnlyWindows("FloaterProcess As String"),
                      OnlyWindows("MacWindowPtr As Integer"),
                      OnlyWindows("WinHWND As Integer"),
                      OnlyWindows("DockItem As DockItem"),
                      OnlyWindows("MenuBar As MenuBar")},
       .methods =
           {Method<EmbedWithin>("EmbedWithin(containingWindow As Window, left As Integer = 0, top As Integer = 0, "
                                "width As Integer = -1, height As Integer = -1)"),
            Method<EmbedWithinControl>("EmbedWithin(containingControl As RectControl, left As Integer = 0, "
                                       "top As Integer = 0, width As Integer = -1, height As Integer = -1)"),
            Method<EmbedWithinPanel>("EmbedWithinPanel(containingPanel As PagePanel, page As Integer, "
                                     "left As Integer = 0, top As Integer = 0, width As Integer = -1, "
                                     "height As Integer = -1)"),
            Method<RuntimeShowWindow>("Show()", kHidden),
            Method<RuntimeShowWithinWindow>("ShowWithin(parentWindow As Window, facing As Integer = -1)", kHidden),
            Method<RuntimeShowModalWithinWindow>("ShowModalWithin(parentWindow As Window)", kHidden),
            Method<RuntimeHideWindow>("Hide()", kHidden), Method<WindowMaximize>("Maximize()", kHidden),
            Method<WindowMinimize>("Minimize()", kHidden), Method<WindowRestore>("Restore()", kHidden),
            Method<formDrawInto>("DrawInto(g As Graphics, x As Integer, y As Integer, _asActive As Boolean = False)",
                                 kHidden),
            Method<WindowForceUpdateFrontBuffer>("UpdateNow()", kHidden)},
       .events = Events(ContainerControlHooks)});
  return definition;
}

// objectSize must cover the whole struct, as the fields after the canvas live in the same object.
// The handlers belong to the class, so every control of it has them, whatever the program handles
// in its container.
ObjectDefinition* EmbeddedWindowControlClass() {
  static ObjectDefinition* const definition = Define({
      .name = "EmbeddedWindowControl",
      .super = CanvasClass(),
      .objectSize = sizeof(EmbeddedWindowControl),
      .initializer = Code<EmbeddedWindowControlInitializer>(),
      .finalizer = Code<EmbeddedWindowControlFinalizer>(),
      .handlers = {Handler<ewcOpen>(ControlHooks.Open), Handler<ewcClose>(ControlHooks.Close),
                   Handler<ewcMouseMove>(ComponentHooks.MouseMove), Handler<ewcMouseEnter>(ComponentHooks.MouseEnter),
                   Handler<ewcMouseExit>(ComponentHooks.MouseExit), Handler<ewcDropObject>(ComponentHooks.DropObject),
                   Handler<ewcDragEnter>(ComponentHooks.DragEnter), Handler<ewcDragExit>(ComponentHooks.DragExit),
                   Handler<ewcDragOver>(ComponentHooks.DragOver), Handler<ewcMouseWheel>(ComponentHooks.MouseWheel),
                   Handler<ewcPaint>(CanvasHooks.Paint), Handler<ewcMouseDown>(CanvasHooks.mouse.MouseDown),
                   Handler<ewcMouseDrag>(CanvasHooks.mouse.MouseDrag), Handler<ewcMouseUp>(CanvasHooks.mouse.MouseUp),
                   Handler<ewcKeyDown>(CanvasHooks.KeyDown), Handler<ewcGotFocus>(CanvasHooks.GotFocus),
                   Handler<ewcLostFocus>(CanvasHooks.LostFocus),
                   Handler<ewcEnableMenuItems>(CanvasHooks.EnableMenuItems)},
  });
  return definition;
}

// May be asked of a control of another class, which gives null. Null also comes back when the
// container has gone before its control.
RuntimeObject* ContainerOf(RuntimeObject* control) {
  return ObjectIsa(control, EmbeddedWindowControlClass()) ? Embedded(control)->container.get() : nullptr;
}
// Follows AcceptFocus. While that is off, ewcKeyDown(), ewcEnableMenuItems() and the pane's menu
// commands pass the container over.
bool SharesKeyboard(RuntimeObject* embedded) { return !Embedded(embedded)->canvas.acceptFocus; }
RuntimeCanvas* NewContainerPane(const RuntimeControl& embedded) { return new ContainerPane(embedded); }

// ---- Life ----

void GiveEmbeddedControl(RuntimeObject* container) {
  // The reference from CreateInstance() goes to unplaced, which owns it. That field doubles as the
  // sign that the container isn't embedded yet: Embed() and EmbedAsDesigned() go on while it is
  // set, and JoinHost() empties it. If no control can be made, the view stays as it was.
  RuntimeObject* control = CreateInstance(EmbeddedWindowControlClass());
  if (!control) return;
  Embedded(control)->container = WeakReference(container);
  View(container)->shownBy = WeakReference(control);
  View(container)->unplaced = control;
}

namespace {
// From now on the container keeps what its control knew.
void TakeBackPlace(RuntimeObject* container, RuntimeControl& control) {
  RuntimeView& view = *View(container);
  // The control's bounds include the origin, and the view keeps them without it. With an origin of
  // 20, 30 and a control at 120, 80 the view gets 100, 50. This is read before MoveUnshown()
  // shifts anything.
  const Point origin = OriginOf(control);
  view.bounds = OffsetRect(control.bounds, -origin.h, -origin.v);
  view.visible = control.visible;
  if (!control.pane) MoveUnshown(control, -control.bounds.left, -control.bounds.top);  // what lies in it
  view.shownBy = {};
}
}  // namespace

void DropEmbeddedControl(RuntimeObject* container) {
  RuntimeControl* control = ControlShowing(container);
  if (!control) return;
  // Set first, so that the finalizer, whenever it comes, doesn't take the place back a second time
  // from a control that is no longer the container's.
  Embedded(&control->object)->isDropped = 1;
  TakeBackPlace(container, *control);
  // Comes last, since for a container that was never embedded this can be the last reference, and
  // the control ends with it. After embedding, unplaced is null already and the host's reference
  // remains.
  RuntimeUnlockObject(std::exchange(View(container)->unplaced, nullptr));
}

QZ_EXPORT void EmbeddedWindowControlInitializer(RuntimeObject* control) {
  RuntimeControl& fields = Embedded(control)->canvas.control;
  fields.enabled = fields.autoDeactivate = 1;
}
// A control that was never embedded holds no container and hands nothing back. A dropped one did
// so in DropEmbeddedControl(). In the remaining case the container outlives its place, and its
// view must get the bounds and visibility before the fields go.
QZ_EXPORT void EmbeddedWindowControlFinalizer(RuntimeObject* control) {
  EmbeddedWindowControl& fields = *Embedded(control);
  RemoveReference(std::exchange(fields.initialParent, nullptr));
  // Its host has gone, but somebody may keep the container.
  if (fields.held && !fields.isDropped) TakeBackPlace(fields.held, fields.canvas.control);
  // Emptied before the unlocking below, so that code run by the container's end no longer finds it
  // through this control.
  fields.container = {};
  // Last, as it may end the container, whose view TakeBackPlace() has just written to.
  RuntimeUnlockObject(std::exchange(fields.held, nullptr));
}

// ---- Embedding ----

namespace {
// False: it is in no open window, or in the container itself.
bool CanHold(RuntimeObject* host, RuntimeObject* container) {
  // Climbs from container to container until a view has a window. For C put into B, which lies in
  // A, which lies in window W, it goes B, A, W and accepts if W isn't closing. If B lies in C, the
  // climb meets C and the answer is false, which prevents a circle. A container on the way that
  // isn't embedded itself has no host, so the climb ends at null.
  while (host && host != container && !View(host)->window) {
    const RuntimeControl* control = ControlShowing(host);
    host = control ? control->window.get() : nullptr;
  }
  return host && host != container && !View(host)->window->IsClosing();
}

// Its control joins the host, which holds it from now on, and gets its pane with all that lies in it.
void JoinHost(RuntimeObject* container, RuntimeObject* host) {
  // The caller must have checked that unplaced is set. Its reference is taken over here and let go
  // at the end, when WindowAddControl() has made the control one of the host's.
  const Object control = Object::Adopt(std::exchange(View(container)->unplaced, nullptr));
  EmbeddedWindowControl& fields = *Embedded(control.get());
  // Keeps the container alive while its control lives, even if the program lets go of it. The
  // finalizer undoes this.
  fields.held = RuntimeLockObject(container);
  // The control is named after the container's class: one of class Sidebar becomes "_Sidebar".
  WindowAddControl(host, (string("_") + string(container->runtimeClass->name)).storage(), control.get());
  // A parent that Embed() has set as an object wins over the name given by InitialParent. The name
  // belongs to a control of the host, so it is applied after joining.
  if (!fields.canvas.control.initialParent) ControlInitialParentSetter(control.get(), 0, fields.initialParent);
  // The host may have no window around it yet. Then no pane is made, and the control has joined
  // without being shown.
  fields.canvas.control.parentPane = WindowAround(host);
  if (fields.canvas.control.parentPane) CreateNewControlPane(&fields.canvas.control);
}

struct Place {
  RuntimeObject* host;
  RuntimeControl* parent;
  int32_t page;  // of the parent, from 1; 0: on none
  // Left and top are already in the host's coordinates; EmbedIn() has added the parent's position.
  // A width or height of -1 keeps the one the control has.
  int32_t left, top, width, height;
};

void Embed(RuntimeObject* container, const Place& place) {
  if (!container) return FailedAssertion(kFile, 0, "templateWindow");
  // Counted for the whole call, because the handlers that run below may let go of any of the
  // three.
  const Object held(container), host(place.host), control(ControlOf(container));
  if (!control) return FailedAssertion(kFile, 0, "templateWindow->mEmbeddedWindowControl");
  // Comes before the test for being embedded already, so a host that can't hold it raises the
  // exception even then. With a good host, a second embedding does nothing.
  if (!CanHold(host.get(), container)) return void(RaiseExceptionClass(InvalidParentExceptionClass()));
  RuntimeControl& fields = *Instance<RuntimeControl>(control.get());
  if (!View(container)->unplaced) return;  // it lies somewhere
  const Hold hold(WindowAround(host.get()));
  // Page 0 leaves the TabPanelIndex that the program may have set. Index and parent are stored
  // before JoinHost(), so that the pane is made with them.
  if (place.page) fields.tabPanelIndex = place.page;
  if (place.parent) fields.initialParent = WeakReference(&place.parent->object);
  // The first move changes the place and keeps the designed size, so the pane and its contents are
  // made at the size their layout was meant for. With a design of 200 by 100 and -1, 150 asked
  // for, the pane is made at 200 by 100 and the second move makes it 200 by 150; controls locked
  // to the bottom edge then follow by 50.
  const int32_t width = ctlPosGetter(control.get(), 2), height = ctlPosGetter(control.get(), 3);
  RuntimeControlMove(control.get(), place.left, place.top, width, height);
  JoinHost(container, host.get());
  // Making the pane may have closed the window, or there was no window to make it in.
  if (hold.IsClosing() || !fields.pane) return;
  // Only now, so that its controls follow the edges that they are locked to.
  RuntimeControlMove(control.get(), place.left, place.top, place.width == -1 ? width : place.width,
                     place.height == -1 ? height : place.height);
  fields.pane->InvalidatePane();
  gUpdateMenus = true;
  // At the very end, because the open handlers are the program's and should meet the final place
  // and size.
  OpenContainer(container);
}

void EmbedIn(RuntimeObject* container, RuntimeObject* control, int32_t page, int32_t left, int32_t top, int32_t width,
             int32_t height) {
  if (!container) return FailedAssertion(kFile, 0, "templateWindow");
  if (!control) return void(RaiseNilObject());
  auto* parent = Instance<RuntimeControl>(control);
  // A parent without a pane gives a null host, which CanHold() refuses, so the program gets the
  // exception for an invalid parent. The sums are made in 64 bits since left may be near the limit
  // of 32: with a parent at 50, a left of 10 gives 60, and 2147483647 wouldn't fit before
  // ToCoordinate().
  Embed(container, {parent->pane ? parent->window.get() : nullptr, parent, page,
                    ToCoordinate(int64_t{left} + ctlPosGetter(control, 0)),
                    ToCoordinate(int64_t{top} + ctlPosGetter(control, 1)), width, height});
}
}  // namespace

QZ_EXPORT void EmbedWithin(RuntimeObject* container, RuntimeObject* window, int32_t left, int32_t top, int32_t width,
                           int32_t height) {
  if (!window) return void(RaiseNilObject());
  Embed(container, {window, nullptr, 0, left, top, width, height});
}
QZ_EXPORT void EmbedWithinControl(RuntimeObject* container, RuntimeObject* control, int32_t left, int32_t top,
                                  int32_t width, int32_t height) {
  // For a panel the container goes to the page that is shown now, unless it has a TabPanelIndex
  // already. An index of 3 set beforehand stays 3, because 0 is passed on as the page.
  const bool isPanel = ObjectIsa(control, PagePanelClass()) && PaneOf(control) &&
                       !eWindowIntPassThroughGetter(container, offsetof(RuntimeControl, tabPanelIndex));
  EmbedIn(container, control, isPanel ? PaneOf(control)->ShownPage() : 0, left, top, width, height);
}
QZ_EXPORT void EmbedWithinPanel(RuntimeObject* container, RuntimeObject* panel, int32_t page, int32_t left, int32_t top,
                                int32_t width, int32_t height) {
  // The program counts pages from 0 and the controls from 1, so page 0 becomes 1. A page of -1
  // becomes 0, which Embed() takes as no page and leaves TabPanelIndex alone.
  EmbedIn(container, panel, static_cast<int32_t>(int64_t{page} + 1), left, top, width, height);
}

// Joins with the place and size that the control has already. Unlike Embed() it raises nothing
// when the host can't hold it, and it doesn't open the container; OpenContainer() has to be called
// for that.
void EmbedAsDesigned(RuntimeObject* container, RuntimeObject* host) {
  if (View(container)->unplaced && CanHold(host, container)) JoinHost(container, host);
}

void OpenContainer(RuntimeObject* container) {
  const Object held(container), control(ControlOf(container));
  // The exchange stands last, so hasOpened is set only when there is a pane. A call that came too
  // early can be repeated, and one after the opening does nothing. It is set before the open
  // events, so a handler that resizes the container gets its events.
  if (!control || !PaneOf(control.get()) || std::exchange(Embedded(control.get())->hasOpened, true)) return;
  FireWindowOpenEvents(container);
  Window* window = WindowAround(container);
  // The window was told before the container opened, so the container hears of it here.
  if (window && window->IsToldActive()) WindowHooks.Activate.Fire(container);
  // Asked again, as the handlers above may have closed the pane.
  if (PaneOf(control.get())) WindowHooks.Resized.Fire(container);  // so that it can arrange what lies in it
}

// Each container that changed its size during the sizing gets one Resized; the others get none.
// The flag is cleared before the event. The control is looked up anew for each view, since a
// handler may have removed one that comes later.
void EndContainerSizing(RuntimeObject* window) {
  for (const Object& view : FindAllViews(window)) {
    RuntimeObject* control = ControlOf(view.get());
    if (control && std::exchange(Embedded(control)->isBeingSized, false)) WindowHooks.Resized.Fire(view.get());
  }
}

// ---- Properties ----

namespace {
// A field of the container's control, at that offset. Null: it has no control.
template <class Value>
Value* FieldAt(RuntimeObject* container, intptr_t offset) {
  // Value and offset must belong to the same field: uint8_t for flags, int32_t for TabPanelIndex,
  // stringStorage* for texts.
  RuntimeObject* control = ControlOf(container);
  return control ? reinterpret_cast<Value*>(reinterpret_cast<char*>(control) + offset) : nullptr;
}
}  // namespace

QZ_EXPORT uint8_t eWindowBoolPassThroughGetter(RuntimeObject* container, intptr_t offset) {
  const auto* field = FieldAt<uint8_t>(container, offset);
  return field && *field;
}
QZ_EXPORT void eWindowBoolPassThroughSetter(RuntimeObject* container, intptr_t offset, uint8_t value) {
  if (auto* field = FieldAt<uint8_t>(container, offset)) *field = value;
}
QZ_EXPORT int32_t eWindowIntPassThroughGetter(RuntimeObject* container, intptr_t offset) {
  const auto* field = FieldAt<int32_t>(container, offset);
  return field ? *field : 0;
}
// The caller gets a reference of its own and has to release it.
QZ_EXPORT stringStorage* eWindowStringPassThroughGetter(RuntimeObject* container, intptr_t offset) {
  auto* const* field = FieldAt<stringStorage*>(container, offset);
  return field ? AddReference(*field) : nullptr;
}

// Keeps the name and looks nothing up. JoinHost() reads it, so a name set after embedding has no
// effect on the parent.
QZ_EXPORT void eWindowInitialParentSetter(RuntimeObject* container, intptr_t, stringStorage* name) {
  if (RuntimeObject* control = ControlOf(container))
    stringSetter(control, offsetof(EmbeddedWindowControl, initialParent), name);
}
QZ_EXPORT void eWindowTabPanelIndexSetter(RuntimeObject* container, intptr_t, int32_t index) {
  if (RuntimeObject* control = ControlOf(container)) ControlTabPanelIndexSetter(control, 0, index);
}
QZ_EXPORT RuntimeObject* eWindowParentGetter(RuntimeObject* container, intptr_t) {
  return ControlParentGetter(ControlOf(container), 0);
}
QZ_EXPORT void eWindowParentSetter(RuntimeObject* container, intptr_t, RuntimeObject* parent) {
  if (RuntimeObject* control = ControlOf(container)) ControlParentSetter(control, 0, parent);
}
QZ_EXPORT RuntimeObject* eWindowContainingWindowGettter(RuntimeObject* container, intptr_t) {
  return controlWindowGetter(ControlOf(container), 0);
}
// ControlOf() lends its result, so it is counted here for the program.
QZ_EXPORT RuntimeObject* eWindowControlGetter(RuntimeObject* container, intptr_t) {
  return RuntimeLockObject(ControlOf(container));
}
QZ_EXPORT uint8_t eWindowEnabledGetter(RuntimeObject* container, intptr_t) {
  RuntimeObject* control = ControlOf(container);
  return control ? controlEnabledGetter(control, 0) : 0;
}
QZ_EXPORT void eWindowEnabledSetter(RuntimeObject* container, intptr_t, uint8_t enabled) {
  if (RuntimeObject* control = ControlOf(container)) controlEnabledSetter(control, 0, enabled);
}
QZ_EXPORT void eWindowAutoDeactivateSetter(RuntimeObject* container, intptr_t, uint8_t follows) {
  if (RuntimeObject* control = ControlOf(container)) controlAutoDeactivateSetter(control, 0, follows);
}
QZ_EXPORT void eWindowHelpTagSetter(RuntimeObject* container, intptr_t, stringStorage* text) {
  if (RuntimeObject* control = ControlOf(container)) controlHelpTagSetter(control, 0, text);
}
QZ_EXPORT void eWindowDisabledBalloonHelpSetter(RuntimeObject* container, intptr_t, stringStorage* text) {
  if (RuntimeObject* control = ControlOf(container)) controlDisabledBalloonHelpSetter(control, 0, text);
}

// ---- Events: of the control, as the container's ----

namespace {
template <class Result, class... Parameters>
Result Forward(const Event<Result(Parameters...)>& event, RuntimeObject* control,
               std::type_identity_t<Parameters>... arguments) {
  // Without a container the answer is Result(), which is 0 for the handlers that return something,
  // as if nobody had taken the event. type_identity_t lets the event alone determine the parameter
  // types, and the arguments convert to them. Fire() gives an outcome for void events too, but its
  // result is read for the others only.
  RuntimeObject* container = Embedded(control)->container.get();
  if (!container) return FailedAssertion("Common/Canvas", 0, "embeddedWindowControl->mTemplateWindow"), Result();
  const auto outcome = event.Fire(container, arguments...);
  if constexpr (!std::is_void_v<Result>) return outcome.result;
}
}  // namespace

// Not forwarded: OpenContainer() fires the container's open events itself, once it has a pane.
QZ_EXPORT void ewcOpen(RuntimeObject*) {}
QZ_EXPORT void ewcClose(RuntimeObject* control) { Forward(WindowHooks.Close, control); }
QZ_EXPORT void ewcMouseMove(RuntimeObject* control, int32_t x, int32_t y) {
  Forward(WindowHooks.MouseMove, control, x, y);
}
QZ_EXPORT void ewcMouseEnter(RuntimeObject* control) { Forward(WindowHooks.MouseEnter, control); }
QZ_EXPORT void ewcMouseExit(RuntimeObject* control) { Forward(WindowHooks.MouseExit, control); }
QZ_EXPORT void ewcDropObject(RuntimeObject* control, RuntimeObject* item, int32_t action) {
  Forward(WindowHooks.DropObject, control, item, action);
}
QZ_EXPORT uint8_t ewcDragEnter(RuntimeObject* control, RuntimeObject* item, int32_t action) {
  return Forward(WindowHooks.DragEnter, control, item, action);
}
QZ_EXPORT void ewcDragExit(RuntimeObject* control, RuntimeObject* item, int32_t action) {
  Forward(WindowHooks.DragExit, control, item, action);
}
QZ_EXPORT uint8_t ewcDragOver(RuntimeObject* control, int32_t x, int32_t y, RuntimeObject* item, int32_t action) {
  return Forward(WindowHooks.DragOver, control, x, y, item, action);
}
QZ_EXPORT uint8_t ewcMouseWheel(RuntimeObject* control, int32_t x, int32_t y, int32_t deltaX, int32_t deltaY) {
  return Forward(WindowHooks.MouseWheel, control, x, y, deltaX, deltaY);
}
QZ_EXPORT void ewcPaint(RuntimeObject* control, RuntimeObject* graphics) {
  Forward(WindowHooks.Paint, control, graphics);
}
QZ_EXPORT uint8_t ewcMouseDown(RuntimeObject* control, int32_t x, int32_t y) {
  return Forward(WindowHooks.MouseDown, control, x, y);
}
QZ_EXPORT void ewcMouseDrag(RuntimeObject* control, int32_t x, int32_t y) {
  Forward(WindowHooks.MouseDrag, control, x, y);
}
QZ_EXPORT void ewcMouseUp(RuntimeObject* control, int32_t x, int32_t y) { Forward(WindowHooks.MouseUp, control, x, y); }
// The focus events come from the container's own hooks, not from those of windows.
QZ_EXPORT void ewcGotFocus(RuntimeObject* control) { Forward(ContainerControlHooks.GotFocus, control); }
QZ_EXPORT void ewcLostFocus(RuntimeObject* control) { Forward(ContainerControlHooks.LostFocus, control); }

// One that shares the keyboard is asked by the window, wherever the focus is.
QZ_EXPORT uint8_t ewcKeyDown(RuntimeObject* control, stringStorage* key) {
  // Uses ContainerOf() instead of Forward(), so a missing container means a key not taken, without
  // an assertion. With AcceptFocus off the answer is 0 as well, and the key isn't offered twice.
  RuntimeObject* container = ContainerOf(control);
  return container && !SharesKeyboard(control) && FireKeyDown(container, string(key));
}
QZ_EXPORT void ewcEnableMenuItems(RuntimeObject* control) {
  // The same test as for keys, so a container that shares the keyboard isn't asked through its
  // control.
  RuntimeObject* container = ContainerOf(control);
  if (container && !SharesKeyboard(control)) FireEnableMenuItems(container);
}
}  // namespace qz
