// A letter is closed: the program asks whether to save it, under which name, and more. Each answer is printed.
//
//   questions                  for the user to answer
//   questions script           answers by itself, as the lists below say
//   questions script sheets    likewise, with the dialogs within the letter's window
//   questions script keys      likewise, without a mouse
//   questions show 2           asks only the third question, and waits
#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>

#include "compiled.h"
#include "qzruntime/files/FileIO/fileTypes.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
#include "qzruntime/runtime/accessors.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "qzruntime/ui/ColorDialog.h"
#include "qzruntime/ui/FolderItemDialog.h"
#include "qzruntime/ui/MessageDialog.h"
#include "qzruntime/ui/application.h"
#include "script.h"
#include "ui/ClassLib/window.h"

namespace {
using script::Print;

RuntimeObject* letter;
bool usesSheets, usesKeys;
std::string folder;  // with some files, until all is answered

// ---- Compiled code finds properties by their names ----

RuntimeObject* New(const char* className) {
  stringStorage* name = Literal(className);
  RuntimeObject* made = RuntimeNewObject(RuntimeLookupClass(name));
  RuntimeUnlockString(name);
  return made;
}
const RuntimePropertyEntry& Property(RuntimeObject* object, const std::string& name) {
  for (RuntimeClass* each = object->runtimeClass; each; each = each->super)
    for (int32_t i = 0; i < each->propertyCount; ++i)
      if (std::string(CString(each->properties[i].key)).starts_with(name + "%")) return each->properties[i];
  abort();
}
void Set(RuntimeObject* object, const char* name, const std::string& value) {
  const RuntimePropertyEntry& property = Property(object, name);
  stringStorage* text = Literal(value.c_str());
  reinterpret_cast<void (*)(RuntimeObject*, intptr_t, stringStorage*)>(property.setter)(object, property.parameter,
                                                                                        text);
  RuntimeUnlockString(text);
}
std::string Taken(stringStorage* text) {
  const std::string bytes = CString(text);
  RuntimeUnlockString(text);
  return bytes;
}
std::string NameOf(RuntimeObject* item) {
  if (!item) return "nothing";
  const std::string name = Taken(fileNameGetter(item, 0));
  RuntimeUnlockObject(item);
  return name;
}

// ---- The questions ----

void AskToSave() {
  RuntimeObject* dialog = New("MessageDialog");
  Set(dialog, "Message", "Do you want to save the changes to this letter?");
  Set(dialog, "Explanation", "If you don't save them, they are lost.");
  MDIconSetter(dialog, 0, GraphicCaution);
  RuntimeObject* buttons[3];
  constexpr const char* kCaptions[] = {"", "&Save", "&Don't Save"};
  for (int i = 0; i < 3; ++i) {
    buttons[i] = MDButtonGetter(dialog, i);
    MDBBooleanSetter(buttons[i], kMDBVisible, 1);
    stringStorage* caption = Literal(kCaptions[i]);
    MDBCaptionSetter(buttons[i], 0, caption);
    RuntimeUnlockString(caption);
  }
  RuntimeObject* pressed = usesSheets ? MessageDialogShowModalWithin(dialog, letter) : MessageDialogShowModal(dialog);
  Print("Save the changes? " + Taken(MDBCaptionGetter(pressed, 0)));
  RuntimeUnlockObject(pressed);
  for (RuntimeObject* button : buttons) RuntimeUnlockObject(button);
  RuntimeUnlockObject(dialog);
}

std::string Choose(const char* className, const std::string& filter, const std::string& name,
                   const std::string& prompt) {
  RuntimeObject* dialog = New(className);
  Set(dialog, "Filter", filter);
  Set(dialog, "SuggestedFileName", name);
  Set(dialog, "PromptText", prompt);
  const RuntimePropertyEntry& directory = Property(dialog, "InitialDirectory");
  stringStorage* path = Literal(folder.c_str());
  RuntimeObject* item = RuntimeGetFolderItem(path, 1);
  objSetter(dialog, directory.parameter, item);
  RuntimeObject* chosen = usesSheets ? FolderItemDialogShowWithin(dialog, letter) : FolderItemDialogShowModal(dialog);
  RuntimeUnlockObject(item);
  RuntimeUnlockString(path);
  RuntimeUnlockObject(dialog);
  return NameOf(chosen);
}
void AskForName() { Print("Save as: " + Choose("SaveAsDialog", "Text;Page", "Notes.txt", "")); }
void AskForFile() { Print("Open: " + Choose("OpenDialog", "Text", "", "Which letter do you want to answer?")); }
void AskForFolder() { Print("Folder: " + Choose("SelectFolderDialog", "", "", "")); }

void AskForColor() {
  uint32_t color = 0xFF8000;
  stringStorage* prompt = Literal("The paper's color:");
  const bool isChosen = selectColor(&color, prompt);
  RuntimeUnlockString(prompt);
  char digits[8];
  snprintf(digits, sizeof digits, "%06X", color);
  Print("Color: " + std::string(isChosen ? digits : "nothing"));
}

void AskAgain() {
  stringStorage* text = Literal("All that was a test.\r\rShall it be done again?");
  const int32_t answer = VB_RuntimeMsgBox(text, 3 + 0x20, nullptr);
  RuntimeUnlockString(text);
  Print("Again? " + std::to_string(answer));
}

// Of each, what the user does in the dialogs that come up, one after the other. "at" is a click: from the left and the
// top of the dialog, or from the right and the bottom where a number is below 0. Messages take no key in the first half
// second.
struct Question {
  void (*ask)();
  std::vector<std::string> answers, byKeys;
} const kQuestions[] = {
    {AskToSave, {"at -60 -30"}, {"sleep 0.6 key Tab key Tab key Tab key Return"}},
    // That name exists: the first warning is cancelled, and the second one confirmed.
    {AskForName,
     {"at -60 -30", "sleep 0.6 key Return", "key Return", "sleep 0.6 key ctrl+r"},
     {"key Return", "sleep 0.6 key space", "key Return", "sleep 0.6 key r"}},
    {AskForFile, {"key r key Return"}, {"key x key Return key End key Return"}},
    {AskForFolder, {"at 100 62 at -60 -30"}, {"key Down key Return"}},
    {AskForColor,
     {"key ctrl+a key 3 key 3 key 6 key 6 key 9 key 9 key Return"},
     {"key 3 key 3 key 6 key 6 key 9 key 9 key Tab key Tab key space"}},
    {AskAgain, {"at 130 -30"}, {"sleep 0.6 key n"}},
};

// ---- The answers. Each waits until its dialog is there ----

std::vector<std::string> waiting;
const qz::Window* answered;  // the dialog that the last of them was for

void AnswerNext() {
  std::istringstream words(waiting.front());
  waiting.erase(waiting.begin());
  const Rect dialog = qz::Window::FrontNonFloating()->Place();
  std::string input, word;
  while (words >> word) {
    int x, y;
    if (word == "at" && words >> x >> y)
      word = "mousemove " + std::to_string((x < 0 ? dialog.right : dialog.left) + x) + " " +
             std::to_string((y < 0 ? dialog.bottom : dialog.top) + y) + " click 1";
    input += word + " ";
  }
  if (!script::IsInMemory()) {
    if (system(("xdotool " + input + " 2>/dev/null &").c_str()) != 0) MT_ApplicationQuit(1);
    return;
  }
  script::Post(input);
  if (!waiting.empty()) qz::TheDisplay().Post({.kind = qz::Input::kCall, .call = AnswerNext});
}

void AnswerOnScreen(RuntimeObject*) {
  const qz::Window* front = qz::Window::FrontNonFloating();
  const bool isDialog = front && (front->GetType() == qz::Window::kSheet || front->IsModal()) && front->IsActive();
  if (!isDialog || front == answered || waiting.empty()) return;
  answered = front;
  AnswerNext();
}

const char* mode;
int only = -1;

void AskAll(RuntimeObject* timer) {
  timerModeSetter(timer, 0, 0);
  for (int i = 0; i < static_cast<int>(std::size(kQuestions)); ++i) {
    if (only >= 0 && i != only) continue;
    if (mode && !strcmp(mode, "script")) {
      waiting = usesKeys ? kQuestions[i].byKeys : kQuestions[i].answers, answered = nullptr;
      if (script::IsInMemory()) qz::TheDisplay().Post({.kind = qz::Input::kCall, .call = AnswerNext});
    }
    kQuestions[i].ask();
  }
  std::filesystem::remove_all(folder);
  MT_ApplicationQuit(0);
}

void Every(int32_t milliseconds, void (*act)(RuntimeObject*)) {
  RuntimeClass* timerClass = Subclass("Clock", "Timer", 0);
  Answer(timerClass, "Action", reinterpret_cast<RuntimeFunction>(act));
  RuntimeObject* timer = RuntimeNewObject(timerClass);
  timerPeriodSetter(timer, 0, milliseconds);
  timerModeSetter(timer, 0, 2);
}

void RegisterType(const char* name, const char* type, const char* extension) {
  stringStorage* texts[] = {Literal(name), Literal("????"), Literal(type), Literal(extension)};
  RuntimeRegisterFileType(texts[0], texts[1], texts[2], texts[3]);
  for (stringStorage* each : texts) RuntimeUnlockString(each);
}

void AppOpen(RuntimeObject*) {
  RegisterType("Text", "TEXT", ".txt");
  RegisterType("Page", "HTML", ".html");
  RuntimeClass* windowClass = Subclass("LetterWindow", "Window", 0);
  On(windowClass, "Layout", [](RuntimeObject* view) { WindowVisibleSetter(view, 0, 1); });
  letter = RuntimeNewObject(windowClass);
  WindowDefaultConstructor(letter);
  WindowMove(letter, 100, 100, 640, 500);
  Every(10, AskAll);
  if (!script::IsInMemory()) Every(10, AnswerOnScreen);
}
}  // namespace

int main(int count, char** arguments) {
  if (count > 1) mode = arguments[1];
  usesSheets = count > 2 && !strcmp(arguments[count - 1], "sheets");
  usesKeys = count > 2 && !strcmp(arguments[count - 1], "keys");
  if (count > 2 && !strcmp(mode, "show")) only = atoi(arguments[2]);
  char made[] = "/tmp/lettersXXXXXX";
  folder = mkdtemp(made);
  for (const char* name : {"Letters", "Pictures"}) std::filesystem::create_directory(folder + "/" + name);
  for (const char* name : {"Notes.txt", "Invitation.txt", "Reply to Anna.txt", "Journey.html"})
    std::ofstream(folder + "/" + name) << name;
  script::Run(AppOpen);
  RuntimeUnlockObject(letter);
  return RuntimeExit();
}
