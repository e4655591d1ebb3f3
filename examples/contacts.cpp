// An address book without code for its fields: a DataControl walks through a table, the fields show its columns and
// write back what the user changes there, and buttons begin, add and delete people. "Letter" opens the person's letter
// with whatever program the user has for letters.
//
//   contacts FOLDER        for the user to try; the database and the letters are in the folder
//   contacts FOLDER yes    does by itself what the script below says, and leaves a picture there
#include <string>

#include "compiled.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/controls/RuntimeDataControl.h"
#include "qzruntime/controls/RuntimePopupMenu.h"
#include "qzruntime/controls/RuntimePushButton.h"
#include "qzruntime/database/Database.h"
#include "qzruntime/database/KOVADatabase.h"
#include "qzruntime/files/FileIO/TextStreams.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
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
RuntimeObject *window, *database, *people, *name;

void Set(RuntimeObject* object, const char* property, const char* text) {
  WithLiteral(text, [&](stringStorage* value) { Assign(object, property, value); });
}
RuntimeObject* File(const std::string& itsName) {
  return WithLiteral(folder + "/" + itsName, [](stringStorage* path) { return RuntimeGetFolderItem(path, 1); });
}

// ---- The people ----

void MakeDatabase() {
  RuntimeObject* file = File("people");
  database = newKOVADatabase(file);
  RuntimeUnlockObject(file);
  for (const char* statement :
       {"create table people (id integer not null, name varchar, town varchar, born date, debt double, group varchar, "
        "writes boolean, primary key (id))",
        "insert into people (id, name, town, born, debt, group, writes) values (1, 'Ada', 'London', '1815-12-10', "
        "1234.5, 'Friends', true)",
        "insert into people (id, name, town, group, writes) values (2, 'Grace', 'New York', 'Work', false)",
        "insert into people (id, name, town, born, group, writes) values (3, 'Emmy', 'Bryn Mawr', '1882-03-23', "
        "'Friends', true)"})
    WithLiteral(statement, [](stringStorage* text) { databaseSQLExecute(database, text); });
}

void OpenLetter() {
  const std::string person = Take(editTextGetter(name, 0));
  RuntimeObject* letter = File(person + ".txt");
  if (!fileExistsGetter(letter, 0))
    if (RuntimeObject* stream = FolderItemCreateTextFile(letter)) {
      WithLiteral("Dear " + person + ",", [&](stringStorage* line) { TextOutputStreamWriteLine(stream, line); });
      TextOutputStreamClose(stream);
      RuntimeUnlockObject(stream);
    }
  FolderItemLaunch(letter, 1);
  Print("Letter to " + person + ": " + std::to_string(FolderItemGetLastError(letter, 0)));
  RuntimeUnlockObject(letter);
}

RuntimeClass* PeopleClass() {
  RuntimeClass* made = Subclass("People", "DataControl", 0);
  On(made, "Reposition", [](RuntimeObject* self, int32_t row) {
    const std::string place = std::to_string(row) + " of " + std::to_string(DataControlRowCount(self));
    Set(self, "Caption", place.c_str());
    Print(place + ": " + Take(editTextGetter(name, 0)));
  });
  On(made, "Insert", [](RuntimeObject* self) -> uint8_t {
    Print("Added");
    DataControlRunQuery(self);
    DataControlMoveLast(self);
    return 1;
  });
  On(made, "Update", [](RuntimeObject*) { Print("Changed"); });
  On(made, "Delete", [](RuntimeObject*) { Print("Deleted"); });
  return made;
}

// ---- The window ----

RuntimeObject* Add(const char* className, const std::string& itsName, int32_t left, int32_t top, int32_t width,
                   int32_t height = 22, RuntimeClass* itsClass = nullptr) {
  RuntimeObject* control = WindowAllocateObject(window, itsClass ? itsClass : Subclass(itsName.c_str(), className, 0));
  RuntimeControlMove(control, left, top, width, height);
  for (const char* flag : {"Visible", "Enabled", "AutoDeactivate"}) Assign(control, flag, uint8_t{1});
  WithLiteral(itsName, [&](stringStorage* text) { WindowAddControl(window, text, control); });
  RuntimeUnlockObject(control);  // the window has it
  return control;
}

RuntimeObject* AddBound(const char* className, const char* column, int32_t left, int32_t top, int32_t width,
                        int32_t height = 22) {
  RuntimeObject* control = Add(className, std::string(className) + " of " + column, left, top, width, height);
  Set(control, "DataSource", "People");
  Set(control, "DataField", column);
  return control;
}
RuntimeObject* AddField(const char* column, const char* caption, int32_t top) {
  Set(Add("StaticText", caption, 20, top, 60), "Text", caption);
  RuntimeObject* field = AddBound("EditField", column, 84, top, 130);
  for (const char* flag : {"Border", "UseFocusRing"}) Assign(field, flag, uint8_t{1});
  Assign(field, "BackColor", uint32_t{0xFFFFFF});
  return field;
}

