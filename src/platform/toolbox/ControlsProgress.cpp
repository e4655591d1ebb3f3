// Progress bars.
#include <utility>

#include "platform/toolbox/ControlRecord.h"

namespace qz {
namespace {
struct ProgressBar : ControlRecord {
  using ControlRecord::ControlRecord;
  void Draw() const override {
    // In 64 bits, since the distance between two 32-bit limits may not fit in 32. From 10 to 60, a
    // value of 35 gives 25 of 50, so half the bar; an empty range gives 0.
    const int64_t range = int64_t{spec.maximum} - spec.minimum, done = int64_t{spec.value} - spec.minimum;
    if (phase >= 0)
      DrawThemeBusyBar(spec.bounds, phase, State());
    else
      DrawThemeProgressBar(spec.bounds, range > 0 ? static_cast<double>(done) / static_cast<double>(range) : 0,
                           State());
  }
  int PartAt(Point) const override { return kNoPart; }
  bool SetData(int, OSType name, const std::any& value) override {
    const int* given = std::any_cast<int>(&value);
    // The part is ignored, but the number must be given as an int.
    if (name != "busy"_type || !given) return false;
    if (std::exchange(phase, *given) != *given) Changed();
    return true;
  }
  // Below 0 the bar shows the value; from 0 on it is drawn busy at this phase.
  int phase = -1;
};
}  // namespace

std::unique_ptr<ControlRecord> MakeProgressBar(const ControlSpec& spec) { return std::make_unique<ProgressBar>(spec); }
}  // namespace qz
