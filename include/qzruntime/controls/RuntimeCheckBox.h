/* The functions behind the CheckBox class, and behind what it has to bind to. All properties can be set before the
 * box's window opens. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT void CheckBoxCreatePane(RuntimeObject* box);
QZ_EXPORT void checkBoxDestructor(RuntimeObject* box);

/* "&" marks the letter behind it and isn't shown; "&&" shows one "&". */
QZ_EXPORT stringStorage* checkBoxTitleGetter(RuntimeObject* box, intptr_t parameter);
QZ_EXPORT void checkBoxTitleSetter(RuntimeObject* box, intptr_t parameter, stringStorage* caption);

/* Also the State. In an open window each setting is reported, whether it changes anything or not: to the receivers of
 * data, by the Action event, and to the receivers of the part for that value. What these set themselves isn't. */
QZ_EXPORT uint8_t checkBoxValueGetter(RuntimeObject* box, intptr_t parameter);
QZ_EXPORT void checkBoxValueSetter(RuntimeObject* box, intptr_t parameter, uint8_t isChecked);
QZ_EXPORT uint8_t checkBoxGetBoolean(RuntimeObject* box);
QZ_EXPORT void checkBoxSetBoolean(RuntimeObject* box, uint8_t isChecked);

/* The caption's font. An empty name is the system's, a size of 0 the font's usual one. */
QZ_EXPORT stringStorage* checkBoxTextFontGetter(RuntimeObject* box, intptr_t parameter);
QZ_EXPORT void checkBoxTextFontSetter(RuntimeObject* box, intptr_t parameter, stringStorage* name);
QZ_EXPORT int32_t checkBoxTextSizeGetter(RuntimeObject* box, intptr_t parameter);
QZ_EXPORT void checkBoxTextSizeSetter(RuntimeObject* box, intptr_t parameter, int32_t size);
QZ_EXPORT uint8_t checkBoxBoldGetter(RuntimeObject* box, intptr_t parameter);
QZ_EXPORT void checkBoxBoldSetter(RuntimeObject* box, intptr_t parameter, uint8_t bold);
QZ_EXPORT uint8_t checkBoxItalicGetter(RuntimeObject* box, intptr_t parameter);
QZ_EXPORT void checkBoxItalicSetter(RuntimeObject* box, intptr_t parameter, uint8_t italic);
QZ_EXPORT uint8_t checkBoxUnderlineGetter(RuntimeObject* box, intptr_t parameter);
QZ_EXPORT void checkBoxUnderlineSetter(RuntimeObject* box, intptr_t parameter, uint8_t underline);

/* The name of a DataControl in the same window, and the column of its records that the box shows. */
QZ_EXPORT stringStorage* CheckBoxDataSourceGetter(RuntimeObject* box, intptr_t parameter);
QZ_EXPORT void CheckBoxDataSourceSetter(RuntimeObject* box, intptr_t parameter, stringStorage* name);
QZ_EXPORT void CheckBoxDataFieldSetter(RuntimeObject* box, intptr_t parameter, stringStorage* column);

/* Objects whose dataChanged is called after each setting, the newest first. */
QZ_EXPORT void checkBoxAddDataNotificationReceiver(RuntimeObject* box, RuntimeObject* receiver);
QZ_EXPORT void checkBoxRemoveDataNotificationReceiver(RuntimeObject* box, RuntimeObject* receiver);

/* A new part for "getCheckedAction" or "getUncheckedAction", nil for any other name. While a part lives, so does its
 * box. Its receivers' PerformAction is called when the box has become checked or unchecked. */
QZ_EXPORT RuntimeObject* checkBoxGetBoundPart(RuntimeObject* box, stringStorage* name);
QZ_EXPORT void cbaAddActionNotificationReceiver(RuntimeObject* part, RuntimeObject* receiver);
QZ_EXPORT void cbaRemoveActionNotificationReceiver(RuntimeObject* part, RuntimeObject* receiver);
QZ_EXPORT void checkBoxActionDestructor(RuntimeObject* part);
