#include "platform/toolbox/Resources.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <sstream>

#include "platform/process.h"
#include "support/FailingBuffer.h"
#include "support/OwnResources.h"

namespace qz {
namespace {
using namespace std::string_literals;

// A whole file: a background-only application's 'SIZE' resource -1, and string list 128 with "Yes" and "No".
const std::string kExample =
    "\0\0\0\x10\0\0\0\x23\0\0\0\x13\0\0\0\x46"s  // data from 16, map from 35; 19 and 70 bytes long
    "\0\0\0\2\4\0"s                              // data +0: 2 bytes
    "\0\0\0\x09\0\2\3Yes\2No"s                   // data +6: 9 bytes
    "\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0"s
    "\0\x1C\0\x46"s                       // map +24: types at +28, names at +70
    "\0\1"s                               // types +0: two types
    "SIZE\0\0\0\x12"s                     // one resource, listed at types +18
    "STR#\0\0\0\x1E"s                     // one resource, listed at types +30
    "\xFF\xFF\xFF\xFF\0\0\0\0\0\0\0\0"s   // -1, no name, no attributes, data +0
    "\0\x80\xFF\xFF\x20\0\0\6\0\0\0\0"s;  // 128, no name, attributes 0x20, data +6

ResourceFile FileOf(const std::string& bytes) {
  std::istringstream file(bytes);
  return ResourceFile(file);
}

std::optional<std::string> DataIn(const ResourceFile& file, OSType type, int16_t id) {
  const Resource* found = file.Find(type, id);
  return found ? std::optional(found->data) : std::nullopt;
}

TEST(Resources, AreFoundByTypeAndNumber) {
  ResourceFile file = FileOf(kExample);
  EXPECT_EQ(DataIn(file, "SIZE"_type, -1), "\4\0"s);
  EXPECT_EQ(DataIn(file, "SIZE"_type, 128), std::nullopt);
  EXPECT_EQ(DataIn(file, "PICT"_type, 128), std::nullopt);
  EXPECT_EQ(file.FindString(128, 1), "Yes");
  EXPECT_EQ(file.FindString(128, 2), "No");
  for (int index : {-1, 0, 3}) EXPECT_EQ(file.FindString(128, index), std::nullopt) << index;
  EXPECT_EQ(file.FindString(129, 1), std::nullopt);
}

// A wrong number may show other bytes of the file, never what lies outside it.
TEST(Resources, OfABrokenFileAreMissing) {
  for (size_t length = 0; length < kExample.size(); ++length)
    EXPECT_EQ(DataIn(FileOf(kExample.substr(0, length)), "SIZE"_type, -1), std::nullopt) << length;

  struct {
    size_t offset;
    const char* what;
  } cases[] = {{0, "data"},
               {4, "map"},
               {8, "length of the data"},
               {12, "length of the map"},
               {22, "length of the list"},
               {59, "type list"},
               {79, "reference list"},
               {98, "place in the data"}};
  for (auto& c : cases) {
    std::string broken = kExample;
    broken[c.offset] = '\x7F';
    EXPECT_EQ(FileOf(broken).FindString(128, 1), std::nullopt) << c.what;
  }
  std::string threeStrings = kExample;
  threeStrings[27] = 3;
  EXPECT_EQ(FileOf(threeStrings).FindString(128, 3), std::nullopt);
}

// Many types that share one list would make a resource of each: millions from a small file.
TEST(Resources, ShareNothing) {
  std::string twice = kExample;
  twice[72] = '\x1E';  // the list of the 'SIZE' resources is now that of the 'STR#' resources
  EXPECT_EQ(FileOf(twice).All().size(), 0u);
}

TEST(Resources, AreWrittenAsOtherSystemsReadThem) {
  ResourceFile file;
  file.Put("TEXT"_type, 128, kResourcePurgeable, "Hi", "abc");
  file.Put("SIZE"_type, -1, 0, "", "\4\0"s);
  std::string numbers = "\0\0\1\0\0\0\1\x0D\0\0\0\x0D\0\0\0\x49"s;  // 13 bytes at 256, 73 bytes at 269
  std::string want = numbers + std::string(240, '\0') +
                     "\0\0\0\2\4\0"s
                     "\0\0\0\3"s
                     "abc" +
                     numbers +
                     "\0\0\0\0\0\0\0\0\0\x1C\0\x46"s  // types at +28, names at +70
                     "\0\1SIZE\0\0\0\x12TEXT\0\0\0\x1E"s
                     "\xFF\xFF\xFF\xFF\0\0\0\0\0\0\0\0"s
                     "\0\x80\0\0\x20\0\0\6\0\0\0\0"s
                     "\2Hi"s;
  EXPECT_EQ(file.ToBytes(), want);

  auto again = ResourceFile::FromBytes(want);
  ASSERT_TRUE(again);
  const Resource* text = again->Find("TEXT"_type, 128);
  ASSERT_TRUE(text);
  EXPECT_EQ(text->name + "/" + text->data, "Hi/abc");
  EXPECT_EQ(text->attributes, kResourcePurgeable);
  EXPECT_EQ(ResourceFile::FromBytes(*ResourceFile().ToBytes())->All().size(), 0u);
}

// What doesn't fit is refused at once: nothing could save it.
TEST(Resources, FillAFile) {
  ResourceFile file;
  EXPECT_TRUE(file.Put("TEXT"_type, 1, 0, "", "old"));
  EXPECT_FALSE(file.Put("TEXT"_type, 1, 0, "", std::string(0x1000000, 'x')));
  EXPECT_EQ(DataIn(file, "TEXT"_type, 1), "old");
  EXPECT_TRUE(file.Put("TEXT"_type, 1, 0, "", std::string(0xFFFF00, 'x')));
  int16_t count = 0;
  while (file.Put("none"_type, count, 0, "", "")) ++count;
  EXPECT_EQ(count, (0x100 - 4) / 4);
  EXPECT_TRUE(file.ToBytes());

  ResourceFile many;
  count = 0;
  while (many.Put(count % 2 ? "odd "_type : "even"_type, count, 0, "", "")) ++count;
  EXPECT_GT(count, 5000);
  EXPECT_EQ(ResourceFile::FromBytes(many.ToBytes().value())->All().size(), static_cast<size_t>(count));
  ResourceFile named;
  count = 0;
  while (named.Put("TEXT"_type, count, 0, std::string(300, 'n'), "")) ++count;
  EXPECT_EQ(count, 255);
  EXPECT_EQ(ResourceFile::FromBytes(named.ToBytes().value())->Find("TEXT"_type, 254)->name, std::string(255, 'n'));
}

TEST(Resources, OfAnUnreadableFileAreMissing) {
  std::string big = kExample + std::string(100'000, '\0');
  for (int n = 1;; ++n) {
    FailingBuffer buffer(big, n);
    std::istream stream(&buffer);
    ResourceFile file(stream);
    EXPECT_EQ(file.Find("SIZE"_type, -1) != nullptr, !buffer.failed()) << n;
    if (!buffer.failed()) break;
  }
}

// Other test processes may start meanwhile and find the file too: it holds nothing that start-up asks for.
TEST(Resources, OfTheApplicationLieBesideIt) {
  std::string harmless = kExample;
  OwnResources own(harmless.replace(harmless.find("SIZE"), 4, "Test"));
  testing::GTEST_FLAG(death_test_style) = "threadsafe";  // a new process: this one may have read them already
  EXPECT_EXIT(exit(GetIndString(128, 2) == "No" && !Get1Resource("PICT"_type, 128) ? 0 : 1), testing::ExitedWithCode(0),
              "");
}
}  // namespace
}  // namespace qz
