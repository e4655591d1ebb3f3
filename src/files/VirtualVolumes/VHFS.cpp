#include "files/VirtualVolumes/VHFS.h"

#include <algorithm>
#include <unordered_set>

#include "files/VirtualVolumes/VFile.h"
#include "platform/ByteOrder.h"
#include "runtime/alert.h"
#include "values/DateImp/DateImpMac.h"

namespace qz {
namespace {
constexpr uint32_t kCountPlace = VHFSVolume::kRecordSize, kListPlace = kCountPlace + 4;  // of a folder's children
constexpr uint32_t kNamePlace = 32, kReplacedPlace = 252;                                // in a record
bool HasRoomForReplaced(size_t nameLength) { return kNamePlace + nameLength < kReplacedPlace; }

std::string BytesOf(const VHFSVolume::Record& record) {
  std::string bytes(VHFSVolume::kRecordSize, '\0');
  StoreBig<double>(&bytes[0], record.length);
  StoreBig<uint32_t>(&bytes[8], record.type);
  StoreBig<uint32_t>(&bytes[12], record.folder);
  StoreBig<double>(&bytes[16], record.creationDate);
  StoreBig<double>(&bytes[24], record.modificationDate);
  record.name.copy(&bytes[kNamePlace], VHFSVolume::kLongestName);
  if (HasRoomForReplaced(record.name.size())) StoreBig<uint32_t>(&bytes[kReplacedPlace], record.replaced);
  return bytes;
}
VHFSVolume::Record ReadRecord(VFSFile& file) {
  char bytes[VHFSVolume::kRecordSize];
  if (file.Read(0, bytes, sizeof bytes) != sizeof bytes) return {};
  const char* name = bytes + kNamePlace;
  size_t length = strnlen(name, VHFSVolume::kLongestName);
  return {.type = LoadBig<uint32_t>(bytes + 8),
          .folder = LoadBig<uint32_t>(bytes + 12),
          .length = LoadBig<double>(bytes),
          .creationDate = LoadBig<double>(bytes + 16),
          .modificationDate = LoadBig<double>(bytes + 24),
          .name = std::string(name, length),
          .replaced = HasRoomForReplaced(length) ? LoadBig<uint32_t>(bytes + kReplacedPlace) : 0};
}

VHFSVolume::Record NewRecord(uint32_t folder, std::string_view name, OSType type) {
  double now = DateImp().GetTotalSeconds();
  return {.type = type,
          .folder = folder,
          .length = type == "fold"_type ? 4.0 : 0.0,
          .creationDate = now,
          .modificationDate = now,
          .name = std::string(name.substr(0, VHFSVolume::kLongestName))};
}
std::string ContentsOf(const VHFSVolume::Record& record) {  // of a new file
  return BytesOf(record) + std::string(record.IsFolder() ? 4 : 0, '\0');
}

void RemoveAt(std::vector<uint32_t>& children, size_t index) {  // the last one takes its place
  children[index] = children.back();
  children.pop_back();
}

bool IsName(std::string_view name) { return !name.empty() && name.find('\0') == std::string_view::npos; }

std::string KeyOf(std::string_view name) {  // the same for names that differ in case only, as CompareNames has it
  std::string key(name.substr(0, VHFSVolume::kLongestName));
  for (char& c : key)
    if (c >= 'A' && c <= 'Z') c = static_cast<char>(c + ('a' - 'A'));
  return key;
}
}  // namespace

// ---- Opening and closing ----

// Programs end with volumes still open: what was written to their files arrives all the same.
class VHFSVolume::Closer : public runShutdownTask {
 public:
  explicit Closer(VHFSVolume* volume) : volume_(volume) {}
  ~Closer() override {
    if (!volume_->closer_) return;
    (void)volume_->closer_.release();  // this
    for (VFile* stream : volume_->streams_) stream->StoreLength();
    volume_->StoreFolders();
    volume_->volume_->FlushToDisk();
  }

