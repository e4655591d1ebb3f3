// A notepad: one editor that fills its window. It opens texts of any length, and prints where its user writes.
//
//   notepad letter.txt             for the user to write in
//   notepad letter.txt seen.png    does by itself what the script below says, and leaves a picture
#include <filesystem>
#include <string>

#include "compiled.h"
#include "controls/RuntimeControl.h"
#include "files/FolderItem.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "qzruntime/ui/application.h"
#include "screenshot.h"
#include "script.h"
#include "text/editControl.h"

namespace {
using namespace qz;
using script::Print;

const char *file, *picture;
EditControl* editor;
constexpr int kWidth = 520, kHeight = 240;

std::string opened;  // the text as it was at first
int32_t lengthThen;

struct Writer : EditControlDelegate {
  bool EditControlSelChange(EditControl* pane) override {
    const int32_t selected = pane->GetSelLength(), added = pane->GetTextLength() - lengthThen;
    if (selected > 100)
      Print("Selected: " + std::to_string(selected) + " characters");
    else if (selected)
      Print("Selected: " + std::string(pane->GetSelText(kUTF8).Bytes()));
    else
      Print("Caret: " + std::to_string(pane->GetSelStart()) + ", " + std::to_string(added) + " characters more");
    return false;
  }
};

RuntimeClass* EditorClass() {
  RuntimeClass* made = Subclass("Editor", "RectControl", 0);
  On(made, "CreatePane", [](RuntimeObject* self) {
    static Writer writer;
    auto* control = Instance<RuntimeControl>(self);
    editor = newMultiLineStyledEditControl(&writer, control->parentPane, 0, control->bounds, true, {}, true, false);
    control->pane = editor;
    const Object item = Object::Adopt(NewFolderItem(std::filesystem::absolute(file).c_str()));
    if (!editor->loadFromFile(*ImpOf(item.get()))) Print("There is no such text.");
    lengthThen = editor->GetTextLength();
  });
  return made;
}

// ---- What it does by itself ----

void Run(const char* command) {
  if (system(command) != 0) MT_ApplicationQuit(1);
}

void KeepText() {
  opened = editor->GetText(kUTF8).Bytes();
  Print("Opened: " + std::to_string(lengthThen) + " characters");
}
void CompareText() {
  Print(editor->GetText(kUTF8).Bytes() == opened ? "The text is as it was." : "The text is another one.");
  MT_ApplicationQuit(0);
}

// An input method shows what it makes of the keys, and then types what the user has chosen. On a screen it is the one
// of the tests (see `composing`).
void Compose() {
  if (!script::IsInMemory()) return Run("xdotool key n i h o n space Return &");
  TheDisplay().Post({.kind = Input::kText, .composed = ComposedText{u"nihon", 5, {{0, 5, ComposedText::kRaw}}}});
  TheDisplay().Post({.kind = Input::kText, .text = "日本", .composed = ComposedText{}});
}

// '2' ends it. From then on the keys type themselves.
void EndMethod() {
  if (!script::IsInMemory()) Run("xdotool key 2");
  Print("Composed");
}

// Another program copies a text.
void CopyElsewhere() {
  if (script::IsInMemory())
    TheDisplay().SetClipboard({{"text/plain", "modern "}});
  else
    Run("printf 'modern ' | xclip -selection clipboard 2>/dev/null");
  Print("Copied elsewhere");
}

void LeavePicture() {
  if (!SaveScreenshot(TheDisplay(), {100, 100, kWidth, kHeight}, picture)) MT_ApplicationQuit(1);
  Print("Picture");
}

const std::vector<script::Step> kScript = {
    {"", "Window: activate", KeepText},
    {"", "Opened", Compose},
    {"", "Caret: 2,", EndMethod},
    {"mousemove 132 127 click 1 click 1", "Composed"},
    {"sleep 0.6 mousemove 150 127 mousedown 1 mousemove 170 127 mousemove 295 127 mouseup 1", "Selected: word"},
    {"", "Selected: word", LeavePicture},
    {"", "Picture", CopyElsewhere},
    {"key ctrl+v", "Copied"},
    {"key ctrl+shift+Home", "Caret: "},
    {"key ctrl+End key T key h key e key space key e key n key d", "Selected: "},
    {"key ctrl+z key ctrl+z key ctrl+z key ctrl+z key ctrl+z", ", 12 characters more"},
    {"", ", 0 characters more", CompareText}};

// ---- The window ----

RuntimeClass* WindowClass() {
  RuntimeClass* made = Subclass("Notepad", "Window", 0);
  On(made, "Layout", [](RuntimeObject* self) {
    WindowVisibleSetter(self, 0, 1);
    WindowMove(self, 0, 0, kWidth, kHeight);
    stringStorage* title = Literal("Notepad");
    windowTitleSetter(self, 0, title);
    RuntimeUnlockString(title);
  });
  On(made, "CreateControls", [](RuntimeObject* self) {
    RuntimeClass* itsClass = EditorClass();
    RuntimeObject* control = WindowAllocateObject(self, itsClass);
    RuntimeControlMove(control, 0, 0, kWidth, kHeight);
    ControlVisibleSetter(control, 0, 1);
    controlEnabledSetter(control, 0, 1);
    for (auto lock : {controlLockLeftSetter, controlLockTopSetter, controlLockRightSetter, controlLockBottomSetter})
      lock(control, 0, 1);
    WindowAddControl(self, itsClass->name, control);
    RuntimeUnlockObject(control);  // the window holds it
  });
  On(made, "Activate", [](RuntimeObject*) { Print("Window: activate"); });
  return made;
}

void AppOpen(RuntimeObject* self) {
  AppAutoCloseSetter(self, 0, 1);
  RuntimeObject* window = RuntimeNewObject(WindowClass());
  WindowDefaultConstructor(window);
  WindowMove(window, 100, 100, kWidth, kHeight);  // now that it has been placed by itself
  RuntimeUnlockObject(window);
  if (picture) script::Play(kScript);
}
}  // namespace

int main(int count, char** arguments) {
  if (count < 2) return 1;
  file = arguments[1];
  if (count > 2) picture = arguments[2];
  script::Run(AppOpen);
  return RuntimeExit();
}
