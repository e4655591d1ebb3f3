/*
 * Gets typed values back out of Variants, which may be boxes, Dates or objects with conversion
 * operators of their own. A VariantTo function for a number first checks for a box of just that
 * type; otherwise Demand calls the matching ConvertObjectTo function, which uses the method that
 * TraitsOf has found for the object's class. TraitsOf searches a class by method name once and
 * keeps the result. Apart from the one for dates, the ConvertObjectTo functions report an
 * impossible conversion by returning false, and Demand turns that into a type mismatch exception.
 */
#include "values/VariantConversions.h"

#include <cstring>
#include <string>

#include "qzruntime/runtime/numbers.h"
#include "runtime/CallApplication.h"
#include "runtime/IntegerMap.h"
#include "runtime/ObjectModel/ExceptionClasses.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/alert.h"
#include "values/DateImp/DateCommon.h"
#include "values/VariantBoxes.h"
#include "values/variant.h"

namespace qz {
namespace {
// Signed and unsigned integers of one size share a type code, so the code alone doesn't tell which
// box it is.
constexpr struct {
  ObjectDefinition* (*definition)();
  int32_t type;
} kTypes[] = {{VariantInt32Class, kVariantInteger},    {VariantUInt32Class, kVariantInteger},
              {VariantInt64Class, kVariantLong},       {VariantUInt64Class, kVariantLong},
              {VariantStringClass, kVariantString},    {VariantSingleClass, kVariantSingle},
              {VariantDoubleClass, kVariantDouble},    {VariantBooleanClass, kVariantBoolean},
              {VariantColorClass, kVariantColor},      {DateClass, kVariantDate},
              {VariantCurrencyClass, kVariantCurrency}};

// The first match wins, and an object that matches no entry is a plain object.
int32_t FindType(RuntimeObject* object) {
  for (auto [definition, type] : kTypes)
    if (ObjectIsa(object, definition())) return type;
  return kVariantObject;
}

// The code of the method whose link name contains the pattern: of a compiled class, then of a described one. The
// language ignores the case of names, and compiled code keeps the spelling of the declaration.
RuntimeFunction FindMethod(const RuntimeClass* itsClass, const std::string& pattern) {
  // The first match is returned, so a pattern has to be long enough to tell overloads apart that
  // differ just in their result.
  for (auto [entries, count] : {std::pair(itsClass->methods, itsClass->methodCount),
                                std::pair(itsClass->memberFunctions, itsClass->memberFunctionCount)})
    for (int32_t i = 0; i < count; ++i)
      if (strcasestr(CString(entries[i].name), pattern.c_str())) return entries[i].code;
  return nullptr;
}

VariantTraits FindTraits(RuntimeObject* object) {
  // Needs one code for each Target, in the order of the enum, because Convert indexes the methods
  // found here by target. A method that isn't found stays null, which means that the class has no
  // such conversion.
  constexpr const char* kLinkCodes[] = {"i4", "u4", "i8", "u8", "f4", "f8", "e", "s", "b", "c"};  // by Target
  VariantTraits found{FindType(object), {}, FindMethod(object->runtimeClass, "Operator_Hash%i4%o<")};
  for (int i = 0; i < VariantTraits::kTargets; ++i)
    found.convert[i] = FindMethod(object->runtimeClass, std::string("Operator_Convert%") + kLinkCodes[i] + "%o<");
  return found;
}

// A Date without such a method counts as its TotalSeconds.
template <class Value>
bool Convert(RuntimeObject* object, VariantTraits::Target target, Value* out, Value (*fromSeconds)(double)) {
  if (!out) {
    FailedAssertion("VariantConversions", 0, "out");
    return false;
  }
  if (!object) return false;
  const VariantTraits& traits = TraitsOf(object);
  // The object's own operator comes first, even for a Date. Methods of boxes are called directly,
  // others through CallApplication. On failure *out stays untouched.
  if (auto method = reinterpret_cast<Value (*)(RuntimeObject*)>(traits.convert[target]))
    *out = traits.isBox() ? method(object) : CallApplication(method, object).result;
  else if (traits.type == kVariantDate && fromSeconds)
    *out = fromSeconds(dateTotalSecondsGetter(object, 0));
  else
    return false;
  return true;
}

template <class Value>
Value Demand(RuntimeObject* variant, bool (*convert)(RuntimeObject*, Value*)) {
  // What a null Variant gives: 0, false or null, without an exception.
  Value value{};
  if (variant && !convert(variant, &value)) return RaiseExceptionClass(TypeMismatchExceptionClass());
  return value;
}
template <class Held, class Value>
Value DemandNumber(RuntimeObject* variant, bool (*convert)(RuntimeObject*, Value*)) {
  // Compares one pointer and skips the search for traits. A Double box asked for a double ends
  // here; an Int32 box holding 3 goes on through Demand to Int32ObjectToDouble and gives 3.0.
  if (variant && Holds<Held>(variant)) return ValueIn<Held>(variant);  // most are asked for what they hold
  return Demand(variant, convert);
}

// Gives null if no instance could be made; otherwise the caller owns the new Date.
RuntimeObject* NewDate(double seconds) {
  RuntimeObject* date = CreateInstance(DateClass());
  if (date) dateTotalSecondsSetter(date, 0, seconds);
  return date;
}
}  // namespace

const VariantTraits& TraitsOf(RuntimeObject* object) {
  // Allocated and not destroyed, so that the map still works while the program shuts down.
  static auto& known = *new IntegerMap<const VariantTraits*>;
  auto key = reinterpret_cast<uintptr_t>(object->runtimeClass);
  const VariantTraits* traits = nullptr;
  // The class is the key, so the first object of a class settles the traits for all others of it.
  // Entries aren't removed, which keeps the returned references valid. The object must not be
  // null.
  if (!known.Lookup(key, traits)) known.Insert(key, traits = new VariantTraits(FindTraits(object)));
  return *traits;
}

bool ConvertObjectToInt32(RuntimeObject* object, int32_t* out) {
  return Convert(object, VariantTraits::kInt32, out, RuntimeCvtReal64ToSInt32);
}
bool ConvertObjectToUInt32(RuntimeObject* object, uint32_t* out) {
  return Convert(object, VariantTraits::kUInt32, out, RuntimeCvtReal64ToUInt32);
}
bool ConvertObjectToInt64(RuntimeObject* object, int64_t* out) {
  return Convert(object, VariantTraits::kInt64, out, RuntimeCvtReal64ToSInt64);
}
bool ConvertObjectToUInt64(RuntimeObject* object, uint64_t* out) {
  return Convert(object, VariantTraits::kUInt64, out, RuntimeCvtReal64ToUInt64);
}
bool ConvertObjectToSingle(RuntimeObject* object, double* out) {
  // The plus turns the lambda into a function pointer, without which Value couldn't be deduced.
  return Convert(
      object, VariantTraits::kSingle, out, +[](double seconds) -> double { return static_cast<float>(seconds); });
}
bool ConvertObjectToDouble(RuntimeObject* object, double* out) {
  return Convert(
      object, VariantTraits::kDouble, out, +[](double seconds) { return seconds; });
}
bool ConvertObjectToCurrency(RuntimeObject* object, int64_t* out) {
  // Value is spelled out because it can't be deduced from nullptr. Without a function for seconds,
  // a Date that has no such operator gives false.
  return Convert<int64_t>(object, VariantTraits::kCurrency, out, nullptr);
}
bool ConvertObjectToString(RuntimeObject* object, stringStorage** out) {
  if (Convert<stringStorage*>(object, VariantTraits::kString, out, nullptr)) return true;
  // A Date without a text operator gives its database form. The check of out comes first, because
  // Convert also returns false when out is null.
  if (!out || VarType(object) != kVariantDate) return false;
  *out = MTDateToDBDate(object).Detach();
  return true;
}
bool ConvertObjectToBoolean(RuntimeObject* object, uint8_t* out) {
  return Convert(
      object, VariantTraits::kBoolean, out, +[](double seconds) -> uint8_t { return seconds != 0; });
}
bool ConvertObjectToColor(RuntimeObject* object, uint32_t* out) {
  return Convert(
      object, VariantTraits::kColor, out,
      +[](double seconds) { return static_cast<uint32_t>(RuntimeCvtReal64ToSInt32(seconds)); });
}

// Raises exceptions itself, for null as well as for types without a case below, such as Long,
// Single and Currency. On success the caller owns a reference to the Date.
bool ConvertObjectToDate(RuntimeObject* object, RuntimeObject** out) {
  if (!object) return RaiseNilObject();
  switch (VarType(object)) {
    // Read as unsigned seconds, because a UInt32 box has the Integer type too: 3000000000 comes
    // back from VariantToInt32 as -1294967296, and the cast restores it.
    case kVariantInteger:
    case kVariantBoolean:
    case kVariantColor:
      *out = NewDate(static_cast<uint32_t>(VariantToInt32(object)));
      return *out;
    case kVariantDouble:
      *out = NewDate(VariantToDouble(object));
      return *out;
    case kVariantDate:
      *out = RuntimeLockObject(object);
      return true;
    // Adopt takes over the reference that VariantToString returned. Text that yields no Date gives
    // false here.
    case kVariantString:
      *out = dbDateToMTDate(string::Adopt(VariantToString(object))).Detach();
      return *out;
  }
  return RaiseExceptionClass(TypeMismatchExceptionClass());
}

QZ_EXPORT int32_t VariantToInt32(RuntimeObject* variant) {
  return DemandNumber<int32_t>(variant, ConvertObjectToInt32);
}
QZ_EXPORT uint32_t VariantToUInt32(RuntimeObject* variant) {
  return DemandNumber<uint32_t>(variant, ConvertObjectToUInt32);
}
QZ_EXPORT int64_t VariantToInt64(RuntimeObject* variant) {
  return DemandNumber<int64_t>(variant, ConvertObjectToInt64);
}
QZ_EXPORT uint64_t VariantToUInt64(RuntimeObject* variant) {
  return DemandNumber<uint64_t>(variant, ConvertObjectToUInt64);
}
// The box holds a float, which widens to the double returned.
QZ_EXPORT double VariantToSingle(RuntimeObject* variant) { return DemandNumber<float>(variant, ConvertObjectToSingle); }
QZ_EXPORT double VariantToDouble(RuntimeObject* variant) {
  return DemandNumber<double>(variant, ConvertObjectToDouble);
}
// No shortcut here: the type that a Currency box holds is private to VariantBoxes.cpp, as are
// those for Boolean and Color.
QZ_EXPORT int64_t VariantToCurrency(RuntimeObject* variant) { return Demand(variant, ConvertObjectToCurrency); }
// Text goes through the box's method as well, which returns a reference for the caller; the bare
// pointer from ValueIn would still belong to the box.
QZ_EXPORT stringStorage* VariantToString(RuntimeObject* variant) { return Demand(variant, ConvertObjectToString); }
QZ_EXPORT uint8_t VariantToBoolean(RuntimeObject* variant) { return Demand(variant, ConvertObjectToBoolean); }
QZ_EXPORT uint32_t VariantToColor(RuntimeObject* variant) { return Demand(variant, ConvertObjectToColor); }
// Boxes aren't unwrapped: the caller gets the Variant's own object.
QZ_EXPORT RuntimeObject* VariantToObject(RuntimeObject* variant) { return RuntimeLockObject(variant); }
QZ_EXPORT RuntimeObject* VariantToDate(RuntimeObject* variant) {
  RuntimeObject* date = nullptr;
  // Null is kept away from ConvertObjectToDate, which would raise an exception for it. After a
  // failure date is still null, so the result needn't be checked.
  if (variant) ConvertObjectToDate(variant, &date);
  return date;
}
}  // namespace qz