 private:
  VHFSVolume* volume_;
};

VHFSVolume::VHFSVolume(std::unique_ptr<VFSVolume> volume) : volume_(std::move(volume)) {
  if (canWrite()) closer_ = std::make_unique<Closer>(this);
}
VHFSVolume::~VHFSVolume() {
  closer_.reset();
  StoreFolders();
}
void VHFSVolume::StoreFolders() {
  for (auto& [number, folder] : folders_)
    if (canWrite()) StoreChildren(folder);
}

bool VHFSVolume::Create(std::unique_ptr<RandomAccessMechanism> file) {
  auto volume = VFSVolume::Create(std::move(file));
  return volume && volume->CreateFile(ContentsOf(NewRecord(0, "/", "fold"_type))) && volume->Close();
}
std::unique_ptr<VHFSVolume> VHFSVolume::Open(std::unique_ptr<RandomAccessMechanism> file, bool canWrite) {
  auto blocks = VFSVolume::Open(std::move(file), canWrite);
  if (!blocks) return nullptr;
  std::unique_ptr<VHFSVolume> volume(new VHFSVolume(std::move(blocks)));
  return volume->Look(kRoot).IsFolder() ? std::move(volume) : nullptr;
}

int32_t VHFSVolume::WriteFailed() {
  folders_.clear();  // what is known of them may be wrong now
  return canWrite() ? kDiskFull : kVolumeIsReadOnly;
}

// ---- Looking ----

VHFSVolume::Record VHFSVolume::Look(uint32_t number) {
  auto file = volume_->OpenFile(number);
  return file ? ReadRecord(*file) : Record();
}

VHFSVolume::Folder* VHFSVolume::Open(uint32_t number) {
  if (auto known = folders_.find(number); known != folders_.end()) return &known->second;
  auto file = volume_->OpenFile(number);
  if (!file || !ReadRecord(*file).IsFolder()) return nullptr;
  Folder& folder = folders_[number];
  folder.file = std::move(file);
  ReadChildren(number, folder);
  return &folder;
}

void VHFSVolume::ReadChildren(uint32_t number, Folder& folder) {
  char bytes[4] = {};
  folder.file->Read(kCountPlace, bytes, sizeof bytes);
  auto count = LoadBig<uint32_t>(bytes);
  bool fits = count <= ReadRecord(*folder.file).length / 4 && folder.file->Reaches(kListPlace + uint64_t{count} * 4);
  if (!fits) {
    FailedAssertion("VHFS", 0, "0");
    count = 0;
  }
  std::string list(size_t{count} * 4, '\0');
  folder.file->Read(kListPlace, list.data(), count * 4);
  std::vector<uint32_t>& children = folder.children;
  for (uint32_t i = 0; i < count; ++i) children.push_back(LoadBig<uint32_t>(&list[size_t{i} * 4]));
  std::unordered_set<uint32_t> seen;
  std::vector<uint32_t> replacing;
  for (size_t i = 0; i < children.size();) {
    bool isNew = children[i] != kRoot && seen.insert(children[i]).second;
    Record record = isNew ? Look(children[i]) : Record();
    if (isNew && !record.type && volume_->ReadMapAgain()) record = Look(children[i]);
    if (record.type && record.folder == number) {
      if (record.replaced) replacing.push_back(children[i]);
      AddName(folder, record.name, children[i++]);
    } else {
      RemoveAt(children, i);
    }
  }
  for (uint32_t child : replacing) EndMove(number, folder, child);
  folder.isStoredSo = children.size() == count;
}

// A crash came before the file that it replaced was deleted.
void VHFSVolume::EndMove(uint32_t number, Folder& folder, uint32_t child) {
  Record record = Look(child), old = Look(record.replaced);
  std::string key = KeyOf(record.name);
  bool isLeft =
      record.replaced != child && old.type && !old.IsFolder() && old.folder == number && KeyOf(old.name) == key;
  if (!isLeft) return;
  volume_->DeleteFile(record.replaced);
  Unlink(folder, record.replaced);
  folder.names[key] = child;
}

uint32_t VHFSVolume::Find(uint32_t number, std::string_view name) {
  Folder* folder = Open(number);
  if (!folder) return 0;
  auto found = folder->names.find(KeyOf(name));
  return found == folder->names.end() ? 0 : found->second;
}
const std::vector<uint32_t>& VHFSVolume::ChildrenOf(uint32_t number) {
  static const auto& none = *new std::vector<uint32_t>;
  Folder* folder = Open(number);
  return folder ? folder->children : none;
}

void VHFSVolume::AddName(Folder& folder, std::string_view name, uint32_t child) {
  if (!folder.names.emplace(KeyOf(name), child).second) folder.hasDoubles = true;
}
void VHFSVolume::RemoveName(uint32_t number, std::string_view name, uint32_t child) {
  Folder& folder = folders_.at(number);
  auto found = folder.names.find(KeyOf(name));
  if (found != folder.names.end() && found->second == child) folder.names.erase(found);
  if (folder.hasDoubles) folders_.erase(number);  // another one may be the first now
}

// ---- Lists of children ----
// Whom a folder has lost may stay in its stored list until another comes, or the volume is closed: to delete a file
// needn't wait for the disk. Since the last one takes the place of one that goes, each that stays is still where it was
// or behind the new end, and whatever a crash leaves of a list that is stored, they are all there.

bool VHFSVolume::StoreChildren(Folder& folder) {
  if (folder.isStoredSo) return true;
  std::string list(folder.children.size() * 4, '\0');
  for (size_t i = 0; i < folder.children.size(); ++i) StoreBig<uint32_t>(&list[i * 4], folder.children[i]);
  return folder.isStoredSo = folder.file->Write(kListPlace, list.data(), static_cast<uint32_t>(list.size())) &&
                             volume_->Flush() &&
                             folder.file->WriteLong(kCountPlace, static_cast<uint32_t>(folder.children.size()));
}

bool VHFSVolume::Link(Folder& folder, uint32_t child) {
  auto count = static_cast<uint32_t>(folder.children.size());
  char length[8];
  StoreBig<double>(length, 4.0 * (count + 2.0));
  if (!StoreChildren(folder) || !folder.file->WriteLong(kListPlace + uint64_t{count} * 4, child) ||
      !folder.file->Write(0, length, sizeof length) || !folder.file->WriteLong(kCountPlace, count + 1))
    return false;
  folder.children.push_back(child);
  return true;
}

void VHFSVolume::Unlink(Folder& folder, uint32_t child) {
  auto at = std::find(folder.children.begin(), folder.children.end(), child);
  if (at != folder.children.end()) RemoveAt(folder.children, static_cast<size_t>(at - folder.children.begin()));
  folder.isStoredSo = false;
}

// ---- Work ----

int32_t VHFSVolume::Create(uint32_t number, std::string_view name, OSType type) {
  Folder* folder = Open(number);
  if (!folder) return kFolderNotFound;
  if (!IsName(name) || !type) return kBadName;
  if (Find(number, name)) return kNameIsTaken;
  Record record = NewRecord(number, name, type);
  auto file = volume_->CreateFile(ContentsOf(record));
  if (!file) return WriteFailed();
  uint32_t made = file->number();
  file.reset();
  if (!Link(*folder, made)) {
    volume_->DeleteFile(made);
    return WriteFailed();
  }
  AddName(*folder, record.name, made);
  return kNoFileError;
}

int32_t VHFSVolume::Delete(uint32_t number) {
  Record record = Look(number);
  if (!record.type) return kFileNotFound;
  if (!canWrite()) return kVolumeIsReadOnly;
  if (number == kRoot || !ChildrenOf(number).empty()) return kFileIsBusy;
  folders_.erase(number);
  Folder* folder = Open(record.folder);
  if (volume_->IsOpen(number)) return kFileIsBusy;
  if (!folder || !volume_->DeleteFile(number)) return WriteFailed();
  Unlink(*folder, number);
  RemoveName(record.folder, record.name, number);
  return kNoFileError;
}

int32_t VHFSVolume::SetTypeAndDates(uint32_t number, const Record& record) {
  auto file = volume_->OpenFile(number);
  if (!file) return kFileNotFound;
  std::string bytes = BytesOf(record);
  bool isWritten = file->Write(8, &bytes[8], 4) && file->Write(16, &bytes[16], 16);
  return isWritten ? kNoFileError : WriteFailed();
}

bool VHFSVolume::IsInside(uint32_t folder, uint32_t outer) {
  while (folder > kRoot && folder != outer) folder = Look(folder).folder;
  return folder == outer;
}

bool VHFSVolume::StorePlace(uint32_t number, const Record& record) {  // its folder and name, at once
  std::string bytes = BytesOf(record);
  auto file = volume_->OpenFile(number);
  return file && file->Write(12, &bytes[12], kRecordSize - 12);
}

// The new folder lists the file before the record names it, and the old one until then. What it replaces is gone as
// soon as the record is written, and deleted last.
int32_t VHFSVolume::Move(uint32_t number, uint32_t target, std::string_view name, bool replaces) {
  Record record = Look(number);
  if (!record.type) return kFileNotFound;
  if (!canWrite()) return kVolumeIsReadOnly;
  if (!IsName(name)) return kBadName;
  Record moved = record;
  moved.folder = target;
  moved.name = name.substr(0, kLongestName);
  if (number == kRoot && !target) return StorePlace(number, moved) ? kNoFileError : WriteFailed();
  if (IsInside(target, number)) return kBadName;
  Folder *to = Open(target), *from = Open(record.folder);
  if (!to || !from) return kFolderNotFound;
  uint32_t old = Find(target, name);
  if (old == number) old = 0;
  if (old && (!replaces || Look(old).IsFolder())) return kNameIsTaken;
  if (old && volume_->IsOpen(old)) return kFileIsBusy;

  moved.replaced = old;
  bool isMoving = target != record.folder;
  if (isMoving && !(Link(*to, number) && volume_->Flush())) return WriteFailed();
  if (!StorePlace(number, moved) || !volume_->Flush()) return WriteFailed();
  if (isMoving) Unlink(*from, number);
  RemoveName(record.folder, record.name, number);
  int32_t error = old ? Delete(old) : int32_t{kNoFileError};
  if (auto known = folders_.find(target); known != folders_.end()) AddName(known->second, moved.name, number);
  return error;
}

std::unique_ptr<VFile> VHFSVolume::OpenFile(uint32_t number) {
  auto file = volume_->OpenFile(number);
  Record record = file ? ReadRecord(*file) : Record();
  if (!record.type || record.IsFolder()) return nullptr;
  bool isLength = record.length >= 0 && record.length <= INT32_MAX - kRecordSize;
  return std::make_unique<VFile>(*this, std::move(file), isLength ? static_cast<uint32_t>(record.length) : 0);
}
}  // namespace qz
