// A form for letters to customers: a name, an amount that is formatted once it has been typed, a password, a telephone
// number and a date under masks, and a styled text of several pages. Whoever presses a wrong key is told so. The letter
// is saved, opened again, and printed into pictures of its pages.
//
//   letter [FOLDER]    where the letter is saved, and the pictures of its pages
#include <stdlib.h>

#include <string>
#include <utility>

#include "picturefile.h"
#include "qzruntime/controls/RuntimePushButton.h"
#include "qzruntime/files/FileIO/TextStreams.h"
#include "qzruntime/graphics/RuntimeGraphics.h"
#include "qzruntime/graphics/runPicture.h"
#include "qzruntime/strings/basicstr.h"
#include "qzruntime/text/MTStyledText.h"
#include "qzruntime/text/StyledTextPrinter.h"
#include "qzruntime/text/runEditControl.h"
#include "windows.h"

namespace {
// Runs a window whose behaviour hangs on handlers added to classes that are made at run time.
// CreateControls makes the controls and leaves them in these shared variables, and the button
// actions work on them, so it has to run before any action. The handlers of the Entry class react
// to typing, to refused keys and to leaving a field, while a button finds its action by its
// caption. Save and Open share a fixed order of lines and must be changed together.
std::string folder;
// Shows the last complaint. An empty text takes it away again, which a change in a field and a
// successful save both do.
RuntimeObject* complaint;
RuntimeObject *name, *amount, *password, *phone, *date, *letter;
// Kept by the TextChange handler and written by Save in place of the field's text. Whoever types
// 2.345 thus finds 2.345 in the file, though the field shows two decimals.
std::string typedAmount;  // the field shows it rounded, and in the user's own way

std::string TextOf(RuntimeObject* field) { return Take(editTextGetter(field, 0)); }
void Complain(const std::string& text) { Set(complaint, "Text", text); }

// ---- The letter on the disk: the fields in one file, the text with its styles in another ----

RuntimeObject* File(const char* itsName) { return RuntimeGetFolderItem(Text(folder + "/" + itsName), 1); }

void Save() {
  RuntimeObject *fields = File("letter.fields"), *text = File("letter.text");
  if (RuntimeObject* stream = FolderItemCreateTextFile(fields)) {
    // Open reads the lines back in this order. The password is left out and so doesn't reach the
    // disk.
    for (const std::string& line : {TextOf(name), typedAmount, TextOf(phone), TextOf(date)})
      TextOutputStreamWriteLine(stream, Text(line));
    TextOutputStreamClose(stream);
    RuntimeUnlockObject(stream);
  }
  FolderItemSaveStyledEditField(text, letter);
  // Asked after both files have been written, so that a failure of either one counts.
  const bool isSaved = !FolderItemGetLastError(fields, 0) && !FolderItemGetLastError(text, 0);
  Complain(isSaved ? "" : "It can't be saved.");
  Print(isSaved ? "Saved" : "It can't be saved");
  RuntimeUnlockObject(fields);
  RuntimeUnlockObject(text);
}

void Open() {
  RuntimeObject *fields = File("letter.fields"), *text = File("letter.text");
  // If the fields can't be opened they keep what they show, and the styled text is still tried.
  if (RuntimeObject* stream = FolderItemOpenTextFile(fields)) {
    // The lines carry no names, so this order must stay the one in Save. The password has no line
    // there and is missing here too.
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
  // A null text empties a field. The password goes as well, though Save doesn't keep it.
  for (RuntimeObject* field : {name, amount, password, phone, date, letter}) editTextSetter(field, 0, nullptr);
  Print("Cleared: " + std::to_string(TextOf(letter).size()) + " bytes");
}

// ---- On paper ----

void PrintPages() {
  constexpr int32_t kWidth = 320, kHeight = 420, kMargin = 30;
  RuntimeObject *page = newPicture(kWidth, kHeight, 32), *graphics = pictureGraphicsGetter(page, 0);
  // The text is broken to the width between the margins, 320 - 2 * 30 = 260.
  RuntimeObject* printer = editStyleTextPrinter(letter, graphics, kWidth - 2 * kMargin);
  int pages = 0;
  // Each DrawBlock has to take the printer further through the letter, as nothing else here brings
  // the end nearer.
  while (!styledPrinterEOF(printer, 0)) {
    // One picture serves for all pages, so the page before must be painted over in white first.
    graphicsForeColorSetter(graphics, 0, 0xFFFFFF);
    RuntimeGraphicsFillRect(graphics, 0, 0, kWidth, kHeight);
    // A block may be 420 - 2 * 30 = 360 high; what doesn't fit is left for the next round.
    styledPrinterDrawBlock(printer, kMargin, kMargin, kHeight - 2 * kMargin);
    // The number goes up before it is used, so the first file is page1.jpg and pages ends as their
    // count.
    SavePicture(page, (folder + "/page" + std::to_string(++pages) + ".jpg").c_str());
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
  // This is the styled text of the field itself, so the runs appended to it become part of the
  // letter.
  RuntimeObject* text = StyledTextObjectGetter(letter, 0);
  auto append = [&](const std::string& words, bool isHeading) {
    RuntimeObject* run = New("StyleRun");
    Set(run, {{"Text", words}, {"Size", isHeading ? 15 : 12}, {"Bold", isHeading}});
    AppendStyledTextRun(text, run);
    RuntimeUnlockObject(run);
  };
  for (auto [heading, words] : kParts) {
    // The first "\r" ends whatever stands before the heading, the second sets the heading apart
    // from its body.
    append(std::string("\r") + heading + "\r", true);
    std::string body;
    for (int i = 0; i < 12; ++i) body += words;
    append(body + "\r", false);
  }
  RuntimeUnlockObject(text);
  Print("Terms: " + std::to_string(TextOf(letter).size()) + " bytes");
}

// All entries share these handlers, and self tells them which field is meant.
RuntimeClass* EntryClass() {
  RuntimeClass* made = Subclass("Entry", "EditField", 0);
  On(made, "LostFocus", [](RuntimeObject* self) {
    const std::string text = TextOf(self);
    // For the password just the length is printed, so that it doesn't show in the output. The
    // letter is treated likewise.
    Print("Typed: " + (self == password || self == letter ? std::to_string(text.size()) + " letters" : text));
  });
  On(made, "ValidationError", [](RuntimeObject*, stringStorage* text, int32_t place) {
    // The place counts from 1: in "12a" with place 3 the refused key is "a".
    const std::string key = Take(StringDBCSMid3(text, place, 1));
    Complain("\"" + key + "\" can't stand there.");
    Print("Refused: " + key + " in " + CString(text));
  });
  On(made, "TextChange", [](RuntimeObject* self) {
    // Other fields need no copy, since Save asks them for their text.
    if (self == amount) typedAmount = TextOf(self);
    Complain("");
  });
  return made;
}

RuntimeClass* ButtonClass() {
  RuntimeClass* made = Subclass("Button", "PushButton", 0);
  // One handler serves all the buttons.
  On(made, "Action", [](RuntimeObject* self) {
    // The captions must match those in CreateControls to the letter: a button whose caption isn't
    // found here does nothing.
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

RuntimeObject* AddEntry(RuntimeObject* window, const char* caption, const Place& place, Properties properties = {}) {
  // Made at the first call and kept, so that the class "Entry" comes into being once, however many
  // fields use it.
  static RuntimeClass* const entries = EntryClass();
  // The caption begins 80 to the left of its field and is 76 wide, which leaves a gap of 4: for a
  // field at 100 it reaches from 20 to 96.
  Add(window, "StaticText", caption + std::string("Caption"), {place.left - 80, place.top, 76, 22},
      {{"Text", caption}});
  RuntimeObject* field =
      Add(window, entries, caption, place, {{"Border", true}, {"UseFocusRing", true}, {"BackColor", 0xFFFFFF}});
  // Set after the common properties, so a field's own ones win where both name the same.
  Set(field, properties);
  return field;
}

void CreateControls(RuntimeObject* window) {
  name = AddEntry(window, "Name", {100, 20, 160, 22});
  amount = AddEntry(window, "Amount", {370, 20, 160, 22}, {{"Format", "-#,##0.00"}, {"Alignment", 3}});
  password = AddEntry(window, "Password", {100, 52, 160, 22}, {{"Password", true}});
  phone = AddEntry(window, "Telephone", {370, 52, 160, 22}, {{"Mask", "###-###-####"}});
  date = AddEntry(window, "Date", {100, 84, 160, 22}, {{"Mask", "##/##/####"}});
  complaint = Add(window, "StaticText", "Complaint", {286, 84, 244, 22}, {{"TextColor", 0xC01C28}});
  letter =
      AddEntry(window, "Letter", {100, 118, 430, 250}, {{"MultiLine", true}, {"Styled", true}, {"ScrollBar", true}});

  // Made outside the loop, since all six buttons share the one class.
  RuntimeClass* buttons = ButtonClass();
  int32_t left = 20;
  for (const char* caption : {"Bold", "Terms", "Save", "Clear", "Open", "Print"}) {
    Add(window, buttons, caption, {left, 384, 78, 22}, {{"Caption", caption}});
    // 78 for the button and 8 for the gap. The last one begins at 20 + 5 * 86 = 450 and ends at
    // 528, inside the window's 550.
    left += 86;
  }
}
}  // namespace

int main(int count, char** arguments) {
  char path[4096];
  // Makes the path absolute, and fails if it doesn't exist; then no window opens. Without an
  // argument the current folder is taken.
  if (!realpath(count > 1 ? arguments[1] : ".", path)) return 1;
  folder = path;
  return RunApplication([](RuntimeObject*) {
    RuntimeClass* windowClass = Subclass("Form", "Window", 0);
    // Has to be set before the window opens, or the window would have no controls.
    On(windowClass, "CreateControls", CreateControls);
    OpenWindow(windowClass, "Letter", {100, 100, 550, 424});
  });
}
