/* The functions behind the Serial and SerialPort classes. A Serial object is set up, opened, and then polled by the
 * main loop: each poll sends what waits, takes what has arrived, and fires the events. The property DTR is only
 * stored. */
#pragma once
#include "qzruntime/abi.h"

/* LastErrorCode. What has no code of its own is the system's error number. */
enum {
  kSerialNoError = 0,
  kSerialAccessDenied = 100,
  kSerialPortNotFound = 101, /* also when it has been unplugged */
  kSerialInvalidOptions = 102,
  kSerialBreak = 103, /* these two are never reported */
  kSerialFraming = 104
};

/* What the properties can be. Baud takes one of these, or bits per second, which it is after the port was opened. */
enum {
  kBaud300,
  kBaud600,
  kBaud1200,
  kBaud1800,
  kBaud2400,
  kBaud3600,
  kBaud4800,
  kBaud7200,
  kBaud9600,
  kBaud14400,
  kBaud19200,
  kBaud28800,
  kBaud38400,
  kBaud57600,
  kBaud115200,
  kBaud230400
};
enum { kBits5, kBits6, kBits7, kBits8 };
enum { kParityNone, kParityOdd, kParityEven };
enum { kStopBits1, kStopBits15, kStopBits2 }; /* one and a half with 5 bits only, two with more only */

/* The lines that LineChangeNotification watches and LineStateChanged names. */
enum { kLineDTR = 1, kLineRTS = 2, kLineCTS = 4, kLineDCD = 8, kLineRI = 16, kLineDSR = 32 };

/* ---- The machine's ports. The first argument isn't used ---- */

QZ_EXPORT int32_t getSerialPortCount(RuntimeObject* system, intptr_t parameter);
QZ_EXPORT RuntimeObject* getSerialPort(RuntimeObject* system, int32_t index);             /* from 0 */
QZ_EXPORT RuntimeObject* getSerialPortByPath(RuntimeObject* system, stringStorage* path); /* whatever is there */

/* ---- Serial ---- */

QZ_EXPORT void RuntimeSerialInitializer(RuntimeObject* serial);
QZ_EXPORT void RuntimeSerialFinalizer(RuntimeObject* serial);

QZ_EXPORT uint8_t serialOpen(RuntimeObject* serial);
QZ_EXPORT void serialClose(RuntimeObject* serial); /* what waits to be sent stays for the next time */
QZ_EXPORT void serialReset(RuntimeObject* serial); /* applies the properties to the open port */
QZ_EXPORT void serialLeaveDTROnClose(RuntimeObject* serial);

QZ_EXPORT void serialWrite(RuntimeObject* serial, stringStorage* text); /* opens the port when it is closed */
QZ_EXPORT stringStorage* serialRead(RuntimeObject* serial, int32_t byteCount, RuntimeObject* encoding);
QZ_EXPORT stringStorage* serialReadAll(RuntimeObject* serial, RuntimeObject* encoding);
QZ_EXPORT stringStorage* serialLookahead(RuntimeObject* serial,
                                         RuntimeObject* encoding); /* it stays, and nothing is polled */
/* Until all is sent. When nothing has left for ten seconds, that is an error, ETIMEDOUT. What arrives meanwhile is
 * kept, and told by the next poll. */
QZ_EXPORT void serialXmitWait(RuntimeObject* serial);
QZ_EXPORT void serialFlush(RuntimeObject* serial); /* the same, but forgets what came before, and what can't be sent */
QZ_EXPORT void serialTick(RuntimeObject* serial);  /* one poll */

QZ_EXPORT void serialSetBreak(RuntimeObject* serial); /* until serialClearBreak */
QZ_EXPORT void serialClearBreak(RuntimeObject* serial);

QZ_EXPORT uint8_t SerialEof(RuntimeObject* serial); /* all has been given to the port */
QZ_EXPORT uint8_t SerialError(RuntimeObject* serial);
QZ_EXPORT int32_t SerialBytesAvailable(RuntimeObject* serial, intptr_t parameter);
QZ_EXPORT int32_t SerialBytesLeftToSend(RuntimeObject* serial, intptr_t parameter);

/* The line is the place of its bit above, from 0. Of a closed port none is set. What is set counts from the next Open
 * or Reset. */
QZ_EXPORT uint8_t LineStateGetter(RuntimeObject* serial, intptr_t line);
QZ_EXPORT void LineStateSetter(RuntimeObject* serial, intptr_t line, uint8_t on);
QZ_EXPORT void SerialWatchLines(RuntimeObject* serial, RuntimeArray* lines); /* -1 among them: none */

QZ_EXPORT int32_t GetPosixDescriptor(RuntimeObject* serial, intptr_t parameter);   /* 0 while it is closed */
QZ_EXPORT int32_t GetWin32DriverHandle(RuntimeObject* serial, intptr_t parameter); /* these don't exist here: 0 */
QZ_EXPORT int32_t GetMacInputDriverRef(RuntimeObject* serial, intptr_t parameter);
QZ_EXPORT int32_t GetMacOutputDriverRef(RuntimeObject* serial, intptr_t parameter);

QZ_EXPORT void SerialPortDestructor(RuntimeObject* port);
