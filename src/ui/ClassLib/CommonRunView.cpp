#include "ui/ClassLib/CommonRunView.h"

#include <algorithm>
#include <utility>

#include "controls/Canvas.h"
#include "graphics/RuntimeGraphics.h"
#include "graphics/runPicture.h"
#include "network/network.h"
#include "platform/toolbox/Dialogs.h"
#include "platform/toolbox/SessionManager.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "qzruntime/ui/application.h"
#include "runtime/alert.h"
#include "ui/ClassLib/placement.h"
#include "ui/MacOSMenu.h"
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
constexpr KindOfWindow kKinds[] = {
    {Window::kDocument, Placement::kStagger},    {Window::kMovableModal, Placement::kMainScreen},
    {Window::kModal, Placement::kMainScreen},    {Window::kFloating, Placement::kDefault},
    {Window::kPlainBox, Placement::kMainScreen}, {Window::kShadowedBox, Placement::kMainScreen},
    {Window::kRounded, Placement::kStagger},     {Window::kGlobalFloating, Placement::kDefault},
    {Window::kSheet, Placement::kDefault},       {Window::kMetal, Placement::kStagger},
    {Window::kDrawer, Placement::kDefault},      {Window::kModeless, Placement::kParent},
};
const KindOfWindow& KindOf(const RuntimeView& view) {
  const auto frame = static_cast<uint32_t>(view.frame);
  return kKinds[frame < std::size(kKinds) ? frame : 0];
}

std::vector<Object> Members(const RuntimeView& view) {
  std::vector<Object> members;
  Object member;
  for (auto each = view.controls->NewIterator(); each.NextValue(member);) members.push_back(member);
  return members;
}

// Tells the application what happens to a control's pane.
class RuntimePaneDelegate : public PaneDelegate {
 public:
  explicit RuntimePaneDelegate(RuntimeControl* control) : control_(&control->object) {}
  void PaneClosing(Pane*) override { delete this; }
  void PaneClipToBounds(Pane* pane, Rect* rect) override {
    if (SubPane* parent = static_cast<SubPane*>(pane)->GetParent()) *rect = SectRect(*rect, parent->Bounds());
  }

 private:
  const Object control_;
};
}  // namespace

// ---- Building ----

void CreateStandAloneWindow(RuntimeObject* object) {
  RuntimeView* view = View(object);
  if (view->window) return;
  const KindOfWindow& kind = KindOf(*view);
  if (!std::exchange(view->isPlaced, true)) {
    const auto placement = static_cast<Placement>(view->placement);
    view->bounds =
        WindowPlacement(view->bounds, placement == Placement::kDefault ? kind.placement : placement, kind.type);
  }
  SetClosed(object, false);
  auto* window = new RuntimeViewWindow(object, kind.type);
  Hold hold(window);  // a handler may close it while it is built
  window->Build();
}

RuntimeViewWindow::RuntimeViewWindow(RuntimeObject* object, Type type)
    : Window(string(qz::View(object)->title), qz::View(object)->bounds, type,
             {.close = qz::View(object)->closeBox != 0,
              .grow = qz::View(object)->growIcon != 0,
              .zoom = qz::View(object)->zoomIcon != 0,
              .collapse = qz::View(object)->minimizeButton != 0}),
      view_(object) {
  qz::View(object)->window = this;
  ShowMenus(qz::View(object)->menuBarVisible);
}

void RuntimeViewWindow::Build() {
  RuntimeObject* object = View();
  RuntimeView* view = qz::View(object);
  if (view->menuBar) SetMenuBarDirty();
  WindowVisibleSetter(object, 0, view->visible);
  constexpr int32_t kDrawerCentre = 1, kDrawerEnd = 2;
  SetDrawerOffset(view->placement == kDrawerCentre ? kCentred : view->placement == kDrawerEnd ? kTrailing : kLeading);
  if (view->hasBackColor) SetBackgroundColour(view->backColor);
  setMouseCursor(CursorOf(view->mouseCursor));
  SetHelpTag(string(view->balloonHelp));
  SetWindowSizeLimits(Ref(), Limits());

  if (!view->hasControls) WindowHooks.CreateControls.Fire(object);
  view->hasControls = 1;
  if (!IsClosing()) WindowHooks.AddMenuHandlers.Fire(object, object);
  isBeingBuilt_ = true;
  for (const Object& member : Members(*view)) {
    RuntimeControl* control = AsControl(member.get());
    if (!control || control->pane || control->window.get() != object || IsClosing()) continue;
    control->parentPane = this;
    CreateNewControlPane(control);
  }
  isBeingBuilt_ = false;
  if (!IsClosing() && !view->extent.IsNormal()) SetExtent(view->extent);
  if (!IsClosing()) WindowHooks.SetupBindings.Fire(object);
}

