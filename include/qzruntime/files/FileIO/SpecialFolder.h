/* The places that the system and the user have for files: each a new FolderItem, or Nil where there is no such place.
 */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT RuntimeObject* getDesktopFolder(void);
QZ_EXPORT RuntimeObject* GetDocumentsFolder(void);
QZ_EXPORT RuntimeObject* getPreferencesFolder(void);
QZ_EXPORT RuntimeObject* getApplicationSupportFolder(void);
QZ_EXPORT RuntimeObject* getFontsFolder(void);
QZ_EXPORT RuntimeObject* getStartupItemsFolder(void);
QZ_EXPORT RuntimeObject* getTrashFolder(void);
QZ_EXPORT RuntimeObject* getTemporaryItemsFolder(void);
QZ_EXPORT RuntimeObject* getSystemFolder(void);
QZ_EXPORT RuntimeObject* getAppleMenuFolder(void);
QZ_EXPORT RuntimeObject* getControlPanelsFolder(void);
QZ_EXPORT RuntimeObject* getExtensionsFolder(void);
QZ_EXPORT RuntimeObject* getShutdownItemsFolder(void);

QZ_EXPORT RuntimeObject* getTemporaryFolderItem(void); /* an empty file, made for this call; the caller deletes it */
QZ_EXPORT RuntimeObject* getVolume(int32_t index);     /* from 0 */
QZ_EXPORT int32_t getVolumeCount(void);

/* The object SpecialFolder, whose properties are such places: SpecialFolder.Music. */
QZ_EXPORT RuntimeObject* systemGetSpecialFoldersClass(void);
QZ_EXPORT RuntimeObject* GetSpecialFolder(RuntimeObject* specialFolder, intptr_t code); /* from 1000, or four letters */
QZ_EXPORT RuntimeObject* GetSpecialFolderFromCode(RuntimeObject* specialFolder, stringStorage* fourLetters);
