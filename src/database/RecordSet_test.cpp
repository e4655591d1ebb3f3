// Fields over an engine that delivers every type, and changes that go by SQL.
#include "database/RecordSet.h"

#include <gtest/gtest.h>

#include <functional>
#include <vector>

#include "database/DatabaseRecord.h"
#include "qzruntime/values/VariantConversions.h"
#include "qzruntime/values/variant.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "strings/TextEncodingUtil.h"

namespace qz::database {
namespace {
std::vector<std::string> executed;

// One row; each column is "cN".
struct Row {
  std::vector<std::pair<uint8_t, std::string>> values;
  bool hasBegun = false;
};
Row& RowOf(dbCursor* cursor) { return *reinterpret_cast<Row*>(cursor); }

KOVAdbCursorDefinition RowDefinition() {
  KOVAdbCursorDefinition made{};
  made.close = [](dbCursor* cursor) { delete &RowOf(cursor); };
  made.fieldCount = [](dbCursor* cursor) { return static_cast<int32_t>(RowOf(cursor).values.size()); };
  made.columnValue = [](dbCursor* cursor, int32_t column, void** data, uint8_t* type, int32_t* length) {
    auto& [itsType, bytes] = RowOf(cursor).values[static_cast<size_t>(column)];
    *data = bytes.data(), *type = itsType, *length = static_cast<int32_t>(bytes.size());
  };
  made.moveNext = [](dbCursor* cursor) -> uint8_t { return !std::exchange(RowOf(cursor).hasBegun, true); };
  made.fieldKey = [](dbCursor*, int32_t column, char** reference, int32_t* referenceLength, char** condition,
                     int32_t* conditionLength, RuntimeObject*) -> uint8_t {
    static std::string name, where = "id = 7";
    name = "t!c" + std::to_string(column);
    *reference = name.data(), *referenceLength = static_cast<int32_t>(name.size());
    *condition = where.data(), *conditionLength = static_cast<int32_t>(where.size());
    return column != 9;
  };
  return made;
}
KOVAdbCursorDefinition rowDefinition = RowDefinition();

template <class T>
std::pair<uint8_t, std::string> Make(uint8_t type, const T& value) {
  return {type, std::string(reinterpret_cast<const char*>(&value), sizeof value)};
}
Object Show(std::vector<std::pair<uint8_t, std::string>> values) {
  return Object::Adopt(
      KOVAdbCursorFromDBCursor(reinterpret_cast<dbCursor*>(new Row{std::move(values)}), &rowDefinition));
}
Object FieldAt(const Object& rows, int32_t index) { return Object::Adopt(cursorGetFieldByIndex(rows.get(), index)); }

TEST(DatabaseFields, ConvertWhatTheEngineDelivers) {
  struct {
    std::pair<uint8_t, std::string> value;
    const char* text;
    double number;
    int64_t whole, currency;
    bool truth;
    int32_t variant;
  } cases[] = {
      {{kDBNull, ""}, "", 0, 0, 0, false, kVariantNil},
      {Make<int16_t>(kDBSmallInt, -3), "-3", -3, -3, -30'000, true, kVariantInteger},
      {Make<int64_t>(kDBInt64, 9007199254740993), "9007199254740993", 9007199254740992.0, 9007199254740993, 0, true,
       kVariantLong},
      {{kDBText, "12.5"}, "12.5", 12.5, 12, 125'000, false, kVariantString},
      {{kDBText, "9007199254740993"},
       "9007199254740993",
       9007199254740992.0,
       9007199254740993,
       0,
       false,
       kVariantString},
      {{kDBText, "tiny"}, "tiny", 0, 0, 0, true, kVariantString},
      {Make(kDBDouble, 1.5), "1.5", 1.5, 1, 15'000, true, kVariantDouble},
      {Make(kDBDouble, 123456789.12), "123456789.12", 123456789.12, 123456789, 1234567891200, true, kVariantDouble},
      {Make(kDBFloat, 19.99f), "19.99", 19.99, 19, 199'900, true, kVariantDouble},
      {Make<int64_t>(kDBCurrency, 123'400), "12.34", 12.34, 12, 123'400, true, kVariantCurrency},
      {Make<uint8_t>(kDBBoolean, 1), "true", 1, 1, 10'000, true, kVariantBoolean},
      {Make(kDBDate, std::array<int16_t, 3>{2004, 3, 7}), "2004-03-07", 0, 0, 0, false, kVariantDate},
      {{13, "x"}, "", 0, 0, 0, false, kVariantNil},
  };
  for (auto& c : cases) {
    Object rows = Show({c.value}), field = FieldAt(rows, 1);
    EXPECT_EQ(string::Adopt(cursorFieldStringValueGetter(field.get(), 0)).Bytes(), c.text);
    EXPECT_EQ(cursorFieldDoubleValueGetter(field.get(), 0), c.number) << c.text;
    EXPECT_EQ(CursorFieldInt64ValueGetter(field.get(), 0), c.whole) << c.text;
    if (std::string(c.text).size() < 16) {  // else it is too much for a Currency
      EXPECT_EQ(CursorFieldCurrencyValueGetter(field.get(), 0), c.currency) << c.text;
    }
    EXPECT_EQ(CursorFieldBooleanValueGetter(field.get(), 0), c.truth) << c.text;
    EXPECT_EQ(VarType(Object::Adopt(CursorFieldValueGetter(field.get(), 0)).get()), c.variant) << c.text;
  }
}

TEST(DatabaseFields, GiveEnginesWhatSuitsTheColumn) {
  const auto whole = Make<int32_t>(kDBInteger, 5);
  const auto price = Make(kDBDouble, 1.5);
  const auto isPaid = Make<uint8_t>(kDBBoolean, 0);
  const std::pair<uint8_t, std::string> label = {kDBText, "old"},
                                        day = Make(kDBDate, std::array<int16_t, 3>{2004, 3, 7});
  auto setBoolean = [](RuntimeObject* field) { CursorFieldBooleanValueSetter(field, 0, 1); };
  auto setInteger = [](RuntimeObject* field) { cursorFieldIntegerValueSetter(field, 0, 1); };
  auto setEmpty = [](RuntimeObject* field) { cursorFieldStringValueSetter(field, 0, nullptr); };
  auto setValue = [](RuntimeObject* variant) {
    return [held = Object::Adopt(variant)](RuntimeObject* field) { CursorFieldValueSetter(field, 0, held.get()); };
  };
  struct {
    std::pair<uint8_t, std::string> before;
    std::function<void(RuntimeObject*)> set;
    const char* text;
    bool isNull, truth;
  } cases[] = {
      {whole, setBoolean, "1", false, true},
      {price, setValue(BooleanToVariant(1)), "1", false, true},
      {price, setValue(BooleanToVariant(0)), "0", false, false},
      {price, [](RuntimeObject* field) { cursorFieldDoubleValueSetter(field, 0, 59.97); }, "59.97", false, true},
      {price, setValue(SingleToVariant(123456.79f)), "123456.79", false, true},
      {isPaid, setInteger, "true", false, true},
      {isPaid, setBoolean, "true", false, true},
      {label, setBoolean, "true", false, true},
      {label, setInteger, "1", false, false},
      {label, setEmpty, "", false, false},
      {whole, setEmpty, "", true, false},
      {day, setEmpty, "", true, false},
      {isPaid, setValue(StringToVariant(nullptr)), "", true, false}};
  for (auto& c : cases) {
    const Object rows = Show({c.before}), field = FieldAt(rows, 1);
    cursorEdit(rows.get());
    c.set(field.get());
    const fieldEdit* change = Instance<RecordSet>(rows.get())->changes;
    const std::string name = std::to_string(c.before.first) + " " + c.text;
    ASSERT_TRUE(change) << name;
    EXPECT_EQ(Bytes(change->value), c.text) << name;
    EXPECT_EQ(change->isNull, c.isNull) << name;
    EXPECT_EQ(CursorFieldBooleanValueGetter(field.get(), 0), c.truth) << name;
  }
}

TEST(DatabaseFields, ReadBackWhatWasCalculated) {
  const double total = 24 * 1.1;
  const Object rows = Show({Make(kDBDouble, 1.5), {kDBNull, ""}, {kDBText, "old"}});
  cursorEdit(rows.get());
  for (int32_t i = 1; i <= 3; ++i) {
    const Object field = FieldAt(rows, i);
    cursorFieldDoubleValueSetter(field.get(), 0, total);
    EXPECT_EQ(Bytes(Instance<RecordSet>(rows.get())->changes->value), "26.400000000000002")
        << "the engine keeps it all";
    EXPECT_EQ(cursorFieldDoubleValueGetter(field.get(), 0), total);
    const string shown = string::Adopt(cursorFieldStringValueGetter(field.get(), 0));
    EXPECT_EQ(shown.Bytes(), i < 3 ? "26.4" : "26.400000000000002") << i;
  }
}

class SQLEngine : public testing::Test {
 protected:
  SQLEngine() {
    engine.sqlExecute = [](dbDatabase*, stringStorage* text) { executed.emplace_back(Bytes(text)); };
    executed = {};
    database = Object::Adopt(KOVAdbDatabaseFromDBDatabase(reinterpret_cast<dbDatabase*>(this), &engine));
  }
  ~SQLEngine() override { executed = {}; }
  KOVAdbEngineDefinition engine{};
  Object database;
};

TEST_F(SQLEngine, ReceivesChangesAsStatements) {
  Object rows = Show(std::vector<std::pair<uint8_t, std::string>>(10, {kDBText, "old"}));
  SetOwner(*Instance<RecordSet>(rows.get()), database.get());
  Object first = FieldAt(rows, 1), second = FieldAt(rows, 2), last = FieldAt(rows, 10);
  cursorEdit(rows.get());
  CursorFieldCurrencyValueSetter(first.get(), 0, 15'000);
  databaseCursorFieldSetString(second.get(), nullptr);
  cursorUpdate(rows.get());
  EXPECT_EQ(executed, (std::vector<std::string>{"UPDATE [t] SET [c0] = '1.5', [c1] = NULL WHERE id = 7"}));
  EXPECT_EQ(CursorFieldCurrencyValueGetter(first.get(), 0), 15'000);

  executed = {};
  cursorEdit(rows.get());
  databaseCursorFieldSetString(last.get(), string("x").storage());  // has no key
  EXPECT_EQ(cursorFieldDateValueGetter(last.get(), 0), nullptr) << "no date, and no exception";
  cursorUpdate(rows.get());
  EXPECT_TRUE(executed.empty());
  EXPECT_EQ(databaseErrorCodeGetter(database.get(), 0), kDBMismatch);
}

TEST_F(SQLEngine, ReceivesStatementsAsTheyAreAndTextsInUTF8) {
  const string name = ConvertEncoding(string("\xC3\x8Ele", kUTF8), kUTF16), column = ConvertEncoding("c", kUTF16);
  databaseSQLExecute(database.get(), name.storage());
  auto record = Object::Adopt(CreateInstance(DatabaseRecordClass()));
  setDatabaseRecordColumn(record.get(), column.storage(), name.storage());
  databaseInsertRecord(database.get(), column.storage(), record.get());
  setDatabaseRecordDoubleColumn(record.get(), string("d").storage(), 1'234'567);
  databaseInsertRecord(database.get(), column.storage(), record.get());
  EXPECT_EQ(executed, (std::vector<std::string>{std::string(name.Bytes()), "insert into c(c) values ('\xC3\x8Ele')",
                                                "insert into c(d,c) values (1234567,'\xC3\x8Ele')"}));
}

TEST_F(SQLEngine, ReceivesRecordsAndTransactionsAsStatements) {
  auto record = Object::Adopt(CreateInstance(DatabaseRecordClass()));
  setDatabaseRecordIntegerColumn(record.get(), string("age").storage(), 42);
  setDatabaseRecordColumn(record.get(), string("name").storage(), string("O'Brien").storage());
  databaseInsertRecord(database.get(), string("people").storage(), record.get());
  setDatabaseRecordColumn(record.get(), string("AGE").storage(), string("1); drop").storage());
  databaseInsertRecord(database.get(), string("people").storage(), record.get());
  databaseCommit(database.get());
  EXPECT_EQ(executed,
            (std::vector<std::string>{"insert into people(name,age) values ('O''Brien',42)",
                                      "insert into people(name,age) values ('O''Brien','1); drop')", "commit"}));
}
}  // namespace
}  // namespace qz::database
