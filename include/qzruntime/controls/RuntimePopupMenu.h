/* The functions behind the PopupMenu class: rows of text, one of which the user chooses. All properties can be set
 * before the menu's window opens; rows that AddRow adds then wait for it, and ListCount is 0. AddRows and AddSeparator
 * do nothing without a window: AddRow("-") is a separator that waits, too.
 *
 * The menu is empty again once the window has closed. So a dialog that is read afterwards hides itself (Hide ends
 * ShowModal, too), and whoever has shown it closes it then. One that is shown again after it has closed begins with the
 * rows of InitialValue.
 *
 * Rows count from 0. Where a function names one that doesn't exist, it raises OutOfBoundsException and changes nothing.
 * In the texts "&" marks the letter behind it and isn't shown; "&&" shows one "&", as does one before a space, and "-"
 * alone is a separator. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT void PopupMenuCreatePane(RuntimeObject* menu);
QZ_EXPORT void popupMenuDestructor(RuntimeObject* menu);

/* ---- Rows. The chosen one stays so while others come and go ---- */

QZ_EXPORT int32_t RuntimeComboBoxCountGetter(RuntimeObject* menu, intptr_t parameter);
QZ_EXPORT void RuntimeComboBoxAddRow(RuntimeObject* menu, stringStorage* text);
QZ_EXPORT void RuntimeComboBoxAddRows(RuntimeObject* menu, RuntimeArray* texts);
QZ_EXPORT void RuntimeComboBoxAddSeparator(RuntimeObject* menu);
QZ_EXPORT void RuntimeComboBoxInsertRow(RuntimeObject* menu, int32_t row, stringStorage* text); /* also at the end */
QZ_EXPORT void RuntimeComboBoxRemoveRow(RuntimeObject* menu, int32_t row);
/* Without a Change. While there is no window, those of InitialValue go for good. */
QZ_EXPORT void RuntimeComboBoxEmpty(RuntimeObject* menu);

QZ_EXPORT stringStorage* RuntimeComboBoxGetRow(RuntimeObject* menu, int32_t row);
/* A text that differs only in letter case from the present one isn't taken. */
QZ_EXPORT void RuntimeComboBoxSetRow(stringStorage* text, RuntimeObject* menu, int32_t row);

/* An object that goes with the row; null: none. */
QZ_EXPORT RuntimeObject* getPopupRowTag(RuntimeObject* menu, int32_t row);
QZ_EXPORT void setPopupRowTag(RuntimeObject* menu, int32_t row, RuntimeObject* tag);
QZ_EXPORT RuntimeObject* RuntimeComboBoxGetRowTag(RuntimeObject* menu, int32_t row);
QZ_EXPORT void RuntimeComboBoxSetRowTag(RuntimeObject* tag, RuntimeObject* menu, int32_t row);

/* ---- The chosen one: -1 is none. One beyond the rows is the last. Each assignment raises Change ---- */

QZ_EXPORT int32_t RuntimeComboBoxSelectionGetter(RuntimeObject* menu, intptr_t parameter);
QZ_EXPORT void RuntimeComboBoxSelectionSetter(RuntimeObject* menu, intptr_t parameter, int32_t row);
QZ_EXPORT stringStorage* RuntimeComboBoxTextGetter(RuntimeObject* menu, intptr_t parameter);

/* ---- The font. An empty name is the system's, a size of 0 the font's usual one ---- */

QZ_EXPORT stringStorage* RuntimeComboBoxTextFontGetter(RuntimeObject* menu, intptr_t parameter);
QZ_EXPORT void RuntimeComboBoxTextFontSetter(RuntimeObject* menu, intptr_t parameter, stringStorage* name);
QZ_EXPORT int32_t RuntimeComboBoxTextSizeGetter(RuntimeObject* menu, intptr_t parameter);
QZ_EXPORT void RuntimeComboBoxTextSizeSetter(RuntimeObject* menu, intptr_t parameter, int32_t size);
QZ_EXPORT uint8_t RuntimeComboBoxBoldGetter(RuntimeObject* menu, intptr_t parameter);
QZ_EXPORT void RuntimeComboBoxBoldSetter(RuntimeObject* menu, intptr_t parameter, uint8_t bold);
QZ_EXPORT uint8_t RuntimeComboBoxItalicGetter(RuntimeObject* menu, intptr_t parameter);
QZ_EXPORT void RuntimeComboBoxItalicSetter(RuntimeObject* menu, intptr_t parameter, uint8_t italic);
QZ_EXPORT uint8_t RuntimeComboBoxUnderlineGetter(RuntimeObject* menu, intptr_t parameter);
QZ_EXPORT void RuntimeComboBoxUnderlineSetter(RuntimeObject* menu, intptr_t parameter, uint8_t underline);

/* ---- Binding ---- */

/* The DataControl of the window whose records the menu shows, by its name; the column is DataField. */
QZ_EXPORT stringStorage* PopupDataSourceGetter(RuntimeObject* menu, intptr_t parameter);
QZ_EXPORT void PopupDataSourceSetter(RuntimeObject* menu, intptr_t parameter, stringStorage* name);
QZ_EXPORT void PopupDataFieldSetter(RuntimeObject* menu, intptr_t parameter, stringStorage* column);

/* Objects whose DataChanged is called after each Change, the newest first. What they may ask: */
QZ_EXPORT void popupAddDNR(RuntimeObject* menu, RuntimeObject* receiver);
QZ_EXPORT void popupRemoveDNR(RuntimeObject* menu, RuntimeObject* receiver);
QZ_EXPORT stringStorage* RuntimeComboBoxGetString(RuntimeObject* menu); /* the chosen text */
QZ_EXPORT uint8_t popupDataAvailable(RuntimeObject* menu);              /* a row is chosen */

/* Takes the rows of a listDataProvider, as they are now: the first field is the text, the second the tag. */
QZ_EXPORT void popupBindList(RuntimeObject* menu, RuntimeObject* provider);

/* "RowTagProvider": an object that tells the chosen row's tag as text, also after the menu's end: then none. */
QZ_EXPORT RuntimeObject* popupGetBoundPart(RuntimeObject* menu, stringStorage* name);
QZ_EXPORT void popupRowTagDestructor(RuntimeObject* provider);
QZ_EXPORT stringStorage* popupRowTagGetString(RuntimeObject* provider);
QZ_EXPORT void popupRowTagAddDNR(RuntimeObject* provider, RuntimeObject* receiver);
QZ_EXPORT void popupRowTagRemoveDNR(RuntimeObject* provider, RuntimeObject* receiver);
QZ_EXPORT uint8_t popupRowTagDataAvailable(RuntimeObject* provider);
QZ_EXPORT void popupRowTagDataChanged(RuntimeObject* provider);
