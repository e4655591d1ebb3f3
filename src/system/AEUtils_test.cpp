#include "system/AEUtils.h"

#include <gtest/gtest.h>

#include "files/FileIO/FSSpecs.h"
#include "platform/toolbox/CFString.h"
#include "support/Alerts.h"
#include "system/AEWrapper.h"

namespace qz {
namespace {
AEDesc Text(std::string_view text) { return AECreateDesc("TEXT"_type, text); }

TEST(AEUtils, ReadsValues) {
  unsigned char text[8] = "\7unread";
  const AEDesc longText = Text("abcdefgh"), number = AECreateNumber<int32_t>("long"_type, -5);
  EXPECT_EQ(DescToPString(&longText, text, 3), 0);
  EXPECT_STREQ(reinterpret_cast<char*>(text), "\3abcead") << "as long as what was copied";
  EXPECT_EQ(DescToPString(&number, text, 7), 0);
  EXPECT_EQ(text[0], 2);

  OSType type = 1;
  const AEDesc shortData = Text("abc");
  EXPECT_EQ(DescToDescType(&shortData, &type), kAECoercionFail);
  EXPECT_EQ(type, 1u);
  EXPECT_EQ(DescToDescType(&longText, &type), 0);
  EXPECT_EQ(type, "abcd"_type);

  int32_t value = 0;
  EXPECT_EQ(DescToInteger(&number, &value), 0);
  EXPECT_EQ(value, -5) << "whole on its way through a type without a sign";
  EXPECT_EQ(DescToInteger(&longText, &value), kAECoercionFail);
  unsigned char truth = 0;
  const AEDesc isTrue = Text("True");
  EXPECT_EQ(DescToBoolean(&isTrue, &truth), 0);
  EXPECT_EQ(truth, 1);

  string read;
  EXPECT_EQ(DescToString(&number, &read), 0);
  EXPECT_EQ(read.Bytes(), "-5");
  const AEDesc nothing;
  EXPECT_EQ(DescToString(&nothing, &read), kAECoercionFail);
  EXPECT_EQ(DescToString(nullptr, &read), kAEWrongParameter);
  EXPECT_EQ(read.Bytes(), "-5");
}

TEST(AEUtils, ReadsFiles) {
  const AEDesc file = AECreateDesc(kFilePath, "/tmp/a b");
  FSSpec specification;
  std::string path;
  EXPECT_EQ(DescToFSSpec(&file, &specification), 0);
  EXPECT_EQ(PathOf(specification), "/tmp/a b");
  EXPECT_EQ(DescToAlias(&file, &path), 0);
  EXPECT_EQ(path, "/tmp/a b");

  auto url = [](const AEDesc& desc) {
    CFStringRef made = nullptr;
    EXPECT_EQ(DescToCFURL(&desc, &made), 0);
    string text;
    text.ConstructFromCFString(made);
    EXPECT_EQ(URLDescriptor(made).type, "furl"_type);
    std::string again = URLDescriptor(made).data;
    CFRelease(made);
    return std::string(text.Bytes()) + " " + again;
  };
  EXPECT_EQ(url(*AECoerceDesc(file, "furl"_type)), "file:///tmp/a%20b /tmp/a b");
  EXPECT_EQ(url(Text("http://example.com/a b")), "http://example.com/a%20b http://example.com/a%20b");
}

TEST(AEUtils, BuildsPropertySpecifiers) {
  AEDesc made;
  EXPECT_EQ(CreatePropSpecifier("docu"_type, 1, "pnam"_type, &made), 0);
  EXPECT_EQ(AEGetParam(made, "from"_type)->type, "obj "_type);
  EXPECT_EQ(CreatePropSpecifier("docu"_type, 1, 0, &made), 0);
  EXPECT_EQ(AEGetParam(made, "from"_type)->type, "null"_type);
  EXPECT_NE(CreatePropSpecifier("docu"_type, 1, 0, nullptr), 0);
  EXPECT_EQ(TakeAlerts().size(), 1u);
}

TEST(AEWrapper, SendsToThisProcess) {
  InstallAEHandler("Test"_type, "echo"_type, [](const AppleEvent& event, AppleEvent& reply) -> int32_t {
    const AEDesc* value = AEGetParam(event, kDirectParameter);
    return value ? AEPutParam(reply, kDirectParameter, *value) : kAEDescNotFound;
  });
  AEWrapper event("Test"_type, "echo"_type);
  EXPECT_EQ(event.Send(kAEDefaultTimeout, 0, 0), kAEDescNotFound);
  EXPECT_TRUE(event.reply());
  EXPECT_EQ(event.SetParameter(string(std::string_view("plain"), kMacRoman), kDirectParameter), 0);
  EXPECT_EQ(event.Send(kAEDefaultTimeout, 0, 0), 0);
  EXPECT_EQ(AEGetParam(*event.reply(), kDirectParameter)->type, "TEXT"_type);
  EXPECT_EQ(event.SetParameter(string(std::string_view("plain"), kUTF8), kDirectParameter), 0);
  EXPECT_EQ(event.Send(kAEDefaultTimeout, 0, 0), 0);
  EXPECT_EQ(AEGetParam(*event.reply(), kDirectParameter)->type, "utxt"_type);
  EXPECT_EQ(event.Send(kAEDefaultTimeout, kAENoReply, 0), 0);
  EXPECT_FALSE(event.reply());

  AEWrapper nobody("Test"_type, "echo"_type, "none"_type);
  EXPECT_FALSE(nobody.event());
  EXPECT_EQ(nobody.Send(kAEDefaultTimeout, 0, 0), kAEWrongParameter);
  EXPECT_EQ(nobody.SetParameter(Text("x"), kDirectParameter), kAEWrongParameter);
}
}  // namespace
}  // namespace qz
