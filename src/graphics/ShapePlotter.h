// Draws shapes, and whatever lies in their groups, into a Graphics.
//
//   ShapePlotter(graphics, {10, 20}).Plot(shape);
//
// The smooth renderer gives fills and borders their opacity. The old one has none: there each is drawn wholly from one
// half on, and not at all below.
#pragma once
#include "graphics/Drawable.h"
#include "graphics/Graphics.h"
#include "graphics/Shapes2D.h"

namespace qz {
class ShapePlotter {
 public:
  // origin: where the shapes' (0, 0) is drawn. The Graphics gets its state back at the end.
  ShapePlotter(Graphics& graphics, Place origin) : graphics_(graphics), before_(graphics.State()), origin_(origin) {}
  ~ShapePlotter() { graphics_.SetState(before_); }
  ShapePlotter(const ShapePlotter&) = delete;
  ShapePlotter& operator=(const ShapePlotter&) = delete;

  void Plot(Object2D* shape);  // null draws nothing, and so does a shape with a place or size that is no number

 private:
  void PlotOutline(const Object2D& shape);
  void PlotOval(const RectShape& shape);
  void PlotString(const StringShape& shape);
  void PlotPixmap(const PixmapShape& shape);
  void DrawPixels(const PixmapShape& shape);
  void DrawTurned(const DrawableRef& colors, const DrawableRef& mask, double angle, const Place& centre);
  void PlotBorder(const Object2D& shape, const Outline& outline);

  // False: it isn't drawn. Otherwise colour and opacity are set.
  bool BeginFill(const Object2D& shape);
  bool BeginBorder(const Object2D& shape);
  bool Begin(double opacity, int32_t color);

  std::vector<Place> ToPlaces(const Outline& outline) const;

  Graphics& graphics_;
  const DrawingState before_;
  const Place origin_;
};
}  // namespace qz
