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

#include "qzruntime/runtime/accessors.h"
#include "runtime/ObjectModel/MemberDeclaration.h"
#include "runtime/objects.h"
#include "strings/KOVAstring.h"

namespace qz {
// ---- What a description becomes ----

struct MethodImplementation {
  RuntimeFunction code = nullptr;
  const char* linkName = "";  // under which the entry-point table has it
};

// Names and other texts are parts of the declarations, which stay where they are.
struct MethodParameter {
  std::string_view name;
  const PropertyType* type = nullptr;
  bool byReference = false;
  bool isParamArray = false;
  bool isOptional = false;
  std::string_view defaultText;  // as it is written; empty: none
};

enum : uint32_t { kProtected = 0x01, kPrivate = 0x20 };  // userFlags

struct InstanceVariable {
  std::string_view name;
  const PropertyType* type = nullptr;
  uint32_t userFlags = 0;
  MethodImplementation getter, setter;  // either may be missing
  intptr_t parameter = 0;               // for the accessors
};

struct ObjectSignature {  // of a method or an event
  std::string_view name;
  const PropertyType* result = nullptr;  // null: none
  std::vector<MethodParameter> parameters;
  std::string_view parameterText, resultText;
};

struct ObjectMethod : ObjectSignature {
  bool extends = false;  // the first parameter is the value that the method is called on
  bool assigns = false;  // the last one is the assigned value
  uint32_t userFlags = 0;
  MethodImplementation implementation, assignment;
};

struct MethodForm {                      // a method, or how something is assigned to it
  const ObjectMethod* method = nullptr;  // null: there is none
  bool assigns = false;
  const MethodImplementation& Implementation() const { return assigns ? method->assignment : method->implementation; }
};

struct ObjectHook : ObjectSignature {
  int32_t index = 0;  // in the event table, counted over all superclasses
};

struct ObjectHookInstance {  // the library's own handler of an inherited event
  std::string_view name;
  MethodImplementation implementation;
  int32_t index = -1;  // known once the class is made
};

struct ObjectDefinitionInterface {
  struct ObjectDefinition* definition;
  std::vector<MethodForm> methods;  // that implement the interface's, in its order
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
  std::vector<MethodImplementation> entryPoints;
  bool isDescribed = false;
  ObjectDefinition* next = nullptr;      // all that are described, newest first
  RuntimeClass* runtimeClass = nullptr;  // once somebody needed it

  void addInterface(ObjectDefinition* implemented);  // in front of those before
  bool IsA(const ObjectDefinition* other) const;     // it, or one of its subclasses
  bool RebuildVTable();  // finds what implements its interfaces' methods; false: some is missing

  // The class's own, or a superclass's, with the interface's name and parameters; where none has them, the first of
  // that name.
  MethodForm FindImplementation(const ObjectMethod& wanted) const;
  MethodForm FindOwn(const ObjectMethod& wanted) const;  // with this name and these parameters
};

// A class that nobody has described yet can be named already: the definition of that name, which Define fills.
ObjectDefinition* ClassNamed(std::string_view name);
void ListDefinition(ObjectDefinition* described);  // Define does it
bool RebuildAllVTables();                          // after plug-ins have added classes
// Calls the function for each, newest first, until it answers false; then the answer is false too.
bool IterateClasses(bool (*function)(ObjectDefinition* definition, void* value), void* value);

int32_t CountHooks(const ObjectDefinition* definition);  // its events and its superclasses'; null has none
ObjectDefinition* ObjectClass();                         // the root of all classes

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
  size_t recordSize = 0;  // of the record that has the field, if it is one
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
  std::string_view event;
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
  std::initializer_list<MethodImplementation> entryPoints = {};  // that others find by name, besides its members'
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
  std::string_view text = __PRETTY_FUNCTION__;  // "... function = qz::PenName; ...", Clang: "... = &qz::PenName]"
  text.remove_prefix(text.find("function = ") + 11);
  text = text.substr(0, text.find_first_of(";]"));
  text.remove_prefix(text.find_last_of(":&") + 1);  // without either npos wraps to 0
  std::array<char, 128> name{};
  if (text.find_first_of("<>") != text.npos) return name;  // made from a template: nobody finds it by name
  for (size_t i = 0; i < text.size(); ++i) name[i] = text[i];
  return name;
}
template <auto function>
constexpr std::array<char, 128> kNameOf = NameOf<function>();

// Never defined: the compiler names them, with the place and the C type, where a function doesn't fit its declaration.
// Place 1 is the function's first parameter.
template <size_t place, class Type>
void ParameterDoesNotFit();
template <class Type>
void ResultDoesNotFit();
template <size_t has>
void OtherNumberOfParameters();

// The first `selves` parameters are objects, then come those of the declaration; the last may be an added one.
template <class Value>
constexpr bool ParameterFits(const MemberDeclaration& member, size_t selves, size_t at, DeclaredType added) {
  if (at < selves) return std::is_same_v<Value, RuntimeObject*>;
  at -= selves;
  if (at == member.parameterCount) return Fits<Value>(added);
  const DeclaredParameter& parameter = member.parameters[at];
  if (parameter.isParamArray) return std::is_same_v<Value, RuntimeArray*>;  // of the declared type
  return Fits<Value>(parameter.type, parameter.byReference);
}
template <class... Values>
constexpr void CheckParameters(const MemberDeclaration& member, size_t selves, DeclaredType added = {}) {
  size_t expected = selves + member.parameterCount + !added.name.empty();
  if (sizeof...(Values) != expected) OtherNumberOfParameters<sizeof...(Values)>();
  auto check = [&]<size_t... at>(std::index_sequence<at...>) {
    ((ParameterFits<Values>(member, selves, at, added) ? void() : ParameterDoesNotFit<at + 1, Values>()), ...);
  };
  check(std::index_sequence_for<Values...>());
}
template <class Value>
constexpr void CheckResult(DeclaredType type) {
  if (!Fits<Value>(type)) ResultDoesNotFit<Value>();
}

