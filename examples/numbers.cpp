// A list of the numbers up to a million and what divides them. They are computed when they come into sight: the list
// is bound to an object that knows them.
//
//   numbers             for the user to try
//   numbers end.png     does by itself what the script below says, and leaves a picture
#include <string>
#include <utility>

#include "compiled.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/listbox/ListboxControl.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "qzruntime/ui/application.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "screenshot.h"
#include "script.h"
#include "strings/KOVAstring.h"

namespace {
using namespace qz;
using script::Print;

string Text(const std::string& text) { return {text, kUTF8}; }

// ---- The rows ----

// Class ... Implements interface. The methods are named as the compiler links them.
RuntimeClass* Implementing(const char* name, const char* interface,
                           std::initializer_list<std::pair<const char*, RuntimeFunction>> methods) {
  RuntimeClass* made = RuntimeNewClass(nullptr, 0, 1, 0, 0, 0);
  made->name = Literal(name);
  const auto count = static_cast<int32_t>(methods.size());
  RuntimeEntry* entries = RuntimeNewVtable(count);
  *Interfaces(made) = {WithLiteral(interface, RuntimeLookupClass), count, entries};
  for (const auto& [linkName, code] : methods) *entries++ = {code, Literal(linkName)};
  return made;
}
template <class Method>
RuntimeFunction Code(Method method) {
  return reinterpret_cast<RuntimeFunction>(+method);
}

struct Number {  // a row
  RuntimeObject object;
  int32_t value;
};
std::string FactorsOf(int32_t number) {  // "2 × 2 × 3"
  std::string factors;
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
          const int32_t value = reinterpret_cast<Number*>(self)->value;
          return Text(field == 1 ? std::to_string(value) : FactorsOf(value)).Detach();
        })}});
  made->instanceSize = sizeof(Number);
  return made;
}

constexpr int32_t kCount = 1'000'000;
int computed;

RuntimeClass* NumbersClass() {
  return Implementing(
      "Numbers", "listDataProvider",
      {{"Numbers.GetCount%i4%o<Numbers>", Code([](RuntimeObject*) -> int32_t { return kCount; })},
       {"Numbers.GetRow%o<tupleInterface>%o<Numbers>i4", Code([](RuntimeObject*, int32_t row) -> RuntimeObject* {
          static RuntimeClass* const numbers = NumberClass();
          RuntimeObject* made = RuntimeNewObject(numbers);
          reinterpret_cast<Number*>(made)->value = row;
          ++computed;
          return made;
        })}});
}

// ---- The window ----

RuntimeObject* list;
const char* picture;

const std::vector<script::Step> kScript = {
    {"mousemove 200 250 click 1", "Window: activate"},
    {"key End mousemove 200 270 click 1", "Selected: 6 = 2 × 3"},
    {"", "Selected: ", [] {
       if (!SaveScreenshot(TheDisplay(), {100, 100, 280, 220}, picture)) MT_ApplicationQuit(1);
       Print(computed < 200 ? "Most were never computed." : "Too many were computed.");
       MT_ApplicationQuit(0);
     }}};

RuntimeClass* ListClass() {
  RuntimeClass* made = Subclass("Rows", "Listbox", 0);
  On(made, "Change", [](RuntimeObject* self) {
    const int32_t row = listSelectionGetter(self, 0);
    if (row < 0) return;
    Print("Selected: " + script::Take(listGetCell(self, row, 0)) + " = " + script::Take(listGetCell(self, row, 1)));
  });
  return made;
}

RuntimeClass* WindowClass() {
  RuntimeClass* made = Subclass("Factors", "Window", 0);
  On(made, "Layout", [](RuntimeObject* self) { WindowVisibleSetter(self, 0, 1); });
  On(made, "CreateControls", [](RuntimeObject* self) {
    RuntimeClass* itsClass = ListClass();
    list = WindowAllocateObject(self, itsClass);
    RuntimeControlMove(list, 20, 20, 240, 180);
    ControlVisibleSetter(list, 0, 1);
    controlEnabledSetter(list, 0, 1);
    listHasHeadingSetter(list, 0, 1);
    listHeadingIndexSetter(list, 0, -1);
    listVScrollBarSetter(list, 0, 1);
    listDefaultRowHeightSetter(list, 0, 20);
    listColumnCountSetter(list, 0, 2);
    WithLiteral("80, 1*", [](stringStorage* widths) { listColumnWidthsSetter(list, 0, widths); });
    Set(list, "UseFocusRing", uint8_t{1});
    WindowAddControl(self, itsClass->name, list);
    RuntimeUnlockObject(list);  // the window holds it
  });
  On(made, "Open", [](RuntimeObject*) {
    WithLiteral("Number\tFactors", [](stringStorage* headings) { listSetHeading(list, -1, headings); });
    listColumnAlignmentSetter(list, 0, 3);  // to the right
    RuntimeObject* numbers = RuntimeNewObject(NumbersClass());
    listBind(list, numbers);
    RuntimeUnlockObject(numbers);  // the list holds it
  });
  On(made, "Activate", [](RuntimeObject*) { Print("Window: activate"); });
  return made;
}

void AppOpen(RuntimeObject* self) {
  AppAutoCloseSetter(self, 0, 1);
  RuntimeObject* window = RuntimeNewObject(WindowClass());
  WindowMove(window, 100, 100, 280, 220);
  WindowDefaultConstructor(window);
  WindowMove(window, 100, 100, 280, 220);  // now that it has been placed by itself
  RuntimeUnlockObject(window);
  if (picture) script::Play(kScript);
}
}  // namespace

int main(int count, char** arguments) {
  if (count > 1) picture = arguments[1];
  script::Run(AppOpen);
  return RuntimeExit();
}
