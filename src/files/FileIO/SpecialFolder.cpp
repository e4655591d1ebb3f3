#include "qzruntime/files/FileIO/SpecialFolder.h"

#include "files/FileIO/fileTypes.h"
#include "files/FolderItem.h"
#include "files/FolderItemImp/specialfolders.h"
#include "platform/saving.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"

namespace qz {
namespace {
RuntimeObject* FindFolder(uint32_t code) {
  std::string path = SpecialFolder(code, {});
  return path.empty() ? nullptr : NewFolderItem(path);
}
}  // namespace

ObjectDefinition* SpecialFoldersClass() {
  static ObjectDefinition* const definition = Define(
      {.name = "SpecialFolder",
       .objectSize = sizeof(RuntimeObject),
       .properties = {Property<GetSpecialFolder>("Trash As FolderItem", kFolderTrash),
                      Property<GetSpecialFolder>("Temporary As FolderItem", kFolderTemporary),
                      Property<GetSpecialFolder>("Fonts As FolderItem", kFolderFonts),
                      Property<GetSpecialFolder>("ApplicationData As FolderItem", kFolderApplicationData),
                      Property<GetSpecialFolder>("ShutdownItems As FolderItem", kFolderShutdownItems),
                      Property<GetSpecialFolder>("StartupItems As FolderItem", kFolderStartupItems),
                      Property<GetSpecialFolder>("Preferences As FolderItem", kFolderPreferences),
                      Property<GetSpecialFolder>("Extensions As FolderItem", kFolderExtensions),
                      Property<GetSpecialFolder>("ControlPanels As FolderItem", kFolderControlPanels),
                      Property<GetSpecialFolder>("Desktop As FolderItem", kFolderDesktop),
                      Property<GetSpecialFolder>("Documents As FolderItem", kFolderDocuments),
                      Property<GetSpecialFolder>("AppleMenu As FolderItem", kFolderAppleMenu),
                      Property<GetSpecialFolder>("System As FolderItem", kFolderSystem),
                      Property<GetSpecialFolder>("SharedApplicationData As FolderItem", kFolderSharedApplicationData),
                      Property<GetSpecialFolder>("SharedDesktop As FolderItem", kFolderSharedDesktop),
                      Property<GetSpecialFolder>("Favorites As FolderItem", kFolderFavorites),
                      Property<GetSpecialFolder>("SharedFavorites As FolderItem", kFolderSharedFavorites),
                      Property<GetSpecialFolder>("SharedDocuments As FolderItem", kFolderSharedDocuments),
                      Property<GetSpecialFolder>("Cookies As FolderItem", kFolderCookies),
                      Property<GetSpecialFolder>("History As FolderItem", kFolderHistory),
                      Property<GetSpecialFolder>("InternetCache As FolderItem", kFolderInternetCache),
                      Property<GetSpecialFolder>("Music As FolderItem", kFolderMusic),
                      Property<GetSpecialFolder>("Pictures As FolderItem", kFolderPictures),
                      Property<GetSpecialFolder>("Applications As FolderItem", kFolderApplications),
                      Property<GetSpecialFolder>("SharedApplications As FolderItem", kFolderSharedApplications),
                      Property<GetSpecialFolder>("RecentItems As FolderItem", kFolderRecentItems),
                      Property<GetSpecialFolder>("SendTo As FolderItem", kFolderSendTo),
                      Property<GetSpecialFolder>("Windows As FolderItem", kFolderWindows),
                      Property<GetSpecialFolder>("SharedStartupItems As FolderItem", kFolderSharedStartupItems),
                      Property<GetSpecialFolder>("Templates As FolderItem", kFolderTemplates),
                      Property<GetSpecialFolder>("SharedTemplates As FolderItem", kFolderSharedTemplates),
                      Property<GetSpecialFolder>("NetworkPlaces As FolderItem", kFolderNetworkPlaces),
                      Property<GetSpecialFolder>("Printers As FolderItem", kFolderPrinters),
                      Property<GetSpecialFolder>("SharedPreferences As FolderItem", kFolderSharedPreferences),
                      Property<GetSpecialFolder>("Etc As FolderItem", kFolderEtc),
                      Property<GetSpecialFolder>("Bin As FolderItem", kFolderBin),
                      Property<GetSpecialFolder>("UserBin As FolderItem", kFolderUserBin),
                      Property<GetSpecialFolder>("SBin As FolderItem", kFolderSBin),
                      Property<GetSpecialFolder>("UserSBin As FolderItem", kFolderUserSBin),
                      Property<GetSpecialFolder>("Var As FolderItem", kFolderVar),
                      Property<GetSpecialFolder>("VarLog As FolderItem", kFolderVarLog),
                      Property<GetSpecialFolder>("UserHome As FolderItem", kFolderUserHome),
                      Property<GetSpecialFolder>("Home As FolderItem", kFolderHome),
                      Property<GetSpecialFolder>("Mount As FolderItem", kFolderMount),
                      Property<GetSpecialFolder>("Library As FolderItem", kFolderLibrary),
                      Property<GetSpecialFolder>("UserLibrary As FolderItem", kFolderUserLibrary),
                      Property<GetSpecialFolder>("CurrentWorkingDirectory As FolderItem",
                                                 kFolderCurrentWorkingDirectory)},
       .methods = {Method<GetSpecialFolderFromCode>("GetFromCode(FourCharCode As String) As FolderItem")}});
  return definition;
}

QZ_EXPORT RuntimeObject* systemGetSpecialFoldersClass() { return CreateInstance(SpecialFoldersClass()); }
QZ_EXPORT RuntimeObject* GetSpecialFolder(RuntimeObject*, intptr_t code) {
  return FindFolder(static_cast<uint32_t>(code));
}
QZ_EXPORT RuntimeObject* GetSpecialFolderFromCode(RuntimeObject*, stringStorage* fourLetters) {
  return fourLetters ? FindFolder(StringToMacType(string(fourLetters), ' ')) : nullptr;
}

QZ_EXPORT RuntimeObject* getAppleMenuFolder() { return FindFolder("amnu"_type); }
QZ_EXPORT RuntimeObject* getControlPanelsFolder() { return FindFolder("ctrl"_type); }
QZ_EXPORT RuntimeObject* getDesktopFolder() { return FindFolder("desk"_type); }
QZ_EXPORT RuntimeObject* GetDocumentsFolder() { return FindFolder("docs"_type); }
QZ_EXPORT RuntimeObject* getExtensionsFolder() { return FindFolder("extn"_type); }
QZ_EXPORT RuntimeObject* getPreferencesFolder() { return FindFolder("pref"_type); }
QZ_EXPORT RuntimeObject* getStartupItemsFolder() { return FindFolder("strt"_type); }
QZ_EXPORT RuntimeObject* getShutdownItemsFolder() { return FindFolder("shdf"_type); }
QZ_EXPORT RuntimeObject* getApplicationSupportFolder() { return FindFolder("asup"_type); }
QZ_EXPORT RuntimeObject* getFontsFolder() { return FindFolder("font"_type); }
QZ_EXPORT RuntimeObject* getTrashFolder() { return FindFolder("trsh"_type); }
QZ_EXPORT RuntimeObject* getSystemFolder() { return FindFolder("macs"_type); }
QZ_EXPORT RuntimeObject* getTemporaryItemsFolder() { return FindFolder("temp"_type); }

QZ_EXPORT RuntimeObject* getTemporaryFolderItem() {
  int32_t error = 0;
  std::string path = MakeTemporaryFile("Temp", error);
  return path.empty() ? nullptr : NewFolderItem(path);
}
QZ_EXPORT RuntimeObject* getVolume(int32_t index) { return NewFolderItem(FolderItemImp::Volume(index)); }
QZ_EXPORT int32_t getVolumeCount() { return FolderItemImp::CountVolumes(); }
}  // namespace qz
