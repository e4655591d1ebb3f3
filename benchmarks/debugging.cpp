// A debugged program beside one under gdbserver: the price of a line that doesn't stop, and questions about its memory.
#include <arpa/inet.h>
#include <signal.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <string>

#include "bench.h"
#include "qzruntime/application/RuntimeMain.h"
#include "qzruntime/debugger/DebuggerSupport.h"

namespace {
constexpr int kQuestions = 20'000;

sockaddr_in Place(const char* address, uint16_t port) {
  sockaddr_in place = {};
  place.sin_family = AF_INET;
  place.sin_port = htons(port);
  inet_pton(AF_INET, address, &place.sin_addr);
  return place;
}

struct Wire {
  int descriptor;
  // Bytes that have arrived but haven't been asked for yet. One read may bring several answers, or
  // half of one.
  std::string heard;

  void Say(const std::string& text) { (void)!write(descriptor, text.data(), text.size()); }
  // Reads until the character has come, then returns what stands before it and drops the character
  // itself. With "AB\rCD" in heard, Hear('\r') returns "AB" and leaves "CD". When the connection
  // ends or fails it returns an empty text.
  std::string Hear(char end) {  // up to that character
    for (size_t at; (at = heard.find(end)) == heard.npos;) {
      char bytes[4096];
      ssize_t count = read(descriptor, bytes, sizeof bytes);
      if (count <= 0) return "";
      heard.append(bytes, static_cast<size_t>(count));
    }
    std::string piece = heard.substr(0, heard.find(end));
    heard.erase(0, piece.size() + 1);
    return piece;
  }
};

// The attribute prevents inlining and the empty asm counts as an effect, so the compiler can't
// drop the calls that serve as the measure.
[[gnu::noinline]] void EmptyFunction(int32_t) { asm volatile(""); }

// Forks: the child becomes the debugged program, and the parent plays the debugger at the other
// end of the connection. The socket listens before the fork, so the child can't try to connect too
// early.
double AskOurs() {
  const char* host = "127.99.0.1";
  sockaddr_in place = Place(host, 13897);
  int listener = socket(AF_INET, SOCK_STREAM, 0), yes = 1;
  // Lets the address be bound again while connections of an earlier run linger in the system.
  setsockopt(listener, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
  if (bind(listener, reinterpret_cast<sockaddr*>(&place), sizeof place) != 0 || listen(listener, 1) != 0) abort();
  pid_t program = fork();
  if (program == 0) {
    close(listener);
    stringStorage* text = NewText(host);
    RemoteDebuggerStartup(text);
    RuntimeUnlockString(text);
    if (!gInRuntime) DebugRuntimeInit();
    RuntimeDebuggerEntry(1);
    Report("enter a line of a debug build", Measure([] { RuntimeDebuggerEntry(2); }, 10'000'000), "an empty function",
           Measure([] { EmptyFunction(2); }, 10'000'000));
    _exit(0);
  }
  Wire wire = {accept(listener, nullptr, nullptr), ""};
  wire.Hear('\r');
  // Both commands go out in one write. The next line heard is taken as the answer to TOC, and what
  // follows its first four characters becomes the address to ask for.
  wire.Say("BRLA 00001000\rTOC\r");
  const std::string question = "DW " + wire.Hear('\r').substr(4) + '\r';
  double time = Measure(
      [&] {
        wire.Say(question);
        wire.Hear('\r');
      },
      kQuestions);
  wire.Say("RUN\r");
  // The child measures its own lines after RUN. Waiting for its end keeps that work from
  // overlapping with the next benchmark.
  waitpid(program, nullptr, 0);
  close(wire.descriptor);
  close(listener);
  return time;
}

// Frames a text as the remote protocol of gdb wants it: the sum of its bytes modulo 256 follows as
// two hex digits. "k" becomes "$k#6b".
std::string Packet(const std::string& text) {
  unsigned sum = 0;
  for (char each : text) sum += static_cast<unsigned char>(each);
  char end[4];
  snprintf(end, sizeof end, "#%02x", sum & 255);
  return '$' + text + end;
}

double AskPeer() {
  sockaddr_in place = Place("127.99.0.2", 13897);
  pid_t server = fork();
  if (server == 0) {
    (void)!freopen("/dev/null", "w", stderr);
    (void)!freopen("/dev/null", "w", stdout);
    execlp("gdbserver", "gdbserver", "--once", "127.99.0.2:13897", "/bin/sleep", "100", nullptr);
    // Reached only if gdbserver can't be started. The parent then gives up after 500 attempts to
    // connect, about five seconds.
    _exit(1);
  }
  Wire wire = {socket(AF_INET, SOCK_STREAM, 0), ""};
  for (int tries = 0; connect(wire.descriptor, reinterpret_cast<sockaddr*>(&place), sizeof place) != 0; usleep(10'000))
    if (++tries > 500) abort();
  auto ask = [&](const std::string& question) {
    wire.Say(Packet(question));
    // Skips acknowledgements and the checksum digits that the previous answer left behind its '#'.
    wire.Hear('$');
    std::string answer = wire.Hear('#');
    return answer;
  };
  ask("QStartNoAckMode");
  // Acknowledges the answer to the request before. From then on neither side sends
  // acknowledgements, so a question costs one write and its answer.
  wire.Say("+");
  const std::string stopped = ask("?");  // names the instruction pointer, the lowest of its six bytes first
  std::string address;
  // Puts the bytes in reading order, highest first: ";10:9059fdf7ff7f" gives "7ffff7fd5990".
  for (size_t i = 6; i-- > 0;) address += stopped.substr(stopped.find(";10:") + 4 + 2 * i, 2);
  double time = Measure([&] { ask("m" + address + ",4"); }, kQuestions);
  wire.Say(Packet("k"));
  kill(server, SIGTERM);
  waitpid(server, nullptr, 0);
  close(wire.descriptor);
  return time;
}
}  // namespace

void BenchDebugging() {
  // The fork copies whatever still waits in the buffer of stdout, and it could then be printed
  // twice.
  fflush(stdout);
  double ours = AskOurs();
  Report("ask for four bytes of a debugged program", ours, "gdbserver", AskPeer());
}
