// Where windows are seen: a desktop (X11), or memory, where tests and servers run the same program.
//
//   std::unique_ptr<Frame> frame = TheDisplay().MakeFrame({.bounds = {100, 100, 300, 200}, .title = "Letter"});
//   ... draw on frame->Pixels() with cairo ...
//   frame->Present(nullptr);
//   frame->Show(true);
//   for (Input input; TheDisplay().Next(input);) ...
//
// Places and sizes are in points, y downwards, (0, 0) at the main screen's top left. A point of a frame is Scale()
// pixels wide and high. Surfaces that come from here have their scale set, so that cairo draws on them in points as
// well; that of a snapshot is the screen's own, which may be a little smaller, as 1.5.
#pragma once
#include <cairo.h>

#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "platform/WeakPointer.h"
#include "platform/clock.h"
#include "platform/display/ClipboardData.h"
#include "platform/display/ComposedText.h"
#include "platform/display/FrameState.h"
#include "platform/display/Pen.h"

namespace qz {
struct Box {
  int x = 0, y = 0, width = 0, height = 0;
  bool Contains(int px, int py) const { return px >= x && py >= y && px < x + width && py < y + height; }
  bool operator==(const Box&) const = default;
};
inline Box Moved(const Box& box, int dx, int dy) { return {box.x + dx, box.y + dy, box.width, box.height}; }

struct DestroySurface {
  void operator()(cairo_surface_t* surface) const { cairo_surface_destroy(surface); }
};
using Surface = std::unique_ptr<cairo_surface_t, DestroySurface>;

// Calls use(box) for each rectangle of the region. Null: there are none.
template <class Use>
void ForEachBox(const cairo_region_t* region, Use use) {
  for (int i = 0, count = region ? cairo_region_num_rectangles(region) : 0; i < count; ++i) {
    cairo_rectangle_int_t box;
    cairo_region_get_rectangle(region, i, &box);
    use(box);
  }
}

void CopyPixels(cairo_surface_t* from, cairo_surface_t* to, const cairo_region_t* part);  // null: all that fits
using Icon = std::shared_ptr<cairo_surface_t>;  // square, ARGB32, in pixels; null: none of its own

class Display;
class Frame;

// What the user did, or what became of a frame.
struct Input {
  enum Kind : uint8_t {
    kNothing,
    kDown,  // a mouse button
    kUp,
    kMove,
    kWheel,
    kKey,
    kKeyUp,
    kText,  // that no key stands for, from an input method, or only news of what that composes
    kActivated,
    kDeactivated,
    kMoved,  // by the user, or because the desktop doesn't follow a SetBounds; Bounds tells where it is now
    kSized,  // likewise; while IsBeingSized, more of them follow
    kCollapsed,
    kExpanded,
    kMaximised,  // by the user or the desktop
    kRestored,   // likewise: it no longer is
    kCloseBox,   // the user asks for it; nothing has happened yet
    kZoomBox,    // likewise; a desktop zooms by itself, and sends kSized
    kPen,        // news of it alone: the mouse hasn't moved
    kDragOver,   // another program's drag is there, which waits for AnswerDrag; its data are in Exchange::kDrag
    kDragLeave,  // and no longer
    kDrop,       // likewise: it ends with the answer
    kKeysDown,   // which ones are, from now on: some may have gone down or up where nobody told of it
    kCall
  };
  enum Held : uint32_t { kShift = 1, kControl = 2, kAlt = 4, kSuper = 8, kCapsLock = 16 };

