#include "platform/serialdevice.h"

#include <asm/termbits.h>  // its termios2 has speeds as numbers; the C library's record knows only some
#include <fcntl.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <filesystem>
#include <fstream>

#include "platform/locking.h"

namespace qz {
namespace {
using namespace std::chrono_literals;

// A driver lists all the ports that it could have; one without hardware has type 0.
bool HasHardware(const std::filesystem::path& port) {
  std::error_code ignored;
  if (!std::filesystem::exists(port / "device", ignored)) return false;
  std::ifstream file(port / "type");
  int type = 1;
  return !(file >> type) || type != 0;
}

// "ttyS10" as "ttyS" and 10.
std::pair<std::string_view, uint64_t> NameAndNumber(std::string_view name) {
  size_t end = name.find_last_not_of("0123456789") + 1;
  uint64_t number = 0;
  std::from_chars(name.data() + end, name.data() + name.size(), number);
  return {name.substr(0, end), number};
}
}  // namespace

std::vector<std::string> ListSerialPorts(const std::string& folder) {
  std::vector<std::string> ports;
  std::error_code ignored;
  for (auto& port : std::filesystem::directory_iterator(folder, ignored))
    if (HasHardware(port.path())) ports.push_back(port.path().filename());
  std::ranges::sort(ports, {}, NameAndNumber);
  return ports;
}

struct SerialDevice::Settings : termios2 {};

SerialDevice::SerialDevice(int descriptor)
    : descriptor_(descriptor), watched_(descriptor), before_(std::make_unique<Settings>()) {}

// The superuser passes the terminal's own lock, so there is one on the file, too.
std::unique_ptr<SerialDevice> SerialDevice::Open(const std::string& path, int& error) {
  error = 0;
  int descriptor = OpenLocked(path, O_RDWR | O_NONBLOCK | O_NOCTTY, LOCK_EX);
  if (descriptor < 0) {
    error = errno == EWOULDBLOCK ? EBUSY : errno;
    return nullptr;
  }
  std::unique_ptr<SerialDevice> device(new SerialDevice(descriptor));
  if (ioctl(descriptor, TCGETS2, device->before_.get()) == 0) {
    ioctl(descriptor, TIOCEXCL);
    return device;
  }
  error = errno;
  device->before_.reset();
  return nullptr;
}

SerialDevice::~SerialDevice() {
  if (before_) {
    HoldBreak(false);
    // Other settings would spoil what is still to be sent. What the other side holds back would keep `close` waiting.
    auto dropAnswers = [&](bool mayRead) -> size_t {
      char answer[4096];
      if (mayRead) Read(answer, sizeof answer);
      return 0;
    };
    if (!WaitUntilSent(1s, dropAnswers)) ioctl(descriptor_, TCFLSH, TCOFLUSH);
    ioctl(descriptor_, TCSETS2, before_.get());
    ioctl(descriptor_, TIOCNXCL);
  }
  close(descriptor_);
}

int SerialDevice::Set(const SerialFormat& format) {
  using Parity = SerialFormat::Parity;
  using Flow = SerialFormat::Flow;
  auto choose = [](tcflag_t& flags, tcflag_t which, bool on) { flags = on ? flags | which : flags & ~which; };
  constexpr tcflag_t kSizes[] = {CS5, CS6, CS7, CS8};
  choose(before_->c_cflag, HUPCL, !format.keepsDTR);

  termios2 wanted = *before_;
  // Each byte arrives as it was sent.
  wanted.c_iflag &= ~(ISTRIP | INLCR | IGNCR | ICRNL | IUCLC | PARMRK | BRKINT | IXANY | INPCK);
  wanted.c_oflag &= ~OPOST;
  wanted.c_lflag &= ~(ICANON | ISIG | ECHO | ECHOE);
  wanted.c_cflag &= ~(CSIZE | PARODD | CMSPAR | CBAUD | CBAUD << IBSHIFT);  // input has the output's speed
  wanted.c_cflag |= CREAD | CLOCAL | BOTHER | kSizes[std::clamp(format.dataBits, 5, 8) - 5];
  choose(wanted.c_cflag, CSTOPB, format.hasLongStop);
  choose(wanted.c_cflag, PARENB, format.parity != Parity::kNone);
  if (format.parity != Parity::kNone) wanted.c_iflag |= INPCK;
  if (format.parity == Parity::kOdd) wanted.c_cflag |= PARODD;
  choose(wanted.c_iflag, IXON | IXOFF, format.flow == Flow::kCharacters);
  choose(wanted.c_cflag, CRTSCTS, format.flow == Flow::kLines);
  wanted.c_cc[VMIN] = wanted.c_cc[VTIME] = 0;
  wanted.c_cc[VSTART] = 0x11;
  wanted.c_cc[VSTOP] = 0x13;
  wanted.c_ispeed = wanted.c_ospeed = format.speed;
  return ioctl(descriptor_, TCSETS2, &wanted);
}

int SerialDevice::SetLines(bool dataTerminalReady, bool requestToSend) {
  int lines;
  if (ioctl(descriptor_, TIOCMGET, &lines) != 0) return errno == EINVAL || errno == ENOTTY ? 0 : -1;  // it has none
  lines &= ~(TIOCM_DTR | TIOCM_RTS);
  lines |= (dataTerminalReady ? TIOCM_DTR : 0) | (requestToSend ? TIOCM_RTS : 0);
  return ioctl(descriptor_, TIOCMSET, &lines);
}

long SerialDevice::Read(char* bytes, size_t room) {
  long count = read(descriptor_, bytes, room);
  return count < 0 && (errno == EAGAIN || errno == EINTR) ? 0 : count;
}
bool SerialDevice::IsGone() const {
  pollfd asked{descriptor_, 0, 0};
  return poll(&asked, 1, 0) > 0;
}
long SerialDevice::Write(const char* bytes, size_t count) {
  long written = write(descriptor_, bytes, count);
  return written < 0 && (errno == EAGAIN || errno == EINTR) ? 0 : written;
}

bool SerialDevice::WaitUntilSent(Clock::Span patience, const std::function<size_t(bool)>& exchange) {
  bool isSent = SendAll(patience, [&](bool mayRead) -> Unsent {
    size_t kept = exchange(mayRead);
    int queued = 0;
    ioctl(descriptor_, TIOCOUTQ, &queued);
    return {kept + static_cast<size_t>(queued), descriptor_, true, kept > 0};
  });
  return isSent && ioctl(descriptor_, TCSBRK, 1) == 0;  // waits for the last few, which the hardware has
}

uint32_t SerialDevice::Speed() const {
  termios2 settings;
  return ioctl(descriptor_, TCGETS2, &settings) == 0 ? settings.c_ospeed : 0;
}
int SerialDevice::Lines() const {
  int lines = 0;
  return ioctl(descriptor_, TIOCMGET, &lines) == 0 ? lines : 0;
}
void SerialDevice::HoldBreak(bool on) { ioctl(descriptor_, on ? TIOCSBRK : TIOCCBRK); }
}  // namespace qz
