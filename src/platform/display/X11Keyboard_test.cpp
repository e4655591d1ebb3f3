// With an input method of our own: tests/composing/method.cpp.
#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <thread>

#include "platform/display/Display.h"
#include "platform/wait.h"
#include "support/Environment.h"
#include "support/InChild.h"
#include "support/TestFolder.h"
#include "support/XServer.h"

namespace qz {
namespace {
using namespace std::chrono_literals;

// Runs an input method of the tests' own against a real display, and types to it with xdotool on
// an X server that each test has to itself. A test starts the method before the display, tells the
// frame where its caret is, sends keys, and then takes the display's inputs until the expected
// text is there. What those inputs bring gathers in two strings, one for typed and one for
// composed text. The method's output goes to a file, by which a test knows how far the method has
// got. The members' order matters: frame and display are destroyed before the environment, folder
// and server they use.
struct InputMethods : testing::Test {
  XServer server;
  TestFolder folder;
  Environment name{"XMODIFIERS", "@im=qztest"}, locale{"LC_ALL", "C.UTF-8"};
  std::unique_ptr<Display> display;
  std::unique_ptr<Frame> frame;
  std::string typed, composed;  // by now

  void StartMethod(const std::string& style) {
    const std::string program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "method";
    ASSERT_TRUE(std::filesystem::exists(program)) << "It needs the package libxcb-imdkit-dev.";
    // Otherwise the "ready" of a method started earlier would be found, and the wait below would
    // end too soon.
    std::filesystem::remove(folder / "heard");
    // The shell writes its own process number and then becomes the method by exec, so the number
    // in the file is the method's, and EndMethod reaches it.
    server.RunBeside("sh -c 'echo $$ > " + folder / "process" + "; exec \"" + program + "\" " + style + " > " +
                     folder / "heard" + "'");
    AwaitHeard("ready");
  }
  void EndMethod() { server.Run("kill $(cat " + folder / "process" + ")"); }
  void Start(const std::string& style) {
    StartMethod(style);
    display = NewX11Display();
    frame = display->MakeFrame({.bounds = {100, 100, 300, 200}});
    frame->Show(true);
    frame->Present(nullptr);
    EXPECT_TRUE(Await([](const Input& input) { return input.kind == Input::kActivated; }));
  }
  // Goes on taking inputs while it waits, so that the application stays responsive; what they
  // bring is kept for later checks. While Start awaits "ready" there may be no display yet.
  void AwaitHeard(const std::string& words) {
    const Clock::Span end = Clock::Now() + 10s;
    while (folder.Read("heard").find(words) == std::string::npos && Clock::Now() < end) {
      Input input;
      while (display && display->Next(input)) Take(input);
      WaitUntil(Clock::Now() + 10ms);
    }
    EXPECT_NE(folder.Read("heard").find(words), std::string::npos) << words;
  }
  void Take(const Input& input) {
    typed += input.text;
    if (input.composed) composed = Described(*input.composed);
  }
  // Returns at the first input that fits and leaves those behind it for the next call. Inputs
  // passed on the way are recorded too. Gives up after ten seconds.
  bool Await(const std::function<bool(const Input&)>& isWanted) {
    const Clock::Span end = Clock::Now() + 10s;
    for (Input input; Clock::Now() < end; WaitUntil(end))
      while (display->Next(input)) {
        Take(input);
        if (isWanted(input)) return true;
      }
    return false;
  }
  void AwaitComposed(const std::string& wanted) {
    // An earlier wait may have taken the deciding input already; asking for another would then
    // last the full ten seconds.
    if (composed != wanted) Await([&](const Input&) { return composed == wanted; });
    EXPECT_EQ(composed, wanted);
  }
  void AwaitTyped(const std::string& wanted) {
    if (typed != wanted) Await([&](const Input&) { return typed == wanted; });
    EXPECT_EQ(typed, wanted);
    // Each check thus covers only what was typed since the last one, and text that came
    // unexpectedly in between makes the next one fail.
    typed.clear();
  }
  // "ni| 0+2:0": the text with its caret, and its parts.
  static std::string Described(const ComposedText& text) {
    std::string all;
    // Goes one past the end, for a caret behind the last character: "ni" with caret 2 becomes
    // "ni|", and an empty text with caret 0 becomes "|".
    for (size_t i = 0; i <= text.text.size(); ++i) {
      if (i == text.caret) all += '|';
      if (i < text.text.size()) all += text.text[i] < 128 ? static_cast<char>(text.text[i]) : '?';
    }
    for (const ComposedText::Part& part : text.parts)
      all += " " + std::to_string(part.start) + "+" + std::to_string(part.length) + ":" + std::to_string(part.look);
    return all;
  }
};

TEST_F(InputMethods, ComposeWhereTheCaretIs) {
  Start("callbacks");
  frame->SetComposing(Box{20, 30, 1, 15});
  // The method hears of the caret's lower end: 30 + 15 = 45. Keys sent before that might still go
  // to it without a place.
  AwaitHeard("at 20 45");
  server.Run("xdotool key n i");
  AwaitComposed("ni| 0+2:0");
  server.Run("xdotool key space");
  AwaitComposed("?|? 0+2:3");
  EXPECT_EQ(typed, "");
  server.Run("xdotool key Return");
  AwaitTyped("\u65E5\u672C");
  AwaitComposed("|");

  server.Run("xdotool key a b 1");
  AwaitComposed("ab1| 0+3:0");  // it would have been far behind the text
  // The text is handed over once, as the result, and not as typed input; a second call finds
  // nothing.
  EXPECT_EQ(frame->EndComposing(), u"ab1");
  EXPECT_EQ(frame->EndComposing(), u"");
  server.Run("xdotool key ctrl+q c");
  AwaitTyped("q");
  AwaitComposed("c| 0+1:0");

  // Who leaves the window takes nothing along.
  auto other = display->MakeFrame({.bounds = {500, 100, 300, 200}});
  other->Show(true);
  EXPECT_TRUE(
      Await([&](const Input& input) { return input.kind == Input::kDeactivated && input.frame == frame.get(); }));
  AwaitTyped("c");
  EXPECT_EQ(composed, "|");

  // The method ends in the midst of it.
  frame->Raise(true);
  EXPECT_TRUE(Await([](const Input& input) { return input.kind == Input::kActivated; }));
  server.Run("xdotool key d");
  AwaitComposed("d| 0+1:0");
  server.Run("setxkbmap us -variant intl; xdotool key 2");
  AwaitComposed("|");
  server.Run("xdotool key dead_acute e");
  // Nothing has been cleared since "c", so this also shows that neither the unfinished d nor the 2
  // was typed. The accent now works without a method.
  AwaitTyped("\u00E9");
}

// The user types on while the application is busy: into what it has yet to bring the keys to.
TEST_F(InputMethods, GetNoKeyBeforeTheOneBeforeIsHandled) {
  Start("callbacks");
  frame->SetComposing(Box{20, 30, 1, 15});
  AwaitHeard("at 20 45");
  // All in one go, so that later keys are already waiting when the application handles Tab and the
  // click.
  server.Run("xdotool key n i Return Tab s e c Return mousemove 150 150 click 1 key o");
  std::string order;
  EXPECT_TRUE(Await([&](const Input& input) {
    order += input.text;
    constexpr uint32_t kTab = 0xFF09;
    // From here on the keys are not for the method, until the click gives the caret a place again.
    if (input.kind == Input::kKey && input.key == kTab) order += " Tab ", frame->SetComposing(Box{});
    if (input.kind == Input::kDown) order += " click ", frame->SetComposing(Box{20, 30, 1, 15});
    return input.kind == Input::kDown;
  }));
  EXPECT_EQ(order, "ni Tab sec click ");
  AwaitComposed("o| 0+1:0");
  const std::string heard = folder.Read("heard");
  for (const char* key : {"key s", "key e", "key c"}) EXPECT_EQ(heard.find(key), std::string::npos) << heard;
}

TEST_F(InputMethods, MayEndAndStartAgain) {
  Start("callbacks");
  frame->SetComposing(Box{20, 30, 1, 15});
  server.Run("xdotool key n i");
  AwaitComposed("ni| 0+2:0");
  // The application is busy, and asks before it hears of it.
  server.Run(
      "read process < " + folder / "process" + "; kill $process; " +
      "until grep -q '^State:.Z' /proc/$process/status; do sleep 0.01; done; xdotool getmouselocation > /dev/null");
  // What was composed has gone with the method, though its end hasn't been taken as an input yet.
  EXPECT_EQ(frame->EndComposing(), u"");
  // It may still hold "ni| 0+2:0", which the wait after the restart would take for the new text.
  composed.clear();
  server.Run("xdotool key a");
  AwaitTyped("a");
  // The display stays the same: it has to find the new method by itself.
  StartMethod("late");
  server.Run("xdotool key n i");
  AwaitComposed("ni| 0+2:0");
  EXPECT_EQ(frame->EndComposing(), u"ni") << "it would be typed where the caret goes next";
}

// A method is asked for something else before its text has been read, and then is needed no more.
TEST_F(InputMethods, LoseNothingThatTheyHaveTyped) {
  Start("callbacks");
  struct {
    const char *keys, *last;
  } cases[] = {{"n i Return", "key ?"}, {"n i Return 2", "key 2"}};
  for (const auto& [keys, last] : cases) {
    frame->SetComposing(Box{20, 30, 1, 15});
    AwaitHeard("at 20 45");
    server.Run(std::string("xdotool key ") + keys);
    AwaitHeard(last);
    // Moving the caret asks the method something while its text may still be unread; the empty box
    // then turns away from it.
    frame->SetComposing(Box{50, 30, 1, 15});
    frame->SetComposing(Box{});
    AwaitTyped("ni");
  }
}

// The window's first events open it.
TEST_F(InputMethods, MayEndWhileTheyAreOpened) {
  const auto another = NewX11Display();  // for which the server stays
  for (int message = 1; message <= 6; ++message) {
    Start("callbacks ends " + std::to_string(message));
    server.Run("xdotool key a");
    AwaitTyped("a");
    // The frame goes first, as the next Start replaces the display before the frame.
    frame.reset(), display.reset();
  }
}

TEST_F(InputMethods, MayStopWhileTheyAreOpened) {
  Start("callbacks stops 2");  // Xlib then waits for all the other answers, too
  server.Run("xdotool key a");
  AwaitTyped("a");
}

TEST_F(InputMethods, MayStop) {
  Start("callbacks");
  frame->SetComposing(Box{20, 30, 1, 15});
  server.Run("xdotool key 3");
  AwaitHeard("key 3");
  frame->SetComposing(Box{50, 30, 1, 15});
  AwaitHeard("at 50 45");
  server.Run("xdotool key n i");
  AwaitComposed("ni| 0+2:0");  // it was only slow

  server.Run("xdotool key 4");
  AwaitHeard("key 4");
  frame->SetComposing(Box{20, 30, 1, 15});
  AwaitComposed("|");
  server.Run("setxkbmap us -variant intl; xdotool key a dead_acute e");
  // The 4 that got no answer is not typed later either, or the text would begin with it.
  AwaitTyped("a\u00E9");

  EndMethod();
  StartMethod("callbacks");
  server.Run("xdotool key n i");
  AwaitComposed("ni| 0+2:0");
  server.Run("xdotool key 4");
  AwaitHeard("key 4");
  server.Run("sleep 1.1; xdotool key o");  // while nothing else is asked
  AwaitTyped("o");
}

TEST_F(InputMethods, EndWithTheServer) {
  // The program is expected to exit, which must not take the test itself along.
  const Ended ended = InChild([&] {
    Start("callbacks");
    frame->SetComposing(Box{20, 30, 1, 15});
    AwaitHeard("at 20 45");
    // A function for atexit can't capture anything, so it reaches the frame through a static.
    static std::unique_ptr<Frame>* const left = &frame;
    atexit([] {
      left->reset();
      puts("shutdown");
    });
    // Strikes while the main thread is in SetComposing below, waiting for a method that has
    // stopped answering at the 4.
    std::thread([&] {
      std::this_thread::sleep_for(500ms);
      server.Kill();
    }).detach();
    server.Run("xdotool key 4");
    AwaitHeard("key 4");
    frame->SetComposing(Box{50, 30, 1, 15});
    ADD_FAILURE() << "it should have ended";
  });
  // The method was started from the child but outlives it; its process number is in the folder
  // that both share.
  EndMethod();
  EXPECT_EQ(ended.status, 1);
  EXPECT_EQ(ended.output, "shutdown\n");
  EXPECT_EQ(ended.errors, "The X server has gone, and this program's windows with it.\n");
}

TEST_F(InputMethods, ComposeBesideTheCaret) {
  Start("position");
  frame->SetComposing(Box{20, 30, 1, 15});
  AwaitHeard("at 20 45");
  frame->SetComposing(Box{50, 30, 1, 15});
  AwaitHeard("at 50 45");
  server.Run("xdotool key n i space Return");
  AwaitTyped("\u65E5\u672C");
  // Not even "|", which an emptied text would leave: no input has carried a composed text.
  EXPECT_EQ(composed, "") << "it was seen elsewhere";
}

TEST_F(InputMethods, HearOfNoPassword) {
  Start("callbacks");
  // No caret has been set so far, so the method's text comes only when it is finished.
  server.Run("xdotool key n i Return");  // into a pane that shows nothing
  AwaitTyped("ni");
  frame->SetComposing(Box{});
  server.Run("setxkbmap us -variant intl; xdotool key s e c dead_acute e t");
  AwaitTyped("sec\u00E9t");
  frame->SetComposing({});
  server.Run("xdotool key o k Return");
  AwaitTyped("ok");
  EXPECT_EQ(composed, "");
  EXPECT_EQ(folder.Read("heard").find("key s"), std::string::npos);
}
}  // namespace
}  // namespace qz
