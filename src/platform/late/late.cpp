// The drawing libraries, loaded when the first of their functions is called. A console application calls none: it
// starts twice as fast without them, and runs where they aren't installed.
//
// Each function that the library uses has a stub of the same name in late.S, which only this library sees. It jumps to
// the real one with all arguments where they are, so that it fits every prototype; the first stub that is called loads
// them all. Data of those libraries can't be used: the link fails then. Programs that link the objects themselves, as
// the tests do, link the drawing libraries as usual.
#include <dlfcn.h>

#include <cstring>
#include <initializer_list>
#include <string>

#include "platform/process.h"

#define HIDDEN __attribute__((visibility("hidden")))
extern "C" {
extern HIDDEN void* lateFunctions[];   // null until they are loaded
extern HIDDEN const char lateNames[];  // one behind the other, then an empty one
HIDDEN void LoadLateLibraries();
}

static void* OrEnd(void* found) {
  if (found) return found;
  qz::EndProcess("This program draws, and lacks a library for it: " + std::string(dlerror()) + ".");
}

void LoadLateLibraries() {
  // They bring the others along, which dlsym searches too.
  void* const pango = OrEnd(dlopen("libpangocairo-1.0.so.0", RTLD_LAZY));
  void* const render = OrEnd(dlopen("libXrender.so.1", RTLD_LAZY));
  void* const monitors = OrEnd(dlopen("libXrandr.so.2", RTLD_LAZY));
  void* const extensions = OrEnd(dlopen("libXext.so.6", RTLD_LAZY));
  void** function = lateFunctions;
  for (const char* name = lateNames; *name; name += strlen(name) + 1, ++function) {
    void* found = nullptr;
    for (void* library : {pango, render, monitors, extensions})
      if (!found) found = dlsym(library, name);
    *function = OrEnd(found);  // a library may be too old to have it
  }
}
