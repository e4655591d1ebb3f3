// Boxing and comparing values, beside a std::variant on the heap and CPython's objects.
#include <Python.h>

#include <memory>
#include <string>
#include <variant>

#include "bench.h"
#include "qzruntime/runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "qzruntime/strings/RuntimeStringFoundation.h"
#include "qzruntime/values/variant.h"

namespace {
constexpr int64_t kRepetitions = 5'000'000;

using Boxed = std::unique_ptr<std::variant<int, double, std::string>>;
// The type of the argument selects what the variant holds: Box(123456) an int, Box(1.5) a double,
// a std::string the text. The variant itself is on the heap, as a boxed value is.
template <class Value>
Boxed Box(Value value) {
  return std::make_unique<Boxed::element_type>(std::move(value));
}

void ReportBoth(const char* work, double ours, double variant, double python) {
  Report(work, ours, "std::variant", variant);
  Report(work, ours, "CPython", python);
}

// Times making and freeing together: each value is given up in the same step, the std::variant
// when its temporary pointer ends. The number goes on from one measurement to the next, so no
// value repeats; three runs of 5,000,000 steps would bring it to 15,001,000, well within an int.
template <class Ours, class Peer, class Python>
void Make(const char* work, Ours ours, Peer peer, Python python) {
  int next = 1000;  // CPython keeps the small ones
  double time = Measure([&] { RuntimeUnlockObject(ours(++next)); }, kRepetitions);
  double peers = Measure([&] { Keep(peer(++next)); }, kRepetitions);
  ReportBoth(work, time, peers, Measure([&] { Py_DECREF(python(++next)); }, kRepetitions));
}

// Each takes over the values.
void Compare(const char* work, RuntimeObject* a, RuntimeObject* b, Boxed peerA, Boxed peerB, PyObject* pythonA,
             PyObject* pythonB) {
  // The values are made before the timing and only read in it, so no boxing is counted.
  double ours = Measure([&] { Keep(VariantCompare(a, b)); }, kRepetitions);
  // A std::variant compares which type it holds first, and the values only if that is the same, as
  // here.
  double peers = Measure([&] { Keep(*peerA < *peerB); }, kRepetitions);
  ReportBoth(work, ours, peers,
             Measure([&] { Keep(PyObject_RichCompareBool(pythonA, pythonB, Py_LT)); }, kRepetitions));
  RuntimeUnlockObject(a), RuntimeUnlockObject(b);
  Py_DECREF(pythonA), Py_DECREF(pythonB);
}

// Gives up its own reference to the string, so the caller has just the box to unlock, which
// Compare does.
RuntimeObject* BoxText(const std::string& text) {
  stringStorage* storage = NewText(text);
  RuntimeObject* box = StringToVariant(storage);
  RuntimeUnlockString(storage);
  return box;
}
}  // namespace

void BenchVariants() {
  // Must come before any Python object is made. The 0 leaves the signal handlers of the process
  // alone.
  Py_InitializeEx(0);
  Make("box an Integer", Int32ToVariant, Box<int>, PyLong_FromLong);
  Make("box a Double", DoubleToVariant, Box<double>, PyFloat_FromDouble);
  Compare("compare two Integers", Int32ToVariant(123456), Int32ToVariant(123457), Box(123456), Box(123457),
          PyLong_FromLong(123456), PyLong_FromLong(123457));
  Compare("compare two Doubles", DoubleToVariant(1.5), DoubleToVariant(2.5), Box(1.5), Box(2.5),
          PyFloat_FromDouble(1.5), PyFloat_FromDouble(2.5));
  // The first 26 characters are equal and the next decides, so a comparison has to go through
  // nearly the whole text.
  std::string first = "Stockholm, Drottninggatan 12", second = "Stockholm, Drottninggatan 21";
  Compare("compare two texts", BoxText(first), BoxText(second), Box(first), Box(second),
          PyUnicode_FromString(first.c_str()), PyUnicode_FromString(second.c_str()));
}
