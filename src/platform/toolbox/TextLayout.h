// Unicode text in styles: its measures, its lines, its carets, and drawing it. Every script and direction; a character
// that its font lacks comes from another one.
//
//   TextLayout layout;
//   layout.SetText(u"Hello");
//   layout.SetRunStyle({0, 5}, style);
//   for (uint32_t start = 0, end; start < layout.Text().size(); start = end) {
//     end = layout.BreakLine(start, IntToFixed(200));
//     layout.DrawText(context, {start, end - start}, x, y);
//   }
//
// A layout holds one paragraph. Offsets and lengths count UTF-16 units. It doesn't know its lines: whoever asks about a
// place gives the range of the line that it is on. The same text in the same style costs little the second time, also
// in another layout.
//
// A long text is shaped in pieces of some hundred units, each when it is needed, and again only where it has changed.
// What has been asked about lately stays shaped; of the rest only the widths and heights are kept. The directions, too,
// are found again only around a change.
#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/toolbox/CoreGraphics.h"

namespace qz {
using Fixed = int64_t;  // points, times 65536
constexpr Fixed IntToFixed(int points) { return Fixed{points} * 65536; }

struct TextStyle {
  int16_t font = 0;  // a number of Fonts.h
  uint8_t face = 0;  // TextFaceBits of QuickDrawText.h
  Fixed size = IntToFixed(12);
  RGBColor color{};
  bool isForPaper = false;  // letters as wide as the font has them, instead of in whole points
};

struct TextRange {
  uint32_t start = 0, length = 0;
};

struct TextBounds {  // relative to the start of the baseline
  Fixed before, after;
  Fixed ascent, descent;  // both positive
};

struct TextCaret {  // from its upper to its lower end; relative to the line's origin, y downwards
  Fixed upperX, upperY;
  Fixed lowerX, lowerY;
};

struct GlyphRuns;  // platform/drawing/GlyphRuns.h

enum class TextFlush : uint8_t { kLeft, kCenter, kRight };
enum class TextStep : uint8_t { kCluster, kWord };  // a cluster is what people call a character

// Whether a text takes the same room in both: all but the colour and the line below it is the same.
bool HaveSameShapes(const TextStyle& a, const TextStyle& b);

class TextLayout {
 public:
  TextLayout();
  ~TextLayout();
  TextLayout(const TextLayout&) = delete;
  TextLayout& operator=(const TextLayout&) = delete;

  // ---- Text and styles: runs without gaps. An empty text has one too, for what is typed into it ----

  const std::u16string& Text() const { return text_; }
  void SetText(std::u16string_view text);  // the runs stay where they are; the last one ends with the text
  void InsertText(uint32_t offset, std::u16string_view text);  // continues the run before it
  void DeleteText(TextRange range);

  struct Run {
    TextRange range;
    TextStyle style;
  };
  const Run& GetRunStyle(uint32_t offset) const;  // at the end of the text: the last run
  void SetRunStyle(TextRange range, const TextStyle& style);

  // ---- Measures ----

  TextBounds GetTypographicBounds(TextRange range);  // of no text: the heights of the style there
  TextBounds GetKnownHeights() const;                // of what has been shaped so far; all zero when nothing has
  bool IsRightToLeft();                              // the paragraph as a whole; an empty one like the system
  struct Direction {
    uint32_t end;   // so far the text goes on like this
    uint8_t level;  // odd: from right to left
  };
  Direction GetDirection(uint32_t offset);  // of the unit there
  // On a line of a very long text, what stands far before a place counts with a guessed width until its own bounds have
  // been asked for. Then the place moves.
  bool IsMeasured(TextRange range);

  // Where the line that begins here ends: behind the blanks that follow its last word, which may be beyond the width. A
  // word that is too long is broken; at least one cluster is on each line.
  uint32_t BreakLine(uint32_t start, Fixed width);

  // ---- Places on a line ----

  void SetLineFlush(TextFlush flush, Fixed lineWidth);  // of every line; left at first

  // Where the direction of writing changes, text typed there can appear in two places: secondX gets the other one, and
  // elsewhere the same.
  TextCaret OffsetToPosition(TextRange line, uint32_t offset, Fixed* secondX = nullptr);
  // The nearest place between two clusters. leading: the point lies on the first half of the cluster there.
  uint32_t PositionToOffset(TextRange line, Fixed x, bool* leading = nullptr);
  Region GetTextHighlight(TextRange line, TextRange selected, Fixed x, Fixed y);  // (x, y): the line's origin
  struct Span {
    Fixed left, right;
  };
  static constexpr Span kEverywhere{INT64_MIN / 4, INT64_MAX / 4};
  // The same, relative to the line's origin. Of a very long line only the spans near what is seen.
  std::vector<Span> GetHighlightSpans(TextRange line, TextRange selected, Span seen = kEverywhere);

