// A form that walks through a table of 100,000 rows, drawn in memory, beside Qt's with a QDataWidgetMapper.
#include <unistd.h>

#include <QApplication>
#include <QDataWidgetMapper>
#include <QLineEdit>
#include <QSqlDatabase>
#include <QSqlQuery>
#include <QSqlTableModel>
#include <filesystem>

#include "../examples/compiled.h"
#include "bench.h"
#include "ownwindow.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/controls/RuntimeDataControl.h"
#include "qzruntime/database/Database.h"
#include "qzruntime/database/KOVADatabase.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
#include "qzruntime/text/runEditControl.h"

namespace {
// Steps through the records of a database table in a form, once with the runtime's DataControl and
// edit fields, once with Qt's model and mapper. Both sides run the same SQL to create and fill the
// table, show ten fields at the same places, and go to the middle row before the clock starts.
// MeasureSteps then drives either side through a callback that moves by one record and waits for
// the drawing. Afterwards each side aborts unless it is back at the middle row.
constexpr int kRows = 100'000, kFields = 10, kSteps = 1'000;

// Row 7 gives "insert into people (id, c0, ..., c9) values (7, 'Field 0 of 7', ..., 'Field 9 of
// 7')". The texts hold no apostrophes, so they need no escaping.
std::string Insertion(int row) {
  std::string names = "id", values = std::to_string(row);
  for (int field = 0; field < kFields; ++field) {
    names += ", c" + std::to_string(field);
    values += ", 'Field " + std::to_string(field) + " of " + std::to_string(row) + "'";
  }
  return "insert into people (" + names + ") values (" + values + ")";
}
std::string Creation() {
  std::string columns;
  for (int field = 0; field < kFields; ++field) columns += ", c" + std::to_string(field) + " varchar";
  return "create table people (id integer not null" + columns + ", primary key (id))";
}

// Globals, because the handlers of the form capture nothing. The database must be set before the
// window opens, and people is set while it opens.
RuntimeObject* database;
RuntimeObject* people;

// Gives up its own reference once the window has the control, so the pointer returned is good only
// as long as the window keeps it.
RuntimeObject* Add(RuntimeObject* window, const char* className, const std::string& name, int32_t top) {
  RuntimeObject* control = WindowAllocateObject(window, ClassNamed(className));
  RuntimeControlMove(control, 10, top, 300, 22);
  for (const char* flag : {"Visible", "Enabled"}) Set(control, flag, true);
  WindowAddControl(window, Text(name), control);
  RuntimeUnlockObject(control);
  return control;
}

// From the middle, so many steps forwards and as many back.
template <class Move>
double MeasureSteps(Move move) {
  // From row 50,000 it goes to 51,000 and back, so neither end of the table is ever reached and no
  // step is without effect.
  return Measure(
      [&] {
        for (int step = 0; step < kSteps; ++step) move(true);
        for (int step = 0; step < kSteps; ++step) move(false);
      },
      1);
}

double MeasureOurs() {
  // The process number keeps two runs at the same time from sharing a file.
  const std::string path = std::filesystem::temp_directory_path() / ("people-" + std::to_string(getpid()));
  RuntimeObject* file = RuntimeGetFolderItem(Text(path), 1);
  database = newKOVADatabase(file);
  RuntimeUnlockObject(file);
  databaseSQLExecute(database, Text(Creation()));
  for (int row = 0; row < kRows; ++row) databaseSQLExecute(database, Text(Insertion(row)));

  RuntimeClass* form = Subclass("Form", "Window", 0);
  On(form, "Layout", [](RuntimeObject* window) { WindowVisibleSetter(window, 0, 1); });
  On(form, "CreateControls", [](RuntimeObject* window) {
    people = Add(window, "DataControl", "People", 10);
    Set(people, "TableName", "people");
    Set(people, "SQLQuery", "select * from people");
    DataControlDBSetter(people, 0, database);
    for (int field = 0; field < kFields; ++field) {
      // Fields lie 26 apart: the last one starts at 274 and ends at 296, inside the height of 310.
      RuntimeObject* edit = Add(window, "EditField", "Field" + std::to_string(field), 40 + 26 * field);
      Set(edit, "Border", true);
      Set(edit, "BackColor", 0xFFFFFF);
      // Must be the name under which the DataControl was added above, and the DataField a column
      // that Creation makes.
      Set(edit, "DataSource", "People");
      Set(edit, "DataField", "c" + std::to_string(field));
    }
  });
  RuntimeObject* window = OpenOwn(form);
  WindowMove(window, 50, 50, 320, 310);
  DataControlMoveTo(people, kRows / 2);
  UntilDrawn();
  const double time = MeasureSteps([](bool isForward) {
    isForward ? DataControlMoveNext(people) : DataControlMovePrev(people);
    // Waiting at each step has each record drawn; otherwise several moves could end in one
    // drawing.
    UntilDrawn();
  });
  if (DataControlRow(people) != kRows / 2) abort();
  // The controls use the database and the database uses the file, so they are taken down in this
  // order.
  Close(window);
  databaseClose(database);
  RuntimeUnlockObject(database);
  std::filesystem::remove(path);
  return time;
}

double MeasureQt() {
  QSqlDatabase peers = QSqlDatabase::addDatabase("QSQLITE");
  peers.setDatabaseName(":memory:");
  if (!peers.open()) abort();
  QSqlQuery query(peers);
  query.exec(Creation().c_str());
  // One transaction around all rows spares SQLite a commit for each insert.
  peers.transaction();
  for (int row = 0; row < kRows; ++row) query.exec(Insertion(row).c_str());
  peers.commit();

  QSqlTableModel model(nullptr, peers);
  model.setTable("people");
  // A select loads only the first rows of a large SQLite table. The rest has to be fetched before
  // the mapper can go to row 50,000, as it ignores an index the model does not have yet.
  model.select();
  while (model.canFetchMore()) model.fetchMore();
  QWidget form;
  form.resize(320, 310);
  QDataWidgetMapper mapper;
  mapper.setModel(&model);
  for (int field = 0; field < kFields; ++field) {
    auto* edit = new QLineEdit(&form);
    edit->setGeometry(10, 40 + 26 * field, 300, 22);
    // Column 0 is the id, so field 0 is in column 1.
    mapper.addMapping(edit, 1 + field);
  }
  form.show();
  mapper.setCurrentIndex(kRows / 2);
  QCoreApplication::processEvents();
  const double time = MeasureSteps([&](bool isForward) {
    isForward ? mapper.toNext() : mapper.toPrevious();
    QCoreApplication::processEvents();
  });
  if (mapper.currentIndex() != kRows / 2) abort();
  return time;
}
}  // namespace

int main(int count, char** arguments) {
  // Both variables have to be set before the libraries start, and they replace what the
  // environment already says.
  setenv("QZ_DISPLAY", "memory", 1);
  setenv("QT_QPA_PLATFORM", "offscreen", 1);
  RuntimeInit();
  RuntimeInitExternalClasses();
  QApplication application(count, arguments);
  const double ours = MeasureOurs();
  Report("1,000 records forwards and back in a form", ours, "QDataWidgetMapper", MeasureQt());
  return RuntimeExit();
}
