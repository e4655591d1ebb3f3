#include "network/serial.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <termios.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <cstdlib>
#include <functional>
#include <string>
#include <thread>

#include "network/network.h"
#include "platform/serialdevice.h"
#include "qzruntime/network/serial.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "support/Caught.h"
#include "support/Subclass.h"
#include "support/TestFolder.h"
#include "values/RuntimeArrayFoundation.h"

namespace qz {
namespace {
using namespace std::chrono_literals;

std::function<void(const char* event, RuntimeObject* serial)> whenFired;

std::string Taken(stringStorage* text) { return std::string(string::Adopt(text).Bytes()); }

// A port whose other end the test holds.
struct Serial : testing::Test {
  int device = posix_openpt(O_RDWR | O_NOCTTY | O_NONBLOCK);
  std::string path, log;
  Object serial;

  void SetUp() override {
    ASSERT_TRUE(device >= 0 && grantpt(device) == 0 && unlockpt(device) == 0);
    path = ptsname(device);
    whenFired = [&](const char* event, RuntimeObject*) { log += std::string(event) + " "; };
    serial = NewSerial();
  }
  void TearDown() override {
    if (device >= 0) close(device);
    serial = {};
    whenFired = nullptr;
  }
  Object NewSerial() {
    static RuntimeClass* const itsClass =
        Subclass("TestSerial", SerialControlClass(),
                 {On(Event<void()>("DataAvailable()"), [](RuntimeObject* serial) { whenFired("data", serial); }),
                  On(Event<void()>("Error()"), [](RuntimeObject* serial) { whenFired("error", serial); })});
    Object made = Object::Adopt(RuntimeNewObject(itsClass));
    Object port = Object::Adopt(getSerialPortByPath(nullptr, string(path, kUTF8).storage()));
    Set(made, "SerialPort", port.get());
    return made;
  }

  template <class Value>
  static void Set(const Object& object, const char* property, Value value) {
    for (RuntimePropertyEntry* each = Find(object, property); each;)
      return reinterpret_cast<void (*)(RuntimeObject*, intptr_t, Value)>(each->setter)(object.get(), each->parameter,
                                                                                       value);
  }
  static int32_t Get(const Object& object, const char* property) {
    RuntimePropertyEntry* each = Find(object, property);
    return each ? reinterpret_cast<int32_t (*)(RuntimeObject*, intptr_t)>(each->getter)(object.get(), each->parameter)
                : -1;
  }
  static RuntimePropertyEntry* Find(const Object& object, const std::string& name) {
    RuntimeClass* itsClass = object->runtimeClass;
    for (int32_t i = 0; i < itsClass->propertyCount; ++i)
      if (Bytes(itsClass->properties[i].key).starts_with(name + "%")) return &itsClass->properties[i];
    ADD_FAILURE() << name;
    return nullptr;
  }

  static std::string MessageOf(const Object& exception) {
    const RuntimePropertyEntry& message = exception->runtimeClass->properties[0];
    return Taken(reinterpret_cast<stringStorage* (*)(RuntimeObject*, intptr_t)>(message.getter)(exception.get(),
                                                                                                message.parameter));
  }

