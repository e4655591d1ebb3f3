// Language threads whose Run event is a function of the test.
#pragma once
#include <functional>

#include "runtime/ObjectModel/RuntimeObjectFoundation.h"

qz::Object NewThread(std::function<void()> run, int32_t priority = 5);  // threadRun starts it
void AtRelease(RuntimeObject* thread, std::function<void()> run);       // as the object's destructor
void LetThreadsRun(int turns);                                          // gives way that often
