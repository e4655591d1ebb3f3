/* The RecordSet class, which walks over rows, and DatabaseField, one column of the row on which it stands.
 * DatabaseCursor and DatabaseCursorField are their superclasses.
 *
 * A RecordSet begins on its first row. To change a row: Edit, set values of its fields, Update. What was set reads back
 * at once, and until the RecordSet moves. After Close everything answers 0, Nil or nothing.
 *
 * The fields keep the row as the RecordSet found it. Only long texts and long binaries of databases in one file are
 * read when somebody asks: once they have been changed or deleted, they are empty and set the error 208 of the
 * Database. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT void databaseCursorDestructor(RuntimeObject* recordSet);

QZ_EXPORT uint8_t cursorBOFGetter(RuntimeObject* recordSet, intptr_t parameter); /* there were no rows at all */
QZ_EXPORT uint8_t cursorEOFGetter(RuntimeObject* recordSet, intptr_t parameter); /* behind the last row */
QZ_EXPORT int32_t cursorFieldCount(RuntimeObject* recordSet, intptr_t parameter);
/* Of a table in a file it meets each row once that was there when the RecordSet was made or MoveFirst began again,
 * however this one and others change them meanwhile. */
QZ_EXPORT void cursorMoveNext(RuntimeObject* recordSet);
/* They lead back from the end too, MovePrevious to the last row, so that a loop can run again after MoveFirst. Where an
 * engine has no such function, nothing happens. Where an engine has no SQL of its own, MovePrevious counts the rows
 * anew: it stays or leads forward once earlier ones were deleted by others, or don't meet the condition any more. */
QZ_EXPORT void CursorMovePrev(RuntimeObject* recordSet);
QZ_EXPORT void CursorMoveFirst(RuntimeObject* recordSet);
QZ_EXPORT void CursorMoveLast(RuntimeObject* recordSet);
QZ_EXPORT RuntimeObject* cursorGetFieldByName(RuntimeObject* recordSet, stringStorage* name); /* in any case, or Nil */
QZ_EXPORT RuntimeObject* cursorGetFieldByIndex(RuntimeObject* recordSet, int32_t index);      /* from 1, or Nil */
QZ_EXPORT void cursorEdit(RuntimeObject* recordSet);

/* What can't be written sets the error 208 of the Database: rows that are sorted or grouped, joined ones of a table
 * without a primary key, one that somebody else has changed since it was read, or none, behind the last one. An Update
 * of joined rows changes all tables or, with an error, none. DeleteRecord deletes no joined rows.
 *
 * Until the RecordSet moves, another Update sends what was refused again, and the fields can be corrected before; Edit
 * begins anew. Neither helps against the error 208: a loop that repeats Update until there is no error must end there.
 * A row that somebody else has changed can be written once the RecordSet has come to it again, as by MoveFirst. */
QZ_EXPORT void cursorUpdate(RuntimeObject* recordSet);
QZ_EXPORT void cursorDeleteRecord(RuntimeObject* recordSet);

QZ_EXPORT void cursorClose(RuntimeObject* recordSet);
/* -1 where nobody has counted them, as in most answers of a database in one file: SELECT COUNT(*) tells, and whether
 * there is a row at all, cursorEOFGetter. */
QZ_EXPORT int32_t RecordSetRecordCount(RuntimeObject* recordSet);
/* kDBInteger and so on (engine.h), by its index from 0. That of the current row's value: kDBNull for none. -1 where the
 * engine can't tell, as for rows that are sorted or grouped, and without a row. */
QZ_EXPORT int32_t RecordSetColumnType(RuntimeObject* recordSet, int32_t index);

/* ---- DatabaseField ---- */

QZ_EXPORT void databaseCursorFieldDestructor(RuntimeObject* field);
QZ_EXPORT stringStorage* cursorFieldNameGetter(RuntimeObject* field, intptr_t parameter);
QZ_EXPORT stringStorage* cursorFieldNativeValueGetter(RuntimeObject* field, intptr_t parameter); /* as it is stored */

