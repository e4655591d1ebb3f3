// An item of the file system: a file, a folder, or a name that nothing has yet.
//
// Behind each FolderItem object stands one: NativeItem for the system's own files, another for those inside a virtual
// volume. The base class answers what an item without the feature answers. Operations that fail leave an error code.
// Names are in the language's form, in which "/" may be part of a name and ":" may not.
#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "files/FileIO/RandomAccessMechanism.h"
#include "platform/toolbox/OSType.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
#include "strings/KOVAstring.h"

namespace qz {
// What FolderItem.LastErrorCode answers for one of the File Manager codes in platform/files.h.
int32_t FolderItemErrorFrom(int32_t fileError);

class FolderItemImp;
using FolderItemRef = std::unique_ptr<FolderItemImp>;

enum class SaveInfoMode : int32_t { kDefault = 0, kRelative = 1, kAbsolute = 2 };
constexpr int32_t kDeepAlias = 64;  // how many links the library follows; 0 leaves a link what it is

class FolderItemImp {
 public:
  // Null: the path leads nowhere. That its last item doesn't exist is no reason.
  static FolderItemRef New(const string& path);  // "Volume:Folder:Name", or from the application's folder
  static FolderItemRef NewFromSystemPath(std::string_view path);  // "/folder/name"
  static FolderItemRef NewFromShellPath(const string& path);      // the same with "\" before odd letters
  static FolderItemRef NewFromURL(const string& url);             // "file:///folder/name"
  static FolderItemRef NewFromSaveInfo(const string& saveInfo, const FolderItemImp* relativeTo);
  static FolderItemRef NewFromSpecification(const FSSpec& specification);
  static FolderItemRef Volume(int32_t index);  // from 0; null: there are no more
  static int32_t CountVolumes();
  static bool IsSaveInfo(const string& text);

  FolderItemImp() = default;
  virtual ~FolderItemImp() = default;
  FolderItemImp& operator=(const FolderItemImp&) = delete;

  int32_t lastErrorCode = 0;

  virtual FolderItemRef Clone() const = 0;
  virtual bool IsVirtual() const { return false; }
  virtual const std::string* SystemPath() const { return nullptr; }  // null inside a virtual volume

  // ---- What it is ----
  virtual bool Exists() { return false; }
  virtual bool IsAlias() { return false; }
  virtual bool IsDirectory() { return false; }
  virtual bool IsTrashFolder() { return false; }
  virtual string GetName() = 0;
  virtual bool SetName(const string&) { return false; }
  virtual string GetDisplayName() { return GetName(); }
  virtual string GetAbsolutePath() { return GetName(); }  // "Volume:Folder:Name"; a folder's ends in ":"
  virtual string GetShellPath() { return GetAbsolutePath(); }
  virtual string GetURL();  // "file:///Folder/Name"; a folder's ends in "/"
  virtual bool GetExtensionVisible() { return true; }
  virtual bool SetExtensionVisible(bool) { return false; }
  virtual bool GetVisible() { return true; }
  virtual bool SetVisible(bool) { return false; }
  virtual bool GetLocked() { return false; }
  virtual bool SetLocked(bool) { return false; }
  virtual int32_t GetPermissions() { return 0; }
  virtual bool SetPermissions(int32_t) { return false; }
  virtual string GetOwner() { return {}; }
  virtual bool SetOwner(const string&) { return false; }
  virtual string GetGroup() { return {}; }
  virtual bool SetGroup(const string&) { return false; }
  virtual string GetTypeString() { return {}; }  // the name of the file type that it matches best
  virtual OSType GetType() { return "????"_type; }
  virtual bool SetType(OSType) { return false; }
  virtual OSType GetCreator() { return "????"_type; }
  virtual bool SetCreator(OSType) { return false; }
  virtual double GetCreationDate() { return 0; }  // seconds since 1904, local time
  virtual bool SetCreationDate(double) { return false; }
  virtual double GetModificationDate() { return GetCreationDate(); }
  virtual bool SetModificationDate(double) { return false; }
  virtual bool IsReadable() { return true; }
  virtual bool IsWriteable();  // tries it, and leaves no trace
  virtual uint64_t GetLength() { return 0; }
  virtual uint32_t GetResourceForkLength() { return 0; }
  virtual string GetSaveInfo(const FolderItemImp* /*relativeTo*/, SaveInfoMode) { return {}; }
  virtual FSSpec Specification() const { return {}; }
  virtual std::optional<int32_t> GetItemDirID() const { return {}; }  // as the parID of what lies in it; of a folder

  // ---- Where it is ----
  virtual FolderItemRef GetParent() { return nullptr; }
  virtual FolderItemRef GetSpecialFolder(uint32_t /*code*/) { return nullptr; }  // four letters, or 1000 to 1047
  virtual int32_t GetChildCount() { return 0; }
  virtual FolderItemRef GetChildByIndex(int32_t /*from 0*/, int32_t /*aliasDepth*/) { return nullptr; }
  virtual FolderItemRef GetChildByName(const string&, int32_t /*aliasDepth*/) { return nullptr; }  // it needn't exist
  virtual FolderItemRef ResolveAlias(int32_t /*maxDepth*/) { return nullptr; }  // null: there was nothing to follow

  // ---- Work ----
  virtual std::unique_ptr<RandomAccessMechanism> OpenFile(bool /*forRead*/, bool /*forWrite*/) { return nullptr; }
  // Empty, in the place of the file there; its type and creator are those of that file type.
  virtual std::unique_ptr<RandomAccessMechanism> CreateFile(const string& /*typeName*/) { return nullptr; }
  // At the end of the file, which is made where none is. Other programs may write there, too.
  virtual std::unique_ptr<RandomAccessMechanism> AppendToFile(const string& typeName);
  virtual bool CreateFolder() { return false; }
  virtual bool DeleteFile() { return false; }  // or an empty folder
  virtual bool DeleteFolder();                 // with all that is in it; a child that stays doesn't shield the others
  virtual bool CopyFileTo(FolderItemImp& destination);  // into a folder, or to a name that is free
  virtual bool MoveFileTo(FolderItemImp& destination);
  virtual bool MoveToTrash() { return false; }
  // Starts a program, or opens a document or folder as the user does. activate: also where it goes to a running
  // application, that one comes to the front.
  virtual bool Launch(bool /*activate*/) { return !(lastErrorCode = kAccessDeniedError); }
  virtual void MakeFileExecutable() {}

 protected:
  FolderItemImp(const FolderItemImp&) {}  // a copy starts without an error
};

FolderItemRef Resolved(FolderItemRef item, int32_t maxDepth);  // or the item itself, where there is nothing to follow
string ReadWhole(FolderItemImp& item);                         // all of its bytes; empty: they can't be read
}  // namespace qz
