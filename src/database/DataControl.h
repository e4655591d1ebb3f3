// A DataControl moves through the records of a query, and shows each in the controls that are bound to it.
#pragma once
#include "runtime/ObjectModel/ObjectDefinition.h"

namespace qz {
enum class DataAwareControl : int32_t { kEditField, kStaticText, kListbox, kComboBox, kCheckBox };

ObjectDefinition* DataControlClass();  // null: not built yet

// It holds the control, until that is removed as often as it was added.
void AddBindControl(RuntimeObject* dataControl, RuntimeObject* control, DataAwareControl kind);
void DelBindControl(RuntimeObject* dataControl, RuntimeObject* control, DataAwareControl kind);
void DataControlRepopulateData(RuntimeObject* dataControl);  // shows the present record in all of them

// What it compares and stores of an EditField: the text as it was typed, also while the field shows that in a format of
// its own. Then it is a number, and has a point in every country.
string TypedText(RuntimeObject* editField);
}  // namespace qz
