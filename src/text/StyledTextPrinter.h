// The language's StyledTextPrinter: draws a copy of an edit field's text into any Graphics, block by block, for pages
// or columns. Each block takes away the lines that it has drawn.
#pragma once
#include "runtime/ObjectModel/ObjectDefinition.h"
#include "text/AtsuEdit.h"

namespace qz {
ObjectDefinition* StyledTextPrinterClass();

// A text of that width in pixels. Null, and a report, where it can't be made.
Object NewStyledTextPrinter(RuntimeObject* graphics, int32_t width, const AtsuEdit::Part& text);
}  // namespace qz
