/*
 * Presents files and folders inside a virtual volume as folder items. An item holds a reference to
 * the volume, the number of its folder and its name; Number looks these up in the volume at each
 * use, so an item can stand for a file that doesn't exist yet. Reading goes through Look, while
 * changes are handed to the volume and their result to Note, which sets lastErrorCode and turns it
 * into true or false. Opened streams hold the volume too.
 */
#include "files/VirtualVolumes/FolderItemImpVirtual.h"

#include <algorithm>
#include <utility>

#include "files/FileIO/fileTypes.h"
#include "files/VirtualVolumes/VFile.h"
#include "files/VirtualVolumes/VirtualVolume.h"
#include "strings/TextEncodingUtil.h"

namespace qz {
namespace {
// The bytes stay as they are; only the encoding they are labelled with depends on them.
string NameFrom(const std::string& stored) {
  bool isASCII = std::all_of(stored.begin(), stored.end(), [](char c) { return static_cast<unsigned char>(c) < 0x80; });
  return string(stored, isASCII ? kASCII : kUTF8);
}

string Cut(const string& name) {  // to what a record has room for, without half a letter
  string text = ConvertEncoding(name, kUTF8);
  std::string_view bytes = text.Bytes();
  // Looks at the first byte that would be dropped. While that is a continuation byte, its letter
  // began earlier and the cut moves back. With a limit of 5, "abcdé" has 6 bytes: byte 5 is a
  // continuation, byte 4 begins the é, so 4 bytes remain.
  size_t end = VHFSVolume::kLongestName;
  if (bytes.size() <= end) return text;
  while (end && (bytes[end] & 0xC0) == 0x80) --end;
  return left(text, static_cast<int>(end));
}
}  // namespace

// The order of the members matters: Look needs volume_ and folder_, which is still 0 here and so
// leads to the root, before name_ can be set.
FolderItemImpVirtual::FolderItemImpVirtual(Object volume)
    : owner_(std::move(volume)), volume_(*VolumeOf(owner_.get())), name_(NameFrom(Look().name)) {}
FolderItemImpVirtual::FolderItemImpVirtual(const FolderItemImpVirtual& neighbour, uint32_t folder, string name)
    : owner_(neighbour.owner_), volume_(neighbour.volume_), folder_(folder), name_(std::move(name)) {}

uint32_t FolderItemImpVirtual::Number() const {
  return folder_ ? volume_.Find(folder_, name_.Bytes()) : VHFSVolume::kRoot;
}

// ---- What it is ----

bool FolderItemImpVirtual::SetName(const string& name) {
  // The item takes the shortened name, and only after the volume has accepted it; otherwise Number
  // would look for a name that isn't there.
  string stored = Cut(name);
  if (!Note(volume_.Move(Number(), folder_, stored.Bytes(), false))) return false;
  name_ = stored;
  return true;
}
string FolderItemImpVirtual::GetAbsolutePath() {
  std::string path(name_.Bytes());
  // Puts each parent's name in front until GetParent answers null, which it does for the root.
  for (FolderItemRef folder = GetParent(); folder; folder = folder->GetParent())
    path = std::string(folder->GetName().Bytes()) + "/" + path;
  return NameFrom(path);
}

string FolderItemImpVirtual::GetTypeString() {
  return Exists() ? FileTypeOf(name_, folder_ ? GetType() : "disk"_type) : string();
}
OSType FolderItemImpVirtual::GetType() {
  OSType type = Look().type;
  return type ? type : "????"_type;
}
// Reads the record, lets the caller change one field and writes it back. Folders are refused, and
// lastErrorCode stays as it was.
template <class Change>
bool FolderItemImpVirtual::ChangeRecord(Change change) {
  VHFSVolume::Record record = Look();
  if (record.IsFolder()) return false;
  change(record);
  return Note(volume_.SetTypeAndDates(Number(), record));
}
bool FolderItemImpVirtual::SetType(OSType type) {
  // The type "fold" is what makes a folder, so a file must not get it. Zero is refused as well.
  return type && type != "fold"_type && ChangeRecord([&](auto& record) { record.type = type; });
}
bool FolderItemImpVirtual::SetCreationDate(double date) {
  return ChangeRecord([&](auto& record) { record.creationDate = date; });
}
bool FolderItemImpVirtual::SetModificationDate(double date) {
  return ChangeRecord([&](auto& record) { record.modificationDate = date; });
}

// An item that doesn't exist yet counts as writeable if its folder is there to create it in.
bool FolderItemImpVirtual::IsWriteable() {
  return volume_.canWrite() && (Exists() || volume_.Look(folder_).IsFolder());
}
uint64_t FolderItemImpVirtual::GetLength() {
  // The length is a double; one that is negative, too large or not a number is answered as 0.
  double length = Look().length;
  return length >= 0 && length <= INT32_MAX ? static_cast<uint64_t>(length) : 0;
}
FSSpec FolderItemImpVirtual::Specification() const {
  FSSpec found{};
  if (Number()) found.parID = static_cast<int32_t>(folder_ ? folder_ : VHFSVolume::kRoot);
  return found;
}

// ---- Where it is ----

FolderItemRef FolderItemImpVirtual::GetParent() {
  VHFSVolume::Record folder = volume_.Look(folder_);
  if (!folder.type) return nullptr;
  // A parent that is the root gets folder 0, since that is how Number recognizes the root.
  return FolderItemRef(
      new FolderItemImpVirtual(*this, folder_ == VHFSVolume::kRoot ? 0 : folder.folder, NameFrom(folder.name)));
}
int32_t FolderItemImpVirtual::GetChildCount() { return static_cast<int32_t>(volume_.ChildrenOf(Number()).size()); }
FolderItemRef FolderItemImpVirtual::GetChildByIndex(int32_t index, int32_t) {
  uint32_t number = Number();
  const VHFSVolume::Children& children = volume_.ChildrenOf(number);
  if (index < 0 || static_cast<size_t>(index) >= children.size()) return nullptr;
  return FolderItemRef(
      new FolderItemImpVirtual(*this, number, NameFrom((*children.find_by_order(static_cast<size_t>(index)))->name)));
}
FolderItemRef FolderItemImpVirtual::GetChildByName(const string& name, int32_t) {
  if (!Note(IsDirectory() ? kNoFileError : kFileNotFound)) return nullptr;
  // The child needn't exist. Its name is shortened as SetName does it, so that a long name finds
  // the file stored under it.
  return FolderItemRef(new FolderItemImpVirtual(*this, Number(), Cut(name)));
}

// ---- Work ----

std::unique_ptr<RandomAccessMechanism> FolderItemImpVirtual::Stream(uint32_t number) {
  std::unique_ptr<VFile> stream = volume_.OpenFile(number);
  // The stream shares the ownership, so the volume stays open when the item is gone before it.
  if (stream) stream->KeepOpen(owner_);
  return stream;
}
std::unique_ptr<RandomAccessMechanism> FolderItemImpVirtual::OpenFile(bool forRead, bool forWrite) {
  // Asking for neither reading nor writing counts as writing.
  bool isReadOnly = (forWrite || !forRead) && !volume_.canWrite();
  uint32_t number = Number();
  if (!Note(!number ? kFileNotFound : isReadOnly ? kVolumeIsReadOnly : kNoFileError)) return nullptr;
  auto stream = Stream(number);
  if (!Note(stream ? kNoFileError : kIsAFolder)) return nullptr;
  stream->SetDoublesFollowByteOrder();
  return stream;
}
std::unique_ptr<RandomAccessMechanism> FolderItemImpVirtual::CreateFile(const string&) {
  if (!Note(volume_.Create(folder_, name_.Bytes(), "????"_type))) return nullptr;
  auto stream = Stream(Number());
  if (stream) stream->SetLength(0);  // a change, so that the file is there for good when it is closed
  return stream;
}
bool FolderItemImpVirtual::CreateFolder() { return Note(volume_.Create(folder_, name_.Bytes(), "fold"_type)); }
bool FolderItemImpVirtual::DeleteFile() { return Note(volume_.Delete(Number())); }

bool FolderItemImpVirtual::MoveFileTo(FolderItemImp& destination) {
  if (&destination == this) return true;
  auto* to = dynamic_cast<FolderItemImpVirtual*>(&destination);
  uint32_t number = Number();
  if (!to || to->volume() != volume())  // a copy that couldn't replace this one mustn't be left behind
    return Note(IsDirectory() ? kNoFileError : volume_.WhyItStays(number)) && FolderItemImp::MoveFileTo(destination);
  uint32_t there = to->Number();
  // A destination that is a folder receives the item under its old name; otherwise the item takes
  // the destination's folder and name. A folder that is given itself as destination, by another
  // item object, isn't moved into itself.
  bool isInto = there != number && to->IsDirectory();
  uint32_t folder = isInto ? there : to->folder_;
  // This is a folder item's error code already, so it is set directly and not translated by Note.
  if (!volume_.Look(folder).IsFolder()) return !(lastErrorCode = kDestDoesNotExistError);
  return Note(volume_.Move(number, folder, (isInto ? name_ : to->name_).Bytes(), true));
}
}  // namespace qz
