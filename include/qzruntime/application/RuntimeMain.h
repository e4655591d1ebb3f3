/* How an application starts and ends:
 *
 *   int main(void) {
 *     RuntimeInit();                  in a debug build DebugRuntimeInit
 *     RuntimeInitExternalClasses();
 *     ...                             the application makes its own classes
 *     RuntimeRegisterAppObject(app);  an instance of its subclass of "Application", which gets the Open event
 *     RuntimeRun();                   until it quits
 *     return RuntimeExit();
 *   }
 *
 * The library closes files and databases when main returns, and also when anybody calls exit().
 *
 * Quit raises an EndException, so that the running handler ends. A handler that has opened a record
 * (RuntimeOpenHandler) passes it on, and RuntimeRun returns. Where no record is open, the process ends on the spot with
 * Quit's status: the rest of the handler and of main never runs. So what has to be done at the end belongs into the
 * application's Close event.
 *
 * An application with AutoQuit ends with its last window, once no code runs any more that could open another one. Only
 * a loop of DoEvents that goes on for ten seconds after a click on its close box gets an EndException, too. A thread
 * that has closed the window itself is waited for a minute at most. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT void RuntimeInit(void);
QZ_EXPORT void DebugRuntimeInit(void);
QZ_EXPORT void RuntimeInitExternalClasses(void); /* the built-in classes and functions, and the plug-ins' */

/* Null: a plain one. A console application has no menus, and no event but those of its own class. */
QZ_EXPORT void RuntimeRegisterAppObject(RuntimeObject* application);
QZ_EXPORT void RuntimeRegisterConsoleAppObject(RuntimeObject* application, uint8_t isService);
QZ_EXPORT void RuntimeRun(void);     /* the main loop, then the shutdown; once */
QZ_EXPORT int32_t RuntimeExit(void); /* the status that was given to Quit, otherwise 0 */

/* Takes a path for the application's own, in place of the executable's: "/folder/name", or "Linux:folder:name" as
 * FolderItem.AbsolutePath has it. For before RuntimeInit. */
QZ_EXPORT void RuntimeSetApplicationPath(stringStorage* path);

QZ_EXPORT uint8_t gDebugBuild; /* it started with DebugRuntimeInit */
QZ_EXPORT uint8_t gInRuntime;  /* it has started */
QZ_EXPORT uint8_t gInMainLoop; /* it runs */

QZ_EXPORT RuntimeObject** projectObjects; /* the application's table of its pictures and other project items */
QZ_EXPORT RuntimeObject* RuntimeProjectObject(int32_t index); /* with a reference for the caller. 0 is Nil */
QZ_EXPORT RuntimeObject* RuntimePictureReference(int32_t index);

QZ_EXPORT char*** (*NSGetArgv)(void); /* where the arguments of main are, and their number */
QZ_EXPORT int32_t* (*NSGetArgc)(void);
QZ_EXPORT char** gArgv;
QZ_EXPORT int32_t gArgc;

QZ_EXPORT FSSpec applSpec; /* the application's own file; of a folder that was set, the folder itself */
QZ_EXPORT stringStorage* gFakeApplicationPath; /* the path that was set */
QZ_EXPORT int16_t gApplResFile;                /* the application's resource file among the open ones */

QZ_EXPORT uint8_t gBackgroundApp; /* its resources say that it shows no windows */
QZ_EXPORT uint8_t gTSMInstalled;  /* there are Text Services */
QZ_EXPORT uint8_t gHasTSMTE;      /* and editors may use them */
QZ_EXPORT FontStructure standardButtonFont;
