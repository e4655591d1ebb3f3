/* The functions behind the DataControl class: a bar of four buttons that moves through the rows of a query, and shows
 * each row in the controls whose DataSource is its name. All properties can be set before its window opens; methods do
 * nothing until then, and answer 0, Nil or the empty text.
 *
 * A move and Update write what was changed in the controls, numbers and dates as the user writes them. Where a column
 * can't hold that, or the database refuses it, its error says why: the row stays, with what was typed. RunQuery,
 * NewRecord and closing the window give it up. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT void DataControlConstructor(RuntimeObject* control);
QZ_EXPORT void DataControlDestructor(RuntimeObject* control);
QZ_EXPORT void DataControlCreatePane(RuntimeObject* control);

/* ---- Properties. The table is where new rows go; RunQuery shows the rows of another query ---- */

QZ_EXPORT void DataControlCaptionSetter(RuntimeObject* control, intptr_t parameter, stringStorage* caption);
QZ_EXPORT void DataControlTableNameSetter(RuntimeObject* control, intptr_t parameter, stringStorage* table);
QZ_EXPORT void DataControlQuerySetter(RuntimeObject* control, intptr_t parameter, stringStorage* query);
QZ_EXPORT RuntimeObject* DataControlDBGetter(RuntimeObject* control, intptr_t parameter);
QZ_EXPORT void DataControlDBSetter(RuntimeObject* control, intptr_t parameter, RuntimeObject* database);
/* Of the caption: kTextAlignLeft and so on, as for labels (StaticText.h). */
QZ_EXPORT void DataControlAlignSetter(RuntimeObject* control, intptr_t parameter, int32_t align);
QZ_EXPORT void DataControlColorSetter(RuntimeObject* control, intptr_t parameter, uint32_t color);
QZ_EXPORT void DataControlFontSetter(RuntimeObject* control, intptr_t parameter, stringStorage* name);
QZ_EXPORT void DataControlSizeSetter(RuntimeObject* control, intptr_t parameter, int32_t size);
QZ_EXPORT void DataControlAttributeSetter(RuntimeObject* control, intptr_t attribute, uint8_t on);
QZ_EXPORT void DataControlControlBindSetter(RuntimeObject* control, intptr_t parameter, int32_t); /* lets all go */
QZ_EXPORT void DataControlReadOnlySetter(RuntimeObject* control, intptr_t parameter, uint8_t readOnly);
/* What the Validate event is asked about. Its answer counts for the row that is shown then: where another one is by the
 * time it answers, nothing is changed, with the error 208. The language has the first three as read-only properties. */
enum { kDataControlInsert = 0, kDataControlUpdate = 1, kDataControlDelete = 2, kDataControlNewRecord = 3 };
QZ_EXPORT int32_t DataControlGetConstant(RuntimeObject* control, intptr_t constant); /* answers the constant */
QZ_EXPORT uint8_t DataControlRecordLockedGetter(RuntimeObject* control, intptr_t parameter);
/* Of column values that have no label. */
QZ_EXPORT RuntimeObject* DataControlEncodingGetter(RuntimeObject* control, intptr_t parameter);
QZ_EXPORT void DataControlEncodingSetter(RuntimeObject* control, intptr_t parameter, RuntimeObject* encoding);

/* ---- The table's columns, from 0, and the rows, from 1 ---- */

QZ_EXPORT stringStorage* DataControlGetField(RuntimeObject* control, int32_t column);
QZ_EXPORT int32_t DataControlFieldCount(RuntimeObject* control);
/* A RecordSet on the row that is shown: the same one until RunQuery, Insert or NewRecord. A program may change the row
 * by it and move it away; the control's moves and Delete lead it back, so no loop over it may call these. Update,
 * RecordLocked, ReadOnly and the DataField of a control leave a loop where it is.
 *
 * The control knows its row by all columns of the query. Where it can't find the row again, since somebody else has
 * changed or deleted it, or it isn't in the query any more, Update and Delete set the error 208 and change nothing, and
 * a move leaves the row only if nothing was typed. Once a program has closed the RecordSet, the control rests. */
QZ_EXPORT RuntimeObject* DataControlGetCursor(RuntimeObject* control);
QZ_EXPORT int32_t DataControlRowCount(RuntimeObject* control);
QZ_EXPORT int32_t DataControlRow(RuntimeObject* control); /* 0: none is shown */

/* ---- Moves. Beyond the last row MoveTo stops at it; below 1 it does nothing ---- */

QZ_EXPORT void DataControlMoveNext(RuntimeObject* control);
QZ_EXPORT void DataControlMovePrev(RuntimeObject* control);
QZ_EXPORT void DataControlMoveFirst(RuntimeObject* control);
QZ_EXPORT void DataControlMoveLast(RuntimeObject* control);
QZ_EXPORT void DataControlMoveTo(RuntimeObject* control, int32_t row);
QZ_EXPORT void DataControlRunQuery(RuntimeObject* control);

/* ---- Changes. Nothing happens while ReadOnly is on ---- */

/* A new row of what the controls have. Afterwards there is no RecordSet until RunQuery. */
QZ_EXPORT void DataControlAddNewRecord(RuntimeObject* control);
QZ_EXPORT void DataControlDeleteRecord(RuntimeObject* control);
QZ_EXPORT void DataControlUpdateRecord(RuntimeObject* control);
QZ_EXPORT void DataControlNewRecord(RuntimeObject* control); /* empties the controls for one; Insert adds it */
QZ_EXPORT void DataControlClearBoundControls(RuntimeObject* control);

/* ---- What a button does without code ---- */

/* A new object whose PerformAction inserts, updates, deletes or begins a new record: "getAddNewAction",
 * "getUpdateAction", "getDeleteAction" or "getNewRecordAction", in any case. Nil for any other name. */
QZ_EXPORT RuntimeObject* DataControlGetBoundPart(RuntimeObject* control, stringStorage* name);
QZ_EXPORT void DataControlActionDestructor(RuntimeObject* action);
QZ_EXPORT void DataControlActionPerformAction(RuntimeObject* action);
