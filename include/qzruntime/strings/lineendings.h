/* Line endings. The platform's own is a carriage return, which existing files rely on. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT stringStorage* RuntimeEndOfLine(void);

/* The text with each of its line endings ("\r\n", "\r" or "\n") replaced. */
QZ_EXPORT stringStorage* RuntimeReplaceLineEndings(stringStorage* source, stringStorage* ending);

/* The EndOfLine object, which stands for the platform's line ending. */
QZ_EXPORT RuntimeObject* RuntimeGetEndOfLineObject(void);
QZ_EXPORT stringStorage* getMacEndOfLine(RuntimeObject* endOfLine, intptr_t parameter);
QZ_EXPORT stringStorage* getWin32EndOfLine(RuntimeObject* endOfLine, intptr_t parameter);
QZ_EXPORT stringStorage* getUNIXEndOfLine(RuntimeObject* endOfLine, intptr_t parameter);
QZ_EXPORT stringStorage* RuntimeEndOfLineConvert(RuntimeObject* endOfLine);
QZ_EXPORT stringStorage* RuntimeEndOfLineAdd(RuntimeObject* endOfLine, stringStorage* text);
QZ_EXPORT stringStorage* RuntimeEndOfLineAddRight(RuntimeObject* endOfLine, stringStorage* text);
QZ_EXPORT int32_t RuntimeEndOfLineCompare(RuntimeObject* endOfLine, stringStorage* text); /* case counts */