  void Arrive(std::string_view bytes) { ASSERT_EQ(write(device, bytes.data(), bytes.size()), ssize_t(bytes.size())); }
  std::string Sent() {
    std::string all;
    char bytes[4096];
    for (ssize_t count; (count = read(device, bytes, sizeof bytes)) > 0;) all.append(bytes, count);
    return all;
  }
};

TEST_F(Serial, ExchangesBytesAsTheyAre) {
  ASSERT_TRUE(serialOpen(serial.get()));
  EXPECT_EQ(Get(serial, "Baud"), 57600);
  serialWrite(serial.get(), string("a\r\n\3\x11", kUTF8).storage());
  EXPECT_EQ(Sent(), "a\r\n\3\x11");
  EXPECT_TRUE(SerialEof(serial.get()));

  Arrive("abc\r\n\4f");
  EXPECT_TRUE(WaitUntil(Clock::Now() + 5s)) << "it wakes the application";
  RunFireSerial();
  RunFireSerial();
  EXPECT_EQ(log, "data ") << "once for all that came";
  EXPECT_EQ(Get(serial, "BytesAvailable"), 7);
  EXPECT_EQ(Taken(serialLookahead(serial.get(), nullptr)), "abc\r\n\4f");
  EXPECT_EQ(Taken(serialRead(serial.get(), 3, nullptr)), "abc");
  Arrive("g");
  EXPECT_EQ(Taken(serialReadAll(serial.get(), nullptr)), "\r\n\4fg");
  EXPECT_FALSE(HasSerialControls()) << "an idle port lets the application sleep";

  serialClose(serial.get());
  EXPECT_EQ(Taken(serialReadAll(serial.get(), nullptr)), "");
  serialWrite(serial.get(), string("again").storage());
  EXPECT_EQ(Sent(), "again");
}

TEST_F(Serial, SetsThePortUp) {
  auto settings = [&] {
    termios now;
    tcgetattr(device, &now);
    return now;
  };
  tcflag_t before = settings().c_lflag;
  struct {
    int32_t baud, bits, stop, parity;
    uint8_t xon, cts;
    int32_t speed;
    tcflag_t control, input;
  } cases[] = {{kBaud19200, kBits8, kStopBits1, kParityNone, 0, 0, 19200, 0, 0},
               {19200, kBits7, kStopBits2, kParityOdd, 1, 1, 19200, CSTOPB | PARODD, IXON | IXOFF | INPCK},
               {31250, kBits5, kStopBits15, kParityEven, 0, 1, 31250, CSTOPB | CRTSCTS, INPCK},
               {16, 9, kStopBits1, kParityNone, 0, 0, 57600, 0, 0}};
  ASSERT_TRUE(serialOpen(serial.get()));
  for (auto& c : cases) {
    Set(serial, "Baud", c.baud), Set(serial, "Bits", c.bits), Set(serial, "Stop", c.stop);
    Set(serial, "Parity", c.parity), Set(serial, "XON", c.xon), Set(serial, "CTS", c.cts);
    serialReset(serial.get());
    EXPECT_EQ(Get(serial, "Baud"), c.speed);
    EXPECT_EQ(settings().c_cflag & (CSTOPB | PARODD | CRTSCTS), c.control) << c.baud;  // it always has 8 bits
    EXPECT_EQ(settings().c_iflag & (IXON | IXOFF | INPCK | ICRNL), c.input) << c.baud;
  }
  for (auto [bits, stop, told] :
       {std::tuple{kBits5, kStopBits2, "5 bits with 2"}, {kBits8, kStopBits15, "8 bits with 1.5"}}) {
    Set(serial, "Bits", int32_t(bits)), Set(serial, "Stop", int32_t(stop));
    Object error = CatchException([&] { serialReset(serial.get()); });
    ASSERT_TRUE(error) << told;
    EXPECT_EQ(MessageOf(error),
              std::string("Illegal combination of properties.  You cannot have ") + told + " stop bits.");
  }
  serialClose(serial.get());
  EXPECT_EQ(settings().c_lflag, before) << "as it was before";
  EXPECT_EQ(log, "");
}

TEST_F(Serial, OpensAPortOnceOnly) {
  Object other = NewSerial();
  ASSERT_TRUE(serialOpen(serial.get()) && serialOpen(serial.get()));
  EXPECT_FALSE(serialOpen(other.get()));
  EXPECT_EQ(Get(other, "LastErrorCode"), kSerialAccessDenied);
  serialClose(serial.get());
  EXPECT_TRUE(serialOpen(other.get()));
  EXPECT_EQ(Get(other, "LastErrorCode"), 0);

  Set(serial, "SerialPort", static_cast<RuntimeObject*>(nullptr));
  Set(serial, "Port", 32000);
  EXPECT_FALSE(serialOpen(serial.get()));
  EXPECT_EQ(Get(serial, "LastErrorCode"), kSerialPortNotFound);
  path = "/dev/ttyUSB-none";
  const Object unplugged = NewSerial();
  EXPECT_FALSE(serialOpen(unplugged.get()));
  EXPECT_EQ(Get(unplugged, "LastErrorCode"), kSerialPortNotFound);
  EXPECT_EQ(log, "error error error ");
}

TEST_F(Serial, TellsOnceThatTheDeviceIsGone) {
  ASSERT_TRUE(serialOpen(serial.get()));
  Arrive("last");
  RunFireSerial();
  close(std::exchange(device, -1));
  EXPECT_TRUE(WaitUntil(Clock::Now() + 5s));
  for (int i = 0; i < 3; ++i) RunFireSerial();
  EXPECT_EQ(log, "data error ");
  EXPECT_EQ(Get(serial, "LastErrorCode"), kSerialPortNotFound);
  EXPECT_EQ(Get(serial, "PosixDescriptor"), 0);
  EXPECT_EQ(Taken(serialReadAll(serial.get(), nullptr)), "last");
}

TEST_F(Serial, GivesUpOnAPortThatTakesNothing) {
  ASSERT_TRUE(serialOpen(serial.get()));
  std::string much(1'000'000, 'x');
  serialWrite(serial.get(), string(much, kUTF8).storage());
  EXPECT_GT(Get(serial, "BytesLeftToSend"), 0);
  auto waitsTenSeconds = [&](void (*wait)(RuntimeObject*)) {
    for (int i = 0; i < 3; ++i) SleepUntil(Clock::Now() + 20ms), RunFireSerial();  // the system moves bytes on its own
    Clock::Test clock(Clock::Now());
    Clock::Span start = Clock::Now();
    wait(serial.get());
    EXPECT_GE(Clock::Now() - start, 10s);
    EXPECT_LT(Clock::Now() - start, 11s);
    EXPECT_EQ(Get(serial, "LastErrorCode"), ETIMEDOUT);
  };
  waitsTenSeconds(serialXmitWait);
  EXPECT_EQ(log, "error ");
  EXPECT_GT(Get(serial, "BytesLeftToSend"), 0) << "the rest stays";
  std::string sent;
  for (int i = 0; i < 10'000 && sent.size() < much.size(); ++i) sent += Sent(), RunFireSerial();
  EXPECT_TRUE(sent == much);

  serialWrite(serial.get(), string(much, kUTF8).storage());
  waitsTenSeconds(serialFlush);
  EXPECT_EQ(log, "error error ");
  EXPECT_EQ(Get(serial, "BytesLeftToSend"), 0);
}

// Which takes nothing more while its answers aren't read.
TEST_F(Serial, WaitsForADeviceThatAnswersMeanwhile) {
  ASSERT_TRUE(serialOpen(serial.get()));
  const std::string question(200'000, 'q');
  for (auto wait : {serialXmitWait, serialFlush}) {
    log.clear();
    std::atomic<bool> isDone = false;
    std::thread answering([&] {
      char bytes[1000];
      for (size_t taken = 0; taken < question.size();) {
        WaitFor(device, true, false, Clock::Now() + 20s);
        ssize_t count = read(device, bytes, sizeof bytes);
        for (ssize_t sent = 0; count > 0 && sent < count;) {
          WaitFor(device, false, true, Clock::Now() + 20s);
          if (ssize_t part = write(device, bytes + sent, static_cast<size_t>(count - sent)); part > 0) sent += part;
        }
        if (count > 0) taken += static_cast<size_t>(count);
      }
      isDone = true;
    });
    serialWrite(serial.get(), string(question, kUTF8).storage());
    wait(serial.get());
    EXPECT_EQ(Get(serial, "BytesLeftToSend"), 0);
    std::string before = log;  // Flush begins with a poll, and drops what that finds
    EXPECT_TRUE(wait == serialFlush || before.empty()) << "it is told afterwards";
    EXPECT_TRUE(WaitUntil(Clock::Now() + 5s));
    RunFireSerial();
    EXPECT_EQ(log, before + "data ");
    while (!isDone) WaitUntil(Clock::Now() + 10ms), RunFireSerial();
    answering.join();
    size_t answered = Taken(serialReadAll(serial.get(), nullptr)).size();
    EXPECT_TRUE(before.empty() ? answered == question.size() : answered > 0) << answered;
  }
}

TEST_F(Serial, LetsHandlersDoAnything) {
  ASSERT_TRUE(serialOpen(serial.get()));
  Object other = NewSerial();
  int depth = 0, deepest = 0, rounds = 0;
  whenFired = [&](const char*, RuntimeObject* self) {
    deepest = std::max(deepest, ++depth);
    if (++rounds < 50) Arrive("x"), Taken(serialRead(self, 1, nullptr));  // new data at each read
    if (rounds == 50) serial = {}, other = {};
    --depth;
  };
  Arrive("x");
  for (int i = 0; i < 100; ++i) RunFireSerial();
  EXPECT_EQ(deepest, 1);
  EXPECT_EQ(rounds, 50);
}

TEST_F(Serial, TriesAgainInItsErrorHandlerWithoutNesting) {
  ASSERT_TRUE(serialOpen(serial.get()));
  int rounds = 0;
  whenFired = [&](const char*, RuntimeObject* self) {
    ++rounds;
    EXPECT_FALSE(serialOpen(self));
  };
  close(std::exchange(device, -1));
  for (int i = 0; i < 3; ++i) RunFireSerial();
  EXPECT_EQ(rounds, 1);
  EXPECT_FALSE(serialOpen(serial.get()));
  EXPECT_EQ(rounds, 2);
}

TEST_F(Serial, WatchesLines) {
  ArrayReference lines = NewArray(kElementInt32);
  RuntimeIntArrayAppend(lines.get(), kLineCTS);
  ASSERT_TRUE(serialOpen(serial.get()));
  SerialWatchLines(serial.get(), lines.get());
  EXPECT_TRUE(HasSerialControls());
  EXPECT_FALSE(LineStateGetter(serial.get(), 2)) << "it has none";
  RuntimeIntArrayAppend(lines.get(), -1);
  SerialWatchLines(serial.get(), lines.get());
  EXPECT_FALSE(HasSerialControls());
}

TEST(SerialPorts, ListsThoseWithHardware) {
  TestFolder folder;
  for (const char* name : {"ttyS10", "ttyS2", "ttyS3", "ttyACM0", "tty7"}) {
    std::string port = folder / name;
    mkdir(port.c_str(), 0700);
    if (port.back() != '7') mkdir((port + "/device").c_str(), 0700);
  }
  folder.Write("ttyS3/type", "0\n");
  folder.Write("ttyS2/type", "4\n");
  EXPECT_EQ(ListSerialPorts(folder / ""), (std::vector<std::string>{"ttyACM0", "ttyS2", "ttyS10"}));
  EXPECT_EQ(ListSerialPorts(folder / "none"), std::vector<std::string>{});

  EXPECT_EQ(Caught([] { getSerialPort(nullptr, getSerialPortCount(nullptr, 0)); }), "OutOfBoundsException");
  EXPECT_EQ(getSerialPortByPath(nullptr, nullptr), nullptr);
}
}  // namespace
}  // namespace qz
