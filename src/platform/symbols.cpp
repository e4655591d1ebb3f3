/*
 * Tells which function an address in code belongs to, by the symbol tables in the ELF file it was
 * loaded from. FindFunction asks the dynamic linker for the object around the address, maps its
 * file as an Image and searches there for the address less the one it was loaded at. Images are
 * kept by path until some library has been unloaded. The symbol that is found goes through
 * ReadableName, which shortens it to the bare name.
 */
#include "platform/symbols.h"

#include <cxxabi.h>
#include <dlfcn.h>
#include <fcntl.h>
#include <link.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <map>
#include <memory>
#include <span>
#include <string_view>
#include <utility>
#include <vector>

namespace qz {
namespace {
using Header = ElfW(Ehdr);
using Section = ElfW(Shdr);
using Symbol = ElfW(Sym);

// The file of a program or a library. The names are read where they stand.
class Image {
 public:
  // If the file can't be mapped or isn't ELF, functions_ stays empty and Find finds nothing. The
  // mapping has to last as long as the image, since the symbols point into it.
  explicit Image(const char* path) : file_(Map(path)) {
    auto header = Table<Header>(0, 1);
    if (header.empty() || memcmp(header[0].e_ident, ELFMAG, SELFMAG) != 0) return;
    auto sections = Table<Section>(header[0].e_shoff, header[0].e_shnum);
    // SHT_SYMTAB comes first because it also lists functions that aren't exported. The dynamic
    // table is read only if that gave none, as in a stripped file. sh_link is the index of the
    // section with the names.
    for (uint32_t type : {SHT_SYMTAB, SHT_DYNSYM})
      for (const Section& section : sections)
        if (section.sh_type == type && section.sh_link < sections.size() && functions_.empty())
          Index(section, sections[section.sh_link]);
  }
  ~Image() {
    if (!file_.empty()) munmap(const_cast<char*>(file_.data()), file_.size());
  }
  // A copy would unmap the same file a second time.
  Image(const Image&) = delete;
  Image& operator=(const Image&) = delete;

  std::optional<CodePlace> Find(uintptr_t address) const {
    // This is the first function that starts behind the address, so the one before it is the only
    // candidate. With one at 0x100 of size 0x20, 0x110 gives the offset 0x10, while 0x130 lies in
    // the gap behind it and gives nothing.
    auto behind = std::upper_bound(functions_.begin(), functions_.end(), address,
                                   [](uintptr_t wanted, const Function& each) { return wanted < each.start; });
    if (behind == functions_.begin()) return {};
    const Function& found = behind[-1];
    size_t offset = address - found.start;
    if (offset >= found.size) return {};
    return CodePlace{ReadableName(found.symbol), offset};
  }

 private:
  struct Function {
    uintptr_t start;  // where the image is loaded at 0
    size_t size;
    const char* symbol;
  };

  static std::span<const char> Map(const char* path) {
    int file = open(path, O_RDONLY | O_CLOEXEC);
    if (file < 0) return {};
    struct stat status;
    void* mapped = MAP_FAILED;
    // An empty file can't be mapped, so it ends as an empty span like one that can't be opened.
    // The mapping outlasts the descriptor.
    if (fstat(file, &status) == 0) mapped = mmap(nullptr, status.st_size, PROT_READ, MAP_PRIVATE, file, 0);
    close(file);
    if (mapped == MAP_FAILED) return {};
    return {static_cast<const char*>(mapped), static_cast<size_t>(status.st_size)};
  }

  template <class Entry>
  std::span<const Entry> Table(size_t offset, size_t count) const {  // empty where the file doesn't hold all of it
    // The order keeps the subtraction from wrapping, and the division avoids a product that could
    // overflow. In a file of 100 bytes, 36 are left behind offset 64: room for one entry of 24.
    if (offset % alignof(Entry) || offset > file_.size() || count > (file_.size() - offset) / sizeof(Entry)) return {};
    return {reinterpret_cast<const Entry*>(file_.data() + offset), count};
  }

  void Index(const Section& symbols, const Section& names) {
    auto text = Table<char>(names.sh_offset, names.sh_size);
    // With a zero at the very end, each name that begins in the text also ends in it, and can be
    // used as a C string.
    if (text.empty() || text.back() != 0) return;
    for (const Symbol& each : Table<Symbol>(symbols.sh_offset, symbols.sh_size / sizeof(Symbol)))
      if (ELF64_ST_TYPE(each.st_info) == STT_FUNC && each.st_size && each.st_name < text.size())
        functions_.push_back({each.st_value, each.st_size, &text[each.st_name]});
    // Several symbols may share a start. They keep the order of the table, and Find takes the last
    // of them.
    std::stable_sort(functions_.begin(), functions_.end(),
                     [](const Function& a, const Function& b) { return a.start < b.start; });
  }

