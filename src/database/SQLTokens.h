// The words of SQL statements.
//
//   SQLTokens tokens("SELECT [First Name] FROM t");
//   if (tokens.Accept("SELECT")) ...
#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "strings/KOVAstring.h"

namespace qz::database {
struct SQLToken {
  enum Kind : uint8_t {
    kEnd,        // there is nothing more
    kPlain,      // a word, a number or a sign
    kBracketed,  // "First Name" of [First Name]: always a name
    kQuoted      // "O'Brien" of 'O''Brien': always a value
  };
  Kind kind = kEnd;
  std::string_view text;

  bool Is(std::string_view word) const;  // in any case
  bool IsName() const;                   // can be a table or a column

  // "stock" and "1" of stock-1, which is one word. None of a number, a text in quotes, and a word without an operator.
  std::vector<std::string_view> Operands() const;
};

class SQLTokens {
 public:
  explicit SQLTokens(std::string_view statement);  // copies it; ";" and spaces at its end don't count
  SQLTokens(const SQLTokens&) = delete;
  SQLTokens& operator=(const SQLTokens&) = delete;

  const SQLToken& Next() const { return next_; }  // which isn't taken yet
  SQLToken Take();                                // its text lasts as long as this object
  bool Accept(std::string_view word) { return next_.Is(word) && (Read(), true); }

 private:
  void Read();
  void ReadQuoted(char quote);

  std::string statement_;
  size_t at_ = 0;
  SQLToken next_;
};

bool IsWholeNumber(std::string_view text);  // digits alone
bool IsPlainNumber(std::string_view text);  // "-12.5" or "1.5e+6": SQL takes it without quotes
std::string Quoted(std::string_view text, char quote = '\'');
}  // namespace qz::database
