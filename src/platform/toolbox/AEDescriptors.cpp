/*
 * Converts typed descriptors from one type to another, builds and searches lists and records of
 * them, and writes whole trees of them as bytes that it can read back. AECoerceDesc picks the way
 * by the kinds of the two types: numbers pass through a Value, texts through FromText or ToText. A
 * record's items stay in ascending order of keyword, since both AEPutParam and AEGetParam search
 * by halves, and the Reader refuses any other order. Each container knows its depth, so that
 * nothing is built that the Reader would refuse as too deep. The functions share no state.
 */
#include "platform/toolbox/AEDescriptors.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

#include "platform/toolbox/TextEncodingConverter.h"

namespace qz {
namespace {
// The outermost descriptor may have depth 100, and then its innermost item is read at level 100,
// which Reader::Read still accepts. Deepen and Read have to agree on this limit, and it must fit
// the 8 bits of AEDesc::depth.
constexpr int kDeepest = 100;
constexpr uint32_t kRoman = 0, kUTF16 = 0x100;

enum class Kind { kOther, kText, kUnicode, kNumber, kBoolean, kCode, kFile };
Kind KindOf(OSType type) {
  switch (type) {
    case "TEXT"_type:
      return Kind::kText;
    case "utxt"_type:
      return Kind::kUnicode;
    case "shor"_type:
    case "long"_type:
    case "magn"_type:
    case "comp"_type:
    case "sing"_type:
    case "doub"_type:
      return Kind::kNumber;
    case "bool"_type:
      return Kind::kBoolean;
    case "type"_type:
    case "enum"_type:
      return Kind::kCode;
    case kFilePath:
    case "fss "_type:
    case "alis"_type:
    case "furl"_type:
      return Kind::kFile;
    default:
      return Kind::kOther;
  }
}

// ---- Numbers ----

struct Value {
  // With isWhole, both numbers are set, and whole is the exact one: a double can't tell all
  // integers above 2^53 apart. Without it only real counts, whatever whole holds.
  bool isWhole = true;
  int64_t whole = 0;
  double real = 0;
};
// The data must have exactly the size of its type. A "long" of 2 bytes is nothing, not a small
// number.
std::optional<Value> ReadValue(const AEDesc& desc) {
  auto whole = [](auto number) { return Value{true, number, static_cast<double>(number)}; };
  const char* data = desc.data.data();
  size_t size = desc.data.size();
  if (desc.type == "shor"_type && size == 2) return whole(LoadBig<int16_t>(data));
  if (desc.type == "long"_type && size == 4) return whole(LoadBig<int32_t>(data));
  if (desc.type == "magn"_type && size == 4) return whole(LoadBig<uint32_t>(data));
  if (desc.type == "comp"_type && size == 8) return whole(LoadBig<int64_t>(data));
  if (desc.type == "sing"_type && size == 4) return Value{false, 0, LoadBig<float>(data)};
  if (desc.type == "doub"_type && size == 8) return Value{false, 0, LoadBig<double>(data)};
  return {};
}

// The nearest number that the type holds, without a fraction.
template <class T>
T Fitting(const Value& value) {
  // Whole numbers are clamped as integers, so 70000 becomes 32767 as "shor". A negative one for an
  // unsigned type is 0; it has to be caught before the cast, which would wrap it around.
  constexpr T kLeast = std::numeric_limits<T>::min(), kMost = std::numeric_limits<T>::max();
  if (value.isWhole) {
    if (std::is_signed_v<T> || value.whole >= 0)
      return static_cast<T>(std::clamp<int64_t>(value.whole, kLeast, static_cast<int64_t>(kMost)));
    return kLeast;
  }
  // Casting NaN or a number out of range to an integer is undefined, so these cases are settled
  // before the cast. It cuts off the fraction: 2.9 gives 2 and -2.9 gives -2. For int64_t the
  // upper limit rounds up to 2^63 as a double, which the type can't hold, hence >= rather than >.
  if (std::isnan(value.real)) return 0;
  if (value.real <= static_cast<double>(kLeast)) return kLeast;
  return value.real >= static_cast<double>(kMost) ? kMost : static_cast<T>(value.real);
}

AEDesc WriteValue(const Value& value, OSType from, OSType type) {
  // These two exchange their bits, so that a number below 0 survives the way through "magn".
  if (from == "long"_type && type == "magn"_type) return AECreateNumber<int32_t>(type, Fitting<int32_t>(value));
  // 4294967295 as "magn" is FFFFFFFF, which "long" reads as -1. Only this pair of types does so:
  // the text "-1" as "magn" is clamped to 0, because its source is "TEXT".
  if (from == "magn"_type && type == "long"_type) return AECreateNumber<uint32_t>(type, Fitting<uint32_t>(value));
  switch (type) {
    case "shor"_type:
      return AECreateNumber<int16_t>(type, Fitting<int16_t>(value));
    case "long"_type:
      return AECreateNumber<int32_t>(type, Fitting<int32_t>(value));
    case "magn"_type:
      return AECreateNumber<uint32_t>(type, Fitting<uint32_t>(value));
    case "comp"_type:
      return AECreateNumber<int64_t>(type, Fitting<int64_t>(value));
    case "sing"_type:
      return AECreateNumber<float>(type, static_cast<float>(value.real));
    default:
      return AECreateNumber<double>(type, value.real);
  }
}

// Without a precision, to_chars writes the shortest text that reads back as the same number. A
// "sing" must be narrowed again for this: 0.1 would otherwise come out with the digits of its
// double, 0.10000000149011612. No result comes near 64 characters.
std::string TextOf(const Value& value, bool isSingle) {
  char text[64];
  char* end = value.isWhole ? std::to_chars(text, std::end(text), value.whole).ptr
              : isSingle    ? std::to_chars(text, std::end(text), static_cast<float>(value.real)).ptr
                            : std::to_chars(text, std::end(text), value.real).ptr;
  return {text, end};
}

// Only spaces and tabs go; a line break stays, and makes the text no number. Blank text becomes an
// empty view.
std::string_view Trimmed(std::string_view text) {
  size_t first = text.find_first_not_of(" \t");
  if (first == text.npos) return {};
  return text.substr(first, text.find_last_not_of(" \t") - first + 1);
}

std::optional<Value> ValueOf(std::string_view text) {
  text = Trimmed(text);
  // from_chars takes a minus but no plus. One plus is dropped, but not in front of a minus, so
  // that "+-5" remains malformed.
  if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
  const char* end = text.data() + text.size();
  Value value;
  auto whole = std::from_chars(text.data(), end, value.whole);
  if (whole.ec == std::errc{} && whole.ptr == end) {
    value.real = static_cast<double>(value.whole);
    return value;
  }
  // Here the text has a fraction or an exponent, is too large for 64 bits, or is no number. "12.5"
  // stopped the first attempt at its point, and "99999999999999999999" overflowed it; both become
  // doubles.
  value.isWhole = false;
  auto real = std::from_chars(text.data(), end, value.real);
  // The whole text must have been used up, so "12 kg" is nothing. from_chars also reads "inf" and
  // "nan", which isfinite turns away.
  bool isNumber = real.ec == std::errc{} && real.ptr == end && std::isfinite(value.real);
  return isNumber ? std::optional(value) : std::nullopt;
}

// ---- Texts ----

std::string Convert(std::string_view text, uint32_t from, uint32_t to) {
  // Room is made for the longest possible result, then cut to what was written. A conversion that
  // fails leaves an empty text.
  std::string converted(LongestConversion(text.size(), from, to), '\0');
  converted.resize(ConvertText(text, from, to, converted.data(), converted.size()).value_or(0));
  return converted;
}

// Setting the bit 0x20 makes capital letters small, so the word to compare with must be given in
// small letters. Lengths have to match too.
bool IsWord(std::string_view text, std::string_view word) {
  auto isSame = [](char a, char b) { return (a | 0x20) == b; };
  return std::equal(text.begin(), text.end(), word.begin(), word.end(), isSame);
}

std::optional<AEDesc> FromText(const std::string& text, OSType type) {
  switch (KindOf(type)) {
    case Kind::kUnicode:
      return AECreateDesc(type, Convert(text, kRoman, kUTF16));
    case Kind::kNumber:
      // Naming "TEXT" as the source keeps WriteValue from exchanging bits, so numbers out of range
      // are clamped.
      if (auto value = ValueOf(text)) return WriteValue(*value, "TEXT"_type, type);
      return {};
    case Kind::kBoolean: {
      bool isTrue = IsWord(Trimmed(text), "true");
      if (!isTrue && !IsWord(Trimmed(text), "false")) return {};
      return AECreateNumber<uint8_t>(type, isTrue);
    }
    case Kind::kCode: {
      // A code has exactly four bytes: "ab" is filled up with two zero bytes, and "abcdef" is cut
      // to "abcd". Blanks aren't trimmed, as they can belong to a code.
      std::string code = text.empty() ? "????" : text;
      code.resize(4);
      return AECreateDesc(type, code);
    }
    default:
      return {};
  }
}

std::optional<AEDesc> ToText(const AEDesc& desc) {
  constexpr OSType kText = "TEXT"_type;
  switch (KindOf(desc.type)) {
    case Kind::kUnicode:
      return AECreateDesc(kText, Convert(desc.data, kUTF16, kRoman));
    case Kind::kNumber:
      if (auto value = ReadValue(desc)) return AECreateDesc(kText, TextOf(*value, desc.type == "sing"_type));
      return {};
    case Kind::kBoolean:
      // Without this check, missing data would read as a zero byte and become "false".
      if (desc.data.empty()) return {};
      return AECreateDesc(kText, desc.data[0] ? "true" : "false");
    case Kind::kCode:
      if (desc.data.size() != 4) return {};
      return AECreateDesc(kText, desc.data);
    default:
      return {};
  }
}

// ---- Between processes ----

void Add(std::string& bytes, uint32_t number) {
  char four[4];
  StoreBig<uint32_t>(four, number);
  bytes.append(four, sizeof four);
}
// Keyword, type and length take 4 bytes each, and the form 1.
constexpr size_t kShortest = 13;  // a value without data

class Reader {
 public:
  explicit Reader(std::string_view bytes) : rest_(bytes) {}
  bool IsAtEnd() const { return rest_.empty(); }

