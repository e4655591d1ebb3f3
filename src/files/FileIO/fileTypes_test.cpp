/*
 * Checks how file types are registered, looked up, filtered and loaded. The table of types is
 * shared by the whole process, so the tests put rows in through the runtime's calls and take them
 * out again by name. The lookups follow from files/FileIO/fileTypes.h, mostly as tables of cases
 * run in one loop.
 */
#include "files/FileIO/fileTypes.h"

#include <gtest/gtest.h>

#include "files/FileIO/FileStreams.h"
#include "files/FileIO/MemoryStreams.h"
#include "qzruntime/files/FileIO/fileTypes.h"

namespace qz {
namespace {
struct Row {
  const char *name, *creator, *type, *extensions;
};
// Keeps rows registered for the length of a scope, so that one test's types don't reach the next.
class Registered {
 public:
  Registered(std::initializer_list<Row> rows) : rows_(rows) {
    for (const Row& each : rows_)
      RuntimeRegisterFileType(string(each.name).storage(), string(each.creator).storage(), string(each.type).storage(),
                              string(each.extensions).storage());
  }
  ~Registered() {
    // Some names may be gone by now, as "Old" is after a successful load; taking them out again
    // has to do no harm.
    for (const Row& each : rows_) RuntimeDeregisterFileType(string(each.name).storage());
  }

