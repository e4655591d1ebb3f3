/* The contract between the database classes and the engines behind them: the built-in one, those of plug-ins, and any
 * that a program brings along.
 *
 * An engine fills two records of functions. One works on a connection, the other on a cursor, which walks over rows.
 * What the handles point to is the engine's own affair. A null function is an operation that the engine doesn't offer:
 * the classes then do it themselves, by SQL over `fieldSchema` and `tableCursor`. A change that needs a function which
 * isn't there sets the error 208; without transactions or schemas, what asks for them does nothing.
 *
 *   RuntimeObject* database = KOVAdbDatabaseFromDBDatabase(connection, &engine);     a Database, ready for SQL
 *
 * `errorCode` tells how the last operation went, and is asked after it. So these set it each time, to 0 where they
 * succeed: all functions of a connection but `close`, `errorCode`, `errorMessage` and `getProperty`, and of a cursor
 * `update` and `deleteRecord`. `edit` may do nothing; then what it was before doesn't count. Where it can fail, as for
 * a locked row, it sets 0 too, and fails with a number that nothing else has. Reading only sets what goes wrong.
 *
 * Texts that an engine receives are borrowed; those that it returns carry a reference for the caller. Statements are
 * passed on as they are, all other texts in UTF-8, except for bytes without an encoding and those of a BlobColumn.
 * Columns count from 0. Lists belong to the caller and are gone after the call.
 *
 * In the statements that the classes write, a value stands between "'", and each "'" in it is doubled: 'O''Brien'. A
 * backslash stands for itself. An engine that reads it otherwise must offer `insertRecord` and `updateFields`, or a
 * value could end its quotes and go on as SQL; for the parameter of a DatabaseQuery there is no such way. */
#pragma once
#include "qzruntime/abi.h"

typedef struct dbDatabase dbDatabase; /* a connection */
typedef struct dbCursor dbCursor;

/* What a value is, and what its data are: numbers in the byte order of the machine, texts without a terminator. Texts
 * that are valid UTF-8 reach the program with that label, other bytes without one. */
enum {
  kDBNull = 0,        /* no data */
  kDBSmallInt = 2,    /* int16_t */
  kDBInteger = 3,     /* int32_t */
  kDBChar = 4,        /* text */
  kDBText = 5,        /* text; all texts of the language come as this */
  kDBFloat = 6,       /* float */
  kDBDouble = 7,      /* double */
  kDBDate = 8,        /* three int16_t: year, month, day */
  kDBTime = 9,        /* three int16_t: hour, minute, second */
  kDBTimestamp = 10,  /* six int16_t: both */
  kDBCurrency = 11,   /* int64_t, ten-thousandths */
  kDBBoolean = 12,    /* one byte, true is not 0 */
  kDBBinary = 14,     /* bytes */
  kDBLongText = 15,   /* text */
  kDBLongBinary = 16, /* bytes */
  kDBPicture = 17,    /* a PICT without a file's first 512 bytes. JPEG data are bytes or text */
  kDBString = 18,     /* a pointer, stringStorage*, to a text that is borrowed until releaseValue */
  kDBInt64 = 19       /* int64_t */
};

/* What a condition does. Numbers from 64 join its two children. */
enum {
  kDBEqual = 0,
  kDBLess = 1,
  kDBGreater = 2,
  kDBLessOrEqual = 3,
  kDBGreaterOrEqual = 4,
  kDBNotEqual = 5,
  kDBLike = 6,
  kDBNotLike = 7,
  kDBIsNull = 8,
  kDBIsNotNull = 9,
  kDBAnd = 64,
  kDBOr = 65
};
enum { kDBNoFold = 0, kDBUpper = 2, kDBLower = 3 };

/* ErrorCode after a statement that the library itself has refused. Engines have numbers of their own. */
enum {
  kDBNotConnected = -1,     /* never, or no longer */
  kDBMissingToken = 200,    /* "Expecting '('" */
  kDBInvalidToken = 201,    /* a name, a value or an operator */
  kDBInvalidTable = 202,    /* there is no such table */
  kDBInternalError = 203,   /* a schema without names */
  kDBAmbiguousColumn = 205, /* several tables have it */
  kDBUnknownColumn = 206,   /* also a table without columns */
  kDBMismatch = 208, /* columns and values, or a change that can't be written, or that the engine doesn't offer */
  kDBCantDropTable = 2007,
  kDBCantDropColumn = 2008
};

