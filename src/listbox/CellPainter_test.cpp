// How the cells of a list look, and which of them are drawn.
#include <chrono>
#include <random>

#include "listbox/ListTest.h"
#include "listbox/panes.h"
#include "platform/toolbox/Palette.h"
#include "qzruntime/graphics/RuntimeGraphics.h"
#include "qzruntime/graphics/runPicture.h"

namespace qz {
namespace {
// Each entry is "row,column " in the order of asking, four characters long while both numbers have
// one digit.
std::string painted;  // the cells whose background was asked for
// The handlers belong to a class that is made once and capture nothing, so they reach a test's own
// functions through these globals.
std::function<bool(RuntimeObject* graphics, int32_t row, int32_t column)> paintsBackground;
std::function<bool(RuntimeObject* graphics, int32_t row, int32_t column, int32_t x, int32_t y)> paintsText;

// Tests change the list, let it draw by Yield, and then compare pixels or the log of painted
// cells. Pixels come from the screen by Seen, or from a picture by SeenInPicture.
class ListDrawing : public ListTest {
 protected:
  // The rows are 20 points high, and five of them are seen. The content begins at 11, 11.
  static constexpr int kRow = 20, kFrame = 1, kCorner = 11, kWidth = 170, kHeight = 100;

  void SetUp() override { SetUpAt(1); }
  // Also called in the middle of a test, after TearDown, to start again on a display of another
  // scale.
  void SetUpAt(int scale) {
    Open(NewMemoryDisplay(400, 300, scale));
    this->scale = scale;
    log.clear();
    NewList();
  }
  void TearDown() override {
    // The functions capture a test's locals by reference, so they have to go before anything can
    // paint again.
    paintsBackground = nullptr, paintsText = nullptr;
    ListTest::TearDown();
  }
  void ShowPainting() {  // a list whose application may paint, too
    // Static, so the class is made at the first call and shared by all later lists.
    static RuntimeClass* const lists =
        Subclass("Painted", ListboxClass(),
                 {On(ListboxHooks.CellBackgroundPaint,
                     [](RuntimeObject*, RuntimeObject* g, int32_t row, int32_t column) -> uint8_t {
                       painted += std::to_string(row) + "," + std::to_string(column) + " ";
                       // Without a function of the test the answer is false, and the list's own
                       // background stays.
                       return paintsBackground && paintsBackground(g, row, column);
                     }),
                  On(ListboxHooks.CellTextPaint,
                     [](RuntimeObject*, RuntimeObject* g, int32_t row, int32_t column, int32_t x,
                        int32_t y) -> uint8_t { return paintsText && paintsText(g, row, column, x, y); })});
    // Top, left, bottom, right: 102 points high and 172 wide. Less the frame of one point on each
    // side that leaves 100 by 170, five rows of 20.
    list = Make(lists, {10, 10, 112, 182});
    Instance<ListboxControl>(list.get())->selectionType = 1;
    Instance<ListboxControl>(list.get())->defaultRowHeight = kRow;
    Instance<ListboxControl>(list.get())->headingIndex = -1;
    Show();
  }
  // The first Yield draws what was still waiting, so that the log holds only what the act itself
  // has caused.
  std::string PaintedAfter(const std::function<void()>& act) {
    Yield();
    painted.clear();
    act();
    Yield();
    return painted;
  }

