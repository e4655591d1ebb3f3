/* The functions behind the StaticText class: a label. All properties can be set before its window opens.
 *
 * An "&" in the text isn't shown, except in front of a space, and does nothing else; "&&" shows one. So double it in
 * what people have written, such as names: "Smith&Sons" would be SmithSons. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT void StaticTextCreatePane(RuntimeObject* label);
QZ_EXPORT void StaticTextDestructor(RuntimeObject* label);

/* These setters also get the parameter that the class's table has for the property: it tells which one they set.
 * Text and Caption are the same. */
QZ_EXPORT void staticCaptionSetter(RuntimeObject* label, intptr_t parameter, stringStorage* text);
QZ_EXPORT void StaticTextSetString(RuntimeObject* label, stringStorage* text);
enum { kTextAlignLeft = 0, kTextAlignCenter = 1, kTextAlignRight = 2 }; /* not those of Alignment elsewhere */
QZ_EXPORT void staticTextAlignSetter(RuntimeObject* label, intptr_t parameter, int32_t align);
QZ_EXPORT void staticTextColorSetter(RuntimeObject* label, intptr_t parameter, uint32_t color);
QZ_EXPORT void staticTextFontSetter(RuntimeObject* label, intptr_t parameter, stringStorage* name);
QZ_EXPORT void staticTextSizeSetter(RuntimeObject* label, intptr_t parameter, int32_t size);
QZ_EXPORT void staticAttributeSetter(RuntimeObject* label, intptr_t parameter, uint8_t on); /* Bold and its kin */

/* False: one line for each in the text, and all begin in the middle of the height. True: they also break at the width,
 * and begin at the top. */
QZ_EXPORT void StaticTextMultilineSetter(RuntimeObject* label, intptr_t parameter, uint8_t multiLine);

/* The name of a DataControl in the same window, and the column of its records that the label shows. */
QZ_EXPORT stringStorage* StaticTextDataSourceGetter(RuntimeObject* label, intptr_t parameter);
QZ_EXPORT void StaticTextDataSourceSetter(RuntimeObject* label, intptr_t parameter, stringStorage* name);
QZ_EXPORT void StaticTextDataFieldSetter(RuntimeObject* label, intptr_t parameter, stringStorage* column);
