/*
 * Puts a std::vector with checked access behind the CheckedList interface; NewCheckedList is
 * exported and hands it out, so callers reach the elements through virtual calls.
 */
#include "checkedlist.h"

#include <vector>

namespace {
class VectorList : public CheckedList {
  int32_t At(int32_t index) const override { return numbers_.at(index); }
  void Set(int32_t index, int32_t value) override { numbers_.at(index) = value; }
  void Append(int32_t value) override { numbers_.push_back(value); }

  std::vector<int32_t> numbers_;
};
}  // namespace

__attribute__((visibility("default"))) std::unique_ptr<CheckedList> NewCheckedList() {
  return std::make_unique<VectorList>();
}
