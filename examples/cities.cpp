// A form that knows where people travel: it completes the names of cities as they are typed, offers them all in a list,
// and learns new ones.
#include <string>

#include "qzruntime/controls/RuntimePopupMenu.h"
#include "qzruntime/listbox/RuntimeComboBox.h"
#include "windows.h"

namespace {
RuntimeObject *cities, *label;

std::string Typed() { return Take(RuntimeComboBoxTextGetter(cities, 0)); }

void Travel() {
  const std::string text = Typed().empty() ? "Nowhere" : "To " + Typed();
  Set(label, "Text", text);
  Print(text);
}

// What the field has when Return is pressed. A new name becomes the last row.
void TakeTyped() {
  const std::string name = Typed();
  const int32_t count = RuntimeComboBoxCountGetter(cities, 0);
  int32_t row = 0;
  while (row < count && Take(RuntimeComboBoxGetRow(cities, row)) != name) ++row;
  if (row == count) RuntimeComboBoxAddRow(cities, Text(name));
  RuntimeComboBoxSelectionSetter(cities, 0, row);
}

RuntimeClass* CitiesClass() {
  RuntimeClass* made = Subclass("Cities", "ComboBox", 0);
  On(made, "Change", [](RuntimeObject*) { Travel(); });
  On(made, "TextChanged", [](RuntimeObject*) { Print("Text: " + Typed()); });
  On(made, "KeyDown", [](RuntimeObject*, stringStorage* key) -> uint8_t {
    if (CString(key) != std::string("\r") || Typed().empty()) return 0;
    TakeTyped();
    return 1;
  });
  return made;
}

void CreateControls(RuntimeObject* window) {
  label = Add(window, "StaticText", "Label", {20, 20, 200, 22});
  cities = Add(window, CitiesClass(), "Cities", {20, 50, 200, 22}, {{"AutoComplete", true}, {"ListIndex", -1}});
  for (const char* name : {"Amsterdam", "Athens", "Barcelona", "Berlin", "Bern", "Copenhagen", "Dublin", "Helsinki",
                           "Lisbon", "Madrid", "Oslo", "Paris", "Prague", "Rome", "Stockholm", "Vienna", "Warsaw"})
    RuntimeComboBoxAddRow(cities, Text(name));
}
}  // namespace

int main() {
  return RunApplication([](RuntimeObject*) {
    RuntimeClass* windowClass = Subclass("Form", "Window", 0);
    On(windowClass, "CreateControls", CreateControls);
    On(windowClass, "Open", [](RuntimeObject*) { Travel(); });
    OpenWindow(windowClass, "Journey", {100, 100, 240, 410});
  });
}
