/* An application with a subclass of a library's class:
 *
 *   Class Boiler Inherits Thermometer
 *     Event Measured(degrees As Integer) ...
 *     Event Alarm(degrees As Integer) As Boolean ...
 *
 *   Sub Main
 *     Dim boiler As New Boiler
 *     boiler.Measure(80)
 *     boiler.Measure(120)
 *     Try
 *       PrintReadings(boiler, 3)
 *     Catch error As RuntimeException
 *       Print the names in error.Stack
 *     End Try
 */
#include <stdio.h>

#include "compiled.h"
#include "qzruntime/runtime/ObjectModel/ExceptionClasses.h"
#include "qzruntime/values/RuntimeArrayFoundation.h"
#include "thermometer.h"

static void BoilerMeasured(RuntimeObject* self, int32_t degrees) { (void)self, printf("%d degrees\n", degrees); }
static uint8_t BoilerAlarm(RuntimeObject* self, int32_t degrees) {
  (void)self;
  printf("%d degrees is too hot!\n", degrees);
  return 1;
}

__attribute__((noinline)) static void PrintReading(RuntimeObject* boiler, int32_t index) {
  RuntimeHandler h;
  RuntimeOpenHandler(&h);
  int32_t degrees = ThermometerReading(boiler, index);
  if (!h.caught) printf("reading %d was %d\n", index, degrees);
  Leave(&h);
}

__attribute__((noinline)) static void PrintReadings(RuntimeObject* boiler, int32_t count) {
  RuntimeHandler h;
  RuntimeOpenHandler(&h);
  for (int32_t i = 0; i < count && !h.caught; ++i) PrintReading(boiler, i);
  Leave(&h);
}

static void PrintStack(RuntimeObject* exception) {
  RuntimeArray* stack = RuntimeExceptionStack(exception);
  for (int32_t i = 0; i <= RuntimeUBound(stack); ++i) {
    stringStorage* name = ((RuntimeArrayGetString)stack->table->Get)(stack, i);
    printf("  %s\n", CString(name));
    int isLast = strcmp(CString(name), "main") == 0; /* below are the system's */
    RuntimeUnlockString(name);
    if (isLast) break;
  }
  RuntimeUnlockArray(stack);
}

int main(void) {
  RuntimeInit();
  RuntimeInitExternalClasses();
  RuntimeClass* boilerClass = Subclass("Boiler", "Thermometer", 0);
  Answer(boilerClass, "Measured", (RuntimeFunction)BoilerMeasured);
  Answer(boilerClass, "Alarm", (RuntimeFunction)BoilerAlarm);

  RuntimeObject* boiler = RuntimeNewObject(boilerClass);
  ThermometerMeasure(boiler, 80);
  ThermometerMeasure(boiler, 120);

  RuntimeHandler h;
  RuntimeOpenHandler(&h);
  PrintReadings(boiler, 3);
  RuntimeCloseHandler(&h);
  if (h.caught) {
    printf("%s in\n", CString(RuntimeClassOf(h.caught)->name));
    PrintStack(h.caught);
    RuntimeUnlockObject(h.caught);
  }
  RuntimeUnlockObject(boiler);
  return RuntimeExit();
}
