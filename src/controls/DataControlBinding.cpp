#include "controls/DataControlBinding.h"

#include <utility>

#include "controls/RuntimeControl.h"

namespace qz {
void DataControlBinding::InitializeBinding(RuntimeObject* control, const string& dataSource,
                                           const DataAwareControl& how) {
  RemoveBinding();
  const Object found = ControlNamed(Instance<RuntimeControl>(control)->window.get(), dataSource);
  if (!ObjectIsa(found.get(), DataControlClass())) return;
  control_ = WeakReference(control);
  dataControl_ = WeakReference(found.get());
  AddBindControl(found.get(), control, how);
  DataControlRepopulateData(found.get());
}

void DataControlBinding::RemoveBinding() {
  const Object control(control_.get()), dataControl(dataControl_.get());
  control_ = dataControl_ = {};
  if (control && dataControl) DelBindControl(dataControl.get(), control.get());
}
}  // namespace qz
