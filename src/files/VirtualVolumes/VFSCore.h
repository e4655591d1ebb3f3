// A volume: numbered files inside one file of any kind. It knows neither names nor folders; VHFS.h keeps those in its
// files.
//
// All numbers in it are big-endian, lengths and places of blocks are doubles. It stays below 2 GiB.
//
//   0  "VFSv"   4  version, 3   8  blocks, one behind the other, up to the end
//
// A block. Those of a file form a chain, in any order of their places:
//
//    0  "BlkS"
//    4  number of the file; 0: the block is free
//    8  its place in the chain, from 0
//   12  length of the block, with all that is listed here
//   20  where the next one of the chain begins; 0: this is the last
//   28  data
//   -4  "BlkE"
//
// File 1, whose first block is the first of the volume:
//
//   0  number of the next new file    4  length of the block map; 0: it isn't stored    8  the block map
//
// The block map: "BMap", the number of entries, then for each block, as they lie, where it begins, its file and its
// place in the chain. It makes opening faster. While it could be wrong its length is 0, and opening reads the blocks
// themselves. What is left of it then still tells the right block, where damage makes two begin the same file.
//
// How a volume is found when it is opened, and what happens to it:
//
//   closed      The map is whole, and its last block ends the file. Nothing else is looked at, and nothing written
//               until somebody changes something. Damage shows when a file is read, and is that file's alone.
//   not closed  The map's length is 0, or the file goes on behind its last block: older versions kept it while they
//               worked. All blocks are read, and what a crash leaves is mended: a last block without its end, zeros
//               where none was written, chains that lead to those, blocks that no file reaches.
//   damaged     There is something that no crash leaves, or the end of a closed volume is missing. Whatever is whole
//               can be read, and nothing is written.
//   in use      Another program writes to it. It is for reading only, and read anew when it has changed.
//
// A new volume:
//
//    0  56465376 00000003                              "VFSv", version 3
//    8  426C6B53 00000001 00000000 4044000000000000    "BlkS", file 1, block 0, 40 bytes
//   28  0000000000000000                               no other block
//   36  00000002 00000000 426C6B45                     the next file is 2; no map; "BlkE"
//
// After a crash, all that was written before the last Flush is there, whatever came later.
#pragma once
#include <array>
#include <cstdint>
#include <memory>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "files/FileIO/RandomAccessMechanism.h"

namespace qz {
class VFSVolume;

struct BlockHeader {
  uint32_t file, sequence, length, next;
};

// An open file. All who have it open share this one, so that each sees what another adds. A file ends with its last
// block: how much of that is in use, whoever wrote it must know.
class VFSFile {
 public:
  VFSFile(VFSVolume& volume, uint32_t number, uint32_t start) : volume_(volume), number_(number), next_(start) {}
  ~VFSFile();

  uint32_t number() const { return number_; }
  bool Reaches(uint64_t position);                                   // whether there are so many bytes
  uint32_t Read(uint64_t position, void* buffer, uint32_t count);    // answers how many it got
  bool Write(uint64_t position, const void* bytes, uint32_t count);  // from a place that it reaches; may make it longer
  bool WriteLong(uint64_t position, uint32_t value);
  bool Extend(uint64_t length);  // until it has so many bytes; new ones are 0
  bool EndBeforeDamage();        // so that it can grow again, if its chain is broken

 private:
  friend VFSVolume;
  struct Block {
    uint32_t start, length, end;  // `end`: the position behind its data
    uint32_t PlaceOf(uint64_t position) const { return start + length - 4 - (end - static_cast<uint32_t>(position)); }
  };
  uint32_t Length() const { return blocks_.empty() ? 0 : blocks_.back().end; }  // of the blocks that are known
  void StartOver(uint32_t start);                                               // 0: the file is gone
  bool LoadNext();
  size_t BlockAt(uint64_t position);  // one behind the last: there is none
  uint32_t Append(const char* bytes, uint32_t count);
  void Add(uint32_t start, uint32_t length);
  bool WriteBlocks(size_t from, const char* bytes, uint32_t count);

  VFSVolume& volume_;
  uint32_t number_;
  uint32_t next_;  // the first block that isn't known yet; 0: all are
  std::vector<Block> blocks_;
  size_t last_ = 0;  // the block that was used last
  bool isBroken_ = false;
};

// Which blocks there are.
class BlockMap {
 public:
  struct Entry {
    uint32_t start, file, sequence;
    bool operator==(const Entry&) const = default;
  };
  void Set(Entry entry);                             // in place of what was known of that block
  uint32_t FirstBlockOf(uint32_t file) const;        // 0: there is no such file
  size_t IndexOf(const Entry& entry) const;          // among the entries; their number: it has none like that
  bool Fits(uint32_t start, uint32_t length) const;  // whether the next block begins where this one ends
  uint32_t FirstBehind(uint32_t place) const;        // where the next block begins; 0: there is none
  const std::vector<Entry>& entries() const { return entries_; }
  std::set<uint32_t>& free() { return free_; }  // where blocks begin that may be used again

