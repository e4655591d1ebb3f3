// A long text on its way to another process by the clipboard, and from there. The peer is the same with two of xclip.
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <fstream>
#include <string>

#include "bench.h"
#include "platform/toolbox/Events.h"
#include "platform/toolbox/Scrap.h"

namespace {
using namespace qz;

// With exec, xclip takes the place of the shell, so the process that is waited for is the reader
// itself.
constexpr char kRead[] = "exec xclip -selection clipboard -o -t UTF8_STRING >/dev/null";

pid_t Start(const char* command) {
  const char* arguments[] = {"sh", "-c", command, nullptr};
  pid_t process = 0;
  posix_spawn(&process, "/bin/sh", nullptr, nullptr, const_cast<char**>(arguments), environ);
  return process;
}
void Run(const char* command) {
  while (waitpid(Start(command), nullptr, 0) < 0) {
  }
}
// The reader gets the text from this very process, so blocking in waitpid() would leave its
// request unanswered. The loop only polls for its end and calls StillDown() in between.
void ServeReader() {
  const pid_t reader = Start(kRead);
  while (waitpid(reader, nullptr, WNOHANG) == 0) StillDown(), usleep(100);
}
}  // namespace

int main() {
  const std::string text(10'000'000, 'x'), file = "/tmp/qzbench-" + std::to_string(getpid());
  std::ofstream(file) << text;
  const std::string copy = "xclip -selection clipboard -i " + file + " 2>/dev/null";

  std::string wide;
  // Two bytes for each character, the high one first: 'x' becomes 00 78, and the 10,000,000
  // characters 20,000,000 bytes.
  for (char each : text) wide += '\0', wide += each;
  Scrap scrap;
  scrap.Put("utxt"_type, wide);
  SetScrap(scrap);
  const double copied = MeasurePrepared([] {}, ServeReader);

  // From here on xclip owns the clipboard, so this must follow the measurement of ServeReader,
  // which needs our own scrap there. Both measurements below read xclip's copy.
  Run(copy.c_str());
  const double peers = MeasurePrepared([] {}, [] { Run(kRead); });
  const double pasted = MeasurePrepared([] {},
                                        [&] {
                                          if (CurrentScrap().Get("utxt"_type).size() != wide.size()) abort();
                                        });
  unlink(file.c_str());
  Report("10 MB of text to another process", copied, "xclip", peers);
  Report("10 MB of text from another process", pasted, "xclip", peers);
}
