// The columns of a list: what each is meant to be, and how wide that makes it.
//
// Widths are expressions: "120" is pixels, "25%" a part of the list, "2*" a share of what the others leave; an empty
// one is a share of 1. The last column, if it is a share, takes what rounding leaves. All 64 columns are always there;
// the first `count` are shown. `available` is the width of the list's content now.
#pragma once
#include <array>
#include <cstdint>
#include <optional>

#include "strings/KOVAstring.h"

namespace qz {
enum class alignmentOptions : int32_t { kDefault, kLeft, kCenter, kRight, kDecimal };
enum class sortDirection : int32_t { kDescending = -1, kNone, kAscending };

// How far a width that the user drags is free.
enum class WidthLimit { kNone, kSmallest, kLargest };

class Columns {
 public:
  static constexpr int kMost = 64;

  struct Column {
    bool userResizable = false;
    alignmentOptions alignment = alignmentOptions::kDefault;
    int32_t alignmentOffset = 0;
    sortDirection direction = sortDirection::kAscending;
    string heading;
  };
  Column& operator[](int column) { return columns_[column].is; }
  const Column& operator[](int column) const { return columns_[column].is; }

  explicit Columns(int32_t firstWidth) { columns_[0].width = firstWidth; }

  int Count() const { return count_; }
  void SetCount(int count) { count_ = count; }  // 1 to kMost; the widths stay until they are calculated

  int32_t Width(int column) const { return columns_[column].width; }
  int32_t TotalWidth() const;
  // From the left edge of the first one. For kMost: where the last one ends.
  int32_t Left(int column) const;

  const string& WidthExpression(int column) const { return columns_[column].wish.text; }
  const string& MinimumExpression(int column) const { return columns_[column].minimum.text; }
  const string& MaximumExpression(int column) const { return columns_[column].maximum.text; }

  // False: UnsupportedFormatException, and the column stays as it was.
  bool SetWidthExpression(int column, const string& expression, int32_t available);
  bool SetMinimumExpression(int column, const string& expression, int32_t available);  // no shares, here and below
  bool SetMaximumExpression(int column, const string& expression, int32_t available);  // below 0: none

  void Calculate(int32_t available);

  // In pixels; the expression follows. With shares in the list the next column gives or takes the difference, and those
  // behind it give what it hasn't got. So the last one has no width of its own to set: false, and nothing changed.
  bool SetWidth(int column, int32_t width, int32_t available);

  // How far the user can drag the width. Likewise in pixels; a largest width below 0: there is none.
  int32_t Minimum(int column) const { return columns_[column].smallest; }
  int32_t Maximum(int column) const { return columns_[column].largest; }
  void SetMinimum(int column, int32_t width, int32_t available);
  void SetMaximum(int column, int32_t width, int32_t available);

  // Which column the user resizes by the edge at the right of that one: itself, or a hidden one that lies there, so
  // that it can be opened again. -1: none.
  int ResizedBy(int column) const;

  // Holds a width that the user drags within what the column and the next one may have, and the mouse at x within the
  // content, which begins at 0.
  WidthLimit Limit(int column, int32_t& width, int32_t x, int32_t available) const;

  // Column -1: all of them, from a line of texts with tabs between them. An empty heading is the column's number.
  void SetHeading(int column, const string& text);
  string Heading(int column) const;  // -1: all, likewise

 private:
  enum class Kind { kPixels, kPercent, kShare };
  struct Expression {
    string text;
    Kind kind = Kind::kShare;
    double value = 1;
  };
  struct Entry {
    Column is;
    Expression wish, minimum{"0", Kind::kPixels, 0}, maximum{"-1", Kind::kPixels, -1};
    int32_t width = 0, smallest = 0, largest = -1;  // -1: none
  };

  static std::optional<Expression> Read(const string& text);  // none: raised
  static std::optional<Expression> ReadLimit(const string& text, const char* refusal);
  static int32_t Evaluate(const Expression& expression, int32_t available);
  static void Rewrite(Expression& expression, int32_t width, int32_t available);  // no shares
  double SumOfShares() const;
  bool CanResize(int column) const {
    return columns_[column].is.userResizable && (shares_ <= 0 || column + 1 < count_);
  }
  int32_t WidthAsShare(int column) const;  // of the last one: before it took what rounding left
  void RewriteExpressions(int first, int end, int32_t available);

  std::array<Entry, kMost> columns_;
  int count_ = 1;
  double shares_ = 0;  // what those of the shown columns add up to
  int32_t lastWidthAsShare_ = 0;
};
}  // namespace qz
