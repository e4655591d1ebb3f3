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
  Verdict Examine(std::string_view character);            // at the next place
  // Goes on to the place that takes the character, which is then in the case that the mask asks for, and stays there
  // until the next call. It answers anything but kNotHere.
  Verdict Take(std::string_view& character);
  std::string TakeLiterals();

  bool HasCase() const { return switch_; }

 private:
  std::string_view InCase(std::string_view character);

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

Mask::Verdict Mask::Take(std::string_view& character) {
  for (;;) {
    const std::string_view shown = InCase(character);
    const Verdict verdict = Examine(shown);
    if (verdict == kNotHere) continue;
    character = shown;
    return verdict;
  }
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
    const std::string_view character = FirstCharacter(text.substr(at));
    std::string_view shown = character;
    verdict = mask.Take(shown);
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
int32_t CharactersIn(std::string_view text) { return static_cast<int32_t>(CountUTF8(text)); }

// What is to be added to a text, and where.
struct Insertion {
  std::string before;
  size_t at;
  std::string added;
  std::string Text() const { return std::string(before).insert(at, added); }
};

// The same as it arrives when somebody types it who leaves the mask's literals to the field.
Insertion AsTyped(Insertion edit, std::string_view itsMask) {
  const std::string begin = Fit({}, itsMask).literals;
  if (edit.before == begin && edit.added.size() > begin.size() && edit.added.starts_with(begin))
    edit.before.clear(), edit.at = 0;  // nobody has touched the field, and the text brings these

  const std::string_view head = std::string_view(edit.before).substr(0, edit.at);
  std::string_view tail = std::string_view(edit.before).substr(edit.at);
  Mask mask(itsMask);
  auto takes = [&](std::string_view character) { return mask.Take(character) == Mask::kTaken; };
  for (std::string_view rest = head; !rest.empty();)
    if (!takes(TakeCharacter(rest))) return edit;

  std::string typed, skipped;
  for (std::string_view rest = edit.added; !rest.empty();) {
    const Mask place = mask;
    const std::string_view character = FirstCharacter(rest);
    if (!takes(character)) {
      mask = place;
      const std::string literals = mask.TakeLiterals();
      // Those that somebody has deleted don't come back by themselves.
      const bool isFirst = typed.empty(), areThere = isFirst && tail.starts_with(literals),
                 areAdded = tail.empty() && (head.empty() || !isFirst);
      if (literals.empty() || !(areThere || areAdded) || !takes(character)) {
        typed += rest;
        break;
      }
      if (areThere) tail.remove_prefix(literals.size());
      (isFirst ? skipped : typed) += literals;
    }
    typed += character;
    rest.remove_prefix(character.size());
  }
  if (edit.before.empty()) edit.before = skipped;
  return {edit.before, edit.at + skipped.size(), typed};
}

// Whether somebody types what the mask has just added by itself. It could fit once more, where empty places or any
// characters may follow, and "12/25/2024" would become "12//25/2024". Only letters and digits are taken then: behind
// "+49 ", a number may begin with a 4.
bool RepeatsLiteral(const Insertion& edit, std::string_view itsMask) {
  if (edit.at != edit.before.size() || edit.added.empty()) return false;
  Mask mask(itsMask);
  bool isRepeated = false;
  for (std::string_view rest = edit.before; !rest.empty();) {
    if (!isRepeated) isRepeated = Mask(mask).TakeLiterals() == rest && rest.find(edit.added) != rest.npos;
    std::string_view character = TakeCharacter(rest);
    mask.Take(character);
  }
  std::string_view next = FirstCharacter(edit.added);
  const bool isWord = IsLetter(next[0]) || IsDigit(next[0]);
  return isRepeated && !(isWord && mask.Take(next) == Mask::kTaken);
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
  Insertion edit{std::string(shown.Bytes()).erase(from, to - from), at, std::string(newText.Bytes())};
  if (!count && RepeatsLiteral(edit, mask.Bytes())) return std::nullopt;
  if (Insertion typed = AsTyped(edit, mask.Bytes()); limit <= 0 || CharactersIn(typed.Text()) <= limit)
    edit = std::move(typed);
  at = edit.at;
  const std::string text = edit.Text();
  const size_t end = at + edit.added.size();
  const bool isAtEnd = end == text.size(), isNewMask = newText.empty() && !count;

  Fitting fitting = Fit(text, mask.Bytes());
  if (fitting.isReserved) return RaiseReserved(), std::nullopt;
  std::string accepted = fitting.inCase.empty() ? text.substr(0, fitting.length) : fitting.inCase;
  std::optional<Misfit> misfit;
  if (!fitting.fits) {
    const Fitting old = Fit(edit.before, mask.Bytes());
    if (!old.fits && fitting.length > old.length && fitting.length >= end) {
      accepted += text.substr(fitting.length);  // after a deletion it waits for what is still to be typed
    } else {
      misfit = {string(text, kUTF8), CharactersIn(accepted) + 1};
      if (!isNewMask && (!isAtEnd || count || fitting.length <= at)) return misfit;
    }
  }
  while (limit > 0 && !fitting.literals.empty() && CharactersIn(accepted + fitting.literals) > limit)
    fitting.literals.pop_back();
  accepted += fitting.literals;
  if (isNewMask && accepted == shown.Bytes()) return misfit;

  const int32_t length = UnitsIn(accepted), first = UnitsIn(std::string_view(text).substr(0, at));
  const int32_t last = isAtEnd ? length : std::min(first + UnitsIn(edit.added), length);
  pane.ReplaceAsEdit({accepted, kUTF8}, isDrop ? first : last, isDrop ? last - first : 0);
  return misfit;
}
}  // namespace qz
