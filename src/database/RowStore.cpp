#include "database/RowStore.h"

#include <algorithm>
#include <queue>

#include "qzruntime/application/yielding.h"
#include "values/VariantConversions.h"

namespace qz::database {
namespace {
constexpr size_t kSmallestBlock = 4096, kLargestBlock = 1 << 20;  // they grow with what there is

// A cell of 8 bytes: the type, and where the data end, counted from the beginning of the first.
using Cell = uint64_t;
size_t HeadSize(int32_t columns) { return static_cast<size_t>(columns) * sizeof(Cell); }
Cell CellAt(const char* row, int32_t column) {
  Cell cell;
  memcpy(&cell, row + HeadSize(column), sizeof cell);
  return cell;
}
}  // namespace

Value RowView::operator[](int32_t column) const {
  if (!bytes_) return {};
  Cell cell = CellAt(bytes_, column), before = column ? CellAt(bytes_, column - 1) : 0;
  size_t start = before >> 8, end = cell >> 8;
  return {static_cast<uint8_t>(cell), {bytes_ + HeadSize(columns_) + start, end - start}};
}
std::string_view RowView::bytes() const {
  if (!bytes_ || !columns_) return {};
  return {bytes_, HeadSize(columns_) + (CellAt(bytes_, columns_ - 1) >> 8)};
}

void RowBuilder::Clear() {
  row_.assign(HeadSize(columns_), '\0');
  next_ = 0;
}
void RowBuilder::Add(const Value& value) {
  uint8_t type = value.type;
  if (type == kDBString) {  // which would be gone with the source
    row_ += TextOf(value).Bytes();
    type = kDBText;
  } else {
    row_ += value.data;
  }
  Cell cell = (row_.size() - HeadSize(columns_)) << 8 | type;
  memcpy(row_.data() + HeadSize(next_++), &cell, sizeof cell);
}

int CompareRows(RowView a, RowView b, const SortKeys& keys) {
  for (const SortKey& key : keys)
    if (int order = CompareValues(a[key.column], b[key.column])) return key.isDescending ? -order : order;
  for (int32_t i = 0; i < a.size(); ++i)
    if (int order = CompareValues(a[i], b[i])) return order;
  return 0;
}

bool RowStore::AddToFile(RowView row) {
  auto size = static_cast<uint64_t>(row.bytes().size());
  RandomAccessMechanism* stream = file_->Add();
  if (stream && stream->WriteNumber(size, true) && stream->WriteData(row.bytes().data(), static_cast<uint32_t>(size)))
    return true;
  error = file_->lastError();
  return false;
}

bool RowStore::Add(RowView row, uint64_t mark) {
  if (!file_ && !rows_.empty() && !HasRoomFor(row) && !MoveToFile()) return false;
  if (file_) return AddToFile(row);
  std::string_view bytes = row.bytes();
  if (bytes.size() > freeBytes_) {
    freeBytes_ = std::max(std::clamp(heldBytes_, kSmallestBlock, kLargestBlock), bytes.size());
    free_ = static_cast<char*>(blocks_.emplace_back(OSalloc(freeBytes_)).get());
    if (!free_) {
      freeBytes_ = 0;
      error = kNoMemory;
      return false;
    }
  }
  bytes.copy(free_, bytes.size());
  rows_.push_back({mark, free_});
  free_ += bytes.size();
  freeBytes_ -= bytes.size();
  heldBytes_ += bytes.size();
  return true;
}

bool RowStore::MoveToFile() {
  file_ = ListChunk::New(&error);
  if (!file_) return false;
  for (const Row& each : rows_)
    if (!AddToFile({each.bytes, columns_})) return false;
  rows_.clear();
  blocks_.clear();
  freeBytes_ = heldBytes_ = 0;
  return true;
}

uint64_t MarkFor(RowView row, const SortKeys& keys) {
  if (keys.empty()) return 0;
  uint64_t mark = MarkOf(row[keys[0].column]);
  return keys[0].isDescending ? ~mark : mark;
}
void RowStore::Sort(const SortKeys& keys) {
  std::sort(rows_.begin(), rows_.end(), [&](const Row& a, const Row& b) {
    return a.mark != b.mark ? a.mark < b.mark : CompareRows({a.bytes, columns_}, {b.bytes, columns_}, keys) < 0;
  });
}

RowView RowStore::At(int64_t i) {
  if (!file_) return {rows_[static_cast<size_t>(i)].bytes, columns_};
  if (i != readRow_) {
    readRow_ = i;
    uint64_t size = 0;
    int32_t actual = 0;
    RandomAccessMechanism* stream = file_->Get(i);
    if (!stream || !stream->ReadNumber(size, true)) size = 0;
    read_.resize(size);
    if (size && (!stream->ReadData(read_.data(), static_cast<uint32_t>(size), &actual) ||
                 static_cast<uint64_t>(actual) != size))
      read_.clear();
  }
  return {read_.empty() ? nullptr : read_.data(), columns_};
}

bool ForEachRow(RecordSet& source, const std::function<bool(RowView)>& use) {
  int32_t columns = cursorFieldCount(&source.object, 0);
  RowBuilder builder(columns);
  Watch watch;  // a thread that is killed leaves by an exception
  for (int64_t count = 1; source.cursor && !source.isEOF; ++count) {
    builder.Clear();
    for (int32_t i = 0; i < columns; ++i) builder.Add(ColumnValue(source, i));
    if (!use(builder.row())) return false;
    MoveNext(source);
    if (count % 64 == 0) RuntimeBackgroundTask();
    if (!source.cursor || watch.raised()) return false;
  }
  return true;
}

std::unique_ptr<RowStore> SortRows(RecordSet& source, const SortKeys& keys, int32_t& error) {
  int32_t columns = cursorFieldCount(&source.object, 0);
  auto rows = std::make_unique<RowStore>(columns);
  std::vector<std::unique_ptr<RowStore>> runs;  // sorted, in files
  bool isRead = ForEachRow(source, [&](RowView row) {
    if (!rows->HasRoomFor(row) && rows->Count()) {
      rows->Sort(keys);
      if (!rows->MoveToFile()) return false;
      runs.push_back(std::exchange(rows, std::make_unique<RowStore>(columns)));
    }
    return rows->Add(row, MarkFor(row, keys));
  });
  error = rows->error;
  if (!isRead) return nullptr;
  rows->Sort(keys);
  if (runs.empty()) return rows;
  runs.push_back(std::move(rows));

  struct Place {
    RowStore* run;
    int64_t row;
  };
  auto isLater = [&](const Place& a, const Place& b) {
    return CompareRows(a.run->At(a.row), b.run->At(b.row), keys) > 0;
  };
  std::priority_queue<Place, std::vector<Place>, decltype(isLater)> next(isLater);
  for (auto& run : runs) next.push({run.get(), 0});
  auto merged = std::make_unique<RowStore>(columns);
  while (!next.empty()) {
    Place first = next.top();
    next.pop();
    if (!merged->Add(first.run->At(first.row))) {
      error = merged->error;
      return nullptr;
    }
    if (++first.row < first.run->Count()) next.push(first);
  }
  return merged;
}

// ---- The RecordSet ----

namespace {
struct Shown {
  std::unique_ptr<RowStore> rows;
  std::vector<string> names;
  int64_t current = -1;
};
Shown& ShownBy(dbCursor* cursor) { return *reinterpret_cast<Shown*>(cursor); }

KOVAdbCursorDefinition rowsDefinition = {
    .version = 4,
    .flags = 0,
    .close = [](dbCursor* cursor) { delete &ShownBy(cursor); },
    .fieldCount = [](dbCursor* cursor) { return static_cast<int32_t>(ShownBy(cursor).names.size()); },
    .fieldName = [](dbCursor* cursor, int32_t column) -> stringStorage* {
      const std::vector<string>& names = ShownBy(cursor).names;
      auto place = static_cast<size_t>(column);
      return place < names.size() ? names[place].ExtractStringStorage() : nullptr;
    },
    .recordCount = nullptr,
    .columnValue =
        [](dbCursor* cursor, int32_t column, void** data, uint8_t* type, int32_t* length) {
          Shown& shown = ShownBy(cursor);
          Value value;
          if (shown.current >= 0 && shown.current < shown.rows->Count() &&
              static_cast<size_t>(column) < shown.names.size())
            value = shown.rows->At(shown.current)[column];
          *data = const_cast<char*>(value.data.data());
          *type = value.type;
          *length = static_cast<int32_t>(value.data.size());
        },
    .releaseValue = nullptr,
    .moveNext = [](dbCursor* cursor) -> uint8_t {
      Shown& shown = ShownBy(cursor);
      shown.current = std::min(shown.current + 1, shown.rows->Count());
      return shown.current < shown.rows->Count();
    },
    .deleteRecord = nullptr,
    .reserved = nullptr,
    .fieldKey = nullptr,
    .update = nullptr,
    .edit = nullptr,
    .movePrevious = [](dbCursor* cursor) { ShownBy(cursor).current -= ShownBy(cursor).current >= 1; },
    .moveFirst = [](dbCursor* cursor) { ShownBy(cursor).current = 0; },
    .moveLast =
        [](dbCursor* cursor) {
          if (int64_t count = ShownBy(cursor).rows->Count()) ShownBy(cursor).current = count - 1;
        },
    .columnType = nullptr,
};
}  // namespace

RuntimeObject* ShowRows(std::unique_ptr<RowStore> rows, std::vector<string> names) {
  auto* shown = new Shown{std::move(rows), std::move(names)};
  return KOVAdbCursorFromDBCursor(reinterpret_cast<dbCursor*>(shown), &rowsDefinition);
}
RowStore* RowsShownBy(const RecordSet& set, int64_t*& current) {
  if (!set.cursor || set.definition != &rowsDefinition) return nullptr;
  current = &ShownBy(set.cursor).current;
  return ShownBy(set.cursor).rows.get();
}
}  // namespace qz::database
