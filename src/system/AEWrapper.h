// An Apple event without a language object, and its reply: for native code that asks another application, or this one.
//
//   AEWrapper event("aevt"_type, "odoc"_type, "Edit"_type);
//   event.SetParameter(text, kDirectParameter);
//   if (event.Send(kAEDefaultTimeout, 0, 0) == 0) ... *event.reply()
//
// All answer 0 or an error: kAEWrongParameter while there is no event, as when the application isn't running.
#pragma once
#include <memory>

#include "platform/toolbox/AppleEvents.h"
#include "strings/KOVAstring.h"

namespace qz {
class AEWrapper {
 public:
  AEWrapper() = default;
  AEWrapper(OSType eventClass, OSType eventID);                  // to this process
  AEWrapper(OSType eventClass, OSType eventID, OSType creator);  // to the running application with that code
  void CreateAppleEvent(OSType eventClass, OSType eventID, const ProcessSerialNumber* process);

  // With bit 0 of the mode set there will be no reply; kAEWaitReply still waits for the answer.
  int32_t Send(int32_t ticks, int32_t mode, int16_t priority);

  int32_t SetParameter(const AEDesc& value, OSType keyword);
  int32_t SetParameter(OSType type, const char* data, int32_t size, OSType keyword);
  int32_t SetParameter(const string& text, OSType keyword);  // UTF-16, unless it is in the system's encoding
  int32_t SetParameter(CFStringRef url, OSType keyword);

  const AppleEvent* event() const { return event_.get(); }  // null: there is none, also below
  const AppleEvent* reply() const { return reply_.get(); }

 private:
  std::unique_ptr<AppleEvent> event_, reply_;
};
}  // namespace qz
