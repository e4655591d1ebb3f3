/*
 * Checks FindFunction with code of this program and of a library, with addresses that aren't code,
 * and with a file that is replaced under the same path between two lookups. ReadableName is
 * checked with a table of symbols and the names they should give.
 */
#include "platform/symbols.h"

#include <dlfcn.h>
#include <gtest/gtest.h>
#include <unistd.h>
#include <unwind.h>

#include <cfenv>
#include <cmath>
#include <filesystem>

namespace qz {
namespace {
// Not inlined and not empty, it keeps code of its own, so that one byte behind its start is still
// inside.
__attribute__((noinline)) void OnlyHere() { asm volatile("nop"); }

TEST(Symbols, NameTheFunctionAroundAnAddress) {
  auto* code = reinterpret_cast<const char*>(&OnlyHere);  // not exported
  auto place = FindFunction(code + 1);
  // Stops here if there is none, as the next lines look into it.
  ASSERT_TRUE(place);
  EXPECT_EQ(place->function, "OnlyHere");
  EXPECT_EQ(place->offset, 1u);
  auto exported = FindFunction(reinterpret_cast<const void*>(&atoi));  // of a library without other names
  ASSERT_TRUE(exported);
  EXPECT_EQ(exported->function, "atoi");

  int onTheStack = 0;
  // These addresses belong to no loaded object. The static variable below does belong to one, but
  // lies beyond the size of the function before it.
  EXPECT_FALSE(FindFunction(&onTheStack));
  EXPECT_FALSE(FindFunction(nullptr));
  static int data;
  EXPECT_FALSE(FindFunction(&data));  // far behind the last function
}

// As when a plug-in is built again while the program runs.
TEST(Symbols, AreThoseOfTheFileThatIsLoadedNow) {
  auto path = std::filesystem::temp_directory_path() / ("qzruntime-library-" + std::to_string(getpid()));
  auto nameIn = [&](const void* original, const char* function) {  // in a copy of the original's library
    Dl_info info;
    dladdr(original, &info);
    std::filesystem::copy_file(info.dli_fname, path, std::filesystem::copy_options::overwrite_existing);
    void* library = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
    // Looked up while the library is still loaded. Closing it afterwards raises the linker's count
    // of unloaded libraries, by which FindFunction notices that its image of this path is out of
    // date.
    auto place = FindFunction(dlsym(library, function));
    dlclose(library);
    return place ? place->function : "";
  };
  EXPECT_EQ(nameIn(reinterpret_cast<void*>(&fegetexcept), "fegetexcept"), "fegetexcept");
  // This function is from another library than the first. An image kept from the first copy would
  // not name it.
  EXPECT_EQ(nameIn(reinterpret_cast<void*>(&_Unwind_GetCFA), "_Unwind_GetCFA"), "_Unwind_GetCFA");
  std::filesystem::remove(path);
}

TEST(Symbols, AreReadable) {
  struct {
    // Without "_Z" at the front only certain endings are cut off. The last case has the "_Z" but
    // can't be demangled, so it comes back whole.
    const char *symbol, *want;
  } cases[] = {
      {"RuntimeUBound", "RuntimeUBound"},
      {"i", "i"},  // also the code of a type
      {"Window1.Open%%o<Window1>", "Window1.Open%%o<Window1>"},
      {"Resize.part.0", "Resize"},
      {"_ZN2qz6RemoveEP12RuntimeArrayi", "Remove"},
      {"_ZN2qz12_GLOBAL__N_16RemoveEP12RuntimeArrayi", "Remove"},
      {"_ZN2qz12_GLOBAL__N_16RemoveEP12RuntimeArrayi.cold", "Remove"},
      {"_ZNK2qz6string6LengthEv", "Length"},
      {"_ZN2qz6stringD1Ev", "~string"},
      {"_ZN2qz10IntegerMapIPvE6InsertEmS1_", "Insert"},
      {"_ZN2qz4FindIiEEPT_RKSt6vectorIS1_SaIS1_EE", "Find"},  // int* qz::Find<int>(std::vector<...> const&)
      {"_ZN2qzplERKNS_6stringEc", "operator+"},
      {"_ZNK2qz4LessclEii", "operator()"},
      {"_ZNK2qz6ObjectcvbEv", "operator bool"},
      {"_ZZN2qz4SortEvENKUliE_clEi", "Sort"},  // a lambda in Sort
      {"_ZZN2qz4SortEvEN5Order4LessEii", "Less"},
      {"_Znot a name", "_Znot a name"},
  };
  // The symbol is added to the message because all cases fail at the same line.
  for (auto& c : cases) EXPECT_EQ(ReadableName(c.symbol), c.want) << c.symbol;
}
}  // namespace
}  // namespace qz
