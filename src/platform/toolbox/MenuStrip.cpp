/*
 * Keeps the one menu bar of the application and lays out and draws its titles. SetMenuBar stores
 * the menus and has the strips redrawn only if something visible in them has changed. Drawing and
 * the search for a title under the mouse both rely on the layout of TitlesOfWidth, so that a click
 * meets the title that is seen there. Widths are measured at the first layout that needs them and
 * kept with the titles.
 */
#include "platform/toolbox/MenuStrip.h"

#include <algorithm>

#include "platform/drawing/Port.h"
#include "platform/toolbox/ThemeMenus.h"
#include "platform/toolbox/Windows.h"

namespace qz {
namespace {
constexpr int kMargin = 4;

struct Title {
  std::string text;
  bool enabled;
  int width = -1;  // -1: to be measured
  // The width is left out: new titles come unmeasured and would never equal those already laid
  // out.
  bool operator==(const Title& other) const { return text == other.text && enabled == other.enabled; }
};

struct Bar {
  std::vector<MenuRef> menus;
  std::vector<Title> titles;  // as the strips show them
  bool isHidden = false, keepsStrips = false;
};
Bar& TheBar() {
  static auto& bar = *new Bar;
  return bar;
}

void ShowChange() {
  FollowMenuBar();
  FollowMenuWindow();
}

void SetHidden(bool isHidden) {
  if (std::exchange(TheBar().isHidden, isHidden) != isHidden) ShowChange();
}
}  // namespace

void SetMenuBar(std::vector<MenuRef> menus, bool keepsStrips) {
  Bar& bar = TheBar();
  bar.menus = std::move(menus);
  std::vector<Title> titles;
  for (const MenuRef& each : bar.menus) titles.push_back({each->title, each->enabled});
  // The exchange stands first so that the new value is stored even if the titles differ. On the
  // early return the old titles stay with their measured widths, while the menus behind them are
  // already the new ones.
  if (std::exchange(bar.keepsStrips, keepsStrips) == keepsStrips && titles == bar.titles) return;
  bar.titles = std::move(titles);
  ShowChange();
}
const std::vector<MenuRef>& GetMenuBar() { return TheBar().menus; }

void HideMenuBar() { SetHidden(true); }
void ShowMenuBar() { SetHidden(false); }

int MenuStripHeight() {
  const Bar& bar = TheBar();
  return bar.isHidden || (bar.menus.empty() && !bar.keepsStrips) ? 0 : theme::kStripHeight;
}

std::optional<size_t> MenuTitles::At(int x) const {
  // A title owns its left edge but not its right one, which belongs to the next. The margin before
  // the first title belongs to none.
  for (size_t i = 0; i < menus.size(); ++i)
    if (x >= edges[i] && x < edges[i + 1]) return i;
  return std::nullopt;
}

MenuTitles TitlesOfWidth(int width) {
  Bar& bar = TheBar();
  int all = kMargin;
  for (size_t i = 0; i < bar.titles.size(); ++i) {
    if (bar.titles[i].width < 0) bar.titles[i].width = theme::MenuTitleWidth(*bar.menus[i]);
    all += bar.titles[i].width;
  }
  MenuTitles shown{.edges = {kMargin}};
  auto add = [&](const MenuRef& menu, int titleWidth) {
    shown.menus.push_back(menu);
    shown.edges.push_back(shown.edges.back() + titleWidth);
  };
  if (all <= width) {
    for (size_t i = 0; i < bar.menus.size(); ++i) add(bar.menus[i], bar.titles[i].width);
    return shown;
  }
  auto others = std::make_shared<MenuRecord>(MenuRecord{.title = "»"});
  const int othersWidth = theme::MenuTitleWidth(*others);
  for (size_t i = 0; i < bar.menus.size(); ++i) {
    const MenuRef& menu = bar.menus[i];
    // Once one menu has gone to the others, all later ones follow, even a narrow one that would
    // fit, so that the order stays. With a width of 100, titles of 40, 30 and 50 and 20 for the
    // last title, 4 + 40 + 20 and 44 + 30 + 20 fit, but 74 + 50 + 20 doesn't: the third menu
    // becomes a submenu.
    if (others->items.empty() && shown.edges.back() + bar.titles[i].width + othersWidth <= width)
      add(menu, bar.titles[i].width);
    else
      others->items.push_back({.text = menu->title, .enabled = menu->enabled, .submenu = menu});
  }
  add(others, othersWidth);
  return shown;
}

void DrawMenuStrip(const MenuStrip& strip, std::optional<size_t> open) {
  if (!strip.frame || EmptyRect(strip.bounds)) return;
  const int width = strip.bounds.right - strip.bounds.left, height = strip.bounds.bottom - strip.bounds.top;
  const GrafPtr before = GetPort();
  {
    GrafPort port;
    port.SetSurface(strip.frame->Pixels(), strip.bounds.left, strip.bounds.top, width, height);
    SetPort(&port);
    theme::DrawStripBackground(port.Bounds());
    const MenuTitles titles = TitlesOfWidth(width);
    for (size_t i = 0; i < titles.menus.size(); ++i)
      theme::DrawMenuTitle(RectAt(titles.edges[i], 0, titles.edges[i + 1] - titles.edges[i], height - 1),
                           *titles.menus[i], open == i);
    // The port lives only in this block, so the former one must be back before it ends.
    SetPort(before);
  }
  strip.frame->Present(ToCairo(Region(strip.bounds)));
}
}  // namespace qz
