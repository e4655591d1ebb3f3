// Making and releasing an object, beside GObject's and CPython's.
#include <Python.h>
#include <glib-object.h>

#include "bench.h"
#include "qzruntime/runtime/ObjectModel/RuntimeObjectFoundation.h"

namespace {
constexpr int64_t kRepetitions = 2'000'000;

struct Point {
  // The object has to come first: Construct gets a RuntimeObject pointer and casts it to Point,
  // which only works if both begin at the same address.
  RuntimeObject object;
  int32_t x, y;
};
void Construct(RuntimeObject* self) { reinterpret_cast<Point*>(self)->x = 1; }

double Ours() {
  RuntimeClass* base = RuntimeNewClass(nullptr, 0, 0, 0, 0, 0);
  // Both classes are set up by hand. The size given to Point has to cover x and y as well, because
  // Construct writes behind the RuntimeObject part.
  base->instanceSize = sizeof(RuntimeObject);
  RuntimeClass* point = RuntimeNewClass(base, 0, 0, 0, 0, 0);
  point->instanceSize = sizeof(Point);
  point->constructor = Construct;
  return Measure([&] { RuntimeUnlockObject(RuntimeNewObject(point)); }, kRepetitions);
}

struct GPoint {
  GObject object;
  int x, y;
};
double GObjects() {
  auto initialize = [](GTypeInstance* self, gpointer) { reinterpret_cast<GPoint*>(self)->x = 1; };
  GTypeInfo info{};
  info.class_size = sizeof(GObjectClass);
  info.instance_size = sizeof(GPoint);
  info.instance_init = initialize;
  // GLib takes a type name once in a process, so this function can run only once.
  GType type = g_type_register_static(G_TYPE_OBJECT, "Point", &info, GTypeFlags(0));
  return Measure([&] { g_object_unref(g_object_new(type, nullptr)); }, kRepetitions);
}

double PythonObjects() {
  Py_InitializeEx(0);
  PyObject* names = PyDict_New();
  PyDict_SetItemString(names, "__builtins__", PyEval_GetBuiltins());
  // With slots, an instance has fixed places for x and y and no dictionary, which comes nearest to
  // the two structs above.
  Py_XDECREF(PyRun_String("class Point:\n  __slots__ = ('x', 'y')\n", Py_file_input, names, names));
  // This reference is borrowed: names keeps the class alive while its instances are made.
  PyObject* point = PyDict_GetItemString(names, "Point");
  return Measure([&] { Py_DECREF(PyObject_CallNoArgs(point)); }, kRepetitions);
}
}  // namespace

void BenchObjects() {
  double ours = Ours();
  Report("make and release an object", ours, "GObject", GObjects());
  Report("make and release an object", ours, "CPython", PythonObjects());
}
