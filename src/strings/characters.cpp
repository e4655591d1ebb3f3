#include "strings/characters.h"

#include <memory>

#include "strings/TextEncodingUtil.h"
#include "strings/TextKind.h"
#include "strings/places.h"
#include "strings/remembered.h"
#include "strings/unicode.h"

namespace qz {
namespace {
constexpr size_t kShort = 256;  // a walk over so few bytes is no trouble

bool IsInside(char byte) { return (byte & 0xC0) == 0x80; }  // a character of UTF-8

// Goes over the characters of a text whose bytes don't tell their number.
class Walker {
 public:
  explicit Walker(stringStorage* text)
      : text_(Bytes(text)), encoding_(text->encoding), isDecoded_(encoding_ != kUTF8 && NeedsUTF16(encoding_)) {
    if (encoding_ != kUTF8 && !isDecoded_) tables_ = &SelectCharTables(encoding_);
  }

  // The place so many characters further on; the end where there are fewer.
  Place Advance(Place from, int64_t count) const {
    std::string_view rest = text_.substr(from.begin);
    if (isDecoded_) {
      const size_t size = SkipCharacters(rest, encoding_, count);
      return {from.number + count, from.begin + size};
    }
    size_t size = tables_ ? DBCSCharStart(*tables_, rest, count + 1) - 1 : AdvanceUTF8(rest, 0, count);
    return size < rest.size() ? Place{from.number + count, from.begin + size}
                              : Place{from.number + Count(rest), text_.size()};
  }

  // The character that a byte belongs to, from one near it.
  Place Find(Place from, size_t byte) const {
    if (isDecoded_) {
      const int64_t before = Count(text_.substr(from.begin, byte - from.begin));  // with the one that the byte cuts
      const Place next = Advance(from, before);
      return next.begin <= byte ? next : Advance(from, before - 1);
    }
    if (tables_) {
      for (Place next; (next = Advance(from, 1)).begin <= byte && next.begin < text_.size();) from = next;
      return from;
    }
    while (byte > from.begin && IsInside(text_[byte])) --byte;
    if (byte == from.begin) return from;
    return {from.number + Count(text_.substr(from.begin, byte - from.begin)), byte};
  }

  size_t size() const { return text_.size(); }
  // Bytes that belong to no character, at the beginning of a text, are passed over like one but don't count.
  bool BeginsInside() const { return encoding_ == kUTF8 && !text_.empty() && IsInside(text_[0]); }

 private:
  int64_t Count(std::string_view text) const {
    if (text.empty()) return 0;
    if (isDecoded_) {
      int64_t count = INT64_MAX;
      SkipCharacters(text, encoding_, count);
      return count;
    }
    if (!tables_) return static_cast<int64_t>(CountUTF8(text)) + IsInside(text[0]);
    int64_t count = 0;
    for (size_t i = 0; i < text.size(); i += 1 + tables_->leadByte[static_cast<uint8_t>(text[i])]) ++count;
    return count;
  }

  std::string_view text_;
  uint32_t encoding_;
  bool isDecoded_;                      // where characters have any length
  const CharTables* tables_ = nullptr;  // of double-byte text
};

// Where characters begin, in a text and in those that were made from it. Each notes only what lies within itself.
struct CommonPlaces {
  Places places;
  size_t end;  // of the text that reaches furthest
};

// As far as a text has been walked over.
class KnownCharacters {
 public:
  explicit KnownCharacters(size_t size) : common_(Share({}, size)) {}

  // Of a text that begins as another does at one of its characters, and has `same` bytes of it.
  KnownCharacters(const KnownCharacters& other, Place begin, size_t same, size_t size)
      : common_(other.common_), start_{other.start_.number + begin.number, other.start_.begin + begin.begin} {
    const bool goesOn = size > same, isOnlyOthers = common_.use_count() == 2;
    const size_t end = start_.begin + same;
    const bool isTaken = goesOn && common_->end > end;  // another text went on there in its own way
    const bool isWaste = std::max(common_->end, start_.begin + size) > 2 * size;
    if (isWaste || (isTaken && !isOnlyOthers)) {
      const Place first = common_->places.BeforeByte(start_.begin);
      common_ = Share(common_->places.Part(first, end), 0);
      start_ = {start_.number - first.number, start_.begin - first.begin};
    } else if (isTaken) {
      common_->places.ForgetFrom(end);  // that text is gone
    }
    if (goesOn || !common_->end) common_->end = start_.begin + size;
  }

  bool IsFor() const { return true; }

