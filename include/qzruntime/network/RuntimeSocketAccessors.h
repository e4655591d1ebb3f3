/* SocketCore, TCPSocket, UDPSocket, Datagram and ServerSocket.
 *
 * Nothing here waits for the network, but for Flush. What happens there is told by events from the main loop; what goes
 * wrong, by an Error event and LastErrorCode. A connection lives on while nobody but the system refers to its object.
 *
 * A peer that has ended its own side may still read: the connection is lost only once all is sent, and SendComplete,
 * which may write more, has been told. One of its handlers that calls DoEvents or shows a message may hear of the loss
 * before it has written its answer. That arrives all the same, unless the Error event closes the socket.
 *
 * Whoever closes a connection, or lets go of it, needs to wait for nothing: what was written still reaches the peer,
 * until that takes nothing for a minute, or for five seconds where such peers hold half of the descriptors. A client
 * that is still sending then may go on for half a minute, unheard. A server has two seconds, so that a cancelled
 * download ends, and longer only while it has commands to answer. The end of the program waits for all that, too: for
 * five seconds at most, and for a second where the peer takes nothing. Its files, databases, ports and Mutexes are free
 * by then. An error drops what was written; so does a new connection for which there is no descriptor left, where the
 * peer has taken nothing for five seconds. */
#pragma once
#include "qzruntime/abi.h"

enum { /* LastErrorCode; others are errors of the system */
       kNoError = 0,
       kOpenDriverError = 100,
       kLostConnection = 102,      /* also where the peer doesn't answer any more, or no way leads there now */
       kNameResolutionError = 103, /* also where nobody listens, or no way leads there */
       kAddressInUseError = 105,
       kInvalidStateError = 106,
       kInvalidPortError = 107, /* also one that this user may not take */
       kOutOfMemoryError = 108
};

/* All but ServerSocket. The port is the one that was set; while the socket listens, is connected or bound, it is the
 * one that it has on this machine. */
QZ_EXPORT int32_t SocketPortGetter(RuntimeObject* socket, intptr_t parameter);
QZ_EXPORT void SocketPortSetter(RuntimeObject* socket, intptr_t parameter, int32_t port);
QZ_EXPORT stringStorage* socketLocalAddressGetter(RuntimeObject* socket, intptr_t parameter); /* also ServerSocket */
QZ_EXPORT int32_t socketLastErrorCode(RuntimeObject* socket, intptr_t parameter);
QZ_EXPORT uint8_t SocketIsConnected(RuntimeObject* socket, intptr_t parameter);
QZ_EXPORT int32_t SocketGetHandle(RuntimeObject* socket, intptr_t parameter);
QZ_EXPORT void SocketConnect(RuntimeObject* socket); /* binds a UDPSocket */
QZ_EXPORT void socketClose(RuntimeObject* socket);
QZ_EXPORT void socketPoll(RuntimeObject* socket);
QZ_EXPORT void SocketPurge(RuntimeObject* socket); /* forgets what was received */

/* TCPSocket */
QZ_EXPORT void SocketListen(RuntimeObject* socket); /* becomes the connection to the first client */
QZ_EXPORT stringStorage* socketRead(RuntimeObject* socket, int32_t count, RuntimeObject* encoding); /* below 0: all */
QZ_EXPORT stringStorage* SocketReadAll(RuntimeObject* socket, RuntimeObject* encoding);
QZ_EXPORT stringStorage* socketLookahead(RuntimeObject* socket, RuntimeObject* encoding); /* all, which stays */
QZ_EXPORT void SocketWrite(RuntimeObject* socket, stringStorage* text);
QZ_EXPORT void TCPSocketFlush(RuntimeObject* socket); /* gives up after ten seconds in which nothing left */
QZ_EXPORT void SocketDisconnect(RuntimeObject* socket);
QZ_EXPORT uint8_t TCPSocketEof(RuntimeObject* socket);
QZ_EXPORT uint8_t SocketHasError(RuntimeObject* socket); /* ReadError, WriteError */
QZ_EXPORT stringStorage* socketRemoteAddressGetter(RuntimeObject* socket, intptr_t parameter);
QZ_EXPORT int32_t SocketBytesAvailable(RuntimeObject* socket, intptr_t parameter);
QZ_EXPORT int32_t TCPSocketBytesLeftToSend(RuntimeObject* socket, intptr_t parameter);
QZ_EXPORT int32_t socketPPPStatus(RuntimeObject* socket, intptr_t parameter); /* 0 */
QZ_EXPORT void socketPPPConnect(RuntimeObject* socket);                       /* these two do nothing */
QZ_EXPORT void socketPPPDisconnect(RuntimeObject* socket);

