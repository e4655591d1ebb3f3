// A list as C++ programs put one behind an interface. It lives in a shared library of its own, as the arrays do.
#pragma once
#include <cstdint>
#include <memory>

class CheckedList {
 public:
  virtual ~CheckedList() = default;
  virtual int32_t At(int32_t index) const = 0;  // throws std::out_of_range, and so does Set
  virtual void Set(int32_t index, int32_t value) = 0;
  virtual void Append(int32_t value) = 0;
};
std::unique_ptr<CheckedList> NewCheckedList();
