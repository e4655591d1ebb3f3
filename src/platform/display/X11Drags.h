// Drags between the programs on an X server, by the XDND protocol, version 5. The data travel as those of the clipboard
// do (Exchange::kDrag); here the two programs tell each other where the mouse is, and whether it may drop there.
//
// Neither waits for the other. A program that hasn't answered yet refuses, and hears nothing new until it has.
#pragma once
#include <functional>

#include "platform/display/X11Clipboard.h"

namespace qz {
class X11Drags {
 public:
  struct Listener {
    std::function<bool(Window window)> isOurs;
    // Another program's drag over that window of ours: kDragOver, kDragLeave or kDrop, in pixels of the screen.
    std::function<void(Input::Kind what, Window window, int x, int y)> news;
  };
  X11Drags(X11Connection& connection, X11Clipboard& clipboard, Listener listener)
      : connection_(connection), clipboard_(clipboard), listener_(std::move(listener)) {}

  void Accept(Window window);  // of ours: others may drag to it

  // ---- Ours, over another program ----
  bool Over(int x, int y);  // true: what lies there takes it
  void Leave();
  void Drop();

  // ---- Another program's, over us ----
  void Answer(bool takesIt, bool hasDropped);

  bool Take(const XEvent& event);  // false: the event is about something else

 private:
  struct Target {
    Window window = None, listener = None;  // whoever listens for it is mostly the window itself
    long version = 0;
    bool operator==(const Target&) const = default;
  };
  Target FindTarget(int x, int y);
  void Enter(const Target& target);
  void TellPlace();
  void TakeStatus(const XClientMessageEvent& status);
  void TakeEnter(const XClientMessageEvent& message);
  bool IsFromSource(const XClientMessageEvent& message) const;
  void Send(const Target& to, const char* what, const std::vector<long>& details);

  X11Connection& connection_;
  X11Clipboard& clipboard_;
  const Listener listener_;

  Target target_;            // of ours; none: the mouse is over nobody who knows such drags
  long place_ = -1;          // of the mouse: x and y in 16 bits each; -1: it was nowhere yet
  long told_ = -1;           // the place that it knows; -1: none
  bool isWaiting_ = false;   // for its answer
  bool isAccepted_ = false;  // as it has answered last
  bool drops_ = false;       // as soon as it has answered

  Target source_;                                   // of another program's
  std::vector<std::pair<Target, Window>> dropped_;  // and on which window: they wait for the answer, the last one first
  Window over_ = None;                              // the window of ours that it is over
};
}  // namespace qz
