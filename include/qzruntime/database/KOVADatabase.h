/* Databases in one file. What these answer is Nil or False where the file can't be made or opened. The FolderItem's
 * LastErrorCode tells why: 104 where it is open already, here or in another program.
 *
 * Closing commits, and a database that is still open when the application ends is closed then, also when an exception
 * ends it that nobody caught. An order of which half was stored stays so, unless the application's UnhandledException
 * rolls back. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT RuntimeObject* newKOVADatabase(RuntimeObject* item);  /* replaces a file that is there */
QZ_EXPORT RuntimeObject* openKOVADatabase(RuntimeObject* item); /* both: a Database with a reference for the caller */

/* Members of the class KOVADatabaseOldFormat, a Database with the property DatabaseFile. */
QZ_EXPORT void KOVADatabaseConstructor(RuntimeObject* database);
QZ_EXPORT void KOVADatabaseDestructor(RuntimeObject* database);
QZ_EXPORT RuntimeObject* KOVADatabaseFolderItemGetter(RuntimeObject* database, intptr_t);
QZ_EXPORT void KOVADatabaseFolderItemSetter(RuntimeObject* database, intptr_t, RuntimeObject* item);
QZ_EXPORT uint8_t KOVADatabaseConnect(RuntimeObject* database);
QZ_EXPORT uint8_t KOVADatabaseCreateDatabaseFile(RuntimeObject* database);