  Kind kind = kNothing;
  Frame* frame = nullptr;        // under the mouse, or with the keys; null: none. Post finds it by itself
  int x = 0, y = 0;              // of the mouse, on the screen
  int button = 1;                // that went down or up: 1 the main one, 2 the right one, 3 the middle one
  int wheelX = 0, wheelY = 0;    // lines; above 0: to the left, upwards
  uint32_t held = 0;             // the modifier keys
  uint32_t key = 0;              // an X keysym, without Shift: 'a', '1', 0xFF0D for Return
  uint32_t place = 0;            // likewise, but what a US keyboard types with that key; 0: nothing
  bool repeated = false;         // the key is being held down
  bool activates = false;        // kDown: it has brought its frame to the front
  bool comesWithMove = false;    // kUp: the button may have come up elsewhere before; see Pointer
  bool moves = false;            // kSized: its place has changed, too
  std::optional<Pen> pen{};      // of the mouse's inputs, too; nothing: no news
  std::string text{};            // what the key types, in UTF-8; Control, Alt and Super don't change it
  Clock::Span time{};            // 0 to Post: now
  std::function<void()> call{};  // kCall: Next runs it, also inside the loops of a menu or a drag

  // kKey, kKeyUp: it as the display has it, while no input method has seen it. Next never gives such a one.
  std::shared_ptr<const void> unseen{};

  std::vector<std::pair<uint32_t, uint32_t>> keysDown{};  // kKeysDown: as KeysDown tells them

  // kText: what an input method is composing from now on, behind the text. Nothing: no news.
  std::optional<ComposedText> composed{};
};

enum class FrameKind : uint8_t {
  kDocument,
  kDialog,
  kSheet,
  kDrawer,
  kFloating,        // over the application's documents
  kGlobalFloating,  // over everything
  kPlain,           // without a title bar
  kPopup,           // a menu: no title bar, never active; while one is shown it gets clicks outside our frames
  kTag              // likewise, but the mouse looks through it
};

inline bool HasTitleBar(FrameKind kind) {
  return kind == FrameKind::kDocument || kind == FrameKind::kDialog || kind == FrameKind::kFloating ||
         kind == FrameKind::kGlobalFloating;
}

// Whether a frame moves along with the one that it belongs to.
inline bool FollowsOwner(FrameKind kind) { return kind == FrameKind::kSheet || kind == FrameKind::kDrawer; }

struct FrameSpec {
  FrameKind kind = FrameKind::kDocument;
  Box bounds;  // of the content
  std::string title{};
  bool closeBox = true, zoomBox = true, collapseBox = true;
  bool sizable = true;   // by the user
  bool isModal = false;  // a desktop keeps the user from our other frames
};

struct Edges {
  int left = 0, top = 0, right = 0, bottom = 0;
};

// A window's content: one rectangle of pixels in our memory, which only Present makes visible. Hidden at first.
class Frame : public WeakTarget {
 public:
  virtual ~Frame() = default;  // what waits for it in the display's queue goes along

  virtual cairo_surface_t* Pixels() = 0;  // RGB24, borrowed; another one after each change of size, with what fits
  virtual void Present(const cairo_region_t* changed) = 0;  // in points; null: everything

  // Seen over whatever is presented, in one colour; the pixels stay as they are. None, as at first: nothing.
  void SetHighlight(std::vector<Box> parts);

