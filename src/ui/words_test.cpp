#include "ui/words.h"

#include <gtest/gtest.h>
#include <libintl.h>

#include <fstream>
#include <map>

#include "support/Environment.h"
#include "support/TestFolder.h"

namespace qz {
namespace {
// A catalogue as gettext reads it: two tables of lengths and places, sorted by the English texts.
void WriteCatalogue(const std::string& path, const std::map<std::string, std::string>& words) {
  constexpr uint32_t kHeader = 28;
  const auto count = static_cast<uint32_t>(words.size());
  std::vector<uint32_t> numbers{0x950412DE, 0, count, kHeader, kHeader + 8 * count, 0, 0};
  std::string texts;
  auto add = [&](const std::string& text) {
    numbers.insert(numbers.end(),
                   {static_cast<uint32_t>(text.size()), kHeader + 16 * count + static_cast<uint32_t>(texts.size())});
    texts += text + '\0';
  };
  for (const auto& [english, own] : words) add(english);
  for (const auto& [english, own] : words) add(own);
  std::ofstream(path).write(reinterpret_cast<const char*>(numbers.data()), 4 * std::ssize(numbers)) << texts;
}

TEST(Words, AreThoseOfTheDesktop) {
  const TestFolder folder;
  std::filesystem::create_directories(folder / "de/LC_MESSAGES");
  WriteCatalogue(folder / "de/LC_MESSAGES/gtk30.mo", {{"", "Content-Type: text/plain; charset=UTF-8\n"},
                                                      {"Location", "Ort"},
                                                      {"_Open", "Ö_ffnen"},
                                                      {"_Replace", "_Ersetzen"},
                                                      {"_Save", "保存(_S)"},
                                                      {"“%s” exists", "Es gibt »%s« schon"}});
  const std::string usual = bindtextdomain("gtk30", nullptr);
  bindtextdomain("gtk30", (folder / "").c_str());
  struct {
    const char *english, *want, *inEnglish;
  } cases[] = {{"Open", "Öffnen", "Open"},
               {"Save", "保存", "Save"},
               {"&Replace", "&Ersetzen", "&Replace"},
               {"&Save", "保存(&S)", "&Save"},
               {"Folder:", "Ort", "Folder:"},
               {"“%s” exists", "Es gibt »\u2068%d\u2069« schon", "“\u2068%d\u2069” exists"},
               {"Unheard-of", "Unheard-of", "Unheard-of"}};
  for (auto& c : cases) {
    EXPECT_EQ(Localized(c.english, "%d").Bytes(), c.inEnglish);
    const Environment locale("LC_ALL", "C.UTF-8"), language("LANGUAGE", "de");  // which every system has
    EXPECT_EQ(Localized(c.english, "%d").Bytes(), c.want);
  }
  bindtextdomain("gtk30", usual.c_str());
}
}  // namespace
}  // namespace qz
