// The Sort and SortWith slots of the tables of arrays with one dimension.
//
// Equal elements keep their order: texts that differ only in case, and what SortWith moves along. NaN comes last. A
// list that sorted texts are added to is sorted as fast as any other. Without memory to work in, both raise
// OutOfMemoryException and change nothing.
#pragma once
#include "qzruntime/abi.h"

namespace qz {
// T is the element type: int8_t to uint64_t, float, double or stringStorage*.
template <class T>
void SortSlot(RuntimeArray* array);

// Brings further arrays into the same order. The first null closes the list. One of another length or shape raises
// OutOfBoundsException before anything has moved.
template <class T>
void SortWithSlot(RuntimeArray* array, ...);
}  // namespace qz
