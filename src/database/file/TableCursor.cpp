#include "database/file/TableCursor.h"

#include <algorithm>

namespace qz::database {
namespace {
Condition AsList(Condition condition) {
  if (condition.operation == kDBAnd) return condition;
  Condition list;
  list.children.push_back(std::move(condition));
  return list;
}

// Of a row's column, or of what it must equal.
uint64_t HashOf(const Field& field, Tables& tables) {
  ValueBuffer buffer;
  return HashOf(tables.Read(field, buffer));
}
uint64_t HashOfWanted(const Condition& condition, Tables& tables) {
  if (condition.stored) return HashOf({condition.type, *condition.stored}, tables);
  return HashOf(Value{static_cast<uint8_t>(condition.type), condition.value.Bytes()});
}
}  // namespace

TableCursor::TableCursor(Tables& tables, std::shared_ptr<const Table> table, Condition condition)
    : tables_(&tables),
      table_(std::move(table)),
      condition_(AsList(std::move(condition))),
      ownCount_(condition_.children.size()),
      firstNewId_(tables.file_->nextKey()) {
  tables.cursors_.insert(this);
}

void TableCursor::Leave() {
  if (!tables_) return;
  at_ = {};
  stream_.reset();
  tables_->cursors_.erase(this);
  tables_ = nullptr;
  isOnRow_ = false;
}

void TableCursor::Restart() {
  if (!tables_) return;
  firstNewId_ = tables_->file_->nextKey();
  hasBegun_ = isWalking_ = false;
  if (numbered_) next_ = 0;
}

void TableCursor::Require(uint8_t column, const Value& value) {
  auto& all = condition_.children;
  auto required = std::find_if(all.begin() + static_cast<std::ptrdiff_t>(ownCount_), all.end(),
                               [&](const Condition& each) { return each.column == column; });
  if (required == all.end()) {
    auto definition = std::find_if(table_->columns.begin(), table_->columns.end(),
                                   [&](const Column& each) { return each.number == column; });
    required = all.insert(all.end(), Condition{.column = column, .type = definition->type});
  }
  required->operation = kDBEqual;
  required->Want(value);
  // An OR of nothing is met by no row.
  if (value.type == kDBNull || !(required->stored || IsBlob(required->type))) required->operation = kDBOr;
  hasBegun_ = isWalking_ = false;
}

void TableCursor::Begin() {
  hasBegun_ = true;
  late_.clear();
  const auto& all = condition_.children;
  auto required = all.begin() + static_cast<std::ptrdiff_t>(ownCount_);
  if (std::any_of(required, all.end(), [](const Condition& each) { return each.operation == kDBOr; })) return;
  auto isKey = [&](const Condition& each) { return !table_->key.empty() && each.column == table_->key[0]; };
  isWalking_ = required == all.end() || std::any_of(required, all.end(), isKey) || !std::exchange(hasWalked_, true);
  if (isWalking_) {
    moved_.clear();
    KeyRange range = KeyRangeOf(condition_, *table_);
    passed_ = RowPlace{std::move(range.first), UINT32_MAX};
    last_ = std::move(range.last);
    return;
  }
  if (!noted_) NoteRows();
  auto [first, last] = noted_->equal_range(HashOfWanted(*required, *tables_));
  for (; first != last; ++first) late_.push_back(first->second);
  std::sort(late_.begin(), late_.end(), [](const RowPlace& a, const RowPlace& b) { return a.key > b.key; });
}

void TableCursor::NoteRows() {
  Condition own = condition_;
  uint8_t column = own.children[ownCount_].column;
  own.children.resize(ownCount_);
  TableCursor all(*tables_, table_, std::move(own));
  noted_.emplace();
  while (all.Next()) {
    Field field = FindField(all.row_, column).value_or(Field{});
    if (field.type != FieldType::kNull) noted_->emplace(HashOf(field, *tables_), PlaceOf(all.row_, *table_));
  }
}

bool TableCursor::OpenStream() {
  if (stream_ && version_ == tables_->file_->version()) return true;
  at_ = {};
  stream_.reset();
  stream_ = tables_->OpenStream(*table_);
  version_ = tables_->file_->version();
  return stream_.has_value();
}

bool TableCursor::Step() {
  if (at_ && !passed_ && version_ == tables_->file_->version()) return stream_->rows.Next(at_);
  RowPlace passed = passed_ ? std::move(*passed_) : Passed();
  passed_.reset();
  bool ok = OpenStream() && stream_->rows.Find(passed.key, at_);
  while (ok && at_ && IdOf(at_.record()) >= passed.id && at_.CompareKey(passed.key) == 0) ok = stream_->rows.Next(at_);
  return ok;
}

// Nowhere, where the row is gone.
bool TableCursor::StepToLate() {
  RowPlace place = std::move(late_.back());
  late_.pop_back();
  if (auto moved = moved_.find(place.id); moved != moved_.end()) place.key = moved->second;
  return OpenStream() && tables_->FindRow(*stream_, place, at_);
}

size_t TableCursor::NumberRows() {
  if (numbered_ || !tables_) return numbered_ ? numbered_->size() : 0;
  TableCursor all(*tables_, table_, condition_);
  numbered_.emplace();
  while (all.Next()) numbered_->push_back(PlaceOf(all.row_, *table_));
  return numbered_->size();
}
bool TableCursor::GoOnWith(size_t row) {
  if (numbered_) next_ = row;
  return numbered_.has_value();
}

bool TableCursor::NumberRowsAs(const TableCursor& other) {
  if (!other.numbered_) return false;
  numbered_ = other.numbered_;
  moved_ = other.moved_;
  return true;
}

bool TableCursor::NextByNumber() {
  while (next_ < numbered_->size()) {
    late_.assign(1, (*numbered_)[next_]);
    if (!StepToLate()) {
      tables_->FailFile();
      Leave();
      return false;
    }
    if (at_) {
      ++next_;
      passed_.reset();
      row_ = at_.record();
      return isOnRow_ = true;
    }
    numbered_->erase(numbered_->begin() + static_cast<std::ptrdiff_t>(next_));
  }
  return false;
}

bool TableCursor::Next() {
  isOnRow_ = false;
  if (!tables_) return false;
  if (numbered_) return NextByNumber();
  if (!hasBegun_) Begin();
  while (isWalking_ || !late_.empty()) {
    if (!(isWalking_ ? Step() : StepToLate())) {
      tables_->FailFile();
      Leave();
      return false;
    }
    if (isWalking_ && (!at_ || at_.IsBehindAll(last_))) {
      isWalking_ = false;
      continue;
    }
    std::string_view row = at_ ? at_.record() : std::string_view();
    if (!at_ || !Meets(row, condition_, *tables_)) continue;
    uint32_t id = IdOf(row);
    bool isNew = id - firstNewId_ < tables_->file_->nextKey() - firstNewId_;  // also where the numbers began anew
    if (isNew || (isWalking_ && !moved_.empty() && moved_.contains(id))) continue;
    row_ = row;
    return isOnRow_ = true;
  }
  return false;
}

// ---- Changes ----

// Puts the position on its row. False with an error where that isn't any more what it was.
bool TableCursor::FindRow() {
  bool isThere = at_ && version_ == tables_->file_->version() && IdOf(at_.record()) == IdOf(row_);
  if (!isThere) {
    passed_ = Passed();
    if (!OpenStream() || !tables_->FindRow(*stream_, PlaceOf(row_, *table_), at_)) return tables_->FailFile();
  }
  return (at_ && at_.record().substr(kRecordHeaderSize) == std::string_view(row_).substr(kRecordHeaderSize)) ||
         tables_->Fail(208, "Mismatched update fields");
}

bool TableCursor::Update(const std::vector<Change>& changes) {
  if (!isOnRow_) return false;
  tables_->errorCode = 0;
  Tables::Draft draft{row_, {}};
  if (!tables_->Apply(changes, *table_, draft) || !FindRow()) return false;
  const auto& keys = table_->key;
  bool hasNewKey =
      std::any_of(changes.begin(), changes.end(),
                  [&](const Change& each) { return std::find(keys.begin(), keys.end(), each.column) != keys.end(); }) &&
      KeyOf(row_, keys) != KeyOf(draft.row, keys);
  if (hasNewKey && !tables_->HasFreeKey(*table_, *stream_, draft.row)) return false;
  if (!tables_->Finish(draft) || !(hasNewKey ? Move(draft.row) : Replace(draft.row))) {
    tables_->DropBlobs(*table_, draft.row, row_);
    return false;
  }
  std::swap(row_, draft.row);
  tables_->DropBlobs(*table_, draft.row, row_);
  return true;
}

bool TableCursor::Replace(std::string_view row) {
  if (!FindRow()) return false;  // BLOBs that were written have moved it
  if (!stream_->rows.Replace(at_, row)) return tables_->FailFile();
  stream_->NoteRoot();
  return true;
}

// To another key.
bool TableCursor::Move(std::string_view row) {
  if (!tables_->Insert(*stream_, row)) return false;
  bool isThere = FindRow();
  passed_ = Passed();
  if (!isThere || !stream_->rows.Delete(at_)) {
    tables_->file_->RequireRollback();  // the row is there twice
    return tables_->FailFile();
  }
  for (TableCursor* cursor : tables_->cursors_)
    if (cursor->table_->id == table_->id) cursor->NoteMove(PlaceOf(row_, *table_), KeyOf(row, table_->key));
  return true;
}

bool TableCursor::Delete() {
  if (!isOnRow_) return false;
  tables_->errorCode = 0;
  if (!FindRow()) return false;
  passed_ = Passed();
  if (!stream_->rows.Delete(at_)) return tables_->FailFile();
  tables_->DropBlobs(*table_, row_, NewRow());
  return true;
}

// It is told of every row that gets another key. Those whose turn was still to come are found by it later.
void TableCursor::NoteMove(const RowPlace& from, const std::string& key) {
  if (!isWalking_ && late_.empty() && !noted_ && !numbered_) return;
  bool isFirst = moved_.insert_or_assign(from.id, key).second;
  if (!isFirst || !isWalking_ || numbered_) return;
  RowPlace passed = Passed();
  if (from.key > passed.key || (from.key == passed.key && from.id < passed.id)) late_.push_back(from);
}

void TableCursor::ForgetMoves() {
  moved_.clear();
  if (isWalking_) late_.clear();
  at_ = {};
  stream_.reset();
}
}  // namespace qz::database
