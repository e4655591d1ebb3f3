// The clipboard that the programs on an X server share, their primary selection, and what is dragged from one to
// another. The data stays with the program that has it; the others ask that one, and long data travels in pieces.
//
// "text/plain" here is a text in UTF-8, under whichever of its names the other program has it.
#pragma once
#include <chrono>
#include <list>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "platform/display/Display.h"
#include "platform/display/X11Connection.h"

namespace qz {
// What another program still sends by then, or beyond that size, is given up: it may never end. For all types of one
// content together: asking for the list of them begins anew.
struct PasteLimits {
  std::chrono::steady_clock::duration time = std::chrono::seconds(30);
  size_t bytes = 1 << 30;
};
inline PasteLimits pasteLimits;

class X11Clipboard {
 public:
  explicit X11Clipboard(X11Connection& connection) : connection_(connection) {}

  void Set(Exchange which, ClipboardData data);
  std::vector<std::string> Types(Exchange which);
  std::optional<std::string> Get(Exchange which, const std::string& type);
  void SetDragged(std::vector<Atom> targets);        // what the program has whose drag has come: nobody needs to ask it
  void SetDragTime(Time time) { dragTime_ = time; }  // as it has told last: some know by it which drag is meant
  std::vector<Atom> TargetsOf(Exchange which);       // of what is ours
  void HandOver();  // what is copied, to the desktop's clipboard manager, which keeps it after the end; in two seconds

  bool Take(const XEvent& event);  // what other programs want of them. False: the event is about something else

 private:
  struct Transfer {  // in pieces
    Window window;
    Atom property, type;
    std::string bytes;
    size_t sent = 0;
    unsigned long announced = 0;  // the request that did it
  };
  Atom Named(Exchange which);
  Exchange WhichIs(Atom selection);
  std::vector<std::string> NamesOf(Exchange which, const std::vector<Atom>& targets);
  void Answer(const XSelectionRequestEvent& request);
  bool Put(const XSelectionRequestEvent& request, Atom property);
  bool PutSeveral(const XSelectionRequestEvent& request, Atom property);
  void StartTransfer(Transfer transfer);
  bool GoOn(const XPropertyEvent& event);
  std::optional<std::string> Fetch(Exchange which, Atom target);
  std::optional<std::string> FetchAtOnce(Exchange which, Atom target);
  std::optional<std::string> FetchPieces(Exchange which, const std::string& place);
  bool WaitForOwner(Exchange which, int type, XEvent& event, int seconds);

  X11Connection& connection_;
  std::map<Exchange, ClipboardData> data_;  // of those that are ours
  std::map<Exchange, Time> since_;
  std::map<Exchange, Atom> texts_;  // under which name the other program has its text
  std::vector<Atom> dragged_;       // what the other program has
  Time dragTime_ = CurrentTime;
  std::list<Transfer> transfers_;
  int unanswered_ = 0;  // questions, whose answers may still come
  PasteLimits left_;
  std::chrono::steady_clock::time_point end_;  // of the latest question
};
}  // namespace qz
