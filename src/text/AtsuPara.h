// One paragraph of an editor: its text in styles, the lines that it takes, and where everything on them stands.
//
//   AtsuPara paragraph;
//   paragraph.InsertUnicodeText(u"Hello", 0);
//   paragraph.SetWrapWidth(200);
//   int32_t top = 10;
//   paragraph.DrawText(20, top, 300);  // into the current port; top is now below the last line
//
// Offsets and lengths count UTF-16 units from the paragraph's start; a paragraph mark at its end (CR or LF) counts.
// Places are pixels: of the paragraph, relative to its top left corner. Lines are numbered from 0, and all have the
// same height: that of the tallest letter in the paragraph.
//
// A paragraph may be very long. Then lines are found where somebody asks about them, and guessed elsewhere: the number
// of a line, and with it its height, can change until all are known. An editor takes the estimates, and goes on in idle
// time:
//
//   const int32_t height = paragraph.EstimateHeight();   // exact when IsLaidOut()
//   while (!paragraph.LayOutMore(5000) && HasTime()) {}  // then take the new height
//
// Before all lines are known also their height is that of what has been seen so far.
#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/toolbox/Regions.h"
#include "platform/toolbox/TextLayout.h"
#include "text/StyleAttributes.h"

namespace qz {
// A change of a style. All changes of styles in an editor are one of these.
class StyleSetter {
 public:
  virtual void Apply(TextStyle& style) const = 0;

 protected:
  ~StyleSetter() = default;
};

class CopyStyleSetter final : public StyleSetter {
 public:
  explicit CopyStyleSetter(const TextStyle& source) : source_(source) {}
  void Apply(TextStyle& style) const override { style = source_; }

 private:
  TextStyle source_;
};

class IntStyleSetter final : public StyleSetter {  // see StyleAttributes.h
 public:
  IntStyleSetter(StyleTag tag, int32_t value) : tag_(tag), value_(value) {}
  void Apply(TextStyle& style) const override { SetStyleAttribute(style, tag_, value_); }

 private:
  StyleTag tag_;
  int32_t value_;
};

class BoolStyleSetter final : public StyleSetter {  // kBoldTag to kExtendedTag
 public:
  BoolStyleSetter(StyleTag tag, bool value) : tag_(tag), value_(value) {}
  void Apply(TextStyle& style) const override { SetStyleAttribute(style, tag_, value_); }

 private:
  StyleTag tag_;
  bool value_;
};

class FontStyleSetter final : public StyleSetter {
 public:
  explicit FontStyleSetter(int16_t font) : font_(font) {}  // a number of Fonts.h
  void Apply(TextStyle& style) const override { style.font = font_; }

 private:
  int16_t font_;
};

class ColorStyleSetter final : public StyleSetter {
 public:
  explicit ColorStyleSetter(const RGBColor& color) : color_(color) {}
  void Apply(TextStyle& style) const override { style.color = color_; }

 private:
  RGBColor color_;
};

struct TextPoint {  // 32 bits: a long text is higher than a port can be
  int32_t v, h;
  bool operator==(const TextPoint&) const = default;
};

class AtsuPara {
 public:
  static constexpr int32_t kNoWrap = 32767;  // a width: the paragraph is one line, however long
  static constexpr char16_t kPasswordChar = u'\u2022';

  AtsuPara();
  ~AtsuPara();
  AtsuPara(const AtsuPara&) = delete;
  AtsuPara& operator=(const AtsuPara&) = delete;

  // ---- Text ----

  uint32_t GetTextLength() const;
  const std::u16string& GetText() const;                                 // while passwords show, the bullets
  void InsertUnicodeText(std::u16string_view units, uint32_t position);  // continues the style before it
  void DeleteText(uint32_t position, uint32_t count);                    // at most to the end

  // The new paragraph has the text from there on, in its styles, and all settings of this one; null at 0. At the end it
  // is empty, and what is typed into it continues this one's style.
  std::unique_ptr<AtsuPara> Split(uint32_t position);
  std::unique_ptr<AtsuPara> SplitBefore(uint32_t position);  // the new one has the text up to there
  void Merge(const AtsuPara& other);                         // its text follows this one's; the settings stay
  void MergeBefore(const AtsuPara& other);                   // its text precedes this one's

  // Shows a bullet for each unit but the paragraph mark, or the text again. Offsets and styles stay as they are; change
  // nothing in between.
  void TempSwitchPassword(bool on);

  // ---- Styles. A negative start or end is the end of the text ----

  // False when the range is empty and the paragraph isn't: then nothing changes. An empty paragraph has a style too.
  bool ApplyStyleChange(const StyleSetter* setter, int32_t start, int32_t end);
  // The run that the unit there belongs to; at the end the last one. Where one begins, preferPrevious takes the run
  // before it, which typed text would continue. Neighbouring runs can have the same style.
  TextLayout::Run GetRunStyle(uint32_t offset, bool preferPrevious = false) const;

  // ---- Settings ----

  void SetMargins(int32_t left, int32_t top);  // 3 and 2 at first; the left one is also the right one
  void SetWrapWidth(int32_t width);            // with the margins; not 0. kNoWrap at first
  // Nothing chosen: at the side where its script begins. That is at first so.
  void SetAlignment(std::optional<TextFlush> alignment);
  std::optional<TextFlush> GetAlignment() const;            // as chosen
  TextFlush GetShownAlignment();                            // never nothing
  bool IsRightToLeft() { return layout_.IsRightToLeft(); }  // as a whole
  TextLayout::Direction GetDirection(uint32_t offset) { return layout_.GetDirection(offset); }

  // ---- Lines ----

