/* The screens. A Screen object keeps what was true when it was made. Places are on the desktop that all of them make
 * up. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT int32_t getScreenCount(void);            /* 0 in a console application, which opens no display */
QZ_EXPORT RuntimeObject* getScreen(int32_t index); /* 0 the main one, then the others from 1 on; Nil: there is none */

QZ_EXPORT int32_t screenLeftGetter(RuntimeObject* screen, intptr_t parameter);
QZ_EXPORT int32_t screenTopGetter(RuntimeObject* screen, intptr_t parameter);
QZ_EXPORT int32_t screenWidthGetter(RuntimeObject* screen, intptr_t parameter);
QZ_EXPORT int32_t screenHeightGetter(RuntimeObject* screen, intptr_t parameter);
QZ_EXPORT int32_t screenDepthGetter(RuntimeObject* screen, intptr_t parameter); /* bits of a pixel */
