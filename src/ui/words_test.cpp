#include "ui/words.h"

#include <gtest/gtest.h>
#include <libintl.h>

#include <fstream>
#include <map>

#include "support/Environment.h"
#include "support/TestFolder.h"
#include "ui/Menu.h"
#include "ui/menubar.h"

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

// The desktop's words in a language.
class Catalogue {
 public:
  Catalogue(const std::string& language, std::map<std::string, std::string> words) {
    words[""] = "Content-Type: text/plain; charset=UTF-8\n";
    std::filesystem::create_directories(folder_ / language + "/LC_MESSAGES");
    WriteCatalogue(folder_ / language + "/LC_MESSAGES/gtk30.mo", words);
    bindtextdomain("gtk30", (folder_ / "").c_str());
  }
  ~Catalogue() { bindtextdomain("gtk30", usual_.c_str()); }
  Catalogue(const Catalogue&) = delete;
  Catalogue& operator=(const Catalogue&) = delete;

 private:
  const TestFolder folder_;
  const std::string usual_ = bindtextdomain("gtk30", nullptr);
};

TEST(Words, AreThoseOfTheDesktop) {
  const Catalogue german("de", {{"Location", "Ort"},
                                {"_Open", "Ö_ffnen"},
                                {"_Replace", "_Ersetzen"},
                                {"_Save", "保存(_S)"},
                                {"“%s” exists", "Es gibt »%s« schon"}});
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
}

TEST(Words, NameTheQuitItem) {
  const Catalogue german("de", {{"Stock label\4_Quit", "_Beenden"}});
  const Environment locale("LC_ALL", "C.UTF-8"), language("LANGUAGE", "de");
  const auto bar = Object::Adopt(CreateInstance(MenuBarClass()));
  EXPECT_EQ(BuildMenuBar(bar.get())[0]->items.back().text, "Beenden");
}

TEST(Words, EndWithOneColonInFrontOfFields) {
  struct {
    const char* language;
    std::map<std::string, std::string> words;
    const char* want;
  } cases[] = {
      {"de",
       {{"Paper Size", "Papiergröße"}, {"_Paper size:", "Ei_genschaften:"}, {"Sc_ale:", "S_kalierung:"}},
       "Papiergröße:|Skalierung:|Printer:|"},
      {"fr",
       {{"Printer", "Imprimante"}, {"Sc_ale:", "É_chelle\u00A0:"}},
       "Paper size:|Échelle\u00A0:|Imprimante\u00A0:|"},
      {"hi", {{"Paper Size", "कागज आकार"}, {"Sc_ale:", "मापक (_a):"}}, "कागज आकार:|मापक:|Printer:|"},
      {"zh", {{"Printer", "打印机"}, {"Sc_ale:", "缩放(_A)："}}, "Paper size:|缩放：|打印机：|"},
      {"xx", {}, "Paper size:|Scale:|Printer:|"},
  };
  for (auto& c : cases) {
    const Catalogue catalogue(c.language, c.words);
    const Environment locale("LC_ALL", "C.UTF-8"), language("LANGUAGE", c.language);
    std::string labels;
    for (const string& each : LocalizedLabels({"Paper size:", "Scale:", "Printer:"}))
      labels += std::string(each.Bytes()) + "|";
    EXPECT_EQ(labels, c.want);
  }
}
}  // namespace
}  // namespace qz
