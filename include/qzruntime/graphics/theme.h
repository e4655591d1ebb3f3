/* The colours in which the system draws: 0x00RRGGBB. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT uint32_t getFrameColor(void);
QZ_EXPORT uint32_t getFillColor(void);
QZ_EXPORT uint32_t getTextColor(void);
QZ_EXPORT uint32_t getLightTingeColor(void);
QZ_EXPORT uint32_t getDarkTingeColor(void);
QZ_EXPORT uint32_t getLightBevelColor(void);
QZ_EXPORT uint32_t getDarkBevelColor(void);
QZ_EXPORT uint32_t GetDisabledTextColor(void);
QZ_EXPORT uint32_t getHilightColor(void);
QZ_EXPORT RGBColor GetSystemHighlightColor(void); /* the same */
