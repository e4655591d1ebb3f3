/*
 * Stores numbered files in one volume file, as chains of blocks. The volume begins with a mark and
 * a version, and from byte 8 on one block follows the other; each has a header with its file,
 * sequence, length and successor, then data and an end mark. File 1 holds the next free file
 * number, the length of the block map and the map itself. A change first marks the stored map as
 * outdated, and StoreMap writes it again on closing or flushing. Load relies on the map if it ends
 * where the volume does; otherwise it reads all blocks and may mend what a crash left.
 */
#include "files/VirtualVolumes/VFSCore.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "platform/ByteOrder.h"

namespace qz {
namespace {
constexpr uint32_t kVolumeMark = "VFSv"_type, kBlockMark = "BlkS"_type, kEndMark = "BlkE"_type, kMapMark = "BMap"_type;
constexpr uint32_t kVersion = 3;
constexpr uint32_t kHeaderSize = 28, kFrameSize = kHeaderSize + 4;  // of a block, without and with the end mark
// A block of 40 has 40 - 32 = 8 bytes for data, just the two numbers that file 1 begins with. One
// of 1024 holds 992.
constexpr uint32_t kFirstBlock = 40, kNewBlock = 1024, kSmallestReused = 256, kLargestReused = 16384;
// With this limit the sum of a place and a length still fits into 32 unsigned bits.
constexpr uint32_t kLongestVolume = INT32_MAX;
constexpr uint32_t kNowhere = UINT32_MAX;  // where a damaged header leads to
constexpr uint32_t kMapEntrySize = 12;
constexpr size_t kBlocksAtOnce = 256;        // that are written together
constexpr uint32_t kAhead = kLargestReused;  // what a crash leaves of it can be used again

// Fills 28 bytes: three numbers of 4 bytes, then length and successor as doubles after the mark.
// The end mark is written separately.
void StoreHeader(char* to, const BlockHeader& header) {
  StoreBig<uint32_t>(to, kBlockMark);
  StoreBig<uint32_t>(to + 4, header.file);
  StoreBig<uint32_t>(to + 8, header.sequence);
  StoreBig<double>(to + 12, header.length);
  StoreBig<double>(to + 20, header.next);
}
void AddLong(std::string& bytes, uint32_t value) {
  char number[4];
  StoreBig<uint32_t>(number, value);
  bytes.append(number, sizeof number);
}
// Also false for NaN and fractions, so a value that passes can be converted to uint32_t.
bool IsPlace(double value) { return value >= 0 && value <= kLongestVolume && value == std::floor(value); }
}  // namespace

// ---- Files ----

VFSFile::~VFSFile() { volume_.open_.erase(number_); }

void VFSFile::Add(uint32_t start, uint32_t length) {
  // The third value is where the block's data ends within the file: two blocks of 1024 end at 992
  // and 1984.
  blocks_.push_back({start, length, Length() + length - kFrameSize});
}

void VFSFile::StartOver(uint32_t start) {
  // The remembered last_ may stay, as BlockAt checks it against the blocks there are.
  blocks_.clear();
  next_ = start;
  isBroken_ = false;
}
// Follows the chain by one block, on demand. False means either its end, with next_ 0, or damage,
// with isBroken_ set. As the sequence must equal the number of blocks known so far, a chain that
// leads back to itself ends as damage and can't go round for ever.
bool VFSFile::LoadNext() {
  if (isBroken_ || !next_) return false;
  BlockHeader header;
  bool isOurs = volume_.ReadHeader(next_, header) && header.file == number_ && header.sequence == blocks_.size() &&
                volume_.map_.Fits(next_, header.length);
  if (!isOurs) return !(isBroken_ = true);
  // Adding 4 allows for a missing end mark: data reaches at most to the end of the volume.
  Add(next_, std::min(header.length, volume_.end_ - next_ + 4));  // the end of the volume may be missing
  next_ = header.next;
  return true;
}
bool VFSFile::Reaches(uint64_t position) {
  // UINT64_MAX can't be reached, so with it the whole chain is loaded.
  while (Length() < position && LoadNext()) {
  }
  return Length() >= position;
}

size_t VFSFile::BlockAt(uint64_t position) {
  // Answers the number of blocks when the position is at or behind the end, or behind damage.
  while (Length() <= position)
    if (!LoadNext()) return blocks_.size();
  auto has = [&](size_t at) {
    return at < blocks_.size() && position < blocks_[at].end && (!at || position >= blocks_[at - 1].end);
  };
  // Reading in order hits the same block or the next one; only a jump needs the search. That finds
  // the first block whose end is greater: with ends 992 and 1984, position 992 is in the second.
  if (has(last_)) return last_;
  if (has(last_ + 1)) return ++last_;
  auto isBefore = [](uint64_t wanted, const Block& block) { return wanted < block.end; };
  auto found = std::upper_bound(blocks_.begin(), blocks_.end(), position, isBefore);
  return last_ = static_cast<size_t>(found - blocks_.begin());
}

uint32_t VFSFile::Read(uint64_t position, void* buffer, uint32_t count) {
  uint32_t got = 0;
  while (got < count) {
    size_t at = BlockAt(position);
    if (at == blocks_.size()) break;
    // Checked for each block again, since the chain was read earlier than the data.
    if (volume_.isShared_ && !volume_.HasBlock(blocks_[at].start, blocks_[at].length, number_, at)) break;
    uint32_t piece = std::min(count - got, blocks_[at].end - static_cast<uint32_t>(position));
    if (!volume_.ReadAt(blocks_[at].PlaceOf(position), static_cast<char*>(buffer) + got, piece)) break;
    got += piece;
    position += piece;
  }
  return got;
}

// Overwrites what is there and appends the rest. When it fails, the first part may have been
// written already.
bool VFSFile::Write(uint64_t position, const void* bytes, uint32_t count) {
  if (!volume_.canWrite_) return false;
  for (auto* from = static_cast<const char*>(bytes); count;) {
    size_t at = BlockAt(position);
    // Writing can begin at the end but not behind it; Extend fills such a gap first. Behind damage
    // nothing can be appended.
    if (at == blocks_.size() && (isBroken_ || position != Length())) return false;
    uint32_t done;
    if (at == blocks_.size()) {
      done = Append(from, count);
      if (!done) return false;
    } else {
      // From the start of a block, all blocks that the bytes fill completely are written together
      // with their headers. With 3000 bytes for blocks of 992, three go at once, 2976 bytes, and
      // the next round handles the other 24.
      size_t behind = at;  // the blocks that are written whole
      bool isAtStart = blocks_[at].PlaceOf(position) == blocks_[at].start + kHeaderSize;
      while (isAtStart && behind - at < kBlocksAtOnce && (behind < blocks_.size() || LoadNext()) &&
             blocks_[behind].end <= position + count)
        ++behind;
      done = behind > at ? blocks_[behind - 1].end - static_cast<uint32_t>(position)
                         : std::min(count, blocks_[at].end - static_cast<uint32_t>(position));
      bool isWritten =
          behind > at ? WriteBlocks(at, from, done) : volume_.WriteAt(blocks_[at].PlaceOf(position), from, done);
      if (!isWritten) return false;
    }
    from += done;
    count -= done;
    position += done;
  }
  return true;
}
bool VFSFile::WriteLong(uint64_t position, uint32_t value) {
  char number[4];
  StoreBig<uint32_t>(number, value);
  return Write(position, number, sizeof number);
}
bool VFSFile::Extend(uint64_t length) {
  static constexpr char kNothing[65536] = {};
  // Reaches loads the chain first, so Length is the real end when the zeros are written there.
  while (!Reaches(length))
    if (!Write(Length(), kNothing, static_cast<uint32_t>(std::min<uint64_t>(length - Length(), sizeof kNothing))))
      return false;
  return true;
}

bool VFSFile::EndBeforeDamage() {
  Reaches(UINT64_MAX);
  if (!isBroken_) return true;
  // Ends the chain at the last good block, on the disk too, so the file keeps what lies before the
  // damage and can grow again. Without any good block there is nothing to end.
  if (blocks_.empty() || !volume_.BeginChange() || !volume_.WriteNextAt(blocks_.back().start, 0)) return false;
  next_ = 0;
  return !(isBroken_ = false);
}

// Whole blocks, those that lie together at once. The rest of the last one is zero.
bool VFSFile::WriteBlocks(size_t from, const char* bytes, uint32_t count) {
  std::string run;
  uint32_t start = blocks_[from].start;
  for (size_t i = from; count; ++i) {
    const Block& block = blocks_[i];
    size_t at = run.size();
    run.resize(at + block.length);
    // The last known block points to next_, the part of the chain that isn't loaded yet, or 0 at
    // the end of the file.
    uint32_t next = i + 1 < blocks_.size() ? blocks_[i + 1].start : next_;
    StoreHeader(run.data() + at, {number_, static_cast<uint32_t>(i), block.length, next});
    uint32_t piece = std::min(count, block.length - kFrameSize);
    memcpy(run.data() + at + kHeaderSize, bytes, piece);
    StoreBig<uint32_t>(run.data() + run.size() - 4, kEndMark);
    bytes += piece;
    count -= piece;
    // Goes on collecting while the next block lies directly behind this one; otherwise the run is
    // written and a new one begins there.
    if (count && next == block.start + block.length) continue;
    if (!volume_.WriteAt(start, run.data(), static_cast<uint32_t>(run.size()))) return false;
    run.clear();
    start = next;
  }
  return true;
}

// The new blocks are whole before the file has them.
uint32_t VFSFile::Append(const char* bytes, uint32_t count) {
  // The order matters for a crash: blocks are written first, then the link from the block before,
  // then the map in memory. Until the link is there no chain leads to them, and MendChains can
  // free them.
  if (!volume_.BeginChange()) return 0;
  size_t first = blocks_.size();
  uint32_t before = Length();
  // They must be in blocks_ before WriteBlocks, which takes places, sequence and successors from
  // there.
  for (const VFSVolume::Space& space : volume_.FindSpace(count)) Add(space.start, space.length);
  if (blocks_.size() == first) return 0;
  uint32_t taken = std::min(count, Length() - before);
  uint32_t end = volume_.end_;
  for (size_t i = first; i < blocks_.size(); ++i) end = std::max(end, blocks_[i].start + blocks_[i].length);
  if (!volume_.MakeRoom(end) || !WriteBlocks(first, bytes, taken) ||
      (first && !volume_.WriteNextAt(blocks_[first - 1].start, blocks_[first].start))) {
    // Blocks before the old end were free ones that FindSpace has taken out of the set. Those
    // behind it vanish when the file is cut off.
    for (size_t i = first; i < blocks_.size(); ++i)  // those that were free are so again
      if (blocks_[i].start < volume_.end_) volume_.Free(blocks_[i].start);
    blocks_.resize(first);
    volume_.CutOff();
    return 0;
  }
  for (size_t i = first; i < blocks_.size(); ++i)
    volume_.map_.Set({blocks_[i].start, number_, static_cast<uint32_t>(i)});
  volume_.end_ = end;
  // Can be less than was asked for; Write then comes again with the rest.
  return taken;
}

// ---- The block map ----

void BlockMap::Set(Entry entry) {
  // Keeps the entries sorted by place. One behind the last is added without a search, as happens
  // when a map is loaded or the volume grows.
  auto isBefore = [](const Entry& a, const Entry& b) { return a.start < b.start; };
  auto at = entries_.empty() || entries_.back().start < entry.start
                ? entries_.end()
                : std::lower_bound(entries_.begin(), entries_.end(), entry, isBefore);
  if (at == entries_.end() || at->start != entry.start) {
    entries_.insert(at, entry);
  } else {
    // If the replaced entry began a file, that file loses its beginning, but only if it was this
    // block.
    auto first = at->sequence ? first_.end() : first_.find(at->file);
    if (first != first_.end() && first->second == entry.start) first_.erase(first);
    *at = entry;
  }
  if (!entry.file)
    free_.insert(free_.end(), entry.start);
  else
    free_.erase(entry.start);
  // emplace leaves an existing beginning alone, so a second one doesn't replace it unless the
  // first was freed before.
  if (entry.file && !entry.sequence) first_.emplace(entry.file, entry.start);
}
uint32_t BlockMap::FirstBlockOf(uint32_t file) const {
  auto found = first_.find(file);
  // 0 can mean none because no block begins before byte 8.
  return found == first_.end() ? 0 : found->second;
}

size_t BlockMap::IndexOf(const Entry& entry) const {
  // The file and sequence must match as well, not just the place; otherwise the answer is the
  // number of entries.
  auto isBefore = [](const Entry& a, const Entry& b) { return a.start < b.start; };
  auto at = std::lower_bound(entries_.begin(), entries_.end(), entry, isBefore);
  return at != entries_.end() && *at == entry ? static_cast<size_t>(at - entries_.begin()) : entries_.size();
}
// The block must end exactly where the next one in the map begins. The last one, or one in an
// empty map, has nothing to contradict it.
bool BlockMap::Fits(uint32_t start, uint32_t length) const {
  auto isBefore = [](uint32_t place, const Entry& entry) { return place < entry.start; };
  auto next = std::upper_bound(entries_.begin(), entries_.end(), start, isBefore);
  return next == entries_.end() || next->start == start + length;
}
uint32_t BlockMap::FirstBehind(uint32_t place) const {
  auto isBefore = [](uint32_t wanted, const Entry& entry) { return wanted < entry.start; };
  auto next = std::upper_bound(entries_.begin(), entries_.end(), place, isBefore);
  return next == entries_.end() ? 0 : next->start;
}

// Mark, number of entries and 12 bytes for each: three entries take 8 + 36 = 44 bytes.
std::string BlockMap::ToBytes() const {
  std::string bytes;
  bytes.reserve(8 + kMapEntrySize * entries_.size());
  AddLong(bytes, kMapMark);
  AddLong(bytes, static_cast<uint32_t>(entries_.size()));
  for (const Entry& entry : entries_)
    for (uint32_t number : {entry.start, entry.file, entry.sequence}) AddLong(bytes, number);
  return bytes;
}
bool BlockMap::FromBytes(std::string_view bytes, BlockMap& map) {
  if (bytes.size() < 8 || LoadBig<uint32_t>(bytes.data()) != kMapMark) return false;
  // Multiplied in 64 bits, so a damaged number can't wrap round to a size that matches.
  if (bytes.size() - 8 != uint64_t{LoadBig<uint32_t>(bytes.data() + 4)} * kMapEntrySize) return false;
  uint32_t last = 0;
  for (const char* at = bytes.data() + 8; at < bytes.data() + bytes.size(); at += kMapEntrySize) {
    Entry entry{LoadBig<uint32_t>(at), LoadBig<uint32_t>(at + 4), LoadBig<uint32_t>(at + 8)};
    // Places must rise strictly from above 0. On false the map may be partly filled, so LoadMap
    // hands over a temporary one.
    if (entry.start <= last) return false;
    last = entry.start;
    map.Set(entry);
  }
  return true;
}

// ---- Opening and closing ----

std::unique_ptr<VFSVolume> VFSVolume::Create(std::unique_ptr<RandomAccessMechanism> file) {
  std::string bytes;
  AddLong(bytes, kVolumeMark);
  AddLong(bytes, kVersion);
  bytes.resize(8 + kHeaderSize);
  // A new volume has 48 bytes: 8 for mark and version, 28 for the header of file 1, then the next
  // number 2, the map length 0 and the end mark.
  StoreHeader(bytes.data() + 8, {1, 0, kFirstBlock, 0});
  for (uint32_t number : {2u, 0u, kEndMark}) AddLong(bytes, number);
  bool isWritten = file->SetLength(0) && file->SeekFromStart(0) &&
                   file->WriteData(bytes.data(), static_cast<uint32_t>(bytes.size()));
  if (!isWritten) return nullptr;
  std::unique_ptr<VFSVolume> volume(new VFSVolume(std::move(file), true));
  volume->end_ = volume->fileEnd_ = static_cast<uint32_t>(bytes.size());
  return volume;
}

std::unique_ptr<VFSVolume> VFSVolume::Open(std::unique_ptr<RandomAccessMechanism> file, bool canWrite) {
  std::unique_ptr<VFSVolume> volume(new VFSVolume(std::move(file), canWrite));
  if (volume->Load()) return volume;
  volume->canWrite_ = false;  // it stays as it is
  return nullptr;
}

bool VFSVolume::Close() {
  // A second call has nothing left to do and succeeds.
  if (!file_) return true;
  bool isStored = !canWrite_ || StoreMap();
  bool isClosed = file_->Close();
  file_.reset();
  return isStored && isClosed;
}

bool VFSVolume::Load() {
  // Taken before anything is read, so that a change made meanwhile shows at the next HasChanged.
  if (isShared_) changeMark_ = file_->ChangeMark();
  uint64_t length = file_->GetLength();
  if (length < 8 + kFrameSize || length > kLongestVolume) return false;  // a pipe has none, and could wait for ever
  end_ = fileEnd_ = static_cast<uint32_t>(length);
  if (!IsVolume()) return false;
  char numbers[8] = {};
  bool isNumbered = metadata_.Read(0, numbers, sizeof numbers) == sizeof numbers;
  nextNumber_ = LoadBig<uint32_t>(numbers);
  // BeginChange sets this number to 0, so 0 here means that the volume was changed and its map not
  // stored afterwards.
  isMapStored_ = !isNumbered || LoadBig<uint32_t>(numbers + 4);
  uint32_t knownEnd = LoadMap();
  if (knownEnd != end_) {
    Blocks found = ReadAllBlocks();
    // With a stored map that is unreadable or leads beyond the end, this is damage and not a
    // crash: nothing is mended, and writing is allowed only if all blocks turn out sound.
    bool wasClosed = isMapStored_ && (!knownEnd || knownEnd > end_);
    bool isSound = found.gaps.empty() && found.end == end_ && !found.hasWrongHeader;
    if (canWrite_) canWrite_ = wasClosed ? isSound : Mend(found);
  }
  isMapTrusted_ = knownEnd == end_;
  RaiseNextNumber();
  return true;
}
void VFSVolume::RaiseNextNumber() {
  uint32_t highest = 1;
  for (const BlockMap::Entry& entry : map_.entries()) highest = std::max(highest, entry.file);
  // Keeps a number that is in use from being given again. CreateFile refuses 0.
  if (nextNumber_ <= highest) nextNumber_ = highest + 1;  // 0, if there are no more
}

bool VFSVolume::IsVolume() {
  // Blocks of the usual length begin at 48, 1072, 2096, 3120 and 4144; the last is the first one
  // beyond byte 4096.
  constexpr uint32_t kFirstOfSecondPage = 8 + kFirstBlock + 4 * kNewBlock;
  char start[8];
  if (!ReadAt(0, start, sizeof start)) return false;
  hasMark_ = LoadBig<uint32_t>(start) == kVolumeMark;
  if (hasMark_) return LoadBig<uint32_t>(start + 4) <= kVersion;
  return IsBlock(kFirstOfSecondPage);  // the first page of the disk was damaged
}

// Answers where its last block ends; 0: it can't be relied on.
uint32_t VFSVolume::LoadMap() {
  // While the map is empty, Fits agrees to everything, so file 1 can be read by its chain alone.
  // Whether its blocks suit the map is checked further down.
  map_ = {};
  char numbers[12];  // its length, mark and number of entries
  if (metadata_.Read(4, numbers, sizeof numbers) != sizeof numbers) return 0;
  uint64_t length = LoadBig<uint32_t>(numbers);
  // After a crash the old map may still be there, and its own number of entries tells its length.
  // The answer is 0 then, but map_ is filled and helps ReadAllBlocks.
  if (!length) length = 8 + uint64_t{LoadBig<uint32_t>(numbers + 8)} * kMapEntrySize;
  // Checked before the memory is taken, so a damaged length doesn't ask for gigabytes.
  if (!metadata_.Reaches(length + 8)) return 0;
  std::string bytes(length, '\0');
  BlockMap map;
  if (metadata_.Read(8, bytes.data(), static_cast<uint32_t>(length)) != length || !BlockMap::FromBytes(bytes, map))
    return 0;

  // Storing the map can make file 1 longer, which the map doesn't know.
  metadata_.Reaches(UINT64_MAX);
  for (size_t i = 0; i < metadata_.blocks_.size(); ++i)
    map.Set({metadata_.blocks_[i].start, 1, static_cast<uint32_t>(i)});
  bool fits = std::all_of(metadata_.blocks_.begin(), metadata_.blocks_.end(),
                          [&](const VFSFile::Block& block) { return map.Fits(block.start, block.length); });
  map_ = std::move(map);
  uint32_t last = map_.entries().back().start;
  BlockHeader header;
  return isMapStored_ && !metadata_.isBroken_ && fits && ReadHeader(last, header) ? last + header.length : 0;
}

std::vector<uint32_t> VFSVolume::FindAllFiles() {
  // A trusted map was never compared with the blocks. The first call does that, later ones use the
  // result.
  if (std::exchange(isMapTrusted_, false)) {
    ReadAllBlocks();
    RaiseNextNumber();
  }
  std::vector<uint32_t> found;
  for (const BlockMap::Entry& entry : map_.entries())
    if (entry.file > 1 && !entry.sequence) found.push_back(entry.file);
  return found;
}

// ---- Blocks that no map tells of ----

// Makes the map anew. The one that was stored helps where damage leaves a choice. Behind whatever is no block, it goes
// on with the next one.
VFSVolume::Blocks VFSVolume::ReadAllBlocks() {
  const BlockMap stored = std::exchange(map_, {});
  Blocks found;
  uint32_t start = 8;
  while (start < end_) {
    BlockHeader header{};
    uint32_t length = ReadHeader(start, header) ? LengthOf(start, header) : 0;
    // If the old map has a block beginning inside this one, and this one has no end mark where it
    // should end, it is cut short at that block.
    for (uint32_t next = stored.FirstBehind(start); next && next < start + length; next = stored.FirstBehind(next))
      if (BlockHeader other; ReadHeader(next, other) && !HasEndMark(start + length)) length = next - start;
    if (!length) header = {};
    // A free one that is longer can have been made of several.
    found.hasWrongHeader |= header.file && length != header.length;
    if (header.file && !header.sequence) {
      // When two blocks claim to begin a file, the one in the old map wins if it still does.
      // Otherwise the earlier one wins, unless only the later one looks like a real block. The
      // loser becomes free in the map.
      uint32_t known = stored.FirstBlockOf(header.file), other = map_.FirstBlockOf(header.file);
      if (!known || !IsFirstOf(header.file, known))
        known = other && (IsBlock(other) || !IsBlock(start)) ? other : start;
      found.hasWrongHeader |= known != start || other;  // two say that they begin the same file
      if (known != start)
        header.file = 0;
      else if (other)
        map_.Set({other, 0, 0});
    }
    uint32_t next = length ? start + length : FindBlock(start + 1, stored);
    if (!length) found.gaps.push_back({start, next - start});
    // A gap in the middle becomes a free entry; one that reaches the end gets none. Entries and
    // found.next grow together, so that the same index means the same block in MendChains.
    if (length || next < end_) {
      map_.Set({start, header.file, header.file ? header.sequence : 0});
      found.next.push_back(header.next);
    }
    start = next;
  }
  found.end = start;
  // The chain of file 1 may look different with the new map, so it is followed anew.
  metadata_.StartOver(8);
  return found;
}

// Nearly all are equally long: where another begins after that length, a different one is wrong. The last one of a
// volume can lead beyond the end, when it was to have the usual length or only lacks its end mark. 0: there is none.
uint32_t VFSVolume::LengthOf(uint32_t start, const BlockHeader& header) {
  uint32_t usual = start == 8 ? kFirstBlock : kNewBlock;
  BlockHeader next;
  // A length below the usual one needs its end mark as proof. If a header says 2048 but another
  // header begins 1024 further on, the answer is 1024.
  if (header.length < usual && HasEndMark(start + header.length)) return header.length;
  if (header.length == usual || start + usual == end_ || ReadHeader(start + usual, next)) return usual;
  return start + header.length <= end_ + 4 ? header.length : 0;
}
// Whether there is one where none needs to be: what a file holds can look like a header.
bool VFSVolume::IsBlock(uint32_t start) {
  BlockHeader header;
  uint32_t length = ReadHeader(start, header) ? LengthOf(start, header) : 0;
  return length >= kSmallestReused && (start + length > end_ || HasEndMark(start + length));
}
bool VFSVolume::HasEndMark(uint32_t end) {
  char mark[4];
  return end <= end_ && ReadAt(end - 4, mark, sizeof mark) && LoadBig<uint32_t>(mark) == kEndMark;
}
bool VFSVolume::IsFirstOf(uint32_t file, uint32_t start) {
  BlockHeader header;
  return ReadHeader(start, header) && header.file == file && !header.sequence;
}
uint32_t VFSVolume::FindBlock(uint32_t from, const BlockMap& stored) {  // or the end
  BlockHeader header;
  // Asking behind from - 1 includes from itself. The places in the old map are tried first, before
  // the bytes are searched for a mark.
  for (uint32_t next = stored.FirstBehind(from - 1); next; next = stored.FirstBehind(next))
    if (ReadHeader(next, header)) return next;
  constexpr uint32_t kPiece = 4096;
  // Each piece reads 3 bytes more than it advances, so that a mark lying across the border of two
  // pieces is found too.
  char mark[4], bytes[kPiece + sizeof mark - 1];
  StoreBig<uint32_t>(mark, kBlockMark);
  for (; from < end_; from += kPiece) {
    auto size = std::min<uint32_t>(sizeof bytes, end_ - from);
    if (!ReadAt(from, bytes, size)) continue;  // the disk can't read it
    std::string_view piece(bytes, size);
    for (size_t at = 0; (at = piece.find({mark, sizeof mark}, at)) != std::string_view::npos; ++at)
      if (IsBlock(from + static_cast<uint32_t>(at))) return from + static_cast<uint32_t>(at);
  }
  return end_;
}

// ---- What a crash leaves ----

// The file became longer before a block was written there, or not all of its header arrived.
bool VFSVolume::IsUnwritten(Space gap) {
  // A longer gap counts as unwritten if its header is all zero. A shorter one must be at the very
  // end and be zero or begin like a block mark.
  if (gap.length >= kFrameSize) return IsZero({gap.start, kHeaderSize});
  char found[4], mark[4];
  StoreBig<uint32_t>(mark, kBlockMark);
  uint32_t size = std::min<uint32_t>(gap.length, sizeof mark);
  bool isBegun = ReadAt(gap.start, found, size) && !memcmp(found, mark, size);
  return gap.start + gap.length == end_ && (isBegun || IsZero(gap));
}

// False: there is something else, and all stays as it is.
bool VFSVolume::Mend(const Blocks& found) {
  // All gaps are checked before the first byte is written.
  for (Space gap : found.gaps)
    if (!IsUnwritten(gap)) return false;
  if (found.hasWrongHeader || !BeginChange() || (found.end > end_ && !EndLastBlock())) return false;
  // Must come before FreeGap, which can add entries and so shift the indexes that found.next
  // shares with the map.
  MendChains(found.next);
  for (Space gap : found.gaps) FreeGap(gap);
  return wasMended_ = CutOff();
}

bool VFSVolume::EndLastBlock() {  // it has as much as is there
  uint32_t start = map_.entries().back().start;
  BlockHeader header;
  if (!ReadHeader(start, header)) return false;
  // If 600 bytes of a block of 1024 are there, it becomes one of 604, with its end mark right
  // behind them.
  header.length = std::min(header.length, end_ - start + 4);
  char bytes[kHeaderSize];
  StoreHeader(bytes, header);
  end_ = fileEnd_ = start + header.length;
  return WriteAt(start, bytes, sizeof bytes) && WriteLongAt(end_ - 4, kEndMark);
}

// A chain can lead to a block that was never written, and blocks can have been written that none leads to.
void VFSVolume::MendChains(const std::vector<uint32_t>& next) {
  const std::vector<BlockMap::Entry>& entries = map_.entries();
  std::vector<bool> isReached(entries.size());
  // Follows each file from its first block and marks what it reaches. Where the successor isn't
  // the same file's next block, the chain is ended there. Blocks that no chain reached are freed;
  // that only replaces entries, so the indexes stay valid.
  for (size_t first = 0; first < entries.size(); ++first) {
    if (!entries[first].file || entries[first].sequence) continue;
    for (size_t at = first; at < entries.size();) {
      isReached[at] = true;
      size_t to = map_.IndexOf({next[at], entries[at].file, entries[at].sequence + 1});
      if (next[at] && to == entries.size()) WriteNextAt(entries[at].start, 0);
      at = to;
    }
  }
  for (size_t i = 0; i < entries.size(); ++i)
    if (entries[i].file && !isReached[i]) Free(entries[i].start);
}

bool VFSVolume::IsZero(Space space) {
  char bytes[4096];
  for (uint32_t done = 0, size; done < space.length; done += size) {
    size = std::min<uint32_t>(sizeof bytes, space.length - done);
    // What can't be read doesn't count as zero.
    if (!ReadAt(space.start + done, bytes, size)) return false;
    if (std::any_of(bytes, bytes + size, [](char each) { return each; })) return false;
  }
  return true;
}
void VFSVolume::FreeGap(Space gap) {
  uint32_t end = gap.start + gap.length;
  // Nothing needs to be kept here, so the volume ends earlier; Mend shortens the file afterwards.
  if (end == end_ && (gap.length < kFrameSize || IsZero(gap))) {
    end_ = gap.start;
    return;
  }
  for (uint32_t start = gap.start, length; start < end; start += length) {
    // The last piece takes the rest, so none is too small for a block: 3000 bytes become 1024 and
    // 1976.
    length = end - start < 2 * kNewBlock ? end - start : kNewBlock;
    char header[kHeaderSize];
    StoreHeader(header, {0, 0, length, 0});
    WriteAt(start, header, sizeof header);
    WriteLongAt(start + length - 4, kEndMark);
    map_.Set({start, 0, 0});
  }
}

// ---- Beside another program ----

bool VFSVolume::HasChanged() {
  uint64_t last = changeMark_;
  if (isShared_) changeMark_ = file_->ChangeMark();
  if (changeMark_ == last) return false;
  windows_ = {};
  return true;
}
// Open files stay usable: each starts over at its first block in the new map. A file that is gone
// gets 0 and is empty.
void VFSVolume::ReadAnew() {
  windows_ = {};
  metadata_.StartOver(8);
  map_ = {};
  Load();
  for (auto& [number, open] : open_)
    if (auto file = open.lock()) file->StartOver(map_.FirstBlockOf(number));
}

// ---- Storing ----

bool VFSVolume::Flush() {
  // After a failed flush it is unknown what reached the disk, so from then on WriteAt refuses
  // every write.
  if (canWrite_ && !file_->FlushToDisk()) canWrite_ = false;
  return canWrite_;
}
bool VFSVolume::FlushToDisk() { return canWrite_ && StoreMap() && Flush(); }

bool VFSVolume::StoreMap() {
  if (isMapStored_) return true;
  std::string bytes = map_.ToBytes();
  auto length = static_cast<uint32_t>(bytes.size());
  // The length goes last, behind a flush, because it declares the map valid: a crash before that
  // leaves 0. Cutting off matters too, since Load compares the end of the last block with the
  // length of the file.
  return isMapStored_ = metadata_.Write(8, bytes.data(), length) && CutOff() && Flush() &&
                        metadata_.WriteLong(4, length) && Flush();
}
// New blocks need room before they are written: then a full disk is noticed while the volume is as it was. While small
// files are written it is more than that: to bring a file to the disk whose length has changed takes twice as long.
bool VFSVolume::MakeRoom(uint32_t end) {
  static constexpr char kNothing[kAhead] = {};
  if (end <= fileEnd_) return true;
  bool isAtOnce = end - end_ > kAhead;  // so many are written without a buffer, which tells as well
  // In a volume of 48 bytes the first new block makes the file 16432 long. That is room for 16
  // blocks of 1024, so the next 15 need no call.
  if (!isAtOnce && end_ <= kLongestVolume - kAhead && WriteAt(end_, kNothing, kAhead)) {
    fileEnd_ = end_ + kAhead;
    return true;
  }
  fileEnd_ = end;
  return isAtOnce || file_->SetLength(end);
}
bool VFSVolume::CutOff() {
  fileEnd_ = end_;
  return file_->GetLength() == end_ || file_->SetLength(end_);
}

bool VFSVolume::BeginChange() {  // to what the map tells
  if (canWrite_ && !hasMark_) hasMark_ = WriteLongAt(0, kVolumeMark) && WriteLongAt(4, kVersion);
  if (!canWrite_ || !isMapStored_) return canWrite_;
  // The 0 must be on the disk before any other change, or a crash could leave an outdated map that
  // looks valid. Offset 4 lies in the first block of file 1, so this write doesn't append, which
  // would lead back here.
  if (!metadata_.WriteLong(4, 0) || !Flush()) return false;
  isMapStored_ = false;
  return true;
}

// ---- Files and blocks ----

std::shared_ptr<VFSFile> VFSVolume::CreateFile(std::string_view contents, uint32_t number) {
  bool isNew = !number;
  if (isNew) number = nextNumber_;
  if (!number || !BeginChange() || (isNew && !metadata_.WriteLong(0, number + 1))) return nullptr;
  if (isNew) ++nextNumber_;
  auto file = std::make_shared<VFSFile>(*this, number, 0);
  if (!file->Write(0, contents.data(), static_cast<uint32_t>(contents.size()))) return nullptr;
  open_[number] = file;
  return file;
}
std::shared_ptr<VFSFile> VFSVolume::OpenFile(uint32_t number) {
  // Callers share one VFSFile for each number. Its destructor removes the entry.
  if (auto open = open_.find(number); open != open_.end()) return open->second.lock();
  uint32_t start = map_.FirstBlockOf(number);
  // File 1 is the volume's own and isn't handed out.
  auto file = start && number != 1 ? std::make_shared<VFSFile>(*this, number, start) : nullptr;
  if (!file || !file->LoadNext()) return nullptr;
  open_[number] = file;
  return file;
}

bool VFSVolume::DeleteFile(uint32_t number) {
  // An open file can't be deleted; one that doesn't exist counts as deleted.
  if (IsOpen(number) || !BeginChange()) return false;
  auto file = OpenFile(number);
  if (!file) return true;
  file->Reaches(UINT64_MAX);
  // The first block goes first: after a crash in between, no chain leads to the others and
  // MendChains frees them.
  return std::all_of(file->blocks_.begin(), file->blocks_.end(), [&](auto& block) { return Free(block.start); });
}
bool VFSVolume::Free(uint32_t start) {
  // File number 0 means free. The length stays, as it leads to the next block when all are read.
  if (!WriteLongAt(start + 4, 0)) return false;
  map_.Set({start, 0, 0});
  return true;
}

// Room for so many bytes, or for the first of them; none: the volume is full. A free block stays as it is until a file
// has it.
std::vector<VFSVolume::Space> VFSVolume::FindSpace(uint32_t bytes) {
  std::vector<Space> found;
  uint32_t room = 0;
  auto isEnough = [&] { return room >= bytes || found.size() == kBlocksAtOnce; };
  auto add = [&](uint32_t start, uint32_t length) {
    found.push_back({start, length});
    room += length - kFrameSize;
  };
  std::set<uint32_t>& free = map_.free();
  // Free blocks are used first, from the front of the volume, and new ones behind its end only for
  // the rest. For 3000 bytes in new blocks three give 2976, so a fourth is added.
  while (!free.empty() && !isEnough()) {
    uint32_t start = *free.begin();
    free.erase(free.begin());  // nobody needs to look at one again that doesn't do
    BlockHeader header;
    bool isFree = ReadHeader(start, header) && !header.file && map_.Fits(start, header.length);
    if (isFree && header.length >= kSmallestReused && header.length <= kLargestReused) add(start, header.length);
  }
  for (uint32_t start = end_; !isEnough() && start <= kLongestVolume - kNewBlock; start += kNewBlock)
    add(start, kNewBlock);
  return found;
}

// ---- Bytes ----

bool VFSVolume::ReadHeader(uint32_t start, BlockHeader& header) {
  char bytes[kHeaderSize];
  // The first test keeps the subtraction from going below 0.
  if (end_ < kFrameSize || start > end_ - kHeaderSize || !ReadAt(start, bytes, sizeof bytes)) return false;
  auto length = LoadBig<double>(bytes + 12), next = LoadBig<double>(bytes + 20);
  if (LoadBig<uint32_t>(bytes) != kBlockMark || !IsPlace(length) || length < kFrameSize) return false;
  if (length > kLongestVolume - start) return false;
  // A successor that is no valid place becomes kNowhere rather than 0, which would look like a
  // regular end of the chain.
  header = {LoadBig<uint32_t>(bytes + 4), LoadBig<uint32_t>(bytes + 8), static_cast<uint32_t>(length),
            IsPlace(next) ? static_cast<uint32_t>(next) : kNowhere};
  return true;
}
// Another program can have given the block to another file. Its header is read together with its data.
bool VFSVolume::HasBlock(uint32_t start, uint32_t length, uint32_t file, size_t sequence) {
  BlockHeader header;
  return WindowAt(start, length) && ReadHeader(start, header) && header.file == file && header.sequence == sequence;
}

bool VFSVolume::ReadAt(uint32_t start, void* buffer, uint32_t count) {
  for (auto* to = static_cast<char*>(buffer); count;) {
    const Window* window = WindowAt(start, 1);
    if (!window) return false;
    uint32_t skipped = start - window->start, piece = std::min(count, window->held - skipped);
    memcpy(to, window->bytes.get() + skipped, piece);
    to += piece;
    start += piece;
    count -= piece;
  }
  return true;
}

// One that holds so many bytes, if there are as many; null: they can't be read. It becomes the first.
const VFSVolume::Window* VFSVolume::WindowAt(uint32_t start, uint32_t count) {
  constexpr uint32_t kSmallest = 4096, kLargest = 256 * 1024;
  auto has = [&](const Window& each) {
    // If start lies before the window, the unsigned difference wraps to a huge number and the test
    // fails.
    return start - each.start < each.held && each.held - (start - each.start) >= count;
  };
  if (has(windows_[0])) return &windows_[0];
  auto found = std::find_if(windows_.begin(), windows_.end(), has);
  bool isHeld = found != windows_.end();
  if (!isHeld) {
    // Reading on behind a window, or up to 32 bytes further to step over an end mark and a header,
    // doubles its size: from 4096 to 256 KB in six steps. A jump elsewhere begins small again and
    // takes the last window, the one unused for longest.
    found = std::find_if(windows_.begin(), windows_.end(), [&](const Window& each) {
      return each.held && start > each.start && start <= each.start + each.held + kFrameSize;
    });
    bool goesOn = found != windows_.end();
    if (!goesOn) --found;
    found->size = goesOn ? std::min(found->size * 2, kLargest) : kSmallest;
    // Emptied before reading, so that a failed read doesn't leave bytes under a wrong place.
    found->held = 0;
    if (found->size > found->room) found->bytes = std::make_unique_for_overwrite<char[]>(found->room = found->size);
    int32_t got = 0;
    if (!file_->SeekFromStart(start) || !file_->ReadData(found->bytes.get(), found->size, &got) || got <= 0)
      return nullptr;
    found->start = start;
    found->held = static_cast<uint32_t>(got);
  }
  std::rotate(windows_.begin(), found, found + 1);
  return &windows_[0];
}

bool VFSVolume::WriteAt(uint32_t start, const void* bytes, uint32_t count) {
  // Windows that overlap the written range are emptied and read again when needed, whether the
  // write succeeds or not.
  for (Window& each : windows_)
    if (start < each.start + each.held && each.start < start + count) each.held = 0;
  return canWrite_ && file_->SeekFromStart(start) && file_->WriteData(bytes, count);
}
bool VFSVolume::WriteNextAt(uint32_t start, uint32_t next) {
  char number[8];
  StoreBig<double>(number, next);
  // The successor is at byte 20 of the header, as StoreHeader puts it.
  return WriteAt(start + 20, number, sizeof number);
}
bool VFSVolume::WriteLongAt(uint32_t start, uint32_t value) {
  char number[4];
  StoreBig<uint32_t>(number, value);
  return WriteAt(start, number, sizeof number);
}
}  // namespace qz