  const FrameState& State() const { return state_; }
  virtual Box Bounds() const = 0;                      // of the content, where it is now
  const Box& NormalBounds() const { return normal_; }  // while it is neither maximised nor full screen
  virtual Edges Border() const = 0;                    // the title bar and what else lies around it
  virtual void SetBounds(const Box& box) = 0;  // a wish for the place: a desktop may choose another. The size holds,
                                               // and a frame that was maximised is normal again
  // A desktop that knows such frames finds their place, and tells it once it is theirs; the others leave that to us.
  virtual void SetExtent(const Extent& extent, const Box& place) = 0;
  virtual bool IsBeingSized() const = 0;  // the user holds its border, as far as can be told
  virtual void SetSizeLimits(int minWidth, int minHeight, int maxWidth, int maxHeight) = 0;  // for the user
  virtual void SetTitle(const std::string& title) = 0;
  virtual void SetCloseBox(bool has) = 0;
  virtual void SetIcon(const Icon& /*icon*/) {}  // null, as at first: the display's
  virtual void Show(bool shown) = 0;             // a document or dialog becomes active
  virtual void AwaitSight() {}  // until the desktop has done so: for who won't ask for input for long. A second at most
  virtual void Raise(bool activate) = 0;  // over the other frames of its kind
  virtual void Lower() = 0;               // below them
  virtual void Collapse(bool collapsed) = 0;
  // Where the user writes, in the content, while the frame has the keys: there an input method shows what it composes,
  // or lets us show it. Nothing, as at first: it does so wherever it likes. An empty box: none hears of the keys, as in
  // a password; dead keys still work.
  virtual void SetComposing(const std::optional<Box>& caret) = 0;
  // At once. Answers what the user keeps of it, which doesn't come as input any more.
  virtual std::u16string EndComposing() = 0;
  // What a dialog, a sheet or a drawer belongs to: it stays in front of that one. A floating frame then lies over that
  // one alone. Sheets and drawers move along. Null, as at first and once the owner has died: nothing.
  virtual void SetOwner(Frame* owner) = 0;

 protected:
  FrameState state_;
  Box normal_;
  std::vector<Box> highlight_;  // in points. Present draws it with theme::kHighlight
};

struct Screen {
  Box all, usable;  // usable: without panels and docks
};

// The pointer's look: what the desktop's cursor theme has under that name, or else a drawing.
struct PointerLook {
  const char* name = nullptr;                    // null: always the drawing
  int hotX = 0, hotY = 0;                        // the point of the drawing that points
  std::function<void(cairo_t* painter)> draw{};  // in points, within kSize in both directions; none: nothing is seen
  static constexpr int kSize = 24;
};
Surface DrawPointer(const PointerLook& look, double scale);  // ARGB32

class Display {
 public:
  Display() = default;
  virtual ~Display() = default;  // after its frames
  Display(const Display&) = delete;
  Display& operator=(const Display&) = delete;

  virtual std::unique_ptr<Frame> MakeFrame(const FrameSpec& spec) = 0;
  virtual std::vector<Screen> Screens() = 0;  // the main one first
  virtual int Scale() const = 0;
  virtual Frame* FrameAt(int x, int y) = 0;  // that the user sees there, also while another one has the mouse; or null
  virtual std::string FontName() = 0;  // in which the desktop writes, as in "Cantarell 11"; empty: it doesn't tell

  bool Next(Input& input);  // the oldest; never blocks. While there are more, no wait sleeps
  bool HasWaiting(const std::function<bool(const Input&)>& isLike);  // an input like that, which stays where it is
  // As if the user had done it, after all that waits already: for tests, and for programs that embed this one.
  void Post(Input input);
  virtual bool IsAttended() const = 0;                  // somebody may still release a button without a Post
  virtual bool IsOutlived() const { return false; }     // its server has gone, and the program goes on
  void (*whenFrameDies)(const Frame* frame) = nullptr;  // for who keeps what Next gave

  struct Pointer {
    int x = 0, y = 0;
    uint32_t buttons = 0;  // 1 << button of those that are down
    uint32_t held = 0;
    // The last release was told with the first move after a pause. A Wayland desktop keeps the release of what is
    // dragged out of our frames to itself, and Xwayland makes up for it when the mouse comes back.
    bool releasedWithMove = false;
    bool isHeldElsewhere = false;  // a button is down that went down outside our frames
  };
  virtual Pointer Mouse() { return pointer_; }  // as of the input that Next gave last
  // While nobody calls Next: what was presented is seen, and a popup leaves others the mouse.
  virtual void Pause(bool /*paused*/) {}
  void SetPointer(std::shared_ptr<const PointerLook> look);
  const std::shared_ptr<const PointerLook>& GetPointer() const { return look_; }  // null: as the desktop has it
  void SetIcon(const Icon& icon);  // by which the desktop shows the application; null: the theme's, as at first
  const Icon& GetIcon() const { return icon_; }

