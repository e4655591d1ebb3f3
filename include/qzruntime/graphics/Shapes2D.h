/* The functions behind the shapes: Object2D and the classes below it, which Graphics.DrawObject draws.
 *
 * Places are those of a Graphics. Angles are radians, and positive ones turn with the clock. Moving, scaling or turning
 * a group does the same to all that is in it; a curve's points are places of their own, and move with its start. */
#pragma once
#include "qzruntime/abi.h"

/* Each gives a new object its kind and its usual values, after its superclass's. */
QZ_EXPORT void Object2DConstructor(RuntimeObject* shape);
QZ_EXPORT void RectShapeConstructor(RuntimeObject* shape);
QZ_EXPORT void RoundRectShapeConstructor(RuntimeObject* shape);
QZ_EXPORT void OvalShapeConstructor(RuntimeObject* shape);
QZ_EXPORT void ArcShapeConstructor(RuntimeObject* shape);
QZ_EXPORT void PixmapShapeConstructor(RuntimeObject* shape);
QZ_EXPORT void StringShapeConstructor(RuntimeObject* shape);
QZ_EXPORT void CurveShapeConstructor(RuntimeObject* shape);
QZ_EXPORT void Group2DConstructor(RuntimeObject* group);
QZ_EXPORT void FigureShapeConstructor(RuntimeObject* figure);

QZ_EXPORT void PixmapShapeDestructor(RuntimeObject* shape);
QZ_EXPORT void StringShapeDestructor(RuntimeObject* shape);
QZ_EXPORT void Group2DDestructor(RuntimeObject* group);
QZ_EXPORT void FigureShapeDestructor(RuntimeObject* figure);

/* X, Y, Rotation and Scale; the parameter is the field's place in the object. A group's or a curve's Scale stays as it
 * is for values that aren't above 0. */
QZ_EXPORT void Object2DDoubleSetter(RuntimeObject* shape, intptr_t offset, double value);
/* Fill and Border: 0 to 100 outside, 0 to 1 in the object. */
QZ_EXPORT double doublePercentGetter(RuntimeObject* shape, intptr_t offset);
QZ_EXPORT void doublePercentSetter(RuntimeObject* shape, intptr_t offset, double value);
QZ_EXPORT void ArcStartAngleSetter(RuntimeObject* arc, intptr_t offset, double angle); /* kept in 0 to 2 pi */

/* Whether a place lies inside the shape, as its built-in class draws it. */
QZ_EXPORT uint8_t RectShapeContains(RuntimeObject* shape, double x, double y);

/* Takes the picture's size, too. Without a picture, or for one that has no pixels, it shows nothing. */
QZ_EXPORT void PixmapShapeImageCtor(RuntimeObject* shape, RuntimeObject* image);

/* 0: a line, 1 and 2: a curve with so many control points. OutOfBoundsException for others, and for a control point
 * that isn't 0 or 1. */
QZ_EXPORT void CurveOrderSetter(RuntimeObject* curve, intptr_t offset, int32_t order);
QZ_EXPORT double CurveGetControlX(RuntimeObject* curve, int32_t index);
QZ_EXPORT void CurveSetControlX(RuntimeObject* curve, int32_t index, double x);
QZ_EXPORT double CurveGetControlY(RuntimeObject* curve, int32_t index);
QZ_EXPORT void CurveSetControlY(RuntimeObject* curve, int32_t index, double y);

/* The items of groups and figures, from 0 on; they may be null. OutOfBoundsException where there is none. */
QZ_EXPORT int32_t Group2DCount(RuntimeObject* group, intptr_t parameter);
QZ_EXPORT void Group2DAppend(RuntimeObject* group, RuntimeObject* shape);
QZ_EXPORT void Group2DInsert(RuntimeObject* group, int32_t index, RuntimeObject* shape);
QZ_EXPORT RuntimeObject* Group2DGetItem(RuntimeObject* group, int32_t index);
QZ_EXPORT void Group2DSetItem(RuntimeObject* group, int32_t index, RuntimeObject* shape);
QZ_EXPORT void Group2DRemoveByObject(RuntimeObject* group, RuntimeObject* shape); /* the first that is this one */
QZ_EXPORT void Group2DRemoveByIndex(RuntimeObject* group, int32_t index);

/* Append a new curve with 0, 1 or 2 control points. */
QZ_EXPORT void FigureShapeAddLine(RuntimeObject* figure, double x1, double y1, double x2, double y2);
QZ_EXPORT void FigureShapeAddQuad(RuntimeObject* figure, double x1, double y1, double x2, double y2, double cx1,
                                  double cy1);
QZ_EXPORT void FigureShapeAddCubic(RuntimeObject* figure, double x1, double y1, double x2, double y2, double cx1,
                                   double cy1, double cx2, double cy2);
