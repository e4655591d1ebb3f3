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
static_assert(std::size(kKeywords) == kTokenContinue - kTokenIf + 1);

const char* line = "";
int32_t position;
char putBack[2];
int32_t putBackCount;
int32_t waitingToken = kTokenEnd;  // put back; kTokenEnd: none
int32_t tokenStart, tokenEnd;
size_t tokenLength;
bool wasCut;  // since start_parse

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
bool IsLetter(int c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_' || c >= 0x80; }

void SetToken(std::string_view text) {
  tokenLength = text.copy(tokenbuf, sizeof tokenbuf - 1);
  tokenbuf[tokenLength] = 0;
}
void AddToToken(int c) {
  if (tokenLength + 1 == sizeof tokenbuf) return void(wasCut = true);
  tokenbuf[tokenLength++] = static_cast<char>(c);
  tokenbuf[tokenLength] = 0;
}
std::string_view TokenText() { return {tokenbuf, tokenLength}; }

// Takes the characters that belong to the token; answers the first one that doesn't, put back.
template <class Belongs>
void TakeWhile(Belongs belongs) {
  int c = nextchar();
  for (; c && belongs(c); c = nextchar()) AddToToken(c);
  putback(c);
}
bool Take(int wanted) {
  int c = nextchar();
  if (c == wanted) return true;
  putback(c);
  return false;
}

int32_t ScanWord() {
  TakeWhile([](int c) { return IsLetter(c) || IsDigit(c); });
  int32_t keyword = FindKeyword(TokenText());
  if (keyword == kConst) return kByVal;
  return keyword ? keyword : kTokenIdentifier;
}

int32_t ScanNumber() {
  bool isFloating = false;
  TakeWhile(IsDigit);
  if (Take('.')) {
    isFloating = true;
    AddToToken('.');
    TakeWhile(IsDigit);
  }
  if (int c = nextchar(); c == 'e' || c == 'E') {
    isFloating = true;
    AddToToken(c);
    int sign = nextchar();
    sign == '-' || sign == '+' ? AddToToken(sign) : putback(sign);
    TakeWhile(IsDigit);
  } else {
    putback(c);
  }
  bool isLong = tokenLength > 10 || (tokenLength == 10 && TokenText() > "2147483647");
  return isFloating || isLong ? kTokenFloating : kTokenInteger;
}

int32_t ScanString() {
  constexpr size_t kLongest = 2046;
  for (int c = nextchar(); c; c = nextchar()) {
    if (c == '"' && !Take('"')) return kTokenString;
    if (tokenLength < kLongest) AddToToken(c);
  }
  return kTokenOpenString;
}

int32_t ScanDirective() {
  AddToToken('#');
  TakeWhile([](int c) { return c < 0x80 && (IsLetter(c) || IsDigit(c)); });
  if (int32_t keyword = FindKeyword(TokenText())) return keyword;
  SetToken("");
  return '#';
}

int32_t ScanPrefixed() {  // &HFF
  int c = nextchar(), letter = c & ~0x20;
  if (!c || !strchr("HOBC", letter) || !IsLetter(c)) return putback(c), '&';
  AddToToken('&');
  AddToToken(letter);
  TakeWhile([letter](int digit) {
    if (letter == 'B') return digit == '0' || digit == '1';
    if (letter == 'O') return digit >= '0' && digit <= '7';
    return IsDigit(digit) || (digit < 0x80 && IsLetter(digit) && (digit | 0x20) <= 'f' && digit != '_');
  });
  if (letter != 'C') return kTokenInteger;
  return tokenLength > 2 + 6 ? kTokenLongColor : kTokenColor;
}

int32_t Scan(int c) {
  if (c == 0) return kTokenEnd;
  if (IsLetter(c) || c == '~') return AddToToken(c), ScanWord();
  if (IsDigit(c)) return putback(c), ScanNumber();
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
      if (c = nextchar(); !IsDigit(c)) return putback(c), '.';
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

uint32_t ValueOf(std::string_view digits, uint32_t base) {
  uint32_t value = 0;
  for (char c : digits) value = value * base + static_cast<uint32_t>(IsDigit(c) ? c - '0' : (c | 0x20) - 'a' + 10);
  return value;
}
}  // namespace

bool WasAnyTokenCut() { return wasCut; }

QZ_EXPORT void start_parse(const char* text) {
  line = text ? text : "";
  position = putBackCount = 0;
  waitingToken = kTokenEnd;
  wasCut = false;
}

QZ_EXPORT int32_t yylex_ex() {
  if (waitingToken != kTokenEnd) return std::exchange(waitingToken, kTokenEnd);
  int c = nextchar();
  while (c == ' ' || c == '\t') c = nextchar();
  tokenStart = get_token_pos() - (c != 0);
  SetToken("");
  int32_t token = Scan(c);
  if (ustrcmpi(TokenText(), "DatabaseCursor") == 0) SetToken("RecordSet");
  if (ustrcmpi(TokenText(), "DatabaseCursorField") == 0) SetToken("DatabaseField");
  tokenEnd = get_token_pos();
  return token;
}

QZ_EXPORT int32_t yylex() {
  int32_t token = yylex_ex();
  if (token != kTokenRem) return token;
  skip_to_parse_end();
  return kTokenEnd;
}

QZ_EXPORT void putback_token(int32_t token) { waitingToken = token; }
QZ_EXPORT void skip_to_parse_end() {
  waitingToken = kTokenEnd;
  putBackCount = 0;
  position += static_cast<int32_t>(strlen(line + position));
}

QZ_EXPORT int32_t nextchar() {
  if (putBackCount > 0) {
    char c = std::exchange(putBack[0], putBack[1]);
    --putBackCount;
    return static_cast<unsigned char>(c);
  }
  return line[position] ? static_cast<unsigned char>(line[position++]) : 0;
}
QZ_EXPORT void putback(int32_t character) {
  if (character && putBackCount < 2) putBack[putBackCount++] = static_cast<char>(character);
}
QZ_EXPORT uint8_t SpaceBeforeNextToken() {
  int c = nextchar();
  putback(c);
  return c == ' ';
}

QZ_EXPORT int32_t get_token_pos() { return position - putBackCount; }
QZ_EXPORT void last_token_span(int32_t* start, int32_t* end) {
  if (start) *start = tokenStart;
  if (end) *end = tokenEnd;
}

QZ_EXPORT uint8_t IsKeyword(const char* word) { return word && FindKeyword(word); }

QZ_EXPORT int32_t numberValue(const char* text) {
  std::string_view digits = text ? text : "";
  if (!digits.starts_with('&')) return static_cast<int32_t>(uatol(digits));
  char letter = digits.size() > 1 ? digits[1] : 0;
  digits.remove_prefix(std::min<size_t>(digits.size(), 2));
  uint32_t value = 0;
  if (letter == 'H') value = ValueOf(digits, 16);
  if (letter == 'O') value = ValueOf(digits, 8);
  if (letter == 'B') value = ValueOf(digits, 2);
  if (letter == 'C') {  // what follows the colour lies above it
    value = ValueOf(digits.substr(0, 6), 16);
    if (digits.size() > 6) value += ValueOf(digits.substr(6), 16) << 24;
  }
  return static_cast<int32_t>(value);
}
}  // namespace qz
