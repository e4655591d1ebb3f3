/* The classes of programs without windows. Their life cycle works; the console itself is not connected: it takes every
 * text, prints none and has no input.
 *
 * None of their events is ever fired, neither Run and UnhandledException nor Stop, Pause and Resume. The program's body
 * stands in its main function, between RuntimeRegisterConsoleAppObject and RuntimeRun, and in the handlers of sockets,
 * timers and threads. Each catches its own exceptions: one that nobody catches ends the program.
 *
 * SIGTERM and SIGINT end the main loop, and databases and files are closed. A program with more to do then takes the
 * signal itself, before it registers, and calls Quit when it is ready. SIGHUP does the same as SIGTERM where there is a
 * terminal, and nothing to a service. Code that is running, also the program's body, goes on until it calls DoEvents or
 * comes to its end. A second signal ends the process where it is, and what waits to be written is lost. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT void RuntimeConsolePrint(stringStorage* text);
QZ_EXPORT void RuntimeConsolePrintError(stringStorage* text);
QZ_EXPORT stringStorage* RuntimeConsoleInput(void);
QZ_EXPORT stringStorage* RuntimeConsoleInputAmount(int32_t count);
QZ_EXPORT RuntimeObject* RuntimeGetStdIn(void);
QZ_EXPORT RuntimeObject* RuntimeGetStdOut(void);
QZ_EXPORT RuntimeObject* RuntimeGetStdErr(void);

/* The functions behind the classes. */
QZ_EXPORT uint8_t DaemonizeApp(RuntimeObject* application); /* answers 1 and changes nothing */
QZ_EXPORT void ConsoleApplicationInitializer(RuntimeObject* application);
QZ_EXPORT void ServiceApplicationInitializer(RuntimeObject* application);

QZ_EXPORT stringStorage* RuntimeStdInputReadLine(RuntimeObject* stream);
QZ_EXPORT stringStorage* RuntimeStdInputRead(RuntimeObject* stream, int32_t count, RuntimeObject* encoding);
QZ_EXPORT uint8_t RuntimeStdInputEof(RuntimeObject* stream);
QZ_EXPORT uint8_t RuntimeStdInputError(RuntimeObject* stream);
QZ_EXPORT RuntimeObject* RuntimeStdInputAsSocket(RuntimeObject* stream);

QZ_EXPORT void RuntimeStdOutputStreamWriteLine(RuntimeObject* stream, stringStorage* text);
QZ_EXPORT void RuntimeStdOutputStreamWrite(RuntimeObject* stream, stringStorage* text);
QZ_EXPORT void RuntimeStdOutFlush(RuntimeObject* stream);
QZ_EXPORT uint8_t RuntimeStdOutputError(RuntimeObject* stream);
QZ_EXPORT RuntimeObject* RuntimeStdOutputAsSocket(RuntimeObject* stream);
