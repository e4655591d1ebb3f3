// Blocks of memory, large ones in mappings of their own.
//
// The C library keeps free memory as long as anything behind it is in use, and something always is. So blocks from 64
// KB on lie apart from its heap, and go back to the system by themselves. But long texts and pictures are made and
// dropped again and again, and the system clears each page that it gives: of the blocks that were released last, up to
// 64 MB are kept for the next requests.
#pragma once
#include <cstddef>

namespace qz {
[[nodiscard]] void* AllocateBlock(size_t size);  // null without memory
[[nodiscard]] void* AllocateClearedBlock(size_t size);
[[nodiscard]] void* ResizeBlock(void* block, size_t size);  // it may move; null, and it stays, without memory
void FreeBlock(void* block);
void ReturnBlock(void* block);  // likewise, but nobody gets it next: programs may have locked or protected its pages
size_t RoomOf(void* block);
bool FreeKeptBlocks();  // false: there were none
}  // namespace qz
