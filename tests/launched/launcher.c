/* launcher LIBRARY: a program that isn't linked with the library, but loads it for itself alone. The plug-in beside it
 * comes all the same. */
#include <dlfcn.h>
#include <stdio.h>

#include "qzruntime/application/RuntimeMain.h"
#include "qzruntime/plugins/plugin.h"

int main(int count, char** arguments) {
  void* library = count > 1 ? dlopen(arguments[1], RTLD_NOW | RTLD_LOCAL) : NULL;
  if (!library) return fprintf(stderr, "There is no library.\n"), 1;
#define CALL(function) ((__typeof__(&function))dlsym(library, #function))
  CALL(RuntimeInit)();
  CALL(RuntimeInitExternalClasses)();
  const int isThere = CALL(PluginGetClassRef)("Label") != NULL;
  return CALL(RuntimeExit)() || !isThere;
}
