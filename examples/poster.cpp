// A poster, drawn as an application draws: by the Graphics class. It comes out twice, side by side: with smooth edges,
// and in the old renderer's whole pixels.
//
//   poster            says what stands on it
//   poster seen.jpg   and leaves the picture
#include <cmath>
#include <cstdio>
#include <vector>

#include "picturefile.h"
#include "qzruntime/graphics/RuntimeGraphics.h"
#include "qzruntime/graphics/runPicture.h"
#include "qzruntime/values/RuntimeArrayFoundation.h"

namespace {
// Draws the same poster with each of the two renderers and pastes the results into one wide
// picture. DrawPoster works from back to front: sky, ground, notice, then title and frame, each
// covering part of what came before. The small helpers set color, pen and font on the graphics
// object, where they stay until they are changed. Describe then reads pixels back to report what
// is visible, so its coordinates depend on those used for drawing.
constexpr int32_t kWidth = 400, kHeight = 600, kGap = 20;
// HasInk compares with kPaper exactly, so the notice must be filled with this very value.
constexpr uint32_t kSky = 0x101838, kMoon = 0xFFF0C0, kHill = 0x183830, kPaper = 0xF8F0E0, kInk = 0x302820;

struct Place {
  int32_t x, y;
};
// One face at a time: bold and italic can't be combined by SetFont.
enum Face { kPlain, kBold, kItalic, kUnderline };

void SetColor(RuntimeObject* graphics, uint32_t color) { graphicsForeColorSetter(graphics, 0, color); }

// Width and height of the pen go together. Functions that widen it for a detail set it back to 1.
void SetPen(RuntimeObject* graphics, int32_t size) {
  graphicsPenWidthSetter(graphics, 0, size);
  graphicsPenHeightSetter(graphics, 0, size);
}

// Sets all three styles on each call, so that none is left over from the font before.
void SetFont(RuntimeObject* graphics, const char* name, int32_t size, Face face = kPlain) {
  graphicsTextFontSetter(graphics, 0, Text(name));
  graphicsTextSizeSetter(graphics, 0, size);
  graphicsBoldSetter(graphics, 0, face == kBold);
  graphicsItalicSetter(graphics, 0, face == kItalic);
  graphicsUnderlineSetter(graphics, 0, face == kUnderline);
}

void Write(RuntimeObject* graphics, const char* text, int32_t x, int32_t y, int32_t width = 0, bool condense = false) {
  RuntimeGraphicsDrawStringCondensed(graphics, Text(text), x, y, width, condense);
}

// The width is measured with the current font, so SetFont has to come first. A text 300 wide
// starts at 50; one wider than the poster sticks out equally on both sides.
void WriteCentered(RuntimeObject* graphics, const char* text, int32_t y) {
  const int32_t width = RuntimeGraphicsStringWidth(graphics, Text(text));
  Write(graphics, text, (kWidth - width) / 2, y);
}

void FillPolygon(RuntimeObject* graphics, const std::vector<Place>& corners) {
  // Starts empty and grows to one unused element followed by x and y in turn: the corners 0,350
  // and 90,290 become 0, 0, 350, 90, 290.
  RuntimeArray* points = CreateArray(1, kElementInt32, -1);
  RuntimeIntArrayAppend(points, 0);  // the first element isn't used
  for (const Place& corner : corners) {
    RuntimeIntArrayAppend(points, corner.x);
    RuntimeIntArrayAppend(points, corner.y);
  }
  graphicsFillPolygon(graphics, points);
  RuntimeUnlockArray(points);
}

void DrawStar(RuntimeObject* graphics, int32_t x, int32_t y, double size) {
  std::vector<Place> corners;
  for (int i = 0; i < 10; ++i) {
    // Ten corners, 36 degrees apart, lie in turn on the full radius and on 0.4 of it, beginning at
    // the top. With size 10 the first is 10 above the centre, and the second is 2 to the right and
    // 3 above. The cosine is subtracted because y grows downwards.
    const double angle = i * M_PI / 5, radius = i % 2 ? size * 0.4 : size;
    corners.push_back({x + int(std::lround(radius * std::sin(angle))), y - int(std::lround(radius * std::cos(angle)))});
  }
  FillPolygon(graphics, corners);
}

void DrawSky(RuntimeObject* graphics) {
  SetColor(graphics, kSky);
  RuntimeGraphicsFillRect(graphics, 0, 0, kWidth, kHeight);
  SetColor(graphics, kMoon);
  RuntimeGraphicsFillOval(graphics, 270, 150, 90, 90);
  // A second disc in the sky's color covers the moon's upper left and leaves a crescent. Describe
  // reads its moon color at 350,200, which lies on that crescent.
  SetColor(graphics, kSky);
  RuntimeGraphicsFillOval(graphics, 250, 140, 85, 85);

  SetColor(graphics, 0xFFFFFF);
  constexpr struct {
    int32_t x, y;
    double size;
  } kStars[] = {{60, 190, 14}, {110, 240, 8}, {150, 175, 10}, {210, 215, 12}, {235, 265, 6}, {40, 270, 7}};
  for (const auto& star : kStars) DrawStar(graphics, star.x, star.y, star.size);
  // Scatters dots without a random generator, so both halves get the same ones. The remainders
  // keep x within 20 to 379 and y within 145 to 314: dot 1 lies at 103,192. Those that fall below
  // the ridge are covered by DrawGround.
  for (int32_t i = 0; i < 90; ++i) graphicsPixelSetter(graphics, 20 + i * 83 % 360, 145 + i * 47 % 170, 0xC0C8FF);
}

void DrawGround(RuntimeObject* graphics) {
  SetColor(graphics, 0x283C60);
  // Both ridges run down to the bottom edge, and the nearer one is drawn over the farther.
  FillPolygon(graphics, {{0, 350}, {90, 290}, {170, 335}, {270, 275}, {400, 345}, {400, 600}, {0, 600}});
  SetColor(graphics, kHill);
  FillPolygon(graphics, {{0, 380}, {140, 345}, {400, 385}, {400, 600}, {0, 600}});

  SetColor(graphics, 0xE0A040);  // the telescope
  SetPen(graphics, 2);
  // Three legs from one point, drawn before the thick tube that lies across their top.
  for (int32_t foot : {95, 120, 145}) RuntimeGraphicsDrawLine(graphics, 120, 325, foot, 372);
  SetPen(graphics, 11);
  RuntimeGraphicsDrawLine(graphics, 95, 332, 148, 298);
  SetPen(graphics, 1);
}

void DrawNotice(RuntimeObject* graphics) {
  // The paper comes first, since everything after it is drawn on top. The frame is set in by 6 on
  // each side, hence 340 - 12 = 328 and 165 - 12 = 153.
  SetColor(graphics, kPaper);
  RuntimeGraphicsFillRoundRect(graphics, 30, 400, 340, 165, 24, 24);
  SetColor(graphics, 0xB04030);
  SetPen(graphics, 3);
  RuntimeGraphicsDrawRoundRect(graphics, 36, 406, 328, 153, 18, 18);
  SetPen(graphics, 1);

  SetColor(graphics, kInk);
  SetFont(graphics, "DejaVu Serif", 13);
  Write(graphics,
        "Come up the hill when it gets dark. We show you the moon, four planets and the rings of one of them, and tell "
        "the stories that sailors told about the stars.",
        50, 430, 300);
  SetFont(graphics, "System", 12, kBold);
  // This line is long for its width of 300 and asks to be condensed. Describe checks that nothing
  // gets past 350.
  Write(graphics, "With Professor Emilia Constantina Featherstonehaugh-Wolverhampton", 50, 512, 300, true);
  SetFont(graphics, "DejaVu Sans Mono", 12, kUnderline);
  Write(graphics, "Bring warm clothes", 95, 541);
  graphicsDrawCautionIcon(graphics, 50, 520);
}

void DrawPoster(RuntimeObject* graphics) {
  DrawSky(graphics);
  DrawGround(graphics);
  DrawNotice(graphics);

  SetColor(graphics, kMoon);
  SetFont(graphics, "DejaVu Serif", 44, kBold);
  WriteCentered(graphics, "Starry Night", 75);
  SetFont(graphics, "DejaVu Serif", 18, kItalic);
  WriteCentered(graphics, "Saturday from nine, on Mill Hill", 110);

  // The frame is drawn last, so that it lies over the edges of sky and ground.
  SetPen(graphics, 10);
  RuntimeGraphicsDrawRect(graphics, 0, 0, kWidth, kHeight);
}

// Whether the part of the notice shows anything else than paper.
bool HasInk(RuntimeObject* graphics, int32_t left, int32_t top, int32_t right, int32_t bottom) {
  // The right and bottom limits are not included. One pixel of another color is enough, even a
  // pale one from a smoothed edge.
  for (int32_t y = top; y < bottom; ++y)
    for (int32_t x = left; x < right; ++x)
      if (graphicsPixelGetter(graphics, x, y) != kPaper) return true;
  return false;
}

void Describe(RuntimeObject* graphics) {
  std::printf("%s: moon %06X, hill %06X\n", graphicsUseOldRendererGetter(graphics, 0) ? "old" : "smooth",
              graphicsPixelGetter(graphics, 350, 200), graphicsPixelGetter(graphics, 200, 390));
  // The two strips lie on the first line of the notice and on the condensed name. The margins
  // checked below lie between text and frame, and end at 358 to stay clear of the frame's right
  // side.
  const bool isWritten = HasInk(graphics, 50, 418, 350, 432) && HasInk(graphics, 50, 500, 350, 514);
  const bool isClear = !HasInk(graphics, 41, 425, 49, 515) && !HasInk(graphics, 351, 425, 358, 515);
  std::printf("  the notice %s, its margins %s\n", isWritten ? "can be read" : "is empty",
              isClear ? "are clear" : "are written on");
}
}  // namespace

