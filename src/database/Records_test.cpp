#include "database/Records.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <random>

#include "files/FolderItem.h"
#include "qzruntime/database/KOVADatabase.h"
#include "support/OtherUser.h"
#include "support/TestFolder.h"

namespace qz::database {
namespace {
struct RecordsOfAFile : testing::Test {
  void Do(const std::string& statement) {
    databaseSQLExecute(database.get(), string(statement.c_str()).storage());
    EXPECT_EQ(databaseErrorCodeGetter(database.get(), 0), 0) << statement;
  }
  void SetUp() override {
    Do("create table t (id integer not null, name varchar, primary key (id))");
    Do("create table one (number integer)");
    Do("insert into one (number) values (1)");
    for (int i = 0; i < 20; ++i) Do("insert into t (id, name) values (" + std::to_string(i) + ", 'a')");
  }
  std::string Id(Records& records) { return std::string(TextIn(*records.Set(), 0).Bytes()); }

  TestFolder folder;
  Object database = Object::Adopt(newKOVADatabase(Object::Adopt(NewFolderItem(folder / "base")).get()));
};

TEST_F(RecordsOfAFile, AreReachedFromEverywhere) {
  for (const char* query : {"select id from t", "select id from t order by id", "select id from t, one"}) {
    Records records;
    records.Run(database.get(), query);
    EXPECT_EQ(records.Count(), 20) << query;
    std::mt19937 numbers(1);
    int row = 0;
    for (int step = 0; step < 200; ++step) {
      EXPECT_EQ(Id(records), std::to_string(row)) << query;
      EXPECT_EQ(records.Row(), row);
      const int places[] = {0, row - 1, row + 1, 19, static_cast<int>(numbers() % 20)};
      row = std::clamp(places[numbers() % 5], 0, 19);
      records.GoTo(row);
      if (numbers() % 8 == 0) cursorMoveNext(records.RecordSetObject());  // a program has its own way with it
      if (numbers() % 16 == 0) CursorMoveFirst(records.RecordSetObject());
      if (numbers() % 16 == 0)
        while (!cursorEOFGetter(records.RecordSetObject(), 0)) cursorMoveNext(records.RecordSetObject());
      records.Edit();
    }
    records.GoTo(1000);
    EXPECT_EQ(Id(records), "19") << query;
  }
}

// Rows get other keys and go, by this one and by others.
TEST_F(RecordsOfAFile, AreFoundWhereTheyAreNow) {
  Records records;
  records.Run(database.get(), "select id, name from t");
  records.GoTo(4);
  ASSERT_TRUE(records.Edit());
  Change(*records.Set(), 0, "100");
  EXPECT_TRUE(records.Update());
  records.GoTo(5);
  records.GoTo(4);
  EXPECT_EQ(Id(records), "100");
  Do("update t set id = 101 where id = 3");
  records.GoTo(3);
  EXPECT_EQ(Id(records), "101");
  databaseRollback(database.get());
  SetUp();
  records.Run(database.get(), "select id, name from t");

  records.GoTo(5);
  EXPECT_TRUE(records.Delete());
  EXPECT_EQ(Id(records), "6");
  EXPECT_EQ(records.Count(), 19);
  Do("delete from t where id = 7");
  records.GoTo(6);
  EXPECT_EQ(Id(records), "8");
  records.GoTo(records.Count() - 1);
  EXPECT_EQ(Id(records), "19");
  EXPECT_EQ(records.Count(), 18) << "one was deleted by others";
  EXPECT_TRUE(records.Delete());
  EXPECT_EQ(Id(records), "18");
  Do("delete from t where id >= 0");
  records.GoTo(3);
  EXPECT_EQ(records.Count(), 0);
  EXPECT_FALSE(records.Delete());
}

TEST_F(RecordsOfAFile, TakeAnEmptyTextAsNullOrZero) {
  Do("create table stock (pieces integer not null)");
  Do("insert into stock (pieces) values (7)");
  for (auto [query, text] : {std::pair("select number from one", ""), {"select pieces from stock", "0"}}) {
    auto select = [&] { return Object::Adopt(databaseSQLSelect(database.get(), string(query).storage())); };
    const Object rows = select(), field = Object::Adopt(cursorGetFieldByIndex(rows.get(), 1));
    cursorEdit(rows.get());
    cursorFieldStringValueSetter(field.get(), 0, nullptr);
    cursorUpdate(rows.get());
    EXPECT_EQ(databaseErrorCodeGetter(database.get(), 0), 0) << query;
    EXPECT_EQ(TextIn(*Instance<RecordSet>(select().get()), 0).Bytes(), text);
  }
}

TEST_F(RecordsOfAFile, TellWhatCanBeWritten) {
  struct {
    const char* query;
    bool canWrite;
  } cases[] = {{"select id from t", true},        {"select id from t order by id", false},
               {"select id from t, one", true},   {"select number from one, t", false},  // it has no key
               {"select count(*) from t", false}, {"select id from t where id > 100", false}};
  for (auto& c : cases) {
    Records records;
    records.Run(database.get(), c.query);
    EXPECT_EQ(CanWrite(*records.Set(), 0), c.canWrite) << c.query;
    records.Edit();
    if (records.Count()) {
      Change(*records.Set(), 0, "50");
      EXPECT_EQ(records.Update(), c.canWrite) << c.query;
    }
    databaseRollback(database.get());
    SetUp();
  }
}

TEST_F(RecordsOfAFile, CannotBeWrittenWhereTheFileIsReadOnly) {
  databaseCommit(database.get());
  databaseClose(database.get());
  chmod((folder / "base").c_str(), 0444);
  chmod(folder.path().c_str(), 0755);
  const uid_t user = geteuid();
  ASSERT_EQ(seteuid(CanPlayUsers() ? kUser : user), 0);  // root may write everything
  {
    const Object opened = Object::Adopt(openKOVADatabase(Object::Adopt(NewFolderItem(folder / "base")).get()));
    Records records;
    records.Run(opened.get(), "select id from t");
    EXPECT_EQ(records.Count(), 20);
    EXPECT_FALSE(CanWrite(*records.Set(), 0));
  }
  ASSERT_EQ(seteuid(user), 0);
}

TEST_F(RecordsOfAFile, EndWithTheirDatabase) {
  Records records;
  records.Run(database.get(), "select id from t");
  databaseClose(database.get());
  EXPECT_FALSE(records.IsOpen());
  records.GoTo(3);
  EXPECT_FALSE(records.Edit());
  EXPECT_FALSE(records.Delete());
  records.Run(database.get(), "select id from t");
  EXPECT_FALSE(records.IsOpen());
  EXPECT_EQ(databaseErrorCodeGetter(database.get(), 0), kDBNotConnected);
}
}  // namespace
}  // namespace qz::database
