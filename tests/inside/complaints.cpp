// An application hears of what nobody caught. It forgives the first exception; the second ends it: with its message,
// and with the work that has to be done at the end.
#include <cstdio>

#include "compiled.h"
#include "qzruntime/ui/application.h"
#include "runtime/shutdown.h"

namespace {
struct Ledger : qz::runShutdownTask {
  ~Ledger() override { puts("the ledger is closed"); }
};

int complaints;
uint8_t AppUnhandledException(RuntimeObject*, RuntimeObject* error) {
  printf("%s: %s\n", CString(RuntimeClassOf(error)->name), complaints ? "enough" : "never mind");
  return complaints++ == 0;
}

void AppNewDocument(RuntimeObject*) {
  RaiseOutOfBoundsException();
  puts("it goes on");
  RuntimeNilObject();
  puts("never reached");
}
}  // namespace

int main() {
  RuntimeInit();
  RuntimeInitExternalClasses();
  new Ledger;
  RuntimeClass* appClass = Subclass("App", "Application", 0);
  Answer(appClass, "UnhandledException", reinterpret_cast<RuntimeFunction>(AppUnhandledException));
  Answer(appClass, "NewDocument", reinterpret_cast<RuntimeFunction>(AppNewDocument));
  RegisterApplication(appClass);
  RuntimeRun();
  return RuntimeExit();
}
