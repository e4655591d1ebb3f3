// The display in memory: frames composed with the theme's title bars, and posted input alone. It is its own window
// manager: a click brings a document to the front, title bars move it and close it.
#include <algorithm>
#include <map>
#include <ranges>

#include "platform/display/Display.h"
#include "platform/display/ThemeDrawing.h"
#include "platform/drawing/Port.h"

namespace qz {
namespace {
using theme::TitleBox;

Surface NewSurface(int width, int height, int scale, uint32_t color) {
  Surface surface(
      cairo_image_surface_create(CAIRO_FORMAT_RGB24, std::max(width, 1) * scale, std::max(height, 1) * scale));
  cairo_surface_set_device_scale(surface.get(), scale, scale);
  theme::Fill(surface.get(), color);
  return surface;
}

class MemoryDisplay;

class MemoryFrame : public Frame {
 public:
  MemoryFrame(MemoryDisplay& display, const FrameSpec& spec);
  ~MemoryFrame() override;

  cairo_surface_t* Pixels() override { return pixels_.get(); }
  void Present(const cairo_region_t* changed) override;
  Box Bounds() const override { return spec_.bounds; }
  Edges Border() const override;
  void SetBounds(const Box& box) override;
  void SetExtent(const Extent& extent, const Box& place) override;
  bool IsBeingSized() const override;
  void SetSizeLimits(int, int, int, int) override {}  // nobody sizes it here but the application
  void SetTitle(const std::string& title) override { spec_.title = title; }
  void SetCloseBox(bool has) override { spec_.closeBox = has; }
  void Show(bool shown) override;
  void Raise(bool activate) override;
  void Lower() override;
  void Collapse(bool collapsed) override;
  void SetOwner(Frame* owner) override;
  void SetComposing(const std::optional<Box>&) override {}
  std::u16string EndComposing() override { return std::exchange(composed_, {}); }  // all is kept as it is

  void Compose(const std::u16string& text) { composed_ = text; }

  const FrameSpec& Spec() const { return spec_; }
  Frame* Owner() const { return owner_; }
  cairo_surface_t* Seen() { return seen_.get(); }
  bool IsVisible() const { return state_.shown && !state_.minimised; }
  bool CanBeActive() const;
  bool Floats() const { return spec_.kind == FrameKind::kFloating || spec_.kind == FrameKind::kGlobalFloating; }
  int Layer() const;
  theme::TitleBar TitleBar() const;
  Box OuterBounds() const;

 private:
  MemoryDisplay& display_;
  FrameSpec spec_;
  Frame* owner_ = nullptr;
  Surface pixels_, seen_;  // drawn, and presented
  std::u16string composed_;
};

class MemoryDisplay : public Display {
 public:
  MemoryDisplay(std::vector<Screen> screens, int scale) : screens_(std::move(screens)), scale_(scale) {
    for (const Screen& each : screens_) {
      width_ = std::max(width_, each.all.x + each.all.width);
      height_ = std::max(height_, each.all.y + each.all.height);
    }
  }

  std::unique_ptr<Frame> MakeFrame(const FrameSpec& spec) override {
    return std::make_unique<MemoryFrame>(*this, spec);
  }
  std::string FontName() override { return "DejaVu Sans"; }
  std::vector<Screen> Screens() override { return screens_; }
  int Scale() const override { return scale_; }
  Frame* FrameAt(int x, int y) override { return FrameAt(x, y, true); }
  bool IsAttended() const override { return false; }

  void SetClipboard(ClipboardData data, Exchange which) override { clipboards_[which] = std::move(data); }
  std::vector<std::string> ClipboardTypes(Exchange which) override {
    std::vector<std::string> types;
    for (auto& [type, bytes] : clipboards_[which]) types.push_back(type);
    return types;
  }
  std::optional<std::string> Clipboard(const std::string& wanted, Exchange which) override {
    for (auto& [type, bytes] : clipboards_[which])
      if (type == wanted) return bytes();
    return std::nullopt;
  }
  void Beep() override {}
  Surface Snapshot(const std::optional<Box>& part) override;

