// See the public header, whose functions share one tokenizer. The library reads declarations with tokenizers of its
// own, so it disturbs nobody who is in the middle of a text, and never writes into `tokenbuf`, which may be another
// variable: an application's own of that name takes its place.
#pragma once
#include <string_view>

#include "qzruntime/plugins/tokens.h"

namespace qz {
enum Keyword : int32_t {
  kSub = 258,
  kFunction = 259,
  kAs = 261,
  kInteger = 262,
  kString = 270,
  kSingle = 277,
  kDouble = 278,
  kByRef = 289,
  kBoolean = 290,
  kColor = 302,
  kByVal = 307,
  kConst = 309,  // reads as kByVal
  kExtends = 334,
  kAssigns = 335,
  kObject = 342
};

class Tokenizer {
 public:
  using Buffer = char[sizeof tokenbuf];
  explicit constexpr Tokenizer(Buffer& buffer) : buffer_(buffer) {}  // for the token's text

  void Start(const char* text);
  int32_t Next();             // a comment is the end
  int32_t NextWithComment();  // is kTokenRem
  void PutBackToken(int32_t token) { waitingToken_ = token; }
  void SkipToEnd();
  int32_t NextCharacter();
  void PutBack(int32_t character);

  const char* Text() const { return buffer_; }
  bool WasAnyTokenCut() const { return wasCut_; }  // since the start: it is longer than the buffer
  int32_t Position() const { return position_ - putBackCount_; }
  int32_t TokenStart() const { return tokenStart_; }
  int32_t TokenEnd() const { return tokenEnd_; }

 private:
  std::string_view Token() const { return {buffer_, tokenLength_}; }
  void SetToken(std::string_view text);
  void AddToToken(int c);
  template <class Belongs>
  void TakeWhile(Belongs belongs);
  bool Take(int wanted);
  int32_t Scan(int c);
  int32_t ScanWord();
  int32_t ScanNumber();
  int32_t ScanString();
  int32_t ScanDirective();
  int32_t ScanPrefixed();

  Buffer& buffer_;
  size_t tokenLength_ = 0;
  const char* line_ = "";
  int32_t position_ = 0;
  char putBack_[2] = {};
  int32_t putBackCount_ = 0;
  int32_t waitingToken_ = kTokenEnd;  // put back; kTokenEnd: none
  int32_t tokenStart_ = 0, tokenEnd_ = 0;
  bool wasCut_ = false;
};
}  // namespace qz
