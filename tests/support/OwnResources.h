// The resources of the test program itself, beside it, where its children find them. The tests run in several processes
// of the same program: one at a time has them.
#pragma once
#include <fcntl.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <string_view>

#include "platform/locking.h"
#include "platform/process.h"

class OwnResources {
 public:
  explicit OwnResources(std::string_view bytes) {
    if (getenv(kMark)) return;  // a child that runs the same test again: it finds its parent's
    lock_ = qz::OpenLocked(qz::ExecutablePath(), O_RDONLY, LOCK_EX, std::chrono::seconds(60));
    std::ofstream(path_, std::ios::binary) << bytes;
    setenv(kMark, "1", 1);
  }
  ~OwnResources() {
    if (lock_ < 0) return;
    unsetenv(kMark);
    std::filesystem::remove(path_);
    close(lock_);
  }
  OwnResources(const OwnResources&) = delete;
  OwnResources& operator=(const OwnResources&) = delete;

 private:
  static constexpr char kMark[] = "QZ_OWN_RESOURCES";
  int lock_ = -1;
  const std::string path_ = qz::ExecutablePath() + ".rsrc";
};
