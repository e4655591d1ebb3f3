#include "database/file/TableCursor.h"

namespace qz::database {
TableCursor::TableCursor(Tables& tables, std::shared_ptr<const Table> table, Condition condition)
    : tables_(&tables),
      table_(std::move(table)),
      condition_(std::move(condition)),
      prefix_(KeyPrefix(condition_, *table_)),
      passed_{prefix_, UINT32_MAX} {
  tables.cursors_.insert(this);
  LetGo();
}

void TableCursor::LetGo() {
  at_ = {};
  stream_.reset();
  version_ = tables_->file_->version() - 1;
}

void TableCursor::Leave() {
  if (!tables_) return;
  LetGo();
  tables_->cursors_.erase(this);
  tables_ = nullptr;
  isOnRow_ = false;
}

bool TableCursor::Step() {
  BlockFile& file = *tables_->file_;
  if (version_ == file.version()) return stream_->rows.Next(at_);
  LetGo();
  stream_ = tables_->OpenStream(*table_);
  version_ = file.version();
  bool ok = stream_ && stream_->rows.Find(passed_.key, at_);
  while (ok && at_ && at_.key() == passed_.key && IdOf(at_.record()) >= passed_.id) ok = stream_->rows.Next(at_);
  return ok;
}

bool TableCursor::Next() {
  isOnRow_ = false;
  while (tables_) {
    bool ok = Step() || tables_->FailFile();
    if (!ok || !at_ || !at_.key().starts_with(prefix_)) break;
    std::string_view row = at_.record();
    if (written_.count(IdOf(row)) || !Meets(row, condition_, *tables_)) continue;
    row_ = row;
    place_ = passed_ = {at_.key(), IdOf(row)};
    return isOnRow_ = true;
  }
  Leave();
  return false;
}

bool TableCursor::Update(const std::vector<Change>& changes) {
  if (!isOnRow_ || !tables_->Update(*table_, row_, place_, changes)) return false;
  written_.insert(place_.id);
  return true;
}

bool TableCursor::Delete() {
  if (!isOnRow_) return false;
  return tables_->Delete(*table_, place_);
}
}  // namespace qz::database