/* UDPSocket. A datagram that can't be sent is dropped, with an Error event; the socket stays bound. It hears broadcasts
 * and the groups that it has joined; with a NetworkInterface, what comes there. */
QZ_EXPORT void UDPSocketRouterHops(RuntimeObject* socket, intptr_t parameter, int32_t hops);
QZ_EXPORT void UDPSocketSetLoopback(RuntimeObject* socket, intptr_t parameter, uint8_t sendToSelf);
QZ_EXPORT int32_t PacketsAvailableGetter(RuntimeObject* socket, intptr_t parameter);
QZ_EXPORT int32_t UDPSocketPacketsLeftToSend(RuntimeObject* socket, intptr_t parameter);
QZ_EXPORT stringStorage* UDPSocketGetBroadcast(RuntimeObject* socket, intptr_t parameter);
QZ_EXPORT uint8_t SocketJoinMulticastGroup(RuntimeObject* socket, stringStorage* group);
QZ_EXPORT void SocketLeaveMulticastGroup(RuntimeObject* socket, stringStorage* group);
QZ_EXPORT void UDPSocketWrite(RuntimeObject* socket, stringStorage* address, stringStorage* data); /* "host:port" too */
QZ_EXPORT void UDPSocketWriteDatagram(RuntimeObject* socket, RuntimeObject* datagram);
QZ_EXPORT RuntimeObject* UDPReadDatagram(RuntimeObject* socket, RuntimeObject* encoding); /* null: none is there */

/* ServerSocket. An AddSocket that answers Nil raises NilObjectException, and is asked again for the next client and
 * when a connection has closed.
 *
 * MaximumSocketsConnected is 1 until it is set: while one client is connected, all others are turned away. After
 * StopListening the connections go on, but ActiveConnections doesn't have them any more: it is empty. */
QZ_EXPORT int32_t ServerSocketPortGetter(RuntimeObject* server, intptr_t parameter);
QZ_EXPORT void ServerSocketPortSetter(RuntimeObject* server, intptr_t parameter, int32_t port);
QZ_EXPORT void ServerSocketSetMinSockets(RuntimeObject* server, intptr_t parameter, int32_t count); /* next Listen */
QZ_EXPORT void ServerSocketSetMaxSockets(RuntimeObject* server, intptr_t parameter, int32_t count); /* next Listen */
QZ_EXPORT uint8_t serverSocketIsListening(RuntimeObject* server, intptr_t parameter);
QZ_EXPORT int32_t ServerSocketGetHandle(RuntimeObject* server, intptr_t parameter);
QZ_EXPORT void ServerSocketListen(RuntimeObject* server);
QZ_EXPORT void ServerSocketClose(RuntimeObject* server); /* its connections go on */
QZ_EXPORT RuntimeArray* ServerSocketGetActiveSockets(RuntimeObject* server);

/* Constructors and destructors. */
QZ_EXPORT void RuntimeSocketConstructor(RuntimeObject* socket);
QZ_EXPORT void RuntimeSocketDestructor(RuntimeObject* socket);
QZ_EXPORT void RuntimeUDPSocketConstructor(RuntimeObject* socket);
QZ_EXPORT void RuntimeUDPSocketDestructor(RuntimeObject* socket);
QZ_EXPORT void RuntimeDatagramFinalizer(RuntimeObject* datagram);
QZ_EXPORT void RuntimeServerSocketConstructor(RuntimeObject* server);
QZ_EXPORT void RuntimeServerSocketDestructor(RuntimeObject* server);
QZ_EXPORT void SocketCoreCtor(RuntimeObject* socket); /* these three do nothing */
QZ_EXPORT void TCPSocketCtor(RuntimeObject* socket);
QZ_EXPORT void UDPSocketCtor(RuntimeObject* socket);

/* For plug-ins. */
enum {
  kSocketConnected = 1,
  kSocketError = 2,        /* only seen in the event Error: afterwards the socket begins anew */
  kSocketDataReceived = 4, /* the event DataAvailable */
  kSocketSendComplete = 8,
  kSocketAddSocket = 16, /* of a ServerSocket */
  kSocketSendProgress = 32
};
QZ_EXPORT int32_t socketGetEvents(RuntimeObject* socket); /* a sum of those told since the last question */
QZ_EXPORT void socketDirectConnect(RuntimeObject* socket, stringStorage* address, int32_t port);
QZ_EXPORT void pluginSocketListen(RuntimeObject* socket);
QZ_EXPORT stringStorage* pluginSocketRead(RuntimeObject* socket, int32_t count);
QZ_EXPORT stringStorage* pluginSocketReadAll(RuntimeObject* socket);
QZ_EXPORT stringStorage* pluginSocketLookahead(RuntimeObject* socket);
