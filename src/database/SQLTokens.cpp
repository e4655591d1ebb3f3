#include "database/SQLTokens.h"

#include <algorithm>

#include "database/values.h"
#include "strings/bytetext.h"

namespace qz::database {
namespace {
bool IsSpace(char byte) { return static_cast<unsigned char>(byte) <= ' '; }
bool IsDigit(char byte) { return byte >= '0' && byte <= '9'; }
bool IsLetter(char byte) {  // any of 128 and above may be part of one
  return (byte >= 'A' && byte <= 'Z') || (byte >= 'a' && byte <= 'z') || static_cast<signed char>(byte) < 0;
}
bool EndsWord(char byte) { return IsSpace(byte) || std::string_view("(),<>=.").find(byte) != std::string_view::npos; }
}  // namespace

bool SQLToken::Is(std::string_view word) const {
  return kind == kPlain && text.size() == word.size() && ustrcmpi(text, word) == 0;
}
bool SQLToken::IsName() const {
  return (kind == kPlain || kind == kBracketed) && !text.empty() && IsLetter(text[0]) &&
         std::all_of(text.begin(), text.end(), [](char byte) {
           return IsLetter(byte) || IsDigit(byte) || byte == '#' || byte == '_' || byte == ' ';
         });
}

std::vector<std::string_view> SQLToken::Operands() const {
  constexpr std::string_view kOperators = "+-*/%^&|";
  std::vector<std::string_view> operands;
  if (kind != kPlain || IsPlainNumber(text) || text.find_first_of(kOperators) == text.npos) return operands;
  for (size_t start = 0, end; start <= text.size(); start = end + 1) {
    end = std::min(text.find_first_of(kOperators, start), text.size());
    if (end > start) operands.push_back(text.substr(start, end - start));
  }
  return operands;
}

SQLTokens::SQLTokens(std::string_view statement) : statement_(statement) {
  while (!statement_.empty() && (statement_.back() == ';' || IsSpace(statement_.back()))) statement_.pop_back();
  Read();
}

SQLToken SQLTokens::Take() {
  SQLToken taken = next_;
  Read();
  return taken;
}

void SQLTokens::Read() {
  std::string_view text = statement_;
  while (at_ < text.size() && IsSpace(text[at_])) ++at_;
  next_ = {};
  if (at_ == text.size()) return;
  size_t start = at_;
  char first = text[at_++], second = at_ < text.size() ? text[at_] : '\0';
  if (first == '\'' || first == '"') return ReadQuoted(first);
  if (first == '[') {
    size_t end = std::min(text.find(']', at_), text.size());
    next_ = {SQLToken::kBracketed, text.substr(at_, end - at_)};
    at_ = std::min(end + 1, text.size());
    return;
  }
  if (first == '<' || first == '>') {
    if (second == '=' || (first == '<' && second == '>')) ++at_;
  } else if (IsDigit(first) || first == '-') {
    while (at_ < text.size() && (IsDigit(text[at_]) || text[at_] == '.')) ++at_;
    if (IsDigit(text[at_ - 1])) at_ += ExponentAt(text.substr(at_)).size;
  } else if (!EndsWord(first)) {
    while (at_ < text.size() && !EndsWord(text[at_])) ++at_;
  }
  next_ = {SQLToken::kPlain, text.substr(start, at_ - start)};
}

// A doubled quote inside stands for one: the text moves together where it lies.
void SQLTokens::ReadQuoted(char quote) {
  size_t start = at_, end = at_;
  for (; at_ < statement_.size(); ++at_) {
    if (statement_[at_] == quote && (++at_ == statement_.size() || statement_[at_] != quote)) break;
    statement_[end++] = statement_[at_];
  }
  next_ = {SQLToken::kQuoted, std::string_view(statement_).substr(start, end - start)};
}

bool IsWholeNumber(std::string_view text) { return !text.empty() && std::all_of(text.begin(), text.end(), IsDigit); }
bool IsPlainNumber(std::string_view text) {
  if (text.starts_with('-')) text.remove_prefix(1);
  size_t end = std::min(text.find_first_of("eE"), text.size());
  if (ExponentAt(text.substr(end)).size != text.size() - end) return false;
  text = text.substr(0, end);
  size_t point = text.find('.');
  return IsWholeNumber(text.substr(0, point)) && (point == text.npos || IsWholeNumber(text.substr(point + 1)));
}

std::string Quoted(std::string_view text, char quote) {
  std::string quoted(1, quote);
  for (char byte : text) quoted.append(byte == quote ? 2 : 1, byte);
  return quoted + quote;
}
}  // namespace qz::database
