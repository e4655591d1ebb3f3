/*
 * Turns the link names and property keys in class records into declarations, and finds methods for
 * plug-ins by a declaration they give. TakeType reads one type code off the front of a text;
 * DeclarationOf and ReadProperty are built on it. The two loading functions bring the wanted
 * declaration and the candidates into the form of an ObjectSignature and compare them with
 * Matches, so differences of spelling don't count. The counting and getting functions hand out the
 * same records by index.
 */
#include "plugins/members.h"

#include <algorithm>
#include <optional>
#include <ranges>
#include <span>
#include <utility>

#include "plugins/declarations.h"
#include "plugins/host.h"
#include "qzruntime/plugins/plugin.h"
#include "qzruntime/strings/RuntimeStringFoundation.h"
#include "runtime/IntrinsicFunctions.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/alert.h"
#include "strings/bytetext.h"
#include "strings/numbertext.h"

namespace qz {
namespace {
constexpr char kFile[] = "plugin";

std::string ArrayMarks(const CodedType& type) {  // "(,)"
  return type.dimensions ? "(" + std::string(static_cast<size_t>(type.dimensions - 1), ',') + ")" : "";
}

struct LinkName {  // "Timer.=Value%i4%o<Timer>&s"
  std::string_view name, result, parameters;
  char mark = 0;  // of the last parameter: "=" it is assigned, "*" it takes all further values
};
// The example above gives the name "Value" with the mark "=", the result "i4" and the parameters
// "o<Timer>&s". Where a per cent sign is missing, the part takes all that is left and the later
// ones are empty.
LinkName Split(std::string_view text) {
  auto take = [&text] {
    std::string_view part = text.substr(0, text.find('%'));
    text.remove_prefix(std::min(part.size() + 1, text.size()));
    return part;
  };
  LinkName link{.name = take(), .result = take(), .parameters = text};
  link.name.remove_prefix(link.name.rfind('.') + 1);  // without a full stop npos wraps to 0
  if (link.name.starts_with('=') || link.name.starts_with('*')) {
    link.mark = link.name[0];
    link.name.remove_prefix(1);
  }
  return link;
}

// Numbers count the skipped parameter as well: "Timer.=Value%%o<Timer>v" with skipFirst becomes
// "Sub Value(Assigns param1 As Variant)".
std::string DeclarationOf(const LinkName& link, bool skipFirst) {
  std::string text = link.result.empty() ? "Sub " : "Function ";
  text.append(link.name) += "(";
  size_t last = text.npos;
  std::string_view codes = link.parameters;
  for (int i = 0; !codes.empty(); ++i) {
    last = text.size();
    const bool byReference = codes.starts_with('&');
    if (byReference) codes.remove_prefix(1);
    const CodedType type = TakeType(codes);
    // The type is taken off before the skip, or the next round would read the same code again.
    if (i == 0 && skipFirst) continue;
    text += (byReference ? "ByRef param" : "param") + std::to_string(i) + ArrayMarks(type) + " As ";
    text.append(type.name);
    if (!codes.empty()) text += ", ";
  }
  if (link.mark && last == text.npos) FailedAssertion(kFile, 0, "-1 != lastParamDeclStart");
  // last is where the final parameter begins, ahead of its ByRef, so the word comes out as in
  // "Assigns ByRef param1".
  if (link.mark && last != text.npos) text.insert(last, link.mark == '=' ? "Assigns " : "ParamArray ");
  text += ")";
  if (std::string_view code = link.result; !code.empty()) {
    const CodedType type = TakeType(code);
    (text += " As ").append(type.name) += ArrayMarks(type);
  }
  return text;
}

// The variable must be initialized, since the string it held is released. The reference to the new
// one passes to the caller.
void Store(stringStorage** variable, std::string_view text) {
  if (variable) RuntimeUnlockString(std::exchange(*variable, string(text, kASCII).Detach()));
}

int32_t CountMethods(const RuntimeClass& itsClass) { return itsClass.methodCount + itsClass.memberFunctionCount; }
// One numbering runs over both tables: with 3 methods, index 4 is memberFunctions[1]. Callers
// check the range first.
const RuntimeEntry& MethodAt(const RuntimeClass& itsClass, int32_t index) {
  return index < itsClass.methodCount ? itsClass.methods[index]
                                      : itsClass.memberFunctions[index - itsClass.methodCount];
}

// A method that returns a subclass serves a caller who wants the superclass, but not the other way
// round. Null, for no result, matches just null.
bool IsSameResult(const PropertyType* wanted, const PropertyType* found) {
  if (wanted == found) return true;
  if (!wanted || !found || wanted->kind != kTypeIsClass || found->kind != kTypeIsClass) return false;
  return wanted == ObjectClass() ||  // from which every class inherits
         static_cast<const ObjectDefinition*>(found)->IsA(static_cast<const ObjectDefinition*>(wanted));
}
// Parameters are stricter than the result: their number, types and ByRef must agree exactly. Types
// are compared by address, so both signatures must get them from the same definitions.
bool Matches(const ObjectSignature& wanted, const ObjectSignature& found) {
  return ustrcmpi(wanted.name, found.name) == 0 && IsSameResult(wanted.result, found.result) &&
         std::equal(wanted.parameters.begin(), wanted.parameters.end(), found.parameters.begin(),
                    found.parameters.end(), [](const MethodParameter& a, const MethodParameter& b) {
                      return a.type == b.type && a.byReference == b.byReference;
                    });
}

// Link names tell such a method as if it took a single value, but its function takes an array.
bool TakesFurtherValues(RuntimeObject* object, const ObjectSignature& wanted) {
  // Starts at the object's own class and goes up, as the method may be declared in a superclass.
  for (const ObjectDefinition* each = DefinitionOf(object); each; each = each->super)
    for (const ObjectMethod& method : each->methods)
      if (!method.parameters.empty() && method.parameters.back().isParamArray && Matches(wanted, method)) return true;
  return false;
}
}  // namespace

// Text that isn't empty loses at least one character whatever it holds, so loops that run until
// the codes are used up come to an end. Empty text gives an empty type.
CodedType TakeType(std::string_view& codes) {
  auto take = [&codes](size_t count) {
    std::string_view taken = codes.substr(0, count);
    codes.remove_prefix(taken.size());
    return taken;
  };
  // The table goes first; the letters below catch codes that it doesn't have.
  for (const LanguageType& each : kLanguageTypes) {
    if (each.linkCode.empty() || !codes.starts_with(each.linkCode)) continue;
    take(each.linkCode.size());
    // Types stored as an address come back without a name, except that of externalPtrType. Their
    // code is taken off all the same.
    const bool hasWord = each.stored != Stored::kAddress || each.record == &externalPtrType;
    return {hasWord ? each.name : "", each.stored};
  }
  const char letter = codes.empty() ? '\0' : codes[0];
  switch (letter) {
    case 'v':
      return take(1), CodedType{"Variant", Stored::kObject};
    case 'f':  // of another size
      return take(2), CodedType{"", Stored::kDouble};
    case 'i':
    case 'u':
      return take(2), CodedType{"", Stored::kInt32};
    case 'o':
    case 't': {
      std::string_view name = take(codes.find('>') + 1);  // without one, npos wraps to 0
      if (name.size() < 3) return take(1), CodedType{"", Stored::kObject};
      // "o<Timer>" has 8 characters; without the two in front and the one behind, 5 are left:
      // "Timer".
      return {name.substr(2, name.size() - 3), Stored::kObject};
    }
    case 'A':
    case 'a': {
      take(1);
      size_t digits = std::min(codes.find_first_not_of("0123456789"), codes.size());
      int32_t dimensions = uatol(take(digits));
      if (dimensions <= 0) FailedAssertion(kFile, 0, "dimensions > 0");
      // "a2o<Timer>" gives the name "Timer" and 2 dimensions. A count of 0 goes on as 1 after the
      // assertion, and the upper limit keeps ArrayMarks to 254 commas.
      return {TakeType(codes).name, Stored::kArray, std::clamp(dimensions, 1, 255)};
    }
  }
  take(1);
  return {};
}

ClassProperty ReadProperty(const RuntimePropertyEntry& entry) {
  std::string_view key = Bytes(entry.key);  // "Width%i4%"
  const std::string_view name = key.substr(0, key.find('%'));
  key.remove_prefix(std::min(name.size() + 1, key.size()));
  const CodedType type = TakeType(key);
  const FieldAccessors field = AccessorsOf(type.stored);
  // kPlainField is a marker, not a function to call, so the accessor that fits the type's storage
  // takes its place. Getter and setter are decided apart: a plain getter can go with a setter of
  // its own.
  return {name, type, entry.getter == kPlainField ? field.getter.code : entry.getter,
          entry.setter == kPlainField ? field.setter.code : entry.setter, entry.parameter};
}

// Any of the three outputs may be null, and texts are made just for those asked for. An entry
// without code or name returns 0 and leaves the outputs as they were.
QZ_EXPORT uint8_t GetMethodInfo(const RuntimeEntry* entry, RuntimeFunction* function, stringStorage** declaration,
                                stringStorage** name, uint8_t skipFirst) {
  if (!entry || !entry->code || !entry->name) return 0;
  if (function) *function = entry->code;
  if (!declaration && !name) return 1;
  const LinkName link = Split(Bytes(entry->name));
  Store(name, link.name);
  if (declaration) Store(declaration, DeclarationOf(link, skipFirst));
  return 1;
}

QZ_EXPORT int32_t KOVACountClassMethods(RuntimeClass* itsClass) {
  if (itsClass) return CountMethods(*itsClass);
  FailedAssertion(kFile, 0, "classDef");
  return 0;
}
// Nothing is skipped here, so an object that comes first in the link name appears as param0.
QZ_EXPORT uint8_t KOVAGetClassMethod(RuntimeClass* itsClass, int32_t index, RuntimeFunction* function,
                                     stringStorage** declaration) {
  if (itsClass)
    return index >= 0 && index < CountMethods(*itsClass) &&
           GetMethodInfo(&MethodAt(*itsClass, index), function, declaration, nullptr, 0);
  FailedAssertion(kFile, 0, "classDef");
  return 0;
}

// A null class counts as having no properties and, unlike with methods, fails no assertion.
QZ_EXPORT int32_t KOVACountClassProperties(RuntimeClass* itsClass) { return itsClass ? itsClass->propertyCount : 0; }
QZ_EXPORT uint8_t KOVAGetClassProperty(RuntimeClass* itsClass, int32_t index, RuntimeFunction* getter,
                                       RuntimeFunction* setter, intptr_t* parameter, stringStorage** declaration) {
  if (!itsClass || index < 0 || index >= itsClass->propertyCount) return 0;
  const ClassProperty property = ReadProperty(itsClass->properties[index]);
  if (getter) *getter = property.getter;
  if (setter) *setter = property.setter;
  if (parameter) *parameter = property.parameter;
  if (declaration) {
    std::string text(property.name);
    // The key "Items%a2o<Timer>%" becomes "Items(,) As Timer".
    Store(declaration, (text += ArrayMarks(property.type) + " As ").append(property.type.name));
  }
  return 1;
}

QZ_EXPORT RuntimeFunction KOVALoadObjectMethod(RuntimeObject* object, const char* declaration) {
  const auto wanted = object ? ParsePluginMemberDeclaration(declaration) : std::nullopt;
  if (!wanted) return nullptr;
  auto matches = [&](const RuntimeEntry& entry) {
    const LinkName link = Split(Bytes(entry.name));
    // The name is compared first, which spares writing out and parsing the declarations of all
    // other methods.
    if (!entry.code || ustrcmpi(link.name, wanted->signature.name) != 0) return false;
    // The object itself is left out, since the wanted declaration doesn't name it.
    const std::string text = DeclarationOf(link, true);
    const auto found = ParsePluginMemberDeclaration(text.c_str());
    return found && Matches(wanted->signature, found->signature);
  };
  const RuntimeClass& itsClass = *object->runtimeClass;
  for (int32_t i = 0; i < itsClass.methodCount; ++i)
    if (matches(itsClass.methods[i])) return itsClass.methods[i].code;
  // This must come before the member functions: one of them could match by its link name, and the
  // caller would then pass a single value where an array is expected.
  if (TakesFurtherValues(object, wanted->signature)) return nullptr;
  // Here a class doesn't replace its superclass's method: its own one comes later.
  for (int32_t i = itsClass.memberFunctionCount; i-- > 0;)
    if (matches(itsClass.memberFunctions[i])) return itsClass.memberFunctions[i].code;
  return nullptr;
}

QZ_EXPORT RuntimeFunction KOVALoadGlobalMethod(void*, const char* declaration) {
  const auto wanted = ParsePluginMemberDeclaration(declaration);
  if (!wanted) return nullptr;
  // The library's own functions are searched first, so a plug-in's method with a matching
  // signature doesn't take their place.
  for (int32_t i = 0; i < CountIntrinsicFunctions(); ++i) {
    const IntrinsicFunction& function = *GetIntrinsicFunction(i);
    const MemberDeclaration member = ParseDeclaration(function.declaration);
    if (ustrcmpi(member.name, wanted->signature.name) != 0) continue;
    ObjectSignature found{member.name, TypeNamed(member.result), {}, {}, {}};
    for (const DeclaredParameter& each : member) {
      MethodParameter& parameter = found.parameters.emplace_back();
      // A ParamArray counts as an array, which is what the function receives.
      parameter.type = TypeNamed({each.type.name, each.type.isArray || each.isParamArray});
      parameter.byReference = each.byReference;
    }
    if (Matches(wanted->signature, found)) return function.code;
  }
  // The oldest first, which compiled code finds as well.
  for (const LoadedMethod& each : Registered().methods | std::views::reverse) {
    const auto found = ParsePluginMemberDeclaration(each.record.declaration);
    // The first match ends the search even if it has no implementation; the answer is then null.
    if (found && Matches(wanted->signature, found->signature)) return Implementation(each.record.function);
  }
  return nullptr;
}
}  // namespace qz
