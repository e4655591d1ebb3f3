// Tab panels, as windows see them. The language's class is RuntimeTabPanel.h.
//
//   TabPanel* panel = newTabPanel(&listener, font, window, 0, bounds);
//   for (const char* caption : {"&General", "Colours"}) panel->addPanel(caption);
//   panel->setValue(2);
#pragma once
#include "controls/PagedPane.h"

namespace qz {
class TabPanel;

// Where the tabs are, as the language has it.
enum class TabEdge : int32_t { kNorth, kSouth, kEast, kWest };

// Hears what becomes of a panel, which it may close.
class TabPanelDelegate {
 public:
  virtual void tabPanelChanged(TabPanel*) {}

 protected:
  ~TabPanelDelegate() = default;
};

// In captions, "&" marks the mnemonic; it is dropped. Tabs count from 0, but the value from 1: 0 is no tab.
class TabPanel : public PagedPane {
 public:
  TabPanel(TabPanelDelegate* delegate, SubPane* owner, int32_t tabPanelIndex, const Rect& bounds,
           const ControlSpec& tabs = {}, const FontStructure& font = GetDefaultControlFont())
      : PagedPane(owner, tabPanelIndex, bounds, tabs, {}, font), delegate_(delegate) {}

  int32_t getValue() const { return ShownPage(); }
  void setValue(int32_t value);     // the nearest there is. Its delegate hears of it, also when nothing changes
  void SelectPanel(int32_t value);  // the same, but it doesn't

  int32_t GetCount() const { return static_cast<int32_t>(captions_.size()); }
  string GetCaption(int32_t index) const;  // empty for a tab that isn't there
  void SetCaption(int32_t index, const string& caption);

  void addPanel(const string& caption);  // for what lies on that page already. The first is selected
  void InsertPanel(int32_t index,
                   const string& caption);  // the selected tab stays so, unless the new one takes its place
  void RemovePanel(int32_t index);          // with the controls on it

  void resetPanels();  // no tab is left, but all controls: they wait for new ones

  virtual void setFacing(TabEdge edge) = 0;  // these two do nothing in the older look
  virtual void setSmallTabs(bool areSmall) = 0;
  virtual int32_t TabClickedOn(int x, int y) = 0;  // from its corner; -1: there is none

 protected:
  virtual void ShowTabs() = 0;  // their captions, or which one is selected, may have changed
  const std::vector<string>& Captions() const { return captions_; }

 private:
  TabPanelDelegate* const delegate_;
  std::vector<string> captions_;
};

// The delegate isn't owned, and outlives the panel; null: nobody hears of it.
TabPanel* newTabPanel(TabPanelDelegate* delegate, const FontStructure& font, SubPane* owner, int32_t tabPanelIndex,
                      const Rect& bounds, TabEdge edge = TabEdge::kNorth, bool hasSmallTabs = false);
}  // namespace qz
