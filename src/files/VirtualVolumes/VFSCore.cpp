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
constexpr uint32_t kNewBlock = 1024, kSmallestReused = 256, kLargestReused = 16384;
constexpr uint32_t kLongestVolume = INT32_MAX;
constexpr uint32_t kMapEntrySize = 12;
constexpr size_t kBlocksAtOnce = 256;        // that are written together
constexpr uint32_t kAhead = kLargestReused;  // what a crash leaves of it can be used again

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
bool IsPlace(double value, uint32_t end) { return value >= 0 && value <= end && value == std::floor(value); }
}  // namespace

// ---- Files ----

VFSFile::~VFSFile() { volume_.open_.erase(number_); }

void VFSFile::Add(uint32_t start, uint32_t length) {
  blocks_.push_back({start, length, Length() + length - kFrameSize});
}

void VFSFile::StartOver(uint32_t start) {
  blocks_.clear();
  next_ = start;
  isBroken_ = false;
}
bool VFSFile::LoadNext() {
  if (isBroken_ || !next_) return false;
  BlockHeader header;
  bool isOurs = volume_.ReadHeader(next_, header) && header.file == number_ && header.sequence == blocks_.size() &&
                volume_.map_.Fits(next_, header.length);
  if (!isOurs) return !(isBroken_ = true);
  Add(next_, header.length);
  next_ = header.next;
  return true;
}
bool VFSFile::Reaches(uint64_t position) {
  while (Length() < position && LoadNext()) {
  }
  return !isBroken_ && Length() >= position;
}

size_t VFSFile::BlockAt(uint64_t position) {
  while (Length() <= position)
    if (!LoadNext()) return blocks_.size();
  auto has = [&](size_t at) {
    return at < blocks_.size() && position < blocks_[at].end && (!at || position >= blocks_[at - 1].end);
  };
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
    if (isBroken_ || at == blocks_.size()) break;
    uint32_t piece = std::min(count - got, blocks_[at].end - static_cast<uint32_t>(position));
    if (!volume_.ReadAt(blocks_[at].PlaceOf(position), static_cast<char*>(buffer) + got, piece)) break;
    got += piece;
    position += piece;
  }
  return got;
}

