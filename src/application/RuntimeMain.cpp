/*
 * Takes a program from its start to its end. RuntimeInit sets the globals and registers what must
 * happen at the end, RuntimeInitExternalClasses adds classes, functions and plug-ins, a
 * registering function stores the application object and fires Open, and RuntimeRun runs the main
 * loop and shuts down. The end has two stages: StopServices belongs to the shutdown, EndProcess is
 * an exit handler that comes after it. RuntimeSetApplicationPath may be called before RuntimeInit,
 * which then keeps that path.
 */
#include "application/RuntimeMain.h"

#include <unistd.h>

#include <cstdlib>
#include <utility>

#include "application/ConsoleApplication.h"
#include "application/mainloop.h"
#include "files/FolderItemImp/FolderItemImp.h"
#include "graphics/printing.h"
#include "network/network.h"
#include "platform/ByteOrder.h"
#include "platform/locking.h"
#include "platform/process.h"
#include "platform/toolbox/AEConnections.h"
#include "platform/toolbox/Dialogs.h"
#include "platform/toolbox/Events.h"
#include "platform/toolbox/Gestalt.h"
#include "platform/toolbox/Resources.h"
#include "platform/toolbox/Scrap.h"
#include "platform/toolbox/SessionManager.h"
#include "platform/toolbox/Windows.h"
#include "plugins/plugins.h"
#include "qzruntime/application/RuntimeMain.h"
#include "qzruntime/strings/RuntimeStringFoundation.h"
#include "qzruntime/ui/application.h"
#include "runtime/ClassLib/RuntimeThread.h"
#include "runtime/IntrinsicFunctions.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/ObjectModel/RuntimeExceptionFoundation.h"
#include "runtime/intrinsicClass.h"
#include "runtime/memory.h"
#include "runtime/shutdown.h"
#include "runtime/tempresources.h"
#include "strings/KOVAstring.h"
#include "strings/TextEncodingUtil.h"
#include "system/sound.h"
#include "text/editControl.h"
#include "ui/ClassLib/window.h"
#include "ui/MacOSMenu.h"
#include "ui/application.h"
#include "ui/eventLayer.h"

uint8_t gDebugBuild;
uint8_t gInRuntime;
uint8_t gInMainLoop;
RuntimeObject** projectObjects;
char*** (*NSGetArgv)() = qz::ArgumentValues;
int32_t* (*NSGetArgc)() = qz::ArgumentCount;
char** gArgv;
int32_t gArgc;
FSSpec applSpec;
stringStorage* gFakeApplicationPath;
int16_t gApplResFile;
uint8_t gBackgroundApp;
uint8_t gTSMInstalled;
uint8_t gHasTSMTE;
FontStructure standardButtonFont;

