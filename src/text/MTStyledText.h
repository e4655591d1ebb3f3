// The language's classes for text in many styles: StyledText, its StyleRuns, and Range and Paragraph, which are places
// in it. include/qzruntime/text/MTStyledText.h has the functions behind their members.
#pragma once
#include "runtime/ObjectModel/ObjectDefinition.h"
#include "text/StyledTextImp.h"

namespace qz {
ObjectDefinition* StyledTextClass();
ObjectDefinition* StyleRunClass();
ObjectDefinition* TextRangeClass();  // the class named Range
ObjectDefinition* ParagraphClass();

// Lets a StyledText show somebody else's runs in place of its own. The other one stays its owner. Before it goes it has
// them kept, or passes null: from then on the object answers with defaults.
void ShowStyledText(RuntimeObject* styledText, StyledTextImp* other);
void KeepShownRuns(RuntimeObject* styledText);  // as they are now: from then on they are its own
bool ShowsRuns(RuntimeObject* styledText);      // false: after that null

// Appends the runs of one to the other, which is empty, with the alignments of its paragraphs.
void CopyStyledText(RuntimeObject* from, RuntimeObject* to);

// New objects, for whoever implements StyledTextImp; null, and a report, where they can't be made.
Object NewStyleRun();  // plain, without a font, a size or a text
Object NewTextRange(int32_t start, int32_t length);
}  // namespace qz
