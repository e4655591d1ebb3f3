/* A debug build under the debugger.
 *
 *   int main(void) {
 *     RemoteDebuggerStartup(host);     optional; otherwise the debugger is on this machine
 *     DebugRuntimeInit();              in place of RuntimeInit
 *     ...
 *     RuntimeRun();
 *     return RuntimeDebuggerShutdown();
 *   }
 *
 * Each function of the application calls RuntimeDebuggerEntry at the beginning of each of its lines, and keeps the
 * frame pointer (-fno-omit-frame-pointer). The debugger listens on port 13897; the first line connects to it and waits
 * for its commands. So does every line at which the application stops.
 *
 * The debugger can read and change everything in the application. On this machine only a process of the same user or of
 * root is taken for one; anybody else's counts as none. So an application that runs as another user, by sudo or as a
 * service, needs a debugger that does so too. But the way to another machine is open and has no password: use it in a
 * network where you trust everybody, or through a tunnel. A release build never connects. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT void RemoteDebuggerStartup(stringStorage* host);
QZ_EXPORT void RuntimeDebuggerEntry(int32_t line);
QZ_EXPORT void RuntimeDebuggerBreak(void); /* stops here, without a line */
QZ_EXPORT void DebugBreakASAP(void);       /* stops at the next line, or when the application has nothing to do */

/* Takes leave of the debugger; the status for the end of main. */
QZ_EXPORT int32_t RuntimeDebuggerShutdown(void);
