// An item of a virtual volume: a name in one of its folders, or the root. Whether there is such a file, and which, is
// asked anew at each use.
#pragma once
#include <memory>

#include "files/FolderItemImp/FolderItemImp.h"
#include "files/VirtualVolumes/VHFS.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"

namespace qz {
class FolderItemImpVirtual final : public FolderItemImp {
 public:
  explicit FolderItemImpVirtual(Object volume);  // the root of a VirtualVolume, which has one

  RuntimeObject* volume() const { return owner_.get(); }
  const VHFSVolume* store() const { return &volume_; }
  uint32_t Number() const;  // of its file in the volume; 0: there is none

  FolderItemRef Clone() const override { return FolderItemRef(new FolderItemImpVirtual(*this)); }
  bool IsVirtual() const override { return true; }
  bool Exists() override { return Number() != 0; }
  bool IsDirectory() override { return Look().IsFolder(); }
  string GetName() override { return name_; }
  bool SetName(const string& name) override;
  string GetAbsolutePath() override;  // "//Folder/Name": the root is "/"
  string GetTypeString() override;
  OSType GetType() override;
  bool SetType(OSType type) override;
  double GetCreationDate() override { return Look().creationDate; }
  bool SetCreationDate(double date) override;
  double GetModificationDate() override { return Look().modificationDate; }
  bool SetModificationDate(double date) override;
  bool IsWriteable() override;
  uint64_t GetLength() override;
  FSSpec Specification() const override;  // the folder's number in the volume

  FolderItemRef GetParent() override;
  int32_t GetChildCount() override;
  FolderItemRef GetChildByIndex(int32_t index, int32_t aliasDepth) override;
  FolderItemRef GetChildByName(const string& name, int32_t aliasDepth) override;

  std::unique_ptr<RandomAccessMechanism> OpenFile(bool forRead, bool forWrite) override;
  std::unique_ptr<RandomAccessMechanism> CreateFile(const string& typeName) override;  // where none is yet
  bool CreateFolder() override;
  bool DeleteFile() override;
  bool MoveFileTo(FolderItemImp& destination) override;  // within the volume it replaces a file

 private:
  FolderItemImpVirtual(const FolderItemImpVirtual& neighbour, uint32_t folder, string name);
  VHFSVolume::Record Look() const { return volume_.Look(Number()); }
  bool Note(int32_t fileError) { return !(lastErrorCode = FolderItemErrorFrom(fileError)); }
  template <class Change>
  bool ChangeRecord(Change change);
  std::unique_ptr<RandomAccessMechanism> Stream(uint32_t number);

  Object owner_;  // keeps the volume open
  VHFSVolume& volume_;
  uint32_t folder_ = 0;  // that it is in; 0: it is the root
  string name_;
};
}  // namespace qz
