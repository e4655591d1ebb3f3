#include <gtest/gtest.h>

#include <map>

#include "platform/display/Display.h"
#include "support/XServer.h"

// After all others.
#include "platform/display/X11Connection.h"

namespace qz {
namespace {
using namespace std::chrono_literals;

// Another program on the server, which asks for several types at once, as clipboard managers do.
struct Asker {
  X11Connection connection{XOpenDisplay(nullptr)};
  std::map<std::string, std::string> got{};

  void Ask(const std::string& type) {
    Atom name = connection.Named(type);
    XConvertSelection(connection.server, connection.Named("CLIPBOARD"), name, name, connection.helper, CurrentTime);
    XSync(connection.server, False);
  }
  void TakePieces() {
    for (XEvent event; XCheckTypedEvent(connection.server, PropertyNotify, &event);)
      for (auto& [type, bytes] : got) {
        if (event.xproperty.state != PropertyNewValue || event.xproperty.atom != connection.Named(type)) continue;
        std::string piece = connection.Property(connection.helper, type, true);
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
  display->Snapshot();  // a question makes sure that the server has been told
  Asker asker;
  auto work = [&](auto isDone) {
    Clock::Span end = Clock::Now() + 10s;
    for (Input input; !isDone() && Clock::Now() < end; asker.TakePieces()) display->Next(input);
  };
  asker.got["text/html"];
  asker.Ask("text/html");
  work([&] { return !asker.got["text/html"].empty(); });

  for (auto& [type, bytes] : sent) asker.got[type], asker.Ask(type);  // it has given the first answer up
  work([&] { return asker.got == sent; });
  EXPECT_TRUE(asker.got == sent);
}
}  // namespace
}  // namespace qz
