/*
 * Turns named tables and text values into records of trees in one block file, and back. A table is
 * reached in two steps: the contents tree gives the root of the table's own tree, and an insert
 * that moves this root has it noted there again. A new row is gathered in a Draft and checked
 * before its BLOBs, head and id are written; BLOBs take the same way, as rows of a system table.
 * The definitions are kept in tables_ and read again after a new table, a new column or a
 * rollback. Failures leave a code and a text in the Tables object, and changes last once Commit()
 * has succeeded.
 */
#include "database/file/Tables.h"

#include <algorithm>

#include "database/file/TableCursor.h"
#include "platform/ByteOrder.h"
#include "qzruntime/database/KOVADatabase.h"
#include "strings/comparison.h"
#include "strings/numbertext.h"

namespace qz::database {
namespace {
// A BLOB lies in pieces, and is known by the row id of the top one:
//   0 u32 kind   4: 0, up to 4,000 bytes of data   1, up to 500 times: u32 row id of a piece, u32 its length
constexpr uint32_t kData = 0, kIndex = 1;
constexpr size_t kPieceSize = 4000, kEntrySize = 8;
// Column numbers are stored in one byte, 0 to 255, so a table can't have more than this.
constexpr size_t kMostColumns = 256;

// Big-endian, so that the order of the bytes is that of the numbers: WriteBlob() relies on this to
// find the pieces from a given id on.
std::string KeyOfPiece(uint32_t id) {
  std::string key(4, '\0');
  StoreBig<uint32_t>(key.data(), id);
  return key;
}

// The id 0 can't collide with that of a created table, since CreateTable() gives up when it gets
// 0.
std::shared_ptr<const Table> SystemTable(const char* name, std::vector<uint8_t> key) {
  return std::make_shared<const Table>(Table{.name = name, .id = 0, .stream = name, .key = std::move(key)});
}
const Table& SystemBlobs() {
  static auto& table = *new std::shared_ptr<const Table>(SystemTable("sys$blob", {}));
  return *table;
}

std::string ContentsKey(std::string_view name) {
  std::string key(1, '\1');
  AddToKey(key, {FieldType::kText, name});
  return key;
}
// A record here has a head of 18 bytes and then the name, so the key is made from what follows the
// head. The tree has to be made anew from file.root() each time, as an insert may have moved the
// root.
RecordTree Contents(BlockFile& file) {
  auto keyOf = [](std::string_view record) { return ContentsKey(record.substr(18)); };
  return RecordTree(file, file.root(), keyOf, BlockType::kContents);
}

// Makes an empty tree and its entry in the contents: length at 0, transaction at 2, id at 6, root
// block at 10, length of the name at 14, name from 18 on. OpenStream() and NoteRoot() count on the
// root being at 10.
bool CreateStream(BlockFile& file, const std::string& name) {
  if (!file.Reserve(1)) return false;
  std::string record(18, '\0');
  StoreBig<uint16_t>(record.data(), static_cast<uint16_t>(18 + name.size()));
  StoreBig<uint32_t>(record.data() + 2, file.transaction());
  // Takes the place of the highest byte of the transaction number, of which the lower 24 bits
  // remain. Finish() does the same for rows.
  record[2] = 'A';
  StoreBig<uint32_t>(record.data() + 6, file.NewKey());
  StoreBig<uint32_t>(record.data() + 10, file.Add(BlockType::kTable)->number);
  StoreBig<uint32_t>(record.data() + 14, static_cast<uint32_t>(name.size()));
  RecordTree contents = Contents(file);
  if (!contents.Insert(record + name)) return false;
  // The insert can have split the top block. Without this the file would still lead to the old
  // root, and entries would be lost from view.
  if (contents.root() != file.root()) file.SetRoot(contents.root());
  return true;
}
}  // namespace

const std::shared_ptr<const Table>& SystemTables() {
  static auto& table = *new std::shared_ptr<const Table>(SystemTable("sys$tables", {1}));
  return table;
}
const std::shared_ptr<const Table>& SystemFields() {
  static auto& table = *new std::shared_ptr<const Table>(SystemTable("sys$fields", {0, 2}));
  return table;
}

// The pointer leads into this Table, and holds no longer than it does.
const Column* Table::Find(const string& column) const {
  for (const Column& each : columns)
    if (CompareNames(each.name, column) == 0) return &each;
  return nullptr;
}

// ---- Opening ----

std::unique_ptr<Tables> Tables::Open(const std::string& path, int32_t& error) {
  return Load(BlockFile::Open(path, error), error);
}
std::unique_ptr<Tables> Tables::Create(const std::string& path, int32_t& error) {
  auto fill = [](BlockFile& file) {
    return CreateStream(file, "sys$tables") && CreateStream(file, "sys$fields") && CreateStream(file, "sys$blob");
  };
  return Load(BlockFile::Create(path, fill, error), error);
}
// Whatever goes wrong while the definitions are read is reported as kIOError, and the half loaded
// object is given up.
std::unique_ptr<Tables> Tables::Load(std::unique_ptr<BlockFile> file, int32_t& error) {
  if (!file) return nullptr;
  std::unique_ptr<Tables> tables(new Tables(std::move(file)));
  error = tables->LoadTables() ? kNoFileError : kIOError;
  return error ? nullptr : std::move(tables);
}
// Cursors can outlive this object, so they have to let go of it first. begin() is asked for anew
// each time because the set shrinks as they leave.
Tables::~Tables() {
  while (!cursors_.empty()) (*cursors_.begin())->Leave();
}

// Answers false so that a caller can fail and return in one statement.
bool Tables::Fail(int32_t code, string text) {
  errorCode = code;
  errorText = std::move(text);
  return false;
}
bool Tables::FailFile() {
  int32_t error = file_->error();
  return Fail(error, error == kDiskFull ? "The disk or the database file is full"
                                        : "Unable to read or write the database file");
}

// ---- Definitions ----

bool Tables::LoadTables() {
  tables_.clear();
  auto stream = OpenStream(*SystemTables());
  if (!stream) return file_->error() == kFileNotFound;  // a database without tables
  RecordTree::Position at;
  bool ok = stream->rows.Find({}, at);
  for (; ok && at; ok = stream->rows.Next(at)) {
    std::string_view name = FindField(at.record(), 1).value_or(Field{}).value;
    if (!LoadTable(NumberIn(at.record(), 0), TextFrom(name))) return false;
  }
  return ok || FailFile();
}

// The columns of a table lie side by side in sys$fields, as its key begins with the table id. A
// key made from the id alone is thus the beginning of all their keys, and the walk ends at the
// first that begins otherwise.
std::shared_ptr<const Table> Tables::LoadTable(int32_t id, const string& name) {
  auto table = std::make_shared<Table>(Table{.name = name, .id = id, .stream = std::string(ultoa(id).Bytes())});
  std::string row = NewRow();
  AddNumber(row, 0, FieldType::kLong, id);
  std::string prefix = KeyOf(row, {0});
  auto stream = OpenStream(*SystemFields());
  RecordTree::Position at;
  bool ok = stream && stream->rows.Find(prefix, at);
  for (; ok && at && at.key().starts_with(prefix); ok = stream->rows.Next(at)) {
    std::string_view field = at.record();
    std::string_view columnName = FindField(field, 2).value_or(Field{}).value;
    auto number = static_cast<uint8_t>(NumberIn(field, 1));
    table->columns.push_back(
        {number, static_cast<FieldType>(NumberIn(field, 4)), NumberIn(field, 3) != 0, TextFrom(columnName)});
    auto place = static_cast<size_t>(NumberIn(field, 5));
    // Columns that aren't in the primary key have no place there.
    if (!place || place > kMostColumns) continue;
    // Columns come by name, not by their place in the key. With the key (B, A), A comes first with
    // place 2: the key grows to two entries and A goes to the second; B then fills the first.
    if (table->key.size() < place) table->key.resize(place);
    table->key[place - 1] = number;
  }
  if (!ok) return FailFile(), nullptr;
  // The older definition of the same table gives way. Who still holds it, such as a cursor, keeps
  // it unchanged through its shared_ptr.
  std::erase_if(tables_, [&](auto& old) { return old->id == id; });
  tables_.insert(tables_.begin(), table);
  return table;
}

std::shared_ptr<const Table> Tables::Find(const string& name) const {
  for (auto& table : tables_)
    if (CompareNames(table->name, name) == 0) return table;
  return nullptr;
}

// keyPlace counts from 1; with 0 the field is left out, and the column isn't part of the key.
bool Tables::StoreColumn(int32_t table, const Column& column, size_t keyPlace) {
  Draft draft;
  AddNumber(draft.row, 0, FieldType::kLong, table);
  AddNumber(draft.row, 1, FieldType::kLong, column.number);
  AddField(draft.row, 2, FieldType::kText, column.name.Bytes());
  AddNumber(draft.row, 3, FieldType::kShort, column.mayBeNull);
  AddNumber(draft.row, 4, FieldType::kShort, static_cast<int32_t>(column.type));
  if (keyPlace) AddNumber(draft.row, 5, FieldType::kShort, static_cast<int32_t>(keyPlace));
  return Store(*SystemFields(), draft);
}

// Of two columns with one name the second is refused; all others are there.
bool Tables::CreateTable(const string& name, std::vector<Column> columns, const std::vector<uint8_t>& key) {
  errorCode = 0;
  string failed = "Unable to create " + name + " ";
  if (Find(name)) return Fail(kDBFileTableExists, failed + "because it already exists");
  for (const Column& column : columns)
    if (!CanStore(column.type))
      return Fail(kDBFileUnsupportedType, failed + "because an unsupported column type was used");
  // One number serves as the table id and, written out, as the name of its tree. 0 means that
  // there was none to be had.
  auto id = static_cast<int32_t>(file_->NewKey());
  if (!id || columns.size() > kMostColumns || key.size() > kMostColumns ||
      !CreateStream(*file_, std::string(ultoa(id).Bytes())))
    return Fail(kDBFileInternalError, failed + "due to an internal error");

  Draft draft;
  AddNumber(draft.row, 0, FieldType::kLong, id);
  AddField(draft.row, 1, FieldType::kText, name.Bytes());
  if (!Store(*SystemTables(), draft)) return false;
  bool ok = true;
  for (size_t i = 0; i < columns.size(); ++i) {
    columns[i].number = static_cast<uint8_t>(i);
    // Gives the place in the key from 1, or 0 if the column isn't in it. With the key {2, 0},
    // column 0 is met at once and rend() - last is 2; column 2 gives 1; for column 1 the search
    // ends at rend(), which gives 0.
    auto last = std::find(key.rbegin(), key.rend(), columns[i].number);
    // With &= the call is made even after a failure, so the columns behind a refused one are still
    // stored.
    ok &= StoreColumn(id, columns[i], static_cast<size_t>(key.rend() - last));
  }
  // LoadTable() comes first, so that tables_ shows what was really stored even when a column
  // failed and the answer is false.
  return LoadTable(id, name) && ok;
}

bool Tables::AddColumn(const string& tableName, Column column) {
  errorCode = 0;
  auto table = Find(tableName);
  if (!table)
    return Fail(kDBFileWrongValue,
                "Unable to add column " + column.name + " because table '" + tableName + "' doesn't exist");
  string failed = "Unable to add " + column.name + " ";
  if (!CanStore(column.type)) return Fail(kDBFileUnsupportedType, failed + "because an unsupported  type was used");
  // The lowest number that is free is taken: with 0, 1 and 3 in use it is 2. isTaken refers to
  // this variable, and so follows it as it grows.
  size_t number = 0;
  auto isTaken = [&](const Column& other) { return other.number == number; };
  while (std::any_of(table->columns.begin(), table->columns.end(), isTaken)) ++number;
  if (number >= kMostColumns) return Fail(kDBFileInternalError, failed + "due to an internal error");
  column.number = static_cast<uint8_t>(number);
  return StoreColumn(table->id, column, 0) && LoadTable(table->id, table->name);
}

// ---- Rows ----

std::optional<Tables::Stream> Tables::OpenStream(const Table& table) {
  RecordTree contents = Contents(*file_);
  RecordTree::Position entry;
  std::string key = ContentsKey(table.stream);
  if (!contents.Find(key, entry)) return {};
  // Find() stops at the first key that isn't smaller, which can be another name's. Only an equal
  // one is the entry. LoadTables() tells this case by kFileNotFound from a real failure to read.
  if (!entry || entry.CompareKey(key) != 0) return file_->Fail(kFileNotFound), std::nullopt;
  auto keyOf = [columns = &table.key](std::string_view row) { return KeyOf(row, *columns); };
  RecordTree rows(*file_, LoadBig<uint32_t>(entry.record().data() + 10), keyOf);
  return Stream{std::move(contents), std::move(rows), std::move(entry)};
}

// Nowhere, where it is gone.
bool Tables::FindRow(Stream& stream, const RowPlace& place, RecordTree::Position& at) {
  bool ok = stream.rows.Find(place.key, at);
  while (ok && at) {
    if (at.CompareKey(place.key) != 0) return at = {}, true;
    if (IdOf(at.record()) == place.id) return true;
    ok = stream.rows.Next(at);
  }
  return ok;
}

// Writes to the contents only if the root is another one, so that an ordinary insert leaves that
// block alone.
void Tables::Stream::NoteRoot() {
  if (LoadBig<uint32_t>(entry.record().data() + 10) != rows.root())
    StoreBig<uint32_t>(contents.Change(entry) + 10, rows.root());
}

// Numbers, dates and truths can't be empty: such a text is a null, if there may be one.
static bool IsNull(const Column& column, const string& text) {
  return text.empty() && column.mayBeNull && !MayBeEmpty(static_cast<uint8_t>(column.type));
}

// As it is stored. Nothing: the column can't have it.
std::optional<std::string> Tables::ValueFor(const Column& column, const string& text, Draft& draft) {
  if (IsBlob(column.type)) {
    // The BLOB itself waits in the draft, with a pointer to its column, which has to live as long.
    // Four zero bytes keep room for its id, so the row already has its final length when Finish()
    // measures it.
    draft.blobs.emplace_back(&column, text);
    return std::string(4, '\0');
  }
  if (IsNumber({static_cast<uint8_t>(column.type), {}}) && LosesDigits(text))
    return Fail(kDBFileWrongValue, "Invalid number"), std::nullopt;
  const char* problem = "";
  auto value = ValueFrom(text, column.type, problem);
  if (!value) Fail(kDBFileWrongValue, problem);
  return value;
}

// An equal BLOB isn't written anew: who has read the row can still change it.
bool Tables::HoldsBlob(std::string_view row, const Column& column, std::string_view data) {
  Field field = FindField(row, column.number).value_or(Field{});
  std::string held;
  return IsBlob(field.type) && VisitBlob(LoadBig<uint32_t>(field.value.data()), &held) && held == data;
}

// All other fields stay as they are, also those of columns that the table got later.
bool Tables::Apply(const std::vector<Change>& changes, const Table& table, Draft& draft) {
  for (const Change& change : changes) {
    auto column = std::find_if(table.columns.begin(), table.columns.end(),
                               [&](const Column& each) { return each.number == change.column; });
    if (column == table.columns.end()) continue;
    Field field;
    // Declared out here because the field refers to its bytes, which must still be there for
    // SetField().
    std::optional<std::string> value;
    // If this doesn't hold, the field stays as it was made, empty, and the column becomes null,
    // provided that it may be.
    if (!change.isNull && !IsNull(*column, change.text)) {
      if (IsBlob(column->type) && HoldsBlob(draft.row, *column, change.text.Bytes())) continue;
      if (!(value = ValueFor(*column, change.text, draft))) return false;
      field = {column->type, *value};
    } else if (!column->mayBeNull) {
      return Fail(kDBFileWrongValue, "NotNull column violation");
    }
    if (!SetField(draft.row, change.column, field)) return file_->Fail(kIOError) || FailFile();
  }
  return true;
}

// Only for tables with a primary key: in the others rows are ordered by their id, which is new for
// each.
bool Tables::HasFreeKey(const Table& table, Stream& stream, std::string_view row) {
  std::string key = KeyOf(row, table.key);
  RecordTree::Position at;
  if (!stream.rows.Find(key, at)) return FailFile();
  return !at || at.CompareKey(key) != 0 || Fail(kDBFileDuplicateKey, "Insert failed: primary key violation");
}

// The length is checked before any BLOB is written, so a row that is too long costs nothing to
// refuse. Each BLOB leaves the list once its id is in the row; after a failure the rows of those
// not yet written still have the id 0.
bool Tables::Finish(Draft& draft) {
  std::string& row = draft.row;
  if (row.size() > kLongestRecord) return Fail(kDBFileRowTooLong, "Insert failed: data too long");
  for (; !draft.blobs.empty(); draft.blobs.pop_back()) {
    auto& [column, text] = draft.blobs.back();
    uint32_t blob = 0;
    // A full disk keeps the code and text that it left; any other reason is replaced by the more
    // general one.
    if (!WriteBlob(text.Bytes(), blob))
      return errorCode != kDiskFull && Fail(kDBFileBlobNotWritten, "Error writing BLOB");
    char bytes[4];
    StoreBig<uint32_t>(bytes, blob);
    (void)SetField(row, column->number, {column->type, {bytes, sizeof bytes}});
  }
  StoreBig<uint16_t>(row.data(), static_cast<uint16_t>(row.size()));
  StoreBig<uint32_t>(row.data() + 2, file_->transaction());
  row[2] = 'A';
  return true;
}

bool Tables::Insert(Stream& stream, std::string_view row) {
  if (!stream.rows.Insert(row)) return FailFile();
  stream.NoteRoot();
  return true;
}

// The key is checked before Finish(), so that a duplicate is refused without writing its BLOBs.
bool Tables::Store(const Table& table, Draft& draft) {
  auto stream = OpenStream(table);
  if (!stream) return FailFile();
  if (!table.key.empty() && !HasFreeKey(table, *stream, draft.row)) return false;
  auto insert = [&] {
    uint32_t id = file_->NewKey();
    if (!id) return file_->Fail(kDiskFull) || FailFile();
    StoreBig<uint32_t>(draft.row.data() + 6, id);
    return Insert(*stream, draft.row);
  };
  if (Finish(draft) && insert()) return true;
  // Compared with an empty row every BLOB of the draft is superfluous, so those already written
  // are deleted. For the system tables this does nothing, as they aren't in tables_.
  DropBlobs(table, draft.row, NewRow());
  return false;
}

bool Tables::Insert(const string& tableName, const std::vector<NamedValue>& values) {
  errorCode = 0;
  auto table = Find(tableName);
  if (!table) return Fail(kDBFileWrongValue, "Unknown table " + tableName);
  std::vector<const Column*> columns;
  // Unknown names give null here. They are refused below, before the first value is converted.
  for (const NamedValue& value : values) columns.push_back(table->Find(value.column));
  for (const Column& column : table->columns)
    if (!column.mayBeNull && std::find(columns.begin(), columns.end(), &column) == columns.end())
      return Fail(kDBFileWrongValue, "NotNull column violation");
  Draft draft;
  for (size_t i = 0; i < values.size(); ++i)
    if (!columns[i]) return Fail(kDBFileWrongValue, "Unknown column " + values[i].column);
  for (size_t i = 0; i < values.size(); ++i) {
    // A null isn't stored at all: a field that is missing from the row is one. An empty text for a
    // column that may not be null goes on to ValueFor(), which decides whether the type can have
    // it.
    if (IsNull(*columns[i], values[i].text)) continue;
    auto value = ValueFor(*columns[i], values[i].text, draft);
    if (!value) return false;
    AddField(draft.row, columns[i]->number, columns[i]->type, *value);
  }
  return Store(*table, draft);
}

// ---- BLOBs ----

bool Tables::WritePiece(uint32_t kind, std::string_view content, uint32_t& id) {
  std::string piece(4, '\0');
  StoreBig<uint32_t>(piece.data(), kind);
  Draft draft;
  AddField(draft.row, 1, FieldType::kBinary, piece.append(content));
  if (!Store(SystemBlobs(), draft)) return false;
  id = IdOf(draft.row);
  return true;
}

// Where there is no room for all of it, nothing stays.
bool Tables::WriteBlob(std::string_view data, uint32_t& id) {
  const uint32_t first = file_->nextKey();
  if (WritePieces(data, id)) return true;
  auto stream = OpenStream(SystemBlobs());
  RecordTree::Position at;
  while (stream && stream->rows.Find(KeyOfPiece(first), at) && at && IdOf(at.record()) < file_->nextKey())
    if (!stream->rows.Delete(at)) break;
  return false;
}

// Up to 4,000 bytes, also none at all, make a single piece. 8,500 bytes make pieces of 4,000,
// 4,000 and 500 and an index of three entries, written last, whose id is the BLOB's.
bool Tables::WritePieces(std::string_view data, uint32_t& id) {
  if (data.size() <= kPieceSize) return WritePiece(kData, data, id);
  std::string index;
  auto add = [&](size_t length) {
    index.resize(index.size() + kEntrySize);
    StoreBig<uint32_t>(index.data() + index.size() - 8, id);
    StoreBig<uint32_t>(index.data() + index.size() - 4, static_cast<uint32_t>(length));
  };
  for (size_t at = 0; at < data.size(); at += kPieceSize) {
    // A full index is written and becomes the first entry of the next one, with the length of all
    // data so far. This happens when another piece follows: exactly 2,000,000 bytes fit in one
    // index of 500 entries, while one byte more gives a second with two entries, of lengths
    // 2,000,000 and 1.
    if (index.size() == 500 * kEntrySize) {
      if (!WritePiece(kIndex, index, id)) return false;
      index.clear();
      // `id` is that of the index just written; add() takes it from there.
      add(at);
    }
    std::string_view piece = data.substr(at, kPieceSize);
    if (!WritePiece(kData, piece, id)) return false;
    add(piece.size());
  }
  return WritePiece(kIndex, index, id);
}

// Those that a row had before it was changed or deleted, or would have got. The table may have more columns by now than
// the caller knows. What can't be read stays in the file: that is no reason to keep the row.
void Tables::DropBlobs(const Table& table, std::string_view before, std::string_view row) {
  auto current = std::find_if(tables_.begin(), tables_.end(), [&](auto& each) { return each->id == table.id; });
  if (current == tables_.end()) return;
  for (const Column& column : (*current)->columns) {
    if (!IsBlob(column.type)) continue;
    Field old = FindField(before, column.number).value_or(Field{});
    Field now = FindField(row, column.number).value_or(Field{});
    if (IsBlob(old.type) && old.value != now.value) (void)VisitBlob(LoadBig<uint32_t>(old.value.data()), nullptr);
  }
}

// Goes through the pieces from the top one, with a list of ids instead of recursion. With `data`
// it appends their content and stops at the first fault; without, it deletes them and passes over
// those that are missing or unreadable, so that as many as possible go.
bool Tables::VisitBlob(uint32_t id, std::string* data) {
  auto stream = OpenStream(SystemBlobs());
  if (!stream) return false;
  std::vector<uint32_t> waiting{id};
  uint64_t most = uint64_t{file_->count()} * kBlockSize;  // of a damaged file the pieces could lead in circles
  while (!waiting.empty()) {
    std::string key = KeyOfPiece(waiting.back());
    waiting.pop_back();
    RecordTree::Position at;
    if (!stream->rows.Find(key, at)) {
      if (data) return false;
      continue;
    }
    std::string_view piece;
    if (at && at.CompareKey(key) == 0) piece = FindField(at.record(), 1).value_or(Field{}).value;
    if (piece.size() < 4 || piece.size() > most) {
      // If nothing has been read yet and the piece isn't there, the BLOB is taken to be gone,
      // which Read() reports as 208. A gap further on is an error of the file.
      if (data) return file_->Fail(piece.empty() && data->empty() ? kFileNotFound : kIOError);
      continue;
    }
    most -= piece.size();
    uint32_t kind = LoadBig<uint32_t>(piece.data());
    piece.remove_prefix(4);
    if (kind == kIndex) {
      // Entries are put on the list from the last to the first, as it is taken from at its end:
      // the data thus comes in order. An incomplete entry at the end is left out: of 27 bytes, 24
      // count.
      for (size_t end = piece.size() / kEntrySize * kEntrySize; end; end -= kEntrySize)
        waiting.push_back(LoadBig<uint32_t>(piece.data() + end - kEntrySize));
    } else if (data) {
      if (kind != kData) return file_->Fail(kIOError);
      *data += piece;
    }
    // Comes last, since `piece` lies in the record that goes with this; the ids of an index are on
    // the list by then.
    if (!data && !stream->rows.Delete(at)) return false;
  }
  return true;
}

// After a failure an empty BLOB is returned, so it can be told from a real one by errorCode alone.
// That isn't set to 0 here: who wants to know about this one value has to do so before.
Value Tables::Read(const Field& field, ValueBuffer& buffer) {
  if (!IsBlob(field.type)) return ValueOf(field, buffer.number);
  buffer.blob.clear();
  if (!VisitBlob(LoadBig<uint32_t>(field.value.data()), &buffer.blob)) {
    buffer.blob.clear();
    if (file_->error() == kFileNotFound)
      Fail(208, "This value has been changed or deleted since its row was read");
    else
      FailFile();
  }
  return {static_cast<uint8_t>(field.type), buffer.blob};
}

// ---- Transactions ----

bool Tables::Commit() {
  errorCode = 0;
  return file_->Commit() || FailFile();
}
// The cursors forget the new keys of rows first, as those rows get their old keys back. The
// definitions are then read again, since tables and columns made since the last commit are gone.
bool Tables::Rollback() {
  errorCode = 0;
  for (TableCursor* cursor : cursors_) cursor->ForgetMoves();
  return (file_->Rollback() && LoadTables()) || FailFile();
}
}  // namespace qz::database
