/*
 * Plays a user's part: the tests post clicks, moves and keys to a display and compare the commands
 * that come back. The fixture builds the menus, a window and a handler. Run passes what is queued
 * to HandleMenuEvent, the handler notes each choice in chosen, and Chosen takes the list and
 * empties it, so that checks in one test don't mix. PopUpMenuSelect answers its choice itself, so
 * there the input is posted before the call. The last test swaps the display in memory for a real
 * X server.
 */
#include "platform/toolbox/Menus.h"

#include <gtest/gtest.h>

#include "platform/display/Display.h"
#include "platform/toolbox/MenuStrip.h"
#include "platform/toolbox/OpenMenu.h"
#include "platform/toolbox/ThemeMenus.h"
#include "platform/toolbox/Windows.h"
#include "platform/wait.h"
#include "support/XServer.h"

namespace qz {
namespace {
// X keysyms. Those of plain letters and digits equal their ASCII codes, which is why Keys can be
// given 'q' beside these.
constexpr uint32_t kReturn = 0xFF0D, kEscape = 0xFF1B, kLeft = 0xFF51, kUp = 0xFF52, kRight = 0xFF53, kDown = 0xFF54,
                   kF5 = 0xFFC2, kF10 = 0xFFC7;

// A window in memory, and the bar File, Edit. Items are named by their commands.
struct Menus : testing::Test {
  // Must stay declared before file: members are initialised in this order, and file takes a copy
  // of this pointer. A test that changes recent thereby changes the submenu, too.
  MenuRef recent = std::make_shared<MenuRecord>(
      MenuRecord{.title = "Recent", .items = {{.text = "Letter", .command = 21}, {.text = "Notes", .command = 22}}});
  MenuRef file = std::make_shared<MenuRecord>(
      MenuRecord{.title = "File",
                 .items = {{.text = "New", .enabled = false, .command = 1},
                           {.text = "Open…", .key = {.character = 'o'}, .command = 2},
                           {.text = "Recent", .submenu = recent},
                           {.isSeparator = true},
                           {.text = "Quit", .key = {.character = 'q'}, .command = kQuitCommand}}});
  MenuRef edit = std::make_shared<MenuRecord>(
      MenuRecord{.title = "Edit",
                 .items = {{.text = "Copy", .checked = true, .key = {.character = 'c'}, .command = 11},
                           {.text = "Paste", .key = {.code = 96, .modifiers = MenuKey::kNoCommand}, .command = 12}}});
  WindowRef window = nullptr;
  EventTarget::HandlerRef handler = 0;
  std::vector<uint32_t> chosen;
  int used = 0;

  void SetUp() override {
    // Takes out what an earlier test left in the queue, before there is a new display and a window
    // that it could reach.
    while (ReceiveNextEvent(Clock::Now())) {
    }
    SetDisplay(NewMemoryDisplay(600, 400));
    handler =
        GetApplicationEventTarget().InstallEventHandler({kMenusOpening, kMenuItemChosen}, [this](SystemEvent& event) {
          // Counts how often the menus were opened, also when nothing is chosen. Events without a
          // choice add nothing to chosen.
          if (event.Is(kMenusOpening)) ++used;
          if (auto choice = event.Get<MenuChoice>("hcmd"_type)) chosen.push_back(choice->command);
          return kEventHandled;
        });
    SetMenuBar({file, edit});
    window = CreateNewWindow({.bounds = {100, 50, 300, 450}, .showsMenus = true});
    ShowWindow(window);
    Run();
  }
  // A test that has disposed of its window itself leaves null in window. The handler holds this
  // fixture's address, so it has to go before the fixture does, and the display goes last, after
  // the windows on it.
  void TearDown() override {
    if (window) DisposeWindow(window);
    UpdateMenuWindow(true, true);
    SetMenuBar({});
    GetApplicationEventTarget().RemoveEventHandler(handler);
    SetDisplay(nullptr);
  }

