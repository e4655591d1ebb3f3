/* A small terminal for the machine's serial ports.
 *
 *   terminal         lists them
 *   terminal PATH    sends what it reads from its standard input, and shows what arrives, until the device is gone
 */
#include <stdio.h>
#include <string.h>

#include "compiled.h"
#include "qzruntime/network/serial.h"
#include "qzruntime/runtime/accessors.h"
#include "qzruntime/ui/application.h"

/* Connects a serial port with the standard streams, or prints the names of the ports when no path
   is given. Property finds an entry of a class by its full key, type included, and the entry's
   parameter tells the library's general getters and setters which field is meant; callers use the
   entry at once, so the key must exist. With a path, main starts an application whose Open handler
   sets up the port and sends the input, while arriving data and errors come as events. */
static const RuntimePropertyEntry* Property(RuntimeObject* object, const char* key) {
  const RuntimeClass* itsClass = RuntimeClassOf(object);
  for (int32_t i = 0; i < itsClass->propertyCount; ++i)
    if (strcmp(CString(itsClass->properties[i].key), key) == 0) return &itsClass->properties[i];
  return NULL;
}

static void ListPorts(void) {
  for (int32_t i = 0; i < getSerialPortCount(NULL, 0); ++i) {
    RuntimeObject* port = getSerialPort(NULL, i);
    stringStorage* name = stringGetter(port, Property(port, "Name%s%")->parameter);
    puts(CString(name));
    RuntimeUnlockString(name);
    RuntimeUnlockObject(port);
  }
}

static void SerialDataAvailable(RuntimeObject* self) {
  stringStorage* text = serialReadAll(self, NULL);
  fputs(CString(text), stdout);
  /* What arrives needn't end with a line feed, so without this it could stay in the buffer unseen. */
  fflush(stdout);
  RuntimeUnlockString(text);
}
static void SerialFailed(RuntimeObject* self) {
  int32_t error = intGetter(self, Property(self, "LastErrorCode%i4%")->parameter);
  puts(error == kSerialPortNotFound ? "The device isn't there." : "The port can't be used.");
  /* Nothing else here asks the program to quit: the end of standard input only ends the loop in
     AppOpen. */
  MT_ApplicationQuit(0);
}

/* A handler gets only its object, so main leaves the path here before it registers the
   application. */
static const char* path;
static RuntimeObject* serial;

static void AppOpen(RuntimeObject* self) {
  (void)self;
  RuntimeClass* serialClass = Subclass("Terminal", "Serial", 0);
  Answer(serialClass, "DataAvailable", (RuntimeFunction)SerialDataAvailable);
  Answer(serialClass, "Error", (RuntimeFunction)SerialFailed);
  serial = RuntimeNewObject(serialClass);

  stringStorage* name = Literal(path);
  RuntimeObject* port = getSerialPortByPath(NULL, name);
  /* The setter only borrows the port, so the reference from getSerialPortByPath is still released
     here. The port has to be set before serialOpen. */
  objSetter(serial, Property(serial, "SerialPort%o<SerialPort>%")->parameter, port);
  RuntimeUnlockObject(port);
  RuntimeUnlockString(name);
  if (!serialOpen(serial)) return;
  /* fgets takes at most 999 bytes at a time and keeps the line feed, so a line of 2500 bytes goes
     out in pieces of 999, 999 and 502. */
  for (char line[1000]; fgets(line, sizeof line, stdin);) {
    stringStorage* text = Literal(line);
    serialWrite(serial, text);
    RuntimeUnlockString(text);
  }
}

int main(int count, char** arguments) {
  RuntimeInit();
  RuntimeInitExternalClasses();
  if (count < 2) {
    ListPorts();
    return RuntimeExit();
  }
  path = arguments[1];
  RuntimeClass* appClass = Subclass("App", "Application", 0);
  Answer(appClass, "Open", (RuntimeFunction)AppOpen);
  RegisterApplication(appClass);
  RuntimeRun();
  RuntimeUnlockObject(serial);
  return RuntimeExit();
}
