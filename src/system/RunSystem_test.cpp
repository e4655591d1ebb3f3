#include "system/RunSystem.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "application/ConsoleApplication.h"
#include "platform/display/Display.h"
#include "platform/toolbox/Events.h"
#include "platform/toolbox/LocalizedStrings.h"
#include "platform/toolbox/TextEncodingConverter.h"
#include "qzruntime/system/Keyboard.h"
#include "qzruntime/system/NetworkInterface.h"
#include "qzruntime/system/RunSystem.h"
#include "qzruntime/system/screens.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "support/Caught.h"
#include "support/Environment.h"
#include "support/InChild.h"
#include "support/XServer.h"

namespace qz {
namespace {
TEST(System, ReadsItsEnvironment) {
  const Environment variable("QZ_TEST", "");
  const auto read = [](const char* name) {
    return string::Adopt(SystemGetEnvVariable(nullptr, string(name).storage()));
  };
  for (const auto& [text, encoding] : {std::pair("plain", kASCII), std::pair("gr\xC3\xBC\xC3\x9F", kUTF8)}) {
    SystemSetEnvVariable(nullptr, string("QZ_TEST").storage(), string(text, kUTF8).storage());
    EXPECT_EQ(read("QZ_TEST").Bytes(), text);
    EXPECT_EQ(read("QZ_TEST").Encoding(), encoding);
  }
  SystemSetEnvVariable(nullptr, nullptr, string("x").storage());
  EXPECT_TRUE(read("").empty());
  const auto line = string::Adopt(SystemGetCommandLine(nullptr)), again = string::Adopt(SystemGetCommandLine(nullptr));
  EXPECT_NE(line.Bytes().find("tests"), std::string_view::npos);
  EXPECT_EQ(line.storage(), again.storage());
}

TEST(System, AnswersWhatItKnows) {
  int32_t answer = 5;
  EXPECT_TRUE(systemGestalt(nullptr, string("sysv").storage(), &answer));
  EXPECT_EQ(answer, 0x1040);
  EXPECT_FALSE(systemGestalt(nullptr, string("none").storage(), &answer));
  EXPECT_EQ(answer, 0);
  EXPECT_FALSE(SystemGetPenButton(nullptr, 32) || SystemGetPenButton(nullptr, -1));
  const int32_t count = SystemGetNetworkInterfaceCount(nullptr, 0);
  for (int32_t index : {-2, -1, 0, count - 1, count})
    EXPECT_EQ(Caught([&] { Object::Adopt(GetNetworkInterfaceObject(nullptr, index)); }),
              index < -1 || index >= count ? "OutOfBoundsException" : "")
        << index;
}

// A user of Austria finds "de" where there is no "de_AT", and whoever reads neither finds English.
TEST(LocalizedStrings, ComeInTheUsersLanguage) {
  const std::filesystem::path folder = std::filesystem::read_symlink("/proc/self/exe").parent_path();
  const auto write = [&](const std::string& language, std::string_view bytes) {
    std::filesystem::create_directory(folder / (language + ".lproj"));
    std::ofstream(folder / (language + ".lproj") / "Localizable.strings", std::ios::binary) << bytes;
  };
  write("x1", "/* \" */ \"Yes\" = \"J\xC3\xA4\"; // no\nNo=\"N\\\"\\U00e9\";");
  write("x2", std::string_view("\xFF\xFEY\0e\0s\0=\0\"\0\x16\x04\"\0;\0", 18));
  write("x3", "\"Yes\" = \"");
  const auto find = [](const char* languages, const char* key) {
    const Environment language("LANGUAGE", languages);
    return std::string(
        string::Adopt(SystemGetLocalizedString(nullptr, string(key).storage(), string("default").storage())).Bytes());
  };
  EXPECT_EQ(find("x9:x1_AT.UTF-8:x2", "Yes"), "J\xC3\xA4");
  EXPECT_EQ(find("x1", "No"), "N\"\xC3\xA9");
  EXPECT_EQ(find("x1", "Perhaps"), "default");
  EXPECT_EQ(find("x2", "Yes"), "\xD0\x96");
  EXPECT_EQ(find("x3", "Yes"), "default") << "a broken file";
  EXPECT_EQ(find("x9", "Yes"), "default");
  for (const char* language : {"x1", "x2", "x3"})
    std::filesystem::remove_all(folder / (std::string(language) + ".lproj"));
}

TEST(Screens, BeginWithTheMainOne) {
  SetDisplay(NewMemoryDisplay({{{0, 0, 800, 600}, {0, 30, 800, 570}}, {{-400, 0, 400, 300}, {-400, 0, 400, 300}}}));
  EXPECT_EQ(getScreenCount(), 2);
  const auto main = Object::Adopt(getScreen(0)), other = Object::Adopt(getScreen(1));
  EXPECT_EQ(screenWidthGetter(main.get(), 0), 800);
  EXPECT_EQ(screenLeftGetter(other.get(), 0), -400);
  EXPECT_FALSE(getScreen(2) || getScreen(-1));
  SetDisplay(nullptr);
}

// Other tests have had windows, and keys that are still down.
void LeaveApplication() {
  for (Input::Kind kind : {Input::kActivated, Input::kDeactivated, Input::kDeactivated})
    TheDisplay().Post({.kind = kind});
  while (ReceiveNextEvent({})) continue;
}

TEST(Keyboard, KnowsKeysByWhatTheyType) {
  SetDisplay(NewMemoryDisplay(100, 100));
  LeaveApplication();
  const std::pair<int32_t, const char*> names[] = {{53, "Esc"}, {52, "Enter"}, {76, "Enter"}, {0, "a"},
                                                   {18, "1"},   {10, "\xA4"},  {126, "Up"},   {127, ""}};
  for (auto& [code, name] : names) EXPECT_EQ(string::Adopt(keyboardKeyName(nullptr, code)).Bytes(), name) << code;

  TheDisplay().Post({.kind = Input::kKeyUp, .key = 's'});  // other tests may have left it held
  TheDisplay().Post({.kind = Input::kKey, .key = 'a', .text = "a"});
  for (int i = 0; i < 20; ++i) keyboardAsyncKeyDown(nullptr, 0);  // as a game does
  EXPECT_TRUE(keyboardAsyncKeyDown(nullptr, 0));
  EXPECT_TRUE(keyboardAsyncKeyDown(nullptr, 0x10005)) << "with the code of another platform";
  EXPECT_FALSE(keyboardAsyncKeyDown(nullptr, 1) || keyboardAsyncKeyDown(nullptr, 200));
  EXPECT_EQ(Caught([] { keyboardAsyncKeyDown(nullptr, -1); }), "OutOfBoundsException");
  TheDisplay().Post({.kind = Input::kKeyUp, .key = 'a'});
  constexpr uint32_t kCyrillicEf = 0x6C6;
  TheDisplay().Post({.kind = Input::kKey, .key = kCyrillicEf, .place = 'a', .text = "\xD1\x84"});
  for (int i = 0; i < 20; ++i) keyboardAsyncKeyDown(nullptr, 0);
  EXPECT_TRUE(keyboardAsyncKeyDown(nullptr, 0)) << "by its place";
  TheDisplay().Post({.kind = Input::kKeyUp, .key = kCyrillicEf, .place = 'a'});
  for (int i = 0; i < 20; ++i) keyboardAsyncKeyDown(nullptr, 0);
  SetDisplay(nullptr);
}

// As in App.Open, before there is a window.
TEST(SystemOnAScreen, AsksTheServer) {
  XServer server;
  SetDisplay(NewX11Display());
  LeaveApplication();
  server.Run("setxkbmap us,ru,gr; xdotool mousemove 300 200 keydown Shift_L keydown x");
  EXPECT_TRUE(asyncModifierKeyGetter(nullptr, 0x200));
  EXPECT_FALSE(asyncModifierKeyGetter(nullptr, 0x800));
  EXPECT_TRUE(keyboardAsyncKeyDown(nullptr, 7));
  EXPECT_EQ(getMouseX(nullptr, 0), 300);
  EXPECT_FALSE(getMouseDown(nullptr, 0));
  server.Run("xdotool mousedown 1");
  EXPECT_TRUE(getMouseDown(nullptr, 0)) << "in another program's window";
  server.Run("xdotool mouseup 1");
  EXPECT_FALSE(getMouseDown(nullptr, 0));
  server.Run("xdotool keyup x keyup Shift_L");
  EXPECT_FALSE(asyncModifierKeyGetter(nullptr, 0x200));

  for (const char* layout : {"ru", "gr", "il"}) {  // alone
    server.Run(std::string("setxkbmap ") + layout + "; xdotool keydown 38 keydown 53");
    EXPECT_TRUE(keyboardAsyncKeyDown(nullptr, 0) && keyboardAsyncKeyDown(nullptr, 7)) << layout;
    server.Run("xdotool keyup 38 keyup 53");
    EXPECT_FALSE(keyboardAsyncKeyDown(nullptr, 0)) << layout;
  }
  server.Run("setxkbmap us,ru,gr");

  // A window has the keys for a while.
  const auto receive = [](EventTypeSpec wanted) {
    EventRef event;
    do event = ReceiveNextEvent(Clock::Now() + std::chrono::seconds(10));
    while (event && !event->Is(wanted));
    EXPECT_TRUE(event);
  };
  server.Run("xdotool keydown a");
  std::unique_ptr<Frame> frame = TheDisplay().MakeFrame({.bounds = {100, 100, 300, 200}});
  frame->Show(true);
  receive(kWindowActivated);
  server.Run("xdotool keydown x");
  receive(kKeyPressed);
  EXPECT_TRUE(keyboardAsyncKeyDown(nullptr, 0) && keyboardAsyncKeyDown(nullptr, 7));
  for (int i = 0; i < 4; ++i) {  // Num Lock is on, then off again; Shift takes it back
    constexpr int32_t kKeypad7 = 89, kHome = 115;
    const std::string shift = i < 2 ? "" : " keydown 50", noShift = i < 2 ? "" : " keyup 50";
    server.Run("xdotool key Num_Lock" + shift + " keydown 79");
    receive(kKeyPressed);
    EXPECT_TRUE(keyboardAsyncKeyDown(nullptr, i == 0 ? kKeypad7 : kHome)) << i;
    server.Run("xdotool" + noShift + " key Num_Lock keyup 79 key Num_Lock");
    receive(kKeyReleased);
    EXPECT_FALSE(keyboardAsyncKeyDown(nullptr, kKeypad7) || keyboardAsyncKeyDown(nullptr, kHome)) << i;
  }
  frame.reset();
  server.Run("xdotool keyup a keyup x");
  EXPECT_FALSE(keyboardAsyncKeyDown(nullptr, 0) || keyboardAsyncKeyDown(nullptr, 7));

  EXPECT_EQ(systemGetKeyScript(nullptr, 0), 0);
  for (const auto& [wanted, chosen] : {std::pair(7, 7), std::pair(5, 7), std::pair(6, 6), std::pair(0, 0)}) {
    systemSetKeyScript(nullptr, 0, wanted);
    EXPECT_EQ(systemGetKeyScript(nullptr, 0), chosen) << wanted;
  }
  SetDisplay(nullptr);
}

TEST(SystemOfAConsoleApplication, OpensNoDisplay) {
  const Ended ended = InChild([] {
    SetConsoleApplicationObject(RuntimeNewObject(LookupObjectDefinition(ConsoleApplicationClass())));
    setenv("QZ_DISPLAY", "x11", 1);
    unsetenv("DISPLAY");
    printf("%d %d %d %d %d %d", getScreenCount(), getScreen(0) != nullptr, getMouseX(nullptr, 0),
           systemGetKeyScript(nullptr, 0), systemPixel(nullptr, 1, 1), asyncModifierKeyGetter(nullptr, 0x200));
  });
  EXPECT_EQ(ended.output, "0 0 0 0 0 0");
  EXPECT_EQ(ended.errors, "");
}
}  // namespace
}  // namespace qz
