/* Compiled scripts of an application ('scpt' resources). Nothing on this system runs them: the functions answer "", the
 * others do nothing. A cookie is a number that is valid until the script is completed; 0 is reported as a failure. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT void RuntimeScriptExecute(int32_t resource);
QZ_EXPORT stringStorage* RuntimeScriptFunction(int32_t resource);

QZ_EXPORT int32_t RuntimeStartParamScript(int32_t resource); /* the cookie for what follows */
QZ_EXPORT void RuntimeAddStringScriptParam(int32_t cookie, stringStorage* value);
QZ_EXPORT void RuntimeAddIntegerScriptParam(int32_t cookie, int32_t value);
QZ_EXPORT void RuntimeCompleteParamScriptExecute(int32_t cookie);
QZ_EXPORT stringStorage* RuntimeCompleteParamScriptFunction(int32_t cookie);