  // The keys that are down, as an input's `key` and `place`, also while they belong to another program. Nothing: only
  // input tells.
  using DownKeys = std::vector<std::pair<uint32_t, uint32_t>>;
  virtual std::optional<DownKeys> KeysDown() { return {}; }
  bool HasKeys() const { return active_; }  // they go to one of our frames
  struct KeyboardLayouts {
    std::vector<std::vector<uint32_t>> keys{};  // of each, what its keys type without Shift, as X keysyms
    size_t active = 0;
  };
  virtual KeyboardLayouts GetKeyboardLayouts() { return {}; }
  virtual void ChooseKeyboardLayout(size_t /*index*/) {}

  virtual void SetClipboard(ClipboardData data, Exchange which = Exchange::kClipboard) = 0;
  virtual std::vector<std::string> ClipboardTypes(Exchange which = Exchange::kClipboard) = 0;
  // Nothing: it has no such data.
  virtual std::optional<std::string> Clipboard(const std::string& type, Exchange which = Exchange::kClipboard) = 0;

  virtual void KeepClipboard() {}  // the process is about to end, and what it has copied shall not

  // What is dragged from here lies in Exchange::kDrag once it is over another program. That one is told where the mouse
  // is and never waited for: until it has answered, it refuses. True: it takes a copy.
  virtual bool DragOver(int /*x*/, int /*y*/) { return false; }
  virtual void EndDrag(bool /*drops*/) {}
  virtual void AnswerDrag(bool /*takesIt*/, bool /*hasDropped*/) {}  // another program's

  virtual void Beep() = 0;
  // The screen as the user sees it, without the pointer; a part of it, or all.
  virtual Surface Snapshot(const std::optional<Box>& part = {}) = 0;
  uint32_t ColorAt(int x, int y);  // 0x00RRGGBB. Of our frames also where the desktop shows the screen to nobody

 protected:
  virtual void Collect() = 0;              // adds to queue_ what has happened meanwhile
  virtual void AskMethods() {}             // so that the next in queue_ isn't one that an input method has to see first
  virtual bool Deliver(Input& input) = 0;  // finds the frame of a posted one. False: it ends here, as in a title bar
  virtual void ShowPointer() = 0;          // as GetPointer says
  virtual void ShowIcon() {}               // likewise
  void CollectEarly();                     // outside Next: no wait may sleep on what it has found

  void SetActive(Frame* frame, std::deque<Input>::iterator tellAt);
  void Forget(const Frame* frame);  // it dies, and takes its waiting inputs along

  std::deque<Input> queue_;
  Pointer pointer_;
  Frame* active_ = nullptr;  // as the application knows it, or will when it has taken what waits

 private:
  const Frame* pressed_ = nullptr;  // that a button went down on last
  std::shared_ptr<const PointerLook> look_;
  Icon icon_;
};

std::unique_ptr<Display> NewMemoryDisplay(std::vector<Screen> screens, int scale = 1);  // the main one first
std::unique_ptr<Display> NewMemoryDisplay(int width, int height, int scale = 1);
// Where there is none, the program says so and ends; or this is null, where it isn't needed.
std::unique_ptr<Display> NewX11Display(bool isNeeded = true);

// When the X server goes, so does the program, also before it has shown anything: nobody would see it go on. Console
// and service programs clear this, and take the next server.
inline bool endsWithDisplay = true;

// The process's display. The first call opens it: QZ_DISPLAY names "memory" or "x11", otherwise it is the X server.
Display& TheDisplay();
Display* FindDisplay();                           // the same; null: there is none
bool IsDisplayInMemory();                         // or will be
Display* OpenedDisplay();                         // null: nobody has asked for it yet
std::string DisplayFontName();                    // empty, too, when an X server would have to be looked for
void SetDisplay(std::unique_ptr<Display> other);  // for tests; null: as at the start
}  // namespace qz
