#include "qzruntime/network/addressrecords.h"

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <sys/un.h>
#include <unistd.h>

#include <cstring>
#include <string>

#include "strings/KOVAstring.h"
#include "support/Alerts.h"
#include "support/TestFolder.h"

namespace qz {
namespace {
std::string Shown(const sockaddr_storage& record) {
  return std::string(string::Adopt(AddressToString(&record)).Bytes());
}

TEST(AddressRecords, LeadFromOneSocketToAnother) {
  sockaddr_storage record = {};
  record.ss_family = AF_INET;
  int listener = socket(AF_INET, SOCK_STREAM, 0), client = socket(AF_INET, SOCK_STREAM, 0);
  ASSERT_TRUE(setup_socket(&record, "127.0.0.1", 0));
  ASSERT_EQ(Bind(listener, &record), 0);
  listen(listener, 1);
  socklen_t size = sizeof record;
  getsockname(listener, reinterpret_cast<sockaddr*>(&record), &size);
  int32_t port = ntohs(reinterpret_cast<sockaddr_in&>(record).sin_port);

  EXPECT_EQ(GetPeerName(client, &record), -1) << "it has none yet";
  ASSERT_TRUE(setup_socket(&record, "localhost", port));
  ASSERT_EQ(Connect(client, &record), 0);
  sockaddr_storage peer = {};
  peer.ss_family = AF_INET;
  EXPECT_EQ(GetPeerName(client, &peer), 0);
  EXPECT_EQ(Shown(peer), "127.0.0.1");
  EXPECT_EQ(ntohs(reinterpret_cast<sockaddr_in&>(peer).sin_port), port);
  EXPECT_EQ(socketfd_to_family(client), AF_INET);
  close(client), close(listener);
  EXPECT_EQ(socketfd_to_family(-1), -1);
  EXPECT_EQ(GetPeerName(-1, &peer), 0);
}

TEST(AddressRecords, KnowSomeFamilies) {
  struct {
    int family;
    const char* host;
    bool isFilled;
    const char* shown;
  } cases[] = {{AF_INET, nullptr, true, "0.0.0.0"},
               {AF_INET, "10.0.0.80", true, "10.0.0.80"},
               {AF_INET, "no.such.host.invalid", false, "0.0.0.0"},
               {AF_INET6, "::1", false, "::"},
               {AF_UNIX, "/tmp/meeting", false, ""}};
  for (auto& c : cases) {
    sockaddr_storage record = {};
    record.ss_family = static_cast<sa_family_t>(c.family);
    EXPECT_EQ(FillSocketAddress(c.host, &record), c.isFilled) << c.family;
    EXPECT_EQ(Shown(record), c.shown);
    if (c.family != AF_INET) {
      EXPECT_FALSE(setup_socket(&record, c.host, 80));
      EXPECT_EQ(Bind(-1, &record), -1);
    }
  }

  TestFolder folder;
  sockaddr_un own = {AF_UNIX, {}};
  sockaddr_storage local = {};
  local.ss_family = AF_UNIX;
  FillSocketAddress((folder / "meeting").c_str(), &local);
  strcpy(own.sun_path, (folder / "meeting").c_str());
  int listener = socket(AF_UNIX, SOCK_STREAM, 0), client = socket(AF_UNIX, SOCK_STREAM, 0);
  ASSERT_EQ(bind(listener, reinterpret_cast<sockaddr*>(&own), sizeof own), 0);
  listen(listener, 1);
  EXPECT_EQ(Connect(client, &local), 0);
  EXPECT_EQ(socketfd_to_family(client), AF_UNIX);
  close(client), close(listener);

  FillSocketAddress(std::string(1000, 'x').c_str(), &local);
  EXPECT_STREQ(reinterpret_cast<sockaddr_un&>(local).sun_path, "") << "a part of the path would lead elsewhere";
  EXPECT_FALSE(FillSocketAddress("localhost", nullptr));
  EXPECT_EQ(TakeAlerts().size(), 1u);
}
}  // namespace
}  // namespace qz
