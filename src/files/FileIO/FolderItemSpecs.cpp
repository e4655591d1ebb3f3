/*
 * Exports the functions with which plug-ins exchange folder items for specifications, references
 * and paths. Items are checked by ImpOfAny or RealFile before use, and specifications become paths
 * through PathOf, so one whose folder number is unknown fails there. Failure shows as null, false
 * or an error code, depending on the function's result type.
 */
#include "qzruntime/files/FileIO/FolderItemSpecs.h"

#include <sys/stat.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <utility>

#include "files/FileIO/CreatedFile.h"
#include "files/FileIO/FSSpecs.h"
#include "files/FolderItem.h"
#include "files/FolderItemImp/colonpaths.h"
#include "platform/ByteOrder.h"
#include "platform/files.h"
#include "platform/process.h"
#include "platform/saving.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"

namespace qz {
namespace {
// Plug-ins pass any object, and open by themselves what they learn of. Null: it is no FolderItem.
FolderItemImp* ImpOfAny(RuntimeObject* object) {
  return ObjectIsa(object, FolderItemClass()) ? ImpOf(object, LookAt::kTree) : nullptr;
}
FolderItemImp* RealFile(RuntimeObject* item) {  // null inside a virtual volume
  FolderItemImp* imp = ImpOfAny(item);
  return imp && !imp->IsVirtual() ? imp : nullptr;
}

// An FSRef holds the item's FSSpec.
static_assert(sizeof(FSSpec) <= sizeof(FSRef));
// The whole reference is cleared first, so the bytes behind the specification are 0 and not
// leftovers.
void Store(const FSSpec& specification, FSRef* reference) {
  *reference = {};
  memcpy(reference->hidden, &specification, sizeof specification);
}
FSSpec Load(const FSRef& reference) {
  FSSpec specification;
  // Copied rather than cast, because the bytes needn't be aligned for an FSSpec.
  memcpy(&specification, reference.hidden, sizeof specification);
  return specification;
}

void Store(const string& text, HFSUniStr255* name) {
  string units = text.GetUTF16String();
  // Two bytes make one unit, and what doesn't fit into the array is cut off without an error.
  name->length = static_cast<uint16_t>(std::min<size_t>(units.Length() / 2, std::size(name->unicode)));
  // The text's units are big-endian and are stored in the machine's own order: the bytes 00 41
  // become 0x0041.
  for (size_t i = 0; i < name->length; ++i) name->unicode[i] = LoadBig<uint16_t>(units.CString() + 2 * i);
}
}  // namespace

QZ_EXPORT void* FolderItemGetImp(RuntimeObject* item) { return ImpOfAny(item); }

QZ_EXPORT RuntimeObject* FolderItemFromFSSpec(const FSSpec* specification) {
  return specification ? NewFolderItem(FolderItemImp::NewFromSpecification(*specification)) : nullptr;
}
QZ_EXPORT uint8_t KOVAFSSpecFromFolderItem(FSSpec* specification, RuntimeObject* item) {
  FolderItemImp* file = RealFile(item);
  // On failure the caller's specification stays as it was.
  if (file) *specification = file->Specification();
  return file != nullptr;
}

QZ_EXPORT int16_t GetFSParent(const FSSpec* specification, FSSpec* parent) {
  if (!specification || !parent) return kWrongParameter;
  // Without its name the copy denotes the containing folder, which PathOf then returns. For
  // "/a/b/c" that is "/a/b", and the result holds the number of "/a" and the name "b". Working on
  // a copy also lets both arguments point to the same specification.
  FSSpec folder = *specification;
  folder.name[0] = 0;
  auto path = folder.parID == kAboveRoot ? std::nullopt : PathOf(folder);
  if (!path || !IsFolder(*path)) return kFileNotFound;
  *parent = SpecificationOf(*path);
  return kNoFileError;
}

QZ_EXPORT int16_t GetFullPath(const FSSpec* specification, stringStorage** path) {
  if (!path) return kWrongParameter;
  string text;
  int16_t status = kWrongParameter;
  if (specification) {
    const auto found = PathOf(*specification);
    struct stat item;
    // Because of lstat a symbolic link counts as existing even if its target is gone.
    status = found && lstat(found->c_str(), &item) == 0 ? kNoFileError : kFileNotFound;
    // Runs only after lstat has filled the structure. A folder's path ends in a colon, but that of
    // a link to a folder doesn't.
    if (!status) text = ColonPathOf(*found) + (S_ISDIR(item.st_mode) ? ":" : "");
  }
  // The string that *path held loses a reference, so the variable must be initialized before the
  // call. It is replaced after a failure too, then by an empty text.
  RemoveReference(std::exchange(*path, text.Detach()));
  return status;
}

QZ_EXPORT DataHandle* ReadFileIntoHandle(const FSSpec* specification, int32_t offset) {
  const auto path = specification ? PathOf(*specification) : std::nullopt;
  if (!path || offset < 0) return nullptr;
  SettleFiles(LookAt::kFile, *path);
  int32_t error = 0;
  const int16_t fork = OpenFork(*path, Access::kRead, Sharing::kShared, error);
  if (!fork) return nullptr;
  // Closes the fork on each of the returns below.
  struct Closer {
    int16_t fork;
    ~Closer() { CloseFork(fork); }
  } closer{fork};
  struct stat item;
  // The length is taken from st_size, which tells the amount of data just for regular files.
  if (fstat(DescriptorOf(fork), &item) != 0 || !S_ISREG(item.st_mode)) return nullptr;
  // An offset equal to the size gives a handle with no bytes; one beyond it gives a negative
  // length and null.
  const int64_t length = item.st_size - offset;
  if (length < 0 || length > INT32_MAX) return nullptr;
  const auto size = static_cast<size_t>(length);
  // The extra byte makes the request nonzero for an empty file, since malloc(0) may return null
  // and would look like a failure.
  auto* bytes = static_cast<char*>(malloc(size + 1));
  auto* data = static_cast<DataHandle*>(malloc(sizeof(DataHandle)));
  // Either pointer may be null here, which free accepts. On success both blocks pass to the
  // caller.
  if (!bytes || !data || ReadAt(DescriptorOf(fork), bytes, size, static_cast<uint64_t>(offset)) != 0)
    return free(bytes), free(data), nullptr;
  *data = {bytes, static_cast<int32_t>(length)};
  return data;
}

QZ_EXPORT uint8_t WriteHandleToFile(const FSSpec* specification, uint32_t creator, uint32_t type, int16_t,
                                    const DataHandle* data) {
  const auto path = specification && data ? PathOf(*specification) : std::nullopt;
  // Null bytes are accepted with length 0, which creates an empty file.
  if (!path || data->length < 0 || (data->length && !data->bytes)) return false;
  CreatedFile file;
  // Closing is part of the result: the write counts as done only when Close succeeds as well.
  return file.Create(*path, type, creator) && file.WriteData(data->bytes, static_cast<uint32_t>(data->length)) &&
         file.Close();
}

QZ_EXPORT FSSpec* GetAppFSSpec() {
  // Made on the first call and shared by all callers, so a change through the pointer is seen by
  // later ones.
  static FSSpec application = SpecificationOf(ExecutablePath());
  return &application;
}

QZ_EXPORT uint8_t KOVAFSRefFromFolderItem(RuntimeObject* item, FSRef* reference, HFSUniStr255* name) {
  FolderItemImp* file = RealFile(item);
  if (!file) return false;
  bool exists = file->Exists();
  // An item that exists is stored as its own reference. A missing one is described by its parent's
  // reference and its name, so without room for the name the call fails.
  FolderItemRef folder = exists || !name ? nullptr : file->GetParent();
  if (!exists && !folder) return false;
  if (reference) Store(exists ? file->Specification() : folder->Specification(), reference);
  if (name) Store(file->GetName(), name);
  return true;
}
// Takes a pair as KOVAFSRefFromFolderItem makes it for a missing item. For an existing item that
// function stores the item itself and not its parent, so its pair doesn't fit here.
QZ_EXPORT RuntimeObject* KOVAFolderItemFromParentFSRef(const FSRef* folder, const HFSUniStr255* name) {
  if (!folder || !name) return nullptr;
  FolderItemRef parent = FolderItemImp::NewFromSpecification(Load(*folder));
  string childName;
  childName.ConstructFromHFSUniStr255(name);
  return parent ? NewFolderItem(parent->GetChildByName(childName, 0)) : nullptr;
}

QZ_EXPORT RuntimeObject* FolderItemFromPath(const char* path) {
  return path ? NewFolderItem(Resolved(FolderItemImp::New(string(path, kUTF8)), kDeepAlias)) : nullptr;
}
QZ_EXPORT uint8_t KOVAPathFromFolderItem(char* path, RuntimeObject* item) {
  constexpr size_t kRoom = 1024;  // plug-ins pass no length
  FolderItemImp* imp = ImpOfAny(item);
  string absolute = imp ? imp->GetAbsolutePath() : string();
  // The terminating zero needs a byte too, so the longest path that fits has 1023 bytes.
  if (absolute.empty() || absolute.Length() >= kRoom) return false;
  memcpy(path, absolute.CString(), absolute.Length() + 1);
  return true;
}
QZ_EXPORT stringStorage* KOVApathFromFolderItem(RuntimeObject* item) {
  // Unlike KOVAPathFromFolderItem this returns a string, so no limit on the length applies.
  return ImpOfAny(item) ? fileAbsolutePathGetter(item, 0) : nullptr;
}

QZ_EXPORT RuntimeObject* KOVAGetProjectFolder() { return RuntimeGetFolderItem(nullptr, 0); }
}  // namespace qz
