#include "platform/toolbox/HelpTags.h"

#include <algorithm>
#include <memory>
#include <vector>

#include "platform/display/ThemeDrawing.h"
#include "platform/drawing/Port.h"
#include "platform/toolbox/Palette.h"
#include "platform/toolbox/TextEncodingConverter.h"
#include "platform/toolbox/Theme.h"

namespace qz {
namespace {
std::unique_ptr<Frame> shown;

constexpr int kMargin = 8, kMostWidth = 300, kBelowMouse = 20;

// Its paragraphs, broken into lines that aren't too long.
class TagText {
 public:
  explicit TagText(std::string_view text) {
    while (!text.empty()) {
      const size_t end = std::min(text.find_first_of("\r\n"), text.size());
      auto& layout = paragraphs_.emplace_back(std::make_unique<TextLayout>());
      layout->SetText(ToUTF16(text.substr(0, end)));
      const auto length = static_cast<uint32_t>(layout->Text().size());
      layout->SetRunStyle({0, length}, kThemeLabel);
      uint32_t start = 0;
      do {
        const uint32_t next = length ? layout->BreakLine(start, IntToFixed(kMostWidth)) : 0;
        const TextBounds bounds = layout->GetTypographicBounds({start, next - start});
        lines_.push_back({layout.get(), {start, next - start}, bounds});
        width_ = std::max(width_, bounds.after), height_ += bounds.ascent + bounds.descent;
        start = next;
      } while (start < length);
      text.remove_prefix(std::min(end + (text.substr(end).starts_with("\r\n") ? 2 : 1), text.size()));
    }
  }

  int Width() const { return static_cast<int>((width_ + 0xFFFF) >> 16); }
  int Height() const { return static_cast<int>((height_ + 0xFFFF) >> 16); }
  void Draw(int x, int y) const {
    Fixed baseline = IntToFixed(y);
    for (const Line& line : lines_) {
      line.layout->DrawText(nullptr, line.range, IntToFixed(x), baseline + line.bounds.ascent);
      baseline += line.bounds.ascent + line.bounds.descent;
    }
  }

 private:
  struct Line {
    TextLayout* layout;
    TextRange range;
    TextBounds bounds;
  };
  std::vector<std::unique_ptr<TextLayout>> paragraphs_;
  std::vector<Line> lines_;
  Fixed width_ = 0, height_ = 0;
};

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
  const TagText lines(text);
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

void HideHelpTag() { shown.reset(); }
}  // namespace qz
