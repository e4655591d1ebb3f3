/* An application with two plug-ins in its folder "Lib". It finds their members by the names that the compiler writes
 * into it, and handles an event of theirs. */
#include <stdio.h>

#include "compiled.h"
#include "qzruntime/plugins/entrypoints.h"
#include "qzruntime/plugins/libraries.h"
#include "qzruntime/plugins/plugin.h"

static RuntimeFunction Member(const char* name) {
  stringStorage* text = Literal(name);
  RuntimeFunction found = RuntimeLookupPluginEntrypoint(text);
  RuntimeUnlockString(text);
  return found;
}

static RuntimeFunction Declared(const char* function, const char* library) {
  stringStorage *name = Literal(function), *from = Literal(library);
  RuntimeFunction found = LoadFunctionPointerFromLibrary(name, from);
  RuntimeUnlockString(name);
  RuntimeUnlockString(from);
  return found;
}

/* Class Wheel Inherits Circle. Event Resized(scale As Double) */
static void Resized(RuntimeObject* self, double scale) {
  stringStorage* name = NULL;
  KOVAGetPropValueString(self, "Name", &name);
  printf("%s is resized to %g\n", CString(name), scale);
  RuntimeUnlockString(name);
}

int main(void) {
  RuntimeInit();
  RuntimeInitExternalClasses();

  RuntimeClass* wheelClass = Subclass("Wheel", "Circle", 0);
  Answer(wheelClass, "Resized", (RuntimeFunction)Resized);
  RuntimeObject* wheel = RuntimeNewObject(wheelClass);
  stringStorage* name = Literal("The wheel");
  KOVASetPropValueString(wheel, "Name", name);
  KOVASetPropValueInt(wheel, "Radius", 2);
  RuntimeUnlockString(name);

  double (*area)(RuntimeObject*) = (double (*)(RuntimeObject*))Member("Circle.Area() As Double");
  void (*resize)(RuntimeObject*, double) = (void (*)(RuntimeObject*, double))Member("Shape.Resize(factor As Double)");
  printf("its area is %.2f\n", area(wheel));
  resize(wheel, 1.5);
  double (*measure)(RuntimeObject*) = (double (*)(RuntimeObject*))GetInterfaceRoutine(wheel, "Measurable", "Area");
  printf("as something measurable it has %.2f\n", measure(wheel));
  RuntimeUnlockObject(wheel);

  double (*diagonal)(double, double) =
      (double (*)(double, double))Member("Geometry.Diagonal(width As Double, height As Double) As Double");
  printf("the diagonal is %g\n", diagonal(3, 4));

  /* Declare Function strtol Lib "libc.so.6" (text As CString, rest As Ptr, base As Integer) As Integer */
  long (*number)(const char*, char**, int) = (long (*)(const char*, char**, int))Declared("strtol", "libc.so.6");
  printf("the C library reads %ld; it has %s\n", number("ff", NULL, 16),
         Declared("no_such_function", "libc.so.6") ? "?" : "no other function");
  return RuntimeExit();
}
