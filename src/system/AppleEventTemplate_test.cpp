#include "system/AppleEventTemplate.h"

#include <gtest/gtest.h>

#include "files/FolderItem.h"
#include "qzruntime/system/AppleEventTemplate.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "system/AppleEventObject.h"

namespace qz {
namespace {
Object Template(std::string_view text, uint32_t encoding = kUnknownEncoding) {
  auto made = Object::Adopt(CreateInstance(AppleEventTemplateClass()));
  *reinterpret_cast<stringStorage**>(made.get() + 1) = string(text, encoding).Detach();
  return made;
}
AEDesc Load(RuntimeObject* source) {
  auto record = Object::Adopt(CreateInstance(AppleEventRecordClass()));
  appleEventLoadFromTemplate(record.get(), source);
  return *DescriptorOf(record.get());
}
AEDesc Load(std::string_view text) { return Load(Template(text).get()); }

TEST(AppleEventTemplate, ReadsEachForm) {
  using namespace std::string_view_literals;
  struct {
    std::string_view line;
    OSType type;
    std::string_view data;
  } cases[] = {
      {"key TEXT \"Hello \"", "TEXT"_type, "Hello "},
      {"key TEXT \"", "TEXT"_type, ""},
      {"key\tqdpt<20,40>", "qdpt"_type, "\0\24\0\50"sv},
      {"key qdpt < 20 , 40, 50>", "qdpt"_type, "\0\24\0\50"sv},
      {"key qdpt <65537>", "qdpt"_type, "\0\1\0\0"sv},
      {"key type 'TEXT'", "type"_type, "TEXT"},
      {"key type 'ab'", "type"_type, "ab\0\0"sv},
      {"key long #3", "long"_type, "\0\0\0\3"sv},
      {"key long #-1", "long"_type, "\377\377\377\377"},
      {"key shor #70000", "shor"_type, "\x11\x70"},
      {"key null", "null"_type, ""},
      {"key", "????"_type, ""},
      {"key tdta $BINARY\r00FF\r\n 10A0 \n\nABC\n$End", "tdta"_type, "\0\377\20\240\253\300"sv},
      {"key tdta $binary\nabF", "tdta"_type, "\0\360"sv},
      {"  key tdta \"1\"\nkey tdta \"2\"\nkey tdta what\n}\nkey tdta \"3\"", "tdta"_type, "2"},
  };
  for (auto& c : cases) {
    AEDesc read = Load(c.line);
    ASSERT_EQ(read.items.size(), 1u) << c.line;
    EXPECT_EQ(read.items[0].type, c.type) << c.line;
    EXPECT_EQ(read.items[0].data, c.data) << c.line;
    EXPECT_EQ(read.items[0].keyword >> 8, "key "_type >> 8) << c.line;
  }
  for (const char* nothing : {"", " \n\t\r\n", "key TEXT $name", "key TEXT what", "}\nkey TEXT \"x\""})
    EXPECT_TRUE(Load(nothing).items.empty()) << nothing;
  EXPECT_EQ(Load("ab").items[0].keyword, 0x61620000u);
}

TEST(AppleEventTemplate, NestsRecords) {
  AEDesc read =
      Load("one reco {\n two obj {\n thre long #3\n }\n four long #4\n}\nfive long #5\nsix reco {\nseve long #7");
  ASSERT_EQ(read.items.size(), 3u);
  const AEDesc* one = AEGetParam(read, "one "_type);
  EXPECT_EQ(AEGetParam(*one, "four"_type)->data.back(), 4);
  const AEDesc* two = AEGetParam(*one, "two "_type);
  EXPECT_EQ(two->type, "obj "_type);
  EXPECT_EQ(AEGetParam(*two, "thre"_type)->data.back(), 3);
  EXPECT_TRUE(AEGetParam(*AEGetParam(read, "six "_type), "seve"_type)) << "the end of the text closes it";

  std::string deep;
  for (int i = 0; i < 100'000; ++i) deep += "deep reco {\n";
  EXPECT_LE(Load(deep).depth, 100);
}

TEST(AppleEventTemplate, FillsPlaces) {
  Object source = Template("key TEXT $Name\nnumb shor $number\nfile TEXT $file\nnil  TEXT $nil");
  string name("name"), number("NUMBER"), file("file"), nil("nil"), value("Caf\xC3\xA9", kUTF8);
  auto item = Object::Adopt(NewFolderItem("/tmp"));
  aeTemplateSetIntParam(source.get(), name.storage(), 1);
  aeTemplateSetStringParam(source.get(), name.storage(), value.storage());
  aeTemplateSetStringParam(source.get(), number.storage(), value.storage());
  aeTemplateSetIntParam(source.get(), number.storage(), 70000);
  aeTemplateSetFolderItemParam(source.get(), file.storage(), item.get());
  aeTemplateSetFolderItemParam(source.get(), nil.storage(), nullptr);
  AEDesc read = Load(source.get());
  EXPECT_EQ(read.items.size(), 3u);
  EXPECT_EQ(AEGetParam(read, "key "_type)->data, "Caf\x8E");
  EXPECT_EQ(AEGetParam(read, "numb"_type)->data, "\x11\x70");
  EXPECT_EQ(AEGetParam(read, "file"_type)->type, "fss "_type) << "whatever the line says";
  EXPECT_EQ(AEGetParam(read, "file"_type)->data, "/tmp");
}

TEST(AppleEventTemplate, KeepsCharacters) {
  using namespace std::string_view_literals;
  struct {
    const char *type, *text;
    uint32_t encoding;
    OSType wantedType;
    std::string_view data;
  } cases[] = {{"TEXT", "\xC3\xA9", kUTF8, "TEXT"_type, "\x8E"},
               {"TEXT", "\xE6\x97\xA5", kUTF8, "utxt"_type, "\x65\xE5"},  // which the system's encoding doesn't have
               {"utxt", "\xC3\xA9", kUTF8, "utxt"_type, "\0\xE9"sv},
               {"tdta", "\xC3\xA9", kUTF8, "tdta"_type, "\xC3\xA9"},
               {"TEXT", "\xC3\xA9", kUnknownEncoding, "TEXT"_type, "\xC3\xA9"}};
  for (auto& c : cases) {
    const std::string type(c.type), text(c.text);
    Object source = Template("ours " + type + " \"" + text + "\"\nname " + type + " $name", c.encoding);
    aeTemplateSetStringParam(source.get(), string("name").storage(), string(text, c.encoding).storage());
    for (const AEDesc& each : Load(source.get()).items) {
      EXPECT_EQ(each.type, c.wantedType) << type << " " << c.encoding;
      EXPECT_EQ(each.data, c.data) << type << " " << c.encoding;
    }
  }
}
}  // namespace
}  // namespace qz
