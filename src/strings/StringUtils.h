// Finding texts in texts. Positions are bytes from 0, and -1 means "not there".
#pragma once
#include <cstdint>
#include <string_view>

#include "qzruntime/strings/StringUtils.h"
#include "strings/KOVAstring.h"
#include "strings/TextKind.h"

namespace qz {
// The first place at or behind `start`, which is the answer for an empty `find`. A start below 0 is the beginning.
int InStr(int start, const string& source, const string& find);   // without regard to case
int InStrB(int start, const string& source, const string& find);  // the same bytes

// Brings a text into another encoding. False, and the text stays as it is, when characters would be lost there. Among
// unlabelled bytes UTF-16 and its like are in the system's encoding, as their own bytes would be other characters.
[[nodiscard]] bool ConvertWhole(string& text, uint32_t encoding);

// Finds the places of one text in another, without regard to case. Matches are whole characters and all have the same
// length: the case of a character doesn't change its size.
class TextSearch {
 public:
  // The text is borrowed. `find` is brought into its encoding; where that lacks one of its characters, there is no
  // match. ASCII shares its bytes with the others: C strings carry that label, whatever they hold.
  TextSearch(std::string_view text, uint32_t encoding, const string& find);

  int64_t Next(size_t start);  // the first match at or behind `start`, which never goes back
  bool Begin(size_t start);    // whether there is one, which Next then knows
  size_t matchLength() const { return what_.size(); }
  uint32_t encoding() const { return encoding_; }

  // From here on, where a character begins. That spares double-byte text the walk from its beginning.
  void GoTo(size_t character);

 private:
  // A byte of `find`. In a match the byte there equals it, apart from bits that tell the case.
  struct Sample {
    size_t at;
    uint8_t caseBits, value;
  };
  Sample TakeSample(size_t begin, size_t end) const;  // the rarest byte there
  uint8_t CaseBits(size_t at) const;
  bool IsWhole(size_t at);  // a match there would begin and end with a character
  bool HasSameCapitals(size_t at) const;
  void UseCapitals(size_t start);
  int64_t NextInCapitals(size_t start);
  void WalkTo(size_t at);  // to the first character there or behind
  size_t CharacterEnd(size_t character) const;

  std::string_view text_;
  uint32_t encoding_;
  string find_;
  std::string_view what_;
  TextKind kind_;
  const CharTables& tables_;
  Sample first_{}, second_{};  // few places have both
  size_t character_ = 0;       // the last one in double-byte text that was walked to
  size_t start_ = ~size_t{0};  // that Begin was asked for, and what it found
  int64_t found_ = -1;

  // Comparing takes too long where texts repeat themselves. Then, and in double-byte text, both are put in capitals:
  // the text piece by piece, as far as it is searched.
  size_t compared_ = 0;
  bool inCapitals_ = false;
  string piece_;
  size_t pieceStart_ = 0, pieceSize_ = 32;
};

// Finds one text in another as people read them: unlabelled bytes in the encoding that EncodingToRead tells. What is
// there in UTF-8 is also found among bytes that are something else, and before anybody has to read them all.
// Unlabelled bytes that aren't UTF-8 are found as they are, too.
TextSearch SearchFor(const string& find, const string& text, size_t start = 0);
}  // namespace qz
