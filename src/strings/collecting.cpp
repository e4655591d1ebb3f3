#include "strings/collecting.h"

#include <algorithm>
#include <bit>
#include <list>
#include <vector>

#include "runtime/ObjectModel/RuntimeExceptionFoundation.h"
#include "strings/TextEncodingUtil.h"
#include "strings/characters.h"
#include "strings/fields.h"

namespace qz {
namespace {
// A text, or the free block of one that is gone. The bytes of a family are numbered so that those that two members have
// in common have the same numbers in both.
struct Member {
  stringStorage* text;
  int64_t roomBegin;    // the first byte that the block has room for
  int64_t begin, end;   // the bytes that are the same in the newest text, as far as that goes
  size_t freeRoom = 0;  // of the block, once the text is gone
};

// Texts that were made from one another. An expression such as a + b + c makes several before the first is released.
struct Family {
  auto Find(const stringStorage* text) {
    return std::ranges::find_if(members, [text](const Member& each) { return each.text == text && !each.freeRoom; });
  }
  bool HasText() const {
    return std::ranges::any_of(members, [](const Member& each) { return !each.freeRoom; });
  }
  std::vector<Member> members;
  std::list<Family>::iterator place;
  bool hasChanged = false;  // since it was last asked
};

// Between its head and the room for its bytes, a text that was made from another tells how that came.
struct MadeText {
  stringStorage head;
  Family* family;  // null: it has none
  size_t copied;   // bytes, in all steps from the first text to this one
};
constexpr size_t kFront = sizeof(MadeText) - sizeof(stringStorage);
MadeText& Made(stringStorage* text) { return *reinterpret_cast<MadeText*>(text); }

class Families : public purgableObject {
 public:
  // A text that begins as another does behind the bytes that are skipped. The caller fills in what it has more.
  stringStorage* Make(stringStorage* from, size_t skipped, size_t length, uint32_t encoding) {
    const size_t same = std::min(length, from->length - skipped);
    const size_t copied = from->refCount & kCollected ? Made(from).copied : 0;
    const bool isHabit = copied >= kHabit;
    const int64_t begin = isHabit ? BeginStep(from) + static_cast<int64_t>(skipped) : 0;
    size_t written = 0;
    stringStorage* made = isHabit ? TakeBlock(*Made(from).family, begin, length, written) : nullptr;
    if (!made) {
      const size_t room = isHabit && length > same ? RoomToGrow(length) : length;
      void* block = OSalloc(StorageSize(kFront + room));  // which can purge, and so dissolve the family
      if (!block) return RaiseOutOfMemory();
      made = MakeStorage(block, kFront, length);
    }
    if (written < same) memcpy(made->text + 1 + written, CString(from) + skipped + written, same - written);
    made->encoding = encoding;
    made->refCount |= kCollected;
    Made(made).family = isHabit ? Made(from).family : nullptr;
    Made(made).copied = copied + same - std::min(written, same);
    if (!Made(made).family) return made;
    Add(*Made(made).family, made, begin);
    if (++steps_ % 32 == 0) DissolveFinished();
    return made;
  }

  // Whether the block of a text that is going is taken over.
  bool Keep(stringStorage* going) {
    Family* const family = Made(going).family;
    if (!family) return false;
    const auto member = family->Find(going);
    const size_t room = OSblocksize(going);
    const bool isKept = !IsWaste(room, member->end - member->begin) && FindRoom(room, *family);
    if (isKept) {
      member->freeRoom = room;
      held_ += room;
    } else {
      family->members.erase(member);
    }
    const bool isLast = !family->HasText();
    if (isLast) Dissolve(*family);
    if (isLast || held_ > reported_) Report();
    return isKept;
  }

 private:
  static constexpr size_t kHabit = 1 << 20;  // copying less costs nothing worth a free block
  static constexpr size_t kMostMembers = 32;

  // A text that grows will grow on. With up to as much again it seldom needs another block, and then the heap may still
  // have one from another text.
  static size_t RoomToGrow(size_t length) { return std::bit_ceil(length + 1); }

  // The heap may give twice the room that was asked for.
  static bool IsWaste(size_t room, int64_t used) {
    return static_cast<int64_t>(room) > 4 * used + static_cast<int64_t>(kShortestCollected);
  }

