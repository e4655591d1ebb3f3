// What no exported function offers yet, measured from inside the library.
#include "bench.h"

void BenchAppleEvents();
void BenchControls();
void BenchDrawing();
void BenchEditing();
void BenchEncodings();
void BenchEvents();
void BenchFigures();
void BenchFiles();
void BenchLettering();
void BenchMasks();
void BenchNetwork();
void BenchPhotographs();
void BenchPictures();
void BenchPrinting();
void BenchShapes();
void BenchTexts();
void BenchVectors();

int main() {
  // Has to stay first: it forks, and a child gets only the thread that called fork(). Locks held
  // by other threads at that moment would stay locked in it, so no benchmark that starts threads
  // may precede it.
  BenchAppleEvents();
  BenchControls();
  BenchDrawing();
  BenchEditing();
  BenchEncodings();
  BenchEvents();
  BenchFigures();
  BenchFiles();
  BenchLettering();
  BenchMasks();
  BenchNetwork();
  BenchPhotographs();
  BenchPictures();
  BenchPrinting();
  BenchShapes();
  BenchTexts();
  BenchVectors();
}
