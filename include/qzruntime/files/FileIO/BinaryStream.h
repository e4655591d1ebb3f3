/* BinaryStream: numbers and texts at any position of a file, a text or a MemoryBlock.
 *
 * Numbers are big-endian until LittleEndian is set. At the end a read answers 0, or the bytes that are left. A closed
 * stream reads nothing and takes nothing; it keeps its LastErrorCode. Failed writes show there, too. */
#pragma once
#include "qzruntime/abi.h"

/* The constructors. */
QZ_EXPORT void BinaryStringStringCtor(RuntimeObject* stream, stringStorage* text);             /* to read */
QZ_EXPORT void BinaryStringMemoryBlockCtor(RuntimeObject* stream, RuntimeObject* memoryBlock); /* in its byte order */
/* An open file, by what BinaryStreamHandleGetter answered for that type; else UnsupportedFormatException. */
QZ_EXPORT void BinaryStreamHandleCtor(RuntimeObject* stream, int32_t handle, int32_t type);

QZ_EXPORT uint64_t BinaryStreamGetLength(RuntimeObject* stream, intptr_t parameter);
QZ_EXPORT void BinaryStreamSetLength(RuntimeObject* stream, intptr_t parameter, uint64_t length);
QZ_EXPORT uint64_t BinaryStreamGetPosition(RuntimeObject* stream, intptr_t parameter);
QZ_EXPORT void BinaryStreamSetPosition(RuntimeObject* stream, intptr_t parameter, uint64_t position);
QZ_EXPORT int32_t BinaryStreamLastErrorGetter(RuntimeObject* stream, intptr_t parameter);
QZ_EXPORT uint8_t BinaryStreamHasError(RuntimeObject* stream); /* ReadError, WriteError */
QZ_EXPORT uint8_t BinaryStreamEOF(RuntimeObject* stream);      /* also true once it is closed */

QZ_EXPORT int32_t BinaryStreamReadByte(RuntimeObject* stream); /* 0 to 255 */
QZ_EXPORT int32_t BinaryStreamReadShort(RuntimeObject* stream);
QZ_EXPORT int32_t BinaryStreamReadLong(RuntimeObject* stream);
QZ_EXPORT int32_t BinaryStreamReadInt8(RuntimeObject* stream);
QZ_EXPORT int32_t BinaryStreamReadInt16(RuntimeObject* stream);
QZ_EXPORT int64_t BinaryStreamReadInt64(RuntimeObject* stream);
QZ_EXPORT uint32_t BinaryStreamReadUInt8(RuntimeObject* stream);
QZ_EXPORT uint32_t BinaryStreamReadUInt16(RuntimeObject* stream);
QZ_EXPORT uint32_t BinaryStreamReadUInt32(RuntimeObject* stream);
QZ_EXPORT uint64_t BinaryStreamReadUInt64(RuntimeObject* stream);
QZ_EXPORT double BinaryStreamReadFloat(RuntimeObject* stream); /* 4 bytes */
QZ_EXPORT double BinaryStreamReadDouble(RuntimeObject* stream);
QZ_EXPORT uint8_t BinaryStreamReadBoolean(RuntimeObject* stream);
QZ_EXPORT stringStorage* BinaryStreamReadPString(RuntimeObject* stream, RuntimeObject* encoding);
QZ_EXPORT stringStorage* BinaryStreamRead(RuntimeObject* stream, int32_t count, RuntimeObject* encoding);

QZ_EXPORT void BinaryStreamWriteByte(RuntimeObject* stream, int32_t value); /* the low bits, as the next */
QZ_EXPORT void BinaryStreamWriteShort(RuntimeObject* stream, int32_t value);
QZ_EXPORT void BinaryStreamWriteLong(RuntimeObject* stream, int32_t value);
QZ_EXPORT void BinaryStreamWriteInt8(RuntimeObject* stream, int32_t value);
QZ_EXPORT void BinaryStreamWriteInt16(RuntimeObject* stream, int32_t value);
QZ_EXPORT void BinaryStreamWriteInt64(RuntimeObject* stream, int64_t value);
QZ_EXPORT void BinaryStreamWriteUInt8(RuntimeObject* stream, uint32_t value);
QZ_EXPORT void BinaryStreamWriteUInt16(RuntimeObject* stream, uint32_t value);
QZ_EXPORT void BinaryStreamWriteUInt32(RuntimeObject* stream, uint32_t value);
QZ_EXPORT void BinaryStreamWriteUInt64(RuntimeObject* stream, uint64_t value);
QZ_EXPORT void BinaryStreamWriteFloat(RuntimeObject* stream, double value); /* 4 bytes */
QZ_EXPORT void BinaryStreamWriteDouble(RuntimeObject* stream, double value);
QZ_EXPORT void BinaryStreamWriteBoolean(RuntimeObject* stream, uint8_t value);
QZ_EXPORT void BinaryStreamWritePString(RuntimeObject* stream, stringStorage* text); /* 255 bytes at most */
QZ_EXPORT void BinaryStreamWrite(RuntimeObject* stream, stringStorage* text);        /* its bytes alone */

QZ_EXPORT void BinaryStreamFlush(RuntimeObject* stream); /* returns once all is on the disk */
QZ_EXPORT void BinaryStreamClose(RuntimeObject* stream);
/* A number for the constructor, by the type of handle; -1 for others, which only other systems have. */
enum {
  kHandleTypeMacFileRefNum = 4,     /* of the open file */
  kHandleTypeMacFileSpecPointer = 5 /* of its place */
};
QZ_EXPORT int32_t BinaryStreamHandleGetter(RuntimeObject* stream, int32_t type);

QZ_EXPORT void BinaryStreamInitializer(RuntimeObject* stream);
QZ_EXPORT void BinaryStreamDestructor(RuntimeObject* stream);
