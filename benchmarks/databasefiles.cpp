// SQL over a database in one file, beside SQLite with the same statements, a file and full synchronisation. In the
// folder for temporary files.
#include <sqlite3.h>

#include <cstdlib>
#include <filesystem>
#include <string>
#include <vector>

#include "bench.h"
#include "qzruntime/database/Database.h"
#include "qzruntime/database/KOVADatabase.h"
#include "qzruntime/database/RecordSet.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
#include "qzruntime/runtime/ObjectModel/RuntimeObjectFoundation.h"

namespace {
constexpr int kRows = 100'000, kSearches = 10'000, kMany = 1'000'000, kTexts = 1'000;

// Calls that do real work stand in its argument, so it must be evaluated in every build, which
// assert() doesn't do under NDEBUG.
void Check(bool holds) {
  if (!holds) abort();
}

// The same statements in the form that each side takes, at equal places, so neither has to convert
// within the measured time.
struct Statements {
  void Add(const std::string& text) {
    ours.push_back(NewText(text));
    theirs.push_back(text);
  }
  std::vector<stringStorage*> ours;
  std::vector<std::string> theirs;
};

// Returns the number of rows and reads the first column of each. The field is fetched once and
// read again after each move, as it follows the cursor. Columns count from 1 here, but from 0 in
// SQLite's version below.
int Read(RuntimeObject* database, stringStorage* query) {
  RuntimeObject* rows = databaseSQLSelect(database, query);
  Check(rows);
  RuntimeObject* field = cursorGetFieldByIndex(rows, 1);
  int count = 0;
  for (; !cursorEOFGetter(rows, 0); cursorMoveNext(rows), ++count) Keep(cursorFieldIntegerValueGetter(field, 0));
  RuntimeUnlockObject(field);
  RuntimeUnlockObject(rows);
  return count;
}
// Anything but SQLITE_ROW ends the loop, an error too; the callers notice that by comparing the
// count with what they expect.
int Read(sqlite3* database, const std::string& query) {
  sqlite3_stmt* rows;
  Check(sqlite3_prepare_v2(database, query.c_str(), -1, &rows, nullptr) == SQLITE_OK);
  int count = 0;
  for (; sqlite3_step(rows) == SQLITE_ROW; ++count) Keep(sqlite3_column_int(rows, 0));
  sqlite3_finalize(rows);
  return count;
}
}  // namespace

