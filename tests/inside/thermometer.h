/* What the Thermometer class exports: the functions behind its members. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT void ThermometerMeasure(RuntimeObject* thermometer,
                                  int32_t degrees); /* fires Measured, then Alarm if need be */
QZ_EXPORT int32_t ThermometerReading(RuntimeObject* thermometer, int32_t index); /* from 0; or OutOfBoundsException */
QZ_EXPORT void ThermometerInitializer(RuntimeObject* thermometer);
QZ_EXPORT void ThermometerFinalizer(RuntimeObject* thermometer);
