#include "strings/fields.h"

#include <emmintrin.h>

#include <algorithm>
#include <bit>
#include <cctype>
#include <optional>

#include "runtime/alert.h"
#include "strings/StringUtils.h"
#include "strings/TextEncodingUtil.h"
#include "strings/TextKind.h"
#include "strings/places.h"
#include "strings/remembered.h"
#include "strings/unicode.h"
#include "values/RuntimeArrayFoundation.h"

namespace qz {
namespace {
enum class Match { kText, kBytes };

// Finds the same bytes again and again. Fields are short, so 64 places are looked at together.
class ByteSearch {
 public:
  ByteSearch(std::string_view text, std::string_view what) : text_(text), what_(what) {}
  void GoTo(size_t start) {
    next_ = start;
    places_ = 0;
  }

  size_t Next(size_t start) {  // which never goes back; npos where nothing follows
    for (;;) {
      for (; places_; places_ &= places_ - 1) {
        size_t place = block_ + std::countr_zero(places_);
        if (place >= start && (what_.size() == 1 || text_.substr(place).starts_with(what_))) return place;
      }
      if (next_ >= text_.size()) return text_.npos;
      block_ = next_;
      next_ += 64;
      places_ = FirstBytes(text_.substr(block_, 64));
    }
  }

 private:
  uint64_t FirstBytes(std::string_view block) const {
    char whole[64] = {};
    const char* bytes =
        block.size() < 64 ? static_cast<char*>(memcpy(whole, block.data(), block.size())) : block.data();
    const __m128i first = _mm_set1_epi8(what_[0]);
    uint64_t places = 0;
    for (int i = 0; i < 64; i += 16) {
      __m128i sixteen = _mm_loadu_si128(reinterpret_cast<const __m128i*>(bytes + i));
      places |= uint64_t{static_cast<uint16_t>(_mm_movemask_epi8(_mm_cmpeq_epi8(sixteen, first)))} << i;
    }
    return places & ~uint64_t{0} >> (64 - block.size());
  }

  std::string_view text_, what_;
  size_t block_ = 0, next_ = 0;
  uint64_t places_ = 0;  // in the block, that have the first byte
};

struct Extent {
  uint32_t begin, end;
};

bool IsSearchedAsUTF16(uint32_t encoding, Match match) {
  return match == Match::kText && encoding != kUTF8 && encoding != kASCII && NeedsUTF16(encoding);
}

// The text in which the fields of another are found. They are copied from it, and brought into the other's encoding.
string TextToSearch(const string& source, const string& separator, Match match) {
  if (IsSearchedAsUTF16(source.Encoding(), match)) return source.GetUTF16String();
  const bool isBytes = match == Match::kBytes && separator.empty();  // which are no characters
  return isBytes ? string(source.Bytes(), kUnknownEncoding) : source;
}

// Goes from field to field; with an empty separator, from character to character. The text, one to search, is borrowed.
class Fields {
 public:
  Fields(stringStorage* text, const string& separator, Match match)
      : separator_(separator),
        match_(match),
        text_(text),
        kind_(match == Match::kText ? KindOf(text_) : TextKind::kSingleByte),
        byteSearch_(Bytes(text_), separator_.Bytes()),
        gap_(separator.Length()),
        isLast_(!Length(text_)) {
    if (match == Match::kText && !separator.empty() && !HasOneForm())
      gap_ = textSearch_.emplace(SearchFor(separator, string(text_))).matchLength();
  }

  // Of a text that begins with all of the other's.
  Fields(const Fields& other, stringStorage* text) : Fields(text, other.separator_, other.match_) {
    places_ = other.places_;
    unasked_ = other.unasked_ + 1;
    if (!other.number_) return;
    Restart({other.number_ - 1, other.begin_});
    Next();
  }
  // Whether what was added behind leaves the fields in front as they are, and somebody may ask for more.
  bool CanGoOn() const { return !textSearch_ && unasked_ < kMostUnasked; }

  bool IsFor(stringStorage* separator, Match match) const {
    return match_ == match && (separator_.storage() == separator || (separator_.Encoding() == EncodingOf(separator) &&
                                                                     separator_.Bytes() == Bytes(separator)));
  }

