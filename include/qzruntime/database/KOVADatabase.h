/* Databases in one file. What these answer is Nil or False where the file can't be made or opened. The FolderItem's
 * LastErrorCode tells why: kFileInUseError where it is open already, here or in another program, kAccessDeniedError in
 * a virtual volume.
 *
 * Columns can have all types of CREATE TABLE (Database.h) except TIMESTAMP: a DATE keeps no time of day. A table has
 * its columns in the order of their names, and so has SELECT *.
 *
 * A column of numbers takes the one that a text begins with: 3 of "3 pieces", 0 of "Info 5". But "12,50", "1,234.00"
 * and "$5", of which it would lose digits, are refused as a wrong date is: kDBFileWrongValue, "Invalid number". CDbl
 * reads numbers as the user types them.
 *
 * Closing commits, and a database that is still open when the application ends is closed then, also when an exception
 * ends it that nobody caught. An order of which half was stored stays so, unless the application's UnhandledException
 * rolls back. */
#pragma once
#include "qzruntime/abi.h"

/* ErrorCode of such a Database, besides those in engine.h. Numbers below 0 are errors of the disk: -34 it is full, -43
 * another program has deleted the file, or put one in its place. Then nothing can be committed; the rows can still be
 * read, and written elsewhere. */
enum {
  kDBFileTableExists = 2000,
  kDBFileInternalError = 2001,   /* also more columns than a table can have */
  kDBFileUnsupportedType = 2002, /* in CREATE or ALTER TABLE */
  kDBFileWrongValue = 2003,      /* it doesn't suit the column, is missing, or no such table or column is there */
  kDBFileBlobNotWritten = 2004,
  kDBFileDuplicateKey = 2005, /* another row has the primary key */
  kDBFileRowTooLong = 2006
};

QZ_EXPORT RuntimeObject* newKOVADatabase(RuntimeObject* item);  /* replaces a file that isn't locked */
QZ_EXPORT RuntimeObject* openKOVADatabase(RuntimeObject* item); /* both: a Database with a reference for the caller */

/* Members of the class KOVADatabaseOldFormat, a Database with the property DatabaseFile. */
QZ_EXPORT void KOVADatabaseConstructor(RuntimeObject* database);
QZ_EXPORT void KOVADatabaseDestructor(RuntimeObject* database);
QZ_EXPORT RuntimeObject* KOVADatabaseFolderItemGetter(RuntimeObject* database, intptr_t);
QZ_EXPORT void KOVADatabaseFolderItemSetter(RuntimeObject* database, intptr_t, RuntimeObject* item);
QZ_EXPORT uint8_t KOVADatabaseConnect(RuntimeObject* database);
QZ_EXPORT uint8_t KOVADatabaseCreateDatabaseFile(RuntimeObject* database);
