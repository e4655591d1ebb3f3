/*
 * Shows one small frame near the mouse, with a text or a reduced picture in it. ShowHelpTag and
 * ShowPictureTag measure their contents and hand ShowTag a function that draws them; ShowTag makes
 * the frame, draws into its pixels and only then shows it. The frame is kept in one variable, so a
 * new tag replaces the old one, MoveHelpTag finds it and HideHelpTag destroys it.
 */
#include "platform/toolbox/HelpTags.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "platform/display/ThemeDrawing.h"
#include "platform/drawing/Port.h"
#include "platform/toolbox/Palette.h"
#include "platform/toolbox/Pictures.h"
#include "platform/toolbox/TextBlock.h"
#include "platform/toolbox/Theme.h"

namespace qz {
namespace {
std::unique_ptr<Frame> shown;

constexpr int kMargin = 8, kMostWidth = 300, kMostPicture = 160, kBelowMouse = 20;

// On a screen of 400 by 300, a tag of 100 by 30 for a mouse at h 390, v 290 is moved left to 300;
// below it would end at 340, so it goes above, to 250. A tag wider than the screen starts at the
// left edge.
Box PlaceFor(Point mouse, int width, int height) {
  // The first screen serves when the mouse is on none.
  Box screen = TheDisplay().Screens()[0].all;
  for (const Screen& each : TheDisplay().Screens())
    if (each.all.Contains(mouse.h, mouse.v)) screen = each.all;
  const int below = mouse.v + kBelowMouse;
  const bool fits = below + height <= screen.y + screen.height;
  return {std::max(std::min<int>(mouse.h, screen.x + screen.width - width), screen.x),
          fits ? below : mouse.v - kBelowMouse / 2 - height, width, height};
}

template <class Draw>
void ShowTag(Point mouse, int width, int height, Draw draw) {
  const Box place = PlaceFor(mouse, width, height);
  shown = TheDisplay().MakeFrame({.kind = FrameKind::kTag, .bounds = place});
  GrafPort port(shown->Pixels(), {0, 0, ToCoordinate(place.height), ToCoordinate(place.width)});
  const GrafPtr before = GetPort();
  SetPort(&port);
  theme::DrawBox(port.Bounds(), {.face = theme::kField, .line = theme::kLine, .radius = 0});
  draw();
  // The port is a local variable, so it must not stay the current one after the return.
  SetPort(before);
  shown->Present(nullptr);
  shown->Show(true);
}
}  // namespace

void ShowHelpTag(Point mouse, std::string_view text) {
  const TextBlock lines(text, kThemeLabel, kMostWidth);
  ShowTag(mouse, lines.Width() + 2 * kMargin, lines.Height() + kMargin, [&] { lines.Draw(kMargin, kMargin / 2); });
}

bool ShowPictureTag(Point mouse, std::string_view picture) {
  const std::optional<PictureInfo> info = GetPictInfo(picture);
  // Returns before anything is touched: a tag already shown stays.
  if (!info) return false;
  const int width = info->frame.right - info->frame.left, height = info->frame.bottom - info->frame.top;
  // Only ever reduces: 640 by 480 gets 0.25 and becomes 160 by 120, while a small picture keeps
  // its size.
  const double scale = std::min(1.0, double{kMostPicture} / std::max(width, height));
  // Starts at 1, 1 to leave room for the border line. A side never falls below 1: 1000 by 2
  // becomes 160 by 1.
  const Rect place = RectAt(1, 1, std::max(1L, std::lround(width * scale)), std::max(1L, std::lround(height * scale)));
  ShowTag(mouse, place.right + 1, place.bottom + 1, [&] { DrawPicture(picture, place); });
  return true;
}

void MoveHelpTag(Point mouse) {
  // Keeps the size and the pixels, so nothing is drawn again.
  if (shown) shown->SetBounds(PlaceFor(mouse, shown->Bounds().width, shown->Bounds().height));
}
void HideHelpTag() { shown.reset(); }
}  // namespace qz
