/* The DatabaseRecord class, a row as named values for Database.InsertRecord, and ScrollableCursor, a copy of all rows
 * of a RecordSet.
 *
 * Names are found in any case. Values are kept as text in UTF-8, those of BlobColumn as the bytes that they are; a
 * column that isn't there is 0, False, Nil or the empty text. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT void databaseRecordDestructor(RuntimeObject* record);

QZ_EXPORT stringStorage* getDatabaseRecordColumn(RuntimeObject* record, stringStorage* name);
QZ_EXPORT void setDatabaseRecordColumn(RuntimeObject* record, stringStorage* name, stringStorage* value);
QZ_EXPORT double getDatabaseRecordDoubleColumn(RuntimeObject* record, stringStorage* name);
QZ_EXPORT void setDatabaseRecordDoubleColumn(RuntimeObject* record, stringStorage* name, double value);
QZ_EXPORT int32_t getDatabaseRecordIntegerColumn(RuntimeObject* record, stringStorage* name);
QZ_EXPORT void setDatabaseRecordIntegerColumn(RuntimeObject* record, stringStorage* name, int32_t value);
QZ_EXPORT int64_t GetDatabaseRecordInt64Column(RuntimeObject* record, stringStorage* name);
QZ_EXPORT void SetDatabaseRecordInt64Column(RuntimeObject* record, stringStorage* name, int64_t value);
QZ_EXPORT int64_t GetDatabaseRecordCurrencyColumn(RuntimeObject* record, stringStorage* name);
QZ_EXPORT void SetDatabaseRecordCurrencyColumn(RuntimeObject* record, stringStorage* name, int64_t value);
QZ_EXPORT RuntimeObject* getDatabaseRecordDateColumn(RuntimeObject* record, stringStorage* name);
QZ_EXPORT void setDatabaseRecordDateColumn(RuntimeObject* record, stringStorage* name, RuntimeObject* value);
QZ_EXPORT stringStorage* GetDatabaseRecordBlobColumn(RuntimeObject* record, stringStorage* name);
QZ_EXPORT void SetDatabaseRecordBlobColumn(RuntimeObject* record, stringStorage* name, stringStorage* value);
QZ_EXPORT uint8_t GetDatabaseRecordBooleanColumn(RuntimeObject* record, stringStorage* name);
QZ_EXPORT void SetDatabaseRecordBooleanColumn(RuntimeObject* record, stringStorage* name, uint8_t value);

/* Pictures, as PICT and as JPEG data. Nil changes nothing. */
QZ_EXPORT RuntimeObject* getDatabaseRecordMacPictColumn(RuntimeObject* record, stringStorage* name);
QZ_EXPORT void setDatabaseRecordMacPictColumn(RuntimeObject* record, stringStorage* name, RuntimeObject* value);
QZ_EXPORT RuntimeObject* getDatabaseRecordJPEGColumn(RuntimeObject* record, stringStorage* name);
QZ_EXPORT void setDatabaseRecordJPEGColumn(RuntimeObject* record, stringStorage* name, RuntimeObject* value);

QZ_EXPORT int32_t getDatabaseRecordFieldCount(RuntimeObject* record);
/* From 1. In a record that was filled by name the last new column comes first, in a row of a ScrollableCursor the first
 * one. */
QZ_EXPORT stringStorage* getDatabaseRecordIndString(RuntimeObject* record, int32_t index);

/* ---- ScrollableCursor ---- */

QZ_EXPORT void scrollableCursorConstructor(RuntimeObject* cursor, RuntimeObject* recordSet); /* from its current row */
QZ_EXPORT void scrollableCursorDestructor(RuntimeObject* cursor);
QZ_EXPORT int32_t scrollableCursorGetCount(RuntimeObject* cursor);
QZ_EXPORT RuntimeObject* scrollableCursorGetRow(RuntimeObject* cursor,
                                                int32_t row); /* from 1; a DatabaseRecord or Nil */