  bool Next() {  // the first time, to the first field; false behind the last
    if (isLast_) return false;
    begin_ = number_++ ? end_ + gap_ : 0;
    size_t end = FindEnd();
    isLast_ = end >= Length(text_);
    end_ = std::min<size_t>(end, Length(text_));
    return true;
  }
  bool GoTo(int64_t number) {  // false, and it is at the last field, where there are fewer
    unasked_ = 0;
    Place near = places_.Before(number - 1);
    if (number < number_ || near.number >= number_) Restart(near);
    while (number_ < number && Next()) places_.Note({number_ - 1, begin_});
    return number_ == number;
  }
  int64_t Count() {
    if (!count_) {
      GoTo(INT64_MAX);
      count_ = number_;
    }
    return count_;
  }

  int64_t number() const { return number_; }
  bool isLast() const { return isLast_; }
  Extent extent() const { return {static_cast<uint32_t>(begin_), static_cast<uint32_t>(end_)}; }
  string Text(Extent extent) const {
    std::string_view bytes = Bytes(text_).substr(extent.begin, extent.end - extent.begin);
    return bytes.size() == Length(text_) ? string(text_) : string(bytes, text_->encoding);
  }
  string Text() const { return Text(extent()); }

 private:
  static constexpr int kMostUnasked = 16;

  void Restart(Place field) {
    number_ = field.number;
    end_ = number_ ? field.begin - gap_ : 0;
    isLast_ = !Length(text_);
    byteSearch_.GoTo(field.begin);
    if (textSearch_) textSearch_->GoTo(field.begin);
  }

  // Whether only the same bytes match the separator. They are found faster.
  bool HasOneForm() const {
    auto isLetter = [](char byte) { return std::isalpha(byte); };
    return (kind_ == TextKind::kUTF8 || kind_ == TextKind::kSingleByte) && separator_.ContainsOnlyASCII() &&
           std::ranges::none_of(separator_.Bytes(), isLetter);
  }

  size_t FindEnd() {  // behind the text where no separator follows
    if (textSearch_) return textSearch_->Next(begin_);
    if (separator_.empty()) return begin_ + CharacterSize();
    // Comparing a long one again and again takes too long where texts repeat themselves.
    return separator_.Length() > 64 ? InStrB(begin_, string(text_), separator_) : byteSearch_.Next(begin_);
  }

  size_t CharacterSize() const {  // of the one that begins here; a surrogate pair is one
    std::string_view rest = Bytes(text_).substr(begin_);
    if (kind_ == TextKind::kUTF8) return AdvanceUTF8(rest, 0, 1);
    if (kind_ == TextKind::kDoubleByte) return DBCSCharEnd(SelectCharTables(text_->encoding), rest, 1);
    if (kind_ == TextKind::kSingleByte) return 1;
    UTF16Units units(rest);
    return units.size() > 1 && units[0] >> 10 == 0xD800 >> 10 && units[1] >> 10 == 0xDC00 >> 10 ? 4 : 2;
  }

