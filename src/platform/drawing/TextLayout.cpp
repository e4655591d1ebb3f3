#include "platform/toolbox/TextLayout.h"

#include <unicode/ubidi.h>
#include <unicode/ubrk.h>
#include <unicode/uchar.h>
#include <unicode/uloc.h>
#include <unicode/uscript.h>
#include <unicode/utf16.h>

#include <algorithm>
#include <cstring>
#include <optional>

#include "platform/drawing/Context.h"
#include "platform/drawing/GlyphRuns.h"
#include "platform/drawing/Port.h"
#include "platform/locale.h"
#include "platform/ownmemory.h"

namespace qz {
namespace {
int16_t Rounded(Fixed fixed) { return ToCoordinate((fixed + IntToFixed(1) / 2) >> 16); }

// Where characters, words or lines may be parted. What was found out about a text with a number is used again: a flag
// can only be told from the next one by going back to the first.
class Breaks {
 public:
  Breaks(UBreakIteratorType kind, std::u16string_view text, uint64_t number = 0) : found_(Shared(kind)) {
    static uint64_t known[UBRK_LINE + 1];
    if (number && known[kind] == number) return;
    known[kind] = number;
    UErrorCode error = U_ZERO_ERROR;
    ubrk_setText(found_, text.data(), static_cast<int32_t>(text.size()), &error);
  }
  // The next one before or behind; the offset itself when there is none.
  uint32_t Before(uint32_t offset) { return offset ? AtOrBefore(offset - 1) : 0; }
  uint32_t Behind(uint32_t offset) {
    const int32_t found = ubrk_following(found_, static_cast<int32_t>(offset));
    return found == UBRK_DONE ? offset : static_cast<uint32_t>(found);
  }
  // ICU's own functions for this go wrong in the middle of a character of two units.
  uint32_t AtOrBefore(uint32_t offset) {
    return Behind(offset) == offset ? offset : static_cast<uint32_t>(ubrk_previous(found_));
  }

 private:
  static UBreakIterator* Shared(UBreakIteratorType kind) {
    static UBreakIterator* shared[UBRK_LINE + 1];
    UErrorCode error = U_ZERO_ERROR;
    if (!shared[kind]) shared[kind] = ubrk_open(kind, UserLocaleName("LC_CTYPE").c_str(), nullptr, 0, &error);
    return shared[kind];
  }
  UBreakIterator* found_;
};

uint32_t WithoutBlanks(std::u16string_view text, TextRange line) {  // where the blanks at its end begin
  uint32_t end = line.start + line.length;
  while (end > line.start && u_isWhitespace(text[end - 1])) --end;
  return end;
}

// Where lines may be parted at or before the offset, if that is between two ordinary words; 0 where it takes the rules
// for all scripts, which are slow.
uint32_t PlainWordStart(std::u16string_view text, uint32_t offset) {
  auto isLetter = [](char16_t unit) { return unit < 0x80 && isalnum(unit); };
  auto isInWord = [&](char16_t unit) { return isLetter(unit) || unit == ',' || unit == '.'; };
  if (!isInWord(text[offset])) return 0;  // it may be parted from the letter before it
  while (offset > 0 && isInWord(text[offset - 1])) --offset;
  const bool isPlain = offset > 1 && text[offset - 1] == ' ' && isInWord(text[offset - 2]) && isLetter(text[offset]);
  return isPlain ? offset : 0;
}

// The run that the unit at the offset belongs to.
auto RunAt(const GlyphRuns& text, uint32_t offset) {
  return std::upper_bound(text.runs.begin(), text.runs.end(), offset,
                          [](uint32_t at, const GlyphRun& run) { return at < run.end; });
}

// Whether a text has characters that go from right to left or direct others. It may say so of one that hasn't.
bool MayBeMixed(std::u16string_view text) {
  constexpr uint64_t kLatin = 0xFE00'FE00'FE00'FE00;  // four units at once have none of these bits
  auto isDirected = [](char16_t unit) {
    auto isIn = [&](char16_t from, char16_t to) { return unit >= from && unit <= to; };
    if (unit < 0x0590 || isIn(0x206A, 0xD801) || isIn(0x0900, 0x200E)) return false;
    return unit < 0x0900 || unit == 0x200F || isIn(0x202A, 0x202E) || isIn(0x2066, 0x2069) || isIn(0xD802, 0xD803) ||
           isIn(0xD83A, 0xD83B) || isIn(0xFB1D, 0xFDFF) || isIn(0xFE70, 0xFEFF);
  };
  size_t at = 0;
  for (uint64_t units; at + 4 <= text.size(); at += 4) {
    memcpy(&units, &text[at], sizeof units);
    if ((units & kLatin) && std::any_of(&text[at], &text[at] + 4, isDirected)) return true;
  }
  return std::any_of(text.begin() + static_cast<ptrdiff_t>(at), text.end(), isDirected);
}

// Puts `made` in place of [first, behind); what follows moves only once.
template <class Element>
void Replace(std::vector<Element>& all, size_t first, size_t behind, std::vector<Element>& made) {
  const auto kept = static_cast<ptrdiff_t>(std::min(behind - first, made.size()));
  const auto from = all.begin() + static_cast<ptrdiff_t>(first), to = all.begin() + static_cast<ptrdiff_t>(behind);
  std::move(made.begin(), made.begin() + kept, from);
  if (from + kept != to)
    all.erase(from + kept, to);
  else
    all.insert(to, std::make_move_iterator(made.begin() + kept), std::make_move_iterator(made.end()));
}

struct CloseBidi {
  void operator()(UBiDi* text) const { ubidi_close(text); }
};

// A text that is set at once, as a label, is one piece up to the first length, and remembered; one that is edited only
// up to the second one.
constexpr uint32_t kLongestKept = 2000, kMostAlone = 512;
constexpr uint32_t kUnits = 128, kMostUnits = 256;  // of a piece. Only a character that is longer makes it longer
constexpr uint32_t kMostAtOnce = 5000;              // units. What takes the place of more is measured when it is seen
constexpr uint32_t kLongLine = 10'000;              // units. Of a longer one only the parts in question are looked at
constexpr Fixed kOverhang = IntToFixed(100);        // how far letters may lean out of their place
constexpr uint32_t kMostShaped = 1 << 17;           // units, about 5 MB, before those out of use are dropped
}  // namespace

// The directions of a text of several pieces.
struct TextLayout::Levels {
  explicit Levels(std::u16string_view text) { Read(text); }
  void Read(std::u16string_view added);
  void NoteChange(uint32_t before, uint32_t behind) {  // so many units haven't changed
    areFound = false;
    unchangedBefore = std::min(unchangedBefore, before);
    unchangedBehind = std::min(unchangedBehind, behind);
  }
  void Find(std::u16string_view text);
  size_t At(uint32_t offset) const {  // the number of the run that the unit belongs to
    return static_cast<size_t>(std::upper_bound(runs.begin(), runs.end(), offset,
                                                [](uint32_t at, const LevelRun& run) { return at < run.end; }) -
                               runs.begin());
  }
  // Whether a piece was shaped in the directions that it has now.
  bool Agree(const GlyphRuns& piece, uint32_t start) const {
    return std::all_of(piece.runs.begin(), piece.runs.end(), [&](const GlyphRun& run) {
      const LevelRun& found = runs[At(start + run.start)];
      return found.level == run.level && found.end >= start + run.end;
    });
  }

