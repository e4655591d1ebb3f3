#include "files/VirtualVolumes/VHFS.h"

#include <algorithm>
#include <tuple>
#include <unordered_set>
#include <utility>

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

void RemoveAt(std::vector<uint32_t>& list, size_t index) {  // the last one takes its place
  list[index] = list.back();
  list.pop_back();
}
void Remove(std::vector<uint32_t>& list, uint32_t number) {
  auto at = std::find(list.begin(), list.end(), number);
  if (at != list.end()) RemoveAt(list, static_cast<size_t>(at - list.begin()));
}

bool IsBefore(const std::shared_ptr<const VHFSVolume::Child>& a, const std::shared_ptr<const VHFSVolume::Child>& b) {
  return std::tie(a->name, a->number) < std::tie(b->name, b->number);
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
  if (!volume->Look(kRoot).type) volume->Search();
  if (!volume->Look(kRoot).IsFolder()) return nullptr;
  if (volume->volume_->wasMended()) volume->Mend();
  return volume;
}

void VHFSVolume::Mend() {
  for (std::vector<uint32_t> left{kRoot}; !left.empty();) {
    Folder* folder = OpenToChange(left.back());
    left.pop_back();
    if (!folder) continue;
    for (const auto& child : folder->children)
      if (child->isFolder) left.push_back(child->number);
  }
  StoreFolders();
  folders_.clear();
}

int32_t VHFSVolume::WriteFailed() {
  folders_.clear();  // what is known of them may be wrong now
  return canWrite() ? kDiskFull : kVolumeIsReadOnly;
}

// ---- Looking ----

VHFSVolume::Record VHFSVolume::Look(uint32_t number) {
  auto file = volume_->OpenFile(number);
  Record record = file ? ReadRecord(*file) : Record();
  auto lost = record.type ? lost_.end() : lost_.find(number);
  if (lost == lost_.end()) return record;
  return {
      .type = "fold"_type, .folder = lost->second, .name = number == kRoot ? "/" : "Folder " + std::to_string(number)};
}

VHFSVolume::Folder* VHFSVolume::Open(uint32_t number) {
  if (auto known = folders_.find(number); known != folders_.end()) return &known->second;
  if (!Look(number).IsFolder()) return nullptr;
  Folder& folder = folders_[number];
  if (!ReadChildren(number, folder) && !hasSearched_) {
    Search();
    folder = Folder();
    ReadChildren(number, folder);
  }
  return &folder;
}

bool VHFSVolume::ReadList(Folder& folder) {
  if (!folder.file) return false;
  char bytes[4] = {};
  folder.file->Read(kCountPlace, bytes, sizeof bytes);
  auto count = LoadBig<uint32_t>(bytes);
  bool fits = count <= ReadRecord(*folder.file).length / 4 && folder.file->Reaches(kListPlace + uint64_t{count} * 4);
  if (!fits) return FailedAssertion("VHFS", 0, "0"), false;
  std::string list(size_t{count} * 4, '\0');
  folder.file->Read(kListPlace, list.data(), count * 4);
  for (uint32_t i = 0; i < count; ++i) folder.list.push_back(LoadBig<uint32_t>(&list[size_t{i} * 4]));
  return true;
}

// False: the folder lists something that isn't there.
bool VHFSVolume::ReadChildren(uint32_t number, Folder& folder) {
  if (!lost_.contains(number)) folder.file = volume_->OpenFile(number);
  bool hasList = ReadList(folder), isWhole = hasList;
  std::vector<uint32_t>& list = folder.list;
  std::vector<uint32_t> stored = list;
  if (hasSearched_) list.insert(list.end(), members_[number].begin(), members_[number].end());
  for (auto& [child, place] : lost_) {  // one that nobody lists was in a folder whose list is gone, too
    bool isHere = place ? place == number : !hasList || std::find(list.begin(), list.end(), child) != list.end();
    if (isHere && child != number) list.push_back(child), place = number;
  }
  std::unordered_set<uint32_t> seen{kRoot};
  seen.reserve(list.size());
  folder.names.reserve(list.size());
  folder.children.reserve(list.size());
  std::vector<uint32_t> replacing;
  for (size_t i = 0; i < list.size();) {
    bool isNew = seen.insert(list[i]).second;
    Record record = isNew ? Look(list[i]) : Record();
    isWhole &= !isNew || record.type;
    if (record.type && record.folder == number) {
      if (record.replaced) replacing.push_back(list[i]);
      if (!folder.names.emplace(KeyOf(record.name), list[i]).second) folder.hasDoubles = true;
      folder.children.push_back(std::make_shared<Child>(std::move(record.name), list[i++], record.IsFolder()));
    } else {
      RemoveAt(list, i);
    }
  }
  if (!std::is_sorted(folder.children.begin(), folder.children.end(), IsBefore))
    std::sort(folder.children.begin(), folder.children.end(), IsBefore);
  for (uint32_t child : replacing) HideReplaced(number, folder, child);
  folder.hasLeftovers = list != stored;
  return isWhole;
}

// A crash came before the file that it replaced was deleted.
void VHFSVolume::HideReplaced(uint32_t number, Folder& folder, uint32_t child) {
  Record record = Look(child), old = Look(record.replaced);
  std::string key = KeyOf(record.name);
  bool isLeft =
      record.replaced != child && old.type && !old.IsFolder() && old.folder == number && KeyOf(old.name) == key;
  if (!isLeft) return;
  folder.replaced.push_back(record.replaced);
  RemoveName(folder, old.name, record.replaced);
  Remove(folder.list, record.replaced);
  folder.names[key] = child;
}

