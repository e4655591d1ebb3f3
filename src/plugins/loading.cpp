/*
 * Finds the folder of plug-ins that belongs to the application, opens the libraries in it and runs
 * their entry functions, which register what the plug-ins have. LoadPlugins drives this:
 * LoadPluginFiles walks the folder, LoadPluginFile runs one library, and classes are built after
 * the whole folder is done. The state shared with the registering functions is Registered() and
 * currentPlugin, which is set just around the call of an entry function.
 */
#include "plugins/loading.h"

#include <unistd.h>

#include <cstring>
#include <set>
#include <string>

#include "platform/libraries.h"
#include "platform/ownership.h"
#include "platform/process.h"
#include "platform/toolbox/DebugStr.h"
#include "platform/toolbox/Resources.h"
#include "plugins/host.h"
#include "plugins/plugins.h"
#include "runtime/alert.h"
#include "runtime/relocentry.h"

namespace qz {
namespace {
constexpr char kFile[] = "loading";

// The match ignores case and may lie anywhere in the name, so "libMTFramework.dylib" is passed
// over too.
bool IsRuntimeItself(const string& name) {  // which applications may bring along
  return strcasestr(name.CString(), "mtframework.dylib");
}

void TellNotOpened(const string& name, const std::string& why) {
  // With an empty reason "readme.txt" is told to the author alone, "tool.so" to everybody.
  const bool isPlugin = !why.empty() || name.Bytes().ends_with(".so");  // the folder can hold other files, too
  TellLeftOut(name.Bytes(), why.empty() ? "it isn't a whole library" : why, isPlugin);
}

void LoadPluginFile(FolderItemImp& file) {
  static auto& seen = *new std::set<Library>;  // one library can have several names
  const std::string* path = file.SystemPath();
  Library library = path ? OpenLibrary(*path) : nullptr;
  if (!library) return TellNotOpened(file.GetName(), path ? WhyNotOpened() : "");
  // A second run of the entry function would register the same records again.
  if (!seen.insert(library).second) return;
  RuntimeFunction entry = FindOwn(library, "KOVAPluginMain");
  if (!entry) entry = FindOwn(library, "_KOVAPluginMain");
  if (!entry) return TellLeftOut(file.GetName().Bytes(), "it exports no KOVAPluginMain");
  // The record must be in place before the entry function runs. Being in a std::list, it keeps its
  // address when later plug-ins are added in front.
  currentPlugin = &Registered().plugins.emplace_front();
  currentPlugin->fileName = file.GetName();
  reinterpret_cast<void (*)(KOVAResolver)>(entry)(FindEntryPoint);
  currentPlugin = nullptr;
}

FolderItemRef FindTrusted(FolderItemImp& folder, const char* name) {  // or null
  auto found = folder.GetChildByName(name, 0);
  const std::string* path = found ? found->SystemPath() : nullptr;
  return path && IsTrusted(*path) ? Resolved(std::move(found), kDeepAlias) : nullptr;
}

// For Contents/MacOS/App this tries Contents/MacOS/Lib, then Contents/Frameworks. A Lib that is no
// directory is passed over, while such a Frameworks fails an assertion.
FolderItemRef FindPluginFolder() {  // null: there is none
  if (ExecutablePath().empty()) return nullptr;
  auto application = FolderItemImp::NewFromSystemPath(ExecutablePath());
  auto folder = application ? application->GetParent() : nullptr;
  if (!folder) {
    FailedAssertion(kFile, 0, application ? "f" : "fio");
    return nullptr;
  }
  auto found = FindTrusted(*folder, "Lib");
  if (found && found->IsDirectory()) return found;
  auto contents = folder->GetParent();  // the application may lie in the topmost folder
  found = contents ? FindTrusted(*contents, "Frameworks") : nullptr;
  if (!found || !found->Exists()) return nullptr;
  if (found->IsDirectory()) return found;
  FailedAssertion(kFile, 0, "plugins->IsDirectory()");
  return nullptr;
}

// Plug-ins of the old kind lie in the application's resources. Their code is for another processor.
void RefuseResourcePlugins() {
  constexpr int kNoSuchCode = -2806;
  const size_t count = ApplicationResources().OfType("PLCN"_type).size();
  for (size_t i = 1; i <= count; ++i)
    DebugStr("Error " + std::to_string(kNoSuchCode) + " loading plugin #" + std::to_string(i));
}
}  // namespace

void LoadPluginFiles(FolderItemImp& folder) {
  OfferOwnData();
  for (int32_t i = 0; i < folder.GetChildCount(); ++i) {
    auto file = folder.GetChildByIndex(i, 0);
    const std::string* path = file ? file->SystemPath() : nullptr;
    if (path && !IsTrusted(*path)) {
      // access follows symbolic links, so a link whose target is gone counts as not there.
      if (access(path->c_str(), F_OK) != 0) TellLeftOut(file->GetName().Bytes(), "it isn't there", true);
      continue;
    }
    file = Resolved(std::move(file), kDeepAlias);
    if (!file)
      FailedAssertion(kFile, 0, "pluginFile");
    else if (!IsRuntimeItself(file->GetName()))
      LoadPluginFile(*file);
  }
}

void LoadPlugins() {
  if (FolderItemRef folder = FindPluginFolder()) LoadPluginFiles(*folder);
  RefuseResourcePlugins();
  // Without classes both steps are skipped. Otherwise the order counts: the vtables are rebuilt
  // once the new classes exist.
  if (Registered().classes.empty()) return;
  BuildRegisteredPluginClasses();
  RebuildAllVTables();
}
}  // namespace qz
