// The language's AppleEvent objects, as far as the application hands them over.
#pragma once
#include "platform/toolbox/AppleEvents.h"
#include "qzruntime/abi.h"

namespace qz {
// With a copy of the event, and the reply for as long as it lasts; a reference for the caller. Null: there is no such
// class.
RuntimeObject* NewAppleEventObject(const AppleEvent& event, AppleEvent& reply);
}  // namespace qz
