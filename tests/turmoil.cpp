// An application in which everything happens inside of something else, at random: destructors, timers, threads and
// pollables do whatever the others do, also to each other. They wait, show dialogs, raise, release what is in use, kill
// threads and quit. Each object has fields that go with it, as the compiler lays them out.
//
//   turmoil [SEED [ACTIONS]]      the same numbers bring about the same run
//
// It fails when an object is used once it is gone, when one is left over in the end, and when the end doesn't come.
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <random>

#include "../examples/compiled.h"
#include "application/mainloop.h"
#include "platform/clock.h"
#include "platform/wait.h"
#include "qzruntime/application/yielding.h"
#include "qzruntime/runtime/ClassLib/RuntimeThread.h"
#include "qzruntime/runtime/ClassLib/locks.h"
#include "qzruntime/runtime/RunTimer.h"
#include "qzruntime/ui/application.h"
#include "runtime/ClassLib/RuntimeThread.h"
#include "runtime/ClassLib/locks.h"
#include "runtime/ObjectModel/Interfaces.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/ObjectModel/RunningCode.h"
#include "runtime/ObjectModel/RuntimeExceptionFoundation.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "runtime/ObjectModel/WeakReference.h"
#include "runtime/RunTimer.h"
#include "runtime/backgroundTask.h"
#include "runtime/shutdown.h"
#include "support/Subclass.h"
#include "ui/application.h"

namespace {
using qz::Object;
using qz::WeakReference;

std::mt19937 numbers;
int Random(int count) { return static_cast<int>(numbers() % static_cast<unsigned>(count)); }  // below the count

void Check(bool holds, const char* what) {
  if (holds) return;
  printf("failed: %s\n", what);
  fflush(stdout);
  abort();
}
#define CHECK(condition) Check(condition, #condition)

int actions;  // still to come
int nested;   // that are under way
bool over;
bool stubborn;  // threads catch every exception: killed ones may be left where they are, with all they hold

struct Fields {
  int32_t number;   // 0: it is gone
  uint8_t answers;  // its Action or _Poll is running
  RuntimeObject* held[2];
};
Fields* FieldsOf(RuntimeObject* self) {
  auto* end = reinterpret_cast<char*>(self) + self->runtimeClass->instanceSize;
  return reinterpret_cast<Fields*>(end - sizeof(Fields));
}
int32_t made, gone;

RuntimeClass *scrapClass, *thingClass, *timerClass, *threadClass, *pollableClass;

// The application's global variables, and weak references to what was in them.
constexpr int kGlobals = 40;
RuntimeObject* globals[kGlobals];
struct {
  WeakReference object;
  int32_t number;
} seen[kGlobals];
RuntimeObject* section;

void Assign(RuntimeObject*& variable, Object value) {
  auto old = Object::Adopt(variable);
  variable = value.Detach();
}
Object Any(RuntimeClass* itsClass) {  // null: there is none
  for (int first = Random(kGlobals), i = 0; i < kGlobals; ++i)
    if (RuntimeObject* each = globals[(first + i) % kGlobals]; RuntimeObjectIsa(each, itsClass)) return Object(each);
  return {};
}

// ---- What can happen ----

void Act();

void Make() {
  RuntimeClass* classes[] = {thingClass, thingClass, timerClass, threadClass, pollableClass};
  RuntimeClass* itsClass = classes[Random(5)];
  auto object = Object::Adopt(RuntimeNewObject(itsClass));
  for (RuntimeObject*& field : FieldsOf(object.get())->held) Assign(field, Any(nullptr));
  if (itsClass == timerClass) {
    timerPeriodSetter(object.get(), 0, Random(60));
    timerModeSetter(object.get(), 0, Random(3));
  }
  if (itsClass == pollableClass && gApplicationObject) ApplicationAddPollableObject(gApplicationObject, object.get());
  int place = Random(kGlobals);
  seen[place] = {WeakReference(object.get()), FieldsOf(object.get())->number};
  Assign(globals[place], object);
}

// Nobody else knows it, so it goes at once, whatever is being finalized around this code.
void MakeInVain() {
  int32_t before = gone;
  RuntimeUnlockObject(RuntimeNewObject(scrapClass));
  CHECK(gone == before + 1);
}

void LookBack() {
  auto& [weak, number] = seen[Random(kGlobals)];
  if (RuntimeObject* object = weak.get()) CHECK(FieldsOf(object)->number == number);
}

void ShowDialog() {
  for (int turns = Random(5); qz::ModalEvents(true) && turns > 0;) --turns;
}

void UseSection(const RuntimeHandler& h) {
  if (stubborn) return;
  criticalsection_enter(section);
  if (h.caught) return;
  Act();
  criticalsection_leave(section);
}

void Pause(RuntimeObject* thread) {
  auto self = Object::Adopt(KOVAGetCurrentThread());
  if (thread == self.get()) return;
  ThreadSuspend(thread);
  YieldToNextThread();
  ThreadResume(thread);
}

void Quit(const RuntimeHandler& h) {
  MT_ApplicationQuit(0);
  CHECK(h.caught || qz::running.offersException || !qz::IsAppShuttingDown());
}

void Act() {
  if (over || Random(nested + 1) > 5) return;
  ++nested;
  RuntimeHandler h;
  RuntimeOpenHandler(&h);
  RuntimeStackCheck();
  switch (--actions < 0 ? -1 : Random(20)) {
    case -1:
      Quit(h);
      break;
    case 0:
      YieldToNextThread();
      break;
    case 1:
      AppSleepCurrentThread(gApplicationObject, Random(50));
      break;
    case 2:
      RuntimeDoEvents(gApplicationObject, Random(10) - 1);
      break;
    case 3:
      ShowDialog();
      break;
    case 4:
      RuntimeNilObject();
      break;
    case 5:
      UseSection(h);
      break;
    case 6:
      if (Object thread = Any(threadClass)) ThreadKill(thread.get());
      break;
    case 7:
      if (Object thread = Any(threadClass)) Pause(thread.get());
      break;
    case 8:
    case 9:
      if (Object thread = Any(threadClass)) threadRun(thread.get());
      break;
    case 10:
      if (Object timer = Any(timerClass)) RuntimeTimerReset(timer.get());
      break;
    case 11:
      if (Object item = Any(pollableClass)) ApplicationRemovePollableObject(gApplicationObject, item.get());
      break;
    case 12:
      MakeInVain();
      break;
    case 13:
      LookBack();
      break;
    case 14:
    case 15:
      Assign(globals[Random(kGlobals)], Object());
      break;
    default:
      Make();
  }
  Leave(&h);
  --nested;
}

// ---- The classes ----

void Construct(RuntimeObject* self) {
  FieldsOf(self)->number = ++made;
  if (self->runtimeClass != scrapClass) Act();
}
void Destroy(RuntimeObject* self) {
  CHECK(FieldsOf(self)->number);
  Act();
  if (!over && Random(10) == 0) Assign(globals[Random(kGlobals)], Object(self));  // it lives on
}
void Finalize(RuntimeObject* self) {
  CHECK(std::exchange(FieldsOf(self)->number, 0));
  ++gone;
  if (self->runtimeClass != scrapClass) {
    qz::RunningEvent event;  // as a finalizer of the library calls the application
    Act();
  }
  for (RuntimeObject*& field : FieldsOf(self)->held) Assign(field, Object());
}

void ActAlone(RuntimeObject* self) {  // never inside of itself
  CHECK(FieldsOf(self)->number);
  CHECK(!std::exchange(FieldsOf(self)->answers, 1));
  Act();
  FieldsOf(self)->answers = 0;
}
void ThreadRun(RuntimeObject* self) {
  CHECK(FieldsOf(self)->number);
  RuntimeHandler h;
  RuntimeOpenHandler(&h);
  for (int i = Random(stubborn ? 500 : 20); i > 0 && !h.caught; --i) {
    Act();
    if (stubborn) RuntimeUnlockObject(std::exchange(h.caught, nullptr));
  }
  Leave(&h);
}

uint8_t AppCancelClose(RuntimeObject*) { return Act(), Random(3) == 0; }
uint8_t AppUnhandledException(RuntimeObject*, RuntimeObject*) {
  qz::CatchException(Act);  // where the event fails in its turn, the application ends
  return 1;
}

RuntimeClass* Equip(RuntimeClass* itsClass) {
  itsClass->instanceSize = std::max<int32_t>(itsClass->instanceSize, sizeof(RuntimeObject)) + int32_t{sizeof(Fields)};
  itsClass->constructor = Construct;
  itsClass->destructor = Destroy;
  itsClass->finalizer = Finalize;
  return itsClass;
}
}  // namespace

