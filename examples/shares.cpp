// Where the hours of a day go: a pie with turned labels, a photograph pinned beside it, and a leaf, each of them an
// object that can be moved, turned and asked. It comes out three times: smooth, in the old renderer's whole pixels, and
// by way of a picture that holds the objects themselves.
//
//   shares            says which slice lies where
//   shares seen.jpg   and leaves the picture
#include <cmath>
#include <cstdio>
#include <initializer_list>
#include <utility>

#include "compiled.h"
#include "picturefile.h"
#include "qzruntime/graphics/RuntimeGraphics.h"
#include "qzruntime/graphics/Shapes2D.h"
#include "qzruntime/graphics/runPicture.h"

namespace {
// MakePage gathers everything into one group, which main draws into three columns of a sheet, each
// kWidth wide. What is appended later lies over what came before, so the frame goes in first.
// AddPie also leaves its slices in an array, and SliceAt asks those, so the page must have been
// made before and must not be released until the last question.
constexpr int32_t kWidth = 420, kHeight = 520, kCount = 5;
// The hours must add up to 24, or the pie would have a gap or overlap itself.
constexpr struct {
  const char* name;
  int hours;
  int32_t color;
} kSlices[kCount] = {{"Sleep", 8, 0x35507A},
                     {"Work", 7, 0xB0413E},
                     {"Meals", 2, 0xE0A030},
                     {"Music", 3, 0x4E8A5A},
                     {"Friends", 4, 0x8A5A9A}};

// Appends the shape to the group, which keeps it.
RuntimeObject* Add(RuntimeObject* group, RuntimeObject* shape) {
  // After the unlock the group alone holds the shape. The pointer returned is borrowed: good while
  // the group lives, and not to be unlocked again.
  Group2DAppend(group, shape);
  RuntimeUnlockObject(shape);
  return shape;
}

void AddLabel(RuntimeObject* group, const char* words, double x, double y, double turn, int32_t color, double size) {
  RuntimeObject* label = Add(group, New("StringShape"));
  Set(label, {{"Text", words}, {"Bold", true}, {"TextSize", size}, {"FillColor", color}});
  Set(label, {{"X", x}, {"Y", y}, {"Rotation", turn}});
}

// Borrowed from the page's group; AddPie fills it.
RuntimeObject* slices[kCount];

void AddPie(RuntimeObject* group, double x, double y) {
  // Twelve o'clock. As y grows downwards, growing angles run clockwise.
  double start = -M_PI / 2;
  for (int i = 0; i < kCount; ++i) {
    // An hour is 15 degrees. Sleep takes 120, from -90 to 30, with its middle at -30.
    const double angle = kSlices[i].hours * M_PI / 12, middle = start + angle / 2;
    RuntimeObject* slice = slices[i] = Add(group, New("ArcShape"));
    Set(slice, {{"Width", 260}, {"Height", 260}, {"StartAngle", start}, {"ArcAngle", angle}});
    // Moves the slice 5 outwards along its middle, which opens the gaps between neighbours. Sleep
    // goes about 4.3 to the right and 2.5 up.
    Set(slice, {{"X", x + 5 * std::cos(middle)}, {"Y", y + 5 * std::sin(middle)}, {"Border", 100}, {"BorderWidth", 4}});
    Set(slice, {{"FillColor", kSlices[i].color}, {"BorderColor", 0x302820}});
    // Along the slice, and never on its head.
    const bool isLeft = std::cos(middle) < 0;
    // Text sits on its baseline, so it is moved 5 towards its own underside to lie across the
    // middle of the slice. On the left it is turned by another half circle, which swaps that side,
    // hence the change of sign. Meals, with its middle at 150 degrees, is written at 330.
    AddLabel(group, kSlices[i].name, x + 85 * std::cos(middle) - 5 * std::sin(middle) * (isLeft ? -1 : 1),
             y + 85 * std::sin(middle) + 5 * std::cos(middle) * (isLeft ? -1 : 1), isLeft ? middle + M_PI : middle,
             0xFFFFFF, 16);
    start += angle;
  }
}

// A lake in the evening, in a white frame.
void AddPhotograph(RuntimeObject* group, double x, double y) {
  RuntimeObject* photograph = newPicture(120, 90, 32);
  RuntimeObject* graphics = pictureGraphicsGetter(photograph, 0);
  for (int32_t row = 0; row < 90; ++row) {
    // The sky brightens from 80 to 227 down to row 49; the water starts at 150 and fades to 72.
    // The colours made from it stay within a byte, which the shifts below rely on.
    const auto light = static_cast<uint32_t>(row < 50 ? 80 + 3 * row : 250 - 2 * row);
    graphicsForeColorSetter(graphics, 0, light << 16 | (light * 2 / 3) << 8 | (200 - light / 2));
    RuntimeGraphicsFillRect(graphics, 0, row, 120, 1);
  }
  graphicsForeColorSetter(graphics, 0, 0xFFE890);
  RuntimeGraphicsFillOval(graphics, 70, 25, 24, 24);
  RuntimeUnlockObject(graphics);

  RuntimeObject* print = Add(group, New("PixmapShape"));
  // Gives the shape its picture, so that the local reference can go.
  PixmapShapeImageCtor(print, photograph);
  RuntimeUnlockObject(photograph);
  Set(print, {{"X", x}, {"Y", y}, {"Rotation", -0.2}, {"Border", 100}, {"BorderWidth", 6}});
  Set(print, "BorderColor", 0xFFFFFF);
}

void AddLeaf(RuntimeObject* group, double x, double y) {
  RuntimeObject* leaf = Add(group, New("FigureShape"));
  // The end points come first, then the control points. This edge runs from 0, 0 to the tip at 90,
  // -30, and the next one leads back and closes the outline. The coordinates count from the leaf's
  // X and Y.
  FigureShapeAddCubic(leaf, 0, 0, 90, -30, 20, -50, 70, -60);
  FigureShapeAddQuad(leaf, 90, -30, 0, 0, 60, 25);
  Set(leaf, {{"X", x}, {"Y", y}, {"Border", 100}, {"BorderWidth", 2}, {"Rotation", 0.25}, {"Scale", 1.2}});
  Set(leaf, {{"FillColor", 0x7AA850}, {"BorderColor", 0x3A5A28}});

  RuntimeObject* stalk = Add(group, New("CurveShape"));
  Set(stalk, {{"X2", -30}, {"Y2", 12}, {"BorderWidth", 4}});
  // The same point as the leaf's, so that the stalk meets its base.
  Set(stalk, {{"X", x}, {"Y", y}});
  Set(stalk, "BorderColor", 0x3A5A28);
}

RuntimeObject* MakePage() {
  RuntimeObject* page = New("Group2D");
  RuntimeObject* frame = Add(page, New("RoundRectShape"));
  // Placed by its centre and 20 smaller than the page, which leaves a margin of 10 on every side.
  Set(frame, {{"X", kWidth / 2.0}, {"Y", kHeight / 2.0}, {"Width", kWidth - 20.0}, {"Height", kHeight - 20.0}});
  Set(frame, {{"CornerWidth", 50}, {"CornerHeight", 50}, {"Border", 100}, {"BorderWidth", 5}});
  Set(frame, {{"FillColor", 0xF4ECDC}, {"BorderColor", 0x604830}});
  AddLabel(page, "My day", kWidth / 2.0, 60, 0, 0x604830, 28);
  AddPie(page, 210, 225);
  AddPhotograph(page, 115, 430);
  AddLeaf(page, 245, 440);
  return page;
}

// Asks the slices in turn, and the first that contains the point wins. Outside the pie, as at 330,
// 100, none does.
const char* SliceAt(double x, double y) {
  for (int i = 0; i < kCount; ++i)
    if (RectShapeContains(slices[i], x, y)) return kSlices[i].name;
  return "nothing";
}
}  // namespace

