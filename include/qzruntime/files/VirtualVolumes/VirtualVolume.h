/* A file system inside one file. FolderItem.CreateVirtualVolume and OpenAsVirtualVolume make these objects; their files
 * are used through FolderItems, as any others, but none is replaced by creating it again. The bytes of a deleted file
 * stay in there until their room is used again, as on a disk.
 *
 * Of a volume that is damaged all that is whole can be read. It may still take changes; but once a program has ended
 * without closing it, it can be for reading only. Copy its files into a new one as soon as one of them can't be read.
 */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT void VirtVolDestructor(RuntimeObject* object);
QZ_EXPORT RuntimeObject* VirtVolRootGetter(RuntimeObject* object, intptr_t parameter); /* a new FolderItem */
