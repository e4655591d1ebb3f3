/*
 * Wraps plain values in small runtime objects and gives the class of each such box conversions to
 * other types, a text form and a hash. A value comes in through one of the ToVariant functions,
 * where ToBox reuses a spare box of the right kind or NewBox allocates one, looking up its class
 * the first time. On the way out, the methods that QZ_BOX makes read the value with ValueIn and
 * pass it to the overload for its C++ type. That type selects the class, the pool of spares and
 * the conversion, so Boolean, Color and Currency have types of their own.
 */
#include "values/VariantBoxes.h"

#include <string>
#include <type_traits>

#include "qzruntime/runtime/numbers.h"
#include "qzruntime/strings/numbertexts.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/ObjectModel/RuntimeExceptionFoundation.h"
#include "strings/numbertext.h"
#include "values/variant.h"

namespace qz {
string CurrencyText(int64_t amount) {  // a double wouldn't hold all digits
  // Negated as unsigned, since the lowest int64_t has no positive counterpart and negating it as
  // signed would overflow.
  uint64_t units = amount < 0 ? -static_cast<uint64_t>(amount) : amount;
  std::string text = (amount < 0 ? "-" : "") + std::to_string(units / 10'000);
  // Adding 10'000 keeps leading zeros: a rest of 1 becomes "10001" and, without its first digit,
  // "0001". A rest of 5000 becomes "15000", whose last nonzero digit is at index 1, so one digit
  // is taken: "5". A rest of 0 gives "10000" and no decimal point.
  if (std::string decimals = std::to_string(10'000 + units % 10'000); decimals != "10000")
    text += "." + decimals.substr(1, decimals.find_last_not_of('0'));
  return string(text, kASCII);
}

namespace {
// Boxes hold numbers, text, and these, which aren't the numbers that they look like.
enum Boolean : uint8_t {};
enum Color : int32_t {};
// A struct rather than a bare int64_t, so that overloads and boxClass can tell the two apart.
struct Currency {
  // In ten-thousandths: 1.5 is held as 15000.
  int64_t amount;
};

// ---- What a held value is as another type. Every box has a method for each. ----

template <class To>
To Truncate(double real) {
  // The runtime's functions do this because a plain C++ cast is undefined for a real outside the
  // range of To.
  if constexpr (std::is_same_v<To, int32_t>) return RuntimeCvtReal64ToSInt32(real);
  if constexpr (std::is_same_v<To, uint32_t>) return RuntimeCvtReal64ToUInt32(real);
  if constexpr (std::is_same_v<To, int64_t>) return RuntimeCvtReal64ToSInt64(real);
  if constexpr (std::is_same_v<To, uint64_t>) return RuntimeCvtReal64ToUInt64(real);
}
template <class To, class Held>
To ToInteger(Held value) {  // an integer keeps its low bits
  if constexpr (std::is_floating_point_v<Held>) return Truncate<To>(value);
  return static_cast<To>(value);
}
template <class To>
To ToInteger(Currency value) {
  return static_cast<To>(RuntimeCvtCurrencyToSInt64(value.amount));
}
template <class To>
To ToInteger(stringStorage* text) {
  // A double has 53 bits of precision, too few for all 64-bit integers, so those targets parse
  // with runCLong. The 32-bit ones fit in the double from StringVal.
  if constexpr (sizeof(To) == 8) return static_cast<To>(runCLong(text));
  return Truncate<To>(StringVal(text));
}
int32_t ToInt32(auto value) { return ToInteger<int32_t>(value); }
uint32_t ToUInt32(auto value) { return ToInteger<uint32_t>(value); }
int64_t ToInt64(auto value) { return ToInteger<int64_t>(value); }
uint64_t ToUInt64(auto value) { return ToInteger<uint64_t>(value); }

double ToDouble(auto value) { return static_cast<double>(value); }
double ToDouble(Currency value) { return RuntimeCvtCurrencyToReal64(value.amount); }
double ToDouble(stringStorage* text) { return StringVal(text); }
// Rounded to float and widened again, because a Single travels as a double: 0.1 comes out as about
// 0.100000001.
double ToSingle(auto value) { return static_cast<float>(ToDouble(value)); }

// Whole numbers go through int64_t. The overloads below take the types that would lose their
// fraction that way.
int64_t ToCurrency(auto value) { return RuntimeCvtSInt64ToCurrency(ToInt64(value)); }
int64_t ToCurrency(float value) { return RuntimeCvtReal32ToCurrency(value); }
int64_t ToCurrency(double value) { return RuntimeCvtReal64ToCurrency(value); }
int64_t ToCurrency(Currency value) { return value.amount; }
int64_t ToCurrency(stringStorage* text) { return RuntimeCvtReal64ToCurrency(StringVal(text)); }

string TextOf(int32_t value) { return ultoa(value); }
string TextOf(uint32_t value) { return uulltoa(value); }
string TextOf(int64_t value) { return ulltoa(value); }
string TextOf(uint64_t value) { return uulltoa(value); }
// A float also lands here, by promotion, so its text shows the digits of the widened value.
string TextOf(double value) {  // all 17 digits that tell it from its neighbours: "2.0", "1.2345e+2"
  std::string text = FormatDecimal(value, DecimalStyle::kFloating, 17), exponent;
  // "1.2000000000000000e+2" is cut after the 2 and gets its exponent back: "1.2e+2".
  // "2.0000000000000000e+0" is cut to "2.", gets one zero back and drops "e+0". Text without an
  // 'e' passes unchanged.
  if (size_t place = text.find('e'); place != text.npos) {
    exponent = text.substr(place);
    text.resize(text.find_last_not_of('0', place - 1) + 1);
    if (text.ends_with('.')) text += '0';
  }
  return string(text + (exponent == "e+0" ? "" : exponent), kASCII);
}
string TextOf(Currency value) { return CurrencyText(value.amount); }
string TextOf(Boolean value) { return value ? "True" : "False"; }
string TextOf(Color value) {  // "&h00FF00"
  string digits = string::Adopt(RuntimeHex(value));
  // 0xFF00 has four digits, so the first four characters of the pattern, "&h00", go before "FF00".
  return left("&h000000", 8 - static_cast<int>(digits.Length())) + digits;
}
string TextOf(stringStorage* text) { return string(text); }
// Detach hands the reference to the caller, who has to release it or adopt it.
stringStorage* ToString(auto value) { return TextOf(value).Detach(); }

// NaN is unequal to 0 and so counts as true.
uint8_t ToBoolean(auto value) { return value != 0; }
uint8_t ToBoolean(Currency value) { return value.amount != 0; }
// Text isn't true for being a nonzero number: "2" gives false.
uint8_t ToBoolean(stringStorage* text) { return string(text).Compare("True") == 0 || string(text).Compare("1") == 0; }

uint32_t ToColor(auto value) { return static_cast<uint32_t>(ToInt32(value)); }
// True is white, not the 1 that the general overload would give.
uint32_t ToColor(Boolean value) { return value ? 0xFFFFFF : 0; }
uint32_t ToColor(stringStorage* storage) {  // "&hFF0000" or "&cFF0000"
  string text = string(storage).GetUTF8String();
  // Both prefixes introduce the same hexadecimal digits, so "&c" is rewritten to the one passed to
  // StringVal.
  if (left(text, 2).Compare("&c") == 0) text = "&h" + mid(text, 2);
  return static_cast<uint32_t>(Truncate<int32_t>(StringVal(text.storage())));
}

// Hashes the bits, not the number: 0.0 and -0.0 go in as different words, and so do 1 as int32_t
// and 1 as float. Boolean needs its own overload because its single byte fits neither bit_cast.
uint32_t Hash(auto value) {
  if constexpr (sizeof value == 4)
    return HashWords(std::bit_cast<uint32_t>(value));
  else
    return HashWords(std::bit_cast<uint64_t>(value));
}
uint32_t Hash(Boolean value) { return value; }
// Letters a to z count as capitals, so texts that differ just in ASCII case share a hash: "ab" and
// "AB" both give 65 * 31 + 66 = 2081. Bytes from 0x80 up are sign-extended, and changing that
// would change their hashes.
uint32_t Hash(stringStorage* text) {  // of each byte: hash * 31 + byte; four at a time wait less for each other
  auto value = [](signed char byte) { return static_cast<uint32_t>(byte >= 'a' && byte <= 'z' ? byte - 32 : byte); };
  std::string_view bytes = Bytes(text);
  uint32_t hash = 0;
  // Equals four rounds of the loop below, since unsigned arithmetic wraps the same way in both.
  // That loop takes the last 0 to 3 bytes.
  for (; bytes.size() >= 4; bytes.remove_prefix(4))
    hash = hash * (31 * 31 * 31 * 31) + value(bytes[0]) * (31 * 31 * 31) + value(bytes[1]) * (31 * 31) +
           value(bytes[2]) * 31 + value(bytes[3]);
  for (char byte : bytes) hash = hash * 31 + value(byte);
  return hash;
}

// ---- Boxes ----

template <class Held, class... Others>
constexpr uint32_t KindAmong() {  // from 1, in this order
  uint32_t kind = 0;
  (void)((++kind, std::is_same_v<Held, Others>) || ...);
  return kind;
}
// Picks the pool in spareBoxes and goes into the marks of a new box. No two types may share a
// number: ToBox leaves the class of a spare as it is, so a shared pool would give out boxes of the
// wrong class.
template <class Held>
constexpr uint32_t kKind =
    KindAmong<Held, int32_t, uint32_t, int64_t, uint64_t, float, double, Currency, Boolean, Color>();
template <>
constexpr uint32_t kKind<stringStorage*> = kTextBox;

// The slow path, kept out of line so that ToBox stays small where it is inlined. The class is
// looked up before the first box of its type exists, which is why Holds can compare with boxClass
// without looking anything up. Without memory it raises an exception instead of returning a box.
template <ObjectDefinition* (*definition)(), class Held>
[[gnu::noinline]] RuntimeObject* NewBox(Held value) {
  if (!boxClass<Held>) boxClass<Held> = LookupObjectDefinition(definition());
  auto* box = static_cast<Box<Held>*>(OSalloclen(kBoxSize));
  if (!box) return RaiseNilObject();
  StartObject(&box->object, boxClass<Held>, BoxMarks(kKind<Held>));
  box->mValue = value;
  return &box->object;
}
template <ObjectDefinition* (*definition)(), class Held>
RuntimeObject* ToBox(Held value) {
  // One size for all boxes lets NewBox allocate kBoxSize whatever Held is.
  static_assert(sizeof(Box<Held>) == kBoxSize);
  RuntimeObject* spare = spareBoxes[kKind<Held>].Take();
  if (!spare) return NewBox<definition>(value);
  // A spare still has its class and marks, so the value is all that is written.
  reinterpret_cast<Box<Held>*>(spare)->mValue = value;
  return spare;
}
}  // namespace

// A box with the functions behind its class: QZ_BOX(Int32, int32_t) makes VariantInt32Class, Int32ObjectToDouble ...
#define QZ_CONVERSION(Name, Held, Target, Result) \
  QZ_EXPORT Result Name##ObjectTo##Target(RuntimeObject* box) { return To##Target(ValueIn<Held>(box)); }
// The definition is built at the first call and shared from then on. TraitsOf finds these methods
// by their name and result type, so a changed declaration would make the conversion unavailable to
// Variants. Additional methods come in through the variable arguments.
#define QZ_BOX(Name, Held, finalize, ...)                                                           \
  QZ_CONVERSION(Name, Held, Int32, int32_t)                                                         \
  QZ_CONVERSION(Name, Held, UInt32, uint32_t)                                                       \
  QZ_CONVERSION(Name, Held, Int64, int64_t)                                                         \
  QZ_CONVERSION(Name, Held, UInt64, uint64_t)                                                       \
  QZ_CONVERSION(Name, Held, Boolean, uint8_t)                                                       \
  QZ_CONVERSION(Name, Held, Single, double)                                                         \
  QZ_CONVERSION(Name, Held, Double, double)                                                         \
  QZ_CONVERSION(Name, Held, String, stringStorage*)                                                 \
  QZ_EXPORT uint32_t Name##ObjectHash(RuntimeObject* box) { return Hash(ValueIn<Held>(box)); }      \
  ObjectDefinition* Variant##Name##Class() {                                                        \
    static ObjectDefinition* const definition =                                                     \
        Define({.name = "_Variant" #Name,                                                           \
                .objectSize = sizeof(Box<Held>),                                                    \
                .finalizer = Code<finalize>(),                                                      \
                .methods = {Method<Name##ObjectToInt32>("Operator_Convert() As Integer"),           \
                            Method<Name##ObjectToUInt32>("Operator_Convert() As UInt32"),           \
                            Method<Name##ObjectToInt64>("Operator_Convert() As Int64"),             \
                            Method<Name##ObjectToUInt64>("Operator_Convert() As UInt64"),           \
                            Method<Name##ObjectToBoolean>("Operator_Convert() As Boolean"),         \
                            Method<Name##ObjectToSingle>("Operator_Convert() As Single"),           \
                            Method<Name##ObjectToDouble>("Operator_Convert() As Double"),           \
                            Method<Name##ObjectToString>("Operator_Convert() As String"),           \
                            Method<Name##ObjectHash>("Operator_Hash() As Integer"), __VA_ARGS__}}); \
    return definition;                                                                              \
  }
#define QZ_TO_COLOR(Name) Method<Name##ObjectToColor>("Operator_Convert() As Color")
#define QZ_TO_CURRENCY(Name) Method<Name##ObjectToCurrency>("Operator_Convert() As Currency")
#define QZ_FULL_BOX(Name, Held, finalize)      \
  QZ_CONVERSION(Name, Held, Color, uint32_t)   \
  QZ_CONVERSION(Name, Held, Currency, int64_t) \
  QZ_BOX(Name, Held, finalize, QZ_TO_COLOR(Name), QZ_TO_CURRENCY(Name))

// These seven convert to all ten targets. Below, Currency has no conversion to Color, and Boolean
// and Color have none to Currency; asking a Variant for one of those ends in a type mismatch.
QZ_FULL_BOX(Int32, int32_t, nullptr)
QZ_FULL_BOX(UInt32, uint32_t, nullptr)
QZ_FULL_BOX(Int64, int64_t, nullptr)
QZ_FULL_BOX(UInt64, uint64_t, nullptr)
QZ_FULL_BOX(Single, float, nullptr)
QZ_FULL_BOX(Double, double, nullptr)
QZ_FULL_BOX(String, stringStorage*, StringObjectFinalizer)

QZ_CONVERSION(Currency, Currency, Currency, int64_t)
QZ_BOX(Currency, Currency, nullptr, QZ_TO_CURRENCY(Currency))
QZ_CONVERSION(Boolean, Boolean, Color, uint32_t)
QZ_BOX(Boolean, Boolean, nullptr, QZ_TO_COLOR(Boolean))
QZ_CONVERSION(Color, Color, Color, uint32_t)
QZ_BOX(Color, Color, nullptr, QZ_TO_COLOR(Color))

QZ_EXPORT void StringObjectFinalizer(RuntimeObject* box) { RemoveReference(ValueIn<stringStorage*>(box)); }

QZ_EXPORT RuntimeObject* Int32ToVariant(int32_t value) { return ToBox<VariantInt32Class>(value); }
QZ_EXPORT RuntimeObject* UInt32ToVariant(uint32_t value) { return ToBox<VariantUInt32Class>(value); }
QZ_EXPORT RuntimeObject* Int64ToVariant(int64_t value) { return ToBox<VariantInt64Class>(value); }
QZ_EXPORT RuntimeObject* UInt64ToVariant(uint64_t value) { return ToBox<VariantUInt64Class>(value); }
// Narrowed before boxing, since a double would select the box of Double.
QZ_EXPORT RuntimeObject* SingleToVariant(double value) { return ToBox<VariantSingleClass>(static_cast<float>(value)); }
QZ_EXPORT RuntimeObject* DoubleToVariant(double value) { return ToBox<VariantDoubleClass>(value); }
// The value is already in ten-thousandths and isn't scaled here.
QZ_EXPORT RuntimeObject* CurrencyToVariant(int64_t value) { return ToBox<VariantCurrencyClass>(Currency{value}); }
QZ_EXPORT RuntimeObject* StringToVariant(stringStorage* text) {
  RuntimeObject* box = ToBox<VariantStringClass>(text);
  // The box holds a reference of its own, which StringObjectFinalizer gives back. It is added
  // after boxing, so that a failed allocation leaves the count unchanged.
  if (box) AddReference(text);
  return box;
}
// The cast selects the box and doesn't normalize: a 2 stays 2 as an integer, though its text is
// "True".
QZ_EXPORT RuntimeObject* BooleanToVariant(uint8_t value) {
  return ToBox<VariantBooleanClass>(static_cast<Boolean>(value));
}
// As a bare uint32_t the value would go into a UInt32 box and lose its "&h" text.
QZ_EXPORT RuntimeObject* ColorToVariant(uint32_t value) { return ToBox<VariantColorClass>(static_cast<Color>(value)); }
}  // namespace qz
