// The text of an editor as a list of paragraphs, which knows how many units, lines and pixels come before each.
//
//   Paragraphs paragraphs;
//   paragraphs.Replace(0, 0, u"one\rtwo", {});
//   auto place = paragraphs.AtOffset(5);               // the second one, which begins at 4
//
// A paragraph ends with CR or LF, and has no other; the last one has none. Until somebody looks at a paragraph, edits
// it or styles a part of it, it is only a piece of the text that it came with, in one style. Then an AtsuPara is made
// of it, which is given back when it is out of use and nothing has changed.
//
// The heights of paragraphs that nobody has laid out are guesses; the sums count them as if they were true. So only
// ParagraphPlaces asks for places on the screen, and for a paragraph as it is shown.
#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "text/AtsuPara.h"
#include "text/SummedList.h"
#include "text/TextUnits.h"

namespace qz {
class Paragraphs {
 public:
  Paragraphs();  // one that is empty

  // ---- Text ----

  struct Place {
    size_t index;
    uint32_t start;  // in the whole text
  };
  size_t Count() const { return list_.size(); }
  uint32_t Length() const { return static_cast<uint32_t>(list_.total().units); }
  // The end of a paragraph belongs to the next one, that of the text to the last.
  Place AtOffset(uint32_t offset) const { return SeenAtOffset(offset); }
  Place AtIndex(size_t index) const { return SeenAtIndex(index); }

  std::u16string_view Text(size_t index) const;  // as long as nothing changes
  uint32_t Length(size_t index) const { return list_[index].length; }
  std::u16string Text(uint32_t start, uint32_t count) const;
  char16_t UnitAt(uint32_t offset) const;  // 0 outside the text

  // The new text comes in the style, or in the one before it; behind a paragraph mark in that of what follows. New
  // paragraphs take the alignment of the one that they are put in. Where paragraphs are joined, the first one's stays,
  // unless nothing else of it does.
  void Replace(uint32_t start, uint32_t count, const TextUnits& text, const std::optional<TextStyle>& style);

  // ---- Styles ----

  TextLayout::Run RunAt(uint32_t offset, bool preferPrevious) const;         // of the whole text; within one paragraph
  void ApplyStyle(const StyleSetter& setter, uint32_t start, uint32_t end);  // also to an empty paragraph at the end
  std::optional<TextFlush> Alignment(size_t index) const { return list_[index].alignment; }  // nothing: as its script
  void SetAlignment(size_t index, std::optional<TextFlush> alignment);
  bool HasAtLeft() const { return list_.total().placed < static_cast<int64_t>(Count()); }  // or where its script begins

  // ---- What is being composed (ParagraphsComposing.cpp) ----

  // Shows a text in place of a part of this one, until EndComposing; it doesn't belong to it. Text, styles and offsets
  // stay as they are. What LayOut answers, lines and heights are as they are seen: the paragraph in which the part
  // begins goes on with the rest of the one in which it ends, and those in between have no height. Before the text
  // changes, it has to end. Without a style it has that of text which is typed there.
  void Compose(uint32_t start, uint32_t end, std::u16string_view text, uint32_t caret,
               const std::optional<TextStyle>& style);
  void EndComposing();

  // The offset of a place on a paragraph as it is shown. The composed text is where the part begins.
  uint32_t OffsetOf(const Place& place, uint32_t within) const;
  std::optional<uint32_t> ComposedIn(size_t index) const;  // where it begins there; nothing: it isn't in there
  size_t NextSeen(size_t index) const;                     // the paragraph below; Count() when there is none

  // ---- Heights ----

  struct Look {
    int32_t wrapWidth = AtsuPara::kNoWrap;  // with the margins
    int32_t leftMargin = 3, topMargin = 2;
    bool showsBullets = false;  // in place of the text
    bool operator==(const Look&) const = default;
  };
  const Look& GetLook() const { return look_; }
  void SetLook(const Look& look);

  // How wide the widest is, of those whose width somebody has told since they were changed much.
  int32_t Widest();
  void SetWidth(size_t index, int32_t width);

  // Of what hasn't been laid out since the last call, once that is much.
  void ReleaseUnused();

 private:
  friend class ParagraphPlaces;

  struct Seen : Place {
    int64_t top, lines;  // before it
  };
  Seen SeenAtOffset(uint32_t offset) const;
  Seen SeenAtIndex(size_t index) const;
  Seen AtHeight(int64_t y) const;     // outside the text: the first or the last
  Seen AtLine(int64_t number) const;  // likewise
  int64_t Height() const { return list_.total().height; }
  int32_t Height(size_t index) const { return list_[index].height; }
  int64_t LineCount() const { return list_.total().lines; }

