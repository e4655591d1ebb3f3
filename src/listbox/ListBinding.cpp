// How a list shows the rows of a provider. Each question to that runs its code, after which the list may have been
// closed or bound anew: the binding that began last counts.
#include "listbox/BoundRows.h"
#include "listbox/events.h"
#include "runtime/notifiers.h"

namespace qz {
void RuntimeListbox::Bind(RuntimeObject* provider) {
  if (!owner_) return;
  const Hold hold(this);
  const Object list(&owner_->control.object);
  const uint32_t binding = ++bindings_;
  if (const auto before = bound_) before->RemoveReceiver(list.get());
  EndEdit(false);
  if (hold.IsClosing() || binding != bindings_) return;
  SetScrollRow(0);

  const auto rows = TakeRows(0, static_cast<int32_t>(rows_.size()));  // go last, as does the provider before
  const auto bound = provider ? std::make_shared<BoundRows>(provider) : nullptr;
  const auto before = std::exchange(bound_, bound);
  for (int i = 0; i < ColumnCount() && bound; ++i) SetSortColumnDirection(i, sortDirection::kNone);
  ReplaceRows(0);
  if (bound && bound_ == bound) bound->AddReceiver(list.get());
  if (bound && bound_ == bound) ReloadBoundRows();
}

void RuntimeListbox::ReloadBoundRows() {
  const auto bound = bound_;
  if (!bound) return;
  const Hold hold(this);
  const int32_t count = bound->AskCount();
  if (bound_ != bound) return;
  bound->Remove(0, bound->Count());
  if (count) bound->Insert(0, count);
  ++changes_;
  ReplaceRows(count);
}

void RuntimeListbox::BoundRowInserted(int32_t row) {
  if (!bound_ || row < 0 || row > GetRowCount() || GetRowCount() == INT32_MAX) return;
  bound_->Insert(row, 1);
  ++changes_;
  InsertRows(row, 1);
}

void RuntimeListbox::BoundRowRemoved(int32_t row) {
  if (!bound_ || row < 0 || row >= GetRowCount()) return;
  bound_->Remove(row, 1);
  ++changes_;
  const bool wasSelected = Selected().Has(row);
  {
    const Quiet quiet(*this);
    RemoveRows(row, 1);
  }
  if (wasSelected) TellSelection();
}
}  // namespace qz
