/* Functions of any library of the system, for Declare statements. */
#pragma once
#include "qzruntime/abi.h"

/* Null: there is no such function, or no such library; that answer stays. The library is given by a path ("/..."), by a
 * name beside the executable, also as "@executable_path/../name", or by a name in the places of the system:
 * "libm.so.6". Beside the executable, a library is taken only where it and the folders on the way there belong to this
 * user, to root or to the executable's owner. */
QZ_EXPORT RuntimeFunction LoadFunctionPointerFromLibrary(stringStorage* function, stringStorage* library);

/* The method of the System module. */
QZ_EXPORT uint8_t IsFunctionAvailable(RuntimeObject* ignored, stringStorage* function, stringStorage* library);
