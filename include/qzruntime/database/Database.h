/* The Database class: a connection to whatever engine, and SQL for every one of them.
 *
 * Nothing here raises: what went wrong is in Error, ErrorCode and ErrorMessage, until the next operation on the
 * Database or a change through one of its RecordSets begins. Without a connection nothing happens, and what would be a
 * RecordSet is Nil; statements, InsertRecord, Commit and Rollback set the error -1.
 *
 * Engines without an SQL of their own understand these statements; SQLExecute ignores unknown ones, without an error:
 *   SELECT [table.]column, COUNT(*), AVG(column), ... FROM table [alias], ... [WHERE condition]
 *     [ORDER BY column or position [ASC | DESC], ... | GROUP BY column]
 *   INSERT INTO table (column, ...) VALUES (value, ...)
 *   UPDATE table SET column = value, ... [WHERE condition]
 *   DELETE FROM table [WHERE condition]
 *   CREATE TABLE table (column type [NOT NULL], ... [, PRIMARY KEY (column, ...)])
 *   ALTER TABLE table ADD [COLUMN] column type [NOT NULL]
 *   COMMIT, ROLLBACK
 * A value is a number, a text in quotes, or NULL. Other words are texts too, but in UPDATE the name of one of the
 * table's columns is what that column holds before the statement: SET total = price. Nothing is calculated: SET stock =
 * stock-1 is an error. Each column takes a value as it needs it: TRUE is 1 among numbers, any number but 0 is TRUE in a
 * BOOLEAN column, and '' is NULL where there are no texts, if that may be NULL. A condition compares columns with
 * numbers, texts in quotes (done = 'TRUE') or columns, which all other words are: =, <, >, <=, >=, <>, [NOT] LIKE, IS
 * [NOT] NULL. AND and OR group to the right, without parentheses: a AND b OR c is a AND (b OR c). UPPER and LOWER may
 * stand around a column.
 *
 * A type is CHAR, CHARACTER or VARCHAR, also with a length, which isn't kept: VARCHAR(20); SMALLINT, INTEGER, FLOAT,
 * DOUBLE, BOOLEAN, DATE, TIME, TIMESTAMP, LONG VARCHAR or LONG VARBINARY.
 *
 * In the result, a column is called as it was asked for: that of SELECT o.id is found as "o.id", not as "id". Those of
 * SELECT * have the table's names, also where two tables share one, and come in the order of FieldSchema: that of a
 * database in one file is alphabetical. With COUNT and its like or GROUP BY no column has a name: they are found by
 * their place. For AVG, NULL is the average of the rows before it. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT void DatabaseConstructor(RuntimeObject* database);
QZ_EXPORT void databaseDestructor(RuntimeObject* database);

QZ_EXPORT uint8_t databaseErrorGetter(RuntimeObject* database, intptr_t parameter);
QZ_EXPORT int32_t databaseErrorCodeGetter(RuntimeObject* database, intptr_t parameter);
QZ_EXPORT stringStorage* databaseErrorStringGetter(RuntimeObject* database, intptr_t parameter);

QZ_EXPORT void databaseSQLExecute(RuntimeObject* database, stringStorage* statement); /* a SELECT does nothing */
QZ_EXPORT RuntimeObject* databaseSQLSelect(RuntimeObject* database, stringStorage* statement);
QZ_EXPORT void databaseInsertRecord(RuntimeObject* database, stringStorage* table, RuntimeObject* record);

/* RecordSets whose first column is the name of a table or column. */
QZ_EXPORT RuntimeObject* databaseTableSchema(RuntimeObject* database);
QZ_EXPORT RuntimeObject* databaseFieldSchema(RuntimeObject* database, stringStorage* table);
QZ_EXPORT RuntimeObject* databaseIndexSchema(RuntimeObject* database, stringStorage* table);

QZ_EXPORT void databaseCommit(RuntimeObject* database);
QZ_EXPORT void databaseRollback(RuntimeObject* database);
QZ_EXPORT stringStorage* getDatabaseProperty(RuntimeObject* database, stringStorage* name);
QZ_EXPORT void databaseClose(RuntimeObject* database);      /* its open RecordSets first */
QZ_EXPORT uint8_t DatabaseConnect(RuntimeObject* database); /* 0: subclasses know how */

/* The database of the application's resource 'DBAS' with that number, or Nil. */
QZ_EXPORT RuntimeObject* RuntimeGetDatabaseFromResource(int32_t resource);

/* Marks the records of a plug-in's engine. */
struct KOVAdbEngineDefinition;
struct KOVAdbCursorDefinition;
QZ_EXPORT void PluginRegisterDBEngine(struct KOVAdbEngineDefinition* definition);
QZ_EXPORT void PluginRegisterDBCursor(struct KOVAdbCursorDefinition* definition);

/* Connection dialogs, which this system doesn't have. */
QZ_EXPORT void* KOVADBConnectionDialogCreate(void);
QZ_EXPORT void KOVADBConnectionDialogAddField(void);
QZ_EXPORT void* KOVADBConnectionDialogShow(void);
QZ_EXPORT void KOVADBConnectionDialogDelete(void);
