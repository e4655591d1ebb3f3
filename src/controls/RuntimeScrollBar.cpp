/*
 * Gives the language its scroll bar and slider, which share one stored struct, one router class,
 * one CreatePane and one pair of numbered property accessors; they differ in their events and in
 * the function that makes the pane. Settings are stored in the object and applied when a pane is
 * created. From then on scrollerPropGetter reads the numbers from the pane, and the setter writes
 * to both. The pane reports a new value to RuntimeScrollerRouter, which stores it and fires
 * ValueChanged unless a report or the setting up of a pane is under way.
 */
#include "controls/RuntimeScrollBar.h"

#include <utility>

#include "controls/Scroller.h"
#include "qzruntime/controls/RuntimeScrollBar.h"

namespace qz {
namespace {
class RuntimeScrollerRouter;

struct ScrollerControl {
  RuntimeControl control;
  RuntimeScrollerRouter* router;                        // owned; null before the first pane
  int32_t minimum, value, maximum, lineStep, pageStep;  // a pane knows better
  uint8_t liveScroll, acceptFocus;
};
ScrollerControl* Control(RuntimeObject* object) { return Instance<ScrollerControl>(object); }

// Turns what the pane tells into events of the object.
class RuntimeScrollerRouter final : public ScrollerDelegate {
 public:
  RuntimeScrollerRouter(RuntimeObject* object, const ScrollerEvents& hooks) : object_(object), hooks_(hooks) {}

  void ScrollerValueChanged(Scroller* pane, int32_t, int32_t value) override {
    const Object held(object_);
    // Stored even while busy, so a nested change keeps its value and loses just its event.
    Control(object_)->value = value;
    // The exchange returns the old flag. The outer call finds false and goes on; a change made by
    // its handler finds true and leaves, with the flag still set for the outer call to clear. So a
    // handler that sets Value doesn't call itself without end.
    if (std::exchange(isBusy, true)) return;
    if (hooks_.ValueChanged.HandlerOf(object_)) pane->RefreshPane();
    hooks_.ValueChanged.Fire(held.get());
    isBusy = false;
  }

  bool isBusy = false;  // changes aren't reported

