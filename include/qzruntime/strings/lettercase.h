/* Texts in upper and lower case, and without the white space around them.
 *
 * Arguments are borrowed, results come with a reference for the caller and keep the encoding. Unlabelled text is read
 * as StringUtils.h tells, but of white space it only loses that of ASCII. A text that has nothing to trim is shared,
 * not copied. A null storage is the empty text. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT stringStorage* StringUCase(stringStorage* text);
QZ_EXPORT stringStorage* StringLCase(stringStorage* text);
QZ_EXPORT stringStorage* StringTitleCase(stringStorage* text); /* the first character of each word in upper case */

QZ_EXPORT stringStorage* runTrim(stringStorage* text);
QZ_EXPORT stringStorage* runLTrim(stringStorage* text); /* only what leads */
QZ_EXPORT stringStorage* runRTrim(stringStorage* text); /* only what trails */
