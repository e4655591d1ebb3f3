// Tabs. Those that follow the mouse change their value themselves.
#include "platform/toolbox/ControlRecord.h"

namespace qz {
namespace {
struct Tabs : ControlRecord {
  explicit Tabs(const ControlSpec& made) : ControlRecord(made) {
    const int variant = made.procID - kTabsProc;
    look.edge = static_cast<TabsLook::Edge>(variant / 2);
    look.areSmall = variant % 2;
  }

  void Draw() const override {
    DrawThemeTabs(spec.bounds, look, spec.value, hilite == kDimmed ? 0 : hilite, State(), spec.font);
  }
  int PartAt(Point point) const override {
    const std::vector<Rect> tabs = GetThemeTabs(spec.bounds, look, spec.font);
    for (size_t i = 0; i < tabs.size(); ++i)
      if (PtInRect(point, tabs[i])) return static_cast<int>(i) + 1;
    return kNoPart;
  }
  int Track(int part, const ControlAction& action) override {
    const int chosen = part == spec.value ? kNoPart : ControlRecord::Track(part, action);
    if (chosen != kNoPart) SetControlValue(this, chosen);
    return chosen;
  }
  bool SetData(int, OSType name, const std::any& value) override {
    const auto* captions = std::any_cast<std::vector<std::string>>(&value);
    if (name != "tabi"_type || !captions) return false;
    if (look.captions == *captions) return true;
    look.captions = *captions;
    Changed();
    return true;
  }

  TabsLook look;
};
}  // namespace

std::unique_ptr<ControlRecord> MakeTabs(const ControlSpec& spec) { return std::make_unique<Tabs>(spec); }
}  // namespace qz
