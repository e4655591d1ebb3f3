// A connection to a database, whatever engine stands behind it. See the public headers too: Database.h for the class,
// engine.h for engines.
//
// A Database knows its open RecordSets and closes them before the connection. What is still open when the process ends
// is closed by the shutdown.
#pragma once
#include "qzruntime/database/Database.h"
#include "qzruntime/database/engine.h"
#include "runtime/ObjectModel/ObjectDefinition.h"

namespace qz::database {
struct RecordSet;

struct Database {
  RuntimeObject object;
  dbDatabase* connection;  // null, as the engine is, after Close
  KOVAdbEngineDefinition* engine;
  // With these a Database connects when it is first used. Whoever fills them in keeps the data.
  stringStorage* engineName;
  const void* connectionData;
  int32_t connectionDataLength;
  // What the classes report themselves, in front of the engine's own errors.
  int32_t errorCode;
  stringStorage* errorMessage;
  int32_t oldError;       // the engine's, of something earlier: it isn't told while it stays the same
  uint8_t isErrorOfEdit;  // what the engine has last reported came from an `edit`
  stringStorage *databaseName, *host, *password, *userName;
  uint8_t isConnected;
  RecordSet* recordSets;    // open ones, newest first
  Database *newer, *older;  // among all that are connected
};
ObjectDefinition* DatabaseClass();

// Takes over an engine's connection: for subclasses that can connect.
void Connect(Database& database, dbDatabase* connection, KOVAdbEngineDefinition* engine);
bool IsUsable(RuntimeObject* database);  // it is connected, or could be connected now

// Every operation on a Database or its RecordSets begins with one of these, which forget the last one's error. Reading
// is none, so that a program can ask after its loop whether all rows were read.
void Begin(Database& database);
bool BeginStatement(RuntimeObject* database);  // false: it isn't usable, and the error says so
// Where the engine may have nothing to do, and so nothing to report: the error that it still has is left out.
void BeginWithoutReport(Database& database);
// The same, around the cursor's `edit`. What one of these has reported can be reported again: programs try until a
// locked row is free.
void BeginEdit(Database& database);
void EndEdit(Database& database);
void SetError(Database& database, int32_t code, const string& message);

// The Database of an engine by name, "kovadb" for the built-in one; Nil: it can't connect.
RuntimeObject* connectDatabase(const string& engine, const void* data, int32_t length);
RuntimeObject* connectKOVADatabase(const void* data, int32_t length);  // the built-in one
}  // namespace qz::database
