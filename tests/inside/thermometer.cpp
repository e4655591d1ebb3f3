// A class of the library, from its description to its functions. The application that uses it is station.c.
#include "thermometer.h"

#include "runtime/ObjectModel/Event.h"
#include "runtime/intrinsicClass.h"
#include "values/RuntimeArrayFoundation.h"

namespace qz {
namespace {
struct Thermometer {
  RuntimeObject object;
  int32_t limit;
  RuntimeArray* readings;
};

struct ThermometerEvents {
  Event<void(int32_t)> Measured{"Measured(degrees As Integer)"};
  Event<uint8_t(int32_t)> Alarm{"Alarm(degrees As Integer) As Boolean"};
};
ThermometerEvents ThermometerHooks;

ObjectDefinition* ThermometerClass() {
  static ObjectDefinition* const definition =
      Define({.name = "Thermometer",
              .objectSize = sizeof(Thermometer),
              .initializer = Code<ThermometerInitializer>(),
              .finalizer = Code<ThermometerFinalizer>(),
              .properties = {Field("Limit As Integer", QZ_FIELD(Thermometer, limit))},
              .methods = {Method<ThermometerMeasure>("Measure(degrees As Integer)"),
                          Method<ThermometerReading>("Reading(index As Integer) As Integer")},
              .events = Events(ThermometerHooks)});
  return definition;
}

// In the library itself this is a line in ClassList.cpp.
[[maybe_unused]] const bool registered = (addIntrinsicClass(ThermometerClass()), true);
}  // namespace

QZ_EXPORT void ThermometerInitializer(RuntimeObject* object) {
  Instance<Thermometer>(object)->limit = 100;
  Instance<Thermometer>(object)->readings = NewArray(kElementInt32).Detach();
}
QZ_EXPORT void ThermometerFinalizer(RuntimeObject* object) {
  RuntimeUnlockArray(Instance<Thermometer>(object)->readings);
}

QZ_EXPORT void ThermometerMeasure(RuntimeObject* object, int32_t degrees) {
  const Object held(object);  // the handlers may release it
  auto* thermometer = Instance<Thermometer>(object);
  RuntimeArray* readings = thermometer->readings;
  reinterpret_cast<RuntimeArrayInsertInt32>(readings->table->Insert)(readings, RuntimeUBound(readings) + 1, degrees);
  ThermometerHooks.Measured.Fire(object, degrees);
  if (degrees <= thermometer->limit) return;
  if (!ThermometerHooks.Alarm.Fire(object, degrees).result) thermometer->limit = degrees;  // nobody minds: a new normal
}

QZ_EXPORT int32_t ThermometerReading(RuntimeObject* object, int32_t index) {
  auto readings = Elements<int32_t>(Instance<Thermometer>(object)->readings);
  if (index < 0 || static_cast<size_t>(index) >= readings.size()) return RaiseOutOfBounds();
  return readings[static_cast<size_t>(index)];
}
}  // namespace qz