  // Takes one descriptor off the front of rest_, and its items by calling itself, so that all
  // levels move through the same bytes. After false the descriptor may be half filled, and must be
  // thrown away.
  bool Read(AEDesc& desc, int level = 0) {
    // The one check of size covers the three numbers and the form that follow. The limit on the
    // level ends the recursion on bytes that nest too deeply.
    if (rest_.size() < kShortest || level > kDeepest) return false;
    desc.keyword = Number();
    desc.type = Number();
    auto form = static_cast<uint8_t>(rest_[0]);
    rest_.remove_prefix(1);
    uint32_t length = Number();
    // The form is compared as a plain number before it becomes a Form, and the length before any
    // data is taken.
    if (form > AEDesc::kRecord || length > rest_.size()) return false;
    desc.form = static_cast<AEDesc::Form>(form);
    desc.data = rest_.substr(0, length);
    rest_.remove_prefix(length);
    if (form == AEDesc::kValue) return true;

    if (rest_.size() < 4) return false;
    uint32_t count = Number();
    // Each item needs at least 13 bytes, so 130 remaining bytes can't hold more than 10. Checking
    // this first keeps a wrong count from reserving a huge amount of memory.
    if (count > rest_.size() / kShortest) return false;
    desc.items.reserve(count);
    for (uint32_t i = 0; i < count; ++i) {
      AEDesc& item = desc.items.emplace_back();
      if (!Read(item, level + 1)) return false;
      // Items of a list have no keyword. Those of a record must strictly ascend, which also rules
      // out duplicates; AEGetParam would miss items in another order.
      bool isInOrder = form == AEDesc::kList ? item.keyword == 0 : !i || desc.items[i - 1].keyword < item.keyword;
      if (!isInOrder) return false;
      desc.depth = std::max<uint8_t>(desc.depth, item.depth + 1);
    }
    return true;
  }

