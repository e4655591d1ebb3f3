// A letter's addresses. The form for one is made once, as a container, and stands there three times: for the sender,
// for the receiver, and for a copy on a page of its own. All tell what happens to them. Names and files can be dragged
// into them, from the window Cards or from anywhere.
//
//   forms          opens the letter, "forms cards" the cards, "forms both" the two
#include <string.h>

#include <map>
#include <string>

#include "qzruntime/controls/ContainerControl.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
#include "qzruntime/graphics/RuntimeGraphics.h"
#include "qzruntime/strings/encodings.h"
#include "qzruntime/text/runEditControl.h"
#include "qzruntime/ui/DragItem.h"
#include "windows.h"

namespace {
// ---- The form ----

constexpr int32_t kWidth = 260, kHeight = 140;
std::map<RuntimeObject*, const char*> purposes;  // of the forms

std::string Purpose(RuntimeObject* form) { return purposes[form]; }

std::string TextIn(RuntimeObject* form, const char* name) {
  RuntimeObject* field = RuntimeControlReference(form, Text(name));
  std::string typed = Take(editTextGetter(field, 0));
  RuntimeUnlockObject(field);
  return typed;
}

// "Sender: " in a control of its form.
std::string Speaker(RuntimeObject* control) {
  RuntimeObject* form = controlWindowGetter(control, 0);
  const std::string speaker = Purpose(form) + ": ";
  RuntimeUnlockObject(form);
  return speaker;
}
std::string Dragged(RuntimeObject* item) {
  if (RuntimeObject* file = dragItemFolderItemGetter(item, 0)) {
    const std::string name = Take(fileNameGetter(file, 0));
    RuntimeUnlockObject(file);
    return "the file " + name;
  }
  RuntimeObject* utf8 = EncodingsGetFromCode(nullptr, kEncodingUTF8);
  stringStorage* text = dragItemTextGetter(item, 0);
  const std::string converted = Take(StringConvertEncoding(text, utf8));
  RuntimeUnlockString(text);
  RuntimeUnlockObject(utf8);
  return converted;
}

// A field takes texts by itself. Of files it hears.
RuntimeClass* NewFieldClass(const char* name) {
  RuntimeClass* made = Subclass(name, "EditField", 0);
  On(made, "Open", [](RuntimeObject* self) {
    controlAcceptTextDrop(self);  // so that its handlers see them
    controlAcceptFileDrop(self, Text("????"));
  });
  On(made, "DropObject",
     [](RuntimeObject* self, RuntimeObject* item, int32_t) { Print(Speaker(self) + "a field gets " + Dragged(item)); });
  return made;
}
RuntimeClass* FieldClass() {
  static RuntimeClass* const made = NewFieldClass("Field");
  return made;
}
RuntimeClass* StreetClass() {
  static RuntimeClass* const made = [] {
    RuntimeClass* streets = NewFieldClass("StreetField");
    On(streets, "DragEnter", [](RuntimeObject* self, RuntimeObject* item, int32_t) -> uint8_t {
      Print(Speaker(self) + "Street refuses " + Dragged(item));
      return 1;
    });
    return streets;
  }();
  return made;
}
RuntimeClass* ButtonClass() {
  static RuntimeClass* const made = [] {
    RuntimeClass* buttons = Subclass("Check", "PushButton", 0);
    On(buttons, "Action", [](RuntimeObject* self) {
      RuntimeObject* form = controlWindowGetter(self, 0);
      Print(Purpose(form) + ": " + TextIn(form, "Name") + ", " + TextIn(form, "Town"));
      RuntimeUnlockObject(form);
    });
    return buttons;
  }();
  return made;
}

void CreateFields(RuntimeObject* form) {
  int32_t top = 12;
  for (const char* name : {"Name", "Street", "Town"}) {
    Add(form, "StaticText", name + std::string("Label"), {12, top + 2, 50, 20}, {{"Text", name}});
    Add(form, strcmp(name, "Street") ? FieldClass() : StreetClass(), name, {66, top, kWidth - 78, 22},
        {{"Border", true}, {"BackColor", 0xFFFFFF}, {"LockLeft", true}, {"LockRight", true}});  // as wide as its form
    top += 30;
  }
  Add(form, ButtonClass(), "Check", {66, top + 2, 80, 22}, {{"Caption", "Check"}});
}

RuntimeClass* FormClass() {
  static RuntimeClass* const made = Subclass("AddressForm", "ContainerControl", 0);
  On(made, "Layout", [](RuntimeObject* self) {
    WindowMove(self, 0, 0, kWidth, kHeight);
    Set(self, {{"Visible", true}, {"HasBackColor", true}, {"BackColor", 0xFFFFFF}});
  });
  On(made, "CreateControls", CreateFields);
  On(made, "Open", [](RuntimeObject* self) { Print(Purpose(self) + " opens"); });
  On(made, "Close", [](RuntimeObject* self) { Print(Purpose(self) + " closes"); });
  On(made, "KeyDown", [](RuntimeObject* self, stringStorage* key) -> uint8_t {  // that no field has taken
    if (CString(key)[0] == '\r') Print(Purpose(self) + " hears Return");
    return 0;
  });
  return made;
}

RuntimeObject* NewForm(RuntimeObject* window, const char* purpose) {
  RuntimeObject* form = WindowAllocateObject(window, FormClass());
  purposes[form] = purpose;
  return form;
}

// ---- The cards ----

constexpr char kName[] = "Anna Rossi";

uint8_t DragCard(RuntimeObject* window, int32_t, int32_t y) {
  RuntimeObject* item = formNewDragItem(window, 10, 10, 160, 30);
  if (y < 45) {
    dragItemTextSetter(item, 0, Text(kName));
  } else {
    RuntimeObject* file = AppFolderItemGetter(gApplicationObject, 0);
    dragItemFolderItemSetter(item, 0, file);
    RuntimeUnlockObject(file);
  }
  DragItemDrag(item);
  RuntimeUnlockObject(item);
  return 1;
}

void OpenCards() {
  RuntimeClass* windowClass = Subclass("CardBox", "Window", 0);
  On(windowClass, "MouseDown", DragCard);
  On(windowClass, "Paint", [](RuntimeObject*, RuntimeObject* graphics) {
    RuntimeGraphicsDrawString(graphics, Text(kName), 20, 30, 0);
    RuntimeGraphicsDrawString(graphics, Text("A file"), 20, 70, 0);
  });
  OpenWindow(windowClass, "Cards", {720, 200, 180, 90});
}

// ---- The letter ----

void CreateControls(RuntimeObject* window) {
  int32_t left = 20;
  for (const char* purpose : {"Sender", "Receiver"}) {  // as they were placed when the window was designed
    RuntimeObject* form = NewForm(window, purpose);
    Set(form, {{"Left", left}, {"Top", 20}});
    WindowAddControl(window, Text(purpose), form);
    RuntimeUnlockObject(form);
    left += kWidth + 20;
  }
  Add(window, "TabPanel", "Pages", {20, 180, 2 * kWidth + 20, 200}, {{"TabDefinition", "Copy\nOriginal"}});
}

void Open(RuntimeObject* window) {  // the third one comes while the program runs
  RuntimeObject* form = NewForm(window, "Copy");
  EmbedWithinPanel(form, RuntimeControlFetch(window, Text("Pages")), 0, 20, 40, 2 * kWidth - 20, -1);
  RuntimeUnlockObject(form);
  Print("Window opens");
}

void OpenLetter() {
  RuntimeClass* windowClass = Subclass("Letter", "Window", 0);
  On(windowClass, "CreateControls", CreateControls);
  On(windowClass, "Open", Open);
  On(windowClass, "Close", [](RuntimeObject*) { Print("Window closes"); });
  On(windowClass, "KeyDown", [](RuntimeObject*, stringStorage* key) -> uint8_t {
    if (CString(key)[0] == '\r') Print("Window hears Return");
    return 0;
  });
  OpenWindow(windowClass, "Addresses", {100, 200, 2 * kWidth + 60, 400});
}
}  // namespace

int main(int count, char** arguments) {
  static const std::string wanted = count > 1 ? arguments[1] : "letter";
  return RunApplication([](RuntimeObject*) {
    if (wanted != "cards") OpenLetter();
    if (wanted != "letter") OpenCards();
  });
}