/* A column of a new row. The value is its text, whatever the type says: 12.5, 1e+20, "true", "2004-03-07 09:05:00". It
 * may be meant for a column of another type: "true" is 1 among numbers, 1 is true among booleans, and an empty text is
 * null where there are no texts. A column that isn't in the list is null. A picture comes as text, too: the bytes of a
 * JPEG, or of a PICT without a file's first 512, labelled kEncodingUnknown. */
typedef struct recordColumn {
  struct recordColumn* next;
  stringStorage* name;
  stringStorage* value;
  int32_t type; /* kDBText when it comes from SQL */
} recordColumn;

/* A change of the row on which a cursor stands. */
typedef struct fieldEdit {
  struct fieldEdit* next;
  int32_t column;
  stringStorage* value; /* as text */
  uint8_t isNull;       /* the column becomes null, and the value says nothing */
} fieldEdit;

/* A change of a row that is found by what fieldKey told of it. */
typedef struct fieldUpdate {
  struct fieldUpdate* next;
  char* reference; /* "table!column" */
  int32_t referenceLength;
  char* condition; /* selects the row */
  int32_t conditionLength;
  stringStorage* value; /* null: NULL */
} fieldUpdate;

typedef struct columnDefinition {
  struct columnDefinition* next;
  stringStorage* name;
  int32_t type;
  int32_t nullAllowed;
} columnDefinition;

/* Which columns a table's cursor shows. The library passes one with the name "*": all, in the order of fieldSchema.
 * The rest of the record is its own. */
typedef struct selectColumn {
  struct selectColumn* next;
  stringStorage* name;
} selectColumn;

/* A condition as a tree. A null tree or child is met by every row. */
typedef struct KOVAcolumnConstraints {
  struct KOVAcolumnConstraints* left; /* both only with kDBAnd and kDBOr */
  struct KOVAcolumnConstraints* right;
  int32_t operation;
  int32_t fold;          /* what is done to the column's text before it is compared */
  stringStorage* column; /* by name, in any case */
  stringStorage* value;  /* as text */
} KOVAcolumnConstraints;

typedef struct KOVAdbEngineDefinition {
  int32_t version; /* 4 */
  int32_t flags;   /* 0; the first byte is the plug-in host's */

  /* Once, and nothing comes after it. When the application calls exit(), a plug-in's data are there still, except for
   * those of its threads and the static ones that a function makes when it is first called. */
  void (*close)(dbDatabase* database);

  /* RecordSets: a row for each table, whose first column is the table's name; a row for each column of a table, again
   * with its name first. Nil where there is no such table. A column "FieldType" of the second has the type as a number,
   * kDBInteger and so on. Forms need it to store an empty number or date as null, and numbers and dates as their
   * user writes them; without it they go by the rows that they have shown, and know nothing in an empty table. */
  RuntimeObject* (*tableSchema)(dbDatabase* database);
  RuntimeObject* (*fieldSchema)(dbDatabase* database, stringStorage* table);

  /* An engine with an SQL of its own receives every statement as it is. Where it allows one cursor at a time, it
   * answers Nil for a second one, with an error. */
  RuntimeObject* (*sqlSelect)(dbDatabase* database, stringStorage* text);
  void (*sqlExecute)(dbDatabase* database, stringStorage* text);

  /* Keys are places in the list of columns, in the order of the key. */
  uint8_t (*createTable)(dbDatabase* database, stringStorage* table, columnDefinition* columns, const uint8_t* keys,
                         int32_t keyCount);
  void (*insertRecord)(dbDatabase* database, stringStorage* table, recordColumn* columns);

  /* A RecordSet over the table's rows that meet the condition. */
  RuntimeObject* (*tableCursor)(dbDatabase* database, stringStorage* table, selectColumn* columns,
                                KOVAcolumnConstraints* condition);

  void (*updateFields)(dbDatabase* database, fieldUpdate* updates);
  void (*addColumn)(dbDatabase* database, stringStorage* table, columnDefinition* column);
  RuntimeObject* (*indexSchema)(dbDatabase* database, stringStorage* table);

  int32_t (*errorCode)(dbDatabase* database); /* of the last operation; 0: it succeeded */
  stringStorage* (*errorMessage)(dbDatabase* database);

  void (*commit)(dbDatabase* database);
  void (*rollback)(dbDatabase* database);
  stringStorage* (*getProperty)(dbDatabase* database, stringStorage* name);
} KOVAdbEngineDefinition;

