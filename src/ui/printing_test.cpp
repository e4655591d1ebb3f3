/*
 * Checks printing from the measures of the paper to the finished PDF. A dialog doesn't return
 * before it is answered, so a test posts its keys first and opens the printer afterwards. What is
 * drawn on the Graphics goes into a job, of which there is one at a time. The job ends when the
 * Graphics is released or ShutdownPrinter() is called, and only then can its file be read.
 * PrintService gives some of the tests a printer that refuses jobs.
 */
#include "qzruntime/ui/printing.h"

#include <gtest/gtest.h>

#include <chrono>
#include <filesystem>
#include <fstream>

#include "graphics/printing.h"
#include "platform/toolbox/Printing.h"
#include "qzruntime/graphics/RuntimeGraphics.h"
#include "qzruntime/graphics/runPicture.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/backgroundTask.h"
#include "support/ControlWindow.h"
#include "support/PrintService.h"
#include "support/TestFolder.h"
#include "ui/PrintDialogs.h"
#include "ui/PrinterSetup.h"

namespace qz {
namespace {
int32_t Info(const Object& setup, intptr_t index) { return printerSetupInfoGetter(setup.get(), index); }
Object NewSetup() { return Object::Adopt(CreateInstance(PrinterSetupClass())); }

TEST(PrinterSetup, KnowsThePaper) {
  const Object setup = NewSetup();
  // The paper is 595 points wide: 18 less on each side leave 559, and its edge lies at -18. Down,
  // 841 less 36 are 805.
  printerSetupStringSetter(setup.get(), 0, string(PageFormat{.paper = 1}.Flatten(), kUnknownEncoding).storage());  // A4
  EXPECT_EQ(Info(setup, 0), 72);
  EXPECT_EQ(Info(setup, 2), 0);
  EXPECT_EQ(Info(setup, 4), 559);
  EXPECT_EQ(Info(setup, 5), 805);
  EXPECT_EQ(Info(setup, 6), -18);
  EXPECT_EQ(Info(setup, 8), 595);

  printerSetupSetLandscape(setup.get(), 0, true);
  EXPECT_EQ(Info(setup, 5), 559);
  const string kept = string::Adopt(printerSetupStringGetter(setup.get(), 0));
  const Object other = NewSetup();
  printerSetupStringSetter(other.get(), 0, kept.storage());
  EXPECT_TRUE(printerSetupGetLandscape(other.get(), 0));
  // Each shorter piece of the string, the empty one included, has to leave the setup landscape.
  for (size_t length = 0; length < kept.Bytes().size(); ++length)
    printerSetupStringSetter(other.get(), 0, string(kept.Bytes().substr(0, length), kUnknownEncoding).storage());
  EXPECT_TRUE(printerSetupGetLandscape(other.get(), 0));

  // down, across, what it comes to
  for (auto [down, across, want] : {std::tuple(300, 600, 300), {10, 20, 72}, {0, 0, 1200}, {299, 1200, 150}}) {
    // The limits are set before the string, and the lower one counts: 299 and 1200 come to 150,
    // since 300 would be too much. It doesn't go below 72, and two zeros set no limit.
    printerSetupMaxResSetter(setup.get(), 10, down);
    printerSetupMaxResSetter(setup.get(), 11, across);
    printerSetupStringSetter(setup.get(), 0, kept.storage());
    EXPECT_EQ(Info(setup, 0), want);
    EXPECT_EQ(Info(setup, 1), want);
  }
  EXPECT_EQ(Info(setup, 12), 0);
}

TEST(Printers, AreAskedForSecondsAtMost) {
  PrintService(true).Use([] {
    ASSERT_EQ(Printers().size(), 1u);
    EXPECT_EQ(Printers()[0].name, "Paper");
    // The answer is what the printer complains of; an empty text would mean that it took the job.
    EXPECT_EQ(SendToPrinter("Paper", "/dev/null", "Nothing", 1, {}), "It takes no jobs.");
  });
  PrintService(false).Use([] {
    const auto before = std::chrono::steady_clock::now();
    EXPECT_NE(SendToPrinter("Paper", "/dev/null", "Nothing", 1, {}), "");
    EXPECT_LT(std::chrono::steady_clock::now() - before, std::chrono::seconds(15));
  });
}

class Printing : public ControlWindow {
 protected:
  void Answer(const std::string& keys) {
    for (char each : keys) {
      // Return and Escape have key codes above 0xFF00 and carry no text; a plain letter is its own
      // code.
      const auto key = static_cast<uint32_t>(each == '\r' ? 0xFF0D : each == '\x1B' ? 0xFF1B : each);
      TheDisplay().Post({.kind = Input::kKey, .key = key, .text = key < 0xFF00 ? std::string(1, each) : ""});
      TheDisplay().Post({.kind = Input::kKeyUp, .key = key});
    }
  }
  // Answers 0 for a file that is missing or no whole PDF, which lets a test see that a job is
  // still open. The 7 skips "/Count " itself.
  static int CountPages(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    const std::string pdf{std::istreambuf_iterator<char>(file), {}};
    const size_t count = pdf.find("/Count ");
    return pdf.starts_with("%PDF") && count != pdf.npos ? std::stoi(pdf.substr(count + 7)) : 0;
  }
  const TestFolder folder;
};

TEST_F(Printing, MakesPagesOfAPDF) {
  const std::string path = folder / "pages.pdf";
  Answer("\r" + path + "\r");
  Object graphics = Object::Adopt(RuntimeOpenPrinterDialog(nullptr, nullptr));
  ASSERT_TRUE(graphics);
  EXPECT_EQ(graphicsCopiesGetter(graphics.get(), 0), 1);
  EXPECT_EQ(graphicsLastPageGetter(graphics.get(), 0), 32767);
  EXPECT_GT(graphicsWidthGetter(graphics.get(), 0), 500);
  RuntimeGraphicsDrawString(graphics.get(), string("One").storage(), 20, 20, 0);
  EXPECT_EQ(graphicsPixelGetter(graphics.get(), 20, 20), 0xFFFFFFu) << "paper has none";
  RuntimeGraphicsNextPage(graphics.get());
  RuntimeGraphicsNextPage(graphics.get());
  EXPECT_EQ(RuntimeOpenPrinterDialog(nullptr, nullptr), nullptr) << "one is open";
  EXPECT_EQ(CountPages(path), 0);
  // Releasing the Graphics destroys its pane, which ends the job and puts the file in its place.
  // Two steps on from the first page made three.
  graphics = Object();
  EXPECT_EQ(CountPages(path), 3);

  Answer("\x1B");
  EXPECT_EQ(RuntimeOpenPrinterDialog(nullptr, window), nullptr);
  Answer("\r" + (folder / "late.pdf") + "\r");
  graphics = Object::Adopt(RuntimeOpenPrinterDialog(nullptr, window));
  ASSERT_TRUE(graphics);
  // Ends the job under a Graphics that is still held. From here on its pane has no port, and its
  // NextPage() returns at once.
  ShutdownPrinter();
  EXPECT_EQ(CountPages(folder / "late.pdf"), 1);
  RuntimeGraphicsFillRect(graphics.get(), 0, 0, 10, 10);  // nothing is there any more
  RuntimeGraphicsNextPage(graphics.get());
}

TEST_F(Printing, KeepsLettersAndEdgesAsTheyAre) {
  const std::string path = folder / "page.pdf";
  Answer("\r" + path + "\r");
  Object graphics = Object::Adopt(RuntimeOpenPrinterDialog(nullptr, nullptr));
  ASSERT_TRUE(graphics);
  // A hundred letters make rounding visible: if each were off by 0.3, the line would be off by 30,
  // where 1 is allowed.
  auto widthAt = [&](int32_t size) {
    graphicsTextSizeSetter(graphics.get(), 0, size);
    return RuntimeGraphicsStringWidth(graphics.get(), string(std::string(100, 'e'), kASCII).storage());
  };
  EXPECT_NEAR(widthAt(12), widthAt(120) / 10, 1);

  // Enlarged, it has no darker edge than its own colours.
  const Object picture = Object::Adopt(newPicture(10, 10, 32));
  const Object inside = Object::Adopt(pictureGraphicsGetter(picture.get(), 0));
  graphicsForeColorSetter(inside.get(), 0, 0xFFFF00);
  RuntimeGraphicsFillRect(inside.get(), 3, 3, 4, 4);
  pictureTransparentSetter(picture.get(), 0, 1);
  RuntimeGraphicsDrawPicture(graphics.get(), picture.get(), 20, 20, 100, 100, 0, 0, 10, 10);
  graphics = Object();
  // At 72 dots to the inch a point is a pixel, so the square of 4 by 4, enlarged ten times, covers
  // about 1600 of them.
  ASSERT_EQ(system(("pdftoppm -r 72 -singlefile " + path + " " + (folder / "page")).c_str()), 0);
  std::ifstream file(folder / "page.ppm", std::ios::binary);
  int width = 0, height = 0, most = 0;
  std::string mark;
  file >> mark >> width >> height >> most;
  // A single white space ends the header; the first pixel's bytes follow directly.
  file.get();
  int yellow = 0, darkest = 255;
  for (char color[3]; file.read(color, 3);) {
    // Yellow and white both have full red, so a lower value shows a darker edge. The cast keeps
    // 255 from being read as -1.
    darkest = std::min<int>(darkest, static_cast<uint8_t>(color[0]));
    yellow += color[2] == 0;
  }
  EXPECT_GT(yellow, 500);
  EXPECT_GT(darkest, 250);
}

TEST_F(Printing, SmoothsEnlargedPicturesInTheNewRenderer) {
  const Object picture = Object::Adopt(newPicture(40, 40, 32));
  const Object inside = Object::Adopt(pictureGraphicsGetter(picture.get(), 0));
  for (int32_t i = 0; i < 1600; ++i) graphicsPixelSetter(inside.get(), i % 40, i / 40, uint32_t(i) * 0x1357);
  for (const bool old : {true, false}) {
    const std::string path = folder / (old ? "old.pdf" : "new.pdf");
    Answer("\r" + path + "\r");
    const Object graphics = Object::Adopt(RuntimeOpenPrinterDialog(nullptr, nullptr));
    ASSERT_TRUE(graphics);
    graphicsUseOldRendererSetter(graphics.get(), 0, old);
    RuntimeGraphicsDrawPicture(graphics.get(), picture.get(), 20, 20, 200, 200, 0, 0, 40, 40);
    // The Graphics lives until the end of the round, so the job has to be ended here for the file
    // to be complete when it is read.
    ShutdownPrinter();
    std::ifstream file(path, std::ios::binary);
    const std::string pdf{std::istreambuf_iterator<char>(file), {}};
    EXPECT_EQ(pdf.find("/Interpolate true") == pdf.npos, old);
  }
}

TEST_F(Printing, SaysWhatCannotBeWritten) {
  const std::string locked = folder.Write("locked.pdf", "old");
  std::filesystem::permissions(locked, std::filesystem::perms(0444));
  for (const std::string& path : {std::string("/proc/none.pdf"), locked}) {
    Answer("\r" + path + "\r");
    if (path == locked) TheDisplay().Post({.kind = Input::kKey, .held = Input::kControl, .key = 'r', .text = "r"});
    // A failure is told later, through a pollable: it is waiting after the call, and Yield() shows
    // its message, which the posted Return closes.
    const bool wasPolling = HasPollable();
    EXPECT_EQ(RuntimeOpenPrinterDialog(nullptr, nullptr), nullptr) << path;
    EXPECT_FALSE(wasPolling);
    EXPECT_TRUE(HasPollable());
    Answer("\r");
    Yield();
    EXPECT_FALSE(HasPollable());
  }
  EXPECT_EQ(folder.Read("locked.pdf"), "old");
}

TEST_F(Printing, SendsCopiesOneAfterAnotherUnderTheApplicationsName) {
  const PrintService service(true);
  service.Use([&] {
    Answer("\r");
    // Nobody keeps the Graphics, so the job ends, and is sent, within this statement.
    ASSERT_TRUE(Object::Adopt(RuntimeOpenPrinterDialog(nullptr, nullptr)));
    Answer("\r");
    Yield();  // tells that the printer takes no jobs
  });
  using namespace std::string_literals;
  // \10 is octal, for the 8 letters of job-name. The job is named after the running program, so
  // this holds as long as that is called tests.
  for (const std::string& want : {"\0\10job-name\0\5tests"s, "\0\7collate\0\1\1"s})  // with their lengths
    EXPECT_NE(service.lastJob().find(want), std::string::npos) << want;
}

TEST_F(Printing, AsksForCopiesOfPaperAlone) {
  PrintService(true).Use([&] {
    // "x" copies, then "Print to File" from the menu, then the button
    constexpr uint32_t kTab = 0xFF09, kReturn = 0xFF0D, kDown = 0xFF54;
    for (uint32_t key :
         {kTab, kTab, uint32_t{'x'}, kTab, kTab, kTab, uint32_t{' '}, kDown, kReturn, kTab, kTab, kTab, kReturn})
      TheDisplay().Post({.kind = Input::kKey, .key = key, .text = key < 0xFF00 ? std::string(1, char(key)) : ""});
    Answer((folder / "copies.pdf") + "\r");
    // Only the order comes back. No job is begun, so there is no file to look for.
    const auto order = AskForPrinter(nullptr);
    ASSERT_TRUE(order);
    EXPECT_EQ(order->path, folder / "copies.pdf");
  });
}
}  // namespace
}  // namespace qz
