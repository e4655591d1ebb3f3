// The kinds of controls.
#include "platform/toolbox/ControlRecord.h"

namespace qz {
namespace {
struct PushButton : ControlRecord {
  using ControlRecord::ControlRecord;
  void Draw() const override {
    ThemeState state = State();
    // State() covers only the hilite and whether the control is active, so the default mark is
    // added here.
    state.isDefault = isDefault;
    DrawThemeButton(spec.bounds, spec.title, state, spec.font);
  }
  bool SetData(int part, OSType name, const std::any& value) override {
    // Given a pointer, any_cast answers null for another type instead of throwing, so an int 1 is
    // refused and not taken for true.
    const bool* flag = std::any_cast<bool>(&value);
    if (part != kButtonPart || name != "dflt"_type || !flag) return false;
    // The exchange stores the new flag and yields the old one: setting the same flag again
    // succeeds without a redraw.
    if (std::exchange(isDefault, *flag) != *flag) Changed();
    return true;
  }
  bool isDefault = false;
};

template <class Kind>
std::unique_ptr<ControlRecord> Make(const ControlSpec& spec) {
  return std::make_unique<Kind>(spec);
}
// Both ends belong to the range, so tabs take 128 to 135 and scroll bars 384 to 386. The first
// match wins; as no ranges overlap, the order of the rows doesn't matter.
struct {
  int16_t first, last;  // its definition IDs: some kinds have variants
  std::unique_ptr<ControlRecord> (*make)(const ControlSpec& spec);
} constexpr kKinds[] = {
    {kSliderProc, kSliderProc + 1, MakeScroller},
    {kProgressBarProc, kProgressBarProc, MakeProgressBar},
    {kCheckBoxProc, kRadioButtonProc, MakeCheckBox},
    {kScrollBarProc, kScrollBarProc + 2, MakeScroller},
    {kGroupBoxProc, kGroupBoxProc, MakeGroupBox},
    {kTabsProc, kTabsProc + 7, MakeTabs},
    {kPushButtonProc, kPushButtonProc, Make<PushButton>},
    {kBevelButtonProc, kBevelButtonProc, MakeBevelButton},
    {kRoundBevelButtonProc, kRoundBevelButtonProc, MakeBevelButton},
    {kTriangleProc, kTriangleProc, MakeTriangle},
    {kPopupButtonProc, kPopupButtonProc, MakePopupButton},
};
}  // namespace

std::unique_ptr<ControlRecord> MakeControl(const ControlSpec& spec) {
  for (const auto& kind : kKinds)
    if (spec.procID >= kind.first && spec.procID <= kind.last) return kind.make(spec);
  return nullptr;
}
}  // namespace qz
