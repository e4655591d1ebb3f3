// A serial port beside plain calls of the system: 100 MB that arrive at a pseudo-terminal, and 10 MB that are sent.
#include <fcntl.h>
#include <poll.h>
#include <termios.h>
#include <unistd.h>

#include <cstdlib>
#include <string>
#include <thread>

#include "bench.h"
#include "qzruntime/application/RuntimeMain.h"
#include "qzruntime/network/serial.h"
#include "qzruntime/runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "qzruntime/runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "qzruntime/runtime/accessors.h"

namespace {
// Times a runtime serial object against bare read and write on the same descriptor, with a
// pseudo-terminal in place of hardware. Port holds both ends: the device's descriptor and the
// runtime object opened on the path of the other side. A second thread plays the device, sending
// or taking a fixed number of bytes while the measured code does the opposite. That thread works
// through the Port's descriptor, so it must be joined before the Port goes.
constexpr size_t kBlock = 4096;

struct Port {
  int device = posix_openpt(O_RDWR | O_NOCTTY);
  RuntimeObject* serial;

  Port() {
    if (!gInRuntime) RuntimeInit(), RuntimeInitExternalClasses();
    if (grantpt(device) != 0 || unlockpt(device) != 0) abort();
    stringStorage* className = NewText("Serial");
    RuntimeClass* serialClass = RuntimeLookupClass(className);
    RuntimeUnlockString(className);
    serial = RuntimeNewObject(serialClass);
    stringStorage* path = NewText(ptsname(device));
    RuntimeObject* port = getSerialPortByPath(nullptr, path);
    // The property is found by how its key begins, whatever follows the percent sign; the
    // characters of a text start one byte in.
    for (int32_t i = 0; i < serialClass->propertyCount; ++i)
      if (std::string_view(reinterpret_cast<char*>(serialClass->properties[i].key->text + 1))
              .starts_with("SerialPort%"))
        objSetter(serial, serialClass->properties[i].parameter, port);
    RuntimeUnlockObject(port);
    RuntimeUnlockString(path);
    if (!serialOpen(serial)) abort();
  }
  ~Port() {
    RuntimeUnlockObject(serial);
    close(device);
  }

  std::thread Send(size_t bytes) {  // from the device
    return std::thread([this, bytes] {
      const std::string block(kBlock, 'x');
      // Only what was really written counts, so a short write goes on where it stopped and a
      // failed one is tried again. Of 100,000,000 bytes, 24,414 full blocks leave a last one of
      // 256.
      for (size_t sent = 0; sent < bytes;) {
        ssize_t count = write(device, block.data(), std::min(kBlock, bytes - sent));
        if (count > 0) sent += static_cast<size_t>(count);
      }
    });
  }
  std::thread Take(size_t bytes) {
    return std::thread([this, bytes] {
      char block[kBlock];
      for (size_t taken = 0; taken < bytes;) {
        ssize_t count = read(device, block, kBlock);
        if (count > 0) taken += static_cast<size_t>(count);
      }
    });
  }
};
}  // namespace

void BenchPorts() {
  constexpr size_t kArriving = 100'000'000, kSent = 10'000'000;
  Port port;
  const int plain = GetPosixDescriptor(port.serial, 0);
  char block[kBlock];
  // Sleeps without a time limit until the port is ready. The result is not needed, as the loops
  // that call this simply try again.
  auto waitFor = [&](short event) {
    pollfd asked{plain, event, 0};
    poll(&asked, 1, -1);
  };
  std::thread device;
  auto finish = [&] {  // before the next begins, or both would share the bytes
    if (device.joinable()) device.join();
  };

  // The join must come first for another reason too: assigning to a std::thread that is still
  // joinable ends the program.
  auto send = [&] { finish(), device = port.Send(kArriving); };
  double ours = MeasurePrepared(send, [&] {
    for (size_t taken = 0; taken < kArriving;) {
      stringStorage* text = serialReadAll(port.serial, nullptr);
      if (!text) waitFor(POLLIN);
      if (text) taken += text->length;
      RuntimeUnlockString(text);
    }
  });
  double theirs = MeasurePrepared(send, [&] {
    for (size_t taken = 0; taken < kArriving;) {
      ssize_t count = read(plain, block, kBlock);
      if (count <= 0) waitFor(POLLIN);
      if (count > 0) taken += static_cast<size_t>(count);
    }
  });
  Report("100 MB from a serial port", ours, "read in blocks", theirs);

  auto take = [&] { finish(), device = port.Take(kSent); };
  stringStorage* text = NewText(std::string(kSent, 'x'));
  ours = MeasurePrepared(take, [&] {
    serialWrite(port.serial, text);
    serialXmitWait(port.serial);
  });
  theirs = MeasurePrepared(take, [&] {
    for (size_t sent = 0; sent < kSent;) {
      ssize_t count = write(plain, text->text + 1 + sent, std::min(kBlock, kSent - sent));
      if (count <= 0) waitFor(POLLOUT);
      if (count > 0) sent += static_cast<size_t>(count);
    }
  });
  Report("10 MB to a serial port", ours, "write in blocks", theirs);
  // The last thread still refers to the port, and a joinable std::thread may not be destroyed.
  finish();
  RuntimeUnlockString(text);
}
