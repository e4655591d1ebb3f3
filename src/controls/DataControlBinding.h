// Binds a control to the DataControl that its DataSource names, which shows its records there. A part of the control's
// pane: the binding ends with it.
#pragma once
#include "controls/DataControl.h"
#include "runtime/ObjectModel/WeakReference.h"

namespace qz {
class DataControlBinding {
 public:
  DataControlBinding() = default;
  ~DataControlBinding() { RemoveBinding(); }
  DataControlBinding(const DataControlBinding&) = delete;
  DataControlBinding& operator=(const DataControlBinding&) = delete;

  // Instead of what it was bound to. It stays unbound where its window has no DataControl of that name.
  void InitializeBinding(RuntimeObject* control, const string& dataSource, const DataAwareControl& how);
  void RemoveBinding();
  RuntimeObject* DataControl() const { return dataControl_.get(); }  // null: none, or it has died

 private:
  WeakReference control_, dataControl_;
};
}  // namespace qz
