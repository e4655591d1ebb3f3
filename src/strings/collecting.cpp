#include "strings/collecting.h"

#include <algorithm>

#include "runtime/ObjectModel/RuntimeExceptionFoundation.h"
#include "strings/characters.h"
#include "strings/dropping.h"

namespace qz {
namespace {
// Texts that began as one. An expression such as a + b + c makes several before the first is released.
struct Family {
  struct Member {
    stringStorage* text = nullptr;
    size_t shared = 0;  // so many of its bytes are also the beginning of the newest member
    size_t room = 0;    // of its block, once the text is gone
  };
  Member members[4];
  int joins = 0;
  uint64_t lastUse = 0;

  Member* Find(const stringStorage* text) {
    for (Member& each : members)
      if (each.text == text && !each.room) return &each;
    return nullptr;
  }
};
using Member = Family::Member;

class Families : public purgableObject {
 public:
  // The result has its bytes up to `written` already.
  stringStorage* Make(stringStorage* first, size_t length, size_t& written) {
    size_t size = StorageSize(length);
    Family* family = Of(first);
    void* block = family ? TakeBlock(*family, first, size, written) : nullptr;
    // A text that was joined to before will grow on. With room for as much again it seldom needs another block.
    if (!block) block = OSalloc(family ? size + length : size);
    return block ? MakeStorage(block, length) : nullptr;
  }

  void Add(stringStorage* first, stringStorage* joined) {
    Family* family = Of(first);
    if (!family) {
      family = std::min_element(std::begin(families_), std::end(families_),
                                [](const Family& a, const Family& b) { return a.lastUse < b.lastUse; });
      for (Member& each : family->members) Drop(each);
      family->joins = 0;
      family->members[0] = {first, first->length};
    }
    ++family->joins;
    family->lastUse = ++uses_;
    // The one that helps least makes room, but not the text that was just joined to.
    Member* place = nullptr;
    for (Member& each : family->members)
      if (each.text != first && (!place || each.shared < place->shared)) place = &each;
    Drop(*place);
    *place = {joined, joined->length};
    first->refCount |= kCollected;
    joined->refCount |= kCollected;
  }

  bool Keep(stringStorage* going) {
    Family* family = Of(going);
    if (!family) return false;
    Member member = std::exchange(*family->Find(going), {});
    member.room = going->bufferSize < kShortestCollected || HasLostFront(going) ? 0 : OSblocksize(going);
    size_t free = 0;
    bool goesOn = false;
    for (const Member& each : family->members) {
      free += each.room;
      goesOn |= each.text && !each.room;
    }
    if (!goesOn) {
      for (Member& each : family->members) Drop(each);
      family->lastUse = 0;
    }
    // One join doesn't make a text that grows. A statement of several joins needs as many blocks each time, so that
    // keeping them takes no more than it had. A block asked for with double room can have twice that.
    bool isUseful = goesOn && family->joins > 1 && member.room &&
                    member.room <= 4 * member.shared + kShortestCollected &&
                    (!free || free + member.room <= PurgeBudget());
    if (isUseful) {
      held_ += member.room;
      *std::find_if(std::begin(family->members), std::end(family->members), [](auto& each) { return !each.text; }) =
          member;
    }
    if (held_ > reported_ || !goesOn) Report();
    return isUseful;
  }

 private:
  Family* Of(const stringStorage* text) {
    if (!(text->refCount & kCollected)) return nullptr;
    for (Family& each : families_)
      if (each.Find(text)) return &each;
    return nullptr;
  }

  // `first` will be the beginning of the newest member. Null where no free block has the room.
  void* TakeBlock(Family& family, const stringStorage* first, size_t size, size_t& written) {
    size_t shared = family.Find(first)->shared;
    Member* best = nullptr;
    for (Member& each : family.members) {
      each.shared = each.text == first ? first->length : std::min(each.shared, shared);
      if (!each.room) continue;
      if (each.room < size)
        Drop(each);  // the text has outgrown it
      else if (!best || each.shared > best->shared)
        best = &each;
    }
    if (!best) return nullptr;
    written = best->shared;
    held_ -= best->room;
    return std::exchange(*best, {}).text;
  }

  void Drop(Member& member) {
    Member dropped = std::exchange(member, {});
    if (!dropped.room) return;
    held_ -= dropped.room;
    OSfree(dropped.text);
  }

  // Last of all: it can purge other caches, and with them texts of these families. Not for each block that is taken,
  // since another soon follows.
  void Report() {
    reported_ = held_;
    SetHeldBytes(held_);
    LinkObject();
  }

  bool purge() override {
    if (!held_) return false;
    for (Family& family : families_)
      for (Member& each : family.members)
        if (each.room) Drop(each);
    Report();
    return true;
  }

  Family families_[32];
  uint64_t uses_ = 0;
  size_t held_ = 0, reported_ = 0;  // in free blocks
};

Families& AllFamilies() {
  static auto& families = *new Families;
  return families;
}
}  // namespace

stringStorage* JoinCollected(stringStorage* first, stringStorage* second, uint32_t encoding) {
  size_t length = size_t{first->length} + second->length, written = 0;
  stringStorage* joined = length <= kLongestText ? AllFamilies().Make(first, length, written) : nullptr;
  if (!joined) return RaiseOutOfMemory();
  joined->encoding = encoding;
  memcpy(Text(joined) + written, CString(first) + written, first->length - written);
  memcpy(Text(joined) + first->length, CString(second), second->length);
  AllFamilies().Add(first, joined);
  InheritCharacters(first, joined);
  return joined;
}

bool KeepsBlock(stringStorage* storage) { return AllFamilies().Keep(storage); }
}  // namespace qz
