// The tables of a database file. Each is a tree of rows; the contents tell its root. Three are the system's own:
//   sys$tables  0 table id   1 name                                                        ordered by 1
//   sys$fields  0 table id   1 column   2 name   3 may be null   4 type   5 place in the primary key, from 1
//                                                                                          ordered by 0 and 2
//   sys$blob    1 a piece of a BLOB, see Tables.cpp                                        ordered by row id
// The tree of any other has its id as its name. It is ordered by its primary key, or else by row id.
#pragma once
#include <memory>
#include <unordered_set>

#include "database/file/RecordTree.h"
#include "database/file/rows.h"

namespace qz::database {
struct Column {
  uint8_t number;
  FieldType type;
  bool mayBeNull;
  string name;
};
struct Table {  // never changes: another column makes another Table
  string name;
  int32_t id;
  std::string stream;  // its name in the contents
  std::vector<uint8_t> key = {};
  std::vector<Column> columns = {};  // by name

  const Column* Find(const string& column) const;  // null: there is none
};
const std::shared_ptr<const Table>& SystemTables();
const std::shared_ptr<const Table>& SystemFields();

struct NamedValue {
  string column, text;
};
struct Change {
  uint8_t column;
  string text;
  bool isNull = false;
};

struct ValueBuffer {
  char number[8];
  std::string blob;
};

struct RowPlace {  // by which a row is found again
  std::string key;
  uint32_t id = 0;
};

inline RowPlace PlaceOf(std::string_view row, const Table& table) { return {KeyOf(row, table.key), IdOf(row)}; }

class TableCursor;

class Tables {
 public:
  static std::unique_ptr<Tables> Open(const std::string& path, int32_t& error);  // null: `error` says why
  static std::unique_ptr<Tables> Create(const std::string& path, int32_t& error);
  ~Tables();  // without a commit, what changed is given up
  Tables(const Tables&) = delete;
  Tables& operator=(const Tables&) = delete;

  // What answers false leaves a code and a text here; that of the last success is 0.
  int32_t errorCode = 0;
  string errorText;
  bool Fail(int32_t code, string text);

  std::shared_ptr<const Table> Find(const string& name) const;
  bool CreateTable(const string& name, std::vector<Column> columns, const std::vector<uint8_t>& key);
  bool AddColumn(const string& table, Column column);
  bool Insert(const string& table, const std::vector<NamedValue>& values);
  // Of a BLOB its data, or none, with an error, where it was changed or deleted since the row was read.
  Value Read(const Field& field, ValueBuffer& buffer);

  bool Commit();
  bool Rollback();
  bool CanWrite() const { return file_->CanWrite(); }
  void RequireRollback() { file_->RequireRollback(); }  // a change was left half done: until then there are no others

 private:
  friend class TableCursor;
  // A table's place in the contents, and its rows.
  struct Stream {
    RecordTree contents, rows;
    RecordTree::Position entry;
    void NoteRoot();  // after a change of rows, which can have split it
  };
  // A row to be, with the BLOBs that are written when all else is in order.
  struct Draft {
    std::string row = NewRow();
    std::vector<std::pair<const Column*, string>> blobs;
  };

  explicit Tables(std::unique_ptr<BlockFile> file) : file_(std::move(file)) {}
  static std::unique_ptr<Tables> Load(std::unique_ptr<BlockFile> file, int32_t& error);
  bool FailFile();
  bool LoadTables();
  std::shared_ptr<const Table> LoadTable(int32_t id, const string& name);
  std::optional<Stream> OpenStream(const Table& table);
  bool FindRow(Stream& stream, const RowPlace& place, RecordTree::Position& at);
  bool StoreColumn(int32_t table, const Column& column, size_t keyPlace);
  std::optional<std::string> ValueFor(const Column& column, const string& text, Draft& draft);
  bool HoldsBlob(std::string_view row, const Column& column, std::string_view data);
  bool Apply(const std::vector<Change>& changes, const Table& table, Draft& draft);
  bool HasFreeKey(const Table& table, Stream& stream, std::string_view row);
  bool Finish(Draft& draft);  // with BLOBs and a head, but for the id
  bool Insert(Stream& stream, std::string_view row);
  bool Store(const Table& table, Draft& draft);
  bool WriteBlob(std::string_view data, uint32_t& id);
  bool WritePieces(std::string_view data, uint32_t& id);
  bool WritePiece(uint32_t kind, std::string_view content, uint32_t& id);
  bool VisitBlob(uint32_t id, std::string* data);  // without a place for its data it is deleted
  void DropBlobs(const Table& table, std::string_view before, std::string_view row);

  std::unique_ptr<BlockFile> file_;
  std::vector<std::shared_ptr<const Table>> tables_;  // newest first
  std::unordered_set<TableCursor*> cursors_;
};
}  // namespace qz::database
