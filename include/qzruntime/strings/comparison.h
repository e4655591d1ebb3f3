/* The order of texts: -1 when the first comes before the second, 0 when they are equal, 1 when it comes after.
 *
 * The empty text comes first, and a text comes before those that it begins. Arguments are borrowed; a null storage is
 * the empty text. */
#pragma once
#include "qzruntime/abi.h"

/* What "a < b" means: without regard to case. ASCII characters have one order in all encodings, other letters don't:
 * in Mac Roman an accented letter follows its plain one, in Unicode it follows "z". So texts that mix them have no
 * single order by this; nor have letters in double-byte and other texts. Arrays and lists in one encoding are sorted
 * by it, those in several as if all were Unicode: by the codes of characters, not as people look words up. Unlabelled
 * texts equal the same bytes in any encoding, and are read as UTF-8 where they are that, else in the system's
 * encoding. */
QZ_EXPORT int32_t RuntimeStringCompare(stringStorage* a, stringStorage* b);

/* StrComp. All modes heed the case: "B" comes before "a" in Unicode texts and ASCII, which go by the codes of their
 * characters. The last two modes only differ for texts in other encodings, which go by the order of their script. */
enum {
  kCompareBytes = 0,   /* whatever the encodings */
  kCompareLetters = 1, /* letter by letter */
  kCompareWords = 2    /* as people look words up, but not in Unicode texts; so does any other number */
};
/* Texts of edit fields, lists and literals are Unicode. To sort names of people, compare copies in Mac Roman: with
 * StringConvertEncoding(name, GetEncodingObjectFromCode(kEncodingMacRoman)) and kCompareWords "Émile" stands between
 * "Emil" and "Emma". Nothing here does that for letters which no Mac encoding has together. A list asks its CompareRows
 * event for the order. */
QZ_EXPORT int32_t StringStrCompare(stringStorage* a, stringStorage* b, int32_t mode);