  int Run() {  // as the event loop does; answers how many events weren't for menus
    int others = 0;
    while (EventRef event = ReceiveNextEvent(Clock::Now())) {
      FollowEvent(*event);
      if (!HandleMenuEvent(*event)) ++others;
    }
    return others;
  }
  void Mouse(Input::Kind kind, int x, int y) { OpenedDisplay()->Post({.kind = kind, .x = x, .y = y}); }
  void Click(int x, int y) {
    Mouse(Input::kDown, x, y);
    Mouse(Input::kUp, x, y);
  }
  // Each key is pressed and released. Keysyms from 0x80 on, such as the arrows, come without text.
  void Keys(std::initializer_list<uint32_t> keys) {
    for (uint32_t key : keys) {
      const std::string text = key < 0x80 ? std::string(1, static_cast<char>(key)) : "";
      OpenedDisplay()->Post({.kind = Input::kKey, .key = key, .text = text});
      OpenedDisplay()->Post({.kind = Input::kKeyUp, .key = key});
    }
  }
  std::vector<uint32_t> Chosen() {
    Run();
    return std::exchange(chosen, {});
  }
};
using Commands = std::vector<uint32_t>;

// Where the strip and the items lie: the first title begins 4 points from the left, and items are 22 high.
constexpr int kFileX = 60, kStripY = 85, kOpenY = 100 + 5 + 22 + 11, kRecentY = kOpenY + 22;

TEST_F(Menus, AreChosenByMouse) {
  Click(kFileX, kStripY);  // stays open
  // kOpenY is 138: the menu begins at the window's top, 100, then come 5 of edge, 22 of the
  // disabled New, and 11 to the middle of Open.
  Click(kFileX + 20, kOpenY);
  EXPECT_EQ(Chosen(), Commands{2});
  EXPECT_EQ(used, 1);

  Mouse(Input::kDown, kFileX, kStripY);  // or with the button held
  Mouse(Input::kMove, kFileX + 20, kOpenY);
  Mouse(Input::kUp, kFileX + 20, kOpenY);
  EXPECT_EQ(Chosen(), Commands{2});

  // Each case first opens File with a click and then clicks once more. Recent ends at 171, 11
  // below its middle at 160, so y = 175 is 4 points into the separator.
  struct {
    const char* what;
    int x, y;
  } nothing[] = {{"a disabled item", 80, kOpenY - 22},
                 {"a separator", 80, kRecentY + 15},
                 {"the title again", kFileX, kStripY},
                 {"outside", 400, 250}};
  for (auto& c : nothing) {
    Click(kFileX, kStripY);
    Click(c.x, c.y);
    EXPECT_EQ(Chosen(), Commands{}) << c.what;
  }
  // One opening by click, one with the button held, and four from the table; a choice isn't needed
  // for an opening to count.
  EXPECT_EQ(used, 6);
}

TEST_F(Menus, BringTheirWindowForward) {
  // Rectangles are top, left, bottom, right. This one begins at x = 250, y = 200, in front of the
  // first window's contents but clear of its strip, which can still be clicked at (60, 85).
  WindowRef other = CreateNewWindow({.bounds = {200, 250, 300, 450}, .showsMenus = true});
  ShowWindow(other);
  Run();
  Click(kFileX, kStripY);
  Click(kFileX + 20, kOpenY);
  EXPECT_EQ(Chosen(), Commands{2});
  EXPECT_EQ(FrontNonFloatingWindow(), window);
  DisposeWindow(other);
}

TEST_F(Menus, OpenSubmenusWhereTheMouseGoes) {
  Click(kFileX, kStripY);
  Mouse(Input::kMove, 80, kRecentY);
  Mouse(Input::kMove, 150, kRecentY + 3);  // on the way into the submenu
  // File begins at x = 54, 4 points right of the window's edge at 50. The submenu adjoins it, and
  // 20 more lead into its items. Its first item is level with Recent, so Notes lies 22 lower.
  const int right = 54 + theme::MenuColumns(*file).Width() + 20;
  Click(right, kRecentY + 22);
  EXPECT_EQ(Chosen(), Commands{22});
}

TEST_F(Menus, AreChosenByKeys) {
  // F10 opens File and selects Open, since New is disabled. Up from there passes New, goes round
  // the end and reaches Quit. Each case must leave the menus ready for the next one's F10.
  struct {
    const char* what;
    std::initializer_list<uint32_t> keys;
    Commands want;
  } cases[] = {{"the first one that is enabled", {kF10, kReturn}, {2}},
               {"upwards round the end", {kF10, kUp, kReturn}, {kQuitCommand}},
               {"the next menu", {kF10, kRight, kDown, kReturn}, {12}},
               {"the last menu from the first", {kF10, kLeft, kReturn}, {11}},
               {"a submenu", {kF10, kDown, kRight, kDown, kReturn}, {22}},
               {"a submenu by Return", {kF10, kDown, kReturn, kReturn}, {21}},
               {"back from a submenu", {kF10, kDown, kRight, kLeft, kUp, kReturn}, {2}},
               {"Escape closes a submenu first", {kF10, kDown, kRight, kEscape, kUp, kReturn}, {2}},
               {"Escape", {kF10, kEscape, kReturn}, {}},
               {"a letter", {kF10, 'q', kReturn}, {kQuitCommand}},
               {"a letter that no item has", {kF10, 'x', kReturn}, {2}},
               {"nothing more is posted", {kF10, kDown}, {}}};
  for (auto& c : cases) {
    Keys(c.keys);
    EXPECT_EQ(Chosen(), c.want) << c.what;
  }
  // The second move goes to where the pointer already is, over Recent. It mustn't take the
  // selection from Open, which F10 made, so Return still gives 2.
  for (int i = 0; i < 2; ++i) {  // the mouse rests where the menu opens
    Mouse(Input::kMove, 80, kRecentY);
    if (i == 0) Run(), Keys({kF10});
  }
  Keys({kReturn});
  EXPECT_EQ(Chosen(), Commands{2});
}

TEST_F(Menus, LeaveOtherEventsToTheApplication) {
  Click(kFileX, kStripY);
  OpenedDisplay()->Post({.kind = Input::kCloseBox, .frame = GetWindowStrip(window).frame});
  Click(400, 250);
  Click(400, 250);
  std::vector<EventTypeSpec> others;
  // The press outside closes the menu and is used up by that, but its release is passed on. The
  // second click arrives whole.
  while (EventRef event = ReceiveNextEvent(Clock::Now()))
    if (!HandleMenuEvent(*event)) others.push_back(event->type);
  EXPECT_EQ(others, (std::vector{kWindowCloseBox, kMouseReleased, kMousePressed, kMouseReleased}));
}

TEST_F(Menus, FindItemsByTheirKeys) {
  // A key without modifiers wants Control alone, so Shift spoils Ctrl+S. It doesn't spoil Ctrl++,
  // where '=' needs Shift to give that character. Both the keysym and the typed text can match:
  // 'q' is found though the keyboard types "й", and so is "Й". Quit has Ctrl+Q and Paste has F5 as
  // well; the item in Recent is expected because it comes before both.
  struct {
    const char* what;
    MenuKey key;
    uint32_t pressed, held;
    const char* text;
    bool isIt;
  } cases[] = {{"Ctrl+S", {.character = 'S'}, 's', Input::kControl, "s", true},
               {"s alone", {.character = 'S'}, 's', 0, "s", false},
               {"with Shift", {.character = 'S'}, 's', Input::kControl | Input::kShift, "S", false},
               {"on a Cyrillic keyboard", {.character = 'q'}, 'q', Input::kControl, "й", true},
               {"a Cyrillic shortcut", {.character = U'Й'}, 'q', Input::kControl, "й", true},
               {"Ctrl++ needs Shift", {.character = '+'}, '=', Input::kControl | Input::kShift, "+", true},
               {"Ctrl+Shift+1",
                {.character = '1', .modifiers = MenuKey::kShift},
                '1',
                Input::kControl | Input::kShift,
                "!",
                true},
               {"Ctrl+1 isn't", {.character = '1', .modifiers = MenuKey::kShift}, '1', Input::kControl, "1", false},
               {"Ctrl+Down isn't Ctrl+F", {.character = 'F'}, kDown, Input::kControl, "", false},
               {"Ctrl+Up", {.code = kKeyUp}, kUp, Input::kControl, "", true},
               {"F5", {.code = 96, .modifiers = MenuKey::kNoCommand}, kF5, 0, "", true},
               {"Ctrl+F5 isn't", {.code = 96, .modifiers = MenuKey::kNoCommand}, kF5, Input::kControl, "", false},
               {"Alt and Super",
                {.character = 'p', .modifiers = MenuKey::kOption | MenuKey::kControl},
                'p',
                Input::kControl | Input::kAlt | Input::kSuper,
                "p",
                true}};
  for (auto& c : cases) {
    recent->items[1].key = c.key;
    OpenedDisplay()->Post({.kind = Input::kKey, .held = c.held, .key = c.pressed, .text = c.text});
    std::optional<MenuChoice> found;
    // A later event would overwrite found, so the release is posted after the check.
    while (EventRef event = ReceiveNextEvent(Clock::Now()))
      if (auto record = ConvertEventRefToEventRecord(*event)) found = MenuEvent(*record);
    EXPECT_EQ(found && found->menu == recent && found->index == 1, c.isIt) << c.what;
    OpenedDisplay()->Post({.kind = Input::kKeyUp, .key = c.pressed});  // or later tests would find it down
    while (ReceiveNextEvent(Clock::Now())) continue;
  }
}

TEST_F(Menus, ShowInGreyWhatCantBeChosen) {
  // The menu lives until the lambda returns, so the snapshot has it on the screen, and the next
  // call begins without it. Stride times 400 covers each row of the display.
  const auto pixels = [&] {
    const OpenMenu menu(file, {100, 100, 100, 100}, OpenMenu::Side::kBelow);
    const Surface screen = TheDisplay().Snapshot();
    const auto* bytes = cairo_image_surface_get_data(screen.get());
    return std::string(bytes, bytes + cairo_image_surface_get_stride(screen.get()) * 400);
  };
  const std::string usual = pixels();
  file->enabled = false;
  const std::string grey = pixels();
  EXPECT_NE(grey, usual);
  // Enabled again, so that the next picture is grey on account of its items alone.
  file->enabled = true;
  for (MenuItemRecord& item : file->items) item.enabled = false;
  // Compared as a truth value, since EXPECT_EQ would print both screens when they differ.
  EXPECT_TRUE(pixels() == grey);
}

TEST_F(Menus, PopUp) {
  // This release is in the queue before the menu opens, so it must neither choose an item nor
  // close the menu.
  Mouse(Input::kUp, 200, 150);  // of the click that asked for it
  // The menu's top is at 150. After 5 of edge, 33 more is one item of 22 and half of the next:
  // Paste.
  Click(230, 150 + 5 + 33);
  auto choice = PopUpMenuSelect(edit, {150, 200});
  ASSERT_TRUE(choice);
  EXPECT_EQ(choice->command, 12u);
  EXPECT_EQ(choice->index, 1u);
  // With nothing left in the queue the call comes back without a choice instead of waiting.
  EXPECT_FALSE(PopUpMenuSelect(edit, {150, 200}));

  // The point has 2 points below it on a screen 400 high, and the menu needs 2 * 22 + 2 * 5 = 54.
  // It therefore covers 344 to 398, with Paste from 371 to 393, where y = 390 hits it.
  Click(590, 390);  // stays on the screen: above the point, moved to the left
  EXPECT_EQ(PopUpMenuSelect(edit, {398, 598}).value_or(MenuChoice{}).command, 12u);
  Keys({kReturn});
  EXPECT_EQ(PopUpMenuSelect(edit, {200, 200, 220, 300}, 1).value_or(MenuChoice{}).command, 12u);
  // A popup's choice goes to its caller and isn't sent to the application's handler.
  EXPECT_TRUE(chosen.empty());
}

TEST_F(Menus, ScrollWhenTheyAreLong) {
  auto fonts = std::make_shared<MenuRecord>();
  for (uint32_t i = 0; i < 1000; ++i) fonts->items.push_back({.text = "Font " + std::to_string(i), .command = i});
  // With nothing selected, Up begins at the last item, 999.
  Keys({kUp, kReturn});
  EXPECT_EQ(PopUpMenuSelect(fonts, {0, 0}).value_or(MenuChoice{}).command, 999u);
  Mouse(Input::kMove, 20, 30);
  OpenedDisplay()->Post({.kind = Input::kWheel, .x = 20, .y = 30, .wheelY = -10});
  // Ten rows of 22 have been scrolled away, and the arrow takes the upper 16 points. 11 below it
  // is 231 from the top of all items, inside item 10, which covers 220 to 242.
  Click(20, 16 + 11);
  EXPECT_EQ(PopUpMenuSelect(fonts, {0, 0}).value_or(MenuChoice{}).command, 10u);
  Click(210, 210 + 22);
  EXPECT_EQ(PopUpMenuSelect(fonts, {200, 200, 220, 300}, 500).value_or(MenuChoice{}).command, 501u)
      << "item 500 lies over the button";
}

TEST_F(Menus, StripsLieAboveTheContents) {
  // The contents keep these bounds whether or not there is a strip, as it lies outside them.
  const Rect content{100, 50, 300, 450};
  auto height = [&] { return GetWindowStrip(window).bounds.bottom; };
  EXPECT_EQ(height(), theme::kStripHeight);
  for (bool isVisible : {false, true}) {
    isVisible ? ShowMenuBar() : HideMenuBar();
    EXPECT_EQ(height(), isVisible ? theme::kStripHeight : 0);
    EXPECT_EQ(GetWindowBounds(window), content);
  }
  const Rect screen = GetScreens()[0].all;
  // Nothing is left above the window here, so the strip covers the top of the contents, and the
  // visible region begins below it.
  SetWindowBounds(window, screen);  // where it fills the screen, over the top
  EXPECT_EQ(GetWindowBounds(window), screen);
  EXPECT_EQ(GetRegionBounds(GetPortVisibleRegion(GetWindowPort(window))).top, theme::kStripHeight);
  Click(20, 10);
  // A menu opened by a click has nothing selected yet, so Down goes to Open, the first enabled
  // item.
  Keys({kDown, kReturn});
  EXPECT_EQ(Chosen(), Commands{2});
}

TEST_F(Menus, OpenNothingWhereThereAreNone) {
  // With true the strip stays, though it has no titles; without it, below, an empty bar has no
  // strip.
  SetMenuBar({}, true);
  EXPECT_EQ(GetWindowStrip(window).bounds.bottom, theme::kStripHeight);
  Keys({kF10, kReturn});
  Click(kFileX, kStripY);
  EXPECT_EQ(Chosen(), Commands{});
  SetMenuBar({});
  EXPECT_TRUE(EmptyRect(GetWindowStrip(window).bounds));
}

TEST_F(Menus, GatherWhatANarrowStripHasNoRoomFor) {
  // edges[2] is where the second title ends. One point less has no room for Edit, which moves into
  // a gathering menu as a submenu.
  const MenuTitles all = TitlesOfWidth(400), narrow = TitlesOfWidth(all.edges[2] - 1);
  EXPECT_EQ(all.menus, (std::vector{file, edit}));
  ASSERT_EQ(narrow.menus.size(), 2u);
  EXPECT_EQ(narrow.menus[0], file);
  EXPECT_EQ(narrow.menus[1]->items.at(0).submenu, edit);
}

TEST_F(Menus, StayReachableWithoutAWindow) {
  UpdateMenuWindow(true, true);
  DisposeWindow(std::exchange(window, nullptr));
  // Now the menus get a window of their own, which GetWindowList doesn't count. The same call with
  // true takes it away again, and then F10 finds nothing.
  UpdateMenuWindow(false, true);
  Run();
  Keys({kF10, kReturn});
  EXPECT_EQ(Chosen(), Commands{2});
  EXPECT_TRUE(GetWindowList().empty());

  OpenedDisplay()->Post({.kind = Input::kDown, .x = 60 + 240 - 12, .y = 60 - 10});
  OpenedDisplay()->Post({.kind = Input::kUp, .x = 60 + 240 - 12, .y = 60 - 10});
  // This click must arrive as the Quit command though no menu has been opened for it.
  EXPECT_EQ(Chosen(), Commands{kQuitCommand});
  UpdateMenuWindow(true, true);
  Keys({kF10, kReturn});
  EXPECT_EQ(Chosen(), Commands{});
}

TEST_F(Menus, AreChosenOnADesktop) {
  using namespace std::chrono_literals;
  // Belongs to the display in memory, so it goes before that is replaced.
  DisposeWindow(std::exchange(window, nullptr));
  XServer server;
  SetDisplay(NewX11Display());
  window = CreateNewWindow({.bounds = {100, 50, 300, 450}, .showsMenus = true});
  ShowWindow(window);
  const std::string toFile = "xdotool mousemove 60 85 ", pause = "sleep 0.1 ";
  for (const std::string& use : {toFile + "click 1 " + pause + "mousemove 80 138 " + pause + "click 1",
                                 toFile + "mousedown 1 " + pause + "mousemove 80 138 " + pause + "mouseup 1",
                                 "xdotool key F10 " + pause + "key Return"}) {
    server.RunBeside(use);
    const Clock::Span end = Clock::Now() + 10s;
    // xdotool runs at the same time, so its events come when they come. Run handles those that are
    // there, WaitUntil sleeps until more arrive, and after ten seconds the test fails instead of
    // hanging.
    for (Run(); chosen.empty() && Clock::Now() < end; Run()) WaitUntil(end);
    EXPECT_EQ(std::exchange(chosen, {}), Commands{2}) << use;
  }
  server.RunBeside("xdotool mousemove 400 250 sleep 0.2 mousedown 1 sleep 0.2 mouseup 1");
  EXPECT_FALSE(PopUpMenuSelect(edit, {150, 200}));
  // The press outside already decides that nothing is chosen, but the call must not return before
  // the release 0.2 seconds later.
  EXPECT_FALSE(Button()) << "while it is down no other program has the mouse, and the caller may work for long";
  // The server ends with this function, before TearDown, so the window has to go here.
  DisposeWindow(std::exchange(window, nullptr));
}
}  // namespace
}  // namespace qz
