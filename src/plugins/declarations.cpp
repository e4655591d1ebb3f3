/*
 * Reads the text of one member declaration into a PluginMember, or returns nothing when the text
 * is wrong. The parser goes from name to parameters to result, and each step leaves in `token_`
 * the first token it hasn't used. Names in the result are views into the caller's text or into
 * texts kept for good, so the caller's text has to live as long as the result.
 */
#include "plugins/declarations.h"

#include <set>
#include <string>

#include "plugins/host.h"
#include "plugins/tokens.h"
#include "strings/bytetext.h"

namespace qz {
namespace {
constexpr size_t kMostParameters = 32;

const PropertyType* TypeOf(int32_t token, std::string_view text) {  // null: it is none
  switch (token) {
    case kInteger:
    case kBoolean:
    case kColor:
    case kString:
    case kDouble:
    case kSingle:
    case kTokenIdentifier:
      return PluginTypeNamed(text);
    case kObject:
      return ObjectClass();
  }
  return nullptr;
}

// A text that stays. There are only as many as types.
std::string_view Keep(const std::string& text) {
  // Never destroyed, and a set doesn't move its elements, so views into them stay valid until the
  // process ends.
  static auto& kept = *new std::set<std::string>;
  return *kept.insert(text).first;
}

class Parser {
 public:
  explicit Parser(const char* text) : text_(text) { tokens_.Start(text); }

  std::optional<PluginMember> Parse() {
    // Sub and Function are optional and make no difference to the result.
    Next();
    if (token_ == kSub || token_ == kFunction) Next();
    if (token_ != kTokenIdentifier) return {};
    member_.signature.name = TokenInText();
    Next();
    if (token_ == '(' && !ParseParameters()) return {};
    if (token_ == kAs && !ParseResult()) return {};
    // Asked last, when all tokens have been read: a name that was too long for the buffer would
    // otherwise be taken in its shortened form.
    if (tokens_.WasAnyTokenCut()) return {};
    return std::move(member_);
  }

 private:
  void Next() { token_ = tokens_.Next(); }

  std::string_view TokenInText() const {
    // Prefers a view into the caller's text, because the next token overwrites the tokenizer's
    // buffer.
    const int32_t start = tokens_.TokenStart();
    std::string_view written(text_ + start, static_cast<size_t>(tokens_.TokenEnd() - start));
    return written == tokens_.Text() ? written
                                     : Keep(tokens_.Text());  // the tokenizer has put another name in its place
  }

  bool ParseParameters() {
    // The position just behind the opening parenthesis. `end` moves on with each parameter, so the
    // kept text leaves out a trailing comma and the closing parenthesis.
    const int32_t start = tokens_.Position();
    int32_t end = start, assigns = -1;
    auto& parameters = member_.signature.parameters;
    for (Next(); token_ != ')'; Next()) {
      if (parameters.size() == kMostParameters) return false;
      MethodParameter parameter;
      const int32_t mode = token_;
      if (mode == kByVal || mode == kByRef || mode == kExtends || mode == kAssigns) Next();
      parameter.byReference = mode == kByRef;
      // Extends counts only at the first parameter; elsewhere it is passed over.
      if (mode == kExtends && parameters.empty()) member_.extends = true;
      if (mode == kAssigns) assigns = static_cast<int32_t>(parameters.size());
      if (!ParseParameter(parameter, end)) return false;
      parameters.push_back(parameter);
      if (token_ == ')') break;
      if (token_ != ',') return false;
    }
    // Assigns counts only at the last parameter: with two parameters its index must be 1.
    member_.assigns = assigns >= 0 && static_cast<size_t>(assigns) + 1 == parameters.size();
    member_.signature.parameterText = {text_ + start, static_cast<size_t>(end - start)};
    Next();
    return true;
  }

  bool ParseParameter(MethodParameter& parameter, int32_t& end) {
    if (token_ != kTokenIdentifier) return false;
    parameter.name = TokenInText();
    Next();
    const bool isArray = token_ == '(';
    if (isArray) {
      if (Next(), token_ != ')') return false;
      Next();
    }
    if (token_ != kAs) return false;
    Next();
    parameter.type = TypeOf(token_, tokens_.Text());
    if (!parameter.type) return false;
    if (isArray) parameter.type = ArrayOf(parameter.type);
    // Taken before the next token is read, so that the text ends with the type. A default value
    // moves it on once more.
    end = tokens_.Position();
    Next();
    if (token_ != '=') return true;
    // A default is a single token with an optional minus sign, and its value isn't kept. In "= 1 +
    // 2" the plus is left over, and ParseParameters refuses it.
    Next();
    if (token_ == '-') Next();
    parameter.isOptional = true;
    end = tokens_.Position();
    Next();
    return true;
  }

  bool ParseResult() {
    Next();
    auto& signature = member_.signature;
    signature.result = TypeOf(token_, tokens_.Text());
    if (!signature.result) return false;
    signature.resultText = TokenInText();
    // A copy, since reading the next token changes the tokenizer's text.
    const std::string name = tokens_.Text();
    Next();
    if (token_ != '(') return true;
    signature.result = ArrayOf(signature.result);
    signature.resultText = Keep(name + "()");
    return true;
  }

  const char* text_;
  // Must stay above the tokenizer, which is given this buffer when it is constructed.
  Tokenizer::Buffer buffer_;
  Tokenizer tokens_{buffer_};
  int32_t token_ = kTokenEnd;
  PluginMember member_;
};
}  // namespace

std::optional<PluginMember> ParsePluginMemberDeclaration(const char* text) {
  if (!text) return {};
  return Parser(text).Parse();
}
}  // namespace qz