 private:
  std::vector<Row> rows_;
};
std::string Names(const std::vector<const FileTypeEntry*>& entries) {
  std::string names;
  for (const FileTypeEntry* each : entries) names += std::string(each->name.Bytes()) + " ";
  return names;
}

TEST(FileTypes, TheBestMatchWinsAndThenTheFirst) {
  Registered types{{"Any", "", "????", ""},
                   {"Plain", "ttxt", "TEXT", "txt;.text"},
                   {"Other", "ttxt", "TEXT", "txt"},
                   {"Short", "", "ab", "ab;"}};
  struct {
    const char* name;
    OSType type;
    std::string_view want;
  } cases[] = {{"a.txt", "TEXT"_type, "Plain"}, {"a.TXT", "BINA"_type, "Plain"}, {"a.text", 0, "Plain"},
               {"a.dat", "BINA"_type, "Any"},   {"a.dat", "ab  "_type, "Short"}, {"a.txt", "????"_type, "Plain"},
               {"t", "????"_type, "Any"}};
  for (auto& each : cases) EXPECT_EQ(FileTypeOf(each.name, each.type).Bytes(), each.want) << each.name;
}

TEST(FileTypes, AreFoundByNameRegardlessOfCase) {
  Registered types{{"Text", "aaaa", "TEXT", ""}, {"Picture", "bbbb", "", ""}, {"Text", "c", "TEXT", ""}};
  EXPECT_EQ(CreatorAndTypeFor("TEXT").creator, "aaaa"_type);
  EXPECT_EQ(CreatorAndTypeFor("picture").type, "????"_type);
  // Takes out one entry, not both: the second "Text" answers next, its creator "c" padded to four
  // characters.
  RuntimeDeregisterFileType(string("text").storage());
  EXPECT_EQ(FindFileType("text")->CreatorCode(), "c   "_type);
  RuntimeDeregisterFileType(string("nothing").storage());
  EXPECT_TRUE(FindFileType("Picture"));
}

// These names get an answer without an entry in the table, as the last line shows.
TEST(FileTypes, SomeNamesAreAlwaysThere) {
  EXPECT_EQ(CreatorAndTypeFor("Text").type, "TEXT"_type);
  EXPECT_EQ(CreatorAndTypeFor("_none").type, 0u);
  EXPECT_EQ(CreatorAndTypeFor("").type, "????"_type);
  EXPECT_FALSE(FindFileType("text"));
}

TEST(FileTypes, FilterFilesAndDialogs) {
  Registered types{{"Plain", "", "TEXT", "txt"}, {"Sheet", "", "calc", "xls"}, {"Any", "", "????", ""}};
  struct {
    const char *filter, *name;
    OSType type;
    bool want;
  } cases[] = {{"Plain", "a.txt", 0, true},           {"Sheet;plain;", "a", "TEXT"_type, true},
               {"Sheet;", "a", "TEXT"_type, false},   {"TEXT", "a", "TEXT"_type, true},
               {"TEXT;????", "a", "BINA"_type, true}, {"Any", "a", "BINA"_type, true},
               {"", "a", "????"_type, false},         {";nothing", "a", "????"_type, false}};
  for (auto& each : cases) EXPECT_EQ(FileMatchesFilter(each.filter, each.name, each.type), each.want) << each.filter;

  // In the order of the filter, not of the registration.
  EXPECT_EQ(Names(FileTypesInFilter("sheet;TEXT;;Plain")), "Sheet Plain ");
  // Plain's TEXT and the bare TEXT become one; "long name" is neither a type nor a code.
  EXPECT_EQ(TypesInFilter("Plain;TEXT;calc;long name"), (std::vector<OSType>{"TEXT"_type, "calc"_type}));
  EXPECT_FALSE(TypesInFilter("Plain;Any;calc"));
  int32_t entries = 0;
  // Any has no extensions but keeps its place: "txt;", "xls;" and ";" make three entries.
  EXPECT_EQ(AllExtensions(entries).Bytes(), "txt;xls;;");
  EXPECT_EQ(entries, 3);
}

TEST(FileTypes, CodesHaveFourLetters) {
  EXPECT_EQ(StringToMacType("abcdef"), "abcd"_type);
  EXPECT_EQ(StringToMacType("ab"), 0x61620000u);
  EXPECT_EQ(StringToMacType("ab", ' '), "ab  "_type);
  EXPECT_EQ(StringToMacType(""), "????"_type);
  // Two bytes of UTF-8 become the single byte 8E, then three spaces fill up.
  EXPECT_EQ(StringToMacType(string("\xC3\xA9", kUTF8), ' '), 0x8E202020u);  // Mac Roman
}

// The limit is 255 bytes: 254 letters are cut to 251 to make room for ".pdf". In the last case 250
// + 2 + 4 is 256, one too many, and the two-byte character goes whole.
TEST(FileTypes, NamesGetTheirExtensionOnce) {
  std::string longName(254, 'n');
  struct {
    std::string name;
    const char *extensions, *extension;
    std::string want;
  } cases[] = {{"report.old", "", "pdf", "report.pdf"},
               {".profile", "", "pdf", ".profile.pdf"},
               {"a.TXT", "text;txt", "text", "a.TXT"},
               {"txt", "txt", "txt", "txt.txt"},
               {"a.", "", "", "a."},
               {longName, "", "pdf", longName.substr(0, 251) + ".pdf"},
               {longName.substr(0, 250) + "\xC3\xA9", "", "pdf", longName.substr(0, 250) + ".pdf"}};
  for (auto& each : cases) {
    string name(each.name, kUTF8);
    EXPECT_EQ(AppendFileExtension(name, each.extensions, each.extension, 255), each.want != each.name);
    EXPECT_EQ(name.Bytes(), each.want);
  }
}

TEST(FileTypes, AreLoadedWholeOrNotAtAll) {
  Registered types{{"Old", "", "TEXT", "txt"}};
  FileHandle stream;
  OutputStream output(&stream, kASCII);
  output.WriteEncodedInt(2);
  for (const char* text : {"One", "crea", "type", "one", "Two", "crea", "type", "two"}) output.WriteEncodedString(text);
  uint64_t length = stream.GetLength();

  InputStream input(&stream);
  // Tries every length short of the whole; none may change the table.
  for (uint64_t cut = 0; cut < length; ++cut) {
    FileHandle part;
    part.WriteData(stream.Bytes().data(), static_cast<uint32_t>(cut));
    part.SeekFromStart(0);
    InputStream broken(&part);
    EXPECT_FALSE(LoadRuntimeFileTypes(broken)) << cut;
    EXPECT_TRUE(FindFileType("Old"));
  }
  stream.SeekFromStart(0);
  EXPECT_TRUE(LoadRuntimeFileTypes(input));
  EXPECT_FALSE(FindFileType("Old"));
  EXPECT_EQ(FileTypeOf("a.two", 0).Bytes(), "Two");
  // The destructor of types knows "Old" alone, so the loaded ones are taken out here.
  for (const char* name : {"One", "Two"}) RuntimeDeregisterFileType(string(name).storage());
}
}  // namespace
}  // namespace qz
