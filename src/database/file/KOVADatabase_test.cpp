// Databases in files as applications use them.
#include "database/file/KOVADatabase.h"

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/stat.h>

#include <cmath>
#include <csignal>
#include <functional>

#include "database/Database.h"
#include "database/DatabaseRecord.h"
#include "files/FileIO/FSSpecs.h"
#include "files/FolderItem.h"
#include "files/FolderItemImp/colonpaths.h"
#include "qzruntime/database/KOVADatabase.h"
#include "qzruntime/database/RecordSet.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "strings/TextEncodingUtil.h"
#include "support/InChild.h"
#include "support/InVolume.h"
#include "support/Limit.h"
#include "support/TestFolder.h"

namespace qz::database {
namespace {
// Each test starts with a new, open database in the file `base`. The order of the fields matters:
// Make needs `path`, which needs `folder`, and the database is destroyed before the folder is.
// Tests write `database = {}` to close the file before they touch its bytes or open it anew.
struct FileDatabases : testing::Test {
  TestFolder folder;
  std::string path = folder / "base";
  Object database = Make();

  Object Item(const std::string& at) { return Object::Adopt(NewFolderItem(at)); }
  Object Make() { return Object::Adopt(newKOVADatabase(Item(path).get())); }
  Object Open() { return Object::Adopt(openKOVADatabase(Item(path).get())); }

