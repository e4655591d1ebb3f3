/*
 * Lets a test run its own functions as runtime threads. NewThread makes an object of a subclass
 * built on first use and files the function in a map under the object's address; the class's
 * handlers look it up there. Nothing runs before LetThreadsRun dispatches.
 */
#include "support/Threads.h"

#include <map>

#include "qzruntime/runtime/ClassLib/RuntimeThread.h"
#include "runtime/ClassLib/RuntimeThread.h"
#include "support/Subclass.h"

namespace {
struct Code {
  std::function<void()> run, atRelease;
};
std::map<RuntimeObject*, Code> code;

void Run(RuntimeObject* thread) { code[thread].run(); }
void Destroy(RuntimeObject* thread) {
  // Empty unless AtRelease has set it.
  if (auto run = code[thread].atRelease) run();
}
// Otherwise a later object at the same address would find the old functions.
void Forget(RuntimeObject* thread) { code.erase(thread); }

RuntimeClass* TestThreadClass() {
  static RuntimeClass* const itsClass = [] {
    RuntimeClass* made = Subclass("TestThread", qz::ThreadClass(), {qz::On(qz::Event<void()>("Run()"), Run)});
    made->destructor = Destroy;
    made->finalizer = Forget;
    return made;
  }();
  return itsClass;
}
}  // namespace

qz::Object NewThread(std::function<void()> run, int32_t priority) {
  auto thread = qz::Object::Adopt(RuntimeNewObject(TestThreadClass()));
  code[thread.get()].run = std::move(run);
  ThreadSetPriority(thread.get(), 0, priority);
  return thread;
}

void AtRelease(RuntimeObject* thread, std::function<void()> run) { code[thread].atRelease = std::move(run); }

void LetThreadsRun(int turns) {
  while (turns-- > 0) qz::DispatchRuntimeThreads();
}
