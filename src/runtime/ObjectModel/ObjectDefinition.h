// How a class of the library is described, and what its description becomes.
//
//   struct Timer { RuntimeObject object; int32_t period; ... };     the fields of an instance
//
//   struct TimerEvents {                                            its events, in order
//     Event<void()> Action{"Action()"};                             Event.h: TimerHooks.Action.Fire(timer)
//   };
//   inline TimerEvents TimerHooks;
//
//   ObjectDefinition* TimerClass() {
//     static ObjectDefinition* const definition = Define({
//         .name = "Timer",
//         .objectSize = sizeof(Timer),
//         .finalizer = Code<TimerFinalizer>(),
//         .properties = {Field("Period As Integer", QZ_FIELD(Timer, period)),
//                        Property<timerModeGetter, timerModeSetter>("Mode As Integer")},
//         .methods = {Method<RuntimeTimerReset>("Reset()")},
//         .events = Events(TimerHooks)});
//     return definition;
//   }
//
// The functions behind members are exported under their own names, by which plug-ins and the debugger find them. A
// function or a field that doesn't fit its declaration doesn't compile. Classes are named in declarations before they
// are described. TimerClass joins the list in ClassList.cpp; its runtime class is made on first use, by
// ObjectDefinitionConverter.h.
#pragma once
#include <cstddef>
#include <initializer_list>
#include <list>
#include <span>
#include <vector>

#include "runtime/ObjectModel/MemberDeclaration.h"
#include "runtime/objects.h"
#include "strings/KOVAstring.h"

namespace qz {
// ---- What a description becomes ----

struct MethodImplementation {
  RuntimeFunction code = nullptr;
  const char* linkName = "";  // under which the entry-point table has it
};

struct MethodParameter {
  string name;
  const PropertyType* type = nullptr;
  bool byReference = false;
  bool isParamArray = false;
  bool isOptional = false;
  string defaultText;  // as it is written; empty: none
};

enum : uint32_t { kProtected = 0x01, kVirtual = 0x08, kHasDefault = 0x10, kPrivate = 0x20 };  // userFlags

struct InstanceVariable {
  string name;
  const PropertyType* type = nullptr;
  uint32_t userFlags = 0;
  MethodImplementation getter, setter;  // without a setter it is read-only
  intptr_t parameter = 0;               // for the accessors
  bool hasSlot = true;                  // in the property table; those of plug-ins have none
  int32_t mPropertyTableIndex = 0;
};

struct ObjectMethod {
  string name;
  const PropertyType* result = nullptr;  // null: none
  std::vector<MethodParameter> parameters;
  bool extends = false;  // the first parameter is the value that the method is called on
  bool assigns = false;  // the last one is the assigned value
  uint32_t userFlags = 0;
  MethodImplementation implementation, assignment;
  string parameterText, resultText;
};

struct ObjectHook {
  string name;
  const PropertyType* result = nullptr;
  std::vector<MethodParameter> parameters;
  int32_t index = 0;  // in the event table, counted over all superclasses
  string parameterText, resultText;
};

struct ObjectHookInstance {  // the library's own handler of an inherited event
  string name;
  MethodImplementation implementation;
  int32_t index = -1;  // known once the class is made
};

struct ObjectDefinitionInterface {
  struct ObjectDefinition* definition;
  std::vector<RuntimeFunction> methods;  // in the interface's order
};

struct ObjectDefinition : PropertyType {
  ObjectDefinition() : PropertyType{3} {}
  ObjectDefinition(const ObjectDefinition&) = delete;
  ObjectDefinition& operator=(const ObjectDefinition&) = delete;

  string className;
  ObjectDefinition* super = nullptr;
  int32_t objectSize = sizeof(RuntimeObject);
  bool isAnInterface = false;
  MethodImplementation initializer, finalizer;
  std::list<InstanceVariable> properties;
  std::list<ObjectMethod> methods;
  std::list<ObjectHook> hooks;
  std::list<ObjectHookInstance> hookInstances;
  std::list<ObjectDefinitionInterface> interfaces;
  int32_t mPropertyTableSize = 0;    // this class's and its superclasses' slots
  ObjectDefinition* next = nullptr;  // all that are described, newest first

