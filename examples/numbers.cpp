// A list of the numbers up to a million and what divides them. They are computed when they come into sight: the list
// is bound to an object that knows them.
#include <string>

#include "qzruntime/listbox/ListboxControl.h"
#include "windows.h"

namespace {
// ---- The rows ----

struct Number {  // a row
  // Must stay the first field: the casts between RuntimeObject and Number depend on both starting
  // at the same address.
  RuntimeObject object;
  int32_t value;
};
std::string FactorsOf(int32_t number) {  // "2 × 2 × 3"
  std::string factors;
  // Divides by rising factors, each as often as it goes. Composite factors never fit, because
  // their primes are already divided out. Once the factor's square exceeds the rest, the rest is
  // prime and becomes the last factor. For 12, the 2 goes twice and leaves 3; then 9 > 3, so 3
  // itself ends the loop. 0 and 1 give an empty text.
  for (int32_t factor = 2; number > 1; ++factor) {
    if (factor * factor > number) factor = number;
    for (; number % factor == 0; number /= factor) factors += (factors.empty() ? "" : " × ") + std::to_string(factor);
  }
  return factors;
}
RuntimeClass* NumberClass() {
  RuntimeClass* made = Implementing(
      "Number", "tupleInterface",
      {{"Number.FieldCount%i4%o<Number>", Code([](RuntimeObject*) -> int32_t { return 2; })},
       {"Number.getIndString%s%o<Number>i4", Code([](RuntimeObject* self, int32_t field) -> stringStorage* {
          // Fields count from 1: field 1 is the number, shown in column 0, and the other is its
          // factors, worked out anew at each request.
          const int32_t value = reinterpret_cast<Number*>(self)->value;
          return Literal(field == 1 ? std::to_string(value).c_str() : FactorsOf(value).c_str());
        })}});
  // Without this size a new object would have no room reserved for the value.
  made->instanceSize = sizeof(Number);
  return made;
}

constexpr int32_t kCount = 1000000;
int computed;

RuntimeClass* NumbersClass() {
  return Implementing(
      "Numbers", "listDataProvider",
      {{"Numbers.GetCount%i4%o<Numbers>", Code([](RuntimeObject*) -> int32_t { return kCount; })},
       {"Numbers.GetRow%o<tupleInterface>%o<Numbers>i4", Code([](RuntimeObject*, int32_t row) -> RuntimeObject* {
          // The class is made at the first request and reused for every later row.
          static RuntimeClass* const numbers = NumberClass();
          RuntimeObject* made = RuntimeNewObject(numbers);
          // The row index is the number itself, so the list runs from 0 to 999999.
          reinterpret_cast<Number*>(made)->value = row;
          ++computed;
          return made;
        })}});
}

// ---- The window ----

RuntimeClass* ListClass() {
  RuntimeClass* made = Subclass("Rows", "Listbox", 0);
  On(made, "Change", [](RuntimeObject* self) {
    const int32_t row = listSelectionGetter(self, 0);
    // A row of -1 means that nothing is selected, and then there are no cells to read.
    if (row >= 0) Print("Selected: " + Take(listGetCell(self, row, 0)) + " = " + Take(listGetCell(self, row, 1)));
  });
  On(made, "Open", [](RuntimeObject* self) {
    listSetHeading(self, -1, Text("Number\tFactors"));
    listColumnAlignmentSetter(self, 0, 3);  // to the right
    RuntimeObject* numbers = RuntimeNewObject(NumbersClass());
    listBind(self, numbers);
    RuntimeUnlockObject(numbers);  // the list holds it
  });
  return made;
}
}  // namespace

int main() {
  return RunApplication([](RuntimeObject*) {
    RuntimeClass* windowClass = Subclass("Factors", "Window", 0);
    On(windowClass, "CreateControls", [](RuntimeObject* self) {
      Add(self, ListClass(), "Numbers", {20, 20, 240, 180},
          {{"HasHeading", true},
           {"HeadingIndex", -1},
           {"ScrollBarVertical", true},
           {"DefaultRowHeight", 20},
           {"ColumnCount", 2},
           {"ColumnWidths", "80, 1*"},
           {"UseFocusRing", true}});
    });
    On(windowClass, "Close", [](RuntimeObject*) {
      // Rounds up to the next multiple of 200 that is truly greater: 37 gives 200, and 200 gives
      // 400, so "less than" always holds.
      Print("Less than " + std::to_string((computed / 200 + 1) * 200) + " of them were computed.");
    });
    OpenWindow(windowClass, "Numbers", {100, 100, 280, 220});
  });
}
