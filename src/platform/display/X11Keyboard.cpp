#include "platform/display/X11Keyboard.h"

#include <clocale>

// After all others.
#include <X11/XKBlib.h>
#include <X11/Xutil.h>

namespace qz {
X11Keyboard::X11Keyboard(X11Connection& connection) : connection_(connection) {
  XkbSetDetectableAutoRepeat(connection.server, True, nullptr);
}

X11Keyboard::~X11Keyboard() {
  if (inputMethod_) XCloseIM(inputMethod_);
}

void X11Keyboard::OpenInputMethod() {
  // It takes the user's language from the process's locale, which the application's own code must not see changed.
  std::string before = setlocale(LC_CTYPE, nullptr);
  setlocale(LC_CTYPE, "");
  for (const char* modifiers : {"", "@im=none"}) {
    XSetLocaleModifiers(modifiers);
    inputMethod_ = XOpenIM(connection_.server, nullptr, nullptr, nullptr);
    if (inputMethod_) break;
  }
  setlocale(LC_CTYPE, before.c_str());
  if (!inputMethod_) return;
  // When its program ends, its contexts are void too. The next key opens another one.
  XIMCallback gone{reinterpret_cast<XPointer>(this), [](XIM, XPointer keyboard, XPointer) {
                     reinterpret_cast<X11Keyboard*>(keyboard)->inputMethod_ = nullptr;
                     reinterpret_cast<X11Keyboard*>(keyboard)->contexts_.clear();
                   }};
  XSetIMValues(inputMethod_, XNDestroyCallback, &gone, nullptr);
}

XIC X11Keyboard::ContextOf(Window window) {
  if (!inputMethod_) OpenInputMethod();
  if (!inputMethod_) return nullptr;
  XIC& context = contexts_[window];
  if (!context)
    context = XCreateIC(inputMethod_, XNInputStyle, XIMPreeditNothing | XIMStatusNothing, XNClientWindow, window,
                        XNFocusWindow, window, nullptr);
  return context;
}

void X11Keyboard::SetFocus(Window window, bool hasFocus) {
  XIC context = ContextOf(window);
  if (context) hasFocus ? XSetICFocus(context) : XUnsetICFocus(context);
  if (!hasFocus) down_.reset();
}

void X11Keyboard::Forget(Window window) {
  auto found = contexts_.find(window);
  if (found == contexts_.end()) return;
  if (found->second) XDestroyIC(found->second);
  contexts_.erase(found);
}

// What the key types without Control, Alt and Super.
std::string X11Keyboard::TextOf(XKeyEvent event) {
  event.state &= ~(ControlMask | Mod1Mask | Mod4Mask);
  XIC context = ContextOf(event.window);
  if (!context) return {};
  std::string text(64, 0);
  KeySym symbol;
  Status status = XLookupNone;
  auto look = [&] {
    return Xutf8LookupString(context, &event, text.data(), static_cast<int>(text.size()), &symbol, &status);
  };
  int length = look();
  if (status == XBufferOverflow) {  // a whole sentence
    text.resize(length);
    length = look();
  }
  bool hasText = (status == XLookupChars || status == XLookupBoth) && length > 0;
  if (!hasText || static_cast<unsigned char>(text[0]) < ' ' || text[0] == 127) return {};
  text.resize(length);
  return text;
}

// The Latin letter also where the keyboard is set to another script: menus and shortcuts know the key by it.
uint32_t X11Keyboard::SymbolOf(XKeyEvent event) {
  event.state &= ~(ShiftMask | LockMask | ControlMask | Mod1Mask | Mod4Mask | Mod5Mask);
  KeySym symbol = 0;
  XLookupString(&event, nullptr, 0, &symbol, nullptr);
  constexpr KeySym kLatin = 0x80, kFunctionKeys = 0xFE00, kUnicode = 0x1000000;
  auto isForeign = [&](KeySym each) { return (each >= kLatin && each < kFunctionKeys) || each >= kUnicode; };
  for (unsigned group = 0; group < 4 && isForeign(symbol); ++group) {
    KeySym other = XkbKeycodeToKeysym(connection_.server, static_cast<KeyCode>(event.keycode), group, 0);
    if (other && other < kLatin) symbol = other;
  }
  return static_cast<uint32_t>(symbol);
}

bool X11Keyboard::Read(const XKeyEvent& event, Input& input) {
  bool isDown = event.type == KeyPress;
  if (isDown) input.text = TextOf(event);
  if (!event.keycode) {  // an input method composed it
    input.kind = Input::kText;
    return !input.text.empty();
  }
  input.kind = isDown ? Input::kKey : Input::kKeyUp;
  input.key = SymbolOf(event);
  input.repeated = isDown && down_[event.keycode & 255];
  down_.set(event.keycode & 255, isDown);

  // The event tells the modifiers from before.
  static constexpr struct {
    KeySym key;
    uint32_t held;
  } kModifiers[] = {{XK_Shift_L, Input::kShift},     {XK_Shift_R, Input::kShift}, {XK_Control_L, Input::kControl},
                    {XK_Control_R, Input::kControl}, {XK_Alt_L, Input::kAlt},     {XK_Alt_R, Input::kAlt},
                    {XK_Super_L, Input::kSuper},     {XK_Super_R, Input::kSuper}};
  for (auto& modifier : kModifiers)
    if (modifier.key == input.key) input.held = isDown ? input.held | modifier.held : input.held & ~modifier.held;
  return true;
}
}  // namespace qz
