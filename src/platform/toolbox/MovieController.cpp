/*
 * Turns clicks, drags and numbered actions into calls on a movie, and tells when the picture or
 * the strip has to be drawn again. The places of the buttons aren't stored: GetParts works them
 * out from the bounds, look and flags, for the mouse and for drawing alike, so both agree. Drag
 * does nothing unless the Click before it hit the time. Draw notes in drawn_ what it shows, and
 * Idle compares that with the present state.
 */
#include "platform/toolbox/MovieController.h"

#include <algorithm>
#include <cmath>

#include "platform/toolbox/Theme.h"

namespace qz {
namespace {
constexpr int kThumb = 12;
// Near the end of 16 bits, but kAway + 100 still fits.
constexpr int16_t kAway = 32000;
constexpr int kBadge = 16;

Point SizeOf(const Rect& bounds) {
  return {ToCoordinate(bounds.bottom - bounds.top), ToCoordinate(bounds.right - bounds.left)};
}
}  // namespace

MovieController::MovieController(MovieRef movie, const Rect& bounds, int32_t look)
    : movie_(std::move(movie)), bounds_(bounds), shownSize_(SizeOf(bounds)), look_(look) {
  MovieChanged();
}

// ---- Actions ----

void MovieController::DoAction(int16_t action, double parameter) {
  // The filter comes first and may end the action here. Numbers without a case below, such as
  // kSizeChanged, have no effect besides this call.
  if (filter_ && filter_(*this, action, parameter)) return;
  switch (action) {
    case kPlay:
    case kPrerollAndPlay:
    case kAutoPlay:
      return movie_->SetRate(parameter);
    case kSetLooping:
      return movie_->SetLooping(parameter != 0);
    case kSetPalindrome:
      return movie_->SetPalindrome(parameter != 0);
    case kSetFlags:
      flags_ = static_cast<int32_t>(parameter);
      return;
    default:
      return;
  }
}

// ---- Places ----

void MovieController::SetBounds(const Rect& bounds) {
  bounds_ = bounds;
  MovieChanged();
  // Compared with the size shown last, which MoveAway leaves alone: a controller that comes back
  // with the same size tells nobody.
  if (std::exchange(shownSize_, SizeOf(bounds)) != SizeOf(bounds)) DoAction(kSizeChanged, 0);
}
void MovieController::MoveAway() { bounds_ = {kAway, kAway, kAway + 100, kAway + 100}; }

Rect MovieController::MovieBounds() const {
  Rect movie = bounds_;
  movie.bottom = std::max(movie.top, ToCoordinate(movie.bottom - StripHeight()));
  return movie;
}
void MovieController::MovieChanged() {
  // While the size isn't known the movie gets no box. Idle comes here again when a picture has
  // arrived.
  if (!EmptyRect(movie_->NaturalBox())) movie_->SetBox(MovieBounds());
}

MovieController::Parts MovieController::GetParts() const {
  if (!HasStrip()) return {};
  Rect rest = bounds_;
  rest.top = std::max(rest.top, ToCoordinate(rest.bottom - kStrip));
  // Each call cuts a piece off rest, so the order is the layout. A strip from 0 to 200 gives
  // speaker 0 to 16, play to 32, time to 168, back to 184, on to 200. A missing button gets an
  // empty piece and time grows.
  auto takeLeft = [&](bool isThere) {
    Rect part = rest;
    part.right = isThere ? std::min(rest.right, ToCoordinate(rest.left + kStrip)) : rest.left;
    rest.left = part.right;
    return part;
  };
  auto takeRight = [&](bool isThere) {
    Rect part = rest;
    part.left = isThere ? std::max(rest.left, ToCoordinate(rest.right - kStrip)) : rest.right;
    rest.right = part.left;
    return part;
  };
  const Rect speaker = takeLeft(!(flags_ & kNoSpeakerButton)), play = takeLeft(true);
  const Rect on = takeRight(!(flags_ & kNoStepButtons)), back = takeRight(!(flags_ & kNoStepButtons));
  return {speaker, play, rest, back, on};
}
Rect MovieController::Badge() const {
  if (HasStrip() || !(look_ & kWithBadge)) return {};
  return SectRect(RectAt(bounds_.left, bounds_.bottom - kBadge, kBadge, kBadge), bounds_);
}

int MovieController::TimePlace() const {  // of the thumb's left edge
  const Rect time = GetParts().time;
  // A time from 32 to 168 leaves the thumb 136 - 12 = 124 points; half of the movie puts it at 94.
  // An unknown length puts it at the left.
  const double length = movie_->Duration(), done = length > 0 ? std::clamp(movie_->Time() / length, 0.0, 1.0) : 0;
  return time.left + static_cast<int>(std::lround(done * std::max(time.right - time.left - kThumb, 0)));
}

// ---- The mouse ----

bool MovieController::Click(Point mouse) {
  isDragged_ = false;
  if (PtInRect(mouse, Badge())) {
    look_ &= ~kNotVisible;
    MovieChanged();
    DoAction(kSizeChanged, 0);
    return true;
  }
  const Parts parts = GetParts();
  if (PtInRect(mouse, parts.play)) return DoAction(kPlay, movie_->Rate() != 0 ? 0 : 1), true;
  if (PtInRect(mouse, parts.speaker)) return movie_->SetMuted(!movie_->IsMuted()), true;
  for (auto [part, step] : {std::pair(parts.back, -1), {parts.on, 1}}) {
    if (!PtInRect(mouse, part)) continue;
    // Stopping goes through the filter, but the step follows whatever that answers.
    if (movie_->Rate() != 0) DoAction(kPlay, 0);
    return movie_->Step(step), true;
  }
  // Drag at once, so that a press alone already moves the movie there.
  isDragged_ = PtInRect(mouse, parts.time);
  Drag(mouse);
  return isDragged_;
}

void MovieController::Drag(Point mouse) {
  const Rect time = GetParts().time;
  const int width = time.right - time.left - kThumb;
  if (!isDragged_ || width <= 0) return;
  // Half a thumb is taken off so that its middle follows the mouse: (100 - 32 - 6) / 124 is one
  // half.
  movie_->SetTime(movie_->Duration() * std::clamp(double(mouse.h - time.left - kThumb / 2) / width, 0.0, 1.0));
}

// ---- Drawing ----

MovieController::Seen MovieController::Now() const {
  return {movie_->Changes(), HasStrip() ? TimePlace() : 0, movie_->Rate() != 0, movie_->IsMuted()};
}

bool MovieController::Idle() {
  movie_->Idle();
  if (movie_->Changes() && movie_->Changes() != drawn_.changes) MovieChanged();  // the first picture tells the size
  return Now() != drawn_;
}

void MovieController::Draw() const {
  // Noted before drawing, so a change that comes meanwhile is still seen by Idle.
  drawn_ = Now();
  movie_->Draw(MovieBounds());
  if (const Rect badge = Badge(); !EmptyRect(badge)) DrawThemeMovieButton(badge, MovieSign::kStrip, {});
  const Parts parts = GetParts();
  auto draw = [](const Rect& part, MovieSign sign) {
    if (!EmptyRect(part)) DrawThemeMovieButton(part, sign, {});
  };
  draw(parts.speaker, drawn_.isMuted ? MovieSign::kSilent : MovieSign::kSpeaker);
  draw(parts.play, drawn_.plays ? MovieSign::kPause : MovieSign::kPlay);
  draw(parts.back, MovieSign::kBack);
  draw(parts.on, MovieSign::kOn);
  if (EmptyRect(parts.time)) return;
  DrawThemeMovieTime(parts.time, RectAt(drawn_.time, parts.time.top, kThumb, kStrip));
}
}  // namespace qz
