#include "database/ShownRow.h"

namespace qz::database {
ShownRow::ShownRow(RecordSet& set) : ids_(IdsOfRow(set)), hidden_(HiddenIn(set)), moves_(set.moves) {
  for (int32_t column = 0, count = cursorFieldCount(&set.object, 0); column < count; ++column)
    columns_.push_back(Read(set, column));
}

ShownRow::Column ShownRow::Read(RecordSet& set, int32_t column) {
  const ColumnValue value(set, column);
  if (value.type == kDBString) return {kDBText, std::string(TextOf(value).Bytes()), {}};  // which it only lends
  return {value.type, std::string(value.data), {}};
}

// Whether the column's value can be what became of the text.
bool ShownRow::IsStored(const Column& column, const std::optional<string>& sent) {
  const Value value = column.value();
  if (value.type == kDBNull) return !sent || sent->empty();
  if (!sent) return false;
  if (value.type == kDBBoolean) return (IntegerOf(value) != 0) == (DoubleIn(*sent) != 0);
  return Meets(value, kDBEqual, kDBNoFold, *sent);
}

bool ShownRow::IsAt(RecordSet& set) const {
  if (isDeleted_ || set.isEOF || !set.cursor) return false;
  if (set.moves == moves_) return true;  // whatever others have made of the row
  if (IdsOfRow(set) != ids_) return false;
  if (ids_.empty() && set.place != set.placeOnShow) return false;  // another row may hold the same
  for (size_t i = 0; i < columns_.size(); ++i)
    if (!(Read(set, static_cast<int32_t>(i)) == columns_[i])) return false;
  return HiddenIn(set) == hidden_;
}

bool ShownRow::IsSame(RecordSet& set) const {
  if (isDeleted_ || set.isEOF || !set.cursor || IdsOfRow(set) != ids_) return false;
  for (size_t i = 0; i < columns_.size(); ++i) {
    const Column now = Read(set, static_cast<int32_t>(i)), &known = columns_[i];
    if (!(known.sent ? IsStored(now, *known.sent) : now == known)) return false;
  }
  return HiddenIn(set) == hidden_;
}

void ShownRow::NoteUpdate(RecordSet& set) {
  for (size_t i = 0; i < columns_.size(); ++i) {
    const auto column = static_cast<int32_t>(i);
    Column& known = columns_[i];
    const fieldEdit* change = set.changes;
    while (change && change->column != column) change = change->next;
    if (Column now = Read(set, column); !(now == known)) {
      known = std::move(now);
    } else if (change) {
      const std::optional<string> sent = change->isNull ? std::nullopt : std::optional(string(change->value));
      known.sent.reset();
      if (!IsStored(known, sent)) known.sent = sent;
    }
  }
}

string ShownRow::TextIn(int32_t column) const {
  if (column < 0 || static_cast<size_t>(column) >= columns_.size()) return {};
  const Column& known = columns_[static_cast<size_t>(column)];
  return known.sent ? known.sent->value_or(string()) : TextOf(known.value());
}
}  // namespace qz::database
