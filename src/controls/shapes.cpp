#include "controls/shapes.h"

#include <cstdlib>

#include "controls/ShapePane.h"
#include "qzruntime/controls/paneaccessors.h"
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
  using ShapePane::ShapePane;

 private:
  void DrawShape(Graphics& graphics, RuntimeObject* shape) const override {
    const auto& rectangle = *Instance<RectangleControl>(shape);
    const int border = std::min(std::abs(rectangle.borderWidth), (std::min(Width(), Height()) + 1) / 2);
    graphics.RGBForeColor(ToRGB(rectangle.fillColor));
    if (border * 2 < std::min(Width(), Height()))
      graphics.FillRect(
          ToRect(Bounds().left + border, Bounds().top + border, Width() - 2 * border, Height() - 2 * border));
    DrawCorners(graphics, rectangle.topLeftColor, border, 0);
    DrawCorners(graphics, rectangle.bottomRightColor, border, 1);
  }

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
template <class Shape, class Fill, class Frame>
void DrawFramed(Graphics& graphics, const Shape& shape, Fill fill, Frame frame) {
  const int border = std::abs(shape.borderWidth);
  graphics.RGBForeColor(ToRGB(shape.fillColor));
  fill();
  graphics.PenSize(border, border);
  graphics.RGBForeColor(ToRGB(shape.borderColor));
  if (border) frame();
}

class EditRoundRect final : public ShapePane {
 public:
  using ShapePane::ShapePane;

 private:
  void DrawShape(Graphics& graphics, RuntimeObject* shape) const override {
    const auto& made = *Instance<RoundRectControl>(shape);
    DrawFramed(
        graphics, made, [&] { graphics.FillRoundRect(Bounds(), made.ovalWidth, made.ovalHeight); },
        [&] { graphics.FrameRoundRect(Bounds(), made.ovalWidth, made.ovalHeight); });
  }
};

class EditOval final : public ShapePane {
 public:
  using ShapePane::ShapePane;

 private:
  void DrawShape(Graphics& graphics, RuntimeObject* shape) const override {
    DrawFramed(
        graphics, *Instance<OvalControl>(shape), [&] { graphics.FillOval(Bounds()); },
        [&] { graphics.FrameOval(Bounds()); });
  }
};
}  // namespace

ObjectDefinition* RectangleClass() {
  static ObjectDefinition* const definition = Define(
      {.name = "Rectangle",
       .super = RectControlClass(),
       .objectSize = sizeof(RectangleControl),
       .properties = {Field<paneIntSetter>("FillColor As Color", QZ_FIELD(RectangleControl, fillColor)),
                      Property<paneShortGetter, paneShortSetter>("BorderWidth As Integer",
                                                                 offsetof(RectangleControl, borderWidth)),
                      Field<paneIntSetter>("TopLeftColor As Color", QZ_FIELD(RectangleControl, topLeftColor)),
                      Field<paneIntSetter>("BottomRightColor As Color", QZ_FIELD(RectangleControl, bottomRightColor))},
       .events = Events(RectHooks),
       .handlers = {Handler<RectCreatePane>(ControlHooks.CreatePane)}});
  return definition;
}

ObjectDefinition* RoundRectClass() {
  static ObjectDefinition* const definition =
      Define({.name = "RoundRectangle",
              .super = RectControlClass(),
              .objectSize = sizeof(RoundRectControl),
              .properties = {Field<paneIntSetter>("FillColor As Color", QZ_FIELD(RoundRectControl, fillColor)),
                             Property<paneShortGetter, paneShortSetter>("BorderWidth As Integer",
                                                                        offsetof(RoundRectControl, borderWidth)),
                             Field<paneIntSetter>("BorderColor As Color", QZ_FIELD(RoundRectControl, borderColor)),
                             Property<paneShortGetter, paneShortSetter>("OvalWidth As Integer",
                                                                        offsetof(RoundRectControl, ovalWidth)),
                             Property<paneShortGetter, paneShortSetter>("OvalHeight As Integer",
                                                                        offsetof(RoundRectControl, ovalHeight))},
              .events = Events(RoundRectHooks),
              .handlers = {Handler<RoundRectCreatePane>(ControlHooks.CreatePane)}});
  return definition;
}

ObjectDefinition* OvalClass() {
  static ObjectDefinition* const definition =
      Define({.name = "Oval",
              .super = RectControlClass(),
              .objectSize = sizeof(OvalControl),
              .properties = {Field<paneIntSetter>("FillColor As Color", QZ_FIELD(OvalControl, fillColor)),
                             Property<paneShortGetter, paneShortSetter>("BorderWidth As Integer",
                                                                        offsetof(OvalControl, borderWidth)),
                             Field<paneIntSetter>("BorderColor As Color", QZ_FIELD(OvalControl, borderColor))},
              .events = Events(OvalHooks),
              .handlers = {Handler<OvalCreatePane>(ControlHooks.CreatePane)}});
  return definition;
}

namespace {
template <class PaneType>
void MakePane(RuntimeObject* shape, const ClickEvents& events) {
  auto& control = *Instance<RuntimeControl>(shape);
  control.pane = new PaneType(control, events);
}
}  // namespace
QZ_EXPORT void RectCreatePane(RuntimeObject* rectangle) { MakePane<EditRect>(rectangle, RectHooks); }
QZ_EXPORT void RoundRectCreatePane(RuntimeObject* rectangle) { MakePane<EditRoundRect>(rectangle, RoundRectHooks); }
QZ_EXPORT void OvalCreatePane(RuntimeObject* oval) { MakePane<EditOval>(oval, OvalHooks); }
}  // namespace qz
