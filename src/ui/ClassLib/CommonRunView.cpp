/*
 * Builds, fills, searches and closes the windows that show the program's view objects, together
 * with the containers nested in them. CreateStandAloneWindow makes a window and lets Build fire
 * the events that create its controls; CreatePanes and CreateNewControlPane then call each other
 * to reach down through nested containers. UnifiedClose asks for consent before it calls Close,
 * which fires the closing events and saves place and extent in the RuntimeView, where the next
 * window finds them. Handlers run in the middle of these steps and may close the window, so the
 * code holds references, walks copied lists and tests IsClosing again after events.
 */
#include "ui/ClassLib/CommonRunView.h"

#include <algorithm>
#include <ranges>
#include <utility>

#include "controls/ContainerControl.h"
#include "graphics/RuntimeGraphics.h"
#include "graphics/runPicture.h"
#include "network/network.h"
#include "platform/toolbox/Dialogs.h"
#include "platform/toolbox/SessionManager.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "qzruntime/ui/application.h"
#include "runtime/ObjectModel/RunningCode.h"
#include "runtime/alert.h"
#include "ui/ClassLib/DragEvents.h"
#include "ui/ClassLib/placement.h"
#include "ui/MacOSMenu.h"
#include "ui/application.h"
#include "ui/eventLayer.h"
#include "ui/mouseCursor.h"

