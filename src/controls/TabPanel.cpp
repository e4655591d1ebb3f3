/*
 * Keeps the captions of a tab panel in step with the pages of its base class, and shows them in
 * one of two looks. Changes to the tabs end in SelectPanel, which shows a page and then has the
 * subclass renew its tabs. A click reaches setValue, which also tells the delegate. Showing or
 * removing pages can run the application's code, which may close the panel; a Hold spans such
 * steps and is asked before going on.
 */
#include "controls/TabPanel.h"

#include <algorithm>
#include <utility>

#include "graphics/Graphics.h"
#include "graphics/fonts.h"
#include "qzruntime/controls/ThreedControl.h"
#include "strings/captions.h"

namespace qz {
// ---- Tabs and pages ----

void TabPanel::SelectPanel(int32_t value) {
  Hold hold(this);  // what is hidden may lose the keys, and tells the application
  // With three tabs, 99 selects the third and -5 none. Without tabs only 0 is left.
  ShowPage(std::clamp(value, 0, GetCount()));
  if (!hold.IsClosing()) ShowTabs();
}

// Its own Hold outlasts the one in SelectPanel, so it can still tell whether the panel is closing.
// The delegate is called last, as it may close the panel too.
void TabPanel::setValue(int32_t value) {
  Hold hold(this);
  SelectPanel(value);
  if (!hold.IsClosing() && delegate_) delegate_->tabPanelChanged(this);
}

string TabPanel::GetCaption(int32_t index) const {
  return index >= 0 && index < GetCount() ? captions_[static_cast<size_t>(index)] : string();
}

// An index without a tab is ignored.
void TabPanel::SetCaption(int32_t index, const string& caption) {
  if (index < 0 || index >= GetCount()) return;
  captions_[static_cast<size_t>(index)] = StripAmpersand(caption);
  ShowTabs();
}

// Adds a caption only and moves no page, unlike InsertPanel. If it isn't the first, the value is
// set again as it is, which renews the tabs.
void TabPanel::addPanel(const string& caption) {
  captions_.push_back(StripAmpersand(caption));
  SelectPanel(GetCount() == 1 ? 1 : getValue());
}

// The index may equal the count, which appends; it isn't checked here. MakePage goes first, so
// that getValue() already gives the selected page's new number: with the second of three selected,
// a new tab at index 0 makes it 3.
void TabPanel::InsertPanel(int32_t index, const string& caption) {
  MakePage(index + 1);
  captions_.insert(captions_.begin() + index, StripAmpersand(caption));
  SelectPanel(GetCount() == 1 ? 1 : getValue());
}

// Removing a page closes its controls, whose handlers may add or remove pages meanwhile. So the
// caption is erased by the page number that RemovePage reports, not by the index passed in. The
// delegate hears of it only if the page was the one shown and tabs are left.
void TabPanel::RemovePanel(int32_t index) {
  Hold hold(this);
  const auto gone = RemovePage(index + 1);
  if (!gone) return;
  captions_.erase(captions_.begin() + gone->page - 1);
  SelectPanel(getValue());
  if (!hold.IsClosing() && gone->wasShown && GetCount() && delegate_) delegate_->tabPanelChanged(this);
}

// No page is removed, only page 0 shown, so the controls keep their page numbers.
void TabPanel::resetPanels() {
  captions_.clear();
  SelectPanel(0);
}

namespace {
// ---- Tabs of the system ----

class OSTabPanelContainer final : public TabPanel {
 public:
  // The maximum starts at 0, as there are no tabs yet; ShowTabs raises it. The tabs' look is in
  // procID.
  OSTabPanelContainer(TabPanelDelegate* delegate, const FontStructure& font, SubPane* owner, int32_t tabPanelIndex,
                      const Rect& bounds, int16_t procID)
      : TabPanel(delegate, owner, tabPanelIndex, bounds, {.procID = procID, .maximum = 0}, font) {}