  // As it is shown, and its height made exact; of a very long one only what the caller then asks it about. It stays
  // until the text, a style or the look changes, or ReleaseUnused is called.
  AtsuPara& LayOut(size_t index);
  bool IsLaidOut(size_t index) const { return list_[index].state == kExact; }
  bool IsGuessed(size_t index) const { return list_[index].state == kGuessed; }  // it was never laid out like this
  // The first whose height isn't exact; the count when there is none. `changed`: only what was laid out before.
  size_t NextToLayOut(bool changed) const;
  void LayOutMore(size_t index);  // some milliseconds of it

  // Where an offset is on what LayOut answers. What the composed text replaces is at its caret.
  struct Spot {
    size_t index;
    uint32_t within;
  };
  Spot SpotOf(uint32_t offset) const;

  enum State : uint8_t { kExact, kPartly, kChanged, kGuessed };
  enum Use : uint8_t { kNotShaped, kShaped, kJustUsed };
  enum Role : uint8_t { kPlain, kShowsComposed, kHidden };  // while a text is being composed
  struct Totals {
    int64_t units = 0, lines = 0, height = 0;
    int64_t open = 0, changed = 0;  // how many aren't exact, and of these how many once were
    int64_t shaped = 0;             // units
    int64_t placed = 0;             // how many were aligned elsewhere than at the left
    void operator+=(const Totals& other);
    void operator-=(const Totals& other);
  };
  struct Paragraph {
    std::shared_ptr<const char16_t[]> source;  // null: only `edited` has the text and its styles
    uint32_t start = 0, length = 0;            // in the source
    TextStyle style;                           // of all, or of the beginning
    std::optional<TextFlush> alignment;
    State state = kGuessed;
    Use use = kNotShaped;
    Role role = kPlain;
    int32_t lines = 1, height = 0, width = 0;
    std::unique_ptr<AtsuPara> edited, bullets;

    std::u16string_view Text() const;
    AtsuPara& Edited();
    Totals Sums() const;
  };
  using List = SummedList<Paragraph>;

  Seen PlaceOf(const List::Place& found) const;
  Seen SeenPlaceOf(const List::Place& found) const;
  class Division;  // of a text into new ones
  void Guess(Paragraph& paragraph);
  int32_t LineHeight(const TextStyle& style);
  void Changed(Paragraph& paragraph);
  void ForgetWidth(int32_t width) { isWidestGone_ |= width >= widest_; }  // which one of them no longer has
  void Remove(size_t index, size_t count);
  static void Release(Paragraph& paragraph);
  template <class Change>
  void Edit(size_t index, Change change);  // change(AtsuPara&)
  void Cut(size_t index, uint32_t offset, uint32_t count);
  void Delete(uint32_t start, uint32_t count);
  void Insert(uint32_t start, const TextUnits& text, const std::optional<TextStyle>& style);

  // A part of a paragraph with its styles.
  struct Styled {
    std::u16string text;
    std::vector<TextLayout::Run> runs;  // their ranges from its start on
    Styled(const AtsuPara& from, uint32_t start, uint32_t end);
    void PutInto(AtsuPara& paragraph, uint32_t offset) const;
  };
  struct Composed {
    size_t first, last;   // the paragraphs in which the part begins and ends
    uint32_t start, end;  // the part
    uint32_t within;      // where it begins in the first one
    uint32_t length, caret;
    Styled replaced;  // of the first one
    uint32_t joined;  // units that it shows of the last one
    TextStyle style;
  };
  void TakeOut(AtsuPara& paragraph) const;
  const AtsuPara& Written(const Paragraph& paragraph) const;
  void SetRole(size_t first, size_t last, Role role);

  List list_;
  std::optional<Composed> composed_;
  // The paragraph that shows it as the text has it, once somebody has asked.
  mutable std::unique_ptr<AtsuPara> written_;
  Look look_;
  TextStyle measured_;  // whose height is known
  int32_t measuredHeight_ = 0;
  int32_t widest_ = 0;
  bool isWidestGone_ = false;  // then none is wider than that
};

bool HaveSameStyle(const TextStyle& a, const TextStyle& b);

inline int32_t Rounded(Fixed fixed) { return static_cast<int32_t>((fixed + IntToFixed(1) / 2) >> 16); }
}  // namespace qz
