// The rows of another object, a listDataProvider, which a list shows without a copy. The list knows how many there are
// and asks for those in sight. Rows and columns count from 0 here; the provider numbers both from 1.
//
// Asking runs the provider's code, which may do anything, also close the list or bind it anew.
#pragma once
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "strings/KOVAstring.h"
#include "text/SummedList.h"

namespace qz {
class BoundRows {
 public:
  explicit BoundRows(RuntimeObject* provider) : provider_(provider) {}

  RuntimeObject* Provider() const { return provider_.get(); }
  int32_t AskCount() const;  // never below 0
  // The list that it tells of changes.
  void AddReceiver(RuntimeObject* list) const;
  void RemoveReceiver(RuntimeObject* list) const;

  // The numbers by which rows are found again. Neighbours have neighbouring ones, so a million rows take no more room
  // than one.
  uint64_t IdOf(int32_t row) const;               // of one that is there
  int32_t Find(uint64_t id, int32_t near) const;  // -1: it has gone
  void Insert(int32_t at, int32_t count);         // above 0
  void Remove(int32_t first, int32_t count);      // that are there
  int32_t Count() const { return runs_.total(); }

 private:
  struct Run {
    uint64_t first;
    int32_t count;
    int32_t Sums() const { return count; }
  };
  SummedList<Run>::Place RunOf(int32_t row) const {
    return runs_.Find([row](int32_t upTo) { return upTo > row; });
  }
  size_t Divide(int32_t at);  // answers the run that begins there

  const Object provider_;
  SummedList<Run> runs_;
};

// One of them, as the provider has it now.
class BoundRow {
 public:
  BoundRow(const BoundRows& rows, int32_t row);

  explicit operator bool() const { return static_cast<bool>(tuple_); }  // false: it has no such row
  int32_t FieldCount() const { return fieldCount_; }                    // as many as a row of a list can have
  string Field(int32_t column) const;                                   // empty where it has none

 private:
  Object tuple_;
  int32_t fieldCount_ = 0;
};
}  // namespace qz
