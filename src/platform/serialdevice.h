// The machine's serial ports, and one that is open. Only WaitUntilSent waits for the other side.
#pragma once
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/wait.h"

namespace qz {
// "ttyUSB0" stands for /dev/ttyUSB0. Those that have hardware behind them, by name and number.
std::vector<std::string> ListSerialPorts(const std::string& folder = "/sys/class/tty");

struct SerialFormat {
  enum class Parity : uint8_t { kNone, kOdd, kEven };
  enum class Flow : uint8_t { kNone, kLines, kCharacters };  // RTS and CTS; XON and XOFF
  int dataBits = 8;                                          // from 5
  bool hasLongStop = false;                                  // two stop bits; after 5 data bits one and a half
  Parity parity = Parity::kNone;
  Flow flow = Flow::kNone;
  uint32_t speed = 9600;  // bits per second
  bool keepsDTR = false;  // when the port is closed
};

class SerialDevice {
 public:
  static std::unique_ptr<SerialDevice> Open(const std::string& path, int& error);  // for itself alone; null and errno
  ~SerialDevice();  // with the settings that it had before
  SerialDevice(const SerialDevice&) = delete;
  SerialDevice& operator=(const SerialDevice&) = delete;

  int descriptor() const { return descriptor_; }
  Watched& watched() { return watched_; }

  // These answer -1 and errno when they fail.
  int Set(const SerialFormat& format);
  int SetLines(bool dataTerminalReady, bool requestToSend);
  long Read(char* bytes, size_t room);          // what has arrived; often 0
  bool IsGone() const;                          // it was unplugged
  long Write(const char* bytes, size_t count);  // as many as there is room for now

  // Until all has been sent. `exchange` reads, writes what there is room for, and answers how much it still keeps: many
  // a device takes nothing while nobody reads its answers. False: it was given up, after a time in which nothing left.
  bool WaitUntilSent(Clock::Span patience, const std::function<size_t(bool mayRead)>& exchange);

  uint32_t Speed() const;
  int Lines() const;  // TIOCM_ bits; a port without such lines has none set
  void HoldBreak(bool on);

 private:
  explicit SerialDevice(int descriptor);
  struct Settings;
  const int descriptor_;
  Watched watched_;
  std::unique_ptr<Settings> before_;
};
}  // namespace qz
