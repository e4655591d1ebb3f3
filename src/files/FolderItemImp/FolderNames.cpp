#include "files/FolderItemImp/FolderNames.h"

#include <dirent.h>
#include <linux/magic.h>
#include <pthread.h>
#include <sys/inotify.h>
#include <sys/stat.h>
#include <sys/vfs.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstring>
#include <ctime>
#include <utility>

#include "files/FileIO/ResourceForks.h"
#include "files/FolderItemImp/colonpaths.h"
#include "platform/files.h"
#include "platform/nameorder.h"
#include "platform/saving.h"

namespace qz {
namespace {
int watcher = -1;  // one for the process: a user can't have many
constexpr uint32_t kChanges = IN_CREATE | IN_DELETE | IN_MOVE | IN_CLOSE_WRITE;
constexpr size_t kMostFolders = 256;  // the system lets all programs of a user together watch some thousands

// In a child process, whose parent would miss what it reads. Another library's thread may have forked while this one
// was at work here, so nothing else is touched.
void CloseWatcher() {
  if (watcher >= 0) close(std::exchange(watcher, -1));
}

int64_t Nanoseconds(const timespec& time) { return time.tv_sec * int64_t{1'000'000'000} + time.tv_nsec; }
int64_t TimeOf(clockid_t clock) {
  timespec now;
  clock_gettime(clock, &now);
  return Nanoseconds(now);
}

// Of these the system sees every change; network disks are changed elsewhere, too.
bool IsLocal(int folder) {
  static constexpr uint32_t kKinds[] = {EXT4_SUPER_MAGIC, XFS_SUPER_MAGIC,       BTRFS_SUPER_MAGIC, F2FS_SUPER_MAGIC,
                                        TMPFS_MAGIC,      OVERLAYFS_SUPER_MAGIC, MSDOS_SUPER_MAGIC, EXFAT_SUPER_MAGIC};
  struct statfs disk;
  return fstatfs(folder, &disk) == 0 && std::ranges::count(kKinds, static_cast<uint32_t>(disk.f_type));
}

// Names of one folder often begin alike. The eight bytes behind that, as a number, tell most of them apart.
void Sort(std::vector<char*>& names) {
  size_t same = names.empty() ? 0 : strlen(names[0] + 1);
  for (const char* name : names) {
    size_t length = 0;
    while (length < same && name[length + 1] == names[0][length + 1]) ++length;
    same = length;
  }
  std::vector<std::pair<uint64_t, char*>> keyed;
  keyed.reserve(names.size());
  for (char* name : names) {
    uint64_t key = 0;
    const char* next = name + 1 + same;
    for (int i = 0; i < 8; ++i) key = key << 8 | static_cast<unsigned char>(*next ? *next++ : 0);
    keyed.emplace_back(key, name);
  }
  std::sort(keyed.begin(), keyed.end(), [](auto& a, auto& b) {
    return a.first != b.first ? a.first < b.first : strcmp(a.second + 1, b.second + 1) < 0;
  });
  for (size_t i = 0; i < names.size(); ++i) names[i] = keyed[i].second;
}
}  // namespace

FolderNames::Moment FolderNames::Moment::Now() { return {currentFileGeneration, TimeOf(CLOCK_MONOTONIC_COARSE)}; }

std::unordered_map<std::string, std::unique_ptr<FolderNames>>& FolderNames::All() {
  static auto& all = *new std::unordered_map<std::string, std::unique_ptr<FolderNames>>;
  return all;
}
std::unordered_multimap<int, FolderNames*>& FolderNames::Watched() {
  static auto& watched = *new std::unordered_multimap<int, FolderNames*>;
  return watched;
}

FolderNames::~FolderNames() { Unwatch(); }

const FolderNames* FolderNames::Of(const std::string& path, Age age, int& error) {
  error = 0;
  Moment now = Moment::Now();
  auto known = All().find(path);
  if (age == kRecent && known != All().end() && known->second->seen_ == now) return known->second.get();

  struct stat folder;
  if (lstat(path.c_str(), &folder) != 0) error = errno;
  if (error || !S_ISDIR(folder.st_mode)) return nullptr;
  ReadChanges();
  if (known == All().end()) {
    if (All().size() == kMostFolders) All().clear();
    known = All().try_emplace(path).first;
    known->second.reset(new FolderNames(known->first));
  }
  FolderNames& names = *known->second;
  if (!names.IsCurrent(folder)) error = names.Read();
  if (error) return All().erase(known), nullptr;
  names.seen_ = now;
  names.unseen_ = 0;
  names.MarkUsed();
  return &names;
}

const FolderNames* FolderNames::Around(const std::string& path) {
  auto known = All().find(FolderOf(path));
  if (known == All().end() || known->second->isStale_ || !known->second->SeesAllChanges()) return nullptr;
  int error = 0;
  return Of(known->first, kRecent, error);
}
bool FolderNames::MayHold(const std::string& path) {
  const FolderNames* around = Around(path);
  return !around || around->Has(NameOf(path));
}

void FolderNames::Forget(const std::string& path) {
  All().erase(path);
  auto around = All().find(FolderOf(path));
  if (around != All().end()) around->second->Remove(NameOf(path));
}
void FolderNames::Rename(const std::string& from, const std::string& to) {
  auto old = All().find(FolderOf(from)), now = All().find(FolderOf(to));
  Kind kind = old == All().end() ? kUnknown : old->second->KindOf(NameOf(from));
  if (kind != kFile) return void(++currentFileGeneration);  // what is in a folder has other paths now
  old->second->Remove(NameOf(from));
  if (now != All().end()) now->second->Add(NameOf(to), kind);
}

// ---- Reading ----

// Two changes within a step of the system's clock leave the same date. It takes some milliseconds, and two seconds on
// disks that keep no fractions.
//
// On a network disk another date can come from our changes, which are known, and from those of others. Reading again
// may take a twentieth of the time.
bool FolderNames::IsCurrent(const struct stat& folder) const {
  if (isStale_ || folder.st_dev != device_ || folder.st_ino != inode_) return false;
  if (SeesAllChanges()) return true;
  if (isLate_ && Nanoseconds(folder.st_ctim) == date_) return true;
  return watch_ >= 0 && TimeOf(CLOCK_MONOTONIC) - readAt_ < 20 * readTime_;
}

int FolderNames::Read() {
  readAt_ = TimeOf(CLOCK_MONOTONIC);
  std::unique_ptr<DIR, int (*)(DIR*)> open(opendir(path_.c_str()), closedir);
  struct stat folder;
  if (!open || fstat(dirfd(open.get()), &folder) != 0) return errno;
  Watch(dirfd(open.get()));  // first, so that no change is missed
  isLocal_ = IsLocal(dirfd(open.get()));
  device_ = folder.st_dev;
  inode_ = folder.st_ino;
  date_ = Nanoseconds(folder.st_ctim);
  isLate_ = TimeOf(CLOCK_REALTIME) - date_ > (folder.st_ctim.tv_nsec ? 20'000'000 : 2'000'000'000);

  names_.clear();
  inOrder_.clear();
  companions_.clear();
  memory_.release();
  changes_ = 0;
  isStale_ = false;
  while (const dirent* entry = readdir(open.get())) {
    std::string_view name = entry->d_name;
    Kind kind = entry->d_type == DT_REG ? kFile : entry->d_type == DT_DIR ? kFolder : kUnknown;
    if (name != "." && name != ".." && !IsUnfinished(name)) names_.push_back(Keep(name, kind));
  }
  Sort(names_);
  for (const std::string& name : BeginningWith("._")) Judge(name);
  SetHeldBytes(sizeof *this + names_.size() * 40);
  readTime_ = TimeOf(CLOCK_MONOTONIC) - readAt_;
  return isStale_ ? EMFILE : 0;
}

// ---- The names ----

char* FolderNames::Keep(std::string_view name, Kind kind) {
  auto* kept = static_cast<char*>(memory_.allocate(name.size() + 2, 1));
  *kept = kind;
  memcpy(kept + 1, name.data(), name.size());
  kept[name.size() + 1] = '\0';
  return kept;
}

FolderNames::Names::const_iterator FolderNames::PlaceOf(std::string_view name) const {
  return std::lower_bound(names_.begin(), names_.end(), name,
                          [](const char* each, std::string_view other) { return std::string_view(each + 1) < other; });
}
bool FolderNames::IsAt(Names::const_iterator place, std::string_view name) const {
  return place != names_.end() && *place + 1 == name;
}
FolderNames::Kind FolderNames::KindOf(std::string_view name) const {
  auto place = PlaceOf(name);
  return IsAt(place, name) ? static_cast<Kind>(**place) : kUnknown;
}
bool FolderNames::Has(const std::string& name) const { return companions_.contains(name) || IsAt(PlaceOf(name), name); }

// Keys are dear: all are made only where the whole folder is put in order.
FolderNames::Names::const_iterator FolderNames::PlaceInOrder(std::string_view name) const {
  return std::lower_bound(
      inOrder_.begin(), inOrder_.end(), OrderOfItems().KeyOf(name),
      [](const char* each, const std::string& key) { return OrderOfItems().KeyOf(each + 1) < key; });
}
FolderNames::Item FolderNames::InOrder(size_t index) const {
  if (inOrder_.empty()) {
    std::vector<std::pair<std::string, char*>> keyed;
    keyed.reserve(names_.size());
    for (char* name : names_) keyed.emplace_back(OrderOfItems().KeyOf(name + 1), name);
    std::sort(keyed.begin(), keyed.end());
    inOrder_.reserve(names_.size());
    for (auto& each : keyed) inOrder_.push_back(each.second);
  }
  return ItemOf(inOrder_[index]);
}
void FolderNames::Erase(Names::const_iterator place) {
  if (!inOrder_.empty()) inOrder_.erase(PlaceInOrder(*place + 1));
  names_.erase(place);
}

std::vector<std::string> FolderNames::BeginningWith(std::string_view letters) const {
  std::vector<std::string> found;
  for (auto name = PlaceOf(letters); name != names_.end() && std::string_view(*name + 1).starts_with(letters); ++name)
    found.emplace_back(*name + 1);
  return found;
}

bool FolderNames::Add(std::string_view name, Kind kind) {
  auto place = PlaceOf(name);
  if (IsAt(place, name)) return **place = kind, false;
  char* kept = Keep(name, kind);
  names_.insert(place, kept);
  if (!inOrder_.empty()) inOrder_.insert(PlaceInOrder(name), kept);
  return true;
}
bool FolderNames::Remove(const std::string& name) {  // false: it wasn't there
  bool wasHidden = companions_.erase(name) > 0;
  auto place = PlaceOf(name);
  if (IsAt(place, name))
    Erase(place);
  else if (!wasHidden)
    return false;
  std::string companion = "._" + name;
  if (companions_.erase(companion)) Add(companion, kUnknown);
  return true;
}

// Hides the file of that name, which begins with "._", when it holds the resources of one that is there.
void FolderNames::Judge(const std::string& name) {
  int32_t error = 0;
  if (!Has(name.substr(2)) || !HoldsResources(ChildPath(path_, name), &error)) {
    if (error && (errno == EMFILE || errno == ENFILE)) isStale_ = true;  // whoever asks next tries again
    return;
  }
  Erase(PlaceOf(name));
  companions_.insert(name);
}

// ---- What changes ----

void FolderNames::Watch(int folder) {
  Unwatch();
  [[maybe_unused]] static int isPrepared = pthread_atfork(nullptr, nullptr, CloseWatcher);
  if (watcher < 0) watcher = inotify_init1(IN_NONBLOCK | IN_CLOEXEC);
  watch_ = inotify_add_watch(watcher, ("/proc/self/fd/" + std::to_string(folder)).c_str(), kChanges);
  if (watch_ >= 0) Watched().emplace(watch_, this);
}
void FolderNames::Unwatch() {
  auto [first, last] = Watched().equal_range(watch_);
  auto own = std::find_if(first, last, [this](auto& each) { return each.second == this; });
  if (own == last) return;
  Watched().erase(own);
  if (!Watched().contains(watch_)) inotify_rm_watch(watcher, watch_);
  watch_ = -1;
}

void FolderNames::ReadChanges() {
  if (watcher < 0) {  // there was none, or this is a child process
    for (auto& [watch, names] : Watched()) names->watch_ = -1;
    Watched().clear();
  }
  alignas(inotify_event) static char buffer[32768];
  constexpr ssize_t kLongest = sizeof(inotify_event) + NAME_MAX + 1;
  for (ssize_t size = sizeof buffer; watcher >= 0 && size > ssize_t{sizeof buffer} - kLongest;) {
    size = read(watcher, buffer, sizeof buffer);
    for (const char* next = buffer; next < buffer + size;) {
      auto& change = *reinterpret_cast<const inotify_event*>(next);
      next += sizeof change + change.len;
      if (change.mask & IN_Q_OVERFLOW)
        for (auto& [watch, names] : Watched()) names->isStale_ = true;
      auto [first, last] = Watched().equal_range(change.wd);
      for (auto each = first; each != last; ++each) each->second->Take(change);
      if (change.mask & IN_IGNORED) Watched().erase(change.wd);
    }
  }
}

void FolderNames::Take(const inotify_event& change) {
  if (change.mask & IN_IGNORED) {  // the folder is gone
    watch_ = -1;
    isStale_ = true;
  }
  if (isStale_ || !change.len) return;
  std::string name = change.name, companion = "._" + name;
  if (IsUnfinished(name)) return;
  struct stat file;  // two that changed places both seem to have moved away at last
  if (change.mask & IN_MOVED_FROM && Has(name) && lstat(ChildPath(path_, name).c_str(), &file) == 0) return;
  bool isDotted = name.starts_with("._"), isGone = change.mask & (IN_DELETE | IN_MOVED_FROM);
  if (change.mask & IN_CLOSE_WRITE && !(isDotted && Has(name))) return;  // only resources are known by their contents
  bool isNews = isGone ? Remove(name) : Add(name, change.mask & IN_ISDIR ? kFolder : kUnknown);  // our own isn't
  // By now it costs less to read the folder again, perhaps never.
  if (isNews && (++unseen_ > 16 + names_.size() / 8 || ++changes_ > 1000 + names_.size())) isStale_ = true;
  if (isGone || isStale_) return;
  companions_.erase(name);  // it may be another by now
  if (isDotted) Judge(name);
  if (IsAt(PlaceOf(companion), companion)) Judge(companion);
}
}  // namespace qz
