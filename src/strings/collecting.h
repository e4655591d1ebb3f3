// Texts that change step by step: report = report + line, rest = Mid(rest, 80), word = Left(word, Len(word) - 1).
//
// Each step makes a new text, and the old one is released right after. Most of what its block holds the new text holds,
// too; so the block is kept, and the next step finishes its text there: it copies only what is new. Compiled code sees
// ordinary texts, each in a block of its own. One that has lost its beginning begins later there, as in dropping.h.
#pragma once
#include "strings/KOVAstring.h"

namespace qz {
constexpr size_t kShortestCollected = 4096;  // below, copying everything takes no longer

// As any join of two texts in one encoding, and as any part of a text. The first text has at least that length, and so
// has the part. Null, and it has raised, without memory.
[[nodiscard]] stringStorage* JoinCollected(stringStorage* first, stringStorage* second, uint32_t encoding);
[[nodiscard]] stringStorage* CutCollected(stringStorage* text, size_t start, size_t length);

// Whether the block of a text that is going is kept for the next step. A text that changes is kept company by one free
// block of about its size for each step of a statement; they go with the text, and sooner when memory is short or the
// text stays as it is.
bool KeepsBlock(stringStorage* storage);
}  // namespace qz
