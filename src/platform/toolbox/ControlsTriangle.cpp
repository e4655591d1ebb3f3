// Disclosure triangles: 1 is open.
#include "platform/toolbox/ControlRecord.h"

namespace qz {
namespace {
struct Triangle : ControlRecord {
  using ControlRecord::ControlRecord;
  void Draw() const override {
    ThemeState state = State();
    state.onAccent = isOnAccent;
    // A turn that is set takes the place of the value, so 0.5 is drawn between closed and open
    // while the value stays as it is.
    DrawThemeTriangle(spec.bounds, turn.value_or(spec.value), state);
  }
  bool SetData(int part, OSType name, const std::any& value) override {
    if (const auto* accent = std::any_cast<bool>(&value); accent && name == "accn"_type) {
      isOnAccent = *accent;
      return true;
    }
    // A plain double is refused: it must come as an optional, since an empty one hands the drawing
    // back to the value.
    const auto* given = std::any_cast<std::optional<double>>(&value);
    if (part != kButtonPart || name != "turn"_type || !given) return false;
    turn = *given;
    Changed();
    return true;
  }
  std::optional<double> turn;
  bool isOnAccent = false;
};
}  // namespace

std::unique_ptr<ControlRecord> MakeTriangle(const ControlSpec& spec) { return std::make_unique<Triangle>(spec); }
}  // namespace qz
