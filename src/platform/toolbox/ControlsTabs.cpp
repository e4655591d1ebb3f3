// Tabs. Those that follow the mouse change their value themselves.
#include <utility>

#include "platform/toolbox/ControlRecord.h"

namespace qz {
namespace {
struct Tabs : ControlRecord {
  explicit Tabs(const ControlSpec& made) : ControlRecord(made) {
    // The lowest bit tells the size and the rest the edge: variant 5 is edge 2 with small tabs.
    const int variant = made.procID - kTabsProc;
    look.edge = static_cast<TabsLook::Edge>(variant / 2);
    look.areSmall = variant % 2;
  }

  void Draw() const override {
    // kDimmed isn't the number of a tab, so no tab is passed as pressed then.
    DrawThemeTabs(spec.bounds, look, spec.value, hilite == kDimmed ? 0 : hilite, State(), spec.font);
  }
  int PartAt(Point point) const override {
    // Asked with the bounds, look and font that Draw uses, so that hits match what is seen. Parts
    // count from 1 like the values, which lets Track use a part as the new value.
    const std::vector<Rect> tabs = GetThemeTabs(spec.bounds, look, spec.font);
    for (size_t i = 0; i < tabs.size(); ++i)
      if (PtInRect(point, tabs[i])) return static_cast<int>(i) + 1;
    return kNoPart;
  }
  int Track(int part, const ControlAction& action) override {
    // The tab in front isn't tracked at all, so pressing it reports no part and sets no value.
    const int chosen = part == spec.value ? kNoPart : ControlRecord::Track(part, action);
    if (chosen != kNoPart) SetControlValue(this, chosen);
    return chosen;
  }
  bool SetData(int, OSType name, const std::any& value) override {
    if (name == "tabi"_type) return Set(look.captions, value);
    if (name == "edge"_type) return Set(look.edge, value);
    return name == "smal"_type && Set(look.areSmall, value);
  }
  template <class Value>
  bool Set(Value& value, const std::any& given) {
    // The type must be exactly the field's: an int for areSmall is refused.
    const Value* wished = std::any_cast<Value>(&given);
    if (!wished) return false;
    if (std::exchange(value, *wished) != *wished) Changed();
    return true;
  }

  TabsLook look;
};
}  // namespace

std::unique_ptr<ControlRecord> MakeTabs(const ControlSpec& spec) { return std::make_unique<Tabs>(spec); }
}  // namespace qz
