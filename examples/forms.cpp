// A letter's addresses. The form for one is made once, as a container, and stands there three times: for the sender,
// for the receiver, and for a copy on a page of its own. All tell what happens to them. Names and files can be dragged
// into them, from the window Cards or from anywhere.
//
//   forms             for the user to try
//   forms seen.png    does by itself what the script below says, and leaves a picture. On a screen the cards are
//   another
//                     process
#include <signal.h>
#include <unistd.h>

#include <map>
#include <string>

#include "compiled.h"
#include "qzruntime/controls/ContainerControl.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/controls/RuntimePushButton.h"
#include "qzruntime/controls/RuntimeTabPanel.h"
#include "qzruntime/controls/StaticText.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
#include "qzruntime/graphics/RuntimeGraphics.h"
#include "qzruntime/strings/KOVAstring.h"
#include "qzruntime/strings/encodings.h"
#include "qzruntime/text/runEditControl.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "qzruntime/ui/DragItem.h"
#include "qzruntime/ui/application.h"
#include "screenshot.h"
#include "script.h"

namespace {
using script::Print;

template <auto use, class... Arguments>
void WithText(const char* text, RuntimeObject* object, Arguments... arguments) {
  stringStorage* made = Literal(text);
  use(object, arguments..., made);
  RuntimeUnlockString(made);
}

RuntimeObject* Add(RuntimeObject* view, RuntimeClass* itsClass, const char* name, int32_t left, int32_t top,
                   int32_t width, int32_t height) {
  RuntimeObject* control = WindowAllocateObject(view, itsClass);
  RuntimeControlMove(control, left, top, width, height);
  ControlVisibleSetter(control, 0, 1);
  controlEnabledSetter(control, 0, 1);
  stringStorage* text = Literal(name);
  WindowAddControl(view, text, control);
  RuntimeUnlockString(text);
  RuntimeUnlockObject(control);  // the view has it
  return control;
}

// ---- The form ----

constexpr int32_t kWidth = 260, kHeight = 140;
std::map<RuntimeObject*, const char*> purposes;  // of the forms

std::string Purpose(RuntimeObject* form) { return purposes[form]; }

std::string TextIn(RuntimeObject* form, const char* name) {
  stringStorage* text = Literal(name);
  RuntimeObject* field = RuntimeControlReference(form, text);
  RuntimeUnlockString(text);
  std::string typed = script::Take(editTextGetter(field, 0));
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
    const std::string name = script::Take(fileNameGetter(file, 0));
    RuntimeUnlockObject(file);
    return "the file " + name;
  }
  RuntimeObject* utf8 = EncodingsGetFromCode(nullptr, kEncodingUTF8);
  stringStorage* text = dragItemTextGetter(item, 0);
  const std::string converted = script::Take(StringConvertEncoding(text, utf8));
  RuntimeUnlockString(text);
  RuntimeUnlockObject(utf8);
  return converted;
}

