#include "controls/PushButton.h"

#include "controls/OSControl.h"
#include "controls/RuntimePushButton.h"
#include "controls/ThreedControl.h"
#include "platform/toolbox/Palette.h"
#include "qzruntime/controls/RuntimePushButton.h"
#include "qzruntime/controls/ThreedControl.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "runtime/notifiers.h"
#include "support/ControlWindow.h"
#include "support/Subclass.h"

namespace qz {
namespace {
std::string log;
std::map<std::string, std::function<void(RuntimeObject*)>> handlers;  // by what is told
uint8_t takesClicks;

void Tell(RuntimeObject* self, const std::string& what) {
  log += what + " ";
  if (auto found = handlers.find(what); found != handlers.end()) found->second(self);
}

RuntimeClass* ButtonClass() {
  static RuntimeClass* const buttons =
      Subclass("BigButton", PushButtonClass(),
               {On(PushButtonHooks.Action, [](RuntimeObject* self) { Tell(self, "Action"); }),
                On(PushButtonHooks.MouseDown,
                   [](RuntimeObject* self, int32_t x, int32_t y) {
                     Tell(self, "Down" + std::to_string(x) + "," + std::to_string(y));
                     return takesClicks;
                   }),
                On(PushButtonHooks.MouseUp, [](RuntimeObject* self, int32_t x, int32_t y) -> uint8_t {
                  Tell(self, "Up" + std::to_string(x) + "," + std::to_string(y));
                  return 0;
                })});
  return buttons;
}

void Ring(RuntimeObject* bell) { Tell(bell, "Bell"); }
RuntimeObject* NewReceiver() {
  static ObjectDefinition* const definition = Define({.name = "Bell",
                                                      .objectSize = sizeof(RuntimeObject),
                                                      .methods = {Method<Ring>("PerformAction()")},
                                                      .interfaces = {ActionNotificationReceiverClass()}});
  return CreateInstance(definition);
}

// A button that covers {20, 10, 50, 110}.
class Buttons : public ControlWindow, public testing::WithParamInterface<bool> {
 protected:
  void SetUp() override {
    ControlWindow::SetUp();
    log.clear();
    takesClicks = 0;
  }
  void TearDown() override {
    handlers.clear();
    if (button) RuntimeUnlockObject(button);
    ControlWindow::TearDown();
    drawsControlsItself = false;
    ThreedShutdown();
  }
  void Make() { button = ControlWindow::Make(ButtonClass(), {20, 10, 50, 110}).Detach(); }
  void Add() { ControlWindow::Add(Object(button), "OK"); }
  void MakeAndAdd() { Make(), Add(); }
  std::string Click(int x, int y, int releaseX, int releaseY) {
    log.clear();
    Post(Input::kDown, x, y);
    Post(Input::kMove, releaseX, releaseY);
    Post(Input::kUp, releaseX, releaseY);
    Yield();
    return log;
  }
  std::string Click() { return Click(30, 30, 31, 31); }
  std::string Type(uint32_t key, uint32_t held = 0) {
    log.clear();
    TheDisplay().Post({.kind = Input::kKey, .held = held, .key = key});
    Yield();
    return log;
  }

