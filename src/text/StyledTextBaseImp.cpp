/*
 * Keeps a styled text as a list of runs, each with a style and a piece that points into a source
 * it may share with others. Setting a style attribute divides runs at the ends of the range and
 * marks what changed as unread. The getters, and the methods that count or hand out runs, call
 * JoinRuns first, which compares the marked runs with their neighbours. Find turns a range of
 * characters into runs by the list's sums. The whole text is kept in text_ once known, and has to
 * be dropped when a run is inserted or removed from outside.
 */
#include "text/StyledTextBaseImp.h"

#include <algorithm>
#include <tuple>

#include "runtime/ObjectModel/ObjectDefinition.h"
#include "runtime/ObjectModel/RuntimeExceptionFoundation.h"
#include "strings/characters.h"
#include "strings/comparison.h"
#include "text/MTStyledText.h"

namespace qz {
// ---- Pieces of text ----

string StyledTextBaseImp::Piece::Text() const {
  // A piece that covers its source hands back the source itself, so the storage stays the same.
  if (bytes == source.Length()) return source;
  return string(source.Bytes().substr(begin, bytes), source.Encoding());
}

// Gives the first `at` characters and the rest, which go on sharing the source. A run can be
// longer than its piece, so an `at` past the end is allowed and leaves an empty rest. The place is
// looked up from the start of the source: a piece with number 8 and length 5, divided at 2, asks
// for character 10 and gives lengths 2 and 3.
std::pair<StyledTextBaseImp::Piece, StyledTextBaseImp::Piece> StyledTextBaseImp::Piece::DividedAt(int32_t at) const {
  if (at >= length) return {*this, {}};
  const size_t place = CharacterStart(source.storage(), int64_t{number} + at);
  const auto size = static_cast<uint32_t>(std::clamp<size_t>(place, begin, begin + bytes) - begin);
  return {{source, begin, size, number, at}, {source, begin + size, bytes - size, number + at, length - at}};
}

// Adjoining pieces of one source only grow in place. Others are copied into a new source, which
// this piece then covers from 0, so each such call copies all that was gathered before.
void StyledTextBaseImp::Piece::Append(const Piece& next) {
  if (!next.bytes) return;
  if (!bytes) {
    *this = next;
    return;
  }
  if (source.storage() == next.source.storage() && begin + bytes == next.begin) {
    bytes += next.bytes;
    length += next.length;
    return;
  }
  const bool isConverted = source.Encoding() != next.source.Encoding();
  source = Text() + next.Text();
  begin = 0;
  number = 0;
  bytes = source.Length();
  length = isConverted ? static_cast<int32_t>(CountCharacters(source.storage())) : length + next.length;
}

// ---- Runs ----

StyledTextBaseImp::StyledTextBaseImp(const string& text, const std::vector<FieldRun>& runs) : text_(text) {
  Piece rest{text, 0, text.Length(), 0, static_cast<int32_t>(CountCharacters(text.storage()))};
  runs_.InsertAll(0, runs.size(), [&, next = runs.begin()]() mutable {
    Run run;
    // Each run takes its characters off the front of the rest; once that is used up, later runs
    // get empty pieces but keep their length.
    std::tie(run.piece, rest) = rest.DividedAt(next->length);
    run.style = next->style;
    run.length = next->length;
    run.alignment = next->alignment;
    run.paragraph = next->paragraph;
    ++next;
    return run;
  });
  // Find answers nothing for a list without runs, so one empty run is put in.
  if (runs_.empty()) runs_.Append({});
}

// For strings this overload wins over the template, so that SetRange and GetRange compare fonts by
// name too.
bool StyledTextBaseImp::IsSame(const string& font, const string& other) {
  return font.storage() == other.storage() || CompareNames(font, other) == 0;
}

bool StyledTextBaseImp::HaveSameStyle(const Style& a, const Style& b) {
  return a.bold == b.bold && a.italic == b.italic && a.underline == b.underline && a.color == b.color &&
         a.size == b.size && IsSame(a.font, b.font);
}

StyledTextBaseImp::Run StyledTextBaseImp::CopyOf(const StyleRunData& run) {
  Run copy;
  copy.style = {run.bold != 0, run.italic != 0, run.underline != 0, run.color, run.size, string(run.font)};
  copy.piece.source = string(run.text);
  copy.piece.bytes = copy.piece.source.Length();
  copy.length = copy.piece.length = static_cast<int32_t>(CountCharacters(run.text));
  return copy;
}

// The flag is counted in the list's sums, so it is changed through Update. Callers may pass the
// index after the last run, which is ignored.
void StyledTextBaseImp::MarkUnread(size_t index) {
  if (index < runs_.size()) runs_.Update(index, [](Run& run) { run.isUnread = true; });
}
// The run after the new one has another neighbour before it now, so both must be compared again.
void StyledTextBaseImp::Insert(size_t index, Run run) {
  run.isUnread = true;
  runs_.Insert(index, std::move(run));
  MarkUnread(index + 1);
}
void StyledTextBaseImp::Remove(size_t index, size_t count) {
  runs_.Remove(index, count);
  MarkUnread(index);
}

// Drops empty runs, except for a last one, and joins neighbours of one style; the first one's alignment stays.
void StyledTextBaseImp::JoinRuns() {
  size_t index = 0;
  // The sum of unread flags leads from one marked run to the next, past those already compared.
  while (runs_.total().unread) {
    if (index >= runs_.size() || !runs_[index].isUnread)
      index = runs_.Find([](const Counts& upTo) { return upTo.unread > 0; }).index;
    // An empty run goes when the one after it is looked at, which is why a last one stays. Remove
    // marks the run that moves into its place, so that it is compared with its new neighbour next.
    if (index > 0 && runs_[index - 1].length == 0) {
      Remove(--index, 1);
      continue;
    }
    size_t end = index;
    if (index > 0) {
      const Run& first = runs_[index - 1];
      Piece piece = first.piece;
      int64_t length = first.length;
      const Style style = first.style;
      const int32_t paragraph = first.paragraph;
      auto goesOn = [&](const Run& next) { return next.paragraph == paragraph && HaveSameStyle(style, next.style); };
      // Takes all that follow in this style at once, so that the list is changed once for them and
      // not once for each.
      for (; end < runs_.size() && goesOn(runs_[end]); ++end) {
        const Run& next = runs_[end];
        // If 5 characters and 3 become 9 by conversion, the run grows by 3 + (9 - 5 - 3) = 4.
        const int32_t before = piece.length;
        piece.Append(next.piece);
        // A text that was converted can have another number of characters.
        length += next.length + (piece.length - before - next.piece.length);
      }
      if (end > index) {
        runs_.Update(index - 1, [&](Run& run) {
          run.piece = std::move(piece);
          run.length = static_cast<int32_t>(length);
        });
        Remove(index, end - index);
        continue;
      }
    }
    runs_.Update(index, [](Run& run) { run.isUnread = false; });
    ++index;
  }
}

// Both ends of a run belong to it. So a range that begins between two runs begins in the later one, if it goes on, and
// one that ends there ends in the earlier one.
std::optional<StyledTextBaseImp::Span> StyledTextBaseImp::Find(int64_t start, int64_t length) const {
  if (start < 0 || length < 0 || runs_.empty()) return {};
  const size_t final = runs_.size() - 1;
  const size_t last = runs_.Find([&](const Counts& upTo) { return upTo.length >= start + length; }).index;
  const size_t next = runs_.Find([&](const Counts& upTo) { return upTo.length > start; }).index;
  // With runs of 5 and 7 characters, a range of 2 from 5 on lies in the second alone, and an empty
  // one at 5 in the first, because `last` pulls `next` back. Past the end of the text both stop at
  // the final run.
  return Span{std::min({next, last, final}), std::min(last, final)};
}

// ---- Ranges ----

template <class Value>
void StyledTextBaseImp::SetRange(int32_t start, int32_t length, Value Style::*attribute, const Value& value) {
  const int64_t end = int64_t{start} + length, textEnd = runs_.total().length;
  const auto span = Find(start, length);
  // A start right at the end passes, since the run added below then follows without a gap.
  if (!span || start > textEnd) return;
  auto [index, last] = *span;
  int64_t runStart = runs_.Before(index).length;
  for (; index <= last; ++index) {
    const int64_t runEnd = runStart + runs_[index].length;
    if (!IsSame(runs_[index].style.*attribute, value)) {
      // With a run of 12 characters and a range of 4 from 3 on, `left` keeps 3, `right` takes 12 -
      // 7 = 5, and the run itself is left with 4. An empty range makes an empty run here, which
      // JoinRuns drops unless it is the last.
      if (runStart < start) {
        Run left = runs_[index];
        const auto kept = static_cast<int32_t>(start - runStart);
        runs_.Update(index, [&](Run& run) {
          std::tie(left.piece, run.piece) = left.piece.DividedAt(kept);
          run.length -= kept;
        });
        left.length = kept;
        // The run being changed moves up by one, and the end of the range with it.
        Insert(index++, std::move(left));
        ++last;
      }
      if (end < runEnd) {
        Run right = runs_[index];
        right.length = static_cast<int32_t>(runEnd - end);
        runs_.Update(index, [&](Run& run) {
          run.length -= right.length;
          std::tie(run.piece, right.piece) = right.piece.DividedAt(run.length);
        });
        // Only the last run of the range can reach past its end, so the loop is over before it
        // would come to `right`, and `last` needn't move.
        Insert(index + 1, std::move(right));
      }
      runs_.Update(index, [&](Run& run) {
        run.style.*attribute = value;
        run.isUnread = true;
      });
      MarkUnread(index + 1);
    }
    runStart = runEnd;
  }
  if (end <= textEnd) return;
  // Stands for characters that aren't there: a range of 5 from 8 on, in 10 characters, adds 3. It
  // has no piece, so text_ stays valid, and its other attributes have their defaults.
  Run beyond;
  beyond.style.*attribute = value;
  beyond.length = static_cast<int32_t>(std::min<int64_t>(end, INT32_MAX) - textEnd);
  beyond.alignment = runs_[runs_.size() - 1].alignment;
  Insert(runs_.size(), std::move(beyond));
}

// Compares each further run of the range with the first and stops at one that differs. A start
// past the end reads the last run, though SetRange does nothing there.
template <class Value>
Value StyledTextBaseImp::GetRange(int32_t start, int32_t length, bool* mixed, Value Style::*attribute,
                                  const Value& disagreeing) {
  JoinRuns();
  if (mixed) *mixed = false;
  const auto span = Find(start, length);
  if (!span) return {};
  const Value value = runs_[span->first].style.*attribute;
  for (size_t index = span->first + 1; index <= span->last; ++index) {
    if (IsSame(runs_[index].style.*attribute, value)) continue;
    if (mixed) *mixed = true;
    return disagreeing;
  }
  return value;
}

void StyledTextBaseImp::SetBoldRange(int32_t start, int32_t length, bool value) {
  SetRange(start, length, &Style::bold, value);
}
void StyledTextBaseImp::SetItalicRange(int32_t start, int32_t length, bool value) {
  SetRange(start, length, &Style::italic, value);
}
void StyledTextBaseImp::SetUnderlineRange(int32_t start, int32_t length, bool value) {
  SetRange(start, length, &Style::underline, value);
}
void StyledTextBaseImp::SetFontRange(int32_t start, int32_t length, const string& font) {
  SetRange(start, length, &Style::font, font);
}
void StyledTextBaseImp::SetSizeRange(int32_t start, int32_t length, int32_t size) {
  SetRange(start, length, &Style::size, size);
}
void StyledTextBaseImp::SetColorRange(int32_t start, int32_t length, uint32_t color) {
  SetRange(start, length, &Style::color, color);
}

bool StyledTextBaseImp::GetBoldRange(int32_t start, int32_t length, bool* mixed) {
  return GetRange(start, length, mixed, &Style::bold, true);
}
bool StyledTextBaseImp::GetItalicRange(int32_t start, int32_t length, bool* mixed) {
  return GetRange(start, length, mixed, &Style::italic, true);
}
bool StyledTextBaseImp::GetUnderlineRange(int32_t start, int32_t length, bool* mixed) {
  return GetRange(start, length, mixed, &Style::underline, true);
}
// The empty text is also the font of a run for which none was set; `mixed` tells the two apart.
string StyledTextBaseImp::GetFontRange(int32_t start, int32_t length, bool* mixed) {
  return GetRange(start, length, mixed, &Style::font, string());
}
int32_t StyledTextBaseImp::GetSizeRange(int32_t start, int32_t length, bool* mixed) {
  return GetRange(start, length, mixed, &Style::size, -1);
}
uint32_t StyledTextBaseImp::GetColorRange(int32_t start, int32_t length, bool* mixed) {
  return GetRange(start, length, mixed, &Style::color, ~0u);
}

int32_t StyledTextBaseImp::GetAlignmentRange(int32_t start, int32_t length) {
  JoinRuns();
  const auto span = Find(start, length);
  return span ? runs_[span->first].alignment : kAlignDefault;
}
void StyledTextBaseImp::SetAlignmentRange(int32_t start, int32_t length, int32_t alignment) {
  // Joining keeps only the first run's alignment, so it has to come before the change, not after.
  // Runs aren't divided here: each one the range touches takes the alignment as a whole.
  JoinRuns();
  const auto span = Find(start, length);
  if (!span || start > runs_.total().length) return;
  for (size_t index = span->first; index <= span->last; ++index)
    runs_.Update(index, [&](Run& run) { run.alignment = alignment; });
}

// ---- Runs as objects ----

int32_t StyledTextBaseImp::StyleRunCount() {
  JoinRuns();
  return static_cast<int32_t>(runs_.size());
}

Object StyledTextBaseImp::GetStyleRun(int32_t index) {
  JoinRuns();
  if (index < 0 || static_cast<size_t>(index) >= runs_.size()) return RaiseOutOfBounds();
  Object made = NewStyleRun();
  if (!made) return made;
  const Run& run = runs_[static_cast<size_t>(index)];
  auto* data = Instance<StyleRunData>(made.get());
  data->bold = run.style.bold;
  data->italic = run.style.italic;
  data->underline = run.style.underline;
  data->color = run.style.color;
  data->size = run.style.size;
  // Detach gives the object the storage of a temporary string; the run keeps its own string.
  data->font = string(run.style.font).Detach();
  data->text = run.piece.Text().Detach();
  return made;
}

void StyledTextBaseImp::InsertStyleRun(const StyleRunData& run, int32_t index) {
  if (index < 0 || static_cast<size_t>(index) > runs_.size()) return void(RaiseOutOfBounds());
  Run copy = CopyOf(run);
  // Checked in 64 bits and before anything changes, so that a text too long leaves the runs and
  // text_ as they were.
  if (runs_.total().length + copy.length > INT32_MAX) return void(RaiseOutOfMemory());
  text_.reset();
  Insert(static_cast<size_t>(index), std::move(copy));
}
void StyledTextBaseImp::AppendStyleRun(const StyleRunData& run) {
  InsertStyleRun(run, static_cast<int32_t>(runs_.size()));
}
void StyledTextBaseImp::RemoveStyleRun(int32_t index) {
  if (index < 0 || static_cast<size_t>(index) >= runs_.size()) return void(RaiseOutOfBounds());
  text_.reset();
  // The only run can go too; Find then answers nothing, and setting a range has no effect.
  Remove(static_cast<size_t>(index), 1);
}

Object StyledTextBaseImp::MakeTextRangeForStyle(int32_t index) {
  if (index < 0 || static_cast<size_t>(index) >= runs_.size()) return RaiseOutOfBounds();
  const auto number = static_cast<size_t>(index);
  return NewTextRange(static_cast<int32_t>(runs_.Before(number).length), runs_[number].length);
}

// ---- The whole text ----

string StyledTextBaseImp::Text() {
  if (text_) return *text_;
  Piece whole;
  Piece shared;  // what follows in one source, to be added at once
  for (size_t index = 0; index < runs_.size(); ++index) {
    const Piece& next = runs_[index].piece;
    if (shared.source.storage() != next.source.storage() || shared.begin + shared.bytes != next.begin) {
      whole.Append(shared);
      shared = {};
    }
    shared.Append(next);
  }
  whole.Append(shared);
  return text_.emplace(whole.Text());
}

// One run in the default style takes the place of all. text_ gets the given string itself, so that
// Text hands back the same storage.
void StyledTextBaseImp::SetText(const string& text) {
  runs_.Clear();
  Run run;
  run.piece = {text, 0, text.Length(), 0, static_cast<int32_t>(CountCharacters(text.storage()))};
  run.length = run.piece.length;
  runs_.Append(std::move(run));
  text_ = text;
}
}  // namespace qz
