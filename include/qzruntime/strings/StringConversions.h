/* Text in structures, and in the forms that declared functions take and answer: length-prefixed, zero-terminated, wide,
 * CFString and four-character codes. Arguments are borrowed. Texts that are answered carry a reference for the caller.
 */
#pragma once
#include <wchar.h>

#include "qzruntime/abi.h"

typedef const struct CFStringRecord* CFStringRef;

/* A field of fixed width in a structure, filled up with zero bytes. What is read is labelled kEncodingUnknown; what is
 * written is cut at the width, not converted. */
QZ_EXPORT stringStorage* RuntimeGetStructureString(const void* base, int32_t offset, int32_t width);
QZ_EXPORT void RuntimeSetStructureString(void* base, int32_t offset, int32_t width, stringStorage* text);

/* Views into the text, valid while the caller holds it. */
QZ_EXPORT const unsigned char* StringToPString(stringStorage* text); /* of longer texts the first 255 bytes */
QZ_EXPORT const char* StringToCString(stringStorage* text);

/* The first letter is the highest byte. "????" for the empty text, zero bytes for missing letters. */
QZ_EXPORT uint32_t StringToOSType(stringStorage* text);

/* UTF-16 in the machine's order, ended by a unit of 0. Counted: the caller releases it with UnlockWString. */
QZ_EXPORT uint16_t* StringToWString(stringStorage* text);
/* The caller releases it with UnlockCFString. Null when nobody knows the text's encoding. */
QZ_EXPORT CFStringRef StringToCFString(stringStorage* text);

/* Null gives the empty text. */
QZ_EXPORT stringStorage* StringFromPString(const unsigned char* text); /* labelled kEncodingASCII */
QZ_EXPORT stringStorage* StringFromCString(const char* text);          /* labelled kEncodingASCII */
QZ_EXPORT stringStorage* StringFromOSType(uint32_t code);
QZ_EXPORT stringStorage* StringFromWString(const wchar_t* text); /* 32-bit characters, unlike StringToWString's units */
QZ_EXPORT stringStorage* StringFromCFString(CFStringRef text);

/* Counting what StringToWString and StringToCFString answered. Other wide strings and null are left alone. */
QZ_EXPORT void LockWString(uint16_t* text);
QZ_EXPORT void UnlockWString(uint16_t* text);
QZ_EXPORT void SwapWStringLocks(uint16_t* added, uint16_t* released);
QZ_EXPORT void LockCFString(CFStringRef text);
QZ_EXPORT void UnlockCFString(CFStringRef text);
QZ_EXPORT void SwapCFStringLocks(CFStringRef added, CFStringRef released);
