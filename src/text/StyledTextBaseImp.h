// The runs of a StyledText object that stands alone.
//
// They follow one another without gaps from 0. Changes only divide runs; neighbours of one style are joined when
// somebody reads, so that MakeTextRangeForStyle, InsertStyleRun and RemoveStyleRun, which don't, can count others than
// GetStyleRun. Runs cut from one text share its bytes until their text is asked for.
#pragma once
#include <optional>
#include <vector>

#include "text/StyledTextImp.h"
#include "text/SummedList.h"

namespace qz {
class StyledTextBaseImp : public StyledTextImp {
 public:
  struct Style {
    bool bold = false, italic = false, underline = false;
    uint32_t color = 0;
    int32_t size = 0;
    string font;
  };
  struct FieldRun {
    Style style;
    int32_t length, alignment;
    int32_t paragraph;  // its number, from 1
  };

  StyledTextBaseImp() { runs_.Append({}); }
  // What an edit field has shown. Its runs end with their paragraphs, and still do: each has its own alignment.
  StyledTextBaseImp(const string& text, const std::vector<FieldRun>& runs);

  void SetBoldRange(int32_t start, int32_t length, bool value) override;
  void SetItalicRange(int32_t start, int32_t length, bool value) override;
  void SetUnderlineRange(int32_t start, int32_t length, bool value) override;
  void SetFontRange(int32_t start, int32_t length, const string& font) override;
  void SetSizeRange(int32_t start, int32_t length, int32_t size) override;
  void SetColorRange(int32_t start, int32_t length, uint32_t color) override;

  bool GetBoldRange(int32_t start, int32_t length, bool* mixed) override;
  bool GetItalicRange(int32_t start, int32_t length, bool* mixed) override;
  bool GetUnderlineRange(int32_t start, int32_t length, bool* mixed) override;
  string GetFontRange(int32_t start, int32_t length, bool* mixed) override;
  int32_t GetSizeRange(int32_t start, int32_t length, bool* mixed) override;
  uint32_t GetColorRange(int32_t start, int32_t length, bool* mixed) override;

  int32_t StyleRunCount() override;
  Object GetStyleRun(int32_t index) override;
  void InsertStyleRun(const StyleRunData& run, int32_t index) override;
  void AppendStyleRun(const StyleRunData& run) override;
  void RemoveStyleRun(int32_t index) override;
  Object MakeTextRangeForStyle(int32_t index) override;

  int32_t GetAlignmentRange(int32_t start, int32_t length) override;
  void SetAlignmentRange(int32_t start, int32_t length, int32_t alignment) override;

  std::unique_ptr<StyledTextImp> Copy() override { return std::make_unique<StyledTextBaseImp>(*this); }
  string Text() override;
  void SetText(const string& text) override;

 private:
  // Characters of a text that several runs may share.
  struct Piece {
    string source;
    uint32_t begin = 0, bytes = 0;   // in the source
    int32_t number = 0, length = 0;  // the same in characters

    string Text() const;
    std::pair<Piece, Piece> DividedAt(int32_t length) const;
    void Append(const Piece& next);
  };
  struct Counts {
    int64_t length = 0, unread = 0;
    void operator+=(const Counts& other) { length += other.length, unread += other.unread; }
    void operator-=(const Counts& other) { length -= other.length, unread -= other.unread; }
  };
  struct Run {
    Piece piece;
    Style style;
    int32_t length = 0;  // a style that was set past the end of the text counts characters that aren't there
    int32_t alignment = kAlignDefault;
    int32_t paragraph = 0;  // of an edit field: only runs of the same one are joined
    bool isUnread = true;   // not compared yet with the one before
    Counts Sums() const { return {length, isUnread}; }
  };
  struct Span {
    size_t first, last;
  };

  static bool IsSame(const string& font, const string& other);
  template <class Value>
  static bool IsSame(const Value& value, const Value& other) {
    return value == other;
  }
  static bool HaveSameStyle(const Style& a, const Style& b);
  static Run CopyOf(const StyleRunData& run);

  std::optional<Span> Find(int64_t start, int64_t length) const;  // the runs of a range; none: it is one of nothing
  template <class Value>
  void SetRange(int32_t start, int32_t length, Value Style::*attribute, const Value& value);
  template <class Value>
  Value GetRange(int32_t start, int32_t length, bool* mixed, Value Style::*attribute, const Value& disagreeing);
  void Insert(size_t index, Run run);
  void Remove(size_t index, size_t count);
  void MarkUnread(size_t index);
  void JoinRuns();

  SummedList<Run> runs_;
  std::optional<string> text_;  // of all runs, once somebody asked
};
}  // namespace qz
