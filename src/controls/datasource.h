// The accessors of DataSource and DataField, which all controls have that show a column of a DataControl: the names of
// both, kept in the fields `dataSource` and `dataField` of the instance. Each change binds the pane anew.
//
//   QZ_DATA_ACCESSORS(CheckBox, CheckBoxControl, CheckBox)  CheckBoxDataSourceGetter, ...; a CheckBox has a `binding`
//   const DataAwareControl CheckBoxControl::dataAware{...}; how it shows the column
#pragma once
#include "controls/DataControlBinding.h"
#include "controls/RuntimeControl.h"
#include "database/values.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/runtime/accessors.h"
#include "strings/comparison.h"

#define QZ_DATA_ACCESSORS(prefix, Control, PaneType)                                                \
  QZ_EXPORT stringStorage* prefix##DataSourceGetter(RuntimeObject* control, intptr_t) {             \
    return control ? stringGetter(control, offsetof(Control, dataSource)) : nullptr;                \
  }                                                                                                 \
  QZ_EXPORT void prefix##DataSourceSetter(RuntimeObject* control, intptr_t, stringStorage* name) {  \
    stringSetter(control, offsetof(Control, dataSource), name);                                     \
    BindToDataControl<Control, PaneType>(control);                                                  \
  }                                                                                                 \
  QZ_EXPORT void prefix##DataFieldSetter(RuntimeObject* control, intptr_t, stringStorage* column) { \
    stringSetter(control, offsetof(Control, dataField), column);                                    \
    BindToDataControl<Control, PaneType>(control);                                                  \
  }

namespace qz {
template <class Control, class PaneType>
void BindToDataControl(RuntimeObject* control) {
  if (auto* pane = PaneOf<PaneType>(control))
    pane->binding.InitializeBinding(control, string(Instance<Control>(control)->dataSource), Control::dataAware);
}

// Of rows to choose from, the first with that text, regardless of case. -1: none, and for an empty text.
template <class TextOf>
int32_t FindShownRow(const string& text, int32_t count, TextOf textOf) {
  int32_t row = text.empty() ? count : 0;
  while (row < count && CompareTexts(textOf(row), text) != 0) ++row;
  return row < count ? row : -1;
}

// Whether a check box is checked for it.
inline bool IsTrue(const string& text) {
  return text.Compare("true") == 0 || text.Compare("t") == 0 || database::IntegerIn(text) != 0;
}

inline std::optional<string> TextChosen(const string& text) {
  return text.empty() ? std::nullopt : std::optional(text);
}

// Of a control that is disabled where its column can't be written.
inline void EnableBoundControl(RuntimeObject* control, bool isWritable) {
  if (controlEnabledGetter(control, 0) != isWritable) controlEnabledSetter(control, 0, isWritable);
}
}  // namespace qz