  void setFacing(TabEdge edge) override {
    // The cast needs both enumerations to number the edges alike.
    SetControlData(getControlHandle(), kNoPart, "edge"_type, static_cast<TabsLook::Edge>(edge));
  }
  void setSmallTabs(bool areSmall) override { SetControlData(getControlHandle(), kNoPart, "smal"_type, areSmall); }
  // Takes a place from the panel's corner, while the control wants the owner's coordinates, with
  // the vertical one first. Parts count from 1 and 0 is a miss, so taking 1 off gives the tab's
  // index or -1.
  int32_t TabClickedOn(int x, int y) override {
    return TestControl(getControlHandle(),
                       {ToCoordinate(int64_t{y} + Bounds().top), ToCoordinate(int64_t{x} + Bounds().left)}) -
           1;
  }

 private:
  // The control has changed its own value by now. This makes the page follow and tells the
  // delegate.
  void Clicked() override { setValue(GetValue()); }

  // The maximum is raised before the value is set, since a control keeps its value within its
  // range.
  void ShowTabs() override {
    std::vector<std::string> captions;
    for (const string& each : Captions()) captions.emplace_back(each.GetUTF8String().Bytes());
    SetMaximum(GetCount());
    SetControlData(getControlHandle(), kNoPart, "tabi"_type, captions);
    SetValue(getValue());
  }
};

// ---- Those that the library draws itself: always at the top ----

constexpr int kTabRow = 20;  // a click further down is for what lies there

// Draws the tabs with the panel's own Graphics. Redraw and Press walk them in the same way, from
// the left edge by width plus kBetween, and both measure with the same font, so what is hit is
// what was drawn. The font is fixed when the panel is made.
class ImplementTabPanel final : public TabPanel {
 public:
  ImplementTabPanel(TabPanelDelegate* delegate, const FontStructure& font, SubPane* owner, int32_t tabPanelIndex,
                    const Rect& bounds)
      : TabPanel(delegate, owner, tabPanelIndex, bounds),
        font_(font.name),
        size_(font.size),
        face_(getMacStyle(font)) {}
  void setFont(const FontStructure&) override {}
  void setFacing(TabEdge) override {}
  void setSmallTabs(bool) override {}
  int32_t TabClickedOn(int, int) override { return -1; }

  void Redraw(Graphics& graphics) override {
    const DrawingState before = graphics.State();
    UseFont(graphics);
    // Here right and bottom are the panel's size, not coordinates; the points below count from its
    // corner.
    const int left = Bounds().left, top = Bounds().top, right = Width(), bottom = Height();
    auto lines = [&](int grey, std::initializer_list<std::pair<int, int>> points) {
      SetGrey(graphics, grey);
      graphics.MoveTo(left + points.begin()->first, top + points.begin()->second);
      for (auto [x, y] : points) graphics.LineTo(left + x, top + y);
    };
    graphics.FrameRect({ToCoordinate(top + 19), Bounds().left, Bounds().bottom, Bounds().right});
    SetGrey(graphics, 238);
    graphics.FillRect(RectAt(left + 2, top + 21, right - 3, bottom - 23));
    lines(205, {{1, bottom - 2}, {1, 20}, {right - 2, 20}});
    lines(255, {{2, bottom - 2}, {2, 21}, {right - 2, 21}});
    lines(154, {{1, bottom - 2}, {right - 2, bottom - 2}, {right - 2, 21}});
    lines(187, {{2, bottom - 3}, {right - 3, bottom - 3}, {right - 3, 22}});
    int x = 0;
    // The tabs come after the body, because the selected one paints over the body's upper edge.
    for (int32_t i = 0; i < GetCount(); ++i) x += DrawTab(graphics, i, x, false) + kBetween;
    graphics.SetState(before);
  }

  bool CanPress(int, int y) override { return y - Bounds().top <= kTabRow && IsEnabled(); }
  void Press(int x, int, int) override {
    x -= Bounds().left;
    // The application can run while the button is held and in setValue, and may close the panel in
    // both.
    Hold hold(this);
    // Press runs outside Redraw, so it needs a Graphics of its own, with the same font set for
    // measuring.
    std::unique_ptr<Graphics> graphics = getGraphics();
    UseFont(*graphics);
    int32_t hit = 0;
    for (int left = 0, width; hit < GetCount(); left += width + kBetween, ++hit) {
      width = WidthOf(*graphics, hit);
      // With tabs 30 and 40 wide, the first covers 0 to 29 and the second 34 to 73. A click at 32
      // is between them and selects nothing.
      if (x < left || x >= left + width) continue;
      if (hit + 1 == getValue()) break;
      DrawTab(*graphics, hit, left, true);
      // Given up before the wait, during which events go on.
      graphics.reset();
      for (HeldMouse mouse; mouse.IsDown();) continue;
      // The tab is selected wherever the mouse is let go. Renewing the tabs also takes away the
      // pressed look.
      if (!hold.IsClosing()) setValue(hit + 1);
      break;
    }
  }

