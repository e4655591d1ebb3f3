/*
 * Turns width texts such as "120", "25%" and "2*" into pixel widths, and pixel widths back into
 * such texts. Read makes an expression of a text, and Calculate gives fixed and percent columns
 * their width before the shares divide what is left. SetWidth goes the other way: it changes
 * widths first and then rewrites the expressions from them. A sum of shares above 0 means that the
 * columns fill the list together, so one column's new width is taken from those to its right.
 * Widths and limits depend on the available width, so Calculate has to run again when that
 * changes.
 */
#include "listbox/Columns.h"

#include <algorithm>
#include <limits>

#include "qzruntime/runtime/numbers.h"
#include "qzruntime/strings/numbertexts.h"
#include "runtime/ObjectModel/ExceptionClasses.h"
#include "runtime/ObjectModel/RuntimeExceptionFoundation.h"
#include "strings/fields.h"
#include "strings/numbertext.h"

namespace qz {
namespace {
int32_t ToPixels(double width) { return RuntimeCvtReal64ToSInt32(width); }  // whole ones
// Sums of widths are made in 64 bits and clamped here, so that they cannot wrap to a negative
// width.
int32_t ToPixels(int64_t width) { return static_cast<int32_t>(std::clamp<int64_t>(width, INT32_MIN, INT32_MAX)); }

bool Refuse(const string& message) {
  return RaiseExceptionClassWMessage(UnsupportedFormatExceptionClass(), message, 0);
}
string Number(double value) { return string::Adopt(StringStrDouble(value)); }
}  // namespace

// ---- Expressions ----

std::optional<Columns::Expression> Columns::Read(const string& given) {
  if (given.empty()) return Expression{};
  const string text = given.GetUTF8String();
  constexpr double kLargest = std::numeric_limits<double>::max() / kMost;  // all of them still add up to a number
  Expression read{text, Kind::kShare, std::min(StringVal(text.storage()), kLargest)};
  // The last character alone decides the kind: "50%" is percent, "120" pixels and "2*" a share.
  const char last = text.Bytes().back();
  if (last == '%') {
    read.kind = Kind::kPercent;
  } else if (last >= '0' && last <= '9') {
    read.kind = Kind::kPixels;
  } else if (last != '*') {
    Refuse("Unrecognized expression '" + text + "'");
    return std::nullopt;
  } else if (text.Length() == 1) {
    // A lone "*" has no number to read and counts as "1*".
    read.value = 1;
  }
  return read;
}

std::optional<Columns::Expression> Columns::ReadLimit(const string& text, const char* refusal) {
  std::optional<Expression> read = Read(text);
  // If Read failed it has already raised its exception, so none is handed on without a second one.
  if (!read || read->kind != Kind::kShare) return read;
  Refuse(refusal);
  return std::nullopt;
}

int32_t Columns::Evaluate(const Expression& expression, int32_t available) {
  const double value = std::max(expression.value, 0.0);
  if (expression.kind == Kind::kPercent) return ToPixels(available * (value / 100));
  // A share has no width of its own, as that depends on the other columns; it gets 0 until
  // Calculate divides the rest.
  return expression.kind == Kind::kPixels ? ToPixels(value) : 0;
}

bool Columns::SetWidthExpression(int column, const string& text, int32_t available) {
  std::optional<Expression> read = Read(text);
  // Text that cannot be read leaves the column untouched.
  if (!read) return false;
  Entry& entry = columns_[column];
  entry.wish = *read;
  // Here 29% of 100 pixels are 29; calculated with the others they are 28.
  if (read->kind == Kind::kPercent) entry.width = ToPixels(available * std::max(read->value, 0.0)) / 100;
  if (read->kind == Kind::kPixels) entry.width = Evaluate(*read, available);
  // Must be summed anew before the test, as this column may have become the first share or ceased
  // to be the last.
  shares_ = SumOfShares();
  if (shares_ > 0) Calculate(available);
  return true;
}

bool Columns::SetMinimumExpression(int column, const string& text, int32_t available) {
  auto read = ReadLimit(text, "MinWidthExpression doesn't support the Asterisk ('*') format.");
  if (!read) return false;
  columns_[column].minimum = *read;
  // The limits are only stored; the present width is not adjusted to them. A negative minimum
  // becomes 0.
  columns_[column].smallest = Evaluate(*read, available);
  return true;
}

bool Columns::SetMaximumExpression(int column, const string& text, int32_t available) {
  auto read = ReadLimit(text, "MaxWidthExpression doesn't support the Asterisk ('*') format.");
  if (!read) return false;
  columns_[column].maximum = *read;
  // -1 means that there is no maximum, and any negative value is stored as that.
  columns_[column].largest = read->value < 0 ? -1 : Evaluate(*read, available);
  return true;
}

// ---- Widths ----

int32_t Columns::Left(int column) const {
  int64_t left = 0;
  for (int i = 0; i < column; ++i) left += columns_[i].width;
  return ToPixels(left);
}
// Left adds up the columns before the given one, so the count itself gives the sum of all.
int32_t Columns::TotalWidth() const { return Left(count_); }

double Columns::SumOfShares() const {
  double sum = 0;
  // Negative shares count as 0, just as Calculate treats them; otherwise the parts would not add
  // up to the rest.
  for (int i = 0; i < count_; ++i)
    if (columns_[i].wish.kind == Kind::kShare) sum += std::max(columns_[i].wish.value, 0.0);
  return sum;
}

void Columns::Calculate(int32_t available) {
  int64_t rest = available;
  for (int i = 0; i < count_; ++i) {
    Entry& entry = columns_[i];
    // Shares get 0 in this pass, so rest ends as what the pixel and percent columns leave over.
    entry.width = Evaluate(entry.wish, available);
    entry.smallest = Evaluate(entry.minimum, available);
    entry.largest = entry.maximum.value < 0 ? -1 : Evaluate(entry.maximum, available);
    rest -= entry.width;
  }
  shares_ = SumOfShares();
  if (shares_ <= 0) return;
  // Fixed columns may be wider than the list; the shares then get 0 and not a negative width.
  rest = std::max<int64_t>(rest, 0);
  // With 300 available and "60", "1*", "2*", rest is 240 and unit 80, so the shares become 80 and
  // 160.
  const double unit = static_cast<double>(rest) / shares_;
  for (int i = 0; i < count_; ++i) {
    Entry& entry = columns_[i];
    if (entry.wish.kind != Kind::kShare) continue;
    entry.width = static_cast<int32_t>(
        std::min<int64_t>(ToPixels(unit * std::max(entry.wish.value, 0.0)), std::max<int64_t>(rest, 0)));
    // A last column of shares takes all that is left, so that rounding leaves no gap: three times
    // "1*" in 100 gives 33, 33 and 34. Its width by proportion, 33, is kept apart.
    if (i == count_ - 1) {
      lastWidthAsShare_ = entry.width;
      entry.width = ToPixels(rest);
    }
    rest -= entry.width;
  }
}

int32_t Columns::WidthAsShare(int column) const {
  // With the extra pixels of the last column, equal shares would be rewritten as unequal ones.
  return column == count_ - 1 ? lastWidthAsShare_ : columns_[column].width;
}

void Columns::Rewrite(Expression& expression, int32_t width, int32_t available) {
  if (expression.kind == Kind::kPixels) expression = {ultoa(width), Kind::kPixels, static_cast<double>(width)};
  // Without available width a percentage cannot be calculated, so the old one stays. Otherwise 75
  // of 300 becomes 25 percent.
  if (expression.kind == Kind::kPercent && available > 0) {
    const string percent = Number(width * 100.0 / available);
    // The value is read back from the text, so that both stand for the same number.
    expression = {percent + "%", Kind::kPercent, StringVal(percent.storage())};
  }
}

// Those of shares keep their proportions: the narrowest one is "1*".
void Columns::RewriteExpressions(int first, int end, int32_t available) {
  bool changesShares = false;
  for (int i = first; i < end; ++i) {
    Rewrite(columns_[i].wish, columns_[i].width, available);
    changesShares |= columns_[i].wish.kind == Kind::kShare;
  }
  // Pixels and percentages are rewritten just from first up to end, but shares are relative: if
  // one changes, all are written anew.
  if (!changesShares) return;
  int32_t unit = 0;
  for (int i = 0; i < count_; ++i)
    if (const int32_t width = WidthAsShare(i); columns_[i].wish.kind == Kind::kShare && width > 0)
      unit = unit ? std::min(unit, width) : width;
  for (int i = 0; i < count_; ++i) {
    Expression& wish = columns_[i].wish;
    if (wish.kind != Kind::kShare) continue;
    // If no share has a width, unit is still 0, and dividing by 1 makes them all 0.
    const string share = Number(static_cast<double>(WidthAsShare(i)) / std::max(unit, 1));
    wish = {share + "*", Kind::kShare, StringVal(share.storage())};
  }
}

bool Columns::SetWidth(int column, int32_t width, int32_t available) {
  Entry& entry = columns_[column];
  width = std::max(width, 0);
  int next = column + 1;
  if (shares_ > 0) {
    // The last column has none to its right that could give or take pixels.
    if (next >= count_) return false;
    int64_t missing = int64_t{width} - entry.width;
    for (; next < count_ && missing; ++next) {
      // From 100, 30, 50 the first is to become 150: the second gives 30, the third 20. When the
      // column shrinks, missing is negative and the next one takes it all.
      const int64_t given = std::min<int64_t>(missing, columns_[next].width);
      columns_[next].width = ToPixels(columns_[next].width - given);
      // Has to follow the width, since the last column's share is rewritten from it.
      if (next == count_ - 1) lastWidthAsShare_ = ToPixels(std::max<int64_t>(lastWidthAsShare_ - given, 0));
      missing -= given;
    }
    if (entry.wish.kind == Kind::kShare) width = ToPixels(width - missing);  // all of them fill the list
  }
  entry.width = width;
  // Needs the new widths, and next is now behind the last column that was changed.
  RewriteExpressions(column, next, available);
  return true;
}

void Columns::SetMinimum(int column, int32_t width, int32_t available) {
  columns_[column].smallest = width;
  // The limit keeps its kind: one given in percent is written in percent again.
  Rewrite(columns_[column].minimum, width, available);
}
void Columns::SetMaximum(int column, int32_t width, int32_t available) {
  // Anything below -1 becomes -1, the mark for no maximum.
  columns_[column].largest = std::max(width, -1);
  Rewrite(columns_[column].maximum, width, available);
}

int Columns::ResizedBy(int column) const {
  int resized = CanResize(column) ? column : -1;
  if (columns_[column].wish.kind == Kind::kShare) return resized;
  // Columns without width share this one's right edge, and the last of them that can be resized
  // wins. With widths 50, 0, 0, 40, all resizable, column 0 answers 2.
  for (int i = column + 1; i < count_ && columns_[i].width <= 0; ++i)
    if (CanResize(i)) resized = i;
  return resized;
}

WidthLimit Columns::Limit(int column, int32_t& width, int32_t x, int32_t available) const {
  const Entry& entry = columns_[column];
  // Both bounds start at the wish, so one that no test moves changes nothing.
  int64_t wished = width, low = width, high = width;
  WidthLimit limit = WidthLimit::kNone;
  if (wished <= entry.smallest) {
    low = entry.smallest;
    limit = WidthLimit::kSmallest;
  } else if (entry.largest != -1 && wished >= entry.largest) {
    high = entry.largest;
    limit = WidthLimit::kLargest;
  }
  if (const int next = column + 1; shares_ > 0 && next < count_) {
    const Entry& other = columns_[next];
    const int64_t both = int64_t{entry.width} + WidthAsShare(next);
    // What the neighbour would keep. With widths 100 and 60, its minimum 20 and a wish of 150,
    // that is 10, so the wish is lowered to 140.
    const int64_t left = both - wished;
    if (left < 1 || left <= other.smallest) {
      high = std::min(high, both - other.smallest);
      limit = WidthLimit::kLargest;
    } else if (other.largest != -1 && left >= other.largest) {
      low = std::max(low, both - other.largest);
      limit = WidthLimit::kSmallest;
    }
    // Outside the list, the wish is moved back by as much as x is beyond the edge: x 310 of 300
    // takes off 10.
    if (x <= 0) {
      wished -= x;
      limit = WidthLimit::kSmallest;
    } else if (x > available) {
      wished += available - x;
      limit = WidthLimit::kLargest;
    }
  }
  // Only the bound that limit names is applied, and a later test replaces what an earlier one
  // found.
  if (limit == WidthLimit::kSmallest) wished = std::max(wished, low);
  if (limit == WidthLimit::kLargest) wished = std::min(wished, high);
  width = ToPixels(wished);
  return limit;
}

// ---- Headings ----

void Columns::SetHeading(int column, const string& text) {
  if (column != -1) {
    // A column without heading text shows its number, counted from 0.
    columns_[column].is.heading = text.empty() ? ultoa(column) : text;
    return;
  }
  const string line = nthField(text, "\r", 1);
  // nthField counts from 1, columns from 0. Only the first line of the text is used.
  for (int i = 0; i < count_; ++i) SetHeading(i, nthField(line, "\t", i + 1));
}

string Columns::Heading(int column) const {
  if (column != -1) return columns_[column].is.heading;
  // The first heading stands before the loop, so that no tab leads the line.
  string all = columns_[0].is.heading;
  for (int i = 1; i < count_; ++i) all = all + "\t" + columns_[i].is.heading;
  return all;
}
}  // namespace qz
