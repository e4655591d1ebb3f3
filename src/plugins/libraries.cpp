#include "qzruntime/plugins/libraries.h"

#include <filesystem>
#include <string>
#include <string_view>
#include <unordered_map>

#include "platform/libraries.h"
#include "platform/ownership.h"
#include "platform/process.h"
#include "strings/KOVAstring.h"
#include "strings/bytetext.h"

namespace qz {
namespace {
struct TextHash : std::hash<std::string_view> {
  using is_transparent = void;
};
template <class Value>
using ByText = std::unordered_map<std::string, Value, TextHash, std::equal_to<>>;

struct DeclaredLibrary {
  Library library;                    // null: there is none
  ByText<RuntimeFunction> functions;  // null: it has none of that name
};

Library Find(const std::string& name) {
  constexpr std::string_view kBesideExecutable = "@executable_path/";
  if (name.find('\0') != name.npos) return nullptr;
  if (name.starts_with('/'))
    if (Library found = OpenLibrary(name)) return found;
  const auto folder = std::filesystem::path(ExecutablePath()).parent_path();
  bool isBeside = ustrcmpi(std::string_view(name).substr(0, kBesideExecutable.size()), kBesideExecutable) == 0;
  // Strings are joined, not paths: "/lib" must not leave the folder.
  const std::string path = folder.string() + "/" + name.substr(isBeside ? kBesideExecutable.size() : 0);
  if (IsTrusted(path))
    if (Library found = OpenLibrary(path)) return found;
  for (const std::string& place : {"/usr/lib/" + name, "/usr/local/lib/" + name})
    if (Library found = OpenLibrary(place)) return found;
  return name.find('/') == name.npos ? FindLibrary(name) : nullptr;
}
}  // namespace

// What was found, and what wasn't, stays so: a Declare in a loop asks each time.
QZ_EXPORT RuntimeFunction LoadFunctionPointerFromLibrary(stringStorage* function, stringStorage* library) {
  static auto& libraries = *new ByText<DeclaredLibrary>;
  auto known = libraries.find(Bytes(library));
  if (known == libraries.end()) {
    std::string name(Bytes(library));
    Library found = Find(name);  // whose own start may ask for functions
    known = libraries.try_emplace(std::move(name), DeclaredLibrary{found, {}}).first;
  }
  auto& [loaded, functions] = known->second;
  if (!loaded) return nullptr;
  auto entry = functions.find(Bytes(function));
  if (entry != functions.end()) return entry->second;
  std::string name(Bytes(function));
  RuntimeFunction found = FindInLibrary(loaded, name.c_str());
  if (!found) found = FindInLibrary(loaded, ("_" + name).c_str());
  return functions[name] = found;
}

QZ_EXPORT uint8_t IsFunctionAvailable(RuntimeObject*, stringStorage* function, stringStorage* library) {
  return LoadFunctionPointerFromLibrary(function, library) != nullptr;
}
}  // namespace qz
