/* The installed fonts, as the language lists them. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT int32_t getFontCount(void);
QZ_EXPORT stringStorage* getFontName(int32_t index); /* from 0 on; raises OutOfBoundsException beyond the last one */
