#include "listbox/BoundRows.h"

#include <algorithm>

#include "listbox/panes.h"
#include "runtime/notifiers.h"

namespace qz {
// ---- The provider ----

int32_t BoundRows::AskCount() const {
  return std::max(Ask<int32_t>(Provider(), ListDataProviderClass(), "GetCount"), 0);
}

void BoundRows::AddReceiver(RuntimeObject* list) const {
  Ask<void, RuntimeObject*>(Provider(), ListDataNotifierClass(), "addListDataNotificationReceiver", list);
}
void BoundRows::RemoveReceiver(RuntimeObject* list) const {
  Ask<void, RuntimeObject*>(Provider(), ListDataNotifierClass(), "removeListDataNotificationReceiver", list);
}

BoundRow::BoundRow(const BoundRows& rows, int32_t row)
    : tuple_(Object::Adopt(Ask<RuntimeObject*, int32_t>(rows.Provider(), ListDataProviderClass(), "GetRow", row + 1))) {
  const auto count = Ask<int32_t>(tuple_.get(), TupleInterfaceClass(), "FieldCount");
  fieldCount_ = std::clamp(count, 0, RuntimeListbox::kMostCells);
}

string BoundRow::Field(int32_t column) const {
  if (column >= fieldCount_) return {};
  return string::Adopt(Ask<stringStorage*, int32_t>(tuple_.get(), TupleInterfaceClass(), "getIndString", column + 1));
}

// ---- Which row is which ----

uint64_t BoundRows::IdOf(int32_t row) const {
  const auto [run, before] = RunOf(row);
  return runs_[run].first + static_cast<uint64_t>(row - before);
}

int32_t BoundRows::Find(uint64_t id, int32_t near) const {
  if (near >= 0 && near < Count() && IdOf(near) == id) return near;
  int32_t before = 0;
  for (size_t i = 0; i < runs_.size(); before += runs_[i++].count)
    if (const uint64_t place = id - runs_[i].first;
        id >= runs_[i].first && place < static_cast<uint64_t>(runs_[i].count))
      return before + static_cast<int32_t>(place);
  return -1;
}

size_t BoundRows::Divide(int32_t at) {
  const auto [run, before] = RunOf(at);
  const int32_t kept = at - before;
  if (run == runs_.size() || !kept) return run;
  const Run whole = runs_[run];
  runs_.Update(run, [kept](Run& each) { each.count = kept; });
  runs_.Insert(run + 1, {whole.first + static_cast<uint64_t>(kept), whole.count - kept});
  return run + 1;
}

void BoundRows::Insert(int32_t at, int32_t count) {
  const Run added{NewRowIds(count), count};
  const size_t place = Divide(at);
  const bool continues = place && runs_[place - 1].first + static_cast<uint64_t>(runs_[place - 1].count) == added.first;
  if (continues)
    runs_.Update(place - 1, [count](Run& each) { each.count += count; });
  else
    runs_.Insert(place, added);
}

void BoundRows::Remove(int32_t first, int32_t count) {
  const size_t begin = Divide(first), end = Divide(first + count);
  runs_.Remove(begin, end - begin);
}
}  // namespace qz