int main(int count, char** words) {
  unsigned seed = count > 1 ? static_cast<unsigned>(strtoul(words[1], nullptr, 10)) : std::random_device()();
  actions = count > 2 ? atoi(words[2]) : 30'000;
  printf("turmoil %u %d\n", seed, actions);
  fflush(stdout);
  numbers.seed(seed);
  stubborn = Random(4) == 0;
  alarm(600);
  qz::Clock::Test clock(std::chrono::hours(1));  // no time passes, except while everybody waits

  RuntimeInit();
  RuntimeInitExternalClasses();
  scrapClass = Equip(Subclass("Scrap", qz::ObjectClass()));
  scrapClass->destructor = nullptr;
  thingClass = Equip(Subclass("Thing", qz::ObjectClass()));
  timerClass = Equip(Subclass("Ticker", qz::TimerClass(), {On(qz::Event<void()>("Action()"), ActAlone)}));
  threadClass = Equip(Subclass("Worker", qz::ThreadClass(), {On(qz::Event<void()>("Run()"), ThreadRun)}));
  pollableClass = Equip(qz::Implementing("Watcher", qz::PollableInterface(), "_Poll", ActAlone));
  RuntimeClass* appClass = Subclass("App", qz::ApplicationClass(),
                                    {On(qz::ApplicationHooks.CancelClose, AppCancelClose),
                                     On(qz::ApplicationHooks.UnhandledException, AppUnhandledException)});

  struct Pulse : qz::BackgroundTask {  // so that dialogs end
    Pulse() : BackgroundTask(60) {}
    void PerformTask() override {}
  } pulse;
  int32_t before = CountAllocatedObjects();
  section = qz::CreateInstance(qz::CriticalSectionClass());
  RuntimeRegisterAppObject(Object::Adopt(RuntimeNewObject(appClass)).get());
  auto heart = Object::Adopt(RuntimeNewObject(timerClass));  // so that something always happens
  timerModeSetter(heart.get(), 0, kTimerMultiple);
  RuntimeRun();

  over = true;
  while (qz::NextThreadWakeUp() != qz::kForever) AppSleepCurrentThread(nullptr, 1);  // threads that still clean up
  heart = {};
  for (RuntimeObject*& each : globals) Assign(each, Object());
  CHECK(CriticalSection_TryEnter(section));
  Assign(section, Object());
  printf("%d objects\n", made);
  CHECK(stubborn || (made == gone && CountAllocatedObjects() == before));
  return RuntimeExit();
}
