#include "listbox/SelectedRows.h"

#include <algorithm>

namespace qz {
bool SelectedRows::Has(int32_t row) const {
  const auto [run, before] = RunBehind(row);
  return row >= 0 && run < runs_.size() && row >= before.rows + runs_[run].gap;
}

int32_t SelectedRows::First() const { return runs_.empty() ? -1 : runs_[0].gap; }

int32_t SelectedRows::Next(int32_t after) const {
  const int32_t row = after + 1;
  const auto [run, before] = RunBehind(row);
  return run < runs_.size() ? std::max(row, before.rows + runs_[run].gap) : -1;
}

void SelectedRows::Change(size_t run, int32_t wider, int32_t longer) {
  runs_.Update(run, [&](Run& changed) { changed.gap += wider, changed.count += longer; });
  const Run now = runs_[run];
  if (now.count == 0) {
    runs_.Remove(run);
    if (run < runs_.size()) runs_.Update(run, [&](Run& next) { next.gap += now.gap; });
  } else if (now.gap == 0 && run > 0) {
    runs_.Remove(run);
    runs_.Update(run - 1, [&](Run& previous) { previous.count += now.count; });
  }
}

void SelectedRows::Add(int32_t row) {
  const auto [run, before] = RunBehind(row);
  const int32_t place = row - before.rows;  // in the gap
  if (run == runs_.size()) {
    runs_.Append({place, 1});
    return Change(run, 0, 0);
  }
  const int32_t gap = runs_[run].gap;
  if (place >= gap) return;
  if (place == gap - 1) return Change(run, -1, 1);
  runs_.Update(run, [&](Run& later) { later.gap -= place + 1; });
  runs_.Insert(run, {place, 1});
  Change(run, 0, 0);
}

void SelectedRows::Remove(int32_t row) {
  const auto [run, before] = RunBehind(row);
  if (run == runs_.size()) return;
  const auto [gap, count] = runs_[run];
  const int32_t place = row - before.rows - gap;  // in the run
  if (place < 0) return;
  const int32_t later = count - place - 1;
  if (later > 0)
    runs_.Insert(run + 1, {1, later});
  else if (run + 1 < runs_.size())
    runs_.Update(run + 1, [](Run& next) { ++next.gap; });
  Change(run, 0, place - count);
}

void SelectedRows::SetTo(int32_t first, int32_t count) {
  Clear();
  if (count > 0) runs_.Append({first, count});
}

void SelectedRows::InsertRows(int32_t at, int32_t count) {
  const auto [run, before] = RunBehind(at);
  if (run == runs_.size()) return;
  const int32_t place = at - before.rows - runs_[run].gap;
  if (place <= 0) return Change(run, count, 0);
  const int32_t later = runs_[run].count - place;
  runs_.Insert(run + 1, {count, later});
  Change(run, 0, -later);
}

bool SelectedRows::RemoveRows(int32_t at, int32_t count) {
  bool wereSelected = false;
  while (count > 0) {
    const auto [run, before] = RunBehind(at);
    if (run == runs_.size()) break;
    const int32_t place = at - before.rows;
    const auto [gap, selected] = runs_[run];
    const bool isInGap = place < gap;
    const int32_t removed = std::min(count, isInGap ? gap - place : gap + selected - place);
    isInGap ? Change(run, -removed, 0) : Change(run, 0, -removed);
    wereSelected |= !isInGap;
    count -= removed;
  }
  return wereSelected;
}
}  // namespace qz
