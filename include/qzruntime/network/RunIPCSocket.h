/* IPCSocket: a connection between two processes of this machine, who meet at a path. One listens there and becomes the
 * connection to its first client. Path is the system's, or a FolderItem's AbsolutePath. LastErrorCode has the numbers
 * of the other sockets. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT void IPCSocketConnect(RuntimeObject* socket);
QZ_EXPORT void IPCSocketListen(RuntimeObject* socket);
QZ_EXPORT stringStorage* IPCSocketRead(RuntimeObject* socket, int32_t count,
                                       RuntimeObject* encoding); /* below 0: all */
QZ_EXPORT stringStorage* IPCSocketReadAll(RuntimeObject* socket, RuntimeObject* encoding);
QZ_EXPORT stringStorage* IPCSocketLookahead(RuntimeObject* socket, RuntimeObject* encoding); /* all, which stays */
QZ_EXPORT void IPCSocketWrite(RuntimeObject* socket, stringStorage* text);
QZ_EXPORT void IPCSocketPoll(RuntimeObject* socket);
QZ_EXPORT void IPCSocketFlush(RuntimeObject* socket); /* sends what the other side takes at once */
QZ_EXPORT uint8_t IPCSocketEOF(RuntimeObject* socket);
QZ_EXPORT uint8_t IPCSocketHadError(RuntimeObject* socket); /* ReadError, WriteError */
QZ_EXPORT void IPCSocketClose(RuntimeObject* socket);

QZ_EXPORT int32_t IPCSocketLastErrorGetter(RuntimeObject* socket, intptr_t parameter);
QZ_EXPORT uint8_t IPCSocketIsConnected(RuntimeObject* socket, intptr_t parameter);
QZ_EXPORT int32_t IPCSocketGetHandle(RuntimeObject* socket, intptr_t parameter);
QZ_EXPORT int32_t IPCSocketBytesAvailable(RuntimeObject* socket, intptr_t parameter);
QZ_EXPORT int32_t IPCSocketBytesLeftToSend(RuntimeObject* socket, intptr_t parameter);

QZ_EXPORT void IPCSocketInitializer(RuntimeObject* socket);
QZ_EXPORT void IPCSocketFinalizer(RuntimeObject* socket);
