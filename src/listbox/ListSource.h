// A source of rows for tests, which notes what it is asked for: row 2 has the fields "2a", "2b" and "2c". One for each
// process.
#pragma once
#include <algorithm>
#include <functional>
#include <string>
#include <vector>

#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/notifiers.h"

namespace qz::source {
// Tests may change both at any time, also from whenAsked, to play a source that shrinks or answers
// nonsense.
inline int32_t count, fields;                                   // negative ones are answered, too
// Holds calls for the count and for rows, the latter as numbers from 0. Calls for fields reach
// whenAsked only.
inline std::string asked;                                       // "count 3 4 "
inline std::function<void(const std::string& what)> whenAsked;  // "count", "row", "fields", "field", "add", "remove"
inline std::vector<RuntimeObject*> receivers;                   // not held

inline void Hear(const std::string& what) {
  if (const auto act = whenAsked) act(what);  // a copy: it may end itself
}

// Keeps just its row number; the texts are made from it when a field is asked for.
struct Tuple {
  RuntimeObject object;
  int32_t row;
};
// Hear runs before the value is read, so what whenAsked sets is already answered by this call.
inline int32_t FieldCount(RuntimeObject*) { return Hear("fields"), fields; }
// Fields count from 1: row 2 and field 3 give "2" and 'a' + 2, thus "2c".
inline stringStorage* FieldOf(RuntimeObject* tuple, int32_t field) {
  Hear("field");
  const std::string text = std::to_string(Instance<Tuple>(tuple)->row) + static_cast<char>('a' + field - 1);
  return string(text.c_str()).Detach();
}
inline int32_t Count(RuntimeObject*) { return asked += "count ", Hear("count"), count; }
// Rows are asked for from 1 but noted from 0: GetRow(3) notes "2 ". The range is checked after
// Hear, so that an act which lowers count makes this very call answer null.
inline RuntimeObject* RowAt(RuntimeObject*, int32_t number) {
  static ObjectDefinition* const tuples = Define({.name = "SourceRow",
                                                  .objectSize = sizeof(Tuple),
                                                  .methods = {Method<FieldCount>("FieldCount() As Integer"),
                                                              Method<FieldOf>("getIndString(v As Integer) As String")},
                                                  .interfaces = {TupleInterfaceClass()}});
  asked += std::to_string(number - 1) + " ";
  Hear("row");
  if (number < 1 || number > count) return nullptr;
  RuntimeObject* tuple = CreateInstance(tuples);
  Instance<Tuple>(tuple)->row = number - 1;
  return tuple;
}
inline void AddReceiver(RuntimeObject*, RuntimeObject* list) { receivers.push_back(list), Hear("add"); }
// Takes out one entry for the list, and ignores a list that isn't there. "remove" is heard in
// either case.
inline void RemoveReceiver(RuntimeObject*, RuntimeObject* list) {
  if (const auto at = std::ranges::find(receivers, list); at != receivers.end()) receivers.erase(at);
  Hear("remove");
}

// Resets the state that all sources share, so making a second one also clears what the first has
// noted. Set count or whenAsked after this call, not before.
inline Object Make(int32_t rows) {
  static ObjectDefinition* const sources = Define(
      {.name = "RowSource",
       .methods = {Method<Count>("GetCount() As Integer"), Method<RowAt>("GetRow(v As Integer) As tupleInterface"),
                   Method<AddReceiver>("addListDataNotificationReceiver(receiver As listDataNotificationReceiver)"),
                   Method<RemoveReceiver>(
                       "removeListDataNotificationReceiver(receiver As listDataNotificationReceiver)")},
       .interfaces = {ListDataProviderClass(), ListDataNotifierClass()}});
  count = rows, fields = 3;
  asked.clear(), receivers.clear();
  whenAsked = nullptr;
  return Object::Adopt(CreateInstance(sources));
}
}  // namespace qz::source
