/* The functions behind StyledText (a text in many styles), StyleRun (a piece of it in one style), Range and Paragraph.
 *
 * Positions, lengths and indexes count from 0; positions and lengths are characters. A StyledText that belongs to an
 * edit field reads and changes the field. A negative start or length is a range of nothing. A range may reach past the
 * end of the text; one that begins behind it changes nothing. */
#pragma once
#include "qzruntime/abi.h"
#include "qzruntime/layout.h"

QZ_EXPORT void StyledTextClassInitializer(RuntimeObject* styledText);
QZ_EXPORT void StyledTextClassFinalizer(RuntimeObject* styledText);

/* Assigning a text ends all styles. */
QZ_EXPORT stringStorage* StyledTextGetter(RuntimeObject* styledText, intptr_t parameter);
QZ_EXPORT void StyledTextSetter(RuntimeObject* styledText, intptr_t parameter, stringStorage* value);

/* Where the runs of a range disagree, the answer is 1, the empty text, -1 or 0xFFFFFFFF. Colours are 0x00RRGGBB. */
QZ_EXPORT uint8_t StyledTextGetBold(RuntimeObject* styledText, int32_t start, int32_t length);
QZ_EXPORT void StyledTextSetBold(RuntimeObject* styledText, int32_t start, int32_t length, uint8_t value);
QZ_EXPORT uint8_t StyledTextGetItalic(RuntimeObject* styledText, int32_t start, int32_t length);
QZ_EXPORT void StyledTextSetItalic(RuntimeObject* styledText, int32_t start, int32_t length, uint8_t value);
QZ_EXPORT uint8_t StyledTextGetUnderline(RuntimeObject* styledText, int32_t start, int32_t length);
QZ_EXPORT void StyledTextSetUnderline(RuntimeObject* styledText, int32_t start, int32_t length, uint8_t value);
QZ_EXPORT stringStorage* StyledTextGetFont(RuntimeObject* styledText, int32_t start, int32_t length);
QZ_EXPORT void StyledTextSetFont(RuntimeObject* styledText, int32_t start, int32_t length, stringStorage* value);
QZ_EXPORT int32_t StyledTextGetSize(RuntimeObject* styledText, int32_t start, int32_t length);
QZ_EXPORT void StyledTextSetSize(RuntimeObject* styledText, int32_t start, int32_t length, int32_t value);
QZ_EXPORT uint32_t StyledTextGetColor(RuntimeObject* styledText, int32_t start, int32_t length);
QZ_EXPORT void StyledTextSetColor(RuntimeObject* styledText, int32_t start, int32_t length, uint32_t value);

/* Runs go in and out as copies. An index without a run raises OutOfBoundsException; inserting takes the count too, and
 * appends. Reading joins neighbours of one style; TextRangeGetter, inserting and removing count runs as they are. */
QZ_EXPORT int32_t StyledTextRunCountGetter(RuntimeObject* styledText, intptr_t parameter);
QZ_EXPORT RuntimeObject* StyledTextRunGetter(RuntimeObject* styledText, int32_t index);
QZ_EXPORT RuntimeObject* TextRangeGetter(RuntimeObject* styledText, int32_t index);
QZ_EXPORT void InsertStyledTextRun(RuntimeObject* styledText, RuntimeObject* run, int32_t index);
QZ_EXPORT void AppendStyledTextRun(RuntimeObject* styledText, RuntimeObject* run);
QZ_EXPORT void RemoveStyledTextRun(RuntimeObject* styledText, int32_t index);

/* Paragraphs are what stands between line endings, several of which count as one. A line ending at the very beginning
 * makes a first paragraph of itself; an index past the last one gives the last; an empty text has none, which reads as
 * null. Alignments are kAlignmentDefault and so on; they belong to the runs, which can reach over several paragraphs.
 */
QZ_EXPORT int32_t StyledTextParagraphCountGetter(RuntimeObject* styledText, intptr_t parameter);
QZ_EXPORT RuntimeObject* StyledTextParagraphGetter(RuntimeObject* styledText, int32_t index);
QZ_EXPORT void StyledTextSetAlignment(RuntimeObject* styledText, int32_t index, int32_t value);

QZ_EXPORT void StyleRunMTConstructor(RuntimeObject* styleRun, stringStorage* text);
QZ_EXPORT int32_t RangeEndPosGetter(RuntimeObject* range, intptr_t parameter);
