#include "runtime/ObjectModel/Interfaces.h"

namespace qz {
ObjectDefinition* ReadableInterface() {
  static ObjectDefinition* const definition =
      Define({.name = "Readable",
              .isAnInterface = true,
              .methods = {Method("Read(Count As Integer, encoding As TextEncoding = Nil) As String"),
                          Method("EOF() As Boolean"), Method("ReadError() As Boolean")}});
  return definition;
}
ObjectDefinition* WriteableInterface() {
  static ObjectDefinition* const definition =
      Define({.name = "Writeable",
              .isAnInterface = true,
              .methods = {Method("Write(text As String)"), Method("Flush()"), Method("WriteError() As Boolean")}});
  return definition;
}
ObjectDefinition* PollableInterface() {
  static ObjectDefinition* const definition =
      Define({.name = "_Pollable", .isAnInterface = true, .methods = {Method("_Poll()")}});
  return definition;
}
}  // namespace qz
