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

/* In dots; any other index reads 0. */
enum {
  kSetupVerticalResolution = 0,
  kSetupHorizontalResolution = 1,
  kSetupLeft = 2, /* this and the next three: of what can be printed on */
  kSetupTop = 3,
  kSetupWidth = 4,
  kSetupHeight = 5,
  kSetupPageLeft = 6, /* of the paper */
  kSetupPageTop = 7,
  kSetupPageWidth = 8,
  kSetupPageHeight = 9,
  /* The most dots that an inch may have; 0: as many as there are. The smaller of the two counts, when a job starts or a
   * page setup ends. The setter takes these alone. */
  kSetupMaxVerticalResolution = 10,
  kSetupMaxHorizontalResolution = 11
};
QZ_EXPORT int32_t printerSetupInfoGetter(RuntimeObject* setup, intptr_t index);
QZ_EXPORT void printerSetupMaxResSetter(RuntimeObject* setup, intptr_t index, int32_t dots);
QZ_EXPORT void printerSetupResSetter(RuntimeObject* setup, intptr_t parameter, int32_t dots); /* does nothing */

/* Paper, orientation, scaling and resolution, to be kept. A text that is none changes nothing. */
QZ_EXPORT stringStorage* printerSetupStringGetter(RuntimeObject* setup, intptr_t parameter);
QZ_EXPORT void printerSetupStringSetter(RuntimeObject* setup, intptr_t parameter, stringStorage* flat);

QZ_EXPORT uint8_t printerSetupGetLandscape(RuntimeObject* setup, intptr_t parameter);
QZ_EXPORT void printerSetupSetLandscape(RuntimeObject* setup, intptr_t parameter, uint8_t isLandscape);

QZ_EXPORT uint8_t printerSetupPageSetup(RuntimeObject* setup, RuntimeObject* window); /* False: cancelled */
