// The part of a debugged application that talks to the debugger: it stops the application, and carries out the commands
// that arrive. What they ask and change is in DebuggerQueries.cpp.
#pragma once
#include <string>
#include <string_view>

#include "debugger/AddressWindows.h"
#include "qzruntime/debugger/DebuggerSupport.h"

namespace qz {
void DebuggerSend(std::string_view command, std::string_view argument);  // nothing without a debugger

AddressWindows& DebuggerAddresses();  // the numbers by which it knows places in memory
const void* GetStoppedFrame();        // the base of the function that has stopped; see CallStack.h

// What compiled code does in this scope runs through, whatever its lines say. The stub itself is in one while it works.
class StackFrameSentry {
 public:
  StackFrameSentry() : tookLock_(!sStackFrameLocked) { sStackFrameLocked = true; }
  ~StackFrameSentry() {
    if (tookLock_) sStackFrameLocked = false;
  }
  StackFrameSentry(const StackFrameSentry&) = delete;
  StackFrameSentry& operator=(const StackFrameSentry&) = delete;
  bool TookLock() const { return tookLock_; }  // false: there is another one around it

 private:
  inline static bool sStackFrameLocked;
  const bool tookLock_;
};

// Answers and changes, by the word of their command; null: it is none of them.
using DebuggerQuery = void (*)(const std::string& argument);
DebuggerQuery FindDebuggerQuery(const std::string& command);

void WatchDestruction();  // of what the debugger shows, and tells it
}  // namespace qz
