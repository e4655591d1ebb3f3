// What people copy and drag from one program to another: a text, a picture and a file. Start it twice, and use the
// clipboard and the mouse between the two windows.
//
//   exchange            for the user to try
//   exchange itself     does by itself what the script below says; the other window is another process, or in memory
//                       one of the same
#include <fcntl.h>
#include <unistd.h>

#include <string>

#include "compiled.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/controls/RuntimePushButton.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
#include "qzruntime/graphics/RuntimeGraphics.h"
#include "qzruntime/graphics/runPicture.h"
#include "qzruntime/system/Clipboard.h"
#include "qzruntime/text/runEditControl.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "qzruntime/ui/DragItem.h"
#include "qzruntime/ui/application.h"
#include "script.h"

namespace {
using script::Print;
using script::Take;

std::string program;  // its path: the file that can be dragged

struct Side {
  std::string name;
  int32_t left;
  const char* text;
  int32_t color;
  RuntimeObject *window = nullptr, *field = nullptr, *picture = nullptr;
} sides[] = {{"Here", 100, "Good morning", 0xC04030}, {"There", 460, "", 0x3060C0}};

Side* opening;  // whose window is being made

Side& SideOf(RuntimeObject* window) { return sides[window == sides[1].window]; }

// ---- By the clipboard ----

void Copy(const Side& side, bool isPicture) {
  RuntimeObject* clipboard = New("Clipboard");
  stringStorage* text = editTextGetter(side.field, 0);
  isPicture ? clipboardPictureSetter(clipboard, 0, side.picture) : clipboardTextSetter(clipboard, 0, text);
  RuntimeUnlockString(text);
  RuntimeUnlockObject(clipboard);
  Print(side.name + " copies");
}

void Paste(Side& side) {
  RuntimeObject* clipboard = New("Clipboard");
  if (RuntimeObject* pasted = clipboardPictureGetter(clipboard, 0)) {
    RuntimeObject* pixels = pictureGraphicsGetter(side.picture, 0);
    RuntimeGraphicsDrawPicture(pixels, pasted, 0, 0, 64, 48, 0, 0, 64, 48);
    char text[80];
    snprintf(text, sizeof text, " has a picture of %d x %d in %06X", pictureWidthGetter(pasted, 0),
             pictureHeightGetter(pasted, 0), graphicsPixelGetter(pixels, 30, 20) & 0xFFFFFF);
    RuntimeUnlockObject(pixels);
    RuntimeUnlockObject(pasted);
    formRefresh(side.window, 1);
    Print(side.name + text);
  } else {
    stringStorage* text = clipboardTextGetter(clipboard, 0);
    editTextSetter(side.field, 0, text);
    RuntimeUnlockString(text);
    Print(side.name + " has pasted: " + Take(editTextGetter(side.field, 0)));
  }
  RuntimeUnlockObject(clipboard);
}

// ---- By the mouse ----

// Texts leave the field by themselves. Below it lies the file, which has its name as a text, too.
uint8_t DragFile(RuntimeObject* window, int32_t, int32_t) {
  RuntimeObject* item = formNewDragItem(window, 100, 60, 180, 40);
  RuntimeObject* file = WithLiteral(program, [](stringStorage* path) { return RuntimeGetFolderItem(path, 1); });
  stringStorage* name = fileNameGetter(file, 0);
  dragItemFolderItemSetter(item, 0, file);
  dragItemTextSetter(item, 0, name);
  DragItemDrag(item);
  RuntimeUnlockString(name);
  RuntimeUnlockObject(file);
  RuntimeUnlockObject(item);
  return 1;
}

// ---- The window ----

RuntimeClass *entries, *buttons;

RuntimeObject* Add(Side& side, RuntimeClass* itsClass, const char* name, int32_t left, int32_t top, int32_t width) {
  RuntimeObject* control = WindowAllocateObject(side.window, itsClass);
  RuntimeControlMove(control, left, top, width, 22);
  ControlVisibleSetter(control, 0, 1);
  controlEnabledSetter(control, 0, 1);
  WithLiteral(name, [&](stringStorage* text) { WindowAddControl(side.window, text, control); });
  RuntimeUnlockObject(control);  // the window has it
  return control;
}

void CreateControls(RuntimeObject* window) {
  Side& side = *opening;
  side.window = window;
  side.field = Add(side, entries, "Entry", 20, 20, 260);
  Assign(side.field, "Border", uint8_t{1});
  Assign(side.field, "BackColor", uint32_t{0xFFFFFF});
  WithLiteral(side.text, [&](stringStorage* text) { editTextSetter(side.field, 0, text); });
  int32_t left = 20;
  for (const char* caption : {"Copy text", "Copy picture", "Paste"}) {
    RuntimeObject* button = Add(side, buttons, caption, left, 130, 84);
    WithLiteral(caption, [&](stringStorage* text) { pushButtonTitleSetter(button, 0, text); });
    left += 88;
  }
  side.picture = newPicture(64, 48, 32);
  RuntimeObject* pixels = pictureGraphicsGetter(side.picture, 0);
  graphicsForeColorSetter(pixels, 0, side.color);
  RuntimeGraphicsFillRect(pixels, 0, 0, 64, 48);
  RuntimeUnlockObject(pixels);
}

void Open(Side& side) {
  static RuntimeClass* const windowClass = [] {
    RuntimeClass* made = Subclass("Desk", "Window", 0);
    On(made, "Layout", [](RuntimeObject* view) { WindowVisibleSetter(view, 0, 1); });
    On(made, "CreateControls", CreateControls);
    On(made, "MouseDown", DragFile);
    On(made, "Paint", [](RuntimeObject* self, RuntimeObject* graphics) {
      if (RuntimeObject* picture = SideOf(self).picture)
        RuntimeGraphicsDrawPicture(graphics, picture, 20, 60, 64, 48, 0, 0, 64, 48);
      WithLiteral(program.substr(program.rfind('/') + 1),
                  [&](stringStorage* name) { RuntimeGraphicsDrawString(graphics, name, 100, 88, 0); });
    });
    return made;
  }();
  opening = &side;
  RuntimeUnlockObject(RuntimeNewObject(windowClass));  // it holds itself while it is open
  WindowDefaultConstructor(side.window);
  WindowMove(side.window, side.left, 100, 300, 170);
  Print(side.name + " is open");
}

// ---- By itself ----

const char* role;  // null: a user is there
FILE* other;       // what the other process prints

void Repeat(void (*act)(RuntimeObject* timer)) {
  RuntimeClass* timerClass = Subclass("Repeated", "Timer", 0);
  Answer(timerClass, "Action", reinterpret_cast<RuntimeFunction>(act));
  RuntimeObject* timer = RuntimeNewObject(timerClass);
  timerPeriodSetter(timer, 0, 10);
  timerModeSetter(timer, 0, 2);
}

void StartOther() {
  other = popen(("exec " + program + " There 2>/dev/null").c_str(), "r");
  fcntl(fileno(other), F_SETFL, O_NONBLOCK);
  Repeat([](RuntimeObject*) {
    static std::string heard;
    for (char each; read(fileno(other), &each, 1) == 1;)
      each == '\n' ? Print(std::exchange(heard, "")) : void(heard += each);
  });
}

void EndWithTheFirst() {
  static const pid_t first = getppid();
  Repeat([](RuntimeObject*) {
    if (getppid() != first) MT_ApplicationQuit(0);
  });
}

// The first click brings the window to the front.
const std::vector<script::Step> kScript = {
    {"mousemove 170 241 click 1 click 1", "There is open"},  // Copy text
    {"mousemove 680 241 click 1 click 1", "Here copies"},    // Paste
    {"mousemove 260 241 click 1 click 1", "There has"},      // Copy picture
    {"mousemove 681 241 click 1 click 1", "Here copies"},
    {"mousemove 220 180 click 1 mousedown 1 mousemove 230 185 mousemove 735 130 mouseup 1", "There has"},  // the file
    // Its text comes back by the mouse, and by the clipboard.
    {"mousemove 730 131 click 1 sleep 0.6 click 1 key shift+Home mousemove 500 131 mousedown 1 mousemove 490 133 "
     "mousemove 370 131 mouseup 1",
     "There: "},
    {"mousemove 530 241 click 1", "Here: "},
    {"mousemove 320 241 click 1 click 1", "There copies"},
    {"mousemove 620 241 click 1 click 1", "Here has"},
    {"mousemove 321 241 click 1 click 1", "There copies"},
    {"", "Here has", [] { MT_ApplicationQuit(0); }}};

void AppOpen(RuntimeObject* self) {
  AppAutoCloseSetter(self, 0, 1);
  entries = Subclass("Entry", "EditField", 0);
  On(entries, "TextChange", [](RuntimeObject* field) {
    for (const Side& side : sides)
      if (side.field == field) Print(side.name + ": " + Take(editTextGetter(field, 0)));
  });
  buttons = Subclass("Button", "PushButton", 0);
  On(buttons, "Action", [](RuntimeObject* self) {
    const std::string caption = Take(pushButtonTitleGetter(self, 0));
    RuntimeObject* window = controlWindowGetter(self, 0);
    Side& side = SideOf(window);
    RuntimeUnlockObject(window);
    caption == "Paste" ? Paste(side) : Copy(side, caption == "Copy picture");
  });
  const bool isOther = role && role == sides[1].name;
  Open(sides[isOther]);
  if (isOther) EndWithTheFirst();
  if (!role || isOther) return;
  script::IsInMemory() ? Open(sides[1]) : StartOther();
  script::Play(kScript);
}
}  // namespace

int main(int count, char** arguments) {
  if (count > 1) role = arguments[1];
  char path[4096];
  if (!realpath("/proc/self/exe", path)) return 1;
  program = path;
  script::Run(AppOpen);
  return RuntimeExit();
}
