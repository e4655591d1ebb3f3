// SQL statements, each on a line, over two small tables.
#include "../../examples/memorytables.h"
#include "qzruntime/database/Database.h"
#include "qzruntime/database/RecordSet.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "strings/KOVAstring.h"

namespace qz {
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  auto database = Object::Adopt(NewMemoryDatabase());
  // The 1 in t and the 1.0 in u are equal values of different types, and the second row of t has
  // no b, so statements can meet both cases.
  for (const char* each :
       {"CREATE TABLE t (a INTEGER, b VARCHAR)", "CREATE TABLE u (a DOUBLE)", "INSERT INTO t (a, b) VALUES (1, 'x')",
        "INSERT INTO t (a) VALUES (2)", "INSERT INTO u (a) VALUES (1.0)"})
    databaseSQLExecute(database.get(), string(each).storage());
  std::string_view rest(reinterpret_cast<const char*>(data), size);
  while (!rest.empty()) {
    string statement(rest.substr(0, rest.find('\n')), kUnknownEncoding);
    // Also drops the newline. The last line may have none: of "ab\ncd" first 3 bytes go, then only
    // 2, because more than the rest must not be removed.
    rest.remove_prefix(std::min<size_t>(statement.Length() + 1, rest.size()));
    databaseSQLExecute(database.get(), statement.storage());
    auto rows = Object::Adopt(databaseSQLSelect(database.get(), statement.storage()));
    if (!rows) continue;
    // At most 100 rows are read, however many a join gives.
    for (int count = 0; !cursorEOFGetter(rows.get(), 0) && count < 100; ++count) {
      // Fields count from 1, and the first index without a field ends the row.
      for (int32_t i = 1; auto field = Object::Adopt(cursorGetFieldByIndex(rows.get(), i)); ++i)
        string::Adopt(cursorFieldStringValueGetter(field.get(), 0));
      cursorMoveNext(rows.get());
    }
    CursorMoveLast(rows.get());
    CursorMovePrev(rows.get());
  }
  return 0;
}
}  // namespace qz