  std::span<const char> file_;
  std::vector<Function> functions_;
};

uint64_t CountUnloadedLibraries() {
  uint64_t count = 0;
  auto take = [](dl_phdr_info* info, size_t, void* result) {
    *static_cast<uint64_t*>(result) = info->dlpi_subs;
    return 1;  // each library tells the same
  };
  dl_iterate_phdr(take, &count);
  return count;
}

bool IsWordLetter(char letter) { return isalnum(static_cast<unsigned char>(letter)) || letter == '_'; }

// Behind the bracket that closes the one at `open`.
size_t SkipBrackets(std::string_view text, size_t open) {
  // The kinds of brackets are counted together, not matched. For "(a<b>)c" from 0 the depth goes
  // 1, 2, 1, 0, and the result is 6. If nothing closes, it is the end of the text.
  int depth = 0;
  for (size_t i = open; i < text.size(); ++i) {
    if (std::string_view("([{<").find(text[i]) != text.npos) ++depth;
    if (std::string_view(")]}>").find(text[i]) != text.npos && --depth == 0) return i + 1;
  }
  return text.size();
}

// "void qz::List<int>::Add(int) const" -> "Add". Code in a lambda belongs to the function around it.
std::string_view LastName(std::string_view text) {
  std::string_view found;
  // In the example above, "void", "qz" and "List" are each given up at the space or colon that
  // follows, with "<int>" skipped. "Add" stands before a round bracket and is found; "const" has
  // none behind it and changes nothing.
  size_t start = 0, end = 0;  // of the latest word
  for (size_t i = 0; i < text.size();) {
    if (text.substr(i).starts_with("operator") && i == start && !IsWordLetter(text[i + 8])) {
      // The search starts one further, so that the first bracket of "operator()" counts as part of
      // the name. "operator bool()" gives "operator bool".
      end = text.find('(', i + 9);  // "operator()(int)"
      found = text.substr(i, end - i);
      i = SkipBrackets(text, end);
    } else if (text[i] == '{' && !found.empty()) {
      break;
    } else if (text[i] == '(' && end > start) {
      found = text.substr(start, end - start);
      i = SkipBrackets(text, i);
    } else if (IsWordLetter(text[i]) || text[i] == '~') {
      end = ++i;
    } else if (text[i] == ':' || text[i] == ' ' || text[i] == '*' || text[i] == '&') {
      start = end = ++i;
    } else {
      // Also for "(anonymous namespace)", which has no word directly before it, and for template
      // arguments, after which the word before them still counts: "Find<int>(" gives "Find".
      i = SkipBrackets(text, i);
    }
  }
  return found.empty() ? text : found;
}
}  // namespace

std::string ReadableName(const char* symbol) {
  std::string_view name = symbol;
  if (name.starts_with("_Z")) {
    // The demangler allocates the text with malloc, so free releases it. It returns null for what
    // isn't a mangled name, and then the symbol is given as it is.
    std::unique_ptr<char, decltype(&free)> text(abi::__cxa_demangle(symbol, nullptr, nullptr, nullptr), free);
    return std::string(text ? LastName(text.get()) : name);
  }
  for (const char* ending : {".cold", ".part.", ".isra.", ".constprop.", "@"})  // the compiler's, the linker's
    name = name.substr(0, name.find(ending));
  return std::string(name);
}

std::optional<CodePlace> FindFunction(const void* code) {
  dl_find_object object;
  // It fails for addresses in no loaded object, such as those on the stack or null.
  if (_dl_find_object(const_cast<void*>(code), &object) != 0) return {};
  const link_map* loaded = object.dlfo_link_map;
  static auto& images = *new std::map<std::string, Image>;
  static uint64_t unloadedBefore;
  uint64_t unloaded = CountUnloadedLibraries();
  if (std::exchange(unloadedBefore, unloaded) != unloaded) images.clear();  // they may come back changed
  // The linker gives the main program an empty name.
  const char* path = *loaded->l_name ? loaded->l_name : "/proc/self/exe";
  // A file is mapped and indexed only when its path is new. One that couldn't be read is
  // remembered too, as an image without functions.
  auto image = images.try_emplace(path, path).first;
  return image->second.Find(reinterpret_cast<uintptr_t>(code) - loaded->l_addr);
}
}  // namespace qz
