// What the controls that a DataControl can fill need for their tests.
#pragma once
#include <algorithm>
#include <map>
#include <string>

#include "controls/RuntimeDataControl.h"
#include "qzruntime/controls/RuntimeDataControl.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"

namespace qz {
// Of a DataControl: every query has one row, with these columns.
class OneRow {
 public:
  OneRow(std::initializer_list<std::pair<const std::string, std::string>> columns) : columns_(columns) {
    engine.sqlSelect = [](dbDatabase* self, stringStorage*) {
      auto* row = reinterpret_cast<OneRow*>(self);
      auto* cursor = new Cursor{row, row->columns_};
      return KOVAdbCursorFromDBCursor(reinterpret_cast<dbCursor*>(cursor), &definition);
    };
    database_ = Object::Adopt(KOVAdbDatabaseFromDBDatabase(reinterpret_cast<dbDatabase*>(this), &engine));
  }
  void ShowIn(const Object& dataControl) const {
    DataControlTableNameSetter(dataControl.get(), 0, string("t").storage());
    DataControlQuerySetter(dataControl.get(), 0, string("q").storage());
    DataControlDBSetter(dataControl.get(), 0, database_.get());
  }

  uint8_t type = kDBText;  // of all of them, whose values are then as columnValue has them
  std::string written;     // into any of them, last

 private:
  struct Cursor {
    OneRow* row;
    std::map<std::string, std::string> columns;
    bool hasBegun = false;
    std::pair<const std::string, std::string>& At(int32_t column) { return *std::next(columns.begin(), column); }
  };
  static Cursor& Of(dbCursor* cursor) { return *reinterpret_cast<Cursor*>(cursor); }
  static inline KOVAdbCursorDefinition definition = [] {
    KOVAdbCursorDefinition made{};
    made.close = [](dbCursor* cursor) { delete &Of(cursor); };
    made.fieldCount = [](dbCursor* cursor) { return static_cast<int32_t>(Of(cursor).columns.size()); };
    made.fieldName = [](dbCursor* cursor, int32_t column) {
      return string(Of(cursor).At(column).first.c_str()).Detach();
    };
    made.columnValue = [](dbCursor* cursor, int32_t column, void** data, uint8_t* type, int32_t* length) {
      std::string& value = Of(cursor).At(column).second;
      *data = value.data(), *type = Of(cursor).row->type, *length = static_cast<int32_t>(value.size());
    };
    made.moveNext = [](dbCursor* cursor) -> uint8_t { return !std::exchange(Of(cursor).hasBegun, true); };
    made.update = [](dbCursor* cursor, fieldEdit* change) { Of(cursor).row->written = Bytes(change->value); };
    return made;
  }();

  std::map<std::string, std::string> columns_;
  static inline KOVAdbEngineDefinition engine;  // which the Database needs until it closes
  Object database_;
};

// How often it is bound.
inline int64_t BoundTimes(const Object& dataControl, const Object& control) {
  const auto* bound = Instance<RuntimeDataControl>(dataControl.get())->bound;
  return !bound ? 0 : std::ranges::count_if(*bound, [&](auto& each) { return each.control.get() == control.get(); });
}
}  // namespace qz
