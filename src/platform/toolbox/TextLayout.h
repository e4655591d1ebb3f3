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
  bool IsRightToLeft();                              // the paragraph as a whole; an empty one like the system

  // Where the line that begins here ends: behind the blanks that follow its last word, which may be beyond the width. A
  // word that is too long is broken; at least one cluster is on each line.
  uint32_t BreakLine(uint32_t start, Fixed width);

  // ---- Places on a line ----

  void SetLineFlush(TextFlush flush, Fixed lineWidth);  // of every line; left at first

  TextCaret OffsetToPosition(TextRange line, uint32_t offset);
  // The nearest place between two clusters. leading: the point lies on the first half of the cluster there.
  uint32_t PositionToOffset(TextRange line, Fixed x, bool* leading = nullptr);
  Region GetTextHighlight(TextRange line, TextRange selected, Fixed x, Fixed y);  // (x, y): the line's origin

  // The offset one step to the left or right on the screen; the same one when there is none.
  uint32_t LeftwardCursorPosition(uint32_t offset, TextStep step);
  uint32_t RightwardCursorPosition(uint32_t offset, TextStep step);

  // (x, y) is the line's origin on its baseline, in the context's coordinates. Without a context: in the current
  // port's.
  void DrawText(CGContextRef context, TextRange line, Fixed x, Fixed y);

 private:
  const GlyphRuns& Shaped();
  TextRange Within(TextRange range) const;  // what of it the text has
  size_t RunFrom(uint32_t offset);          // the number of the run that begins there; one that goes past it is divided
  void TrimRuns();                          // to the text
  uint32_t Step(uint32_t offset, TextStep step, bool rightwards);

  std::u16string text_;
  std::vector<Run> runs_;
  TextFlush flush_ = TextFlush::kLeft;
  Fixed lineWidth_ = 0;
  std::shared_ptr<const GlyphRuns> shaped_;  // null: to be shaped when it is needed
};

bool GetSysDirection();  // whether people here write from right to left
}  // namespace qz
