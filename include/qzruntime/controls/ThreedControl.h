/* Controls that the library draws itself. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT uint8_t RuntimeThreed(void); /* it draws its controls in relief: 0 */

/* Gives the picture of their parts back, for an application that ends; when one is drawn later, it is made again. */
QZ_EXPORT void ThreedShutdown(void);
