#include <gtest/gtest.h>
#include <poll.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include "platform/clock.h"
#include "qzruntime/application/RuntimeMain.h"
#include "qzruntime/application/yielding.h"
#include "qzruntime/ui/MessageDialog.h"
#include "qzruntime/ui/application.h"
#include "runtime/shutdown.h"
#include "support/InChild.h"
#include "support/Subclass.h"
#include "support/TestFolder.h"
#include "support/XServer.h"
#include "ui/application.h"

namespace qz {
namespace {
// The test's own, tests/session/manager.cpp, whose session an application joins in InChild.
class Manager {
 public:
  Manager() {
    const std::string program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "manager";
    // On a new system: of two managers that make it at once, one would give up.
    if (mkdir("/tmp/.ICE-unix", 0700) == 0) chmod("/tmp/.ICE-unix", 01777);
    orders_ = popen(("exec \"" + program + "\" >" + folder_ / "heard" + " 2>&1").c_str(), "w");
    while (!News().ends_with("\n")) usleep(1000);
    const std::string place = News();
    EXPECT_TRUE(place.starts_with("at ")) << place;
    setenv("SESSION_MANAGER", place.substr(3, place.size() - 4).c_str(), 1);
    taken_ = place.size();
  }
  ~Manager() {
    pclose(orders_);  // which ends it
    unsetenv("SESSION_MANAGER");
  }
  void Tell(char order) { fputc(order, orders_), fflush(orders_); }
  // Goes on with events until the manager has heard that, behind what was awaited before.
  void Await(const std::string& words) {
    const Clock::Span end = Clock::Now() + std::chrono::seconds(10);
    while (News().find(words) == std::string::npos && Clock::Now() < end) RuntimeDoEvents(nullptr, 10);
    ASSERT_NE(News().find(words), std::string::npos) << words << " isn't in " << News();
    taken_ += News().find(words) + words.size();
  }
  // It may still have to read what a program said last.
  testing::AssertionResult HasHeardLast(const std::string& words) const {
    for (int i = 0; i < 10000 && !News().ends_with(words); ++i) usleep(1000);
    return News().ends_with(words) ? testing::AssertionSuccess() : testing::AssertionFailure() << News();
  }
  std::string News() const { return folder_.Read("heard").substr(taken_); }

