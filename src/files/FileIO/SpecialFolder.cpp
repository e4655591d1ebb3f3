#include "qzruntime/files/FileIO/SpecialFolder.h"

#include "files/FileIO/fileTypes.h"
#include "files/FolderItem.h"
#include "files/FolderItemImp/specialfolders.h"
#include "platform/files.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"

namespace qz {
namespace {
RuntimeObject* FindFolder(uint32_t code) {
  std::string path = SpecialFolder(code, {});
  return path.empty() ? nullptr : NewFolderItem(path);
}
}  // namespace

ObjectDefinition* SpecialFoldersClass() {
  static ObjectDefinition* const definition =
      Define({.name = "SpecialFolder",
              .objectSize = sizeof(RuntimeObject),
              .properties = {Property<GetSpecialFolder>("Trash As FolderItem", 1000),
                             Property<GetSpecialFolder>("Temporary As FolderItem", 1001),
                             Property<GetSpecialFolder>("Fonts As FolderItem", 1002),
                             Property<GetSpecialFolder>("ApplicationData As FolderItem", 1003),
                             Property<GetSpecialFolder>("ShutdownItems As FolderItem", 1004),
                             Property<GetSpecialFolder>("StartupItems As FolderItem", 1005),
                             Property<GetSpecialFolder>("Preferences As FolderItem", 1006),
                             Property<GetSpecialFolder>("Extensions As FolderItem", 1007),
                             Property<GetSpecialFolder>("ControlPanels As FolderItem", 1008),
                             Property<GetSpecialFolder>("Desktop As FolderItem", 1009),
                             Property<GetSpecialFolder>("Documents As FolderItem", 1010),
                             Property<GetSpecialFolder>("AppleMenu As FolderItem", 1011),
                             Property<GetSpecialFolder>("System As FolderItem", 1012),
                             Property<GetSpecialFolder>("SharedApplicationData As FolderItem", 1013),
                             Property<GetSpecialFolder>("SharedDesktop As FolderItem", 1014),
                             Property<GetSpecialFolder>("Favorites As FolderItem", 1015),
                             Property<GetSpecialFolder>("SharedFavorites As FolderItem", 1016),
                             Property<GetSpecialFolder>("SharedDocuments As FolderItem", 1017),
                             Property<GetSpecialFolder>("Cookies As FolderItem", 1018),
                             Property<GetSpecialFolder>("History As FolderItem", 1019),
                             Property<GetSpecialFolder>("InternetCache As FolderItem", 1020),
                             Property<GetSpecialFolder>("Music As FolderItem", 1021),
                             Property<GetSpecialFolder>("Pictures As FolderItem", 1022),
                             Property<GetSpecialFolder>("Applications As FolderItem", 1023),
                             Property<GetSpecialFolder>("SharedApplications As FolderItem", 1024),
                             Property<GetSpecialFolder>("RecentItems As FolderItem", 1025),
                             Property<GetSpecialFolder>("SendTo As FolderItem", 1026),
                             Property<GetSpecialFolder>("Windows As FolderItem", 1027),
                             Property<GetSpecialFolder>("SharedStartupItems As FolderItem", 1029),
                             Property<GetSpecialFolder>("Templates As FolderItem", 1030),
                             Property<GetSpecialFolder>("SharedTemplates As FolderItem", 1031),
                             Property<GetSpecialFolder>("NetworkPlaces As FolderItem", 1032),
                             Property<GetSpecialFolder>("Printers As FolderItem", 1033),
                             Property<GetSpecialFolder>("SharedPreferences As FolderItem", 1046),
                             Property<GetSpecialFolder>("Etc As FolderItem", 1034),
                             Property<GetSpecialFolder>("Bin As FolderItem", 1035),
                             Property<GetSpecialFolder>("UserBin As FolderItem", 1036),
                             Property<GetSpecialFolder>("SBin As FolderItem", 1037),
                             Property<GetSpecialFolder>("UserSBin As FolderItem", 1038),
                             Property<GetSpecialFolder>("Var As FolderItem", 1039),
                             Property<GetSpecialFolder>("VarLog As FolderItem", 1040),
                             Property<GetSpecialFolder>("UserHome As FolderItem", 1041),
                             Property<GetSpecialFolder>("Home As FolderItem", 1042),
                             Property<GetSpecialFolder>("Mount As FolderItem", 1043),
                             Property<GetSpecialFolder>("Library As FolderItem", 1044),
                             Property<GetSpecialFolder>("UserLibrary As FolderItem", 1045),
                             Property<GetSpecialFolder>("CurrentWorkingDirectory As FolderItem", 1047)},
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