void VHFSVolume::Search() {
  hasSearched_ = true;
  for (uint32_t number : volume_->FindAllFiles())
    if (uint32_t folder = number == kRoot ? 0 : Look(number).folder) members_[folder].push_back(number);
  if (!members_.empty()) members_[kRoot];
  for (const auto& [folder, members] : members_)
    if (!Look(folder).type) lost_[folder] = 0;
}

uint32_t VHFSVolume::FindKnown(uint32_t number, const std::string& key) {
  Folder* folder = Open(number);
  if (!folder) return 0;
  auto found = folder->names.find(key);
  return found == folder->names.end() ? 0 : found->second;
}
uint32_t VHFSVolume::Find(uint32_t number, std::string_view name) {
  std::string key = KeyOf(name);
  isOutdated_ |= volume_->HasChanged();
  uint32_t found = FindKnown(number, key);
  if (!isOutdated_) return found;
  Record record = Look(found);
  if (record.type && record.folder == number && KeyOf(record.name) == key) return found;
  ReadAnew();
  return FindKnown(number, key);
}

const VHFSVolume::Children& VHFSVolume::ChildrenOf(uint32_t number) {
  static const auto& none = *new Children;
  isOutdated_ |= volume_->HasChanged();
  if (isOutdated_ && Clock::Now() >= restsUntil_) {
    Clock::Span start = Clock::Now();
    ReadAnew();
    Open(number);
    restsUntil_ = 2 * Clock::Now() - start;  // at most half of the time goes into this
  }
  Folder* folder = Open(number);
  return folder ? folder->children : none;
}
void VHFSVolume::ReadAnew() {
  folders_.clear();
  members_.clear();
  lost_.clear();
  hasSearched_ = isOutdated_ = false;
  volume_->ReadAnew();
}

void VHFSVolume::AddName(Folder& folder, const std::string& name, uint32_t number, bool isFolder) {
  if (!folder.names.emplace(KeyOf(name), number).second) folder.hasDoubles = true;
  auto child = std::make_shared<Child>(name, number, isFolder);
  folder.children.insert(std::lower_bound(folder.children.begin(), folder.children.end(), child, IsBefore), child);
}
void VHFSVolume::RemoveName(Folder& folder, const std::string& name, uint32_t number) {
  Children& children = folder.children;
  auto place = std::lower_bound(children.begin(), children.end(), std::make_shared<Child>(name, number), IsBefore);
  if (place != children.end() && (*place)->number == number) children.erase(place);
  auto found = folder.names.find(KeyOf(name));
  if (found == folder.names.end() || found->second != number) return;
  folder.names.erase(found);
  if (!folder.hasDoubles) return;
  for (const auto& child : children) folder.names.emplace(KeyOf(child->name), child->number);
}

// ---- Lists of children ----
// Whom a folder has lost may stay in its stored list until another comes, or the volume is closed: to delete a file
// needn't wait for the disk. Since the last one takes the place of one that goes, each that stays is still where it was
// or behind the new end, and whatever a crash leaves of a list that is stored, they are all there.

bool VHFSVolume::StoreChildren(Folder& folder) {
  if (folder.isStored) return true;
  if (!folder.file) return false;
  std::string list(folder.list.size() * 4, '\0');
  for (size_t i = 0; i < folder.list.size(); ++i) StoreBig<uint32_t>(&list[i * 4], folder.list[i]);
  return folder.isStored = folder.file->Write(kListPlace, list.data(), static_cast<uint32_t>(list.size())) &&
                           volume_->Flush() &&
                           folder.file->WriteLong(kCountPlace, static_cast<uint32_t>(folder.list.size()));
}

bool VHFSVolume::Link(Folder& folder, uint32_t child) {
  auto count = static_cast<uint32_t>(folder.list.size());
  char length[8];
  StoreBig<double>(length, 4.0 * (count + 2.0));
  if (!folder.file || !StoreChildren(folder) || !folder.file->WriteLong(kListPlace + uint64_t{count} * 4, child) ||
      !folder.file->Write(0, length, sizeof length) || !folder.file->WriteLong(kCountPlace, count + 1))
    return false;
  folder.list.push_back(child);
  return true;
}
void VHFSVolume::Unlink(Folder& folder, uint32_t child) {
  Remove(folder.list, child);
  folder.isStored = false;
}

// ---- Work ----

VHFSVolume::Folder* VHFSVolume::OpenToChange(uint32_t number) {
  Folder* folder = Open(number);
  if (!folder || !canWrite() || !std::exchange(folder->hasLeftovers, false)) return folder;
  for (uint32_t old : std::exchange(folder->replaced, {})) volume_->DeleteFile(old);
  folder->isStored = false;
  return folder;
}

int32_t VHFSVolume::Create(uint32_t number, std::string_view name, OSType type) {
  Folder* folder = OpenToChange(number);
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
  AddName(*folder, record.name, made, record.IsFolder());
  return kNoFileError;
}

int32_t VHFSVolume::Delete(uint32_t number) {
  Record record = Look(number);
  if (!record.type) return kFileNotFound;
  if (!canWrite()) return kVolumeIsReadOnly;
  if (number == kRoot || !ChildrenOf(number).empty()) return kFileIsBusy;
  folders_.erase(number);
  Folder* folder = OpenToChange(record.folder);
  if (volume_->IsOpen(number)) return kFileIsBusy;
  if (!folder || !volume_->DeleteFile(number)) return WriteFailed();
  lost_.erase(number);
  Unlink(*folder, number);
  RemoveName(*folder, record.name, number);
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
  Folder *to = OpenToChange(target), *from = OpenToChange(record.folder);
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
  RemoveName(*from, record.name, number);
  int32_t error = old ? Delete(old) : int32_t{kNoFileError};
  if (auto known = folders_.find(target); known != folders_.end())
    AddName(known->second, moved.name, number, record.IsFolder());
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