int main(int count, char** arguments) {
  RuntimeInit();
  RuntimeInitExternalClasses();
  RuntimeObject *sheet = newPicture(2 * kWidth + kGap, kHeight, 32), *both = pictureGraphicsGetter(sheet, 0);
  for (bool old : {false, true}) {
    RuntimeObject *half = newPicture(kWidth, kHeight, 32), *graphics = pictureGraphicsGetter(half, 0);
    // The renderer is chosen before anything is drawn, so that it holds for the whole half.
    graphicsUseOldRendererSetter(graphics, 0, old);
    DrawPoster(graphics);
    Describe(graphics);
    // The smooth half goes to 0 and the old one to 420, which leaves the gap of 20 between them.
    RuntimeGraphicsDrawPicture(both, half, old ? kWidth + kGap : 0, 0, kWidth, kHeight, 0, 0, kWidth, kHeight);
    RuntimeUnlockObject(graphics);
    RuntimeUnlockObject(half);
  }
  // Without a path nothing is written and the run counts as done; a picture that can't be saved
  // ends it with 1.
  const bool isDone = count < 2 || SavePicture(sheet, arguments[1]);
  RuntimeUnlockObject(both);
  RuntimeUnlockObject(sheet);
  return isDone ? RuntimeExit() : 1;
}
