/*
 * Turns keys into movements of the caret, deletions and insertions. HandleKey sorts them: keys
 * that move go to Move, or scroll where the text is read-only, and the others change the text
 * within one Step. Each change finds its range, asks whether it is allowed, tells the history what
 * kind of key to expect, and only then touches the text. A key that was taken brings the caret
 * into sight, except where it scrolled a read-only text.
 */
#include <algorithm>

#include "platform/toolbox/Cursors.h"
#include "platform/toolbox/Dialogs.h"
#include "platform/toolbox/Events.h"
#include "platform/toolbox/Script.h"
#include "platform/toolbox/TextEncodingConverter.h"
#include "text/UserEdit.h"

namespace qz {
namespace {
using namespace keychar;

// From Hebrew to the scripts of India and its neighbours, marks are typed one by one, and so they go.
bool HasTypedMarks(std::u16string_view letter) { return letter >= u"\u0590" && letter < u"\u1E00"; }

bool IsCharacter(char32_t character) {
  // The mask finds the halves of surrogate pairs, D800 to DFFF: DC00 gives D800 and is refused,
  // while 1D800 keeps its higher bit and passes.
  return character >= ' ' && character <= 0x10FFFF && (character & 0x1FF800) != 0xD800;
}
}  // namespace

bool UserEdit::HandleKey(char32_t character, int modifiers) {
  switch (character) {
    case kHome:
    case kEnd:
    case kPageUp:
    case kPageDown:
      // The arrows still move the caret in a read-only text, so that it can be selected and
      // copied.
      if (IsReadOnly()) return Scroll(character), true;
      [[fallthrough]];
    case kLeft:
    case kRight:
    case kUp:
    case kDown:
      Move(character, modifiers);
      FollowCaret();
      ObscureCursor();
      return true;
  }
  if (IsReadOnly()) return false;
  const Step step(*this);
  if (character == kBackspace || character == kDelete) {
    Delete(character == kDelete, modifiers);
  } else {
    // Tab and Return are below the space and have to be let through by name.
    if (!IsCharacter(character) && character != kTab && character != kReturn) return false;
    if (modifiers & (kCommandKey | kOptionKey | kControlKey)) return false;
    Type(character);
  }
  FollowCaret();
  ObscureCursor();
  return true;
}

void UserEdit::FollowCaret() {
  ShowCaretSoon();
  MakeCharPosVisible(ActiveEnd());
}

// ---- Moving ----

void UserEdit::MoveTo(uint32_t place, bool extends) { SetSelection(extends ? AnchorEnd() : place, place); }

void UserEdit::Move(char32_t key, int modifiers) {
  const bool extends = modifiers & kShiftKey, isCommand = modifiers & kCommandKey;
  const bool isHorizontal = key == kLeft || key == kRight, byWords = modifiers & (kCommandKey | kOptionKey);
  const uint32_t from = ActiveEnd();
  const int direction = key == kLeft || key == kUp ? -1 : 1;
  // Without Shift a selection shrinks to one of its ends and the key goes no further. Keys that go
  // by words or to an end of the text start from the active end instead.
  if (HasSelection() && !extends && (isHorizontal ? !byWords : (key == kUp || key == kDown) && !isCommand))
    return MoveTo(isHorizontal ? SelectionEnd(direction) : direction < 0 ? SelStart() : SelEnd(), false);
  if (isHorizontal) {
    // Left leads onwards in text that runs from right to left, so there it looks for the end of a
    // word, and Right for a start.
    const bool isOnwards = (direction < 0) == IsRightToLeft(from);
    MoveTo(!byWords ? FindAdjacentChar(from, direction) : isOnwards ? WordBehind(from) : WordBefore(from), extends);
  } else if (isCommand && key != kPageUp && key != kPageDown) {
    MoveTo(key == kHome || key == kUp ? 0 : GetTextLength(), extends);
  } else if (key == kHome) {
    MoveTo(GetLine(from).start, extends);
  } else if (key == kEnd) {
    const Line line = GetLine(from);
    // The offset behind a line is the start of the next one.
    MoveTo(GetLineBelow(line) ? CharBefore(line.end) : line.end, extends);
  } else {
    // Taken before the caret moves, and stored with the counts from after the move, so that this
    // key's own change doesn't make it invalid.
    const int32_t column = Column();
    MoveTo(VerticalPlace(key, column), extends);
    column_ = {column, TextChangeCount(), SelChangeCount()};
  }
}

// The end of the selection that is further to the left, or to the right.
uint32_t UserEdit::SelectionEnd(int direction) {
  const TextPoint start = GetCharXY(SelStart()), end = GetCharXY(SelEnd());
  // On one line the places on the screen decide. Over several lines they tell nothing, and the
  // direction at the start does.
  const bool isReversed = start.v == end.v ? start.h > end.h : IsRightToLeft(SelStart());
  return (direction < 0) != isReversed ? SelStart() : SelEnd();
}

int32_t UserEdit::Column() {  // however the text is scrolled
  // Any other change of text or selection has moved the counts on, and then the caret's own place
  // counts anew.
  if (column_.textChanges == TextChangeCount() && column_.selChanges == SelChangeCount()) return column_.x;
  return GetCharXY(ActiveEnd()).h + ScrollX();
}

uint32_t UserEdit::VerticalPlace(char32_t key, int32_t column) {
  const Line line = GetLine(ActiveEnd());
  // The middle of a line's height is surely on that line and not on a neighbour.
  auto in = [&](const Line& other) { return CharPosAtXY(column - ScrollX(), (other.top + other.bottom) / 2); };
  if (key == kUp || key == kDown) {
    const std::optional<Line> next = key == kUp ? GetLineAbove(line) : GetLineBelow(line);
    return next ? in(*next) : key == kUp ? 0 : GetTextLength();
  }
  // The text moves under the caret, which keeps its place on the screen.
  const int32_t page = std::max(Bounds().bottom - Bounds().top - (line.bottom - line.top), line.bottom - line.top);
  // A page is one line less than the field is high, but at least a line: with a height of 100 and
  // lines of 12 it is 88.
  const int32_t way = key == kPageUp ? -page : page;
  // Has to be found before the text scrolls, because line and column are still measured from the
  // old position.
  const uint32_t place = CharPosAtXY(column - ScrollX(), (line.top + line.bottom) / 2 + way);
  SetScrollPosition(std::min(ScrollY() + way, GetMaxScrollPosition(false)), false);
  return place;
}

void UserEdit::Scroll(char32_t key) {
  const int32_t page = Bounds().bottom - Bounds().top, last = GetMaxScrollPosition(false);
  SetScrollPosition(key == kHome     ? 0
                    : key == kEnd    ? last
                    : key == kPageUp ? ScrollY() - page
                                     : std::min(ScrollY() + page, last),
                    false);
}

bool UserEdit::IsInWord(uint32_t offset) const {
  // Two units are enough for one character, even a pair. At the end of the text there are none,
  // and the answer is false.
  const std::u16string units = GetUnicodeText(offset, 2);
  std::u16string_view rest = units;
  return !rest.empty() && IsWordCharacter(TakeCharacter(rest));
}

// The next start of a word before the offset, and the next end behind it, also in other paragraphs.
uint32_t UserEdit::WordBefore(uint32_t offset) {
  do {
    const uint32_t start = FindWordStart(offset);
    // Where no start lies further back, one character is stepped over, so each round gets nearer
    // to 0 and the loop ends.
    offset = start < offset ? start : CharBefore(offset);
  } while (offset > 0 && !IsInWord(offset));
  return offset;
}
uint32_t UserEdit::WordBehind(uint32_t offset) {
  do {
    // Nothing else moves the offset, so FindWordEnd has to get further each time it is called.
    offset = FindWordEnd(offset);
  } while (offset < GetTextLength() && !IsInWord(CharBefore(offset)));
  return offset;
}

// ---- Changing ----

UserEdit::Range UserEdit::RangeToDelete(bool isForward, int modifiers) {
  const uint32_t at = SelStart();
  if (HasSelection()) return {at, SelEnd()};
  // An empty range: the key is taken, but Delete finds nothing to do.
  if (modifiers & kOptionKey) return {at, at};
  if (!(modifiers & kCommandKey)) {
    if (isForward) return {at, FindCharEnd(at)};
    const uint32_t start = FindCharStart(at);
    // Of a letter with typed marks only the last mark goes; any other letter goes with all that
    // belongs to it.
    return {HasTypedMarks(GetUnicodeText(start, 1)) ? CharBefore(at) : start, at};
  }
  // A word, but not beyond its paragraph, whose mark goes alone.
  const uint32_t start = isForward ? at : WordBefore(at), end = isForward ? WordBehind(at) : at;
  const std::u16string text = GetUnicodeText(start, end - start);
  const size_t mark = isForward ? text.find_first_of(u"\r\n") : text.find_last_of(u"\r\n");
  if (mark == text.npos) return {start, end};
  const auto found = static_cast<uint32_t>(mark);
  // In "one| \rtwo" the mark is at 1, and only the space goes. Right at the caret it is at 0, and
  // max lets the mark itself go.
  if (isForward) return {start, start + std::max(found, 1u)};
  // In "one\r, |two" the mark is at 3 and 4 is before the caret, so deleting starts at 4. With the
  // caret right behind the mark it starts at 3 and takes just the mark.
  return {start + found + (start + found + 1 < end), end};
}

void UserEdit::Delete(bool isForward, int modifiers) {
  const Range range = RangeToDelete(isForward, modifiers);
  const uint32_t count = range.end - range.start;
  if (!count || !IsChangeAllowed(range.start, count, SelStart(), {}, false)) return;
  // Told before DeleteText, which records the change, and while the character can still be looked
  // at. Selections and whole words aren't announced as typing.
  if (!HasSelection() && !(modifiers & kCommandKey))
    history_.Expect({isForward ? EditHistory::Key::kDelete : EditHistory::Key::kBackspace, IsInWord(range.start)});
  DeleteText(range.start, count);
}

bool UserEdit::MayInsert(const string& text) {
  const uint32_t start = SelStart(), count = SelEnd() - start;
  // The base class is asked by name first, so that only its own refusal beeps. One by an override
  // stays silent.
  if (!AtsuEdit::IsChangeAllowed(start, count, start, text, false)) return SysBeep(), false;
  return IsChangeAllowed(start, count, start, text, false);
}

void UserEdit::Type(char32_t character) {
  // Return types the line end that the text already uses, or a CR where it has none.
  const std::u16string units = UnitsOf(character == kReturn && ParagraphMark() ? ParagraphMark() : character);
  if (!MayInsert(ConvertUnicodeToString(units, kUTF8))) return;
  history_.Expect({EditHistory::Key::kTyped, IsWordCharacter(character)});
  InsertUnicodeText(units);
}
}  // namespace qz
