// The names of what is in a folder, for programs that walk through it or change it item by item.
//
// A folder is read once. From then on the system reports what changes in it, whoever does that, and the names follow.
// Of network disks it reports only what this computer does: there the folder's date tells of changes, too. The names
// stand on the purge list, so nobody has to say that he needs them no more.
#pragma once
#include <sys/types.h>

#include <cstdint>
#include <memory>
#include <memory_resource>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "runtime/memory.h"

struct inotify_event;
struct stat;

namespace qz {
class FolderNames final : public purgableObject {
 public:
  enum Kind : char { kUnknown, kFile, kFolder };  // a link is unknown

  // Without "." and "..", the companions of other files, and files that aren't whole yet. They stay as they are until
  // the next call. Null: no folder is there, or it can't be read for that error, an errno.
  //
  // kRecent spares the system the question as long as this process has neither changed other files nor waited, for some
  // milliseconds at most.
  enum Age : uint8_t { kNow, kRecent };
  static const FolderNames* Of(const std::string& path, Age age, int& error);
  static const FolderNames* Around(const std::string& path);  // of its folder, recent; null: they aren't at hand
  static bool MayHold(const std::string& path);               // false: recent names tell that nothing is there

  // For who deletes or renames item after item, so that nothing has to be asked or read again for each.
  static void Forget(const std::string& path);  // a file or an empty folder
  static void Rename(const std::string& from, const std::string& to);
  ~FolderNames() override;

  size_t size() const { return names_.size(); }
  struct Item {
    const char* name;
    Kind kind;
  };
  Item operator[](size_t index) const { return ItemOf(names_[index]); }  // by their bytes
  Item InOrder(size_t index) const;                                      // by OrderOfItems
  Kind KindOf(std::string_view name) const;
  bool Has(const std::string& name) const;  // a companion, too

 private:
  using Names = std::vector<char*>;  // each behind its kind
  struct Moment {
    uint32_t generation;
    int64_t time;
    static Moment Now();
    bool operator==(const Moment&) const = default;
  };

  explicit FolderNames(const std::string& path) : path_(path) {}
  static std::unordered_map<std::string, std::unique_ptr<FolderNames>>& All();  // by their paths
  static std::unordered_multimap<int, FolderNames*>& Watched();                 // several paths lead to some folders
  static void ReadChanges();
  bool purge() override { return !isPurgedForNew && All().erase(std::string(path_)) > 0; }

  int Read();  // an errno
  bool IsCurrent(const struct stat& folder) const;
  bool SeesAllChanges() const { return watch_ >= 0 && isLocal_; }
  void Watch(int folder);
  void Unwatch();
  void Take(const inotify_event& change);

  static Item ItemOf(const char* entry) { return {entry + 1, static_cast<Kind>(*entry)}; }
  char* Keep(std::string_view name, Kind kind);
  Names::const_iterator PlaceInOrder(std::string_view name) const;
  void Erase(Names::const_iterator place);
  Names::const_iterator PlaceOf(std::string_view name) const;
  bool IsAt(Names::const_iterator place, std::string_view name) const;
  bool Add(std::string_view name, Kind kind);  // false: it was there
  bool Remove(const std::string& name);        // false: it wasn't
  void Judge(const std::string& name);
  std::vector<std::string> BeginningWith(std::string_view letters) const;

  const std::string& path_;
  Names names_;                                 // sorted by their bytes
  mutable Names inOrder_;                       // the same; empty until somebody asks for them
  std::pmr::monotonic_buffer_resource memory_;  // of the names, also those that are gone
  std::set<std::string> companions_;            // the hidden names
  Moment seen_{};                               // when the system was last asked
  int watch_ = -1;                              // none: only the date tells of changes
  dev_t device_ = 0;
  ino_t inode_ = 0;
  bool isLocal_ = false;
  int64_t readAt_ = 0, readTime_ = 0;  // these are in nanoseconds
  int64_t date_ = 0;                   // of the folder when it was read
  bool isLate_ = false;                // it was read so long after a change that the next one has another date
  bool isStale_ = true;                // it has to be read again
  size_t changes_ = 0;                 // since it was read
  size_t unseen_ = 0;                  // changes since somebody asked
};
}  // namespace qz
