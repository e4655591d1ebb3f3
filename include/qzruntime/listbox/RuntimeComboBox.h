/* What the ComboBox class has besides the functions of PopupMenu (controls/RuntimePopupMenu.h), which work for it too:
 * there a ListIndex beyond the rows selects none, and empties the field. An "&" is shown as it is.
 *
 * Before its window opens and once that has closed, text and selection are empty, and what is assigned to them is lost.
 * A dialog in which the text is read afterwards hides itself first, and is closed then. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT void ComboBoxCreatePane(RuntimeObject* comboBox);

/* Whether what is typed or assigned becomes the first row that begins with it. What that has added is selected. The
 * whole text of a row only gets its spelling.
 *
 * TextChanged comes before that, and no event after it: read Text in LostFocus. An assigned "Jo" becomes "Jones", too:
 * switch it off while you load a record. */
QZ_EXPORT void RuntimeComboBoxAutoCompleteSetter(RuntimeObject* comboBox, intptr_t parameter, uint8_t completes);

/* RuntimeComboBoxTextGetter reads it. A text that a row has, however it got into the field, selects that row without a
 * Change. One that no row has leaves ListIndex as it was: compare Text with List(ListIndex). */
QZ_EXPORT void RuntimeComboBoxTextSetter(RuntimeObject* comboBox, intptr_t parameter, stringStorage* text);

/* Places count characters from 0, as Len and InStr do. */
QZ_EXPORT int32_t RuntimeComboBoxSelStartGetter(RuntimeObject* comboBox, intptr_t parameter);
QZ_EXPORT void RuntimeComboBoxSelStartSetter(RuntimeObject* comboBox, intptr_t parameter, int32_t start);
QZ_EXPORT int32_t RuntimeComboBoxSelLengthGetter(RuntimeObject* comboBox, intptr_t parameter);
QZ_EXPORT void RuntimeComboBoxSelLengthSetter(RuntimeObject* comboBox, intptr_t parameter, int32_t length);
