/* answers < NAMES: prints the names under which plug-ins don't get exactly what the library exports by them. */
#define _GNU_SOURCE
#include <dlfcn.h>
#include <stdio.h>

#include "qzruntime/plugins/resolver.h"

int main(void) {
  char name[200];
  int wrong = 0;
  while (scanf("%199s", name) == 1) {
    const RuntimeFunction found = MachOGlueResolver(name);
    if (!found || found != (RuntimeFunction)dlsym(RTLD_DEFAULT, name)) wrong += printf("%s\n", name) > 0;
  }
  return wrong != 0;
}
