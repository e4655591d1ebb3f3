#include "qzruntime/system/Clipboard.h"

#include <gtest/gtest.h>

#include "graphics/Shapes2D.h"
#include "graphics/pictutil.h"
#include "graphics/runPicture.h"
#include "platform/display/Display.h"
#include "platform/toolbox/Events.h"
#include "platform/toolbox/Scrap.h"
#include "qzruntime/graphics/RGBSurface.h"
#include "qzruntime/graphics/RuntimeGraphics.h"
#include "qzruntime/graphics/Shapes2D.h"
#include "qzruntime/graphics/runPicture.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "support/Drawn.h"
#include "support/InChild.h"
#include "support/TestFolder.h"
#include "support/XServer.h"
#include "system/Clipboard.h"

namespace qz {
namespace {
Object NewClipboard() { return Object::Adopt(CreateInstance(ClipboardClass())); }

class ClipboardObjects : public testing::Test {
 protected:
  void SetUp() override { SetDisplay(NewMemoryDisplay(400, 300)); }
  void TearDown() override { SetDisplay(nullptr); }

  static void SetText(const Object& clipboard, const string& text) {
    clipboardSetText(clipboard.get(), text.storage());
  }
  static void Add(const Object& clipboard, const std::string& data, const char* type) {
    clipboardAddMacData(clipboard.get(), string(data, kUnknownEncoding).storage(), string(type).storage());
  }
  std::string Text() const {
    const string text = string::Adopt(clipboardTextGetter(any.get(), 0));
    return std::string(text.GetUTF8String().Bytes());
  }
  std::string Data(const char* type) const {
    const string data = string::Adopt(clipboardMacData(any.get(), string(type).storage()));
    EXPECT_EQ(clipboardMacDataAvailable(any.get(), string(type).storage()), !data.empty());
    return std::string(data.Bytes());
  }
  static std::vector<std::string> SeenByOthers() {
    std::vector<std::string> types = TheDisplay().ClipboardTypes();
    std::erase_if(types, [](const std::string& type) { return type.starts_with("application/x-qzruntime-"); });
    return types;
  }
  const Object any = NewClipboard();
};

TEST_F(ClipboardObjects, BeginAnewWithTheirFirstWrite) {
  const Object first = NewClipboard(), second = NewClipboard();
  SetText(first, "one");
  Add(first, "more", "mine");
  clipboardPictureSetter(second.get(), 0, nullptr);
  SetText(first, "two");
  EXPECT_EQ(Text() + Data("mine"), "twomore") << "Nil is no write";
  Add(second, "other", "");
  EXPECT_EQ(Text() + Data("mine") + Data("????"), "other");
  EXPECT_FALSE(clipboardTextAvailable(any.get()));
}

TEST_F(ClipboardObjects, KnowTextsByTwoTypes) {
  struct {
    string text;
    std::string wide;
    const char* plain;
    std::string read;
  } cases[] = {{string("\xC3\xA4", kUTF8), {"\0\xE4", 2}, "\x8A", "\xC3\xA4"},
               {string("\x8A", kUnknownEncoding), {"\0\xE4", 2}, "\x8A", "\xC3\xA4"},
               {string("\xC3\xA4", kUnknownEncoding), {"\0\xE4", 2}, "\x8A", "\xC3\xA4"},
               {"", "", "", ""}};
  for (auto& c : cases) {
    SetText(NewClipboard(), c.text);
    EXPECT_EQ(Data("utxt"), c.wide) << c.read;
    EXPECT_EQ(Data("TEXT"), c.plain);
    EXPECT_EQ(Text(), c.read);
    EXPECT_EQ(clipboardTextAvailable(any.get()), !c.read.empty()) << "an empty one is none";
  }
  TheDisplay().SetClipboard({{"text/plain", "two\nlines"}});
  EXPECT_EQ(Text(), "two\rlines");
  EXPECT_EQ(string::Adopt(clipboardTextGetter(any.get(), 0)).Encoding(), kUTF8);
}

TEST_F(ClipboardObjects, ExchangePicturesAsPNG) {
  const Object picture = Object::Adopt(newPicture(7, 5, 32));
  clipboardPictureSetter(NewClipboard().get(), 0, picture.get());
  auto size = [&] {
    const Object pasted = Object::Adopt(clipboardPictureGetter(any.get(), 0));
    return pasted ? pictureWidthGetter(pasted.get(), 0) * 10 + pictureHeightGetter(pasted.get(), 0) : 0;
  };
  EXPECT_EQ(size(), 75);
  ASSERT_EQ(SeenByOthers(), std::vector<std::string>{"image/png"});
  const std::string image = *TheDisplay().Clipboard("image/png");
  EXPECT_TRUE(PictureFromBytes(image));

  TheDisplay().SetClipboard({{"image/png", image}});  // by another program
  EXPECT_TRUE(clipboardPictureAvailable(any.get()));
  EXPECT_EQ(size(), 75);
  for (const char* type : {"image/png", "text/html"}) {
    TheDisplay().SetClipboard({{type, "no picture"}});
    EXPECT_EQ(size(), 0);
  }
  Add(NewClipboard(), "no picture", "PICT");
  EXPECT_EQ(size(), 0);
}

// What was drawn with shapes stays sharp, and what lies behind it is seen, until the program draws into it.
TEST_F(ClipboardObjects, GivePicturesThatCanBeChanged) {
  const Object drawing = Object::Adopt(newPicture(4, 4, 0)),
               group = Object::Adopt(pictureGroup2DGetter(drawing.get(), 0)),
               square = Object::Adopt(CreateInstance(RectShapeClass()));
  auto& rect = *Instance<RectShape>(square.get());
  rect.shape.x = rect.shape.y = 1.5;
  rect.width = rect.height = 1;
  Group2DAppend(group.get(), square.get());
  clipboardPictureSetter(NewClipboard().get(), 0, drawing.get());
  const std::string copied = Data("PICT");

  auto paste = [&] { return Object::Adopt(clipboardPictureGetter(any.get(), 0)); };
  auto doubled = [](const Object& picture) {  // on red
    const Object page = Object::Adopt(newPicture(8, 8, 32)),
                 graphics = Object::Adopt(pictureGraphicsGetter(page.get(), 0));
    graphicsForeColorSetter(graphics.get(), 0, 0xFF0000);
    RuntimeGraphicsFillRect(graphics.get(), 0, 0, 8, 8);
    RuntimeGraphicsDrawPicture(graphics.get(), picture.get(), 0, 0, 8, 8, 0, 0, 4, 4);
    return Drawn(ImageOf(page.get())->World());
  };
  const char kSharp[] = "rrrrrrrr\nrrrrrrrr\nrr##rrrr\nrr##rrrr\nrrrrrrrr\nrrrrrrrr\nrrrrrrrr\nrrrrrrrr\n";
  for (const bool byPixel : {false, true}) {
    const Object picture = paste(), twin = Object::Adopt(pictureIndexedImage(picture.get(), 1));
    PictureHResSetter(picture.get(), 0, 144);
    EXPECT_EQ(PictureDepthGetter(picture.get(), 0), 32);
    const Object graphics = Object::Adopt(pictureGraphicsGetter(picture.get(), 0)),
                 surface = Object::Adopt(pictureRGBSurfaceGetter(picture.get(), 0));
    ASSERT_TRUE(graphics && surface);
    EXPECT_EQ(rgbSurfaceGetPixel(surface.get(), 1, 1), 0u);
    EXPECT_EQ(graphicsPixelGetter(graphics.get(), 0, 0), 0xFFFFFFu);
    EXPECT_EQ(doubled(picture), kSharp) << "it was only looked at";

    graphicsForeColorSetter(graphics.get(), 0, 0x00FF00);
    byPixel ? rgbSurfaceSetPixel(surface.get(), 3, 0, 0x00FF00) : RuntimeGraphicsFillRect(graphics.get(), 3, 0, 1, 1);
    for (const Object& each : {picture, twin})
      EXPECT_EQ(Drawn(ImageOf(each.get())->World()), "...g\n.#..\n....\n....\n") << byPixel;
    EXPECT_EQ(doubled(picture).find('r'), std::string::npos) << "it consists of pixels now";
    clipboardPictureSetter(NewClipboard().get(), 0, picture.get());
    EXPECT_EQ(Drawn(ImageOf(paste().get())->World()), "...g\n.#..\n....\n....\n") << "copied again";
    EXPECT_EQ(PictureHResGetter(paste().get(), 0), 144);
    Add(NewClipboard(), copied, "PICT");
  }
}

TEST_F(ClipboardObjects, KeepNumbersOfThisProcessToThemselves) {
  Add(NewClipboard(), "number", "hfs ");
  EXPECT_EQ(Data("hfs "), "number");
  for (const std::string& type : TheDisplay().ClipboardTypes()) EXPECT_EQ(TheDisplay().Clipboard(type), "");
}

// As in a service: what nobody shares stays in the program.
TEST_F(ClipboardObjects, NeedNoXServer) {
  const Ended ended = InChild([&] {
    SetDisplay(nullptr);
    unsetenv("QZ_DISPLAY");
    OutliveDisplay();
    EXPECT_EQ(Text(), "");
    EXPECT_FALSE(Object::Adopt(clipboardPictureGetter(any.get(), 0)));
    for (const char* place : {"", ":nowhere"}) {
      setenv("DISPLAY", place, 1);
      const Object clipboard = NewClipboard();
      SetText(clipboard, place);
      Add(clipboard, "more", "mine");
      EXPECT_EQ(Text() + Data("mine"), std::string(place) + "more");
    }

    XServer server;
    EXPECT_EQ(Text(), "") << "one has begun meanwhile, and its clipboard counts";
    SetText(NewClipboard(), "shared");
    EXPECT_EQ(TheDisplay().ClipboardTypes().front(), "text/plain");
    server.Kill();
    setenv("DISPLAY", ":nowhere", 1);  // a test beside this one may begin a server with the same number
    Input input;
    EXPECT_FALSE(TheDisplay().Next(input));
    EXPECT_EQ(Text(), "shared");
    SetText(NewClipboard(), "on its own");
    EXPECT_EQ(Text(), "on its own");

    const XServer next;
    EXPECT_EQ(Text(), "") << "the user is there again";
    SetText(NewClipboard(), "shared");
    EXPECT_EQ(TheDisplay().ClipboardTypes().front(), "text/plain");
  });
  EXPECT_EQ(ended.status, 0);
  EXPECT_EQ(ended.errors, "");
}

// As in a job of another user's: each question would leave a line in the log.
TEST_F(ClipboardObjects, SeldomAskAnXServerThatRefuses) {
  const Ended ended = InChild([&] {
    SetDisplay(nullptr);
    unsetenv("QZ_DISPLAY");
    setenv("XAUTHORITY", "/dev/null", 1);
    const TestFolder folder;
    const std::string key = "MIT-MAGIC-COOKIE-1", nobody("\1\0\0\0\0\0\0", 7);
    const XServer server(24, "-auth " + folder.Write("keys", nobody + char(key.size()) + key +
                                                                 std::string("\0\x10", 2) + key.substr(2)));
    for (const char* text : {"one", "two"}) {
      SetText(NewClipboard(), text);
      EXPECT_EQ(Text(), text);
    }
  });
  EXPECT_EQ(ended.status, 0);
  EXPECT_EQ(ended.errors.find("Auth"), ended.errors.rfind("Auth")) << ended.errors;
}
}  // namespace
}  // namespace qz
