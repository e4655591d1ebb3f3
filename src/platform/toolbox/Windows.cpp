/*
 * Keeps the application's windows in one list from front to back, and gives each a desktop frame,
 * a port to draw in and a region that is invalid. The frame holds the strips as well as the
 * content, so places are converted between the two by the strips' height. A change goes through
 * PlaceStrips, then the frame, then FollowFrame, which fits the port to the frame's pixels;
 * another order would use old heights or old pixels. What the desktop or the user changes comes in
 * by FollowEvent, which takes the same path without moving the frame.
 */
#include "platform/toolbox/Windows.h"

#include <algorithm>

#include "platform/Handles.h"
#include "platform/display/Display.h"
#include "platform/drawing/Port.h"
#include "platform/toolbox/MenuStrip.h"
#include "platform/toolbox/ThemeToolbar.h"

namespace qz {
struct WindowRecord {
  // As it was at creation, except for showsMenus, which is kept up to date. The present bounds are
  // the frame's.
  WindowSpec spec;
  std::unique_ptr<Frame> frame;
  GrafPort port;
  Region invalid;  // in the port's coordinates
  SizeLimits limits{};
  int strip = 0;             // the height of the strip for menus; 0: there is none now
  int tools = 0;             // and of the one for the toolbar
  bool isCovered = false;    // the strips lie over the content's top, as the content fills the screen
  bool coversMenus = false;  // the program has made it full screen; for the user the strips stay above the content
  int normalStrip = 0;       // above the content when the frame was neither maximised nor full screen
  HIToolbarRef toolbar{};
  bool showsToolbar = false;
  WindowRef parent = nullptr;
  Handle<WindowRecord> number{this};
};

namespace {
// Sorted by layer, highest first, which BringForward keeps up. Never destroyed, so that code which
// runs at exit can still use it.
std::vector<WindowRef>& Windows() {
  static auto& windows = *new std::vector<WindowRef>;
  return windows;
}

WindowRef underMouse;

// Indexed by WindowClass, so both must have the same order.
constexpr FrameKind kFrames[] = {FrameKind::kDocument,       FrameKind::kDialog, FrameKind::kPlain,
                                 FrameKind::kSheet,          FrameKind::kDrawer, FrameKind::kFloating,
                                 FrameKind::kGlobalFloating, FrameKind::kPopup};

bool Floats(WindowRef window) { return window->spec.windowClass >= WindowClass::kFloating; }
// Classes below kFloating share layer 0, whereas kFloating is 5, kGlobalFloating 6 and kPopup 7.
// This and Floats depend on the order in the enum.
int Layer(WindowRef window) { return Floats(window) ? int(window->spec.windowClass) : 0; }

// To the front of its like, with the windows that belong to it.
void BringForward(WindowRef window) {
  std::erase(Windows(), window);
  // It goes before the first window of its own or a lower layer: among others with layers 7, 5, 0
  // and 0, a document lands third.
  auto isBehind = [&](WindowRef other) { return Layer(other) <= Layer(window); };
  Windows().insert(std::ranges::find_if(Windows(), isBehind), window);
  // From back to front, so that children of one layer keep their order. A copy, because the
  // recursion changes the list. Parents must not form a ring, or this would never end.
  for (WindowRef each : std::vector(Windows().rbegin(), Windows().rend()))
    if (each->parent == window) BringForward(each);
}

// Content with left 100, top 100, right 500 and bottom 300 under strips of 20 gives x 100, y 80,
// width 400 and height 220. ContentOf turns that back.
Box ToFrame(const Rect& content, int strip) {
  return {content.left, content.top - strip, content.right - content.left, content.bottom - content.top + strip};
}

Rect ToRect(int64_t left, int64_t top, int64_t width, int64_t height) {
  return {ToCoordinate(top), ToCoordinate(left), ToCoordinate(top + height), ToCoordinate(left + width)};
}

Rect ContentOf(const Box& frame, int strip) {
  return ToRect(frame.x, frame.y + strip, frame.width, frame.height - strip);
}

Rect Content(WindowRef window) {
  const Rect content = GetWindowBounds(window);
  return OffsetRect(content, -content.left, -content.top);
}

int Strips(WindowRef window) { return window->strip + window->tools; }
int StripAbove(WindowRef window) { return window->isCovered ? 0 : Strips(window); }

// What of the port may be drawn: not what lies below the strips.
Region Uncovered(WindowRef window) {
  Rect open = kEverywhere;
  if (window->isCovered) open.top = ToCoordinate(Strips(window));
  return Region(open);
}

// After each change of place or size the frame may have other pixels.
void FollowFrame(WindowRef window) {
  // Needs the heights from PlaceStrips and the frame's new bounds. The strips are part of the
  // frame, so they are drawn again at the end.
  const Rect place = GetWindowBounds(window), content = Content(window);
  window->port.SetSurface(window->frame->Pixels(), 0, StripAbove(window), content.right, content.bottom);
  window->port.onScreen = {place.top, place.left};
  // Kept only while the extent is normal, so that GetNormalWindowBounds can find the content's
  // place later, whatever the strips are by then.
  if (GetWindowExtent(window).IsNormal()) window->normalStrip = StripAbove(window);
  DrawMenuStrip(GetWindowStrip(window));
  if (window->toolbar) DrawToolbar(window->toolbar);
}

bool FillsScreen(const Rect& content) {
  // Exactly the whole of one screen: a window over just its usable part doesn't count.
  return std::ranges::any_of(GetScreens(), [&](const ScreenArea& each) { return each.all == content; });
}

// Sets only the heights and the cover; the caller goes on to FollowFrame. It also judges what
// fills the screen, since a frame that the user made full screen keeps its strips above the
// content.
void PlaceStrips(WindowRef window, bool fillsScreen) {
  window->strip = window->spec.showsMenus ? MenuStripHeight() : 0;
  window->tools = window->toolbar && window->showsToolbar ? theme::kToolbarHeight : 0;
  const bool isCovered = Strips(window) && fillsScreen;
  if (std::exchange(window->isCovered, isCovered) != isCovered) window->port.SetVisible(Uncovered(window));
}

// The strips have other heights now. A frame that can't grow with them leaves the content another size.
void FollowStrips(WindowRef window) {
  // normalStrip still has the old height here, so the content is found where it was and the frame
  // grows upwards: with content at 100 and a strip that goes from 0 to 20, the frame's top moves
  // from 100 to 80.
  if (const Extent& extent = GetWindowExtent(window); extent.IsNormal()) {
    SetWindowBounds(window, GetNormalWindowBounds(window));
  } else {
    // The frame stays as it is, and the content gets smaller or larger instead. The posted input
    // tells of that, as the frame has no change to tell.
    PlaceStrips(window, extent.fullScreen && window->coversMenus);
    FollowFrame(window);
    TheDisplay().Post({.kind = Input::kSized, .frame = window->frame.get()});
  }
  SetWindowSizeLimits(window, window->limits);
  InvalWindowRgn(window, Region(Content(window)));
}
}  // namespace

// ---- Life ----

WindowRef CreateNewWindow(const WindowSpec& spec) {
  auto* window = new WindowRecord{.spec = spec, .frame = {}, .port = {}, .invalid = {}};
  PlaceStrips(window, FillsScreen(spec.bounds));
  window->frame = TheDisplay().MakeFrame({.kind = kFrames[int(spec.windowClass)],
                                          .bounds = ToFrame(spec.bounds, StripAbove(window)),
                                          .title = spec.title,
                                          .closeBox = spec.closeBox,
                                          .zoomBox = spec.zoomBox,
                                          .collapseBox = spec.collapseBox,
                                          .sizable = spec.growBox,
                                          .isModal = spec.isModal});
  window->port.show = [window](const Region& part) {
    // The port's row 0 is the frame's row StripAbove, which is asked at each call because the
    // strips may change.
    window->frame->Present(ToCairo(OffsetRgn(part, 0, StripAbove(window))));
  };
  FollowFrame(window);
  window->invalid = Region(Content(window));
  BringForward(window);
  return window;
}

void DisposeWindow(WindowRef window) {
  // First, while the window is still in the list: HideWindow looks there to learn whether to close
  // an open menu.
  HideWindow(window);
  // Children must let go of it, or they would point to a deleted window and its frame.
  // SetWindowParent leaves the list alone, so the loop can go on.
  for (WindowRef each : Windows())
    if (each->parent == window) SetWindowParent(each, nullptr);
  std::erase(Windows(), window);
  if (underMouse == window) underMouse = nullptr;
  if (window->toolbar) window->toolbar->window = nullptr;
  delete window;
}

Frame* GetWindowFrame(WindowRef window) { return window ? window->frame.get() : nullptr; }
void* GetWindowOwner(WindowRef window) { return window->spec.owner; }
int32_t GetWindowNumber(WindowRef window) { return window->number.Number(); }

WindowRef WindowWith(const Frame* frame) {
  auto found = std::ranges::find_if(Windows(), [&](WindowRef each) { return each->frame.get() == frame; });
  return found == Windows().end() ? nullptr : *found;
}
WindowRef WindowUnderMouse() { return underMouse; }
WindowRef FindWindow(Point place) { return WindowWith(TheDisplay().FrameAt(place.h, place.v)); }

WindowRef FollowEvent(const SystemEvent& event) {
  WindowRef window = WindowWith(event.Get<Frame*>("fram"_type).value_or(nullptr));
  // Before the test for null, so that a mouse event with no window of ours clears it.
  if (event.type.eventClass == "mous"_type) underMouse = window;
  if (!window) return nullptr;
  if (event.Is(kWindowActivated)) BringForward(window);
  if (event.Is(kWindowBoundsChanged)) {
    const Box frame = window->frame->Bounds();
    const bool fillsScreen = FillsScreen(ToRect(frame.x, frame.y, frame.width, frame.height));
    window->coversMenus &= GetWindowExtent(window).fullScreen;
    // Filling the screen isn't enough: the strips must have covered the content already, or the
    // program have asked for full screen. The frame is measured, as strips above the content make
    // that smaller than the screen.
    PlaceStrips(window, fillsScreen && (window->isCovered || window->coversMenus));
    FollowFrame(window);
  }
  return window;
}

// ---- Order ----

const std::vector<WindowRef>& GetWindowList() { return Windows(); }

WindowRef FrontNonFloatingWindow() {
  auto isIt = [](WindowRef each) {
    return IsWindowVisible(each) && !Floats(each) && each->spec.windowClass != WindowClass::kDrawer;
  };
  auto found = std::ranges::find_if(Windows(), isIt);
  return found == Windows().end() ? nullptr : *found;
}

void SelectWindow(WindowRef window) {
  // Asked before BringForward, which may make this window the front one and so hide the
  // difference.
  if (!Floats(window) && IsWindowVisible(window) && window != FrontNonFloatingWindow()) CloseOpenMenu();
  BringForward(window);
  if (IsWindowVisible(window)) window->frame->Raise(true);
}

// ---- Showing ----

void ShowWindow(WindowRef window) {
  // One that is visible already isn't brought forward: that is for SelectWindow.
  if (IsWindowVisible(window)) return;
  if (!Floats(window)) CloseOpenMenu();
  BringForward(window);
  window->frame->Show(true);
}

void AwaitShownWindow(WindowRef window) { window->frame->AwaitSight(); }

void HideWindow(WindowRef window) {
  // Asked before hiding, as a hidden window is never the front one.
  if (window == FrontNonFloatingWindow()) CloseOpenMenu();
  window->frame->Show(false);
}

bool IsWindowVisible(WindowRef window) { return window->frame->State().shown; }
void CollapseWindow(WindowRef window, bool collapse) { window->frame->Collapse(collapse); }
bool IsWindowCollapsed(WindowRef window) { return window->frame->State().minimised; }

void SetWindowParent(WindowRef window, WindowRef parent) {
  window->parent = parent;
  window->frame->SetOwner(parent ? parent->frame.get() : nullptr);
}
WindowRef GetWindowParent(WindowRef window) { return window->parent; }

// ---- Place and look ----

Rect GetWindowBounds(WindowRef window, WindowRegion region) {
  const Box box = window->frame->Bounds();
  if (region == WindowRegion::kContent) return ContentOf(box, StripAbove(window));
  const Edges border = window->frame->Border();
  return ToRect(box.x - border.left, box.y - border.top, box.width + border.left + border.right,
                box.height + border.top + border.bottom);
}

void SetWindowBounds(WindowRef window, const Rect& content) {
  PlaceStrips(window, FillsScreen(content));
  window->frame->SetBounds(ToFrame(content, StripAbove(window)));
  FollowFrame(window);
}

Rect GetNormalWindowBounds(WindowRef window) { return ContentOf(window->frame->NormalBounds(), window->normalStrip); }

const Extent& GetWindowExtent(WindowRef window) { return window->frame->State().extent; }

void SetWindowExtent(WindowRef window, const Extent& extent, const Rect& content) {
  if (extent == GetWindowExtent(window)) return;
  if (extent.IsNormal()) window->normalStrip = Strips(window);  // they may have changed while it was larger
  // Set before the frame changes, as FollowEvent needs it if the desktop places the frame later.
  window->coversMenus = extent.fullScreen;
  const Box place = ToFrame(content, extent.fullScreen ? 0 : Strips(window));
  window->frame->SetExtent(extent, place);
  if (window->frame->Bounds() != place) return;  // the desktop tells when it is there
  PlaceStrips(window, extent.fullScreen);
  FollowFrame(window);
}

bool IsWindowBeingSized(WindowRef window) { return window->frame->IsBeingSized(); }

void SetWindowSizeLimits(WindowRef window, const SizeLimits& limits) {
  window->limits = limits;
  const int strip = StripAbove(window);
  // A minimum of 64 for the content becomes 84 for the frame under strips of 20.
  window->frame->SetSizeLimits(limits.minWidth, limits.minHeight + strip, limits.maxWidth, limits.maxHeight + strip);
}

void SetWindowTitle(WindowRef window, const std::string& title) { window->frame->SetTitle(title); }
void SetWindowCloseBox(WindowRef window, bool has) { window->frame->SetCloseBox(has); }

void SetComposingPlace(WindowRef window, const std::optional<Rect>& caret) {
  std::optional<Box> place;
  // No caret stays nothing, an empty one becomes a box of zeros wherever it was, and any other
  // moves down by the strips.
  if (caret) place = Box{};
  if (caret && !EmptyRect(*caret))
    place = Box{caret->left, caret->top + StripAbove(window), caret->right - caret->left, caret->bottom - caret->top};
  window->frame->SetComposing(place);
}
std::u16string EndComposing(WindowRef window) { return window->frame->EndComposing(); }

std::vector<ScreenArea> GetScreens() {
  std::vector<ScreenArea> screens;
  auto rect = [](const Box& box) { return ToRect(box.x, box.y, box.width, box.height); };
  for (const Screen& each : TheDisplay().Screens()) screens.push_back({rect(each.all), rect(each.usable)});
  return screens;
}

uint32_t GetScreenColor(Point place) { return TheDisplay().ColorAt(place.h, place.v); }

// ---- The strip for menus ----

MenuStrip GetWindowStrip(WindowRef window) {
  const Box frame = window->frame->Bounds();
  return {window->frame.get(), ToRect(0, 0, frame.width, window->strip)};
}

void SetWindowShowsMenus(WindowRef window, bool shows) {
  if (std::exchange(window->spec.showsMenus, shows) != shows) FollowStrips(window);
}

void FollowMenuBar() {
  for (WindowRef window : std::vector(Windows())) {
    if (!window->spec.showsMenus) continue;
    // With the same height, drawing is enough. With another one the frame or the content has to
    // follow, and FollowStrips draws the strip as well.
    if (window->strip == MenuStripHeight()) {
      DrawMenuStrip(GetWindowStrip(window));
      continue;
    }
    FollowStrips(window);
  }
}

void SetWindowToolbar(WindowRef window, const HIToolbarRef& toolbar) {
  // The old toolbar lets go first, so that setting the same one again leaves it with its window.
  if (window->toolbar) window->toolbar->window = nullptr;
  window->toolbar = toolbar;
  if (toolbar) toolbar->window = window;
  if (std::exchange(window->showsToolbar, false)) FollowStrips(window);
}
void ShowHideWindowToolbar(WindowRef window, bool show) {
  if (std::exchange(window->showsToolbar, show) != show) FollowStrips(window);
}
const HIToolbarRef& GetWindowToolbar(WindowRef window) { return window->toolbar; }
MenuStrip GetToolbarStrip(WindowRef window) {
  const Box frame = window->frame->Bounds();
  return {window->frame.get(), ToRect(0, window->strip, frame.width, window->tools)};
}

// ---- Drawing ----

GrafPtr GetWindowPort(WindowRef window) { return &window->port; }

void InvalWindowRgn(WindowRef window, const Region& region) {
  // Clipped to the content, so that a region wholly outside calls for no update.
  window->invalid = UnionRgn(window->invalid, SectRgn(region, Region(Content(window))));
}
void ValidWindowRgn(WindowRef window, const Region& region) { window->invalid = DiffRgn(window->invalid, region); }
const Region& GetInvalidRgn(WindowRef window) { return window->invalid; }

bool NeedsUpdate(WindowRef window) {
  return IsWindowVisible(window) && !IsWindowCollapsed(window) && !EmptyRgn(window->invalid);
}
bool AnyWindowNeedsUpdate() { return std::ranges::any_of(Windows(), NeedsUpdate); }

void BeginUpdate(WindowRef window) {
  // Empties the invalid region before anything is drawn, so that what becomes invalid during the
  // update waits for the next one.
  window->port.SetVisible(SectRgn(std::exchange(window->invalid, {}), Uncovered(window)));
}
void EndUpdate(WindowRef window) {
  window->port.SetVisible(Uncovered(window));
  QDFlushPortBuffer(&window->port);
}

void SetWindowHighlight(WindowRef window, const Region& part) {
  std::vector<Box> boxes;
  // The frame wants its own coordinates: row 0 of the content is row 20 under strips of 20.
  ForEachBox(ToCairo(OffsetRgn(part, 0, StripAbove(window))), [&](const auto& box) {
    boxes.push_back({box.x, box.y, box.width, box.height});
  });
  window->frame->SetHighlight(std::move(boxes));
}
}  // namespace qz
