#include "database/file/RecordTree.h"

#include <algorithm>

#include "platform/ByteOrder.h"

namespace qz::database {
namespace {
constexpr size_t kDeepest = 32, kIndexHeaderSize = 12;

std::string_view At(const Block& block, const Block::Entry& entry) {
  return block.records().substr(entry.offset, entry.length);
}
}  // namespace

std::string_view RecordTree::Position::record() const { return At(*steps_.back().block, entry()); }

// Index records count whatever their state: live rows may lie below.
bool RecordTree::Prepare(Block& block) {
  if (block.hasEntries) return true;
  block.entries.clear();
  block.keys.Clear();
  std::string_view records = block.records();
  bool isIndex = block.type() == BlockType::kIndex;
  if (!isIndex && block.type() != leaves_) return file_->Fail(kIOError);
  for (size_t at = 0; at < records.size();) {
    auto record = FirstRecord(records.substr(at), block.type());
    if (!record) return file_->Fail(kIOError);
    if (isIndex || IsLive(*record)) AddEntry(block, block.entries.size(), at, *record);
    at += record->size();
  }
  if (isIndex && block.entries.empty()) return file_->Fail(kIOError);
  block.CountBytes();
  return block.hasEntries = true;
}

bool RecordTree::Enter(uint32_t number, Position& at) {
  if (at.steps_.size() >= kDeepest || ++at.visited_ > file_->count()) return file_->Fail(kIOError);
  BlockUse block = file_->Use(number);
  if (!block || !Prepare(*block)) return false;
  for (const Position::Step& above : at.steps_)
    if (&*above.block == &*block) return file_->Fail(kIOError);
  at.steps_.push_back({std::move(block), 0});
  return true;
}

void RecordTree::AddEntry(Block& block, size_t index, size_t offset, std::string_view record) {
  block.entries.insert(block.entries.begin() + static_cast<std::ptrdiff_t>(index),
                       {static_cast<uint16_t>(offset), static_cast<uint16_t>(record.size())});
  if (block.type() == BlockType::kIndex)
    block.keys.Insert(index, record.substr(kIndexHeaderSize));
  else
    block.keys.Insert(index, keyOf_(record));
}

// To the place in a leaf, which may be behind its last record. A key equal to a node's lies at the end of the child
// before it. The first child has all smaller keys, whatever its own says: others before it may have gone.
bool RecordTree::Descend(std::string_view key, Position& at) {
  bool hasRoot = at && at.steps_[0].block->number == root_ && Prepare(*at.steps_[0].block);
  at.steps_.erase(at.steps_.begin() + hasRoot, at.steps_.end());
  at.visited_ = 0;
  for (uint32_t number = root_;;) {
    if (!std::exchange(hasRoot, false) && !Enter(number, at)) return false;
    Position::Step& step = at.steps_.back();
    bool isIndex = step.block->type() == BlockType::kIndex;
    step.index = step.block->keys.Find(key, isIndex) - isIndex;
    if (!isIndex) return true;
    number = LoadBig<uint32_t>(At(*step.block, step.block->entries[step.index]).data() + 8);
  }
}

bool RecordTree::SkipEnds(Position& at) {
  while (at) {
    Position::Step& step = at.steps_.back();
    if (step.index >= step.block->entries.size()) {
      at.steps_.pop_back();
      if (at) ++at.steps_.back().index;
    } else if (step.block->type() != BlockType::kIndex) {
      return true;
    } else if (!Enter(LoadBig<uint32_t>(at.record().data() + 8), at)) {
      return false;
    }
  }
  return true;
}

bool RecordTree::Find(std::string_view key, Position& at) { return Descend(key, at) && SkipEnds(at); }
bool RecordTree::Next(Position& at) {
  ++at.steps_.back().index;
  return SkipEnds(at);
}

char* RecordTree::Change(Position& at) {
  Block& block = *at.steps_.back().block;
  file_->Change(block);
  return block.bytes + kBlockHeaderSize + at.entry().offset;
}

bool RecordTree::Delete(Position& at) {
  if (!file_->Reserve(0)) return false;
  char* header = Change(at);
  StoreBig<uint32_t>(header + 2, file_->transaction());
  header[2] = 'D';
  auto& entries = at.steps_.back().block->entries;
  entries.erase(entries.begin() + static_cast<std::ptrdiff_t>(at.steps_.back().index));
  at.steps_.back().block->keys.Erase(at.steps_.back().index);
  if (entries.empty()) Prune(at);
  file_->Moved();
  at = {};
  return true;
}

// The records of a block, one of them another; in two parts where they don't fit into one, or three where they are
// long. Those behind it will often grow as well.
static std::vector<std::string> Halves(const Block& block, size_t index, std::string_view record) {
  size_t total = record.size();
  for (size_t i = 0; i < block.entries.size(); ++i) total += i == index ? 0 : block.entries[i].length;
  std::vector<std::string> halves(1);
  for (size_t i = 0; i < block.entries.size(); ++i) {
    std::string_view each = i == index ? record : At(block, block.entries[i]);
    bool isHalf = halves.size() == 1 && total > kLongestRecord && halves[0].size() >= total / 2;
    if (isHalf || halves.back().size() + each.size() > kLongestRecord) halves.emplace_back();
    halves.back() += each;
  }
  return halves;
}

bool RecordTree::Replace(Position& at, std::string_view record) {
  Position::Step& leaf = at.steps_.back();
  Block& block = *leaf.block;
  auto entry = block.entries.begin() + static_cast<std::ptrdiff_t>(leaf.index);
  size_t offset = entry->offset, next = offset + entry->length, used = block.records().size();
  size_t change = record.size() - entry->length;  // it wraps where the record becomes shorter
  bool fits = used + change <= kLongestRecord;
  if (!file_->Reserve(fits ? 0 : MostAdded(at))) return false;
  file_->Change(block);
  if (!fits) {
    file_->Moved();
    return Spread(at.steps_, at.steps_.size() - 1, Halves(block, leaf.index, record));
  }
  char* records = block.bytes + kBlockHeaderSize;
  if (change) {
    memmove(records + offset + record.size(), records + next, used - next);
    StoreBig<uint16_t>(block.bytes + 16, static_cast<uint16_t>(used + change));
    entry->length = static_cast<uint16_t>(record.size());
    for (auto i = entry + 1; i != block.entries.end(); ++i) i->offset = static_cast<uint16_t>(i->offset + change);
  }
  memcpy(records + offset, record.data(), record.size());
  return true;
}

// Who walks over the rows would come by all empty leaves: they leave the tree, with the nodes that led to nothing else.
// The last leaf stays.
void RecordTree::Prune(Position& at) {
  size_t top = at.steps_.size() - 1;
  while (top > 0 && at.steps_[top - 1].block->entries.size() == 1) --top;
  if (!top) return;
  while (at.steps_.size() > top) {
    file_->Free(*at.steps_.back().block);
    at.steps_.pop_back();
  }
  Block& node = *at.steps_.back().block;
  file_->Change(node);
  char* records = node.bytes + kBlockHeaderSize;
  size_t gone = at.steps_.back().index;
  if (!gone) {  // the first key stays, since smaller ones than the next one's are looked for here
    gone = 1;
    memcpy(records + node.entries[0].offset + 8, records + node.entries[1].offset + 8, 4);
  }
  const Block::Entry record = node.entries[gone];
  size_t used = node.records().size(), end = record.offset + record.length;
  memmove(records + record.offset, records + end, used - end);
  StoreBig<uint16_t>(node.bytes + 16, static_cast<uint16_t>(used - record.length));
  node.entries.erase(node.entries.begin() + static_cast<std::ptrdiff_t>(gone));
  node.keys.Erase(gone);
  for (size_t i = gone; i < node.entries.size(); ++i)
    node.entries[i].offset = static_cast<uint16_t>(node.entries[i].offset - record.length);
}

// Each level can need two new blocks, or three where two long index records come to it; and a new root.
uint32_t RecordTree::MostAdded(const Position& at) { return static_cast<uint32_t>(3 * at.steps_.size() + 4); }

bool RecordTree::Insert(std::string_view record) {
  std::string key = keyOf_(record);
  if (record.size() > kLongestRecord || key.size() + kIndexHeaderSize > kLongestRecord)
    return file_->Fail(kWrongParameter);
  Position at;
  if (!Descend(key, at)) return false;
  Position::Step& leaf = at.steps_.back();
  bool fits = leaf.block->records().size() + record.size() <= kLongestRecord;
  if (!file_->Reserve(fits ? 0 : MostAdded(at))) return false;
  bool isLast = leaf.index == leaf.block->entries.size();
  size_t offset = isLast ? leaf.block->records().size() : leaf.block->entries[leaf.index].offset;
  file_->Moved();
  return Put(at.steps_, at.steps_.size() - 1, offset, {std::string(record)});
}

std::string RecordTree::IndexRecord(uint32_t child, std::string_view key) const {
  std::string record(kIndexHeaderSize, '\0');
  StoreBig<uint16_t>(record.data(), static_cast<uint16_t>(kIndexHeaderSize + key.size()));
  StoreBig<uint32_t>(record.data() + 2, file_->transaction());
  record[2] = 'A';
  StoreBig<uint32_t>(record.data() + 8, child);
  return record.append(key);
}

// What doesn't fit goes on in new blocks, cut only beside the added records, so that rows that come in order fill their
// blocks. Nothing fails in here: the blocks are in use, and there is room for new ones.
bool RecordTree::Put(std::vector<Position::Step>& steps, size_t level, size_t offset,
                     const std::vector<std::string>& added) {
  Block& block = *steps[level].block;
  file_->Change(block);
  size_t used = block.records().size();
  if (added.size() == 1 && used + added[0].size() <= kLongestRecord) {
    size_t length = added[0].size();
    char* place = block.bytes + kBlockHeaderSize + offset;
    memmove(place + length, place, used - offset);
    memcpy(place, added[0].data(), length);
    StoreBig<uint16_t>(block.bytes + 16, static_cast<uint16_t>(used + length));
    auto next = std::lower_bound(block.entries.begin(), block.entries.end(), offset,
                                 [](const Block::Entry& entry, size_t at) { return entry.offset < at; });
    for (auto i = next; i != block.entries.end(); ++i) i->offset = static_cast<uint16_t>(i->offset + length);
    AddEntry(block, static_cast<size_t>(next - block.entries.begin()), offset, added[0]);
    return true;
  }

  // Deleted rows make room first.
  std::vector<std::string> pieces(1);
  for (const Block::Entry& entry : block.entries)
    if (entry.offset < offset) pieces[0] += At(block, entry);
  pieces.insert(pieces.end(), added.begin(), added.end());
  pieces.emplace_back();
  for (const Block::Entry& entry : block.entries)
    if (entry.offset >= offset) pieces.back() += At(block, entry);
  std::vector<std::string> filled(1);
  for (const std::string& piece : pieces) {
    if (filled.back().size() + piece.size() > kLongestRecord) filled.emplace_back();
    filled.back() += piece;
  }
  return Spread(steps, level, filled);
}

// Over the block and new ones behind it. Nothing fails in here either.
bool RecordTree::Spread(std::vector<Position::Step>& steps, size_t level, const std::vector<std::string>& filled) {
  Block& block = *steps[level].block;
  block.SetRecords(filled[0]);
  std::vector<std::string> children;
  for (size_t i = 1; i < filled.size(); ++i) {
    BlockUse made = file_->Add(block.type(), LoadBig<uint32_t>(block.bytes + 4));
    if (!made) return false;
    made->SetRecords(filled[i]);
    if (!Prepare(*made)) return false;
    children.push_back(IndexRecord(made->number, made->keys[0]));
  }
  if (!Prepare(block)) return false;
  if (children.empty()) return true;

  if (!level) {
    BlockUse root = file_->Add(BlockType::kIndex);
    if (!root) return false;
    root->SetRecords(IndexRecord(block.number, {}));
    if (!Prepare(*root)) return false;
    root_ = root->number;
    steps.insert(steps.begin(), {root, 0});
    level = 1;
  }
  const Position::Step& parent = steps[level - 1];
  const Block::Entry& current = parent.block->entries[parent.index];
  return Put(steps, level - 1, current.offset + current.length, children);
}
}  // namespace qz::database
