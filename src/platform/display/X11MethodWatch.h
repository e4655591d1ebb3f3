// Ends Xlib's waits for an input method that can't answer any more. Xlib itself waits for ever, since it reads nothing
// but answers meanwhile.
//
// A thread sends the application what Xlib takes for a refusal. It touches nothing but a connection of its own, and
// wakes only while a wait is long.
#pragma once
#include <mutex>
#include <thread>

#include "platform/display/X11Connection.h"

struct xcb_connection_t;

namespace qz {
class X11MethodWatch {
 public:
  explicit X11MethodWatch(X11Connection& connection);
  ~X11MethodWatch();
  X11MethodWatch(const X11MethodWatch&) = delete;
  X11MethodWatch& operator=(const X11MethodWatch&) = delete;

  // Around whatever may ask the method. Its window is None until it has been opened.
  void Begin(Window method);
  bool End();  // false: it has ended, or hasn't answered for some seconds; what was asked of it has failed

 private:
  void Run();
  bool IsThere() const;
  void Refuse() const;

  X11Connection& connection_;
  const uint32_t helper_;  // the application's window, which gets the refusals
  const uint32_t methods_, connect_, protocol_, languages_, ways_;
  xcb_connection_t* const own_;
  const int timer_;
  uint32_t root_ = 0, clients_ = 0, nobody_ = 0;  // the bits that tell clients apart; a window that nobody makes
  std::mutex mutex_;                              // for the following
  bool isWaiting_ = false, hasRefused_ = false, ends_ = false;
  int steps_ = 0;  // of the running wait
  uint32_t method_ = 0;
  std::thread thread_;
};
}  // namespace qz
