/*
 * Plays a second X client on its own thread. The constructor creates and maps the window before
 * that thread starts; from then on only the thread uses the connection. Drag just stores a
 * closure, which Work runs between rounds of events, and a drop onto the window ends in Hear,
 * which stores what Got answers. The two threads share got_ and next_ under lock_, and the two
 * flags as atomics.
 */
#include "support/OtherProgram.h"

#include <atomic>
#include <functional>
#include <mutex>
#include <thread>

// After all others.
#include "platform/display/X11Drags.h"

namespace qz {
class OtherProgram::Inside {
 public:
  Inside(int x, int y, Manners manners) : manners_(manners) {
    XSetWindowAttributes attributes{};
    // Keeps a window manager from moving or framing the window, so it stays at x, y of the root
    // window.
    attributes.override_redirect = True;
    window_ = XCreateWindow(connection_.server, connection_.root, x, y, 100, 100, 0, CopyFromParent, InputOutput,
                            CopyFromParent, CWOverrideRedirect, &attributes);
    drags_.Accept(window_);
    XMapWindow(connection_.server, window_);
    // Waits until the server has handled the requests, so the window is there for others once the
    // constructor returns.
    XSync(connection_.server, False);
    thread_ = std::thread([this] { Work(); });
  }
  ~Inside() {
    isOver_ = true;
    // The thread uses the members, so it must end before they are destroyed.
    thread_.join();
  }

  std::string Got() {
    const std::lock_guard guard(lock_);
    return got_;
  }
  bool IsFinished() const { return isFinished_; }
  void Drag(ClipboardData data, int x, int y) {
    const std::lock_guard guard(lock_);
    next_ = [this, data = std::move(data), x, y] {
      if (!data.empty()) clipboard_.Set(Exchange::kDrag, data);
      XGrabServer(connection_.server);  // who is told finds another time there
      const Time begun = connection_.Now();
      const bool isAllowed = drags_.Over(x, y);
      if (isAllowed) drags_.Drop();
      told_ = {begun, connection_.Now()};
      // The server handles nobody else's requests during the grab, so its clock moves past
      // told_.second before they go on. A request that carries a later time than the one announced
      // then fails in KnowsDragOf.
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
      XUngrabServer(connection_.server);
      XFlush(connection_.server);
      return isAllowed;
    };
  }

 private:
  void Work() {
    while (!isOver_) {
      {
        const std::lock_guard guard(lock_);
        // False keeps the closure, so the next turn tries again; after a drop it is cleared, so
        // each Drag drops once.
        if (next_ && next_()) next_ = nullptr;
      }
      // Events that Xlib has already read don't show on the socket, so it waits only when none are
      // queued.
      if (!XPending(connection_.server)) connection_.AwaitInput();
      for (XEvent event; XPending(connection_.server);) {
        XNextEvent(connection_.server, &event);
        if (event.type == SelectionRequest && !KnowsDragOf(event.xselectionrequest))
          event.xselectionrequest.target = None;  // which it doesn't have
        if (event.type == ClientMessage && event.xclient.message_type == connection_.Named("XdndFinished"))
          isFinished_ = true;
        // Flags of 3 become 1, and 0 stays 0.
        if (event.type == ClientMessage && event.xclient.message_type == connection_.Named("XdndStatus"))
          event.xclient.data.l[1] = event.xclient.data.l[1] != 0;  // as some programs do
        if (!clipboard_.Take(event)) drags_.Take(event);
      }
    }
  }
  // As some programs do, it tells its drags apart by the time that it has sent last.
  bool KnowsDragOf(const XSelectionRequestEvent& request) const {
    // Both ends count: with 1000 and 1004, a request of 1004 is known and one of 1005 isn't.
    return told_.first <= request.time && request.time <= told_.second;
  }
  void Hear(Input::Kind what) {
    if (what == Input::kDragLeave || manners_ == kNeverAnswers) return;
    if (what == Input::kDrop) {
      clipboard_.Types(Exchange::kDrag);
      // Fetched before the lock is taken, so Got doesn't wait for the drag's source. A missing
      // type reads "none": the text "abc" without files gives "abc|none".
      const std::string text = clipboard_.Get(Exchange::kDrag, "text/plain").value_or("none");
      const std::string files = clipboard_.Get(Exchange::kDrag, "text/uri-list").value_or("none");
      const std::lock_guard guard(lock_);
      got_ = text + "|" + files;
    }
    drags_.Answer(manners_ == kTakes, what == Input::kDrop);
  }

  const Manners manners_;
  X11Connection connection_{XOpenDisplay(nullptr)};
  X11Clipboard clipboard_{connection_};
  Window window_;
  X11Drags drags_{connection_,
                  clipboard_,
                  {[this](Window window) { return window == window_; },
                   [this](Input::Kind what, Window, int, int) { Hear(what); }}};
  std::mutex lock_;
  std::string got_;
  std::function<bool()> next_;
  std::pair<Time, Time> told_;  // between the two
  std::atomic<bool> isOver_ = false, isFinished_ = false;
  std::thread thread_;
};

OtherProgram::OtherProgram(int x, int y, Manners manners) : inside_(std::make_unique<Inside>(x, y, manners)) {}
OtherProgram::~OtherProgram() = default;
std::string OtherProgram::Got() { return inside_->Got(); }
void OtherProgram::Drag(ClipboardData data, int x, int y) { inside_->Drag(std::move(data), x, y); }
bool OtherProgram::IsFinished() const { return inside_->IsFinished(); }
}  // namespace qz