  // Gives the code and the message as one text, such as "2003 Invalid date format", and an empty
  // text where there is no error, so that one comparison checks both.
  std::string Problem() {
    int32_t code = databaseErrorCodeGetter(database.get(), 0);
    if (!code) return "";
    string text = string::Adopt(databaseErrorStringGetter(database.get(), 0));
    return std::to_string(code) + " " + text.CString();
  }
  std::string Do(const char* statement) {
    databaseSQLExecute(database.get(), string(statement).storage());
    return Problem();
  }
  Object Select(const char* statement) {
    return Object::Adopt(databaseSQLSelect(database.get(), string(statement).storage()));
  }
  // Puts commas between the fields and a blank after each row, so two rows with the ids 2 and 3
  // become "2 3 ". Null and empty texts both show as nothing. It moves the cursor to the end, so
  // the same rows can't be shown twice, and missing rows give an empty text.
  std::string Show(const Object& rows) {
    std::string text;
    for (; rows && !cursorEOFGetter(rows.get(), 0); cursorMoveNext(rows.get()))
      for (int32_t i = 1; i <= cursorFieldCount(rows.get(), 0); ++i) {
        auto field = Object::Adopt(cursorGetFieldByIndex(rows.get(), i));
        text += string::Adopt(cursorFieldStringValueGetter(field.get(), 0)).CString();
        text += i < cursorFieldCount(rows.get(), 0) ? "," : " ";
      }
    return text;
  }
  // The ids go in as 2, 1, 3 but are expected back as 1 2 3, which shows that rows come in the
  // order of the key. Row 3 has nothing but its id and serves the tests for null.
  void Fill() {
    for (const char* each :
         {"create table t (id integer not null, name varchar, ok boolean, day date, note long varchar, primary key "
          "(id))",
          "insert into t (id, name, ok, day, note) values (2, 'O''Brien', true, '2004-1-1', 'long')",
          "insert into t (id, name, ok, day) values (1, 'Abc', false, '2003-12-31')", "insert into t (id) values (3)"})
      EXPECT_EQ(Do(each), "") << each;
  }
};
}  // namespace

// Runs conditions, changes and schemas through the SQL functions. The cases cover comparisons by
// stored form and by text: 'abc' doesn't equal 'Abc', and a text that is no date meets not even
// `<>`.
TEST_F(FileDatabases, AnswerStatements) {
  Fill();
  struct {
    const char *condition, *ids;
  } const cases[] = {
      {"id > 1", "2 3 "},          {"id = 2", "2 "},       {"id = 4", ""},          {"ok = 'true'", "2 "},
      {"ok = 'false'", "1 "},      {"name IS NULL", "3 "}, {"name = 'abc'", ""},    {"name LIKE 'A%'", "1 "},
      {"day >= '2004-1-1'", "2 "}, {"day <> 'soon'", ""},  {"note = 'long'", "2 "}, {"id = 1 OR id = 3", "1 3 "},
  };
  for (auto& each : cases)
    EXPECT_EQ(Show(Select((std::string("select id from t where ") + each.condition).c_str())), each.ids)
        << each.condition;
  // With `*` the columns come in the order of their names, not in that of the CREATE statement,
  // and the date gets its zeros: '2004-1-1' is shown as 2004-01-01.
  EXPECT_EQ(Show(Select("select * from t where id = 2")), "2004-01-01,2,O'Brien,long,true ");
  EXPECT_EQ(Do("update t set id = 9, name = 'moved' where id = 1"), "");
  // Row 1 has become 9, and 2 is still taken. The refused update must leave row 9 as it was, which
  // the SELECT below shows.
  EXPECT_EQ(Do("update t set id = 2 where id = 9"), "2005 Insert failed: primary key violation");
  EXPECT_EQ(Do("update t set day = 'soon' where id = 9"), "2003 Invalid date format");
  EXPECT_EQ(Do("delete from t where id = 2"), "");
  EXPECT_EQ(Do("alter table t add column age smallint"), "");
  // Rows that were there before the column was added count as null in it, so this reaches both of
  // them.
  EXPECT_EQ(Do("update t set age = 7 where age is null"), "");
  EXPECT_EQ(Show(Select("select id, name, age from t")), "3,,7 9,moved,7 ");

  EXPECT_EQ(Show(Object::Adopt(databaseTableSchema(database.get()))), "t ");
  // The table is asked for as "T" though it was made as "t": the case of its name doesn't matter.
  EXPECT_EQ(Show(Object::Adopt(databaseFieldSchema(database.get(), string("T").storage()))),
            "age,2,false,false,0 day,8,false,false,0 id,3,true,true,0 name,5,false,false,0 note,15,false,false,0 "
            "ok,12,false,false,0 ");
  EXPECT_FALSE(databaseFieldSchema(database.get(), string("nobody").storage()));
}

// Numbers set as doubles lose their fraction before the range is judged: -2147483648.9 becomes
// -2147483648 and fits, and 32767.5 becomes 32767, while 2147483648 is one too many. Infinity is
// refused for an integer but kept in a double, and 1e39 is beyond what a single can hold.
TEST_F(FileDatabases, KeepNumbersOfEveryForm) {
  EXPECT_EQ(Do("create table t (id integer, small smallint, single float, price double, note varchar)"), "");
  const std::string outOfRange = "2003 Number out of range";
  struct {
    const char* column;
    double value;
    std::string problem;
    double want;
  } cases[] = {{"id", 1'234'567, "", 1'234'567},
               {"id", -2'147'483'648.9, "", -2'147'483'648.0},
               {"id", 2'147'483'648.0, outOfRange, 0},
               {"id", 1e300, outOfRange, 0},
               {"id", HUGE_VAL, outOfRange, 0},
               {"small", 32'767.5, "", 32'767},
               {"small", 1e6 + 1, outOfRange, 0},
               {"single", 1e39, outOfRange, 0},
               {"price", 1.2345678901234567e-5, "", 1.2345678901234567e-5},
               {"price", -HUGE_VAL, "", -HUGE_VAL}};
  for (auto& c : cases) {
    string name = c.column, table = "t";
    auto record = Object::Adopt(CreateInstance(DatabaseRecordClass()));
    setDatabaseRecordDoubleColumn(record.get(), name.storage(), c.value);
    databaseInsertRecord(database.get(), table.storage(), record.get());
    EXPECT_EQ(Problem(), c.problem) << c.column << " " << c.value;
    // A refused record must not have left a row. If it did, the next good case would read that row
    // first and fail.
    if (!c.problem.empty()) continue;
    Object rows = Select((std::string("select ") + c.column + " from t").c_str());
    auto field = Object::Adopt(cursorGetFieldByIndex(rows.get(), 1));
    EXPECT_EQ(cursorFieldDoubleValueGetter(field.get(), 0), c.want);
    EXPECT_EQ(Do("delete from t"), "");
  }
}

// A text may go into a number column if the number it begins with is all it says. It is refused
// where digits would silently vanish: '12,50' would be stored as 12. Each text is tried in four
// column types and by four ways: a record, an INSERT, an edited row and an UPDATE.
TEST_F(FileDatabases, RefuseNumbersThatWouldLoseDigits) {
  EXPECT_EQ(Do("create table t (id integer, price double, single float, small smallint, name varchar, paid boolean)"),
            "");
  const string table = "t";
  struct Case {
    const char *text, *stored;  // null: it is refused
  };
  // These are taken. What follows the number may hold digits of its own if it is clearly something
  // else, as in '5 m2', and '12,00' loses nothing by becoming 12. A text without a number at its
  // start counts as 0, and the empty one is stored as null.
  std::vector<Case> cases = {{"3 pieces", "3"},
                             {"5 m2", "5"},
                             {"5 м2", "5"},
                             {"12 (3 broken)", "12"},
                             {"12, as 2 said", "12"},
                             {"Info 5", "0"},
                             {"Äpfel 5", "0"},
                             {"abc", "0"},
                             {"-", "0"},
                             {"1e2", "100"},
                             {"1.2e+2", "120"},
                             {"&hFF", "255"},
                             {" 12\r\n", "12"},
                             {"+3", "3"},
                             {"12.", "12"},
                             {".0", "0"},
                             {"-007", "-7"},
                             {"true", "1"},
                             {"5%", "5"},
                             {"100,-", "100"},
                             {"12,00", "12"},
                             {"0,0 EUR", "0"},
                             {"", ""}};
  // These are refused, because the digits left over could belong to the number: decimals after a
  // comma, groups of thousands, a currency sign or a bracket in front, dates and times, and digits
  // or signs outside ASCII. '12,000' is among them, since it may mean twelve thousand.
  for (const char* each : {"12,50",      "0,5",      "12,000", "12,001", "1,234.00",   "1.234,00",  "1 234",
                           "1\u00A0234", "1’234",    "$12.50", "€ 12",   "(12)",       "−5",        "٣",
                           "\"12\"",     "555-1234", "12.5.3", "9:30",   "2026-12-29", "12,50 (3)", "1e2,5"})
    cases.push_back({each, nullptr});
  for (const char* column : {"id", "price", "single", "small"})
    for (auto& c : cases) {
      SCOPED_TRACE(std::string(column) + ": " + c.text);
      const std::string problem = c.stored ? "" : "2003 Invalid number", quoted = std::string("'") + c.text + "'";
      const std::string query = std::string("select ") + column + ", name from t", name = column;
      const string text(c.text, kUTF8), itsColumn(name, kASCII);
      EXPECT_EQ(Do("delete from t"), "");
      const auto record = Object::Adopt(CreateInstance(DatabaseRecordClass()));
      setDatabaseRecordColumn(record.get(), itsColumn.storage(), text.storage());
      databaseInsertRecord(database.get(), table.storage(), record.get());
      EXPECT_EQ(Problem(), problem);
      EXPECT_EQ(Do(("insert into t (" + name + ") values (" + quoted + ")").c_str()), problem);
      // The record and the INSERT give one row each with an empty name, so '3 pieces' shows as "3,
      // 3, ". After a refusal there must be no row at all.
      const std::string row = std::string(c.stored ? c.stored : "") + ", ";
      EXPECT_EQ(Show(Select(query.c_str())), c.stored ? row + row : "");

      EXPECT_EQ(Do("delete from t"), "");
      EXPECT_EQ(Do(("insert into t (" + name + ", name) values (8, 'old')").c_str()), "");
      const Object rows = Select(query.c_str());
      cursorEdit(rows.get());
      // Both fields get the text. The name could take it, but must stay 'old' if the number is
      // refused.
      for (int32_t i : {1, 2})
        cursorFieldStringValueSetter(Object::Adopt(cursorGetFieldByIndex(rows.get(), i)).get(), 0, text.storage());
      cursorUpdate(rows.get());
      EXPECT_EQ(Problem(), problem);
      const std::string changed = c.stored ? std::string(c.stored) + "," + c.text + " " : "8,old ";
      EXPECT_EQ(Show(Select(query.c_str())), changed) << "all of the row or nothing";
      // This sets the same text again by a statement, so the row must look as it did whether the
      // text is taken or refused.
      EXPECT_EQ(Do(("update t set " + name + " = " + quoted).c_str()), problem);
      EXPECT_EQ(Show(Select(query.c_str())), changed);
    }

  // Other columns keep what they get, and conditions compare the number that a text begins with.
  EXPECT_EQ(Do("delete from t"), "");
  EXPECT_EQ(Do("insert into t (id, price, name, paid) values (1, 12, '12,50', '12,50')"), "");
  // In a condition a text that couldn't be stored is still compared by its first number: the price
  // 12 equals '12,50', and the id 1 is at least '1,5', which counts as 1. The name is compared as
  // a whole text.
  for (const char* condition : {"price = '12,50'", "id >= '1,5'", "name = '12,50'", "paid = 'true'"})
    EXPECT_EQ(Show(Select((std::string("select name from t where ") + condition).c_str())), "12,50 ") << condition;
  // The join compares a text column with a number column, and '12,50' meets 12 by the same rule.
  EXPECT_EQ(Show(Select("select a.id from t a, t b where a.name = b.price")), "1 ");
}

// Boolean values and empty texts can be put into columns of other types. True becomes 1 in a
// number column and 'true' in a text column. An empty text becomes null, except that a text column
// keeps it and a number column that must not be null gets 0.
TEST_F(FileDatabases, TakeTruthsAndEmptyTextsInEveryColumn) {
  EXPECT_EQ(Do("create table t (small smallint, whole integer, single float, price double, paid boolean, day date, at "
               "time, note varchar, must integer not null)"),
            "");
  const std::string all = "select small, whole, single, price, paid, day, at, note, must from t";
  auto record = Object::Adopt(CreateInstance(DatabaseRecordClass()));
  // The same record is used by each call, so columns set earlier stay in it. The second call
  // therefore has to set all of those again, and adds the date and the time.
  auto insert = [&](auto set, std::initializer_list<const char*> columns) {
    for (const char* each : columns) set(record.get(), string(each).storage());
    databaseInsertRecord(database.get(), string("t").storage(), record.get());
    return Problem();
  };
  auto setTrue = [](RuntimeObject* to, stringStorage* name) { SetDatabaseRecordBooleanColumn(to, name, 1); };
  auto setEmpty = [](RuntimeObject* to, stringStorage* name) { setDatabaseRecordColumn(to, name, nullptr); };
  EXPECT_EQ(insert(setTrue, {"small", "whole", "single", "price", "paid", "note", "must"}), "");
  EXPECT_EQ(Show(Select(all.c_str())), "1,1,1,1,true,,,true,1 ");
  // A truth can be asked for as a number or as a word in any of these columns: a smallint that
  // holds 1 meets = 'true', and a boolean that holds true meets = 1.
  for (const char* each : {"small", "whole", "single", "price", "paid"})
    for (const char* truth : {" = 1", " = 'true'", " <> 0"})
      EXPECT_EQ(Show(Select((std::string("select must from t where ") + each + truth).c_str())), "1 ") << each << truth;
  EXPECT_EQ(Do("update t set paid = 0, whole = false, at = '9:05'"), "");
  EXPECT_EQ(Show(Select("select paid, whole from t where paid = 0")), "false,0 ");
  EXPECT_EQ(Do("update t set paid = 1"), "");
  EXPECT_EQ(Show(Select("select paid from t")), "true ");

  Object rows = Select(all.c_str());
  cursorEdit(rows.get());
  // The loop ends before the last column, `must`, which keeps its 1 and so identifies this row in
  // the checks that follow.
  for (int32_t i = 1; i < cursorFieldCount(rows.get(), 0); ++i) {
    auto field = Object::Adopt(cursorGetFieldByIndex(rows.get(), i));
    cursorFieldStringValueSetter(field.get(), 0, nullptr);
  }
  cursorUpdate(rows.get());
  EXPECT_EQ(Problem(), "");
  // The note is asked for as an empty text and the others as null, which tells apart what Show
  // can't.
  const std::string onlyEmpty =
      " where small is null and whole is null and single is null and price is null and paid is null and day is null "
      "and at is null and note = ''";
  EXPECT_EQ(Show(Select(("select must from t" + onlyEmpty).c_str())), "1 ");
  EXPECT_EQ(insert(setEmpty, {"small", "whole", "single", "price", "paid", "day", "at", "note", "must"}), "");
  EXPECT_EQ(Show(Select(("select must from t" + onlyEmpty).c_str())), "1 0 ") << "where there must be a number it is 0";
  // Unlike an empty text, an explicit NULL isn't replaced by 0.
  EXPECT_EQ(Do("update t set must = NULL"), "2003 NotNull column violation");
}

// A single can't hold 19.99 exactly; the nearest one is about 19.98999977, and the nearest double
// is another number. Still both columns must show the digits that were typed, be found by them,
// and equal each other.
TEST_F(FileDatabases, KeepPricesAsTheyWereTyped) {
  EXPECT_EQ(Do("create table t (single float, price double, label varchar)"), "");
  for (const char* price : {"19.99", "24.95", "0.1", "123456.79", "0.000001"}) {
    const std::string amount = price;
    EXPECT_EQ(Do(("insert into t (single, price) values (" + amount + ", " + amount + ")").c_str()), "");
    for (const char* each : {"single", "price"}) {
      // Copying the number into a text column checks that it is written out there with the same
      // digits, so 0.000001 must not turn into a form with an exponent.
      EXPECT_EQ(Do((std::string("update t set label = ") + each).c_str()), "");
      EXPECT_EQ(Show(Select((std::string("select single, price, label from t where ") + each + " = " + price).c_str())),
                amount + "," + amount + "," + amount + " ");
    }
    // The join compares a single with a double in both directions, so neither side may simply be
    // widened to the other's type.
    EXPECT_EQ(Show(Select("select count(*) from t, t x where t.single = x.price and x.single = t.price")), "1 ")
        << price;
    EXPECT_EQ(Do("delete from t"), "");
  }
}

// Table names, column names, statements and values may come in different encodings. Texts are
// stored so that they compare equal and come back as UTF-8, while a blob keeps its bytes untouched
// and comes back without an encoding.
TEST_F(FileDatabases, KeepTextsOfEveryEncoding) {
  const string city("K\xC3\xB6ln", kUTF8), table = "t", name = "name", raw = "raw";
  EXPECT_EQ(Do("create table t (name varchar, raw long varbinary)"), "");
  auto count = [&](const string& statement) {
    auto rows = Object::Adopt(databaseSQLSelect(database.get(), statement.storage()));
    return rows ? Show(rows) : Problem();
  };
  for (uint32_t encoding : {kUTF8, kUTF16, kMacRoman, kUnknownEncoding}) {
    string text = encoding == kUnknownEncoding ? string(city.Bytes(), encoding) : ConvertEncoding(city, encoding);
    // The other encodings here share the ASCII characters, so UTF-16 is the one for which the
    // parts of a statement have to be converted to match the text within it.
    auto in = [&](const char* ascii) { return encoding == kUTF16 ? ConvertEncoding(ascii, encoding) : string(ascii); };
    auto record = Object::Adopt(CreateInstance(DatabaseRecordClass()));
    setDatabaseRecordColumn(record.get(), in("NAME").storage(), text.storage());
    SetDatabaseRecordBlobColumn(record.get(), raw.storage(), text.storage());
    databaseInsertRecord(database.get(), in("t").storage(), record.get());
    EXPECT_EQ(Problem(), "") << encoding;
    string quoted = string(in("'").Bytes(), encoding) + text + string(in("'").Bytes(), encoding);
    databaseSQLExecute(database.get(), (in("insert into t (name) values (") + quoted + in(")")).storage());
    EXPECT_EQ(Problem(), "") << encoding;
    // One row came by the record and one by the statement. Both must be found, whichever encoding
    // the question has.
    EXPECT_EQ(count(in("select name from t where name = ") + quoted), "K\xC3\xB6ln K\xC3\xB6ln ") << encoding;

    Object rows = Select("select name, raw from t");
    auto field = Object::Adopt(cursorGetFieldByName(rows.get(), in("name").storage()));
    auto blob = Object::Adopt(cursorGetFieldByIndex(rows.get(), 2));
    EXPECT_EQ(string::Adopt(cursorFieldStringValueGetter(field.get(), 0)).Encoding(), kUTF8);
    string bytes = string::Adopt(cursorFieldStringValueGetter(blob.get(), 0));
    // The blob got the text in its own encoding, so its bytes must equal those of `text` and not
    // those of the UTF-8 name in the same row.
    EXPECT_EQ(bytes.Bytes(), text.Bytes());
    EXPECT_EQ(bytes.Encoding(), kUnknownEncoding);
    cursorEdit(rows.get());
    cursorFieldStringValueSetter(field.get(), 0, (text + string(in("!").Bytes(), encoding)).storage());
    cursorUpdate(rows.get());
    // The edit changed the first row alone, and upper() has to turn ö into Ö for it to be found.
    // The other row lacks the exclamation mark.
    EXPECT_EQ(Show(Select("select name from t where upper(name) = 'K\xC3\x96LN!'")), "K\xC3\xB6ln! ") << encoding;
    EXPECT_EQ(Do("delete from t"), "");
  }
}

// The error of a database belongs to its last operation: whatever succeeds after a failure must
// clear it, even an operation that changes nothing. Each operation is tried after a failed SELECT
// and after a failed insert.
TEST_F(FileDatabases, AnswerForTheirLastOperation) {
  Fill();
  string table = "t", name = "name";
  auto record = Object::Adopt(CreateInstance(DatabaseRecordClass()));
  setDatabaseRecordColumn(record.get(), name.storage(), name.storage());  // but no id
  Object rows = Select("select id, name from t where id = 3");
  auto field = Object::Adopt(cursorGetFieldByIndex(rows.get(), 2));
  auto edit = [&](const char* text) {
    cursorEdit(rows.get());
    if (text) databaseCursorFieldSetString(field.get(), string(text).storage());
    cursorUpdate(rows.get());
  };
  std::function<void()> failures[] = {[&] { EXPECT_FALSE(Select("select nosuch from t")); },
                                      [&] { databaseInsertRecord(database.get(), table.storage(), record.get()); }};
  // DeleteRecord stands last because it takes rows away that the others need.
  std::pair<const char*, std::function<void()>> operations[] = {
      {"Update", [&] { edit("x"); }},
      {"Update of nothing", [&] { edit(nullptr); }},
      {"Edit", [&] { cursorEdit(rows.get()); }},
      {"statement", [&] { Do("update t set name = 'y' where id = 2"); }},
      {"statement without a meaning here", [&] { Do("create index i on t (id)"); }},
      {"SELECT", [&] { Select("select id from t"); }},
      {"TableSchema", [&] { Object::Adopt(databaseTableSchema(database.get())); }},
      {"IndexSchema", [&] { Object::Adopt(databaseIndexSchema(database.get(), table.storage())); }},
      {"Commit", [&] { databaseCommit(database.get()); }},
      {"Rollback", [&] { databaseRollback(database.get()); }},
      {"DeleteRecord", [&] { cursorDeleteRecord(rows.get()); }}};
  for (auto& [what, operation] : operations)
    for (auto& fail : failures) {
      // The rows are selected anew for each deletion, as the current one is gone after the first.
      // It has to happen before the failure, since a successful SELECT would clear the error
      // itself.
      if (std::string(what) == "DeleteRecord") rows = Select("select id, name from t");
      fail();
      EXPECT_NE(Problem(), "") << what;
      operation();
      EXPECT_EQ(Problem(), "") << what;
    }

  // Closing clears an earlier error too. After it, statements, selections and commits tell that
  // there is no connection.
  failures[0]();
  databaseClose(database.get());
  EXPECT_EQ(Problem(), "");
  const std::string notConnected = "-1 The database isn't connected";
  EXPECT_EQ(Do("delete from t"), notConnected);
  EXPECT_FALSE(Select("select id from t"));
  EXPECT_EQ(Problem(), notConnected);
  databaseInsertRecord(database.get(), table.storage(), record.get());
  databaseCommit(database.get());
  EXPECT_EQ(Problem(), notConnected);
  // An object that was never connected answers a schema with nothing and without an error, but a
  // statement still reports the missing connection.
  database = Object::Adopt(CreateInstance(DatabaseClass()));
  EXPECT_FALSE(databaseTableSchema(database.get()));
  EXPECT_EQ(Problem(), "") << "it is new";
  EXPECT_EQ(Do("commit"), notConnected);
}

// The rows are changed one by one. (1, 1) becomes (5, 1), then (2, 1) would become (5, 1) as well
// and fails. The first change stays, and (3, 2) isn't tried, though (5, 2) would be free.
TEST_F(FileDatabases, StopAnUpdateAtTheFirstRowThatFails) {
  EXPECT_EQ(Do("create table t (a integer, b integer, primary key (a, b))"), "");
  for (const char* row : {"1, 1", "2, 1", "3, 2"})
    EXPECT_EQ(Do((std::string("insert into t (a, b) values (") + row + ")").c_str()), "");
  EXPECT_EQ(Do("update t set a = 5"), "2005 Insert failed: primary key violation");
  EXPECT_EQ(Show(Select("select a, b from t")), "2,1 3,2 5,1 ");
}

// A rollback takes back statements since the last commit, tables included, whereas closing the
// database keeps what is still open.
TEST_F(FileDatabases, KeepWhatWasCommittedOrOpenWhenClosed) {
  EXPECT_FALSE(Open()) << "it is open";
  EXPECT_FALSE(Make()) << "it is open";
  databaseRollback(database.get());  // the system's own tables stay
  Fill();
  databaseCommit(database.get());
  EXPECT_EQ(Do("delete from t"), "");
  EXPECT_EQ(Do("create table gone (id integer)"), "");
  databaseRollback(database.get());
  EXPECT_EQ(Show(Select("select id from t")), "1 2 3 ");
  // Creating the table again succeeds because the rollback removed it. This time it isn't
  // committed, and it must still be there after closing and opening.
  EXPECT_EQ(Do("create table gone (id integer)"), "");
  Object rows = Select("select id from t");
  databaseClose(database.get());
  // Closing twice and moving a cursor whose connection is gone must do no harm; the recordset
  // outlives the database's connection here.
  databaseClose(database.get());
  cursorMoveNext(rows.get());
  database = Open();
  EXPECT_EQ(Show(Object::Adopt(databaseTableSchema(database.get()))), "gone t ");
}

// A join that runs into a block it can't read must report that, and not pass off the rows it found
// as the whole answer. The long notes spread the rows of b over several blocks, so that damage to
// one leaves others readable.
TEST_F(FileDatabases, TellThatAJoinFoundADamagedBlock) {
  EXPECT_EQ(Do("create table a (id integer, primary key (id))"), "");
  EXPECT_EQ(Do("create table b (id integer, note varchar, primary key (id))"), "");
  const std::string note(3000, 'n');
  for (int id = 10; id < 20; ++id) {
    EXPECT_EQ(Do(("insert into a (id) values (" + std::to_string(id) + ")").c_str()), "");
    EXPECT_EQ(Do(("insert into b (id, note) values (" + std::to_string(id) + ", '" + note + "')").c_str()), "");
  }
  // Closing writes everything out, so that the bytes read next are complete and nothing in memory
  // covers up the damage.
  database = {};
  std::string bytes = folder.Read("base");
  const size_t row = bytes.find(std::string("\0\3\0\0\0\x0E", 6) + "\1");  // the id 14 of b, before its note
  ASSERT_NE(row, bytes.npos);
  // Blocks are counted here from byte 64 on. For a row at 20000 this is (20000 - 64) / 8192 = 2,
  // so byte 2 * 8192 + 64 = 16448, the first of that block, is cleared.
  bytes[(row - 64) / 8192 * 8192 + 64] = 0;
  folder.Write("base", bytes);
  database = Open();
  ASSERT_TRUE(database);
  std::string found = Show(Select("select a.id from a, b where b.id = a.id"));
  // All ten ids would take 30 characters, "10 " to "19 ", so a shorter text means that at least
  // one is missing.
  EXPECT_LT(found.size(), 30u);
  EXPECT_EQ(Problem(), "-36 Unable to read or write the database file");
  // The table a is undamaged, so reading it works and clears the error.
  EXPECT_EQ(Show(Select("select id from a where id = 11")), "11 ");
  EXPECT_EQ(Problem(), "");
}

// If a long text can't be read, an UPDATE that copies it must fail and not store an empty text in
// its place.
TEST_F(FileDatabases, CopyNoTextsThatCanNotBeRead) {
  EXPECT_EQ(Do("create table t (id integer, note long varchar, old long varchar, primary key (id))"), "");
  // Each id is the code of the letter that fills its note, so the row 70 has the note of 3000
  // times F.
  for (char id = 'A'; id < 'K'; ++id)
    EXPECT_EQ(
        Do(("insert into t (id, note, old) values (" + std::to_string(id) + ", '" + std::string(3000, id) + "', 'old')")
               .c_str()),
        "");
  database = {};
  std::string bytes = folder.Read("base");
  // Eight F in a row occur in the note of row 70 alone. The position is rounded down to a multiple
  // of 8192, and that whole stretch is overwritten with zeros.
  const size_t damaged = bytes.find("FFFFFFFF") / 8192 * 8192;
  bytes.replace(damaged, 8192, 8192, '\0');
  folder.Write("base", bytes);
  database = Open();
  ASSERT_TRUE(database);
  const std::string problem = "-36 Unable to read or write the database file";
  EXPECT_EQ(Do("update t set old = note"), problem);
  // A selection still gives the row, with an empty field for the note, and the error tells that
  // the text is not really empty.
  EXPECT_EQ(Show(Select("select note from t where id = 70")), " ");
  EXPECT_EQ(Problem(), problem);
}

// Schemas come as recordsets like others, but they can't be changed through these. Deleting,
// editing and updating each report the same error, and afterwards the table and its rows must
// still be there.
TEST_F(FileDatabases, KeepTheirSchemas) {
  Fill();
  const std::string mismatch = "208 Mismatched update fields";
  for (bool ofTables : {true, false}) {
    auto rows = Object::Adopt(ofTables ? databaseTableSchema(database.get())
                                       : databaseFieldSchema(database.get(), string("t").storage()));
    auto field = Object::Adopt(cursorGetFieldByIndex(rows.get(), 1));
    cursorDeleteRecord(rows.get());
    EXPECT_EQ(Problem(), mismatch);
    cursorEdit(rows.get());
    EXPECT_EQ(Problem(), mismatch);
    databaseCursorFieldSetString(field.get(), string("x").storage());
    cursorUpdate(rows.get());
    EXPECT_EQ(Problem(), mismatch);
  }
  EXPECT_EQ(Show(Object::Adopt(databaseTableSchema(database.get()))), "t ");
  EXPECT_EQ(Show(Select("select id from t")), "1 2 3 ");
}

// A file without permission to write can be opened and read. Changes report an error, but a commit
// works, as there is nothing to write.
TEST_F(FileDatabases, TellWhatCanNotBeWritten) {
  Fill();
  database = {};
  // The folder must let other users in, because the child process gives up its rights and has to
  // reach the file under another user.
  chmod(folder.path().c_str(), 0755);
  chmod(path.c_str(), 0444);
  // The user is changed in a child process, since the test couldn't get its rights back
  // afterwards.
  InChild([&] {
    if (geteuid() == 0 && setuid(65534) != 0) abort();  // root may write everything
    database = Open();
    EXPECT_EQ(Show(Select("select id from t")), "1 2 3 ");
    EXPECT_EQ(Do("insert into t (id) values (4)"), "-45 Unable to read or write the database file");
    EXPECT_EQ(Do("delete from t"), "-45 Unable to read or write the database file");
    EXPECT_EQ(Do("commit"), "");
  });
}

// A database whose commit was cut short needs its undo file to get its old rows back. Copying,
// renaming, moving and deleting it by folder items must therefore treat the undo file as part of
// it.
TEST_F(FileDatabases, TakeAlongWhatTheyNeedAfterAKill) {
  const std::string insert = "insert into t (name) values ('" + std::string(7000, 'x') + "')";
  EXPECT_EQ(Do("create table t (name varchar)"), "");
  for (int i = 0; i < 10; ++i) EXPECT_EQ(Do(insert.c_str()), "");
  // Closing commits the first ten rows. These are the old rows that have to come back later.
  database = {};
  auto kill = [&] {
    auto work = [&] {
      database = Open();
      for (int i = 0; i < 10; ++i) Do(insert.c_str());
      // Twenty rows of 7000 characters need at least 140,000 bytes, so the commit can't finish
      // below this limit.
      Limit room(RLIMIT_FSIZE, 80'000);
      // The status is 0 if the commit failed, as it should. _exit runs no destructors, so nothing
      // is closed or put right on the way out.
      _exit(Do("commit").empty());
    };
    EXPECT_EQ(InChild(work).status, 0);
    ASSERT_TRUE(folder.Read("base")[15]);
  };
  auto expectOldRows = [&](const std::string& at) {
    path = at;
    database = Open();
    ASSERT_TRUE(database) << at;
    // Ten rows, each with 7000 characters and a blank, make 70,010; with any of the child's rows
    // there would be more.
    EXPECT_EQ(Show(Select("select name from t")).size(), 70'010u) << at;
    database = {};
    // Open reads `path`, so it is changed for the check and has to be set back for what follows.
    path = folder / "base";
  };
  kill();
  const std::string foreign = "\xFE\xED\xDB\xDB" + std::string(100, 'x');  // of another database
  // This has the name that the undo file of the copy would get first. The copy must find another
  // name and leave this file as it is.
  folder.Write(".copy-undo", foreign);
  std::filesystem::create_directory(folder / "shelf");
  Object item = Item(path);
  // The item is copied, renamed and moved in turn without being opened in between, so each step
  // has to carry the undo file along.
  FolderItemCopyFileTo(item.get(), Item(folder / "copy").get());
  EXPECT_EQ(FolderItemGetLastError(item.get(), 0), 0);
  fileNameSetter(item.get(), 0, string("renamed").storage());
  EXPECT_EQ(FolderItemGetLastError(item.get(), 0), 0);
  FolderItemMoveFileTo(item.get(), Item(folder / "shelf").get());
  EXPECT_EQ(FolderItemGetLastError(item.get(), 0), 0);
  EXPECT_EQ(folder.Count(), 4) << "the copy and its undo file, the foreign one, and the folder";
  expectOldRows(folder / "copy");
  EXPECT_EQ(folder.Read(".copy-undo"), foreign);
  expectOldRows(folder / "shelf/renamed");

  // The copy was opened in between and has its old rows back, so it no longer depends on an undo
  // file and can be renamed alone.
  std::filesystem::rename(folder / "copy", path);
  kill();
  // Deleting the item must remove its undo file as well, or the count at the end wouldn't be 0.
  FolderItemDelete(Item(path).get());
  std::filesystem::remove(folder / ".copy-undo");
  FolderItemDelete(Item(folder / "shelf/renamed").get());
  FolderItemDelete(Item(folder / "shelf").get());
  EXPECT_EQ(folder.Count(), 0);
}

// A failed opening returns nothing and leaves its reason in the folder item: the file is open
// already, doesn't exist, or is no database.
TEST_F(FileDatabases, TellWhyTheyCanNotBeOpened) {
  folder.Write("letter", "Dear reader,");
  const struct {
    const char* name;
    int32_t error;
  } cases[] = {{"base", kFileInUseError}, {"nothing", kFileNotFoundError}, {"letter", kNotEnoughMemoryError}};
  for (auto& c : cases) {
    const Object item = Item(folder / c.name);
    EXPECT_FALSE(openKOVADatabase(item.get())) << c.name;
    EXPECT_EQ(FolderItemGetLastError(item.get(), 0), c.error) << c.name;
  }
  database = Object();
  const Object item = Item(path);
  // An error set beforehand shows that a successful opening clears it.
  FolderItemSetLastError(item.get(), 0, kFileInUseError);
  EXPECT_TRUE(Object::Adopt(openKOVADatabase(item.get())));
  EXPECT_EQ(FolderItemGetLastError(item.get(), 0), 0);
}

// An object of the class gets its file as a property and connects by a method. If it connects to
// another file, the old one is closed, but a failed attempt leaves the old connection in use.
TEST_F(FileDatabases, ConnectAsObjects) {
  Fill();
  database = {};
  auto make = [] { return Object::Adopt(CreateInstance(KOVADatabaseClass())); };
  database = make();
  EXPECT_FALSE(KOVADatabaseConnect(database.get()));
  EXPECT_EQ(Problem(), "1 A Database file was not specified");
  KOVADatabaseFolderItemSetter(database.get(), 0, Item(path).get());
  ASSERT_TRUE(KOVADatabaseConnect(database.get()));
  EXPECT_FALSE(KOVADatabaseConnect(database.get())) << "the file is open, and stays";
  Object rows = Select("select id from t");
  EXPECT_EQ(Show(rows), "1 2 3 ");
  // These rows and the schema belong to the first connection and are kept across the change, to
  // see that using them afterwards does no harm.
  rows = Select("select id from t");
  auto schema = Object::Adopt(databaseTableSchema(database.get()));
  KOVADatabaseFolderItemSetter(database.get(), 0, Item(folder / "other").get());
  ASSERT_TRUE(KOVADatabaseCreateDatabaseFile(database.get()));
  cursorMoveNext(rows.get());
  EXPECT_EQ(cursorFieldCount(schema.get(), 0), 0) << "it is closed with its connection";
  EXPECT_EQ(Do("create table u (id integer)"), "");
  EXPECT_TRUE(Open()) << "the first one is closed";
}

// Creating a database would replace an existing file, which a lock has to prevent, both by the
// function and by the method of the class. The old content must still be there.
TEST_F(FileDatabases, ReplaceNoLockedFile) {
  const std::string locked = folder.Write("locked", "old");
  const Object item = Item(locked);
  fileLockedSetter(item.get(), 0, true);
  EXPECT_FALSE(Object::Adopt(newKOVADatabase(item.get())));
  EXPECT_EQ(FolderItemGetLastError(item.get(), 0), kAccessDeniedError);
  // The error is cleared first, so that the one found below must come from the second attempt.
  FolderItemSetLastError(item.get(), 0, 0);
  database = Object::Adopt(CreateInstance(KOVADatabaseClass()));
  KOVADatabaseFolderItemSetter(database.get(), 0, item.get());
  EXPECT_FALSE(KOVADatabaseCreateDatabaseFile(database.get()));
  EXPECT_EQ(FolderItemGetLastError(item.get(), 0), kAccessDeniedError);
  EXPECT_EQ(folder.Read("locked"), "old");

  // An item within a virtual volume has no path of the system's own, so it is refused before any
  // file is touched.
  const Object packed = InVolume(folder, item);  // which has no place for databases
  EXPECT_FALSE(Object::Adopt(newKOVADatabase(packed.get())));
  EXPECT_EQ(FolderItemGetLastError(packed.get(), 0), kAccessDeniedError);
}

// When the file of the old connection can't be written while it is closed, the object still gets
// the new connection, but its error tells that something was lost.
TEST_F(FileDatabases, TellWhatWasLostWithTheLastConnection) {
  Fill();
  database = {};
  // The second file is made in advance, because the child can't write any file once its limit is
  // set.
  Object other = Object::Adopt(newKOVADatabase(Item(folder / "other").get()));
  other = {};
  // The limit stays in force for the process that sets it, so a child has to bear it.
  InChild([&] {
    database = Object::Adopt(CreateInstance(KOVADatabaseClass()));
    KOVADatabaseFolderItemSetter(database.get(), 0, Item(path).get());
    ASSERT_TRUE(KOVADatabaseConnect(database.get()));
    EXPECT_EQ(Do("insert into t (id) values (4)"), "");
    // Writing beyond the limit would end the process by this signal. If the signal is ignored, the
    // write fails with an error that can be reported.
    signal(SIGXFSZ, SIG_IGN);
    rlimit none = {0, 0};
    setrlimit(RLIMIT_FSIZE, &none);
    KOVADatabaseFolderItemSetter(database.get(), 0, Item(folder / "other").get());
    EXPECT_TRUE(KOVADatabaseConnect(database.get()));
    EXPECT_NE(Problem(), "");
    // The other database has no table t, so the failing SELECT proves that the object is connected
    // to the new file.
    EXPECT_FALSE(Select("select id from t")) << "it is the other one";
  });
}

// Tests the stored forms of a connection: texts after a 'Z', and an FSSpec.
TEST_F(FileDatabases, ConnectByStoredData) {
  Fill();
  database = {};
  auto connect = [](const std::string& data) {
    // The object is released at once, which closes the file again. Otherwise the next attempt
    // would find it in use.
    return bool(Object::Adopt(connectDatabase("KovaDB", data.data(), static_cast<int32_t>(data.size()))));
  };
  std::string colonPath(ColonPathOf(path).Bytes());
  FSSpec specification = SpecificationOf(path);
  std::string bytes(reinterpret_cast<char*>(&specification), sizeof specification);
  EXPECT_TRUE(connect("Z" + colonPath + "\1\1"));
  // No item has the name `nobody`, so the path has to be used.
  EXPECT_TRUE(connect("Z" + colonPath + "\1nobody\1"));
  EXPECT_TRUE(connect(bytes));
  // These must fail without a connection: no data, texts that are missing, empty or name no file,
  // an FSSpec that is two bytes short, and one of the right size that this process hasn't made.
  for (const std::string& wrong : {std::string(), std::string("Z"), std::string("Z\1\1"), std::string("Znobody\1\1"),
                                   bytes.substr(2), std::string(sizeof(FSSpec), '\xFF')})
    EXPECT_FALSE(connect(wrong));
}
}  // namespace qz::database
