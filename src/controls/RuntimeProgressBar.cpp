/*
 * Ties the language's progress bar object to the pane that draws it. The object keeps its own
 * value and maximum, so both can be set and read while there is no pane; ProgressBarCreatePane
 * hands them to the new pane. After that a setter writes the stored number and passes it on, while
 * the getters go on reading the stored one.
 */
#include "controls/RuntimeProgressBar.h"

#include "controls/ProgressBar.h"
#include "qzruntime/controls/RuntimeProgressBar.h"

namespace qz {
namespace {
struct ProgressBarControl {
  RuntimeControl control;
  int32_t value, maximum;
};
ProgressBarControl* Bar(RuntimeObject* bar) { return Instance<ProgressBarControl>(bar); }
}  // namespace

ObjectDefinition* ProgressBarClass() {
  static ObjectDefinition* const definition =
      Define({.name = "ProgressBar",
              .super = RectControlClass(),
              .objectSize = sizeof(ProgressBarControl),
              .properties = {Property<progressValueGetter, progressValueSetter>("Value As Integer"),
                             Property<progressMaximumGetter, progressMaximumSetter>("Maximum As Integer")},
              .events = Events(ProgressBarHooks),
              .handlers = {Handler<ProgressBarCreatePane>(ControlHooks.CreatePane)}});
  return definition;
}

QZ_EXPORT void ProgressBarCreatePane(RuntimeObject* object) {
  ProgressBarControl& bar = *Bar(object);
  auto* pane =
      new ProgressBar(bar.control.parentPane, bar.control.tabPanelIndex, bar.control.bounds, bar.value, bar.maximum);
  bar.control.pane = pane;
  pane->SetMouseEvents(ProgressBarHooks);
}

QZ_EXPORT int32_t progressValueGetter(RuntimeObject* bar, intptr_t) { return Bar(bar)->value; }
QZ_EXPORT void progressValueSetter(RuntimeObject* bar, intptr_t, int32_t value) {
  // Kept as given, without a look at the maximum: 150 of 100 reads back as 150, whatever the pane
  // makes of it.
  Bar(bar)->value = value;
  if (auto* pane = PaneOf<ProgressBar>(bar)) pane->SetValue(value);
}
QZ_EXPORT int32_t progressMaximumGetter(RuntimeObject* bar, intptr_t) { return Bar(bar)->maximum; }
QZ_EXPORT void progressMaximumSetter(RuntimeObject* bar, intptr_t, int32_t maximum) {
  Bar(bar)->maximum = maximum;
  if (auto* pane = PaneOf<ProgressBar>(bar)) pane->SetMaximum(maximum);
}
}  // namespace qz
