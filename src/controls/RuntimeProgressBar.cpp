#include "controls/RuntimeProgressBar.h"

#include <utility>

#include "controls/ProgressBar.h"
#include "qzruntime/controls/RuntimeProgressBar.h"

namespace qz {
namespace {
class RuntimeProgressRouter;

struct ProgressBarControl {
  RuntimeControl control;
  int32_t value, maximum;
  RuntimeProgressRouter* router;  // owned; null before the first pane
};
ProgressBarControl* Bar(RuntimeObject* bar) { return Instance<ProgressBarControl>(bar); }

class RuntimeProgressRouter final : public ProgressBarDelegate {
 public:
  explicit RuntimeProgressRouter(RuntimeObject* bar) : bar_(bar) {}
  bool ProgressBarMouseDown(ProgressBar*, int x, int y) override {
    return ProgressBarHooks.MouseDown.Fire(bar_, x, y).result;
  }
  void ProgressBarMouseDrag(ProgressBar*, int x, int y) override { ProgressBarHooks.MouseDrag.Fire(bar_, x, y); }
  void ProgressBarMouseUp(ProgressBar*, int x, int y) override { ProgressBarHooks.MouseUp.Fire(bar_, x, y); }

 private:
  RuntimeObject* const bar_;  // which owns this
};

void ReleaseRouter(RuntimeObject* bar) { delete std::exchange(Bar(bar)->router, nullptr); }
}  // namespace

ObjectDefinition* ProgressBarClass() {
  static ObjectDefinition* const definition =
      Define({.name = "ProgressBar",
              .super = RectControlClass(),
              .objectSize = sizeof(ProgressBarControl),
              .finalizer = Code<ReleaseRouter>(),
              .properties = {Property<progressValueGetter, progressValueSetter>("Value As Integer"),
                             Property<progressMaximumGetter, progressMaximumSetter>("Maximum As Integer")},
              .events = Events(ProgressBarHooks),
              .handlers = {Handler<ProgressBarCreatePane>(ControlHooks.CreatePane)}});
  return definition;
}

QZ_EXPORT void ProgressBarCreatePane(RuntimeObject* object) {
  ProgressBarControl& bar = *Bar(object);
  if (!bar.router) bar.router = new RuntimeProgressRouter(object);
  bar.control.pane = new ProgressBar(bar.router, bar.control.parentPane, bar.control.tabPanelIndex, bar.control.bounds,
                                     bar.value, bar.maximum);
}

QZ_EXPORT int32_t progressValueGetter(RuntimeObject* bar, intptr_t) { return Bar(bar)->value; }
QZ_EXPORT void progressValueSetter(RuntimeObject* bar, intptr_t, int32_t value) {
  Bar(bar)->value = value;
  if (auto* pane = PaneOf<ProgressBar>(bar)) pane->SetValue(value);
}
QZ_EXPORT int32_t progressMaximumGetter(RuntimeObject* bar, intptr_t) { return Bar(bar)->maximum; }
QZ_EXPORT void progressMaximumSetter(RuntimeObject* bar, intptr_t, int32_t maximum) {
  Bar(bar)->maximum = maximum;
  if (auto* pane = PaneOf<ProgressBar>(bar)) pane->SetMaximum(maximum);
}
}  // namespace qz
