#include "runtime/tempresources.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <system_error>

namespace qz {
namespace {
std::string& folder = *new std::string;  // holds the file; empty without one
bool current;

// In a new folder that only this user can enter, so that nobody can put another file in its place.
void Create() {
  std::error_code error;
  std::string path = std::filesystem::temp_directory_path(error) / "TempRes.XXXXXX";
  if (error || !mkdtemp(path.data())) return;
  folder = path;
  if (!std::ofstream(folder + "/TempRes")) ShutdownTemporaryResources();
}
}  // namespace

void UseTempResFile(bool use) {
  if (use && folder.empty()) Create();
  current = use && !folder.empty();
}
bool CurrentlyUsingTempResFile() { return current; }
bool HaveTempResFile() { return !folder.empty(); }

void ShutdownTemporaryResources() {
  if (folder.empty()) return;
  std::error_code ignored;
  std::filesystem::remove_all(folder, ignored);
  folder.clear();
  current = false;
}
}  // namespace qz
