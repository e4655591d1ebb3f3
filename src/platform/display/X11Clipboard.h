// The clipboard that the programs on an X server share. Its data stays with the program that copied it; the others ask
// that one, and long data travels in pieces.
#pragma once
#include <list>
#include <optional>
#include <string>
#include <vector>

#include "platform/display/Display.h"
#include "platform/display/X11Connection.h"

namespace qz {
class X11Clipboard {
 public:
  explicit X11Clipboard(X11Connection& connection) : connection_(connection) {}

  void Set(ClipboardData data);
  std::vector<std::string> Types();
  std::optional<std::string> Get(const std::string& type);

  bool Take(const XEvent& event);  // what other programs want of it. False: the event is about something else

 private:
  struct Transfer {  // in pieces
    Window window;
    Atom property, type;
    std::string bytes;
    size_t sent = 0;
    unsigned long announced = 0;  // the request that did it
  };
  void Answer(const XSelectionRequestEvent& request);
  bool Put(const XSelectionRequestEvent& request, Atom property);
  void StartTransfer(Transfer transfer);
  bool GoOn(const XPropertyEvent& event);
  std::optional<std::string> Fetch(const std::string& target);
  std::optional<std::string> FetchPieces();

  X11Connection& connection_;
  ClipboardData data_;  // while it is ours
  std::list<Transfer> transfers_;
};
}  // namespace qz