  bool mayBeMixed = false, hasEmbeddings = false;
  bool areFound = false;
  uint32_t unchangedBefore = 0, unchangedBehind = 0;  // since they were found
  uint32_t times = 0;                                 // they were found
  bool isRightToLeft = false;
  std::vector<LevelRun> runs;
};

void TextLayout::Levels::Read(std::u16string_view added) {
  const bool isMixed = MayBeMixed(added);
  mayBeMixed |= isMixed;
  hasEmbeddings |= isMixed && std::any_of(added.begin(), added.end(), [](char16_t unit) {
                     return (unit >= 0x202A && unit <= 0x202E) || (unit >= 0x2066 && unit <= 0x2069);
                   });
}

// After a change only around it: no direction passes between two letters that stand side by side, unless the text has
// characters that embed. Only brackets reach further: beside what is found again, as much is read for their partners,
// and one that is even further away can be missed.
void TextLayout::Levels::Find(std::u16string_view text) {
  constexpr uint32_t kBeside = 20'000;
  const auto size = static_cast<uint32_t>(text.size());
  const uint32_t oldSize = runs.empty() ? 0 : runs.back().end;
  uint32_t from = unchangedBefore, to = size - unchangedBehind;
  areFound = true;
  unchangedBefore = unchangedBehind = UINT32_MAX;
  ++times;
  const bool wasRightToLeft = std::exchange(isRightToLeft, false);
  if (!mayBeMixed && !GetSysDirection()) return runs.assign({{size, 0}});
  const UBiDiDirection first = ubidi_getBaseDirection(text.data(), static_cast<int32_t>(size));
  isRightToLeft = first == UBIDI_NEUTRAL ? GetSysDirection() : first == UBIDI_RTL;

  auto isLetter = [&](uint32_t at) {
    const UCharDirection kind = u_charDirection(text[at]);
    return !U16_IS_SURROGATE(text[at]) &&
           (kind == U_LEFT_TO_RIGHT || kind == U_RIGHT_TO_LEFT || kind == U_RIGHT_TO_LEFT_ARABIC);
  };
  const bool isAll = hasEmbeddings || isRightToLeft != wasRightToLeft;
  from = isAll ? 0 : from - std::min(from, kBeside);
  to = isAll ? size : to + std::min(size - to, kBeside);
  auto cutBefore = [&](uint32_t at) {
    while (at > 0 && !(isLetter(at - 1) && isLetter(at))) --at;
    return at;
  };
  auto cutBehind = [&](uint32_t at) {
    while (at < size && !(isLetter(at - 1) && isLetter(at))) ++at;
    return at;
  };
  from = cutBefore(from), to = cutBehind(to);
  const uint32_t readFrom = cutBefore(from - std::min(from, kBeside));
  const uint32_t readTo = cutBehind(to + std::min(size - to, kBeside));

  const std::unique_ptr<UBiDi, CloseBidi> bidi(ubidi_open());
  UErrorCode error = U_ZERO_ERROR;
  ubidi_setPara(bidi.get(), text.data() + readFrom, static_cast<int32_t>(readTo - readFrom), isRightToLeft, nullptr,
                &error);
  const UBiDiLevel* levels = ubidi_getLevels(bidi.get(), &error);
  if (U_FAILURE(error)) return runs.assign({{size, 0}});
  std::vector<LevelRun> found;
  if (from > 0) found.push_back({from, runs[At(from - 1)].level});
  for (uint32_t at = from; at < to; ++at) {
    // A mark that nobody sees goes with what stands before it: a text can consist of nothing else.
    const UBiDiLevel level = !found.empty() && IsDirectionMark(text[at]) ? found.back().level : levels[at - readFrom];
    if (found.empty() || found.back().level != level) found.push_back({at, level});
    found.back().end = at + 1;
  }
  // Runs know only their ends: the one in which this part begins is cut, the one in which it ends goes on.
  const size_t firstRun = from > 0 ? At(from - 1) : 0, behind = to < size ? At(to + oldSize - size) : runs.size();
  if (behind < runs.size() && found.back().level == runs[behind].level) found.pop_back();
  for (size_t i = behind; i < runs.size(); ++i) runs[i].end += size - oldSize;
  Replace(runs, firstRun, behind, found);
}

// A line as one sees it: its parts in one direction each, in the order of the text. Of a very long line only those
// around what somebody asks about.
class TextLayout::VisualLine {
 public:
  struct Part {
    uint32_t start, end;
    uint8_t level;  // odd: from right to left
    int order = 0;  // from the left
    Fixed left = 0;
  };