 protected:
  void Collect() override {}
  bool Deliver(Input& input) override;
  void ShowPointer() override {}

 private:
  friend class MemoryFrame;
  bool DeliverMouse(Input& input);
  bool DeliverToTitleBar(const Input& input);
  MemoryFrame* FrameAt(int x, int y, bool withTitleBars) const;
  MemoryFrame* FrontPopup() const;
  void Place(MemoryFrame* frame, bool inFront);
  void ActivateFront();  // after the active one has gone
  // What the user will do only now, such as the keys for a dialog that opens. News of windows come before it.
  std::deque<Input>::iterator PostedAhead();

  const std::vector<Screen> screens_;
  int width_ = 0, height_ = 0;  // of all of them
  const int scale_;
  std::vector<MemoryFrame*> frames_;  // from the front to the back
  std::map<Exchange, ClipboardData> clipboards_;

  // What a button went down on; until it is up again, the mouse belongs to that.
  struct {
    MemoryFrame* frame = nullptr;
    bool isTitleBar = false;
    TitleBox box = TitleBox::kNone;
    int x = 0, y = 0;  // within the frame
  } pressed_;
};

// ---- Frames ----

void MemoryFrame::Present(const cairo_region_t* changed) {
  CopyPixels(pixels_.get(), seen_.get(), changed);
  if (highlight_.empty()) return;
  cairo_t* painter = cairo_create(seen_.get());
  for (const Box& each : highlight_) cairo_rectangle(painter, each.x, each.y, each.width, each.height);
  theme::SetColor(painter, theme::kHighlight);
  cairo_fill(painter);
  cairo_destroy(painter);
}

MemoryFrame::MemoryFrame(MemoryDisplay& display, const FrameSpec& spec) : display_(display), spec_(spec) {
  spec_.bounds = {};
  SetBounds(spec.bounds);
  display_.Place(this, true);
}

MemoryFrame::~MemoryFrame() {
  Show(false);
  display_.Forget(this);
  std::erase(display_.frames_, this);
  for (MemoryFrame* each : display_.frames_)
    if (each->owner_ == this) each->owner_ = nullptr;
  if (display_.pressed_.frame == this) display_.pressed_ = {};
}

bool MemoryFrame::CanBeActive() const {
  return IsVisible() && spec_.kind != FrameKind::kDrawer && !Floats() && Layer() == 0;
}

int MemoryFrame::Layer() const {
  if (spec_.kind >= FrameKind::kPopup) return 3;
  if (owner_) return 0;
  if (spec_.kind == FrameKind::kGlobalFloating) return 2;
  return spec_.kind == FrameKind::kFloating;
}

theme::TitleBar MemoryFrame::TitleBar() const {
  return {.content = spec_.bounds,
          .title = spec_.title,
          .active = display_.active_ == this || Floats() || Layer() > 0,
          .isSmall = Floats() || Layer() > 0,
          .isLine = !qz::HasTitleBar(spec_.kind),
          .closeBox = spec_.closeBox,
          .collapseBox = spec_.collapseBox,
          .zoomBox = spec_.zoomBox};
}

Edges MemoryFrame::Border() const { return spec_.kind >= FrameKind::kPopup ? Edges() : TitleBar().Widths(); }

Box MemoryFrame::OuterBounds() const {
  Edges border = Border();
  const Box& inner = spec_.bounds;
  return {inner.x - border.left, inner.y - border.top, inner.width + border.left + border.right,
          inner.height + border.top + border.bottom};
}

void MemoryFrame::SetExtent(const Extent& extent, const Box& place) {
  const Box normal = extent.IsNormal() ? place : normal_;
  SetBounds(place);
  normal_ = normal;
  state_.extent = extent;
}

bool MemoryFrame::IsBeingSized() const { return display_.pointer_.buttons; }

void MemoryFrame::SetBounds(const Box& box) {
  state_.extent = {};
  bool isSized = !pixels_ || box.width != spec_.bounds.width || box.height != spec_.bounds.height;
  const int dx = box.x - spec_.bounds.x, dy = box.y - spec_.bounds.y;
  spec_.bounds = normal_ = box;
  for (MemoryFrame* each : display_.frames_)
    if (each->owner_ == this && FollowsOwner(each->spec_.kind)) each->SetBounds(Moved(each->Bounds(), dx, dy));
  if (!isSized) return;
  for (Surface* each : {&pixels_, &seen_}) {
    Surface larger = NewSurface(box.width, box.height, display_.Scale(), theme::kWindow);
    if (*each) CopyPixels(each->get(), larger.get(), nullptr);
    *each = std::move(larger);
  }
}

void MemoryFrame::SetOwner(Frame* owner) {
  if (std::exchange(owner_, owner) != owner && Floats()) display_.Place(this, true);
}

void MemoryFrame::Show(bool shown) {
  if (shown == state_.shown) return;
  state_.shown = shown;
  if (shown)
    Raise(true);
  else if (display_.active_ == this)
    display_.ActivateFront();
}

void MemoryFrame::Raise(bool activate) {
  display_.Place(this, true);
  if (activate && CanBeActive()) display_.SetActive(this, display_.PostedAhead());
}

void MemoryFrame::Lower() {
  display_.Place(this, false);
  if (display_.active_ == this) display_.ActivateFront();
}

void MemoryFrame::Collapse(bool collapsed) {
  if (collapsed == state_.minimised) return;
  state_.minimised = collapsed;
  display_.Post({.kind = collapsed ? Input::kCollapsed : Input::kExpanded, .frame = this});
  if (!collapsed)
    Raise(true);
  else if (display_.active_ == this)
    display_.ActivateFront();
}

// ---- The display ----

void MemoryDisplay::Place(MemoryFrame* frame, bool inFront) {
  std::erase(frames_, frame);
  auto isBehind = [&](MemoryFrame* other) {
    return inFront ? other->Layer() <= frame->Layer() : other->Layer() < frame->Layer();
  };
  frames_.insert(std::find_if(frames_.begin(), frames_.end(), isBehind), frame);
  for (MemoryFrame* each : std::vector(frames_.rbegin(), frames_.rend()))
    if (each->Owner() == frame) Place(each, true);  // it stays over its owner
}

std::deque<Input>::iterator MemoryDisplay::PostedAhead() {
  return std::ranges::find_if(queue_, [](const Input& each) { return each.kind <= Input::kText || !each.frame; });
}

void MemoryDisplay::ActivateFront() {
  auto front = std::find_if(frames_.begin(), frames_.end(), [](MemoryFrame* each) { return each->CanBeActive(); });
  SetActive(front == frames_.end() ? nullptr : *front, PostedAhead());
}

MemoryFrame* MemoryDisplay::FrontPopup() const {
  auto isPopup = [](MemoryFrame* each) { return each->IsVisible() && each->Spec().kind == FrameKind::kPopup; };
  auto found = std::find_if(frames_.begin(), frames_.end(), isPopup);
  return found == frames_.end() ? nullptr : *found;
}

MemoryFrame* MemoryDisplay::FrameAt(int x, int y, bool withTitleBars) const {
  for (MemoryFrame* each : frames_)
    if (each->IsVisible() && each->Spec().kind != FrameKind::kTag &&
        (withTitleBars ? each->OuterBounds() : each->Bounds()).Contains(x, y))
      return each;
  return nullptr;
}

bool MemoryDisplay::Deliver(Input& input) {
  switch (input.kind) {
    case Input::kDown:
    case Input::kUp:
    case Input::kMove:
    case Input::kWheel:
      return DeliverMouse(input);
    case Input::kKey:
    case Input::kKeyUp:
    case Input::kText:
      input.frame = active_;
      if (input.composed && active_) static_cast<MemoryFrame*>(active_)->Compose(input.composed->text);
      return true;
    case Input::kDragOver:
    case Input::kDrop:
      input.frame = FrameAt(input.x, input.y, false);
      return true;
    case Input::kActivated:  // without a frame: the application comes to the front, or leaves it
      if (!input.frame) ActivateFront();
      return input.frame;
    case Input::kDeactivated:
      if (!input.frame) SetActive(nullptr, queue_.begin());
      return input.frame;
    default:
      return true;
  }
}

bool MemoryDisplay::DeliverMouse(Input& input) {
  if (MemoryFrame* popup = FrontPopup()) {
    if (input.kind == Input::kUp && !pointer_.buttons) pressed_ = {};
    input.frame = FrameAt(input.x, input.y, false);
    if (!input.frame) input.frame = popup;
    return true;
  }
  if (pressed_.frame && pressed_.isTitleBar) return DeliverToTitleBar(input);
  MemoryFrame* under = pressed_.frame ? pressed_.frame : FrameAt(input.x, input.y, true);
  input.frame = under;
  if (input.kind == Input::kUp && !pointer_.buttons) pressed_ = {};
  if (input.kind != Input::kDown || pressed_.frame) return under || input.kind == Input::kMove;
  if (!under) return false;

  bool isInside = under->Bounds().Contains(input.x, input.y);
  pressed_ = {under, !isInside, under->TitleBar().BoxAt(input.x, input.y), input.x - under->Bounds().x,
              input.y - under->Bounds().y};
  if (!under->CanBeActive() || active_ == under) return isInside;
  Place(under, true);
  input.activates = true;
  if (isInside) queue_.push_front(input);  // comes again, after the news of the activation
  SetActive(under, queue_.begin());
  return false;
}

bool MemoryDisplay::DeliverToTitleBar(const Input& input) {
  MemoryFrame* frame = pressed_.frame;
  if (input.kind == Input::kMove && pressed_.box == TitleBox::kNone) {
    Box moved = frame->Bounds();
    moved.x = input.x - pressed_.x, moved.y = input.y - pressed_.y;
    frame->SetBounds(moved);
    queue_.push_front({.kind = Input::kMoved, .frame = frame, .time = input.time});
  }
  if (input.kind != Input::kUp || pointer_.buttons) return false;
  TitleBox box = pressed_.box == frame->TitleBar().BoxAt(input.x, input.y) ? pressed_.box : TitleBox::kNone;
  pressed_ = {};
  if (box == TitleBox::kCollapse) frame->Collapse(true);
  if (box == TitleBox::kClose || box == TitleBox::kZoom)
    queue_.push_front(
        {.kind = box == TitleBox::kClose ? Input::kCloseBox : Input::kZoomBox, .frame = frame, .time = input.time});
  return false;
}

Surface MemoryDisplay::Snapshot(const std::optional<Box>& part) {
  const auto [x, y, width, height] = part.value_or(Box{0, 0, width_, height_});
  Surface screen = NewSurface(width, height, scale_, theme::kDesktop);
  const GrafPtr before = PortInUse();
  {
    GrafPort port(screen.get(), {ToCoordinate(y), ToCoordinate(x), ToCoordinate(y + height), ToCoordinate(x + width)});
    SetPort(&port);
    cairo_t* painter = port.Painter();
    for (MemoryFrame* each : std::views::reverse(frames_)) {
      if (!each->IsVisible()) continue;
      const Box box = each->Bounds();
      if (each->Spec().kind < FrameKind::kPopup) each->TitleBar().Draw();
      cairo_set_source_surface(painter, each->Seen(), box.x, box.y);
      cairo_pattern_set_filter(cairo_get_source(painter), CAIRO_FILTER_NEAREST);
      cairo_rectangle(painter, box.x, box.y, box.width, box.height);
      cairo_fill(painter);
    }
  }
  SetPort(before);
  cairo_surface_flush(screen.get());
  return screen;
}
}  // namespace

std::unique_ptr<Display> NewMemoryDisplay(std::vector<Screen> screens, int scale) {
  return std::make_unique<MemoryDisplay>(std::move(screens), scale);
}
std::unique_ptr<Display> NewMemoryDisplay(int width, int height, int scale) {
  const Box all{0, 0, width, height};
  return NewMemoryDisplay({{all, all}}, scale);
}
}  // namespace qz