namespace qz {
namespace {
constexpr char kFile[] = "Common/CommonRunView";

// What the language calls a frame.
struct KindOfWindow {
  Window::Type type;
  Placement placement;  // where the program names none
};
// Indexed by the frame number of a view, so the order of the rows matters: frame 0 is a document
// window, frame 8 a sheet, frame 11 a modeless one.
constexpr KindOfWindow kKinds[] = {
    {Window::kDocument, Placement::kStagger},    {Window::kMovableModal, Placement::kMainScreen},
    {Window::kModal, Placement::kMainScreen},    {Window::kFloating, Placement::kDefault},
    {Window::kPlainBox, Placement::kMainScreen}, {Window::kShadowedBox, Placement::kMainScreen},
    {Window::kRounded, Placement::kStagger},     {Window::kGlobalFloating, Placement::kDefault},
    {Window::kSheet, Placement::kDefault},       {Window::kMetal, Placement::kStagger},
    {Window::kDrawer, Placement::kDefault},      {Window::kModeless, Placement::kParent},
};
const KindOfWindow& KindOf(const RuntimeView& view) {
  // The cast turns a negative frame into a large number, so one comparison catches both ends: -1
  // becomes 4294967295, and like 12 it falls back to row 0.
  const auto frame = static_cast<uint32_t>(view.frame);
  return kKinds[frame < std::size(kKinds) ? frame : 0];
}

// Copies the list, with a reference to each member, so that callers can fire events that add or
// remove members while they loop. A view without a list gives an empty one.
std::vector<Object> Members(const RuntimeView& view) {
  std::vector<Object> members;
  if (!view.controls) return members;
  Object member;
  for (auto each = view.controls->NewIterator(); each.NextValue(member);) members.push_back(member);
  return members;
}

// Tells the application what happens to a control's pane.
class RuntimePaneDelegate : public DragEvents {
 public:
  explicit RuntimePaneDelegate(RuntimeControl* control) : DragEvents(&control->object) {}
  void PaneClipToBounds(Pane* pane, Rect* rect) override {
    // Without a parent the rectangle stays as it came.
    if (SubPane* parent = static_cast<SubPane*>(pane)->GetParent()) *rect = SectRect(*rect, parent->Bounds());
  }
  SubPane* PaneSpecialEmbedder(Pane* pane) override {
    auto* part = static_cast<SubPane*>(pane);
    Window* window = part->GetWindow();
    return window ? HomeOf(*part->GetRunControl(), window->FindContainer(part, false, true)) : nullptr;
  }
};
}  // namespace

// ---- Building ----

void CreateStandAloneWindow(RuntimeObject* object) {
  RuntimeView* view = View(object);
  const RuntimeControl* control = ControlShowing(object);
  if (view->window || (control && control->window)) return;
  // The mark is cleared by whichever call comes first, even one from other code. If running.number
  // is 41, a stored 42 makes this call return without a window, and the next one succeeds.
  if (std::exchange(view->declined, 0) == running.number + 1) return;
  const bool isContainer = control;  // that is shown alone
  DropEmbeddedControl(object);
  const KindOfWindow& kind = KindOf(*view);
  // A place is worked out for the first window alone. Later ones start from the bounds that Close
  // has saved.
  if (!std::exchange(view->isPlaced, true)) {
    const auto placement = static_cast<Placement>(view->placement);
    view->bounds =
        WindowPlacement(view->bounds, placement == Placement::kDefault ? kind.placement : placement, kind.type);
  }
  SetClosed(object, false);
  auto* window = new RuntimeViewWindow(object, kind.type);
  Hold hold(window);  // a handler may close it while it is built
  window->Build();
  // A container shown alone gets its Open events here, after Build, when its controls have their
  // panes.
  if (isContainer) FireWindowOpenEvents(object);
}

namespace {
// Those that have none yet: at first, and again when a closed window is shown.
void CreatePanes(RuntimeObject* view, SubPane* window) {
  // Runs for a window and, through CreateNewControlPane, again for each container whose pane has
  // been made. Members that already have a pane in this window are left alone, so a repeated call
  // adds what is missing.
  for (const Object& member : Members(*View(view))) {
    if (window->IsClosing()) return;
    const bool isContainer = ObjectIsa(member.get(), ContainerControlClass());
    if (isContainer) EmbedAsDesigned(member.get(), view);
    RuntimeControl* control = isContainer ? ControlShowing(member.get()) : AsControl(member.get());
    // Embedding can run handlers, so the control may by now belong to another view, or the window
    // may be closing.
    if (!control || control->window.get() != view || window->IsClosing()) continue;
    // The pane can still belong to an earlier window that hasn't finished closing. It is closed
    // first, and if the control has a pane even after that, the next line passes over it.
    if (SubPane* before = control->pane; before && before->GetWindow() != window) before->Close();
    if (control->pane || window->IsClosing()) continue;
    control->parentPane = window;
    CreateNewControlPane(control);
  }
}

bool HasAnyWindowItsOwnBar() {
  const auto hasOne = [](const Window* each) { return each->View() && View(each->View())->menuBar; };
  return std::ranges::any_of(Window::All(), hasOne);
}
// One without a bar doesn't show those of others: they would go when it comes to the front, and its content would move.
bool HasMenus(const RuntimeView& view) {
  // The getter's result is adopted, so the reference is given back as soon as the test is done.
  // Example: with no bar here or in the application, but one in another window, the result is
  // false; if no window has one, menuBarVisible decides.
  const bool hasBar = view.menuBar || (gApplicationObject && Object::Adopt(AppMenuBarGetter(gApplicationObject, 0)));
  return view.menuBarVisible && (hasBar || !HasAnyWindowItsOwnBar());
}
}  // namespace

// Inside this class the member View() hides the function of that name, hence the qz:: in front of
// it. From here on the object and the window know each other: view_ holds the object, and its
// window field points back without holding.
RuntimeViewWindow::RuntimeViewWindow(RuntimeObject* object, Type type)
    : Window(string(qz::View(object)->title), qz::View(object)->bounds, type,
             {.close = qz::View(object)->closeBox != 0,
              .grow = qz::View(object)->growIcon != 0,
              .zoom = qz::View(object)->zoomIcon != 0,
              .collapse = qz::View(object)->minimizeButton != 0}),
      view_(object) {
  qz::View(object)->window = this;
  addDelegate(new DragEvents(object));
  ShowMenus(HasMenus(*qz::View(object)));
}

void RuntimeViewWindow::Build() {
  // Taken once at the start, because View() gives null as soon as a handler has closed the window.
  RuntimeObject* object = View();
  RuntimeView* view = qz::View(object);
  if (view->menuBar) SetMenuBarDirty();
  WindowVisibleSetter(object, 0, view->visible);
  SetDrawerOffset(view->placement == kPlacementDrawerCenter        ? kCentred
                  : view->placement == kPlacementDrawerBottomRight ? kTrailing
                                                                   : kLeading);
  if (view->hasBackColor) SetBackgroundColour(view->backColor);
  setMouseCursor(CursorOf(view->mouseCursor));
  SetHelpTag(string(view->balloonHelp));
  ShareDrops(view->drops);
  SetWindowSizeLimits(Ref(), Limits());

  if (!view->hasControls) WindowHooks.CreateControls.Fire(object);
  // Set after the event, so that a Resized that comes during the first CreateControls isn't passed
  // on to the program. Later windows for the same object keep their controls and skip the event.
  view->hasControls = 1;
  // Needed for each new window, since closing the one before has deleted the menu handlers.
  if (!IsClosing()) WindowHooks.AddMenuHandlers.Fire(object, object);
  isBeingBuilt_ = true;
  CreatePanes(object, this);
  isBeingBuilt_ = false;
  // Bounds hold the normal place, so a window that was closed in another extent is built at its
  // normal size first and brought to that extent once its panes exist.
  if (!IsClosing() && !view->extent.IsNormal()) SetExtent(view->extent);
  if (!IsClosing()) WindowHooks.SetupBindings.Fire(object);
}

void CreateNewControlPane(RuntimeControl* control) {
  if (!control) return FailedAssertion(kFile, 0, "control", "We weren't passed in a control, we got nil.");
  SetClosed(&control->object, false);
  RuntimeObject* parent = control->initialParent.get();
  const RuntimeControl* around = control->window ? ControlShowing(control->window.get()) : nullptr;
  // A control directly in an embedded container has no parent of its own. It takes the container's
  // control as parent, and its tab panel index too, so that it appears on the same page.
  if (!parent && around) {
    parent = const_cast<RuntimeObject*>(&around->object);
    control->tabPanelIndex = around->tabPanelIndex;
  }
  ControlHooks.CreatePane.Fire(&control->object);
  // The event's handler is what sets the pane. If it made none, there is nothing to set up.
  SubPane* pane = control->pane;
  if (!pane) return;
  if (!pane->GetRunControl()) pane->SetRunControl(control);
  pane->StoreTabPanelIndex(control->tabPanelIndex);
  pane->SetNotifyDeactivate(control->autoDeactivate);
  RuntimeObject* const container = ContainerOf(&control->object);
  // The first that applies wins: the parent's pane, then the window itself for a container on no
  // tab page, then whatever HomeOf finds from the present parent.
  SubPane* const home = parent && PaneOf(parent)               ? PaneOf(parent)
                        : container && !control->tabPanelIndex ? pane->GetWindow()
                                                               : HomeOf(*control, pane->GetParent());
  // A handler may have opened the window again while the one before still closes, with that pane.
  const bool moves = home && home != pane->GetParent() && home->GetWindow() == pane->GetWindow();
  moves ? pane->ReassignParent(home) : pane->FollowParent();
  pane->SetHelpTag(string(control->helpTag));
  pane->ShareDrops(control->drops);
  if (control->mouseCursor) pane->setMouseCursor(CursorOf(control->mouseCursor));  // else the pane's own stays
  pane->addDelegate(new RuntimePaneDelegate(control));
  if (Window* window = pane->ShownPage() < 0 ? nullptr : pane->GetWindow()) window->FillPages(pane);
  if (!container) return;
  // What follows repeats the end of Build for the container's own content: menu handlers, panes,
  // bindings. The hold keeps the pane valid when one of these handlers closes it.
  const Hold hold(pane);
  WindowHooks.AddMenuHandlers.Fire(container, container);
  if (!hold.IsClosing()) CreatePanes(container, pane->GetWindow());
  if (!hold.IsClosing()) WindowHooks.SetupBindings.Fire(container);
}

// ---- Closing ----

namespace {
// A sheet has to be answered before its window can close.
bool BringSheetForward(Window* window) {
  for (Window* each : Window::All()) {
    if (each->GetType() != Window::kSheet || !IsWindowVisible(each->Ref()) || each->Parent() != window) continue;
    SysBeep();
    each->SelectWindow();
    return true;
  }
  return false;
}

// An exception that leaves the event is no consent: here documents are saved.
bool RefusesToClose(RuntimeObject* view, bool appQuitting) {
  SubPane* focus = GetFocusPane();
  // Typing in this window is finished before the program is asked. If FinishTyping returns true,
  // the window stays and CancelClose isn't fired.
  if (focus && focus->GetWindow() == View(view)->window && focus->FinishTyping()) return true;
  auto cancel = WindowHooks.CancelClose.Fire(view, appQuitting);
  // IsQuitWithdrawn is asked after the event, as the handler itself may have called off the
  // quitting.
  return cancel.result || cancel.raised || (appQuitting && IsQuitWithdrawn());
}
}  // namespace

// An embedded container has no window of its own: its control is closed, and the result is true
// without CancelClose. A window that is already closing also counts as success.
bool UnifiedClose(RuntimeObject* object, bool appQuitting) {
  Object held(object);
  if (RuntimeControl* control = ControlShowing(object); control && control->pane) ControlClose(&control->object);
  RuntimeViewWindow* window = View(object)->window;
  if (!window || window->IsClosing()) return true;
  Hold hold(window);
  if (IsWindowCollapsed(window->Ref()) && BringSheetForward(window)) return false;
  if (!window->cancelClose.Begin()) return false;  // the answer is still awaited, perhaps in a dialog
  const bool refuses = RefusesToClose(object, appQuitting);
  window->cancelClose.End();
  if (refuses) return false;
  // Read before Close, while the window is still intact. Without a waiting thread, the current one
  // is noted if this was the last window.
  const std::optional<int32_t> waiting = window->WaitingThread();
  window->Close();
  if (CountWindows() == 0) NoteLastWindow(waiting.value_or(ThreadNumber(GetCurrentRuntimeThread())));
  return true;
}

namespace {
void Empty(RuntimeView& view) {  // the controls stay, for when it is opened again
  Object member;
  for (auto each = view.controls->NewIterator(); each.NextValue(member);)
    if (!AsControl(member.get()) && !ObjectIsa(member.get(), ContainerControlClass())) each.DeleteCurrent();
  for (auto each = view.menuHandlers->NewIterator(); each.Next();) each.DeleteCurrent();
}
}  // namespace

void RuntimeViewWindow::Close() {
  if (IsClosing()) return;
  BeginClosing();
  Hold hold(this);
  // From here on View() is null, so events such as Moved or Resized that still arrive no longer
  // reach the program, and CountWindows leaves this window out. The local reference keeps the
  // object alive to the end.
  Object object = std::exchange(view_, {});
  SetClosed(object.get());
  RuntimeView* view = qz::View(object.get());
  // Both lists are made before any Close event, so handlers that remove members can't disturb the
  // loops below.
  const std::vector<Object> views = FindAllViews(object.get()), members = FindAllViewObjects(object.get());
  for (const Object& member : members) {
    RuntimeControl* control = AsControl(member.get());
    if (!control || member->marks & kClosed) continue;  // closed alone, perhaps by one of the others
    // The focus is given back before the control is marked closed and hears its Close event.
    if (control->pane && GetFocusPane() == control->pane) ReturnFocus();
    SetClosed(member.get());
    ControlHooks.Close.Fire(member.get());
  }
  // The window's own event comes after those of its controls, so its handler runs when they have
  // closed.
  WindowHooks.Close.Fire(object.get());
  for (const Object& member : members) CloseSocketObject(member.get());
  HideWindow();
  // Place and extent are read from the window while it still stands, and kept for the next one.
  view->bounds = NormalPlace();
  view->extent = GetExtent();
  view->window = nullptr;
  RemoveFromImplicitWindowList(object.get());
  for (const Object& each : views) Empty(*qz::View(each.get()));
  // Each field is set to null before its reference is released, so nothing run by the release can
  // find the old object there.
  for (RuntimeObject** each : {&view->graphics, &view->dockItem}) RuntimeUnlockObject(std::exchange(*each, nullptr));
  SetMenuBarDirty();
  Window::Close();
}

void RuntimeViewWindow::CloseBoxClicked() {
  if (UnifiedClose(View(), false)) NoteCloseBox();
}

// ---- What happens to it ----

void RuntimeViewWindow::Moved() {
  if (View()) WindowHooks.Moved.Fire(View());
}
void RuntimeViewWindow::Resizing() {
  // Locked controls are moved first, so the handler finds them in their new places.
  HonorControlLocking();
  if (View()) WindowHooks.Resizing.Fire(View());
}
void RuntimeViewWindow::Resized() {
  SetWindowSizeLimits(Ref(), Limits());  // the program may have gone beyond them, and the user has come back
  HonorControlLocking();
  if (View()) EndContainerSizing(View());
  if (View() && qz::View(View())->hasControls) WindowHooks.Resized.Fire(View());
}
void RuntimeViewWindow::Minimize() {
  if (View()) WindowHooks.Minimize.Fire(View());
}
void RuntimeViewWindow::Maximize() {
  if (View()) WindowHooks.Maximize.Fire(View());
}
void RuntimeViewWindow::Restore() {
  if (View()) WindowHooks.Restore.Fire(View());
}
void RuntimeViewWindow::Activated() {  // those in it first, and itself last
  if (!View()) return;
  // Of a window W with a container A that holds a container B, the list is W, A, B, and the events
  // go to B, A, W. Deactivated uses the list as it is and starts with W.
  std::vector<Object> views = FindAllViews(View());
  std::ranges::reverse(views);
  for (const Object& each : views)
    if (!IsClosing()) WindowHooks.Activate.Fire(each.get());
}
void RuntimeViewWindow::Deactivated() {
  if (!View()) return;
  for (const Object& each : FindAllViews(View()))
    if (!IsClosing()) WindowHooks.Deactivate.Fire(each.get());
}

SizeLimits RuntimeViewWindow::Limits() const {
  SizeLimits limits;
  // The pointers stand in the order of the view's limits. With 200, 0, 0, 600, the least width and
  // the greatest height are set, and the other two keep the defaults of SizeLimits.
  int* const wished[] = {&limits.minWidth, &limits.minHeight, &limits.maxWidth, &limits.maxHeight};
  for (size_t i = 0; i < 4 && View(); ++i)
    if (qz::View(View())->limits[i] > 0) *wished[i] = qz::View(View())->limits[i];
  return limits;
}

void RuntimeViewWindow::DrawBackdrop(Graphics& graphics) {
  RuntimeObject* object = View();
  if (!object) return;
  RuntimeView* view = qz::View(object);
  if (const PictureContents picture = ContentsOf(view->backdrop); picture.pixels) {
    // Remembered so that InvalidateChangedBackdrops can tell later whether the picture on the
    // screen is out of date.
    view->drawnBackdrop = picture.pixels->Changes();
    const Rect all = ToRect(0, 0, picture.width, picture.height);
    graphics.StretchFromOffscreen(OffsetRect(all, Bounds().left, Bounds().top), *picture.pixels, all,
                                  picture.whiteIsTransparent);
  }
  // Fired after the picture is drawn, so what the program paints lies on top of it.
  FirePaint(WindowHooks.Paint, object, graphics, Bounds());
}

// ---- Views within views ----

RuntimeControl* FocusedControl() {
  // The focus may be in an inner pane that has no control itself, so the search climbs to the
  // nearest one around it that has.
  const SubPane* focus = GetFocusPane();
  while (focus && !focus->GetRunControl()) focus = focus->GetParent();
  return focus ? focus->GetRunControl() : nullptr;
}

// Climbs from a container to the view that its control lies in, until one has a window. A
// container that no control shows ends the search with null.
RuntimeViewWindow* WindowAround(RuntimeObject* view) {
  while (view && !View(view)->window) {
    const RuntimeControl* control = ControlShowing(view);
    view = control ? control->window.get() : nullptr;
  }
  return view ? View(view)->window : nullptr;
}

SubPane* PaneShowing(RuntimeObject* view) {
  if (View(view)->window) return View(view)->window;
  const RuntimeControl* control = ControlShowing(view);
  return control ? control->pane : nullptr;
}

namespace {
// Goes depth first and puts the view itself in without asking belongs. A container that is turned
// down is left out with everything inside it.
void Collect(RuntimeObject* view, bool (*belongs)(RuntimeObject* control), std::vector<Object>& found) {
  found.emplace_back(view);
  if (!View(view)->controls) return;
  for (RuntimeObject* each : View(view)->controls->Controls())
    if (RuntimeObject* container = ContainerOf(each); container && belongs(each)) Collect(container, belongs, found);
}
}  // namespace

std::vector<Object> FindAllViews(RuntimeObject* view) {
  std::vector<Object> found;
  Collect(
      view, [](RuntimeObject*) { return true; }, found);
  return found;
}

std::vector<Object> FindAllViewObjects(RuntimeObject* view) {
  std::vector<Object> found;
  // With a button and a container in the window and a field in the container, the order is field,
  // button, container: the innermost view's members come first.
  for (const Object& each : std::views::reverse(FindAllViews(view)))
    for (Object& member : Members(*View(each.get()))) found.push_back(std::move(member));
  return found;
}

std::vector<Object> FindViewsWhichShareKeyboard(RuntimeObject* view) {
  std::vector<Object> found;
  Collect(
      view,
      [](RuntimeObject* control) { return SharesKeyboard(control) && PaneOf(control) && PaneOf(control)->IsVisible(); },
      found);
  // Puts the innermost views first, so the window itself is asked last.
  std::ranges::reverse(found);
  return found;
}

bool FireKeyDown(RuntimeObject* view, const string& key) {
  return std::ranges::any_of(FindViewsWhichShareKeyboard(view), [&](const Object& each) {
    // A handler asked earlier may have closed this view, so it must still have a pane or window.
    // The first true ends the round.
    return PaneShowing(each.get()) && WindowHooks.KeyDown.Fire(each.get(), key.storage()).result;
  });
}

void FireEnableMenuItems(RuntimeObject* view) {
  for (const Object& each : FindViewsWhichShareKeyboard(view))
    if (PaneShowing(each.get())) WindowHooks.EnableMenuItems.Fire(each.get());
}

// ---- For the running application ----

void FireWindowOpenEvents(RuntimeObject* object) {
  Object held(object);
  View(object)->isOpening = 1;
  // Members come first, containers with all their own Open events, and the view's own Open last.
  // Controls closed by an earlier handler are skipped.
  for (const Object& member : Members(*View(object))) {
    if (ObjectIsa(member.get(), ContainerControlClass()))
      OpenContainer(member.get());
    else if (AsControl(member.get()) && !(member->marks & kClosed))
      ControlHooks.Open.Fire(member.get());
  }
  const bool hasClosed = ObjectIsa(object, ContainerControlClass()) && !PaneShowing(object);  // in one of these events
  if (!hasClosed) WindowHooks.Open.Fire(object);
  View(object)->isOpening = 0;
}

void InvalidateChangedBackdrops() {
  for (Window* window : Window::All()) {
    const RuntimeView* view = window->View() ? View(window->View()) : nullptr;
    Drawable* picture = view ? ImageOf(view->backdrop) : nullptr;
    // If the picture's count was 5 when drawn and is 7 now, the window is redrawn, and
    // DrawBackdrop then stores the 7.
    if (picture && picture->Changes() != view->drawnBackdrop) window->InvalidatePane();
  }
  InvalidateChangedCanvases();
}

void FireCloseEvents() {
  IterateWindows([](Window& window) {
    // Calls Close directly, so CancelClose isn't fired and no window can refuse.
    if (window.View()) window.Close();
    return true;
  });
}

bool BringSheetForward() {
  return !IterateWindows([](Window& window) { return !BringSheetForward(&window); });
}
bool CloseWindowsToQuit() {
  // Stops at the first refusal. Windows closed before that stay closed.
  return IterateWindows([](Window& window) { return !window.View() || UnifiedClose(window.View(), true); });
}

int32_t CountWindows() {
  int32_t count = 0;
  IterateWindows([&](Window& window) { return count += window.View() != nullptr, true; });
  return count;
}
RuntimeObject* WindowAt(int32_t index) {
  RuntimeObject* found = nullptr;
  IterateWindows([&](Window& window) {
    // The index goes down just for windows that have a view: with index 1, the first such window
    // lowers it to 0 and the second is found. A negative index finds none.
    if (window.View() && index-- == 0) found = window.View();
    return !found;
  });
  return found;
}

RuntimeObject* MenuBarOfFrontWindow() {
  RuntimeObject* menuBar = nullptr;
  IterateWindows([&](Window& window) {
    const Window::Type type = window.GetType();
    const bool hasNone = window.Floats() || type == Window::kPopup || type == Window::kDrawer;
    if (!window.View() || !window.IsWanted() || hasNone) return true;
    menuBar = RuntimeLockObject(qz::View(window.View())->menuBar);
    // The search goes on past a window without a bar if its type doesn't show menus. One whose
    // type does show them ends it, even with null as the result.
    return !menuBar && !Window::ShowsMenus(type);  // a dialog changes nothing in the windows behind it
  });
  return menuBar;
}

bool FollowMenuBars() {
  for (Window* each : Window::All())
    if (each->View()) each->ShowMenus(HasMenus(*View(each->View())));
  return HasAnyWindowItsOwnBar();
}

RuntimeObject* FindControl(RuntimeObject* window, const string& name) {
  Object found;
  // If the name isn't found, the result stays empty and null is returned.
  if (View(window)->controls) View(window)->controls->Lookup(name, found);
  return found.get();  // the window holds it
}
}  // namespace qz
