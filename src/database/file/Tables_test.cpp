#include "database/file/Tables.h"

#include <gtest/gtest.h>

#include "database/file/TableCursor.h"
#include "platform/ByteOrder.h"
#include "support/Limit.h"
#include "support/TestFolder.h"

namespace qz::database {
namespace {
using enum FieldType;

struct DatabaseTables : testing::Test {
  TestFolder folder;
  std::string path = folder / "base";
  int32_t error = 0;
  std::unique_ptr<Tables> tables = Tables::Create(path, error);

  void Reopen() {
    tables.reset();
    tables = Tables::Open(path, error);
    ASSERT_TRUE(tables) << error;
  }
  void SetInHeader(std::streamoff at, uint32_t number) {
    char bytes[4];
    StoreBig<uint32_t>(bytes, number);
    std::fstream(path, std::ios::in | std::ios::out | std::ios::binary).seekp(at).write(bytes, sizeof bytes);
  }
  std::string Error() { return std::to_string(tables->errorCode) + " " + tables->errorText.CString(); }

  // The values of a column, of rows that a condition lets pass: "7 Emma|9 -|".
  std::string Show(const char* table, Condition condition = {}) {
    TableCursor cursor(*tables, tables->Find(table), std::move(condition));
    std::string shown;
    while (cursor.Next()) shown += RowText(cursor) + "|";
    return shown;
  }
  std::string RowText(const TableCursor& cursor) {
    std::string shown;
    for (const Column& column : cursor.table().columns) {
      ValueBuffer buffer;
      Value value = tables->Read(FindField(cursor.row(), column.number).value(), buffer);
      if (!shown.empty()) shown += ' ';
      if (value.type == kDBNull)
        shown += '-';
      else if (IsInteger(value))
        shown += std::to_string(IntegerOf(value));
      else
        shown += value.data;
    }
    return shown;
  }
  void MakePeople() {
    ASSERT_TRUE(tables->CreateTable("People", {{0, kLong, false, "id"}, {0, kText, true, "name"}}, {0}));
    for (const char* id : {"30", "10", "20"}) ASSERT_TRUE(tables->Insert("people", {{"ID", id}, {"name", "x"}}));
  }
};
}  // namespace

TEST_F(DatabaseTables, KeepsWhatWasCommitted) {
  MakePeople();
  ASSERT_TRUE(tables->Commit());
  ASSERT_TRUE(tables->Insert("people", {{"id", "5"}}));
  ASSERT_TRUE(tables->CreateTable("Gone", {{0, kLong, false, "id"}}, {}));
  Reopen();
  EXPECT_EQ(Show("People"), "10 x|20 x|30 x|");
  ASSERT_TRUE(tables->CreateTable("Gone", {{0, kLong, false, "id"}}, {}));
  ASSERT_TRUE(tables->Insert("people", {{"id", "5"}}));
  ASSERT_TRUE(tables->Rollback());
  EXPECT_FALSE(tables->Find("Gone"));
  EXPECT_EQ(Show("People"), "10 x|20 x|30 x|");
}

TEST_F(DatabaseTables, RefusesWhatDoesNotFit) {
  MakePeople();
  ASSERT_TRUE(tables->CreateTable(
      "Things", {{0, kShort, true, "small"}, {0, kDate, true, "day"}, {0, kTime, true, "hour"}, {0, kText, true, "t"}},
      {}));
  std::string tooLong(kLongestRecord, 'x');
  string longText(tooLong, kASCII);
  struct {
    const char* table;
    std::vector<NamedValue> values;
    const char* error;
  } const cases[] = {
      {"nobody", {}, "2003 Unknown table nobody"},
      {"people", {{"name", "x"}}, "2003 NotNull column violation"},
      {"people", {{"id", "1"}, {"age", "2"}}, "2003 Unknown column age"},
      {"people", {{"id", "10"}}, "2005 Insert failed: primary key violation"},
      {"people", {{"id", "1"}, {"name", longText}}, "2006 Insert failed: data too long"},
      {"things", {{"small", "32768"}}, "2003 Number out of range"},
      {"things", {{"day", "2004/05/06"}}, "2003 Invalid date format"},
      {"things", {{"day", "6-5-2004"}}, "2003 Invalid date format"},
      {"things", {{"hour", "7"}}, "2003 Invalid time format"},
  };
  for (auto& each : cases) {
    EXPECT_FALSE(tables->Insert(each.table, each.values)) << each.error;
    EXPECT_EQ(Error(), each.error);
  }
  EXPECT_EQ(Show("People"), "10 x|20 x|30 x|");
  EXPECT_EQ(Show("Things"), "");

  EXPECT_FALSE(tables->CreateTable("PEOPLE", {}, {}));
  EXPECT_EQ(Error(), "2000 Unable to create PEOPLE because it already exists");
  EXPECT_FALSE(tables->CreateTable("New", {{0, static_cast<FieldType>(11), true, "money"}}, {}));
  EXPECT_EQ(Error(), "2002 Unable to create New because an unsupported column type was used");
  std::vector<Column> many(257, {0, kLong, true, ""});
  EXPECT_FALSE(tables->CreateTable("Wide", many, {}));
  EXPECT_EQ(Error(), "2001 Unable to create Wide due to an internal error");
  EXPECT_FALSE(tables->Find("Wide"));
}

TEST_F(DatabaseTables, ChangesRowsOnTheWay) {
  MakePeople();
  ASSERT_TRUE(tables->CreateTable("Notes", {{0, kText, true, "text"}}, {}));
  for (const char* text : {"a", "b", "c"}) ASSERT_TRUE(tables->Insert("notes", {{"text", text}}));

  // Behind the cursor, in front of it, and where it stands. Each row is met once.
  TableCursor cursor(*tables, tables->Find("people"), {});
  std::string met;
  while (cursor.Next()) {
    met += RowText(cursor) + "|";
    int32_t id = NumberIn(cursor.row(), 0);
    string moved(std::to_string(id == 10 ? 25 : id == 20 ? 5 : 30), kASCII);
    ASSERT_TRUE(cursor.Update({{0, moved}})) << Error();
    ASSERT_TRUE(cursor.Update({{1, "twice"}})) << Error();
    EXPECT_EQ(NumberIn(cursor.row(), 0), uint32_t(std::stoi(moved.CString())));
  }
  EXPECT_EQ(met, "10 x|20 x|30 x|");
  EXPECT_EQ(Show("People"), "5 twice|25 twice|30 twice|");

  TableCursor notes(*tables, tables->Find("notes"), {});
  ASSERT_TRUE(notes.Next());
  ASSERT_TRUE(notes.Update({{0, "A"}}) && notes.Delete());
  EXPECT_FALSE(notes.Update({{0, "again"}})) << "it is gone";
  EXPECT_EQ(Error(), "208 Mismatched update fields");
  for (const char* text : {"b", "c"}) {
    ASSERT_TRUE(notes.Next());
    EXPECT_EQ(RowText(notes), text);
    ASSERT_TRUE(notes.Update({{0, "", true}}));
  }
  EXPECT_FALSE(notes.Next());
  EXPECT_EQ(Show("Notes"), "-|-|");

  TableCursor refused(*tables, tables->Find("people"), {});
  ASSERT_TRUE(refused.Next());
  EXPECT_FALSE(refused.Update({{0, "25"}}));
  EXPECT_EQ(Error(), "2005 Insert failed: primary key violation");
  EXPECT_FALSE(refused.Update({{0, "", true}}));
  EXPECT_EQ(Error(), "2003 NotNull column violation");
  EXPECT_EQ(Show("People"), "5 twice|25 twice|30 twice|");
}

TEST_F(DatabaseTables, CursorsOutliveTheirRowsTablesAndDatabase) {
  MakePeople();
  ASSERT_TRUE(tables->Commit());
  ASSERT_TRUE(tables->CreateTable("Gone", {{0, kLong, false, "id"}}, {}));
  for (const char* id : {"1", "2"}) ASSERT_TRUE(tables->Insert("gone", {{"id", id}}));
  TableCursor people(*tables, tables->Find("people"), {}), gone(*tables, tables->Find("gone"), {}),
      late(*tables, tables->Find("people"), {});
  ASSERT_TRUE(people.Next() && gone.Next() && late.Next());
  ASSERT_TRUE(tables->Rollback());
  ASSERT_TRUE(tables->CreateTable("Other", {{0, kLong, false, "id"}}, {}));  // takes the place in the file
  EXPECT_FALSE(gone.Next());
  ASSERT_TRUE(people.Next());
  EXPECT_EQ(RowText(people), "20 x");
  tables.reset();
  EXPECT_FALSE(people.Next());
  EXPECT_FALSE(late.Delete());
}

TEST_F(DatabaseTables, StartsAtTheKeyThatIsAskedFor) {
  struct {
    FieldType type;
    std::vector<const char*> values;
    const char *wanted, *found;
    bool hasPrefix;
  } const cases[] = {
      {kLong, {"-7", "7", "70"}, "7", "7|", true},
      {kShort, {"-7", "7", "70"}, "-7.0", "-7|", true},
      {kLong, {"7"}, "7.5", "", false},
      {kText, {"Emma", "emma", "Emm", "Emmas"}, "Emma", "Emma|", true},
  };
  int count = 0;
  for (auto& each : cases) {
    string name("T" + std::to_string(count++), kASCII);
    ASSERT_TRUE(tables->CreateTable(name, {{0, each.type, true, "key"}}, {0}));
    for (const char* value : each.values) ASSERT_TRUE(tables->Insert(name, {{"key", value}})) << Error();
    KOVAcolumnConstraints wanted{
        nullptr, nullptr, kDBEqual, kDBNoFold, string("key").Detach(), string(each.wanted).Detach()};
    Condition condition = ConditionFrom(&wanted, *tables->Find(name)).value();
    EXPECT_EQ(!KeyRangeOf(condition, *tables->Find(name)).first.empty(), each.hasPrefix) << each.wanted;
    EXPECT_EQ(Show(name.CString(), condition), each.found);
    RemoveReference(wanted.column);
    RemoveReference(wanted.value);
  }
}

TEST_F(DatabaseTables, ReportsThatTheFileCanGrowNoFurther) {
  MakePeople();
  string text(std::string(3000, 'x'), kASCII);
  for (int i = 100; i < 110; ++i)
    ASSERT_TRUE(tables->Insert("people", {{"id", string(std::to_string(i), kASCII)}, {"name", text}}));
  ASSERT_TRUE(tables->Commit());
  tables.reset();
  SetInHeader(28, kMostBlocks);
  std::filesystem::resize_file(path, OffsetOf(kMostBlocks));  // without taking the room
  Reopen();
  int added = 200;
  while (added < 210 && tables->Insert("people", {{"id", string(std::to_string(added), kASCII)}, {"name", text}}))
    ++added;
  EXPECT_LT(added, 204);
  EXPECT_EQ(Error(), "-34 The disk or the database file is full");
  TableCursor cursor(*tables, tables->Find("people"), {});
  for (int count = 0; count < 10; ++count) ASSERT_TRUE(cursor.Next() && cursor.Delete());
  for (; added < 206; ++added)
    EXPECT_TRUE(tables->Insert("people", {{"id", string(std::to_string(added), kASCII)}, {"name", "short"}}))
        << Error();
  EXPECT_TRUE(tables->Commit());
}

TEST_F(DatabaseTables, GivesNoNumberTwice) {
  ASSERT_TRUE(tables->CreateTable("Files", {{0, kLongText, true, "text"}}, {}) && tables->Commit());
  tables.reset();
  SetInHeader(16, UINT32_MAX - 5);
  Reopen();
  for (const char* text : {"a", "b"}) ASSERT_TRUE(tables->Insert("files", {{"text", text}})) << Error();
  EXPECT_FALSE(tables->Insert("files", {{"text", "c"}}));
  EXPECT_EQ(Error(), "-34 The disk or the database file is full");
  EXPECT_FALSE(tables->CreateTable("More", {{0, kLong, true, "id"}}, {}));
  ASSERT_TRUE(tables->Commit());
  Reopen();
  EXPECT_FALSE(tables->Insert("files", {{"text", "d"}}));
  EXPECT_EQ(Show("Files"), "a|b|");
}

TEST_F(DatabaseTables, ForgetsLongValuesWithTheirRows) {
  ASSERT_TRUE(tables->CreateTable(
      "Files", {{0, kLong, false, "id"}, {0, kLongText, true, "a"}, {0, kLongBinary, true, "b"}}, {0}));
  const string text(std::string(100'000, 'x'), kASCII);
  ASSERT_TRUE(tables->Insert("files", {{"id", "0"}, {"a", "stays"}}));
  for (const char* id : {"1", "2", "3", "4", "5", "6", "7", "8"}) {
    ASSERT_TRUE(tables->Insert("files", {{"id", id}, {"a", text}, {"b", text}})) << Error();
    TableCursor reader(*tables, tables->Find("files"), {}), writer(*tables, tables->Find("files"), {});
    ASSERT_TRUE(reader.Next() && reader.Next() && writer.Next() && writer.Next());
    std::string seen = RowText(reader);
    EXPECT_EQ(seen.size(), 200'003u);
    ASSERT_TRUE(writer.Update({{0, "9"}, {1, "short"}}));
    EXPECT_EQ(RowText(writer).size(), 100'008u) << "the other value stays";

    ValueBuffer buffer;
    EXPECT_EQ(tables->errorCode, 0);
    EXPECT_EQ(tables->Read(FindField(reader.row(), 1).value(), buffer).data, "");
    EXPECT_EQ(Error(), "208 This value has been changed or deleted since its row was read");
    ASSERT_TRUE(writer.Delete()) << Error();
    ASSERT_TRUE(tables->Commit());
  }
  EXPECT_EQ(Show("Files"), "stays - 0|");
  EXPECT_LT(std::filesystem::file_size(path), 600'000u);

  {
    Limit room(RLIMIT_FSIZE, 2'000'000);
    EXPECT_FALSE(tables->Insert("files", {{"id", "1"}, {"a", string(std::string(5'000'000, 'x'), kASCII)}}));
    EXPECT_EQ(Error(), "-34 The disk or the database file is full");
  }
  ASSERT_TRUE(tables->Insert("files", {{"id", "1"}, {"a", string(std::string(1'000'000, 'x'), kASCII)}})) << Error();
  ASSERT_TRUE(tables->Commit());
  EXPECT_LT(std::filesystem::file_size(path), 2'000'000u) << "the one without room has left none of it";
}

TEST_F(DatabaseTables, LeavesNothingInTheFileOfWhatWasDeleted) {
  ASSERT_TRUE(
      tables->CreateTable("people", {{0, kLong, false, "id"}, {0, kText, true, "a"}, {0, kLongText, true, "b"}}, {0}));
  const std::string word = "secret ";
  std::string text;
  for (int i = 0; i < 5000; ++i) text += word;
  for (int i = 0; i < 300; ++i) {
    const string number(std::to_string(i), kASCII), name((i % 3 ? word : "kept ") + std::to_string(i), kASCII);
    ASSERT_TRUE(tables->Insert("people", {{"id", number}, {"a", name}, {"b", string(i % 10 ? "" : text, kASCII)}}));
  }
  ASSERT_TRUE(tables->Commit());
  ASSERT_NE(folder.Read("base").find(word), std::string::npos);
  {
    TableCursor cursor(*tables, tables->Find("people"), {});
    for (int i = 0; cursor.Next(); ++i) ASSERT_TRUE(i % 3 == 1 ? cursor.Delete() : cursor.Update({{1, "-"}, {2, ""}}));
  }
  ASSERT_TRUE(tables->Commit());
  EXPECT_EQ(folder.Read("base").find(word), std::string::npos);
  const std::string shown = Show("people");
  Reopen();
  EXPECT_EQ(Show("people"), shown);
}

TEST_F(DatabaseTables, LeavesNoLongValueWhereItsRowFindsNoRoom) {
  ASSERT_TRUE(
      tables->CreateTable("Files", {{0, kLong, false, "id"}, {0, kText, true, "s"}, {0, kLongText, true, "a"}}, {0}));
  const string some(std::string(700, 's'), kASCII), more(std::string(5000, 's'), kASCII);
  for (int id = 100; id < 200; ++id)
    ASSERT_TRUE(tables->Insert("files", {{"id", string(std::to_string(id), kASCII)}, {"s", some}, {"a", "old"}}));
  ASSERT_TRUE(tables->Commit());
  const uintmax_t size = std::filesystem::file_size(path);
  auto countPieces = [&] {
    Table blobs{.name = "", .id = 0, .stream = "sys$blob"};
    TableCursor cursor(*tables, std::make_shared<const Table>(blobs), {});
    int count = 0;
    while (cursor.Next()) ++count;
    return count;
  };
  {
    Limit room(RLIMIT_FSIZE, size);
    for (int i = 0; i < 20; ++i) {
      TableCursor cursor(*tables, tables->Find("files"), {});
      ASSERT_TRUE(cursor.Next());
      EXPECT_FALSE(cursor.Update({{1, more}, {2, "new"}}));
      EXPECT_EQ(Error(), "-34 The disk or the database file is full");
      EXPECT_FALSE(cursor.Update({{0, "99"}, {1, more}, {2, "new"}}));
      EXPECT_FALSE(tables->Insert("files", {{"id", "98"}, {"s", more}, {"a", "new"}}));
    }
  }
  EXPECT_EQ(countPieces(), 100);
  EXPECT_EQ(Show("Files").substr(0, 8), "old 100 ");
}

TEST_F(DatabaseTables, FreesLongValuesOfColumnsThatCameLater) {
  ASSERT_TRUE(tables->CreateTable("Files", {{0, kLong, false, "id"}}, {0}));
  for (const char* id : {"1", "2", "3"}) ASSERT_TRUE(tables->Insert("files", {{"id", id}}));
  TableCursor older(*tables, tables->Find("files"), {});
  ASSERT_TRUE(tables->AddColumn("files", {0, kLongText, true, "note"}));
  TableCursor newer(*tables, tables->Find("files"), {});
  while (newer.Next()) ASSERT_TRUE(newer.Update({{1, string(std::string(1'000'000, 'x'), kASCII)}}));
  while (older.Next()) ASSERT_TRUE(older.Delete());
  ASSERT_TRUE(tables->Insert("files", {{"id", "4"}, {"note", string(std::string(2'900'000, 'x'), kASCII)}}));
  ASSERT_TRUE(tables->Commit());
  EXPECT_LT(std::filesystem::file_size(path), 4'000'000u);
}

TEST_F(DatabaseTables, ChangesRowsWhoseLongValuesAreDamaged) {
  ASSERT_TRUE(tables->CreateTable("Files", {{0, kLong, false, "id"}, {0, kLongText, true, "note"}}, {0}));
  for (int id = 10; id < 30; ++id)
    ASSERT_TRUE(tables->Insert(
        "files", {{"id", string(std::to_string(id), kASCII)}, {"note", string(std::string(3500, 'n'), kASCII)}}));
  ASSERT_TRUE(tables->Commit());
  tables.reset();
  std::string bytes = folder.Read("base");
  int found = 0;
  for (size_t at = kHeaderSize; at < bytes.size(); at += kBlockSize)
    if (bytes.find("nnnnnnnn", at) < at + kBlockSize && ++found == 4) bytes.replace(at, kBlockSize, kBlockSize, '\0');
  ASSERT_GT(found, 4);
  folder.Write("base", bytes);
  Reopen();
  TableCursor cursor(*tables, tables->Find("files"), {});
  for (int count = 0; count < 20; ++count) {
    ASSERT_TRUE(cursor.Next());
    EXPECT_TRUE(cursor.Update({{1, "", true}})) << Error();
    EXPECT_TRUE(cursor.Update({{0, string(std::to_string(count), kASCII)}})) << Error();
    EXPECT_TRUE(count % 2 == 0 || cursor.Delete()) << Error();
  }
  EXPECT_EQ(Show("Files"), "0 -|2 -|4 -|6 -|8 -|10 -|12 -|14 -|16 -|18 -|");
  EXPECT_TRUE(tables->Commit());
}

// What follows the row in the table can't be read.
TEST_F(DatabaseTables, MovesARowBesideADamagedBlock) {
  MakePeople();
  const string text(std::string(3500, 'n'), kASCII);
  for (int id = 100; id < 110; ++id)
    ASSERT_TRUE(tables->Insert("people", {{"id", string(std::to_string(id), kASCII)}, {"name", text}}));
  ASSERT_TRUE(tables->Commit());
  tables.reset();
  std::string bytes = folder.Read("base");
  const size_t row = bytes.find(std::string("\0\3\0\0\0\x69", 6));  // the id 105
  ASSERT_NE(row, bytes.npos);
  bytes[(row - kHeaderSize) / kBlockSize * kBlockSize + kHeaderSize] = 0;
  folder.Write("base", bytes);
  Reopen();
  TableCursor cursor(*tables, tables->Find("people"), {});
  int moved = 0;
  for (; cursor.Next(); ++moved) EXPECT_TRUE(cursor.Update({{0, string(std::to_string(moved), kASCII)}})) << Error();
  EXPECT_GT(moved, 5);
  EXPECT_EQ(Error(), "-36 Unable to read or write the database file");
}

TEST_F(DatabaseTables, HoldsBlobsOfAnyLength) {
  ASSERT_TRUE(tables->CreateTable("Files", {{0, kLongBinary, true, "data"}}, {}));
  auto bytes = [](size_t length) {
    std::string made(length, '\0');
    for (size_t i = 0; i < length; ++i) made[i] = static_cast<char>(i * 7 + i / 4000);
    return string(made, kUnknownEncoding);
  };
  for (size_t length : {0, 4000, 4001, 2'004'000, 5'000'001}) {
    ASSERT_TRUE(tables->Insert("files", {{"data", bytes(length)}})) << Error();
    TableCursor cursor(*tables, tables->Find("files"), {});
    ASSERT_TRUE(cursor.Next());
    ValueBuffer buffer;
    EXPECT_TRUE(tables->Read(FindField(cursor.row(), 0).value(), buffer).data == bytes(length).Bytes()) << length;
    ASSERT_TRUE(cursor.Update({{0, "short"}})) << Error();
    EXPECT_EQ(RowText(cursor), "short");
    ASSERT_TRUE(cursor.Delete());
  }
}
}  // namespace qz::database
