/* TextInputStream and TextOutputStream: text files, by lines or by bytes.
 *
 * Lines end at CR, LF or CR LF. What is read gets the encoding that is given, else the stream's Encoding, which is
 * UTF-8 at first; nothing is converted, and a byte order mark at the file's beginning stays in the text. What is
 * written keeps its bytes. A closed stream answers nothing. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT void TextInputStreamHandleCtor(RuntimeObject* stream, int32_t handle, int32_t type); /* as BinaryStream's */
QZ_EXPORT stringStorage* TextInputStreamRead(RuntimeObject* stream, int32_t count, RuntimeObject* encoding);
QZ_EXPORT stringStorage* TextInputStreamReadLine(RuntimeObject* stream, RuntimeObject* encoding);
QZ_EXPORT stringStorage* TextInputStreamReadAll(RuntimeObject* stream, RuntimeObject* encoding);
QZ_EXPORT uint8_t TextInputStreamEOF(RuntimeObject* stream);                              /* false once it is closed */
QZ_EXPORT uint64_t TextInputStreamGetPosition(RuntimeObject* stream, intptr_t parameter); /* of what comes next */
QZ_EXPORT void TextInputStreamSetPosition(RuntimeObject* stream, intptr_t parameter, uint64_t position);
QZ_EXPORT int32_t TextInputStreamLastErrorGetter(RuntimeObject* stream, intptr_t parameter);
QZ_EXPORT uint8_t TextInputStreamHasError(RuntimeObject* stream);
QZ_EXPORT int32_t TextInputStreamHandleGetter(RuntimeObject* stream, int32_t type);
QZ_EXPORT void TextInputStreamClose(RuntimeObject* stream);

QZ_EXPORT void TextOutputStreamHandleCtor(RuntimeObject* stream, int32_t handle, int32_t type);
/* The text and the Delimiter, in the text's encoding; without one the platform's line ending, a carriage return. */
QZ_EXPORT void TextOutputStreamWriteLine(RuntimeObject* stream, stringStorage* line);
QZ_EXPORT void TextOutputStreamWrite(RuntimeObject* stream, stringStorage* text);
QZ_EXPORT int32_t TextOutputStreamLastErrorGetter(RuntimeObject* stream, intptr_t parameter);
/* WriteError: whether anything has failed since the stream was opened, not only the last line. What found no room on
 * the disk waits in the stream, which has some KB for that, and is tried again with the next lines, Flush and Close:
 * who writes it once more may have it twice. */
QZ_EXPORT uint8_t TextOutputStreamHasError(RuntimeObject* stream);
QZ_EXPORT int32_t TextOutputStreamHandleGetter(RuntimeObject* stream, int32_t type);
QZ_EXPORT void TextOutputStreamFlush(RuntimeObject* stream);
QZ_EXPORT void TextOutputStreamClose(RuntimeObject* stream);

QZ_EXPORT void TextInputStreamInitializer(RuntimeObject* stream);
QZ_EXPORT void TextInputStreamDestructor(RuntimeObject* stream);
QZ_EXPORT void TextOutputStreamInitializer(RuntimeObject* stream);
QZ_EXPORT void TextOutputStreamDestructor(RuntimeObject* stream);
