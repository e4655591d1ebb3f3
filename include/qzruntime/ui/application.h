/* The application object and the functions behind its class. The application derives its own class from "Application",
 * fills in the events that it answers, and registers one instance (see RuntimeMain.h). */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT RuntimeObject* gApplicationObject; /* null before it is registered, and at the end */
QZ_EXPORT RuntimeObject* getAppObject(void); /* with a reference for the caller */

/* Asks the application whether it may end, and closes its windows. When nothing refuses, the main loop ends after its
 * pass; where `raise` is 1, an EndException leaves the running code. Logging out and signals such as SIGTERM ask the
 * same: who refuses in CancelClose keeps the user logged in. So does an open sheet; but where it refuses two
 * signals within ten seconds, the process ends, without any event. */
QZ_EXPORT void ApplicationQuit(RuntimeObject* application, uint8_t raise);
QZ_EXPORT void MT_ApplicationQuit(int32_t status); /* the language's Quit; RuntimeExit answers the status */

QZ_EXPORT void ApplicationNewDocument(RuntimeObject* application); /* fire the events of the same names */
QZ_EXPORT void ApplicationOpenDocument(RuntimeObject* application, RuntimeObject* item);
QZ_EXPORT void ApplicationAddMenuHandler(RuntimeObject* application, stringStorage* name, void* handler);
QZ_EXPORT void ApplicationAddPollableObject(RuntimeObject* application, RuntimeObject* item);
QZ_EXPORT void ApplicationRemovePollableObject(RuntimeObject* application, RuntimeObject* item);
QZ_EXPORT void ApplicationDoSingleEvent(RuntimeObject* application, uint8_t block); /* does nothing */
QZ_EXPORT void AppSleepCurrentThread(RuntimeObject* application, int32_t milliseconds);
QZ_EXPORT void AppYieldToNextThread(RuntimeObject* application);

QZ_EXPORT void appMouseCursorSetter(RuntimeObject* application, intptr_t parameter, RuntimeObject* cursor);
QZ_EXPORT RuntimeObject* appResourceForkGetter(RuntimeObject* application, intptr_t parameter); /* a new object */
QZ_EXPORT RuntimeObject* AppMenuBarGetter(RuntimeObject* application, intptr_t parameter);
QZ_EXPORT void AppMenuBarSetter(RuntimeObject* application, intptr_t parameter, RuntimeObject* menuBar);
QZ_EXPORT uint8_t AppBalloonHelpVisibleGetter(RuntimeObject* application, intptr_t parameter); /* only stored */
QZ_EXPORT void AppBalloonHelpVisibleSetter(RuntimeObject* application, intptr_t parameter, uint8_t visible);
/* Whether the application ends with its last window, once the code that runs has ended: see RuntimeMain.h. */
QZ_EXPORT uint8_t AppAutoCloseGetter(RuntimeObject* application, intptr_t parameter);
QZ_EXPORT void AppAutoCloseSetter(RuntimeObject* application, intptr_t parameter, uint8_t automatic);
QZ_EXPORT RuntimeObject* AppFolderItemGetter(RuntimeObject* application, intptr_t parameter); /* its own file */
QZ_EXPORT RuntimeObject* AppCurrentThreadGetter(RuntimeObject* application, intptr_t parameter);
QZ_EXPORT int32_t AppGetCurrentEventTime(RuntimeObject* application, intptr_t parameter); /* in ticks */

/* From the application's version resources, by these parameters. Without a resource: -1, and the empty text. */
enum {
  kVersionMajor = 0,
  kVersionMinor = 1,
  kVersionBug = 2,
  kVersionStage = 3, /* one of those below */
  kVersionNonRelease = 4,
  kVersionRegion = 5
};
enum { kStageDevelopment = 0, kStageAlpha = 1, kStageBeta = 2, kStageFinal = 3 };
enum { kVersionTextShort = 0, kVersionTextLong = 1, kVersionTextPackage = 2 };
QZ_EXPORT int32_t AppIntegerVersionStuffGetter(RuntimeObject* application, intptr_t parameter);
QZ_EXPORT stringStorage* AppStringVersionStuffGetter(RuntimeObject* application, intptr_t parameter);

QZ_EXPORT void ApplicationInitializer(RuntimeObject* application);
QZ_EXPORT void ApplicationFinalizer(RuntimeObject* application);
