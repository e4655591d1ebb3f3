/* Binders connect two objects without code in a handler: compiled code makes one and calls bind. What an object can't
 * do, because its class lacks the interface, is left out. */
#pragma once
#include "qzruntime/abi.h"

/* The destination, a control, is enabled while the source's getBoolean answers True. */
QZ_EXPORT void enablingBinderBind(RuntimeObject* binder, RuntimeObject* source, RuntimeObject* destination);
QZ_EXPORT void enablingBinderReload(RuntimeObject* binder);

/* The destination's PerformAction is called for each action of the source. */
QZ_EXPORT void actionBinderBind(RuntimeObject* binder, RuntimeObject* source, RuntimeObject* destination);

/* The destination shows the source's text, and is enabled while there is one. */
QZ_EXPORT void stringBinderBind(RuntimeObject* binder, RuntimeObject* source, RuntimeObject* destination);
QZ_EXPORT void stringBinderReload(RuntimeObject* binder);

/* The destination shows the source's rows. */
QZ_EXPORT void listBinderBind(RuntimeObject* binder, RuntimeObject* source, RuntimeObject* destination);
