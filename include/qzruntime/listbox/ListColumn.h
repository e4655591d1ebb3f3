/* The functions behind ListColumn objects, which Column of a Listbox answers and takes.
 *
 * A width is an expression or a number of pixels; the one that was set last counts. The parameter tells whose: 0 the
 * column's own, 1 the smallest and 2 the largest to which the user can drag it. Where columns share the list, those
 * behind a wider one get narrower, down to 0. An object that stands for all columns sets them all, but while the list
 * is there it can't be read: OutOfBoundsException, as for a column that has gone. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT void RuntimeListColumnConstructor(RuntimeObject* column);
QZ_EXPORT void RuntimeListColumnDestructor(RuntimeObject* column);

QZ_EXPORT uint8_t listColUserResizableGetter(RuntimeObject* column, intptr_t parameter);
QZ_EXPORT void listColUserResizableSetter(RuntimeObject* column, intptr_t parameter, uint8_t resizable);
QZ_EXPORT stringStorage* listColWidthExpressionGetter(RuntimeObject* column, intptr_t whose);
QZ_EXPORT void listColWidthExpressionSetter(RuntimeObject* column, intptr_t whose, stringStorage* expression);
QZ_EXPORT int32_t listColWidthActualGetter(RuntimeObject* column, intptr_t whose);
QZ_EXPORT void listColWidthActualSetter(RuntimeObject* column, intptr_t whose, int32_t width);

/* Column. -1 stands for all columns, and one behind the last can be named too. Nil without a window. */
QZ_EXPORT RuntimeObject* listColumnGetter(RuntimeObject* list, int32_t column);
/* What was never set in the object stays as it is. */
QZ_EXPORT void listColumnSetter(RuntimeObject* list, int32_t column, RuntimeObject* given);
