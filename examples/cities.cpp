// A form that knows where people travel: it completes the names of cities as they are typed, offers them all in a list,
// and learns new ones.
//
//   cities                           for the user to try
//   cities below.png above.png       does by itself what the script below says, and leaves pictures of the open list
#include <algorithm>
#include <string>

#include "compiled.h"
#include "platform/toolbox/Windows.h"
#include "qzruntime/application/yielding.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/controls/RuntimePopupMenu.h"
#include "qzruntime/controls/StaticText.h"
#include "qzruntime/listbox/RuntimeComboBox.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "qzruntime/ui/application.h"
#include "screenshot.h"
#include "script.h"

namespace {
using script::Print;
using script::Take;

RuntimeObject *form, *cities, *label;

void With(const std::string& text, auto use) {
  stringStorage* held = Literal(text.c_str());
  use(held);
  RuntimeUnlockString(held);
}
std::string Typed() { return Take(RuntimeComboBoxTextGetter(cities, 0)); }

void Travel() {
  const std::string text = Typed().empty() ? "Nowhere" : "To " + Typed();
  With(text, [](stringStorage* each) { staticCaptionSetter(label, 0, each); });
  Print(text);
}

// What the field has when Return is pressed. A new name becomes the last row.
void TakeTyped() {
  const std::string name = Typed();
  const int32_t count = RuntimeComboBoxCountGetter(cities, 0);
  int32_t row = 0;
  while (row < count && Take(RuntimeComboBoxGetRow(cities, row)) != name) ++row;
  if (row == count) With(name, [](stringStorage* each) { RuntimeComboBoxAddRow(cities, each); });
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

// ---- The window ----

RuntimeObject* Add(RuntimeClass* itsClass, int32_t top, int32_t width) {
  RuntimeObject* object = WindowAllocateObject(form, itsClass);
  RuntimeControlMove(object, 20, top, width, 22);
  ControlVisibleSetter(object, 0, 1);
  controlEnabledSetter(object, 0, 1);
  WindowAddControl(form, itsClass->name, object);
  RuntimeUnlockObject(object);  // the window holds it
  return object;
}

RuntimeClass* FormClass() {
  RuntimeClass* made = Subclass("Form", "Window", 0);
  On(made, "Layout", [](RuntimeObject* self) { WindowVisibleSetter(self, 0, 1); });
  On(made, "CreateControls", [](RuntimeObject* self) {
    form = self;
    label = Add(Subclass("Label", "StaticText", 0), 20, 200);
    cities = Add(CitiesClass(), 50, 200);
    RuntimeComboBoxAutoCompleteSetter(cities, 0, 1);
    RuntimeComboBoxSelectionSetter(cities, 0, -1);
    for (const char* name : {"Amsterdam", "Athens", "Barcelona", "Berlin", "Bern", "Copenhagen", "Dublin", "Helsinki",
                             "Lisbon", "Madrid", "Oslo", "Paris", "Prague", "Rome", "Stockholm", "Vienna", "Warsaw"})
      With(name, [](stringStorage* each) { RuntimeComboBoxAddRow(cities, each); });
  });
  On(made, "Open", [](RuntimeObject*) { Travel(); });
  On(made, "Activate", [](RuntimeObject*) { Print("Window: activate"); });
  return made;
}

// ---- By itself ----

char** pictures;
int result = 0;

// Of the window, where it is now.
void Save(int32_t top, const char* file) {
  const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(1);
  while (std::chrono::steady_clock::now() < end || qz::AnyWindowNeedsUpdate()) RuntimeDoEvents(nullptr, 1);
  if (!SaveScreenshot(qz::TheDisplay(), {100, top, 240, 410}, file)) result = 1;
}
void SaveBelow() {
  Save(100, pictures[0]);
  Print("Below");
}
void MoveDown() {
  WindowMove(form, 100, 370, 240, 410);
  RuntimeControlMove(cities, 20, 370, 200, 22);
  Print("At the lower end of the screen");
}
void SaveAbove() {
  Save(370, pictures[1]);
  MT_ApplicationQuit(result);
}

const std::vector<script::Step> kScript = {{"mousemove 160 161 click 1 type --args 1 'be'", "Window: activate"},
                                           {"key r", "Text: Be"},
                                           {"key n", "Text: Ber"},
                                           {"key Return", "Text: Bern"},
                                           {"key Down key Down key Return", "To Bern"},
                                           {"key ctrl+a type --args 1 'Ulm'", "To Copenhagen"},
                                           {"key Return", "Text: Ulm"},
                                           {"mousemove 310 161 click 1 mousemove 160 215 click 1", "To Ulm"},
                                           {"key Down", "To "},
                                           {"", "", SaveBelow},
                                           {"key Return", "Below"},
                                           {"", "To ", MoveDown},
                                           {"key Down", "At the lower end"},
                                           {"", "", SaveAbove}};

void AppOpen(RuntimeObject* self) {
  AppAutoCloseSetter(self, 0, 1);
  RuntimeObject* window = RuntimeNewObject(FormClass());
  WindowMove(window, 100, 100, 240, 410);
  WindowDefaultConstructor(window);
  WindowMove(window, 100, 100, 240, 410);  // now that it has been placed by itself
  RuntimeUnlockObject(window);
  if (pictures) script::Play(kScript);
}
}  // namespace

int main(int count, char** arguments) {
  if (count > 2) pictures = arguments + 1;
  script::Run(AppOpen);
  return RuntimeExit();
}
