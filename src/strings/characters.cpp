#include "strings/characters.h"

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
      : text_(Bytes(text)), tables_(text->encoding == kUTF8 ? nullptr : &SelectCharTables(text->encoding)) {}

  // The place so many characters further on; the end where there are fewer.
  Place Advance(Place from, int64_t count) const {
    std::string_view rest = text_.substr(from.begin);
    size_t size = tables_ ? DBCSCharStart(*tables_, rest, count + 1) - 1 : AdvanceUTF8(rest, 0, count);
    return size < rest.size() ? Place{from.number + count, from.begin + size}
                              : Place{from.number + Count(rest), text_.size()};
  }

  // The character that a byte belongs to, from one near it.
  Place Find(Place from, size_t byte) const {
    if (tables_) {
      for (Place next; (next = Advance(from, 1)).begin <= byte && next.begin < text_.size();) from = next;
      return from;
    }
    while (byte > from.begin && IsInside(text_[byte])) --byte;
    if (byte == from.begin) return from;
    return {from.number + Count(text_.substr(from.begin, byte - from.begin)), byte};
  }

  bool IsEnd(Place place) const { return place.begin >= text_.size(); }
  // Whether a character ends there, whatever follows that byte. Of double-byte text this can be too careful.
  bool IsBetween(size_t byte) const {
    return tables_ ? !tables_->leadByte[static_cast<uint8_t>(text_[byte - 1])] : !IsInside(text_[byte]);
  }
  // Bytes that belong to no character, at the beginning of a text, are passed over like one but don't count.
  bool BeginsInside() const { return !tables_ && !text_.empty() && IsInside(text_[0]); }

 private:
  int64_t Count(std::string_view text) const {
    if (text.empty()) return 0;
    if (!tables_) return static_cast<int64_t>(CountUTF8(text)) + IsInside(text[0]);
    int64_t count = 0;
    for (size_t i = 0; i < text.size(); i += 1 + tables_->leadByte[static_cast<uint8_t>(text[i])]) ++count;
    return count;
  }

  std::string_view text_;
  const CharTables* tables_;  // of double-byte text
};

// As far as a text has been walked over.
class KnownCharacters {
 public:
  bool IsFor() const { return true; }

  // For a text that begins with this one. What only serves to find single characters is handed on.
  KnownCharacters ForLonger(const Walker& longer, size_t length) {
    KnownCharacters known;
    known.places_ = std::exchange(places_, {});
    known.places_.ForgetFrom(length);
    if (last_.begin < length || longer.IsBetween(length)) known.last_ = last_;
    return known;
  }

  int64_t Count(const Walker& walker) {
    if (count_ < 0) count_ = Find(walker, INT32_MAX).number;
    return count_;
  }
  Place Find(const Walker& walker, int64_t number) {
    Place near = places_.Before(number);
    if (last_.number > near.number && last_.number <= number) near = last_;
    while (near.number < number && !walker.IsEnd(near)) near = Step(walker, near, number - near.number);
    return last_ = near;
  }
  Place FindByte(const Walker& walker, size_t byte) {
    Place near = places_.BeforeByte(byte);
    if (last_.begin > near.begin && last_.begin <= byte) near = last_;
    while (byte - near.begin > Places::kStep) {
      Place next = Step(walker, near, Places::kStep);
      if (next.begin > byte || walker.IsEnd(next)) break;
      near = next;
    }
    return last_ = walker.Find(near, byte);
  }

 private:
  Place Step(const Walker& walker, Place from, int64_t most) {
    Place next = walker.Advance(from, std::min(most, Places::kStep - from.number % Places::kStep));
    places_.Note(next);
    return next;
  }

  Places places_;
  Place last_{0, 0};  // loops go on from here
  int64_t count_ = -1;
};

Remembered<KnownCharacters>& AllKnown() {
  static auto& remembered = *new Remembered<KnownCharacters>;
  return remembered;
}
KnownCharacters& CharactersOf(stringStorage* text) {
  KnownCharacters* known = AllKnown().Find(text);
  return known ? *known : AllKnown().Add(text);
}
}  // namespace

void InheritCharacters(stringStorage* first, stringStorage* longer) {
  if (first->encoding != longer->encoding || first->length == longer->length) return;
  if (KnownCharacters* known = AllKnown().Find(first))
    AllKnown().Add(longer, known->ForLonger(Walker(longer), first->length));
}

int64_t CountCharacters(stringStorage* text) {
  if (!text) return 0;
  switch (KindOf(text)) {
    case TextKind::kUTF16:
      return text->length / 2;
    case TextKind::kSingleByte:
      return text->length;
    default:
      Walker walker(text);
      bool isShort = text->length <= kShort;
      int64_t count = isShort ? walker.Advance({0, 0}, INT32_MAX).number : CharactersOf(text).Count(walker);
      return count - walker.BeginsInside();
  }
}

size_t CharacterStart(stringStorage* text, int64_t number) {
  if (!text || number <= 0) return 0;
  switch (KindOf(text)) {
    case TextKind::kUTF16:
      return std::min<int64_t>(number * 2, text->length);
    case TextKind::kSingleByte:
      return std::min<int64_t>(number, text->length);
    default:
      Walker walker(text);
      bool isNear = text->length <= kShort || number <= Places::kStep / 4;
      return (isNear ? walker.Advance({0, 0}, number) : CharactersOf(text).Find(walker, number)).begin;
  }
}

Place CharacterAt(stringStorage* text, size_t byte) {
  switch (KindOf(text)) {
    case TextKind::kUTF16:
      return {static_cast<int64_t>(byte / 2), byte & ~size_t{1}};
    case TextKind::kSingleByte:
      return {static_cast<int64_t>(byte), byte};
    default:
      Walker walker(text);
      return byte <= kShort ? walker.Find({0, 0}, byte) : CharactersOf(text).FindByte(walker, byte);
  }
}
}  // namespace qz
