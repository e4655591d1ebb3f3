/* Objects and classes: making them, counting references, asking for their type. The records are in abi.h. */
#pragma once
#include "qzruntime/abi.h"

/* Classes. A class record lives until the process ends. */

/* A registered class with room for these entries: its superclass's come first, the others are zero. The caller sets the
 * name, the instance size (until then the superclass's) and the functions. Only the number of member functions may be
 * below the superclass's. */
QZ_EXPORT RuntimeClass* RuntimeNewClass(RuntimeClass* super, int32_t methodCount, int32_t interfaceCount,
                                        int32_t eventCount, int32_t memberFunctionCount, int32_t propertyCount);
QZ_EXPORT void RuntimeRegisterClass(RuntimeClass* made); /* whose record the application built itself */
QZ_EXPORT RuntimeEntry* RuntimeNewVtable(int32_t count); /* entries that are not set yet; null for 0 */
QZ_EXPORT RuntimeClass* GetClassListHead(void);          /* all classes, newest first */
QZ_EXPORT void SetClassListHead(RuntimeClass* head);

/* Objects. A new one has a count of 1 and zero fields; its constructors have run, the root class's first, all of them
 * also when one raised. Its last release runs the destructors, then the finalizers, from its own class up. Where some
 * hundred destructors run inside each other, what they release waits for its own until the innermost has returned. */
QZ_EXPORT RuntimeObject* RuntimeNewObject(RuntimeClass* itsClass);
QZ_EXPORT RuntimeObject* RuntimeLockObject(RuntimeObject* object); /* adds a reference; answers the object */
QZ_EXPORT void RuntimeUnlockObject(RuntimeObject* object);
/* An assignment. The variable holds the new object already: releasing the old one can run code that reads it. */
QZ_EXPORT void RuntimeLockUnlockObjects(RuntimeObject* added, RuntimeObject* released);

QZ_EXPORT RuntimeClass* RuntimeClassOf(RuntimeObject* object);
QZ_EXPORT uint8_t RuntimeObjectIsa(RuntimeObject* object, RuntimeClass* classOrInterface);

/* The object with a new reference, or IllegalCastException. A null class answers the object as it is. */
QZ_EXPORT RuntimeObject* RuntimeCheckCast(RuntimeObject* object, RuntimeClass* classOrInterface);
QZ_EXPORT RuntimeEntry* RuntimeLookupInterfaceVtable(RuntimeObject* object, RuntimeClass* interfaceClass);

QZ_EXPORT RuntimeObject* GetActiveObjectListHead(void); /* all live objects, newest first; borrowed */
QZ_EXPORT int32_t CountAllocatedObjects(void);
QZ_EXPORT void SetObjectDestructionMonitor(void (*monitor)(RuntimeObject* object)); /* told just before freeing */
