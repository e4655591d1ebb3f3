// The row that somebody shows, by all that it holds. So it is found again once a program has moved the RecordSet away,
// also when the program has changed the row before, and no other one is taken for it.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "database/RecordSet.h"

namespace qz::database {
class ShownRow {
 public:
  explicit ShownRow(RecordSet& set);  // on which it stands

  bool IsAt(RecordSet& set) const;    // the cursor that it was read from stands on it
  bool IsSame(RecordSet& set) const;  // another cursor of its query stands on a row that is like it now

  void NoteReturn(const RecordSet& set) { moves_ = set.moves; }  // which a program has led back to it
  void NoteUpdate(RecordSet& set);                               // which has just written its changes to the row
  void NoteDeletion() { isDeleted_ = true; }
  bool isDeleted() const { return isDeleted_; }

  string TextIn(int32_t column) const;  // as it is now

 private:
  struct Column {
    Value value() const { return {type, data}; }
    uint8_t type;
    std::string data;  // as the cursor delivers them
    // What an Update has sent, where the cursor goes on with the old value. The inner one is empty for a null.
    std::optional<std::optional<string>> sent;
    bool operator==(const Column& other) const { return type == other.type && data == other.data; }
  };
  static Column Read(RecordSet& set, int32_t column);
  static bool IsStored(const Column& column, const std::optional<string>& sent);

  std::vector<Column> columns_;
  std::vector<uint32_t> ids_;  // as IdsOfRow tells them
  std::string hidden_;         // likewise
  uint32_t moves_;             // of the RecordSet, when it came to the row
  bool isDeleted_ = false;
};
}  // namespace qz::database