 private:
  TestFolder folder_;
  FILE* orders_;
  size_t taken_ = 0;
};

struct Session : testing::Test {
  Manager manager;
  // An application whose events are functions of the test.
  static inline std::function<void()> works;
  static inline std::function<bool()> refuses;
  static Ended Run(const std::function<void()>& prepare) {
    works = [] {};
    refuses = [] { return puts("asked"), false; };
    return InChild([&] {
      prepare();
      RuntimeInit();
      RuntimeInitExternalClasses();
      RuntimeClass* itsClass =
          Subclass("App", ApplicationClass(),
                   {On(ApplicationHooks.NewDocument, [](RuntimeObject*) { works(); }),
                    On(ApplicationHooks.CancelClose, [](RuntimeObject*) -> uint8_t { return refuses(); })});
      RuntimeRegisterAppObject(Object::Adopt(RuntimeNewObject(itsClass)).get());
      RuntimeRun();
    });
  }
  static void GoOn() {
    for (int i = 0; i < 20; ++i) RuntimeDoEvents(nullptr, 10);
  }
};

TEST_F(Session, WaitsUntilTheApplicationHasClosed) {
  struct LastWork : runShutdownTask {
    explicit LastWork(const Manager& manager) : manager(manager) {}
    ~LastWork() override { EXPECT_TRUE(manager.HasHeardLast("goes on\n")); }
    const Manager& manager;
  };
  const Ended ended = Run([&] {
    works = [&] {
      manager.Await("joined\nstyle 3\nsaved\n");
      new LastWork(manager);
      manager.Tell('e');
    };
  });
  EXPECT_EQ(ended.status, 0) << ended.errors;
  EXPECT_EQ(ended.output, "asked\n");
  EXPECT_TRUE(manager.HasHeardLast("asks\ngoes on\nsaved\nleft\n"));
}

TEST_F(Session, EndsWithADialogThatNobodyAnswers) {
  const Ended ended = Run([&] {
    works = [&] {
      manager.Await("saved\n");
      manager.Tell('e');
      XServer server;
      RuntimeMsgBox(string("Where shall it be saved?").storage());
      puts("cancelled");
    };
  });
  EXPECT_EQ(ended.status, 0) << ended.errors;
  EXPECT_EQ(ended.output, "asked\ncancelled\n");
  EXPECT_TRUE(manager.HasHeardLast("\nsaved\nleft\n"));
}

TEST_F(Session, GoesOnWhenTheApplicationRefuses) {
  const Ended ended = Run([&] {
    works = [&] {
      manager.Await("saved\n");
      refuses = [] { return puts("refused"), true; };
      for (int i = 0; i < 2; ++i) {
        manager.Tell('e');
        manager.Await("refuses\nsaved\n");
        manager.Tell('c');
      }
      for (char order : {'s', 's', 'f'}) manager.Tell(order), manager.Await("saved\n");
      refuses = [] { return puts("asked"), false; };
      manager.Tell('d');
    };
  });
  EXPECT_EQ(ended.status, 0) << ended.errors;
  EXPECT_EQ(ended.output, "refused\nrefused\nasked\n") << "who only saves, or ends without a word, asks nobody";
  EXPECT_TRUE(manager.HasHeardLast("\nleft\n"));
}

TEST_F(Session, MayBeContinuedByOthers) {
  const Ended ended = Run([&] {
    works = [&] {
      manager.Await("saved\n");
      manager.Tell('w');
      manager.Await("asks\n");
      manager.Tell('c');
      manager.Await("saved\n");
      refuses = [&] {
        puts("asked");
        manager.Tell('c');
        manager.Await("saved\n");
        manager.Tell('e');  // again, while the user thinks about the first question
        GoOn();
        return true;
      };
      manager.Tell('e');
      manager.Await("refuses\nsaved\n");
      refuses = [] { return false; };
      ApplicationQuit(nullptr, 0);
    };
  });
  EXPECT_EQ(ended.status, 0) << ended.errors;
  EXPECT_EQ(ended.output, "asked\n");
  EXPECT_TRUE(manager.HasHeardLast("\nleft\n"));
}

// Also when the user consents afterwards: he has answered that the session goes on.
TEST_F(Session, MayGoOnWhileTheApplicationAsks) {
  const Ended ended = Run([&] {
    works = [&] {
      manager.Await("saved\n");
      refuses = [&] {
        manager.Tell('c');
        manager.Await("saved\n");
        return puts("asked"), false;
      };
      manager.Tell('e');
      GoOn();
      puts("goes on");
      refuses = [] { return puts("asked again"), false; };
      manager.Tell('e');
    };
  });
  EXPECT_EQ(ended.status, 0) << ended.errors;
  EXPECT_EQ(ended.output, "asked\ngoes on\nasked again\n");
  EXPECT_TRUE(manager.HasHeardLast("asks\ngoes on\nsaved\nleft\n"));
}

TEST_F(Session, HoldsNobodyUpWhenItsManagerHangs) {
  TestFolder folder;
  const std::string place = folder / "manager";
  sockaddr_un address{.sun_family = AF_UNIX, .sun_path = {}};
  place.copy(address.sun_path, sizeof address.sun_path - 1);
  const int listener = socket(AF_UNIX, SOCK_STREAM, 0);
  ASSERT_EQ(bind(listener, reinterpret_cast<sockaddr*>(&address), sizeof address), 0);
  ASSERT_EQ(listen(listener, 1), 0);
  char host[256];
  gethostname(host, sizeof host);
  setenv("SESSION_MANAGER", ("unix/" + std::string(host) + ":" + place).c_str(), 1);
  const Ended ended = Run([&] {
    works = [&] {
      pollfd asks{listener, POLLIN, 0};
      EXPECT_EQ(poll(&asks, 1, 10000), 1) << "it has asked for the session";
      puts("works"), ApplicationQuit(nullptr, 0);
    };
  });
  EXPECT_EQ(ended.output, "works\nasked\n") << ended.errors;
  close(listener);
}

TEST_F(Session, MayLoseItsManager) {
  const Ended ended = Run([&] {
    works = [&] {
      manager.Await("saved\n");
      refuses = [&] {
        manager.Tell('x');
        GoOn();
        return puts("refused"), true;
      };
      manager.Tell('e');
      GoOn();
      refuses = [] { return puts("asked"), false; };
      ApplicationQuit(nullptr, 0);
    };
  });
  EXPECT_EQ(ended.status, 0) << ended.errors;
  EXPECT_EQ(ended.output, "refused\nasked\n");
  EXPECT_EQ(Run([] { works = [] { ApplicationQuit(nullptr, 0); }; }).status, 0) << "nobody is there any more";
}
}  // namespace
}  // namespace qz
