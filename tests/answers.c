/* answers < NAMES: prints the names to which the library has no function for plug-ins. */
#include <stdio.h>

#include "qzruntime/plugins/resolver.h"

int main(void) {
  char name[200];
  int missing = 0;
  while (scanf("%199s", name) == 1)
    if (!MachOGlueResolver(name)) missing += printf("%s\n", name) > 0;
  return missing != 0;
}
