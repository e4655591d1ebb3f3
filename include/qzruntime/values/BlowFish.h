/* The Blowfish cipher: blocks of 64 bits as two halves, the high one first. */
#pragma once
#include "qzruntime/abi.h"

/* Behind the class _Blowfish, whose objects have a key each. A key ends at its first zero byte, so that data of earlier
 * versions can be read: random bytes are a short key at times, and once in 256 times none. Write them as text, in
 * hexadecimal digits. Without a key the others raise UnsupportedFormatException and leave the data alone.
 *
 * Of a MemoryBlock every eight bytes are changed in place; its size must be a multiple of 8, otherwise
 * UnsupportedFormatException. */
QZ_EXPORT void BlowfishInitialize(RuntimeObject* cipher, stringStorage* key);
QZ_EXPORT void BlowfishEncipher(RuntimeObject* cipher, int32_t* high, int32_t* low);
QZ_EXPORT void BlowfishDecipher(RuntimeObject* cipher, int32_t* high, int32_t* low);
QZ_EXPORT void BlowfishEncipherByBlock(RuntimeObject* cipher, RuntimeObject* block);
QZ_EXPORT void BlowfishDecipherByBlock(RuntimeObject* cipher, RuntimeObject* block);

/* With one key for the whole process. */
QZ_EXPORT void InitializeBlowfish(const char* key);
QZ_EXPORT void Blowfish_encipher(uint32_t* high, uint32_t* low);
QZ_EXPORT void Blowfish_decipher(uint32_t* high, uint32_t* low);
QZ_EXPORT uint32_t F(uint32_t half); /* the round function */
