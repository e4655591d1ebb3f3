#include "platform/libraries.h"

#include <dlfcn.h>
#include <elf.h>
#include <fcntl.h>
#include <link.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstring>

namespace qz {
namespace {
// Names of one library never stand for those of another.
constexpr int kMode = RTLD_NOW | RTLD_LOCAL;

// All that the loader will map lies in the file: what is missing would end the process with a signal.
bool IsWhole(int file, uint64_t size) {
  ElfW(Ehdr) head;
  if (pread(file, &head, sizeof head, 0) != sizeof head || memcmp(head.e_ident, ELFMAG, SELFMAG) != 0 ||
      head.e_type != ET_DYN || head.e_phentsize != sizeof(ElfW(Phdr)))
    return false;
  for (size_t i = 0; i < head.e_phnum; ++i) {
    ElfW(Phdr) part;
    auto at = static_cast<off_t>(head.e_phoff + i * sizeof part);
    if (at < 0 || pread(file, &part, sizeof part, at) != sizeof part) return false;
    if (part.p_filesz > size || part.p_offset > size - part.p_filesz) return false;
  }
  return true;
}

bool IsLibrary(const std::string& path) {
  int file = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);  // a pipe has nobody at its other end
  if (file < 0) return false;
  struct stat status;
  bool isLibrary =
      fstat(file, &status) == 0 && S_ISREG(status.st_mode) && IsWhole(file, static_cast<uint64_t>(status.st_size));
  close(file);
  return isLibrary;
}
}  // namespace

Library OpenLibrary(const std::string& path) {
  dlerror();  // so that no older one is told
  return IsLibrary(path) ? dlopen(path.c_str(), kMode) : nullptr;
}
std::string WhyNotOpened() {
  const char* error = dlerror();
  return error ? error : "";
}

Library ThisLibrary() {
  Dl_info place;
  link_map* own = nullptr;
  static const char here = 0;
  if (!dladdr1(&here, &place, reinterpret_cast<void**>(&own), RTLD_DL_LINKMAP)) return nullptr;
  static Library const found = dlopen(*own->l_name ? own->l_name : nullptr, RTLD_LAZY | RTLD_NOLOAD);
  return found;
}

void OfferOwnData() {
  link_map* own = nullptr;
  if (Library library = ThisLibrary(); library && dlinfo(library, RTLD_DI_LINKMAP, &own) == 0 && *own->l_name)
    dlopen(own->l_name, RTLD_LAZY | RTLD_NOLOAD | RTLD_GLOBAL);
}

Library FindLibrary(const std::string& name) {
  return name.empty() ? nullptr : dlopen(name.c_str(), kMode);  // the empty name would be the program itself
}

RuntimeFunction FindInLibrary(Library library, const char* name) {
  return reinterpret_cast<RuntimeFunction>(dlsym(library, name));
}

RuntimeFunction FindOwn(Library library, const char* name) {
  void* found = dlsym(library, name);
  Dl_info place;
  link_map *own = nullptr, *owner = nullptr;
  if (!found || dlinfo(library, RTLD_DI_LINKMAP, &own) != 0) return nullptr;
  if (!dladdr1(found, &place, reinterpret_cast<void**>(&owner), RTLD_DL_LINKMAP) || owner != own) return nullptr;
  return reinterpret_cast<RuntimeFunction>(found);
}
}  // namespace qz
