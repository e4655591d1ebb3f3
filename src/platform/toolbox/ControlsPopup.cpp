// Pop-up buttons.
#include <utility>

#include "platform/toolbox/ControlRecord.h"
#include "platform/toolbox/Menus.h"

namespace qz {
namespace {
struct PopupButton : ControlRecord {
  using ControlRecord::ControlRecord;
  void Draw() const override { DrawThemePopupButton(spec.bounds, spec.title, State(), spec.font); }
  bool SetData(int part, OSType name, const std::any& value) override {
    const MenuRef* given = std::any_cast<MenuRef>(&value);
    if (part != kButtonPart || name != "menu"_type || !given) return false;
    menu = *given;
    return true;
  }
  int Track(int part, const ControlAction&) override;

  MenuRef menu;
};

int PopupButton::Track(int part, const ControlAction&) {
  // Kept apart from the member, so the check mark is set and removed in the same menu even if
  // SetData puts another one in its place meanwhile.
  const MenuRef open = menu;
  if (!open || open->items.empty()) return kNoPart;
  const WeakPointer<ControlRecord> alive(this);  // what goes on behind the menu can end it
  auto isUsable = [&] { return alive && hilite != kDimmed; };
  HiliteControl(this, part);
  if (spec.owner) spec.owner->ShowControl();
  if (!isUsable()) return kNoPart;

  const Point corner = spec.owner ? spec.owner->CornerOnScreen() : Point{};
  std::optional<size_t> chosen;
  // Values count from 1 and items from 0: with 5 items, 3 chooses index 2, while 0 or 6 chooses
  // none.
  if (spec.value > 0 && static_cast<size_t>(spec.value) <= open->items.size()) chosen = spec.value - 1;
  if (chosen) open->items[*chosen].checked = true;
  const auto choice = PopUpMenuSelect(open, OffsetRect(spec.bounds, corner.h, corner.v), chosen);
  // Comes before the test below, as it needs only locals: the mark must leave the menu even if the
  // control has ended.
  if (chosen) open->items[*chosen].checked = false;

  // A control that was dimmed meanwhile returns here, before its hilite would be reset.
  if (!isUsable()) return kNoPart;
  HiliteControl(this, kNoPart);
  if (!choice) return kNoPart;
  SetControlValue(this, static_cast<int32_t>(choice->index) + 1);
  return part;
}
}  // namespace

std::unique_ptr<ControlRecord> MakePopupButton(const ControlSpec& spec) { return std::make_unique<PopupButton>(spec); }
}  // namespace qz
