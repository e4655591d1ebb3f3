#include "controls/GroupBox.h"

#include <utility>

#include "controls/OSControl.h"
#include "controls/captionfont.h"
#include "graphics/Graphics.h"
#include "graphics/theme.h"
#include "qzruntime/controls/GroupBox.h"
#include "qzruntime/controls/ThreedControl.h"
#include "runtime/alert.h"
#include "strings/captions.h"

namespace qz {
namespace {
constexpr char kFile[] = "GroupBox";

struct GroupBoxControl {
  RuntimeControl control;
  ObjFontStructure font;
  stringStorage* caption;
};
GroupBoxControl* Box(RuntimeObject* box) { return Instance<GroupBoxControl>(box); }

class GroupBox final : public OSControl {
 public:
  explicit GroupBox(const GroupBoxControl& box)
      : OSControl(box.control.parentPane, box.control.tabPanelIndex, box.control.bounds, {.procID = kGroupBoxProc},
                  string(box.caption), box.font.getFont()) {
    SetMouseEvents(GroupBoxHooks);
  }

  bool HoldsOthers() const override { return true; }
  bool IsGroupBox() const override { return true; }
  void Redraw(Graphics& graphics) override {
    if (!RuntimeThreed()) return OSControl::Redraw(graphics);
    if (Control()) DrawThreed(graphics, *Box(Control()));
  }

 private:
  bool TakesClick(int, int) const override { return true; }  // also while it is disabled

  // The older look: an etched line, open where the caption is.
  void DrawThreed(Graphics& graphics, const GroupBoxControl& box) const {
    const string caption = StripAmpersand(string(box.caption));
    const DrawingState before = graphics.State();
    graphics.TextFont(box.font.getFont());
    const auto [top, left, bottom, right] = Bounds();
    const int line = top + graphics.FontAscent() - 1, afterCaption = left + graphics.StringWidth(caption) + 12;
    auto draw = [&](std::initializer_list<Place> corners) {
      const Place* from = corners.begin();
      graphics.MoveTo(from->h, from->v);
      while (++from != corners.end()) graphics.LineTo(from->h, from->v);
    };
    graphics.RGBForeColor(ToRGBColor(ThemeColor(ThemePart::kDarkTinge)));
    draw({{left + 6, line},
          {left, line},
          {left, bottom - 2},
          {right - 2, bottom - 2},
          {right - 2, line},
          {afterCaption, line}});
    if (IsEnabled()) {
      graphics.RGBForeColor(ToRGBColor(ThemeColor(ThemePart::kLightTinge)));
      draw({{left + 6, line + 1}, {left + 1, line + 1}, {left + 1, bottom - 3}});
      draw({{left, bottom - 1}, {right - 1, bottom - 1}, {right - 1, line}});
      draw({{right - 3, line + 1}, {afterCaption, line + 1}});
      graphics.RGBForeColor(before.foreColor);
    }
    graphics.DrawString(caption, left + 9, line + 1);
    graphics.SetState(before);
  }
};
}  // namespace

ObjectDefinition* GroupBoxClass() {
  static ObjectDefinition* const definition = Define(
      {.name = "GroupBox",
       .super = RectControlClass(),
       .objectSize = sizeof(GroupBoxControl),
       .finalizer = Code<groupBoxDestructor>(),
       .properties = {Property<groupCaptionGetter, groupCaptionSetter>("Caption As String"), QZ_FONT_PROPERTIES(group)},
       .events = Events(GroupBoxHooks),
       .handlers = {Handler<GroupBoxCreatePane>(ControlHooks.CreatePane)}});
  return definition;
}

QZ_EXPORT void GroupBoxCreatePane(RuntimeObject* box) { Box(box)->control.pane = new GroupBox(*Box(box)); }

QZ_EXPORT void groupBoxDestructor(RuntimeObject* box) {
  RemoveReference(std::exchange(Box(box)->caption, nullptr));
  RemoveReference(std::exchange(Box(box)->font.TextFont, nullptr));
}

QZ_EXPORT stringStorage* groupCaptionGetter(RuntimeObject* box, intptr_t) {
  if (box) return stringGetter(box, offsetof(GroupBoxControl, caption));
  FailedAssertion(kFile, 325, "ctl");
  return nullptr;
}
QZ_EXPORT void groupCaptionSetter(RuntimeObject* box, intptr_t, stringStorage* caption) {
  if (!box) return FailedAssertion(kFile, 335, "ctl");
  stringSetter(box, offsetof(GroupBoxControl, caption), caption);
  if (auto* pane = PaneOf<GroupBox>(box)) pane->setTitle(string(caption));
}

QZ_FONT_GETTERS(group, GroupBoxControl)
QZ_FONT_SETTERS(group, GroupBoxControl, GroupBox)
}  // namespace qz
