#include "controls/shapes.h"

#include <cstdlib>

#include "controls/ShapePane.h"
#include "graphics/Graphics.h"
#include "qzruntime/controls/shapes.h"

namespace qz {
namespace {
struct RectangleControl {
  RuntimeControl control;
  int32_t fillColor, topLeftColor, bottomRightColor;
  int16_t borderWidth;
};
struct RoundRectControl {
  RuntimeControl control;
  int32_t fillColor, borderColor;
  int16_t borderWidth, ovalWidth, ovalHeight;
};
struct OvalControl {
  RuntimeControl control;
  int32_t fillColor, borderColor;
  int16_t borderWidth;
};

RGBColor ToRGB(int32_t color) { return ToRGBColor(static_cast<uint32_t>(color)); }

class EditRect final : public ShapePane {
 public:
  explicit EditRect(const RectangleControl& made)
      : ShapePane(made.control, RectHooks),
        fillColor(made.fillColor),
        topLeftColor(made.topLeftColor),
        bottomRightColor(made.bottomRightColor),
        borderWidth(made.borderWidth) {}

  void Redraw(Graphics& graphics) override {
    const int border = std::min(std::abs(borderWidth), (std::min(Width(), Height()) + 1) / 2);
    const DrawingState before = graphics.State();
    graphics.PenNormal();
    graphics.RGBForeColor(ToRGB(fillColor));
    if (border * 2 < std::min(Width(), Height()))
      graphics.FillRect(
          ToRect(Bounds().left + border, Bounds().top + border, Width() - 2 * border, Height() - 2 * border));
    DrawCorners(graphics, topLeftColor, border, 0);
    DrawCorners(graphics, bottomRightColor, border, 1);
    graphics.SetState(before);
  }

  int32_t fillColor, topLeftColor, bottomRightColor;
  int16_t borderWidth;

 private:
  // Two edges of each ring of the border. Those at the bottom and the right leave out the points of the others.
  void DrawCorners(Graphics& graphics, int32_t color, int border, int shorter) const {
    graphics.RGBForeColor(ToRGB(color));
    for (int i = 0; i < border; ++i) {
      const int left = Bounds().left + i, top = Bounds().top + i;
      const int right = Bounds().right - i - 1, bottom = Bounds().bottom - i - 1;
      graphics.MoveTo(left + shorter, bottom);
      shorter ? graphics.LineTo(right, bottom) : graphics.LineTo(left, top);
      graphics.LineTo(right, top + shorter);
    }
  }
};

// A filled shape and its frame, which lies inside the bounds.
template <class Fill, class Frame>
void DrawFramed(Graphics& graphics, int32_t fillColor, int32_t borderColor, int16_t borderWidth, Fill fill,
                Frame frame) {
  const int border = std::abs(borderWidth);
  const DrawingState before = graphics.State();
  graphics.PenNormal();
  graphics.RGBForeColor(ToRGB(fillColor));
  fill();
  graphics.PenSize(border, border);
  graphics.RGBForeColor(ToRGB(borderColor));
  if (border) frame();
  graphics.SetState(before);
}

class EditRoundRect final : public ShapePane {
 public:
  explicit EditRoundRect(const RoundRectControl& made)
      : ShapePane(made.control, RoundRectHooks),
        fillColor(made.fillColor),
        borderColor(made.borderColor),
        borderWidth(made.borderWidth),
        ovalWidth(made.ovalWidth),
        ovalHeight(made.ovalHeight) {}

  void Redraw(Graphics& graphics) override {
    DrawFramed(
        graphics, fillColor, borderColor, borderWidth, [&] { graphics.FillRoundRect(Bounds(), ovalWidth, ovalHeight); },
        [&] { graphics.FrameRoundRect(Bounds(), ovalWidth, ovalHeight); });
  }

  int32_t fillColor, borderColor;
  int16_t borderWidth, ovalWidth, ovalHeight;
};

class EditOval final : public ShapePane {
 public:
  explicit EditOval(const OvalControl& made)
      : ShapePane(made.control, OvalHooks),
        fillColor(made.fillColor),
        borderColor(made.borderColor),
        borderWidth(made.borderWidth) {}

  void Redraw(Graphics& graphics) override {
    DrawFramed(
        graphics, fillColor, borderColor, borderWidth, [&] { graphics.FillOval(Bounds()); },
        [&] { graphics.FrameOval(Bounds()); });
  }

  int32_t fillColor, borderColor;
  int16_t borderWidth;
};
}  // namespace

ObjectDefinition* RectangleClass() {
  static ObjectDefinition* const definition =
      Define({.name = "Rectangle",
              .super = RectControlClass(),
              .objectSize = sizeof(RectangleControl),
              .properties = {QZ_SHAPE_COLOR("FillColor As Color", RectangleControl, EditRect, fillColor),
                             QZ_SHAPE_WIDTH("BorderWidth As Integer", RectangleControl, EditRect, borderWidth),
                             QZ_SHAPE_COLOR("TopLeftColor As Color", RectangleControl, EditRect, topLeftColor),
                             QZ_SHAPE_COLOR("BottomRightColor As Color", RectangleControl, EditRect, bottomRightColor)},
              .events = Events(RectHooks),
              .handlers = {Handler<RectCreatePane>(ControlHooks.CreatePane)}});
  return definition;
}

ObjectDefinition* RoundRectClass() {
  static ObjectDefinition* const definition =
      Define({.name = "RoundRectangle",
              .super = RectControlClass(),
              .objectSize = sizeof(RoundRectControl),
              .properties = {QZ_SHAPE_COLOR("FillColor As Color", RoundRectControl, EditRoundRect, fillColor),
                             QZ_SHAPE_WIDTH("BorderWidth As Integer", RoundRectControl, EditRoundRect, borderWidth),
                             QZ_SHAPE_COLOR("BorderColor As Color", RoundRectControl, EditRoundRect, borderColor),
                             QZ_SHAPE_WIDTH("OvalWidth As Integer", RoundRectControl, EditRoundRect, ovalWidth),
                             QZ_SHAPE_WIDTH("OvalHeight As Integer", RoundRectControl, EditRoundRect, ovalHeight)},
              .events = Events(RoundRectHooks),
              .handlers = {Handler<RoundRectCreatePane>(ControlHooks.CreatePane)}});
  return definition;
}

ObjectDefinition* OvalClass() {
  static ObjectDefinition* const definition =
      Define({.name = "Oval",
              .super = RectControlClass(),
              .objectSize = sizeof(OvalControl),
              .properties = {QZ_SHAPE_COLOR("FillColor As Color", OvalControl, EditOval, fillColor),
                             QZ_SHAPE_WIDTH("BorderWidth As Integer", OvalControl, EditOval, borderWidth),
                             QZ_SHAPE_COLOR("BorderColor As Color", OvalControl, EditOval, borderColor)},
              .events = Events(OvalHooks),
              .handlers = {Handler<OvalCreatePane>(ControlHooks.CreatePane)}});
  return definition;
}

namespace {
template <class PaneType, class Record>
void MakePane(RuntimeObject* shape) {
  Record& made = *Instance<Record>(shape);
  made.control.pane = new PaneType(made);
}
}  // namespace
QZ_EXPORT void RectCreatePane(RuntimeObject* rectangle) { MakePane<EditRect, RectangleControl>(rectangle); }
QZ_EXPORT void RoundRectCreatePane(RuntimeObject* rectangle) { MakePane<EditRoundRect, RoundRectControl>(rectangle); }
QZ_EXPORT void OvalCreatePane(RuntimeObject* oval) { MakePane<EditOval, OvalControl>(oval); }
}  // namespace qz