  void addInterface(ObjectDefinition* implemented);  // in front of those before
  bool IsA(const ObjectDefinition* other) const;     // it, or one of its subclasses
  bool RebuildVTable();  // finds the code for its interfaces' methods; false: some is missing
  void CalculatePropertyTableIndexes();
};

// A class that nobody has described yet can be named already: the definition of that name, which Define fills.
ObjectDefinition* ClassNamed(std::string_view name);
void ListDefinition(ObjectDefinition* described);  // Define does it
bool RebuildAllVTables();                          // after plug-ins have added classes
// Calls the function for each, newest first, until it answers false; then the answer is false too.
bool IterateClasses(bool (*function)(ObjectDefinition* definition, void* value), void* value);

ObjectDefinition* ObjectClass();  // the root of all classes

// "Name%i4%o<Pen>&f8": a method's name, its result, its class and its parameters; "=" comes before the name of the form
// that assigns, and what is assigned last.
string BuildLinkName(const ObjectMethod& method, const ObjectDefinition* owner, bool assignment);
string BuildPrototype(const ObjectMethod& method);  // "Function InStr(start As Integer, find As String) As Integer"

// ---- Rows of a class table ----

struct ObjectInstanceTemplate {
  const char* declaration;
  MethodImplementation getter, setter;
  intptr_t parameter = 0;
  uint32_t userFlags = 0;
};

struct PropertyMethod {
  const char* declaration;
  MethodImplementation implementation, assignment;
  uint32_t userFlags = 0;
};

struct ObjectHookTemplate {
  const char* declaration;
  ObjectHook* hook = nullptr;  // once the class is described
};

struct ObjectHookInstanceTemplate {
  const char* event;
  MethodImplementation implementation;
};

struct ClassTable {
  const char* name;
  ObjectDefinition* super = nullptr;
  size_t objectSize = 0;  // 0: the superclass's; a module has none
  bool isAnInterface = false;
  bool isModule = false;
  MethodImplementation initializer = {}, finalizer = {};
  std::initializer_list<ObjectInstanceTemplate> properties = {};
  std::initializer_list<PropertyMethod> methods = {};
  std::span<ObjectHookTemplate> events = {};
  std::initializer_list<ObjectHookInstanceTemplate> handlers = {};
  std::initializer_list<ObjectDefinition*> interfaces = {};
};
ObjectDefinition* Define(const ClassTable& table);

void FillInstances(ObjectDefinition* definition, std::span<const ObjectInstanceTemplate> templates);
void FillMethods(ObjectDefinition* definition, std::span<const PropertyMethod> templates);
void FillHooks(ObjectDefinition* definition, std::span<ObjectHookTemplate> templates);
void FillHookInstances(ObjectDefinition* definition, std::span<const ObjectHookInstanceTemplate> templates);

// ---- Making the rows ----

namespace declaration {
template <auto function>
consteval std::array<char, 128> NameOf() {
  std::string_view text = __PRETTY_FUNCTION__;  // "... [with auto function = qz::PenName; ..."
  text.remove_prefix(text.find("function = ") + 11);
  text = text.substr(0, text.find_first_of(";]"));
  text.remove_prefix(text.rfind(':') + 1);  // without a colon npos wraps to 0
  std::array<char, 128> name{};
  for (size_t i = 0; i < text.size(); ++i) name[i] = text[i];
  return name;
}
template <auto function>
constexpr std::array<char, 128> kNameOf = NameOf<function>();

// The parameters behind the first `skipped` are those of the declaration, and `added` is the last.
template <class... Values>
constexpr bool FitParameters(const MemberDeclaration& member, size_t skipped, DeclaredType added = {}) {
  size_t expected = skipped + member.parameterCount + !added.name.empty(), i = 0;
  [[maybe_unused]] auto fits = [&]<class Value>(std::type_identity<Value>) {
    size_t at = i++;
    if (at < skipped) return std::is_same_v<Value, RuntimeObject*>;
    at -= skipped;
    if (at == member.parameterCount) return Fits<Value>(added);
    if (at >= member.parameterCount) return false;
    const DeclaredParameter& parameter = member.parameters[at];
    if (parameter.isParamArray) return std::is_same_v<Value, RuntimeArray*>;  // of the declared type
    return Fits<Value>(parameter.type, parameter.byReference);
  };
  return sizeof...(Values) == expected && (fits(std::type_identity<Values>{}) && ...);
}

template <auto function>
struct Signature;
template <class Result, class... Parameters, Result (*function)(Parameters...)>
struct Signature<function> {
  static constexpr bool IsMethod(const MemberDeclaration& member, size_t selves) {
    return Fits<Result>(member.result) && FitParameters<Parameters...>(member, selves);
  }
  static constexpr bool IsAssignment(const MemberDeclaration& member, size_t selves) {
    return std::is_void_v<Result> && FitParameters<Parameters...>(member, selves, member.result);
  }
  static constexpr bool IsGetter(DeclaredType type) {
    return Fits<Result>(type) && std::is_same_v<void(Parameters...), void(RuntimeObject*, intptr_t)>;
  }
  template <class Object, class Parameter, class Value>
  static constexpr bool TakesValue(DeclaredType type, std::type_identity<void(Object, Parameter, Value)>) {
    return std::is_same_v<void(Object, Parameter), void(RuntimeObject*, intptr_t)> && Fits<Value>(type);
  }
  static constexpr bool TakesValue(DeclaredType, ...) { return false; }
  static constexpr bool IsSetter(DeclaredType type) {
    return std::is_void_v<Result> && TakesValue(type, std::type_identity<void(Parameters...)>{});
  }
};

template <auto function>
constexpr bool kIsThere = !std::is_null_pointer_v<decltype(function)>;

constexpr void Require(bool fits) {
  if (!fits) FunctionDoesNotFitItsDeclaration();
}

// Texts that are checked while they are compiled.
template <size_t selves, auto function, auto assignment>
struct OfMethod {
  consteval OfMethod(const char* declaration) : text(declaration) {
    MemberDeclaration member = ParseDeclaration(text);
    if constexpr (kIsThere<function>) Require(Signature<function>::IsMethod(member, selves));
    if constexpr (kIsThere<assignment>) Require(Signature<assignment>::IsAssignment(member, selves));
  }
  const char* text;
};
template <auto getter, auto setter>
struct OfProperty {
  consteval OfProperty(const char* declaration) : text(declaration) {
    DeclaredType type = ParseDeclaration(text).result;
    Require(Signature<getter>::IsGetter(type));
    if constexpr (kIsThere<setter>) Require(Signature<setter>::IsSetter(type));
  }
  const char* text;
};
}  // namespace declaration

// A function with its name.
template <auto function>
MethodImplementation Code() {
  if constexpr (!declaration::kIsThere<function>)
    return {};
  else
    return {reinterpret_cast<RuntimeFunction>(function), declaration::kNameOf<function>.data()};
}

// A method takes the object first. The second function assigns to it: method(parameters) = value. An interface's
// methods have no function.
template <auto function = nullptr, auto assignment = nullptr>
PropertyMethod Method(std::type_identity_t<declaration::OfMethod<1, function, assignment>> declaration,
                      uint32_t userFlags = 0) {
  return {declaration.text, Code<function>(), Code<assignment>(), userFlags};
}
// One of a module, or a global one: without an object.
template <auto function, auto assignment = nullptr>
PropertyMethod Function(std::type_identity_t<declaration::OfMethod<0, function, assignment>> declaration,
                        uint32_t userFlags = 0) {
  return {declaration.text, Code<function>(), Code<assignment>(), userFlags};
}

// getter(object, parameter), setter(object, parameter, value); without a setter the property is read-only.
template <auto getter, auto setter = nullptr>
ObjectInstanceTemplate Property(std::type_identity_t<declaration::OfProperty<getter, setter>> declaration,
                                intptr_t parameter = 0, uint32_t userFlags = 0) {
  return {declaration.text, Code<getter>(), Code<setter>(), parameter, userFlags};
}

// A property that is a plain field of the instance.
template <class Value>
struct FieldPlace {
  size_t offset;
};
#define QZ_FIELD(Record, field) (qz::FieldPlace<decltype(Record::field)>{offsetof(Record, field)})

struct FieldAccessors {
  MethodImplementation getter, setter;
};
FieldAccessors AccessorsFor(std::string_view type, bool isArray);

template <class Value, auto setter>
struct OfField {
  consteval OfField(const char* declaration) : text(declaration) {
    DeclaredType type = ParseDeclaration(text).result;
    bool isSingle = type.name == "Single";  // a double everywhere but in its field
    declaration::Require(isSingle ? std::is_same_v<Value, float> : Fits<Value>(type));
    if constexpr (declaration::kIsThere<setter>) declaration::Require(declaration::Signature<setter>::IsSetter(type));
  }
  const char* text;
};
template <class Value>
ObjectInstanceTemplate Field(std::type_identity_t<OfField<Value, nullptr>> declaration, FieldPlace<Value> place,
                             uint32_t userFlags = 0) {
  DeclaredType type = ParseDeclaration(declaration.text).result;
  auto [getter, setter] = AccessorsFor(type.name, type.isArray);
  return {declaration.text, getter, setter, static_cast<intptr_t>(place.offset), userFlags};
}
template <class Value>
ObjectInstanceTemplate ReadOnlyField(std::type_identity_t<OfField<Value, nullptr>> declaration, FieldPlace<Value> place,
                                     uint32_t userFlags = 0) {
  ObjectInstanceTemplate row = Field<Value>(declaration, place, userFlags);
  row.setter = {};
  return row;
}
// A field whose setter has more to do.
template <auto setter, class Value>
ObjectInstanceTemplate Field(std::type_identity_t<OfField<Value, setter>> declaration, FieldPlace<Value> place,
                             uint32_t userFlags = 0) {
  MethodImplementation getter = AccessorsFor(ParseDeclaration(declaration.text).result.name, false).getter;
  return {declaration.text, getter, Code<setter>(), static_cast<intptr_t>(place.offset), userFlags};
}

// The library's own handler of an event that a superclass declares.
template <auto function>
ObjectHookInstanceTemplate Handler(const char* event) {
  return {event, Code<function>()};
}

// The fields of an instance, behind the object's head.
template <class Record>
Record* Instance(RuntimeObject* object) {
  return reinterpret_cast<Record*>(object);
}
}  // namespace qz
