/*
 * Checks the drawing calls, settings and measures of the application's Graphics object, and how
 * PictureSpan cuts a part down to its picture. Most tests draw through such an object into a
 * PartPane, whose pixels lie in a GWorld of its own, and then read single pixels or compare the
 * whole image with another. The table kCalls pairs calls of the class with the same drawing done
 * directly on a port. One test compares the two, another makes the same calls on objects that have
 * nothing to draw on.
 */
#include "graphics/RuntimeGraphics.h"

#include <gtest/gtest.h>

#include "qzruntime/graphics/RuntimeGraphics.h"
#include "qzruntime/graphics/runPicture.h"
#include "support/Alerts.h"
#include "support/Caught.h"
#include "support/Drawn.h"
#include "values/RuntimeArrayFoundation.h"

namespace qz {
namespace {
// Top, left, bottom, right: the part is 80 wide and 50 high, with 10 pixels of the world left and
// right of it and 5 above and below. An object that forgot its pane's corner would draw 10 too far
// left and 5 too high.
constexpr Rect kWhole{0, 0, 60, 100}, kPart{5, 10, 55, 90};

struct PartPane : Pane {
  PartPane() : Pane(kPart) {}
  ~PartPane() override {
    // In the destructor's body the overrides still apply and the world still exists; both are gone
    // by the time ~Pane runs. So a pane that is still the current one yields here.
    if (CurrentPane() == this) AboutToYield();
  }
  void EstablishDrawingSurface() override { SetPort(world.get()); }
  void ResetDrawingSurface() override { SetPort(nullptr); }
  void NextPage() override { ++pages; }
  GWorld world = NewGWorld(32, kWhole);
  int pages = 1;
};

// The object is the caller's to release, so Adopt takes it over without another reference. It may
// outlive the pane.
Object GraphicsOf(Pane& pane) { return Object::Adopt(NewGraphics(pane.getGraphics())); }

// For polygons the element at index 0 counts for nothing: the pairs of x and y begin at index 1.
ArrayReference Points(std::initializer_list<int32_t> numbers) {
  ArrayReference points = NewArray(kElementInt32, numbers.size());
  std::copy(numbers.begin(), numbers.end(), Elements<int32_t>(points.get()).begin());
  return points;
}

// Each call of the class beside what it is to do in the port, where the object's (0, 0) lies at (10, 5).
struct {
  const char* name;
  void (*call)(RuntimeObject*);
  void (*wanted)(Graphics&);
} const kCalls[] = {
    {"DrawRect", [](RuntimeObject* g) { RuntimeGraphicsDrawRect(g, 2, 3, 20, 10); },
     [](Graphics& port) {
       // x 2 + 10 = 12 and y 3 + 5 = 8, then 20 to the right and 10 down, which gives right 32 and
       // bottom 18.
       port.FrameRect({8, 12, 18, 32});
     }},
    {"FillRect", [](RuntimeObject* g) { RuntimeGraphicsFillRect(g, 2, 3, 20, 10); },
     [](Graphics& port) {
       port.FillRect({8, 12, 18, 32});
     }},
    {"ClearRect",
     [](RuntimeObject* g) {
       // Erasing on a blank port would leave it blank, and the test also wants a visible result,
       // so something has to be filled first.
       RuntimeGraphicsFillRect(g, 0, 0, 30, 30);
       RuntimeGraphicsClearRect(g, 2, 3, 20, 10);
     },
     [](Graphics& port) {
       port.FillRect({5, 10, 35, 40});
       port.EraseRect({8, 12, 18, 32});
     }},
    {"DrawOval", [](RuntimeObject* g) { RuntimeGraphicsDrawOval(g, 2, 3, 20, 10); },
     [](Graphics& port) {
       port.FrameOval({8, 12, 18, 32});
     }},
    {"FillOval", [](RuntimeObject* g) { RuntimeGraphicsFillOval(g, 2, 3, 20, 10); },
     [](Graphics& port) {
       port.FillOval({8, 12, 18, 32});
     }},
    {"DrawRoundRect", [](RuntimeObject* g) { RuntimeGraphicsDrawRoundRect(g, 2, 3, 20, 10, 8, 4); },
     [](Graphics& port) {
       port.FrameRoundRect({8, 12, 18, 32}, 8, 4);
     }},
    {"FillRoundRect", [](RuntimeObject* g) { RuntimeGraphicsFillRoundRect(g, 2, 3, 20, 10, 8, 4); },
     [](Graphics& port) {
       port.FillRoundRect({8, 12, 18, 32}, 8, 4);
     }},
    {"DrawLine", [](RuntimeObject* g) { RuntimeGraphicsDrawLine(g, 2, 3, 20, 10); },
     [](Graphics& port) {
       // The last two numbers are an end point, not a size, so they are shifted as well: (20, 10)
       // becomes (30, 15).
       port.MoveTo(12, 8);
       port.LineTo(30, 15);
     }},
    {"DrawPolygon",
     [](RuntimeObject* g) {
       // Both 99s must have no effect: the first stands at the unused index 0, the last is an x
       // without a y. Three corners remain: (0, 0), (20, 0) and (0, 20).
       graphicsDrawPolygon(g, Points({99, 0, 0, 20, 0, 0, 20, 99}).get());
     },
     [](Graphics& port) {
       port.DrawPolygon(std::vector<Place>{{10, 5}, {30, 5}, {10, 25}}, false);
     }},
    {"FillPolygon",
     [](RuntimeObject* g) {
       graphicsFillPolygon(g, Points({99, 0, 0, 20, 0, 0, 20}).get());
     },
     [](Graphics& port) {
       port.DrawPolygon(std::vector<Place>{{10, 5}, {30, 5}, {10, 25}}, true);
     }},
    {"Pixel", [](RuntimeObject* g) { graphicsPixelSetter(g, 2, 3, 0xFF0000); },
     [](Graphics& port) {
       // Each byte of the colour fills 16 bits by being repeated, so 0xFF becomes 0xFFFF.
       port.setPixel(12, 8, {0xFFFF, 0, 0});
     }},
    {"DrawStopIcon", [](RuntimeObject* g) { graphicsDrawStopIcon(g, 2, 3); },
     [](Graphics& port) { port.DrawStandardIcon(Graphics::Icon::kStop, 12, 8, 32, 32); }},
    {"DrawNoteIcon", [](RuntimeObject* g) { graphicsDrawNoteIcon(g, 2, 3); },
     [](Graphics& port) { port.DrawStandardIcon(Graphics::Icon::kNote, 12, 8, 32, 32); }},
    {"DrawCautionIcon", [](RuntimeObject* g) { graphicsDrawCautionIcon(g, 2, 3); },
     [](Graphics& port) { port.DrawStandardIcon(Graphics::Icon::kCaution, 12, 8, 32, 32); }},
    {"DrawString", [](RuntimeObject* g) { RuntimeGraphicsDrawString(g, string("a b").storage(), 2, 20, 0); },
     [](Graphics& port) { port.DrawString("a b", 12, 25); }},
    {"DrawString, wrapped", [](RuntimeObject* g) { RuntimeGraphicsDrawString(g, string("a b").storage(), 2, 20, 10); },
     [](Graphics& port) {
       // A width of 10 is too narrow for the whole text. It breaks at the space, which isn't
       // drawn, and the second line follows one font height below.
       port.DrawString("a", 12, 25);
       port.DrawString("b", 12, 25 + port.FontHeight());
     }},
    {"DrawString, wrapped in less than nothing",
     [](RuntimeObject* g) { RuntimeGraphicsDrawStringCondensed(g, string("ab").storage(), 2, 20, -5, true); },
     [](Graphics& port) {
       // A negative width still wraps, although condensing was asked for. With no space to break
       // at, each letter gets its own line.
       port.DrawString("a", 12, 25);
       port.DrawString("b", 12, 25 + port.FontHeight());
     }},
    {"DrawString, condensed",
     [](RuntimeObject* g) { RuntimeGraphicsDrawStringCondensed(g, string("a long text").storage(), 2, 20, 40, true); },
     [](Graphics& port) { port.DrawConstrainedString("a long text", 12, 25, 40, "..."); }},
};

// Goes through the table with the new and the old renderer. The whole worlds are compared, margins
// included, so a stray pixel outside the pane fails, too.
TEST(RuntimeGraphics, DrawsFromItsPanesCorner) {
  for (bool old : {false, true}) {
    for (const auto& each : kCalls) {
      PartPane drawn, wanted;
      const std::string blank = Drawn(wanted.world.get());
      Object graphics = GraphicsOf(drawn);
      graphicsUseOldRendererSetter(graphics.get(), 0, old);
      each.call(graphics.get());
      auto port = wanted.getGraphics();
      port->UseOldRenderer(old);
      each.wanted(*port);
      EXPECT_EQ(Drawn(drawn.world.get()), Drawn(wanted.world.get())) << each.name << (old ? ", old" : "");
      // Two blank images would be equal as well; this makes sure that the call drew something at
      // all.
      EXPECT_NE(Drawn(drawn.world.get()), blank) << each.name;
    }
  }
}

TEST(RuntimeGraphics, GoesOnWithoutAnythingToDrawOn) {
  // In an optional, so that the pane can go while its object stays.
  std::optional<PartPane> pane(std::in_place);
  Object orphan = GraphicsOf(*pane), empty = Object::Adopt(NewGraphics(nullptr));
  pane.reset();
  // One object has lost its pane, the other never had a context. Both must take every call and
  // measure 0.
  for (RuntimeObject* graphics : {orphan.get(), empty.get()}) {
    for (const auto& each : kCalls) each.call(graphics);
    RuntimeGraphicsNextPage(graphics);
    graphicsBoldSetter(graphics, 0, 1);
    const string text("text");
    for (int32_t number : {graphicsWidthGetter(graphics, 0), graphicsHeightGetter(graphics, 0),
                           RuntimeGraphicsStringWidth(graphics, text.storage()), RuntimeGraphicsTextHeight(graphics),
                           RuntimeGraphicsStringHeight(graphics, text.storage(), 50)})
      EXPECT_EQ(number, 0);
  }
  // Asked only of the object that never had a context: the getters then have answers of their own,
  // 0, null and -1.
  EXPECT_EQ(graphicsPenWidthGetter(empty.get(), 0), 0);
  EXPECT_EQ(graphicsTextFontGetter(empty.get(), 0), nullptr);
  EXPECT_EQ(RuntimeGraphicsStringDirection(empty.get(), nullptr), -1);
}

TEST(RuntimeGraphics, KeepsEachSettingApart) {
  PartPane pane;
  Object object = GraphicsOf(pane);
  RuntimeObject* graphics = object.get();
  graphicsForeColorSetter(graphics, 0, 0xFF123456);
  // The top byte of the number is dropped: 0xFF123456 reads back as 0x123456.
  EXPECT_EQ(graphicsForeColorGetter(graphics, 0), 0x123456u);
  EXPECT_EQ(ContextOf(graphics)->State().foreColor.red, 0x1212);

  graphicsPenWidthSetter(graphics, 0, 3);
  graphicsPenHeightSetter(graphics, 0, 5);
  EXPECT_EQ(graphicsPenWidthGetter(graphics, 0), 3);
  EXPECT_EQ(graphicsPenHeightGetter(graphics, 0), 5);

  // All three are read at once, so that a setter which touches a neighbour's style shows up. They
  // are switched off one by one for the same reason.
  auto face = [&] {
    return std::tuple(graphicsBoldGetter(graphics, 0), graphicsItalicGetter(graphics, 0),
                      graphicsUnderlineGetter(graphics, 0));
  };
  graphicsBoldSetter(graphics, 0, 1);
  graphicsItalicSetter(graphics, 0, 1);
  graphicsUnderlineSetter(graphics, 0, 1);
  EXPECT_EQ(face(), std::tuple(1, 1, 1));
  graphicsBoldSetter(graphics, 0, 0);
  EXPECT_EQ(face(), std::tuple(0, 1, 1));
  graphicsItalicSetter(graphics, 0, 0);
  EXPECT_EQ(face(), std::tuple(0, 0, 1));

  graphicsTextFontSetter(graphics, 0, string("SmallSystem").storage());
  graphicsTextSizeSetter(graphics, 0, 30);
  // The getter hands over a string that the caller must release, hence Adopt.
  EXPECT_EQ(string::Adopt(graphicsTextFontGetter(graphics, 0)).Bytes(), "SmallSystem");
  EXPECT_EQ(graphicsTextSizeGetter(graphics, 0), 30);

  // The size is that of the pane, 90 - 10 by 55 - 5, not that of the world behind it.
  EXPECT_EQ(graphicsWidthGetter(graphics, 0), 80);
  EXPECT_EQ(graphicsHeightGetter(graphics, 0), 50);
  RuntimeGraphicsNextPage(graphics);
  EXPECT_EQ(pane.pages, 2);
}

TEST(RuntimeGraphics, TakesEveryNumber) {
  PartPane pane;
  Object object = GraphicsOf(pane);
  // -40000 doesn't fit into 16 bits: cut off, it would become 25536, far to the right of the
  // world, and nothing would be filled.
  RuntimeGraphicsFillRect(object.get(), -40000, 0, 2'000'000'000, 2'000'000'000);
  // (-10, 0) is the world's column 0 and (89, 54) its last pixel, (99, 59): the pane's edges don't
  // stop the fill. Above y 0 it stays white, as the rectangle begins there.
  EXPECT_EQ(graphicsPixelGetter(object.get(), -10, 0), 0u);
  EXPECT_EQ(graphicsPixelGetter(object.get(), 89, 54), 0u);
  EXPECT_EQ(graphicsPixelGetter(object.get(), 0, -1), 0xFFFFFFu);
  // With numbers at the ends of the range, adding the pane's corner or a size would overflow 32
  // bits. The drawing calls only have to return.
  for (int32_t far : {INT32_MIN, INT32_MAX}) {
    RuntimeGraphicsFillOval(object.get(), far, far, far, far);
    RuntimeGraphicsDrawLine(object.get(), far, far, 0, 0);
    graphicsFillPolygon(object.get(), Points({0, far, far, 0, far, far, 0}).get());
    graphicsDrawStopIcon(object.get(), far, far);
    for (int32_t width : {0, 10, far})
      RuntimeGraphicsDrawString(object.get(), string("a b").storage(), far, far, width);
    // Unlike the drawing calls, reading a pixel outside the world throws.
    EXPECT_EQ(Caught([&] { graphicsPixelGetter(object.get(), far, far); }), "OutOfBoundsException");
  }
}

TEST(RuntimeGraphics, ShowsTheRightPartOfWhatIsLarge) {
  constexpr int32_t kFar = 200'000;
  const Object picture = Object::Adopt(newPicture(100, 1, 32));
  const Object paint = Object::Adopt(pictureGraphicsGetter(picture.get(), 0));
  // Fills the left half, so that the picture's two ends can be told apart once it is enlarged.
  RuntimeGraphicsFillRect(paint.get(), 0, 0, 50, 1);
  string lines;
  for (int i = 0; i < 5000; ++i) lines += "H\r";
  for (bool old : {false, true}) {
    // Draws on a fresh pane and returns how dark one pixel became: 0 is white, 255 black. The
    // lowest byte is enough, as everything here is grey.
    auto darkness = [&](int32_t x, int32_t y, auto draw) {
      PartPane pane;
      Object object = GraphicsOf(pane);
      graphicsUseOldRendererSetter(object.get(), 0, old);
      draw(object.get());
      return 255 - static_cast<int>(graphicsPixelGetter(object.get(), x, y) & 0xFF);
    };
    // The line falls 1 for every 2 across and so passes through (40, 20). More than 100 leaves
    // room for smoothed edges.
    EXPECT_GT(darkness(40, 20, [](auto g) { RuntimeGraphicsDrawLine(g, -kFar, -kFar / 2, kFar, kFar / 2); }), 100);
    // The corners are (-kFar, -kFar), (kFar, kFar) and (-kFar, kFar), so the long edge is y = x
    // and all below it is filled: (10, 40) is inside, (40, 10) outside.
    auto triangle = [](auto g) { graphicsFillPolygon(g, Points({0, -kFar, -kFar, kFar, kFar, -kFar, kFar}).get()); };
    EXPECT_EQ(darkness(10, 40, triangle), 255);
    EXPECT_EQ(darkness(40, 10, triangle), 0);
    auto enlarged = [&](auto g) {
      // 100 pixels become 400,000, or 4000 each. The dark half ends at 40 - 200,000 + 50 * 4000 =
      // 40, the middle of the pane, so x 0 is dark and x 79 is not.
      RuntimeGraphicsDrawPicture(g, picture.get(), 40 - kFar, 0, 2 * kFar, 10, 0, 0, 100, 1);
    };
    EXPECT_GT(darkness(0, 5, enlarged), darkness(79, 5, enlarged));
    auto ink = [&](int32_t width) {
      PartPane pane;
      Object object = GraphicsOf(pane);
      // Starts 4000 lines above the pane, so that lines from the middle of the text show. Every
      // "H" fits into 50, so wrapping must change nothing.
      RuntimeGraphicsDrawString(object.get(), lines.storage(), 0, -4000 * RuntimeGraphicsTextHeight(object.get()),
                                width);
      return Drawn(pane.world.get());
    };
    EXPECT_EQ(ink(50), ink(0));
  }
}

TEST(RuntimeGraphics, RefusesWhatIsNoArrayAndNoObject) {
  PartPane pane;
  Object object = GraphicsOf(pane);
  EXPECT_EQ(Caught([&] { graphicsDrawPolygon(object.get(), nullptr); }), "NilObjectException");
  // An empty array, which lacks even the element at index 0, is no error, whereas null is.
  EXPECT_EQ(Caught([&] { graphicsFillPolygon(object.get(), Points({}).get()); }), "");

  EXPECT_EQ(RuntimeGraphicsHandleGetter(nullptr, 2), 0);
  // Asking a null object returns 0 and leaves exactly one alert.
  EXPECT_EQ(TakeAlerts().size(), 1u);
  EXPECT_EQ(RuntimeGraphicsHandleGetter(object.get(), 1), 0);
  EXPECT_EQ(Handle<Graphics>::Find(RuntimeGraphicsHandleGetter(object.get(), 2)), ContextOf(object.get()));
}

TEST(DrawPicture, TakesOnlyWhatThePictureHas) {
  struct {
    // Place, length, part, partLength. In the fourth case 10 of 120 pixels lie before the picture
    // and 10 after it: at 200 / 120 the rest goes from 16 to 183, both rounded down, a length of
    // 167.
    PictureSpan span;
    int32_t pictureLength;
    PictureSpan want;  // a length of 0: nothing
  } cases[] = {
      {{0, 100, 0, 100}, 100, {0, 100, 0, 100}},
      {{0, 100, -10, 100}, 100, {10, 90, 0, 90}},
      {{5, 100, 0, 50}, 100, {5, 100, 0, 50}},
      {{0, 200, -10, 120}, 100, {16, 167, 0, 100}},
      {{0, 50, 80, 100}, 100, {0, 10, 80, 20}},
      {{0, 0, 0, 50}, 100, {}},
      {{0, 50, 0, 0}, 100, {}},
      {{0, 50, 0, -50}, 100, {}},
      {{0, 50, -50, 50}, 100, {}},
      {{0, 50, 100, 50}, 100, {}},
      {{0, 1, 99, 50}, 100, {}},
      {{0, 50, 0, 50}, 0, {}},
      {{INT32_MAX, INT32_MAX, INT32_MIN, INT32_MAX}, INT32_MAX, {}},
      {{0, INT32_MAX, -1, INT32_MAX}, INT32_MAX, {1, INT32_MAX - 1, 0, INT32_MAX - 1}},
  };
  for (auto& c : cases) {
    ASSERT_EQ(c.span.CutTo(c.pictureLength), c.want.length > 0) << &c - cases;
    // When nothing is left, only the result counts; the members of the span are then not looked
    // at.
    if (c.want.length == 0) continue;
    auto all = [](const PictureSpan& span) { return std::tuple(span.place, span.length, span.part, span.partLength); };
    EXPECT_EQ(all(c.span), all(c.want)) << &c - cases;
  }
}
}  // namespace
}  // namespace qz