  // The new text has in common with the others what the one has that it is made from. Answers where that begins.
  int64_t BeginStep(stringStorage* from) {
    Family*& known = Made(from).family;
    if (known && known->members.size() == kMostMembers) Dissolve(*known);
    if (!known) {
      std::list<Family> made(1);  // apart: what needs memory can purge, which walks over the others
      made.front().members.reserve(kMostMembers);
      families_.splice(families_.begin(), made);
      known = &families_.front();
      known->place = families_.begin();
      Add(*known, from, 0);
    }
    Member& first = *known->Find(from);
    for (Member& each : known->members) {
      each.begin = std::max(each.begin, first.begin);
      each.end = std::min(each.end, first.end);
    }
    first.begin = BeginOf(first);
    first.end = first.begin + from->length;
    known->hasChanged = true;
    return first.begin;
  }
  static int64_t BeginOf(const Member& member) {
    return member.roomBegin + (CString(member.text) - Text(member.text)) - static_cast<int64_t>(kFront);
  }
  void Add(Family& family, stringStorage* text, int64_t begin) {
    Member added{text, 0, begin, begin + text->length};
    added.roomBegin = begin - BeginOf(added);
    family.members.push_back(added);
  }

  // A text in the block that has most of its bytes already; null, and no block is left, where none serves.
  stringStorage* TakeBlock(Family& family, int64_t begin, size_t length, size_t& written) {
    const auto serves = [&](const Member& each) {
      if (!each.freeRoom || each.roomBegin > begin || each.begin > begin || each.end <= begin) return false;
      const size_t needed = kFront + static_cast<size_t>(begin - each.roomBegin) + length;
      return needed <= kLongestText && StorageSize(needed) <= each.freeRoom &&
             !IsWaste(each.freeRoom, static_cast<int64_t>(length));
    };
    Member* best = nullptr;
    for (Member& each : family.members)
      if (serves(each) && (!best || each.end > best->end)) best = &each;
    if (!best) return FreeBlocks(family), nullptr;
    const Member taken = std::exchange(*best, family.members.back());
    family.members.pop_back();
    held_ -= taken.freeRoom;
    written = std::min(static_cast<size_t>(taken.end - begin), length);
    return MakeStorage(taken.text, kFront + static_cast<size_t>(begin - taken.roomBegin), length);
  }

  void FreeBlocks(Family& family) {
    std::erase_if(family.members, [&](const Member& each) {
      held_ -= each.freeRoom;
      if (each.freeRoom) OSfree(each.text);
      return each.freeRoom > 0;
    });
  }
  void Dissolve(Family& family) {
    FreeBlocks(family);
    for (const Member& each : family.members) Made(each.text).family = nullptr;
    if (next_ == family.place) ++next_;
    families_.erase(family.place);
  }

  Family& NextFamily() {  // they take turns
    if (next_ == families_.end()) next_ = families_.begin();
    return *next_++;
  }

  // No text holds free blocks for long once it is finished.
  void DissolveFinished() {
    Family& family = NextFamily();
    if (!std::exchange(family.hasChanged, false)) Dissolve(family);
  }

  // Whether there is room for another free block. Where too many texts change in turn, most should keep theirs.
  bool FindRoom(size_t size, const Family& family) {
    const auto isThere = [&] { return !held_ || held_ + size <= PurgeBudget(); };
    if (isThere()) return true;
    if (++refused_ % 8) return false;
    while (!isThere() && families_.size() > 1)
      if (Family& other = NextFamily(); &other != &family) Dissolve(other);
    return isThere();
  }

  // Last of all: it can purge other caches, and with them texts of these families. Not for each block that is taken,
  // since another soon follows.
  void Report() {
    reported_ = held_;
    SetHeldBytes(held_);
    held_ ? LinkObject() : UnlinkObject();
  }

  bool purge() override {
    if (!held_) return false;
    for (Family& family : families_) FreeBlocks(family);
    Report();
    return true;
  }

  std::list<Family> families_;
  std::list<Family>::iterator next_ = families_.end();  // whose turn it is
  unsigned steps_ = 0;
  size_t held_ = 0, reported_ = 0;  // in free blocks
  unsigned refused_ = 0;
};

Families& AllFamilies() {
  static auto& families = *new Families;
  return families;
}
}  // namespace

stringStorage* JoinCollected(stringStorage* first, stringStorage* second, uint32_t encoding) {
  const size_t length = size_t{first->length} + second->length;
  if (length > kLongestText) return RaiseOutOfMemory();
  stringStorage* joined = AllFamilies().Make(first, 0, length, encoding);
  if (!joined) return nullptr;
  memcpy(joined->text + 1 + first->length, CString(second), second->length);
  InheritCharacters(first, 0, joined);
  InheritFields(first, joined);
  InheritReading(first, joined);
  return joined;
}

stringStorage* CutCollected(stringStorage* text, size_t start, size_t length) {
  stringStorage* part = AllFamilies().Make(text, start, length, text->encoding);
  if (part) InheritCharacters(text, start, part);
  return part;
}

bool KeepsBlock(stringStorage* storage) { return AllFamilies().Keep(storage); }
}  // namespace qz
