/* Encodings as objects of the language: TextEncoding, TextConverter and the Encodings object. Nil stands for an unknown
 * encoding. Codes are those of strings/charsets.h. */
#pragma once
#include "qzruntime/abi.h"

/* One object for each code, shared; the others are new at each call. */
QZ_EXPORT RuntimeObject* GetEncodingObjectFromCode(uint32_t code);
QZ_EXPORT uint32_t GetEncodingFromTEObject(RuntimeObject* encoding);
/* By the parts of a code: the base in its lower half, then 10 bits for the variant, and the format. UTF-8 is the base
 * 0x100 in the format 2. */
QZ_EXPORT RuntimeObject* getTextEncoding(int32_t base, int32_t variant, int32_t format);
QZ_EXPORT RuntimeObject* getInternetTextEncoding(stringStorage* name); /* "utf-8", "iso-8859-1" */
QZ_EXPORT RuntimeObject* getFontTextEncoding(stringStorage* fontName);
QZ_EXPORT RuntimeObject* guessJapaneseEncoding(stringStorage* text);

/* The encoding of a text; the text with another label on the same bytes; the text converted. For a letter that the
 * other encoding lacks, another form of it or a similar character is written, and "?" where there is none. */
QZ_EXPORT RuntimeObject* StringGetEncoding(stringStorage* text);
QZ_EXPORT stringStorage* StringSetEncoding(stringStorage* text, RuntimeObject* encoding);
QZ_EXPORT stringStorage* StringConvertEncoding(stringStorage* text, RuntimeObject* encoding);

/* The functions behind the members. */
QZ_EXPORT int32_t textEncodingBaseGetter(RuntimeObject* encoding, intptr_t parameter);
QZ_EXPORT int32_t textEncodingVariantGetter(RuntimeObject* encoding, intptr_t parameter);
QZ_EXPORT int32_t textEncodingFormatGetter(RuntimeObject* encoding, intptr_t parameter);
QZ_EXPORT stringStorage* textEncodingInternetName(RuntimeObject* encoding, intptr_t parameter);
QZ_EXPORT stringStorage* TextEncodingChr(RuntimeObject* encoding, int32_t codePoint);
QZ_EXPORT uint8_t TextEncodingEquals(RuntimeObject* encoding, RuntimeObject* other);

QZ_EXPORT RuntimeObject* getTextConverter(RuntimeObject* from,
                                          RuntimeObject* to); /* null: there is no such conversion */
/* It wants whole texts, since nothing is kept between them: a character that is cut in two is lost. */
QZ_EXPORT stringStorage* textConverterConvert(RuntimeObject* converter, stringStorage* text);
QZ_EXPORT void textConverterClear(RuntimeObject* converter);

QZ_EXPORT RuntimeObject* GetEncodingsObject(void);
QZ_EXPORT RuntimeObject* EncodingsGetter(RuntimeObject* encodings, intptr_t number); /* of the property, from 1 */
QZ_EXPORT RuntimeObject* EncodingsGetFromCode(RuntimeObject* encodings, int32_t code);
