#include "runtime/eventLayer.h"

#include <gtest/gtest.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <functional>
#include <string>

#include "platform/wait.h"
#include "runtime/eventPump.h"

namespace qz {
namespace {
struct Pane : SubPane {
  void HandleMouseDrag(int, int) override {}
  void HandleMouseUp(int x, int y) override { log += "up " + std::to_string(x) + "," + std::to_string(y) + " "; }
  bool HandleKeyPress(char character, int, int) override { return log += character, true; }
  bool HandleCmdKeyPress(char character, int, int) override { return log += std::string("cmd-") + character, true; }
  void GainedFocus() override { log += "gained "; }
  void LostFocus() override {
    log += "lost ";
    if (onLost) onLost();
  }
  void FocusIdle() override {}
  Point ToLocal(Point global) const override {
    return {static_cast<int16_t>(global.v - 1), static_cast<int16_t>(global.h - 2)};
  }

  std::string log;
  std::function<void()> onLost;
};

void Press(char character, uint32_t code, uint32_t modifiers = 0) {
  auto key = CreateEvent("keyb"_type, 1);
  key->Set("kchr"_type, character);
  key->Set("kcod"_type, code);
  key->Set("kmod"_type, modifiers);
  PostEventToQueue(std::move(key));
  EventPump(false);
  while (HandleEvents()) {
  }
}

class EventQueue : public testing::Test {
 protected:
  void SetUp() override { InstallEventQueue(); }
  void TearDown() override {
    ForgetPane(&first);
    ForgetPane(&second);
  }
  Pane first, second;
};

TEST_F(EventQueue, BringsKeysToTheFocus) {
  SetFocusPane(&first);
  Press('a', 0);
  Press('s', 1, kCommandKey);
  Press(16, 0x63);  // F3 copies
  EXPECT_EQ(first.log, "gained acmd-scmd-c");
}

TEST_F(EventQueue, KeepsNoSocketFromBeingSeen) {
  int descriptor = eventfd(1, 0);  // has something to read
  {
    Watched socket(descriptor);
    socket.Want(true, false);
    PostEventToQueue(CreateEvent("test"_type, 1));
    EventPump(true);
    EXPECT_TRUE(socket.CanRead());
  }
  close(descriptor);
}

TEST_F(EventQueue, FocusMovedMeanwhileCounts) {
  SetFocusPane(&first);
  first.onLost = [&] { SetFocusPane(&second); };
  SetFocusPane(nullptr);
  EXPECT_EQ(GetFocusPane(), &second);
  second.onLost = [&] { SetFocusPane(nullptr); };
  SetFocusPane(&first);
  EXPECT_EQ(GetFocusPane(), nullptr);
  EXPECT_EQ(first.log, "gained lost ");
}

TEST_F(EventQueue, MouseComesBackWhenTheButtonIsUp) {
  CaptureMouse(&first);
  CaptureMouse(&second);
  EXPECT_EQ(first.log, "up -2,-1 ");
  EXPECT_FALSE(AnyCaptureMouse());
  HandleEvents();
  EXPECT_EQ(GetCaptureMouse(), nullptr);
  EXPECT_EQ(second.log, "up -2,-1 ");
}

TEST_F(EventQueue, FiltersSeeEveryEvent) {
  static std::string seen;
  static bool on;
  auto filter = [](EventRecord* event, intptr_t value) {
    if (on) seen += std::to_string(event->what) + static_cast<char>(value);
  };
  [[maybe_unused]] static bool once =
      (InstallNativeEventFilter(filter, 'x'), InstallNativeEventFilter(filter, 'y'), true);
  seen.clear();
  on = true;
  Press('a', 0);
  on = false;
  EXPECT_EQ(seen.substr(0, 8), "3x3y0x0y");
}
}  // namespace
}  // namespace qz
