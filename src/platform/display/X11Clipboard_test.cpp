/*
 * Plays the other program that the display exchanges data with, either through a second
 * X11Connection in the same process or with xclip. The display answers requests during calls such
 * as Next, so a test that asks for its data alternates these calls with its own reading. Where the
 * display itself has to wait for an owner or a manager, that side runs in a thread. Each test
 * creates its XServer first, because XOpenDisplay(nullptr) takes the address from the environment
 * at the moment of the call.
 */
#include <gtest/gtest.h>

#include <atomic>
#include <filesystem>
#include <fstream>
#include <list>
#include <map>
#include <thread>

#include "platform/display/Display.h"
#include "platform/wait.h"
#include "support/TestFolder.h"
#include "support/XServer.h"

// After all others.
#include "platform/display/X11Clipboard.h"
#include "platform/display/X11Connection.h"

namespace qz {
namespace {
using namespace std::chrono_literals;

// Another program on the server, which asks for several types at once, as clipboard managers do.
struct Asker {
  X11Connection connection{XOpenDisplay(nullptr)};
  // By type, the bytes so far. TakePieces only collects types that have an entry here, so a test
  // makes the entry before it asks.
  std::map<std::string, std::string> got{};

  // The type also names the property for the answer, so several answers can be under way to one
  // window without overwriting each other.
  void Ask(const std::string& type) {
    Atom name = connection.Named(type);
    XConvertSelection(connection.server, connection.Named("CLIPBOARD"), name, name, connection.helper, CurrentTime);
    // The request has reached the server when this returns, even if the connection is closed right
    // afterwards.
    XSync(connection.server, False);
  }
  // Reading a piece deletes its property, and that deletion tells the owner to send the next one.
  // It doesn't wait: without news it returns at once, and the caller lets the display work again.
  void TakePieces() {
    for (XEvent event; XCheckTypedEvent(connection.server, PropertyNotify, &event);)
      for (auto& [type, bytes] : got) {
        // The deletions made here are reported as well, with another state.
        if (event.xproperty.state != PropertyNewValue || event.xproperty.atom != connection.Named(type)) continue;
        std::string piece = connection.Property(connection.helper, type, true);
        // An announcement is a single number of 32 bits, which Property returns as one long, 8
        // bytes on a 64-bit system. It empties what an abandoned transfer has left. The empty
        // piece at the end adds nothing.
        bytes = piece.size() == sizeof(long) ? "" : bytes + piece;  // the announcement of a new transfer
      }
  }
};

TEST(X11Clipboard, SendsSeveralTypesInPieces) {
  XServer server;
  auto display = NewX11Display();
  ASSERT_TRUE(display);
  const std::map<std::string, std::string> sent{{"image/png", std::string(900'000, 'p')},
                                                {"text/html", std::string(500'000, 'h')}};
  display->SetClipboard({sent.begin(), sent.end()});
  Asker asker;
  auto work = [&](auto isDone) {
    Clock::Span end = Clock::Now() + 10s;
    for (Input input; !isDone() && Clock::Now() < end; asker.TakePieces()) display->Next(input);
  };
  asker.got["text/html"];
  asker.Ask("text/html");
  // Stops at the first bytes, so that the next request for the same type and property can come in
  // the middle of this transfer.
  work([&] { return !asker.got["text/html"].empty(); });

  for (auto& [type, bytes] : sent) asker.got[type], asker.Ask(type);  // it has given the first answer up
  work([&] { return asker.got == sent; });
  // Not EXPECT_EQ, which would print both maps, of 1.4 million bytes each, on a failure.
  EXPECT_TRUE(asker.got == sent);
}

TEST(X11Clipboard, KeepsNothingForWhoHasEnded) {
  XServer server;
  auto display = NewX11Display();
  ASSERT_TRUE(display);
  display->SetClipboard({{"text/html", std::string(20'000'000, 'h')}});
  // The second number in statm is the resident memory in pages: 5,000 pages of 4,096 bytes give
  // 20.
  auto megabytes = [] {
    long all, used = 0;
    std::ifstream("/proc/self/statm") >> all >> used;
    return used * sysconf(_SC_PAGESIZE) / 1'000'000;
  };
  std::list<X11Connection> others;  // so that each has a window of another number
  // Measured once the clipboard is set, so its own 20 MB don't count.
  const long before = megabytes();
  for (int i = 0; i < 40; ++i) {
    // The server may give the numbers of a closed connection to the next one. This one stays open
    // and keeps its numbers taken.
    others.emplace_back(XOpenDisplay(nullptr));
    // The asker ends with this statement: its request is at the server, but its window is gone
    // before the display reads it, and no deletion will ever ask for a second piece.
    Asker().Ask("text/html");
    for (Input input; display->Next(input);) {
    }
  }
  // A copy kept for each of the 40 askers would come to 800 MB.
  EXPECT_LT(megabytes() - before, 400);
}

TEST(X11Clipboard, AnswersSeveralQuestionsInOne) {
  XServer server;
  auto display = NewX11Display();
  ASSERT_TRUE(display);
  display->SetClipboard({{"text/html", "<p>"}, {"image/png", std::string(300'000, 'p')}});
  Asker asker;
  X11Connection& connection = asker.connection;
  auto atom = [&](const char* name) { return static_cast<long>(connection.Named(name)); };
  // Pairs of a type and the property for its answer. They cover a short type, one that isn't
  // offered, one long enough for pieces, and MULTIPLE within itself; TIMESTAMP at the end has no
  // partner.
  connection.SetNumbers(connection.helper, connection.Named("MULTIPLE"), connection.Named("ATOM_PAIR"),
                        {atom("text/html"), atom("text/html"), atom("text/none"), atom("text/none"), atom("image/png"),
                         atom("image/png"), atom("MULTIPLE"), atom("MULTIPLE"), atom("TIMESTAMP")});
  asker.got["image/png"];
  asker.Ask("MULTIPLE");
  const Clock::Span end = Clock::Now() + 10s;
  for (Input input; asker.got["image/png"].size() < 300'000 && Clock::Now() < end; asker.TakePieces())
    display->Next(input);
  EXPECT_EQ(asker.got["image/png"].size(), 300'000u);
  // Still there because this type has no entry in got, so TakePieces has not removed it.
  EXPECT_EQ(connection.Property(connection.helper, "text/html"), "<p>");
  // The list comes back with 0 in place of the property where a request was refused, and without
  // the unpaired ninth number.
  EXPECT_EQ(connection.Numbers(connection.helper, "MULTIPLE"),
            (std::vector<long>{atom("text/html"), atom("text/html"), atom("text/none"), 0, atom("image/png"),
                               atom("image/png"), atom("MULTIPLE"), 0}));
}

// Once the data are there, whoever asked for them hears of it.
void Answer(const X11Connection& owner, const XSelectionRequestEvent& request) {
  XEvent answer{};
  // In the order of XSelectionEvent's fields. A property other than None means that the request
  // succeeded.
  answer.xselection = {SelectionNotify,  0,           0, nullptr, request.requestor, request.selection, request.target,
                       request.property, request.time};
  // With an empty event mask it goes to the program that created the window.
  XSendEvent(owner.server, request.requestor, False, 0, &answer);
  XFlush(owner.server);
}

// In Latin-1, as xclip offers it to old programs.
TEST(X11Clipboard, ReadsTextsUnderTheirOldName) {
  XServer server;
  TestFolder folder;
  auto display = NewX11Display();
  server.Run("xclip -noutf8 -selection clipboard -i " + folder.Write("in", "Gr\xFC\xDF") + " 2>/dev/null");
  const Clock::Span end = Clock::Now() + 10s;
  while (display->ClipboardTypes().empty() && Clock::Now() < end) WaitUntil(Clock::Now() + 10ms);
  // Four bytes in Latin-1 become six in UTF-8, and the type is listed under its usual name.
  EXPECT_EQ(display->ClipboardTypes(), std::vector<std::string>{"text/plain"});
  EXPECT_EQ(display->Clipboard("text/plain"), "Gr\u00FC\u00DF");
}

// Another program, which answers the second question after a while.
TEST(X11Clipboard, WaitsForSlowPrograms) {
  XServer server;
  auto display = NewX11Display();
  X11Connection owner{XOpenDisplay(nullptr)};
  const Atom clipboard = owner.Named("CLIPBOARD"), text = owner.Named("UTF8_STRING");
  XSetSelectionOwner(owner.server, clipboard, owner.helper, CurrentTime);
  XSync(owner.server, False);
  // The calls below block until the owner answers. Until the join, only this thread may use the
  // owner's connection.
  std::thread answering([&] {
    // Exactly two requests are expected, first for the list and then for the text; with fewer, the
    // join would never return.
    for (const bool isAboutTypes : {true, false}) {
      XEvent event;
      do XNextEvent(owner.server, &event);
      while (event.type != SelectionRequest);
      const XSelectionRequestEvent& request = event.xselectionrequest;
      if (isAboutTypes)
        owner.SetNumbers(request.requestor, request.property, XA_ATOM, {static_cast<long>(text)});
      else
        std::this_thread::sleep_for(1200ms), owner.SetBytes(request.requestor, request.property, text, "late");
      Answer(owner, request);
    }
  });
  EXPECT_EQ(display->ClipboardTypes(), std::vector<std::string>{"text/plain"});
  EXPECT_EQ(display->Clipboard("text/plain"), "late");
  answering.join();
}

// A program that goes on and on.
TEST(X11Clipboard, GivesUpWhatNeverEnds) {
  XServer server;
  auto display = NewX11Display();
  X11Connection owner{XOpenDisplay(nullptr)};
  const Atom clipboard = owner.Named("CLIPBOARD"), text = owner.Named("UTF8_STRING");
  const PasteLimits usual = pasteLimits;
  // Each round tightens one limit and leaves the other at its default, so it is clear which one
  // ends the transfer.
  for (const PasteLimits& limits : {PasteLimits{.time = 500ms}, PasteLimits{.bytes = 1'000'000}}) {
    pasteLimits = limits;
    XSetSelectionOwner(owner.server, clipboard, owner.helper, CurrentTime);
    XSync(owner.server, False);
    std::atomic<bool> isOver = false;
    std::atomic<int> questions = 0;
    std::thread sending([&] {
      while (!isOver) {
        XEvent event;
        // XNextEvent alone would block, and the thread would not notice isOver.
        if (!XPending(owner.server)) {
          std::this_thread::sleep_for(1ms);
          continue;
        }
        XNextEvent(owner.server, &event);
        // Each deletion is answered with another 1,000 bytes and never with the empty piece that
        // ends a transfer. The limit of 1,000,000 bytes is thus reached after about a thousand
        // pieces.
        if (event.type == PropertyNotify && event.xproperty.window != owner.helper &&
            event.xproperty.state == PropertyDelete)
          owner.SetBytes(event.xproperty.window, event.xproperty.atom, text, std::string(1000, 'x'));
        if (event.type == SelectionRequest) {
          const XSelectionRequestEvent& request = event.xselectionrequest;
          // Needed to hear of deletions in the other program's window, and done before the answer,
          // so that the first one isn't missed.
          XSelectInput(owner.server, request.requestor, PropertyChangeMask);
          if (request.target == owner.Named("TARGETS"))
            owner.SetNumbers(request.requestor, request.property, XA_ATOM, {static_cast<long>(text)});
          else
            ++questions, owner.SetNumbers(request.requestor, request.property, owner.Named("INCR"), {1000});
          Answer(owner, request);
        }
        XFlush(owner.server);
      }
    });
    EXPECT_EQ(display->ClipboardTypes(), std::vector<std::string>{"text/plain"});
    for (const char* type : {"text/plain", "text/html"}) EXPECT_FALSE(display->Clipboard(type));
    // Requests for TARGETS aren't counted. The text uses the limit up, and the second type must
    // fail without a new question.
    EXPECT_EQ(questions, 1) << "the limit is for all types together";
    isOver = true;
    sending.join();
  }
  // It is a global, which later tests would otherwise inherit.
  pasteLimits = usual;
  server.Run("printf more | xclip -selection clipboard -i 2>/dev/null");
  // Asking for the list renews the limits that the last round has used up.
  display->ClipboardTypes();
  EXPECT_EQ(display->Clipboard("text/plain"), "more");
}

TEST(X11Clipboard, KeepsWhatIsSelectedBesideWhatIsCopied) {
  XServer server;
  TestFolder folder;
  auto display = NewX11Display();
  ASSERT_TRUE(display);
  int made = 0;
  display->SetClipboard({{"text/plain", "copied"}});
  // The data can be a function; the number in its text shows how often it was called.
  display->SetClipboard({{"text/plain", [&] { return "selected " + std::to_string(++made); }}}, Exchange::kPrimary);
  auto read = [&](const std::string& options) {
    const std::string file = folder / "out";
    std::filesystem::remove(file);
    // xclip runs beside this thread, which has to serve it. The renaming makes the file appear
    // only when it is complete.
    server.RunBeside("sh -c 'xclip -o " + options + " > " + file + ".new; mv " + file + ".new " + file + "'");
    const Clock::Span end = Clock::Now() + 10s;
    for (Input input; !std::filesystem::exists(file) && Clock::Now() < end; WaitUntil(Clock::Now() + 10ms))
      while (display->Next(input)) {
      }
    return folder.Read("out");
  };
  EXPECT_NE(read("-selection primary -t TARGETS").find("UTF8_STRING"), std::string::npos);
  EXPECT_EQ(made, 0) << "only for who wants the text";
  EXPECT_EQ(read("-selection primary -t UTF8_STRING"), "selected 1");
  EXPECT_EQ(read("-selection clipboard -t UTF8_STRING"), "copied");

  server.Run("xclip -selection primary -i " + folder.Write("in", "elsewhere") + " 2>/dev/null");
  const Clock::Span end = Clock::Now() + 10s;
  while (display->Clipboard("text/plain", Exchange::kPrimary) != "elsewhere" && Clock::Now() < end) {
  }
  EXPECT_EQ(display->Clipboard("text/plain", Exchange::kPrimary), "elsewhere");
  EXPECT_EQ(display->Clipboard("text/plain"), "copied");
}
// The desktop's clipboard manager, which keeps what a program that ends has copied.
TEST(X11Clipboard, LeavesItsDataToTheManager) {
  XServer server;
  auto display = NewX11Display();
  display->KeepClipboard();  // nobody is there
  X11Connection manager{XOpenDisplay(nullptr)};
  const Atom its = manager.Named("CLIPBOARD_MANAGER"), text = manager.Named("text/plain;charset=utf-8");
  XSetSelectionOwner(manager.server, its, manager.helper, CurrentTime);
  XSync(manager.server, False);
  std::string kept;
  std::vector<long> targets;
  // KeepClipboard waits for the manager, which in turn asks for the data, so both must run at
  // once.
  std::thread saving([&] {
    XEvent request, event;
    while (!manager.WaitFor(SelectionRequest, manager.helper, request)) {
    }
    const XSelectionRequestEvent& wish = request.xselectionrequest;
    targets = manager.Numbers(wish.requestor, "QZ_SAVED_TARGETS");
    // Fetched before the answer, since KeepClipboard returns on it and nobody would serve this
    // request afterwards.
    XConvertSelection(manager.server, manager.Named("CLIPBOARD"), text, text, manager.helper, CurrentTime);
    if (manager.WaitFor(SelectionNotify, manager.helper, event))
      kept = manager.Property(manager.helper, "text/plain;charset=utf-8");
    Answer(manager, wish);
  });
  display->SetClipboard({{"text/plain", "kept"}});
  const auto begun = std::chrono::steady_clock::now();
  display->KeepClipboard();
  // Below the two seconds after which the display would give up by itself.
  EXPECT_LT(std::chrono::steady_clock::now() - begun, 1900ms) << "it goes on once the manager has answered";
  // The thread writes kept and targets without a lock, so they may be read only after this.
  saving.join();
  EXPECT_EQ(kept, "kept");
  EXPECT_EQ(targets.size(), 3u) << "a text has three names";
}
}  // namespace
}  // namespace qz
