#include "platform/process.h"

#include <filesystem>

namespace qz {
namespace {
int32_t argumentCount;
char** argumentValues;

// The C library hands the arguments of main to the initializers of every library.
__attribute__((constructor)) void KeepArguments(int count, char** values) {
  argumentCount = count;
  argumentValues = values;
}
}  // namespace

char*** ArgumentValues() { return &argumentValues; }
int32_t* ArgumentCount() { return &argumentCount; }

std::string ExecutablePath() {
  std::error_code none;
  return std::filesystem::read_symlink("/proc/self/exe", none).string();
}
}  // namespace qz
