/* Printing: the PrinterSetup class, OpenPrinter and OpenPrinterDialog.
 *
 * A Graphics stands for the job. Its places count from the printable area's corner, in dots of the page's resolution;
 * NextPage begins another page, and with the last reference to it the job is printed. One job can be open at a time. */
#pragma once
#include "qzruntime/abi.h"

/* Nil: a job is open already, or there is no printer. Without a PrinterSetup the paper is the usual one, at 72 dots. */
QZ_EXPORT RuntimeObject* RuntimeOpenPrinter(RuntimeObject* setup);
/* Lets the user choose a printer or a PDF file, copies and pages. Nil: cancelled. The window has the dialog as its
 * sheet; it may be Nil. Pages are the application's: FirstPage and LastPage of the Graphics tell which are wanted. */
QZ_EXPORT RuntimeObject* RuntimeOpenPrinterDialog(RuntimeObject* setup, RuntimeObject* window);

QZ_EXPORT void PrinterSetupConstructor(RuntimeObject* setup);
QZ_EXPORT void PrinterSetupDestructor(RuntimeObject* setup);

/* 0 and 1: the resolution down and across; 2 to 5: left, top, width and height of what can be printed on; 6 to 9: the
 * same of the paper; 10 and 11: the most dots an inch may have, down and across, of which the smaller number counts
 * when a job starts or a page setup ends. 0: as many as there are. */
QZ_EXPORT int32_t printerSetupInfoGetter(RuntimeObject* setup, intptr_t index);
QZ_EXPORT void printerSetupMaxResSetter(RuntimeObject* setup, intptr_t index, int32_t dots);
QZ_EXPORT void printerSetupResSetter(RuntimeObject* setup, intptr_t parameter, int32_t dots); /* does nothing */

/* Paper, orientation, scaling and resolution, to be kept. A text that is none changes nothing. */
QZ_EXPORT stringStorage* printerSetupStringGetter(RuntimeObject* setup, intptr_t parameter);
QZ_EXPORT void printerSetupStringSetter(RuntimeObject* setup, intptr_t parameter, stringStorage* flat);

QZ_EXPORT uint8_t printerSetupGetLandscape(RuntimeObject* setup, intptr_t parameter);
QZ_EXPORT void printerSetupSetLandscape(RuntimeObject* setup, intptr_t parameter, uint8_t isLandscape);

QZ_EXPORT uint8_t printerSetupPageSetup(RuntimeObject* setup, RuntimeObject* window); /* False: cancelled */
