#include "system/MTKeyChain.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <spawn.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>

#include "platform/display/Display.h"
#include "platform/toolbox/OSType.h"
#include "qzruntime/system/MTKeyChain.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/ObjectModel/RuntimeExceptionFoundation.h"
#include "support/Environment.h"
#include "support/InChild.h"
#include "support/TestFolder.h"
#include "support/XServer.h"

namespace qz {
namespace {
constexpr intptr_t kDescription = "desc"_type, kComment = "icmt"_type, kLabel = "labl"_type, kService = "svce"_type,
                   kAccount = "acct"_type;

// Another program, until the test ends. It works once it has printed something.
class Program {
 public:
  Program(const std::string& command, const std::string& output) {
    unlink(output.c_str());
    const std::string line = "exec " + command + " >" + output;
    const char* arguments[] = {"sh", "-c", line.c_str(), nullptr};
    EXPECT_EQ(posix_spawn(&process_, "/bin/sh", nullptr, nullptr, const_cast<char**>(arguments), environ), 0);
    struct stat file;
    for (int i = 0; i < 10000 && (stat(output.c_str(), &file) != 0 || !file.st_size); ++i) usleep(2000);
  }
  ~Program() {
    kill(process_, SIGTERM);
    waitpid(process_, nullptr, 0);
  }
  Program(const Program&) = delete;
  Program& operator=(const Program&) = delete;

 private:
  pid_t process_ = 0;
};

// A message bus with the test's own keychains, whose user refuses as long as a file is there.
struct KeyChains : testing::Test {
  const TestFolder folder;
  const std::string address = "unix:path=" + folder / "bus";
  const Environment bus{"DBUS_SESSION_BUS_ADDRESS", address.c_str()};
  const Program daemon{"dbus-daemon --session --nofork --print-address=1 --address=" + address + " 2>/dev/null",
                       folder / "address"};

