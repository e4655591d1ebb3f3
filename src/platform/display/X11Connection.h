// The connection to an X server: names, properties, and answers to wait for. For the sources of that display alone,
// which include it last: Xlib defines common words as macros.
#pragma once
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "platform/wait.h"

// After all others.
#include <X11/Xatom.h>
#include <X11/Xlib.h>

namespace qz {
class X11Connection {
 public:
  explicit X11Connection(::Display* server);  // which it closes
  ~X11Connection();
  X11Connection(const X11Connection&) = delete;
  X11Connection& operator=(const X11Connection&) = delete;

  ::Display* const server;
  const Window root;
  const Window helper;  // never shown: it leads the group of our windows, and owns the clipboard

  bool IsLost() const { return isLost_; }  // the server has gone; Xlib's functions do nothing any more
  void EndProcess();                       // because of that. It returns when this is under way already
  // While Xlib waits for another program it doesn't come back when the server goes: the process ends in there.
  void EndsInXlib(bool ends) { endsInXlib_ = ends; }
  bool HasRefused(unsigned long request);  // that was NextRequest(server) before it was sent

  Atom Named(const std::string& name);
  // The value's bytes; numbers of 32 bits are longs.
  std::string Property(Window window, Atom property, bool remove = false);
  std::string Property(Window window, const std::string& name, bool remove = false) {
    return Property(window, Named(name), remove);
  }
  std::vector<long> Numbers(Window window, Atom property);
  std::vector<long> Numbers(Window window, const std::string& name) { return Numbers(window, Named(name)); }
  void SetBytes(Window window, Atom property, Atom type, std::string_view bytes);
  void SetNumbers(Window window, Atom property, Atom type, const std::vector<long>& numbers);  // 4,000 at most

  void AwaitInput();                                     // for a moment
  bool WaitFor(int type, Window window, XEvent& event);  // for a second at most
  Time Now();                                            // by the server's clock
  // Sends what Xlib holds back until somebody asks for input: first a handler may work for long.
  void ShowAtOnce();
  // Around pixels that are sent. On a slow line they would pile up, and what the user does last be seen last: so one
  // picture is under way at a time, and the next one waits for it.
  void AwaitSentPixels();
  void CountSentPixels(size_t bytes);
  // After an answer of the server: Xlib may have read events with it, which nothing else would announce.
  void KeepAwake();

 private:
  Watched descriptor_;
  bool isLost_ = false, endsInXlib_ = false;
  size_t sentBytes_ = 0;         // since the server was waited for
  unsigned long sentUntil_ = 0;  // the request that followed them
  std::map<std::string, Atom> atoms_;
};
}  // namespace qz
