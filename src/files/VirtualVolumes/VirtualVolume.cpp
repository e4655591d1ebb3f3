/*
 * Makes runtime objects out of volume files, and sees to it that a file has only one such object
 * at a time. Open looks for the file's place in the list of open volumes, and only if it isn't
 * there opens the host file, for writing if possible, else for reading. The object owns its
 * VHFSVolume; its finalizer closes that and takes the entry out of the list.
 */
#include "files/VirtualVolumes/VirtualVolume.h"

#include <sys/stat.h>

#include <algorithm>
#include <vector>

#include "files/FileIO/DataFile.h"
#include "files/FolderItem.h"
#include "files/VirtualVolumes/FolderItemImpVirtual.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
#include "qzruntime/files/VirtualVolumes/VirtualVolume.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"

namespace qz {
namespace {
struct VirtualVolume {
  RuntimeObject object;
  VHFSVolume* volume;  // owned
};

// Two that write to one file would destroy it, so whoever opens a volume again gets the same object.
struct OpenVolume {
  struct Place {  // a disk and a file on it; a volume and a file in that
    uint64_t disk, file;
    bool operator==(const Place&) const = default;
  } place;
  // Not counted as a reference, or the list would keep each volume open. The finalizer removes the
  // entry before the pointer goes stale.
  RuntimeObject* object;
};
std::vector<OpenVolume>& OpenVolumes() {
  // Never destroyed, so finalizers that run while the program ends still find the list.
  static auto& volumes = *new std::vector<OpenVolume>;
  return volumes;
}

// A path won't do, since several can lead to one file. Within a volume the address of the open
// volume and the file's number tell it, on a disk the device and the inode.
OpenVolume::Place PlaceOf(FolderItemImp& file) {
  if (auto* item = dynamic_cast<FolderItemImpVirtual*>(&file))
    return {reinterpret_cast<uintptr_t>(item->store()), item->Number()};
  struct stat found {};
  stat(file.SystemPath()->c_str(), &found);
  return {found.st_dev, found.st_ino};
}

// Alone, if it is to be written.
std::unique_ptr<RandomAccessMechanism> OpenHost(FolderItemImp& file, bool forWrite) {
  if (file.IsVirtual()) return file.OpenFile(true, forWrite);
  auto host = std::make_unique<DataFile>();
  bool isOpen = forWrite ? host->Open(*file.SystemPath(), Access::kReadWrite, Sharing::kAlone)
                         : host->Open(*file.SystemPath(), Access::kRead);
  // Also set on success, so when Open tries again for reading only, the error of the first try is
  // replaced.
  file.lastErrorCode = isOpen ? 0 : FolderItemErrorFrom(host->lastError());
  return isOpen ? std::move(host) : nullptr;
}

RuntimeObject* Open(FolderItemImp& file) {
  OpenVolume::Place place = PlaceOf(file);
  for (const OpenVolume& each : OpenVolumes())
    if (each.place == place) return Object(each.object).Detach();
  auto host = OpenHost(file, true);
  bool canWrite = host != nullptr;
  if (!canWrite) host = OpenHost(file, false);
  auto volume = host ? VHFSVolume::Open(std::move(host), canWrite) : nullptr;
  RuntimeObject* object = volume ? CreateInstance(VirtVolClass()) : nullptr;
  if (!object) return nullptr;
  // Released only now that the object exists; until then the unique_ptr closes the volume if no
  // object could be made.
  Instance<VirtualVolume>(object)->volume = volume.release();
  OpenVolumes().push_back({place, object});
  return object;
}
}  // namespace

ObjectDefinition* VirtVolClass() {
  static ObjectDefinition* const definition =
      Define({.name = "VirtualVolume",
              .objectSize = sizeof(VirtualVolume),
              .finalizer = Code<VirtVolDestructor>(),
              .properties = {Property<VirtVolRootGetter>("Root As FolderItem")}});
  return definition;
}
VHFSVolume* VolumeOf(RuntimeObject* object) { return Instance<VirtualVolume>(object)->volume; }

QZ_EXPORT void VirtVolDestructor(RuntimeObject* object) {
  // Closing an inner volume can release the last hold on the outer one and run this finalizer
  // again for that, so the list is changed only afterwards.
  delete std::exchange(Instance<VirtualVolume>(object)->volume, nullptr);
  std::erase_if(OpenVolumes(), [&](const OpenVolume& each) { return each.object == object; });
}
QZ_EXPORT RuntimeObject* VirtVolRootGetter(RuntimeObject* object, intptr_t) {
  return VolumeOf(object) ? NewFolderItem(std::make_unique<FolderItemImpVirtual>(Object(object))) : nullptr;
}

QZ_EXPORT RuntimeObject* folderVirtVolGetter(RuntimeObject* item, intptr_t) {
  auto* imp = dynamic_cast<FolderItemImpVirtual*>(ImpOf(item));
  return imp ? Object(imp->volume()).Detach() : nullptr;
}

QZ_EXPORT RuntimeObject* FolderItemOpenAsVirtualVolume(RuntimeObject* item) {
  FolderItemImp* file = ImpOf(item, LookAt::kFile);
  return file ? Open(*file) : nullptr;
}

QZ_EXPORT RuntimeObject* FolderItemCreateVirtualVolume(RuntimeObject* item) {
  FolderItemImp* file = ImpOf(item, LookAt::kOthers);
  if (!file) return nullptr;
  // Asked before CreateFile, so that a locked file keeps its contents.
  if (file->GetLocked()) {
    file->lastErrorCode = kAccessDeniedError;
    return nullptr;
  }
  auto host = file->CreateFile(file->GetTypeString());
  if (!host) return nullptr;
  if (VHFSVolume::Create(std::move(host))) return Open(*file);
  if (file->IsVirtual()) file->DeleteFile();  // half of a volume; on a disk the old file is still there
  file->lastErrorCode = kNotEnoughMemoryError;
  return nullptr;
}
}  // namespace qz
