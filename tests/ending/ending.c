/* ending WAY: an application with a plug-in's database that is still open when it ends, in one of the ways below. */
#include <signal.h>
#include <stdlib.h>

#include "compiled.h"

int main(int count, char** arguments) {
  const char* way = count > 1 ? arguments[1] : "";
  RuntimeInit();
  RuntimeInitExternalClasses();
  if (strcmp(way, "exit") == 0) exit(0);
  if (strcmp(way, "exception") == 0) RaiseNilObjectException();
  RuntimeRegisterConsoleAppObject(NULL, 0);
  raise(SIGTERM);
  RuntimeRun();
  return RuntimeExit();
}
