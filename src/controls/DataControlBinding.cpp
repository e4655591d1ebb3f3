#include "controls/DataControlBinding.h"

#include <utility>

#include "controls/RuntimeControl.h"

namespace qz {
void DataControlBinding::InitializeBinding(RuntimeObject* control, const string& dataSource) {
  RemoveBinding();
  ObjectDefinition* const wanted = DataControlClass();
  const Object found = wanted ? ControlNamed(Instance<RuntimeControl>(control)->window.get(), dataSource) : Object();
  if (!found || !ObjectIsa(found.get(), wanted)) return;
  control_ = WeakReference(control);
  dataControl_ = WeakReference(found.get());
  AddBindControl(found.get(), control, kind_);
  DataControlRepopulateData(found.get());
}

void DataControlBinding::RemoveBinding() {
  const Object control(control_.get()), dataControl(dataControl_.get());
  control_ = dataControl_ = {};
  if (control && dataControl) DelBindControl(dataControl.get(), control.get(), kind_);
}
}  // namespace qz
