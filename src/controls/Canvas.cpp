#include "controls/Canvas.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "controls/ContainerControl.h"
#include "graphics/RuntimeGraphics.h"
#include "graphics/runPicture.h"
#include "platform/toolbox/Theme.h"
#include "qzruntime/controls/Canvas.h"
#include "qzruntime/graphics/RuntimeGraphics.h"
#include "strings/TextEncodingUtil.h"
#include "ui/ClassLib/window.h"
#include "ui/eventLayer.h"

namespace qz {
namespace {
CanvasControl* Canvas(RuntimeObject* canvas) { return Instance<CanvasControl>(canvas); }

Rect Grown(const Rect& rect, int by) {
  return {ToCoordinate(rect.top - by), ToCoordinate(rect.left - by), ToCoordinate(rect.bottom + by),
          ToCoordinate(rect.right + by)};
}

std::vector<RuntimeCanvas*>& Canvases() {  // that are on a window
  static auto& canvases = *new std::vector<RuntimeCanvas*>;
  return canvases;
}
}  // namespace

RuntimeCanvas::RuntimeCanvas(const RuntimeControl& control) : ClickablePane(control, CanvasHooks.mouse) {
  Canvases().push_back(this);
}
RuntimeCanvas::~RuntimeCanvas() { std::erase(Canvases(), this); }

// ---- Drawing ----

Rect RuntimeCanvas::UpdateBounds() const { return Grown(Bounds(), kFocusRing); }

void RuntimeCanvas::Redraw(Graphics& graphics) {
  if (!Control()) return;
  const Object canvas(Control());
  const bool isOnWindow = graphics.OwnerPane() == this;
  DrawBackdrop(graphics, *Canvas(canvas.get()));
  FirePaint(CanvasHooks.Paint, canvas.get(), graphics, Bounds());
  if (isOnWindow && Control() && Canvas(canvas.get())->useFocusRing && GetFocusPane() == this &&
      graphics.BeginDrawing())
    DrawThemeFocusRing(Bounds());
}

void RuntimeCanvas::InvalidateChangedBackdrop() {
  if (!Control()) return;
  CanvasControl& canvas = *Canvas(Control());
  Drawable* picture = ImageOf(canvas.backdrop);
  if (!picture || picture->Changes() == canvas.drawnBackdrop) return;
  canvas.drawnBackdrop = picture->Changes();  // now: a hidden one isn't drawn, and would be invalid for ever
  InvalidatePane();
}

void RuntimeCanvas::EstablishDrawingSurface() {
  ClickablePane::EstablishDrawingSurface();
  ClipKeptGraphics();
}
void RuntimeCanvas::ClipKeptGraphics() {
  RuntimeObject* kept = Control() ? Canvas(Control())->graphics : nullptr;
  if (Graphics* context = kept ? ContextOf(kept) : nullptr) context->setVisibleRgn(Region(Seen()));
}

void RuntimeCanvas::Scroll(const Rect& rect, int dx, int dy, bool moveControls) {
  const Rect scrolled = SectRect(rect, Bounds());
  ScrollRect(scrolled, ToCoordinate(dx), ToCoordinate(dy));
  RedrawAbove(scrolled, ToCoordinate(dx), ToCoordinate(dy));
  if (!moveControls) return;
  const std::vector<SubPane*> children = Children();
  Hold hold(children);
  for (SubPane* child : children)
    if (!child->IsClosing())  // all the way, in 16 bits: the same scroll back returns it
      child->MovePane(OffsetRect(child->Bounds(), static_cast<int16_t>(dx), static_cast<int16_t>(dy)));
}

// ---- The keyboard ----

bool RuntimeCanvas::AcceptFocus() const {
  return Control() && Canvas(Control())->acceptFocus && IsEnabled() && IsShown();
}

bool RuntimeCanvas::HandleKeyPress(char character, int, int) {
  if (!Control() || (character == keychar::kTab && !Canvas(Control())->acceptTabs)) return false;
  return KeyDown(string(std::string_view(&character, 1), GetSystemEncoding()));
}
bool RuntimeCanvas::HandleUnicodeInput(char32_t character, int key, int modifiers) {
  if (character < 0x80) return HandleKeyPress(static_cast<char>(character), key, modifiers);
  return KeyDown(UnicodeChar(character, kUTF8));
}

void RuntimeCanvas::EnableMenuOptions() {
  Hold hold(this);
  if (Control()) CanvasHooks.EnableMenuItems.Fire(Control());
  if (!hold.IsClosing()) ClickablePane::EnableMenuOptions();
}

void RuntimeCanvas::DrawBackdrop(Graphics& graphics, CanvasControl& canvas) const {
  const PictureContents picture = ContentsOf(canvas.backdrop);
  if (!picture.pixels) return;
  canvas.drawnBackdrop = picture.pixels->Changes();
  const Rect part = ToRect(0, 0, std::min(picture.width, Width()), std::min(picture.height, Height()));
  graphics.StretchFromOffscreen(OffsetRect(part, Bounds().left, Bounds().top), *picture.pixels, part,
                                picture.whiteIsTransparent);
}

// Other panes lie on this one: their pixels move along, although they stay, or are drawn anew where they go.
void RuntimeCanvas::RedrawAbove(const Rect& scrolled, int dx, int dy) {
  const Window* window = GetWindow();
  if (!window) return;
  const std::vector<SubPane*>& panes = window->Panes();
  for (auto each = std::ranges::find(panes, this); each != panes.end(); ++each) {
    if (*each == this || !(*each)->IsShown()) continue;
    const Rect covered = SectRect((*each)->UpdateBounds(), scrolled);
    if (EmptyRect(covered)) continue;
    InvalidatePaneRect(covered);
    InvalidatePaneRect(SectRect(OffsetRect(covered, dx, dy), scrolled));
  }
}

void RuntimeCanvas::FocusHasChanged(const Event<void()>& event) {
  if (!Control()) return;
  if (Canvas(Control())->useFocusRing) InvalidatePane();
  event.Fire(Control());
}

bool RuntimeCanvas::KeyDown(const string& key) {
  if (!Control()) return false;
  Hold hold(this);
  return CanvasHooks.KeyDown.Fire(Control(), key.storage()).result || hold.IsClosing();
}

ObjectDefinition* CanvasClass() {
  static ObjectDefinition* const definition =
      Define({.name = "Canvas",
              .super = RectControlClass(),
              .objectSize = sizeof(CanvasControl),
              .initializer = Code<RuntimeCanvasInitializer>(),
              .finalizer = Code<RuntimeCanvasDestructor>(),
              .properties = {Property<canvasGraphicsGetter>("Graphics As Graphics"),
                             Field<canvasBackdropSetter>("Backdrop As Picture", QZ_FIELD(CanvasControl, backdrop)),
                             Field("AcceptFocus As Boolean", QZ_FIELD(CanvasControl, acceptFocus)),
                             Field("AcceptTabs As Boolean", QZ_FIELD(CanvasControl, acceptTabs)),
                             Field("UseFocusRing As Boolean", QZ_FIELD(CanvasControl, useFocusRing)),
                             Field("EraseBackground As Boolean", QZ_FIELD(CanvasControl, eraseBackground))},
              .methods = {Method<canvasScroll>(
                  "Scroll(dx As Integer, dy As Integer, x As Integer = 0, y As Integer = 0, width As Integer = -10000, "
                  "height As Integer = -10000, moveControls As Boolean = True)")},
              .events = Events(CanvasHooks),
              .handlers = {Handler<CanvasCreatePane>(ControlHooks.CreatePane)}});
  return definition;
}

void InvalidateChangedCanvases() {
  for (RuntimeCanvas* each : Canvases()) each->InvalidateChangedBackdrop();
}

QZ_EXPORT void CanvasCreatePane(RuntimeObject* canvas) {
  RuntimeControl& control = Canvas(canvas)->control;
  control.pane = ContainerOf(canvas) ? NewContainerPane(control) : new RuntimeCanvas(control);
}
QZ_EXPORT void RuntimeCanvasInitializer(RuntimeObject*) {}
QZ_EXPORT void RuntimeCanvasDestructor(RuntimeObject* canvas) {
  RuntimeUnlockObject(std::exchange(Canvas(canvas)->graphics, nullptr));
  RuntimeUnlockObject(std::exchange(Canvas(canvas)->backdrop, nullptr));
}

QZ_EXPORT RuntimeObject* canvasGraphicsGetter(RuntimeObject* canvas, intptr_t) {
  auto* pane = PaneOf<RuntimeCanvas>(canvas);
  if (!pane) return nullptr;
  RuntimeObject*& kept = Canvas(canvas)->graphics;
  if (!kept) kept = NewGraphics(nullptr);
  if (!kept) return nullptr;
  if (const Graphics* context = ContextOf(kept); !context || context->OwnerPane() != pane)  // its window was reopened
    SetContext(kept, pane->getGraphics());
  pane->ClipKeptGraphics();
  return RuntimeLockObject(kept);
}

QZ_EXPORT void canvasBackdropSetter(RuntimeObject* canvas, intptr_t, RuntimeObject* picture) {
  objSetter(canvas, offsetof(CanvasControl, backdrop), picture);
  if (SubPane* pane = PaneOf(canvas)) pane->InvalidatePane();
}

QZ_EXPORT void canvasScroll(RuntimeObject* canvas, int32_t dx, int32_t dy, int32_t x, int32_t y, int32_t width,
                            int32_t height, uint8_t moveControls) {
  auto* pane = PaneOf<RuntimeCanvas>(canvas);
  if (!pane || (!dx && !dy)) return;
  const Rect& bounds = pane->Bounds();
  pane->Scroll(ToRect(int64_t{bounds.left} + x, int64_t{bounds.top} + y, width == kSizeNotGiven ? pane->Width() : width,
                      height == kSizeNotGiven ? pane->Height() : height),
               dx, dy, moveControls);
}
}  // namespace qz
