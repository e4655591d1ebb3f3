#include "platform/toolbox/HelpTags.h"

#include <algorithm>
#include <memory>

#include "platform/display/ThemeDrawing.h"
#include "platform/drawing/Port.h"
#include "platform/toolbox/Palette.h"
#include "platform/toolbox/TextBlock.h"
#include "platform/toolbox/Theme.h"

namespace qz {
namespace {
std::unique_ptr<Frame> shown;

constexpr int kMargin = 8, kMostWidth = 300, kBelowMouse = 20;

Box PlaceFor(Point mouse, int width, int height) {
  Box screen = TheDisplay().Screens()[0].all;
  for (const Screen& each : TheDisplay().Screens())
    if (each.all.Contains(mouse.h, mouse.v)) screen = each.all;
  const int below = mouse.v + kBelowMouse;
  const bool fits = below + height <= screen.y + screen.height;
  return {std::max(std::min<int>(mouse.h, screen.x + screen.width - width), screen.x),
          fits ? below : mouse.v - kBelowMouse / 2 - height, width, height};
}
}  // namespace

void ShowHelpTag(Point mouse, std::string_view text) {
  const TextBlock lines(text, kThemeLabel, kMostWidth);
  const Box place = PlaceFor(mouse, lines.Width() + 2 * kMargin, lines.Height() + kMargin);
  shown = TheDisplay().MakeFrame({.kind = FrameKind::kTag, .bounds = place});
  GrafPort port(shown->Pixels(), {0, 0, ToCoordinate(place.height), ToCoordinate(place.width)});
  const GrafPtr before = GetPort();
  SetPort(&port);
  theme::DrawBox(port.Bounds(), {.face = theme::kField, .line = theme::kLine, .radius = 0});
  lines.Draw(kMargin, kMargin / 2);
  SetPort(before);
  shown->Present(nullptr);
  shown->Show(true);
}

void MoveHelpTag(Point mouse) {
  if (shown) shown->SetBounds(PlaceFor(mouse, shown->Bounds().width, shown->Bounds().height));
}
void HideHelpTag() { shown.reset(); }
}  // namespace qz
