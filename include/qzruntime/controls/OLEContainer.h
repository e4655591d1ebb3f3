/* The functions behind the OLEContainer class. No component can be shown on this system: the control is an empty area,
 * and Create always answers False. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT void OLEContainerCreatePane(RuntimeObject* container);
QZ_EXPORT void OLEContainerDestructor(RuntimeObject* container);
QZ_EXPORT RuntimeObject* OLEContainerContentGetter(RuntimeObject* container, intptr_t parameter); /* nil */
QZ_EXPORT uint8_t OLEContainerCreateObject(RuntimeObject* container);
QZ_EXPORT void OLEContainerDestroyObject(RuntimeObject* container);
QZ_EXPORT void OLEContainerShowPropertyPages(RuntimeObject* container);
