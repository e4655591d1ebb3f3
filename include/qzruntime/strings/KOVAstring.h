/* The labels that tell a text's encoding, and the empty texts. Any other code of the Text Encoding Converter is
 * allowed. charsets.h has them all as constants. */
#pragma once
#include <wchar.h>

#include "qzruntime/abi.h"

QZ_EXPORT const uint32_t kEncodingMacRoman; /* 0 */
QZ_EXPORT const uint32_t kEncodingUTF16;    /* 0x100; the bytes are big-endian on every machine */
QZ_EXPORT const uint32_t kEncodingASCII;    /* 0x600; the library's own texts, and the empty text */
QZ_EXPORT const uint32_t kEncodingUnknown;  /* 0xFFFF; raw bytes */
QZ_EXPORT const uint32_t kEncodingUTF8;     /* 0x08000100 */
QZ_EXPORT const uint32_t kEncodingUTF32;    /* 0x0C000100 */

QZ_EXPORT const unsigned char kNullPString[256]; /* an empty length-prefixed text */
QZ_EXPORT const wchar_t kNullWString;