/* The value as each type. A value that has no such form is 0, False, Nil or the empty text. A number's text is the
 * shortest that is the same one, with a point: "19.99", also from a FLOAT column. What calculating has left in the last
 * digits alone isn't in it: 24 * 1.1 is "26.4".
 *
 * What is set suits the column: True is 1 among numbers, any number but 0 is True, and an empty text is null where
 * there are no texts. */
QZ_EXPORT stringStorage* cursorFieldStringValueGetter(RuntimeObject* field, intptr_t parameter);
QZ_EXPORT void cursorFieldStringValueSetter(RuntimeObject* field, intptr_t parameter, stringStorage* value);
QZ_EXPORT double cursorFieldDoubleValueGetter(RuntimeObject* field, intptr_t parameter);
QZ_EXPORT void cursorFieldDoubleValueSetter(RuntimeObject* field, intptr_t parameter, double value);
QZ_EXPORT int32_t cursorFieldIntegerValueGetter(RuntimeObject* field, intptr_t parameter);
QZ_EXPORT void cursorFieldIntegerValueSetter(RuntimeObject* field, intptr_t parameter, int32_t value);
QZ_EXPORT int64_t CursorFieldInt64ValueGetter(RuntimeObject* field, intptr_t parameter);
QZ_EXPORT void CursorFieldInt64ValueSetter(RuntimeObject* field, intptr_t parameter, int64_t value);
QZ_EXPORT int64_t CursorFieldCurrencyValueGetter(RuntimeObject* field, intptr_t parameter);
QZ_EXPORT void CursorFieldCurrencyValueSetter(RuntimeObject* field, intptr_t parameter, int64_t value);
QZ_EXPORT RuntimeObject* cursorFieldDateValueGetter(RuntimeObject* field, intptr_t parameter);
QZ_EXPORT void cursorFieldDateValueSetter(RuntimeObject* field, intptr_t parameter, RuntimeObject* value);
QZ_EXPORT uint8_t CursorFieldBooleanValueGetter(RuntimeObject* field, intptr_t parameter);
QZ_EXPORT void CursorFieldBooleanValueSetter(RuntimeObject* field, intptr_t parameter, uint8_t value);
QZ_EXPORT RuntimeObject* CursorFieldValueGetter(RuntimeObject* field, intptr_t parameter);
QZ_EXPORT void CursorFieldValueSetter(RuntimeObject* field, intptr_t parameter, RuntimeObject* value);

/* Pictures, as PICT and as JPEG data; Nil makes the value null. */
QZ_EXPORT RuntimeObject* cursorFieldMactPictGetter(RuntimeObject* field, intptr_t parameter);
QZ_EXPORT void cursorFieldMactPictSetter(RuntimeObject* field, intptr_t parameter, RuntimeObject* value);
QZ_EXPORT RuntimeObject* cursorFieldJPEGGetter(RuntimeObject* field, intptr_t parameter);
QZ_EXPORT void cursorFieldJPEGSetter(RuntimeObject* field, intptr_t parameter, RuntimeObject* value);

/* getString and setString, and Operator_Convert to each type. */
QZ_EXPORT stringStorage* databaseCursorFieldGetString(RuntimeObject* field);
QZ_EXPORT void databaseCursorFieldSetString(RuntimeObject* field, stringStorage* value);
QZ_EXPORT RuntimeObject* CursorFieldConvertToDate(RuntimeObject* field);
QZ_EXPORT stringStorage* CursorFieldConvertToString(RuntimeObject* field);
QZ_EXPORT int32_t CursorFieldConvertToInteger(RuntimeObject* field);
QZ_EXPORT int64_t CursorFieldConvertToInt64(RuntimeObject* field);
QZ_EXPORT double CursorFieldConvertToDouble(RuntimeObject* field);
QZ_EXPORT uint8_t CursorFieldConvertToBoolean(RuntimeObject* field);
