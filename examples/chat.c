/* People who talk to each other.
 *
 *   chat serve              a room for many; prints its port. Who doesn't listen is shown out
 *   chat join PORT LINE...  says the lines, each once it has heard the one before, and prints all that it hears
 *   chat wait PATH          answers a program of the same machine
 *   chat call PATH LINE...  is that program */
#include <stdio.h>
#include <stdlib.h>

#include "compiled.h"
#include "qzruntime/network/RunIPCSocket.h"
#include "qzruntime/network/RuntimeSocketAccessors.h"
#include "qzruntime/runtime/accessors.h"
#include "qzruntime/ui/application.h"
#include "qzruntime/values/RuntimeArrayFoundation.h"

/* Lets programs talk in lines over TCP or IPC sockets, driven by events. main makes a socket from
   a class built by Talking, starts it and enters RuntimeRun; from then on the Connected,
   DataAvailable and Error handlers do the work. In the room, a guest's line goes from TakeLine to
   TellAll and out to the guests. A talker or caller sends its next line whenever it hears one, and
   SayNext quits when none is left. lines also tells the two IPC roles apart: it stays null for
   wait. */
static const int32_t kPatience = 1 << 20; /* bytes that wait for a guest */

static char** lines; /* still to be said; the last one is null */
static RuntimeClass* guestClass;
static RuntimeObject* server;

static void Quit(int32_t status) {
  RuntimeHandler h;
  RuntimeOpenHandler(&h);
  MT_ApplicationQuit(status);
  Leave(&h);
}

/* ---- The room ---- */

static RuntimeObject* RoomAddSocket(RuntimeObject* self) { return (void)self, RuntimeNewObject(guestClass); }

static void TellAll(stringStorage* line) {
  RuntimeArray* guests = ServerSocketGetActiveSockets(server);
  /* upperBounds[0] is the last index, not the count, hence the <=. */
  for (int32_t i = 0; i <= guests->upperBounds[0]; ++i) {
    RuntimeObject* guest = ((RuntimeObject**)guests->data)[i];
    /* The sender is among the guests and gets its own line back. A talker alone in the room
       depends on that, since hearing a line is what makes it say the next. */
    SocketWrite(guest, line);
    /* What a guest hasn't taken yet piles up here. Beyond kPatience, 1048576 bytes, the guest is
       dropped, so one that never reads can't make the room hold ever more. */
    if (TCPSocketBytesLeftToSend(guest, 0) <= kPatience) continue;
    puts("Somebody doesn't listen.");
    SocketDisconnect(guest);
  }
  RuntimeUnlockArray(guests);
}

/* The next whole line that a socket has received, with its end; null: there is none yet. */
static stringStorage* TakeLine(RuntimeObject* socket, stringStorage* (*look)(RuntimeObject*, RuntimeObject*),
                               stringStorage* (*read)(RuntimeObject*, int32_t, RuntimeObject*)) {
  stringStorage* received = look(socket, NULL);
  /* Only looks, so an unfinished line stays in the socket until the rest has come. */
  const char* end = received ? memchr(CString(received), '\n', received->length) : NULL;
  /* Reads up to and including the line's end: of "hi\nyo" it takes 3 bytes and leaves "yo". */
  stringStorage* line = end ? read(socket, (int32_t)(end + 1 - CString(received)), NULL) : NULL;
  RuntimeUnlockString(received);
  return line;
}

static void Print(const char* what, stringStorage* line) {
  printf("%s%s", what, CString(line));
  /* Without this, output to a pipe or a file would wait in the buffer, and a program that reads it
     would see the lines late. */
  fflush(stdout);
}

static void GuestConnected(RuntimeObject* self) { (void)self, puts("Somebody came."), fflush(stdout); }
static void GuestDataAvailable(RuntimeObject* self) {
  /* One event can bring several lines, or only part of one, so it goes on until TakeLine has no
     whole line left. */
  for (stringStorage* line; (line = TakeLine(self, socketLookahead, socketRead)); RuntimeUnlockString(line)) {
    Print("said: ", line);
    TellAll(line);
  }
}
static void GuestError(RuntimeObject* self) {
  int32_t code = socketLastErrorCode(self, 0);
  puts(code == kLostConnection ? "Somebody left." : "Something went wrong.");
  fflush(stdout);
}

/* ---- Who talks ---- */

static void SayNext(RuntimeObject* socket, void (*write)(RuntimeObject*, stringStorage*)) {
  /* The null at the end of the list means that everything is said and the last line was answered. */
  if (!*lines) return Quit(0);
  char text[1000];
  snprintf(text, sizeof text, "%s\n", *lines++);
  stringStorage* line = Literal(text);
  write(socket, line);
  RuntimeUnlockString(line);
}