int main(int count, char** words) {
  RuntimeInit();
  RuntimeInitExternalClasses();
  RuntimeObject *page = MakePage(), *sheet = newPicture(3 * kWidth, kHeight, 32);
  RuntimeObject* graphics = pictureGraphicsGetter(sheet, 0);

  RuntimeGraphicsDrawObject(graphics, page);
  graphicsUseOldRendererSetter(graphics, 0, 1);
  RuntimeGraphicsDrawObjectXY(graphics, page, kWidth, 0);
  // Switched back, or the third column would come out in whole pixels too.
  graphicsUseOldRendererSetter(graphics, 0, 0);
  // A depth of 0 makes a picture that holds shapes instead of pixels.
  RuntimeObject* drawing = newPicture(kWidth, kHeight, 0);
  pictureGroup2DSetter(drawing, 0, page);
  RuntimeGraphicsDrawPicture(graphics, drawing, 2 * kWidth, 0, kWidth, kHeight, 0, 0, kWidth, kHeight);

  for (auto [x, y] : {std::pair(270.0, 210.0), {230.0, 310.0}, {120.0, 280.0}, {330.0, 100.0}})
    printf("at %g, %g: %s\n", x, y, SliceAt(x, y));
  // The same point of Sleep in each column, at x = 280, 700 and 1120, to compare the three ways of
  // drawing.
  for (int32_t i = 0; i < 3; ++i)
    printf("the pie's right half: %06X\n", graphicsPixelGetter(graphics, 280 + i * kWidth, 150));

  // Without a file name there is nothing to save, which counts as done; a failed save makes the
  // program return 1.
  const int isDone = count < 2 || SavePicture(sheet, words[1]);
  for (RuntimeObject* object : {graphics, sheet, drawing, page}) RuntimeUnlockObject(object);
  return isDone ? RuntimeExit() : 1;
}
