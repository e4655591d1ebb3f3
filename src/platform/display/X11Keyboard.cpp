/*
 * Turns X key events into symbols, places on the keyboard and text, and lets the user's input
 * method compose text for each window. Each window has a Writer with up to one context for each
 * way of composing, made when first needed. Whatever may make Xlib talk to the method runs within
 * an Asking, which puts a mark at the head of the event queue. Keys and texts that the method
 * gives back land before that mark, and are taken from there and told to the listener. A method
 * can end at any time, so calls first look for its end and only then use a context; the next key
 * opens another one.
 */
#include "platform/display/X11Keyboard.h"

#include <poll.h>

#include <algorithm>
#include <chrono>
#include <clocale>
#include <cstring>
#include <cwchar>
#include <string_view>
#include <utility>

#include "platform/toolbox/TextEncodingConverter.h"

// After all others.
#include <X11/XKBlib.h>
#include <X11/Xutil.h>

namespace qz {
X11Keyboard::X11Keyboard(X11Connection& connection, Listener listener)
    : connection_(connection), listener_(std::move(listener)) {
  // A key held down then sends presses without releases between them, which is what Repeats goes
  // by.
  XkbSetDetectableAutoRepeat(connection.server, True, nullptr);
}

X11Keyboard::~X11Keyboard() {
  // Closing a method may need the server, so once the connection is lost they are left as they
  // are.
  if (!connection_.IsLost()) {
    const Asking asking(*this);
    // This may empty method_, which is therefore read only afterwards.
    NoticeEnd();
    methodsWindow_ = None;  // nothing of it is left to give up
    for (XIM method : {std::exchange(method_, nullptr), deadKeys_})
      if (method) XCloseIM(method);
  }
  if (fonts_) XFreeFontSet(connection_.server, fonts_);
  if (locale_) freelocale(locale_);
}

// ---- Input methods and their contexts ----

namespace {
constexpr char kUsers[] = "", kNone[] = "@im=none";  // names of methods: the latter is no other program
constexpr char kMethods[] = "XIM_SERVERS";           // the property in which all that run have their names

// They take the user's language from the process's locale, which the application's own code must not see changed.
class UsersLocale {
 public:
  UsersLocale() { setlocale(LC_CTYPE, ""); }
  ~UsersLocale() { setlocale(LC_CTYPE, before_.c_str()); }
  UsersLocale(const UsersLocale&) = delete;
  UsersLocale& operator=(const UsersLocale&) = delete;