  // The offset of the next caret to the left or right on the line; the same one when there is none. The end of a line
  // is the start of the next one: who steps there goes on with that.
  uint32_t LeftwardCursorPosition(TextRange line, uint32_t offset);
  uint32_t RightwardCursorPosition(TextRange line, uint32_t offset);

  // In the order of the text: the nearest end of a character or word before or behind the offset; the offset itself
  // when there is none. Blanks lie between words as if they were some.
  uint32_t StepBack(uint32_t offset, TextStep step) const;
  uint32_t StepOn(uint32_t offset, TextStep step) const;

  // Gives back the memory for drawing and finding places, many times that of the text. Measures stay known.
  void ReleaseShapes();

  // (x, y) is the line's origin on its baseline, in the context's coordinates. Without a context: in the current
  // port's. A colour takes the place of those of the runs.
  void DrawText(CGContextRef context, TextRange line, Fixed x, Fixed y, const RGBColor* color = nullptr);

 private:
  class VisualLine;
  struct Piece {
    uint32_t start;
    bool mayBeGuessed = true;                           // false: it takes the place of one that was measured
    std::shared_ptr<const GlyphRuns> shaped = nullptr;  // null: to be shaped when it is needed
    TextBounds bounds{};                                // known from then on
    bool isMeasured = false;
    bool isInvisible = false;  // and takes no room: marks for directions alone
    bool isInUse = false;      // since shapes were dropped the last time
    uint32_t levels = 0;       // how often the levels had been found when it was compared with them
  };

  uint32_t Size() const { return static_cast<uint32_t>(text_.size()); }
  TextRange Within(TextRange range) const;  // what of it the text has
  size_t RunFrom(uint32_t offset);          // the number of the run that begins there; one that goes past it is divided
  void TrimRuns();                          // to the text
  // After each change of the text, in units. continues: what was removed or added is like the unit before it.
  void Replaced(uint32_t start, uint32_t removed, uint32_t added, bool continues = false);
  bool ContinuesDirection(TextRange part) const;

  uint32_t PieceEnd(uint32_t start, uint32_t limit) const;  // where to cut
  size_t PieceAt(uint32_t offset);                          // the last one for the text's end
  uint32_t StartOf(size_t piece) const { return isOnePiece_ ? 0 : pieces_[piece].start; }
  uint32_t EndOf(size_t piece) const;
  const GlyphRuns& Shaped(size_t piece);  // valid until another one is asked for
  void Shape(size_t piece);
  void DropUnused();
  TextBounds BoundsOf(size_t piece);
  Fixed GuessWidth(size_t piece);  // exact when it was measured, or the text isn't very long
  Fixed Width(uint32_t start, uint32_t end);
  // How far from `start` it goes, at most to `last`; on a very long line by guessed widths.
  uint32_t Reach(uint32_t start, uint32_t last, Fixed width, bool isLongLine = false);
  TextRange Near(TextRange line, Span seen);  // what of a very long line is there; else all of it
  void FindLevels();
  uint32_t Step(TextRange line, uint32_t offset, bool rightwards);

  std::u16string text_;
  uint64_t number_ = 0;  // another one after each change; no two texts have the same
  std::vector<Run> runs_;
  TextFlush flush_ = TextFlush::kLeft;
  Fixed lineWidth_ = 0;

  bool isOnePiece_ = true;
  std::shared_ptr<const GlyphRuns> shaped_;  // the one piece; null: to be shaped when it is needed

  std::vector<Piece> pieces_;  // of several; of the text's beginning, as far as somebody asked
  uint32_t cut_ = 0;           // how far that is
  uint32_t shapedUnits_ = 0;   // since shapes were dropped the last time
  struct Levels;
  std::unique_ptr<Levels> levels_;
};

bool GetSysDirection();  // whether people here write from right to left
// An invisible mark that directs what follows it as the text does; 0 where the text's last paragraph has no letter yet.
char16_t DirectionMarkAfter(std::u16string_view text);
}  // namespace qz
