// How applications find and reach each other.
//
// Each has a creator code: the first four bytes of its resource 'BNDL' 128, or its file's creator. It listens at a
// local socket named by code and process ID, in a folder that only its user can enter. Both sides ask the system whose
// process the other one is.
//
// A connection carries one event and, where the sender waits, its reply:
//   4  "QZAE"
//   4  length of what follows, 64 MB at most
//   4  of an event: 1 when the sender waits; of a reply: what the handler answered
//      the event, or its reply, as AEFlattenDesc makes them
#pragma once
#include <unistd.h>

#include <utility>

#include "platform/clock.h"
#include "platform/toolbox/AppleEvents.h"

namespace qz {
OSType OwnCreatorCode();  // 0: none, and nobody finds this application

void BeginToReceive();      // does nothing without a code
void EndReceiving();        // what has been answered still reaches its sender
void PostReceivedEvents();  // the queue asks for it; never waits for a sender

class Descriptor {  // of the system; closes itself
 public:
  explicit Descriptor(int number = -1) : number_(number) {}
  Descriptor(Descriptor&& other) noexcept : number_(std::exchange(other.number_, -1)) {}
  Descriptor& operator=(Descriptor&& other) noexcept {  // closes the old one at once
    Descriptor old(std::exchange(number_, std::exchange(other.number_, -1)));
    return *this;
  }
  ~Descriptor() {
    if (number_ >= 0) close(number_);
  }
  int get() const { return number_; }
  explicit operator bool() const { return number_ >= 0; }

 private:
  int number_;
};

// To the application at an address. Of several with one code it is the one that has run longest.
class AEConnection {
 public:
  AEConnection(const AEDesc& address, Clock::Span until);
  int32_t error() const { return error_; }  // 0: somebody is there
  ProcessSerialNumber Process() const { return process_; }
  bool IsToItself() const { return process_ == ProcessSerialNumber(); }  // then nothing is sent

  // Once. Without a reply it doesn't wait for one.
  int32_t Send(const AppleEvent& event, AppleEvent* reply, Clock::Span until);

 private:
  int32_t Open(const AEDesc& address, Clock::Span until);
  int32_t ConnectTo(const Descriptor& folder, const std::string& name, Clock::Span until);
  bool WaitFor(short events, Clock::Span until);

  Descriptor descriptor_;
  ProcessSerialNumber process_;
  int32_t error_;
};

struct AEMessage {
  uint32_t number = 0;
  AEDesc content;
};
std::optional<AEMessage> ReadAEMessage(std::string_view bytes);  // behind the length; nothing: it is malformed
}  // namespace qz