 private:
  // Members are initialized before the constructor's body runs, so this is still the application's
  // locale. It is a copy, since the next setlocale may overwrite the text that this one points to.
  const std::string before_ = setlocale(LC_CTYPE, nullptr);
};

std::string LookUp(XIC context, XKeyEvent event) {
  std::string text(64, 0);
  KeySym symbol;
  Status status = XLookupNone;
  auto look = [&] {
    return Xutf8LookupString(context, &event, text.data(), static_cast<int>(text.size()), &symbol, &status);
  };
  int length = look();
  if (status == XBufferOverflow) {  // a whole sentence
    // After an overflow Xlib returns the length that it needs, and the text can be asked for once
    // more.
    text.resize(length);
    length = look();
  }
  const bool hasText = (status == XLookupChars || status == XLookupBoth) && length > 0;
  // Return, Escape and Backspace come as characters below the space, Delete as 127; they are keys
  // and no text. Without the cast, the first byte of a letter such as é would be negative and be
  // dropped too.
  if (!hasText || static_cast<unsigned char>(text[0]) < ' ' || text[0] == 127) return {};
  text.resize(length);
  return text;
}

bool Offers(XIM method, XIMStyle style) {
  XIMStyles* styles = nullptr;
  XGetIMValues(method, XNQueryInputStyle, &styles, nullptr);
  const XIMStyle* end = styles ? styles->supported_styles + styles->count_styles : nullptr;
  // The style must match as a whole; a method that offers only one half of the combination doesn't
  // count.
  const bool has = styles && std::find(styles->supported_styles, const_cast<XIMStyle*>(end), style) != end;
  if (styles) XFree(styles);
  return has;
}
}  // namespace

XIM X11Keyboard::OpenMethod(const char* name) {
  const UsersLocale locale;
  // Decode needs the user's locale long after the process has its own back, so it is kept as an
  // object.
  if (!locale_) locale_ = newlocale(LC_CTYPE_MASK, "", nullptr);
  XSetLocaleModifiers(name);
  return XOpenIM(connection_.server, nullptr, nullptr, nullptr);
}

// False leaves method_ as it was and sets awaits_, so that Filter tries again when a method
// announces itself.
bool X11Keyboard::OpenUsersMethod() {
  // Where no method is announced there is nobody to watch. Its window isn't known yet, hence None.
  if (!watch_ && !connection_.Numbers(connection_.root, kMethods).empty()) watch_.emplace(connection_).Begin(None);
  XIM method = OpenMethod(kUsers);
  awaits_ = !method;
  if (!method) return false;
  // Contexts must go before the method that they belong to. Those for dead keys belong to
  // deadKeys_ and stay.
  for (auto& [window, each] : writers_)  // what has stood in for it
    for (Way way : {kApart, kHere})
      if (each.contexts[way]) XDestroyIC(each.contexts[way]);
  if (method_) XCloseIM(method_);
  // It clears method_ and also ends what windows were composing, so the new method is stored only
  // after it.
  ForgetMethod();
  method_ = method;
  methodsWindow_ = FindMethodsWindow();
  // When its program ends, its contexts are void too. The next key opens another one.
  XIMCallback gone{reinterpret_cast<XPointer>(this),
                   [](XIM, XPointer keyboard, XPointer) { reinterpret_cast<X11Keyboard*>(keyboard)->ForgetMethod(); }};
  XSetIMValues(method_, XNDestroyCallback, &gone, nullptr);
  return true;
}

// Xlib wants to hear of its end, and tells nobody which one it is.
Window X11Keyboard::FindMethodsWindow() {
  for (long name : connection_.Numbers(connection_.root, kMethods)) {
    const Window owner = XGetSelectionOwner(connection_.server, static_cast<Atom>(name));
    XWindowAttributes its;
    // The mask is what this connection has selected on that window. Of all the running methods,
    // the one on whose window Xlib listens for its end is the one that it talks to.
    if (owner && XGetWindowAttributes(connection_.server, owner, &its) && its.your_event_mask & StructureNotifyMask)
      return owner;
  }
  return None;
}

// Askings may nest. Only the outermost puts the mark and begins the watch, and only its end
// collects the answers.
X11Keyboard::Asking::Asking(X11Keyboard& keyboard) : keyboard_(keyboard) {
  if (keyboard_.asking_++ > 0) return;
  keyboard_.PutMark();
  if (keyboard_.watch_) keyboard_.watch_->Begin(keyboard_.methodsWindow_);
}

X11Keyboard::Asking::~Asking() {
  if (keyboard_.asking_ > 1) {
    --keyboard_.asking_;
    return;
  }
  // The method is given up while asking_ still counts, so that Askings within that don't collect
  // the answers themselves.
  if (keyboard_.watch_ && !keyboard_.watch_->End()) keyboard_.GiveUpMethod();
  std::vector<Answer> answers = keyboard_.TakeAnswers();
  // The listener may ask the method again while it is told. That must count as an outermost Asking
  // with its own mark, so this one is over first, with its answers already out of the queue.
  --keyboard_.asking_;
  for (Answer& answer : answers) keyboard_.Tell(std::move(answer));
  keyboard_.connection_.KeepAwake();
}

// Before its turn comes. What isn't for Xlib stays where it was.
void X11Keyboard::HearMethod(int eventType) {
  std::vector<XEvent> others;
  for (XEvent event; XCheckTypedEvent(connection_.server, eventType, &event);) {
    // What the method sent before it ended is still waiting as client messages, and the filter
    // below makes its contexts void. So these are heard and their answers told first. TellAnswers
    // reads up to the mark, so this must run within an Asking.
    if (event.type == DestroyNotify && event.xany.window == methodsWindow_) {
      HearMethod(ClientMessage);
      TellAnswers();
    }
    if (!XFilterEvent(&event, None)) others.push_back(event);
  }
  // Each goes to the head of the queue, so the last one goes first to keep their order.
  for (; !others.empty(); others.pop_back()) XPutBackEvent(connection_.server, &others.back());
  connection_.KeepAwake();
}

// Whoever asks the method should know first that it has ended: otherwise the watch has to find it out.
void X11Keyboard::NoticeEnd() { HearMethod(DestroyNotify); }

// The contexts are only forgotten here, not destroyed, as they are void together with the method.
// Windows that were composing are told that their text is gone. Contexts for dead keys remain.
void X11Keyboard::ForgetMethod() {
  method_ = nullptr;
  methodsWindow_ = None;
  hasKey_ = nullptr;
  passesNext_ = false;
  for (auto& [window, each] : writers_) {
    each.contexts[kApart] = each.contexts[kHere] = nullptr;
    End(nullptr, reinterpret_cast<XPointer>(&each), nullptr);
  }
}

void X11Keyboard::GiveUpMethod() {
  // It may have ended by itself. ForgetMethod has then run, and methodsWindow_ is None.
  NoticeEnd();
  if (!methodsWindow_) return;  // it has ended, or wasn't open yet
  // Texts can only be looked up while their contexts exist.
  TellAnswers();
  // Only then Xlib lets go of it without asking it.
  XEvent end{};
  end.xdestroywindow = {.type = DestroyNotify,
                        .serial = 0,
                        .send_event = True,
                        .display = connection_.server,
                        .event = methodsWindow_,
                        .window = methodsWindow_};
  XFilterEvent(&end, None);
  // The made-up event has led to ForgetMethod through the destroy callback, so windows get new
  // contexts from this method when they need them.
  method_ = OpenMethod(kNone);
  awaits_ = true;  // it would be asked in vain until it starts anew
}

// ---- What methods answer ----

namespace {
// Real key events name a window, so none can be taken for the mark.
bool IsMark(const XEvent& event) { return event.type == KeyRelease && event.xkey.window == None; }
}  // namespace

// Whatever is put back after it lies before it, which separates the method's answers from events
// that were waiting already.
void X11Keyboard::PutMark() {
  XEvent mark{};
  mark.xkey.type = KeyRelease;
  mark.xkey.display = connection_.server;
  XPutBackEvent(connection_.server, &mark);
}

// Takes the mark out as well; whoever goes on asking must put another one. Answers are returned
// with the oldest first.
std::vector<X11Keyboard::Answer> X11Keyboard::TakeAnswers() {
  std::vector<Answer> answers;  // the newest first, as the contexts keep their texts
  std::vector<XEvent> others;
  // XNextEvent would wait if the queue were empty, so the length is checked for the case that
  // there is no mark.
  while (!connection_.IsLost() && XQLength(connection_.server) > 0) {
    XEvent event;
    XNextEvent(connection_.server, &event);
    if (IsMark(event)) break;
    const bool isKey = event.type == KeyPress || event.type == KeyRelease;
    // Without a keycode the event only says that there is a text to look up. With one, it is a key
    // that the method gives back.
    if (!isKey)
      others.push_back(event);
    else
      answers.push_back({event.xkey, event.xkey.keycode ? "" : TypedBy(event.xkey)});
    passesNext_ |= isKey && event.xkey.keycode;
  }
  // Events that are neither go back to the head in their old order.
  for (; !others.empty(); others.pop_back()) XPutBackEvent(connection_.server, &others.back());
  std::reverse(answers.begin(), answers.end());
  for (const Answer& answer : answers)
    if (const auto found = writers_.find(answer.key.window); found != writers_.end()) EndAnswers(found->second);
  return answers;
}

// For use within an Asking. The new mark is put before anybody is told, since the listener may
// cause further answers.
void X11Keyboard::TellAnswers() {
  std::vector<Answer> answers = TakeAnswers();
  PutMark();
  for (Answer& answer : answers) Tell(std::move(answer));
}

void X11Keyboard::Tell(Answer answer) {
  // The window may have been forgotten since the answer was taken.
  if (!writers_.contains(answer.key.window)) return;
  if (answer.key.keycode) return listener_.key(answer.key);
  if (!answer.typed.empty()) listener_.text(answer.key.window, std::move(answer.typed), {});
}

// Only the context that has typed a text knows it; another one that is asked for it can crash. Dead keys keep the time
// of the key that they were typed with.
std::string X11Keyboard::TypedBy(const XKeyEvent& event) {
  const auto found = writers_.find(event.window);
  if (found == writers_.end()) return {};
  Writer& writer = found->second;
  const auto textOf = [&](Way way) { return writer.contexts[way] ? LookUp(writer.contexts[way], event) : ""; };
  // An event with a time, or a method without a window of its own, concerns only the way that the
  // window uses now.
  if (event.time != CurrentTime || !methodsWindow_) return textOf(writer.way);
  // A text of the method's program may come after the window has changed its way, so both contexts
  // are tried, and the first that has a text counts.
  for (Way way : {kHere, kApart})
    if (std::string text = textOf(way); !text.empty()) return passesNext_ |= way == writer.way, text;
  return {};
}

// The callbacks of a context hold the address of its Writer, which must therefore stay where it is
// until the contexts are gone.
X11Keyboard::Writer& X11Keyboard::WriterIn(Window window) {
  return writers_.try_emplace(window, Writer{this, window}).first->second;
}

// May return null. If the user's method can't be opened, the built-in one stands in until Filter
// hears of another.
XIC X11Keyboard::ContextOf(Writer& writer) {
  if (writer.way == kDeadKeys) {
    if (!deadKeys_) deadKeys_ = OpenMethod(kNone);
  } else if (!method_ && !OpenUsersMethod()) {
    method_ = OpenMethod(kNone);
  }
  XIC& context = writer.contexts[writer.way];
  if (!context) {
    context = MakeContext(writer);
    // The window may have got the focus before it had this context, which has to learn of it now.
    if (context && writer.hasFocus) XSetICFocus(context);
  }
  return context;
}

XIC X11Keyboard::MakeContext(Writer& writer) {
  XIM method = writer.way == kDeadKeys ? deadKeys_ : method_;
  if (!method) return nullptr;
  // A method that can't compose at the caret still gets a context, but then composes in its own
  // window.
  if (writer.way == kHere)
    if (XIC context = MakeContextAtCaret(writer)) return context;
  return XCreateIC(method, XNInputStyle, XIMPreeditNothing | XIMStatusNothing, XNClientWindow, writer.window,
                   XNFocusWindow, writer.window, nullptr);
}

// Null: the method can only compose in a window of its own.
XIC X11Keyboard::MakeContextAtCaret(Writer& writer) {
  // No real caret is there, so PlaceCaret will tell the new context the place even if the window's
  // caret hasn't moved.
  writer.caret = {-1, -1};
  XPoint start{0, 0};
  XIMStyle style = XIMPreeditCallbacks | XIMStatusNothing;
  XVaNestedList attributes;
  // Preferred, as the composed text then comes to us through the callbacks and is drawn by the
  // application.
  if (Offers(method_, style)) {
    auto data = reinterpret_cast<XPointer>(&writer);
    XICCallback begin{data, Begin}, draw{data, Draw}, move{data, MoveCaret}, end{data, End};
    attributes = XVaCreateNestedList(0, XNPreeditStartCallback, &begin, XNPreeditDrawCallback, &draw,
                                     XNPreeditCaretCallback, &move, XNPreeditDoneCallback, &end, nullptr);
    XIC context = XCreateIC(method_, XNInputStyle, style, XNClientWindow, writer.window, XNFocusWindow, writer.window,
                            XNPreeditAttributes, attributes, nullptr);
    XFree(attributes);
    return context;
  }
  // Here the method draws at a spot that we give it, and needs fonts for that. The set is made
  // once for all windows.
  style = XIMPreeditPosition | XIMStatusNothing;
  if (!Offers(method_, style)) return nullptr;
  if (!fonts_) {
    const UsersLocale locale;
    char **missing = nullptr, *instead = nullptr;
    int count = 0;
    fonts_ = XCreateFontSet(connection_.server, "-*-*-medium-r-normal-*-16-*,fixed,*", &missing, &count, &instead);
    if (missing) XFreeStringList(missing);
    if (!fonts_) return nullptr;
  }
  attributes = XVaCreateNestedList(0, XNSpotLocation, &start, XNFontSet, fonts_, nullptr);
  XIC context = XCreateIC(method_, XNInputStyle, style, XNClientWindow, writer.window, XNFocusWindow, writer.window,
                          XNPreeditAttributes, attributes, nullptr);
  XFree(attributes);
  return context;
}

bool X11Keyboard::Filter(XEvent& event) {
  // The list of running methods has changed while we were waiting for one.
  const bool isStart = event.type == PropertyNotify && event.xproperty.atom == connection_.Named(kMethods) && awaits_;
  if (!isStart && event.type != ClientMessage) return XFilterEvent(&event, None);
  // Methods talk to Xlib by client messages, so filtering one can bring answers. Other events are
  // passed on without the effort.
  const Asking asking(*this);
  if (isStart) OpenUsersMethod();
  return XFilterEvent(&event, None);
}

// True means that the method has the key. It may still give it back, and the listener then hears
// of it through Tell.
bool X11Keyboard::Takes(const XKeyEvent& key) {
  const Asking asking(*this);
  Writer& writer = WriterIn(key.window);
  if (key.type == KeyPress) ContextOf(writer);  // which must be there to hear of the key
  // Otherwise this key could be the one that Xlib lets pass unseen.
  EndAnswers(writer);
  XEvent shown;
  shown.xkey = key;
  const bool isTaken = XFilterEvent(&shown, None);
  // Remembered for HearOfKeys. A built-in method has no window and is done with the key at once.
  if (isTaken && key.type == KeyPress && methodsWindow_ && writer.way != kDeadKeys)
    hasKey_ = writer.contexts[writer.way];
  return isTaken;
}

// Methods take keys without being waited for. But whatever they are asked, they answer when they are done with those.
void X11Keyboard::HearOfKeys() {
  if (!hasKey_) return;
  const Asking asking(*this);
  NoticeEnd();
  unsigned long events;
  // What is asked doesn't matter and the value isn't used; the wait for the answer is the purpose.
  // hasKey_ is read only now, because NoticeEnd may have cleared it.
  if (XIC context = std::exchange(hasKey_, nullptr)) XGetICValues(context, XNFilterEvents, &events, nullptr);
}

// After a method has given something back, Xlib lets the next key pass without showing it to the
// method. An empty key press uses that up, so that the user's next key isn't the one.
void X11Keyboard::EndAnswers(const Writer& writer) {
  if (!passesNext_ || writer.way == kDeadKeys) return;
  passesNext_ = false;
  XEvent none{};
  none.xkey.type = KeyPress;
  none.xkey.display = connection_.server;
  none.xkey.window = writer.window;
  XFilterEvent(&none, None);
}

void X11Keyboard::SetFocus(Window window, bool hasFocus) {
  if (connection_.IsLost()) return;
  const Asking asking(*this);
  NoticeEnd();
  Writer& writer = WriterIn(window);
  // Set before ContextOf, which gives a context that it has just made the focus by this.
  writer.hasFocus = hasFocus;
  if (XIC context = ContextOf(writer)) hasFocus ? XSetICFocus(context) : XUnsetICFocus(context);
}

void X11Keyboard::Forget(Window window) {
  if (!writers_.contains(window)) return;
  if (connection_.IsLost()) return void(writers_.erase(window));
  const Asking asking(*this);
  NoticeEnd();
  // Out of the map, the window gets none of the answers that are told when the Asking ends. The
  // Writer itself lives on in gone until its contexts are destroyed, since their callbacks point
  // to it.
  const auto gone = writers_.extract(window);
  for (XIC context : gone.mapped().contexts) {
    if (context == hasKey_) hasKey_ = nullptr;
    if (context) XDestroyIC(context);
  }
}

// ---- What they compose ----

void X11Keyboard::SetComposing(Window window, const std::optional<Box>& caret) {
  // No caret means that the method composes in its own window, an empty box that only dead keys
  // work, and any other that it composes at the caret.
  const Way way = !caret ? kApart : *caret == Box{} ? kDeadKeys : kHere;
  if ((way == kApart && !writers_.contains(window)) || connection_.IsLost()) return;
  Writer& writer = WriterIn(window);
  if (way != writer.way) {
    const Asking asking(*this);
    NoticeEnd();
    // Waiting answers belong to the way until now, by which TypedBy looks them up, so they are
    // told before it changes.
    TellAnswers();
    if (XIC before = writer.contexts[writer.way]; before && writer.hasFocus) XUnsetICFocus(before);
    writer.way = way;
    if (writer.hasFocus)
      if (XIC context = ContextOf(writer)) XSetICFocus(context);
  }
  // The place is the lower left corner: a caret at (10, 20) that is 16 high gives (10, 36).
  if (way == kHere && writer.hasFocus)
    PlaceCaret(writer, {static_cast<short>(caret->x), static_cast<short>(caret->y + caret->height)});
}

void X11Keyboard::PlaceCaret(Writer& writer, XPoint caret) {
  if (!writer.contexts[kHere] || (caret.x == writer.caret.x && caret.y == writer.caret.y)) return;
  const Asking asking(*this);
  NoticeEnd();
  // Checked again, as NoticeEnd may just have made the context void.
  XIC context = writer.contexts[kHere];
  if (!context) return;
  writer.caret = caret;
  XVaNestedList place = XVaCreateNestedList(0, XNSpotLocation, &caret, nullptr);
  XSetICValues(context, XNPreeditAttributes, place, nullptr);
  XFree(place);
}

bool X11Keyboard::IsComposing(Window window) const {
  auto found = writers_.find(window);
  return found != writers_.end() && !found->second.composed.empty();
}

// Returns what the method makes of the text that was being composed, or nothing if there was none.
// The listener isn't told of that text.
std::string X11Keyboard::EndComposing(Window window) {
  if (connection_.IsLost()) return {};
  const Asking asking(*this);
  NoticeEnd();
  if (!IsComposing(window)) return {};
  Writer& writer = WriterIn(window);
  // Cleared before the reset: if that calls End, it finds nothing and doesn't tell the listener.
  writer.composed.clear();
  XIC context = writer.contexts[writer.way];
  if (!context) return {};
  char* kept = Xutf8ResetIC(context);
  std::string text = kept ? kept : "";
  if (kept) XFree(kept);
  // Some methods type it instead of answering, a moment later.
  constexpr int kSteps = 20, kStep = 5;  // milliseconds
  // The first step doesn't wait, and the other 19 wait up to 5 ms each, so 95 ms at most. The
  // first text ends it.
  for (int step = 0; step < kSteps && text.empty(); ++step) {
    pollfd server{ConnectionNumber(connection_.server), POLLIN, 0};
    if (step > 0) poll(&server, 1, kStep);
    HearMethod(ClientMessage);
    std::vector<Answer> answers = TakeAnswers();
    PutMark();
    for (Answer& answer : answers) {
      // Only text for this window is the one awaited. Keys that were given back and text for other
      // windows take their usual way.
      const bool isIt = !answer.key.keycode && answer.key.window == window;
      isIt ? void(text += answer.typed) : Tell(std::move(answer));
    }
  }
  return text;
}

std::u32string X11Keyboard::Decode(const XIMText& text) const {
  std::u32string decoded;
  if (text.encoding_is_wchar) {
    for (const wchar_t* at = text.string.wide_char; *at; ++at) decoded += static_cast<char32_t>(*at);
    return decoded;
  }
  // This changes the locale of this thread only, and must be undone before returning.
  const locale_t before = uselocale(locale_ ? locale_ : LC_GLOBAL_LOCALE);
  const char* at = text.string.multi_byte;
  std::mbstate_t state{};
  for (const char* end = at + strlen(at); at < end;) {
    wchar_t character;
    const size_t length = std::mbrtowc(&character, at, static_cast<size_t>(end - at), &state);
    // For wrong or incomplete bytes mbrtowc returns the two largest size_t values, which exceed
    // any remaining length. One byte is then replaced and skipped: 0xFF followed by "a" becomes
    // U+FFFD and "a".
    const bool isWrong = length > static_cast<size_t>(end - at);
    decoded += isWrong ? U'\uFFFD' : static_cast<char32_t>(character);
    at += isWrong ? 1 : std::max<size_t>(length, 1);
    if (isWrong) state = {};
  }
  uselocale(before);
  return decoded;
}

Bool X11Keyboard::Begin(XIC, XPointer, XPointer) { return -1; }  // it may be as long as it likes

// ForgetMethod calls this too, without a context. The listener is told only if there was something
// to remove.
Bool X11Keyboard::End(XIC, XPointer data, XPointer) {
  Writer& writer = *reinterpret_cast<Writer*>(data);
  if (writer.composed.empty()) return True;
  writer.composed.clear();
  TellComposed(writer);
  return True;
}

// The method counts characters, and nothing says that it counts right.
Bool X11Keyboard::Draw(XIC, XPointer data, XPointer call) {
  Writer& writer = *reinterpret_cast<Writer*>(data);
  const auto& change = *reinterpret_cast<XIMPreeditDrawCallbackStruct*>(call);
  std::vector<Letter>& composed = writer.composed;
  // It reads the size when it is called, so the caret below is limited by the changed text.
  const auto within = [&](int place) { return std::clamp<ptrdiff_t>(place, 0, std::ssize(composed)); };
  const auto first = composed.begin() + within(change.chg_first);
  const XIMText* text = change.text;
  const size_t looks = text && text->feedback ? text->length : 0;
  // A null string with a text changes the looks of letters that are there. No text at all only
  // deletes, which the other branch does by adding nothing.
  if (text && !text->string.multi_byte) {  // only the looks
    for (size_t i = 0; i < looks && first + static_cast<ptrdiff_t>(i) < composed.end(); ++i)
      first[static_cast<ptrdiff_t>(i)].look = text->feedback[i];
  } else {
    std::vector<Letter> added;
    XIMFeedback look = 0;
    if (text)
      for (char32_t character : writer.keyboard->Decode(*text)) {
        // Letters beyond the given looks keep the last one.
        if (added.size() < looks) look = text->feedback[added.size()];  // some give fewer than letters
        added.push_back({character, look});
      }
    // In "abcd", first 1 and length 2 with the text "X" give "aXd". A length that goes past the
    // end removes only what is there.
    const auto rest =
        composed.erase(first, first + std::clamp<ptrdiff_t>(change.chg_length, 0, composed.end() - first));
    composed.insert(rest, added.begin(), added.end());
  }
  writer.composedCaret = static_cast<size_t>(within(change.caret));
  TellComposed(writer);
  return True;
}

Bool X11Keyboard::MoveCaret(XIC, XPointer data, XPointer call) {
  Writer& writer = *reinterpret_cast<Writer*>(data);
  auto& move = *reinterpret_cast<XIMPreeditCaretCallbackStruct*>(call);
  const auto size = static_cast<int64_t>(writer.composed.size());
  // Signed and wide, so that a step back from 0 gives -1, which is then limited to 0.
  auto caret = static_cast<int64_t>(writer.composedCaret);
  if (move.direction == XIMAbsolutePosition) caret = move.position;
  if (move.direction == XIMForwardChar) ++caret;
  if (move.direction == XIMBackwardChar) --caret;
  if (move.direction == XIMLineStart) caret = 0;
  if (move.direction == XIMLineEnd) caret = size;
  writer.composedCaret = static_cast<size_t>(std::clamp<int64_t>(caret, 0, size));
  // The method learns from this where the caret really is.
  move.position = static_cast<int>(writer.composedCaret);
  TellComposed(writer);
  return True;
}

// Sends the whole text each time, not the change. An empty one tells the listener that nothing is
// being composed any more.
void X11Keyboard::TellComposed(const Writer& writer) {
  constexpr XIMFeedback kChosen = XIMReverse | XIMHighlight;
  ComposedText told;
  for (size_t i = 0; i < writer.composed.size(); ++i) {
    const auto [character, look] = writer.composed[i];
    const auto start = static_cast<uint32_t>(told.text.size());
    told.text += UnitsOf(character);
    const ComposedText::Look its = look & kChosen ? ComposedText::kSelectedConverted : ComposedText::kRaw;
    // Neighbours of the same look share a part: two raw letters and a chosen one, of one unit
    // each, give parts at 0 and 2 with the lengths 2 and 1.
    if (told.parts.empty() || told.parts.back().look != its) told.parts.push_back({start, 0, its});
    const auto end = static_cast<uint32_t>(told.text.size());
    told.parts.back().length += end - start;
    // The method counts the caret in characters, the listener in units of the text. A character of
    // two units before the caret moves it by two.
    if (i < writer.composedCaret) told.caret = end;
  }
  writer.keyboard->listener_.text(writer.window, {}, std::move(told));
}

// ---- Keys ----

// What the key types without Control, Alt and Super.
std::string X11Keyboard::TextOf(XKeyEvent event) {
  // With Control held, "a" would be looked up as a control character, which LookUp drops.
  event.state &= ~(ControlMask | Mod1Mask | Mod4Mask);
  const Asking asking(*this);
  XIC context = ContextOf(WriterIn(event.window));
  return context ? LookUp(context, event) : "";
}

// What changes which symbol a key has: the keyboard's group, Num Lock, and Shift on the keypad, where it takes Num Lock
// back. The others change only what it types.
constexpr unsigned kLocks = ShiftMask | Mod2Mask | Mod3Mask | 3u << 13;

// The Latin letter also where the keyboard is set to another script: menus and shortcuts know the key by it.
uint32_t X11Keyboard::SymbolOf(XKeyEvent event) {
  KeySym symbol = 0;
  event.state &= kLocks;
  XLookupString(&event, nullptr, 0, &symbol, nullptr);
  // Shift and "a" give the symbol of "a", so that a shortcut needn't know both. On the keypad
  // Shift chooses between digits and movements, so it stays there.
  if (event.state & ShiftMask && !IsKeypadKey(symbol)) {
    event.state &= ~unsigned{ShiftMask};
    XLookupString(&event, nullptr, 0, &symbol, nullptr);
  }
  constexpr KeySym kLatin = 0x80, kFunctionKeys = 0xFE00, kUnicode = 0x1000000;
  // Symbols from 0xFE00 up to those of Unicode are keys such as the arrows and Shift, which are
  // the same in all scripts.
  auto isForeign = [&](KeySym each) { return (each >= kLatin && each < kFunctionKeys) || each >= kUnicode; };
  // The first group with a symbol below 0x80 wins. A key with the Cyrillic а, 0x6C1, becomes "f"
  // if another group has that there; if none has a Latin symbol, it stays.
  for (unsigned group = 0; group < 4 && isForeign(symbol); ++group) {
    KeySym other = XkbKeycodeToKeysym(connection_.server, static_cast<KeyCode>(event.keycode), group, 0);
    if (other && other < kLatin) symbol = other;
  }
  return static_cast<uint32_t>(symbol);
}

namespace {
// Servers number the keys as Linux does, from 8 on.
uint32_t PlaceOf(unsigned keycode) {
  constexpr struct {
    unsigned first;
    std::string_view keys;
  } kRows[] = {{10, "1234567890-="}, {24, "qwertyuiop[]"}, {38, "asdfghjkl;'`"}, {51, "\\zxcvbnm,./"}};
  // The difference is unsigned, so a keycode below the row becomes huge and fails the same
  // comparison. Keycode 26 is the third of the row from 24 on, "e". Keys outside these rows give
  // 0.
  for (const auto& row : kRows)
    if (keycode - row.first < row.keys.size()) return static_cast<unsigned char>(row.keys[keycode - row.first]);
  return 0;
}

std::bitset<256> KeysIn(const char (&bits)[32]) {
  std::bitset<256> keys;
  constexpr size_t kFirst = 8;  // Xlib leaves the bits of those before as they were in memory
  // Byte by byte, the lowest bit first: keycode 38 is bit 6 of byte 4.
  for (size_t key = kFirst; key < keys.size(); ++key) keys[key] = bits[key / 8] >> key % 8 & 1;
  return keys;
}
std::bitset<256> AskForKeys(::Display* server) {
  char bits[32]{};
  XQueryKeymap(server, bits);
  return KeysIn(bits);
}
}  // namespace

// Asks the server for the present state and leaves down_ and locks_ alone.
Display::DownKeys X11Keyboard::KeysDown() {
  const std::bitset<256> down = AskForKeys(connection_.server);
  return Describe(down, AskForLocks(down));
}

unsigned X11Keyboard::AskForLocks(const std::bitset<256>& down) {
  XkbStateRec state{};
  // With no key down there is no symbol that the locks could change, so the question is spared.
  if (down.any()) XkbGetState(connection_.server, XkbUseCoreKbd, &state);
  connection_.KeepAwake();
  // In the form that key events have in their state, with the group in bits 13 and 14, so that
  // FollowLocks can compare the two.
  return XkbBuildCoreState(state.mods, state.group) & kLocks;
}

Display::DownKeys X11Keyboard::Describe(const std::bitset<256>& down, unsigned locks) {
  // Made by hand with only what SymbolOf reads.
  XKeyEvent event{};
  event.display = connection_.server;
  event.state = locks;
  Display::DownKeys keys;
  for (event.keycode = 0; event.keycode < down.size(); ++event.keycode)
    if (down[event.keycode]) keys.emplace_back(SymbolOf(event), PlaceOf(event.keycode));
  return keys;
}

Display::KeyboardLayouts X11Keyboard::GetLayouts() {
  ::Display* const server = connection_.server;
  Display::KeyboardLayouts layouts;
  XkbStateRec state{};
  XkbDescPtr keyboard = XkbGetMap(server, XkbKeyTypesMask | XkbKeySymsMask, XkbUseCoreKbd);
  XkbGetState(server, XkbUseCoreKbd, &state);
  connection_.KeepAwake();
  layouts.active = state.group;
  // If the server gave no map, the loop starts at its end.
  for (int key = keyboard ? keyboard->min_key_code : 256; key < 256 && key <= keyboard->max_key_code; ++key) {
    const size_t groups = XkbKeyNumGroups(keyboard, key);
    // There are as many lists as the key with the most groups has. A key with fewer adds nothing
    // to the later ones, so the same position in two lists needn't be the same key.
    layouts.keys.resize(std::max(layouts.keys.size(), groups));
    for (size_t group = 0; group < groups; ++group)
      layouts.keys[group].push_back(static_cast<uint32_t>(XkbKeySymEntry(keyboard, key, 0, group)));
  }
  if (keyboard) XkbFreeKeyboard(keyboard, 0, True);
  return layouts;
}

void X11Keyboard::ChooseLayout(size_t index) {
  // This holds for the keyboard as a whole, so other programs get the new layout too. The index is
  // that of the list in GetLayouts.
  XkbLockGroup(connection_.server, XkbUseCoreKbd, static_cast<unsigned>(index));
  connection_.ShowAtOnce();
}

Display::DownKeys X11Keyboard::SetKeysDown(const XKeymapEvent& event) {
  // Replaces what was known, since keys may have gone up or down while another window had them.
  down_ = KeysIn(event.key_vector);
  return Describe(down_, locks_ = AskForLocks(down_));
}

std::optional<Display::DownKeys> X11Keyboard::DropReleased() {
  const std::bitset<256> before = down_;
  // Only removes keys. One that has just gone down is left to its own event, which Repeats would
  // otherwise take for a repetition.
  if (before.any()) down_ &= AskForKeys(connection_.server);
  return down_ == before ? std::nullopt : std::optional(Describe(down_, locks_ = AskForLocks(down_)));
}

std::optional<Display::DownKeys> X11Keyboard::FollowLocks(const XKeyEvent& event) {
  const unsigned before = std::exchange(locks_, event.state & kLocks);
  // Null if no symbol can have changed, but the new locks are kept even then, for the keys that
  // follow.
  return before == locks_ || down_.none() ? std::nullopt : std::optional(Describe(down_, locks_));
}

// Also keeps down_ up to date, so each press and release must come here just once: a second call
// for the same press would report a repetition.
bool X11Keyboard::Repeats(const XKeyEvent& event) {
  const bool isDown = event.type == KeyPress, wasDown = down_[event.keycode & 255];
  down_.set(event.keycode & 255, isDown);
  return isDown && wasDown;
}

void X11Keyboard::Read(const XKeyEvent& event, Input& input) {
  const bool isDown = event.type == KeyPress;
  // Releases type nothing, and asking for their text could disturb the method for no use.
  if (isDown) input.text = TextOf(event);
  input.kind = isDown ? Input::kKey : Input::kKeyUp;
  input.key = SymbolOf(event);
  input.place = PlaceOf(event.keycode);

  // The event tells the modifiers from before.
  static constexpr struct {
    KeySym key;
    uint32_t held;
  } kModifiers[] = {{XK_Shift_L, Input::kShift},     {XK_Shift_R, Input::kShift}, {XK_Control_L, Input::kControl},
                    {XK_Control_R, Input::kControl}, {XK_Alt_L, Input::kAlt},     {XK_Alt_R, Input::kAlt},
                    {XK_Super_L, Input::kSuper},     {XK_Super_R, Input::kSuper}};
  // Only corrects input.held, which the caller must have filled before. When Shift goes down its
  // bit isn't in the event yet and is added; when it goes up the bit is still there and is
  // removed.
  for (auto& modifier : kModifiers)
    if (modifier.key == input.key) input.held = isDown ? input.held | modifier.held : input.held & ~modifier.held;
}
}  // namespace qz
