/*
 * Runs a stored SQL query on a Database and offers its rows as a list to receivers such as list
 * controls. Setting the parameter, RunQuery and PerformAction run it at once and tell the
 * receivers to reload; the first GetCount runs it quietly if nothing has yet. A run puts the
 * parameter in place of %1, selects, and wraps the RecordSet in a scrollable cursor, from which
 * the count and the rows are then read.
 */
#include "database/DatabaseQuery.h"

#include <string>

#include "database/DatabaseRecord.h"
#include "database/SQLTokens.h"
#include "database/values.h"
#include "qzruntime/database/Database.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/notifiers.h"
#include "strings/bytetext.h"

namespace qz::database {
namespace {
struct DatabaseQuery {
  RuntimeObject object;
  RuntimeObject* database;
  stringStorage* query;
  RuntimeObject* rows;  // a ScrollableCursor, or Nil
  stringStorage* parameter;
  uint8_t hasRun;
  ListDataNotifierHandler receivers;
};
DatabaseQuery& QueryOf(RuntimeObject* object) { return *Instance<DatabaseQuery>(object); }

void Run(RuntimeObject* object, bool tellsReceivers) {
  // Receivers and the QueryComplete event run other code, which may release the last reference to
  // this object.
  Object held(object);
  DatabaseQuery& query = QueryOf(object);
  // Set before the query runs, so that a GetCount from a receiver doesn't start another run, even
  // when there is no result.
  query.hasRun = 1;
  Object::Adopt(std::exchange(query.rows, nullptr));
  if (query.database && query.query) {
    Object database(query.database);
    string text = InUTF8(string(query.query));
    std::string filled = WithParameter(text.Bytes(), InUTF8(string(query.parameter)).Bytes());
    // If nothing was filled in, the query goes out as it was stored, in its own encoding.
    text = filled == text.Bytes() ? string(query.query) : TextFrom(filled);
    if (auto found = Object::Adopt(databaseSQLSelect(database.get(), text.storage()))) {
      auto rows = Object::Adopt(CreateInstance(ScrollableCursorClass()));
      if (rows) scrollableCursorConstructor(rows.get(), found.get());
      // The exchange also releases rows that a nested run may have stored in the meantime.
      Object::Adopt(std::exchange(query.rows, rows.Detach()));
    }
  }
  if (tellsReceivers) query.receivers.DataReload();
  DatabaseQueryHooks.QueryComplete.Fire(object);
}

// After "where a = " or "name like " a value is expected, so this is true. It is false after
// "order by " and after "dislike", since LIKE needs a space before it.
bool FollowsComparison(std::string_view text) {
  while (!text.empty() && static_cast<unsigned char>(text.back()) <= ' ') text.remove_suffix(1);
  if (text.empty()) return false;
  if (std::string_view("=<>").find(text.back()) != text.npos) return true;
  return text.size() > 4 && ustrcmpi(text.substr(text.size() - 4), "LIKE") == 0 &&
         static_cast<unsigned char>(text[text.size() - 5]) <= ' ';
}
}  // namespace

std::string WithParameter(std::string_view query, std::string_view parameter) {
  std::string text;
  // A doubled quote, as in 'it''s', closes and opens again at once, so the state after it is
  // right. The parameter is added without passing through this scan, so quotes or %1 in it change
  // nothing.
  char within = '\0';  // a quote or a bracket that is open
  for (size_t i = 0; i < query.size(); ++i) {
    char byte = query[i];
    if (query.substr(i, 2) != "%1") {
      if (!within && (byte == '\'' || byte == '"' || byte == '['))
        within = byte == '[' ? ']' : byte;
      else if (byte == within)
        within = '\0';
      text += byte;
      continue;
    }
    ++i;
    bool isName = SQLToken{SQLToken::kPlain, parameter}.IsName() && parameter.find(' ') == parameter.npos;
    if (within == ']') {
      // Within brackets the name is cut at its first closing bracket, which would end it: "a]b"
      // gives "a".
      text += parameter.substr(0, parameter.find(']'));
    } else if (within) {
      std::string quoted = Quoted(parameter, within);
      // The query has its own quotes here, so those that Quoted adds are cut off and what it made
      // of the inside is kept: '%1%' with Ann becomes 'Ann%'.
      text.append(quoted, 1, quoted.size() - 2);
    } else if (IsPlainNumber(parameter) || (isName && !FollowsComparison(text))) {
      text += parameter;
    } else {
      text += Quoted(parameter);
    }
  }
  return text;
}

ObjectDefinition* DatabaseQueryClass() {
  static ObjectDefinition* const definition =
      Define({.name = "DatabaseQuery",
              .objectSize = sizeof(DatabaseQuery),
              .finalizer = Code<databaseQueryDestructor>(),
              .properties = {Field("Database As Database", QZ_FIELD(DatabaseQuery, database)),
                             Field("SQLQuery As String", QZ_FIELD(DatabaseQuery, query))},
              .methods = {Method<databaseQueryGetCount>("GetCount() As Integer"),
                          Method<databaseQueryGetRow>("GetRow(v As Integer) As tupleInterface"),
                          Method<databaseQueryRunQuery>("RunQuery()"),
                          Method<databaseQueryAddLDNR>(
                              "addListDataNotificationReceiver(receiver As listDataNotificationReceiver)"),
                          Method<databaseQueryRemoveLDNR>(
                              "removeListDataNotificationReceiver(receiver As listDataNotificationReceiver)"),
                          Method<databaseQueryRunQuery>("PerformAction()"),
                          Method<databaseQuerySetParameter>("setString(Str As String)")},
              .events = Events(DatabaseQueryHooks),
              .interfaces = {ListDataProviderClass(), ListDataNotifierClass(), ActionNotificationReceiverClass(),
                             StringInterfaceClass()}});
  return definition;
}

QZ_EXPORT void databaseQueryDestructor(RuntimeObject* object) {
  DatabaseQuery& query = QueryOf(object);
  string::Adopt(std::exchange(query.query, nullptr));
  string::Adopt(std::exchange(query.parameter, nullptr));
  // Rows go before the Database that they were selected from, as the reference to it may be the
  // last.
  Object::Adopt(std::exchange(query.rows, nullptr));
  Object::Adopt(std::exchange(query.database, nullptr));
  query.receivers.Clear();
}

QZ_EXPORT void databaseQueryRunQuery(RuntimeObject* object) { Run(object, true); }
QZ_EXPORT void databaseQuerySetParameter(RuntimeObject* object, stringStorage* parameter) {
  // The new reference is taken before the old one is released, so setting the same text again
  // can't free it.
  string::Adopt(std::exchange(QueryOf(object).parameter, AddReference(parameter)));
  Run(object, true);
}

QZ_EXPORT int32_t databaseQueryGetCount(RuntimeObject* object) {
  // No reload is told here: the one who asks is often a receiver, and would be sent to reload in
  // the middle of its question. QueryComplete still fires.
  if (!QueryOf(object).hasRun) Run(object, false);
  RuntimeObject* rows = QueryOf(object).rows;
  return rows ? scrollableCursorGetCount(rows) : 0;
}
QZ_EXPORT RuntimeObject* databaseQueryGetRow(RuntimeObject* object, int32_t row) {
  // This doesn't run the query, so before the first run it gives Nil.
  RuntimeObject* rows = QueryOf(object).rows;
  return rows ? scrollableCursorGetRow(rows, row) : nullptr;
}

QZ_EXPORT void databaseQueryAddLDNR(RuntimeObject* object, RuntimeObject* receiver) {
  QueryOf(object).receivers.AddHandler(receiver);
}
QZ_EXPORT void databaseQueryRemoveLDNR(RuntimeObject* object, RuntimeObject* receiver) {
  QueryOf(object).receivers.RemoveHandler(receiver);
}
}  // namespace qz::database
