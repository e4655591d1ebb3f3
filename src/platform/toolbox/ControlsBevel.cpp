// Bevel buttons: with a value other than 0 they stay down.
#include "platform/toolbox/ControlRecord.h"

namespace qz {
namespace {
// The fields set through SetData live in look. What depends on the control's value and kind is
// worked out from spec at each drawing, so the two can't disagree.
struct BevelButton : ControlRecord {
  using ControlRecord::ControlRecord;
  void Draw() const override {
    BevelLook shown = look;
    shown.isOn = spec.value;
    shown.isRound = spec.procID == kRoundBevelButtonProc;
    DrawThemeBevelButton(spec.bounds, spec.title, shown, State(), spec.font);
  }
  bool SetData(int part, OSType name, const std::any& value) override {
    if (part != kButtonPart) return false;
    // Name and type must both fit. An int under 'icon' fails both tests, so the call returns false
    // and changes nothing.
    if (const auto* icon = std::any_cast<CGImageRef>(&value); icon && name == "icon"_type) {
      look.icon = *icon;
    } else if (const int* left = std::any_cast<int>(&value); left && name == "left"_type) {
      look.left = *left;
    } else {
      return false;
    }
    Changed();
    return true;
  }
  BevelLook look;
};
}  // namespace

std::unique_ptr<ControlRecord> MakeBevelButton(const ControlSpec& spec) { return std::make_unique<BevelButton>(spec); }
}  // namespace qz
