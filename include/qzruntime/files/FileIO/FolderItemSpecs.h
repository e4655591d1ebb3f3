/* How plug-ins and other programs name a file: as an FSSpec, an FSRef or a path. These records are valid until the
 * process ends, and only in it. Items inside a virtual volume have none. */
#pragma once
#include "qzruntime/abi.h"

/* What stands behind a FolderItem: only for comparing. Null for Nil. */
QZ_EXPORT void* FolderItemGetImp(RuntimeObject* item);

/* Where there is none the answer is 0, and the record stays as it is. */
QZ_EXPORT RuntimeObject* FolderItemFromFSSpec(const FSSpec* specification);
QZ_EXPORT uint8_t KOVAFSSpecFromFolderItem(FSSpec* specification, RuntimeObject* item);

/* The folder around it. Answers 0 or a File Manager code: -50 without a specification, -43 when there is no folder. */
QZ_EXPORT int16_t GetFSParent(const FSSpec* specification, FSSpec* parent);

/* The item; or, where nothing has that name yet, its folder. That needs a place for the name; otherwise it can be null,
 * as the reference can. */
QZ_EXPORT uint8_t KOVAFSRefFromFolderItem(RuntimeObject* item, FSRef* reference, HFSUniStr255* name);
QZ_EXPORT RuntimeObject* KOVAFolderItemFromParentFSRef(const FSRef* folder, const HFSUniStr255* name);

/* Answers 0 and the path, "Volume:Folder:Name", with ":" at the end of a folder's; or a File Manager code and an empty
 * path. The text takes the place of the one that the variable holds, which is released. */
QZ_EXPORT int16_t GetFullPath(const FSSpec* specification, stringStorage** path);

/* Bytes that a function hands out: free() both them and the record. */
typedef struct DataHandle {
  void* bytes;
  int32_t length;
} DataHandle;
/* What the file holds from the offset on. Null: it can't be read. */
QZ_EXPORT DataHandle* ReadFileIntoHandle(const FSSpec* specification, int32_t offset);
/* Makes the file, or replaces it once the new one is complete. 0: that failed, and an old file is as it was. The codes
 * are four letters each, the first in the highest byte; the script isn't used. */
QZ_EXPORT uint8_t WriteHandleToFile(const FSSpec* specification, uint32_t creator, uint32_t type, int16_t script,
                                    const DataHandle* data);

QZ_EXPORT FSSpec* GetAppFSSpec(void); /* the application's own file; the same record at each call */

/* "Volume:Folder:Name", or from the application's folder. An alias is followed; Nil where the path leads nowhere. */
QZ_EXPORT RuntimeObject* FolderItemFromPath(const char* path);
/* The same form. The buffer has 1,024 bytes; a longer path is refused. */
QZ_EXPORT uint8_t KOVAPathFromFolderItem(char* path, RuntimeObject* item);
QZ_EXPORT stringStorage* KOVApathFromFolderItem(RuntimeObject* item);

QZ_EXPORT RuntimeObject* KOVAGetProjectFolder(void); /* the application's folder */
