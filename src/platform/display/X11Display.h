// The display of a desktop, through Xlib. Frames draw in memory that the X server shares; where it can't, as from
// another machine, their pixels are sent.
//
// Window managers differ. Frames say what they are and what they wish, and live with what becomes of it. Without a
// window manager, a click activates a frame and raises it.
//
// X11Display.cpp takes the events, X11Frame.cpp has the windows, X11Placing.cpp their places, sizes and order,
// X11Pointer.cpp the mouse, X11Drags.cpp what it drags to other programs and from them, X11Pen.cpp the pen,
// X11Screen.cpp what the desktop tells about its screen and its look.
#pragma once
#include <map>

#include "platform/display/Alarm.h"
#include "platform/display/Display.h"
#include "platform/display/X11Clipboard.h"
#include "platform/display/X11Connection.h"
#include "platform/display/X11Drags.h"
#include "platform/display/X11Image.h"
#include "platform/display/X11Keyboard.h"

namespace qz {
using Server = ::Display;
class X11Frame;

// From what a desktop tells all programs by the XSETTINGS convention. Empty: it has no such text.
std::string FindDesktopSetting(std::string_view settings, std::string_view wanted);

// How the desktop wants its programs to look, as of the time when the display was opened.
struct DesktopSettings {
  std::string fontName;     // with its size, as in "Cantarell 11"; empty: it doesn't tell
  double dotsPerInch = 96;  // of letters; 96 are those of a plain screen
  X11Scale Scale() const;   // larger letters make everything larger
};
DesktopSettings ReadDesktopSettings(X11Connection& connection);

struct X11Pen {
  Pen::Type type;
  int pressureAxis;
  double least, greatest;  // pressure
};

class X11Display : public Display {
 public:
  X11Display(Server* server, Visual* visual);
  ~X11Display() override;

  std::unique_ptr<Frame> MakeFrame(const FrameSpec& spec) override;
  std::vector<Screen> Screens() override;
  int Scale() const override { return scale_.Drawn(); }
  Frame* FrameAt(int x, int y) override;
  std::string FontName() override { return desktop_.fontName; }
  bool IsAttended() const override { return !connection_.IsLost(); }
  bool IsOutlived() const override { return connection_.IsLost() && !hasHadFrames_ && !endsWithDisplay; }
  Pointer Mouse() override;
  void Pause(bool paused) override;

  // Another program may have taken the clipboard over: Collect hears of it.
  void SetClipboard(ClipboardData data, Exchange which) override { clipboard_.Set(which, std::move(data)); }
  std::vector<std::string> ClipboardTypes(Exchange which) override { return CollectEarly(), clipboard_.Types(which); }
  std::optional<std::string> Clipboard(const std::string& type, Exchange which) override {
    return CollectEarly(), clipboard_.Get(which, type);
  }
  void KeepClipboard() override { clipboard_.HandOver(); }
  bool DragOver(int x, int y) override { return drags_.Over(scale_.ToPixels(x), scale_.ToPixels(y)); }
  void EndDrag(bool drops) override { drops ? drags_.Drop() : drags_.Leave(); }
  void AnswerDrag(bool takesIt, bool hasDropped) override { drags_.Answer(takesIt, hasDropped); }
  void Beep() override { XBell(server_, 0); }
  Surface Snapshot(const std::optional<Box>& part) override;
  std::optional<DownKeys> KeysDown() override { return keyboard_.KeysDown(); }
  KeyboardLayouts GetKeyboardLayouts() override { return keyboard_.GetLayouts(); }
  void ChooseKeyboardLayout(size_t index) override { keyboard_.ChooseLayout(index); }

 protected:
  void Collect() override;
  void AskMethods() override;
  bool Deliver(Input& input) override;
  void ShowPointer() override;
  void ShowIcon() override;

 private:
  friend class X11Frame;
  void TakeEvents();
  bool AnswerDesktop();
  void Handle(XEvent& event);
  void HandleButton(const XButtonEvent& event, X11Frame* frame);
  void ReleaseButtons(const X11Frame* frame);
  void AddMove(X11Frame* frame, int x, int y, unsigned state, Time time);
  void AddText(Input input);
  void AddDrag(Input::Kind what, X11Frame* frame, int x, int y);
  X11Keyboard::Listener ListenToKeyboard();
  void TellKeyboard(X11Frame* frame, bool hasFocus);
  void TakeKeysDown(const XKeymapEvent& event);
  void TakeTurn(std::deque<Input>::iterator key, const XKeyEvent& event);
  void TellKeysDown(const DownKeys& keys);
  void AskLater() { alarm_.Set(std::chrono::milliseconds(250)); }
  void Ask();  // the server, for what nobody has told meanwhile
  Input MakeKey(const XKeyEvent& event, X11Frame* frame);
  std::deque<Input>::iterator BehindAnswers();
  Input MakeInput(Input::Kind kind, X11Frame* frame, int x, int y, unsigned state, Time time);
  Clock::Span ToClock(Time time);