void AddButton(const char* caption, int32_t left, const char* part) {
  static RuntimeClass* const buttons = [] {
    RuntimeClass* made = Subclass("Change", "PushButton", 0);
    On(made, "Action", [](RuntimeObject*) {  // the change has been made, or the database has refused it
      if (databaseErrorGetter(database, 0)) Print("Refused: " + Take(databaseErrorStringGetter(database, 0)));
    });
    return made;
  }();
  RuntimeObject* button = Add("", caption, left, 210, 80, 22, buttons);
  Set(button, "Caption", caption);
  RuntimeObject* action = WithLiteral(part, [](stringStorage* text) { return DataControlGetBoundPart(people, text); });
  pbAddActionNotificationReceiver(button, action);
  RuntimeUnlockObject(action);
}

void CreateControls(RuntimeObject* view) {
  window = view;
  people = Add("", "People", 20, 20, 380, 24, PeopleClass());
  Assign(people, "TextAlign", int32_t{1});
  Set(people, "TableName", "people");
  Set(people, "SQLQuery", "select * from people");

  RuntimeObject* title = AddBound("StaticText", "name", 20, 54, 380, 26);
  Assign(title, "TextSize", int32_t{18});
  Assign(title, "Bold", uint8_t{1});
  AddField("id", "Number", 88);
  name = AddField("name", "Name", 116);
  AddField("born", "Born", 144);
  RuntimeObject* debt = AddField("debt", "Owes", 172);
  Set(debt, "Format", "#,##0.00");

  RuntimeObject* town = AddBound("PopupMenu", "town", 236, 88, 164);
  for (const char* each : {"Bryn Mawr", "London", "New York"})
    WithLiteral(each, [&](stringStorage* row) { RuntimeComboBoxAddRow(town, row); });
  Set(AddBound("Listbox", "group", 236, 116, 164, 50), "InitialValue", "Friends\rWork");
  Set(AddBound("CheckBox", "writes", 236, 172, 164), "Caption", "Writes letters");

  AddButton("New", 20, "getNewRecordAction");
  AddButton("Add", 108, "getAddNewAction");
  AddButton("Delete", 196, "getDeleteAction");
  RuntimeClass* letters = Subclass("Letter", "PushButton", 0);
  On(letters, "Action", [](RuntimeObject*) { OpenLetter(); });
  Set(Add("", "Letter", 320, 210, 80, 22, letters), "Caption", "Letter");
}

void LeavePicture() {
  MT_ApplicationQuit(SaveScreenshot(qz::TheDisplay(), {100, 100, 420, 250}, (folder + "/form.png").c_str()) ? 0 : 1);
}

const std::vector<script::Step> kScript = {
    {"mousemove 465 132 click 1", "1 of 3"},  // to the next
    {"mousemove 250 227 click 1 key End type --args 1 ' Hopper' mousemove 489 132 click 1", "2 of 3"},
    {"mousemove 346 283 click 1 mousemove 156 132 click 1", "3 of 3"},
    {"mousemove 160 321 click 1 mousemove 250 199 click 1 type --args 1 '3' key Tab type --args 1 'Sonya' "
     "mousemove 248 321 click 1",
     "2 of 3"},
    {"mousemove 250 199 click 1 key End key shift+Home type --args 1 '4' mousemove 248 321 click 1", "Refused"},
    {"mousemove 336 321 click 1", "4 of 4"},
    {"mousemove 132 132 click 1", "Deleted"},
    {"mousemove 460 321 click 1", "1 of 3"},
    {"", "Letter", LeavePicture}};

void AppOpen(RuntimeObject* self) {
  AppAutoCloseSetter(self, 0, 1);
  MakeDatabase();
  RuntimeClass* windowClass = Subclass("Form", "Window", 0);
  On(windowClass, "Layout", [](RuntimeObject* view) { WindowVisibleSetter(view, 0, 1); });
  On(windowClass, "CreateControls", CreateControls);
  On(windowClass, "Open", [](RuntimeObject*) {
    DataControlDBSetter(people, 0, database);
    DataControlRunQuery(people);
  });
  RuntimeUnlockObject(RuntimeNewObject(windowClass));  // it holds itself while it is open
  WindowDefaultConstructor(window);
  Set(window, "Title", "People");
  WindowMove(window, 100, 100, 420, 250);
  if (isAlone) script::Play(kScript);
}
}  // namespace

int main(int count, char** arguments) {
  isAlone = count > 2;
  char path[4096];
  if (!realpath(count > 1 ? arguments[1] : ".", path)) return 1;
  folder = path;
  script::Run(AppOpen);
  RuntimeUnlockObject(database);
  return RuntimeExit();
}
