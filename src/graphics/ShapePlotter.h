// Draws shapes, and whatever lies in their groups, into a Graphics.
//
//   ShapePlotter(graphics, {.h = 10, .v = 20}).Plot(shape);
//
// The smooth renderer gives fills and borders their opacity, and edges that aren't upright their exact places. The old
// one has only whole points, and no opacity: there each is drawn wholly from one half on, and not at all below.
#pragma once
#include <functional>

#include "graphics/Drawable.h"
#include "graphics/Graphics.h"
#include "graphics/Shapes2D.h"

namespace qz {
class ShapePlotter {
 public:
  struct Scene {
    double h, v;                  // where the shapes' (0, 0) is drawn
    double across = 1, down = 1;  // how many points one of theirs becomes; above 0
  };
  // The Graphics gets its state back at the end.
  ShapePlotter(Graphics& graphics, const Scene& scene);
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
  Graphics::Turn TurnAround(PointXY centre, double angle) const;
  void DrawSmoothly(const Graphics::Turn& turn, const std::function<void()>& draw);
  void DrawTurned(const DrawableRef& colors, const DrawableRef& mask, const Graphics::Turn& turn);
  void PlotBorder(const Object2D& shape, const Outline& outline);  // as it is placed

  // False: it isn't drawn. Otherwise colour and opacity are set.
  bool BeginFill(const Object2D& shape);
  bool BeginBorder(const Object2D& shape);
  bool Begin(double opacity, int32_t color);

  PointXY Placed(PointXY point) const { return {point.x * scene_.across + scene_.h, point.y * scene_.down + scene_.v}; }
  Outline Placed(Outline outline) const;
  int32_t ToEdge(double place) const;
  bool IsExact(const Outline& outline) const;
  void Draw(const Outline& outline, Graphics::Polygon polygon);

  Graphics& graphics_;
  const DrawingState before_;
  const Scene scene_;
  const bool isOwnSize_, isPaper_;
  const double zoom_;  // for what is the same in all directions: letters and the widths of lines
};
}  // namespace qz
