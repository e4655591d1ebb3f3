// A notepad: one field that fills its window. It opens texts of any length, prints where its user writes, and saves
// with Ctrl+S.
//
//   notepad FILE
#include <stdlib.h>

#include <string>

#include "qzruntime/files/FileIO/runFolderItem.h"
#include "qzruntime/strings/basicstr.h"
#include "qzruntime/text/runEditControl.h"
#include "windows.h"

namespace {
// Gives the window its place and the editor its size, so that the field fills the window from the
// start.
constexpr Place kPlace{100, 100, 520, 240};

RuntimeObject *file, *editor;

void Tell(RuntimeObject* self) {
  // Up to 100 selected characters are printed as text, from 101 on only their number. With nothing
  // selected, the caret's position is told against the length of the whole text, whose string has
  // to be unlocked afterwards.
  const int32_t selected = editSelLengthGetter(self, 0);
  if (selected > 100) return Print("Selected: " + std::to_string(selected) + " characters");
  if (selected) return Print("Selected: " + Take(editSelTextGetter(self, 0)));
  stringStorage* text = editTextGetter(self, 0);
  Print("Caret: " + std::to_string(editSelStartGetter(self, 0)) + " of " + std::to_string(StringDBCSLen(text)));
  RuntimeUnlockString(text);
}

void CreateControls(RuntimeObject* window) {
  RuntimeClass* editors = Subclass("Editor", "EditField", 0);
  On(editors, "SelChange", Tell);
  // Locked on all four sides, the field keeps filling the window when its size changes.
  editor = Add(window, editors, "Editor", {0, 0, kPlace.width, kPlace.height},
               {{"MultiLine", true},
                {"Styled", true},
                {"ScrollBar", true},
                {"BackColor", 0xFFFFFF},
                {"LockLeft", true},
                {"LockTop", true},
                {"LockRight", true},
                {"LockBottom", true}});
}

uint8_t Save(RuntimeObject*, int32_t) {
  FolderItemSaveStyledEditField(file, editor);
  // The error is read from the same file object right after saving. The choice counts as handled
  // even if saving failed.
  Print(FolderItemGetLastError(file, 0) ? "It can't be saved" : "Saved");
  return 1;
}

void CreateMenus(RuntimeObject* application) {
  RuntimeObject* bar = New("MenuBar");
  AddItem(AddItem(bar, "File"), "Save", "FileSave", "S");
  AppMenuBarSetter(application, 0, bar);
  RuntimeUnlockObject(bar);
  ApplicationAddMenuHandler(application, Text("FileSave"), reinterpret_cast<void*>(Save));
}
}  // namespace

int main(int count, char** arguments) {
  // Static, so that the lambdas below can use it without a capture.
  static char path[4096];
  // The path must resolve to an existing file; otherwise the program ends with 1 before any window
  // opens.
  if (count < 2 || !realpath(arguments[1], path)) return 1;
  const int status = RunApplication([](RuntimeObject* application) {
    CreateMenus(application);
    RuntimeClass* windowClass = Subclass("Notepad", "Window", 0);
    On(windowClass, "CreateControls", CreateControls);
    On(windowClass, "Open", [](RuntimeObject*) {
      file = RuntimeGetFolderItem(Text(path), 1);
      FolderItemOpenStyledEditField(file, editor);
    });
    OpenWindow(windowClass, "Notepad", kPlace, {{"GrowIcon", true}});
  });
  // Open stored this reference, and saving needs it as long as the application runs.
  RuntimeUnlockObject(file);
  return status;
}
