// A letter is closed: the program asks whether to save it, under which name, and more. Each answer is printed.
//
//   questions [FOLDER]         files are chosen there first; a whole path
//   questions FOLDER sheets    the dialogs belong to the letter's window
#include <stdio.h>
#include <string.h>

#include <string>

#include "qzruntime/files/FileIO/fileTypes.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
#include "qzruntime/runtime/RunTimer.h"
#include "qzruntime/ui/ColorDialog.h"
#include "qzruntime/ui/FolderItemDialog.h"
#include "windows.h"

namespace {
// Takes the user through a series of dialogs and prints each answer; no file is opened or saved.
// main reads the arguments into these variables before the application starts, and the start
// handler opens the letter's window and sets a timer. The timer runs AskAll, which asks one
// question after another and then quits.
RuntimeObject* letter;
// Null without an argument; Choose then passes no directory to the dialog.
const char* folder;
bool usesSheets;

// Shows a dialog of the given class and returns the chosen item's name, or "nothing" if the dialog
// gives back null. The three objects are released only after the name has been read.
std::string Choose(const char* className, Properties properties = {}) {
  RuntimeObject *dialog = New(className),
                *directory = folder ? RuntimeGetFolderItem(Text(folder), kPathTypeShell) : nullptr;
  Set(dialog, properties);
  Set(dialog, "InitialDirectory", directory);
  RuntimeObject* chosen = usesSheets ? FolderItemDialogShowWithin(dialog, letter) : FolderItemDialogShowModal(dialog);
  const std::string name = chosen ? Take(fileNameGetter(chosen, 0)) : "nothing";
  for (RuntimeObject* each : {dialog, directory, chosen}) RuntimeUnlockObject(each);
  return name;
}

void AskForColor() {
  // Holds the color to start with and receives the chosen one.
  uint32_t color = 0xFF8000;
  const bool isChosen = selectColor(&color, Text("The paper's color:"));
  // Six digits and the closing zero fit in 8: the starting color reads FF8000.
  char digits[8];
  snprintf(digits, sizeof digits, "%06X", color);
  Print("Color: " + std::string(isChosen ? digits : "nothing"));
}

void AskAgain() {
  const Text question("All that was a test.\r\rShall it be done again?");
  // Buttons and icon are added up into one number; the answer is printed as the plain code that
  // comes back.
  Print("Again? " + std::to_string(VB_RuntimeMsgBox(question, kMsgBoxYesNoCancel + kMsgBoxQuestion, nullptr)));
}

void AskAll(RuntimeObject*) {
  // Any answer other than the two button codes below counts as Cancel, and the questions go on
  // even then. The color and the last question take no notice of usesSheets.
  const int32_t answer = AskToSave("Do you want to save the changes to this letter?", usesSheets ? letter : nullptr);
  Print("Save the changes? " + std::string(answer == kMDActionButton            ? "Yes"
                                           : answer == kMDAlternateActionButton ? "No"
                                                                                : "Cancel"));
  Print("Save as: " + Choose("SaveAsDialog", {{"Filter", "Text;Page"}, {"SuggestedFileName", "Notes.txt"}}));
  Print("Open: " + Choose("OpenDialog", {{"Filter", "Text"}, {"PromptText", "Which letter do you want to answer?"}}));
  Print("Folder: " + Choose("SelectFolderDialog"));
  AskForColor();
  AskAgain();
  MT_ApplicationQuit(0);
}
}  // namespace

int main(int count, char** arguments) {
  if (count > 1) folder = arguments[1];
  usesSheets = count > 2 && !strcmp(arguments[2], "sheets");
  return RunApplication([](RuntimeObject*) {
    // Registered before any dialog opens, because the filters in AskAll refer to these types by
    // name.
    RuntimeRegisterFileType(Text("Text"), Text("????"), Text("TEXT"), Text(".txt"));
    RuntimeRegisterFileType(Text("Page"), Text("????"), Text("HTML"), Text(".html"));
    letter = OpenWindow(Subclass("LetterWindow", "Window", 0), "Letter", {100, 100, 640, 500});
    RuntimeClass* timers = Subclass("Beginning", "Timer", 0);
    On(timers, "Action", AskAll);
    RuntimeObject* timer = RuntimeNewObject(timers);
    // Fires once, shortly after the start, so the questions come when this handler has returned
    // and letter is set.
    timerPeriodSetter(timer, 0, 10);
    timerModeSetter(timer, 0, kTimerSingle);
  });
}
