/*
 * Opens or creates database files and hands them to the runtime as database objects. An
 * application can pass a folder item to an exported function, keep the item in an object of the
 * class and connect that, or give stored connection data. These ways meet in OpenItem, which
 * leaves the reason of a failure in the item. The class's methods go through ConnectWith, which
 * replaces the object's connection; the others wrap the connection in a new object.
 */
#include "database/file/KOVADatabase.h"

#include "database/Database.h"
#include "database/file/engine.h"
#include "files/FileIO/FSSpecs.h"
#include "files/FolderItem.h"
#include "platform/files.h"
#include "platform/process.h"
#include "platform/saving.h"
#include "qzruntime/database/KOVADatabase.h"
#include "strings/fields.h"

namespace qz::database {
namespace {
// `database` is the part that the super class works on, as when ConnectWith passes the same object
// to databaseClose.
struct FileDatabase {
  Database database;
  RuntimeObject* file;
};
FileDatabase& Of(RuntimeObject* object) { return *Instance<FileDatabase>(object); }

using Opener = dbDatabase* (*)(const std::string& path, int32_t& error);

// Null: the item isn't there as a file of the system's own, or can't be opened; its last error tells why.
dbDatabase* OpenItem(Opener open, FolderItemImp* item) {
  if (!item) return nullptr;
  const std::string* path = item->SystemPath();
  if (!path) {  // it lies in a virtual volume
    item->lastErrorCode = kAccessDeniedError;
    return nullptr;
  }
  SettleFiles(LookAt::kFile, *path);
  int32_t error = kNoFileError;
  dbDatabase* connection = open(*path, error);
  // This is set after a success too, so that an earlier error doesn't stay in the item.
  item->lastErrorCode = FolderItemErrorFrom(error);
  return connection;
}
RuntimeObject* NewDatabase(dbDatabase* connection) { return KOVAdbDatabaseFromDBDatabase(connection, &fileEngine); }

bool ConnectWith(Opener open, RuntimeObject* object) {
  FileDatabase& self = Of(object);
  Begin(self.database);
  if (!self.file) {
    SetError(self.database, 1, "A Database file was not specified");
    return false;
  }
  // The new file is opened before the old connection is closed, so that the object keeps what it
  // had if this fails. The reason is then found in the item, not in the database.
  dbDatabase* connection = OpenItem(open, ImpOf(self.file));
  if (!connection) return false;
  databaseClose(object);
  // The error is read after closing and before Connect, and the message is copied, so that both
  // can be put back on the new connection.
  int32_t problem = self.database.errorCode;
  string text(self.database.errorMessage);
  Connect(self.database, connection, &fileEngine);
  if (problem) SetError(self.database, problem, text);  // what the old file should have kept is lost
  return true;
}
}  // namespace

ObjectDefinition* KOVADatabaseClass() {
  static ObjectDefinition* const definition =
      Define({.name = "KOVADatabaseOldFormat",
              .super = DatabaseClass(),
              .objectSize = sizeof(FileDatabase),
              .initializer = Code<KOVADatabaseConstructor>(),
              .finalizer = Code<KOVADatabaseDestructor>(),
              .properties = {Property<KOVADatabaseFolderItemGetter, KOVADatabaseFolderItemSetter>(
                  "DatabaseFile As FolderItem")},
              .methods = {Method<KOVADatabaseCreateDatabaseFile>("CreateDatabaseFile() As Boolean"),
                          Method<KOVADatabaseConnect>("Connect() As Boolean")}});
  return definition;
}

// One of two:
//   'Z' and three texts in UTF-8, with the byte 1 between them: a path, a name in the application's folder, which comes
//   first, and one that says nothing
//   an FSSpec that this process has made
RuntimeObject* connectKOVADatabase(const void* data, int32_t length) {
  // A negative length counts as 0, and empty data fits neither form.
  std::string_view bytes(static_cast<const char*>(data), static_cast<size_t>(std::max(length, 0)));
  if (bytes.starts_with('Z')) {
    string texts(bytes.substr(1), kUTF8), separator("\1");
    string name = nthField(texts, separator, 2), path = nthField(texts, separator, 1);
    FolderItemRef item;
    if (!name.empty()) item = FolderItemImp::New(name);
    // With the path `disk:base` and the name `nobody`, the path is taken if no item `nobody`
    // exists. Without a path the missing item stays and opening it fails. If both are empty there
    // is no item, and OpenItem returns null.
    if ((!item || !item->Exists()) && !path.empty()) item = FolderItemImp::New(path);
    return NewDatabase(OpenItem(OpenFile, item.get()));
  }
  if (bytes.size() != sizeof(FSSpec)) return nullptr;
  FSSpec specification;
  // The bytes are copied because the caller's data need not be aligned as an FSSpec must be.
  memcpy(&specification, bytes.data(), sizeof specification);
  return NewDatabase(OpenItem(OpenFile, FolderItemImp::NewFromSpecification(specification).get()));
}

// ---- Exported ----

QZ_EXPORT RuntimeObject* newKOVADatabase(RuntimeObject* item) { return NewDatabase(OpenItem(CreateFile, ImpOf(item))); }
QZ_EXPORT RuntimeObject* openKOVADatabase(RuntimeObject* item) { return NewDatabase(OpenItem(OpenFile, ImpOf(item))); }

QZ_EXPORT void KOVADatabaseConstructor(RuntimeObject* database) { Of(database).database.engine = &fileEngine; }
QZ_EXPORT void KOVADatabaseDestructor(RuntimeObject* database) { KOVADatabaseFolderItemSetter(database, 0, nullptr); }
QZ_EXPORT RuntimeObject* KOVADatabaseFolderItemGetter(RuntimeObject* database, intptr_t) {
  return objGetter(database, offsetof(FileDatabase, file));
}
QZ_EXPORT void KOVADatabaseFolderItemSetter(RuntimeObject* database, intptr_t, RuntimeObject* item) {
  objSetter(database, offsetof(FileDatabase, file), item);
}
QZ_EXPORT uint8_t KOVADatabaseConnect(RuntimeObject* database) { return ConnectWith(OpenFile, database); }
QZ_EXPORT uint8_t KOVADatabaseCreateDatabaseFile(RuntimeObject* database) { return ConnectWith(CreateFile, database); }
}  // namespace qz::database
