// Texts that are collected piece by piece: report = report + line.
//
// Each join makes a new text, and the old one is released right after. What the old one's block holds is the beginning
// of the new text; so the block is kept, and the next join is finished there: it copies only what has been added since.
// Compiled code sees ordinary texts, each in a block of its own.
#pragma once
#include "strings/KOVAstring.h"

namespace qz {
constexpr size_t kShortestCollected = 4096;  // below, copying everything takes no longer

// As any join of two texts in one encoding; null, and it has raised, without memory.
[[nodiscard]] stringStorage* JoinCollected(stringStorage* first, stringStorage* second, uint32_t encoding);

// Whether the block of a text that is going is kept for the next join. A text that grows is kept company by one free
// block of about its size for each join of a statement; they go with the text, and sooner when memory is short.
bool KeepsBlock(stringStorage* storage);
}  // namespace qz