  void RecalculateLineBreaks();  // all of them
  int32_t GetLineCount();        // at least 1
  int32_t GetHeight();           // of all lines, without the top margin
  Fixed GetAscent();             // of every line
  Fixed GetDescent();

  bool IsLaidOut() const;                        // whether all lines are known
  bool IsLaidOutTo(uint32_t offset) const;       // whether those up to the one that holds the offset are
  uint32_t GuessCharPosAtLineNum(int32_t line);  // at once
  // Finds the lines of about so many further units, from the start on; true when none is left.
  bool LayOutMore(uint32_t units);
  int32_t EstimateLineCount();  // at once
  int32_t EstimateHeight();
  // In a very long text that doesn't wrap, places far from all that somebody has looked at are guesses, too: measuring
  // what is around an offset moves all behind it.
  bool IsMeasuredAround(uint32_t offset);
  void MeasureAround(uint32_t offset);
  // Gives back the memory that is needed only to draw it or to find places on it (many times that of the text). Lines
  // and heights stay known; what is needed again is made again.
  void ReleaseShapes();

  TextPoint GetLineOrigin(int32_t line);         // on its baseline. Also of lines that aren't there
  uint32_t GetCharPosAtLineNum(int32_t line);    // where it begins; the end of the text for lines that aren't there
  int32_t GetLineNumAtCharPos(uint32_t offset);  // behind a paragraph mark: the line after it
  int32_t GetLineAtY(int32_t y);                 // from 0 on; below the last one the next numbers

  // ---- Places ----

  // The offset nearest to the point; above the paragraph its start, below the last line its end. leading: the point
  // lies on the first half of the character there.
  uint32_t GetCharPosAtXY(int32_t x, int32_t y, bool* leading = nullptr);

  // Relative to the origin of the offset's line. Where the direction of writing changes, text typed there can appear in
  // two places: `second` gets the other one, and elsewhere the same.
  TextCaret OffsetToPosition(uint32_t offset, TextCaret* second = nullptr);

  // One character to the left (direction < 0) or to the right on the screen, over the ends of lines. Beyond the
  // paragraph's ends, -1 or the text's length + 1: the neighbouring paragraph's turn.
  int32_t FindAdjacentChar(uint32_t offset, int32_t direction);

  // In the order of the text: the nearest start of a word before the offset, and the nearest end behind it. Letters,
  // digits and underscores make one word. Blanks and signs between words count as words.
  uint32_t FindWordStart(uint32_t offset);
  uint32_t FindWordEnd(uint32_t offset);
  // Likewise of what people call a character: with its accents, or of joined emoji.
  uint32_t FindCharStart(uint32_t offset) const { return layout_.StepBack(offset, TextStep::kCluster); }
  uint32_t FindCharEnd(uint32_t offset) const { return layout_.StepOn(offset, TextStep::kCluster); }

  // ---- Drawing, with the paragraph's top left corner at a place in the current port ----

  // What [start, end) covers, as far as it can be seen within a part of the port.
  Region GetHighlightRgn(uint32_t start, uint32_t end, int32_t left, int32_t top, const Rect& visible);
  // Lines below it, along the feet of carets; one pixel shorter at its start, so that neighbours can be told apart.
  Region GetUnderlineRgn(uint32_t start, uint32_t end, int32_t left, int32_t top, const Rect& visible,
                         int32_t thickness);

  // Draws the lines that show above `bottom`; with wholeLinesOnly a cut one isn't drawn. Lines above the port cost
  // nothing. Then `top` is further down by the height of all lines that were passed, and the result is the offset of
  // the first one that wasn't: the text's length when none is left. A colour takes the place of the styles' own.
  uint32_t DrawText(int32_t left, int32_t& top, int32_t bottom, bool wholeLinesOnly = false,
                    const RGBColor* color = nullptr);

 private:
  uint32_t Size() const { return static_cast<uint32_t>(layout_.Text().size()); }
  std::unique_ptr<AtsuPara> CopyOf(uint32_t start, uint32_t end) const;
  void InsertAll(const AtsuPara& other, uint32_t position);
  void Changed(uint32_t start, uint32_t removed, uint32_t added);  // units, also where only their shapes are new
  void ForgetLines();
  Fixed LineWidth() const;
  void GuessLines();                            // where much text has none
  bool FindLinesNear(uint32_t offset);          // false: they were known
  void CloseGap(size_t number, uint32_t upTo);  // at least up to the line that holds the offset
  TextRange Line(int32_t number);               // empty when it isn't there
  void Measure();                               // the heights, when they may have changed
  int32_t LineHeight();
  void ApplyFlush();
  template <class Use>
  void VisitSpans(uint32_t start, uint32_t end, int32_t left, int32_t top, const Rect& visible, Use use);

  TextLayout layout_;
  std::vector<uint32_t> breaks_;  // where the lines after the first begin; none while the text doesn't wrap
  // Where they aren't known. A line begins at `from`. The following ones are to be found, until one begins where an old
  // one does, at or behind `to`: from there on all are as they were.
  struct Gap {
    uint32_t from, to;
    uint32_t added;  // units since its lines were guessed
  };
  std::vector<Gap> gaps_;             // in the order of the text; one may begin where another ends
  bool isBrokenRightToLeft_ = false;  // the paragraph's direction when they were found
  uint32_t measured_ = 0;             // while the text doesn't wrap: its letters up to here

  Fixed ascent_ = 0, descent_ = 0;
  bool areHeightsKnown_ = false;
  int32_t leftMargin_ = 3, topMargin_ = 2;
  int32_t wrapWidth_ = kNoWrap;  // with the margins
  std::optional<TextFlush> alignment_;
  std::unique_ptr<std::u16string> savedText_;  // while bullets show
};
}  // namespace qz
