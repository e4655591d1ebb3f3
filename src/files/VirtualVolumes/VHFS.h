// The tree of files and folders in a volume. Each is a file of the volume (VFSCore.h), which begins with its record:
//
//     0  length of what follows the record (a double)
//     8  type; "fold": it is a folder
//    12  number of the folder that it is in; 0: it is the root, file 2
//    16  creation date, in seconds since 1904, local time (a double)
//    24  modification date
//    32  name, 223 bytes at most, and zero bytes up to 256
//   252  number of the file that this one replaced when it got its name; 0, or a part of a long name
//   256  contents. Of a folder: how many numbers follow, and the numbers of the files in it
//
// The folder that a file's own record names is the one that it is in; the lists are there to find it quickly. While
// they agree, nothing else is looked at. At the first contradiction, and after a crash, all records are read, and each
// file gets a place from which it can be reached: see Search. That happens in memory. It is written down by Mend: after
// a crash when the volume is opened, else before the next change, so that no change can hide what was found.
//
// A crash can also leave a file that was replaced: the other one's record tells that it's gone.
#pragma once
#include <ext/pb_ds/assoc_container.hpp>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <string_view>
#include <tuple>
#include <unordered_map>
#include <vector>

#include "files/VirtualVolumes/VFSCore.h"
#include "platform/clock.h"
#include "platform/nameorder.h"
#include "platform/toolbox/OSType.h"
#include "runtime/shutdown.h"

namespace qz {
class VFile;

class VHFSVolume {
 public:
  static constexpr uint32_t kRoot = 2, kRecordSize = 256, kLongestName = 223;

  // Makes a volume in place of all that the file had, and closes it. Whether all has arrived.
  static bool Create(std::unique_ptr<RandomAccessMechanism> file);
  // Null: it is no volume.
  static std::unique_ptr<VHFSVolume> Open(std::unique_ptr<RandomAccessMechanism> file, bool canWrite);
  ~VHFSVolume();

  struct Record {
    OSType type = 0;  // 0: there is no such file
    uint32_t folder = 0;
    double length = 0, creationDate = 0, modificationDate = 0;
    std::string name;
    uint32_t replaced = 0;
    uint32_t listed = 0;  // of a folder: how many numbers it lists
    bool IsFolder() const { return type == "fold"_type; }
  };
  Record Look(uint32_t number);
  uint32_t Find(uint32_t folder, std::string_view name);  // without regard to case; 0: there is none
  struct Child {
    Child(std::string itsName, uint32_t itsNumber, bool itIsFolder = false)
        : name(std::move(itsName)), key(OrderOfItems().KeyOf(name)), number(itsNumber), isFolder(itIsFolder) {}
    std::string name, key;  // the latter gives its place
    uint32_t number;
    bool isFolder;
  };
  struct IsBefore {
    bool operator()(const std::shared_ptr<const Child>& a, const std::shared_ptr<const Child>& b) const {
      return std::tie(a->key, a->number) < std::tie(b->key, b->number);
    }
  };
  // `*find_by_order(i)` is the one with the index i.
  using Children = __gnu_pbds::tree<std::shared_ptr<const Child>, __gnu_pbds::null_type, IsBefore,
                                    __gnu_pbds::rb_tree_tag, __gnu_pbds::tree_order_statistics_node_update>;
  const Children& ChildrenOf(uint32_t folder);  // by their keys; until the next question

  bool canWrite() const { return volume_->canWrite(); }

  // These answer an error code.
  int32_t Create(uint32_t folder, std::string_view name, OSType type);  // "fold" for a folder
  int32_t Delete(uint32_t number);                                      // a file that isn't open, or an empty folder
  int32_t WhyItStays(uint32_t number);                                  // what Delete would answer
  int32_t SetTypeAndDates(uint32_t number, const Record& record);
  // Also renames. `replaces`: a file that has the name there goes, unless it is open.
  int32_t Move(uint32_t number, uint32_t folder, std::string_view name, bool replaces);

  std::unique_ptr<VFile> OpenFile(uint32_t number);  // null: it is no file

 private:
  friend VFile;
  struct Folder {
    std::shared_ptr<VFSFile> file;  // null: its record is gone
    std::vector<uint32_t> list;     // the children as the file has them, or will have them
    Children children;
    std::unordered_map<std::string, uint32_t> names;  // in small letters; of several that are equal the first
    std::vector<uint32_t> replaced;                   // files whose place others have taken
    bool hasDoubles = false;
    bool hasLeftovers = false;  // the file lists others, too
    bool isStored = true;
    std::vector<uint32_t> changed;  // where the list differs from the stored one, which may be longer
  };
  class Closer;

  explicit VHFSVolume(std::unique_ptr<VFSVolume> volume);
  Folder* Open(uint32_t folder);  // null: there is none
  bool ReadChildren(uint32_t number, Folder& folder);
  void HideReplaced(uint32_t number, Folder& folder, uint32_t child);
  void RenameDoubles(uint32_t number, Folder& folder);
  bool ListsItsOwn(uint32_t number, const Record& record);
  void Search(uint32_t where);
  std::unordered_map<uint32_t, uint32_t> ReadAllLists(const std::set<uint32_t>& folders,
                                                      const std::map<uint32_t, uint32_t>& folderOf);
  void Mend();
  bool StoreFound(uint32_t number);
  void Forget();
  uint32_t FindKnown(uint32_t folder, const std::string& key);
  void ReadAnewIfDue(uint32_t folder);
  void BeginChange(uint32_t folder, uint32_t other = kRoot);
  Folder* OpenToChange(uint32_t folder);
  bool StoreChildren(Folder& folder);
  bool Link(Folder& folder, uint32_t child);
  void Unlink(Folder& folder, uint32_t child);
  void StoreFolders();
  void AddName(Folder& folder, const std::string& name, uint32_t number, bool isFolder);
  void RemoveName(Folder& folder, const std::string& name, uint32_t child);
  bool IsInside(uint32_t folder, uint32_t outer);
  bool StorePlace(uint32_t number, const Record& record);
  int32_t WriteFailed();  // answers the error code

  std::unique_ptr<VFSVolume> volume_;
  std::unordered_map<uint32_t, Folder> folders_;  // that have been looked into

  // After a search: who is in each folder, and where those are whose own records can't be right.
  bool hasSearched_ = false, mustMend_ = false;
  std::unordered_map<uint32_t, std::vector<uint32_t>> members_;
  struct Place {
    uint32_t folder;
    bool isFolder;          // whatever its record says, if it has one
    std::string name = {};  // empty: as its record has it
  };
  std::map<uint32_t, Place> places_;

  bool isOutdated_ = false;    // by another program
  Clock::Span restsUntil_{0};  // from reading anew
  std::vector<VFile*> streams_;
  std::unique_ptr<Closer> closer_;
};
}  // namespace qz
