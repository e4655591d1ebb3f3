// For programs in C.
#include "screenshot.h"

extern "C" bool SaveScreen(const char* file) {
  qz::Display& display = qz::TheDisplay();
  return SaveScreenshot(display, display.Screens()[0].all, file);
}
