// Elements of an array, called through its table as compiled code does, beside std::vector behind an interface and
// GArray. Elements of a GArray are read in place and unchecked, so only appending compares.
#include <glib.h>

#include <string>

#include "bench.h"
#include "checkedlist.h"
#include "qzruntime/values/RuntimeArrayFoundation.h"

namespace {
// Insert is kept in the table under a general type, so the cast must fit the element type, here
// kElementInt32. The new place is one past the upper bound: an empty array has the bound -1, so
// its first element goes to 0.
void Append(RuntimeArray* array, int32_t value) {
  ((RuntimeArrayInsertInt32)array->table->Insert)(array, array->table->UBound(array, 1) + 1, value);
}

// The result is the time for 1,000 calls, not for one, with the indices 0 to 999 that both lists
// in CompareAccess have.
template <class Work>
double MeasureEach(Work work) {
  return Measure(
      [&] {
        for (int32_t i = 0; i < 1000; ++i) work(i);
      },
      20'000);
}

void CompareAccess() {
  // The last argument is the upper bound, so 999 makes 1,000 elements; the list gets as many by
  // appending.
  RuntimeArray* ours = CreateArray(1, kElementInt32, 999);
  auto list = NewCheckedList();
  for (int i = 0; i < 1000; ++i) list->Append(0);
  Report("read 1000 numbers", MeasureEach([&](int32_t i) { Keep(((RuntimeArrayGetInt32)ours->table->Get)(ours, i)); }),
         "virtual at()", MeasureEach([&](int32_t i) { Keep(list->At(i)); }));
  Report("set 1000 numbers", MeasureEach([&](int32_t i) { ((RuntimeArraySetInt32)ours->table->Set)(ours, i, i); }),
         "virtual at()", MeasureEach([&](int32_t i) { list->Set(i, i); }));
  RuntimeUnlockArray(ours);
}

// Ours is measured once and set against both peers. Creating and releasing the container is part
// of each repetition on all three sides.
void CompareAppending(int32_t count, int64_t repetitions) {
  std::string work = "append " + std::to_string(count) + " numbers";
  double ours = Measure(
      [&] {
        RuntimeArray* array = CreateArray(1, kElementInt32, -1);
        for (int32_t i = 0; i < count; ++i) Append(array, i);
        RuntimeUnlockArray(array);
      },
      repetitions);
  Report(work.c_str(), ours, "virtual push_back()",
         Measure(
             [&] {
               auto list = NewCheckedList();
               for (int32_t i = 0; i < count; ++i) list->Append(i);
             },
             repetitions));
  Report(work.c_str(), ours, "GArray",
         Measure(
             [&] {
               GArray* array = g_array_new(false, false, sizeof(int32_t));
               for (int32_t i = 0; i < count; ++i) g_array_append_val(array, i);
               g_array_unref(array);
             },
             repetitions));
}
}  // namespace

void BenchArrays() {
  CompareAccess();
  CompareAppending(1'000, 10'000);
  CompareAppending(1'000'000, 20);
}
