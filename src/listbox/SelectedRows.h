// Which rows of a list are selected, kept as runs of neighbours: all of a million rows are one run. Rows that come and
// go in between move the others along.
#pragma once
#include <cstdint>

#include "text/SummedList.h"

namespace qz {
class SelectedRows {
 public:
  bool Has(int32_t row) const;
  int32_t Count() const { return runs_.total().selected; }
  int32_t First() const;  // -1: none, here and below
  int32_t Last() const { return runs_.total().rows - 1; }
  int32_t Next(int32_t after) const;  // -1 begins with the first

  void Add(int32_t row);
  void Remove(int32_t row);
  void Clear() { runs_.Clear(); }
  void SetTo(int32_t first, int32_t count);  // these alone

  void InsertRows(int32_t at, int32_t count);  // which aren't selected
  bool RemoveRows(int32_t at, int32_t count);  // true: one of them was selected

 private:
  struct Rows {
    int32_t rows = 0, selected = 0;
    Rows& operator+=(const Rows& other) { return rows += other.rows, selected += other.selected, *this; }
    Rows& operator-=(const Rows& other) { return rows -= other.rows, selected -= other.selected, *this; }
  };
  struct Run {  // neither is 0, but for the first one's gap
    int32_t gap, count;
    Rows Sums() const { return {gap + count, count}; }
  };
  SummedList<Run>::Place RunBehind(int32_t row) const {  // the first one that ends behind it
    return runs_.Find([row](const Rows& upTo) { return upTo.rows > row; });
  }
  void Change(size_t run, int32_t wider, int32_t longer);  // its gap and its count; what becomes 0 joins its neighbours

  SummedList<Run> runs_;
};
}  // namespace qz