  VisualLine(TextLayout& text, TextRange range, TextRange asked)
      : text_(text),
        line_(range),
        start_(range.start),
        end_(range.start + range.length),
        isRightToLeft_(text.IsRightToLeft()),
        blanks_(WithoutBlanks(text.text_, range)) {
    if (range.length > kLongLine) Narrow(asked);
    if (text.isOnePiece_) {
      for (const GlyphRun& run : text.Shaped(0).runs) Add(run.start, run.end, run.level);
    } else {
      const std::vector<LevelRun>& levels = text.levels_->runs;
      uint32_t from = start_;
      for (size_t i = text.levels_->At(start_); i < levels.size() && from < end_; from = levels[i++].end)
        Add(from, levels[i].end, levels[i].level);
    }
    const Fixed before = text.Width(range.start, start_);
    Fixed left = isRightToLeft_ ? -before - text.Width(start_, end_) : before;
    if (parts_.size() == 1) parts_[0].left = left;
    if (parts_.size() < 2) return;
    std::vector<UBiDiLevel> levels(parts_.size());
    fromTheLeft_.resize(parts_.size());
    for (size_t i = 0; i < parts_.size(); ++i) levels[i] = parts_[i].level;
    ubidi_reorderVisual(levels.data(), static_cast<int32_t>(levels.size()), fromTheLeft_.data());
    int order = 0;
    for (int32_t next : fromTheLeft_) {
      Part& part = parts_[static_cast<size_t>(next)];
      part.order = order++;
      part.left = left;
      left += text.Width(part.start, part.end);
    }
  }

  uint32_t Start() const { return start_; }
  uint32_t End() const { return end_; }
  const std::vector<Part>& Parts() const { return parts_; }
  const Part* FromTheLeft(int order) const {  // null outside the line
    if (order < 0 || order >= static_cast<int>(parts_.size())) return nullptr;
    return &parts_[fromTheLeft_.empty() ? 0 : static_cast<size_t>(fromTheLeft_[static_cast<size_t>(order)])];
  }
  bool IsPlain() const { return parts_.empty() || (parts_.size() == 1 && parts_[0].level == isRightToLeft_); }

  // Where the line begins: at its left end, or where the paragraph goes from right to left, at its right one. From
  // there all places count. The blanks between this line and the next one take no room.
  Fixed Origin() const {
    if (text_.flush_ == (isRightToLeft_ ? TextFlush::kRight : TextFlush::kLeft))
      return isRightToLeft_ ? text_.lineWidth_ : 0;
    const uint32_t end = line_.start + line_.length;
    const Fixed width = Width() - (end == text_.Size() ? 0 : text_.Width(blanks_, end));
    const Fixed free = text_.flush_ == TextFlush::kLeft ? 0 : text_.lineWidth_ - width;
    const Fixed left = text_.flush_ == TextFlush::kCenter ? free / 2 & ~Fixed{0xFFFF} : free;
    return isRightToLeft_ ? left + width : left;
  }

  Fixed PlaceIn(const Part& part, uint32_t offset) const {
    return part.left + (part.level & 1 ? text_.Width(offset, part.end) : text_.Width(part.start, offset));
  }

  // A caret. Where the direction changes, an offset has two places. The first one is beside the text that goes the
  // paragraph's way, so that each place belongs to one offset.
  struct Caret {
    Fixed x;
    int order;       // of the part that it stands in
    int64_t number;  // within that; both decide between carets at the same place
    auto operator<=>(const Caret&) const = default;
  };
  Caret Place(uint32_t offset, bool isSecond = false) const {
    const Part* before = offset > start_ ? PartOf(offset - 1) : nullptr;
    const Part* behind = offset < end_ ? PartOf(offset) : nullptr;
    const uint8_t level = isRightToLeft_;
    const bool isAtBehind = ((behind ? behind->level : level) <= (before ? before->level : level)) != isSecond;
    if (const Part* part = isAtBehind ? behind : before)
      return {PlaceIn(*part, offset), part->order, part->level & 1 ? -int64_t{offset} : int64_t{offset}};
    const Fixed x = !isAtBehind ? 0 : isRightToLeft_ ? -Width() : Width();  // the line's start or end
    return {x, isAtBehind == isRightToLeft_ ? -1 : static_cast<int>(parts_.size()), 0};
  }

  const Part* PartAt(Fixed place) const {  // the nearest; null when nothing is on the line
    const Part* found = FromTheLeft(0);
    if (parts_.size() < 2) return found;
    bool isFirst = true;
    for (int order = 0; const Part* part = FromTheLeft(order); ++order) {
      if (text_.Width(part->start, part->end) == 0) continue;  // a line's end
      if (isFirst || part->left <= place) found = part;
      isFirst = false;
    }
    return found;
  }

 private:
  // To whole pieces, or to where the direction changes: all before a letter in the paragraph's own direction stands on
  // one side of it, and all behind on the other.
  void Narrow(TextRange asked) {
    const std::vector<LevelRun>& runs = text_.levels_->runs;
    auto isOwn = [&](size_t run) { return runs[run].level == isRightToLeft_; };
    auto startOf = [&](size_t run) { return run ? runs[run - 1].end : 0; };
    const uint32_t first = std::max(asked.start, start_ + 1) - 1, last = std::min(asked.start + asked.length, end_ - 1);
    size_t run = text_.levels_->At(first);
    while (run > 0 && !isOwn(run)) --run;
    if (isOwn(run))
      start_ = std::max(start_, std::clamp(text_.StartOf(text_.PieceAt(first)), startOf(run), runs[run].end));
    for (run = text_.levels_->At(last); run < runs.size() && !isOwn(run);) ++run;
    if (run < runs.size())
      end_ = std::min(end_, std::clamp(text_.EndOf(text_.PieceAt(last)), startOf(run), runs[run].end));
    text_.Width(start_, end_);  // makes it exact
  }

  void Add(uint32_t from, uint32_t to, uint8_t level) {
    from = std::max(from, start_), to = std::min(to, end_);
    if (from >= to) return;
    const uint32_t middle = std::clamp(blanks_, from, to);  // blanks at the end follow the paragraph's direction
    AddPart(from, middle, level);
    AddPart(middle, to, isRightToLeft_);
  }
  void AddPart(uint32_t from, uint32_t to, uint8_t level) {
    if (from == to) return;
    if (!parts_.empty() && parts_.back().level == level)
      parts_.back().end = to;
    else
      parts_.push_back({from, to, level});
  }

