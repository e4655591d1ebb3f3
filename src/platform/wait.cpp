#include "platform/wait.h"

#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <vector>

#include "platform/files.h"

namespace qz {
namespace {
std::vector<Watched*>& Watches() {
  static auto& watches = *new std::vector<Watched*>;
  return watches;
}

const int wakeUp = eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC);

int Poll(std::vector<pollfd>& polled, Clock::Span remaining) {
  using std::chrono::seconds;
  ++currentFileGeneration;  // others may tell now that they have changed files
  if (remaining == kForever) return ppoll(polled.data(), polled.size(), nullptr, nullptr);
  auto whole = std::chrono::floor<seconds>(std::max(remaining, Clock::Span(0)));
  timespec timeout{whole.count(), std::max(remaining, Clock::Span(0)).count() % 1'000'000'000};
  return ppoll(polled.data(), polled.size(), &timeout, nullptr);
}

[[noreturn]] void FailForEver() {
  fputs("Nothing can end this wait: the test would stand still.\n", stderr);
  abort();
}
}  // namespace

Watched::Watched(int descriptor) : descriptor_(descriptor) { Watches().push_back(this); }
Watched::~Watched() { std::erase(Watches(), this); }

void Watched::Want(bool toRead, bool toWrite) {
  wantsRead_ = toRead;
  wantsWrite_ = toWrite;
}
bool Watched::CanRead() const { return hungUp_ || ready_ & POLLIN; }
bool Watched::CanWrite() const { return !hungUp_ && ready_ & POLLOUT; }

bool WaitUntil(Clock::Span time) {
  SettleFiles();
  static auto& polled = *new std::vector<pollfd>;  // keeps its room
  bool standsStill = Clock::StandsStill();
  for (;;) {
    polled.assign(1, {wakeUp, POLLIN, 0});
    for (Watched* each : Watches()) {
      short wanted = (each->wantsRead_ ? POLLIN : 0) | (each->wantsWrite_ ? POLLOUT : 0);
      polled.push_back({wanted && !each->hungUp_ ? each->descriptor_ : -1, wanted, 0});
    }
    Clock::Span remaining = time == kForever ? kForever : time - Clock::Now();
    int ready = Poll(polled, standsStill ? Clock::Span(0) : remaining);

    for (size_t i = 1; i < polled.size(); ++i) {
      Watched* each = Watches()[i - 1];
      each->ready_ = polled[i].revents;
      each->hungUp_ |= (polled[i].revents & (POLLHUP | POLLERR | POLLNVAL)) != 0;
    }
    if (polled[0].revents) {
      uint64_t count;
      (void)!read(wakeUp, &count, sizeof count);
    }
    if (ready > 0) return true;
    if (standsStill && time == kForever) FailForEver();
    if (standsStill) Clock::SkipTo(time);
    if (time != kForever && Clock::Now() >= time) return false;
  }
}

void SleepUntil(Clock::Span time) {
  SettleFiles();
  if (Clock::StandsStill()) return Clock::SkipTo(time);
  for (std::vector<pollfd> nothing; Clock::Now() < time;) Poll(nothing, time - Clock::Now());
}

void Wake() {
  uint64_t one = 1;
  (void)!write(wakeUp, &one, sizeof one);
}
}  // namespace qz
