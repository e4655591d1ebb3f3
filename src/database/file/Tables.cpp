#include "database/file/Tables.h"

#include <algorithm>

#include "database/file/TableCursor.h"
#include "platform/ByteOrder.h"
#include "strings/comparison.h"
#include "strings/numbertext.h"

namespace qz::database {
namespace {
// A BLOB lies in pieces, and is known by the row id of the top one:
//   0 u32 kind   4: 0, up to 4,000 bytes of data   1, up to 500 times: u32 row id of a piece, u32 its length
constexpr uint32_t kData = 0, kIndex = 1;
constexpr size_t kPieceSize = 4000, kEntrySize = 8;
constexpr size_t kMostColumns = 256;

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
RecordTree Contents(BlockFile& file) {
  auto keyOf = [](std::string_view record) { return ContentsKey(record.substr(18)); };
  return RecordTree(file, file.root(), keyOf, BlockType::kContents);
}

bool CreateStream(BlockFile& file, const std::string& name) {
  if (!file.Reserve(1)) return false;
  std::string record(18, '\0');
  StoreBig<uint16_t>(record.data(), static_cast<uint16_t>(18 + name.size()));
  StoreBig<uint32_t>(record.data() + 2, file.transaction());
  record[2] = 'A';
  StoreBig<uint32_t>(record.data() + 6, file.NewKey());
  StoreBig<uint32_t>(record.data() + 10, file.Add(BlockType::kTable)->number);
  StoreBig<uint32_t>(record.data() + 14, static_cast<uint32_t>(name.size()));
  RecordTree contents = Contents(file);
  if (!contents.Insert(record + name)) return false;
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

const Column* Table::Find(const string& column) const {
  for (const Column& each : columns)
    if (CompareNames(each.name, column) == 0) return &each;
  return nullptr;
}

// ---- Opening ----

std::unique_ptr<Tables> Tables::Open(const std::string& path) {
  int32_t error = 0;
  return Load(BlockFile::Open(path, error));
}
std::unique_ptr<Tables> Tables::Create(const std::string& path) {
  int32_t error = 0;
  auto fill = [](BlockFile& file) {
    return CreateStream(file, "sys$tables") && CreateStream(file, "sys$fields") && CreateStream(file, "sys$blob");
  };
  return Load(BlockFile::Create(path, fill, error));
}
std::unique_ptr<Tables> Tables::Load(std::unique_ptr<BlockFile> file) {
  std::unique_ptr<Tables> tables(file ? new Tables(std::move(file)) : nullptr);
  return tables && tables->LoadTables() ? std::move(tables) : nullptr;
}
Tables::~Tables() {
  while (!cursors_.empty()) (*cursors_.begin())->Leave();
}

bool Tables::Fail(int32_t code, string text) {
  errorCode = code;
  errorText = std::move(text);
  return false;
}
bool Tables::FailFile() { return Fail(file_->error(), "Unable to read or write the database file"); }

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
    if (!place || place > kMostColumns) continue;
    if (table->key.size() < place) table->key.resize(place);
    table->key[place - 1] = number;
  }
  if (!ok) return FailFile(), nullptr;
  std::erase_if(tables_, [&](auto& old) { return old->id == id; });
  tables_.insert(tables_.begin(), table);
  return table;
}

std::shared_ptr<const Table> Tables::Find(const string& name) const {
  for (auto& table : tables_)
    if (CompareNames(table->name, name) == 0) return table;
  return nullptr;
}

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
  if (Find(name)) return Fail(2000, failed + "because it already exists");
  for (const Column& column : columns)
    if (!CanStore(column.type)) return Fail(2002, failed + "because an unsupported column type was used");
  auto id = static_cast<int32_t>(file_->NewKey());
  if (columns.size() > kMostColumns || key.size() > kMostColumns ||
      !CreateStream(*file_, std::string(ultoa(id).Bytes())))
    return Fail(2001, failed + "due to an internal error");

  Draft draft;
  AddNumber(draft.row, 0, FieldType::kLong, id);
  AddField(draft.row, 1, FieldType::kText, name.Bytes());
  if (!Store(*SystemTables(), draft)) return false;
  bool ok = true;
  for (size_t i = 0; i < columns.size(); ++i) {
    columns[i].number = static_cast<uint8_t>(i);
    auto last = std::find(key.rbegin(), key.rend(), columns[i].number);
    ok &= StoreColumn(id, columns[i], static_cast<size_t>(key.rend() - last));
  }
  return LoadTable(id, name) && ok;
}

