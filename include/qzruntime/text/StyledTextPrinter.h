/* The functions behind StyledTextPrinter, which an edit field makes to draw its text in blocks: pages, or columns.
 *
 *   while (!styledPrinterEOF(printer, 0)) { styledPrinterDrawBlock(printer, 20, 20, 700); ... the next page ... }
 *
 * Later changes of the field don't reach it. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT uint8_t styledPrinterEOF(RuntimeObject* printer, intptr_t parameter); /* nothing is left to draw */
QZ_EXPORT void styledPrinterWidthSetter(RuntimeObject* printer, intptr_t offset, int32_t width); /* of what is left */

/* Draws as many whole lines as fit. A block that is too low for the next one draws nothing. */
QZ_EXPORT void styledPrinterDrawBlock(RuntimeObject* printer, int32_t x, int32_t y, int32_t height);

QZ_EXPORT void StyledTextDestructor(RuntimeObject* printer);
