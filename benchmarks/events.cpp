// Telling the application of an event, beside a signal of GObject.
#include <glib-object.h>

#include "bench.h"
#include "qzruntime/runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "runtime/ObjectModel/Event.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"

namespace {
// Two events of a class are set against two signals of a GObject type, each pair having one member
// with a handler and one without. BenchEvents makes the class and a subclass that fills one event
// slot, then registers the matching GObject type and connects one signal. Both handlers add to the
// same sum, so the two sides do equal work per call.
constexpr int64_t kRepetitions = 2'000'000;
int32_t sum;

struct ButtonEvents {
  qz::Event<void(int32_t)> Pressed{"Pressed(times As Integer)"};
  qz::Event<void(int32_t)> Ignored{"Ignored(times As Integer)"};
};
ButtonEvents ButtonHooks;

void Handle(RuntimeObject*, int32_t times) { sum += times; }
void HandleSignal(GObject*, int times, gpointer) { sum += times; }
}  // namespace

void BenchEvents() {
  RuntimeClass* super =
      qz::LookupObjectDefinition(qz::Define({.name = "BenchButton", .events = qz::Events(ButtonHooks)}));
  RuntimeClass* mine = RuntimeNewClass(super, 0, 0, super->eventCount, 0, 0);
  // Slot 0 is that of Pressed, the first member of ButtonEvents. The slot for Ignored is left
  // alone, which makes the second report one without a handler, so reordering the members would
  // swap the two cases.
  mine->events[0].code = reinterpret_cast<RuntimeFunction>(Handle);
  auto button = qz::Object::Adopt(RuntimeNewObject(mine));

  GTypeInfo info{};
  info.class_size = sizeof(GObjectClass);
  info.instance_size = sizeof(GObject);
  GType type = g_type_register_static(G_TYPE_OBJECT, "BenchButton", &info, GTypeFlags(0));
  auto add = [&](const char* name) {
    return g_signal_new(name, type, G_SIGNAL_RUN_LAST, 0, nullptr, nullptr, g_cclosure_marshal_VOID__INT, G_TYPE_NONE,
                        1, G_TYPE_INT);
  };
  guint pressed = add("pressed"), ignored = add("ignored");
  auto* object = static_cast<GObject*>(g_object_new(type, nullptr));
  g_signal_connect(object, "pressed", G_CALLBACK(HandleSignal), nullptr);

  Report("fire an event", Measure([&] { ButtonHooks.Pressed.Fire(button.get(), 1); }, kRepetitions), "g_signal_emit",
         Measure([&] { g_signal_emit(object, pressed, 0, 1); }, kRepetitions));
  Report("fire an event without a handler",
         Measure([&] { Keep(ButtonHooks.Ignored.Fire(button.get(), 1).handled); }, kRepetitions), "g_signal_emit",
         Measure([&] { g_signal_emit(object, ignored, 0, 1); }, kRepetitions));
  // The sum is used after the measurements so that the additions in the handlers count as needed
  // work.
  Keep(sum);
  g_object_unref(object);
}