  bool HasWindowManager();
  void HearOfManager(const XEvent& event);
  bool Offers(const char* state);  // as "_NET_WM_STATE_FULLSCREEN": the window manager knows such frames
  void Ask(Window window, const char* what, const std::vector<long>& details);  // the window manager
  X11Frame* FrameOf(Window window) const;
  X11Frame* FrontFrame();  // that can be active; null: none is shown
  bool IsUserElsewhere();
  void RefuseKeys(Time time);
  void NoteModal(X11Frame* frame);  // that is shown or hidden
  void RaiseModals();               // a floating frame has come to the front
  bool HasGlobalFloating() const;   // that is shown
  void GrabPointer();
  void AnswerLauncher();  // a window is there
  Cursor MakeCursor(const PointerLook& look);
  void FindPens();
  void HandlePen(XGenericEventCookie& event);
  Box ScreenInPixels();

  X11Connection connection_;
  Server* const server_;
  const Window root_;
  X11Keyboard keyboard_;
  X11Clipboard clipboard_{connection_};
  X11Drags drags_{connection_,
                  clipboard_,
                  {[this](Window window) { return FrameOf(window) != nullptr; },
                   [this](Input::Kind what, Window window, int x, int y) { AddDrag(what, FrameOf(window), x, y); }}};
  Visual* visual_;
  Colormap colors_;
  GC context_;
  Cursor cursor_ = 0, drawnCursor_ = 0;         // the one that is shown; the same, where we have drawn it
  std::map<std::string, Cursor> themeCursors_;  // by their names; 0: the theme has none
  const DesktopSettings desktop_;
  const X11Scale scale_;
  std::string launchID_;  // by which the desktop knows this start until a window is there; empty: it doesn't wait
  std::map<Window, X11Frame*> frames_;
  bool hasHadFrames_ = false;
  std::unique_ptr<X11Image> spare_;    // of the last window that closed: new memory takes the longest of a new window
  std::vector<X11Frame*> popups_;      // that are shown, the newest last
  std::vector<X11Frame*> modals_;      // likewise
  bool hasGrabbed_ = false;            // the pointer: a press alone ends with the release
  const X11Frame* entered_ = nullptr;  // by the mouse
  std::vector<Input> presses_;         // of the buttons that are down; their frame hears of the release
  std::map<int, X11Pen> pens_;         // by the server's numbers
  std::optional<Pen> pen_;             // nothing: none has been used yet
  int penExtension_ = 0;               // 0: the server tells nothing of pens
  Alarm alarm_;                        // of AskLater
  Time movedAt_ = CurrentTime;         // the mouse
  Time resumedAt_ = CurrentTime;       // after it had rested, or been elsewhere
  Time lastTime_ = CurrentTime;        // of what the user did: at first, that he has started the program
  bool hasLeft_ = false;               // the user our frames, and not only seen the active one close
  bool hasClicked_ = false;            // since then, as one of them that floats, or dropped something there
  Clock::Span activeSince_{};          // the active frame
  std::optional<Clock::Span> epoch_;   // of the server's time

  // What the desktop has told, until it tells of a change.
  std::vector<Screen> screens_;
  std::optional<bool> hasWindowManager_;
  Window manager_ = None;  // a window of the window manager's, which dies with it
  std::optional<std::vector<long>> offered_;

  Answering answering_{ConnectionNumber(server_), [this] { return AnswerDesktop(); }};  // once all is there
};

class X11Frame : public Frame {
 public:
  X11Frame(X11Display& display, const FrameSpec& spec);
  ~X11Frame() override;

