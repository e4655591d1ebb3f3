/*
 * Builds a tree of named files and folders on a flat store of numbered files. A folder is read
 * from disk when first asked for and then kept in folders_, with its list, sorted children and
 * name index. Changes run BeginChange, which can mend and thereby empty that cache, and then
 * OpenToChange, whose pointers Link and Unlink work on. Link writes to the disk at once; Unlink
 * only marks the list, and StoreChildren writes it at the next Link or on closing. If lists and
 * records disagree, Search fills places_ and members_, and Look lays the places over what the
 * records say.
 */
#include "files/VirtualVolumes/VHFS.h"

#include <algorithm>
#include <unordered_set>
#include <utility>

#include "files/VirtualVolumes/VFile.h"
#include "platform/ByteOrder.h"
#include "runtime/alert.h"
#include "values/DateImp/DateImpMac.h"

namespace qz {
namespace {
// The list starts at byte 260, after 256 bytes of record and 4 of count, so child i stands at 260
// + 4 * i.
constexpr uint32_t kCountPlace = VHFSVolume::kRecordSize, kListPlace = kCountPlace + 4;  // of a folder's children
constexpr uint32_t kNamePlace = 32, kReplacedPlace = 252;                                // in a record
// With 219 bytes the name ends at 250 and its zero byte is at 251, just before the number. From
// 220 bytes on, byte 252 belongs to the name or its closing zero, so the number is neither written
// nor read.
bool HasRoomForReplaced(size_t nameLength) { return kNamePlace + nameLength < kReplacedPlace; }

// `listed` is left out: the count belongs to the contents, so rewriting a record doesn't touch the
// list.
std::string BytesOf(const VHFSVolume::Record& record) {
  std::string bytes(VHFSVolume::kRecordSize, '\0');
  StoreBig<double>(&bytes[0], record.length);
  StoreBig<uint32_t>(&bytes[8], record.type);
  StoreBig<uint32_t>(&bytes[12], record.folder);
  StoreBig<double>(&bytes[16], record.creationDate);
  StoreBig<double>(&bytes[24], record.modificationDate);
  // Copies 223 bytes at most, which leaves byte 255 zero even behind the longest name.
  record.name.copy(&bytes[kNamePlace], VHFSVolume::kLongestName);
  if (HasRoomForReplaced(record.name.size())) StoreBig<uint32_t>(&bytes[kReplacedPlace], record.replaced);
  return bytes;
}
VHFSVolume::Record ReadRecord(VFSFile& file) {
  // Zeroed and four bytes longer than a record, so a file that ends right after its record reads
  // as listing nothing.
  char bytes[kListPlace] = {};
  // Too short for a record: the empty one has type 0, which callers take as "no such file".
  if (file.Read(0, bytes, sizeof bytes) < VHFSVolume::kRecordSize) return {};
  const char* name = bytes + kNamePlace;
  size_t length = strnlen(name, VHFSVolume::kLongestName);
  return {.type = LoadBig<uint32_t>(bytes + 8),
          .folder = LoadBig<uint32_t>(bytes + 12),
          .length = LoadBig<double>(bytes),
          .creationDate = LoadBig<double>(bytes + 16),
          .modificationDate = LoadBig<double>(bytes + 24),
          .name = std::string(name, length),
          .replaced = HasRoomForReplaced(length) ? LoadBig<uint32_t>(bytes + kReplacedPlace) : 0,
          .listed = LoadBig<uint32_t>(bytes + kCountPlace)};
}

bool HasRoomForListed(const VHFSVolume::Record& record) { return record.length >= 4 * (record.listed + 1.0); }
std::vector<uint32_t> ReadList(VFSFile& folder, uint32_t count, uint32_t from = 0) {  // none: it isn't that long
  // Asked before the buffer is made, so a damaged count costs no huge allocation.
  if (!folder.Reaches(kListPlace + (uint64_t{from} + count) * 4)) return {};
  std::string bytes(size_t{count} * 4, '\0');
  // Sized by what was really read. A short read gives a shorter list, which ReadChildren notices
  // by comparing its size with the count.
  std::vector<uint32_t> numbers(folder.Read(kListPlace + uint64_t{from} * 4, bytes.data(), count * 4) / 4);
  for (size_t i = 0; i < numbers.size(); ++i) numbers[i] = LoadBig<uint32_t>(&bytes[i * 4]);
  return numbers;
}

std::vector<uint32_t> ReadBehindList(VFSFile& folder, const VHFSVolume::Record& record) {
  // A length of 24 with three listed leaves 24 / 4 - 1 - 3 = 2 old numbers behind the list. The
  // limits below also turn away lengths that are negative, huge or not a number, before the
  // conversion to an integer.
  double room = record.length / 4 - 1 - record.listed;
  return room >= 1 && room < INT32_MAX ? ReadList(folder, static_cast<uint32_t>(room), record.listed)
                                       : std::vector<uint32_t>();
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
// The four zero bytes are a folder's count of no children, and NewRecord has set its length to 4
// to match.
std::string ContentsOf(const VHFSVolume::Record& record) {  // of a new file
  return BytesOf(record) + std::string(record.IsFolder() ? 4 : 0, '\0');
}

// Changes a single slot, so little has to be written, but gives up the order of the list. It must
// not be empty.
void RemoveAt(std::vector<uint32_t>& list, size_t index) {  // the last one takes its place
  list[index] = list.back();
  list.pop_back();
}
// From {5, 7, 9} without 7 comes {5, 9} and the answer 1, the slot to be rewritten. If the number
// isn't there, the answer is the size of the list, a slot behind its end.
size_t Remove(std::vector<uint32_t>& list, uint32_t number) {  // answers where it was
  auto at = static_cast<size_t>(std::find(list.begin(), list.end(), number) - list.begin());
  if (at < list.size()) RemoveAt(list, at);
  return at;
}

// A zero byte inside would cut the name short when ReadRecord reads it back.
bool IsName(std::string_view name) { return !name.empty() && name.find('\0') == std::string_view::npos; }

// Cut at 223 bytes like the stored name, so that a longer name still finds the file that was made
// with it. Bytes other than A to Z stay as they are.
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
    // When reset() deletes this object, closer_ is already null, and the volume's destructor does
    // the storing. If it is destroyed from elsewhere, closer_ still points here and has to let go,
    // or it would delete the object a second time.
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
  // The task goes first, so that it can't reach a volume that is being taken apart.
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
  // Without a usable root record Search can still give the root a place, and then the Look below
  // succeeds. It fails if Search found no records at all.
  if (volume->volume_->wasMended() || !volume->Look(kRoot).IsFolder()) volume->Search(kRoot);
  if (!volume->Look(kRoot).IsFolder()) return nullptr;
  if (volume->volume_->wasMended()) volume->Mend();
  return volume;
}

int32_t VHFSVolume::WriteFailed() {
  // Folder pointers don't survive this, so callers return the error straight away.
  Forget();  // it may be wrong now
  return canWrite() ? kDiskFull : kVolumeIsReadOnly;
}

// ---- Looking ----

VHFSVolume::Record VHFSVolume::Look(uint32_t number) {
  auto file = volume_->OpenFile(number);
  Record record = file ? ReadRecord(*file) : Record();
  auto found = places_.find(number);
  if (found == places_.end()) return record;
  const Place& place = found->second;
  // There is a place but no record: number 17 appears as "Folder 17", and the type comes from the
  // place in the next step.
  if (!record.type) record = {.name = number == kRoot ? "/" : "Folder " + std::to_string(number)};
  if (place.isFolder) record.type = "fold"_type;
  if (!place.name.empty()) record.name = place.name;
  record.folder = place.folder;
  return record;
}

VHFSVolume::Folder* VHFSVolume::Open(uint32_t number) {
  if (auto known = folders_.find(number); known != folders_.end()) return &known->second;
  if (!Look(number).IsFolder()) return nullptr;
  Folder& folder = folders_[number];
  // The entry is already in folders_, so a search that reads the cached folders again refills this
  // one too, and the reference stays valid. After a search, contradictions are expected and don't
  // start another.
  if (!ReadChildren(number, folder) && !hasSearched_) Search(number);
  return &folder;
}

// False: the list and the records contradict each other.
bool VHFSVolume::ReadChildren(uint32_t number, Folder& folder) {
  folder.file = volume_->OpenFile(number);
  Record own = folder.file ? ReadRecord(*folder.file) : Record();
  // A file without a readable record counts as none, which makes StoreChildren and Link refuse to
  // write a list into it.
  if (!own.type) folder.file.reset();
  std::vector<uint32_t>& list = folder.list;
  if (folder.file && HasRoomForListed(own)) list = ReadList(*folder.file, own.listed);
  bool hasList = folder.file && list.size() == own.listed, isWhole = hasList;
  if (!hasList && !hasSearched_) FailedAssertion("VHFS", 0, "0");
  const std::vector<uint32_t> stored = list;
  // The stored numbers come first and keep their slots. With {5, 7} stored and the same two as
  // members, the list is {5, 7, 5, 7} for a moment, and the loop drops the second pair as already
  // seen.
  if (hasSearched_) list.insert(list.end(), members_[number].begin(), members_[number].end());
  // Starting with the root in the set rejects it as a child, even if a damaged list names it.
  std::unordered_set<uint32_t> seen{kRoot};
  seen.reserve(list.size());
  folder.names.reserve(list.size());
  std::vector<uint32_t> replacing;
  // After a removal `i` stays, because the last number has moved into this slot and must be
  // checked too.
  for (size_t i = 0; i < list.size();) {
    Record record = seen.insert(list[i]).second ? Look(list[i]) : Record();
    bool isHere = record.type && record.folder == number;
    // A child that isn't typed as a folder, yet lists files that name it as theirs, has a damaged
    // type. That counts as a contradiction as well.
    isWhole &= isHere && (record.IsFolder() || !ListsItsOwn(list[i], record));
    if (isHere) {
      if (record.replaced) replacing.push_back(list[i]);
      if (!folder.names.emplace(KeyOf(record.name), list[i]).second) folder.hasDoubles = true;
      folder.children.insert(std::make_shared<Child>(std::move(record.name), list[i++], record.IsFolder()));
    } else {
      RemoveAt(list, i);
    }
  }
  // A number there is harmless if it was met in the list already, or if its file is gone or
  // elsewhere. If its record still names this folder, the list has lost a child.
  if (!hasSearched_ && hasList)  // behind the list are only some that it had
    for (uint32_t other : ReadBehindList(*folder.file, own))
      isWhole &= seen.contains(other) || Look(other).folder != number;
  // Waits until all children are entered, since the replaced file may stand behind its successor
  // in the list. It also comes before RenameDoubles, which would otherwise give the replaced file
  // a new name.
  for (uint32_t child : replacing) HideReplaced(number, folder, child);
  if (hasSearched_ && folder.hasDoubles) RenameDoubles(number, folder);
  // Reading only notes the difference; OpenToChange acts on it, so merely looking into a folder
  // writes nothing. With {5, 7, 9} stored and 7 gone, the list is {5, 9} and slot 1 is noted as
  // changed.
  folder.hasLeftovers = !hasList || list != stored;
  for (uint32_t i = 0; i < list.size(); ++i)
    if (i >= stored.size() || list[i] != stored[i]) folder.changed.push_back(i);
  return isWhole;
}

// A crash came before the file that it replaced was deleted.
void VHFSVolume::HideReplaced(uint32_t number, Folder& folder, uint32_t child) {
  Record record = Look(child), old = Look(record.replaced);
  std::string key = KeyOf(record.name);
  // The number stays in the record after the replaced file has been deleted. It therefore counts
  // only if a plain file with that number is still in this folder under the same name.
  bool isLeft =
      record.replaced != child && old.type && !old.IsFolder() && old.folder == number && KeyOf(old.name) == key;
  if (!isLeft) return;
  folder.replaced.push_back(record.replaced);
  RemoveName(folder, old.name, record.replaced);
  Remove(folder.list, record.replaced);
  // RemoveName may have passed the name on to another double, so it is given to the successor
  // explicitly.
  folder.names[key] = child;
}

// Of files with equal names only one could be reached.
void VHFSVolume::RenameDoubles(uint32_t number, Folder& folder) {
  // Goes through a copy, because RemoveName and AddName change the tree, and the copy keeps each
  // child alive meanwhile.
  for (const auto& child : Children(folder.children)) {
    if (folder.names[KeyOf(child->name)] == child->number) continue;
    std::string suffix = " " + std::to_string(child->number);
    // A second "Notes" with number 31 becomes "Notes 31". If that would exceed 223 bytes, it is
    // "File 31". If the new name is taken too, the file keeps its old one.
    std::string name = (child->name.size() + suffix.size() > kLongestName ? "File" : child->name) + suffix;
    if (folder.names.contains(KeyOf(name))) continue;
    RemoveName(folder, child->name, child->number);
    AddName(folder, name, child->number, child->isFolder);
    // From here on Look answers the new name, and Mend can write it into the record.
    places_[child->number] = {number, child->isFolder, name};
  }
}

// Whether it is a folder, whatever type its record has: then one that it lists names it.
bool VHFSVolume::ListsItsOwn(uint32_t number, const Record& record) {
  // Limits the work to eight lookups per file. One match is enough, since the listed file's own
  // record has to name this number in return.
  constexpr uint32_t kEnough = 8;
  if (!record.listed || !HasRoomForListed(record)) return false;
  auto file = volume_->OpenFile(number);
  std::vector<uint32_t> listed;
  if (file) listed = ReadList(*file, std::min(record.listed, kEnough));
  return std::any_of(listed.begin(), listed.end(), [&](uint32_t each) { return Look(each).folder == number; });
}

// Finds a place for every file. It is in the folder that its record names, unless only another one lists it: so it was
// before the record was damaged. If nobody lists it and that folder doesn't exist, it is in one that is called "Folder
// 17" after the number that it names, if there can have been one. What is left, and such folders, are `where` damage
// has shown: whoever goes through all folders hasn't passed that one yet.
void VHFSVolume::Search(uint32_t where) {
  // Set before anything is found, so that Open doesn't search again even if there are no records.
  hasSearched_ = mustMend_ = true;
  std::map<uint32_t, uint32_t> folderOf;  // of each file
  std::set<uint32_t> folders{kRoot};
  for (uint32_t number : volume_->FindAllFiles()) {
    Record record = Look(number);
    if (!record.type) continue;
    folderOf[number] = record.folder;
    if (!record.IsFolder() && !ListsItsOwn(number, record)) continue;
    folders.insert(number);
    // The type in the record is wrong, so a place overrides it and Look reports a folder.
    if (!record.IsFolder()) places_[number] = {record.folder, true};
  }
  if (folderOf.empty()) return;
  if (!Look(kRoot).IsFolder()) places_[kRoot] = {0, true};
  folderOf.erase(kRoot);

  std::unordered_map<uint32_t, uint32_t> listedIn = ReadAllLists(folders, folderOf);
  // Keeps both maps in step: folderOf serves the rest of this search, places_ serves Look and
  // Mend. A folder must be in `folders` before it is put, or its place won't say that it is one.
  auto put = [&](uint32_t number, uint32_t folder) {
    folderOf[number] = folder;
    places_[number] = {folder, folders.contains(number)};
  };
  auto placeByList = [&](uint32_t number) {
    auto found = listedIn.find(number);
    return found == listedIn.end() ? where : found->second;
  };
  for (auto& [number, named] : folderOf) {
    uint32_t folder = named;
    if (listedIn.contains(number)) {
      // ReadAllLists prefers the folder that the record names, so a different answer means that
      // this folder doesn't list the file but another does.
      if (placeByList(number) != folder) put(number, placeByList(number));
    } else if (!folders.contains(folder)) {
      // If file 40 names folder 17, which has no record, and the next number is 50, then 17 can
      // have existed: it is added as a folder and 40 stays in it. If 17 is a plain file, or 50 or
      // more was named, 40 itself goes to `where`.
      bool canHaveBeen = folder > kRoot && folder - 1 < volume_->nextNumber() - 1 && !folderOf.contains(folder);
      if (canHaveBeen) folders.insert(folder);
      put(canHaveBeen ? folder : number, canHaveBeen ? placeByList(folder) : where);
    }
  }

  // Folders that are in each other can't be reached.
  std::unordered_set<uint32_t> reached{kRoot};
  // Walks up from each folder until it meets one known to be reached, or one already on this way.
  // With 5 in 8 and 8 in 5, the walk from 5 comes back to 5, which is moved to the root and brings
  // 8 along.
  for (uint32_t folder : folders) {
    std::unordered_set<uint32_t> way;
    uint32_t at = folder;
    while (!reached.contains(at) && way.insert(at).second) at = folderOf[at];
    if (!reached.contains(at)) put(at, kRoot);
    reached.merge(way);
  }
  for (auto [number, folder] : folderOf) members_[folder].push_back(number);

  for (auto& [number, folder] : folders_) {
    // A list that was still waiting to be written must go on waiting. `changed` needn't be saved,
    // since ReadChildren works it out again from the disk.
    bool isStored = folder.isStored;
    folder = {};
    ReadChildren(number, folder);
    folder.isStored = isStored;
  }
}
// Who lists each file. Of several it is the one that the file names.
std::unordered_map<uint32_t, uint32_t> VHFSVolume::ReadAllLists(const std::set<uint32_t>& folders,
                                                                const std::map<uint32_t, uint32_t>& folderOf) {
  std::unordered_map<uint32_t, uint32_t> listedIn;
  for (uint32_t folder : folders) {
    auto file = volume_->OpenFile(folder);
    Record record = file ? ReadRecord(*file) : Record();
    if (!record.type || !HasRoomForListed(record)) continue;
    for (uint32_t child : ReadList(*file, record.listed)) {
      auto named = folderOf.find(child);
      // The folder that the record names overwrites an earlier entry, while others only fill an
      // empty one. The order in which folders are read therefore can't displace it.
      if (named != folderOf.end() && named->second == folder)
        listedIn[child] = folder;
      else
        listedIn.emplace(child, folder);
    }
  }
  return listedIn;
}

// ---- Writing down what was found ----

void VHFSVolume::Mend() {
  mustMend_ = false;
  std::vector<uint32_t> all{kRoot};
  // Opens the folders before places are written, because RenameDoubles can add places on the way.
  // The index stays valid while the vector grows.
  for (size_t i = 0; i < all.size(); ++i) {
    Folder* folder = Open(all[i]);
    if (!folder) continue;
    for (const auto& child : folder->children)
      if (child->isFolder) all.push_back(child->number);
  }
  // A place that can't be written stays, so Look goes on using it, and the cache is then kept as
  // well.
  for (auto at = places_.begin(); at != places_.end();) at = StoreFound(at->first) ? places_.erase(at) : std::next(at);
  volume_->Flush();  // before the lists, which tell some of the places
  for (uint32_t number : all) OpenToChange(number);
  StoreFolders();
  if (places_.empty()) Forget();
}
bool VHFSVolume::StoreFound(uint32_t number) {
  Record record = Look(number);
  auto file = volume_->OpenFile(number);
  // Reads the record itself, since Look would show the place laid over it. Without a record this
  // is a folder that Search supplied, and it is made under its old number.
  if (file && ReadRecord(*file).type) return StorePlace(number, record);
  std::string contents = ContentsOf(NewRecord(record.folder, record.name, "fold"_type));
  if (!file)
    file = volume_->CreateFile(contents, number);
  else if (!file->Write(0, contents.data(), static_cast<uint32_t>(contents.size())))
    return false;
  // A cached folder that had no file gets the new one, so that StoreChildren can write its list.
  if (auto known = folders_.find(number); known != folders_.end()) known->second.file = file;
  return file != nullptr;
}

// Before folders are taken hold of.
void VHFSVolume::BeginChange(uint32_t folder, uint32_t other) {
  // Opening can itself uncover a contradiction and set mustMend_, so both folders are opened
  // before it is tested.
  Open(folder);
  Open(other);
  if (mustMend_ && canWrite()) Mend();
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
  // One look at the record confirms the cached answer, without reading the whole volume anew.
  if (record.type && record.folder == number && KeyOf(record.name) == key) return found;
  if (found) restsUntil_ = {};  // it has gone
  ReadAnewIfDue(number);
  return FindKnown(number, key);
}

const VHFSVolume::Children& VHFSVolume::ChildrenOf(uint32_t number) {
  static const auto& none = *new Children;
  isOutdated_ |= volume_->HasChanged();
  if (isOutdated_) ReadAnewIfDue(number);
  Folder* folder = Open(number);
  return folder ? folder->children : none;
}
void VHFSVolume::ReadAnewIfDue(uint32_t number) {
  if (Clock::Now() < restsUntil_) return;
  Clock::Span start = Clock::Now();
  Forget();
  isOutdated_ = false;
  volume_->ReadAnew();
  Open(number);
  // This is the end plus the time taken: begun at 100 and finished at 130, it rests until 160.
  restsUntil_ = 2 * Clock::Now() - start;  // at most half of the time goes into this
}
// Pointers from Open and references from ChildrenOf end here.
void VHFSVolume::Forget() {
  folders_.clear();
  members_.clear();
  places_.clear();
  hasSearched_ = mustMend_ = false;
}

void VHFSVolume::AddName(Folder& folder, const std::string& name, uint32_t number, bool isFolder) {
  if (!folder.names.emplace(KeyOf(name), number).second) folder.hasDoubles = true;
  folder.children.insert(std::make_shared<Child>(name, number, isFolder));
}
void VHFSVolume::RemoveName(Folder& folder, const std::string& name, uint32_t number) {
  // The tree compares key and number only, so a fresh Child with both finds the old one.
  folder.children.erase(std::make_shared<Child>(name, number));
  auto found = folder.names.find(KeyOf(name));
  if (found == folder.names.end() || found->second != number) return;
  folder.names.erase(found);
  if (!folder.hasDoubles) return;
  // The freed name may belong to another child as well. Names still present aren't changed by
  // emplace.
  for (const auto& child : folder.children) folder.names.emplace(KeyOf(child->name), child->number);
}

// ---- Lists of children ----
// Whom a folder has lost may stay in its stored list until another comes, or the volume is closed: to delete a file
// needn't wait for the disk. Since the last one takes the place of one that goes, each that stays is still where it was
// or behind the new end, and whatever a crash leaves of a list that is stored, they are all there.

bool VHFSVolume::StoreChildren(Folder& folder) {
  if (folder.isStored) return true;
  if (!folder.file) return false;
  auto count = static_cast<uint32_t>(folder.list.size());
  std::vector<uint32_t>& changed = folder.changed;
  // Sorted, without repeats, and without slots behind the end: {4, 1, 1} with four children
  // becomes {1}.
  std::sort(changed.begin(), changed.end());
  changed.erase(std::unique(changed.begin(), changed.end()), changed.end());
  changed.erase(std::lower_bound(changed.begin(), changed.end(), count), changed.end());
  for (size_t i = 0; i < changed.size();) {  // neighbours together
    // Slots {2, 3, 7} make two writes: eight bytes at 260 + 8 = 268 for the first two, then four
    // at 288.
    uint32_t first = changed[i];
    std::string run;
    for (; i < changed.size() && changed[i] == first + run.size() / 4; ++i) {
      run.resize(run.size() + 4);
      StoreBig<uint32_t>(&run[run.size() - 4], folder.list[changed[i]]);
    }
    if (!folder.file->Write(kListPlace + uint64_t{first} * 4, run.data(), static_cast<uint32_t>(run.size())))
      return false;
  }
  char length[8];
  StoreBig<double>(length, 4 * (count + 1.0));
  // The length is raised if needed but not lowered, so that old numbers behind the list stay
  // within it for ReadBehindList.
  bool hasRoom = ReadRecord(*folder.file).length >= 4 * (count + 1.0);
  if (!hasRoom && !folder.file->Write(0, length, sizeof length)) return false;
  // The count goes last, after a flush, so that it doesn't tell of numbers or a length that a
  // crash could still lose. `changed` is cleared after that, so a failed attempt can be repeated.
  if (!volume_->Flush() || !folder.file->WriteLong(kCountPlace, count)) return false;
  changed.clear();
  return folder.isStored = true;
}

bool VHFSVolume::Link(Folder& folder, uint32_t child) {
  auto count = static_cast<uint32_t>(folder.list.size());
  char length[8];
  // Makes room for the count, the old children and the new one. With three children the fourth
  // number goes to 260 + 12 = 272, the length becomes 20, and then the count becomes 4.
  StoreBig<double>(length, 4.0 * (count + 2.0));
  if (!folder.file || !StoreChildren(folder) || !folder.file->WriteLong(kListPlace + uint64_t{count} * 4, child) ||
      !folder.file->Write(0, length, sizeof length) || !folder.file->WriteLong(kCountPlace, count + 1))
    return false;
  folder.list.push_back(child);
  return true;
}
void VHFSVolume::Unlink(Folder& folder, uint32_t child) {
  folder.changed.push_back(static_cast<uint32_t>(Remove(folder.list, child)));
  folder.isStored = false;
}

// ---- Work ----

VHFSVolume::Folder* VHFSVolume::OpenToChange(uint32_t number) {
  Folder* folder = Open(number);
  // The exchange clears the flag, so this is done once for each reading of the folder.
  if (!folder || !canWrite() || !std::exchange(folder->hasLeftovers, false)) return folder;
  for (uint32_t old : std::exchange(folder->replaced, {})) volume_->DeleteFile(old);
  if (folder->file) folder->file->EndBeforeDamage();
  folder->isStored = false;
  return folder;
}

int32_t VHFSVolume::Create(uint32_t number, std::string_view name, OSType type) {
  BeginChange(number);
  Folder* folder = OpenToChange(number);
  if (!folder) return kFolderNotFound;
  if (!IsName(name) || !type) return kBadName;
  if (Find(number, name)) return kNameIsTaken;
  Record record = NewRecord(number, name, type);
  // The record names its folder before the folder lists it. If a crash comes between, a search can
  // still put the file in its place.
  auto file = volume_->CreateFile(ContentsOf(record));
  if (!file) return WriteFailed();
  uint32_t made = file->number();
  file.reset();
  if (!Link(*folder, made)) {
    volume_->DeleteFile(made);
    return WriteFailed();
  }
  if (!Look(made).type) {  // it was lost on its way to the disk, which only a flush tells
    volume_->Flush();
    return WriteFailed();
  }
  // Takes the name from the record, where it is already cut to its stored length.
  AddName(*folder, record.name, made, record.IsFolder());
  return kNoFileError;
}

int32_t VHFSVolume::WhyItStays(uint32_t number) {
  if (!Look(number).type) return kFileNotFound;
  if (!canWrite()) return kVolumeIsReadOnly;
  if (number == kRoot || !ChildrenOf(number).empty()) return kFileIsBusy;
  // The cached entry, which ChildrenOf has just filled, holds on to the folder's file and must go
  // before asking whether that is open.
  folders_.erase(number);
  return volume_->IsOpen(number) ? kFileIsBusy : kNoFileError;
}
int32_t VHFSVolume::Delete(uint32_t number) {
  BeginChange(number, Look(number).folder);
  if (int32_t error = WhyItStays(number)) return error;
  Record record = Look(number);
  Folder* folder = OpenToChange(record.folder);
  if (!folder || !volume_->DeleteFile(number)) return WriteFailed();
  // Otherwise Look would still find a place for the number and could answer a folder that no
  // longer exists.
  places_.erase(number);
  Unlink(*folder, number);
  RemoveName(*folder, record.name, number);
  return kNoFileError;
}

int32_t VHFSVolume::SetTypeAndDates(uint32_t number, const Record& record) {
  auto file = volume_->OpenFile(number);
  if (!file) return kFileNotFound;
  std::string bytes = BytesOf(record);
  // Writes bytes 8 to 11 and 16 to 31. Length, folder number and name are skipped, so an old copy
  // of the record can't move or rename the file.
  bool isWritten = file->Write(8, &bytes[8], 4) && file->Write(16, &bytes[16], 16);
  return isWritten ? kNoFileError : WriteFailed();
}

// Also true if both are the same. A missing record names folder 0, which ends the climb.
bool VHFSVolume::IsInside(uint32_t folder, uint32_t outer) {
  while (folder > kRoot && folder != outer) folder = Look(folder).folder;
  return folder == outer;
}

bool VHFSVolume::StorePlace(uint32_t number, const Record& record) {  // its folder and name, at once
  std::string bytes = BytesOf(record);
  auto file = volume_->OpenFile(number);
  // Leaves out the first eight bytes: the length stays as the disk has it.
  return file && file->Write(8, &bytes[8], kRecordSize - 8);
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
  // Renaming the root needs only its record, as no folder lists it.
  if (number == kRoot && !target) return StorePlace(number, moved) ? kNoFileError : WriteFailed();
  BeginChange(target, record.folder);
  if (IsInside(target, number)) return kBadName;
  Folder *to = OpenToChange(target), *from = OpenToChange(record.folder);
  if (!to || !from) return kFolderNotFound;
  uint32_t old = Find(target, name);
  // The name finds the file itself, as when "notes" becomes "Notes", so nothing is replaced.
  if (old == number) old = 0;
  if (old && (!replaces || Look(old).IsFolder())) return kNameIsTaken;
  if (old && volume_->IsOpen(old)) return kFileIsBusy;

  // Written together with the new name, this is what lets HideReplaced recognize the old file
  // after a crash.
  moved.replaced = old;
  bool isMoving = target != record.folder;
  if (isMoving && !(Link(*to, number) && volume_->Flush())) return WriteFailed();
  if (!StorePlace(number, moved) || !volume_->Flush()) return WriteFailed();
  places_.erase(number);
  if (isMoving) Unlink(*from, number);
  RemoveName(*from, record.name, number);
  int32_t error = old ? Delete(old) : int32_t{kNoFileError};
  // Looked up again instead of using `to`, because Delete can empty the cache. It comes after
  // Delete, which frees the name first. A folder that isn't cached will read the new name from the
  // record.
  if (auto known = folders_.find(target); known != folders_.end())
    AddName(known->second, moved.name, number, record.IsFolder());
  return error;
}

std::unique_ptr<VFile> VHFSVolume::OpenFile(uint32_t number) {
  auto file = volume_->OpenFile(number);
  Record record = file ? ReadRecord(*file) : Record();
  if (!record.type || record.IsFolder()) return nullptr;
  // Record and contents together must fit in an int32_t. A length that is negative, too large or
  // not a number opens as 0.
  bool isLength = record.length >= 0 && record.length <= INT32_MAX - kRecordSize;
  return std::make_unique<VFile>(*this, std::move(file), isLength ? static_cast<uint32_t>(record.length) : 0);
}
}  // namespace qz