void CreateNewControlPane(RuntimeControl* control) {
  if (!control) return FailedAssertion(kFile, 0, "control", "We weren't passed in a control, we got nil.");
  SetClosed(&control->object, false);
  ControlHooks.CreatePane.Fire(&control->object);
  SubPane* pane = control->pane;
  if (!pane) return;
  pane->SetRunControl(control);
  pane->StoreTabPanelIndex(control->tabPanelIndex);
  pane->SetNotifyDeactivate(control->autoDeactivate);
  if (RuntimeObject* parent = control->initialParent.get(); parent && PaneOf(parent))
    pane->ReassignParent(PaneOf(parent));
  else
    pane->FollowParent();
  pane->SetHelpTag(string(control->helpTag));
  if (control->mouseCursor) pane->setMouseCursor(CursorOf(control->mouseCursor));  // else the pane's own stays
  pane->addDelegate(new RuntimePaneDelegate(control));
  if (Window* window = pane->ShownPage() < 0 ? nullptr : pane->GetWindow()) window->FillPages(pane);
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
  auto cancel = WindowHooks.CancelClose.Fire(view, appQuitting);
  return cancel.result || cancel.raised || (appQuitting && IsQuitWithdrawn());
}
}  // namespace

bool UnifiedClose(RuntimeObject* object, bool appQuitting) {
  Object held(object);
  RuntimeViewWindow* window = View(object)->window;
  if (!window || window->IsClosing()) return true;
  Hold hold(window);
  if (IsWindowCollapsed(window->Ref()) && BringSheetForward(window)) return false;
  if (!window->cancelClose.Begin()) return false;  // the answer is still awaited, perhaps in a dialog
  const bool refuses = RefusesToClose(object, appQuitting);
  window->cancelClose.End();
  if (refuses) return false;
  window->Close();
  if (CountWindows() == 0 && gApplicationObject && AppAutoCloseGetter(gApplicationObject, 0))
    ApplicationQuit(gApplicationObject, 1);
  return true;
}

void RuntimeViewWindow::Close() {
  if (IsClosing()) return;
  BeginClosing();
  Hold hold(this);
  Object object = std::exchange(view_, {});
  SetClosed(object.get());
  RuntimeView* view = qz::View(object.get());
  const std::vector<Object> members = Members(*view);
  for (const Object& member : members) {
    RuntimeControl* control = AsControl(member.get());
    if (!control || member->marks & kClosed) continue;  // closed alone, perhaps by one of the others
    if (control->pane && GetFocusPane() == control->pane) ReturnFocus();
    SetClosed(member.get());
    ControlHooks.Close.Fire(member.get());
  }
  WindowHooks.Close.Fire(object.get());
  for (const Object& member : members) CloseSocketObject(member.get());
  HideWindow();
  view->bounds = NormalPlace();
  view->extent = GetExtent();
  view->window = nullptr;
  RemoveFromImplicitWindowList(object.get());
  Object member;  // the controls stay, for when it is opened again
  for (auto each = view->controls->NewIterator(); each.NextValue(member);)
    if (!AsControl(member.get())) each.DeleteCurrent();
  for (auto each = view->menuHandlers->NewIterator(); each.Next();) each.DeleteCurrent();
  for (RuntimeObject** each : {&view->graphics, &view->dockItem}) RuntimeUnlockObject(std::exchange(*each, nullptr));
  SetMenuBarDirty();
  Window::Close();
}

void RuntimeViewWindow::CloseBoxClicked() { UnifiedClose(View(), false); }

// ---- What happens to it ----

void RuntimeViewWindow::Moved() {
  if (View()) WindowHooks.Moved.Fire(View());
}
void RuntimeViewWindow::Resizing() {
  HonorControlLocking();
  if (View()) WindowHooks.Resizing.Fire(View());
}
void RuntimeViewWindow::Resized() {
  HonorControlLocking();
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
void RuntimeViewWindow::Activated() {
  if (View()) WindowHooks.Activate.Fire(View());
}
void RuntimeViewWindow::Deactivated() {
  if (View()) WindowHooks.Deactivate.Fire(View());
}

SizeLimits RuntimeViewWindow::Limits() const {
  SizeLimits limits;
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
    view->drawnBackdrop = picture.pixels->Changes();
    const Rect all = ToRect(0, 0, picture.width, picture.height);
    graphics.StretchFromOffscreen(OffsetRect(all, Bounds().left, Bounds().top), *picture.pixels, all,
                                  picture.whiteIsTransparent);
  }
  FirePaint(WindowHooks.Paint, object, graphics, Bounds());
}

// ---- For the running application ----

void FireWindowOpenEvents(RuntimeObject* object) {
  Object held(object);
  for (const Object& member : Members(*View(object)))
    if (AsControl(member.get()) && !(member->marks & kClosed)) ControlHooks.Open.Fire(member.get());
  WindowHooks.Open.Fire(object);
}

void InvalidateChangedBackdrops() {
  for (Window* window : Window::All()) {
    const RuntimeView* view = window->View() ? View(window->View()) : nullptr;
    Drawable* picture = view ? ImageOf(view->backdrop) : nullptr;
    if (picture && picture->Changes() != view->drawnBackdrop) window->InvalidatePane();
  }
  InvalidateChangedCanvases();
}

void FireCloseEvents() {
  IterateWindows([](Window& window) {
    if (window.View()) window.Close();
    return true;
  });
}

bool BringSheetForward() {
  return !IterateWindows([](Window& window) { return !BringSheetForward(&window); });
}
bool CloseWindowsToQuit() {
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
    return !menuBar && !Window::ShowsMenus(type);  // a dialog changes nothing in the windows behind it
  });
  return menuBar;
}

RuntimeObject* FindControl(RuntimeObject* window, const string& name) {
  Object found;
  if (View(window)->controls) View(window)->controls->Lookup(name, found);
  return found.get();  // the window holds it
}
}  // namespace qz