  cairo_surface_t* Pixels() override { return image_->Pixels(); }
  void Present(const cairo_region_t* changed) override;
  Box Bounds() const override { return bounds_; }
  Edges Border() const override;
  void SetBounds(const Box& box) override;
  void SetExtent(const Extent& extent, const Box& place) override;
  bool IsBeingSized() const override;
  void SetSizeLimits(int minWidth, int minHeight, int maxWidth, int maxHeight) override;
  void SetTitle(const std::string& title) override;
  void SetCloseBox(bool has) override;
  void SetIcon(const Icon& icon) override;
  void Show(bool shown) override;
  void AwaitSight() override;
  void Raise(bool activate) override;
  void Lower() override { XLowerWindow(display_.server_, window_); }
  void Collapse(bool collapsed) override;
  void SetOwner(Frame* owner) override;
  void SetComposing(const std::optional<Box>& caret) override;
  std::u16string EndComposing() override;

  bool CanBeActive() const {
    return kind_ == FrameKind::kDocument || kind_ == FrameKind::kDialog || kind_ == FrameKind::kSheet ||
           kind_ == FrameKind::kPlain;
  }
  bool Floats() const { return kind_ == FrameKind::kFloating || kind_ == FrameKind::kGlobalFloating; }
  void Activate();            // without a window manager
  void Put(const Box& part);  // in points
  void Placed(const XConfigureEvent& event);
  void AskForPlace();                       // unless it has been told
  bool Adopt(Input& input);                 // where the window is by now. False: that will be told later
  void DropNewsOfBounds();                  // that waits
  void FollowState(bool isAnswer = false);  // the desktop has told something of it
  void TakeAnswer();                        // it has heard all that we have asked for
  void LoseManager();                       // the window manager has gone

 private:
  friend class X11Display;
  void SetHints();
  void TellIcon();
  void UncoverOthers();
  void Describe();
  void DescribeTitleBar();
  void MoveFollowers(int dx, int dy);
  void Resize();
  void Place(const Box& box);
  void Request(const Box& box);
  void Map();
  void TellStates();
  void TellWishes();
  void TellUser();
  void StayBehind();
  void LieOverEverything();  // if it is one that does
  void AskForExtent();
  void AskForAnswer();
  bool IsAnsweredInTurn();  // whoever places it has come to our last wish before a question that comes later
  void AdoptExtent();
  void TellBounds();
  void EndQuestion();
  bool IsNewsOfBounds(const Input& input) const;
  void NoteNormalBounds();
  void KeepNormalBounds();
  bool DesktopPlaces(const Extent& extent);  // where a frame like that lies
  Box WishedBounds();

  X11Display& display_;
  const FrameKind kind_;
  const bool sizable_, isModal_;
  const bool offersCollapse_, offersZoom_;  // in the title bar
  bool offersClose_;
  Box bounds_;                // as the application knows them
  std::optional<Box> news_;   // where the desktop has put it, until the application hears of that
  Clock::Span sizedAt_{};     // by the desktop
  Extent told_;               // by the desktop, which may not have come to our last wish
  bool isStretched_ = false;  // likewise: maximised in one direction alone
  Box earlier_;               // the normal bounds before the last ones
  // That the desktop answers after our last wish for another extent: a window. None: it answers no such questions, and
  // has come to the wish when it tells that extent. Nothing: all is settled.
  std::optional<Window> question_;
  bool isWished_ = false;         // the question came after a wish of ours, and not after the user's
  bool fillsAlone_ = false;       // the window manager refuses it the full screen
  Box filled_;                    // that screen
  mutable Clock::Span heldAt_{};  // a mouse button, as IsBeingSized saw it last
  Edges limits_{1, 1, 32000, 32000};
  Window window_;
  X11Frame* owner_ = nullptr;
  unsigned long asked_ = 0;                                        // the request that placed it last
  enum class Wish { kOpen, kAsked, kKnown } wish_ = Wish::kKnown;  // what has become of that
  // The request that showed it, and whether the server has asked for its pixels since: before, it drops them.
  unsigned long mapped_ = 0;
  bool isSeen_ = false;
  bool isAwaited_ = false;  // it has been shown or sized since AwaitSight
  std::unique_ptr<X11Image> image_;
  Icon icon_;
  bool isCollapsing_ = false;               // the desktop has been asked
  bool isSentAway_ = false;                 // likewise, by the application while the frame had the keys
  bool isManaged_ = false, waits_ = false;  // a window manager has it; and has to let it go before it is shown again
  bool hasBorder_ = false;                  // lies in a window of the window manager's
  Clock::Span activatedAt_{};
};
}  // namespace qz
