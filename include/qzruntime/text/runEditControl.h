/* The functions behind the EditField class: a field in which somebody types a text.
 *
 * What the field is like can be set before its window opens. What concerns the text as it is shown (selection, styles
 * of the selection, scrolling) only works while the window is open: otherwise it reads as 0 or the empty text, and
 * setting it does nothing. The text itself stays when the window closes, with its TextStyleData and StyledText; an
 * amount with a point, as Str writes it, and only where CDbl would take "1.234" for a thousand, as it was typed.
 * Positions count characters from 0, as Len and InStr do; where it is from 1, that is said. */
#pragma once
#include "qzruntime/abi.h"
#include "qzruntime/layout.h"

QZ_EXPORT void EditCreatePane(RuntimeObject* field);
QZ_EXPORT void RuntimeEditDestructor(RuntimeObject* field);

/* ---- The text ---- */

/* What is shown, in UTF-8: in a field with a Format the formatted text, "1,234.50" for 1234.5, but "1234.5" while it
 * has the focus. Setting it puts the caret at its start and raises TextChange and SelChange, also when it is the same
 * text. Two texts change nothing when they are set again: one that shows in the field's Format, unless it is empty, and
 * in the field's own TextChange the one that is there, so that a slider can follow the field and the field the slider.
 * Neither a mask nor a limit is asked. Bytes without an encoding are read as UTF-8 where they are that, and otherwise
 * in the old system's encoding; so is an old file that a text stream has read as UTF-8.
 *
 * In a field with a Format, what is set is read with a point where it looks as Str writes numbers, so "1.234" is little
 * more than one everywhere, and as CDbl reads it otherwise. What somebody types is read by CDbl, and so is the Text
 * that the field shows him. What it is bound to gets the number with a point. So a TextChange handler reads Text with
 * CDbl; only a number with exactly three decimals that the program itself has set, as "1.234", would be a thousand
 * there where points separate groups: the program knows it. A Format needs a "-" to show a minus: "-#,##0.00".
 *
 * Of what somebody types, the field understands more than CDbl: spaces between groups of digits, signs of currency
 * around the number, and "12%" as 0.12 where the Format has a "%". In LostFocus CDbl reads the amount all the same:
 * there Text is the number alone where it was "$12.50" or "1 234,56". Only "12%" stays 12 for CDbl. A handler of
 * TextChange, and a button that is pressed while the field still has the keys, read Text as it was typed: "$12.50" is 0
 * there.
 *
 * Once he leaves the field, an empty text shows as 0, and what still is no number stays as he typed it; no event tells
 * it. RuntimeIsNumeric (values/VariantOperators.h) says whether CDbl reads all of a text, which it doesn't of "12x",
 * "$12.50" and "". What a program sets that is no number shows as 0.
 *
 * What a TextChange handler sets raises no other one. When the user has changed the text while the handler waited, for
 * DoEvents or a message, the event comes once more afterwards, unless the handler has raised an exception. The same
 * holds for SelChange. */
QZ_EXPORT stringStorage* editTextGetter(RuntimeObject* field, intptr_t parameter);
QZ_EXPORT void editTextSetter(RuntimeObject* field, intptr_t parameter, stringStorage* text);
/* For what it is bound to: always a new value, whatever shows. */
QZ_EXPORT void editSetString(RuntimeObject* field, stringStorage* text);

/* At the end, which comes into sight if it was before. Beyond LimitText the beginning of the text goes. What a socket
 * or a file brings in pieces can be cut anywhere, within letters and line ends: an LF that comes first, after a CR that
 * came last, is no line of its own. */
QZ_EXPORT void editAppendText(RuntimeObject* field, stringStorage* text);

/* The style of all the text as data of the type "styl", as the clipboard has it. With the field's text it fills another
 * field of that font. Its places count bytes of the text in the font's encoding; what is set with a text in another one
 * that isn't Unicode counts the bytes of that. */
