/* A file system inside one file. FolderItem.CreateVirtualVolume and OpenAsVirtualVolume make these objects; their files
 * are used through FolderItems, as any others. The bytes of a deleted file stay in there until their room is used
 * again, as on a disk.
 */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT void VirtVolDestructor(RuntimeObject* object);
QZ_EXPORT RuntimeObject* VirtVolRootGetter(RuntimeObject* object, intptr_t parameter); /* a new FolderItem */
