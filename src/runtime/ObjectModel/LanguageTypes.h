// The types of the language that are no classes: this table has all that is known of one, and everybody asks it.
//
//   auto type = LanguageTypeNamed("Integer");
//   type->linkCode                                               "i4"
//   WithCType(type->stored, []<class Value>(Value) { ... })      Value is int32_t: a variable's C type
//   Passed<Value>                                                that of an argument or a result
#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include <type_traits>

#include "qzruntime/runtime/objects.h"

namespace qz {
// As what a variable holds a value. An address is any pointer to what isn't counted.
enum class Stored : uint8_t {
  kNothing,
  kBoolean,
  kInt8,
  kInt16,
  kInt32,
  kInt64,
  kUInt8,
  kUInt16,
  kUInt32,
  kUInt64,
  kSingle,
  kDouble,
  kText,
  kObject,
  kArray,
  kAddress
};

// Calls use(Value()), which answers the same type for each. A Boolean is a byte, 0 or 1; here it is bool, to be told
// from UInt8. Nothing is nullptr.
template <class Use>
constexpr auto WithCType(Stored stored, Use use) {
  switch (stored) {
    case Stored::kBoolean:
      return use(bool());
    case Stored::kInt8:
      return use(int8_t());
    case Stored::kInt16:
      return use(int16_t());
    case Stored::kInt32:
      return use(int32_t());
    case Stored::kInt64:
      return use(int64_t());
    case Stored::kUInt8:
      return use(uint8_t());
    case Stored::kUInt16:
      return use(uint16_t());
    case Stored::kUInt32:
      return use(uint32_t());
    case Stored::kUInt64:
      return use(uint64_t());
    case Stored::kSingle:
      return use(float());
    case Stored::kDouble:
      return use(double());
    case Stored::kText:
      return use(static_cast<stringStorage*>(nullptr));
    case Stored::kObject:
      return use(static_cast<RuntimeObject*>(nullptr));
    case Stored::kArray:
      return use(static_cast<RuntimeArray*>(nullptr));
    case Stored::kAddress:
      return use(static_cast<void*>(nullptr));
    case Stored::kNothing:
      break;
  }
  return use(nullptr);
}

// As what such a value travels between functions: integers below 32 bits as 32 bits, Single as double.
template <class Value>
using Passed = std::conditional_t<
    std::is_same_v<Value, bool>, uint8_t,
    std::conditional_t<std::is_floating_point_v<Value>, double,
                       std::conditional_t<!std::is_integral_v<Value> || (sizeof(Value) >= 4), Value,
                                          std::conditional_t<std::is_signed_v<Value>, int32_t, uint32_t>>>>;

struct LanguageType {
  std::string_view name;
  std::string_view linkCode;  // in the names of members, see ObjectDefinition.h; empty: none
  Stored stored;
  const PrimitiveType* record;
  bool isReserved = true;  // in the declarations of plug-ins, where the others can be names of classes
};
inline constexpr LanguageType kLanguageTypes[] = {
    {"Boolean", "b", Stored::kBoolean, &booleanType},
    {"Int8", "i1", Stored::kInt8, &int8Type},
    {"Int16", "i2", Stored::kInt16, &int16Type},
    {"Short", "i2", Stored::kInt16, &externalShortType, false},
    {"Int32", "i4", Stored::kInt32, &integerType},
    {"Integer", "i4", Stored::kInt32, &integerType},
    {"Int64", "i8", Stored::kInt64, &int64Type},
    {"UInt8", "u1", Stored::kUInt8, &uint8Type},
    {"Byte", "u1", Stored::kUInt8, &uint8Type, false},
    {"UInt16", "u2", Stored::kUInt16, &uint16Type},
    {"UInt32", "u4", Stored::kUInt32, &uint32Type},
    {"UInt64", "u8", Stored::kUInt64, &uint64Type},
    {"Single", "f4", Stored::kSingle, &singleType},
    {"Double", "f8", Stored::kDouble, &doubleType},
    {"Currency", "e", Stored::kInt64, &currencyType},  // in ten-thousandths
    {"Color", "c", Stored::kInt32, &colourType},
    {"OSType", "", Stored::kInt32, &externalOSTypeType},
    {"String", "s", Stored::kText, &stringType},
    {"Ptr", "p", Stored::kAddress, &externalPtrType},
    {"WindowPtr", "w", Stored::kAddress, &externalWindowPtrType},
    {"CString", "z", Stored::kAddress, &externalCStringType},
    {"PString", "l", Stored::kAddress, &externalPStringType},
    {"Form", "", Stored::kObject, &formType, false},
    {"Class", "x", Stored::kAddress, &classType, false},
};

// Regardless of case. None: it is a class, or nothing.
constexpr std::optional<LanguageType> LanguageTypeNamed(std::string_view name) {
  auto isSame = [name](std::string_view known) {
    if (known.size() != name.size()) return false;
    for (size_t i = 0; i < name.size(); ++i)
      if ((known[i] | 0x20) != (name[i] | 0x20)) return false;  // letters and digits
    return true;
  };
  if (name.empty()) return {};
  for (const LanguageType& each : kLanguageTypes)
    if (isSame(each.name)) return each;
  return {};
}
}  // namespace qz
