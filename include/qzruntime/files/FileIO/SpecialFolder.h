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
enum {
  kFolderTrash = 1000,
  kFolderTemporary = 1001,
  kFolderFonts = 1002,
  kFolderApplicationData = 1003,
  kFolderShutdownItems = 1004,
  kFolderStartupItems = 1005,
  kFolderPreferences = 1006,
  kFolderExtensions = 1007,
  kFolderControlPanels = 1008,
  kFolderDesktop = 1009,
  kFolderDocuments = 1010,
  kFolderAppleMenu = 1011,
  kFolderSystem = 1012,
  kFolderSharedApplicationData = 1013,
  kFolderSharedDesktop = 1014,
  kFolderFavorites = 1015,
  kFolderSharedFavorites = 1016,
  kFolderSharedDocuments = 1017,
  kFolderCookies = 1018,
  kFolderHistory = 1019,
  kFolderInternetCache = 1020,
  kFolderMusic = 1021,
  kFolderPictures = 1022,
  kFolderApplications = 1023,
  kFolderSharedApplications = 1024,
  kFolderRecentItems = 1025,
  kFolderSendTo = 1026,
  kFolderWindows = 1027,
  kFolderSharedStartupItems = 1029,
  kFolderTemplates = 1030,
  kFolderSharedTemplates = 1031,
  kFolderNetworkPlaces = 1032,
  kFolderPrinters = 1033,
  kFolderEtc = 1034,
  kFolderBin = 1035,
  kFolderUserBin = 1036,
  kFolderSBin = 1037,
  kFolderUserSBin = 1038,
  kFolderVar = 1039,
  kFolderVarLog = 1040,
  kFolderUserHome = 1041,
  kFolderHome = 1042,
  kFolderMount = 1043,
  kFolderLibrary = 1044,
  kFolderUserLibrary = 1045,
  kFolderSharedPreferences = 1046,
  kFolderCurrentWorkingDirectory = 1047
};
QZ_EXPORT RuntimeObject* GetSpecialFolder(RuntimeObject* specialFolder, intptr_t code); /* of these, or four letters */
QZ_EXPORT RuntimeObject* GetSpecialFolderFromCode(RuntimeObject* specialFolder, stringStorage* fourLetters);
