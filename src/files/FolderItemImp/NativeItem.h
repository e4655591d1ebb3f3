// An item of the system's own files, by its path.
//
// What a symbolic link is asked is answered for the link itself: the language calls it an alias. Only opening it
// follows it, and naming a child of it. A folder's children are sorted by their names' bytes; companions, which hold
// the resources of other files, aren't among them.
#pragma once
#include <string>

#include "files/FolderItemImp/FolderItemImp.h"
#include "files/FolderItemImp/FolderNames.h"
#include "platform/files.h"

struct stat;

namespace qz {
class NativeItem final : public FolderItemImp {
 public:
  explicit NativeItem(std::string path) : path_(std::move(path)) {}  // as FindSystemPath answers it

  FolderItemRef Clone() const override { return FolderItemRef(new NativeItem(*this)); }
  const std::string* SystemPath() const override { return &path_; }

  bool Exists() override;
  bool IsAlias() override;
  bool IsDirectory() override;
  bool IsTrashFolder() override;
  string GetName() override;
  bool SetName(const string& name) override;
  string GetDisplayName() override;
  string GetAbsolutePath() override;
  string GetShellPath() override;
  string GetURL() override;
  bool GetExtensionVisible() override;
  bool SetExtensionVisible(bool visible) override;
  bool GetVisible() override;
  bool SetVisible(bool visible) override;
  bool GetLocked() override;
  bool SetLocked(bool locked) override;
  int32_t GetPermissions() override;
  bool SetPermissions(int32_t permissions) override;
  string GetOwner() override;
  bool SetOwner(const string& owner) override;
  string GetGroup() override;
  bool SetGroup(const string& group) override;
  string GetTypeString() override;
  OSType GetType() override;
  bool SetType(OSType type) override;
  OSType GetCreator() override;
  bool SetCreator(OSType creator) override;
  double GetCreationDate() override;
  bool SetCreationDate(double date) override;
  double GetModificationDate() override;
  bool SetModificationDate(double date) override;
  bool IsReadable() override;
  bool IsWriteable() override;
  uint64_t GetLength() override;
  uint32_t GetResourceForkLength() override;
  string GetSaveInfo(const FolderItemImp* relativeTo, SaveInfoMode mode) override;
  FSSpec Specification() const override;
  std::optional<int32_t> GetItemDirID() const override;

  FolderItemRef GetParent() override;
  FolderItemRef GetSpecialFolder(uint32_t code) override;
  int32_t GetChildCount() override;
  FolderItemRef GetChildByIndex(int32_t index, int32_t aliasDepth) override;
  FolderItemRef GetChildByName(const string& name, int32_t aliasDepth) override;
  FolderItemRef ResolveAlias(int32_t maxDepth) override;

  std::unique_ptr<RandomAccessMechanism> OpenFile(bool forRead, bool forWrite) override;
  std::unique_ptr<RandomAccessMechanism> CreateFile(const string& typeName) override;
  std::unique_ptr<RandomAccessMechanism> AppendToFile(const string& typeName) override;
  bool CreateFolder() override;
  bool DeleteFile() override;
  bool DeleteFolder() override;
  bool CopyFileTo(FolderItemImp& destination) override;
  bool MoveFileTo(FolderItemImp& destination) override;
  bool MoveToTrash() override;
  bool Launch(bool activate) override;
  void MakeFileExecutable() override;

 private:
  // Each sets the error code, and answers whether there was no error.
  bool Note(int32_t fileError);
  bool NoteResult(int result);        // of a system call
  bool NoteSystemResult(int result);  // the same for members that keep the system's own numbers
  bool Look(struct stat& file);
  bool IsFile();
  FolderNames::Kind KindAtHand();
  template <class Change>
  bool ChangeAttributes(Change change);
  bool NoteRights(int result);                         // of a call that changed them
  const FolderNames* ReadNames(FolderNames::Age age);  // null: it is no folder
  bool Transfer(FolderItemImp& destination, int32_t (*work)(const std::string&, const std::string&));

  std::string path_;
  void KeepExtensionHidden(RandomAccessMechanism& file) const;  // that has been made

  bool hidesExtension_ = false;  // of a file that is made through this
};
}  // namespace qz
