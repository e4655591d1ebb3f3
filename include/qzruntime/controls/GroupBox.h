/* The functions behind the GroupBox class: a frame around other controls, which are hidden, disabled and moved with it.
 * All properties can be set before its window opens. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT void GroupBoxCreatePane(RuntimeObject* box);
QZ_EXPORT void groupBoxDestructor(RuntimeObject* box);

/* "&" marks the letter behind it and isn't shown; "&&" shows one "&". */
QZ_EXPORT stringStorage* groupCaptionGetter(RuntimeObject* box, intptr_t parameter);
QZ_EXPORT void groupCaptionSetter(RuntimeObject* box, intptr_t parameter, stringStorage* caption);

/* The caption's font. An empty name is the system's, a size of 0 the font's usual one. */
QZ_EXPORT stringStorage* groupTextFontGetter(RuntimeObject* box, intptr_t parameter);
QZ_EXPORT void groupTextFontSetter(RuntimeObject* box, intptr_t parameter, stringStorage* name);
QZ_EXPORT int32_t groupTextSizeGetter(RuntimeObject* box, intptr_t parameter);
QZ_EXPORT void groupTextSizeSetter(RuntimeObject* box, intptr_t parameter, int32_t size);
QZ_EXPORT uint8_t groupBoldGetter(RuntimeObject* box, intptr_t parameter);
QZ_EXPORT void groupBoldSetter(RuntimeObject* box, intptr_t parameter, uint8_t bold);
QZ_EXPORT uint8_t groupItalicGetter(RuntimeObject* box, intptr_t parameter);
QZ_EXPORT void groupItalicSetter(RuntimeObject* box, intptr_t parameter, uint8_t italic);
QZ_EXPORT uint8_t groupUnderlineGetter(RuntimeObject* box, intptr_t parameter);
QZ_EXPORT void groupUnderlineSetter(RuntimeObject* box, intptr_t parameter, uint8_t underline);