bool VFSFile::Write(uint64_t position, const void* bytes, uint32_t count) {
  if (!volume_.canWrite_) return false;
  for (auto* from = static_cast<const char*>(bytes); count;) {
    size_t at = BlockAt(position);
    if (isBroken_ || (at == blocks_.size() && position != Length())) return false;
    uint32_t done;
    if (at == blocks_.size()) {
      done = Append(from, count);
      if (!done) return false;
    } else {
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
  while (!Reaches(length))
    if (!Write(Length(), kNothing, static_cast<uint32_t>(std::min<uint64_t>(length - Length(), sizeof kNothing))))
      return false;
  return true;
}

// Whole blocks, those that lie together at once. The rest of the last one is zero.
bool VFSFile::WriteBlocks(size_t from, const char* bytes, uint32_t count) {
  std::string run;
  uint32_t start = blocks_[from].start;
  for (size_t i = from; count; ++i) {
    const Block& block = blocks_[i];
    size_t at = run.size();
    run.resize(at + block.length);
    uint32_t next = i + 1 < blocks_.size() ? blocks_[i + 1].start : next_;
    StoreHeader(run.data() + at, {number_, static_cast<uint32_t>(i), block.length, next});
    uint32_t piece = std::min(count, block.length - kFrameSize);
    memcpy(run.data() + at + kHeaderSize, bytes, piece);
    StoreBig<uint32_t>(run.data() + run.size() - 4, kEndMark);
    bytes += piece;
    count -= piece;
    if (count && next == block.start + block.length) continue;
    if (!volume_.WriteAt(start, run.data(), static_cast<uint32_t>(run.size()))) return false;
    run.clear();
    start = next;
  }
  return true;
}

// The new blocks are whole before the file has them.
uint32_t VFSFile::Append(const char* bytes, uint32_t count) {
  if (!volume_.BeginChange()) return 0;
  size_t first = blocks_.size();
  uint32_t before = Length();
  for (const VFSVolume::Space& space : volume_.FindSpace(count)) Add(space.start, space.length);
  if (blocks_.size() == first) return 0;
  uint32_t taken = std::min(count, Length() - before);
  uint32_t end = volume_.end_;
  for (size_t i = first; i < blocks_.size(); ++i) end = std::max(end, blocks_[i].start + blocks_[i].length);
  if (!volume_.MakeRoom(end) || !WriteBlocks(first, bytes, taken) ||
      (first && !volume_.WriteNextAt(blocks_[first - 1].start, blocks_[first].start))) {
    for (size_t i = first; i < blocks_.size(); ++i)  // those that were free are so again
      if (blocks_[i].start < volume_.end_) volume_.Free(blocks_[i].start);
    blocks_.resize(first);
    volume_.CutOff();
    return 0;
  }
  for (size_t i = first; i < blocks_.size(); ++i)
    volume_.map_.Set({blocks_[i].start, number_, static_cast<uint32_t>(i)});
  volume_.end_ = end;
  return taken;
}

// ---- The block map ----

void BlockMap::Set(Entry entry) {
  auto isBefore = [](const Entry& a, const Entry& b) { return a.start < b.start; };
  auto at = entries_.empty() || entries_.back().start < entry.start
                ? entries_.end()
                : std::lower_bound(entries_.begin(), entries_.end(), entry, isBefore);
  if (at == entries_.end() || at->start != entry.start) {
    entries_.insert(at, entry);
  } else {
    auto first = at->sequence ? first_.end() : first_.find(at->file);
    if (first != first_.end() && first->second == entry.start) first_.erase(first);
    *at = entry;
  }
  if (!entry.file)
    free_.insert(free_.end(), entry.start);
  else
    free_.erase(entry.start);
  if (entry.file && !entry.sequence) first_.emplace(entry.file, entry.start);
}
uint32_t BlockMap::FirstBlockOf(uint32_t file) const {
  auto found = first_.find(file);
  return found == first_.end() ? 0 : found->second;
}

bool BlockMap::Has(const Entry& entry) const {
  auto isBefore = [](const Entry& a, const Entry& b) { return a.start < b.start; };
  auto at = std::lower_bound(entries_.begin(), entries_.end(), entry, isBefore);
  return at != entries_.end() && *at == entry;
}
bool BlockMap::Fits(uint32_t start, uint32_t length) const {
  auto isBefore = [](uint32_t place, const Entry& entry) { return place < entry.start; };
  auto next = std::upper_bound(entries_.begin(), entries_.end(), start, isBefore);
  return next == entries_.end() || next->start == start + length;
}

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
  if (bytes.size() - 8 != uint64_t{LoadBig<uint32_t>(bytes.data() + 4)} * kMapEntrySize) return false;
  uint32_t last = 0;
  for (const char* at = bytes.data() + 8; at < bytes.data() + bytes.size(); at += kMapEntrySize) {
    Entry entry{LoadBig<uint32_t>(at), LoadBig<uint32_t>(at + 4), LoadBig<uint32_t>(at + 8)};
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
  StoreHeader(bytes.data() + 8, {1, 0, kFrameSize + 8, 0});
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

bool VFSVolume::Load() {
  uint64_t length = file_->GetLength();
  if (length < 8 + kFrameSize || length > kLongestVolume) return false;  // a pipe has none, and could wait for ever
  end_ = fileEnd_ = static_cast<uint32_t>(length);
  char start[8], numbers[8];
  if (!ReadAt(0, start, sizeof start)) return false;
  if (LoadBig<uint32_t>(start) != kVolumeMark || LoadBig<uint32_t>(start + 4) > kVersion) return false;
  if (metadata_.Read(0, numbers, sizeof numbers) != sizeof numbers) return false;
  nextNumber_ = LoadBig<uint32_t>(numbers);
  isMapStored_ = LoadBig<uint32_t>(numbers + 4) != 0;
  if (!LoadMap() && !ReadAllBlocks()) return false;
  uint32_t highest = 1;
  for (const BlockMap::Entry& entry : map_.entries()) highest = std::max(highest, entry.file);
  if (nextNumber_ <= highest) nextNumber_ = highest + 1;  // 0, if there are no more
  return true;
}

bool VFSVolume::LoadMap() {
  char number[4];
  if (!isMapStored_ || metadata_.Read(4, number, sizeof number) != sizeof number) return false;
  uint32_t length = LoadBig<uint32_t>(number);
  if (!metadata_.Reaches(uint64_t{length} + 8)) return false;
  std::string bytes(length, '\0');
  BlockMap map;
  if (metadata_.Read(8, bytes.data(), length) != length || !BlockMap::FromBytes(bytes, map)) return false;

  // Storing the map can make file 1 longer, which the map doesn't know.
  metadata_.Reaches(UINT64_MAX);
  for (size_t i = 0; i < metadata_.blocks_.size(); ++i)
    map.Set({metadata_.blocks_[i].start, 1, static_cast<uint32_t>(i)});
  uint32_t last = map.entries().back().start;
  BlockHeader header;
  if (metadata_.isBroken_ || !ReadHeader(last, header) || last + header.length != end_) return false;
  for (const VFSFile::Block& block : metadata_.blocks_)
    if (!map.Fits(block.start, block.length)) return false;
  map_ = std::move(map);
  return isMapTrusted_ = true;
}
bool VFSVolume::ReadMapAgain() {
  if (!std::exchange(isMapTrusted_, false)) return false;
  BlockMap stored = map_;
  if (ReadAllBlocks()) return true;
  map_ = std::move(stored);
  return false;
}

bool VFSVolume::ReadAllBlocks() {
  map_ = {};
  std::vector<BlockMap::Entry> links;  // where the next block of a chain must be, and which that is
  for (uint32_t start = 8; start < end_;) {
    BlockHeader header;
    if (!ReadHeader(start, header)) {
      if (!FreeTheRest(start)) return false;
      break;
    }
    map_.Set({start, header.file, header.file ? header.sequence : 0});
    if (header.file && header.next) links.push_back({header.next, header.file, header.sequence + 1});
    start += header.length;
  }
  if (canWrite_ && BeginChange()) MendChains(links);
  metadata_.StartOver(8);
  return true;
}

// What a crash left of the last blocks: nothing but zero, where the file had become longer; or less than a block.
bool VFSVolume::FreeTheRest(uint32_t start) {
  uint32_t rest = end_ - start;
  char found[kHeaderSize] = {};
  if (!ReadAt(start, found, std::min(rest, kHeaderSize))) return false;
  bool isUnwritten = std::all_of(found, found + sizeof found, [](char each) { return !each; });
  bool isUnfinished = rest < kNewBlock && (rest < 4 || LoadBig<uint32_t>(found) == kBlockMark);
  if (!isUnwritten && !isUnfinished) return false;
  uint32_t length = std::max(rest, kFrameSize);
  if (!canWrite_ || length > kLongestVolume - start) return true;
  char header[kHeaderSize];
  StoreHeader(header, {0, 0, length, 0});
  if (!BeginChange() || !WriteAt(start, header, kHeaderSize) || !WriteLongAt(start + length - 4, kEndMark))
    return false;
  end_ = start + length;
  map_.Set({start, 0, 0});
  return true;
}

// A crash can leave a block that leads to one that was never written, or one that none leads to.
void VFSVolume::MendChains(const std::vector<BlockMap::Entry>& links) {
  std::set<uint32_t> linked;
  for (const BlockMap::Entry& link : links)
    if (map_.Has(link)) linked.insert(link.start);
  std::vector<uint32_t> lost;
  for (const BlockMap::Entry& entry : map_.entries()) {
    BlockHeader header;
    bool isLost = !map_.FirstBlockOf(entry.file) || (entry.sequence && !linked.contains(entry.start));
    if (entry.file > 1 && isLost)
      lost.push_back(entry.start);
    else if (entry.file && ReadHeader(entry.start, header) && header.next &&
             !map_.Has({header.next, entry.file, entry.sequence + 1}))
      WriteNextAt(entry.start, 0);
  }
  for (uint32_t start : lost) Free(start);
}

bool VFSVolume::Close() {
  if (!file_) return true;
  bool isStored = !canWrite_ || StoreMap();
  bool isClosed = file_->Close();
  file_.reset();
  return isStored && isClosed;
}

bool VFSVolume::Flush() {
  if (canWrite_ && !file_->FlushToDisk()) canWrite_ = false;
  return canWrite_;
}
bool VFSVolume::FlushToDisk() { return canWrite_ && StoreMap() && Flush(); }

bool VFSVolume::StoreMap() {
  if (isMapStored_) return true;
  std::string bytes = map_.ToBytes();
  auto length = static_cast<uint32_t>(bytes.size());
  return isMapStored_ = metadata_.Write(8, bytes.data(), length) && CutOff() && Flush() &&
                        metadata_.WriteLong(4, length) && Flush();
}
// New blocks need room before they are written: then a full disk is noticed while the volume is as it was. While small
// files are written it is more than that: to bring a file to the disk whose length has changed takes twice as long.
bool VFSVolume::MakeRoom(uint32_t end) {
  static constexpr char kNothing[kAhead] = {};
  if (end <= fileEnd_) return true;
  bool isAtOnce = end - end_ > kAhead;  // so many are written without a buffer, which tells as well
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
  if (!canWrite_ || !isMapStored_) return canWrite_;
  if (!metadata_.WriteLong(4, 0) || !Flush()) return false;
  isMapStored_ = false;
  return true;
}

// ---- Files and blocks ----

std::shared_ptr<VFSFile> VFSVolume::CreateFile(std::string_view contents) {
  uint32_t number = nextNumber_;
  if (!number || !BeginChange() || !metadata_.WriteLong(0, number + 1)) return nullptr;
  ++nextNumber_;
  auto file = std::make_shared<VFSFile>(*this, number, 0);
  if (!file->Write(0, contents.data(), static_cast<uint32_t>(contents.size()))) return nullptr;
  open_[number] = file;
  return file;
}
std::shared_ptr<VFSFile> VFSVolume::OpenFile(uint32_t number) {
  if (auto open = open_.find(number); open != open_.end()) return open->second.lock();
  uint32_t start = map_.FirstBlockOf(number);
  auto file = start && number != 1 ? std::make_shared<VFSFile>(*this, number, start) : nullptr;
  if (!file || !file->LoadNext()) return nullptr;
  open_[number] = file;
  return file;
}

bool VFSVolume::DeleteFile(uint32_t number) {
  if (IsOpen(number)) return false;
  auto file = OpenFile(number);
  if (!file || !BeginChange()) return false;
  file->Reaches(UINT64_MAX);
  return std::all_of(file->blocks_.begin(), file->blocks_.end(), [&](auto& block) { return Free(block.start); });
}
bool VFSVolume::Free(uint32_t start) {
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
  while (!free.empty() && !isEnough()) {
    uint32_t start = *free.begin();
    free.erase(free.begin());  // nobody needs to look at one again that doesn't do
    BlockHeader header;
    if (!ReadHeader(start, header) || !map_.Fits(start, header.length)) continue;
    if (header.file)
      map_.Set({start, header.file, header.sequence});
    else if (header.length >= kSmallestReused && header.length <= kLargestReused)
      add(start, header.length);
  }
  for (uint32_t start = end_; !isEnough() && start <= kLongestVolume - kNewBlock; start += kNewBlock)
    add(start, kNewBlock);
  return found;
}

// ---- Bytes ----

bool VFSVolume::ReadHeader(uint32_t start, BlockHeader& header) {
  char bytes[kHeaderSize];
  if (end_ < kFrameSize || start > end_ - kFrameSize || !ReadAt(start, bytes, sizeof bytes)) return false;
  auto length = LoadBig<double>(bytes + 12), next = LoadBig<double>(bytes + 20);
  if (LoadBig<uint32_t>(bytes) != kBlockMark || length < kFrameSize) return false;
  if (!IsPlace(length, end_ - start) || !IsPlace(next, end_)) return false;
  header = {LoadBig<uint32_t>(bytes + 4), LoadBig<uint32_t>(bytes + 8), static_cast<uint32_t>(length),
            static_cast<uint32_t>(next)};
  return true;
}

bool VFSVolume::ReadAt(uint32_t start, void* buffer, uint32_t count) {
  for (auto* to = static_cast<char*>(buffer); count;) {
    uint32_t skipped = start - windowStart_;  // wraps before the window
    if (skipped >= windowHeld_) {
      if (!FillWindow(start)) return false;
      continue;
    }
    uint32_t piece = std::min(count, windowHeld_ - skipped);
    memcpy(to, window_.get() + skipped, piece);
    to += piece;
    start += piece;
    count -= piece;
  }
  return true;
}
bool VFSVolume::FillWindow(uint32_t start) {
  constexpr uint32_t kSmallest = 4096, kLargest = 256 * 1024;
  bool goesOn = windowHeld_ && start - (windowStart_ + windowHeld_) < kFrameSize;
  windowSize_ = goesOn ? std::min(windowSize_ * 2, kLargest) : kSmallest;
  windowHeld_ = 0;
  if (!window_) window_ = std::make_unique_for_overwrite<char[]>(kLargest);
  int32_t got = 0;
  if (!file_->SeekFromStart(start) || !file_->ReadData(window_.get(), windowSize_, &got) || got <= 0) return false;
  windowStart_ = start;
  windowHeld_ = static_cast<uint32_t>(got);
  return true;
}

bool VFSVolume::WriteAt(uint32_t start, const void* bytes, uint32_t count) {
  if (start < windowStart_ + windowHeld_ && windowStart_ < start + count) windowHeld_ = 0;
  return canWrite_ && file_->SeekFromStart(start) && file_->WriteData(bytes, count);
}
bool VFSVolume::WriteNextAt(uint32_t start, uint32_t next) {
  char number[8];
  StoreBig<double>(number, next);
  return WriteAt(start + 20, number, sizeof number);
}
bool VFSVolume::WriteLongAt(uint32_t start, uint32_t value) {
  char number[4];
  StoreBig<uint32_t>(number, value);
  return WriteAt(start, number, sizeof number);
}
}  // namespace qz