QZ_EXPORT stringStorage* editTextStyleDataGetter(RuntimeObject* field, intptr_t parameter);
QZ_EXPORT void editSetTextAndStyle(RuntimeObject* field, stringStorage* text, stringStorage* style);

/* Of a styled field: an object that reads and changes its text in place. Setting it copies the other one's runs. A
 * program that still holds the object that the field had keeps the text in it, as it does when the window closes. */
QZ_EXPORT RuntimeObject* StyledTextObjectGetter(RuntimeObject* field, intptr_t parameter);
QZ_EXPORT void StyledTextObjectSetter(RuntimeObject* field, intptr_t parameter, RuntimeObject* styledText);

/* Prints the text as it is now, in blocks of that width. */
QZ_EXPORT RuntimeObject* editStyleTextPrinter(RuntimeObject* field, RuntimeObject* graphics, int32_t width);

/* ---- What can be typed, and how it is shown ---- */

QZ_EXPORT uint8_t editReadOnlyGetter(RuntimeObject* field, intptr_t parameter);
QZ_EXPORT void editReadOnlySetter(RuntimeObject* field, intptr_t parameter, uint8_t isReadOnly);
QZ_EXPORT uint8_t editPasswordGetter(RuntimeObject* field, intptr_t parameter);
QZ_EXPORT void editPasswordSetter(RuntimeObject* field, intptr_t parameter, uint8_t isPassword);
QZ_EXPORT int32_t editLimitTextGetter(RuntimeObject* field, intptr_t parameter);
QZ_EXPORT void editLimitTextSetter(RuntimeObject* field, intptr_t parameter, int32_t limit); /* in characters; 0: none */

/* Which characters fit where. The present text is cut to what fits; what somebody types that doesn't fit is left out,
 * and the ValidationError event tells it. Who types or pastes may leave out what the mask has by itself, such as
 * brackets: "(###) ###-####" takes 0301234567. Of a text that is pasted at the end, what stands in front of the first
 * character that doesn't fit is taken; elsewhere, all of it or nothing.
 * Each place of a mask is one of these, or a character that stands for itself:
 *
 *   #    a digit                              9    a digit, or nothing
 *   ?    a letter from A to Z                 A    one of both
 *   & C  any character                        a    one of both, or nothing
 *   >    from here on in upper case           <    in lower case
 *   .    the user's decimal point             ,    the user's separator of groups
 *   :    that of times                        /    that of dates
 *   \    the next character stands for itself
 *
 * The field adds a separator by itself when the place before it is full, and typing it as well does nothing. An early
 * one ends places that can stay empty: "99/99/9999" takes 1/2/2024, "##/##/####" only 01/02/2024. The order of day and
 * month is the user's, which no mask tells: see values/DateImp/DateCommon.h.
 *
 * Behind > and <, A and what stands for itself take any character, and more text fits than the mask has places. "~" is
 * reserved: a text that reaches it raises UnsupportedFormatException. The empty mask takes everything. */
QZ_EXPORT void EditMaskSetter(RuntimeObject* field, intptr_t parameter, stringStorage* mask);

/* Only read when the window opens. */
QZ_EXPORT uint8_t editBorderGetter(RuntimeObject* field, intptr_t parameter);
QZ_EXPORT void editBorderSetter(RuntimeObject* field, intptr_t parameter, uint8_t hasBorder);
QZ_EXPORT uint8_t editMultiLineGetter(RuntimeObject* field, intptr_t parameter);
QZ_EXPORT void editMultiLineSetter(RuntimeObject* field, intptr_t parameter, uint8_t isMultiLine);
QZ_EXPORT uint8_t editScrollBarGetter(RuntimeObject* field, intptr_t parameter); /* the vertical one */
QZ_EXPORT void editScrollBarSetter(RuntimeObject* field, intptr_t parameter, uint8_t hasScrollBar);

