/*
 * Keeps one pen for all callers; events without one leave it unchanged. A pressure of 32768 reads
 * as 50.
 */
#include "ui/tabletPen.h"

#include "platform/display/Pen.h"

namespace qz {
static Pen pen;

void FollowTabletPen(const SystemEvent& event) { pen = event.Get<Pen>("tpen"_type).value_or(pen); }

double TabletPenPressure() { return pen.pressure / 655.36; }
int32_t TabletPenType() { return pen.type; }
uint32_t TabletPenButtons() { return pen.buttons; }
}  // namespace qz
