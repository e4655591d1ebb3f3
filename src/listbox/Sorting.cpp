// How a list is sorted. Rows move once, at the end: so the numbers that the application compares stay valid. Whatever
// its handlers do meanwhile, a list whose rows have changed is left as it is.
#include <algorithm>
#include <numeric>

#include "listbox/events.h"
#include "runtime/sorter.h"
#include "strings/comparison.h"

namespace qz {
namespace {
// Sorts rows with their children behind them, each level by itself and the inner ones first.
class Levels {
 public:
  Levels(int32_t rowCount, const std::function<int(int32_t, int32_t)>& compare) : order_(rowCount), compare_(compare) {
    std::iota(order_.begin(), order_.end(), 0);
  }

  void Add(int32_t row, int32_t indent) {
    while (open_.size() > 1 && indent <= open_[open_.size() - 2].indent) SortLast(row);
    if (open_.empty() || indent > open_.back().indent) open_.push_back({indent, {}});
    open_.back().rows.push_back(row);
  }
  std::vector<int32_t> Finish() {
    while (!open_.empty()) SortLast(static_cast<int32_t>(order_.size()));
    return std::move(order_);
  }

 private:
  struct Level {
    int32_t indent;             // of its first row; others may lie less deep
    std::vector<int32_t> rows;  // without their children
  };

  void SortLast(int32_t end) {
    const std::vector<int32_t> rows = std::move(open_.back().rows);
    open_.pop_back();
    if (rows.size() < 2) return;
    std::vector<int32_t> groups(rows.size());
    std::iota(groups.begin(), groups.end(), 0);
    orderSorter(groups, [&](int32_t a, int32_t b) { return compare_(rows[a], rows[b]); });
    std::vector<int32_t> sorted;
    sorted.reserve(end - rows[0]);
    for (int32_t group : groups) {
      const size_t next = static_cast<size_t>(group) + 1;
      sorted.insert(sorted.end(), order_.begin() + rows[group],
                    order_.begin() + (next < rows.size() ? rows[next] : end));
    }
    std::copy(sorted.begin(), sorted.end(), order_.begin() + rows[0]);
  }

  std::vector<int32_t> order_;
  const std::function<int(int32_t, int32_t)>& compare_;
  std::vector<Level> open_;  // each inside the one before
};
}  // namespace

std::vector<int32_t> RuntimeListbox::SortedRows(int32_t column, sortDirection direction) {
  const bool isAscending = direction == sortDirection::kAscending;
  const uint64_t changes = changes_;
  const bool asksApplication = HooksOf(&owner_->control.object).CompareRows.HandlerOf(&owner_->control.object);
  std::vector<string> texts;
  texts.reserve(rows_.size());
  for (size_t row = 0; row < rows_.size(); ++row) {
    const CellEntry* cell = rows_[row]->Find(column);
    texts.push_back(cell ? cell->text : string());
  }

  std::vector<stringStorage*> storages;
  for (const string& text : texts) storages.push_back(text.storage());
  if (!EncodingToSort(storages)) std::ranges::transform(texts, texts.begin(), ReadAsUTF8);

  bool isDisturbed = false;
  const std::function<int(int32_t, int32_t)> compare = [&](int32_t a, int32_t b) {
    if (isDisturbed) return 0;
    if (asksApplication) {
      int32_t result = 0;
      const auto asked = Fire(&CommonListboxEvents::CompareRows, a, b, column, &result);
      isDisturbed = asked.raised || changes_ != changes;
      if (isDisturbed) return 0;
      if (asked.result && isAscending) return result;
      if (asked.result && result) return result < 0 ? 1 : -1;
    }
    return isAscending ? CompareTexts(texts[a], texts[b]) : CompareTexts(texts[b], texts[a]);
  };
  Levels levels(GetRowCount(), compare);
  for (int32_t row = 0; row < GetRowCount() && !isDisturbed; ++row) levels.Add(row, rows_[row]->indent);
  std::vector<int32_t> order = levels.Finish();
  return isDisturbed ? std::vector<int32_t>() : order;
}

void RuntimeListbox::ListboxResort(int32_t column) {
  if (column < 0 || column >= ColumnCount() || !owner_) return;
  if (GetColumns()[column].direction == sortDirection::kNone) return InvalidateCell(-1, column);
  StoreSortedColumn(column);
  MarkHeading(column);
  Hold hold(this);
  EndEdit(true);
  if (!owner_ || !GetRowCount()) return;

  const auto own = Fire(&CommonListboxEvents::SortColumn, column);
  if (own.raised || !owner_) return;
  InvalidateCell(-1, -1);
  const sortDirection direction = GetColumns()[column].direction;  // the handler may have chosen another one
  if (direction == sortDirection::kNone) return;
  bool hasMoved = false;
  if (!own.result && !IsBound()) {
    const std::vector<int32_t> order = SortedRows(column, direction);
    if (!owner_) return;
    hasMoved = !order.empty();
    if (hasMoved) {
      std::vector<Row> rows = TakeRows(0, GetRowCount());
      for (int32_t row : order) rows_.Append(std::move(rows[row]));
      MoveSelection(order);
    }
  }
  const int32_t selected = Selected().Count();
  if (selected == 1) revealRow(Selected().First());
  if (selected == 1 || (selected && hasMoved)) TellSelection();
}
}  // namespace qz
