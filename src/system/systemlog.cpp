#include "platform/systemlog.h"

#include <cstdio>

#include "files/FolderItemImp/specialfolders.h"
#include "platform/process.h"
#include "platform/toolbox/DebugStr.h"
#include "qzruntime/files/FileIO/SpecialFolder.h"
#include "qzruntime/files/FileIO/TextStreams.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
#include "qzruntime/system/systemlog.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "strings/KOVAstring.h"

namespace qz {
namespace {
struct Level {
  const char* name;
  int priority;
};
Level LevelOf(int32_t number) {
  constexpr Level kLevels[] = {{"Emergency", 0}, {"Alert", 1},       {"Critical", 2}, {"Error", 3},  {"Warning", 4},
                               {"Notice", 5},    {"Information", 6}, {"Debug", 7},    {"Success", 6}};
  const auto index = static_cast<size_t>(int64_t{number} - kLogLevelEmergency);
  return index < std::size(kLevels) ? kLevels[index] : Level{"Unknown Level", 6};
}

const std::string& ProgramName() {
  static const auto& name = *new std::string([] {
    const std::string path = *ArgumentCount() > 0 ? (*ArgumentValues())[0] : ExecutablePath();
    return path.substr(path.rfind('/') + 1);
  }());
  return name;
}

// False: there is no such folder, nobody may write there, or the disk is full.
bool DesktopLogFileAppend(const std::string& line) {
  const auto desktop = Object::Adopt(HasDesktopFolder() ? getDesktopFolder() : nullptr);
  if (!desktop) return false;
  const auto file = Object::Adopt(FolderChild(desktop.get(), string(ProgramName() + ".log", kUTF8).storage()));
  const auto stream = Object::Adopt(file ? FolderItemAppendTextFile(file.get()) : nullptr);
  if (!stream) return false;
  TextOutputStreamWrite(stream.get(), string(line, kUTF8).storage());
  TextOutputStreamFlush(stream.get());
  const bool isWritten = !TextOutputStreamHasError(stream.get());
  TextOutputStreamClose(stream.get());
  return isWritten;
}
}  // namespace

QZ_EXPORT void SystemLogger(RuntimeObject*, int32_t number, stringStorage* message) {
  const string text = string(message).GetUTF8String();
  if (text.empty()) return;
  const Level level = LevelOf(number);
  if (WriteToSystemLog(ProgramName().c_str(), level.priority, text.CString())) return;
  const std::string line = level.name + std::string(": ") + text.CString();
  if (!DesktopLogFileAppend(line + "\r")) fprintf(stderr, "%s\n", line.c_str());
}

QZ_EXPORT void SystemDebugLogger(RuntimeObject*, stringStorage* message) {
  if (Length(message)) DebugStr(string(message).GetUTF8String().CString());
}
}  // namespace qz
