// Damage to a database file: again and again a place, as 3 bytes, and the byte that is put there. Then all is read, and
// much of it changed.
#include <fstream>
#include <iterator>

#include "database/file/TableCursor.h"
#include "platform/saving.h"

namespace qz::database {
namespace {
// Makes the database once, at the first call, and keeps its bytes. Each input then damages a copy,
// which is quicker than building the tables again.
const std::string& Undamaged() {
  static const std::string bytes = [] {
    int32_t error = 0;
    std::string path = MakeTemporaryFile("database", error);
    auto tables = Tables::Create(path, error);
    tables->CreateTable("people", {{0, FieldType::kLong, false, "id"}, {0, FieldType::kText, true, "data"}}, {0});
    tables->CreateTable("files", {{0, FieldType::kLongBinary, true, "data"}}, {});
    for (int i = 0; i < 30; ++i) {
      // 7 and 30 share no factor, so each id from 0 to 29 comes once but out of order: 0, 7, 14,
      // 21, 28, 5 and so on.
      string number(std::to_string(i * 7 % 30), kASCII), text(std::string(600, 'x'), kASCII);
      tables->Insert("people", {{"id", number}, {"data", text}});
    }
    tables->Insert("files", {{"data", string(std::string(9000, 'y'), kASCII)}});
    (void)tables->Commit();
    tables.reset();
    std::ifstream file(path, std::ios::binary);
    // The stream is already open, so its bytes can still be read after the name is gone.
    remove(path.c_str());
    return std::string(std::istreambuf_iterator<char>(file), {});
  }();
  return bytes;
}

// Reads each column of each row, and changes rows while the cursor walks over them: rows 0, 3, 6
// are updated, 1, 4, 7 deleted, and 2, 5, 8 left alone. Damage may have hidden a table, so null is
// accepted.
void Work(Tables& tables, const std::shared_ptr<const Table>& table) {
  if (!table) return;
  TableCursor cursor(tables, table, {});
  for (int i = 0; cursor.Next(); ++i) {
    ValueBuffer buffer;
    for (const Column& column : table->columns)
      (void)tables.Read(FindField(cursor.row(), column.number).value_or(Field{}), buffer);
    if (i % 3 == 0 && !table->columns.empty()) cursor.Update({{table->columns[0].number, "77"}});
    if (i % 3 == 1) cursor.Delete();
  }
}
}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  std::string bytes = Undamaged();
  // The place is big-endian and wraps at the file's size: 00 01 02 41 puts 'A' at 258. Fewer than
  // four bytes at the end are ignored.
  for (; size >= 4; data += 4, size -= 4)
    bytes[(data[0] << 16 | data[1] << 8 | data[2]) % bytes.size()] = static_cast<char>(data[3]);
  int32_t error = 0;
  std::string path = MakeTemporaryFile("database", error);
  // The unnamed stream closes at the end of this statement, so the file is complete before it is
  // opened as a database.
  std::ofstream(path, std::ios::binary) << bytes;
  if (auto tables = Tables::Open(path, error)) {
    for (const char* name : {"people", "files"}) {
      Work(*tables, tables->Find(name));
      string text(std::string(5000, 'z'), kASCII);
      for (int i = 0; i < 3; ++i) tables->Insert(name, {{"data", text}});
    }
    tables->CreateTable("new", {{0, FieldType::kLong, true, "id"}}, {0});
    tables->AddColumn("people", {0, FieldType::kText, true, "more"});
    Work(*tables, SystemFields());
    if (tables->Commit()) tables->Rollback();
  }
  remove(path.c_str());
  return 0;
}
}  // namespace qz::database
