// Columns of a list as objects.
#include "listbox/ListColumn.h"

#include "listbox/ListTest.h"
#include "listbox/panes.h"
#include "qzruntime/listbox/ListColumn.h"

namespace qz {
namespace {
// Picks which of a column's three widths a width getter or setter means: its own, the smallest or
// the largest one allowed.
enum { kOwn, kSmallest, kLargest };

// Fixture with three columns of widths 50, 2* and 1* in 170 pixels. The fixed 50 goes off first,
// and the remaining 120 are shared 2 to 1, so that the columns begin with 50, 80 and 40 pixels.
// The expectations below follow from that sum.
class ListColumns : public ListTest {
 protected:
  void SetUp() override {
    ListTest::SetUp();
    listColumnCountSetter(list.get(), 0, 3);
    Show();
    Reset();
  }
  void Reset() { SetWidths("50, 2*, 1*"); }  // of 170 pixels
  void SetWidths(const char* widths) { listColumnWidthsSetter(list.get(), 0, string(widths).storage()); }
  std::string Widths() { return std::string(string::Adopt(listColumnWidthsGetter(list.get(), 0)).Bytes()); }
  // Reads the widths that the pane has worked out, whereas Widths reads the expressions they came
  // from. A test that checks both sees whether the one followed the other.
  std::string Pixels() {
    const Columns& columns = PaneOf<RuntimeListbox>(list.get())->GetColumns();
    std::string all;
    for (int i = 0; i < columns.Count(); ++i) all += (i ? " " : "") + std::to_string(columns.Width(i));
    return all;
  }
  Object Column(int32_t column) { return Object::Adopt(listColumnGetter(list.get(), column)); }
  static Object New() { return Object::Adopt(CreateInstance(ListColumnClass())); }
  void Assign(int32_t column, const Object& given) { listColumnSetter(list.get(), column, given.get()); }
  static std::string Expression(const Object& column, int whose) {
    return std::string(string::Adopt(listColWidthExpressionGetter(column.get(), whose)).Bytes());
  }
  static void SetExpression(const Object& column, int whose, const char* text) {
    listColWidthExpressionSetter(column.get(), whose, string(text).storage());
  }
};

TEST_F(ListColumns, ShowAndChangeTheColumnAsItIs) {
  const Object first = Column(0), second = Column(1);
  // The three expressions joined: "2*" for its own width, then "0" and "-1", which a column has as
  // smallest and largest while none is set.
  EXPECT_EQ(Expression(second, kOwn) + Expression(second, kSmallest) + Expression(second, kLargest), "2*0-1");
  EXPECT_EQ(listColWidthActualGetter(second.get(), kOwn), 80);
  EXPECT_EQ(listColWidthActualGetter(second.get(), kLargest), -1);
  // An expression shares the rest anew: 170 - 80 leaves 90, which makes 60 and 30.
  SetExpression(first, kOwn, "80");
  EXPECT_EQ(Pixels(), "80 60 30");
  EXPECT_EQ(listColWidthActualGetter(second.get(), kOwn), 60);
  // A width in pixels is settled with the next column alone: the first gives up 10, the second
  // grows from 60 to 70, and the third stays at 30.
  listColWidthActualSetter(first.get(), kOwn, 70);
  EXPECT_EQ(Pixels(), "70 70 30");
  SetExpression(first, kSmallest, "20"), listColWidthActualSetter(first.get(), kLargest, 90);
  EXPECT_EQ(listColWidthActualGetter(first.get(), kSmallest), 20);
  EXPECT_EQ(Expression(first, kLargest), "90");
  listColUserResizableSetter(first.get(), 0, 1);
  EXPECT_EQ(listColUserResizableGetter(Column(0).get(), 0), 1);

  // A refused expression raises and leaves the column with the "70" that the width in pixels gave
  // it.
  EXPECT_EQ(Caught([&] { SetExpression(first, kOwn, "wide"); }), "UnsupportedFormatException");
  EXPECT_EQ(Expression(first, kOwn), "70");
  const Object last = Column(2);
  // With only one column left, the object for the third has nothing to show and raises. Once the
  // list is closed it no longer raises, but answers from what it kept.
  listColumnCountSetter(list.get(), 0, 1);
  EXPECT_EQ(Caught([&] { Expression(last, kOwn); }), "OutOfBoundsException");
  EXPECT_EQ(Caught([&] { SetExpression(last, kOwn, "1*"); }), "OutOfBoundsException");
  ControlClose(list.get());
  EXPECT_EQ(Expression(last, kOwn), "1*") << "as it was when it was asked for";
  EXPECT_FALSE(Column(0));
}

TEST_F(ListColumns, CanBeNamedUpToTheOneBehindTheLast) {
  // With three columns, -1 to 3 can be named, so -2 and 4 are the nearest that raise, for reading
  // and for assigning.
  for (int32_t column : {-2, 4}) {
    EXPECT_EQ(Caught([&] { Column(column); }), "OutOfBoundsException") << column;
    EXPECT_EQ(Caught([&] { Assign(column, New()); }), "OutOfBoundsException") << column;
  }
  EXPECT_TRUE(Column(3));
  // With 64 columns the place behind the last, 64, raises as well, so there the last index is 63.
  listColumnCountSetter(list.get(), 0, 64);
  EXPECT_TRUE(Column(63));
  EXPECT_EQ(Caught([&] { Column(64); }), "OutOfBoundsException");
}

// Each case sets something in a new object and assigns that to column 0. Of a width set twice, the
// later one counts: 30 and then 60 pixels takes 10 from the neighbour's 80, and 70 beside 40 is
// 1.75*. In the other order 30 is left, and 140 is shared as 93 and 47.
TEST_F(ListColumns, AreAssignedAsFarAsTheyWereSet) {
  struct {
    std::function<void(const Object& made)> set;
    const char *widths, *pixels;
  } cases[] = {
      {[](const Object&) {}, "50, 2*, 1*", "50 80 40"},
      {[](const Object& made) { SetExpression(made, kSmallest, "5"); }, "50, 2*, 1*", "50 80 40"},
      {[](const Object& made) { SetExpression(made, kOwn, "30"); }, "30, 2*, 1*", "30 93 47"},
      {[](const Object& made) { SetExpression(made, kOwn, "30"), listColWidthActualSetter(made.get(), kOwn, 60); },
       "60, 1.75*, 1*", "60 70 40"},
      {[](const Object& made) { listColWidthActualSetter(made.get(), kOwn, 60), SetExpression(made, kOwn, "30"); },
       "30, 2*, 1*", "30 93 47"},
      {[&](const Object&) { Assign(0, Column(1)); }, "2*, 2*, 1*", "68 68 34"},
  };
  // Reset comes first in each round, since a case may have changed the neighbours of column 0,
  // too.
  for (size_t i = 0; i < std::size(cases); ++i) {
    Reset();
    const Object made = New();
    cases[i].set(made);
    Assign(0, made);
    EXPECT_EQ(Pixels(), cases[i].pixels) << i;
    EXPECT_EQ(Widths(), cases[i].widths) << i;
  }
  Assign(0, {});
  const Object shares = New();
  // An object that belongs to no list takes the share as a smallest width; the list refuses it
  // when it is assigned.
  SetExpression(shares, kSmallest, "1*");
  EXPECT_EQ(Caught([&] { Assign(0, shares); }), "UnsupportedFormatException");
}

// The object for column -1 changes all columns at once, but has no width in pixels to answer. It
// remembers what was set in it: assigned again after Reset, it brings back the 40s.
TEST_F(ListColumns, CanStandForAll) {
  const Object all = Column(-1);
  EXPECT_EQ(Caught([&] { listColWidthActualGetter(all.get(), kOwn); }), "OutOfBoundsException");
  Assign(-1, all);
  EXPECT_EQ(Pixels(), "50 80 40") << "nothing was set in it";
  SetExpression(all, kOwn, "40");
  EXPECT_EQ(Pixels(), "40 40 40");
  Reset();
  Assign(-1, all);
  EXPECT_EQ(Pixels(), "40 40 40");
  ControlClose(list.get());
  EXPECT_EQ(Expression(all, kOwn) + Expression(all, kSmallest) + Expression(all, kLargest), "400-1");
}

TEST_F(ListColumns, AreDrawnAgainOnlyWhenTheyChange) {
  const Object first = Column(0);
  Yield();
  // Runs the act, notes whether a window then waits to be drawn, and yields so that the next act
  // begins without that update.
  auto isDrawn = [&](const std::function<void()>& act) {
    act();
    const bool is = AnyWindowNeedsUpdate();
    Yield();
    return is;
  };
  EXPECT_FALSE(isDrawn([&] { SetExpression(first, kOwn, "50"), listColWidthActualSetter(first.get(), kOwn, 50); }));
  EXPECT_FALSE(isDrawn([&] { Assign(0, first); }));
  EXPECT_TRUE(isDrawn([&] { SetExpression(first, kOwn, "51"); }));
}
}  // namespace
}  // namespace qz
