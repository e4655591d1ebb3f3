// Check boxes and radio buttons.
#include "platform/toolbox/ControlRecord.h"

namespace qz {
namespace {
struct CheckBox : ControlRecord {
  using ControlRecord::ControlRecord;
  void Draw() const override {
    // Both functions take the same arguments, so one call serves both. Any procID but
    // kCheckBoxProc draws a radio button.
    const auto draw = spec.procID == kCheckBoxProc ? DrawThemeCheckBox : DrawThemeRadioButton;
    // A value of 2 looks just like 1.
    draw(spec.bounds, spec.title, spec.value != 0, State(), spec.font);
  }
};
}  // namespace

std::unique_ptr<ControlRecord> MakeCheckBox(const ControlSpec& spec) { return std::make_unique<CheckBox>(spec); }
}  // namespace qz
