/* The functions behind the ScrollBar and Slider classes. All properties can be set before the control's window opens.
 *
 * One that is taller than wide is vertical: a scroll bar then has its maximum below, a slider above. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT void ScrollBarCreatePane(RuntimeObject* scrollBar);
QZ_EXPORT void scrollBarDestructor(RuntimeObject* scrollBar);
QZ_EXPORT void SliderCreatePane(RuntimeObject* slider);
QZ_EXPORT void sliderDestructor(RuntimeObject* slider);

/* Both classes' Integer properties by number; any other reads 0. A setting that changes the value raises ValueChanged,
 * but not while that runs. */
enum {
  kScrollerMinimum = 0,
  kScrollerValue = 1,
  kScrollerMaximum = 2,
  kScrollerLineStep = 3,
  kScrollerPageStep = 4,
  kScrollerAcceptFocus = 5 /* of scroll bars, and only stored */
};
QZ_EXPORT int32_t scrollerPropGetter(RuntimeObject* scroller, intptr_t which);
QZ_EXPORT void scrollerPropSetter(RuntimeObject* scroller, intptr_t which, int32_t value);

/* Whether ValueChanged is raised while the thumb is dragged, or only when it is let go. */
QZ_EXPORT void ScrollerLiveScrollSetter(RuntimeObject* scrollBar, intptr_t offset, uint8_t isLive);
QZ_EXPORT void SliderLiveScrollSetter(RuntimeObject* slider, intptr_t offset, uint8_t isLive);
