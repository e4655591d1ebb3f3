/*
 * Describes console and service programs and the standard streams to the language, and keeps the
 * registered console application. Each description is built at the first call of its function and
 * kept, so later callers get the same pointer and can test an object's class against it. The
 * application object arrives through the initializer or through RuntimeRegisterConsoleAppObject;
 * both end in SetConsoleApplicationObject, and the last one set counts. The functions for the
 * console and the streams take no notice of their arguments and answer with constants.
 */
#include "application/ConsoleApplication.h"

#include "qzruntime/application/ConsoleApplication.h"
#include "qzruntime/application/yielding.h"
#include "qzruntime/ui/application.h"
#include "runtime/ObjectModel/Event.h"
#include "runtime/ObjectModel/Interfaces.h"
#include "runtime/alert.h"
#include "ui/application.h"

namespace qz {
namespace {
constexpr char kFile[] = "ConsoleApplication";

// Each event is declared twice, as a C++ type for whoever fires it and as a text for the language.
// The two must agree: in Run the RuntimeArray* stands for args As String() and the int32_t for the
// Integer it returns.
struct ConsoleEvents {
  Event<int32_t(RuntimeArray*)> Run{"Run(args As String()) As Integer"};
  Event<void(RuntimeObject*)> UnhandledException{"UnhandledException(error As RuntimeException)"};
};
ConsoleEvents ConsoleHooks;

// Only what a service has beyond a console program. Run and UnhandledException stay in
// ConsoleHooks, with the base class. A Boolean is a uint8_t on the C++ side.
struct ServiceEvents {
  Event<void(uint8_t)> Stop{"Stop(shuttingDown As Boolean)"};
  Event<void()> Pause{"Pause()"};
  Event<void()> Resume{"Resume()"};
  Event<uint8_t()> DontDaemonize{"DontDaemonize() As Boolean"};
};
ServiceEvents ServiceHooks;

Object& Registered() {
  // The holder is made at the first use and never deleted, so no destructor drops the application
  // while exit() is running, and handlers that run late can still ask for it.
  static auto& application = *new Object;
  return application;
}
}  // namespace

// The holder needs a reference of its own, because RuntimeRegisterConsoleAppObject lets go of its
// reference on return. Setting another object releases the one before.
void SetConsoleApplicationObject(RuntimeObject* application) { Registered() = Object(application); }
RuntimeObject* GetConsoleApplicationObject() { return Registered().get(); }

ObjectDefinition* ConsoleApplicationClass() {
  static ObjectDefinition* const definition =
      Define({.name = "ConsoleApplication",
              .initializer = Code<ConsoleApplicationInitializer>(),
              .properties = {Property<AppFolderItemGetter>("ExecutableFile As FolderItem"),
                             Property<AppCurrentThreadGetter>("CurrentThread As Thread")},
              .methods = {Method<RuntimeDoEvents>("DoEvents(milliseconds As Integer = 10)"),
                          Method<DaemonizeApp>("Daemonize() As Boolean"),
                          Method<ApplicationAddPollableObject>("_AddPollableObject(item As Object)"),
                          Method<ApplicationRemovePollableObject>("_RemovePollableObject(item As Object)"),
                          Method<AppYieldToNextThread>("YieldToNextThread()"),
                          Method<AppSleepCurrentThread>("SleepCurrentThread(milliseconds As Integer)")},
              .events = Events(ConsoleHooks)});
  return definition;
}

// The base is described inside this initialization, so it is complete before the service's
// definition refers to it.
ObjectDefinition* ServiceApplicationClass() {
  static ObjectDefinition* const definition = Define({.name = "ServiceApplication",
                                                      .super = ConsoleApplicationClass(),
                                                      .initializer = Code<ServiceApplicationInitializer>(),
                                                      .events = Events(ServiceHooks)});
  return definition;
}

// The texts give names, types and default values; the C++ functions take the object itself as an
// additional first argument. Read has two parameters in the language and three in
// RuntimeStdInputRead.
ObjectDefinition* StdInputStreamClass() {
  static ObjectDefinition* const definition = Define(
      {.name = "StandardInputStream",
       .methods = {Method<RuntimeStdInputReadLine>("ReadLine() As String"),
                   Method<RuntimeStdInputRead>("Read(Count As Integer, encoding As TextEncoding = Nil) As String"),
                   Method<RuntimeStdInputEof>("EOF() As Boolean"),
                   Method<RuntimeStdInputError>("ReadError() As Boolean"),
                   Method<RuntimeStdInputAsSocket>("Operator_Convert() As TCPSocket")},
       .interfaces = {ReadableInterface()}});
  return definition;
}

ObjectDefinition* StdOutputStreamClass() {
  static ObjectDefinition* const definition = Define(
      {.name = "StandardOutputStream",
       .methods = {Method<RuntimeStdOutputStreamWriteLine>("WriteLine(msg As String)"),
                   Method<RuntimeStdOutputStreamWrite>("Write(msg As String)"), Method<RuntimeStdOutFlush>("Flush()"),
                   Method<RuntimeStdOutputError>("WriteError() As Boolean"),
                   Method<RuntimeStdOutputAsSocket>("Operator_Convert() As TCPSocket")},
       .interfaces = {WriteableInterface()}});
  return definition;
}

QZ_EXPORT void ConsoleApplicationInitializer(RuntimeObject* application) {
  // Leaving here keeps a null from replacing an application that is already registered.
  if (!application) return FailedAssertion(kFile, 679, "obj");
  SetConsoleApplicationObject(application);
}
QZ_EXPORT void ServiceApplicationInitializer(RuntimeObject* application) {
  if (!application) FailedAssertion(kFile, 0, "obj");
}
QZ_EXPORT uint8_t DaemonizeApp(RuntimeObject*) { return 1; }

QZ_EXPORT void RuntimeConsolePrint(stringStorage*) {}
QZ_EXPORT void RuntimeConsolePrintError(stringStorage*) {}
QZ_EXPORT stringStorage* RuntimeConsoleInput() { return nullptr; }
QZ_EXPORT stringStorage* RuntimeConsoleInputAmount(int32_t) { return nullptr; }
QZ_EXPORT RuntimeObject* RuntimeGetStdIn() { return nullptr; }
QZ_EXPORT RuntimeObject* RuntimeGetStdOut() { return nullptr; }
QZ_EXPORT RuntimeObject* RuntimeGetStdErr() { return nullptr; }

QZ_EXPORT stringStorage* RuntimeStdInputReadLine(RuntimeObject*) { return nullptr; }
QZ_EXPORT stringStorage* RuntimeStdInputRead(RuntimeObject*, int32_t, RuntimeObject*) { return nullptr; }
QZ_EXPORT uint8_t RuntimeStdInputEof(RuntimeObject*) { return 0; }
QZ_EXPORT uint8_t RuntimeStdInputError(RuntimeObject*) { return 0; }
QZ_EXPORT RuntimeObject* RuntimeStdInputAsSocket(RuntimeObject*) { return nullptr; }

QZ_EXPORT void RuntimeStdOutputStreamWriteLine(RuntimeObject*, stringStorage*) {}
QZ_EXPORT void RuntimeStdOutputStreamWrite(RuntimeObject*, stringStorage*) {}
QZ_EXPORT void RuntimeStdOutFlush(RuntimeObject*) {}
QZ_EXPORT uint8_t RuntimeStdOutputError(RuntimeObject*) { return 0; }
QZ_EXPORT RuntimeObject* RuntimeStdOutputAsSocket(RuntimeObject*) { return nullptr; }
}  // namespace qz