namespace qz {
namespace {
void LocateApplication(std::unique_ptr<FolderItemImp> item) {
  if (!item) return;
  applSpec = item->Specification();
  // An item without a directory ID of its own keeps the parID of its specification.
  applSpec.parID = item->GetItemDirID().value_or(applSpec.parID);
}

bool IsBackgroundApplication() {
  auto size = Get1Resource("SIZE"_type, -1);
  // The & binds tighter than &&, so the mask applies to the first two bytes alone, read as
  // big-endian. Bytes 04 00 give 0x0400 and answer true, 00 04 give 0x0004 and answer false. A
  // missing or shorter resource counts as false.
  return size && size->size() >= 2 && LoadBig<uint16_t>(size->data()) & 0x0400;
}

void SetUpToolbox() {
  gBackgroundApp = IsBackgroundApplication();
  if (!gFakeApplicationPath) LocateApplication(FolderItemImp::NewFromSystemPath(ExecutablePath()));
  gTSMInstalled = !gBackgroundApp && Gestalt("tsmv"_type);
  // Here the answer itself matters: bit 0 must be set, and no answer counts as 0. For "tsmv"
  // above, having an answer is enough, even if it is 0.
  gHasTSMTE = gTSMInstalled && Gestalt("tmTE"_type).value_or(0) & 1;
  InstallEventQueue();
  standardButtonFont = {string("System").Detach(), 0, 0, 0, 0};
}

// Nobody would answer the user any more.
void LeaveScreen() {
  for (WindowRef each : GetWindowList()) HideWindow(each);
  PauseInput(true);  // which lets the display know at once
}

void StopServices() {
  KeepScrap();
  EndReceiving();
  FinishReleases();
  DestroyFloaters();
  SerialShutdown();
  StopAllSounds();
  ShutdownPrinter();
  editControlShellShutdown();
  ShutdownTemporaryResources();
  if (NetTerm()) LeaveScreen();
}

pid_t process;  // a child of fork() shares its locks

// Last of all, since it may take seconds: by now the program can be started again. The session waits for it, and then
// ends the X server.
void EndProcess() {
  FinishSending([] {
    // A forked child that calls exit() comes through here too, with another process ID, and must
    // leave the locks to its parent.
    if (getpid() == process) FreeLocks();
  });
  LeaveSession();
}
}  // namespace

QZ_EXPORT void RuntimeInit() {
  process = getpid();
  // Exit handlers run in reverse order of their registration, so this one must be registered
  // before the others to run after them.
  atexit(EndProcess);
  StopAtShutdown(StopServices);
  ShutDownAtExit();
  gArgv = *NSGetArgv();
  gArgc = *NSGetArgc();
  IgnoreFailedWrites();
  InitGlobals();
  gInRuntime = 1;
  InitExceptions();
  SetUnhandledExceptionHook(UnhandledExceptionFilter);
  SetUpToolbox();
  InitStackChecker();
  NetInit();
  InitPurger();
  InitSounds();
}

QZ_EXPORT void DebugRuntimeInit() {
  gDebugBuild = 1;
  RuntimeInit();
}

QZ_EXPORT void RuntimeInitExternalClasses() {
  AddIntrinsicClasses();
  CreateIntrinsicFunctions();
  LoadPlugins();
  ShutDownAtExit();  // once more: a plug-in saves what its databases hold, and its own data go in exit()
}

namespace {
void FinishRegistration() {
  AEInstallEventHandler("****"_type, "****"_type, HandleAppleEventDefault);
  TakeTerminationSignals();  // before Open, which may open files and show dialogs
  ApplicationHooks.Open.Fire(gApplicationObject);
}
}  // namespace

QZ_EXPORT void RuntimeRegisterAppObject(RuntimeObject* application) {
  if (ObjectIsa(application, ConsoleApplicationClass())) return RuntimeRegisterConsoleAppObject(application, 0);
  // Either way there is one reference for gApplicationObject: an added one for the caller's
  // object, or the one a new instance comes with.
  application = application ? RuntimeLockObject(application) : CreateInstance(ApplicationClass());
  // The global already has the new object when the old one is released, so a finalizer that runs
  // then does not find the old one there.
  RuntimeUnlockObject(std::exchange(gApplicationObject, application));
  RebuildMacMenuBar();
  LaunchID();  // before Open, which may start programs
  JoinSession(IsAppShuttingDown);
  if (!gBackgroundApp) LetAlertsOpenDisplay();
  FinishRegistration();
}

QZ_EXPORT void RuntimeRegisterConsoleAppObject(RuntimeObject* application, uint8_t isService) {
  // isService decides only which class is made for a null; a given object keeps its own class.
  auto made = application
                  ? Object(application)
                  : Object::Adopt(CreateInstance(isService ? ServiceApplicationClass() : ConsoleApplicationClass()));
  SetConsoleApplicationObject(made.get());
  OutliveHangUps();
  OutliveDisplay();
  FinishRegistration();
}

QZ_EXPORT void RuntimeRun() {
  static bool hasRun;
  // Set before the loop starts, so a call from within the main loop returns at once, like one
  // after it.
  if (std::exchange(hasRun, true)) return;
  // The shutdown may have begun before this call, for instance in Open. The loop is then left out,
  // but Shutdown below is still called.
  if (!HasShutdownBegun()) {
    PostLaunchEvent();
    BeginToReceive();
    gInMainLoop = 1;
    mainloop();
    gInMainLoop = 0;
  }
  Shutdown();
}

QZ_EXPORT void RuntimeSetApplicationPath(stringStorage* path) {
  RuntimeLockUnlockStrings(path, std::exchange(gFakeApplicationPath, path));
  const string text = ConvertEncoding(string(path), kUTF8);
  // A leading slash marks a path of the system; any other text is taken as a path of the language.
  LocateApplication(text.Bytes().starts_with('/') ? FolderItemImp::NewFromSystemPath(text.Bytes())
                                                  : FolderItemImp::New(text));
}

QZ_EXPORT RuntimeObject* RuntimeProjectObject(int32_t index) {
  // Index 0 means no object. The table carries no length, so the caller must keep to its entries,
  // and he owns the reference he gets.
  return index && projectObjects ? RuntimeLockObject(projectObjects[index]) : nullptr;
}
QZ_EXPORT RuntimeObject* RuntimePictureReference(int32_t index) { return RuntimeProjectObject(index); }

QZ_EXPORT int32_t RuntimeExit() { return ExitStatus(); }
}  // namespace qz
