/* The functions behind the classes Rectangle, RoundRectangle, Oval and Line. Their colours and widths have the
 * accessors in paneaccessors.h. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT void RectCreatePane(RuntimeObject* rectangle);
QZ_EXPORT void RoundRectCreatePane(RuntimeObject* rectangle);
QZ_EXPORT void OvalCreatePane(RuntimeObject* oval);
QZ_EXPORT void LineCreatePane(RuntimeObject* line);

/* The end points of a Line, counted as Left and Top are. A line that is moved takes them along; in one that
 * grows or shrinks, each keeps its distance from the edge that it is nearer to. */
enum { kLineX1 = 0, kLineX2 = 1, kLineY1 = 2, kLineY2 = 3 };
QZ_EXPORT int32_t linePosGetter(RuntimeObject* line, intptr_t coordinate);
QZ_EXPORT void linePosSetter(RuntimeObject* line, intptr_t coordinate, int32_t value);
