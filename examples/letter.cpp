// A form for letters to customers: a name, an amount that is formatted once it has been typed, a password, a telephone
// number and a date under masks, and a styled text of several pages. Whoever presses a wrong key is told so. The letter
// is saved, opened again, and printed into pictures of its pages.
//
//   letter           for the user to write; Save puts it into the present folder
//   letter FOLDER    does by itself what the script below says, and leaves the letter and its pictures there
#include <stdlib.h>

#include <string>
#include <utility>

#include "compiled.h"
#include "picturefile.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/controls/RuntimePushButton.h"
#include "qzruntime/controls/StaticText.h"
#include "qzruntime/files/FileIO/TextStreams.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
#include "qzruntime/graphics/RuntimeGraphics.h"
#include "qzruntime/graphics/runPicture.h"
#include "qzruntime/strings/KOVAstring.h"
#include "qzruntime/strings/basicstr.h"
#include "qzruntime/text/MTStyledText.h"
#include "qzruntime/text/StyledTextPrinter.h"
#include "qzruntime/text/runEditControl.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "qzruntime/ui/application.h"
#include "screenshot.h"
#include "script.h"

namespace {
using script::Print;
using script::Take;

std::string folder;
bool isAlone;  // nobody is there to use it
RuntimeObject *window, *complaint;
RuntimeObject *name, *amount, *password, *phone, *date, *letter;
std::string typedAmount;  // the field shows it rounded, and in the user's own way

template <class Use>
auto WithText(const std::string& text, Use use) {
  struct Owner {
    stringStorage* text;
    ~Owner() { RuntimeUnlockString(text); }
  } made{Literal(text.c_str())};
  if (made.text) made.text->encoding = kEncodingUTF8;  // nobody shares it yet
  return use(made.text);
}

template <class Value>
void Set(RuntimeObject* object, const std::string& property, Value value) {
  const RuntimeClass* itsClass = object->runtimeClass;
  for (int32_t i = 0; i < itsClass->propertyCount; ++i)
    if (const RuntimePropertyEntry& entry = itsClass->properties[i];
        std::string(CString(entry.key)).starts_with(property + "%"))
      reinterpret_cast<void (*)(RuntimeObject*, intptr_t, Value)>(entry.setter)(object, entry.parameter, value);
}
void Set(RuntimeObject* object, const std::string& property, const char* text) {
  WithText(text, [&](stringStorage* value) { Set(object, property, value); });
}

std::string TextOf(RuntimeObject* field) { return Take(editTextGetter(field, 0)); }
void Complain(const std::string& text) { Set(complaint, "Text", text.c_str()); }

// ---- The letter on the disk: the fields in one file, the text with its styles in another ----

RuntimeObject* File(const char* itsName) {
  return WithText(folder + "/" + itsName, [](stringStorage* path) { return RuntimeGetFolderItem(path, 1); });
}

void Save() {
  RuntimeObject *fields = File("letter.fields"), *text = File("letter.text");
  if (RuntimeObject* stream = FolderItemCreateTextFile(fields)) {
    for (const std::string& line : {TextOf(name), typedAmount, TextOf(phone), TextOf(date)})
      WithText(line, [&](stringStorage* value) { TextOutputStreamWriteLine(stream, value); });
    TextOutputStreamClose(stream);
    RuntimeUnlockObject(stream);
  }
  FolderItemSaveStyledEditField(text, letter);
  const bool isSaved = !FolderItemGetLastError(fields, 0) && !FolderItemGetLastError(text, 0);
  Complain(isSaved ? "" : "It can't be saved.");
  Print(isSaved ? "Saved" : "It can't be saved");
  RuntimeUnlockObject(fields);
  RuntimeUnlockObject(text);
}

void Open() {
  RuntimeObject *fields = File("letter.fields"), *text = File("letter.text");
  if (RuntimeObject* stream = FolderItemOpenTextFile(fields)) {
    for (RuntimeObject* field : {name, amount, phone, date}) {
      stringStorage* line = TextInputStreamReadLine(stream, nullptr);
      editTextSetter(field, 0, line);
      RuntimeUnlockString(line);
    }
    RuntimeUnlockObject(stream);
  }
  FolderItemOpenStyledEditField(text, letter);
  Print("Opened: " + TextOf(name) + ", " + TextOf(amount) + ", " + TextOf(phone) + ", " + TextOf(date) + ", " +
        std::to_string(TextOf(letter).size()) + " bytes");
  RuntimeUnlockObject(fields);
  RuntimeUnlockObject(text);
}

void Clear() {
  for (RuntimeObject* field : {name, amount, password, phone, date, letter}) editTextSetter(field, 0, nullptr);
  Print("Cleared: " + std::to_string(TextOf(letter).size()) + " bytes");
}

// ---- On paper ----

void PrintPages() {
  constexpr int32_t kWidth = 320, kHeight = 420, kMargin = 30;
  RuntimeObject *page = newPicture(kWidth, kHeight, 32), *graphics = pictureGraphicsGetter(page, 0);
  RuntimeObject* printer = editStyleTextPrinter(letter, graphics, kWidth - 2 * kMargin);
  int pages = 0;
  while (!styledPrinterEOF(printer, 0)) {
    graphicsForeColorSetter(graphics, 0, 0xFFFFFF);
    RuntimeGraphicsFillRect(graphics, 0, 0, kWidth, kHeight);
    styledPrinterDrawBlock(printer, kMargin, kMargin, kHeight - 2 * kMargin);
    SavePicture(page, (folder + "/page" + std::to_string(++pages) + ".png").c_str());
  }
  for (RuntimeObject* each : {printer, graphics, page}) RuntimeUnlockObject(each);
  Print("Printed: " + std::to_string(pages) + " pages");
}

// ---- The fields ----

void AddTerms() {
  constexpr std::pair<const char*, const char*> kParts[] = {
      {"Delivery", "We bring what you have ordered to your door within three weeks, except on Sundays. "},
      {"Payment", "You pay within thirty days after that. Whoever pays at once may take off two of a hundred. "},
      {"Repairs", "For five years we mend without a bill whatever breaks while it is used as it should be. "}};
  RuntimeObject* text = StyledTextObjectGetter(letter, 0);
  auto append = [&](const std::string& words, bool isHeading) {
    RuntimeObject* run =
        WithText("StyleRun", [](stringStorage* its) { return RuntimeNewObject(RuntimeLookupClass(its)); });
    Set(run, "Text", words.c_str());
    Set(run, "Size", int32_t{isHeading ? 15 : 12});
    Set(run, "Bold", uint8_t{isHeading});
    AppendStyledTextRun(text, run);
    RuntimeUnlockObject(run);
  };
  for (auto [heading, words] : kParts) {
    append(std::string("\r") + heading + "\r", true);
    std::string body;
    for (int i = 0; i < 12; ++i) body += words;
    append(body + "\r", false);
  }
  RuntimeUnlockObject(text);
  Print("Terms: " + std::to_string(TextOf(letter).size()) + " bytes");
}

RuntimeClass* EntryClass() {
  RuntimeClass* made = Subclass("Entry", "EditField", 0);
  On(made, "LostFocus", [](RuntimeObject* self) {
    const std::string text = TextOf(self);
    Print("Typed: " + (self == password || self == letter ? std::to_string(text.size()) + " letters" : text));
  });
  On(made, "ValidationError", [](RuntimeObject*, stringStorage* text, int32_t place) {
    const std::string key = Take(StringDBCSMid3(text, place, 1));
    Complain("\"" + key + "\" can't stand there.");
    Print("Refused: " + key + " in " + CString(text));
  });
  On(made, "TextChange", [](RuntimeObject* self) {
    if (self == amount) typedAmount = TextOf(self);
    Complain("");
  });
  return made;
}

RuntimeClass* ButtonClass() {
  RuntimeClass* made = Subclass("Button", "PushButton", 0);
  On(made, "Action", [](RuntimeObject* self) {
    constexpr std::pair<const char*, void (*)()> kActions[] = {{"Bold", [] { editToggleSelectionBold(letter); }},
                                                               {"Terms", AddTerms},
                                                               {"Save", Save},
                                                               {"Clear", Clear},
                                                               {"Open", Open},
                                                               {"Print", PrintPages}};
    const std::string caption = Take(pushButtonTitleGetter(self, 0));
    for (auto [itsCaption, act] : kActions)
      if (caption == itsCaption) act();
  });
  return made;
}

// ---- The window ----

struct Place {
  int32_t left, top, width, height;
};
RuntimeObject* Add(RuntimeClass* itsClass, const char* itsName, const Place& place) {
  RuntimeObject* control = WindowAllocateObject(window, itsClass);
  RuntimeControlMove(control, place.left, place.top, place.width, place.height);
  for (const char* flag : {"Visible", "Enabled", "AutoDeactivate"}) Set(control, flag, uint8_t{1});
  WithText(itsName, [&](stringStorage* text) { WindowAddControl(window, text, control); });
  RuntimeUnlockObject(control);  // the window has it
  return control;
}

RuntimeObject* AddEntry(const char* caption, const Place& place) {
  static RuntimeClass *const labels = Subclass("Caption", "StaticText", 0), *const entries = EntryClass();
  Set(Add(labels, (caption + std::string("Caption")).c_str(), {place.left - 80, place.top, 76, 22}), "Text", caption);
  RuntimeObject* field = Add(entries, caption, place);
  for (const char* flag : {"Border", "UseFocusRing"}) Set(field, flag, uint8_t{1});
  Set(field, "BackColor", uint32_t{0xFFFFFF});
  return field;
}

void CreateControls(RuntimeObject* view) {
  window = view;
  name = AddEntry("Name", {100, 20, 160, 22});
  amount = AddEntry("Amount", {370, 20, 160, 22});
  Set(amount, "Format", "-#,##0.00");
  Set(amount, "Alignment", int32_t{3});
  password = AddEntry("Password", {100, 52, 160, 22});
  Set(password, "Password", uint8_t{1});
  phone = AddEntry("Telephone", {370, 52, 160, 22});
  Set(phone, "Mask", "###-###-####");
  date = AddEntry("Date", {100, 84, 160, 22});
  Set(date, "Mask", "##/##/####");
  complaint = Add(Subclass("Complaint", "StaticText", 0), "Complaint", {286, 84, 244, 22});
  Set(complaint, "TextColor", uint32_t{0xC01C28});
  letter = AddEntry("Letter", {100, 118, 430, 250});
  for (const char* flag : {"MultiLine", "Styled", "ScrollBar"}) Set(letter, flag, uint8_t{1});

  RuntimeClass* buttons = ButtonClass();
  int32_t left = 20;
  for (const char* caption : {"Bold", "Terms", "Save", "Clear", "Open", "Print"}) {
    Set(Add(buttons, caption, {left, 384, 78, 22}), "Caption", caption);
    left += 86;
  }
}

void LeavePicture() {
  MT_ApplicationQuit(SaveScreenshot(qz::TheDisplay(), {100, 100, 550, 424}, (folder + "/form.png").c_str()) ? 0 : 1);
}

const std::vector<script::Step> kScript = {
    {"mousemove 300 131 click 1 type --args 1 'Ada Byron' key Tab", "Window: activate"},
    {"type --args 1 '1234.5' key Tab", "Typed: Ada"},
    {"type --args 1 'secret' key Tab", "Typed: 1234.5"},
    {"type --args 1 '555123x4567' key Tab", "Typed: 6"},
    {"type --args 1 '10121815' key Tab", "Typed: 555"},
    {"type --args 1 'Dear Ada' key shift+Home mousemove 159 495 click 1 mousemove 245 495 click 1", "Typed: 10"},
    {"mousemove 331 495 click 1", "Terms"},  // Save
    {"mousemove 417 495 click 1", "Saved"},
    {"mousemove 503 495 click 1", "Cleared"},
    {"mousemove 589 495 click 1", "Opened"},
    {"", "Printed", LeavePicture}};

void AppOpen(RuntimeObject* self) {
  AppAutoCloseSetter(self, 0, 1);
  RuntimeClass* windowClass = Subclass("Form", "Window", 0);
  On(windowClass, "Layout", [](RuntimeObject* view) { WindowVisibleSetter(view, 0, 1); });
  On(windowClass, "CreateControls", CreateControls);
  On(windowClass, "Activate", [](RuntimeObject*) { Print("Window: activate"); });
  RuntimeUnlockObject(RuntimeNewObject(windowClass));  // it holds itself while it is open
  WindowDefaultConstructor(window);
  Set(window, "Title", "Letter");
  WindowMove(window, 100, 100, 550, 424);
  if (isAlone) script::Play(kScript);
}
}  // namespace

int main(int count, char** arguments) {
  isAlone = count > 1;
  char path[4096];
  if (!realpath(isAlone ? arguments[1] : ".", path)) return 1;
  folder = path;
  script::Run(AppOpen);
  return RuntimeExit();
}