static void TalkerConnected(RuntimeObject* self) { SayNext(self, SocketWrite); }
static void TalkerDataAvailable(RuntimeObject* self) {
  for (stringStorage* line; (line = TakeLine(self, socketLookahead, socketRead)); RuntimeUnlockString(line)) {
    Print("heard: ", line);
    SayNext(self, SocketWrite);
  }
}
static void TalkerError(RuntimeObject* self) {
  printf("The room is closed: %d\n", socketLastErrorCode(self, 0));
  Quit(1);
}

static void CallerConnected(RuntimeObject* self) {
  /* Only call speaks first; wait keeps silent until it hears something. */
  if (lines) SayNext(self, IPCSocketWrite);
}
static void CallerDataAvailable(RuntimeObject* self) {
  for (stringStorage* line; (line = TakeLine(self, IPCSocketLookahead, IPCSocketRead)); RuntimeUnlockString(line)) {
    Print("heard: ", line);
    /* call goes on to its next line, while wait sends back the line it got, end included. */
    lines ? SayNext(self, IPCSocketWrite) : IPCSocketWrite(self, line);
  }
}
static void CallerError(RuntimeObject* self) {
  printf("The line is dead: %d\n", IPCSocketLastErrorGetter(self, 0));
  /* Status 0, where TalkerError gives 1: wait has no lines to run out of, so it ends here. */
  Quit(0);
}

/* ---- The program ---- */

static RuntimeClass* Talking(const char* name, const char* super, RuntimeEventHandler connected,
                             RuntimeEventHandler dataAvailable, RuntimeEventHandler error) {
  RuntimeClass* made = Subclass(name, super, 0);
  Answer(made, "Connected", (RuntimeFunction)connected);
  Answer(made, "DataAvailable", (RuntimeFunction)dataAvailable);
  Answer(made, "Error", (RuntimeFunction)error);
  return made;
}

/* Looks the property up by name in the socket's class. The key goes on after "Path%", so only the
   first five characters are compared. If none matches, nothing is set. */
static void SetPath(RuntimeObject* socket, const char* path) {
  RuntimeClass* itsClass = socket->runtimeClass;
  stringStorage* text = Literal(path);
  for (int32_t i = 0; i < itsClass->propertyCount; ++i)
    if (strncmp(CString(itsClass->properties[i].key), "Path%", 5) == 0)
      stringSetter(socket, itsClass->properties[i].parameter, text);
  RuntimeUnlockString(text);
}

int main(int count, char** words) {
  RuntimeInit();
  RuntimeInitExternalClasses();
  RegisterApplication(Subclass("App", "Application", 0));

  const char* what = count > 1 ? words[1] : "";
  RuntimeObject* socket = NULL;
  if (strcmp(what, "serve") == 0) {
    /* Must be set before the server listens, because RoomAddSocket makes the guests from it. */
    guestClass = Talking("Guest", "TCPSocket", GuestConnected, GuestDataAvailable, GuestError);
    RuntimeClass* roomClass = Subclass("Room", "ServerSocket", 0);
    Answer(roomClass, "AddSocket", (RuntimeFunction)RoomAddSocket);
    socket = server = RuntimeNewObject(roomClass);
    ServerSocketSetMinSockets(server, 0, 10);
    ServerSocketSetMaxSockets(server, 0, 500);
    ServerSocketListen(server);
    /* The program doesn't choose a port, so it can be told only after listening has begun. */
    printf("The room has port %d\n", ServerSocketPortGetter(server, 0));
    fflush(stdout);
  } else if (count > 2 && strcmp(what, "join") == 0) {
    /* The argument list ends with a null, so with no LINE this points straight at it, and the
       talker quits as soon as it is connected. */
    lines = words + 3;
    socket = RuntimeNewObject(Talking("Talker", "TCPSocket", TalkerConnected, TalkerDataAvailable, TalkerError));
    stringStorage* here = Literal("localhost");
    socketDirectConnect(socket, here, atoi(words[2]));
    RuntimeUnlockString(here);
  } else if (count > 2 && (strcmp(what, "wait") == 0 || strcmp(what, "call") == 0)) {
    socket = RuntimeNewObject(Talking("Caller", "IPCSocket", CallerConnected, CallerDataAvailable, CallerError));
    SetPath(socket, words[2]);
    if (strcmp(what, "call") == 0) lines = words + 3;
    /* The path has to be in place before either call. */
    lines ? IPCSocketConnect(socket) : IPCSocketListen(socket);
  } else {
    puts("chat serve | join PORT LINE... | wait PATH | call PATH LINE...");
    return 2;
  }
  RuntimeRun();
  RuntimeUnlockObject(socket);
  return RuntimeExit();
}