void BenchDatabaseFiles() {
  // mkdtemp() writes the folder's final name over the six X, so the string has to be modifiable.
  std::string folder = (std::filesystem::temp_directory_path() / "qzbench-XXXXXX").string();
  Check(mkdtemp(folder.data()));
  RuntimeObject* item = RuntimeGetFolderItem(NewText(folder + "/ours"), 1);
  std::string path = folder + "/theirs";

  Statements tables, rows, searches;
  for (const char* name : {"t", "u"})
    tables.Add("CREATE TABLE " + std::string(name) +
               " (id INTEGER NOT NULL, other INTEGER, name VARCHAR(20), PRIMARY KEY (id))");
  // A fixed start gives the same rows in every run of the program. The arithmetic wraps at 32
  // bits, and the low 8 are dropped: the first state is 1015568748, which gives 3967065 and,
  // modulo 100,000, the number 67065.
  uint32_t state = 1;
  for (int i = 0; i < kRows; ++i) {
    state = state * 1664525 + 1013904223;
    std::string id = std::to_string(i), other = std::to_string((state >> 8) % kRows);
    rows.Add("INSERT INTO t (id, other, name) VALUES (" + id + ", " + other + ", 'name " + other + "')");
    // The number is below kRows, so it is the id of exactly one row. That's why each look-up must
    // find 1.
    if (i < kSearches) searches.Add("SELECT id FROM t WHERE id = " + other);
  }

  RuntimeObject* ours = nullptr;
  // Runs before each of the seven timed runs and outside their time. They all insert the same ids,
  // which are primary keys, so each needs new tables.
  auto makeOurs = [&] {
    if (ours) databaseClose(ours);
    RuntimeUnlockObject(ours);
    Check((ours = newKOVADatabase(item)));
    for (stringStorage* each : tables.ours) databaseSQLExecute(ours, each);
    databaseCommit(ours);
  };
  sqlite3* theirs = nullptr;
  auto execute = [&](const std::string& text) {
    Check(sqlite3_exec(theirs, text.c_str(), nullptr, nullptr, nullptr) == SQLITE_OK);
  };
  // Closing a null handle does nothing, and removing a missing file is no error, so the first run
  // needs no special case. The synchronous setting belongs to the connection and must be made
  // again after each opening.
  auto makeTheirs = [&] {
    sqlite3_close(theirs);
    std::filesystem::remove(path);
    Check(sqlite3_open(path.c_str(), &theirs) == SQLITE_OK);
    execute("PRAGMA synchronous = FULL");
    for (const std::string& each : tables.theirs) execute(each);
  };
  double ourTime = MeasurePrepared(makeOurs, [&] {
    for (stringStorage* each : rows.ours) databaseSQLExecute(ours, each);
    databaseCommit(ours);
    Check(!databaseErrorGetter(ours, 0));
  });
  double theirTime = MeasurePrepared(makeTheirs, [&] {
    // One transaction around all rows, like the single commit on our side; otherwise SQLite would
    // synchronise the file for every INSERT.
    execute("BEGIN");
    for (const std::string& each : rows.theirs) execute(each);
    execute("COMMIT");
  });
  Report("100,000 INSERT into a file", ourTime, "SQLite", theirTime);

  // Works on the rows that the last timed run of the inserts left in both databases.
  ourTime = Measure(
      [&] {
        for (stringStorage* each : searches.ours) Check(Read(ours, each) == 1);
      },
      1);
  theirTime = Measure(
      [&] {
        for (const std::string& each : searches.theirs) Check(Read(theirs, each) == 1);
      },
      1);
  Report("10,000 look-ups by key", ourTime, "SQLite", theirTime);

  Statements copies;
  for (int i = 0; i < kSearches; ++i) {
    std::string id = std::to_string(i);
    // 7919 shares no factor with 10,000, so other takes each number from 0 to 9,999 exactly once,
    // in mixed order: row 2 gets 15838 % 10000 = 5838. Both joins below therefore find one partner
    // for every row, 10,000 in all.
    copies.Add("INSERT INTO u (id, other) VALUES (" + id + ", " + std::to_string(i * 7919 % kSearches) + ")");
  }
  for (stringStorage* each : copies.ours) databaseSQLExecute(ours, each);
  execute("BEGIN");
  for (const std::string& each : copies.theirs) execute(each);
  execute("COMMIT");
  // found is the number of rows that both sides must return, or the program aborts. With one
  // repetition, the time is that of the whole query, the best of seven.
  auto compare = [&](const char* work, const std::string& query, int found) {
    stringStorage* text = NewText(query);
    ourTime = Measure([&] { Check(Read(ours, text) == found); }, 1);
    theirTime = Measure([&] { Check(Read(theirs, query) == found); }, 1);
    Report(work, ourTime, "SQLite", theirTime);
  };
  compare("Join of 10,000 rows by key", "SELECT t.id FROM u, t WHERE t.id = u.other", kSearches);
  compare("Join of 10,000 rows without key", "SELECT x.id FROM u, u x WHERE x.other = u.other", kSearches);
  // Ids end at 99,999, so those from 99,990 on are ten.
  compare("Ten rows behind a key", "SELECT id FROM t WHERE id >= " + std::to_string(kRows - 10), 10);

  auto both = [&](const std::string& statement) {
    stringStorage* text = NewText(statement);
    databaseSQLExecute(ours, text);
    Check(!databaseErrorGetter(ours, 0));
    RuntimeUnlockString(text);
    execute(statement);
  };
  both("CREATE TABLE notes (text LONG VARCHAR)");
  both("CREATE TABLE many (id INTEGER, other INTEGER, name VARCHAR(20))");
  // Goes to SQLite alone, while the COMMIT after the loops goes to both.
  execute("BEGIN");
  for (int i = 0; i < kTexts; ++i) both("INSERT INTO notes (text) VALUES ('" + std::string(20'000, 'x') + "')");
  for (int i = 0; i < kMany; ++i) both("INSERT INTO many (id, name) VALUES (" + std::to_string(i) + ", 'a name')");
  both("COMMIT");
  // The 1 is the single row that holds the count, not the count itself.
  compare("COUNT(*) over 1,000 long texts", "SELECT COUNT(*) FROM notes WHERE text IS NOT NULL", 1);

  Statements changes;
  for (int i = 0; i < 14; ++i) changes.Add("UPDATE many SET other = " + std::to_string(i));
  // Shared by both measurements, whose order matters. Each calls its work seven times: ours uses
  // the statements 0 to 6 and leaves 7 here, then SQLite's counts down from 6 to 0. So both run
  // the same seven, and each run writes a value other than the one before it.
  size_t change = 0;
  ourTime = Measure(
      [&] {
        databaseSQLExecute(ours, changes.ours[change++]);
        databaseCommit(ours);
        Check(!databaseErrorGetter(ours, 0));
      },
      1);
  // No BEGIN: SQLite then commits the statement by itself, which matches the commit inside our
  // time.
  theirTime = Measure([&] { execute(changes.theirs[--change]); }, 1);
  Report("UPDATE of 1,000,000 rows", ourTime, "SQLite", theirTime);

  databaseClose(ours);
  RuntimeUnlockObject(ours);
  RuntimeUnlockObject(item);
  sqlite3_close(theirs);
  // Only after both databases are closed, as their files are in this folder.
  std::filesystem::remove_all(folder);
}