bool Tables::AddColumn(const string& tableName, Column column) {
  errorCode = 0;
  auto table = Find(tableName);
  if (!table)
    return Fail(2003, "Unable to add column " + column.name + " because table '" + tableName + "' doesn't exist");
  string failed = "Unable to add " + column.name + " ";
  if (!CanStore(column.type)) return Fail(2002, failed + "because an unsupported  type was used");
  size_t number = 0;
  auto isTaken = [&](const Column& other) { return other.number == number; };
  while (std::any_of(table->columns.begin(), table->columns.end(), isTaken)) ++number;
  if (number >= kMostColumns) return Fail(2001, failed + "due to an internal error");
  column.number = static_cast<uint8_t>(number);
  return StoreColumn(table->id, column, 0) && LoadTable(table->id, table->name);
}

// ---- Rows ----

std::optional<Tables::Stream> Tables::OpenStream(const Table& table) {
  RecordTree contents = Contents(*file_);
  RecordTree::Position entry;
  std::string key = ContentsKey(table.stream);
  if (!contents.Find(key, entry)) return {};
  if (!entry || entry.key() != key) return file_->Fail(kFileNotFound), std::nullopt;
  auto keyOf = [columns = &table.key](std::string_view row) { return KeyOf(row, *columns); };
  RecordTree rows(*file_, LoadBig<uint32_t>(entry.record().data() + 10), keyOf);
  return Stream{std::move(contents), std::move(rows), std::move(entry)};
}

// Nowhere, where it is gone.
bool Tables::FindRow(Stream& stream, const RowPlace& place, RecordTree::Position& at) {
  bool ok = stream.rows.Find(place.key, at);
  while (ok && at && at.key() == place.key && IdOf(at.record()) != place.id) ok = stream.rows.Next(at);
  if (ok && at && at.key() != place.key) at = {};
  return ok;
}

bool Tables::AddValue(Draft& draft, const Column& column, const string& text) {
  if (IsBlob(column.type)) {
    AddNumber(draft.row, column.number, column.type, 0);
    draft.blobs.emplace_back(draft.row.size() - 4, text);
    return true;
  }
  const char* problem = "";
  auto value = ValueFrom(text, column.type, problem);
  if (!value) return Fail(2003, problem);
  AddField(draft.row, column.number, column.type, *value);
  return true;
}

// A changed row may have the key that it had.
bool Tables::Store(const Table& table, Draft& draft, const std::string& oldKey) {
  std::string& row = draft.row;
  if (row.size() > kLongestRecord) return Fail(2006, "Insert failed: data too long");
  auto stream = OpenStream(table);
  if (!stream) return FailFile();
  if (!table.key.empty()) {
    std::string key = KeyOf(row, table.key);
    RecordTree::Position at;
    if (!stream->rows.Find(key, at)) return FailFile();
    if (at && at.key() == key && key != oldKey) return Fail(2005, "Insert failed: primary key violation");
  }
  for (auto& [place, text] : draft.blobs) {
    uint32_t id = 0;
    if (!WriteBlob(text.Bytes(), id)) return Fail(2004, "Error writing BLOB");
    StoreBig<uint32_t>(row.data() + place, id);
  }

  StoreBig<uint16_t>(row.data(), static_cast<uint16_t>(row.size()));
  StoreBig<uint32_t>(row.data() + 2, file_->transaction());
  row[2] = 'A';
  StoreBig<uint32_t>(row.data() + 6, file_->NewKey());
  uint32_t root = stream->rows.root();
  if (!stream->rows.Insert(row)) return FailFile();
  if (stream->rows.root() != root) StoreBig<uint32_t>(stream->contents.Change(stream->entry) + 10, stream->rows.root());
  return true;
}

bool Tables::Insert(const string& tableName, const std::vector<NamedValue>& values) {
  errorCode = 0;
  auto table = Find(tableName);
  if (!table) return Fail(2003, "Unknown table " + tableName);
  std::vector<const Column*> columns;
  for (const NamedValue& value : values) columns.push_back(table->Find(value.column));
  for (const Column& column : table->columns)
    if (!column.mayBeNull && std::find(columns.begin(), columns.end(), &column) == columns.end())
      return Fail(2003, "NotNull column violation");
  Draft draft;
  for (size_t i = 0; i < values.size(); ++i)
    if (!columns[i]) return Fail(2003, "Unknown column " + values[i].column);
  for (size_t i = 0; i < values.size(); ++i)
    if (!AddValue(draft, *columns[i], values[i].text)) return false;
  return Store(*table, draft);
}

