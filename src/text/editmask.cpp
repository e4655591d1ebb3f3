#include "text/editmask.h"

#include <algorithm>
#include <cstring>

#include "runtime/ObjectModel/ExceptionClasses.h"
#include "runtime/ObjectModel/RuntimeExceptionFoundation.h"
#include "strings/numberformat.h"
#include "strings/replacing.h"
#include "strings/unicode.h"
#include "text/editControl.h"

namespace qz {
namespace {
bool IsDigit(char c) { return c >= '0' && c <= '9'; }
bool IsLetter(char c) { return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z'); }
bool IsControl(char c) { return (c >= 0 && c < ' ') || c == 127; }

inline std::string_view FirstCharacter(std::string_view text) {
  size_t length = 1;
  while (length < text.size() && (text[length] & 0xC0) == 0x80) ++length;
  return {text.data(), std::min(length, text.size())};
}
inline std::string_view TakeCharacter(std::string_view& text) {
  const std::string_view first = FirstCharacter(text);
  text.remove_prefix(first.size());
  return first;
}

// A mask, from the place on that the text has reached.
class Mask {
 public:
  explicit Mask(std::string_view mask) : rest_(mask) {}

  enum Verdict { kTaken, kNotHere, kMisfit, kReserved };  // kNotHere: the next place may take it
  Verdict Examine(std::string_view character);
  std::string TakeLiterals();

  bool HasCase() const { return switch_; }
  // The character in the case that the mask asks for; it is there until the next call.
  std::string_view InCase(std::string_view character);

 private:
  // Of separators that have a space, too, only the sign: "1. 2." is written by one key each.
  std::string_view Separator(char place) {
    string& found = separators_[place == ',' ? 0 : place == '.' ? 1 : place == '/' ? 2 : 3];
    if (found.empty()) GetDigitSeparators(&separators_[0], &separators_[1], &separators_[2], &separators_[3]);
    return FirstCharacter(found.Bytes());
  }

  std::string_view rest_;
  char switch_ = 0;  // '>' or '<'
  char converted_[5];
  string separators_[4];
};

std::string_view Mask::InCase(std::string_view character) {
  if (!switch_) return character;
  const uint32_t code = UTF8Decode(character);
  const size_t length = UTF8Encode(switch_ == '>' ? UnicodeCharToUpper(code) : UnicodeCharToLower(code), converted_);
  return length ? std::string_view(converted_, length) : character;
}

Mask::Verdict Mask::Examine(std::string_view character) {
  const Verdict otherwise = switch_ ? kTaken : kMisfit;
  if (rest_.empty()) return otherwise;
  const char c = character[0];
  std::string_view place = TakeCharacter(rest_);
  switch (place[0]) {
    case '#':
      return IsDigit(c) ? kTaken : kMisfit;
    case '9':
      return IsDigit(c) ? kTaken : kNotHere;
    case '?':
      return IsLetter(c) ? kTaken : kMisfit;
    case 'A':
      return IsLetter(c) || IsDigit(c) ? kTaken : otherwise;
    case 'a':
      return IsLetter(c) || IsDigit(c) ? kTaken : kNotHere;
    case '&':
    case 'C':
      return IsControl(c) ? kNotHere : kTaken;
    case '>':
    case '<':
      switch_ = place[0];
      return kNotHere;
    case '~':
      return kReserved;
    case '\\':
      if (rest_.empty()) return kMisfit;
      place = TakeCharacter(rest_);
      break;
    case '.':
    case ',':
    case ':':
    case '/':
      place = Separator(place[0]);
  }
  return character == place ? kTaken : otherwise;
}

std::string Mask::TakeLiterals() {
  std::string literals;
  while (!rest_.empty() && !strchr("#&9<>?ACa~", rest_[0])) {
    std::string_view place = TakeCharacter(rest_);
    if (place == "\\")
      place = TakeCharacter(rest_);
    else if (strchr(".,:/", place[0]))
      place = Separator(place[0]);
    literals += place;
  }
  return literals;
}

struct Fitting {
  size_t length = 0;   // of the text's beginning that fits
  std::string inCase;  // that beginning where the mask asks for a case; otherwise empty
  std::string literals;
  bool fits = false, isReserved = false;
};
Fitting Fit(std::string_view text, std::string_view itsMask) {
  Fitting fitting;
  Mask mask(itsMask);
  Mask::Verdict verdict = Mask::kTaken;
  size_t at = 0;
  while (at < text.size()) {
    const std::string_view character = FirstCharacter(text.substr(at)), shown = mask.InCase(character);
    verdict = mask.Examine(shown);
    if (verdict == Mask::kNotHere) continue;
    if (verdict != Mask::kTaken) break;
    if (mask.HasCase()) {
      if (fitting.inCase.empty()) fitting.inCase = text.substr(0, at);
      fitting.inCase += shown;
    }
    at += character.size();
  }
  fitting.length = at;
  fitting.fits = at == text.size();
  fitting.isReserved = verdict == Mask::kReserved;
  if (fitting.fits) fitting.literals = mask.TakeLiterals();
  return fitting;
}

bool RaiseReserved() {
  return RaiseExceptionClassWMessage(UnsupportedFormatExceptionClass(),
                                     "Invalid Mask.  The tilde character (~) is reserved for future use.", 0);
}

int32_t UnitsIn(std::string_view text) {  // of UTF-16
  return static_cast<int32_t>(std::count_if(text.begin(), text.end(), [](char c) { return (c & 0xC0) != 0x80; }) +
                              std::count_if(text.begin(), text.end(), [](char c) { return (c & 0xF8) == 0xF0; }));
}
size_t ByteOfUnit(std::string_view text, int32_t unit) {
  std::string_view rest = text;
  while (unit > 0 && !rest.empty()) unit -= UnitsIn(TakeCharacter(rest));
  return text.size() - rest.size();
}
}  // namespace

std::optional<MaskedText> ApplyEditMask(const string& text, const string& mask) {
  const string utf8 = text.GetUTF8String();
  const Fitting fitting = Fit(utf8.Bytes(), mask.GetUTF8String().Bytes());
  if (fitting.isReserved) return RaiseReserved(), std::nullopt;
  return MaskedText{
      fitting.inCase.empty() ? left(utf8, static_cast<int>(fitting.length)) : string(fitting.inCase, kUTF8),
      {fitting.literals, kUTF8},
      fitting.fits};
}

std::optional<Misfit> MakeMaskedEdit(EditControl& pane, const string& itsMask, int32_t limit, int32_t start,
                                     int32_t count, int32_t place, const string& added, bool isDrop) {
  const string mask = itsMask.GetUTF8String(), shown = pane.GetText(kUTF8);
  const string newText = replaceAllB(added.GetUTF8String(), "\r\n", "\r");  // as the editor will count it
  const size_t from = ByteOfUnit(shown.Bytes(), start), to = ByteOfUnit(shown.Bytes(), start + count);
  size_t at = ByteOfUnit(shown.Bytes(), place);  // and then in what is left, where the new text goes
  at = at >= to ? at - (to - from) : std::min(at, from);
  std::string before(shown.Bytes());
  before.erase(from, to - from);
  if (before.empty() && !Fit(newText.Bytes(), mask.Bytes()).length) {  // nobody types what the mask begins with
    const std::string begin = Fit({}, mask.Bytes()).literals, begun = begin + std::string(newText.Bytes());
    const bool hasRoom = limit <= 0 || UnitsIn(begun) <= limit;
    if (hasRoom && Fit(begun, mask.Bytes()).length > begin.size()) before = begin, at = begin.size();
  }
  std::string text = before;
  text.insert(at, newText.Bytes());
  const size_t end = at + newText.Length();
  const bool isAtEnd = end == text.size(), isNewMask = newText.empty() && !count, isMove = isDrop && count;

  Fitting fitting = Fit(text, mask.Bytes());
  if (fitting.isReserved) return RaiseReserved(), std::nullopt;
  std::string accepted = fitting.inCase.empty() ? text.substr(0, fitting.length) : fitting.inCase;
  std::optional<Misfit> misfit;
  if (!fitting.fits) {
    const Fitting old = Fit(before, mask.Bytes());
    if (!old.fits && fitting.length > old.length && fitting.length >= end) {
      accepted += text.substr(fitting.length);  // after a deletion it waits for what is still to be typed
    } else {
      misfit = {string(text, kUTF8), static_cast<int32_t>(CountUTF8(accepted)) + 1};
      if (!isNewMask && (!isAtEnd || isMove || fitting.length <= at)) return misfit;
    }
  }
  if (limit > 0) fitting.literals.resize(ByteOfUnit(fitting.literals, limit - UnitsIn(accepted)));
  accepted += fitting.literals;
  if (isNewMask && accepted == shown.Bytes()) return misfit;

  const int32_t length = UnitsIn(accepted), first = UnitsIn(std::string_view(text).substr(0, at));
  const int32_t last = isAtEnd ? length : std::min(first + UnitsIn(newText.Bytes()), length);
  pane.ReplaceAsEdit({accepted, kUTF8}, isDrop ? first : last, isDrop ? last - first : 0);
  return misfit;
}
}  // namespace qz
