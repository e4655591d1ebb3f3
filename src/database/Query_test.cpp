// Rows that change while somebody walks over them, and joins, over databases in files.
#include "database/Query.h"

#include <gtest/gtest.h>

#include <sstream>

#include "database/DatabaseRecord.h"
#include "files/FolderItem.h"
#include "qzruntime/database/KOVADatabase.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "support/TestFolder.h"

namespace qz::database {
namespace {
std::string TextAt(const Object& rows, int32_t index) {
  auto field = Object::Adopt(cursorGetFieldByIndex(rows.get(), index));
  return string::Adopt(cursorFieldStringValueGetter(field.get(), 0)).CString();
}
void Set(const Object& rows, int32_t index, const std::string& value) {
  auto field = Object::Adopt(cursorGetFieldByIndex(rows.get(), index));
  cursorFieldStringValueSetter(field.get(), 0, string(value, kUTF8).storage());
}

struct Walks : testing::Test {
  TestFolder folder;
  Object item = Object::Adopt(NewFolderItem(folder / "base"));
  Object database = Object::Adopt(newKOVADatabase(item.get()));

  std::string Problem() {
    int32_t code = databaseErrorCodeGetter(database.get(), 0);
    return code ? std::to_string(code) + " " + string::Adopt(databaseErrorStringGetter(database.get(), 0)).CString()
                : "";
  }
  std::string Do(const std::string& statement) {
    databaseSQLExecute(database.get(), string(statement, kUTF8).storage());
    return Problem();
  }
  Object Select(const std::string& statement) {
    return Object::Adopt(databaseSQLSelect(database.get(), string(statement, kUTF8).storage()));
  }
  std::string Show(const std::string& statement) {
    Object rows = Select(statement);
    if (!rows) return Problem();
    std::string text;
    for (; !cursorEOFGetter(rows.get(), 0); cursorMoveNext(rows.get()))
      for (int32_t i = 1; i <= cursorFieldCount(rows.get(), 0); ++i)
        text += TextAt(rows, i) + (i < cursorFieldCount(rows.get(), 0) ? "," : " ");
    return text;
  }
  void Make(const std::string& table, const std::string& columns, std::initializer_list<const char*> rows) {
    EXPECT_EQ(Do("create table " + table + " (" + columns + ")"), "");
    std::string names;
    std::istringstream definitions(columns);
    for (std::string each; std::getline(definitions >> std::ws, each, ',') && !each.starts_with("primary");)
      names += (names.empty() ? "" : ", ") + each.substr(0, each[0] == '[' ? each.find(']') + 1 : each.find(' '));
    for (const char* row : rows) EXPECT_EQ(Do("insert into " + table + " (" + names + ") values (" + row + ")"), "");
  }
};
}  // namespace

TEST_F(Walks, MeetEachRowOnceWhateverBecomesOfIt) {
  auto text = [](int number) { return std::to_string(number); };
  struct {
    const char* name;
    std::function<void(const Object& rows, int id)> change;
    const char* after;
  } const cases[] = {
      {"UPDATE", [&](auto&, int id) { EXPECT_EQ(Do("update t set v = 'longer' where id = " + text(id)), ""); },
       "1,longer 2,longer 3,longer 4,longer 5,longer "},
      {"Update",
       [&](auto& rows, int) {
         cursorEdit(rows.get());
         Set(rows, 2, "new");
         cursorUpdate(rows.get());
       },
       "1,new 2,new 3,new 4,new 5,new "},
      {"a higher key",
       [&](auto&, int id) { EXPECT_EQ(Do("update t set id = " + text(id + 7) + " where id = " + text(id)), ""); },
       "8,a 9,a 10,a 11,a 12,a "},
      {"a lower key",
       [&](auto&, int id) { EXPECT_EQ(Do("update t set id = " + text(-id) + " where id = " + text(id)), ""); },
       "-5,a -4,a -3,a -2,a -1,a "},
      {"a higher key by Update",
       [&](auto& rows, int id) {
         cursorEdit(rows.get());
         Set(rows, 1, text(id + 7));
         cursorUpdate(rows.get());
       },
       "8,a 9,a 10,a 11,a 12,a "},
      {"the next row's key",
       [&](auto&, int id) { EXPECT_EQ(Do("update t set id = " + text(-id - 1) + " where id = " + text(id + 1)), ""); },
       "-5,a -4,a -3,a -2,a 1,a "},
      {"DELETE", [&](auto&, int id) { EXPECT_EQ(Do("delete from t where id = " + text(id)), ""); }, ""},
      {"DeleteRecord", [](auto& rows, int) { cursorDeleteRecord(rows.get()); }, ""},
      {"INSERT", [&](auto&, int id) { EXPECT_EQ(Do("insert into t (id, v) values (" + text(id + 5) + ", 'b')"), ""); },
       "1,a 2,a 3,a 4,a 5,a 6,b 7,b 8,b 9,b 10,b "},
  };
  for (const char* key : {"", ", primary key (id)"}) {
    for (auto& each : cases) {
      std::string name = std::string(each.name) + key;
      EXPECT_EQ(Do("rollback"), "");
      Make("t", std::string("id integer, v varchar") + key, {"1, 'a'", "2, 'a'", "3, 'a'", "4, 'a'", "5, 'a'"});
      Object rows = Select("select id, v from t");
      std::string met;
      for (int count = 0; count < 20 && !cursorEOFGetter(rows.get(), 0); ++count) {
        int id = std::stoi(TextAt(rows, 1));
        met += text(std::abs(id));
        each.change(rows, std::abs(id));
        EXPECT_EQ(Problem(), "") << name;
        cursorMoveNext(rows.get());
      }
      std::sort(met.begin(), met.end());
      EXPECT_EQ(met, "12345") << name;
      EXPECT_EQ(Show("select id, v from t order by id"), each.after) << name;
    }
  }
}

TEST_F(Walks, ChangeOnlyWhatTheyHaveRead) {
  auto update = [](const Object& rows, const char* value) {
    cursorEdit(rows.get());
    Set(rows, 2, value);
    cursorUpdate(rows.get());
  };
  for (const char* key : {"", ", primary key (id)"}) {
    EXPECT_EQ(Do("rollback"), "");
    Make("t", std::string("id integer, v varchar, w varchar") + key, {"1, 'a', 'b'", "2, 'a', 'b'"});
    Object one = Select("select id, v from t"), other = Select("select id, v from t");
    EXPECT_EQ(Do("update t set w = 'b'"), "") << "which is what it was";
    update(one, "one");
    EXPECT_EQ(Problem(), "") << key;
    update(other, "other");
    EXPECT_EQ(Problem(), "208 Mismatched update fields") << key;
    cursorDeleteRecord(other.get());
    EXPECT_EQ(Problem(), "208 Mismatched update fields") << key;
    update(one, "two");
    EXPECT_EQ(Problem(), "") << key;
    cursorMoveNext(other.get());
    EXPECT_EQ(Do("update t set w = 'c' where id = 2"), "");
    update(other, "other");
    EXPECT_EQ(Problem(), "208 Mismatched update fields") << key;
    EXPECT_EQ(Show("select id, v, w from t"), "1,two,b 2,a,c ");

    // A column that they don't know yet keeps its values.
    one = Select("select id, v from t");
    EXPECT_EQ(Do("alter table t add column later varchar"), "");
    EXPECT_EQ(Do("update t set later = 'kept' where id = 2"), "");
    update(one, "old");
    EXPECT_EQ(Problem(), "");
    cursorMoveNext(one.get());
    update(one, "old");
    EXPECT_EQ(Problem(), "");
    EXPECT_EQ(Show("select id, v, later from t"), "1,old, 2,old,kept ");
  }
}

TEST_F(Walks, FindTheSameRowsByAnyKey) {
  std::istringstream list(
      "a = 1; a = 1 and b = 2; a = 1 and b > 1; a > 1; a >= 1 and a < 3; a <= -1; a < 99999999999; a > 1.5; "
      "a > 1 and a < 1; a = 1 and a = 2; b = 2; a is null; a <> 1; a = 1 or b = 2; day = '2004-2-1'; "
      "day > '2004-1-31'; day < '2004-02-01'; day <> 'soon'; x = 0; x > 0; x = -2.5; name = 'b'; "
      "name > 'a' and name < 'c'; name = 'B'; a = 1 and day >= '2004-2-1'");
  std::vector<std::string> conditions;
  for (std::string each; std::getline(list, each, ';');) conditions.push_back(each);
  std::vector<std::string> without;
  for (const char* key : {"", "a, b", "b, a", "day, a, b", "x, a, b", "name, b, a"}) {
    EXPECT_EQ(Do("rollback"), "");
    Make("t",
         std::string("a integer, b smallint, day date, x double, name varchar") +
             (*key ? std::string(", primary key (") + key + ")" : ""),
         {"1, 1, '2004-1-31', 0, 'a'", "1, 2, '2004-2-1', -0.0, 'b'", "1, 3, '2003-12-1', -2.5, 'B'",
          "-1, 2, NULL, 7, 'b'", "2, -2, '2004-2-1', 0.5, 'c'", "-300, 300, '2004-10-1', 1000, NULL",
          "NULL, 2, '2004-2-1', NULL, 'ab'", "3, 1, '2004-2-2', -1, 'a'"});
    for (size_t i = 0; i < conditions.size(); ++i) {
      std::string found = Show("select a, b from t where " + conditions[i] + " order by a, b");
      if (!*key) without.push_back(found);
      EXPECT_EQ(found, without[i]) << key << ": " << conditions[i];
    }
  }
  EXPECT_EQ(without[2], "1,2 1,3 ");
  EXPECT_EQ(without[4], "1,1 1,2 1,3 2,-2 ");
}

TEST_F(Walks, JoinTablesByAnyColumn) {
  Make("o", "id integer, cust integer, price double, name varchar, day date, note long varchar, primary key (id)",
       {"1, 20, 0.5, 'b', '2004-1-2', 'x'", "2, 10, 0, 'a', NULL, NULL", "3, 20, 2, 'B', '2004-1-1', 'y'",
        "4, NULL, 2.5, NULL, '2004-1-1', 'x'"});
  Make("c", "nr integer, half double, name varchar, day date, note long varchar, [two words] smallint",
       {"20, 0.5, 'a', '2004-1-1', 'x', 2", "10, -0.0, 'B', '2004-1-2', 'y', 1", "20, 2, 'b', NULL, 'x', 20",
        "NULL, 3, 'a', '2004-1-1', NULL, 3"});
  struct {
    const char *condition, *found;  // o.id and the number of the row in c
  } const cases[] = {
      {"c.nr = o.cust", "1,2 1,20 2,1 3,2 3,20 "},
      {"o.cust = c.nr AND c.half > 1", "1,20 3,20 "},
      {"c.half = o.price", "1,2 2,1 3,20 "},
      {"c.name = o.name", "1,20 2,2 2,3 3,1 "},
      {"c.day = o.day", "1,1 3,2 3,3 4,2 4,3 "},
      {"c.note = o.note", "1,2 1,20 3,1 4,2 4,20 "},
      {"c.nr = o.cust AND c.name = o.name", "1,20 "},
      {"c.nr = o.cust AND c.nr = o.id", ""},
      {"c.nr = o.cust AND c.half < o.id", "1,2 2,1 3,2 3,20 "},
      {"c.[two words] = o.price", "3,2 "},
      {"c.half = o.id", "2,20 3,3 "},
      {"c.name = o.cust", ""},
      {"lower(o.name) = c.name", "1,20 2,2 2,3 3,20 "},
      {"c.nr = o.cust OR c.half = 3", "1,2 1,20 1,3 2,1 2,3 3,2 3,20 3,3 4,3 "},
  };
  for (auto& each : cases)
    EXPECT_EQ(Show(std::string("select o.id, [two words] from o, c where ") + each.condition), each.found)
        << each.condition;
  // By the key, and through a third table.
  EXPECT_EQ(Show("select c.name, o.id from c, o where o.id = c.[two words]"), "a,2 B,1 a,3 ");
  EXPECT_EQ(Show("select c.name, o.id from c, o where o.id = c.half"), "b,2 a,3 ");
  EXPECT_EQ(Show("select x.id, y.id, c.half from o x, c, o y where c.nr = x.cust and y.id = c.[two words]"),
            "1,2,0.5 2,1,0 3,2,0.5 ");
  // The rows that they find change meanwhile.
  Object rows = Select("select o.id, c.half from o, c where c.nr = o.cust");
  EXPECT_EQ(Do("update c set half = 7 where half = 2"), "");
  EXPECT_EQ(Do("insert into c (nr) values (20)"), "");
  std::string found;
  for (; !cursorEOFGetter(rows.get(), 0); cursorMoveNext(rows.get())) found += TextAt(rows, 1) + TextAt(rows, 2) + " ";
  EXPECT_EQ(found, "10.5 17 20 30.5 37 ");
}

TEST_F(Walks, WriteThroughAJoinByTheKey) {
  Make("t", "[first name] varchar, nr integer, v varchar, primary key ([first name], nr)",
       {"'O''Hara', 1, 'a'", "NULL, 2, 'b'"});
  Make("u", "nr integer, w varchar", {"1, 'a'", "2, 'b'"});
  auto change = [&](int32_t column) {
    for (Object rows = Select("select u.nr, v, w from u, t where t.nr = u.nr"); !cursorEOFGetter(rows.get(), 0);
         cursorMoveNext(rows.get())) {
      cursorEdit(rows.get());
      Set(rows, column, "new" + TextAt(rows, 1));
      cursorUpdate(rows.get());
    }
    return Problem();
  };
  EXPECT_EQ(change(2), "");
  EXPECT_EQ(Show("select v from t"), "new2 new1 ");
  EXPECT_EQ(change(3), "208 Mismatched update fields") << "no key tells the row";
  EXPECT_EQ(Show("select w from u"), "a b ");
}

TEST_F(Walks, WriteThroughAJoinOnlyWhatTheyHaveRead) {
  Make("t", "id integer, v varchar, primary key (id)", {"1, 'a'", "2, 'a'"});
  Make("u", "id integer, w varchar, primary key (id)", {"1, 'b'", "2, 'b'", "3, 'b'"});
  auto update = [&](const Object& rows, int32_t column, const char* value) {
    cursorEdit(rows.get());
    Set(rows, column, value);
    cursorUpdate(rows.get());
    return Problem();
  };
  const std::string mismatch = "208 Mismatched update fields";
  for (const char* condition : {"u.id = t.id", "u.id <= t.id"}) {  // by one cursor for all rows of t, and by many
    EXPECT_EQ(Do("update t set v = 'a'"), "");
    EXPECT_EQ(Do("update u set w = 'b'"), "");
    Object rows = Select(std::string("select t.id, v, w from t, u where ") + condition);
    EXPECT_EQ(update(rows, 2, "one"), "") << condition;
    EXPECT_EQ(update(rows, 3, "two"), "") << condition;
    EXPECT_EQ(Do("update u set w = 'other' where id = 1"), "");
    EXPECT_EQ(update(rows, 3, "three"), mismatch) << condition;
    EXPECT_EQ(update(rows, 2, "four"), "") << "that table's row is what it was";
    EXPECT_EQ(Do("delete from t where id = 1"), "");
    EXPECT_EQ(update(rows, 2, "five"), mismatch) << condition;
    EXPECT_EQ(Show("select w from u"), "other b b ") << condition;
    EXPECT_EQ(Do("insert into t (id, v) values (1, 'a')"), "");
  }
}

TEST_F(Walks, WriteThroughAJoinAllOrNothing) {
  Make("t", "id integer, v varchar, day date, x float, note long varchar, primary key (id)",
       {"1, 'a', '2004-1-31', 0.1, 'long'", "2, NULL, NULL, NULL, NULL", "3, 'c', '2004-2-1', -2.5, ''"});
  Make("u", "id integer, w varchar, primary key (id)", {"1, 'a'", "2, 'b'"});
  EXPECT_EQ(Do("commit"), "");
  EXPECT_EQ(Do("update t set v = 'changed' where id = 3"), "") << "which isn't committed yet";
  const std::string t = Show("select * from t"), u = Show("select * from u");
  const char* const rows = "select t.id, v, day, x, note, u.id, w from t, u where t.id = ";
  struct {
    std::string statement;
    int32_t column;
    const char *value, *problem;
  } const cases[] = {
      {std::string(rows) + "1", 6, "2", "2005 Insert failed: primary key violation"},
      {std::string(rows) + "2", 6, "2", "2005 Insert failed: primary key violation"},
      {std::string(rows) + "3", 6, "2", "2005 Insert failed: primary key violation"},
      {"select y.id, y.v, y.day, y.x, y.note, z.id from t y, t z where y.id = 3 and z.id = 2", 6, "9",
       "2005 Insert failed: primary key violation"},  // the same one for both rows
      {"select y.id, y.v, y.day, y.x, y.note, z.v from t y, t z where y.id = 1 and z.id = 1", 6, "other",
       "208 Mismatched update fields"},  // the same row
  };
  for (auto& each : cases) {
    Object joined = Select(each.statement);
    cursorEdit(joined.get());
    const char* const values[] = {"9", "new", "2005-1-1", "7", "another long text"};
    for (int32_t i = 0; i < 5; ++i) Set(joined, i + 1, values[i]);
    Set(joined, each.column, each.value);
    cursorUpdate(joined.get());
    EXPECT_EQ(Problem(), each.problem) << each.statement;
    EXPECT_EQ(Show("select * from t"), t) << each.statement;
    EXPECT_EQ(Show("select * from u"), u) << each.statement;
    cursorEdit(joined.get());
    Set(joined, 2, TextAt(joined, 2));
    cursorUpdate(joined.get());
    EXPECT_EQ(Problem(), "") << each.statement;
  }
  Object joined = Select(std::string(rows) + "3");
  cursorEdit(joined.get());
  Set(joined, 2, "both");
  Set(joined, 6, "7");
  cursorUpdate(joined.get());
  EXPECT_EQ(Problem(), "");
  EXPECT_EQ(Show("select v, u.id from t, u where t.id = 3"), "both,2 both,7 ");

  // Behind the last row there is none.
  for (const char* statement :
       {"select v from t", "select v, w from t, u", "select v, w from t, u where t.id = u.id"}) {
    joined = Select(statement);
    while (!cursorEOFGetter(joined.get(), 0)) cursorMoveNext(joined.get());
    cursorEdit(joined.get());
    Set(joined, 1, "nowhere");
    cursorUpdate(joined.get());
    EXPECT_EQ(Problem(), "208 Mismatched update fields") << statement;
  }
}

TEST_F(Walks, KnowColumnsByTheirNames) {
  Make("c", "id integer", {"0", "1"});
  Make("o", "m integer, z integer", {"0, 10", "1, 20"});
  databaseCommit(database.get());
  struct {
    const char *statement, *first;
  } const cases[] = {{"select z, m from o", "10 0"},
                     {"select o.z, c.id from c, o where c.id = o.m", "10 0"},
                     {"select o.z, c.id from c, o where o.m < c.id", "10 1"}};
  for (auto& each : cases) {
    Object rows = Select(each.statement);
    EXPECT_EQ(Do("alter table o add a integer"), "");
    EXPECT_EQ(Do("update o set a = 777"), "");
    CursorMoveFirst(rows.get());
    EXPECT_EQ(TextAt(rows, 1) + " " + TextAt(rows, 2), each.first) << each.statement;
    databaseRollback(database.get());
  }
  // One that has gone.
  for (const char* statement : {"select a from o", "select c.id from c, o where c.id = o.a",
                                "select c.id from c, o where o.a > c.id", "select m from o where a = 1"}) {
    EXPECT_EQ(Do("alter table o add a integer"), "");
    EXPECT_EQ(Do("update o set a = 1"), "");
    Object rows = Select(statement);
    EXPECT_FALSE(cursorEOFGetter(rows.get(), 0)) << statement;
    databaseRollback(database.get());
    CursorMoveFirst(rows.get());
    EXPECT_EQ(Problem().substr(0, 18), "206 Unknown column") << statement;
    cursorMoveNext(rows.get());
    EXPECT_TRUE(cursorEOFGetter(rows.get(), 0)) << statement;
  }
}

TEST_F(Walks, MeetNumbersInTexts) {
  Make("p", "no double, label varchar",
       {"100000, ''", "1000000, ''", "0.0001, ''", "0.00001, ''", "1500000, ''", "19.9, ''"});
  Make("q", "code varchar", {"'100000'", "'1000000'", "'0.0001'", "'0.00001'", "'1500000'", "'19.9'"});
  EXPECT_EQ(Do("update p set label = no"), "");
  const std::string all = Show("select code from q order by code");
  EXPECT_EQ(Show("select label from p order by label"), all);
  EXPECT_EQ(Show("select code from p, q where q.code = p.no order by code"), all);
  EXPECT_EQ(Show("select code from q, p where q.code = p.no order by code"), all);
}

TEST_F(Walks, BeginAnewAfterARefusedUpdate) {
  Make("t", "id integer, v varchar, note long varchar, primary key (id)", {"1, 'a', 'long'", "2, 'a', 'long'"});
  Object rows = Select("select id, v from t");
  cursorEdit(rows.get());
  Set(rows, 1, "2");
  cursorUpdate(rows.get());
  EXPECT_EQ(Problem(), "2005 Insert failed: primary key violation");
  EXPECT_EQ(TextAt(rows, 1), "2");
  cursorEdit(rows.get());
  EXPECT_EQ(TextAt(rows, 1), "1");
  EXPECT_EQ(Do("update t set note = note"), "") << "which changes nothing";
  Set(rows, 2, "b");
  cursorUpdate(rows.get());
  EXPECT_EQ(Problem(), "");
  EXPECT_EQ(Show("select id, v, note from t"), "1,b,long 2,a,long ");
}

TEST_F(Walks, SortNullsAndCountRows) {
  Make("t", "id integer, day date, note long varchar", {"1, '2004-1-1', 'x'", "2, NULL, 'y'", "3, '2003-1-1', NULL"});
  EXPECT_EQ(Show("select id from t order by day"), "2 3 1 ");
  EXPECT_EQ(Show("select count(*) from t where note is not null"), "2 ");
  EXPECT_EQ(Show("select count(*) from t, t x"), "9 ");
  EXPECT_EQ(Show("select x.* from t y"), "202 Invalid table x");
  EXPECT_EQ(Show("select y.* from t y where id = 1"), "2004-01-01,1,x ");

  Object rows = Select("select id from t");
  cursorClose(rows.get());
  auto copy = Object::Adopt(CreateInstance(ScrollableCursorClass()));
  scrollableCursorConstructor(copy.get(), rows.get());
  EXPECT_EQ(scrollableCursorGetCount(copy.get()), 0);
}
}  // namespace qz::database
