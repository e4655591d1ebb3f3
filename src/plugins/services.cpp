// What plug-ins hook into the running application, and the small things that they ask of it.
#include <map>
#include <memory>

#include "plugins/host.h"
#include "plugins/plugins.h"
#include "runtime/ClassLib/RuntimeThread.h"
#include "runtime/ObjectModel/RunningCode.h"
#include "runtime/backgroundTask.h"
#include "runtime/notifiers.h"
#include "strings/bytetext.h"
#include "ui/eventLayer.h"

namespace qz {
namespace {
// ---- Event filters ----

struct PluginEventFilter {
  KOVAEventFilter filter;
  intptr_t mask;
};

bool IsKey(uint16_t what) { return what == kKeyDownEvent || what == kKeyUpEvent || what == kAutoKey; }

// Serves the filters of all plug-ins; value is the address of the PluginEventFilter made at
// registration. The filter works on a copy in the plug-ins' own layout, and its changes are copied
// back afterwards.
void CallFilter(EventRecord* event, intptr_t value) {
  const auto& installed = *reinterpret_cast<const PluginEventFilter*>(value);
  ::EventRecord record{event->what, event->message, event->when, {event->where.v, event->where.h}, event->modifiers};
  {
    // Lives in a block of its own so that it ends right after the plug-in's code returns.
    RunningEvent running;
    installed.filter(&record, installed.mask);
  }
  // Has to come before message is overwritten below, or the comparison would find no difference.
  if (IsKey(record.what) && record.message != event->message) event->text.clear();  // which the old key types
  event->what = record.what;
  event->message = record.message;
  event->when = record.when;
  event->where = {record.where.v, record.where.h};
  event->modifiers = record.modifiers;
}

// ---- Tasks ----

class PluginTask;
// Owns the tasks by number, so erasing an entry destroys its task.
std::map<int32_t, std::unique_ptr<PluginTask>>& Tasks() {
  static auto& tasks = *new std::map<int32_t, std::unique_ptr<PluginTask>>;
  return tasks;
}

class PluginTask : public BackgroundTask {
 public:
  PluginTask(int32_t number, int32_t period, void (*task)(void*), void* data)
      : BackgroundTask(period), number_(number), task_(task), data_(data) {}
  // Does nothing if the task is null or Begin refuses, which leaves the plug-in's function
  // uncalled for this turn.
  void PerformTask() override {
    if (!task_ || !underWay_.Begin()) return;
    // Copied to the stack because task_ may unregister itself, which destroys this object; after
    // the call no member may be touched except through Tasks().
    const int32_t number = number_;
    {
      RunningEvent running;
      task_(data_);
    }
    auto self = Tasks().find(number);  // it may have unregistered itself
    if (self != Tasks().end()) self->second->underWay_.End();
  }

 private:
  const int32_t number_;
  void (*const task_)(void*);
  void* const data_;
  UnderWay underWay_;
};
}  // namespace

QZ_EXPORT void PluginRegisterEventFilter(KOVAEventFilter filter, intptr_t mask) {
  if (filter) InstallNativeEventFilter(CallFilter, reinterpret_cast<intptr_t>(new PluginEventFilter{filter, mask}));
}
QZ_EXPORT void PluginRegisterEventFilterPPC(KOVAEventFilter filter, intptr_t mask) {
  PluginRegisterEventFilter(filter, mask);
}

// Numbers count up from 1 and aren't given out again when a task goes, so PerformTask can't
// mistake a newer task for one that has gone.
QZ_EXPORT int32_t PluginRegisterBackgroundTask(void (*task)(void*), int32_t period, void* data) {
  static int32_t lastNumber;
  const int32_t number = ++lastNumber;
  Tasks()[number] = std::make_unique<PluginTask>(number, period, task, data);
  return number;
}
// An unknown number is ignored. A task may call this for itself while it runs.
QZ_EXPORT void PluginUnregisterBackgroundTask(int32_t number) { Tasks().erase(number); }

// ---- Databases ----

QZ_EXPORT void RegisterDataSource(const char* engine, KOVAConnect connect) {
  if (connect && MayRegister("data source", engine, 1)) Registered().dataSources.push_front({engine, connect});
}
QZ_EXPORT void RegisterDataSourceInterface(void*, void*) {}
QZ_EXPORT void DesignAddDataSource(void*, void*) {}

// Sources are added at the front, so the one registered last wins for an engine. Null means that
// no source has that name.
RuntimeObject* pluginConnectDatabase(const string& engine, const void* data, int32_t length) {
  for (const LoadedDataSource& each : Registered().dataSources)
    if (each.engine.Compare(engine) == 0) return each.connect(data, length);
  return nullptr;
}

// ---- Objects ----

QZ_EXPORT RuntimeFunction GetEventInstance(RuntimeObject* object, void* event) {
  // This is the pointer that BuildEvent left in the plug-in's event record.
  const auto* hook = static_cast<const ObjectHook*>(event);
  RuntimeFunction handler = FindObjectCode(object, hook);
  // An object of another class has another event in that place, whose handler takes other arguments.
  return handler && ustrcmpi(Bytes(object->runtimeClass->events[hook->index].name), hook->name) == 0 ? handler
                                                                                                     : nullptr;
}
QZ_EXPORT RuntimeFunction GetEventInstancePPC(RuntimeObject* object, void* event) {
  return GetEventInstance(object, event);
}

QZ_EXPORT RuntimeFunction GetInterfaceRoutine(RuntimeObject* object, const char* interfaceName, const char* method) {
  // A null name leads to a null interface and so to a null answer; an interface must also be
  // described before its methods are looked up.
  ObjectDefinition* interface = interfaceName && method ? pluginObjectType(interfaceName) : nullptr;
  return interface && interface->isDescribed ? interfaceMethodProc(object, interface, method) : nullptr;
}

// ---- Controls ----

QZ_EXPORT stringStorage* PluginDefaultControlFont() { return string("System").Detach(); }
QZ_EXPORT stringStorage* PluginDefaultControlCaption() { return string("Untitled").Detach(); }
QZ_EXPORT int32_t PluginDefaultControlFontSize() { return 12; }
// Nothing is converted here: the answer is what KOVALockString gives for the value passed in.
QZ_EXPORT stringStorage* PluginInterpretConstantValue(stringStorage* value) { return KOVALockString(value); }
}  // namespace qz
