// The language's arrays, for the library's own code.
//
//   ArrayReference words = NewArray(kElementString);
//   AppendString(words.get(), string("one").storage());
//   for (stringStorage* word : Elements<stringStorage*>(words.get())) ...
#pragma once
#include <span>

#include "qzruntime/values/RuntimeArrayFoundation.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"

namespace qz {
using ArrayReference = Reference<RuntimeArray, RuntimeLockArray, RuntimeUnlockArray>;

// With one dimension and `count` zero elements. Raises OutOfMemoryException, and answers null, without memory.
ArrayReference NewArray(int32_t elementType, int64_t count = 0);

// Of an array with one dimension. The array keeps references of its own.
void AppendString(RuntimeArray* array, stringStorage* text);
void AppendObject(RuntimeArray* array, RuntimeObject* object);

// The array behind a view that takes only objects of one class; any other is answered as it is.
RuntimeArray* Underlying(RuntimeArray* array);

// The debugger reads arrays that may be gone, so it can't ask them anything. This tells what lies behind such a table.
enum class ArrayRecord { kNone, kPlain, kOfStructures, kView };
ArrayRecord RecordWithTable(const RuntimeArrayTable* table);

int64_t CountElements(RuntimeArray* array);  // in all dimensions; 0 for null

// In buffer order, first index fastest. Valid until the array changes. T must be the element type: an Object array has
// RuntimeObject*, a String array stringStorage*.
template <class T>
std::span<T> Elements(RuntimeArray* array) {
  return {array ? reinterpret_cast<T*>(Underlying(array)->data) : nullptr, static_cast<size_t>(CountElements(array))};
}
}  // namespace qz
