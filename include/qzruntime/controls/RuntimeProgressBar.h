/* The functions behind the ProgressBar class. All properties can be set before the bar's window opens.
 *
 * A new value is on the screen at once, and so is what else has changed in the window: a loop shows how far it is. What
 * comes within a sixtieth of a second waits for the next call of RuntimeBackgroundTask. A window that waits to be shown
 * appears half a second after the first value, once there is a second one: shorter work leaves the keys to whoever
 * types, and one value may be set before ShowModal. It doesn't where the program paints in the window (itself, a
 * Canvas, cells), or runs an Activate or Deactivate.
 *
 * A maximum of 0 says that nobody knows how much there is to do: the bar moves by itself. With one below 0 it stands.
 */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT void ProgressBarCreatePane(RuntimeObject* bar);

QZ_EXPORT int32_t progressValueGetter(RuntimeObject* bar, intptr_t parameter);
QZ_EXPORT void progressValueSetter(RuntimeObject* bar, intptr_t parameter, int32_t value);
QZ_EXPORT int32_t progressMaximumGetter(RuntimeObject* bar, intptr_t parameter);
QZ_EXPORT void progressMaximumSetter(RuntimeObject* bar, intptr_t parameter, int32_t maximum);