/* ---- The look of all the text. Colours are 0x00RRGGBB, alignments kAlignmentLeft and so on ---- */

QZ_EXPORT stringStorage* editTextFontGetter(RuntimeObject* field, intptr_t parameter);
QZ_EXPORT void editTextFontSetter(RuntimeObject* field, intptr_t parameter, stringStorage* name);
QZ_EXPORT int32_t editTextSizeGetter(RuntimeObject* field, intptr_t parameter);
QZ_EXPORT void editTextSizeSetter(RuntimeObject* field, intptr_t parameter, int32_t size);
QZ_EXPORT uint8_t editBoldGetter(RuntimeObject* field, intptr_t parameter);
QZ_EXPORT void editBoldSetter(RuntimeObject* field, intptr_t parameter, uint8_t bold);
QZ_EXPORT uint8_t editItalicGetter(RuntimeObject* field, intptr_t parameter);
QZ_EXPORT void editItalicSetter(RuntimeObject* field, intptr_t parameter, uint8_t italic);
QZ_EXPORT uint8_t editUnderlineGetter(RuntimeObject* field, intptr_t parameter);
QZ_EXPORT void editUnderlineSetter(RuntimeObject* field, intptr_t parameter, uint8_t underline);
QZ_EXPORT void editTextColorSetter(RuntimeObject* field, intptr_t parameter, uint32_t color);
QZ_EXPORT void editBackColorSetter(RuntimeObject* field, intptr_t parameter, uint32_t color); /* at first black */
QZ_EXPORT void EditAlignmentSetter(RuntimeObject* field, intptr_t parameter, int32_t alignment);

/* ---- The selection ---- */

QZ_EXPORT int32_t editSelStartGetter(RuntimeObject* field, intptr_t parameter);
QZ_EXPORT void editSelStartSetter(RuntimeObject* field, intptr_t parameter, int32_t start); /* keeps the length */
QZ_EXPORT int32_t editSelLengthGetter(RuntimeObject* field, intptr_t parameter);
/* Below 0 it selects what stands in front of the start. */
QZ_EXPORT void editSelLengthSetter(RuntimeObject* field, intptr_t parameter, int32_t length);
QZ_EXPORT stringStorage* editSelTextGetter(RuntimeObject* field, intptr_t parameter);
QZ_EXPORT void editSelTextSetter(RuntimeObject* field, intptr_t parameter, stringStorage* text);
QZ_EXPORT void editSelectAll(RuntimeObject* field);
QZ_EXPORT void editCopyToClipboard(RuntimeObject* field);
QZ_EXPORT void editPasteFromClipboard(RuntimeObject* field);

/* Its style; in a field that isn't styled, that of all the text. A style reads as on when all of the selection has it;
 * outline and shadow never are. Where there are several, the font is empty, and size and alignment are -1. Undo passes
 * over styles that are set in TextChange, SelChange or a timer's Action, as by a highlighter. */
