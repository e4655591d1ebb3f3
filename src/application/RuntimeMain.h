// How an application starts and ends, for the library's own code. runtime/shutdown.h tells the steps of its end.
#pragma once
#include "platform/toolbox/AppleEvents.h"
#include "qzruntime/application/RuntimeMain.h"

namespace qz {
void InitGlobals();          // sets the texts among the data of qzruntime/application/globals.h
void AddIntrinsicClasses();  // all classes of the library, of which ClassList.cpp has the list

// What the system and other programs ask of the application.
int32_t HandleAppleEventDefault(const AppleEvent& event, AppleEvent& reply);
}  // namespace qz