typedef struct KOVAdbCursorDefinition {
  int32_t version; /* 4 */
  int32_t flags;   /* 0; the plug-in host's */

  void (*close)(dbCursor* cursor); /* once; the handle is not used afterwards */
  int32_t (*fieldCount)(dbCursor* cursor);
  stringStorage* (*fieldName)(dbCursor* cursor, int32_t column);
  int32_t (*recordCount)(dbCursor* cursor); /* without it a form reads all rows first, and runs its query again */

  /* The current row's value. The data stay until releaseValue, which follows each call. */
  void (*columnValue)(dbCursor* cursor, int32_t column, void** data, uint8_t* type, int32_t* length);
  void (*releaseValue)(dbCursor* cursor);

  /* A new cursor stands before its first row. 0: there is no further one, also when it is called again. */
  uint8_t (*moveNext)(dbCursor* cursor);
  void (*deleteRecord)(dbCursor* cursor);
  void* reserved;

  /* Where a value comes from, for cursors without `update`: "table!column", and a condition that selects the row. The
   * texts stay until the next call. 0: the column can't be written. */
  uint8_t (*fieldKey)(dbCursor* cursor, int32_t column, char** reference, int32_t* referenceLength, char** condition,
                      int32_t* conditionLength, RuntimeObject* recordSet);

  /* Afterwards the row has the new values, also when the cursor comes back to it. What was refused can come again,
   * without another `edit`. There is a row, unless a plug-in has asked for the cursor there, as to begin one. */
  void (*update)(dbCursor* cursor, fieldEdit* changes);
  void (*edit)(dbCursor* cursor); /* comes before the changes */

  /* To a row, if there is any: behind the last one, movePrevious leads to that, and on the first one it stays. Without
   * them RecordSets only go forward, and programs read them once; a form goes back by running its query again and
   * passing over all rows before the wanted one. */
  void (*movePrevious)(dbCursor* cursor);
  void (*moveFirst)(dbCursor* cursor);
  void (*moveLast)(dbCursor* cursor);

  /* What the column holds, or else the current row's value. */
  int32_t (*columnType)(dbCursor* cursor, int32_t column);
} KOVAdbCursorDefinition;

/* A new RecordSet on the cursor's first row, and a new Database that is connected. They own the handle, and close it.
 * Nil for a null handle. The definitions stay where they are. */
QZ_EXPORT RuntimeObject* KOVAdbCursorFromDBCursor(dbCursor* cursor, KOVAdbCursorDefinition* definition);
QZ_EXPORT RuntimeObject* KOVAdbDatabaseFromDBDatabase(dbDatabase* database, KOVAdbEngineDefinition* definition);

/* What the classes answer for the engine until they are told 0. The message is ASCII; null is the empty text. */
QZ_EXPORT void KOVADatabaseSetError(RuntimeObject* database, int32_t code, const char* message);

/* ---- For classes of a plug-in that inherit from Database. Objects of another class count as Nil ---- */

/* What the application has set, each with a reference for the caller. */
QZ_EXPORT stringStorage* KOVAGetDBHost(RuntimeObject* database);
QZ_EXPORT stringStorage* KOVAGetDBDatabaseName(RuntimeObject* database);
QZ_EXPORT stringStorage* KOVAGetDBUserName(RuntimeObject* database);
QZ_EXPORT stringStorage* KOVAGetDBPassword(RuntimeObject* database);

/* Connects it. It owns the connection from now on, and closes the one that it had. */
QZ_EXPORT void KOVAConstructDBDatabase(RuntimeObject* database, dbDatabase* connection,
                                       KOVAdbEngineDefinition* definition);
QZ_EXPORT void KOVASetDBIsConnected(RuntimeObject* database, uint8_t isConnected); /* 0 closes nothing */

QZ_EXPORT dbDatabase* KOVAGetDBFromKOVAdbDatabase(RuntimeObject* database);
QZ_EXPORT dbCursor* KOVAGetCursorFromKOVAdbCursor(RuntimeObject* recordSet);
