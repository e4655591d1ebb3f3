// A DataControl moves through the records of a query, and shows each in the controls that are bound to it.
#pragma once
#include <optional>

#include "runtime/ObjectModel/ObjectDefinition.h"

namespace qz {
// How a control shows a column: every class that can be bound has one of these, as its instance's `dataAware`.
struct DataAwareControl {
  size_t dataField;                                           // where its instance has the column's name
  void (*show)(RuntimeObject* control, const string& value);  // an empty one clears it
  // What a database stores. Nothing: no row is chosen, and the column stays as it is.
  std::optional<string> (*read)(RuntimeObject* control);
  void (*setWritable)(RuntimeObject* control, bool isWritable);
};

ObjectDefinition* DataControlClass();
ObjectDefinition* DataControlActionClass();  // one of its actions, for a button to bind to

// It holds the control, until that is removed as often as it was added.
void AddBindControl(RuntimeObject* dataControl, RuntimeObject* control, const DataAwareControl& how);
void DelBindControl(RuntimeObject* dataControl, RuntimeObject* control);
void DataControlRepopulateData(RuntimeObject* dataControl);  // shows the present record in all of them
}  // namespace qz
