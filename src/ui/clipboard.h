// The clipboard, for the library's own panes and for the Clipboard class. Types are those of toolbox/Scrap.h.
#pragma once
#include "platform/toolbox/Scrap.h"
#include "strings/KOVAstring.h"

namespace qz {
bool IsTextOnClipboard();
// As its new content. convertLineEnds: each of them becomes a carriage return, also in `text`.
void PutStringOnClipboard(string& text, bool convertLineEnds);
string GetStringFromClipboard();  // empty: there is none

void PutText(Scrap& scrap, const string& text);  // as "utxt" and "TEXT"
string TextOf(const Scrap& scrap);  // the better of the two, with its encoding; empty: it has none

// How many bytes there are of that type, and the bytes themselves where data isn't null; 0: none.
int32_t GetScrap(string* data, OSType flavor);
void PutScrap(int32_t length, OSType flavor, const char* data);  // beside what is there
}  // namespace qz
