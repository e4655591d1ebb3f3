/*
 * Splits a text into tokens, one for each call. Start sets the text; NextWithComment skips blanks
 * and lets Scan choose a branch by the first character, and the token's text is gathered in the
 * buffer while its number is returned. Next does the same but treats a comment as the end.
 * Scanning goes through NextCharacter and PutBack, which allow a look ahead. The exported
 * functions share one tokenizer that writes to tokenbuf, so start_parse discards whatever was
 * being read before.
 */
#include "plugins/tokens.h"

#include <algorithm>
#include <cstring>
#include <iterator>
#include <string_view>
#include <utility>

#include "runtime/stringmap.h"
#include "strings/bytetext.h"
#include "strings/numbertext.h"

char tokenbuf[2048];

namespace qz {
namespace {
// A word's position plus kTokenIf is its token number, so the order must match the token
// constants. The empty entry only keeps its number occupied; FindKeyword leaves it out.
constexpr const char* kKeywords[] = {
    "If",        "Sub",      "Function",   "Until",   "As",        "Integer", "End",       "Mod",        "Dim",
    "Then",      "Else",     "While",      "Wend",    "String",    "Raise",   "For",       "Exception",  "Array",
    "Of",        "Not",      "Single",     "Double",  "GoTo",      "And",     "Or",        "Nil",        "Rem",
    "Next",      "ElseIf",   "To",         "True",    "False",     "ByRef",   "Boolean",   "New",        "Select",
    "Case",      "Return",   "Self",       "Do",      "Loop",      "Exit",    "Redim",     "downto",     "step",
    "color",     "isa",      "me",         "#pragma", "",          "ByVal",   "Optional",  "Const",      "#if",
    "#else",     "#endif",   "Declare",    "Private", "Protected", "Class",   "Interface", "Implements", "Inherits",
    "Public",    "Shared",   "Namespace",  "Module",  "Static",    "Event",   "Handles",   "Each",       "In",
    "Catch",     "Try",      "Finally",    "Super",   "Lib",       "Extends", "Assigns",   "Call",       "Is",
    "AddressOf", "Delegate", "ParamArray", "#ElseIf", "Object",    "Soft",    "Continue"};
// Notices a missing or surplus word, but not two that have changed places.
static_assert(std::size(kKeywords) == kTokenContinue - kTokenIf + 1);

int32_t FindKeyword(std::string_view word) {  // 0: it is none
  static auto& keywords = *[] {
    auto* made = new StringMap<int32_t>;
    for (int32_t i = 0; i < static_cast<int32_t>(std::size(kKeywords)); ++i)
      if (*kKeywords[i]) made->Add(kKeywords[i], kTokenIf + i);
    return made;
  }();
  int32_t token = 0;
  keywords.Lookup(word, token);
  return token;
}

bool IsDigit(int c) { return c >= '0' && c <= '9'; }
// Bytes from 0x80 up count as letters, so names with characters outside ASCII stay in one piece.
bool IsLetter(int c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_' || c >= 0x80; }

// Expects valid digits. Setting 0x20 makes letters lowercase, so "FF" in base 16 gives 15 * 16 +
// 15 = 255. Too many digits wrap around.
uint32_t ValueOf(std::string_view digits, uint32_t base) {
  uint32_t value = 0;
  for (char c : digits) value = value * base + static_cast<uint32_t>(IsDigit(c) ? c - '0' : (c | 0x20) - 'a' + 10);
  return value;
}
}  // namespace

void Tokenizer::SetToken(std::string_view text) {
  tokenLength_ = text.copy(buffer_, sizeof buffer_ - 1);
  buffer_[tokenLength_] = 0;
}
void Tokenizer::AddToToken(int c) {
  // One byte stays reserved for the closing zero. Further characters are dropped, yet the caller
  // reads on to the end of the token.
  if (tokenLength_ + 1 == sizeof buffer_) return void(wasCut_ = true);
  buffer_[tokenLength_++] = static_cast<char>(c);
  buffer_[tokenLength_] = 0;
}

// Takes the characters that belong to the token; answers the first one that doesn't, put back.
template <class Belongs>
void Tokenizer::TakeWhile(Belongs belongs) {
  int c = NextCharacter();
  for (; c && belongs(c); c = NextCharacter()) AddToToken(c);
  PutBack(c);
}
bool Tokenizer::Take(int wanted) {
  int c = NextCharacter();
  if (c == wanted) return true;
  PutBack(c);
  return false;
}

int32_t Tokenizer::ScanWord() {
  TakeWhile([](int c) { return IsLetter(c) || IsDigit(c); });
  int32_t keyword = FindKeyword(Token());
  // Const yields the same token as ByVal; only the text in the buffer tells them apart.
  if (keyword == kConst) return kByVal;
  return keyword ? keyword : kTokenIdentifier;
}

int32_t Tokenizer::ScanNumber() {
  bool isFloating = false;
  TakeWhile(IsDigit);
  if (Take('.')) {
    isFloating = true;
    AddToToken('.');
    TakeWhile(IsDigit);
  }
  if (int c = NextCharacter(); c == 'e' || c == 'E') {
    isFloating = true;
    AddToToken(c);
    int sign = NextCharacter();
    sign == '-' || sign == '+' ? AddToToken(sign) : PutBack(sign);
    TakeWhile(IsDigit);
  } else {
    PutBack(c);
  }
  // Texts of equal length sort like their numbers, so ten digits can be compared as text:
  // 2147483647 is still an integer, 2147483648 becomes floating. Eleven characters are long even
  // if they begin with zeros.
  bool isLong = tokenLength_ > 10 || (tokenLength_ == 10 && Token() > "2147483647");
  return isFloating || isLong ? kTokenFloating : kTokenInteger;
}

int32_t Tokenizer::ScanString() {
  constexpr size_t kLongest = 2046;
  for (int c = NextCharacter(); c; c = NextCharacter()) {
    // Two quotes in a row stand for one within the string: Take swallows the second and the first
    // is added below. A single quote ends the string.
    if (c == '"' && !Take('"')) return kTokenString;
    if (tokenLength_ < kLongest) AddToToken(c);
  }
  return kTokenOpenString;
}

int32_t Tokenizer::ScanDirective() {
  AddToToken('#');
  TakeWhile([](int c) { return c < 0x80 && (IsLetter(c) || IsDigit(c)); });
  if (int32_t keyword = FindKeyword(Token())) return keyword;
  SetToken("");
  return '#';
}

int32_t Tokenizer::ScanPrefixed() {  // &HFF
  int c = NextCharacter(), letter = c & ~0x20;
  // IsLetter is needed for the space: clearing 0x20 turns it into 0, which strchr finds at the end
  // of "HOBC".
  if (!c || !strchr("HOBC", letter) || !IsLetter(c)) return PutBack(c), '&';
  AddToToken('&');
  AddToToken(letter);
  TakeWhile([letter](int digit) {
    if (letter == 'B') return digit == '0' || digit == '1';
    if (letter == 'O') return digit >= '0' && digit <= '7';
    return IsDigit(digit) || (digit < 0x80 && IsLetter(digit) && (digit | 0x20) <= 'f' && digit != '_');
  });
  if (letter != 'C') return kTokenInteger;
  // Two characters for "&C" and six for the digits: &CFF0000 is an ordinary colour, and a seventh
  // digit makes it a long one.
  return tokenLength_ > 2 + 6 ? kTokenLongColor : kTokenColor;
}

int32_t Tokenizer::Scan(int c) {
  if (c == 0) return kTokenEnd;
  // A tilde can only begin a word, since ScanWord doesn't accept it further on.
  if (IsLetter(c) || c == '~') return AddToToken(c), ScanWord();
  if (IsDigit(c)) return PutBack(c), ScanNumber();
  switch (c) {
    case '/':
      return Take('/') ? kTokenRem : c;
    case '\'':
      return kTokenRem;
    case '"':
      return ScanString();
    case ':':
      return Take('=') ? kTokenColonEquals : c;
    case '>':
      return Take('=') ? kTokenGreaterOrEqual : c;
    case '<':
      return Take('=') ? kTokenLessOrEqual : Take('>') ? kTokenNotEqual : c;
    case '.':
      if (Take('.')) return Take('.') ? kTokenThreeDots : kTokenTwoDots;
      // A dot before a digit begins a number, so .5 is floating; otherwise the character goes back
      // and the dot stands alone.
      if (c = NextCharacter(); !IsDigit(c)) return PutBack(c), '.';
      AddToToken('.');
      AddToToken(c);
      TakeWhile(IsDigit);
      return kTokenFloating;
    case '#':
      return ScanDirective();
    case '&':
      return ScanPrefixed();
  }
  return c;
}

void Tokenizer::Start(const char* text) {
  // The text isn't copied, so it must stay in place while tokens are read. Null counts as empty.
  line_ = text ? text : "";
  position_ = putBackCount_ = 0;
  waitingToken_ = kTokenEnd;
  wasCut_ = false;
}

int32_t Tokenizer::NextWithComment() {
  // kTokenEnd marks the empty slot. The buffer isn't refilled for a token that was put back.
  if (waitingToken_ != kTokenEnd) return std::exchange(waitingToken_, kTokenEnd);
  int c = NextCharacter();
  while (c == ' ' || c == '\t') c = NextCharacter();
  // The first character has been taken already, so the start lies one back, except at the end of
  // the text, where nothing was taken.
  tokenStart_ = Position() - (c != 0);
  SetToken("");
  int32_t token = Scan(c);
  // Only the token's text changes; the span from tokenStart_ to tokenEnd_ still covers the old
  // name in the source.
  if (ustrcmpi(Token(), "DatabaseCursor") == 0) SetToken("RecordSet");
  if (ustrcmpi(Token(), "DatabaseCursorField") == 0) SetToken("DatabaseField");
  tokenEnd_ = Position();
  return token;
}
int32_t Tokenizer::Next() {
  int32_t token = NextWithComment();
  if (token != kTokenRem) return token;
  SkipToEnd();
  return kTokenEnd;
}

void Tokenizer::SkipToEnd() {
  waitingToken_ = kTokenEnd;
  putBackCount_ = 0;
  position_ += static_cast<int32_t>(strlen(line_ + position_));
}

int32_t Tokenizer::NextCharacter() {
  if (putBackCount_ > 0) {
    // Characters come back in the order in which they were put back, the first one first.
    char c = std::exchange(putBack_[0], putBack_[1]);
    --putBackCount_;
    return static_cast<unsigned char>(c);
  }
  // The cast keeps bytes from 0x80 up positive, as IsLetter expects. At the end the position
  // stays, so further calls answer 0 again.
  return line_[position_] ? static_cast<unsigned char>(line_[position_++]) : 0;
}
void Tokenizer::PutBack(int32_t character) {
  // The end needs no putting back, as it is simply read again; a third character is dropped.
  if (character && putBackCount_ < 2) putBack_[putBackCount_++] = static_cast<char>(character);
}

// ---- The one for everybody outside ----

static constinit Tokenizer outside(tokenbuf);

QZ_EXPORT void start_parse(const char* text) { outside.Start(text); }
QZ_EXPORT int32_t yylex_ex() { return outside.NextWithComment(); }
QZ_EXPORT int32_t yylex() { return outside.Next(); }
QZ_EXPORT void putback_token(int32_t token) { outside.PutBackToken(token); }
QZ_EXPORT void skip_to_parse_end() { outside.SkipToEnd(); }
QZ_EXPORT int32_t nextchar() { return outside.NextCharacter(); }
QZ_EXPORT void putback(int32_t character) { outside.PutBack(character); }
// Only looks ahead, and a tab doesn't count as a space.
QZ_EXPORT uint8_t SpaceBeforeNextToken() {
  int c = outside.NextCharacter();
  outside.PutBack(c);
  return c == ' ';
}

QZ_EXPORT int32_t get_token_pos() { return outside.Position(); }
QZ_EXPORT void last_token_span(int32_t* start, int32_t* end) {
  if (start) *start = outside.TokenStart();
  if (end) *end = outside.TokenEnd();
}

QZ_EXPORT uint8_t IsKeyword(const char* word) { return word && FindKeyword(word); }

QZ_EXPORT int32_t numberValue(const char* text) {
  std::string_view digits = text ? text : "";
  // Without the ampersand the text is decimal. The letter after it must be a capital, which is how
  // ScanPrefixed stores it.
  if (!digits.starts_with('&')) return static_cast<int32_t>(uatol(digits));
  char letter = digits.size() > 1 ? digits[1] : 0;
  digits.remove_prefix(std::min<size_t>(digits.size(), 2));
  uint32_t value = 0;
  if (letter == 'H') value = ValueOf(digits, 16);
  if (letter == 'O') value = ValueOf(digits, 8);
  if (letter == 'B') value = ValueOf(digits, 2);
  if (letter == 'C') {  // what follows the colour lies above it
    // The first six digits are the colour, the rest goes into the top byte: &CFF000080 gives
    // 0x80FF0000.
    value = ValueOf(digits.substr(0, 6), 16);
    if (digits.size() > 6) value += ValueOf(digits.substr(6), 16) << 24;
  }
  // Values above 0x7FFFFFFF come out negative: &HFFFFFFFF is -1.
  return static_cast<int32_t>(value);
}
}  // namespace qz
