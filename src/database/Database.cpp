/*
 * Stands between the language's Database class and the engines, built-in or plug-in, which are
 * tables of functions that may leave some out. A statement first forgets the last error, then
 * makes sure of a connection, perhaps connecting only now from stored data, and then calls the
 * engine's function or falls back on SQL. An error has two sources: a code set on the object is
 * told first, and otherwise the engine is asked, with an old error held back. Connected objects
 * form a linked list, from which the shutdown closes what is still open.
 */
#include "database/Database.h"

#include "database/DatabaseRecord.h"
#include "database/RecordSet.h"
#include "database/SQLTokens.h"
#include "database/file/engine.h"
#include "platform/ByteOrder.h"
#include "platform/toolbox/Resources.h"
#include "plugins/plugins.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/ObjectModel/RuntimeExceptionFoundation.h"
#include "runtime/shutdown.h"
#include "strings/comparison.h"

namespace qz::database {
namespace {
Database* connected;  // all that are, newest first

Database& DatabaseOf(RuntimeObject* object) { return *Instance<Database>(object); }

// RecordSets first, and then the connections.
class CloseDatabases : runShutdownTask {
 public:
  // The loop ends because databaseClose unlists the object it is given, which moves connected on
  // to an older one or to null.
  ~CloseDatabases() override {
    CloseUnowned();
    while (connected) databaseClose(&connected->object);
    task = nullptr;
  }
  static void Ensure() {
    if (!task) task = new CloseDatabases;
  }

