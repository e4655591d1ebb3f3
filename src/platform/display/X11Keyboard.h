// The keys of an X server: which one it is, what it types, and the texts that input methods compose.
//
// An input method is another program, which reads the keys first. A window has up to three ways to it, of which the
// pane with the keys needs one at a time. When it ends, or doesn't answer for some seconds, typing goes on without it.
//
// Each key can move the focus, perhaps into a password. So a method gets one key at a time:
//
//   keyboard.HearOfKeys();                      // what has become of the one before; tells it
//   ... the application handles that, and calls SetComposing ...
//   if (!keyboard.Takes(key)) ...               // it is for the application
#pragma once
#include <bitset>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "platform/display/Display.h"
#include "platform/display/X11Connection.h"
#include "platform/display/X11MethodWatch.h"

namespace qz {
class X11Keyboard {
 public:
  struct Listener {
    // What has been typed there, and what is composed there when that has changed.
    std::function<void(Window, std::string typed, std::optional<ComposedText>)> text;
    std::function<void(const XKeyEvent&)> key;  // that a method has given back
  };
  X11Keyboard(X11Connection& connection, Listener listener);
  ~X11Keyboard();

  bool Filter(XEvent& event);  // whether it is for an input method, not for us. All but keys have to be shown first
  bool Takes(const XKeyEvent& key);
  void HearOfKeys();

  void SetFocus(Window window, bool hasFocus);
  void Forget(Window window);
  void Read(const XKeyEvent& event, Input& input);  // which knows the time and the modifiers already
  Display::DownKeys KeysDown();                     // as the display's, and the next two
  Display::KeyboardLayouts GetLayouts();
  void ChooseLayout(size_t index);
  bool Repeats(const XKeyEvent& event);  // whether the key is being held down. To be asked once, when it is handled
  // What the server tells whenever the keys come to a window. To be called in its turn among them.
  Display::DownKeys SetKeysDown(const XKeymapEvent& event);
  std::optional<Display::DownKeys> DropReleased();  // what is left when some have come up without an event
  // Before Repeats: what those that are down are by now, when Num Lock or the layout has changed since the last key.
  std::optional<Display::DownKeys> FollowLocks(const XKeyEvent& event);

  void SetComposing(Window window, const std::optional<Box>& caret);  // as a frame's, in pixels
  bool IsComposing(Window window) const;
  std::string EndComposing(Window window);

 private:
  enum Way : uint8_t { kApart, kHere, kDeadKeys, kWays };
  struct Letter {
    char32_t character;
    XIMFeedback look;
  };
  struct Writer {  // in one window
    X11Keyboard* keyboard;
    Window window;
    Way way = kApart;
    bool hasFocus = false;
    XIC contexts[kWays]{};  // null: not needed yet, or it can't be had
    XPoint caret{-1, -1};   // as the context kHere knows it
    std::vector<Letter> composed{};
    size_t composedCaret = 0;
  };
  // Stands around whatever may ask the user's method, once or within another one. At its end, a method that hasn't
  // answered is given up, and what it has said meanwhile is told.
  class Asking {
   public:
    explicit Asking(X11Keyboard& keyboard);
    ~Asking();
    Asking(const Asking&) = delete;
    Asking& operator=(const Asking&) = delete;

   private:
    X11Keyboard& keyboard_;
  };

  Writer& WriterIn(Window window);
  XIM OpenMethod(const char* name);
  bool OpenUsersMethod();
  Window FindMethodsWindow();
  void HearMethod(int eventType);
  void NoticeEnd();
  void ForgetMethod();  // which has ended
  void GiveUpMethod();  // which doesn't answer

  // Xlib puts what methods type or give back at the head of its queue, before a mark that stands there while they are
  // asked.
  struct Answer {
    XKeyEvent key;
    std::string typed;  // instead of the key
  };
  void PutMark();
  std::vector<Answer> TakeAnswers();  // and the mark
  void TellAnswers();                 // which wait so far
  void Tell(Answer answer);
  void EndAnswers(const Writer& writer);

  XIC ContextOf(Writer& writer);
  XIC MakeContext(Writer& writer);
  XIC MakeContextAtCaret(Writer& writer);
  void PlaceCaret(Writer& writer, XPoint caret);
  std::u32string Decode(const XIMText& text) const;

  // What a method reports of a context, whose client data is the writer.
  static Bool Begin(XIC, XPointer, XPointer);
  static Bool Draw(XIC, XPointer writer, XPointer change);
  static Bool MoveCaret(XIC, XPointer writer, XPointer move);
  static Bool End(XIC, XPointer writer, XPointer);
  static void TellComposed(const Writer& writer);

  std::string TextOf(XKeyEvent event);
  std::string TypedBy(const XKeyEvent& event);  // which stands for a text
  uint32_t SymbolOf(XKeyEvent event);
  unsigned AskForLocks(const std::bitset<256>& down);  // while any is down
  Display::DownKeys Describe(const std::bitset<256>& down, unsigned locks);

  X11Connection& connection_;
  const Listener listener_;
  XIM method_ = nullptr, deadKeys_ = nullptr;  // the user's own; one that is in this process
  Window methodsWindow_ = None;                // while the user's own is another program
  bool awaits_ = false;                        // the user's own, which isn't there
  XIC hasKey_ = nullptr;                       // through which it took a key; null: it has told what becomes of all
  bool passesNext_ = false;                    // Xlib would take the next key for an answer
  int asking_ = 0;                             // so many inside each other
  std::optional<X11MethodWatch> watch_;        // where there are methods
  locale_t locale_ = nullptr;                  // of their texts
  XFontSet fonts_ = nullptr;                   // that a method writes with which shows its text over the caret itself
  std::map<Window, Writer> writers_;
  std::bitset<256> down_;
  unsigned locks_ = 0;  // with which those were read last
};
}  // namespace qz