  // Asked for each time, since a test may put another list in place of the first.
  RuntimeListbox& Pane() { return *PaneOf<RuntimeListbox>(list.get()); }
  std::vector<uint32_t> Seen() {  // the pixels of the rows
    Yield();
    const Surface screen = TheDisplay().Snapshot();
    const auto* pixels = reinterpret_cast<const uint32_t*>(cairo_image_surface_get_data(screen.get()));
    // Cairo gives the stride in bytes, and a pixel here takes four.
    const int stride = cairo_image_surface_get_stride(screen.get()) / 4;
    const Rect content = Pane().GetContentRect();
    std::vector<uint32_t> seen;
    // The content is in points of the window, so the window's place is added before scaling. At
    // scale 2 there are four pixels for each point.
    for (int v = (kTop + content.top) * scale; v < (kTop + content.bottom) * scale; ++v)
      for (int h = (kLeft + content.left) * scale; h < (kLeft + content.right) * scale; ++h)
        seen.push_back(pixels[v * stride + h] & 0xFFFFFF);
    // The pixels run line by line, without the highest byte, so that they can be compared with the
    // colours of the theme.
    return seen;
  }
  // The picture has one pixel for each point, so the result matches Seen at scale 1 only.
  std::vector<uint32_t> SeenInPicture() {  // the same, drawn there
    const auto picture = Object::Adopt(newPicture(200, 200, 32));
    const auto graphics = Object::Adopt(pictureGraphicsGetter(picture.get(), 0));
    RuntimeControlDrawInto(list.get(), graphics.get(), 0, 0);
    // The control is drawn at 0, 0 of the picture, so its own place in the window has to be taken
    // off.
    const Rect content = OffsetRect(Pane().GetContentRect(), -Pane().Bounds().left, -Pane().Bounds().top);
    std::vector<uint32_t> seen;
    for (int v = content.top; v < content.bottom; ++v)
      for (int h = content.left; h < content.right; ++h)
        seen.push_back(static_cast<uint32_t>(graphicsPixelGetter(graphics.get(), h, v)));
    return seen;
  }
  // Tells the first pixel that differs, for lists of equal length. With lines of 170 pixels, index
  // 345 is told as 5, 2.
  std::string Difference(const std::vector<uint32_t>& a, const std::vector<uint32_t>& b) {  // empty: none
    const Rect content = Pane().GetContentRect();
    const auto at = static_cast<int>(std::ranges::mismatch(a, b).in1 - a.begin());
    const int width = (content.right - content.left) * scale;
    std::ostringstream told;
    if (a != b) told << "at " << at % width << ", " << at / width << std::hex << ": " << a[at] << ", not " << b[at];
    return told.str();
  }
  // Points from the corner of a row that is not scrolled: In(1, 80) looks at 91, 34. It holds for
  // rows of 20 points alone.
  uint32_t In(int32_t row, int x, int y = 3) { return ColorAt(kCorner + x, kCorner + row * kRow + y); }
  // Texts are set from row 0 on, so the list has to be empty before. Each tells its place, such as
  // "2/1".
  void Fill(int32_t rows, int32_t columns) {
    listColumnCountSetter(list.get(), 0, columns);
    for (int32_t row = 0; row < rows; ++row) {
      AddRows("a");
      for (int32_t column = 0; column < columns; ++column)
        SetCell(row, column, (std::to_string(row) + "/" + std::to_string(column)).c_str());
    }
  }