  RuntimeObject* button = nullptr;
};

// In both looks.
INSTANTIATE_TEST_SUITE_P(, Buttons, testing::Bool());

TEST_P(Buttons, TellOfClicks) {
  drawsControlsItself = GetParam();
  MakeAndAdd();
  EXPECT_EQ(Click(), "Down20,10 Action ");
  EXPECT_EQ(Click(30, 30, 5, 5), "Down20,10 ") << "released beside it";
  EXPECT_EQ(Click(5, 5, 30, 30), "") << "pressed beside it";

  auto receiver = Object::Adopt(NewReceiver());
  pbAddActionNotificationReceiver(button, receiver.get());
  pbAddActionNotificationReceiver(button, receiver.get());
  EXPECT_EQ(Click(), "Down20,10 Bell Bell Action ");
  pbRemoveActionNotificationReceiver(button, receiver.get());
  EXPECT_EQ(Click(), "Down20,10 Bell Action ");

  PaneOf(button)->HandleAction(SubPane::kDisable);
  EXPECT_EQ(Click(), "");
  PaneOf(button)->HandleAction(SubPane::kEnable);
  PaneOf(button)->MovePane({60, 10, 90, 110});
  EXPECT_EQ(Click(), "");
  EXPECT_NE(Click(30, 70, 30, 70), "");
}

TEST_F(Buttons, LeaveClicksToTheApplication) {
  MakeAndAdd();
  takesClicks = 1;
  EXPECT_EQ(Click(), "Down20,10 Up21,11 ");
  EXPECT_EQ(Click(30, 30, 5, 5), "Down20,10 Up-5,-15 ");
}

TEST_P(Buttons, AnswerKeysAndPushes) {
  constexpr uint32_t kReturn = 0xFF0D, kEnter = 0xFF8D, kEscape = 0xFF1B;
  drawsControlsItself = GetParam();
  MakeAndAdd();
  EXPECT_EQ(Type(kReturn), "");
  pushButtonDefaultSetter(button, 0, 1);
  EXPECT_EQ(Type(kReturn) + Type(kEnter) + Type(kEscape), "Action Action ");
  pushButtonDefaultSetter(button, 0, 0);
  pushButtonCancelSetter(button, 0, 1);
  EXPECT_EQ(Type(kReturn) + Type(kEscape) + Type('.', Input::kControl), "Action Action ");

  log.clear();
  const Clock::Span begun = Clock::Now();
  pushButtonPush(button);
  EXPECT_EQ(log, "Action ");
  EXPECT_GE(Clock::Now() - begun, std::chrono::milliseconds(100)) << "it can be seen";

  for (auto [disable, enable] : {std::pair{SubPane::kDisable, SubPane::kEnable}, {SubPane::kHide, SubPane::kShow}}) {
    PaneOf(button)->HandleAction(disable);
    EXPECT_EQ(Type(kEscape), "");
    PaneOf(button)->HandleAction(enable);
    EXPECT_EQ(Type(kEscape), "Action ");
  }
  PaneOf(button)->HandleAction(SubPane::kDisable);
  log.clear();
  pushButtonPush(button);
  EXPECT_EQ(log, "");
}

TEST_P(Buttons, MayEndInTheirHandlers) {
  for (const char* event : {"Bell", "Action", "Down20,10", "Up21,11"}) {
    for (bool closesWindow : {false, true}) {
      SCOPED_TRACE(event);
      drawsControlsItself = GetParam();
      MakeAndAdd();
      auto receiver = Object::Adopt(NewReceiver());
      pbAddActionNotificationReceiver(button, receiver.get());
      takesClicks = event[0] == 'U';
      handlers[event] = [&](RuntimeObject*) { closesWindow ? RuntimeCloseWindow(window) : PaneOf(button)->Close(); };
      const std::string told = Click();
      EXPECT_TRUE(told.ends_with(event + std::string(" "))) << told << ": nothing follows";
      handlers.clear();
      RuntimeUnlockObject(std::exchange(button, nullptr));
      TearDown();
      SetUp();
    }
  }
}

TEST_F(Buttons, ShowWhatIsStored) {
  Make();
  pushButtonTitleSetter(button, 0, string("Save && &Quit").storage());
  pushButtonDefaultSetter(button, 0, 1);
  pushButtonTextFontSetter(button, 0, string("System").storage());
  pushButtonTextSizeSetter(button, 0, 70000);  // 16 bits are kept
  pushButtonBoldSetter(button, 0, 1);
  pushButtonPush(button);
  EXPECT_EQ(pushButtonTextSizeGetter(button, 0), 4464);
  EXPECT_EQ(pushButtonTitleGetter(nullptr, 0), nullptr);
  pushButtonTextSizeSetter(button, 0, 0);
  Add();
  EXPECT_EQ(log, "") << "nothing of this is an event";

  auto* pane = PaneOf<OSControl>(button);
  EXPECT_EQ(Bytes(pane->getTitle().storage()), "Save & Quit");
  EXPECT_EQ(Bytes(string::Adopt(pushButtonTitleGetter(button, 0)).storage()), "Save && &Quit");
  EXPECT_EQ(ColorAt(15, 25), theme::kAccent);
  pushButtonTitleSetter(button, 0, string("&No").storage());
  EXPECT_EQ(Bytes(pane->getTitle().storage()), "No");
  pushButtonDefaultSetter(button, 0, 0);
  Yield();
  EXPECT_EQ(ColorAt(15, 25), theme::kButton);
  PaneOf(button)->HandleAction(SubPane::kDisable);
  Yield();
  EXPECT_EQ(ColorAt(15, 25), theme::kWindow);
  PaneOf(button)->HandleAction(SubPane::kHide);
  Yield();
  EXPECT_EQ(ColorAt(60, 20), theme::kWindow) << "not its line";
}
}  // namespace
}  // namespace qz
