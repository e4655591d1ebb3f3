// Where the paragraphs of an editor lie on the screen. Whoever wants to know where something is, or to draw it, asks
// Find for the paragraph: then it is laid out, and so is all that decides on its place.
//
//   const ParagraphPlaces::Found found = places.Find(Wanted::kOffset, 1000);
//   found.paragraph.OffsetToPosition(found.within);
//
// In a long text, what nobody has looked at counts with guessed heights and widths. When one of them comes true, the
// scroll position follows, so that what is seen keeps its place.
#pragma once
#include <functional>

#include "platform/clock.h"
#include "platform/toolbox/Rect.h"
#include "text/Paragraphs.h"

namespace qz {
enum class Wanted : uint8_t {
  kOffset,          // of the text: the paragraph that shows it
  kNumberedOffset,  // the same, where `lines` has to be true. All before it is laid out for that
  kLine,            // a number, from 0 over the whole text; past the last one: that
  kHeight,          // of the bounds; above and below the text the first or last paragraph
  kIndex            // of the paragraphs
};

class ParagraphPlaces {
 public:
  // The bounds in the port, and how far the text is scrolled: the editor's own.
  ParagraphPlaces(Paragraphs& paragraphs, const Rect& bounds, int32_t& scrollX, int32_t& scrollY)
      : paragraphs_(paragraphs), bounds_(bounds), scrollX_(scrollX), scrollY_(scrollY) {}

  struct Found : Paragraphs::Place {
    AtsuPara& paragraph;  // as it is shown, until something changes
    int32_t left, top;    // of the paragraph, from the bounds' top left
    uint32_t within;      // the offset that was wanted, in the paragraph
    int32_t line;         // likewise the number
    int64_t lines;        // before it
  };
  Found Find(Wanted what, int64_t where);

  int32_t WidthOf(AtsuPara& paragraph);  // in a text that doesn't wrap, with its margins. Of a very long one a guess
  // The width on which lines are aligned there: that of the widest which was seen, or of the bounds. When it changes,
  // lines in the middle or at the right move; where all do, the scroll position goes with them.
  int32_t Room();

  int64_t CountLines();  // of all the text
  int64_t GetHeight();   // partly guessed

  bool IsLong() const;               // otherwise all is laid out at once
  bool IsAllKnown() const;           // or left to guesses until somebody looks
  void LayOutMore(Clock::Span end);  // in idle time

 private:
  using Work = std::function<void()>;
  bool Wraps() const { return paragraphs_.GetLook().wrapWidth != AtsuPara::kNoWrap; }
  void InPlace(size_t index, const Work& work);
  void KeepingLine(size_t index, const Work& work);
  void KeepingColumn(size_t index, const Work& work);
  void MeasureAround(size_t index, std::optional<uint32_t> within);
  AtsuPara& LayOut(size_t index);
  void LayOutChanges();
  void LayOutBefore(size_t index);
  int32_t LeftOf(AtsuPara& paragraph);
  size_t FindLine(int64_t number);
  size_t FindHeight(int64_t y);

  Paragraphs& paragraphs_;
  const Rect& bounds_;
  int32_t &scrollX_, &scrollY_;
  int32_t beyondBounds_ = 0;  // so much more room there is than they have
};
}  // namespace qz