  std::string Run(const std::string& keychains, const std::function<void()>& run) const {  // what it prints
    const auto programs = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    const Program service("\"" + (programs / "keychains").string() + "\" " + folder / "refuses" + " " + keychains,
                          folder / "ready");
    return InChild(run).output;
  }
  void Refuse(bool refuses) const {
    refuses ? void(folder.Write("refuses", "")) : void(std::filesystem::remove(folder / "refuses"));
  }
};

Object Item(const char* service, const char* account) {
  auto item = Object::Adopt(CreateInstance(KeyChainItemClass()));
  KeyChainItemAttributeSetter(item.get(), kService, string(service).storage());
  KeyChainItemAttributeSetter(item.get(), kAccount, string(account).storage());
  return item;
}
std::string Read(const Object& item, intptr_t attribute) {
  return string::Adopt(KeyChainItemAttributeGetter(item.get(), attribute)).CString();
}
Object KeyChain(int32_t index) {
  auto made = Object::Adopt(CreateInstance(KeyChainClass()));
  KeyChainConstructor(made.get(), index);
  return made;
}
std::string Find(const Object& keychain, Object& item) {
  RuntimeObject* found = item.Detach();
  const string password = string::Adopt(KeyChainFindPassword(keychain.get(), &found));
  item = Object::Adopt(found);
  return std::string(password.Bytes());
}
int32_t ErrorOf(const std::function<void()>& run) {  // 0: none
  const Object raised = CatchException(run);
  return raised ? Instance<RuntimeException>(raised.get())->errorNumber : 0;
}

TEST_F(KeyChains, KeepPasswords) {
  const std::string told = Run("first second", [] {
    const Object keychain = KeyChain(0), other = KeyChain(1);
    const std::string longPassword(1000, 'x');
    Object item = Item("mail", "anna");
    KeyChainItemAttributeSetter(item.get(), kComment, string(longPassword, kUTF8).storage());
    KeyChainItemAttributeSetter(item.get(), kLabel, string("Mail of Ann\xC3\xA9", kUTF8).storage());
    KeyChainAddPassword(keychain.get(), item.get(), string(longPassword, kUTF8).storage());
    KeyChainItemAttributeSetter(item.get(), kDescription, string("changed").storage());

    Object found = Item("mail", "anna");
    printf("%d ", Find(keychain, found) == longPassword);
    printf("%s %d %s\n", Read(found, kLabel).c_str(), Read(found, kComment) == longPassword,
           Read(found, kDescription).c_str());
    const auto add = [&] { KeyChainAddPassword(keychain.get(), Item("mail", "anna").get(), string("new").storage()); };
    printf("again %d, still %d\n", ErrorOf(add), Find(keychain, found) == longPassword);
    const RuntimeObject* before = found.get();
    printf("elsewhere %d %d\n", ErrorOf([&] { Find(other, found); }), found.get() == before);
    KeyChainItemDelete(found.get());
    found = Item("mail", "anna");
    printf("deleted %d\n", ErrorOf([&] { Find(keychain, found); }));
  });
  EXPECT_EQ(told, "1 Mail of Ann\xC3\xA9 1 changed\nagain -25299, still 1\nelsewhere -25300 1\ndeleted -25300\n");
}

TEST_F(KeyChains, AreOpenedByTheUserAlone) {
  const std::string told = Run("-closed open", [this] {
    Object item = Item("mail", "anna");
    const Object closed = KeyChain(0);
    const auto add = [&] { KeyChainAddPassword(closed.get(), Item("mail", "anna").get(), string("a").storage()); };
    Refuse(true);
    printf("%d %d %d\n", ErrorOf(add), ErrorOf([&] { Find(closed, item); }),
           ErrorOf([&] { KeyChainUnlock(closed.get(), string("a").storage()); }));
    Refuse(false);
    printf("%d ", ErrorOf(add));
    puts(Find(closed, item).c_str());
    KeyChainLock(closed.get(), true);
    Refuse(true);
    item = Item("mail", "anna");
    printf("%d %d\n", ErrorOf([&] { Find(closed, item); }),
           ErrorOf([&] { KeyChainUnlock(KeyChain(1).get(), nullptr); }));
  });
  EXPECT_EQ(told, "-128 -128 -128\n0 a\n-128 -128\n");
}

// The question may lie over the application's windows, or he looks for the password in what he has copied there.
TEST_F(KeyChains, LetTheDesktopAskWhileTheirUserThinks) {
  XServer server;
  const std::string told = Run("-closed", [&] {
    SetDisplay(NewX11Display());
    TheDisplay().SetClipboard({{"text/plain", "copied"}});
    const Object closed = KeyChain(0);  // a first connection takes a while
    const std::string thinks = folder.Write("hesitates", ""), pasted = folder / "pasted";
    server.RunBeside("sh -c 'timeout 10 xclip -o -selection clipboard >" + pasted + "; rm " + thinks + "'");
    printf("%d", ErrorOf([&] { KeyChainUnlock(closed.get(), nullptr); }));
  });
  EXPECT_EQ(told, "0");
  EXPECT_EQ(folder.Read("pasted"), "copied");
}

// What the services of real desktops refuse, forget or garble.
TEST_F(KeyChains, ComeToTermsWithTheirServices) {
  const std::string told = Run("only", [this] {
    folder.Write("declines", "");
    folder.Write("garbles", "");
    const Object keychain = KeyChain(0);
    Object item = Item("mail", "anna");
    printf("%d", ErrorOf([&] { KeyChainAddPassword(keychain.get(), item.get(), string("swordfish").storage()); }));
    KeyChainLock(keychain.get(), false);
    printf(" %d", ErrorOf([&] { KeyChainLock(keychain.get(), true); }));
    KeyChainItemAttributeSetter(item.get(), kComment, string("new").storage());
    printf(" %s %s\n", Read(item, kLabel).c_str(), Read(item, kComment).c_str());
    KeyChainItemAttributeSetter(item.get(), kLabel, nullptr);
    folder.Write("garbles", "");
    printf("%s %s", Find(keychain, item).c_str(), Read(item, kLabel).c_str());
  });
  EXPECT_EQ(told, "0 0 mail new\nswordfish mail");
}

// Whatever a service is asked, it can answer with something else.
TEST_F(KeyChains, AreNoPlaceForAnswersOfAnotherType) {
  const std::string told = Run("only", [this] {
    const Object keychain = KeyChain(0);
    Object item = Item("mail", "anna");
    KeyChainAddPassword(keychain.get(), item.get(), string("swordfish").storage());
    const auto tell = [&](const char* type) {
      folder.Write("mistypes", type);
      Object found = Item("mail", "anna");
      const int errors[] = {ErrorOf([] { systemGetKeyChainCount(nullptr, 0); }),
                            ErrorOf([] { Object::Adopt(systemGetDefaultKeyChain(nullptr, 0)); }),
                            ErrorOf([&] { KeyChainUnlock(keychain.get(), nullptr); }),
                            ErrorOf([&] { KeyChainLock(keychain.get(), false); }),
                            ErrorOf([&] { Find(keychain, found); })};  // in this order
      printf("%s: %d %d %d %d %d [%s]\n", type, errors[0], errors[1], errors[2], errors[3], errors[4],
             Read(item, kLabel).c_str());
    };
    for (const char* type : {"(v)", "(o)", "(aoo)", "(aoao)", "(a{o(oayays)})", "none"}) tell(type);
  });
  EXPECT_EQ(told,
            "(v): -25291 -25291 0 -25294 0 []\n(o): -25291 -25291 0 0 0 [mail]\n(aoo): 0 0 -25294 0 -25300 [mail]\n"
            "(aoao): 0 0 0 0 -25300 [mail]\n(a{o(oayays)}): 0 0 0 0 -25300 [mail]\nnone: 0 0 0 0 0 [mail]\n");
}

TEST_F(KeyChains, HaveADefault) {
  const std::string told = Run("", [this] {
    Refuse(true);
    printf("%d %d\n", systemGetKeyChainCount(nullptr, 0), ErrorOf([] { systemGetDefaultKeyChain(nullptr, 0); }));
    Refuse(false);
    const auto made = Object::Adopt(systemGetDefaultKeyChain(nullptr, 0));
    printf("%d %d %d\n", made.get() != nullptr, systemGetKeyChainCount(nullptr, 0), ErrorOf([] { KeyChain(1); }));
  });
  EXPECT_EQ(told, "0 -128\n1 1 -25294\n");
  EXPECT_EQ(Run("first second",
                [] {
                  Object item = Item("mail", "anna");
                  const auto first = Object::Adopt(systemGetDefaultKeyChain(nullptr, 0));
                  systemSetDefaultKeyChain(nullptr, 0, KeyChain(1).get());
                  const auto second = Object::Adopt(systemGetDefaultKeyChain(nullptr, 0));
                  KeyChainAddPassword(second.get(), item.get(), string("b").storage());
                  item = Item("mail", "anna");
                  printf("%s %d", Find(KeyChain(1), item).c_str(), ErrorOf([&] { Find(first, item); }));
                }),
            "b -25300");
}

TEST(KeyChainsOfNobody, AreNotAvailable) {
  const Ended ended = InChild([] {
    setenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nowhere", 1);
    const auto keychain = Object::Adopt(CreateInstance(KeyChainClass()));
    printf("%d %d %d", ErrorOf([] { systemGetKeyChainCount(nullptr, 0); }), ErrorOf([] { KeyChain(0); }),
           ErrorOf([&] { KeyChainUnlock(keychain.get(), nullptr); }));
    Object nobody;
    EXPECT_TRUE(CatchException([&] { KeyChainAddPassword(keychain.get(), nullptr, nullptr); }));
    EXPECT_TRUE(CatchException([&] { Find(keychain, nobody); }));
  });
  EXPECT_EQ(ended.output, "-25291 -25291 -25295");
}
}  // namespace
}  // namespace qz