  string separator_;
  Match match_;
  stringStorage* text_;
  TextKind kind_;
  ByteSearch byteSearch_;
  std::optional<TextSearch> textSearch_;  // where other bytes can match too
  size_t gap_;                            // between two fields
  size_t begin_ = 0, end_ = 0;
  int64_t number_ = 0;
  bool isLast_;
  Places places_;
  int64_t count_ = 0;  // once it is known
  int unasked_ = 0;    // steps in which the text has grown since somebody asked
};

Remembered<Fields>& AllFields() {
  static auto& remembered = *new Remembered<Fields>;
  return remembered;
}

// Programs ask for the first field, then for the second, and so on, and in the meantime for the fields of each field.
template <class Ask>
auto AskFields(stringStorage* text, stringStorage* separator, Match match, Ask ask) {
  constexpr uint32_t kShort = 64;
  Fields* known = text->length <= kShort ? nullptr : AllFields().Find(text, separator, match);
  if (!known && text->length > kShort) known = AllFields().Add(text, text, string(separator), match);
  if (known) return ask(*known);
  Fields fields(text, string(separator), match);
  return ask(fields);
}

// What is searched as UTF-16 is remembered in that form, so nothing about its fields stays longer.
int Count(const string& source, const string& separator, Match match) {
  if (source.empty() || separator.empty()) return !source.empty();
  if (IsSearchedAsUTF16(source.Encoding(), match)) return Count(source.GetUTF16String(), separator, match);
  int64_t count =
      AskFields(source.storage(), separator.storage(), match, [](Fields& fields) { return fields.Count(); });
  return std::min<int64_t>(count, INT32_MAX);
}

string Nth(stringStorage* source, stringStorage* separator, Match match, int n) {
  if (!Length(source) || !Length(separator) || n <= 0) return string();
  if (IsSearchedAsUTF16(source->encoding, match)) {
    const string units = string(source).GetUTF16String();
    return ConvertEncoding(Nth(units.storage(), separator, match, n), source->encoding);
  }
  return AskFields(source, separator, match, [&](Fields& fields) { return fields.GoTo(n) ? fields.Text() : string(); });
}

ArrayReference Split(const string& source, const string& separator, Match match) {
  const string text = TextToSearch(source, separator, match);
  const bool isSource = text.Encoding() == source.Encoding();
  Fields fields(text.storage(), separator, match);
  SimpleVector<Extent> extents;
  while (fields.Next()) {
    extents.Append(fields.extent());
    if (extents.mQtyItems != fields.number()) return ArrayReference();  // no memory
  }
  if (extents.empty() && !source.empty()) return ArrayReference();  // the same
  ArrayReference array = NewArray(kElementString, extents.mQtyItems);
  const Extent* extent = extents.begin();
  for (stringStorage*& element : Elements<stringStorage*>(array.get())) {
    string field = fields.Text(*extent);
    element = (isSource ? field : ConvertOnce(field, source.Encoding())).Detach();
    if (!element && extent->begin != extent->end) return ArrayReference();
    ++extent;
  }
  return array;
}

// The texts in one encoding. Null without memory.
ArrayReference ConvertAll(std::span<stringStorage*> texts, uint32_t encoding) {
  ArrayReference array = NewArray(kElementString, texts.size());
  auto source = texts.begin();
  for (stringStorage*& element : Elements<stringStorage*>(array.get())) {
    string text(*source++);
    bool fits = ContainsASCII(encoding) && text.ContainsOnlyASCII();
    element = (fits ? text : ConvertOnce(text, encoding)).Detach();
    if (!element && !text.empty()) return ArrayReference();
  }
  return array;
}

string Join(std::span<stringStorage*> texts, const string& delimiter) {
  if (texts.empty()) return string();
  if (texts.size() == 1) return string(texts[0]);

  string separator = delimiter;
  const auto first = std::ranges::find_if(texts, Length);
  uint32_t encoding = first == texts.end() ? separator.Encoding() : (*first)->encoding;
  bool isMixed = false, isReadable = true;
  for (stringStorage* text : texts) {
    if (!Length(text) || text->encoding == encoding) continue;
    isMixed = true;
    const uint32_t both = EncodingForBoth(encoding, text->encoding);
    if (both != kUnknownEncoding) {
      encoding = both;
    } else {  // one of them goes in as it is; the others are in one encoding all the same
      isReadable = false;
      if (!CanConvertText(encoding, kUTF8)) encoding = text->encoding;
    }
  }
  // An unlabelled separator goes in as it is, too; but everybody joins with ",".
  if (separator.Encoding() == kUnknownEncoding && encoding != kUnknownEncoding) {
    if (!separator.ContainsOnlyASCII())
      isReadable = false;
    else if (!ContainsASCII(encoding))
      separator = string(separator.Bytes(), kASCII);
  }
  if (!isReadable && !ContainsASCII(encoding)) {
    encoding = kUTF8;
    isMixed = true;
  }
  if (!ConvertWhole(separator, encoding)) {
    encoding = EncodingForBoth(encoding, separator.Encoding());
    separator = ConvertEncoding(separator, encoding);
    isMixed = true;
  }
  if (separator.empty() && !delimiter.empty()) return string();  // no memory
  ArrayReference converted;
  if (isMixed) {
    converted = ConvertAll(texts, encoding);
    if (!converted) return string();
    texts = Elements<stringStorage*>(converted.get());
  }

  size_t length = separator.Length() * (texts.size() - 1);
  for (stringStorage* text : texts) length += Length(text);
  string joined;
  char* begin = joined.AllocateBuffer(length);
  if (!begin) return joined;
  // From the end, since each text has its storage's head in front: 16 bytes at once are faster than a call for a few,
  // and what is too much is overwritten next.
  char* to = begin + length;
  auto put = [&](std::string_view bytes) {
    if (bytes.empty()) return;
    if (bytes.size() <= 16 && to - begin >= 16)
      memcpy(to - 16, bytes.end() - 16, 16);
    else
      memcpy(to - bytes.size(), bytes.data(), bytes.size());
    to -= bytes.size();
  };
  for (size_t i = texts.size() - 1; i > 0; --i) {
    put(Bytes(texts[i]));
    put(separator.Bytes());
  }
  put(Bytes(texts[0]));
  joined.Label(isReadable ? encoding : kUnknownEncoding);
  return joined;
}
}  // namespace

void InheritFields(stringStorage* from, stringStorage* made) {
  if (from->encoding == made->encoding) AllFields().HandOn(from, made);
}

int countFields(const string& source, const string& separator) { return Count(source, separator, Match::kText); }
int countFieldsB(const string& source, const string& separator) { return Count(source, separator, Match::kBytes); }
string nthField(const string& source, const string& separator, int n) {
  return Nth(source.storage(), separator.storage(), Match::kText, n);
}
string nthFieldB(const string& source, const string& separator, int n) {
  return Nth(source.storage(), separator.storage(), Match::kBytes, n);
}

void split(const string& source, const string& separator, SimpleVector<string>& fields) {
  ArrayReference all = Split(source, separator, Match::kText);
  for (stringStorage* field : Elements<stringStorage*>(all.get())) fields.Append(string(field));
}

void SplitString(const string& source, int32_t separator, SimpleVector<string>& fields) {
  auto character = static_cast<uint32_t>(separator);
  if (character > 255) FailedAssertion("fields", 0, "(unsigned long)sepChar <= 255");
  char bytes[5];
  size_t size = UTF8Encode(std::min(character, kIllFormed - 1), bytes);
  const string text(source.GetUTF8String().Bytes(), kUTF8);
  Fields all(text.storage(), string({bytes, size}, kUTF8), Match::kBytes);
  fields.SetCapacity(0);
  while (all.Next())
    if (string field = all.Text(); !field.empty() || !all.isLast()) fields.Append(field);
}

int ExtractKeyValuePairs(const string& source, const string& keyValueSeparator, const string& pairSeparator,
                         string** keys, string** values) {
  int count = countFields(source, pairSeparator), pairs = 0;
  if (count < 2) return 0;
  *keys = new string[count];
  *values = new string[count];
  const string text = TextToSearch(source, pairSeparator, Match::kText);
  for (Fields all(text.storage(), pairSeparator, Match::kText); all.Next();) {
    const string field = ConvertOnce(all.Text(), source.Encoding());
    if (countFields(field, keyValueSeparator) < 2) continue;
    (*keys)[pairs] = nthField(field, keyValueSeparator, 1);
    (*values)[pairs++] = nthField(field, keyValueSeparator, 2);
  }
  return pairs;
}

QZ_EXPORT int32_t StringCountFields(stringStorage* source, stringStorage* separator) {
  return countFields(string(source), string(separator));
}
QZ_EXPORT int32_t StringCountFieldsB(stringStorage* source, stringStorage* separator) {
  return countFieldsB(string(source), string(separator));
}
QZ_EXPORT stringStorage* StringNthField(stringStorage* source, stringStorage* separator, int32_t n) {
  return Nth(source, separator, Match::kText, n).Detach();
}
QZ_EXPORT stringStorage* StringNthFieldB(stringStorage* source, stringStorage* separator, int32_t n) {
  return Nth(source, separator, Match::kBytes, n).Detach();
}

QZ_EXPORT RuntimeArray* StringSplit(stringStorage* source, stringStorage* separator) {
  return Split(string(source), string(separator), Match::kText).Detach();
}
QZ_EXPORT RuntimeArray* StringSplitB(stringStorage* source, stringStorage* separator) {
  return Split(string(source), string(separator), Match::kBytes).Detach();
}

string join(std::span<stringStorage*> fields, const string& separator) { return Join(fields, separator); }
QZ_EXPORT stringStorage* StringJoin(RuntimeArray* fields, stringStorage* separator) {
  return Join(Elements<stringStorage*>(fields), string(separator)).Detach();
}
}  // namespace qz