 private:
  // kMargins is for both sides together: a caption 18 wide gets a tab of 30 and starts 6 from its
  // edge.
  static constexpr int kBetween = 4, kMargins = 12;

  void UseFont(Graphics& graphics) const {
    graphics.TextFont(font_);
    graphics.TextSize(size_);
    graphics.TextFace(face_);
  }
  static void SetGrey(Graphics& graphics, int grey) {
    // Spreads 0 to 255 over 16 bits: 255 * 257 is 65535.
    const auto level = static_cast<uint16_t>(grey * 257);
    graphics.RGBForeColor({level, level, level});
  }
  int WidthOf(Graphics& graphics, int32_t tab) const { return graphics.StringWidth(GetCaption(tab)) + kMargins; }

  int DrawTab(Graphics& graphics, int32_t tab, int x, bool isPressed) const {  // answers how wide it is
    const string caption = GetCaption(tab);
    const int width = WidthOf(graphics, tab), left = Bounds().left + x, top = Bounds().top;
    const bool isSelected = tab + 1 == getValue();
    auto line = [&](int grey, int fromX, int fromY, int toX, int toY) {
      SetGrey(graphics, grey);
      graphics.MoveTo(left + fromX, top + fromY);
      graphics.LineTo(left + toX, top + toY);
    };
    // Being pressed goes before being selected.
    auto grey = [&](int pressed, int selected, int other) {
      return isPressed ? pressed : isSelected ? selected : other;
    };
    const bool isOpen = isSelected && !isPressed;  // towards its page
    const int foot = isSelected ? 19 : 18;
    SetGrey(graphics, grey(102, 238, 205));
    // An open tab is filled down to row 21, which covers the body's frame at 19 and the lines
    // under it, so that tab and page join. Others end at row 18, above the frame.
    graphics.FillRect(RectAt(left + 3, top + 5, width - 4, (isOpen ? 22 : 19) - 5));
    line(0, 0, 19, 0, 3), line(0, 1, 2, width, 2), line(0, width + 1, 3, width + 1, 19);
    line(grey(68, 205, 205), 1, foot, 1, 3), line(grey(68, 205, 205), 1, 3, width, 3);
    const int light = isSelected ? 255 : isPressed ? 85 : 221;
    line(light, 2, isSelected ? 20 : 18, 2, 4), line(light, 2, 4, width, 4);
    line(grey(136, 154, 154), width, 4, width, isSelected ? 20 : 18);
    line(grey(160, 187, 187), width - 1, 5, width - 1, foot);
    SetGrey(graphics, 0);
    // Centres the caption in 16 rows that start 4 below the top. With a font height of 12 and an
    // ascent of 10 the baseline is at 2 + 10 + 4 = 16.
    const int room = 16 - graphics.FontHeight();
    graphics.DrawString(caption, left + kMargins / 2, top + room / 2 + graphics.FontAscent() + 4);
    return width;
  }

  // Captions and selection are read anew in Redraw, so nothing else has to be updated.
  void ShowTabs() override { InvalidatePane(); }

  const string font_;
  const int16_t size_;
  const uint8_t face_;
};
}  // namespace

// The older look takes neither edge nor small tabs.
TabPanel* newTabPanel(TabPanelDelegate* delegate, const FontStructure& font, SubPane* owner, int32_t tabPanelIndex,
                      const Rect& bounds, TabEdge edge, bool hasSmallTabs) {
  if (RuntimeThreed()) return new ImplementTabPanel(delegate, font, owner, tabPanelIndex, bounds);
  // Each edge has two variants, the normal one and then the small one: kEast with small tabs is 2
  // * 2 + 1 = 5. An edge out of range is moved to the nearest.
  const int variant = 2 * std::clamp(static_cast<int32_t>(edge), 0, 3) + hasSmallTabs;
  return new OSTabPanelContainer(delegate, font, owner, tabPanelIndex, bounds,
                                 static_cast<int16_t>(kTabsProc + variant));
}
}  // namespace qz
