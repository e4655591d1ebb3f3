/* ResourceFork: the resources of a file, pieces of data with a type, an ID and perhaps a name.
 *
 * Types are four letters, IDs lie between -32768 and 32767; indexes count from 0, in the order of the IDs. What isn't
 * there answers an empty text, 0 or false. Application.ResourceFork answers the application's own resources and those
 * of all open files; it can't add or remove any.
 *
 * Changes are saved by Close. When that fails, the FolderItem that opened the resources tells why in LastErrorCode. The
 * changes wait, and are saved when the resources are opened and closed again, or when the program ends. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT int32_t resourceForkTypeCount(RuntimeObject* fork, intptr_t parameter);
QZ_EXPORT stringStorage* resourceForkResourceType(RuntimeObject* fork, int32_t index);
QZ_EXPORT int32_t resourceForkResourceCount(RuntimeObject* fork, stringStorage* type);
QZ_EXPORT int32_t resourceForkResourceID(RuntimeObject* fork, stringStorage* type, int32_t index);
QZ_EXPORT stringStorage* resourceForkResourceName(RuntimeObject* fork, stringStorage* type, int32_t index);

QZ_EXPORT stringStorage* resourceForkGetResource(RuntimeObject* fork, stringStorage* type, int32_t id);
QZ_EXPORT stringStorage* resourceForkGetNamedResource(RuntimeObject* fork, stringStorage* type, stringStorage* name);
/* In place of the one there. A full file takes no more: it holds 16 MB and about 5,000 resources. */
QZ_EXPORT void resourceForkAddResource(RuntimeObject* fork, stringStorage* data, stringStorage* type, int32_t id,
                                       stringStorage* name);
QZ_EXPORT void resourceForkRemoveResource(RuntimeObject* fork, stringStorage* type, int32_t id);
QZ_EXPORT void resourceForkClose(RuntimeObject* fork);

/* A number that stands for the resource until it is released, removed or its file is closed; 0: there is none. */
QZ_EXPORT int32_t resourceForkGetHandle(RuntimeObject* fork, stringStorage* type, int32_t id);
QZ_EXPORT void resourceForkReleaseHandle(RuntimeObject* fork, int32_t handle);

/* Attributes are kept for the systems that act on them. */
QZ_EXPORT uint8_t resourceForkGetLocked(RuntimeObject* fork, stringStorage* type, int32_t id);
QZ_EXPORT void resourceForkSetLocked(RuntimeObject* fork, stringStorage* type, int32_t id, uint8_t value);
QZ_EXPORT uint8_t resourceForkGetProtected(RuntimeObject* fork, stringStorage* type, int32_t id);
QZ_EXPORT void resourceForkSetProtected(RuntimeObject* fork, stringStorage* type, int32_t id, uint8_t value);
QZ_EXPORT uint8_t resourceForkGetPreload(RuntimeObject* fork, stringStorage* type, int32_t id);
QZ_EXPORT void resourceForkSetPreload(RuntimeObject* fork, stringStorage* type, int32_t id, uint8_t value);
QZ_EXPORT uint8_t resourceForkGetPurgeable(RuntimeObject* fork, stringStorage* type, int32_t id);
QZ_EXPORT void resourceForkSetPurgeable(RuntimeObject* fork, stringStorage* type, int32_t id, uint8_t value);
QZ_EXPORT uint8_t resourceForkGetSysHeap(RuntimeObject* fork, stringStorage* type, int32_t id);
QZ_EXPORT void resourceForkSetSysHeap(RuntimeObject* fork, stringStorage* type, int32_t id, uint8_t value);

/* Pictures, icons, cursors and sounds by their IDs. */
QZ_EXPORT void resourceForkAddPicture(RuntimeObject* fork, RuntimeObject* picture, int32_t id, stringStorage* name);
QZ_EXPORT RuntimeObject* resourceForkGetPicture(RuntimeObject* fork, int32_t id);
QZ_EXPORT RuntimeObject* resourceForkGetNamedPicture(RuntimeObject* fork, stringStorage* name);
QZ_EXPORT RuntimeObject* resourceForkGetCicn(RuntimeObject* fork, int32_t id);
QZ_EXPORT RuntimeObject* resourceForkGetIcl(RuntimeObject* fork, int32_t id); /* the large icon of a family */
QZ_EXPORT RuntimeObject* resourceForkGetIcs(RuntimeObject* fork, int32_t id); /* the small one */
QZ_EXPORT RuntimeObject* resourceForkGetCursor(RuntimeObject* fork, int32_t id);
QZ_EXPORT RuntimeObject* resourceForkGetSound(RuntimeObject* fork, int32_t id);

QZ_EXPORT void ResourceForkDestructor(RuntimeObject* fork);