bool Tables::Update(const Table& table, std::string& row, RowPlace& place, const std::vector<Change>& changes) {
  errorCode = 0;
  Draft draft;
  std::vector<uint32_t> oldBlobs;
  for (const Column& column : table.columns) {
    auto change =
        std::find_if(changes.begin(), changes.end(), [&](const Change& each) { return each.column == column.number; });
    Field old = FindField(row, column.number).value_or(Field{});
    if (change == changes.end()) {
      if (old.type != FieldType::kNull) AddField(draft.row, column.number, old.type, old.value);
      continue;
    }
    if (IsBlob(old.type)) oldBlobs.push_back(LoadBig<uint32_t>(old.value.data()));
    if (change->isNull) {
      if (!column.mayBeNull) return Fail(2003, "NotNull column violation");
    } else if (!AddValue(draft, column, change->text)) {
      return false;
    }
  }
  RecordTree::Position at;
  auto stream = OpenStream(table);
  if (!stream || !FindRow(*stream, place, at)) return FailFile();
  if (!at) return Fail(208, "Mismatched update fields");
  at = {};
  if (!Store(table, draft, place.key) || !Delete(table, place)) return false;
  for (uint32_t id : oldBlobs)
    if (!VisitBlob(id, nullptr)) return FailFile();
  row = draft.row;
  place = {KeyOf(row, table.key), IdOf(row)};
  return true;
}

bool Tables::Delete(const Table& table, const RowPlace& place) {
  errorCode = 0;
  RecordTree::Position at;
  auto stream = OpenStream(table);
  if (!stream || !FindRow(*stream, place, at)) return FailFile();
  if (!at) return Fail(208, "Mismatched update fields");
  return stream->rows.Delete(at) || FailFile();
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

bool Tables::WriteBlob(std::string_view data, uint32_t& id) {
  if (data.size() <= kPieceSize) return WritePiece(kData, data, id);
  std::string index;
  auto add = [&](size_t length) {
    index.resize(index.size() + kEntrySize);
    StoreBig<uint32_t>(index.data() + index.size() - 8, id);
    StoreBig<uint32_t>(index.data() + index.size() - 4, static_cast<uint32_t>(length));
  };
  for (size_t at = 0; at < data.size(); at += kPieceSize) {
    if (index.size() == 500 * kEntrySize) {
      if (!WritePiece(kIndex, index, id)) return false;
      index.clear();
      add(at);
    }
    std::string_view piece = data.substr(at, kPieceSize);
    if (!WritePiece(kData, piece, id)) return false;
    add(piece.size());
  }
  return WritePiece(kIndex, index, id);
}

bool Tables::VisitBlob(uint32_t id, std::string* data) {
  auto stream = OpenStream(SystemBlobs());
  if (!stream) return false;
  std::vector<uint32_t> waiting{id};
  uint64_t most = uint64_t{file_->count()} * kBlockSize;  // of a damaged file the pieces could lead in circles
  while (!waiting.empty()) {
    std::string key(4, '\0');
    StoreBig<uint32_t>(key.data(), waiting.back());
    waiting.pop_back();
    RecordTree::Position at;
    if (!stream->rows.Find(key, at)) return false;
    std::string_view piece;
    if (at && at.key() == key) piece = FindField(at.record(), 1).value_or(Field{}).value;
    if (piece.size() < 4 || piece.size() > most) {
      if (data) return file_->Fail(kIOError);
      continue;
    }
    most -= piece.size();
    uint32_t kind = LoadBig<uint32_t>(piece.data());
    piece.remove_prefix(4);
    if (kind == kIndex) {
      for (size_t end = piece.size() / kEntrySize * kEntrySize; end; end -= kEntrySize)
        waiting.push_back(LoadBig<uint32_t>(piece.data() + end - kEntrySize));
    } else if (kind != kData) {
      return file_->Fail(kIOError);
    } else if (data) {
      *data += piece;
    }
    if (!data && !stream->rows.Delete(at)) return false;
  }
  return true;
}

Value Tables::Read(const Field& field, ValueBuffer& buffer) {
  if (!IsBlob(field.type)) return ValueOf(field, buffer.number);
  buffer.blob.clear();
  if (!VisitBlob(LoadBig<uint32_t>(field.value.data()), &buffer.blob)) buffer.blob.clear();
  return {static_cast<uint8_t>(field.type), buffer.blob};
}

// ---- Transactions ----

bool Tables::Commit() {
  errorCode = 0;
  return file_->Commit() || FailFile();
}
bool Tables::Rollback() {
  errorCode = 0;
  for (TableCursor* cursor : cursors_) cursor->LetGo();
  return (file_->Rollback() && LoadTables()) || FailFile();
}
}  // namespace qz::database
