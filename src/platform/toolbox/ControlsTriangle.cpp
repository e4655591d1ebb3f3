// Disclosure triangles: 1 is open.
#include "platform/toolbox/ControlRecord.h"

namespace qz {
namespace {
struct Triangle : ControlRecord {
  using ControlRecord::ControlRecord;
  void Draw() const override { DrawThemeTriangle(spec.bounds, turn.value_or(spec.value), State()); }
  bool SetData(int part, OSType name, const std::any& value) override {
    const auto* given = std::any_cast<std::optional<double>>(&value);
    if (part != kButtonPart || name != "turn"_type || !given) return false;
    turn = *given;
    Changed();
    return true;
  }
  std::optional<double> turn;
};
}  // namespace

std::unique_ptr<ControlRecord> MakeTriangle(const ControlSpec& spec) { return std::make_unique<Triangle>(spec); }
}  // namespace qz
