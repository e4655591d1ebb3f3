// SQL over tables in memory: the database classes with the engine of examples/memorytables.c, beside SQLite with the
// same statements. What a query finds is read to its end.
#include <sqlite3.h>

#include <cstdlib>
#include <string>

#include "../examples/memorytables.h"
#include "bench.h"
#include "qzruntime/database/Database.h"
#include "qzruntime/database/RecordSet.h"
#include "qzruntime/runtime/ObjectModel/RuntimeObjectFoundation.h"

namespace {
constexpr char kCreate[] = "CREATE TABLE t (id INTEGER, name VARCHAR(20), amount DOUBLE)";

// Each text is kept in both forms, made before anything is timed, so converting it costs neither
// side. Copies share the pointer in ours.
struct Statement {
  explicit Statement(const std::string& text) : ours(NewText(text)), theirs(text) {}
  stringStorage* ours;
  std::string theirs;
};

// Numbers and names that look random and are the same every time.
std::vector<Statement> Insertions(int count) {
  std::vector<Statement> made;
  uint32_t state = 1;
  for (int i = 0; i < count; ++i) {
    // The unsigned product wraps at 2^32. The low bits of such a sequence repeat soon, so the
    // columns are taken from higher ones. The first state is 1015568748, which gives (3967065,
    // 'name 941', 0.25).
    state = state * 1664525 + 1013904223;
    made.emplace_back("INSERT INTO t (id, name, amount) VALUES (" + std::to_string(state >> 8) + ", 'name " +
                      std::to_string((state >> 12) % 1000) + "', " + std::to_string(i % 1000) + ".25)");
  }
  return made;
}

// Unlike assert, this evaluates its argument and stops the program in release builds too, so calls
// with effects may stand inside it.
void Check(bool holds) {
  if (!holds) abort();
}

struct Peer {
  sqlite3* database = nullptr;
  Peer() {
    Check(sqlite3_open(":memory:", &database) == SQLITE_OK);
    Execute(kCreate);
  }
  ~Peer() { sqlite3_close(database); }
  void Execute(const char* statement) {
    Check(sqlite3_exec(database, statement, nullptr, nullptr, nullptr) == SQLITE_OK);
  }
  void Insert(const std::vector<Statement>& rows) {
    // Without a transaction around them, SQLite would commit after each INSERT, and that would be
    // most of what is measured.
    Execute("BEGIN");
    for (const Statement& each : rows) Execute(each.theirs.c_str());
    Execute("COMMIT");
  }
  int Read(const Statement& query) {
    sqlite3_stmt* rows;
    Check(sqlite3_prepare_v2(database, query.theirs.c_str(), -1, &rows, nullptr) == SQLITE_OK);
    int count = 0;
    // SQLite counts columns from zero, so 1 is the second: amount in the first query, SUM(amount)
    // in the other.
    for (; sqlite3_step(rows) == SQLITE_ROW; ++count) Keep(sqlite3_column_double(rows, 1));
    // An unfinalized statement would keep sqlite3_close from closing the database.
    sqlite3_finalize(rows);
    return count;
  }
};

struct Ours {
  RuntimeObject* database = NewMemoryDatabase();
  Ours() { databaseSQLExecute(database, Statement(kCreate).ours); }
  ~Ours() { RuntimeUnlockObject(database); }
  void Insert(const std::vector<Statement>& rows) {
    for (const Statement& each : rows) databaseSQLExecute(database, each.ours);
    // The error is asked for once, after the last row, so that the loop holds nothing but the
    // statements.
    Check(!databaseErrorGetter(database, 0));
  }
  int Read(const Statement& query) {
    RuntimeObject* rows = databaseSQLSelect(database, query.ours);
    Check(rows);
    // Fetched once before the loop, the field is read again after each move and gives the value of
    // the row then current.
    RuntimeObject* field = cursorGetFieldByIndex(rows, 2);
    int count = 0;
    for (; !cursorEOFGetter(rows, 0); cursorMoveNext(rows), ++count) Keep(cursorFieldDoubleValueGetter(field, 0));
    RuntimeUnlockObject(field);
    RuntimeUnlockObject(rows);
    return count;
  }
};
}  // namespace

void BenchDatabases() {
  std::vector<Statement> rows = Insertions(200'000), half(rows.begin(), rows.begin() + 100'000);
  // Each side works on a temporary, so the time includes creating the database and its table and
  // closing it.
  double ours = Measure([&] { Ours().Insert(half); }, 1), peers = Measure([&] { Peer().Insert(half); }, 1);
  Report("100,000 INSERT statements", ours, "SQLite", peers);

  Ours database;
  Peer peer;
  database.Insert(rows);
  peer.Insert(rows);
  auto compare = [&](const char* work, const Statement& query) {
    // Both must find the same number of rows before either is timed. This also runs each query
    // once beforehand, so neither measurement is a first run.
    Check(database.Read(query) == peer.Read(query));
    Report(work, Measure([&] { database.Read(query); }, 1), "SQLite", Measure([&] { peer.Read(query); }, 1));
  };
  compare("ORDER BY over 200,000 rows", Statement("SELECT id, amount FROM t ORDER BY id"));
  compare("GROUP BY with 1,000 groups", Statement("SELECT name, SUM(amount), COUNT(*) FROM t GROUP BY name"));
}
