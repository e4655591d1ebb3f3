// Declarations of members in the language's own words: "InStr(start As Integer, find As String) As Integer".
//
// A name; in parentheses the parameters, each with Optional, ByRef, Extends, Assigns or ParamArray before its name and
// a default behind its type; "As" and a type. "()" behind a type makes it an array.
#pragma once
#include <array>
#include <string_view>
#include <type_traits>

#include "runtime/ObjectModel/LanguageTypes.h"

namespace qz {
struct DeclaredType {
  std::string_view name;  // empty: none
  bool isArray = false;
};

struct DeclaredParameter {
  std::string_view name;
  DeclaredType type;
  std::string_view defaultText;  // as it is written: 1, True, "text"
  bool byReference = false, extends = false, assigns = false, isParamArray = false, isOptional = false;
};

struct MemberDeclaration {
  std::string_view name;
  std::string_view parameterText;  // between the parentheses
  std::string_view resultText;     // behind the last "As"
  std::array<DeclaredParameter, 16> parameters;
  size_t parameterCount = 0;
  DeclaredType result;

  constexpr const DeclaredParameter* begin() const { return parameters.data(); }
  constexpr const DeclaredParameter* end() const { return parameters.data() + parameterCount; }
};

// In a class table this is a compile error.
void DeclarationIsMalformed(std::string_view declaration);

namespace declaration {
constexpr bool IsLetter(char c) {
  return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_';
}

class Reader {
 public:
  constexpr explicit Reader(std::string_view text) : rest_(text) {}
  constexpr size_t left() const { return rest_.size(); }
  constexpr void SkipSpaces() {
    while (rest_.starts_with(' ')) rest_.remove_prefix(1);
  }

  constexpr bool Take(std::string_view token) {  // a sign, or a whole word
    SkipSpaces();
    if (!rest_.starts_with(token)) return false;
    if (IsLetter(token.back()) && rest_.size() > token.size() && IsLetter(rest_[token.size()])) return false;
    rest_.remove_prefix(token.size());
    return true;
  }
  constexpr std::string_view TakeWord() {
    SkipSpaces();
    size_t length = 0;
    while (length < rest_.size() && IsLetter(rest_[length])) ++length;
    return Cut(length);
  }
  constexpr std::string_view TakeDefault() {
    SkipSpaces();
    bool quoted = false;
    size_t length = 0;
    for (; length < rest_.size() && (quoted || (rest_[length] != ',' && rest_[length] != ')')); ++length)
      quoted ^= rest_[length] == '"';
    return Cut(length);
  }
  constexpr DeclaredType TakeType() {
    DeclaredType type{TakeWord()};
    type.isArray = Take("(") && Take(")");
    return type;
  }

 private:
  constexpr std::string_view Cut(size_t length) {
    std::string_view cut = rest_.substr(0, length);
    rest_.remove_prefix(length);
    return cut;
  }
  std::string_view rest_;
};
}  // namespace declaration

constexpr MemberDeclaration ParseDeclaration(std::string_view text) {
  declaration::Reader reader(text);
  MemberDeclaration member;
  member.name = reader.TakeWord();
  bool sound = !member.name.empty();
  if (reader.Take("(")) {
    size_t start = text.size() - reader.left();
    size_t end = start;
    for (bool more = !reader.Take(")"); more && sound;) {
      DeclaredParameter parameter;
      parameter.isOptional = reader.Take("Optional");
      parameter.byReference = reader.Take("ByRef");
      parameter.extends = reader.Take("Extends");
      parameter.assigns = reader.Take("Assigns");
      parameter.isParamArray = reader.Take("ParamArray");
      parameter.name = reader.TakeWord();
      const bool isArray = reader.Take("(") && reader.Take(")");  // "values() As Integer"
      sound = !parameter.name.empty() && reader.Take("As");
      parameter.type = reader.TakeType();
      parameter.type.isArray |= isArray;
      if (reader.Take("=")) parameter.defaultText = reader.TakeDefault(), parameter.isOptional = true;
      sound = sound && !parameter.type.name.empty() && member.parameterCount < member.parameters.size();
      if (sound) member.parameters[member.parameterCount++] = parameter;
      end = text.size() - reader.left();
      more = reader.Take(",");
      if (!more) sound = sound && reader.Take(")");
    }
    member.parameterText = text.substr(start, end - start);
  }
  if (reader.Take("As")) {
    reader.SkipSpaces();
    member.resultText = text.substr(text.size() - reader.left());
    member.result = reader.TakeType();
    sound = sound && !member.result.name.empty();
  }
  if (!sound || reader.left()) DeclarationIsMalformed(text);
  return member;
}

constexpr Stored StoredAs(DeclaredType type) {
  if (type.isArray) return Stored::kArray;
  if (const auto known = LanguageTypeNamed(type.name)) return known->stored;
  return type.name.empty() ? Stored::kNothing : Stored::kObject;
}

namespace declaration {
// Whether one C type does for the other: integers may differ in their signs, and addresses in what is there.
template <class Used, class Wanted>
constexpr bool DoesFor() {
  if constexpr (std::is_integral_v<Used> && std::is_integral_v<Wanted>)
    return sizeof(Used) == sizeof(Wanted) && !std::is_same_v<Used, bool>;
  else if constexpr (std::is_same_v<Wanted, void*>)
    return std::is_pointer_v<Used> && !std::is_same_v<Used, RuntimeObject*>;
  else
    return std::is_same_v<Used, Wanted>;
}
}  // namespace declaration

// Whether a variable of the C type holds a value of the declared type.
template <class Variable>
constexpr bool Holds(DeclaredType type) {
  return WithCType(StoredAs(type), []<class Value>(Value) { return declaration::DoesFor<Variable, Value>(); });
}

// Whether compiled code passes a value of the declared type, or answers one, as the C type.
template <class Value>
constexpr bool Fits(DeclaredType type, bool byReference = false) {
  if constexpr (std::is_void_v<Value>) {
    return type.name.empty();
  } else {
    if (byReference) return std::is_pointer_v<Value> && Holds<std::remove_pointer_t<Value>>(type);
    return WithCType(StoredAs(type), []<class Held>(Held) { return declaration::DoesFor<Value, Passed<Held>>(); });
  }
}
}  // namespace qz
