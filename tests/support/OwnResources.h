// The resources of the test program itself, beside it, where its children find them. The tests run in several processes
// of the same program: one at a time has them.
#pragma once
#include <fcntl.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <string>
#include <string_view>

#include "platform/locking.h"
#include "platform/process.h"

class OwnResources {
 public:
  explicit OwnResources(std::string_view bytes) { std::ofstream(path_, std::ios::binary) << bytes; }
  ~OwnResources() {
    std::filesystem::remove(path_);
    close(lock_);
  }
  OwnResources(const OwnResources&) = delete;
  OwnResources& operator=(const OwnResources&) = delete;

 private:
  int lock_ = qz::OpenLocked(qz::ExecutablePath(), O_RDONLY, LOCK_EX, std::chrono::seconds(60));
  const std::string path_ = qz::ExecutablePath() + ".rsrc";
};
