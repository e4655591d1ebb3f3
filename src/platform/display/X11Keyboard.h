// The keys of an X server: which one it is, what it types, and the texts that input methods compose.
#pragma once
#include <bitset>
#include <map>
#include <string>

#include "platform/display/Display.h"
#include "platform/display/X11Connection.h"

namespace qz {
class X11Keyboard {
 public:
  explicit X11Keyboard(X11Connection& connection);
  ~X11Keyboard();

  void SetFocus(Window window, bool hasFocus);
  void Forget(Window window);
  // Makes a key or a text of the input, which knows the time and the modifiers already. False: it types nothing.
  bool Read(const XKeyEvent& event, Input& input);

 private:
  XIC ContextOf(Window window);
  void OpenInputMethod();
  std::string TextOf(XKeyEvent event);
  uint32_t SymbolOf(XKeyEvent event);

  X11Connection& connection_;
  XIM inputMethod_ = nullptr;
  std::map<Window, XIC> contexts_;
  std::bitset<256> down_;
};
}  // namespace qz
