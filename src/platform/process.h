// What the system knows of this process.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace qz {
char*** ArgumentValues();  // never null, also below
int32_t* ArgumentCount();

// Both start a program that lives on by itself, with none of our descriptors. False: it can't be started.
//
// The first opens an address, or a file by its path, with the application that the user chose for it. The other starts
// the program or script at that path, which may be anything: what the system doesn't run is never given to a shell.
bool OpenWithDesktop(const char* url);
bool StartProgram(const char* path);

// Another program, found as a shell would find it, whose output comes through a pipe. It is ended with this.
class StartedProgram {
 public:
  StartedProgram(const std::vector<std::string>& arguments, std::string_view input);
  ~StartedProgram();
  StartedProgram(const StartedProgram&) = delete;
  StartedProgram& operator=(const StartedProgram&) = delete;
  int output() const { return output_; }  // to read what is there, without waiting; -1: it couldn't be started

 private:
  int32_t id_ = 0;
  int output_ = -1;
};

// What nobody reads any more, or what has grown beyond its limit, is an error of the write and doesn't end the process,
// unless the application has its own way with these signals. Programs that we start get the defaults back.
void IgnoreFailedWrites();

// Without a terminal, nobody has hung up who gives this signal: a log was put aside, say.
void OutliveHangUps();

bool IsOfThisUser(int descriptor);     // the process at the other end of a local connection
int32_t ProcessAtEnd(int descriptor);  // its ID; 0: the system doesn't tell

// By which the desktop knows this start until a window answers it; empty: it doesn't wait. From the first call on it
// isn't in the environment any more: what we start has another one.
std::string& LaunchID();

const std::string& ExecutablePath();  // as of the start; empty when the system doesn't tell

// For lack of something that it needs, which is told on standard error. First files and databases are closed, while the
// data of plug-ins are still there: exit() would take those down before.
[[noreturn]] void EndProcess(const std::string& reason);
inline void (*closeAll)() = [] {};
}  // namespace qz