QZ_EXPORT uint8_t editSelBoldGetter(RuntimeObject* field, intptr_t parameter);
QZ_EXPORT void editSelBoldSetter(RuntimeObject* field, intptr_t parameter, uint8_t on);
QZ_EXPORT void editToggleSelectionBold(RuntimeObject* field);
QZ_EXPORT uint8_t editSelUnderlineGetter(RuntimeObject* field, intptr_t parameter);
QZ_EXPORT void editSelUnderlineSetter(RuntimeObject* field, intptr_t parameter, uint8_t on);
QZ_EXPORT void editToggleSelectionUnderline(RuntimeObject* field);
QZ_EXPORT uint8_t editSelItalicGetter(RuntimeObject* field, intptr_t parameter);
QZ_EXPORT void editSelItalicSetter(RuntimeObject* field, intptr_t parameter, uint8_t on);
QZ_EXPORT void editToggleSelectionItalic(RuntimeObject* field);
QZ_EXPORT uint8_t editSelOutlineGetter(RuntimeObject* field, intptr_t parameter);
QZ_EXPORT void editSelOutlineSetter(RuntimeObject* field, intptr_t parameter, uint8_t on);
QZ_EXPORT void editToggleSelectionOutline(RuntimeObject* field);
QZ_EXPORT uint8_t editSelShadowGetter(RuntimeObject* field, intptr_t parameter);
QZ_EXPORT void editSelShadowSetter(RuntimeObject* field, intptr_t parameter, uint8_t on);
QZ_EXPORT void editToggleSelectionShadow(RuntimeObject* field);
QZ_EXPORT uint8_t editSelCondenseGetter(RuntimeObject* field, intptr_t parameter);
QZ_EXPORT void editSelCondenseSetter(RuntimeObject* field, intptr_t parameter, uint8_t on);
QZ_EXPORT void editToggleSelectionCondense(RuntimeObject* field);
QZ_EXPORT uint8_t editSelExtendGetter(RuntimeObject* field, intptr_t parameter);
QZ_EXPORT void editSelExtendSetter(RuntimeObject* field, intptr_t parameter, uint8_t on);
QZ_EXPORT void editToggleSelectionExtend(RuntimeObject* field);
QZ_EXPORT uint8_t editSelPlainGetter(RuntimeObject* field, intptr_t parameter);
QZ_EXPORT void editSelPlainSetter(RuntimeObject* field, intptr_t parameter, uint8_t ignored); /* makes it plain */
QZ_EXPORT stringStorage* editSelTextFontGetter(RuntimeObject* field, intptr_t parameter);
QZ_EXPORT void editSelTextFontSetter(RuntimeObject* field, intptr_t parameter, stringStorage* name);
QZ_EXPORT int32_t editSelTextSizeGetter(RuntimeObject* field, intptr_t parameter);
QZ_EXPORT void editSelTextSizeSetter(RuntimeObject* field, intptr_t parameter, int32_t size);
QZ_EXPORT uint32_t editSelTextColorGetter(RuntimeObject* field, intptr_t parameter);
QZ_EXPORT void editSelTextColorSetter(RuntimeObject* field, intptr_t parameter, uint32_t color);
QZ_EXPORT int32_t EditSelAlignmentGetter(RuntimeObject* field, intptr_t parameter);
QZ_EXPORT void EditSelAlignmentSetter(RuntimeObject* field, intptr_t parameter, int32_t alignment);

/* ---- Places. x and y count from the field's corner, lines from 0; characters and their positions from 1 ---- */

QZ_EXPORT int32_t editScrollPositionGetter(RuntimeObject* field); /* the first line in sight */
QZ_EXPORT void editScrollPositionSetter(RuntimeObject* field, int32_t line);
QZ_EXPORT int32_t EditScrollPositionXGetter(RuntimeObject* field); /* in pixels */
QZ_EXPORT void EditScrollPositionXSetter(RuntimeObject* field, int32_t x);
QZ_EXPORT int32_t editLineNumAtCharPos(RuntimeObject* field, int32_t position);
QZ_EXPORT int32_t editCharPosAtLineNum(RuntimeObject* field, int32_t line);
QZ_EXPORT int32_t editCharPosAtXY(RuntimeObject* field, int32_t x, int32_t y);
QZ_EXPORT int32_t editInsertionPosAtXY(RuntimeObject* field, int32_t x, int32_t y); /* counts from 0, as SelStart */

/* ---- The name of a DataControl in the same window, and the column of its records that the field shows ---- */

QZ_EXPORT stringStorage* EditDataSourceGetter(RuntimeObject* field, intptr_t parameter);
QZ_EXPORT void EditDataSourceSetter(RuntimeObject* field, intptr_t parameter, stringStorage* name);
QZ_EXPORT void EditDataFieldSetter(RuntimeObject* field, intptr_t parameter, stringStorage* column);
