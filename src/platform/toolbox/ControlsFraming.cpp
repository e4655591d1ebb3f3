// Group boxes.
#include "platform/toolbox/ControlRecord.h"

namespace qz {
namespace {
struct GroupBox : ControlRecord {
  using ControlRecord::ControlRecord;
  void Draw() const override { DrawThemeGroupBox(spec.bounds, spec.title, State(), spec.font); }
  // Even points inside the frame belong to no part, so the box offers nothing to press where it
  // surrounds other controls.
  int PartAt(Point) const override { return kNoPart; }
};
}  // namespace

std::unique_ptr<ControlRecord> MakeGroupBox(const ControlSpec& spec) { return std::make_unique<GroupBox>(spec); }
}  // namespace qz
