// Properties of any object by name, with the value converted between the plug-in's type and the declared one.
#include <algorithm>
#include <string>
#include <type_traits>

#include "plugins/members.h"
#include "qzruntime/plugins/plugin.h"
#include "qzruntime/runtime/numbers.h"
#include "runtime/IntegerMap.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "runtime/stringmap.h"
#include "strings/bytetext.h"
#include "values/VariantConversions.h"

namespace qz {
namespace {
// ---- Types ----

// Calls use(Value()) with the C type of a variable of that type; false: it is no number.
template <class Use>
bool WithNumber(Stored type, Use use) {
  return WithCType(type, [&]<class Value>(Value value) {
    if constexpr (std::is_arithmetic_v<Value>) use(value);
    return std::is_arithmetic_v<Value>;
  });
}

// The type whose variables have that C type.
template <class Value>
const LanguageType& TypeOf() {
  return *std::ranges::find_if(kLanguageTypes, [](const LanguageType& each) {
    return WithCType(each.stored, []<class Other>(Other) { return std::is_same_v<Value, Other>; });
  });
}

// Integers keep their low bits. Floating values lose their fraction; what is too large for 32 or 64 bits becomes the
// nearest number that they hold.
template <class To, class From>
To Convert(From value) {
  if constexpr (!std::is_floating_point_v<From> || std::is_floating_point_v<To> || std::is_same_v<To, bool>)
    return static_cast<To>(value);
  else if constexpr (std::is_same_v<To, int64_t>)
    return RuntimeCvtReal64ToSInt64(value);
  else if constexpr (std::is_same_v<To, uint64_t>)
    return RuntimeCvtReal64ToUInt64(value);
  else if constexpr (std::is_same_v<To, uint32_t>)
    return RuntimeCvtReal64ToUInt32(value);
  else
    return static_cast<To>(RuntimeCvtReal64ToSInt32(value));
}

// ---- Finding properties ----

const ClassProperty* ReadPropertyOf(const RuntimeClass& itsClass, std::string_view name) {
  for (int32_t i = itsClass.propertyCount; i-- > 0;) {  // its own come behind the inherited ones
    const ClassProperty found = ReadProperty(itsClass.properties[i]);
    if (ustrcmpi(found.name, name) != 0) continue;
    return new ClassProperty(found);
  }
  return nullptr;
}

// Classes don't change, so each name is looked for once in each. Null: there is no such property.
const ClassProperty* FindProperty(RuntimeObject* object, const char* name) {
  using Properties = StringMap<const ClassProperty*>;
  static auto& known = *new IntegerMap<Properties*>;
  if (!object) return nullptr;
  const auto key = reinterpret_cast<uintptr_t>(object->runtimeClass);
  Properties* properties = nullptr;
  if (!known.Lookup(key, properties)) known.Insert(key, properties = new Properties);
  const ClassProperty* property = nullptr;
  if (!properties->Lookup(name, property))
    properties->Add(name, property = ReadPropertyOf(*object->runtimeClass, name));
  return property;
}

// The method that stands for a property: name() As Integer, name(Assigns value As Integer).
RuntimeFunction FindGetter(RuntimeObject* object, const char* name, std::string_view type) {
  return KOVALoadObjectMethod(object, (std::string(name) + "() As ").append(type).c_str());
}
RuntimeFunction FindSetter(RuntimeObject* object, const char* name, std::string_view type) {
  return KOVALoadObjectMethod(object, (std::string(name) + "(Assigns value As ").append(type).append(")").c_str());
}

bool Is(const char* name, std::string_view special) { return ustrcmpi(name, special) == 0; }

// ---- Numbers ----

template <class Value>
bool Takes(Stored type) {  // a Boolean is a number for one type only
  return std::is_same_v<Value, uint8_t> || type != Stored::kBoolean;
}

// Where the object has neither such a property nor such a method, `convert` may know the name.
template <class Value, class Convert_>
int32_t GetNumber(RuntimeObject* object, const char* name, Value* out, Convert_ convert) {
  if (!name || !out) return 0;
  if (const ClassProperty* property = FindProperty(object, name); property && property->getter) {
    if (!Takes<Value>(property->type.stored)) return 0;
    return WithNumber(property->type.stored, [&]<class Declared>(Declared) {
      auto getter = reinterpret_cast<Passed<Declared> (*)(RuntimeObject*, intptr_t)>(property->getter);
      *out = Convert<Value>(static_cast<Declared>(getter(object, property->parameter)));
    });
  }
  for (const LanguageType* type : {&TypeOf<Value>(), &TypeOf<bool>()}) {
    RuntimeFunction method = Takes<Value>(type->stored) ? FindGetter(object, name, type->name) : nullptr;
    if (!method) continue;
    return WithNumber(type->stored, [&]<class Declared>(Declared) {
      auto getter = reinterpret_cast<Passed<Declared> (*)(RuntimeObject*)>(method);
      *out = Convert<Value>(static_cast<Declared>(getter(object)));
    });
  }
  return convert();
}

template <class Value>
int32_t SetNumber(RuntimeObject* object, const char* name, Value value) {
  if (!name) return 0;
  if (const ClassProperty* property = FindProperty(object, name); property && property->setter) {
    if (!Takes<Value>(property->type.stored)) return 0;
    return WithNumber(property->type.stored, [&]<class Declared>(Declared) {
      auto setter = reinterpret_cast<void (*)(RuntimeObject*, intptr_t, Passed<Declared>)>(property->setter);
      setter(object, property->parameter, Convert<Declared>(value));
    });
  }
  for (const LanguageType* type : {&TypeOf<Value>(), &TypeOf<bool>()}) {
    RuntimeFunction method = Takes<Value>(type->stored) ? FindSetter(object, name, type->name) : nullptr;
    if (!method) continue;
    return WithNumber(type->stored, [&]<class Declared>(Declared) {
      auto setter = reinterpret_cast<void (*)(RuntimeObject*, Passed<Declared>)>(method);
      setter(object, Convert<Declared>(value));
    });
  }
  return 0;
}

// A conversion whose result has another type than the variable.
template <class Converted, class Value>
bool Through(bool (*convert)(RuntimeObject*, Converted*), RuntimeObject* object, Value* out) {
  Converted value{};
  if (!convert(object, &value)) return false;
  *out = static_cast<Value>(value);
  return true;
}

// ---- Objects ----

bool BearsName(const RuntimeClass* itsClass, std::string_view name) {
  return itsClass && ustrcmpi(Bytes(itsClass->name), name) == 0;
}
bool IsOfType(RuntimeObject* value, std::string_view type) {
  if (ustrcmpi(type, "Object") == 0 || ustrcmpi(type, "Variant") == 0) return true;
  for (RuntimeClass* each = value->runtimeClass; each; each = each->super)
    if (BearsName(each, type)) return true;
  const RuntimeInterfaceEntry* interfaces = Interfaces(value->runtimeClass);
  for (int32_t i = 0; i < value->runtimeClass->interfaceCount; ++i)
    if (BearsName(interfaces[i].interfaceClass, type)) return true;
  return false;
}
}  // namespace

QZ_EXPORT int32_t KOVAGetPropValueInt(RuntimeObject* object, const char* name, int32_t* value) {
  return GetNumber(object, name, value, [=] {
    if ((Is(name, "Value") || Is(name, "IntegerValue")) && ConvertObjectToInt32(object, value)) return true;
    if (Is(name, "ColorValue") && Through(ConvertObjectToColor, object, value)) return true;
    if (!Is(name, "Type")) return false;
    *value = VarType(object);
    return true;
  });
}
QZ_EXPORT int32_t KOVAGetPropValueUInt32(RuntimeObject* object, const char* name, uint32_t* value) {
  return GetNumber(object, name, value,
                   [=] { return Is(name, "UInt32Value") && ConvertObjectToUInt32(object, value); });
}
QZ_EXPORT int32_t KOVAGetPropValueInt64(RuntimeObject* object, const char* name, int64_t* value) {
  return GetNumber(object, name, value, [=] {
    return (Is(name, "Int64Value") && ConvertObjectToInt64(object, value)) ||
           (Is(name, "CurrencyValue") && ConvertObjectToCurrency(object, value));
  });
}
QZ_EXPORT int32_t KOVAGetPropValueUInt64(RuntimeObject* object, const char* name, uint64_t* value) {
  return GetNumber(object, name, value, [=] {
    return (Is(name, "UInt64Value") && ConvertObjectToUInt64(object, value)) ||
           (Is(name, "CurrencyValue") && Through(ConvertObjectToCurrency, object, value));
  });
}
QZ_EXPORT int32_t KOVAGetPropValueInt16(RuntimeObject* object, const char* name, int16_t* value) {
  return GetNumber(object, name, value,
                   [=] { return Is(name, "Int16Value") && Through(ConvertObjectToInt32, object, value); });
}
QZ_EXPORT int32_t KOVAGetPropValueUInt16(RuntimeObject* object, const char* name, uint16_t* value) {
  return GetNumber(object, name, value,
                   [=] { return Is(name, "UInt16Value") && Through(ConvertObjectToUInt32, object, value); });
}
QZ_EXPORT int32_t KOVAGetPropValueInt8(RuntimeObject* object, const char* name, int8_t* value) {
  return GetNumber(object, name, value,
                   [=] { return Is(name, "Int8Value") && Through(ConvertObjectToInt32, object, value); });
}
QZ_EXPORT int32_t KOVAGetPropValueUInt8(RuntimeObject* object, const char* name, uint8_t* value) {
  return GetNumber(object, name, value, [=] {
    return (Is(name, "UInt8Value") && Through(ConvertObjectToUInt32, object, value)) ||
           (Is(name, "BooleanValue") && ConvertObjectToBoolean(object, value));
  });
}
QZ_EXPORT int32_t KOVAGetPropValueSingle(RuntimeObject* object, const char* name, float* value) {
  return GetNumber(object, name, value, [=] {
    return (Is(name, "Value") || Is(name, "SingleValue")) && Through(ConvertObjectToSingle, object, value);
  });
}
QZ_EXPORT int32_t KOVAGetPropValueDouble(RuntimeObject* object, const char* name, double* value) {
  return GetNumber(object, name, value, [=] {
    return (Is(name, "Value") || Is(name, "DoubleValue")) && ConvertObjectToDouble(object, value);
  });
}

QZ_EXPORT int32_t KOVAGetPropValueString(RuntimeObject* object, const char* name, stringStorage** value) {
  if (!name || !value) return 0;
  if (const ClassProperty* property = FindProperty(object, name); property && property->getter) {
    if (property->type.stored != Stored::kText) return 0;
    *value =
        reinterpret_cast<stringStorage* (*)(RuntimeObject*, intptr_t)>(property->getter)(object, property->parameter);
    return 1;
  }
  if (RuntimeFunction method = FindGetter(object, name, "String")) {
    *value = reinterpret_cast<stringStorage* (*)(RuntimeObject*)>(method)(object);
    return 1;
  }
  return (Is(name, "Value") || Is(name, "StringValue")) && ConvertObjectToString(object, value);
}

QZ_EXPORT int32_t KOVAGetPropValueObject(RuntimeObject* object, const char* name, RuntimeObject** value) {
  if (!name || !value) return 0;
  if (const ClassProperty* property = FindProperty(object, name); property && property->getter) {
    if (property->type.stored != Stored::kObject) return 0;
    *value =
        reinterpret_cast<RuntimeObject* (*)(RuntimeObject*, intptr_t)>(property->getter)(object, property->parameter);
    return 1;
  }
  if (RuntimeFunction method = FindGetter(object, name, "Object")) {
    *value = reinterpret_cast<RuntimeObject* (*)(RuntimeObject*)>(method)(object);
    return 1;
  }
  if (Is(name, "Value") || Is(name, "ObjectValue")) {
    *value = RuntimeLockObject(object);
    return 1;
  }
  return Is(name, "DateValue") && ConvertObjectToDate(object, value);
}

QZ_EXPORT int32_t KOVASetPropValueInt(RuntimeObject* object, const char* name, int32_t value) {
  return SetNumber(object, name, value);
}
QZ_EXPORT int32_t KOVASetPropValueUInt32(RuntimeObject* object, const char* name, uint32_t value) {
  return SetNumber(object, name, value);
}
QZ_EXPORT int32_t KOVASetPropValueInt64(RuntimeObject* object, const char* name, int64_t value) {
  return SetNumber(object, name, value);
}
QZ_EXPORT int32_t KOVASetPropValueUInt64(RuntimeObject* object, const char* name, uint64_t value) {
  return SetNumber(object, name, value);
}
QZ_EXPORT int32_t KOVASetPropValueInt16(RuntimeObject* object, const char* name, int16_t value) {
  return SetNumber(object, name, value);
}
QZ_EXPORT int32_t KOVASetPropValueUInt16(RuntimeObject* object, const char* name, uint16_t value) {
  return SetNumber(object, name, value);
}
QZ_EXPORT int32_t KOVASetPropValueInt8(RuntimeObject* object, const char* name, int8_t value) {
  return SetNumber(object, name, value);
}
QZ_EXPORT int32_t KOVASetPropValueUInt8(RuntimeObject* object, const char* name, uint8_t value) {
  return SetNumber(object, name, value);
}
QZ_EXPORT int32_t KOVASetPropValueSingle(RuntimeObject* object, const char* name, float value) {
  return SetNumber(object, name, value);
}
QZ_EXPORT int32_t KOVASetPropValueDouble(RuntimeObject* object, const char* name, double value) {
  return SetNumber(object, name, value);
}

QZ_EXPORT int32_t KOVASetPropValueString(RuntimeObject* object, const char* name, stringStorage* value) {
  const ClassProperty* property = name ? FindProperty(object, name) : nullptr;
  if (!property || !property->setter || property->type.stored != Stored::kText) return 0;
  reinterpret_cast<void (*)(RuntimeObject*, intptr_t, stringStorage*)>(property->setter)(object, property->parameter,
                                                                                         value);
  return 1;
}
QZ_EXPORT int32_t KOVASetPropValueObject(RuntimeObject* object, const char* name, RuntimeObject* value) {
  const ClassProperty* property = name ? FindProperty(object, name) : nullptr;
  if (!property || !property->setter || property->type.stored != Stored::kObject) return 0;
  if (value && !IsOfType(value, property->type.name)) return 0;
  reinterpret_cast<void (*)(RuntimeObject*, intptr_t, RuntimeObject*)>(property->setter)(object, property->parameter,
                                                                                         value);
  return 1;
}
}  // namespace qz