template <auto function>
struct Signature;
template <class Result, class... Parameters, Result (*function)(Parameters...)>
struct Signature<function> {
  static constexpr void CheckMethod(const MemberDeclaration& member, size_t selves) {
    CheckResult<Result>(member.result);
    CheckParameters<Parameters...>(member, selves);
  }
  static constexpr void CheckAssignment(const MemberDeclaration& member, size_t selves) {
    CheckResult<Result>({});
    CheckParameters<Parameters...>(member, selves, member.result);
  }
  static constexpr void CheckGetter(DeclaredType type) {
    static_assert(std::is_same_v<void(Parameters...), void(RuntimeObject*, intptr_t)>, "getter(object, parameter)");
    CheckResult<Result>(type);
  }
  static constexpr void CheckSetter(DeclaredType type) {
    CheckResult<Result>({});
    CheckValue(type, std::type_identity<void(Parameters...)>{});
  }

 private:
  template <class Value>
  static constexpr void CheckValue(DeclaredType type, std::type_identity<void(RuntimeObject*, intptr_t, Value)>) {
    if (!Fits<Value>(type)) ParameterDoesNotFit<3, Value>();
  }
  template <class Other>
  static constexpr void CheckValue(DeclaredType, Other) {
    static_assert(sizeof(Other) == 0, "setter(object, parameter, value)");
  }
};

template <auto function>
constexpr bool kIsThere = !std::is_null_pointer_v<decltype(function)>;

// Texts that are checked while they are compiled.
template <size_t selves, auto function, auto assignment>
struct OfMethod {
  consteval OfMethod(const char* declaration) : text(declaration) {
    MemberDeclaration member = ParseDeclaration(text);
    if constexpr (kIsThere<function>) Signature<function>::CheckMethod(member, selves);
    if constexpr (kIsThere<assignment>) Signature<assignment>::CheckAssignment(member, selves);
  }
  const char* text;
};
template <auto getter, auto setter>
struct OfProperty {
  consteval OfProperty(const char* declaration) : text(declaration) {
    DeclaredType type = ParseDeclaration(text).result;
    if constexpr (kIsThere<getter>) Signature<getter>::CheckGetter(type);
    if constexpr (kIsThere<setter>) Signature<setter>::CheckSetter(type);
  }
  const char* text;
};

template <class Type>
void FieldDoesNotFit();
template <class Value, auto setter>
struct OfField {
  consteval OfField(const char* declaration) : text(declaration) {
    DeclaredType type = ParseDeclaration(text).result;
    stored = StoredAs(type);
    if (!Holds<Value>(type) || stored == Stored::kAddress) FieldDoesNotFit<Value>();
    if constexpr (kIsThere<setter>) Signature<setter>::CheckSetter(type);
  }
  const char* text;
  Stored stored;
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

// getter(object, parameter), setter(object, parameter, value); without a setter the property is read-only, with nullptr
// as getter it can only be set.
template <auto getter, auto setter = nullptr>
ObjectInstanceTemplate Property(std::type_identity_t<declaration::OfProperty<getter, setter>> declaration,
                                intptr_t parameter = 0, uint32_t userFlags = 0) {
  return {declaration.text, Code<getter>(), Code<setter>(), parameter, userFlags};
}

// A property that is a plain field of the instance.
template <class Value>
struct FieldPlace {
  size_t offset, recordSize;
};
#define QZ_FIELD(Record, field) (qz::FieldPlace<decltype(Record::field)>{offsetof(Record, field), sizeof(Record)})

struct FieldAccessors {
  MethodImplementation getter, setter;
};
FieldAccessors AccessorsOf(Stored field);  // of a plain address: none

// Instead of an accessor, in the tables of compiled classes: the property is a plain field.
inline const auto kPlainField = reinterpret_cast<RuntimeFunction>(1);

template <class Value>
ObjectInstanceTemplate Field(std::type_identity_t<declaration::OfField<Value, nullptr>> declaration,
                             FieldPlace<Value> place, uint32_t userFlags = 0) {
  auto [getter, setter] = AccessorsOf(declaration.stored);
  return {declaration.text, getter, setter, static_cast<intptr_t>(place.offset), userFlags, place.recordSize};
}
template <class Value>
ObjectInstanceTemplate ReadOnlyField(std::type_identity_t<declaration::OfField<Value, nullptr>> declaration,
                                     FieldPlace<Value> place, uint32_t userFlags = 0) {
  ObjectInstanceTemplate row = Field<Value>(declaration, place, userFlags);
  row.setter = {};
  return row;
}
// A field whose setter has more to do.
template <auto setter, class Value>
ObjectInstanceTemplate Field(std::type_identity_t<declaration::OfField<Value, setter>> declaration,
                             FieldPlace<Value> place, uint32_t userFlags = 0) {
  return {declaration.text, AccessorsOf(declaration.stored).getter,
          Code<setter>(),   static_cast<intptr_t>(place.offset),
          userFlags,        place.recordSize};
}

// The fields of an instance, behind the object's head.
template <class Record>
Record* Instance(RuntimeObject* object) {
  return reinterpret_cast<Record*>(object);
}
}  // namespace qz
