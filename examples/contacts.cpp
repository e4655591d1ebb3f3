// An address book without code for its fields: a DataControl walks through a table, the fields show its columns and
// write back what the user changes there, and buttons begin, add and delete people. Who closes the window is asked
// whether to save all that. "Letter" opens the person's letter with whatever program the user has for letters.
//
//   contacts FOLDER    the database and the letters are there
#include <stdlib.h>

#include <string>

#include "qzruntime/controls/RuntimeDataControl.h"
#include "qzruntime/controls/RuntimePopupMenu.h"
#include "qzruntime/controls/RuntimePushButton.h"
#include "qzruntime/database/Database.h"
#include "qzruntime/database/KOVADatabase.h"
#include "qzruntime/files/FileIO/TextStreams.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
#include "qzruntime/text/runEditControl.h"
#include "windows.h"

namespace {
// The handlers share the database, the DataControl and the name field through these globals. main
// fixes the folder, then the start of the application makes the database before it opens the
// window. CreateControls has to have filled people before the window's Open handler gives it the
// database and runs the query. Note marks each insertion, update or deletion as unsaved, and
// RefusesToClose settles those changes by commit or rollback.
std::string folder;
RuntimeObject *database, *people, *name;
bool hasChanges;  // since the last Commit

// The caller owns the answer and unlocks it. The path is absolute because main has resolved the
// folder.
RuntimeObject* File(const std::string& itsName) {
  return RuntimeGetFolderItem(Text(folder + "/" + itsName), kPathTypeShell);
}

// ---- The people ----

void MakeDatabase() {
  RuntimeObject* file = File("people");
  database = newKOVADatabase(file);
  RuntimeUnlockObject(file);
  // Columns that a statement leaves out stay null: Grace starts without a birthday and a debt,
  // Emmy without a debt.
  for (const char* statement :
       {"create table people (id integer not null, name varchar, town varchar, born date, debt double, group varchar, "
        "writes boolean, primary key (id))",
        "insert into people (id, name, town, born, debt, group, writes) values (1, 'Ada', 'London', '1815-12-10', "
        "1234.5, 'Friends', true)",
        "insert into people (id, name, town, group, writes) values (2, 'Grace', 'New York', 'Work', false)",
        "insert into people (id, name, town, born, group, writes) values (3, 'Emmy', 'Bryn Mawr', '1882-03-23', "
        "'Friends', true)"})
    databaseSQLExecute(database, Text(statement));
  // The sample people are committed here, so a later rollback in RefusesToClose takes back only
  // what the user did.
  databaseCommit(database);
}

// Closing the database would commit. True: the window stays open.
bool RefusesToClose(RuntimeObject* window) {
  // This has to come before hasChanges is read, because an Update event that it causes sets the
  // flag through Note.
  DataControlUpdateRecord(people);  // what is still being typed
  if (!hasChanges) return false;
  const int32_t answer = AskToSave("Do you want to save the changes to your address book?", window);
  Print(answer == kMDActionButton ? "Saved" : answer == kMDCancelButton ? "Not closed" : "Not saved");
  // Leaves before hasChanges is cleared, so the next attempt to close asks again.
  if (answer == kMDCancelButton) return true;
  // Any answer but save or cancel ends in the rollback. Without it the refused changes would be
  // committed when the database closes.
  answer == kMDActionButton ? databaseCommit(database) : databaseRollback(database);
  hasChanges = false;
  return false;
}

void OpenLetter() {
  // The name comes from the field on display and also names the file: "Ada" leads to Ada.txt in
  // the folder, which begins with "Dear Ada,".
  const std::string person = Take(editTextGetter(name, 0));
  RuntimeObject* letter = File(person + ".txt");
  // Only a missing letter is created, so what the user has written in an existing one is kept. If
  // it can't be created, the launch is still tried, and its error number is printed.
  if (!fileExistsGetter(letter, 0))
    if (RuntimeObject* stream = FolderItemCreateTextFile(letter)) {
      TextOutputStreamWriteLine(stream, Text("Dear " + person + ","));
      TextOutputStreamClose(stream);
      RuntimeUnlockObject(stream);
    }
  FolderItemLaunch(letter, 1);
  Print("Letter to " + person + ": " + std::to_string(FolderItemGetLastError(letter, 0)));
  RuntimeUnlockObject(letter);
}

// The three change events of PeopleClass come through here, so no handler has to set the flag
// itself.
void Note(const char* change) {
  hasChanges = true;
  Print(change);
}

RuntimeClass* PeopleClass() {
  RuntimeClass* made = Subclass("People", "DataControl", 0);
  On(made, "Reposition", [](RuntimeObject* self, int32_t row) {
    const std::string place = std::to_string(row) + " of " + std::to_string(DataControlRowCount(self));
    Set(self, "Caption", place);
    Print(place + ": " + Take(editTextGetter(name, 0)));
  });
  On(made, "Insert", [](RuntimeObject* self) -> uint8_t {
    Note("Added");
    // The query is run again so that the rows and their count include the new person. Only then
    // does the move to the last row make sense.
    DataControlRunQuery(self);
    DataControlMoveLast(self);
    return 1;
  });
  On(made, "Update", [](RuntimeObject*) { Note("Changed"); });
  On(made, "Delete", [](RuntimeObject*) { Note("Deleted"); });
  return made;
}

// ---- The window ----

RuntimeObject* AddBound(RuntimeObject* window, const char* className, const char* column, const Place& place,
                        Properties properties = {}) {
  // The class is part of the name because one column can have two controls: "StaticText of name"
  // and "EditField of name".
  RuntimeObject* control = Add(window, className, std::string(className) + " of " + column, place, properties);
  // "People" is the name under which CreateControls adds the DataControl. The two have to stay the
  // same, or the control has no source.
  Set(control, {{"DataSource", "People"}, {"DataField", column}});
  return control;
}
// Answers the field, not its caption, so that the caller can keep it or set more of its
// properties.
RuntimeObject* AddField(RuntimeObject* window, const char* column, const char* caption, int32_t top) {
  Add(window, "StaticText", caption, {20, top, 60, 22}, {{"Text", caption}});
  return AddBound(window, "EditField", column, {84, top, 130, 22},
                  {{"Border", true}, {"UseFocusRing", true}, {"BackColor", 0xFFFFFF}});
}

RuntimeClass* ChangeClass() {
  RuntimeClass* made = Subclass("Change", "PushButton", 0);
  On(made, "Action", [](RuntimeObject*) {  // the change has been made, or the database has refused it
    if (databaseErrorGetter(database, 0)) Print("Refused: " + Take(databaseErrorStringGetter(database, 0)));
  });
  return made;
}

void CreateControls(RuntimeObject* window) {
  // Comes first, since the bound controls name it as their source and the buttons below take their
  // actions from it.
  people = Add(window, PeopleClass(), "People", {20, 20, 380, 24},
               {{"TextAlign", 1}, {"TableName", "people"}, {"SQLQuery", "select * from people"}});
  AddBound(window, "StaticText", "name", {20, 54, 380, 26}, {{"TextSize", 18}, {"Bold", true}});
  AddField(window, "id", "Number", 88);
  // Kept because the Reposition handler and OpenLetter read the current person's name from this
  // field.
  name = AddField(window, "name", "Name", 116);
  AddField(window, "born", "Born", 144);
  // With this format 1234.5 appears as 1,234.50.
  Set(AddField(window, "debt", "Owes", 172), "Format", "#,##0.00");

  AddBound(window, "PopupMenu", "town", {236, 88, 164, 22}, {{"InitialValue", "Bryn Mawr\nLondon\nNew York"}});
  AddBound(window, "Listbox", "group", {236, 116, 164, 50}, {{"InitialValue", "Friends\rWork"}});
  AddBound(window, "CheckBox", "writes", {236, 172, 164, 22}, {{"Caption", "Writes letters"}});

  // One class serves all three buttons, as its handler only reports a refusal and does not depend
  // on which was pressed.
  RuntimeClass* changes = ChangeClass();
  int32_t left = 20;
  constexpr std::pair<const char*, const char*> kParts[] = {
      {"New", "getNewRecordAction"}, {"Add", "getAddNewAction"}, {"Delete", "getDeleteAction"}};
  for (auto [caption, part] : kParts) {
    RuntimeObject* button = Add(window, changes, caption, {left, 210, 80, 22}, {{"Caption", caption}});
    // The button does not add or delete by itself: it notifies this part of the DataControl, which
    // carries the change out. The local reference is given back once the part has been registered
    // as the receiver.
    RuntimeObject* action = DataControlGetBoundPart(people, Text(part));
    pbAddActionNotificationReceiver(button, action);
    RuntimeUnlockObject(action);
    // A width of 80 and a gap of 8 put the buttons at 20, 108 and 196.
    left += 88;
  }
  RuntimeClass* letters = Subclass("Letter", "PushButton", 0);
  On(letters, "Action", [](RuntimeObject*) { OpenLetter(); });
  Add(window, letters, "Letter", {320, 210, 80, 22}, {{"Caption", "Letter"}});
}
}  // namespace

int main(int count, char** arguments) {
  char path[4096];
  // A folder that does not exist ends the program here with 1, before any database is made.
  if (!realpath(count > 1 ? arguments[1] : ".", path)) return 1;
  folder = path;
  const int status = RunApplication([](RuntimeObject*) {
    MakeDatabase();
    RuntimeClass* windowClass = Subclass("Form", "Window", 0);
    On(windowClass, "CreateControls", CreateControls);
    On(windowClass, "Open", [](RuntimeObject*) {
      // The query needs the database, so the order of these two calls matters.
      Set(people, "Database", database);
      DataControlRunQuery(people);
    });
    On(windowClass, "CancelClose", [](RuntimeObject* self, uint8_t) -> uint8_t { return RefusesToClose(self); });
    OpenWindow(windowClass, "People", {100, 100, 420, 250});
  });
  // The handlers use the database until RunApplication returns, so its reference is released only
  // afterwards.
  RuntimeUnlockObject(database);
  return status;
}