 private:
  RuntimeObject* const object_;  // which owns this
  // Refers to ScrollBarHooks or SliderHooks, which last as long as the program.
  const ScrollerEvents& hooks_;
};

void CreatePane(RuntimeObject* object, const ScrollerEvents& hooks, decltype(newScroller)& make) {
  ScrollerControl& stored = *Control(object);
  if (!stored.router) stored.router = new RuntimeScrollerRouter(object, hooks);
  // Copied before the pane is set up, because the pane may report a value on the way and
  // ScrollerValueChanged writes it to stored.value. Say 50 is stored and SetMinimum(10) makes the
  // pane report 10: stored.value is 10 by then, but wished.value still brings 50 to the last step.
  const ScrollerControl wished = stored;
  Scroller* pane = make(stored.router, stored.control.parentPane, stored.control.tabPanelIndex, stored.control.bounds,
                        stored.liveScroll);
  stored.control.pane = pane;
  pane->SetMouseEvents({&hooks.MouseDown, &hooks.MouseDrag, &hooks.MouseUp});
  stored.router->isBusy = true;
  pane->SetMinimum(wished.minimum);
  pane->SetMaximum(wished.maximum);
  pane->SetLineStep(wished.lineStep);
  pane->SetPageStep(wished.pageStep);
  // Comes last, when the limits that the value has to fit are in place.
  pane->SetValue(wished.value);
  stored.router->isBusy = false;
}

void SetLive(RuntimeObject* scroller, uint8_t isLive) {
  Control(scroller)->liveScroll = isLive;
  if (auto* pane = PaneOf<Scroller>(scroller)) pane->SetLive(isLive);
}

// One row for each number that both the object and the pane have. The row's index is the "which"
// of the accessors below, so the rows have to stand in the order of the kScroller constants.
struct Setting {
  int32_t ScrollerControl::*stored;
  int32_t (*get)(const Scroller& pane);
  void (*set)(Scroller& pane, int32_t value);
} constexpr kSettings[] = {
    {&ScrollerControl::minimum, [](const Scroller& pane) { return pane.GetMinimum(); },
     [](Scroller& pane, int32_t value) { pane.SetMinimum(value); }},
    {&ScrollerControl::value, [](const Scroller& pane) { return pane.GetValue(); },
     [](Scroller& pane, int32_t value) { pane.SetValue(value); }},
    {&ScrollerControl::maximum, [](const Scroller& pane) { return pane.GetMaximum(); },
     [](Scroller& pane, int32_t value) { pane.SetMaximum(value); }},
    {&ScrollerControl::lineStep, [](const Scroller& pane) { return pane.GetLineStep(); },
     [](Scroller& pane, int32_t value) { pane.SetLineStep(value); }},
    {&ScrollerControl::pageStep, [](const Scroller& pane) { return pane.GetPageStep(); },
     [](Scroller& pane, int32_t value) { pane.SetPageStep(value); }},
};
// There are five rows, so kScrollerAcceptFocus is 5, the first index behind them. This catches a
// row too many or too few, but not two rows in the wrong order.
static_assert(std::size(kSettings) == kScrollerAcceptFocus);
}  // namespace

ObjectDefinition* ScrollBarClass() {
  static ObjectDefinition* const definition = Define(
      {.name = "ScrollBar",
       .super = RectControlClass(),
       .objectSize = sizeof(ScrollerControl),
       .finalizer = Code<scrollBarDestructor>(),
       .properties = {Property<scrollerPropGetter, scrollerPropSetter>("Minimum As Integer", kScrollerMinimum),
                      Property<scrollerPropGetter, scrollerPropSetter>("Value As Integer", kScrollerValue),
                      Property<scrollerPropGetter, scrollerPropSetter>("Maximum As Integer", kScrollerMaximum),
                      Property<scrollerPropGetter, scrollerPropSetter>("LineStep As Integer", kScrollerLineStep),
                      Property<scrollerPropGetter, scrollerPropSetter>("PageStep As Integer", kScrollerPageStep),
                      Field<ScrollerLiveScrollSetter>("LiveScroll As Boolean", QZ_FIELD(ScrollerControl, liveScroll)),
                      Field("AcceptFocus As Boolean", QZ_FIELD(ScrollerControl, acceptFocus))},
       .events = Events(ScrollBarHooks),
       .handlers = {Handler<ScrollBarCreatePane>(ControlHooks.CreatePane)}});
  return definition;
}

ObjectDefinition* SliderClass() {
  static ObjectDefinition* const definition = Define(
      {.name = "Slider",
       .super = RectControlClass(),
       .objectSize = sizeof(ScrollerControl),
       .finalizer = Code<sliderDestructor>(),
       .properties = {Property<scrollerPropGetter, scrollerPropSetter>("Minimum As Integer", kScrollerMinimum),
                      Property<scrollerPropGetter, scrollerPropSetter>("Value As Integer", kScrollerValue),
                      Property<scrollerPropGetter, scrollerPropSetter>("Maximum As Integer", kScrollerMaximum),
                      Property<scrollerPropGetter, scrollerPropSetter>("LineStep As Integer", kScrollerLineStep),
                      Property<scrollerPropGetter, scrollerPropSetter>("PageStep As Integer", kScrollerPageStep),
                      Field<SliderLiveScrollSetter>("LiveScroll As Boolean", QZ_FIELD(ScrollerControl, liveScroll))},
       .events = Events(SliderHooks),
       .handlers = {Handler<SliderCreatePane>(ControlHooks.CreatePane)}});
  return definition;
}

QZ_EXPORT void ScrollBarCreatePane(RuntimeObject* scrollBar) { CreatePane(scrollBar, ScrollBarHooks, newScroller); }
QZ_EXPORT void SliderCreatePane(RuntimeObject* slider) { CreatePane(slider, SliderHooks, newSlider); }
QZ_EXPORT void scrollBarDestructor(RuntimeObject* scrollBar) {
  delete std::exchange(Control(scrollBar)->router, nullptr);
}
QZ_EXPORT void sliderDestructor(RuntimeObject* slider) { scrollBarDestructor(slider); }

QZ_EXPORT int32_t scrollerPropGetter(RuntimeObject* scroller, intptr_t which) {
  if (which == kScrollerAcceptFocus) return Control(scroller)->acceptFocus;
  // Keeps the table index within 0 to 4: -1 and 6 give 0 here, and 5 has been answered above.
  if (which < 0 || which > kScrollerAcceptFocus) return 0;
  const auto* pane = PaneOf<Scroller>(scroller);
  return pane ? kSettings[which].get(*pane) : Control(scroller)->*kSettings[which].stored;
}
QZ_EXPORT void scrollerPropSetter(RuntimeObject* scroller, intptr_t which, int32_t value) {
  // No return is needed here, as 5 also fails the next test.
  if (which == kScrollerAcceptFocus) Control(scroller)->acceptFocus = value != 0;
  if (which < 0 || which >= kScrollerAcceptFocus) return;
  // Written before the pane is told, so if the pane reports back another value while it is being
  // set, that one stays.
  Control(scroller)->*kSettings[which].stored = value;
  if (auto* pane = PaneOf<Scroller>(scroller)) kSettings[which].set(*pane, value);
}

QZ_EXPORT void ScrollerLiveScrollSetter(RuntimeObject* scrollBar, intptr_t, uint8_t isLive) {
  SetLive(scrollBar, isLive);
}
QZ_EXPORT void SliderLiveScrollSetter(RuntimeObject* slider, intptr_t, uint8_t isLive) { SetLive(slider, isLive); }
}  // namespace qz