  std::string ToBytes() const;
  static bool FromBytes(std::string_view bytes, BlockMap& map);  // false: it isn't a whole one

 private:
  std::vector<Entry> entries_;  // by their places
  std::unordered_map<uint32_t, uint32_t> first_;
  std::set<uint32_t> free_;
};

class VFSVolume {
 public:
  // In place of all that the file had. Null: it couldn't be written.
  static std::unique_ptr<VFSVolume> Create(std::unique_ptr<RandomAccessMechanism> file);
  // Null: it is no volume. `canWrite`: and nobody else can.
  static std::unique_ptr<VFSVolume> Open(std::unique_ptr<RandomAccessMechanism> file, bool canWrite);
  ~VFSVolume() { Close(); }

  bool Close();                                  // whether all has arrived
  bool Flush();                                  // brings what was written to the disk
  bool FlushToDisk();                            // the same with the block map
  bool canWrite() const { return canWrite_; }    // never again after a failed flush: nobody knows what has arrived
  bool wasMended() const { return wasMended_; }  // after a crash, when it was opened

  // Null: there is no room. `number`: of one that was lost; 0: a new one.
  std::shared_ptr<VFSFile> CreateFile(std::string_view contents, uint32_t number = 0);
  std::shared_ptr<VFSFile> OpenFile(uint32_t number);  // null: there is no such file
  bool IsOpen(uint32_t number) const { return open_.contains(number); }
  bool DeleteFile(uint32_t number);  // unless it is open

  // Every file that there is. Older versions kept the stored map while they worked, so that it can lack some: this
  // reads the blocks themselves.
  std::vector<uint32_t> FindAllFiles();
  uint32_t nextNumber() const { return nextNumber_; }  // no file had this one or a higher one; 0: there are no more

  // Of a volume that others may write to: whether the file has changed since this was last asked. Until ReadAnew is
  // called, new files aren't found; what is read is always the file's own.
  bool HasChanged();
  void ReadAnew();

 private:
  friend VFSFile;
  struct Space {
    uint32_t start, length;
  };
  // What was read, with what lies behind it: neighbours are wanted next. In the order of their names, files lead on at
  // several places in turn.
  struct Window {
    std::unique_ptr<char[]> bytes;
    uint32_t start = 0, held = 0, size = 0, room = 0;
  };
  struct Blocks {                // as they are found in the file
    std::vector<uint32_t> next;  // where each leads to, in the order of the map
    std::vector<Space> gaps;     // which hold none
    uint32_t end = 0;            // of the last one, which may be cut
    bool hasWrongHeader = false;
  };
  VFSVolume(std::unique_ptr<RandomAccessMechanism> file, bool canWrite)
      : file_(std::move(file)), canWrite_(canWrite), isShared_(!canWrite), metadata_(*this, 1, 8) {}

  bool Load();
  bool IsVolume();
  uint32_t LoadMap();
  void RaiseNextNumber();
  Blocks ReadAllBlocks();
  uint32_t LengthOf(uint32_t start, const BlockHeader& header);
  bool IsBlock(uint32_t start);
  bool HasEndMark(uint32_t end);
  bool IsFirstOf(uint32_t file, uint32_t start);
  uint32_t FindBlock(uint32_t from, const BlockMap& stored);
  bool Mend(const Blocks& found);
  bool IsUnwritten(Space gap);
  bool IsZero(Space space);
  bool EndLastBlock();
  void MendChains(const std::vector<uint32_t>& next);
  void FreeGap(Space gap);
  bool StoreMap();
  bool MakeRoom(uint32_t end);
  bool CutOff();
  bool BeginChange();
  std::vector<Space> FindSpace(uint32_t bytes);
  bool Free(uint32_t start);

  bool ReadHeader(uint32_t start, BlockHeader& header);  // false: none that makes sense
  bool ReadAt(uint32_t start, void* buffer, uint32_t count);
  const Window* WindowAt(uint32_t start, uint32_t count);
  bool HasBlock(uint32_t start, uint32_t length, uint32_t file, size_t sequence);
  bool WriteAt(uint32_t start, const void* bytes, uint32_t count);
  bool WriteNextAt(uint32_t start, uint32_t next);  // of the block there
  bool WriteLongAt(uint32_t start, uint32_t value);

  std::unique_ptr<RandomAccessMechanism> file_;
  bool canWrite_;
  const bool isShared_;  // others may write to the file
  uint64_t changeMark_ = 0;
  bool wasMended_ = false;
  bool hasMark_ = true;  // "VFSv"
  bool isMapStored_ = false;
  bool isMapTrusted_ = false;
  uint32_t end_ = 0;      // of the last block
  uint32_t fileEnd_ = 0;  // it may be behind that, see MakeRoom
  uint32_t nextNumber_ = 2;
  BlockMap map_;
  std::unordered_map<uint32_t, std::weak_ptr<VFSFile>> open_;
  VFSFile metadata_;

  std::array<Window, 4> windows_;  // the one that was used last is the first
};
}  // namespace qz