 private:
  static inline CloseDatabases* task;
};

void Enlist(Database& database) {
  CloseDatabases::Ensure();
  // The newest object has no newer one either, so it takes both tests to know that an object is
  // listed. Connecting a listed object again thus leaves the list as it is.
  if (database.newer || connected == &database) return;
  database.older = connected;
  if (connected) connected->newer = &database;
  connected = &database;
}
void Unlist(Database& database) {
  // The same test makes this harmless for an object that isn't listed, as when databaseClose runs
  // a second time from the destructor.
  if (!database.newer && connected != &database) return;
  (database.newer ? database.newer->older : connected) = database.older;
  if (database.older) database.older->newer = database.newer;
  database.newer = database.older = nullptr;
}

// The text owns one reference before and after: the new value's is taken over, and the old one is
// released.
void Replace(stringStorage*& text, string value) { string::Adopt(std::exchange(text, value.Detach())); }

// The engine's function, or null.
template <class Function>
Function Offered(RuntimeObject* object, Function KOVAdbEngineDefinition::*function) {
  const Database& database = DatabaseOf(object);
  return database.engine ? database.engine->*function : nullptr;
}

template <class... Arguments>
RuntimeObject* ShowSchema(RuntimeObject* object,
                          RuntimeObject* (*KOVAdbEngineDefinition::*schema)(dbDatabase*, Arguments...),
                          std::type_identity_t<Arguments>... arguments) {
  // Unlike BeginStatement, this sets no error when the Database isn't usable: the result is just
  // Nil. The connection is read after IsUsable, which may have replaced it. A result gets the
  // Database as its owner, so that closing the Database can close it too.
  Begin(DatabaseOf(object));
  if (!IsUsable(object)) return nullptr;
  auto function = Offered(object, schema);
  if (!function) return nullptr;
  auto made = Object::Adopt(function(DatabaseOf(object).connection, arguments...));
  if (made) SetOwner(*Instance<RecordSet>(made.get()), object);
  return made.Detach();
}

void EndTransaction(RuntimeObject* object, void (*KOVAdbEngineDefinition::*end)(dbDatabase*), const char* statement) {
  if (!BeginStatement(object)) return;
  dbDatabase* connection = DatabaseOf(object).connection;
  // The engine's own function goes first, and the SQL statement is for engines without one. If the
  // engine has neither, nothing happens and no error is set.
  if (auto function = Offered(object, end)) return function(connection);
  if (auto execute = Offered(object, &KOVAdbEngineDefinition::sqlExecute))
    execute(connection, string(statement).storage());
}

string InsertStatement(const string& table, const recordColumn* columns) {
  std::string names, values;
  for (const recordColumn* each = columns; each; each = each->next) {
    const char* comma = each == columns ? "" : ",";
    (names += comma) += Bytes(each->name);
    // A value goes in bare only if its column has a number type and the text is a plain number. So
    // 42 in an integer column stays 42, but 42 in a text column, or "4x" in an integer column, is
    // quoted.
    std::string_view value = Bytes(each->value);
    bool isNumber = each->type == kDBInteger || each->type == kDBInt64 || each->type == kDBDouble;
    (values += comma) += isNumber && IsPlainNumber(value) ? std::string(value) : Quoted(value);
  }
  return TextFrom("insert into " + std::string(table.Bytes()) + "(" + names + ") values (" + values + ")");
}
}  // namespace

ObjectDefinition* DatabaseClass() {
  static ObjectDefinition* const definition =
      Define({.name = "Database",
              .objectSize = sizeof(Database),
              .initializer = Code<DatabaseConstructor>(),
              .finalizer = Code<databaseDestructor>(),
              .properties = {Property<databaseErrorGetter>("Error As Boolean"),
                             Property<databaseErrorCodeGetter>("ErrorCode As Integer"),
                             Property<databaseErrorStringGetter>("ErrorMessage As String"),
                             Field("DatabaseName As String", QZ_FIELD(Database, databaseName)),
                             Field("Host As String", QZ_FIELD(Database, host)),
                             Field("Password As String", QZ_FIELD(Database, password)),
                             Field("UserName As String", QZ_FIELD(Database, userName))},
              .methods = {Method<databaseSQLExecute>("SQLExecute(sqlString As String)"),
                          Method<databaseSQLSelect>("SQLSelect(sqlString As String) As RecordSet"),
                          Method<databaseInsertRecord>("InsertRecord(tableName As String, dbRecord As DatabaseRecord)"),
                          Method<databaseTableSchema>("TableSchema() As RecordSet"),
                          Method<databaseFieldSchema>("FieldSchema(tableName As String) As RecordSet"),
                          Method<databaseIndexSchema>("IndexSchema(tableName As String) As RecordSet"),
                          Method<databaseCommit>("Commit()"), Method<databaseRollback>("Rollback()"),
                          Method<getDatabaseProperty>("GetProperty(v As String) As String"),
                          Method<databaseClose>("Close()"), Method<DatabaseConnect>("Connect() As Boolean")},
              .entryPoints = {Code<KOVADatabaseSetError>()}});
  return definition;
}

void Connect(Database& database, dbDatabase* connection, KOVAdbEngineDefinition* engine) {
  // An earlier connection is overwritten here, so callers have to close it first. Begin comes
  // after the assignments because it looks at the connection and engine to clear the built-in
  // engine's error.
  database.connection = connection;
  database.engine = engine;
  database.isConnected = 1;
  Begin(database);
  Enlist(database);
}

bool IsUsable(RuntimeObject* object) {
  if (!object) return false;
  Database& database = DatabaseOf(object);
  if (database.connection && database.engine && database.isConnected) return true;
  // Without stored connection data there is nothing to connect with. Otherwise a second Database
  // is made by the engine's name, and its connection is moved into this one, so that the program's
  // object stays the same.
  if (!database.connectionDataLength) return false;
  auto made = Object::Adopt(
      connectDatabase(string(database.engineName), database.connectionData, database.connectionDataLength));
  if (!made) return false;
  Database& other = DatabaseOf(made.get());
  // The helper object leaves the list here, and the exchanges below empty its connection. When it
  // is then destroyed, its databaseClose finds nothing to close, and the moved connection stays
  // open.
  Unlist(other);
  if (!other.connection || !other.engine) return false;
  // The old connection is given up only once a new one is there. This also closes the RecordSets
  // that were open on it.
  if (database.connection) databaseClose(object);  // one that was lost
  Connect(database, std::exchange(other.connection, nullptr), std::exchange(other.engine, nullptr));
  return true;
}

namespace {
int32_t EngineError(const Database& database) {
  return database.engine && database.engine->errorCode ? database.engine->errorCode(database.connection) : 0;
}
}  // namespace

void Begin(Database& database) {
  // The message may stay, as it is read only while errorCode isn't 0.
  database.errorCode = database.oldError = 0;
  database.isErrorOfEdit = 0;
  // An engine's error is that of what it was last asked to do. The built-in one forgets it also where it isn't asked.
  if (database.connection && database.engine == &fileEngine) ForgetError(database.connection);
}

void BeginWithoutReport(Database& database) {
  const uint8_t isErrorOfEdit = database.isErrorOfEdit;
  Begin(database);
  database.isErrorOfEdit = isErrorOfEdit;
  // What the engine reports now counts as old. If that is 5, ErrorCode reads 0 while the engine
  // still says 5, and 7 once it says 7.
  database.oldError = EngineError(database);
}
void BeginEdit(Database& database) {
  BeginWithoutReport(database);
  // An error that came from an edit isn't held back, so a second failed edit with the same code is
  // told again.
  if (database.isErrorOfEdit) database.oldError = 0;
}
void EndEdit(Database& database) {
  // Suppose the engine still has 5 from something else. If the edit leaves it at 5, that stays
  // hidden. If the edit gives 7, oldError becomes 0, ErrorCode reads 7 and the error is marked as
  // the edit's. If it gives 0, oldError is dropped too, so that a later 5 is told.
  const int32_t error = EngineError(database);
  if (error != database.oldError) database.oldError = 0;
  database.isErrorOfEdit = error && !database.oldError;
}

bool BeginStatement(RuntimeObject* object) {
  Begin(DatabaseOf(object));
  if (IsUsable(object)) return true;
  // This has to follow Begin, which would clear it.
  SetError(DatabaseOf(object), kDBNotConnected, "The database isn't connected");
  return false;
}

void SetError(Database& database, int32_t code, const string& message) {
  database.errorCode = code;
  Replace(database.errorMessage, message);
}

RuntimeObject* connectDatabase(const string& engine, const void* data, int32_t length) {
  RuntimeObject* made = CompareNames(engine, "kovadb") == 0 ? connectKOVADatabase(data, length)
                                                            : pluginConnectDatabase(engine, data, length);
  // A result of another class can't be used as a Database, so it is released and the caller gets
  // Nil.
  if (made && !ObjectIsa(made, DatabaseClass()))
    RuntimeUnlockObject(std::exchange(made, nullptr));  // a plug-in's mistake
  if (made) DatabaseOf(made).isConnected = 1;
  return made;
}

QZ_EXPORT RuntimeObject* KOVAdbDatabaseFromDBDatabase(dbDatabase* connection, KOVAdbEngineDefinition* engine) {
  if (!connection) return nullptr;
  RuntimeObject* made = CreateInstance(DatabaseClass());
  // The connection is taken over in either case: if no object could be made for it, it is closed
  // here, since the caller gets nothing through which to close it.
  if (made)
    Connect(DatabaseOf(made), connection, engine);
  else if (engine->close)
    engine->close(connection);
  return made;
}

QZ_EXPORT void KOVADatabaseSetError(RuntimeObject* database, int32_t code, const char* message) {
  if (ObjectIsa(database, DatabaseClass())) SetError(DatabaseOf(database), code, message ? message : "");
}

namespace {
Database* IfDatabase(RuntimeObject* object) {
  return ObjectIsa(object, DatabaseClass()) ? Instance<Database>(object) : nullptr;
}
stringStorage* TextOf(RuntimeObject* object, stringStorage* Database::*text) {
  const Database* database = IfDatabase(object);
  // The caller gets a reference of its own and has to release it.
  return database ? AddReference(database->*text) : nullptr;
}
}  // namespace

QZ_EXPORT stringStorage* KOVAGetDBHost(RuntimeObject* database) { return TextOf(database, &Database::host); }
QZ_EXPORT stringStorage* KOVAGetDBDatabaseName(RuntimeObject* database) {
  return TextOf(database, &Database::databaseName);
}
QZ_EXPORT stringStorage* KOVAGetDBUserName(RuntimeObject* database) { return TextOf(database, &Database::userName); }
QZ_EXPORT stringStorage* KOVAGetDBPassword(RuntimeObject* database) { return TextOf(database, &Database::password); }

QZ_EXPORT void KOVAConstructDBDatabase(RuntimeObject* object, dbDatabase* connection, KOVAdbEngineDefinition* engine) {
  Database* database = IfDatabase(object);
  if (!database) return;
  // Handing in the connection that the object already has must not close it, so only a different
  // one is closed.
  if (database->connection && database->connection != connection) databaseClose(object);
  Connect(*database, connection, engine);
}
QZ_EXPORT void KOVASetDBIsConnected(RuntimeObject* object, uint8_t isConnected) {
  // Clearing this doesn't close the connection. It makes the next IsUsable try to connect again,
  // if there is connection data, and the old connection is closed when that succeeds.
  if (Database* database = IfDatabase(object)) database->isConnected = isConnected != 0;
}

QZ_EXPORT dbDatabase* KOVAGetDBFromKOVAdbDatabase(RuntimeObject* object) {
  const Database* database = IfDatabase(object);
  return database ? database->connection : nullptr;
}
QZ_EXPORT dbCursor* KOVAGetCursorFromKOVAdbCursor(RuntimeObject* object) {
  if (!ObjectIsa(object, RecordSetClass())) return nullptr;
  Instance<RecordSet>(object)->isLent = 1;
  return Instance<RecordSet>(object)->cursor;
}

QZ_EXPORT void DatabaseConstructor(RuntimeObject*) {}  // a new object begins as zeros, which are empty texts
QZ_EXPORT void databaseDestructor(RuntimeObject* object) {
  // Closing comes before the texts are released, because CloseFile still gets the whole object.
  databaseClose(object);
  Database& database = DatabaseOf(object);
  for (stringStorage** each : {&database.databaseName, &database.host, &database.password, &database.userName,
                               &database.engineName, &database.errorMessage})
    Replace(*each, {});
}

QZ_EXPORT uint8_t databaseErrorGetter(RuntimeObject* object, intptr_t) {
  return databaseErrorCodeGetter(object, 0) != 0;
}
QZ_EXPORT int32_t databaseErrorCodeGetter(RuntimeObject* object, intptr_t) {
  const Database& database = DatabaseOf(object);
  if (database.errorCode) return database.errorCode;
  const int32_t error = EngineError(database);
  return error == database.oldError ? 0 : error;
}
QZ_EXPORT stringStorage* databaseErrorStringGetter(RuntimeObject* object, intptr_t) {
  const Database& database = DatabaseOf(object);
  if (database.errorCode) return AddReference(database.errorMessage);
  // If the old error is being held back, its message has to be held back with it; otherwise Error
  // would be false beside a message.
  if (database.oldError && !databaseErrorCodeGetter(object, 0)) return nullptr;
  auto errorMessage = Offered(object, &KOVAdbEngineDefinition::errorMessage);
  return errorMessage ? errorMessage(database.connection) : nullptr;
}

QZ_EXPORT void databaseInsertRecord(RuntimeObject* object, stringStorage* table, RuntimeObject* record) {
  // This comes before BeginStatement, so a Nil record leaves the last error as it was.
  if (!record) return void(RaiseNilObject());
  if (!BeginStatement(object)) return;
  recordColumn* columns = ColumnsOf(record);
  string name = NameFrom(table);
  if (auto insertRecord = Offered(object, &KOVAdbEngineDefinition::insertRecord))
    return insertRecord(DatabaseOf(object).connection, name.storage(), columns);
  databaseSQLExecute(object, InsertStatement(name, columns).storage());
}

QZ_EXPORT RuntimeObject* databaseTableSchema(RuntimeObject* object) {
  return ShowSchema(object, &KOVAdbEngineDefinition::tableSchema);
}
QZ_EXPORT RuntimeObject* databaseFieldSchema(RuntimeObject* object, stringStorage* table) {
  // The name is a temporary that lives until the whole expression ends, so its storage stays valid
  // throughout ShowSchema.
  return ShowSchema(object, &KOVAdbEngineDefinition::fieldSchema, NameFrom(table).storage());
}
QZ_EXPORT RuntimeObject* databaseIndexSchema(RuntimeObject* object, stringStorage* table) {
  return ShowSchema(object, &KOVAdbEngineDefinition::indexSchema, NameFrom(table).storage());
}

QZ_EXPORT void databaseCommit(RuntimeObject* object) {
  EndTransaction(object, &KOVAdbEngineDefinition::commit, "commit");
}
QZ_EXPORT void databaseRollback(RuntimeObject* object) {
  EndTransaction(object, &KOVAdbEngineDefinition::rollback, "rollback");
}
QZ_EXPORT stringStorage* getDatabaseProperty(RuntimeObject* object, stringStorage* name) {
  // There is no Begin here, so asking for a property keeps the last error, unless IsUsable has to
  // connect first.
  if (!IsUsable(object)) return nullptr;
  auto getProperty = Offered(object, &KOVAdbEngineDefinition::getProperty);
  return getProperty ? getProperty(DatabaseOf(object).connection, name) : nullptr;
}

QZ_EXPORT void databaseClose(RuntimeObject* object) {
  Database& database = DatabaseOf(object);
  Begin(database);
  // The reference is taken only if RecordSets are open. Without them the destructor can call this
  // and no new reference is made to an object that is being destroyed.
  Object held = database.recordSets ? Object(object) : Object();  // they may have the last references
  // RecordSets are closed while the connection still exists, since their cursors belong to it.
  CloseAll(database.recordSets);
  Unlist(database);
  database.isConnected = 0;
  // The field is emptied before the engine closes the connection, so a second databaseClose stops
  // at the test below and can't close it twice.
  dbDatabase* connection = std::exchange(database.connection, nullptr);
  if (!connection) return;
  KOVAdbEngineDefinition* engine = std::exchange(database.engine, nullptr);
  if (engine == &fileEngine)
    CloseFile(connection, database);
  else if (engine && engine->close)
    engine->close(connection);
}
QZ_EXPORT uint8_t DatabaseConnect(RuntimeObject*) { return 0; }

// The length of the engine's name and the name, the length of the connection data and the data.
QZ_EXPORT RuntimeObject* RuntimeGetDatabaseFromResource(int32_t id) {
  std::optional<std::string_view> resource = Get1Resource("DBAS"_type, static_cast<int16_t>(id));
  if (!resource) return nullptr;
  std::string_view rest = *resource;
  auto take = [&] {
    // Fewer than 4 bytes left give an empty part. A length beyond the end is cut by substr, and
    // the prefix is removed by what was really taken, so damaged data can't lead past the
    // resource.
    if (rest.size() < 4) return std::string_view();
    uint32_t length = LoadBig<uint32_t>(rest.data());
    std::string_view taken = rest.substr(4, length);
    rest.remove_prefix(4 + taken.size());
    return taken;
  };
  // The two calls run from left to right, and the second goes on where the first stopped. A
  // big-endian 6, "kovadb", a big-endian 3 and "abc" give the engine "kovadb" and the data "abc".
  // The data isn't copied here: the pointer leads into the resource.
  std::string_view engine = take(), data = take();
  return connectDatabase(string(engine, kUnknownEncoding), data.data(), static_cast<int32_t>(data.size()));
}

// Only plug-ins of old applications were marked, and those can't run here.
QZ_EXPORT void PluginRegisterDBEngine(KOVAdbEngineDefinition* definition) { definition->flags &= ~0xFF; }
QZ_EXPORT void PluginRegisterDBCursor(KOVAdbCursorDefinition* definition) { definition->flags = 0; }

QZ_EXPORT void* KOVADBConnectionDialogCreate() { return nullptr; }
QZ_EXPORT void KOVADBConnectionDialogAddField() {}
QZ_EXPORT void* KOVADBConnectionDialogShow() { return nullptr; }
QZ_EXPORT void KOVADBConnectionDialogDelete() {}
}  // namespace qz::database
