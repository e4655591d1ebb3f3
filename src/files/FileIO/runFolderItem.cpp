/*
 * Gives the language its FolderItem class. The object is a thin shell around a FolderItemImp that
 * it owns, and the exported functions check for that implementation, convert their arguments and
 * pass the work on. Getters answer with nothing when it is missing, while functions that change or
 * open something report the mistake. New items come from a path by way of Find, or from another
 * item as its child, parent or special folder, and then have that item's class. ImpOf with a
 * LookAt also calls SettleFiles, which has to come before the file itself is used. Opened files go
 * to the stream classes as mechanisms.
 */
#include "qzruntime/files/FileIO/runFolderItem.h"

#include <algorithm>
#include <utility>

#include "files/FileIO/ResourceForks.h"
#include "files/FileIO/fileTypes.h"
#include "files/FileIO/runFileAccess.h"
#include "files/FolderItem.h"
#include "platform/saving.h"
#include "runtime/ObjectModel/ExceptionClasses.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/alert.h"
#include "strings/packedtext.h"
#include "values/DateImp/DateCommon.h"
#include "values/RuntimeArrayFoundation.h"

namespace qz {
namespace {
struct FolderItem {
  RuntimeObject object;
  FolderItemImp* imp;  // owned; null when the constructor failed
};

// Takes over the new implementation and deletes the one before, so a constructor may run again on
// the same object without a leak. The item must not be null.
void SetImp(RuntimeObject* item, FolderItemRef imp) {
  delete std::exchange(Instance<FolderItem>(item)->imp, imp.release());
}
// Passes a null item on, so that callers needn't check whether the object could be made. The
// implementation is then destroyed along with its reference.
RuntimeObject* Filled(RuntimeObject* item, FolderItemRef imp) {
  if (item) SetImp(item, std::move(imp));
  return item;
}
// Uses the class of item and not FolderItem itself, so that an application's subclass gets
// children and parents of its own kind. Without an implementation there is no object, and the
// application sees Nil.
RuntimeObject* NewOfSameClass(RuntimeObject* item, FolderItemRef imp) {
  return imp ? Filled(RuntimeNewObject(RuntimeClassOf(item)), std::move(imp)) : nullptr;
}

// Properties of an item without an implementation read as nothing; whatever would change it is a mistake of the caller.
template <class Answer>
Answer Get(RuntimeObject* item, Answer (FolderItemImp::*getter)()) {
  // The getter is about to look at the file, so the file is settled first.
  FolderItemImp* imp = ImpOf(item, LookAt::kFile);
  // Answer() is 0, false or an empty string, depending on the getter.
  return imp ? (imp->*getter)() : Answer();
}
stringStorage* GetName(RuntimeObject* item, string (FolderItemImp::*getter)()) {  // whether or not the file is there
  // Takes the plain ImpOf, which settles nothing, unlike Get.
  FolderItemImp* imp = ImpOf(item);
  return imp ? (imp->*getter)().Detach() : nullptr;
}

// Reports a missing implementation but returns null all the same, so each caller still has to test
// the result. The condition is the text of the assertion and nothing else. Files are settled for
// kFile unless the caller asks for less.
FolderItemImp* ImpToUse(RuntimeObject* item, const char* condition = "obj->mImp", LookAt look = LookAt::kFile) {
  FolderItemImp* imp = ImpOf(item, look);
  if (!imp) FailedAssertion("runFolderItem", 0, condition);
  return imp;
}
// Value is deduced from the setter alone; type_identity_t keeps the argument out of it. Otherwise
// a uint8_t passed to a setter that takes a bool would give two different answers, and the call
// wouldn't compile.
template <class Value>
void Set(RuntimeObject* item, bool (FolderItemImp::*setter)(Value), std::type_identity_t<Value> value) {
  // The setter's bool is dropped, since assigning to a property has no result in the language.
  if (FolderItemImp* imp = ImpToUse(item, "entry->mImp")) (imp->*setter)(value);
}
}  // namespace

ObjectDefinition* FolderItemClass() {
  // Built once, by the first call. A property with one function can't be assigned to. The four
  // special folders share folderFindFolder, and the code after each declaration is what reaches it
  // as its second argument. There is no initializer, so until a constructor or Filled has run, an
  // object has no implementation.
  static ObjectDefinition* const definition = Define(
      {.name = "FolderItem",
       .objectSize = sizeof(FolderItem),
       .finalizer = Code<FolderItemDestructor>(),
       .properties = {Property<fileAbsolutePathGetter>("AbsolutePath As String"),
                      Property<fileCountGetter>("Count As Integer"),
                      Property<fileNameGetter, fileNameSetter>("Name As String"),
                      Property<FileDisplayNameGetter>("DisplayName As String"),
                      Property<fileSizeGetter>("Length As UInt64"),
                      Property<fileRFSizeGetter>("ResourceForkLength As Integer"),
                      Property<FileExtensionVisibleGetter, FileExtensionVisibleSetter>("ExtensionVisible As Boolean"),
                      Property<fileLockedGetter, fileLockedSetter>("Locked As Boolean"),
                      Property<fileExistsGetter>("Exists As Boolean"),
                      Property<fileAliasGetter>("Alias As Boolean"),
                      Property<fileVisibleGetter, fileVisibleSetter>("Visible As Boolean"),
                      Property<fileDirectoryGetter>("Directory As Boolean"),
                      Property<fileTypeGetter>("Type As String"),
                      Property<folderParentGetter>("Parent As FolderItem"),
                      Property<folderGetCreation, folderSetCreation>("CreationDate As Date"),
                      Property<folderGetModified, folderSetModified>("ModificationDate As Date"),
                      Property<fileMacTypeGetter, fileMacTypeSetter>("MacType As String"),
                      Property<fileMacCreatorGetter, fileMacCreatorSetter>("MacCreator As String"),
                      Property<folderFindFolder>("DesktopFolder As FolderItem", "desk"_type),
                      Property<folderFindFolder>("TrashFolder As FolderItem", "trsh"_type),
                      Property<folderFindFolder>("SharedTrashFolder As FolderItem", "empt"_type),
                      Property<folderFindFolder>("TemporaryFolder As FolderItem", "temp"_type),
                      Property<folderVirtVolGetter>("VirtualVolume As VirtualVolume"),
                      Property<FolderItemIsCurrentlyReadable>("IsReadable As Boolean"),
                      Property<FolderItemIsCurrentlyWriteable>("IsWriteable As Boolean"),
                      Property<FolderItemGetLastError, FolderItemSetLastError>("LastErrorCode As Integer"),
                      Property<fileVRefNumGetter>("MacVRefNum As Integer"),
                      Property<fileDirIDGetter>("MacDirID As Integer"),
                      Property<FileShellPathGetter>("ShellPath As String"),
                      Property<FileURLGetter>("URLPath As String"),
                      Property<FolderItemGroupGetter, FolderItemGroupSetter>("Group As String"),
                      Property<FolderItemOwnerGetter, FolderItemOwnerSetter>("Owner As String")},
       .methods = {
           Method<FolderItemPathCtorNoParams>("Constructor()"),
           Method<FolderItemPathCtor>("Constructor(Path As String, pathMode As Integer = 0)"),
           Method<FolderItemCopyCtor>("Constructor(Source As FolderItem)"),
           Method<FolderItemItem>("Item(Index As Integer) As FolderItem"),
           Method<FolderItemTrueItem>("TrueItem(Index As Integer) As FolderItem"),
           Method<FolderChild>("Child(Name As String) As FolderItem"),
           Method<FolderTrueChild>("TrueChild(Name As String) As FolderItem"),
           Method<FolderItemOpenTextFile>("OpenAsTextFile() As TextInputStream"),
           Method<FolderItemAppendTextFile>("AppendToTextFile() As TextOutputStream"),
           Method<FolderItemCreateTextFile>("CreateTextFile() As TextOutputStream"),
           Method<FolderItemCreateVirtualVolume>("CreateVirtualVolume() As VirtualVolume"),
           Method<FolderItemOpenAsVirtualVolume>("OpenAsVirtualVolume() As VirtualVolume"),
           Method<FolderItemOpenBinaryFile>("OpenAsBinaryFile(ReadWrite As Boolean = False) As BinaryStream"),
           Method<FolderItemCreateBinaryFile>("CreateBinaryFile(Type As String) As BinaryStream"),
           Method<folderOpenResourceFork>("OpenResourceFork() As ResourceFork"),
           Method<folderCreateResourceFork>("CreateResourceFork(Type As String) As ResourceFork"),
           Method<FolderItemOpenAsCursor>("_OpenAsCursor() As MouseCursor"),
           Method<FolderItemOpenAsIcons>("_OpenAsIcons() As Picture()"),
           Method<FolderItemOpenImage>("OpenAsPicture() As Picture"),
           Method<FolderItemOpenVectorImage>("OpenAsVectorPicture() As Picture"),
           Method<FolderItemOpenSound>("OpenAsSound() As Sound"),
           Method<FolderItemOpenMovie>("OpenAsMovie() As Movie"),
           Method<FolderItemOpenResourceMovie>("OpenResourceMovie(Index As Integer) As Movie"),
           Method<FolderItemOpenStyledEditField>("OpenStyledEditField(Field As EditField)"),
           Method<FolderItemSaveStyledEditField>("SaveStyledEditField(Field As EditField)"),
           Method<FolderItemSaveAsPicture>("SaveAsPicture(Image As Picture, Format As Integer = 0)"),
           Method<FolderItemSaveAsJPEG>("SaveAsJPEG(Image As Picture)"),
           Method<FolderItemDelete>("Delete()"),
           Method<FolderItemCreateAsFolder>("CreateAsFolder()"),
           Method<FolderItemLaunch>("Launch(Activate As Boolean = True)"),
           Method<FolderItemLaunchWithParameters>("Launch(Parameters As String, Activate As Boolean = True)"),
           Method<FolderItemCopyFileTo>("CopyFileTo(Destination As FolderItem)"),
           Method<FolderItemMoveFileTo>("MoveFileTo(Destination As FolderItem)"),
           Method<FolderItemGetSaveInfo>("GetSaveInfo(RelativeTo As FolderItem, Mode As Integer = 0) As String"),
           Method<FolderItemGetRelative>("GetRelative(SaveInfo As String) As FolderItem"),
           Method<FolderItemImpMakeFileExecutable>("_MakeFileExecutable()"),
           Method<FolderItemGetPermissions, FolderItemSetPermissionsInteger>("Permissions() As Integer"),
           Method<nullptr, FolderItemSetPermissionsClass>("Permissions() As Permissions")}});
  return definition;
}

RuntimeObject* NewFolderItem(FolderItemRef imp) {
  // The implementation is checked first, so that a failed lookup doesn't leave an empty object
  // behind.
  return imp ? Filled(CreateInstance(FolderItemClass()), std::move(imp)) : nullptr;
}
RuntimeObject* NewFolderItem(std::string_view systemPath) {
  return NewFolderItem(FolderItemImp::NewFromSystemPath(systemPath));
}
// Null for a missing item and for an item without an implementation alike; most callers needn't
// tell them apart.
FolderItemImp* ImpOf(RuntimeObject* item) { return item ? Instance<FolderItem>(item)->imp : nullptr; }
FolderItemImp* ImpOf(RuntimeObject* item, LookAt look) {
  FolderItemImp* imp = ImpOf(item);
  const std::string* path = imp ? imp->SystemPath() : nullptr;
  // Only a system path can name the file to settle. Without one, or without an implementation, the
  // call falls back to kOthers, whatever the caller asked for.
  if (path)
    SettleFiles(look, *path);
  else
    SettleFiles(LookAt::kOthers);
  return imp;
}

// Also runs for objects whose constructor failed; deleting their null pointer does nothing.
QZ_EXPORT void FolderItemDestructor(RuntimeObject* item) { SetImp(item, nullptr); }

// ---- From a path ----

namespace {
// These numbers are what an application passes as pathMode, so they can't be changed. The
// constructor's default of 0 is kAbsolute.
enum PathType : int32_t { kAbsolute = 0, kShell = 1, kURL = 2 };

// Returns null for a path that leads to nothing and for an unknown pathType. It raises no
// exception; whether one is due is for the callers to decide.
FolderItemRef Find(const string& path, int32_t pathType, int32_t aliasDepth) {
  SettleFiles(LookAt::kOthers);
  switch (pathType) {
    case kAbsolute:
      // What GetSaveInfo returned may be given back in place of a path. With no item to start
      // from, it is looked up relative to nothing, and aliasDepth doesn't come into it.
      if (FolderItemImp::IsSaveInfo(path)) return FolderItemImp::NewFromSaveInfo(path, nullptr);
      // The one case that uses aliasDepth; shell paths and URLs are passed on without it.
      return Resolved(FolderItemImp::New(path), aliasDepth);
    case kShell:
      return FolderItemImp::NewFromShellPath(path);
    case kURL:
      return FolderItemImp::NewFromURL(path);
  }
  return nullptr;
}

// True for "docs/a" and also for an empty shell path, as neither begins with a slash; false for
// "/docs/a" and for the other path types.
bool IsRelativeShellPath(const string& path, int32_t pathType) {
  return pathType == kShell && !path.Bytes().starts_with('/');
}
// What this returns can stand for the object that a function has to return. Constructors have
// nothing to return and drop it with void().
QZ_RAISES Raised RaiseUnsupported(const char* message) {
  return RaiseExceptionClassWMessage(UnsupportedFormatExceptionClass(), message, 0);
}
constexpr char kNoRelativeShellPaths[] = "Passing non-absolute shell paths is not currently supported";

// The two failures differ: a relative shell path raises an exception, whereas a path that isn't
// found gives Nil.
RuntimeObject* GetItem(const string& path, int32_t pathType, int32_t aliasDepth) {
  if (IsRelativeShellPath(path, pathType)) return RaiseUnsupported(kNoRelativeShellPaths);
  return NewFolderItem(Find(path, pathType, aliasDepth));
}
}  // namespace

QZ_EXPORT RuntimeObject* RuntimeGetFolderItem(stringStorage* path, int32_t pathType) {
  return GetItem(string(path), pathType, kDeepAlias);
}
// Differs from RuntimeGetFolderItem in the alias depth alone, 0 in place of kDeepAlias.
QZ_EXPORT RuntimeObject* RuntimeGetTrueFolderItem(stringStorage* path, int32_t pathType) {
  return GetItem(string(path), pathType, 0);
}

QZ_EXPORT void FolderItemPathCtorNoParams(RuntimeObject* item) {
  // Looks up the empty path. If that finds nothing, no exception is raised, and the item keeps the
  // implementation it had, if any.
  if (FolderItemRef found = Find({}, kAbsolute, kDeepAlias)) SetImp(item, std::move(found));
}
QZ_EXPORT void FolderItemPathCtor(RuntimeObject* item, stringStorage* path, int32_t pathType) {
  // Checked before the lookup, for the sake of its own message.
  if (IsRelativeShellPath(string(path), pathType)) return void(RaiseUnsupported(kNoRelativeShellPaths));
  FolderItemRef found = Find(string(path), pathType, kDeepAlias);
  // A constructor can't return Nil, so an exception has to tell the application. The item is left
  // without a new implementation.
  if (!found) return void(RaiseUnsupported("The path passed into new FolderItem was invalid"));
  SetImp(item, std::move(found));
}
QZ_EXPORT void FolderItemCopyCtor(RuntimeObject* item, RuntimeObject* source) {
  // Covers both a Nil source and a source whose own constructor failed.
  if (!ImpOf(source)) return void(RaiseNilObject());
  // A clone, because each object deletes its implementation; a shared one would be deleted twice.
  // The clone is finished before SetImp deletes anything, so an item may even be its own source.
  SetImp(item, ImpOf(source)->Clone());
}

// ---- What it is ----

QZ_EXPORT stringStorage* fileNameGetter(RuntimeObject* item, intptr_t) {
  return GetName(item, &FolderItemImp::GetName);
}
QZ_EXPORT void fileNameSetter(RuntimeObject* item, intptr_t, stringStorage* name) {
  Set(item, &FolderItemImp::SetName, string(name));
}
QZ_EXPORT stringStorage* FileDisplayNameGetter(RuntimeObject* item, intptr_t) {
  return GetName(item, &FolderItemImp::GetDisplayName);
}
QZ_EXPORT stringStorage* fileAbsolutePathGetter(RuntimeObject* item, intptr_t) {
  return GetName(item, &FolderItemImp::GetAbsolutePath);
}
QZ_EXPORT stringStorage* FileShellPathGetter(RuntimeObject* item, intptr_t) {
  return GetName(item, &FolderItemImp::GetShellPath);
}
QZ_EXPORT stringStorage* FileURLGetter(RuntimeObject* item, intptr_t) { return GetName(item, &FolderItemImp::GetURL); }

QZ_EXPORT uint8_t fileExistsGetter(RuntimeObject* item, intptr_t) { return Get(item, &FolderItemImp::Exists); }
QZ_EXPORT uint8_t fileAliasGetter(RuntimeObject* item, intptr_t) { return Get(item, &FolderItemImp::IsAlias); }
QZ_EXPORT uint8_t fileDirectoryGetter(RuntimeObject* item, intptr_t) { return Get(item, &FolderItemImp::IsDirectory); }
QZ_EXPORT uint64_t fileSizeGetter(RuntimeObject* item, intptr_t) { return Get(item, &FolderItemImp::GetLength); }
QZ_EXPORT int32_t fileRFSizeGetter(RuntimeObject* item, intptr_t) {
  // The property is a signed 32-bit Integer. A fork of 3000000000 bytes reads as 2147483647; the
  // cast without the limit would make it -1294967296.
  return static_cast<int32_t>(std::min<uint32_t>(Get(item, &FolderItemImp::GetResourceForkLength), INT32_MAX));
}
QZ_EXPORT uint8_t fileVisibleGetter(RuntimeObject* item, intptr_t) { return Get(item, &FolderItemImp::GetVisible); }
// The byte from the language becomes whatever type SetVisible takes, by way of the identity type
// in Set. The other yes-or-no setters work the same way.
QZ_EXPORT void fileVisibleSetter(RuntimeObject* item, intptr_t, uint8_t visible) {
  Set(item, &FolderItemImp::SetVisible, visible);
}
QZ_EXPORT uint8_t FileExtensionVisibleGetter(RuntimeObject* item, intptr_t) {
  return Get(item, &FolderItemImp::GetExtensionVisible);
}
QZ_EXPORT void FileExtensionVisibleSetter(RuntimeObject* item, intptr_t, uint8_t visible) {
  Set(item, &FolderItemImp::SetExtensionVisible, visible);
}
QZ_EXPORT uint8_t fileLockedGetter(RuntimeObject* item, intptr_t) { return Get(item, &FolderItemImp::GetLocked); }
QZ_EXPORT void fileLockedSetter(RuntimeObject* item, intptr_t, uint8_t locked) {
  Set(item, &FolderItemImp::SetLocked, locked);
}
QZ_EXPORT uint8_t FolderItemIsCurrentlyReadable(RuntimeObject* item, intptr_t) {
  return Get(item, &FolderItemImp::IsReadable);
}
QZ_EXPORT uint8_t FolderItemIsCurrentlyWriteable(RuntimeObject* item, intptr_t) {
  return Get(item, &FolderItemImp::IsWriteable);
}

namespace {
// Makes a new Date object for each call. Changing it does nothing to the file until the
// application assigns it back to the property. An item without an implementation gives Nil and not
// a date of zero seconds.
RuntimeObject* GetDate(RuntimeObject* item, double (FolderItemImp::*getter)()) {
  FolderItemImp* imp = ImpOf(item);
  RuntimeObject* date = imp ? CreateInstance(DateClass()) : nullptr;
  if (date) dateTotalSecondsSetter(date, 0, Get(item, getter));
  return date;
}
void SetDate(RuntimeObject* item, bool (FolderItemImp::*setter)(double), RuntimeObject* date) {
  // Assigning Nil leaves the file's date alone.
  if (date) Set(item, setter, dateTotalSecondsGetter(date, 0));
}
}  // namespace
QZ_EXPORT RuntimeObject* folderGetCreation(RuntimeObject* item, intptr_t) {
  return GetDate(item, &FolderItemImp::GetCreationDate);
}
QZ_EXPORT void folderSetCreation(RuntimeObject* item, intptr_t, RuntimeObject* date) {
  SetDate(item, &FolderItemImp::SetCreationDate, date);
}
QZ_EXPORT RuntimeObject* folderGetModified(RuntimeObject* item, intptr_t) {
  return GetDate(item, &FolderItemImp::GetModificationDate);
}
QZ_EXPORT void folderSetModified(RuntimeObject* item, intptr_t, RuntimeObject* date) {
  SetDate(item, &FolderItemImp::SetModificationDate, date);
}

namespace {
stringStorage* GetCode(RuntimeObject* item, OSType (FolderItemImp::*getter)()) {
  // Tests for the implementation itself, because Get would answer 0 for a missing one, and that
  // would be turned into a string instead of null.
  return ImpOf(item) ? FourCharCodeToString(Get(item, getter)).Detach() : nullptr;
}
void SetCode(RuntimeObject* item, bool (FolderItemImp::*setter)(OSType), stringStorage* code) {
  // Shorter codes are filled up with spaces, so "ab" is set as "ab" and two spaces; longer ones
  // are cut to four characters. Null changes nothing.
  if (code) Set(item, setter, StringToMacType(string(code), ' '));
}
}  // namespace
QZ_EXPORT stringStorage* fileTypeGetter(RuntimeObject* item, intptr_t) {
  return Get(item, &FolderItemImp::GetTypeString).Detach();
}
QZ_EXPORT stringStorage* fileMacTypeGetter(RuntimeObject* item, intptr_t) {
  return GetCode(item, &FolderItemImp::GetType);
}
QZ_EXPORT void fileMacTypeSetter(RuntimeObject* item, intptr_t, stringStorage* type) {
  SetCode(item, &FolderItemImp::SetType, type);
}
QZ_EXPORT stringStorage* fileMacCreatorGetter(RuntimeObject* item, intptr_t) {
  return GetCode(item, &FolderItemImp::GetCreator);
}
QZ_EXPORT void fileMacCreatorSetter(RuntimeObject* item, intptr_t, stringStorage* creator) {
  SetCode(item, &FolderItemImp::SetCreator, creator);
}

QZ_EXPORT stringStorage* FolderItemOwnerGetter(RuntimeObject* item, intptr_t) {
  return Get(item, &FolderItemImp::GetOwner).Detach();
}
QZ_EXPORT void FolderItemOwnerSetter(RuntimeObject* item, intptr_t, stringStorage* owner) {
  // Null is passed over before Set is reached, so it isn't reported even for an item without an
  // implementation. The group's setter does likewise.
  if (owner) Set(item, &FolderItemImp::SetOwner, string(owner));
}
QZ_EXPORT stringStorage* FolderItemGroupGetter(RuntimeObject* item, intptr_t) {
  return Get(item, &FolderItemImp::GetGroup).Detach();
}
QZ_EXPORT void FolderItemGroupSetter(RuntimeObject* item, intptr_t, stringStorage* group) {
  if (group) Set(item, &FolderItemImp::SetGroup, string(group));
}
QZ_EXPORT int32_t FolderItemGetPermissions(RuntimeObject* item) { return Get(item, &FolderItemImp::GetPermissions); }
QZ_EXPORT void FolderItemSetPermissionsInteger(RuntimeObject* item, int32_t permissions) {
  Set(item, &FolderItemImp::SetPermissions, permissions);
}
QZ_EXPORT void FolderItemSetPermissionsClass(RuntimeObject* item, RuntimeObject* permissions) {
  // Has to come before BitsOf looks at the object.
  if (!permissions) return void(RaiseNilObject());
  // Ends in the same setter as the Integer version, so the two forms of Permissions can't drift
  // apart.
  Set(item, &FolderItemImp::SetPermissions, BitsOf(permissions));
}
QZ_EXPORT void FolderItemImpMakeFileExecutable(RuntimeObject* item) {
  if (FolderItemImp* imp = ImpToUse(item)) imp->MakeFileExecutable();
}

QZ_EXPORT int32_t fileVRefNumGetter(RuntimeObject* item, intptr_t) {
  // vRefNum and parID are fields of the Mac's FSSpec: the volume, and the directory that holds the
  // item rather than the item itself.
  return ImpOf(item) ? ImpOf(item)->Specification().vRefNum : 0;
}
QZ_EXPORT int32_t fileDirIDGetter(RuntimeObject* item, intptr_t) {
  return ImpOf(item) ? ImpOf(item)->Specification().parID : 0;
}
QZ_EXPORT int32_t FolderItemGetLastError(RuntimeObject* item, intptr_t) {
  // The error is kept in the implementation, not in the object or globally. Another FolderItem
  // made for the same path doesn't share it, and replacing the implementation drops it.
  return ImpOf(item) ? ImpOf(item)->lastErrorCode : 0;
}
QZ_EXPORT void FolderItemSetLastError(RuntimeObject* item, intptr_t, int32_t error) {
  // Raises an exception, where the setters that go through Set report an assertion.
  if (!ImpOf(item)) return void(RaiseNilObject());
  ImpOf(item)->lastErrorCode = error;
}

QZ_EXPORT stringStorage* FolderItemGetSaveInfo(RuntimeObject* item, RuntimeObject* relativeTo, int32_t mode) {
  FolderItemImp* imp = ImpToUse(item);
  // relativeTo may be Nil, in which case GetSaveInfo is given null. The mode is cast as it comes,
  // without a check of its range.
  return imp ? imp->GetSaveInfo(ImpOf(relativeTo), static_cast<SaveInfoMode>(mode)).Detach() : nullptr;
}
QZ_EXPORT RuntimeObject* FolderItemGetRelative(RuntimeObject* item, stringStorage* saveInfo) {
  // Without an item to start from, the save info is treated like an absolute path, and Find
  // recognises it there.
  if (!item) return RuntimeGetFolderItem(saveInfo, kAbsolute);
  if (!ImpOf(item)) return RaiseNilObject();
  // The result is a plain FolderItem, even if item belongs to a subclass; children and parents are
  // made by NewOfSameClass instead.
  return NewFolderItem(FolderItemImp::NewFromSaveInfo(string(saveInfo), ImpOf(item)));
}

// ---- What is around it ----

namespace {
RuntimeObject* GetChild(RuntimeObject* item, int32_t index, int32_t aliasDepth) {
  // Indexes start at 1 in the language and at 0 in the implementation, so Item(1) asks for child
  // 0. An index of 0 or less gives Nil without any report. One that is too large is left to
  // GetChildByIndex.
  FolderItemImp* imp = index > 0 ? ImpToUse(item) : nullptr;
  return imp ? NewOfSameClass(item, imp->GetChildByIndex(index - 1, aliasDepth)) : nullptr;
}
RuntimeObject* GetChild(RuntimeObject* item, const string& name, int32_t aliasDepth) {
  FolderItemImp* imp = ImpToUse(item);
  // If GetChildByName returns null, NewOfSameClass turns that into Nil for the application.
  return imp ? NewOfSameClass(item, imp->GetChildByName(name, aliasDepth)) : nullptr;
}
}  // namespace
QZ_EXPORT RuntimeObject* folderParentGetter(RuntimeObject* item, intptr_t) {
  // Nil when GetParent has nothing to give, just as for an item without an implementation.
  return ImpOf(item) ? NewOfSameClass(item, ImpOf(item)->GetParent()) : nullptr;
}
QZ_EXPORT int32_t fileCountGetter(RuntimeObject* item, intptr_t) { return Get(item, &FolderItemImp::GetChildCount); }
QZ_EXPORT RuntimeObject* FolderItemItem(RuntimeObject* item, int32_t index) {
  // Item and Child pass kDeepAlias; TrueItem and TrueChild pass 0 and are otherwise the same.
  return GetChild(item, index, kDeepAlias);
}
QZ_EXPORT RuntimeObject* FolderItemTrueItem(RuntimeObject* item, int32_t index) { return GetChild(item, index, 0); }
QZ_EXPORT RuntimeObject* FolderChild(RuntimeObject* item, stringStorage* name) {
  return GetChild(item, string(name), kDeepAlias);
}
QZ_EXPORT RuntimeObject* FolderTrueChild(RuntimeObject* item, stringStorage* name) {
  return GetChild(item, string(name), 0);
}
QZ_EXPORT RuntimeObject* folderFindFolder(RuntimeObject* item, intptr_t code) {
  // The code is the one that the class definition gives for the property, such as "desk" for
  // DesktopFolder. The item's own path isn't used here, but its class decides that of the result.
  return ImpOf(item) ? NewOfSameClass(item, ImpOf(item)->GetSpecialFolder(static_cast<OSType>(code))) : nullptr;
}

// ---- Opening it ----

namespace {
// A null result needs no handling by the callers: the New functions for streams turn it into Nil.
std::unique_ptr<RandomAccessMechanism> OpenFile(RuntimeObject* item, bool forWrite) {
  FolderItemImp* imp = ImpToUse(item);
  return imp ? imp->OpenFile(true, forWrite) : nullptr;
}
FolderItemImp* ImpToWrite(RuntimeObject* item) {  // null for a locked one, too
  // Who is saving there already isn't disturbed: CreateFile refuses that.
  FolderItemImp* imp = ImpToUse(item, "obj->mImp", LookAt::kOthers);
  // Returned as it is when missing, which ImpToUse has reported, or when not locked.
  if (!imp || !imp->GetLocked()) return imp;
  // The application gets Nil from the opening method and finds the reason in LastErrorCode. The
  // file hasn't been touched at this point.
  imp->lastErrorCode = kAccessDeniedError;
  return nullptr;
}
// A locked file is refused by ImpToWrite before the implementation is asked to create anything.
std::unique_ptr<RandomAccessMechanism> CreateFile(RuntimeObject* item, const string& typeName) {
  FolderItemImp* imp = ImpToWrite(item);
  return imp ? imp->CreateFile(typeName) : nullptr;
}
}  // namespace
QZ_EXPORT RuntimeObject* FolderItemOpenTextFile(RuntimeObject* item) {
  return NewTextInputStream(OpenFile(item, false));
}
QZ_EXPORT RuntimeObject* FolderItemAppendTextFile(RuntimeObject* item) {
  // Appending changes the file as much as creating does, so it has to pass the same check for a
  // lock.
  FolderItemImp* imp = ImpToWrite(item);
  return NewTextOutputStream(imp ? imp->AppendToFile("text") : nullptr);
}
QZ_EXPORT RuntimeObject* FolderItemCreateTextFile(RuntimeObject* item) {
  return NewTextOutputStream(CreateFile(item, "text"));
}
QZ_EXPORT RuntimeObject* FolderItemOpenBinaryFile(RuntimeObject* item, uint8_t readWrite) {
  // The declaration's default for ReadWrite is False, so a file is opened for reading unless the
  // application asks for more.
  return NewBinaryStream(OpenFile(item, readWrite));
}
QZ_EXPORT RuntimeObject* FolderItemCreateBinaryFile(RuntimeObject* item, stringStorage* type) {
  return NewBinaryStream(CreateFile(item, string(type)));
}

QZ_EXPORT RuntimeObject* folderOpenResourceFork(RuntimeObject* item) {
  FolderItemImp* imp = ImpToUse(item);
  // Needs a path in the file system; an item without one gives Nil.
  return imp && imp->SystemPath() ? OpenResourceFork(*imp->SystemPath(), item) : nullptr;
}
QZ_EXPORT RuntimeObject* folderCreateResourceFork(RuntimeObject* item, stringStorage* type) {
  FolderItemImp* imp = ImpToUse(item);
  // The type has to be a registered one. It is looked up before anything is created, so a wrong
  // name doesn't leave a new file behind.
  if (!imp || !imp->SystemPath() || !FindFileType(string(type))) return nullptr;
  // A resource fork belongs to a file, so one is created if there is none yet. An existing file is
  // not created anew, and if the creation fails, so does the whole call.
  if (!imp->Exists() && !imp->CreateFile(string(type))) return nullptr;
  return CreateResourceFork(*imp->SystemPath(), item);
}

QZ_EXPORT RuntimeObject* FolderItemOpenAsCursor(RuntimeObject*) { return nullptr; }
QZ_EXPORT RuntimeArray* FolderItemOpenAsIcons(RuntimeObject*) { return NewArray(kElementObject).Detach(); }

// ---- Work ----

namespace {
// A Nil destination raises an exception, while one without an implementation is reported as an
// assertion. The caller gets null either way.
FolderItemImp* Destination(RuntimeObject* destination) {
  if (!destination) return RaiseNilObject();
  return ImpToUse(destination, "destination->mImp");
}
}  // namespace
QZ_EXPORT void FolderItemCreateAsFolder(RuntimeObject* item) {
  if (FolderItemImp* imp = ImpToUse(item)) imp->CreateFolder();
}
QZ_EXPORT void FolderItemDelete(RuntimeObject* item) {
  if (FolderItemImp* imp = ImpToUse(item)) imp->DeleteFile();
}
QZ_EXPORT void FolderItemCopyFileTo(RuntimeObject* item, RuntimeObject* destination) {
  // The destination comes first. If it is unusable, the item isn't looked at, so one call doesn't
  // complain twice.
  FolderItemImp *to = Destination(destination), *imp = to ? ImpToUse(item) : nullptr;
  if (imp) imp->CopyFileTo(*to);
}
QZ_EXPORT void FolderItemMoveFileTo(RuntimeObject* item, RuntimeObject* destination) {
  // Checks in the same order as CopyFileTo.
  FolderItemImp *to = Destination(destination), *imp = to ? ImpToUse(item) : nullptr;
  if (imp) imp->MoveFileTo(*to);
}
QZ_EXPORT void FolderItemLaunch(RuntimeObject* item, uint8_t activate) {
  // Both forms of Launch meet in the function below, so a change to launching has one place to go.
  FolderItemLaunchWithParameters(item, nullptr, activate);
}
QZ_EXPORT void FolderItemLaunchWithParameters(RuntimeObject* item, stringStorage*, uint8_t activate) {
  if (FolderItemImp* imp = ImpToUse(item)) imp->Launch(activate);
}
}  // namespace qz