  Fixed Width() const { return text_.Width(line_.start, line_.start + line_.length); }
  const Part* PartOf(uint32_t offset) const {
    return &*std::upper_bound(parts_.begin(), parts_.end(), offset,
                              [](uint32_t at, const Part& part) { return at < part.end; });
  }

  TextLayout& text_;
  TextRange line_;
  uint32_t start_, end_;  // of what is known of it
  bool isRightToLeft_;
  uint32_t blanks_;
  std::vector<Part> parts_;
  std::vector<int32_t> fromTheLeft_;  // their numbers; empty when there is only one
};

TextLayout::TextLayout() : runs_(1) {}
TextLayout::~TextLayout() = default;

// ---- Text and styles ----

void TextLayout::SetText(std::u16string_view text) {
  const uint32_t before = Size();
  text_ = text;
  TrimRuns();
  levels_ = nullptr;
  isOnePiece_ = Size() <= kLongestKept;
  Replaced(0, before, Size());
}

void TextLayout::InsertText(uint32_t offset, std::u16string_view text) {
  const auto length = static_cast<uint32_t>(text.size());
  offset = std::min(offset, Size());
  constexpr uint32_t kLong = 10'000;
  if (length > kLong && Size() + length > text_.capacity()) {
    text_.reserve((text_.size() + length) / 16 * 17);  // what is typed into it later shall not move it
    UseLargePages(text_.data(), text_.capacity() * sizeof(char16_t));
  }
  text_.insert(offset, text);
  for (Run& run : runs_) {
    const uint32_t end = run.range.start + run.range.length;
    if (run.range.start >= offset && run.range.start > 0)
      run.range.start += length;
    else if (end >= offset)
      run.range.length += length;
  }
  isOnePiece_ = Size() <= kMostAlone;
  Replaced(offset, 0, length, ContinuesDirection({offset, length}));
}

void TextLayout::DeleteText(TextRange range) {
  range = Within(range);
  const bool continues = ContinuesDirection(range);
  text_.erase(range.start, range.length);
  auto moved = [&](uint32_t offset) {
    return offset <= range.start ? offset : std::max(offset, range.start + range.length) - range.length;
  };
  for (Run& run : runs_) {
    const uint32_t end = moved(run.range.start + run.range.length);
    run.range.start = moved(run.range.start);
    run.range.length = end - run.range.start;
  }
  TrimRuns();
  isOnePiece_ = Size() <= kMostAlone;
  Replaced(range.start, range.length, 0, continues);
}

void TextLayout::TrimRuns() {
  const uint32_t end = Size();
  const TextStyle first = runs_[0].style;
  std::erase_if(runs_, [&](const Run& run) { return run.range.start >= end || run.range.length == 0; });
  if (runs_.empty()) runs_.push_back({{}, first});
  runs_.back().range.length = end - runs_.back().range.start;
}

const TextLayout::Run& TextLayout::GetRunStyle(uint32_t offset) const { return StyleAt(runs_, offset); }

size_t TextLayout::RunFrom(uint32_t offset) {
  if (offset >= text_.size()) return runs_.size();
  const auto number = static_cast<size_t>(&GetRunStyle(offset) - runs_.data());
  Run& run = runs_[number];
  if (run.range.start == offset) return number;
  Run rest = run;
  run.range.length = offset - run.range.start;
  rest.range = {offset, rest.range.length - run.range.length};
  runs_.insert(runs_.begin() + static_cast<ptrdiff_t>(number) + 1, rest);
  return number + 1;
}

void TextLayout::SetRunStyle(TextRange range, const TextStyle& style) {
  if (runs_.size() == 1 && range.start == 0 && range.length >= Size()) {  // all; also of an empty text
    if (!HaveSameShapes(std::exchange(runs_[0].style, style), style)) {
      shaped_ = nullptr;
      pieces_.clear();
      cut_ = 0;
    }
    return;
  }
  range = Within(range);
  if (range.length == 0) return;
  const uint32_t end = range.start + range.length;
  const size_t first = RunFrom(range.start), behind = RunFrom(end);
  uint32_t from = end, to = range.start;  // what takes another shape
  for (size_t i = first; i < behind; ++i)
    if (!HaveSameShapes(runs_[i].style, style)) {
      from = std::min(from, runs_[i].range.start);
      to = runs_[i].range.start + runs_[i].range.length;
    }
  runs_[first] = {range, style};
  runs_.erase(runs_.begin() + static_cast<ptrdiff_t>(first) + 1, runs_.begin() + static_cast<ptrdiff_t>(behind));
  if (from < to) shaped_ = nullptr;
  if (from < to && from < cut_)
    for (size_t i = PieceAt(from); i < pieces_.size() && pieces_[i].start < to; ++i)
      pieces_[i] = {pieces_[i].start, !pieces_[i].isMeasured || to - from > kMostAtOnce};
}

TextRange TextLayout::Within(TextRange range) const {
  const uint32_t size = Size();
  range.start = std::min(range.start, size);
  return {range.start, std::min(range.length, size - range.start)};
}

// ---- Pieces ----

// Letters, digits or blanks that follow others of the kind take their direction, and all other text keeps its own.
bool TextLayout::ContinuesDirection(TextRange part) const {
  if (!levels_ || !levels_->areFound || part.start == 0) return false;
  const UCharDirection kind = u_charDirection(text_[part.start - 1]);
  const bool isSimple = kind == U_LEFT_TO_RIGHT || kind == U_RIGHT_TO_LEFT || kind == U_RIGHT_TO_LEFT_ARABIC ||
                        kind == U_EUROPEAN_NUMBER || kind == U_WHITE_SPACE_NEUTRAL;
  const auto units = std::u16string_view(text_).substr(part.start - 1, part.length + 1);
  return isSimple && std::all_of(units.begin(), units.end(), [&](char16_t unit) {
           return !U16_IS_SURROGATE(unit) && u_charDirection(unit) == kind;
         });
}

void TextLayout::Replaced(uint32_t start, uint32_t removed, uint32_t added, bool continues) {
  static uint64_t last;
  number_ = ++last;
  shaped_ = nullptr;
  if (isOnePiece_) {
    pieces_.clear();
    cut_ = 0;
    levels_ = nullptr;
    return;
  }
  if (continues) {
    std::vector<LevelRun>& levels = levels_->runs;
    for (size_t i = levels_->At(start - 1); i < levels.size(); ++i) levels[i].end += added - removed;
  } else if (levels_) {
    levels_->Read(std::u16string_view(text_).substr(start, added));
    levels_->NoteChange(start, Size() - start - added);
  }
  if (start > cut_ || pieces_.empty()) return;
  // Both neighbours of the change count: where they are parted may no longer be a good place.
  auto numberOf = [&](uint32_t unit) {  // before the change
    const auto behind = std::upper_bound(pieces_.begin() + 1, pieces_.end(), unit,
                                         [](uint32_t at, const Piece& piece) { return at < piece.start; });
    return static_cast<size_t>(behind - pieces_.begin()) - 1;
  };
  const size_t first = numberOf(start ? start - 1 : 0);
  if (start + removed >= cut_) {
    cut_ = pieces_[first].start;
    pieces_.resize(first);
    return;
  }
  const size_t behind = numberOf(start + removed) + 1;
  const uint32_t end = (behind == pieces_.size() ? cut_ : pieces_[behind].start) - removed + added;
  std::vector<Piece> made;
  const bool mayBeGuessed = !pieces_[first].isMeasured || added > kMostAtOnce;
  for (uint32_t at = pieces_[first].start; at < end; at = PieceEnd(at, end)) made.push_back({at, mayBeGuessed});
  for (size_t i = behind; i < pieces_.size(); ++i) pieces_[i].start += added - removed;
  cut_ += added - removed;
  Replace(pieces_, first, behind, made);
}

uint32_t TextLayout::PieceEnd(uint32_t start, uint32_t limit) const {
  if (limit - start <= kMostUnits) return limit;
  // Between two words of one script nothing joins. Only capital letters may stand closer to a blank. Where there is no
  // such place, another blank is still better than the midst of a word, whose letters may join.
  auto scriptOf = [&](uint32_t at) {
    UErrorCode error = U_ZERO_ERROR;
    return uscript_getScript(text_[at], &error);
  };
  uint32_t blank = 0, blankBeforeSign = 0;
  for (uint32_t at = start + kUnits; at < start + kMostUnits; ++at) {
    if (text_[at - 1] != ' ' || U_GET_GC_MASK(text_[at]) & (U_GC_M_MASK | U_GC_CF_MASK)) continue;
    const bool isLetter = u_isalpha(text_[at]);
    if (isLetter && !u_isupper(text_[at]) && u_isalpha(text_[at - 2]) && scriptOf(at) == scriptOf(at - 2)) return at;
    (isLetter ? blank : blankBeforeSign) = at;
  }
  if (blank || blankBeforeSign) return blank ? blank : blankBeforeSign;
  return std::min(Breaks(UBRK_CHARACTER, text_, number_).Behind(start + kUnits), limit);
}

size_t TextLayout::PieceAt(uint32_t offset) {
  if (isOnePiece_) return 0;
  const uint32_t size = Size();
  constexpr uint32_t kFar = 100'000;
  if (offset > cut_ && offset - cut_ > kFar && pieces_.capacity() < size / kUnits) {
    pieces_.reserve(size / kUnits / 16 * 17);
    UseLargePages(pieces_.data(), pieces_.capacity() * sizeof(Piece));
  }
  while (pieces_.empty() || (cut_ <= offset && cut_ < size)) {
    pieces_.push_back({cut_});
    cut_ = PieceEnd(cut_, size);
  }
  return static_cast<size_t>(std::upper_bound(pieces_.begin() + 1, pieces_.end(), offset,
                                              [](uint32_t at, const Piece& piece) { return at < piece.start; }) -
                             pieces_.begin()) -
         1;
}

uint32_t TextLayout::EndOf(size_t piece) const {
  if (isOnePiece_) return Size();
  return piece + 1 < pieces_.size() ? pieces_[piece + 1].start : cut_;
}

void TextLayout::FindLevels() {
  if (!levels_) levels_ = std::make_unique<Levels>(text_);
  if (!levels_->areFound) levels_->Find(text_);
}

const GlyphRuns& TextLayout::Shaped(size_t number) {
  if (isOnePiece_) {
    if (!shaped_) shaped_ = ShapeText(text_, runs_);
    return *shaped_;
  }
  FindLevels();
  Piece& piece = pieces_[number];
  if (piece.shaped && piece.levels != levels_->times && !levels_->Agree(*piece.shaped, piece.start))
    piece.shaped = nullptr;
  piece.levels = levels_->times;
  piece.isInUse = true;
  if (!piece.shaped) Shape(number);
  return *piece.shaped;
}

void TextLayout::Shape(size_t number) {
  Piece& piece = pieces_[number];
  const uint32_t start = piece.start, end = EndOf(number);
  if (shapedUnits_ += end - start; shapedUnits_ > kMostShaped) DropUnused();
  static auto& styles = *new std::vector<Run>;
  styles.clear();
  for (const Run* run = &GetRunStyle(start); run != runs_.data() + runs_.size() && run->range.start < end; ++run) {
    const uint32_t from = std::max(run->range.start, start);
    const uint32_t to = std::min(run->range.start + run->range.length, end);
    styles.push_back({{from - start, to - from}, run->style});
  }
  static auto& levels = *new std::vector<LevelRun>;
  levels.clear();
  for (size_t i = levels_->At(start); levels.empty() || levels.back().end < end - start; ++i)
    levels.push_back({std::min(levels_->runs[i].end, end) - start, levels_->runs[i].level});
  piece.shaped =
      ShapePart(std::u16string_view(text_).substr(start, end - start), styles, levels, levels_->isRightToLeft);
  piece.bounds = {0, piece.shaped->edges.back(), piece.shaped->heights.ascent, piece.shaped->heights.descent};
  piece.isMeasured = true;
  piece.isInvisible = piece.bounds.after == 0 &&
                      std::ranges::all_of(piece.shaped->runs, [](const GlyphRun& run) { return run.glyphs.empty(); });
}

void TextLayout::DropUnused() {
  shapedUnits_ = 0;
  for (Piece& piece : pieces_)
    if (!std::exchange(piece.isInUse, false)) piece.shaped = nullptr;
}

void TextLayout::ReleaseShapes() {
  shaped_ = nullptr;
  for (int i = 0; i < 2; ++i) DropUnused();
}

TextBounds TextLayout::BoundsOf(size_t piece) {
  if (!isOnePiece_ && pieces_[piece].isMeasured) return pieces_[piece].bounds;
  const GlyphRuns& text = Shaped(piece);
  return {0, text.edges.back(), text.heights.ascent, text.heights.descent};
}

Fixed TextLayout::GuessWidth(size_t piece) {
  constexpr uint32_t kLong = 50'000;  // a shorter text is measured at once
  if (Size() <= kLong || pieces_[piece].isMeasured || !pieces_[piece].mayBeGuessed) return BoundsOf(piece).after;
  const uint32_t start = StartOf(piece);
  // Whole points, as letters have: so what is seen doesn't move by parts of one when the guess comes true.
  return (EndOf(piece) - start) * (GetRunStyle(start).style.size / 2) & ~Fixed{0xFFFF};
}

bool TextLayout::IsMeasured(TextRange range) {
  range = Within(range);
  if (isOnePiece_) return true;
  const size_t last = PieceAt(range.start + range.length);
  for (size_t piece = PieceAt(range.start); piece <= last; ++piece)
    if (!pieces_[piece].isMeasured) return false;
  return true;
}

Fixed TextLayout::Width(uint32_t start, uint32_t end) {
  const bool isLong = end - start > kLongLine;
  Fixed width = 0;
  for (size_t piece = PieceAt(start); start < end; ++piece) {
    if (piece == pieces_.size()) piece = PieceAt(start);  // of one that isn't cut so far
    const uint32_t first = StartOf(piece), to = std::min(EndOf(piece), end);
    if (start == first && to == EndOf(piece)) {
      width += isLong ? GuessWidth(piece) : BoundsOf(piece).after;
    } else {
      const std::vector<Fixed>& edges = Shaped(piece).edges;
      width += edges[to - first] - edges[start - first];
    }
    start = to;
  }
  return width;
}

uint32_t TextLayout::Reach(uint32_t start, uint32_t last, Fixed width, bool isLongLine) {
  for (size_t piece = PieceAt(start);; ++piece) {
    if (piece == pieces_.size()) piece = PieceAt(start);  // of one that isn't cut so far
    const uint32_t first = StartOf(piece), to = std::min(EndOf(piece), last);
    Fixed all = 0;
    if (start > first || to < EndOf(piece) || (all = isLongLine ? GuessWidth(piece) : BoundsOf(piece).after) > width) {
      const std::vector<Fixed>& edges = Shaped(piece).edges;
      const auto behind = std::upper_bound(edges.begin() + (start - first) + 1, edges.begin() + (to - first) + 1,
                                           edges[start - first] + width);
      const uint32_t reached = first + static_cast<uint32_t>(behind - edges.begin()) - 1;
      if (reached < to) return reached;
      all = edges[to - first] - edges[start - first];
    }
    if (to == last) return last;
    width -= all;
    start = to;
  }
}

TextRange TextLayout::Near(TextRange line, Span seen) {
  if (line.length <= kLongLine) return line;
  const uint32_t end = line.start + line.length;
  const Fixed origin = VisualLine(*this, line, {line.start, 0}).Origin();
  const Fixed before = IsRightToLeft() ? origin - seen.right : seen.left - origin;
  const uint32_t from = Reach(line.start, end, before - kOverhang, true);
  return {from, Reach(from, end, seen.right - seen.left + 2 * kOverhang) - from};
}

// ---- Measures ----

TextBounds TextLayout::GetTypographicBounds(TextRange range) {
  range = Within(range);
  const uint32_t end = range.start + range.length;
  TextBounds bounds{};
  auto include = [&](Fixed ascent, Fixed descent) {
    bounds.ascent = std::max(bounds.ascent, ascent);
    bounds.descent = std::max(bounds.descent, descent);
  };
  uint32_t offset = range.start;
  do {
    const size_t piece = PieceAt(offset);
    const uint32_t start = StartOf(piece), to = std::min(EndOf(piece), end);
    if (offset == start && to == EndOf(piece)) {
      const TextBounds whole = BoundsOf(piece);
      include(whole.ascent, whole.descent);
      bounds.after += whole.after;
    } else {
      const GlyphRuns& text = Shaped(piece);
      bounds.after += text.edges[to - start] - text.edges[offset - start];
      for (auto run = RunAt(text, offset - start); run != text.runs.end() && start + run->start < to; ++run)
        include(run->heights.ascent, run->heights.descent);
      for (uint32_t at = offset;;) {
        const Run& run = GetRunStyle(at);
        const FontHeights heights = HeightsOf(run.style.font, run.style.face, run.style.size);
        include(heights.ascent, heights.descent);
        if ((at = run.range.start + run.range.length) >= to) break;
      }
    }
    offset = to;
  } while (offset < end);
  return bounds;
}

TextBounds TextLayout::GetKnownHeights() const {
  TextBounds bounds{};
  if (shaped_) bounds = {0, 0, shaped_->heights.ascent, shaped_->heights.descent};
  for (const Piece& piece : pieces_) {
    bounds.ascent = std::max(bounds.ascent, piece.bounds.ascent);
    bounds.descent = std::max(bounds.descent, piece.bounds.descent);
  }
  return bounds;
}

bool TextLayout::IsRightToLeft() {
  if (isOnePiece_) return Shaped(0).isRightToLeft;
  FindLevels();
  return levels_->isRightToLeft;
}

TextLayout::Direction TextLayout::GetDirection(uint32_t offset) {
  if (offset >= Size()) return {Size(), IsRightToLeft()};
  if (isOnePiece_) {
    const GlyphRun& run = *RunAt(Shaped(0), offset);
    return {run.end, run.level};
  }
  FindLevels();
  const LevelRun& run = levels_->runs[levels_->At(offset)];
  return {run.end, run.level};
}

uint32_t TextLayout::BreakLine(uint32_t start, Fixed width) {
  const uint32_t size = Size();
  if (start >= size) return size;
  const uint32_t fitting = Reach(start, size, width) - start;
  // From here on offsets count from the line's start. The search for breaks may go back to the start of its text.
  const std::u16string_view text = std::u16string_view(text_).substr(start);
  constexpr uint32_t kContext = 100;  // what follows a break may forbid it, but not from far
  uint32_t end = fitting;
  while (end < text.size() && u_isWhitespace(text[end])) ++end;
  if (end < text.size()) {
    const uint32_t word = PlainWordStart(text, end);
    end = word ? word : Breaks(UBRK_LINE, text.substr(0, end + kContext)).AtOrBefore(end);
  }
  // Marks of direction fit everywhere. A line has more than these: it would look empty.
  uint32_t marks = 0;
  while (marks < text.size() && IsDirectionMark(text[marks])) ++marks;
  if (end <= marks && end < text.size()) {
    Breaks clusters(UBRK_CHARACTER, text);
    end = clusters.AtOrBefore(fitting);
    if (end <= marks) end = clusters.Behind(marks);
  }
  // A line ends at such a character in any case.
  for (uint32_t at = 0; at < end; ++at) {
    const char16_t unit = text[at];
    if ((unit < '\n' || unit > '\r') && unit != 0x85 && unit != 0x2028 && unit != 0x2029) continue;
    end = at + (text.substr(at, 2) == u"\r\n" ? 2 : 1);
    break;
  }
  return start + end;
}

// ---- Places on a line ----

void TextLayout::SetLineFlush(TextFlush flush, Fixed lineWidth) {
  flush_ = flush;
  lineWidth_ = lineWidth;
}

TextCaret TextLayout::OffsetToPosition(TextRange range, uint32_t offset, Fixed* secondX) {
  range = Within(range);
  const uint32_t at = std::clamp(offset, range.start, range.start + range.length);
  const VisualLine line(*this, range, {at, 0});
  const Fixed origin = line.Origin();
  const Fixed x = origin + line.Place(at).x;
  if (secondX) *secondX = origin + line.Place(at, true).x;
  const TextStyle& style = GetRunStyle(offset ? offset - 1 : 0).style;
  const FontHeights heights = HeightsOf(style.font, style.face, style.size);
  return {x, -heights.ascent, x, heights.descent};
}

uint32_t TextLayout::PositionToOffset(TextRange range, Fixed x, bool* leading) {
  range = Within(range);
  const VisualLine line(*this, range, Near(range, {x, x}));
  x -= line.Origin();
  const VisualLine::Part* part = line.PartAt(x);
  if (leading) *leading = true;
  if (!part) return range.start;
  const Fixed place = part->level & 1 ? part->left + Width(part->start, part->end) - x : x - part->left;
  Breaks clusters(UBRK_CHARACTER, text_, number_);
  const uint32_t first =
      std::max(clusters.AtOrBefore(Reach(part->start, part->end - 1, place, range.length > kLongLine)), part->start);
  const uint32_t next = std::min(clusters.Behind(first), part->end);
  const bool isFirstHalf = place * 2 < 2 * Width(part->start, first) + Width(first, next);
  if (leading) *leading = isFirstHalf;
  const uint32_t offset = isFirstHalf ? first : next;
  if (line.IsPlain()) return offset;
  // Where the direction changes, the caret that is drawn here may belong to the neighbour's offset.
  const Fixed seen = line.PlaceIn(*part, offset);
  if (line.Place(offset).x != seen)
    for (const VisualLine::Part& other : line.Parts())
      for (uint32_t end : {other.start, other.end})
        if (line.Place(end).x == seen) return end;
  return offset;
}

std::vector<TextLayout::Span> TextLayout::GetHighlightSpans(TextRange range, TextRange selected, Span seen) {
  range = Within(range);
  const VisualLine line(*this, range, Near(range, seen));
  const Fixed origin = line.Origin();
  std::vector<Span> spans;
  for (const VisualLine::Part& part : line.Parts()) {
    const uint32_t from = std::max(part.start, selected.start);
    const uint32_t to = std::min(part.end, selected.start + std::min(selected.length, Size()));
    if (from >= to) continue;
    const auto [left, right] = std::minmax({line.PlaceIn(part, from), line.PlaceIn(part, to)});
    spans.push_back({origin + left, origin + right});
  }
  return spans;
}

Region TextLayout::GetTextHighlight(TextRange range, TextRange selected, Fixed x, Fixed y) {
  // As high as the highest line, so that no gap shows between two of them.
  const TextBounds bounds = GetTypographicBounds({0, Size()});
  Region region;
  for (const auto [left, right] : GetHighlightSpans(range, selected))
    region = UnionRgn(region, Region({Rounded(y - bounds.ascent), Rounded(x + left), Rounded(y + bounds.descent),
                                      Rounded(x + right)}));
  return region;
}

uint32_t TextLayout::LeftwardCursorPosition(TextRange line, uint32_t offset) { return Step(line, offset, false); }
uint32_t TextLayout::RightwardCursorPosition(TextRange line, uint32_t offset) { return Step(line, offset, true); }

uint32_t TextLayout::Step(TextRange range, uint32_t offset, bool rightwards) {
  range = Within(range);
  offset = std::clamp(offset, range.start, range.start + range.length);
  const VisualLine line(*this, range, {offset, 0});
  const uint32_t start = line.Start(), end = line.End();
  Breaks clusters(UBRK_CHARACTER, text_, number_);
  const uint32_t before = std::max(clusters.Before(offset), start), behind = std::min(clusters.Behind(offset), end);
  if (line.IsPlain()) return rightwards != IsRightToLeft() ? behind : before;
  uint32_t found = std::max(clusters.AtOrBefore(offset), start);
  const VisualLine::Caret from = line.Place(found);
  std::optional<VisualLine::Caret> nearest;
  auto consider = [&](uint32_t to) {
    to = std::max(clusters.AtOrBefore(to), start);  // the direction can change inside a character
    const VisualLine::Caret caret = line.Place(to);
    if (rightwards ? caret <= from : caret >= from) return;
    if (nearest && (rightwards ? caret >= *nearest : caret <= *nearest)) return;
    nearest = caret;
    found = to;
  };
  for (const uint32_t to : {before, behind, start, end}) consider(to);
  // It may be at the edge of another part, or one character inside: the edges can belong to their neighbours.
  const int last = static_cast<int>(line.Parts().size()) - 1, onwards = rightwards ? 1 : -1;
  for (int order = std::clamp(from.order, 0, last); const VisualLine::Part* part = line.FromTheLeft(order);
       order += onwards) {
    consider(part->start);
    consider(std::min(clusters.Behind(part->start), end));
    consider(std::max(clusters.Before(part->end), start));
    consider(part->end);
    if (nearest && (rightwards ? nearest->order <= order : nearest->order >= order)) break;
  }
  return found;
}

uint32_t TextLayout::StepBack(uint32_t offset, TextStep step) const {
  return Breaks(step == TextStep::kWord ? UBRK_WORD : UBRK_CHARACTER, text_, number_).Before(std::min(offset, Size()));
}
uint32_t TextLayout::StepOn(uint32_t offset, TextStep step) const {
  return Breaks(step == TextStep::kWord ? UBRK_WORD : UBRK_CHARACTER, text_, number_).Behind(std::min(offset, Size()));
}

// ---- Drawing ----

void TextLayout::DrawText(CGContextRef context, TextRange range, Fixed x, Fixed y, const RGBColor* color) {
  range = Within(range);
  Span seen = kEverywhere;
  cairo_t* const port = context ? nullptr : GetPort()->Painter();
  if (port) {
    double left, right, above, below;
    cairo_clip_extents(port, &left, &above, &right, &below);
    seen = {IntToFixed(static_cast<int>(left)) - x, IntToFixed(static_cast<int>(right) + 1) - x};
  }
  const VisualLine line(*this, range, Near(range, seen));
  x += line.Origin();
  Fixed left = x, right = x, ascent = 0, descent = 0;  // of what was drawn
  auto draw = [&](cairo_t* painter, Fixed origin, double baseline, double alpha) {
    double seenLeft = 0, seenRight = 0, above, below;
    if (!isOnePiece_) cairo_clip_extents(painter, &seenLeft, &above, &seenRight, &below);
    for (const VisualLine::Part& part : line.Parts()) {
      const bool isLeftward = part.level & 1;
      Fixed place = origin + part.left + (isLeftward ? Width(part.start, part.end) : 0);
      for (uint32_t from = part.start, to; from < part.end; from = to) {
        const size_t number = PieceAt(from);
        const uint32_t first = StartOf(number);
        to = std::min(part.end, EndOf(number));
        if (!isOnePiece_ && pieces_[number].isInvisible) continue;
        if (!isOnePiece_) {  // the line may be much longer than what shows of it
          const double reach =
              Points(pieces_[number].isMeasured ? pieces_[number].bounds.descent + IntToFixed(1) : kOverhang);
          const Fixed length = from == first && to == EndOf(number) ? GuessWidth(number) : Width(from, to);
          const double at = Points(place), width = Points(length);
          if (isLeftward ? at + reach < seenLeft : at - reach > seenRight) break;
          if (isLeftward ? at - width - reach > seenRight : at + width + reach < seenLeft) {
            place += isLeftward ? -length : length;
            continue;
          }
        }
        const GlyphRuns& text = Shaped(number);
        const GlyphRun& glyphs = *RunAt(text, from - first);
        const Run& run = GetRunStyle(from);
        to = std::min({to, first + glyphs.end, run.range.start + run.range.length});
        const Fixed width = text.edges[to - first] - text.edges[from - first];
        if (isLeftward) place -= width;
        SetSource(painter, color ? *color : run.style.color, alpha);
        const double start = Points(place);
        DrawGlyphs(painter, text, glyphs, {from - first, to - from}, start, baseline);
        if (run.style.face & kUnderline) DrawUnderline(painter, start, baseline, Points(width), Points(run.style.size));
        left = std::min(left, place);
        right = std::max(right, place + width);
        ascent = std::max(ascent, text.heights.ascent);
        descent = std::max(descent, text.heights.descent);
        if (!isLeftward) place += width;
      }
    }
  };
  // Slanted letters lean out, and accents pile up: so far beyond the line.
  if (context) {
    const TextBounds bounds = GetTypographicBounds(range);
    const Fixed reach = bounds.descent, above = bounds.ascent + reach, below = bounds.descent + reach;
    const CGRect drawn{Points(x - reach), Points(y - below), Points(bounds.after + 2 * reach), Points(above + below)};
    DrawInContext(context, drawn, [&](const ContextPainter& target) {
      cairo_matrix_t saved;
      cairo_get_matrix(target.painter, &saved);
      cairo_translate(target.painter, Points(x), Points(y));
      cairo_scale(target.painter, 1, -1);  // letters stand upright where y grows upwards
      draw(target.painter, 0, 0, target.alpha);
      cairo_set_matrix(target.painter, &saved);
    });
  } else if (port) {
    draw(port, x, Points(y), 1);
    const Fixed above = ascent + descent, below = 2 * descent;
    GetPort()->Touch({Rounded(y - above), Rounded(left - descent), Rounded(y + below), Rounded(right + descent)});
  }
}

bool GetSysDirection() { return uloc_isRightToLeft(UserLocaleName("LC_CTYPE").c_str()); }

char16_t DirectionMarkAfter(std::u16string_view text) {
  for (size_t at = text.size(); at > 0;) {
    UChar32 character;
    U16_PREV(text.data(), 0, at, character);
    const UCharDirection kind = u_charDirection(character);
    if (kind == U_LEFT_TO_RIGHT) return u'\u200E';
    if (kind == U_RIGHT_TO_LEFT) return u'\u200F';
    if (kind == U_RIGHT_TO_LEFT_ARABIC) return u'\u061C';
    if (kind == U_BLOCK_SEPARATOR) break;
  }
  return 0;
}
}  // namespace qz
