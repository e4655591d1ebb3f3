// Scroll bars and sliders. All lengths are counted along the control, from the end where its minimum is.
#include <optional>
#include <utility>

#include "platform/toolbox/ControlRecord.h"
#include "platform/toolbox/Events.h"

namespace qz {
namespace {
constexpr int kShortestThumb = 20, kSliderThumb = 16;

// Adding half of the whole before dividing does the rounding: Share(100, 2, 3) is 201 / 3 = 67.
// The whole must not be 0, which callers make sure of first.
int64_t Share(int64_t of, int64_t part, int64_t whole) { return (of * part + whole / 2) / whole; }  // to the nearest

// Every length is worked out anew from spec, page and dragged, so nothing needs refreshing when
// the bounds or the value change. Drawing, hit testing and dragging share these lengths and
// therefore agree on where the thumb is.
struct Scroller : ControlRecord {
  explicit Scroller(const ControlSpec& made) : ControlRecord(made) {}

  void Draw() const override;
  int PartAt(Point point) const override;
  int Track(int part, const ControlAction& action) override;
  bool SetData(int part, OSType name, const std::any& value) override;

  bool IsSlider() const { return spec.procID < kScrollBarProc; }
  int64_t Range() const { return int64_t{spec.maximum} - spec.minimum; }

  // ---- Lengths ----

  bool IsVertical() const { return Height() > Width(); }
  // An upright slider has its minimum at the bottom, an upright scroll bar at the top.
  bool IsUpwards() const { return IsSlider() && IsVertical(); }
  int Width() const { return spec.bounds.right - spec.bounds.left; }
  int Height() const { return spec.bounds.bottom - spec.bounds.top; }
  int Length() const { return std::max(Width(), Height()); }
  // Square unless the bar is short: 16 by 100 gives arrows of 16, but 16 by 30 gives 10, which
  // leaves a third for the groove.
  int Arrow() const { return IsSlider() ? 0 : std::min({Width(), Height(), Length() / 3}); }
  int Groove() const { return Length() - 2 * Arrow(); }  // in which the thumb moves
  int Thumb() const {
    if (IsSlider()) return std::min({kSliderThumb, Width(), Height()});
    // The thumb is to the groove as the page is to everything: a groove of 200, a page of 50 and a
    // range of 150 give 200 * 50 / 200 = 50.
    const int64_t shown = std::max(page, 0), wished = shown ? Share(Groove(), shown, Range() + shown) : 0;
    // The lower limit is cut to the groove as well, because clamp needs limits in order.
    return static_cast<int>(std::clamp<int64_t>(wished, std::min(kShortestThumb, Groove()), Groove()));
  }
  int Room() const { return Groove() - Thumb(); }  // for the thumb to move
  int ThumbStart() const {
    if (Range() <= 0) return Arrow();
    // While the thumb is held without an action it follows dragged, as spec.value still has the
    // old value.
    const int64_t value =
        std::clamp(hilite == kThumbPart ? dragged.value_or(spec.value) : spec.value, spec.minimum, spec.maximum);
    return Arrow() + static_cast<int>(Share(Room(), value - spec.minimum, Range()));
  }
  int At(Point point) const {
    if (!IsVertical()) return point.h - spec.bounds.left;
    // The bottom edge lies just outside the bounds, so the lowest row of pixels is 0.
    return IsUpwards() ? spec.bounds.bottom - 1 - point.v : point.v - spec.bounds.top;
  }
  Rect Part(int start, int length) const {
    Rect part = spec.bounds;
    if (!IsVertical()) {
      part.left = ToCoordinate(part.left + start);
      part.right = ToCoordinate(part.left + length);
    } else {
      part.top = ToCoordinate(IsUpwards() ? part.bottom - start - length : part.top + start);
      part.bottom = ToCoordinate(part.top + length);
    }
    return part;
  }

  int32_t page = 1;
  std::optional<int32_t> dragged;  // where the thumb is while it is held, and the value isn't yet
};

void Scroller::Draw() const {
  // A scroll bar with nothing to scroll gets an empty thumb; a slider keeps its thumb, at the
  // start.
  const Rect thumb = Range() > 0 ? Part(ThumbStart(), Thumb()) : Rect{};
  if (IsSlider())
    DrawThemeSlider(spec.bounds, Part(ThumbStart(), Thumb()), State());
  else
    DrawThemeScrollBar(spec.bounds, {Part(0, Arrow()), thumb, Part(Length() - Arrow(), Arrow())}, hilite, State());
}

int Scroller::PartAt(Point point) const {
  if (Range() <= 0) return kNoPart;
  const int at = At(point);
  if (at < Arrow()) return kUpPart;
  if (at >= Length() - Arrow()) return kDownPart;
  if (at < ThumbStart()) return kPageUpPart;
  return at < ThumbStart() + Thumb() ? kThumbPart : kPageDownPart;
}

bool Scroller::SetData(int, OSType name, const std::any& value) {
  const int32_t* given = std::any_cast<int32_t>(&value);
  if (name != "page"_type || !given) return false;
  if (std::exchange(page, *given) != *given) Changed();
  return true;
}

// With an action, the thumb takes the value along.
int Scroller::Track(int part, const ControlAction& action) {
  if (part != kThumbPart) return ControlRecord::Track(part, action);
  ControlOwner* const owner = spec.owner;
  const WeakPointer<ControlRecord> alive(this);  // the action can do anything, and so can what goes on meanwhile
  auto isUsable = [&] { return alive && hilite != kDimmed; };
  const int32_t before = spec.value;
  // The drag is measured from these two, so the thumb doesn't jump to put its start under the
  // mouse.
  const int grabbed = At(pressedAt), startBefore = ThumbStart() - Arrow();
  int32_t last = before;
  // An earlier drag leaves its value here, and ThumbStart() would use it as soon as the thumb is
  // highlighted.
  dragged.reset();
  HiliteControl(this, part);
  HeldMouse mouse;
  for (bool isDown = true; isDown;) {
    if (owner) owner->ShowControl();
    if (!isUsable()) return kNoPart;
    // The rest of the turn still runs after the release, so the last place of the mouse counts.
    isDown = mouse.IsDown();
    if (!isUsable()) return kNoPart;
    const int room = Room();
    // Share below would divide by a room of 0. The loop goes on until the release all the same.
    if (!owner || room <= 0 || Range() <= 0) continue;
    const int moved = At(owner->MouseOverControl()) - grabbed;
    const int64_t there = spec.minimum + Share(Range(), std::clamp(startBefore + moved, 0, room), room);
    // With a room of 100 for a range of 1000, the value 234 puts the thumb at 23, which reads back
    // as 230. A press without a move must not change it so.
    const int32_t value = moved ? static_cast<int32_t>(there) : before;  // one place can stand for several
    if (std::exchange(last, value) == value) continue;                   // the action may have chosen another one
    if (action) {
      SetControlValue(this, value);
      action(part);
      if (!isUsable()) return kNoPart;
    } else {
      dragged = value;
      Changed();
    }
  }
  HiliteControl(this, kNoPart);
  // Empty if the drag never led to another value; then the control's value isn't set at all.
  if (dragged) SetControlValue(this, *dragged);
  return part;
}
}  // namespace

std::unique_ptr<ControlRecord> MakeScroller(const ControlSpec& spec) { return std::make_unique<Scroller>(spec); }
}  // namespace qz
