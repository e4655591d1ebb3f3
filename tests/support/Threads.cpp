#include "support/Threads.h"

#include <map>

#include "qzruntime/runtime/ClassLib/RuntimeThread.h"
#include "runtime/ClassLib/RuntimeThread.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "strings/KOVAstring.h"

namespace {
std::map<RuntimeObject*, std::function<void()>> bodies;

void Run(RuntimeObject* thread) { bodies[thread](); }
void Forget(RuntimeObject* thread) { bodies.erase(thread); }

RuntimeClass* TestThreadClass() {
  static RuntimeClass* const itsClass = [] {
    RuntimeClass* super = qz::LookupObjectDefinition(qz::ThreadClass());
    RuntimeClass* made = RuntimeNewClass(super, 0, 0, super->eventCount, 0, super->propertyCount);
    made->name = qz::string("TestThread").Detach();
    made->events[0].code = reinterpret_cast<RuntimeFunction>(Run);
    made->finalizer = Forget;
    return made;
  }();
  return itsClass;
}
}  // namespace

qz::Object NewThread(std::function<void()> run, int32_t priority) {
  auto thread = qz::Object::Adopt(RuntimeNewObject(TestThreadClass()));
  bodies[thread.get()] = std::move(run);
  ThreadSetPriority(thread.get(), 0, priority);
  return thread;
}

void LetThreadsRun(int turns) {
  while (turns-- > 0) qz::DispatchRuntimeThreads();
}
