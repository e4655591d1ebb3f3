#include "listbox/Columns.h"

#include <gtest/gtest.h>

#include <sstream>
#include <vector>

#include "support/Caught.h"

namespace qz {
namespace {
struct Layout {
  explicit Layout(std::vector<const char*> expressions, int32_t available) : columns(available), available(available) {
    columns.SetCount(static_cast<int>(expressions.size()));
    for (size_t i = 0; i < expressions.size(); ++i)
      EXPECT_TRUE(columns.SetWidthExpression(static_cast<int>(i), expressions[i], available)) << expressions[i];
    columns.Calculate(available);
  }
  std::string Widths() const {
    std::ostringstream text;
    for (int i = 0; i < columns.Count(); ++i) text << (i ? " " : "") << columns.Width(i);
    return text.str();
  }
  std::string Expressions() const {
    std::string text;
    for (int i = 0; i < columns.Count(); ++i) text += (i ? " " : "") + std::string(columns.WidthExpression(i).Bytes());
    return text;
  }
  Columns columns;
  int32_t available;
};

TEST(Columns, ComputeWidths) {
  struct {
    std::vector<const char*> expressions;
    int32_t available;
    const char* widths;
  } cases[] = {
      {{"100", "25%", ""}, 400, "100 100 200"},
      {{"1*", "2*", "1*"}, 403, "100 201 102"},
      {{"*", "0*", "50"}, 400, "350 0 50"},
      {{"300", "300", "*"}, 400, "300 300 0"},
      {{"300", "*", "300", "*"}, 400, "300 0 300 0"},
      {{"-1", "29%"}, 100, "0 28"},
      {{"0*", "20"}, 100, "0 20"},
      {{"99999999999", "99999999999", "*"}, 400, "2147483647 2147483647 0"},
      {{"1e300*", "*"}, 400, "400 0"},
      {{"1e999*", "1e999*", "1e999%"}, 0, "0 0 0"},
      {{"*", "*"}, -2, "0 0"},
  };
  for (auto& c : cases) EXPECT_EQ(Layout(c.expressions, c.available).Widths(), c.widths) << c.expressions[0];

  Layout wide(std::vector<const char*>(Columns::kMost, "600"), 400);
  EXPECT_EQ(wide.columns.Left(55), 33000) << "edges have more than 16 bits";
  EXPECT_EQ(wide.columns.Left(Columns::kMost), wide.columns.TotalWidth());
}

TEST(Columns, RefuseWhatIsNoWidth) {
  Layout list({"100", "50%"}, 400);
  auto refused = [](auto set) {
    string message;
    const Object exception = CatchException([&] { EXPECT_FALSE(set()); });
    if (exception) message = string(reinterpret_cast<RuntimeException*>(exception.get())->message);
    return std::string(message.Bytes());
  };
  EXPECT_EQ(refused([&] { return list.columns.SetWidthExpression(0, "abc", 400); }), "Unrecognized expression 'abc'");
  EXPECT_EQ(refused([&] { return list.columns.SetMinimumExpression(0, "2*", 400); }),
            "MinWidthExpression doesn't support the Asterisk ('*') format.");
  EXPECT_EQ(refused([&] { return list.columns.SetMaximumExpression(0, "", 400); }),
            "MaxWidthExpression doesn't support the Asterisk ('*') format.");
  EXPECT_EQ(list.Widths() + " " + list.Expressions(), "100 200 100 50%");
}

TEST(Columns, TakeWidthsInPixels) {
  struct {
    std::vector<const char*> expressions;
    int column, width;
    const char *widths, *after;
  } cases[] = {
      {{"1*", "1*"}, 0, 150, "150 250", "1* 1.666667*"},
      {{"100", "50%"}, 0, 120, "120 200", "120 50%"},
      {{"100", "50%"}, 1, 100, "100 100", "100 25%"},
      {{"100", "*", "*"}, 0, 200, "200 50 150", "200 1* 3*"},
      {{"100", "50%", "*"}, 0, 80, "80 220 100", "80 55% *"},
      {{"*", "*"}, 1, 10, "200 200", "* *"},  // the last one has what is left
      {{"*", "*", "*", "*"}, 0, 250, "250 0 50 100", "5* 0* 1* 2*"},
      {{"*", "0", "*"}, 0, 300, "300 0 100", "3* 0 1*"},
      {{"*", "*"}, 0, 500, "400 0", "1* 0*"},
      {{"100", "*"}, 0, 500, "500 0", "500 0*"},  // it has to be scrolled
      {{"*", "*"}, 0, -20, "0 400", "0* 1*"},
      {{"100", "50%"}, 0, -20, "0 200", "0 50%"},
  };
  for (auto& c : cases) {
    Layout list(c.expressions, 400);
    list.columns.SetWidth(c.column, c.width, 400);
    EXPECT_EQ(list.Widths(), c.widths) << c.after;
    EXPECT_EQ(list.Expressions(), c.after);
  }
}

TEST(Columns, TakeLimitsInPixels) {
  Layout list({"*", "*"}, 400);
  list.columns.SetMinimumExpression(0, "25%", 400);
  list.columns.SetMinimum(0, 50, 400);
  list.columns.SetMaximum(0, 300, 400);
  EXPECT_EQ(list.columns.MinimumExpression(0).Bytes(), "12.5%");
  EXPECT_EQ(list.columns.MaximumExpression(0).Bytes(), "300");
  list.columns.Calculate(800);
  EXPECT_EQ(list.columns.Minimum(0), 100);
  EXPECT_EQ(list.columns.Maximum(0), 300);
  list.columns.SetMaximum(0, -1, 800);
  list.columns.Calculate(800);
  EXPECT_EQ(list.columns.Maximum(0), -1) << "none";
}

TEST(Columns, HoldDraggedWidths) {
  struct {
    std::vector<const char*> expressions;
    const char *smallest, *largest;  // of both columns
    int32_t width, x;
    WidthLimit limit;
    int32_t held;
  } cases[] = {
      {{"100", "100"}, "50", "150", 120, 120, WidthLimit::kNone, 120},
      {{"100", "100"}, "50", "150", 20, 20, WidthLimit::kSmallest, 50},
      {{"100", "100"}, "50", "150", 190, 190, WidthLimit::kLargest, 150},
      {{"100", "100"}, "50", "-1", 9000, 9000, WidthLimit::kNone, 9000},
      {{"*", "*"}, "50", "-1", 380, 380, WidthLimit::kLargest, 350},
      {{"*", "*"}, "0", "250", 120, 120, WidthLimit::kSmallest, 150},
      {{"*", "*"}, "0", "-1", -20, -20, WidthLimit::kSmallest, 0},
  };
  for (auto& c : cases) {
    Layout list(c.expressions, 400);
    for (int i = 0; i < 2; ++i) {
      list.columns.SetMinimumExpression(i, c.smallest, 400);
      list.columns.SetMaximumExpression(i, c.largest, 400);
    }
    int32_t width = c.width;
    EXPECT_EQ(list.columns.Limit(0, width, c.x, 400), c.limit) << c.width;
    EXPECT_EQ(width, c.held) << c.width;
  }
}

TEST(Columns, HaveHeadings) {
  Layout list({"", "", ""}, 400);
  list.columns.SetHeading(-1, "Name\tSize\rmore\tof\tit");
  EXPECT_EQ(list.columns.Heading(-1).Bytes(), "Name\tSize\t2");
  list.columns.SetHeading(1, "");
  EXPECT_EQ(list.columns.Heading(1).Bytes(), "1");
}
}  // namespace
}  // namespace qz