  int64_t Count(const Walker& walker) {
    if (count_ < 0) count_ = Find(walker, INT32_MAX).number;
    return count_;
  }
  Place Find(const Walker& walker, int64_t number) {
    Place near = common_->places.Before(start_.number + number);
    if (near.begin > start_.begin + walker.size()) near = common_->places.BeforeByte(start_.begin + walker.size());
    near = FromStart(near);
    if (last_.number > near.number && last_.number <= number) near = last_;
    while (near.number < number && near.begin < walker.size()) near = Step(walker, near, number - near.number);
    return last_ = near;
  }
  Place FindByte(const Walker& walker, size_t byte) {
    Place near = FromStart(common_->places.BeforeByte(start_.begin + byte));
    if (last_.begin > near.begin && last_.begin <= byte) near = last_;
    while (byte - near.begin > Places::kStep) {
      Place next = Step(walker, near, Places::kStep);
      if (next.begin > byte || next.begin == walker.size()) break;
      near = next;
    }
    return last_ = walker.Find(near, byte);
  }

 private:
  static std::shared_ptr<CommonPlaces> Share(Places places, size_t end) {
    return std::allocate_shared<CommonPlaces>(HeapAllocator<CommonPlaces>(), std::move(places), end);
  }
  Place FromStart(Place place) const {
    if (place.number < start_.number) return {0, 0};
    return {place.number - start_.number, place.begin - start_.begin};
  }
  Place Step(const Walker& walker, Place from, int64_t most) {
    const int64_t toNote = Places::kStep - (start_.number + from.number) % Places::kStep;
    const Place next = walker.Advance(from, std::min(most, toNote));
    if (next.begin < walker.size()) common_->places.Note({start_.number + next.number, start_.begin + next.begin});
    return next;
  }

  std::shared_ptr<CommonPlaces> common_;
  Place start_{0, 0};  // of this text, among those
  Place last_{0, 0};   // loops go on from here
  int64_t count_ = -1;
};

Remembered<KnownCharacters>& AllKnown() {
  static auto& remembered = *new Remembered<KnownCharacters>;
  return remembered;
}
KnownCharacters* CharactersOf(stringStorage* text) {  // null without memory
  KnownCharacters* known = AllKnown().Find(text);
  return known ? known : AllKnown().Add(text, text->length);
}

// How many bytes each character has; 0 where they differ.
size_t CharacterSize(const stringStorage* text) {
  if (text->encoding == kUTF8) return 0;  // the usual ones at once
  if (text->encoding == kASCII) return 1;
  switch (KindOf(text)) {
    case TextKind::kUTF16:
      return 2;
    case TextKind::kSingleByte:
      return !NeedsUTF16(text->encoding);
    default:
      return 0;
  }
}

int64_t CountAll(stringStorage* text) {  // also what doesn't count, at the beginning
  const Walker walker(text);
  KnownCharacters* known = text->length <= kShort ? nullptr : CharactersOf(text);
  return known ? known->Count(walker) : walker.Advance({0, 0}, INT32_MAX).number;
}
}  // namespace

void InheritCharacters(stringStorage* from, size_t skipped, stringStorage* made) {
  KnownCharacters* known = from->encoding == made->encoding ? AllKnown().Find(from) : nullptr;
  if (!known) return;
  const Place begin = skipped ? known->FindByte(Walker(from), skipped) : Place{0, 0};
  if (begin.begin != skipped) return;  // within a character
  AllKnown().Add(made, *known, begin, std::min(from->length - skipped, size_t{made->length}), made->length);
}

int64_t CountCharacters(stringStorage* text) {
  if (!text) return 0;
  if (const size_t size = CharacterSize(text)) return static_cast<int64_t>(text->length / size);
  if (IsCutAsUTF8(text)) return CountCharacters(string(text).GetUTF8String().storage());
  return CountAll(text) - Walker(text).BeginsInside();
}

size_t CharacterStart(stringStorage* text, int64_t number) {
  if (!text || number <= 0) return 0;
  if (const size_t size = CharacterSize(text)) return std::min<int64_t>(number * size, text->length);
  Walker walker(text);
  bool isNear = text->length <= kShort || number <= Places::kStep / 4;
  KnownCharacters* known = isNear ? nullptr : CharactersOf(text);
  return (known ? known->Find(walker, number) : walker.Advance({0, 0}, number)).begin;
}

size_t LastCharacters(stringStorage* text, int64_t count) {
  if (!text || count <= 0) return Length(text);
  if (const size_t size = CharacterSize(text)) return text->length - std::min<int64_t>(count * size, text->length);
  if (text->encoding == kUTF8 && (count <= Places::kStep / 4 || !AllKnown().Find(text)))
    return BackupUTF8(Bytes(text), text->length, count);
  return CharacterStart(text, CountAll(text) - count);
}

Place CharacterAt(stringStorage* text, size_t byte) {
  if (const size_t size = CharacterSize(text)) return {static_cast<int64_t>(byte / size), byte - byte % size};
  Walker walker(text);
  KnownCharacters* known = byte <= kShort ? nullptr : CharactersOf(text);
  return known ? known->FindByte(walker, byte) : walker.Find({0, 0}, byte);
}
}  // namespace qz