 private:
  // The caller must have made sure that 4 bytes are left.
  uint32_t Number() {
    auto number = LoadBig<uint32_t>(rest_.data());
    rest_.remove_prefix(4);
    return number;
  }
  std::string_view rest_;
};

bool IsBelow(const AEDesc& item, OSType keyword) { return item.keyword < keyword; }

// Called before the item goes in, so a refusal leaves the container as it was. An inner depth of
// 99 makes the outer one 100; an inner depth of 100 is refused.
int32_t Deepen(AEDesc& outer, const AEDesc& inner) {
  if (inner.depth >= kDeepest) return kAEWrongParameter;
  outer.depth = std::max<uint8_t>(outer.depth, inner.depth + 1);
  return 0;
}
}  // namespace

AEDesc AECreateDesc(OSType type, std::string_view data) {
  AEDesc made;
  made.type = type;
  made.data = data;
  return made;
}
AEDesc AECreateList() {
  AEDesc made;
  made.type = "list"_type;
  made.form = AEDesc::kList;
  return made;
}
AEDesc AECreateRecord(OSType type) {
  AEDesc made;
  made.type = type;
  made.form = AEDesc::kRecord;
  return made;
}

int32_t AEPutParam(AEDesc& record, OSType keyword, AEDesc value) {
  if (record.form != AEDesc::kRecord) return kAEWrongParameter;
  if (int32_t error = Deepen(record, value)) return error;
  value.keyword = keyword;
  auto& items = record.items;
  if (items.empty()) items.reserve(8);
  // Keywords that arrive in ascending order go straight to the end, without a search. Otherwise
  // this finds the first item that isn't below the keyword: either the one to replace or the one
  // to insert before.
  auto place = items.empty() || items.back().keyword < keyword
                   ? items.end()
                   : std::lower_bound(items.begin(), items.end(), keyword, IsBelow);
  if (place != items.end() && place->keyword == keyword)
    *place = std::move(value);
  else
    items.insert(place, std::move(value));
  return 0;
}
int32_t AEPutItem(AEDesc& list, AEDesc value) {
  if (list.form != AEDesc::kList) return kAEWrongParameter;
  if (int32_t error = Deepen(list, value)) return error;
  // An item taken from a record still carries its keyword there, and the Reader would refuse a
  // list that contains one.
  value.keyword = 0;
  list.items.push_back(std::move(value));
  return 0;
}
// The pointer leads into the record, and putting another item there can make it invalid. The same
// holds for AEGetItem and its list.
const AEDesc* AEGetParam(const AEDesc& record, OSType keyword) {
  if (record.form != AEDesc::kRecord) return nullptr;
  auto place = std::lower_bound(record.items.begin(), record.items.end(), keyword, IsBelow);
  return place != record.items.end() && place->keyword == keyword ? &*place : nullptr;
}
const AEDesc* AEGetItem(const AEDesc& list, int64_t index) {
  bool isThere = list.form == AEDesc::kList && index >= 1 && index <= static_cast<int64_t>(list.items.size());
  return isThere ? &list.items[static_cast<size_t>(index - 1)] : nullptr;
}

// The order of the cases matters. An equal type is copied before anything else, so a list stays
// itself instead of being wrapped in another. Wrapping comes before unwrapping, and fails only for
// a descriptor that already has 100 levels.
std::optional<AEDesc> AECoerceDesc(const AEDesc& desc, OSType type) {
  if (desc.type == type) return desc;
  if (type == "list"_type) {
    AEDesc list = AECreateList();
    return AEPutItem(list, desc) == 0 ? std::optional(std::move(list)) : std::nullopt;
  }
  // A list of one stands for its item, through several levels if need be. An empty or longer list
  // has no single value to convert.
  if (desc.form == AEDesc::kList) return desc.items.size() == 1 ? AECoerceDesc(desc.items[0], type) : std::nullopt;

  Kind from = KindOf(desc.type), to = KindOf(type);
  if (desc.form == AEDesc::kRecord) {
    // "null" is of kind kOther like the types of records, so it needs a test of its own.
    if (to != Kind::kOther || type == "null"_type) return {};
    AEDesc renamed = desc;
    renamed.type = type;
    renamed.data.clear();  // which only events have
    return renamed;
  }
  // There is only one step, never a detour through text: "TEXT" becomes "long", but "utxt" to
  // "long" is nothing.
  if (from == Kind::kText) return FromText(desc.data, type);
  if (to == Kind::kText) return ToText(desc);
  if (from == Kind::kNumber && to == Kind::kNumber) {
    auto value = ReadValue(desc);
    return value ? std::optional(WriteValue(*value, desc.type, type)) : std::nullopt;
  }
  // All types of files hold the same path, so only the type changes.
  if (from == Kind::kFile && to == Kind::kFile) return AECreateDesc(type, desc.data);
  return {};
}

AEDesc CreateObjSpecifier(OSType desiredClass, AEDesc container, OSType keyForm, AEDesc keyData) {
  // The parameters may be put in any order, as AEPutParam sorts them: here they end up as "form",
  // "from", "seld", "want". If the container or the key is already 100 levels deep, the result is
  // a "null" descriptor.
  AEDesc made = AECreateRecord("obj "_type);
  bool fits = !AEPutParam(made, "want"_type, AECreateNumber<uint32_t>("type"_type, desiredClass)) &&
              !AEPutParam(made, "from"_type, std::move(container)) &&
              !AEPutParam(made, "form"_type, AECreateNumber<uint32_t>("enum"_type, keyForm)) &&
              !AEPutParam(made, "seld"_type, std::move(keyData));
  return fits ? made : AEDesc();
}
AEDesc CreateRangeDescriptor(AEDesc start, AEDesc stop) {
  AEDesc made = AECreateRecord("rang"_type);
  bool fits = !AEPutParam(made, "star"_type, std::move(start)) && !AEPutParam(made, "stop"_type, std::move(stop));
  return fits ? made : AEDesc();
}
AEDesc CreateCompDescriptor(OSType comparison, AEDesc first, AEDesc second) {
  AEDesc made = AECreateRecord("cmpd"_type);
  bool fits = !AEPutParam(made, "relo"_type, AECreateNumber<uint32_t>("enum"_type, comparison)) &&
              !AEPutParam(made, "obj1"_type, std::move(first)) && !AEPutParam(made, "obj2"_type, std::move(second));
  return fits ? made : AEDesc();
}

// Must count just what AEFlattenDesc writes. A list with one "long" takes 13 + 4 for itself and 13
// + 4 for the item, 34 bytes in all.
size_t AESizeOfFlattenedDesc(const AEDesc& desc) {
  size_t size = kShortest + desc.data.size() + (desc.form == AEDesc::kValue ? 0 : 4);
  for (const AEDesc& each : desc.items) size += AESizeOfFlattenedDesc(each);
  return size;
}
// The order of the fields is the one in which Reader::Read takes them; change both together.
void AEFlattenDesc(const AEDesc& desc, std::string& bytes) {
  Add(bytes, desc.keyword);
  Add(bytes, desc.type);
  bytes += static_cast<char>(desc.form);
  Add(bytes, static_cast<uint32_t>(desc.data.size()));
  bytes += desc.data;
  if (desc.form == AEDesc::kValue) return;
  Add(bytes, static_cast<uint32_t>(desc.items.size()));
  for (const AEDesc& each : desc.items) AEFlattenDesc(each, bytes);
}
std::optional<AEDesc> AEUnflattenDesc(std::string_view bytes) {
  Reader reader(bytes);
  AEDesc desc;
  // Bytes left over behind the descriptor make the whole invalid.
  return reader.Read(desc) && reader.IsAtEnd() ? std::optional(std::move(desc)) : std::nullopt;
}
}  // namespace qz
