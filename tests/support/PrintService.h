// A print service with one printer, which takes no jobs; or one that listens and never answers.
#pragma once
#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <string>
#include <thread>
#include <vector>

namespace qz {
// Listens on a loopback port and, if it shall answer, accepts on server_ and serves each
// connection on a thread of its own. Use points CUPS at that port while the work runs.
class PrintService {
 public:
  explicit PrintService(bool answers) {
    // Port 0 lets the system choose a free one, which getsockname reads back for name_.
    sockaddr_in place{.sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
    socklen_t size = sizeof place;
    bind(listener_, reinterpret_cast<sockaddr*>(&place), size);
    listen(listener_, 10);
    getsockname(listener_, reinterpret_cast<sockaddr*>(&place), &size);
    name_ = "127.0.0.1:" + std::to_string(ntohs(place.sin_port));
    // The socket still listens, so clients can connect, but nobody accepts them and they wait for
    // a reply.
    if (!answers) return;
    server_ = std::thread([this] {
      for (int client; (client = accept(listener_, nullptr, nullptr)) >= 0;)
        clients_.emplace_back([this, client] {
          while (Answer(client)) {
          }
          close(client);
        });
    });
  }
  ~PrintService() {
    // Wakes the blocked accept, which ends the loop in server_. That thread is joined first, as it
    // appends to clients_. Client threads end when their connection does, so whoever is connected
    // must hang up before this returns.
    shutdown(listener_, SHUT_RDWR);
    if (server_.joinable()) server_.join();
    for (std::thread& each : clients_) each.join();
    close(listener_);
  }
  PrintService(const PrintService&) = delete;
  PrintService& operator=(const PrintService&) = delete;

  const std::string& lastJob() const { return lastJob_; }  // as it was asked for, in the protocol's bytes

  // CUPS reads the service's name once on each thread.
  void Use(auto work) const {
    // A copy, since setenv may replace the text that getenv points to. The variable must already
    // be set.
    const std::string before = getenv("CUPS_SERVER");
    setenv("CUPS_SERVER", name_.c_str(), 1);
    std::thread(work).join();
    setenv("CUPS_SERVER", before.c_str(), 1);
  }

 private:
  // One IPP attribute: the tag, then name and value, each behind its length in two bytes, high
  // byte first. "Paper" becomes 00 05 and its five letters.
  static std::string Value(char tag, const std::string& name, const std::string& value) {
    auto counted = [](const std::string& text) {
      return std::string{static_cast<char>(text.size() >> 8), static_cast<char>(text.size())} + text;
    };
    return tag + counted(name) + counted(value);
  }
  // Handles one request; true means that the connection may bring another, false closes it.
  bool Answer(int client) {
    std::string asked;
    // One read may bring the headers and part of the body, so everything gathers in asked. False
    // when the client has hung up or reading fails.
    auto readUntil = [&](auto isEnough) {
      char bytes[4096];
      for (ssize_t count; !isEnough();) {
        if ((count = read(client, bytes, sizeof bytes)) <= 0) return false;
        asked.append(bytes, static_cast<size_t>(count));
      }
      return true;
    };
    if (!readUntil([&] { return asked.find("\r\n\r\n") != asked.npos; })) return false;
    const size_t start = asked.find("\r\n\r\n") + 4, length = asked.find("Content-Length: ");
    if (length == asked.npos) return false;
    // Such a client holds back the body until it gets this reply.
    if (asked.find("100-continue") != asked.npos) Send(client, "HTTP/1.1 100 Continue\r\n\r\n");
    // 16 is the length of "Content-Length: "; stoul stops at the line's end.
    const size_t size = std::stoul(asked.substr(length + 16));
    if (!readUntil([&] { return asked.size() >= start + size; })) return false;

    // The body starts with two bytes of version, two of operation and four of request number,
    // which the answer must repeat.
    const std::string question = asked.substr(start + 2, 2), number = asked.substr(start + 4, 4);
    // Both are two bytes, high byte first, so comparing strings compares numbers: 00 02 is a job,
    // 40 02 isn't. The length is given because the literal starts with a zero byte.
    const bool isJob = question < std::string("\0\x0A", 2);
    if (isJob) lastJob_ = asked.substr(start);
    const std::string status = isJob ? "\x05\x06" : std::string(2, '\0');
    std::string answer = "\2" + std::string(1, '\0') + status + number + "\1" +
                         Value(0x47, "attributes-charset", "utf-8") + Value(0x48, "attributes-natural-language", "en");
    if (isJob)
      answer += Value(0x41, "status-message", "It takes no jobs.");
    else
      answer += "\4" + Value(0x42, "printer-name", "Paper") +
                Value(0x45, "printer-uri-supported", "ipp://localhost/printers/Paper") +
                Value(0x23, "printer-type", std::string(4, '\0'));
    answer += "\3";
    Send(client, "HTTP/1.1 200 OK\r\nContent-Type: application/ipp\r\nContent-Length: " +
                     std::to_string(answer.size()) + "\r\n\r\n" + answer);
    return true;
  }
  // Without MSG_NOSIGNAL, a client that has hung up would end the test process by SIGPIPE.
  static void Send(int client, const std::string& bytes) { send(client, bytes.data(), bytes.size(), MSG_NOSIGNAL); }

  const int listener_ = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
  std::string name_, lastJob_;
  std::thread server_;
  std::vector<std::thread> clients_;
};
}  // namespace qz
