#include <algorithm>

#include "platform/display/ThemeDrawing.h"
#include "platform/drawing/Port.h"
#include "platform/toolbox/Theme.h"

namespace qz {
namespace {
using Edge = TabsLook::Edge;

constexpr int kRow = 28, kSmallRow = 22;       // how high tabs are, without the frame's line
constexpr int kMargin = 14, kSmallMargin = 9;  // on both sides of a caption
constexpr int kLeastMargin = 1;                // where there are too many tabs
constexpr int kReadable = 24;                  // so much of a caption is worth more than its margins
constexpr int kMark = 3;                       // of the selected tab, beside its page

bool IsUpright(const TabsLook& look) { return look.edge == Edge::kLeft || look.edge == Edge::kRight; }

// So much of it, at that edge.
Rect Slice(Rect rect, Edge edge, int thickness) {
  if (edge == Edge::kTop) rect.bottom = ToCoordinate(std::min<int>(rect.top + thickness, rect.bottom));
  if (edge == Edge::kBottom) rect.top = ToCoordinate(std::max<int>(rect.bottom - thickness, rect.top));
  if (edge == Edge::kLeft) rect.right = ToCoordinate(std::min<int>(rect.left + thickness, rect.right));
  if (edge == Edge::kRight) rect.left = ToCoordinate(std::max<int>(rect.right - thickness, rect.left));
  return rect;
}
constexpr Edge kOpposite[] = {Edge::kBottom, Edge::kTop, Edge::kLeft, Edge::kRight};

// Until they fit; the longest first, so that short captions stay whole.
void Shorten(std::vector<int>& lengths, int room) {
  std::vector<int> sorted = lengths;
  std::ranges::sort(sorted);
  int others = static_cast<int>(sorted.size());
  for (int length : sorted) {
    if (length > room / others) break;
    room -= length;
    --others;
  }
  if (!others) return;
  const int share = room / others;
  int rest = room % others;
  for (int& length : lengths)
    if (length > share) length = share + (rest-- > 0);
}

// How wide tabs with these captions are. Margins shrink before a caption can't be read.
std::vector<int> ShareOut(const std::vector<int>& captions, int& margin, int room) {
  for (;; --margin) {
    std::vector<int> widths;
    for (int caption : captions) widths.push_back(caption + 2 * margin);
    Shorten(widths, room);
    auto canBeRead = [&](int caption, int width) { return width >= std::min(caption, kReadable) + 2 * margin; };
    if (margin <= kLeastMargin || std::ranges::equal(captions, widths, canBeRead)) return widths;
  }
}

struct Places {
  Rect row;
  int margin;  // that captions keep when they are cut
  std::vector<Rect> tabs;
};
Places LayOut(const Rect& bounds, const TabsLook& look, const TextStyle& style) {
  const int height = look.areSmall ? kSmallRow : kRow;
  int margin = look.areSmall ? kSmallMargin : kMargin;
  std::vector<int> widths;
  for (const std::string& each : look.captions) widths.push_back(theme::LabelWidth(each, style));
  const Rect inside{ToCoordinate(bounds.top + 1), ToCoordinate(bounds.left + 1), ToCoordinate(bounds.bottom - 1),
                    ToCoordinate(bounds.right - 1)};
  if (EmptyRect(inside)) return {};
  int thickness = height;
  if (IsUpright(look)) {  // captions stay level: the row is as wide as the widest, but leaves most to the page
    const int widest = widths.empty() ? height : *std::ranges::max_element(widths) + 2 * margin;
    thickness = std::min(widest, (inside.right - inside.left) * 2 / 5);
    std::ranges::fill(widths, height);
  }
  Places places{.row = Slice(inside, look.edge, thickness), .margin = 0, .tabs = {}};
  const Rect& row = places.row;
  if (IsUpright(look))
    Shorten(widths, row.bottom - row.top);
  else
    widths = ShareOut(widths, margin, row.right - row.left);
  places.margin = std::min(margin, look.areSmall ? 4 : 6);
  int before = 0;
  for (int width : widths) {
    places.tabs.push_back(IsUpright(look) ? RectAt(row.left, row.top + before, row.right - row.left, width)
                                          : RectAt(row.left + before, row.top, width, row.bottom - row.top));
    before += width;
  }
  return places;
}
}  // namespace

std::vector<Rect> GetThemeTabs(const Rect& bounds, const TabsLook& look, const TextStyle& style) {
  return LayOut(bounds, look, style).tabs;
}

void DrawThemeTabs(const Rect& bounds, const TabsLook& look, int selected, int pressed, const ThemeState& state,
                   const TextStyle& style) {
  const Places places = LayOut(bounds, look, style);
  const Edge inner = kOpposite[look.edge];
  theme::DrawBox(bounds, {.face = theme::kWindow, .line = state.enabled ? theme::kLine : theme::kDimLine, .radius = 0});
  theme::Paint(places.row, theme::kTitleBar);
  theme::Paint(Slice(places.row, inner, 1), state.enabled ? theme::kLine : theme::kDimLine);
  for (size_t i = 0; i < places.tabs.size(); ++i) {
    const int number = static_cast<int>(i) + 1;
    const Rect& tab = places.tabs[i];
    if (number == pressed) theme::Paint(tab, theme::kPressedButton);
    if (number == selected) {
      theme::Paint(tab, theme::kWindow);
      theme::Paint(Slice(tab, inner, kMark), state.enabled && state.active ? theme::kAccent : theme::kLine);
    }
    TextStyle colored = style;
    colored.color = ToRGBColor(!state.enabled       ? theme::kDimText
                               : number == selected ? theme::kText
                                                    : theme::kHeadingText);
    Rect inside = tab;
    inside.left = ToCoordinate(tab.left + places.margin), inside.right = ToCoordinate(tab.right - places.margin);
    if (!EmptyRect(inside)) theme::DrawLabel(inside, look.captions[i], colored, TextFlush::kCenter);
  }
}
}  // namespace qz
