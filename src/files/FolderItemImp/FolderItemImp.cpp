/*
 * Holds the parts of a file system item that don't depend on where it lies. The factories turn
 * each notation, be it a colon path, shell path, URL or volume index, into a system path and make
 * a NativeItem of it, or return null where the path leads nowhere. The other methods are defaults
 * built on the virtual ones, so they work between the system's own files and those in a virtual
 * volume. Operations that fail mostly return false or null and leave the reason in lastErrorCode.
 */
#include "files/FolderItemImp/FolderItemImp.h"

#include <strings.h>

#include <algorithm>
#include <vector>

#include "files/FileIO/FSSpecs.h"
#include "files/FolderItemImp/NativeItem.h"
#include "files/FolderItemImp/colonpaths.h"
#include "platform/files.h"
#include "platform/process.h"
#include "qzruntime/application/RuntimeMain.h"
#include "runtime/ObjectModel/RuntimeExceptionFoundation.h"
#include "strings/TextEncodingUtil.h"
#include "strings/escapes.h"

namespace qz {
// Several causes share one answer, so the result can't be mapped back: a full disk, too, comes out
// as kNotEnoughMemoryError.
int32_t FolderItemErrorFrom(int32_t fileError) {
  switch (fileError) {
    case kFolderNotFound:
    case kNameIsTaken:
    case kBadName:
      return kInvalidNameError;
    case kFileIsBusy:
      return kFileInUseError;
    case kFileIsLocked:
    case kVolumeIsReadOnly:
    case kIsAFolder:
      return kAccessDeniedError;
    case kFileNotFound:
      return kFileNotFoundError;
    case kIOError:
    case kDiskFull:
    case kNoMemory:
      return kNotEnoughMemoryError;
  }
  // Codes without a case pass through unchanged.
  return fileError;
}

// ---- Making items ----

namespace {
FolderItemRef NewItem(std::optional<std::string> path) {
  return path ? std::make_unique<NativeItem>(std::move(*path)) : nullptr;
}

std::string ApplicationFolder() {
  FSSpec folder = applSpec;
  // With its length byte at 0 the name is empty, and the specification means the folder itself. If
  // that gives no path, the executable's folder serves.
  folder.name[0] = 0;
  return PathOf(folder).value_or(FolderOf(ExecutablePath()));
}
}  // namespace

FolderItemRef FolderItemImp::New(const string& path) { return NewItem(FindColonPath(path, ApplicationFolder())); }
FolderItemRef FolderItemImp::NewFromSystemPath(std::string_view path) { return NewItem(FindSystemPath(path)); }
FolderItemRef FolderItemImp::NewFromSpecification(const FSSpec& specification) {
  return NewItem(PathOf(specification));
}

FolderItemRef FolderItemImp::NewFromShellPath(const string& path) {
  std::string plain;
  string text = ConvertEncoding(path, kUTF8);
  for (std::string_view rest = text.Bytes(); !rest.empty(); rest.remove_prefix(1)) {
    auto isOctal = [&](size_t at) { return at < rest.size() && rest[at] >= '0' && rest[at] <= '7'; };
    // Needs three octal digits: "\303\251" gives the bytes C3 A9, one "é". The loop itself removes
    // the fourth character.
    if (rest[0] == '\\' && isOctal(1) && isOctal(2) && isOctal(3)) {  // a byte, as programs have stored it
      plain += static_cast<char>((rest[1] - '0') << 6 | (rest[2] - '0') << 3 | (rest[3] - '0'));
      rest.remove_prefix(3);
    } else {
      // Otherwise the backslash goes and the next character counts as it is, a second backslash
      // included. One at the very end stays.
      if (rest[0] == '\\' && rest.size() > 1) rest.remove_prefix(1);
      plain += rest[0];
    }
  }
  return NewFromSystemPath(plain);
}

FolderItemRef FolderItemImp::NewFromURL(const string& url) {
  constexpr std::string_view kScheme = "file://";
  string text = ConvertEncoding(url, kUTF8);
  if (strncasecmp(text.CString(), kScheme.data(), kScheme.size()) != 0) return nullptr;
  // Checked before decoding, after which the escaped slash would pass for a separator.
  if (strcasestr(text.CString(), "%2F")) return nullptr;  // no name has a "/"
  return NewFromSystemPath(DecodeURLComponent(mid(text, kScheme.size()), kUTF8).Bytes());
}

FolderItemRef FolderItemImp::Volume(int32_t index) {
  // The list is fetched on each call, so an index holds only as long as no volume comes or goes.
  std::vector<MountedVolume> volumes = MountedVolumes();
  bool isThere = index >= 0 && static_cast<size_t>(index) < volumes.size();
  return isThere ? NewItem(volumes[static_cast<size_t>(index)].path) : nullptr;
}
int32_t FolderItemImp::CountVolumes() { return static_cast<int32_t>(MountedVolumes().size()); }

// Takes the item over in either case; a null item gives null.
FolderItemRef Resolved(FolderItemRef item, int32_t maxDepth) {
  FolderItemRef target = item ? item->ResolveAlias(maxDepth) : nullptr;
  return target ? std::move(target) : std::move(item);
}

string ReadWhole(FolderItemImp& item) {
  const std::unique_ptr<RandomAccessMechanism> file = item.OpenFile(true, false);
  const uint64_t length = file ? file->GetLength() : 0;  // 0: a pipe, too
  string bytes;
  char* to = nullptr;
  // An allocation that fails leaves the pointer null, which ends in an empty text rather than an
  // exception.
  if (length && length <= kLongestText) CatchException([&] { to = bytes.AllocateBuffer(static_cast<size_t>(length)); });
  int32_t got = 0;
  const bool isRead = to && file->ReadData(to, static_cast<uint32_t>(length), &got);
  // A file that became shorter since its length was asked gives nothing, not a part.
  return isRead && static_cast<uint64_t>(got) == length ? bytes : string();
}

// ---- What every item can do ----

string FolderItemImp::GetURL() {
  string url;
  // Builds the path from its end: for "b" in folder "a" it is "b", then "a/b". Each name is
  // encoded by itself, so the slashes added here stay separators.
  auto prepend = [&](FolderItemImp& item, bool isFolder) {
    string name = item.GetName();  // "/" is the top of a virtual volume
    if (name.Bytes() != "/") url = EncodeURLComponent(ConvertEncoding(name, kUTF8)) + (isFolder ? "/" : "") + url;
  };
  prepend(*this, IsDirectory());
  for (FolderItemRef folder = GetParent(); folder; folder = folder->GetParent()) prepend(*folder, true);
  return string("file:///" + std::string(url.Bytes()), kUTF8);
}

namespace {
FolderItemRef FreeName(FolderItemImp& folder) {
  string name = "$$TestFile$$";
  FolderItemRef child = folder.GetChildByName(name, 0);
  // Tries the plain name, then the same with 0, 1 and so on. Null where the folder can't give a
  // child.
  for (int number = 0; child && child->Exists(); ++number)
    child = folder.GetChildByName(name + std::to_string(number).c_str(), 0);
  return child;
}
}  // namespace
bool FolderItemImp::IsWriteable() {
  bool isFolder = IsDirectory();
  // An existing file is only opened, never changed. For a folder, or a name that is still free, a
  // file is created on trial instead.
  if (!isFolder && Exists()) return OpenFile(true, true) != nullptr;
  FolderItemRef folder = isFolder ? Clone() : GetParent();
  FolderItemRef probe = folder ? FreeName(*folder) : nullptr;
  if (!probe) return false;
  // Making and deleting the trial file would change the folder's date, so it is noted first and
  // put back even if nothing was made.
  double date = folder->GetModificationDate();
  // The open file is closed at the end of this statement, before it is deleted.
  bool isMade = probe->CreateFile("????") != nullptr;
  if (isMade) probe->DeleteFile();
  folder->SetModificationDate(date);
  return isMade;
}

std::unique_ptr<RandomAccessMechanism> FolderItemImp::AppendToFile(const string& typeName) {
  auto file = Exists() ? OpenFile(true, true) : CreateFile(typeName);
  if (file) file->SeekFromStart(file->GetLength());
  return file;
}

bool FolderItemImp::DeleteFolder() {
  if (!IsDirectory()) return false;
  std::vector<FolderItemRef> children;  // all of them first: each that goes changes the others' indexes
  // Depth 0 asks for links themselves and not their targets, so the deletion doesn't follow them
  // out of this folder.
  for (int32_t i = 0, count = GetChildCount(); i < count; ++i)
    if (FolderItemRef child = GetChildByIndex(i, 0)) children.push_back(std::move(child));
  int32_t firstError = 0;
  for (FolderItemRef& child : children) {
    bool isDeleted = child->IsDirectory() ? child->DeleteFolder() : child->DeleteFile();
    if (!isDeleted && !firstError) firstError = child->lastErrorCode;
  }
  bool isDeleted = DeleteFile();
  // The first child's error tells more than the folder's own, which may only say that it wasn't
  // empty.
  if (firstError) lastErrorCode = firstError;
  return isDeleted;
}

namespace {
bool CopyContents(RandomAccessMechanism& from, RandomAccessMechanism& to) {
  constexpr uint64_t kSize = 65536;
  auto buffer = std::make_unique_for_overwrite<char[]>(kSize);
  // The length is taken once, so what is added during the copy is left out. 150,000 bytes go in
  // pieces of 65,536, 65,536 and 18,928.
  for (uint64_t left = from.GetLength(); left > 0;) {
    int32_t got = 0;
    // A read that succeeds with no bytes must count as a failure, or the loop would never end.
    if (!from.ReadData(buffer.get(), static_cast<uint32_t>(std::min(left, kSize)), &got) || got <= 0) return false;
    if (!to.WriteData(buffer.get(), static_cast<uint32_t>(got))) return false;
    left -= static_cast<uint64_t>(got);
  }
  // Closing can still fail, and then the copy isn't complete.
  return to.Close();
}
std::string HeaderOfDatabase(RandomAccessMechanism& file) {  // empty: of another file, or in a volume
  const int32_t fork = file.GetFileHandle(RandomAccessMechanism::kMacFileRefNum);
  return findDatabaseState(DescriptorOf(static_cast<int16_t>(fork))).header;
}
}  // namespace
bool FolderItemImp::CopyFileTo(FolderItemImp& destination) {
  if (&destination == this) return true;
  string name = GetName();
  if (destination.IsDirectory() && !destination.IsVirtual() && name.Bytes().find(':') != std::string_view::npos)
    return !(lastErrorCode = kInvalidNameError);  // there it would be a path
  // Without a child the destination itself is the new file's name. Either way, a target that
  // exists is refused and not overwritten.
  FolderItemRef child = destination.IsDirectory() ? destination.GetChildByName(name, kDeepAlias) : nullptr;
  FolderItemImp& target = child ? *child : destination;
  if (target.Exists()) return !(lastErrorCode = kInvalidNameError);
  auto from = OpenFile(true, false);
  auto to = from ? target.CreateFile("") : nullptr;
  if (!to) {
    // The error lies in the target, which may be a temporary child, so it is carried over to the
    // item that the caller asked.
    if (from) lastErrorCode = target.lastErrorCode;
    return false;
  }
  // Read before and after the copy: a database written to in between could give a mix of old and
  // new pages, so the copy is then dropped as kFileInUseError.
  const std::string header = HeaderOfDatabase(*from);
  const bool isCopied = CopyContents(*from, *to), hasChanged = HeaderOfDatabase(*from) != header;
  if (!isCopied || hasChanged) {
    const int32_t error = from->lastError() ? from->lastError() : to->lastError();
    lastErrorCode = isCopied ? int32_t{kFileInUseError} : FolderItemErrorFrom(error);
    // Closes the incomplete copy before deleting it.
    to.reset();
    target.DeleteFile();
    return false;
  }
  target.SetType(GetType());
  target.SetCreator(GetCreator());
  return true;
}
bool FolderItemImp::MoveFileTo(FolderItemImp& destination) {
  // The source goes only after a complete copy. If its deletion fails, the copy stays and the
  // result is false.
  return &destination == this || (CopyFileTo(destination) && DeleteFile());
}
}  // namespace qz
