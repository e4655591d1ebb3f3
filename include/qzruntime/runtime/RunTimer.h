/* The functions behind the Timer class. A timer fires its Action event from the main loop, when more than its period
 * has passed. Of those that are overdue together, the newest fires first. A new one is off, and its period a second. */
#pragma once
#include "qzruntime/abi.h"

enum { kTimerOff = 0, kTimerSingle = 1, kTimerMultiple = 2 }; /* what its Mode can be; a single one turns itself off */

QZ_EXPORT void timerModeSetter(RuntimeObject* timer, intptr_t parameter, int32_t mode); /* the period begins again */
QZ_EXPORT void timerPeriodSetter(RuntimeObject* timer, intptr_t parameter, int32_t milliseconds); /* at least 1 */
QZ_EXPORT void TimerEnabledSetter(RuntimeObject* timer, intptr_t parameter, uint8_t enabled);     /* as for the mode */
QZ_EXPORT void RuntimeTimerReset(RuntimeObject* timer); /* the period begins again */

/* Objects whose PerformAction is called whenever the timer fires, the newest first. */
QZ_EXPORT void TimerAddActionNotificationReceiver(RuntimeObject* timer, RuntimeObject* receiver);
QZ_EXPORT void TimerRemoveActionNotificationReceiver(RuntimeObject* timer, RuntimeObject* receiver);

QZ_EXPORT void RuntimeTimerConstructor(RuntimeObject* timer);
QZ_EXPORT void RuntimeTimerDestructor(RuntimeObject* timer);
