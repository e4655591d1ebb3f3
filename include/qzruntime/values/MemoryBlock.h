/* Blocks of bytes, and the functions behind the MemoryBlock class.
 *
 * A sized block owns its bytes; an access outside them raises OutOfBoundsException. One over a pointer wraps an address
 * from elsewhere: nobody knows its size, and only a null address raises. Numbers are read and written with their
 * highest byte first, unless LittleEndian is set. Offsets are bytes from 0 and need not be aligned. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT RuntimeObject* newMemoryBlock(int32_t bytes); /* all zero; null for a negative count and without memory */
QZ_EXPORT RuntimeObject* PtrToMemoryBlock(void* address);
QZ_EXPORT void* memoryBlockGetPtr(RuntimeObject* block);
QZ_EXPORT int32_t memoryBlockGetSize(RuntimeObject* block, intptr_t parameter);            /* -1 over a pointer */
QZ_EXPORT void memoryBlockSetSize(RuntimeObject* block, intptr_t parameter, int32_t size); /* new bytes are 0 */

QZ_EXPORT int32_t memoryGetLong(RuntimeObject* block, int32_t offset);
QZ_EXPORT void memorySetLong(RuntimeObject* block, int32_t offset, int32_t value);
QZ_EXPORT int32_t memoryGetShort(RuntimeObject* block, int32_t offset);
QZ_EXPORT void memorySetShort(RuntimeObject* block, int32_t offset,
                              int32_t value); /* the low bits that fit, as below */
QZ_EXPORT int32_t memoryGetUShort(RuntimeObject* block, int32_t offset);
QZ_EXPORT int32_t memoryGetByte(RuntimeObject* block, int32_t offset);
QZ_EXPORT void memorySetByte(RuntimeObject* block, int32_t offset, int32_t value);
QZ_EXPORT int64_t memoryGetInt64(RuntimeObject* block, int32_t offset);
QZ_EXPORT void memorySetInt64(RuntimeObject* block, int32_t offset, int64_t value);
QZ_EXPORT uint64_t memoryGetUInt64(RuntimeObject* block, int32_t offset);
QZ_EXPORT void memorySetUInt64(RuntimeObject* block, int32_t offset, uint64_t value);
QZ_EXPORT uint32_t memoryGetUInt32(RuntimeObject* block, int32_t offset);
QZ_EXPORT void memorySetUInt32(RuntimeObject* block, int32_t offset, uint32_t value);
QZ_EXPORT int32_t memoryGetInt16(RuntimeObject* block, int32_t offset);
QZ_EXPORT void memorySetInt16(RuntimeObject* block, int32_t offset, int32_t value);
QZ_EXPORT uint32_t memoryGetUInt16(RuntimeObject* block, int32_t offset);
QZ_EXPORT void memorySetUInt16(RuntimeObject* block, int32_t offset, uint32_t value);
QZ_EXPORT int32_t memoryGetInt8(RuntimeObject* block, int32_t offset);
QZ_EXPORT void memorySetInt8(RuntimeObject* block, int32_t offset, int32_t value);
QZ_EXPORT uint32_t memoryGetUInt8(RuntimeObject* block, int32_t offset);
QZ_EXPORT void memorySetUInt8(RuntimeObject* block, int32_t offset, uint32_t value);
QZ_EXPORT double memoryGetSingle(RuntimeObject* block, int32_t offset);
QZ_EXPORT void memorySetSingle(RuntimeObject* block, int32_t offset, double value);
QZ_EXPORT double memoryGetDouble(RuntimeObject* block, int32_t offset);
QZ_EXPORT void memorySetDouble(RuntimeObject* block, int32_t offset, double value);
QZ_EXPORT uint8_t memoryGetBoolean(RuntimeObject* block, int32_t offset);
QZ_EXPORT void memorySetBoolean(RuntimeObject* block, int32_t offset, uint8_t value);

/* A pointer of this machine, whatever the byte order: a block over it, null for a null pointer. */
QZ_EXPORT RuntimeObject* memoryGetPtr(RuntimeObject* block, int32_t offset);
QZ_EXPORT void memorySetPtr(RuntimeObject* block, int32_t offset, RuntimeObject* value);

/* Text: with its length in the first byte (up to 255 bytes of it), closed by a zero byte, or as 32-bit characters
 * closed by a zero. StringValue is exactly `length` bytes: what is missing is written as zeros. */
QZ_EXPORT stringStorage* memoryGetPString(RuntimeObject* block, int32_t offset);
QZ_EXPORT void memorySetPString(RuntimeObject* block, int32_t offset, stringStorage* value);
QZ_EXPORT stringStorage* memoryGetCString(RuntimeObject* block, int32_t offset);
QZ_EXPORT void memorySetCString(RuntimeObject* block, int32_t offset, stringStorage* value);
QZ_EXPORT stringStorage* memoryGetWString(RuntimeObject* block, int32_t offset);
QZ_EXPORT void memorySetWString(RuntimeObject* block, int32_t offset, stringStorage* value);
QZ_EXPORT stringStorage* memoryGetString(RuntimeObject* block, int32_t offset, int32_t length, RuntimeObject* encoding);
QZ_EXPORT void memorySetString(RuntimeObject* block, int32_t offset, int32_t length, stringStorage* value);

/* 0x00RRGGBB, in 16, 24 or 32 bits. */
QZ_EXPORT uint32_t memoryGetColor(RuntimeObject* block, int32_t offset, int32_t bits);
QZ_EXPORT void memorySetColor(RuntimeObject* block, int32_t offset, int32_t bits, uint32_t value);

/* New blocks with a copy of the bytes; null where there are none. */
QZ_EXPORT RuntimeObject* MemoryBlockLeftB(RuntimeObject* block, int32_t bytes);
QZ_EXPORT RuntimeObject* MemoryBlockMidB2(RuntimeObject* block, int32_t offset);
QZ_EXPORT RuntimeObject* MemoryBlockMidB3(RuntimeObject* block, int32_t offset, int32_t length);
QZ_EXPORT RuntimeObject* MemoryBlockRightB(RuntimeObject* block, int32_t bytes);

QZ_EXPORT stringStorage* MemoryBlockToStringOperator(RuntimeObject* block);
QZ_EXPORT void MemoryBlockFromStringOperator(RuntimeObject* block, stringStorage* value);
QZ_EXPORT RuntimeObject* MemoryBlockAddOperator(RuntimeObject* block, RuntimeObject* value);
QZ_EXPORT int32_t MemoryBlockCompareOperator(RuntimeObject* block, RuntimeObject* value);
QZ_EXPORT void ConvertPtrToMemoryBlock(RuntimeObject* block, void* address);

QZ_EXPORT void memoryBlockNewConstructor(RuntimeObject* block, int32_t bytes);
QZ_EXPORT void MemoryBlockInitializer(RuntimeObject* block);
QZ_EXPORT void MemoryBlockFinalizer(RuntimeObject* block);
