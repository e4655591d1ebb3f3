// A growing list of pointers, or of doubles, for code that moves whole runs of elements, such as the rows of a folder.
//
// Positions count from 0. The list doesn't own what its elements point to. A position outside it is reported as a
// failed assertion; then a read answers null or 0, and a change does nothing. (The language's own arrays are
// RuntimeArray.)
#pragma once
#include <bit>
#include <cstdint>

namespace qz {
class Array {
 public:
  Array() = default;
  ~Array() { Resize(0); }
  Array(const Array&) = delete;
  Array& operator=(const Array&) = delete;

  int32_t GetCount() const { return count_; }
  void SetCount(int32_t count);  // new elements are null

  void* GetElement(int32_t i) const;
  void SetElement(int32_t i, void* value);
  void InsertItem(int32_t i, void* value);  // in front of element i; at the end for the count
  void AppendItem(void* value) { InsertItem(count_, value); }
  void RemoveElement(int32_t i);

  double GetDoubleElement(int32_t i) const { return std::bit_cast<double>(GetElement(i)); }
  void SetDoubleElement(int32_t i, double value) { SetElement(i, std::bit_cast<void*>(value)); }
  void InsertDoubleElement(int32_t i, double value) { InsertItem(i, std::bit_cast<void*>(value)); }
  void AppendDoubleElement(double value) { AppendItem(std::bit_cast<void*>(value)); }

  // Exchanges two runs that don't overlap. Where their lengths differ, the elements between them move.
  void SwapElements(int32_t start1, int32_t count1, int32_t start2, int32_t count2);

  int32_t capacity() const { return capacity_; }

 private:
  bool Resize(int32_t capacity);  // false, and nothing changed, without memory

  static constexpr int32_t kFirstGrowthStep = 16, kLargestGrowthStep = 4096;

  void** elements_ = nullptr;
  int32_t count_ = 0;
  int32_t capacity_ = 0;
  int32_t growthStep_ = kFirstGrowthStep;
};
}  // namespace qz