// A field takes texts by itself. Of files it hears.
RuntimeClass* NewFieldClass(const char* name) {
  RuntimeClass* made = Subclass(name, "EditField", 0);
  On(made, "Open", [](RuntimeObject* self) {
    controlAcceptTextDrop(self);  // so that its handlers see them
    WithText<controlAcceptFileDrop>("????", self);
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
  static RuntimeClass* const labels = Subclass("Label", "StaticText", 0);
  int32_t top = 12;
  for (const char* name : {"Name", "Street", "Town"}) {
    const std::string label = std::string(name) + "Label";
    WithText<staticCaptionSetter>(name, Add(form, labels, label.c_str(), 12, top + 2, 50, 20), intptr_t{});
    RuntimeClass* itsClass = strcmp(name, "Street") ? FieldClass() : StreetClass();
    RuntimeObject* field = Add(form, itsClass, name, 66, top, kWidth - 78, 22);
    Assign(field, "Border", uint8_t{1});
    Assign(field, "BackColor", uint32_t{0xFFFFFF});
    controlLockLeftSetter(field, 0, 1);
    controlLockRightSetter(field, 0, 1);  // it is as wide as its form allows
    top += 30;
  }
  WithText<pushButtonTitleSetter>("Check", Add(form, ButtonClass(), "Check", 66, top + 2, 80, 22), intptr_t{});
}

RuntimeClass* FormClass() {
  static RuntimeClass* const made = Subclass("AddressForm", "ContainerControl", 0);
  On(made, "Layout", [](RuntimeObject* self) {
    WindowMove(self, 0, 0, kWidth, kHeight);
    WindowVisibleSetter(self, 0, 1);
    windowHasBackColorSetter(self, 0, 1);
    windowBackColorSetter(self, 0, 0xFFFFFF);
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
bool isCards;         // this process shows nothing else
std::string program;  // its path: the file that can be dragged

uint8_t DragCard(RuntimeObject* window, int32_t, int32_t y) {
  RuntimeObject* item = formNewDragItem(window, 10, 10, 160, 30);
  if (y < 45) {
    WithText<dragItemTextSetter>(kName, item, intptr_t{});
  } else {
    stringStorage* path = Literal(program.c_str());
    RuntimeObject* file = RuntimeGetFolderItem(path, 1);
    dragItemFolderItemSetter(item, 0, file);
    RuntimeUnlockObject(file);
    RuntimeUnlockString(path);
  }
  DragItemDrag(item);
  RuntimeUnlockObject(item);
  return 1;
}

void OpenCards() {
  RuntimeClass* windowClass = Subclass("CardBox", "Window", 0);
  On(windowClass, "Layout", [](RuntimeObject* window) {
    WindowVisibleSetter(window, 0, 1);
    WithText<windowTitleSetter>("Cards", window, intptr_t{});
  });
  On(windowClass, "MouseDown", DragCard);
  On(windowClass, "Activate", [](RuntimeObject*) {
    if (isCards) printf("%d\n", getpid()), fflush(stdout);
  });
  On(windowClass, "Paint", [](RuntimeObject*, RuntimeObject* graphics) {
    int32_t y = 30;
    for (const char* card : {kName, "A file"}) {
      WithText<[](RuntimeObject* on, int32_t top, stringStorage* text) {
        RuntimeGraphicsDrawString(on, text, 20, top, 0);
      }>(card, graphics, y);
      y += 40;
    }
  });
  RuntimeObject* window = RuntimeNewObject(windowClass);
  WindowDefaultConstructor(window);
  WindowMove(window, 720, 200, 180, 90);
  RuntimeUnlockObject(window);
}

// ---- The window ----

void CreateControls(RuntimeObject* window) {
  int32_t left = 20;
  for (const char* purpose : {"Sender", "Receiver"}) {  // as they were placed when the window was designed
    RuntimeObject* form = NewForm(window, purpose);
    windowPosSetter(form, 0, left);
    windowPosSetter(form, 1, 20);
    WithText<[](RuntimeObject* view, RuntimeObject* member, stringStorage* name) {
      WindowAddControl(view, name, member);
    }>(purpose, window, form);
    RuntimeUnlockObject(form);
    left += kWidth + 20;
  }
  RuntimeObject* tabs = Add(window, Subclass("Pages", "TabPanel", 0), "Pages", 20, 180, 2 * kWidth + 20, 200);
  stringStorage* pages = Literal("Copy\nOriginal");
  Assign(tabs, "TabDefinition", pages);
  RuntimeUnlockString(pages);
}

void Open(RuntimeObject* window) {  // the third one comes while the program runs
  RuntimeObject* form = NewForm(window, "Copy");
  stringStorage* name = Literal("Pages");
  EmbedWithinPanel(form, RuntimeControlFetch(window, name), 0, 20, 40, 2 * kWidth - 20, -1);
  RuntimeUnlockString(name);
  RuntimeUnlockObject(form);
  Print("Window opens");
}

const char* picture;
pid_t cards;  // the process that shows them, where it is another one

void StartCards() {  // and waits until they have had the keys, which the letter takes next
  FILE* other = popen(("exec " + program + " cards").c_str(), "r");
  if (!other || fscanf(other, "%d", &cards) != 1) MT_ApplicationQuit(1);
}

const std::vector<script::Step> kScript = {
    {"mousemove 200 243 click 1 type --args 1 'Anna' "
     "mousemove 200 303 click 1 type --args 1 'Turin' mousemove 200 335 click 1",
     "Window: activate"},
    // The name is dragged over a street, and dropped on another one; then on a name, and a file too.
    {"search --sync --onlyvisible --name ^Cards$ mousemove 740 225 click 1 mousedown 1 mousemove 745 227 mousemove 200 "
     "273 "
     "mousemove 480 273 mouseup 1",
     "Sender: Anna, Turin"},
    {"mousemove 741 225 click 1 mousedown 1 mousemove 745 227 mousemove 480 243 mouseup 1 sleep 0.3 "
     "mousemove 740 265 click 1 mousedown 1 mousemove 745 267 mousemove 480 243 mouseup 1",
     "Receiver: Street"},
    {"mousemove 480 335 click 1 sleep 0.3 click 1", "Receiver: a field"},
    {"key Return", "Receiver: Anna Rossi"},
    {"", "Window hears Return", clearFocus},  // a picture with a caret would depend on the moment
    {"", "", [] {
       if (cards) kill(cards, SIGTERM);
       MT_ApplicationQuit(SaveScreenshot(qz::TheDisplay(), {100, 200, 580, 400}, picture) ? 0 : 1);
     }}};

void AppOpen(RuntimeObject* self) {
  AppAutoCloseSetter(self, 0, 1);
  if (isCards) return OpenCards();
  picture && !script::IsInMemory() ? StartCards() : OpenCards();
  RuntimeClass* windowClass = Subclass("Letter", "Window", 0);
  On(windowClass, "Layout", [](RuntimeObject* window) {
    WindowVisibleSetter(window, 0, 1);
    WindowMove(window, 0, 0, 2 * kWidth + 60, 400);
    WithText<windowTitleSetter>("Addresses", window, intptr_t{});
  });
  On(windowClass, "CreateControls", CreateControls);
  On(windowClass, "Open", Open);
  On(windowClass, "Activate", [](RuntimeObject*) { Print("Window: activate"); });
  On(windowClass, "Close", [](RuntimeObject*) { Print("Window closes"); });
  On(windowClass, "KeyDown", [](RuntimeObject*, stringStorage* key) -> uint8_t {
    if (CString(key)[0] == '\r') Print("Window hears Return");
    return 0;
  });
  RuntimeObject* window = RuntimeNewObject(windowClass);
  WindowDefaultConstructor(window);
  WindowMove(window, 100, 200, 2 * kWidth + 60, 400);  // now that it has been placed by itself
  RuntimeUnlockObject(window);
  if (picture) script::Play(kScript);
}
}  // namespace

int main(int count, char** arguments) {
  isCards = count > 1 && !strcmp(arguments[1], "cards");
  if (count > 1 && !isCards) picture = arguments[1];
  char path[4096];
  if (!realpath("/proc/self/exe", path)) return 1;
  program = path;
  script::Run(AppOpen);
  return RuntimeExit();
}
