// The strip with which a movie is played, and the rectangle that both share. It lies at the lower edge:
//
//   speaker | play | ---------o------- time | a picture back | a picture on
//
// What happens goes through actions, whose numbers applications and plug-ins know. Before it does each, the controller
// asks its filter.
#pragma once
#include <functional>
#include <utility>

#include "platform/toolbox/Movies.h"

namespace qz {
class MovieController {
 public:
  static constexpr int kStrip = 16;  // its height

  enum Look : int32_t {
    kTopLeftMovie = 1,
    kWithBadge = 4,   // while there is no strip, a small sign, which shows it when it is clicked
    kNotVisible = 8,  // no strip
  };
  MovieController(MovieRef movie, const Rect& bounds, int32_t look);

  enum Action : int16_t {
    kPlay = 8,             // the rate
    kSetLooping = 21,      // whether
    kSetPalindrome = 23,   // whether it turns at both ends
    kSizeChanged = 26,     // only told
    kSetFlags = 38,        // Flags
    kSetDragEnabled = 52,  // nothing can be dragged from it
    kPrerollAndPlay = 55,  // the rate
    kAutoPlay = 83         // the same, as soon as it can
  };
  enum Flags : int32_t { kNoFrame = 1, kNoStepButtons = 2, kNoSpeakerButton = 4 };
  void DoAction(int16_t action, double parameter);
  // Answers whether it has done the action in the controller's place.
  using Filter = std::function<bool(MovieController& controller, int16_t action, double parameter)>;
  void SetFilter(Filter filter) { filter_ = std::move(filter); }

  // With the strip. The movie fills what is left.
  const Rect& Bounds() const { return bounds_; }
  void SetBounds(const Rect& bounds);
  int StripHeight() const { return look_ & kNotVisible ? 0 : kStrip; }
  void MoveAway();  // off the screen: it isn't seen, and nobody is told of another size

  bool Click(Point mouse);  // true: there was something to press, which Drag may follow
  void Drag(Point mouse);
  void Draw() const;
  bool Idle();          // true: it looks different from when it was drawn last
  void MovieChanged();  // it has another size, or another length

  Movie& GetMovie() const { return *movie_; }
  int32_t Number() { return handle_.Number(); }

 private:
  struct Parts {
    Rect speaker, play, time, back, on;  // the empty ones aren't there
  };
  Parts GetParts() const;
  Rect MovieBounds() const;
  bool HasStrip() const { return StripHeight() > 0; }
  Rect Badge() const;  // empty: there is none
  int TimePlace() const;

  const MovieRef movie_;
  Rect bounds_;
  Point shownSize_;  // on the screen
  int32_t look_, flags_ = 0;
  Filter filter_;
  bool isDragged_ = false;

  struct Seen {
    uint32_t changes = 0;
    int time = 0;
    bool plays = false, isMuted = false;
    bool operator==(const Seen&) const = default;
  };
  Seen Now() const;
  mutable Seen drawn_;
  Handle<MovieController> handle_{this};
};
}  // namespace qz