  int scale = 1;
};

// ---- What is drawn again ----

// Whatever happens to a list: what it keeps of its rows is what it would draw now, also elsewhere.
TEST_F(ListDrawing, KeepsWhatItWouldDraw) {
  for (const int scale : {1, 2}) {
    if (scale == 2) TearDown(), SetUpAt(2);
    RuntimeObject* self = list.get();
    Show();
    Fill(20, 4);
    listVScrollBarSetter(self, 0, 1);
    // The fixed seed repeats the same changes in each run, so a failure at some step can be found
    // again.
    std::mt19937 numbers(7);
    // The limit must not be 0. Rows are removed only while there are more than eight, and there
    // are at least two columns, so both counts can be passed.
    auto random = [&](int32_t limit) { return static_cast<int32_t>(numbers() % static_cast<uint32_t>(limit)); };
    const std::vector<std::pair<const char*, std::function<void(int32_t row, int32_t column)>>> changes = {
        {"text", [&](int32_t row, int32_t column) { SetCell(row, column, std::to_string(numbers()).c_str()); }},
        {"border", [&](int32_t row, int32_t column) { listSetCellBorderRight(self, row, column, random(6)); }},
        {"border", [&](int32_t row, int32_t column) { listSetCellBorderBottom(self, row, column, random(6)); }},
        {"border", [&](int32_t row, int32_t column) { listSetCellBorderTop(self, row, column, random(6)); }},
        {"border", [&](int32_t row, int32_t column) { listSetCellBorderLeft(self, row, column, random(6)); }},
        {"grid", [&](int32_t, int32_t) { listHGridLinesSetter(self, 0, random(6)); }},
        {"grid", [&](int32_t, int32_t) { listVGridLinesSetter(self, 0, random(6)); }},
        {"scroll", [&](int32_t row, int32_t) { listScrollPositionSetter(self, 0, row); }},
        {"scroll", [&](int32_t, int32_t) { listScrollPositionSetter(self, 0, Pane().GetScrollRow() + 1); }},
        {"scroll sideways", [&](int32_t, int32_t) { listScrollPositionXSetter(self, 0, random(80)); }},
        {"widths",
         [&](int32_t, int32_t) {
           // Gives texts such as "57, 40, *, 50" or "57, 40, 30, 90", so that columns of a fixed
           // width and one that takes the rest come in turn.
           const std::string widths = std::to_string(20 + random(60)) + ", 40, " + (random(2) ? "*, 50" : "30, 90");
           listColumnWidthsSetter(self, 0, Text(widths).storage());
         }},
        {"columns", [&](int32_t, int32_t) { listColumnCountSetter(self, 0, 2 + random(4)); }},
        {"select", [&](int32_t row, int32_t) { listSelectionSetter(self, 0, row); }},
        {"select", [&](int32_t row, int32_t) { listSetSelected(self, row, random(2) != 0); }},
        {"focus", [&](int32_t, int32_t) { random(2) ? Pane().SetFocus() : InvalidateFocus(); }},
        {"insert", [&](int32_t row, int32_t) { RuntimeListInsertRow(self, row, Text("new").storage(), 0); }},
        {"remove", [&](int32_t row, int32_t) { listCountGetter(self, 0) > 8 ? RuntimeRemoveRow(self, row) : void(); }},
        {"check box", [&](int32_t row, int32_t column) { listCellTypeSetter(self, row, column, 1 + random(2)); }},
        {"check", [&](int32_t row, int32_t column) { listCellCheckSetter(self, row, column, random(2) != 0); }},
        {"press", [&](int32_t row, int32_t column) { Pane().ShowPressed(random(2) ? row : -1, column); }},
        {"alignment", [&](int32_t, int32_t column) { listColumnAlignmentSetter(self, column % 2, random(5)); }},
        {"bold", [&](int32_t row, int32_t column) { listSetCellBold(self, row, column, random(2) != 0); }},
        {"hierarchy", [&](int32_t, int32_t) { listHierarchicalSetter(self, 0, random(2) != 0); }},
        {"enable", [&](int32_t, int32_t) { controlEnabledSetter(self, 0, random(3) != 0); }},
        {"row height",
         [&](int32_t, int32_t) { listDefaultRowHeightSetter(self, 0, random(4) ? 20 : 7 + random(200)); }},
        {"size", [&](int32_t, int32_t) { RuntimeControlMove(self, 10, 10, 100 + random(80), 40 + random(80)); }}};
    std::string last;
    for (int step = 0; step < 250; ++step) {
      // One to three changes come between two looks, so that changes which are drawn together are
      // tried too.
      for (int i = random(3); i >= 0; --i) {
        const auto& [name, change] = changes[static_cast<size_t>(random(static_cast<int32_t>(changes.size())))];
        change(random(Count()), random(listColumnCountGetter(self, 0)));
        // Names the latest changes for the message of a failure; the oldest 20 characters go once
        // there are more than 60.
        last = last.substr(last.size() > 60 ? 20 : 0) + ", " + name;
      }
      // What drawing only the changed parts has led to. The same list drawn into a picture, and
      // then drawn entirely anew, must not differ from it.
      const std::vector<uint32_t> kept = Seen();
      if (scale == 1) {
        ASSERT_EQ(Difference(kept, SeenInPicture()), "") << step << last;
      }
      // Minus one stands for all rows and all columns, so nothing that was kept is used for the
      // next look.
      listInvalidateCell(self, -1, -1);
      ASSERT_EQ(Difference(kept, Seen()), "") << step << last;
    }
  }
}

// What a program sets is seen as if all had been drawn anew.
TEST_F(ListDrawing, ShowsWhatIsSet) {
  RuntimeObject* self = list.get();
  listHasHeadingSetter(self, 0, 1);
  // The bars are kept in sight, so that the later changes to them can be seen.
  listAutoHideScrollbarSetter(self, 0, 0);
  listHScrollBarSetter(self, 0, 1), listVScrollBarSetter(self, 0, 1);
  Show();
  Fill(9, 3);
  // Takes the bytes of the whole display, 300 lines at scale 1, because headings and scroll bars
  // lie outside the rows.
  auto screen = [&] {
    Yield();
    const Surface seen = TheDisplay().Snapshot();
    const unsigned char* pixels = cairo_image_surface_get_data(seen.get());
    return std::vector(pixels, pixels + cairo_image_surface_get_stride(seen.get()) * 300);
  };
  const auto picture = Object::Adopt(newPicture(16, 16, 32));
  // The order matters, as each change starts from what the earlier ones have left: the direction
  // needs the sorted column, and the picture needs the row added just before.
  const std::pair<const char*, std::function<void()>> changes[] = {
      {"a heading", [&] { listSetHeading(self, 1, Text("New").storage()); }},
      {"the headings", [&] { listSetHeading(self, -1, Text("A\tB\tC").storage()); }},
      {"a row", [&] { SetCell(1, -1, "x\ty\tz"); }},
      {"a column", [&] { SetCell(-1, 1, "a\tb\rc\td"); }},
      {"its order", [&] { listHeadingIndexSetter(self, 0, 0); }},
      {"the direction of that", [&] { listColumnSortDirectionSetter(self, 0, -1); }},
      {"no order", [&] { listSortedColumnSetter(self, 0, -1); }},
      {"the order of an empty list", [&] { RuntimeListEmpty(self), Yield(), listHeadingIndexSetter(self, 0, 1); }},
      {"no heading", [&] { listHeadingIndexSetter(self, 0, -1); }},
      {"a picture", [&] { AddRows("a b c"), listSetRowPicture(self, 0, picture.get()); }},
      {"what has been drawn into it",
       [&] {
         // The same picture is set again with other pixels in it. Comparing the picture objects
         // alone would miss that.
         graphicsPixelSetter(Object::Adopt(pictureGraphicsGetter(picture.get(), 0)).get(), 8, 8, 0xFF0000);
         listSetRowPicture(self, 0, picture.get());
       }},
      {"wider scroll bars", [&] { listScrollbarWidthSetter(self, 0, 25); }},
      {"no scroll bar", [&] { listSelectionSetter(self, 0, 1), listHScrollBarSetter(self, 0, 0); }},
  };
  std::vector<unsigned char> before = screen();
  for (const auto& [name, change] : changes) {
    change();
    const std::vector<unsigned char> after = screen();
    EXPECT_TRUE(after != before) << name;
    // Hiding and showing the pane has it drawn anew. If that looks different, the change itself
    // had left something old on the screen.
    Pane().ShowPane(false);
    Yield();
    Pane().ShowPane(true);
    before = screen();
    EXPECT_TRUE(after == before) << name;
  }
}

// Then there is room left of the first column.
TEST_F(ListDrawing, ScrollsBeyondItsLeftEdge) {
  Show();
  Fill(5, 2);
  // The columns take 400 points and 170 are seen, so there is enough to scroll to all the places
  // below.
  listColumnWidthsSetter(list.get(), 0, string("200, 200").storage());
  // From 0 and 20 a part of the columns stays in sight on the way to -50. From 200 and 210 the way
  // is longer than the view, and nothing that was seen remains.
  for (const int32_t before : {0, 20, 200, 210}) {
    listScrollPositionXSetter(list.get(), 0, before);
    Yield();
    listScrollPositionXSetter(list.get(), 0, -50);
    const std::vector<uint32_t> seen = Seen();
    EXPECT_EQ(Difference(seen, SeenInPicture()), "") << before;
    // One step for each line of pixels; the first 50 of it lie left of the first column.
    for (size_t i = 0; i < seen.size(); i += kWidth)
      ASSERT_EQ(std::count(&seen[i], &seen[i] + 50, uint32_t{theme::kField}), 50) << before;
  }
}

// Expects nothing of the pixels: it passes if extreme numbers can be set and drawn at all. The
// settings add up, so they also meet each other.
TEST_F(ListDrawing, TakesAnyNumber) {
  Show();
  Fill(3, 3);
  listHGridLinesSetter(list.get(), 0, 2);
  for (const int32_t number : {INT32_MAX, INT32_MIN, 2'000'000'000, 40'000, 0}) {
    for (auto set : {listScrollPositionSetter, listScrollPositionXSetter, listDefaultRowHeightSetter}) {
      set(list.get(), 0, number);
      listInvalidateCell(list.get(), 1, 1);
      // Negative numbers become 0, since an index below -1 raises an exception.
      listInvalidateCell(list.get(), std::max(number, 0), std::max(number, 0));
      Seen();
    }
    const std::string width = std::to_string(std::max(number, 0));
    listColumnWidthsSetter(list.get(), 0, Text(width + ", " + width + ", 10").storage());
    listColumnAlignmentOffsetSetter(list.get(), 1, number);
    // Gives 3 for INT32_MAX, the one odd number here, and 2 for the others.
    listColumnAlignmentSetter(list.get(), 1, 2 + number % 2);
    Seen();
  }
}

TEST_F(ListDrawing, AsksForWhatComesIntoViewAlone) {
  ShowPainting();
  Fill(7, 2);
  // Rows 0 to 4 were in sight, so 5 is the only new one.
  EXPECT_EQ(PaintedAfter([&] { listScrollPositionSetter(list.get(), 0, 1); }), "5,0 5,1 ");
  // The view goes from rows 1 to 5 to rows 3 to 7. Row 7 doesn't exist, as the list ends with 6,
  // but its place is asked for too.
  EXPECT_EQ(PaintedAfter([&] { listScrollPositionSetter(list.get(), 0, 3); }), "6,0 6,1 7,0 7,1 ")
      << "also below the last row";
  EXPECT_EQ(PaintedAfter([&] { SetCell(4, 1, "x"); }), "4,0 4,1 ") << "the row may look different by it";
  EXPECT_EQ(PaintedAfter([&] { SetCell(0, 1, "x"); }), "") << "nobody sees it";
  EXPECT_EQ(PaintedAfter([&] { listSelectionSetter(list.get(), 0, 5); }), "5,0 5,1 ");
  // All rows in sight, but the first column alone.
  EXPECT_EQ(PaintedAfter([&] { listInvalidateCell(list.get(), -1, 0); }), "3,0 4,0 5,0 6,0 7,0 ");
  // The pane is shown again from what the list keeps of its rows, without asking the application.
  EXPECT_EQ(PaintedAfter([&] { Pane().InvalidatePane(); }), "");
  // Five rows of two cells, with four characters for each, make 40.
  EXPECT_EQ(PaintedAfter([&] { RuntimeControlInvalidate(list.get(), 0); }).size(), 40u)
      << "the application asks for it";
  EXPECT_EQ(PaintedAfter([&] { formRefresh(window, 0); }).size(), 40u);
  EXPECT_EQ(PaintedAfter([&] { listColumnWidthsSetter(list.get(), 0, string("100, 200").storage()); }).size(), 40u);
  // The view goes from points 0 to 170 to points 10 to 180. The ten new ones belong to the second
  // column, which begins at 100.
  EXPECT_EQ(PaintedAfter([&] { listScrollPositionXSetter(list.get(), 0, 10); }), "3,1 4,1 5,1 6,1 7,1 ");
  // Minus one means all; anything below it is out of bounds.
  for (auto [row, column] : {std::pair{-2, 0}, {0, -2}})
    EXPECT_EQ(Caught([&] { listInvalidateCell(list.get(), row, column); }), "OutOfBoundsException");
}

TEST_F(ListDrawing, TheFocusRingComesAndGoes) {
  Show();
  Pane().SetFocus();
  Yield();
  // One point left of the list, where the ring lies. The list already has the focus, so the ring
  // alone makes the difference.
  const uint32_t without = ColorAt(9, 50);
  listboxUseFocusRingSetter(list.get(), 0, 1);
  Yield();
  EXPECT_EQ(ColorAt(9, 50), uint32_t{theme::kAccent});
  listboxUseFocusRingSetter(list.get(), 0, 0);
  Yield();
  EXPECT_EQ(ColorAt(9, 50), without);
}

// ---- The application's part ----

// Whoever paints may set what is seen, and comes to an end.
TEST_F(ListDrawing, HandlersThatPaintMayChangeCells) {
  ShowPainting();
  const auto picture = Object::Adopt(newPicture(16, 16, 32));
  // Gives a new text at each call, so the list really changes while it is being drawn.
  int32_t calls = 0;
  paintsBackground = [&](RuntimeObject*, int32_t row, int32_t column) {
    // The places below the last row are asked for too, and have no cell to set.
    if (column || row >= Count()) return false;
    SetCell(row, 1, std::to_string(++calls).c_str());
    listSetRowPicture(list.get(), row, picture.get());
    // Asks for the whole list again from inside its own painting. Drawing still has to settle,
    // which the empty log below shows.
    RuntimeControlInvalidate(list.get(), 0);
    return false;
  };
  Fill(2, 2);
  Yield();
  EXPECT_EQ(PaintedAfter([] {}), "");
  // Only the beginning is compared, since the handler's own changes lead to further rounds.
  EXPECT_EQ(PaintedAfter([&] { SetCell(1, 0, "x"); }).substr(0, 8), "1,0 1,1 ");
  // The last call was for row 1, and what it set has been kept.
  EXPECT_EQ(Cell(1, 1), std::to_string(calls));
}

TEST_F(ListDrawing, BackgroundsArePaintedByTheApplication) {
  ShowPainting();
  // Holds the lent Graphics beyond the call, to try it later.
  Object kept;
  std::string sizes;
  bool isAll = true;
  paintsBackground = [&](RuntimeObject* g, int32_t row, int32_t column) {
    if (column == 0 && row == 0)
      sizes = std::to_string(graphicsWidthGetter(g, 0)) + " x " + std::to_string(graphicsHeightGetter(g, 0));
    graphicsForeColorSetter(g, 0, column ? 0xFF0000 : 0x00FF00);
    // Far larger than the cell, so a missing clip would colour the neighbours.
    RuntimeGraphicsFillRect(g, -50, -50, 500, 500);
    kept = Object(g);
    return isAll;
  };
  Fill(3, 2);
  listSelectionSetter(list.get(), 0, 1);
  Yield();
  // The lent Graphics has the size of the whole cell: two columns share 170 points.
  EXPECT_EQ(sizes, "85 x 20");
  // One sum checks both columns, and the factor of two tells them apart: with the colours
  // exchanged it would differ. Rows 3 and 4 are below the last one.
  for (int row = 0; row < 5; ++row) EXPECT_EQ(In(row, 80) * 2 + In(row, 160), 0x00FF00u * 2 + 0xFF0000u) << row;

  isAll = false;  // then what is selected is still seen
  listInvalidateCell(list.get(), -1, -1);
  Yield();
  // An answer of false doesn't take back what was painted in a row that isn't selected.
  EXPECT_EQ(In(0, 80), 0x00FF00u);
  // Here the selection is laid over it, in the dim colour because the list doesn't have the keys.
  EXPECT_EQ(In(1, 80), uint32_t{theme::kDimSelection});
  const std::vector<uint32_t> before = Seen();
  // Uses the Graphics after its call has ended; the pane is then shown again, so that any trace
  // would come to light.
  graphicsForeColorSetter(kept.get(), 0, 0);
  RuntimeGraphicsFillRect(kept.get(), 0, 0, 200, 200);
  Pane().InvalidatePane();
  EXPECT_EQ(Seen(), before) << "a Graphics that is kept draws nothing later";
}

TEST_F(ListDrawing, SettingWhatIsSetDrawsNothing) {
  ShowPainting();
  // Five rows fill the view, so the handler is asked for cells that exist and needn't look at the
  // count.
  Fill(5, 2);
  // The first round changes the list, and later ones set what is there already. If that asked for
  // drawing again, painting would never end.
  paintsBackground = [&](RuntimeObject*, int32_t row, int32_t column) {  // as many applications do it
    SetCell(row, column, "text");
    listSetCellBold(list.get(), row, column, 1);
    listCellAlignmentSetter(list.get(), row, column, 2);
    listCellCheckSetter(list.get(), row, column, 1);
    listSetCellBorderTop(list.get(), row, column, 3);
    listSetRowPicture(list.get(), row, nullptr);
    listColumnAlignmentSetter(list.get(), column, 3);
    listColumnTypeSetter(list.get(), column, 2);
    listHGridLinesSetter(list.get(), 0, 2);
    listDefaultRowHeightSetter(list.get(), 0, kRow);
    return false;
  };
  listInvalidateCell(list.get(), -1, -1);
  Yield();
  EXPECT_EQ(PaintedAfter([] {}), "");
}

TEST_F(ListDrawing, TextsArePaintedByTheApplication) {
  ShowPainting();
  Fill(1, 2);
  listColumnAlignmentSetter(list.get(), 1, 3);
  const std::vector<uint32_t> usual = Seen();
  // The list can't know that a function of the test was exchanged, so it has to be told to draw
  // again.
  auto drawnAnew = [&] {
    listInvalidateCell(list.get(), -1, -1);
    return Seen();
  };
  // Draws at the place that was handed over. Equal pixels prove that x and y are meant within the
  // lent Graphics, also for the other alignment of the second column.
  paintsText = [&](RuntimeObject* g, int32_t row, int32_t column, int32_t x, int32_t y) {
    RuntimeGraphicsDrawString(g, Text(Cell(row, column)).storage(), x, y, 0);
    return true;
  };
  EXPECT_EQ(drawnAnew(), usual) << "at the same place, in the same font and colour";
  // Claims to have painted but draws nothing, so no text may appear.
  paintsText = [](RuntimeObject*, int32_t, int32_t, int32_t, int32_t) { return true; };
  EXPECT_EQ(drawnAnew(), std::vector<uint32_t>(usual.size(), theme::kField));
  paintsText = [](RuntimeObject* g, int32_t, int32_t, int32_t, int32_t) {
    graphicsForeColorSetter(g, 0, 0xFF0000);
    return false;
  };
  EXPECT_NE(std::ranges::count(drawnAnew(), 0xFF0000u), 0) << "in the colour that the handler has left";
}

TEST_F(ListDrawing, HandlersMayTakeAwayWhatIsDrawn) {
  for (const bool isText : {false, true}) {
    for (const bool closes : {false, true}) {
      ShowPainting();
      Fill(5, 2);
      // Acts once, at the first call for row 2, in the middle of drawing. Later calls do nothing,
      // or an already closed list would be closed again.
      auto act = [&, isDone = false](int32_t row) mutable {
        if (row != 2 || std::exchange(isDone, true)) return false;
        closes ? ControlClose(list.get()) : RuntimeListEmpty(list.get());
        return false;
      };
      // The function holds its own copy of act, and with it the mark that it is done.
      if (isText)
        paintsText = [act](RuntimeObject*, int32_t row, int32_t, int32_t, int32_t) mutable { return act(row); };
      else
        paintsBackground = [act](RuntimeObject*, int32_t row, int32_t) mutable { return act(row); };
      // Here the list is drawn and the handler takes it away. Coming back from this at all is the
      // first thing tested.
      Yield();
      EXPECT_EQ(Count(), 0);
      paintsText = nullptr, paintsBackground = nullptr;
      if (closes) continue;
      // The rows drawn before the list was emptied must not stay on the screen.
      EXPECT_EQ(Seen(), std::vector<uint32_t>(kWidth * kHeight, theme::kField));
      ControlClose(list.get());
    }
  }
}

// ---- Where things are ----

TEST_F(ListDrawing, CellsHaveTheirParts) {
  Show();
  RuntimeListAddParent(list.get(), Text("folder").storage());
  listColumnTypeSetter(list.get(), 0, 2);
  // A row two levels deep, which is no folder and so has no triangle.
  RuntimeListInsertRow(list.get(), 1, Text("deep").storage(), 2);
  // A check box is as high as its row but at most 20: 14 in the first case, and centred 5 points
  // down in the second. In a hierarchical list the triangle's place takes 20 points and two levels
  // take 24 more, so the last box begins at 44 and its text at 64.
  struct {
    bool isHierarchical;
    int32_t height, row;
    std::optional<Rect> triangle;
    Rect box;  // relative to the row's corner
    int32_t text;
  } cases[] = {{false, 14, 0, {}, RectAt(4, 0, 14, 14), 24},
               {false, 30, 1, {}, RectAt(4, 5, 20, 20), 24},
               {true, 20, 0, RectAt(4, 4, 12, 12), RectAt(20, 0, 20, 20), 40},
               {true, 20, 1, {}, RectAt(44, 0, 20, 20), 64}};
  for (auto& c : cases) {
    listHierarchicalSetter(list.get(), 0, c.isHierarchical);
    listDefaultRowHeightSetter(list.get(), 0, c.height);
    const int top = kCorner + c.row * c.height;
    auto placed = [&](const Rect& rect) { return OffsetRect(rect, kCorner, top); };
    EXPECT_EQ(Pane().TriangleRect(c.row), c.triangle ? std::optional(placed(*c.triangle)) : std::nullopt) << c.height;
    EXPECT_EQ(Pane().CheckBoxRect(c.row, 0), placed(c.box)) << c.height;
    EXPECT_EQ(Pane().GetParts(c.row, 0, Pane().GetCellArea(c.row, 0)).text.left, kCorner + c.text) << c.height;
  }
  // The first row alone now fills the 100 points in sight.
  listDefaultRowHeightSetter(list.get(), 0, 200);
  EXPECT_EQ(Pane().CheckBoxRect(1, 0), std::nullopt) << "below what is seen";
  // There is no such row.
  EXPECT_EQ(Pane().CheckBoxRect(7, 0), std::nullopt);
}

TEST_F(ListDrawing, DisabledFromTheStartLooksLikeDisabledLater) {
  controlEnabledSetter(list.get(), 0, 0);
  Show();
  // The triangle is made when a folder is first drawn, here while the list is disabled, so it has
  // to take over that state from the list.
  listHierarchicalSetter(list.get(), 0, 1);
  RuntimeListAddParent(list.get(), Text("folder").storage());
  const std::vector<uint32_t> fromTheStart = Seen();
  controlEnabledSetter(list.get(), 0, 1);
  // Makes sure that being disabled can be seen at all; without this the last comparison would
  // prove little.
  EXPECT_NE(Difference(fromTheStart, Seen()), "");
  controlEnabledSetter(list.get(), 0, 0);
  EXPECT_EQ(Difference(fromTheStart, Seen()), "");
}

// A letter for each point across an edge: '#' a border, '+' the grid, '.' nothing.
TEST_F(ListDrawing, TheHeavierBorderWins) {
  Show();
  Fill(3, 2);
  // Empties all cells: tabs part the columns and returns the rows.
  SetCell(-1, -1, "\t\r\t\r\t");
  listColumnCountSetter(list.get(), 0, 2);
  auto clear = [&] {
    RuntimeListEmpty(list.get());
    for (int i = 0; i < 3; ++i) RuntimeListAddRow(list.get(), nullptr);
  };
  // Looks at eight points, four on each side of the edge: between the columns at 85 in row 1, or
  // at the top of row 2. The fourth letter is the last point before the edge.
  auto letters = [&](bool isAcross) {
    std::string seen;
    for (int i = -4; i < 4; ++i) {
      const uint32_t color = isAcross ? In(1, 85 + i, 10) : In(2, 30, i);
      seen += color == theme::kText ? '#' : color == theme::kLine ? '+' : '.';
    }
    return seen;
  };
  // Grid, border of the first cell, border of its neighbour. With 3 and 2 the 3 shows, and with 2
  // and 4 the 4, from either side. A border goes before the grid even if the grid is heavier, as
  // with 4 and 3, and a border of 1 hides the grid altogether.
  struct {
    int32_t grid, one, other;
    const char* seen;
  } cases[] = {{0, 0, 0, "........"}, {3, 0, 0, "...+...."}, {3, 1, 0, "........"}, {3, 0, 1, "........"},
               {0, 3, 2, "...#...."}, {0, 4, 2, "...##..."}, {0, 2, 4, "...##..."}, {4, 3, 0, "...#...."},
               {0, 0, 5, "..#.#..."}, {5, 0, 0, "..+.+..."}};
  for (auto& c : cases) {
    listHGridLinesSetter(list.get(), 0, c.grid);
    listVGridLinesSetter(list.get(), 0, c.grid);
    clear();  // a side of which nothing is said belongs to a cell that holds nothing
    if (c.one) listSetCellBorderRight(list.get(), 1, 0, c.one);
    if (c.other) listSetCellBorderLeft(list.get(), 1, 1, c.other);
    Yield();
    EXPECT_EQ(letters(true), c.seen) << c.grid << c.one << c.other;
    clear();
    // The same pair for the horizontal edge: the lower side of row 1 meets the upper side of row
    // 2.
    if (c.one) listSetCellBorderBottom(list.get(), 1, 0, c.one);
    if (c.other) listSetCellBorderTop(list.get(), 2, 0, c.other);
    Yield();
    EXPECT_EQ(letters(false), c.seen) << c.grid << c.one << c.other;
  }
}

TEST_F(ListDrawing, TheLastColumnHasBothSidesOfItsBorder) {
  Show();
  Fill(2, 2);
  // The columns end at 100 of 170 points, so there is room to see what lies beyond the last edge.
  listColumnWidthsSetter(list.get(), 0, string("50, 50").storage());
  Yield();
  // The fourth letter is the first point beyond the column. Style 0 comes last, to show that this
  // point is cleared too.
  for (const auto& [style, seen] : {std::pair{4, "..##..."}, {5, ".#.#..."}, {0, "......."}}) {
    listSetCellBorderRight(list.get(), 0, 1, style);
    Yield();
    std::string letters;
    for (int i = -3; i < 4; ++i) letters += In(0, 100 + i, 10) == theme::kText ? '#' : '.';
    EXPECT_EQ(letters, seen) << style;
  }
  // The highest column is then 63, so a border set at 64 is dropped and reads as 0.
  listColumnCountSetter(list.get(), 0, 64);
  listSetCellBorderTop(list.get(), 0, 64, 3);
  EXPECT_EQ(listGetCellBorderTop(list.get(), 0, 64), 0) << "no column can be there";
}

TEST_F(ListDrawing, TextsKeepToTheirCells) {
  Show();
  listColumnCountSetter(list.get(), 0, 1);
  AddRows("a b");
  // Puts the texts into two rows and compares the pixels of the first with those of the second,
  // each 170 by 20.
  auto looksLike = [&](const char* one, const char* other) {  // how two texts look
    SetCell(0, 0, one);
    SetCell(1, 0, other);
    const std::vector<uint32_t> seen = Seen();
    return std::equal(seen.begin(), seen.begin() + kWidth * kRow, seen.begin() + kWidth * kRow);
  };
  EXPECT_TRUE(looksLike("x\ry", "x")) << "only the first line shows";
  EXPECT_TRUE(looksLike("x\ny", "x"));
  EXPECT_TRUE(looksLike("\nx", ""));
  EXPECT_FALSE(looksLike("x", "xy"));

  const std::string endless(5'000'000, 'x');
  const auto start = std::chrono::steady_clock::now();
  // At a width of 166 points at most 1328 bytes are read, so both texts are cut to the same length
  // before they are measured.
  EXPECT_TRUE(looksLike(endless.c_str(), endless.substr(0, 2000).c_str()));
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(1));

  // A number's fraction may be cut off without a sign, its whole part may not.
  listColumnAlignmentSetter(list.get(), 0, 4);
  // Moves the whole part 30 points to the left, which makes some room for a fraction.
  listColumnAlignmentOffsetSetter(list.get(), 0, -30);
  // They differ from the twelfth digit of the fraction on, which lies beyond the cell; no ellipsis
  // tells of it.
  EXPECT_TRUE(looksLike("12.3456789012345", "12.3456789012399"));
  const std::string whole(40, '1');
  // Forty digits are too wide, so the whole part itself is cut and both show the same ellipsis.
  EXPECT_TRUE(looksLike((whole + ".5").c_str(), (whole + "...").c_str()));
  // The part of a fraction that fits is still drawn.
  EXPECT_FALSE(looksLike("12.34", "12"));
}
}  // namespace
}  // namespace qz
