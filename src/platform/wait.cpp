/*
 * Waits until descriptors are ready or a time has come, and lets files settle meanwhile. WaitUntil
 * serves the Watched objects through epoll; WaitFor polls the descriptors that its caller names
 * and answers the desktop's questions. A Watched only puts itself in a shared list when its wishes
 * change; the next WaitUntil tells the system, sleeps, and notes on the objects what came. When
 * the clock stands still, both look without sleeping and then skip to the next stop.
 */
#include "platform/wait.h"

#include <poll.h>
#include <pthread.h>
#include <sys/epoll.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <iterator>
#include <utility>
#include <vector>

#include "platform/files.h"
#include "platform/saving.h"

namespace qz {
namespace {
int wakeUp = -1;
int interest = -1;  // what the system watches for us

// The lists have no lock and own nothing: a Watched takes itself out when it is destroyed.
struct Lists {
  std::vector<Watched*> byDescriptor;  // null: nobody watches it
  std::vector<Watched*> changed;       // the system hasn't heard yet what they want now
  std::vector<Watched*> ready;         // as of the last wait
};
Lists& Watches() {
  static auto& lists = *new Lists;
  return lists;
}

void Begin() {
  wakeUp = eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC);
  interest = epoll_create1(EPOLL_CLOEXEC);
  epoll_event event = {EPOLLIN, {.fd = wakeUp}};
  epoll_ctl(interest, EPOLL_CTL_ADD, wakeUp, &event);
}

// A limit for the system's waits; null for ever.
class Timeout {
 public:
  explicit Timeout(Clock::Span span) : isForever_(span == kForever) {
    // A time already past gives a negative span, which the system would refuse. 1.5 s becomes 1 s
    // and 500,000,000 ns.
    span = std::max(span, Clock::Span(0));
    limit_ = {std::chrono::floor<std::chrono::seconds>(span).count(), span.count() % 1'000'000'000};
  }
  const timespec* get() const { return isForever_ ? nullptr : &limit_; }

 private:
  bool isForever_;
  timespec limit_;
};
Clock::Span Until(Clock::Span time) { return time == kForever ? kForever : time - Clock::Now(); }

struct Questions {
  const Answering* owner = nullptr;  // null: nobody has any
  int descriptor = -1;
  std::function<bool()> answer;
};
Questions& Desktop() {
  static auto& questions = *new Questions;
  return questions;
}

// As ppoll, but a question ends it, too, with 0. What has been read already is answered first.
int PollAndAnswer(std::span<pollfd> any, const timespec* limit) {
  Questions& desktop = Desktop();
  // An answer of false ends the questions for good. The descriptor is then -1, which ppoll passes
  // over.
  if (desktop.owner && !desktop.answer()) desktop = {};
  std::vector<pollfd> polled(any.begin(), any.end());
  polled.push_back({desktop.descriptor, POLLIN, 0});
  const int count = ppoll(polled.data(), polled.size(), limit, nullptr);
  std::copy_n(polled.begin(), any.size(), any.begin());
  // Leaves the question out: if it came along with one of the caller's, 2 becomes 1; if it came
  // alone, the result is 0, and the next round of the caller's loop answers it. A failure stays
  // -1.
  return count - (count > 0 && polled.back().revents);
}

[[noreturn]] void FailForEver() {
  fputs("Nothing can end this wait: the test would stand still.\n", stderr);
  abort();
}
}  // namespace

Watched::Watched(int descriptor) : descriptor_(descriptor) {
  auto& known = Watches().byDescriptor;
  if (descriptor < 0) return;
  if (known.size() <= static_cast<size_t>(descriptor)) known.resize(static_cast<size_t>(descriptor) + 1);
  known[static_cast<size_t>(descriptor)] = this;
}
Watched::~Watched() {
  if (descriptor_ < 0) return;
  if (announced_) epoll_ctl(interest, EPOLL_CTL_DEL, descriptor_, nullptr);
  if (hasChanged_) std::erase(Watches().changed, this);
  if (ready_) std::erase(Watches().ready, this);
  Watched*& known = Watches().byDescriptor[static_cast<size_t>(descriptor_)];
  // The number may already belong to a newer object, whose entry must stay.
  if (known == this) known = nullptr;
}

void Watched::Want(bool toRead, bool toWrite) {
  wanted_ = (toRead ? uint32_t{EPOLLIN} : 0) | (toWrite ? uint32_t{EPOLLOUT} : 0);
  if (wanted_ != announced_) Change();
}
void Watched::Change() {
  if (!hasChanged_ && descriptor_ >= 0) Watches().changed.push_back(this);
  hasChanged_ = true;
}
// After a hang-up it counts as readable, so that the reader meets the end, and never as writable.
bool Watched::CanRead() const { return hungUp_ || ready_ & EPOLLIN; }
bool Watched::CanWrite() const { return !hungUp_ && ready_ & EPOLLOUT; }

// False: the descriptor can't be watched, which counts as a hang-up.
bool Watched::Announce() {
  hasChanged_ = false;
  // epoll tells of a hang-up even if nobody asks, so only taking the descriptor out keeps it from
  // ending each further wait.
  uint32_t wanted = hungUp_ ? 0 : wanted_;
  if (wanted == announced_) return true;
  epoll_event event = {wanted, {.fd = descriptor_}};
  int change = !wanted ? EPOLL_CTL_DEL : announced_ ? EPOLL_CTL_MOD : EPOLL_CTL_ADD;
  announced_ = wanted;
  if (epoll_ctl(interest, change, descriptor_, &event) == 0 || !wanted) return true;
  announced_ = 0;
  hungUp_ = true;
  return false;
}

void Watched::Note(uint32_t events) {
  if (!ready_) Watches().ready.push_back(this);
  ready_ = events;
  if (events & (EPOLLHUP | EPOLLERR)) {
    hungUp_ = true;
    Change();
  }
  BecomeReady();
}

// The system watches nothing for the child of a fork, which also has wake-ups of its own. The desktop asks its parent.
void Watched::BeginInChild() {
  Desktop() = {};
  // Both are shared with the parent after a fork, so changes made through them would reach its
  // waits too.
  close(wakeUp);
  close(interest);
  Begin();
  for (Watched* each : Watches().byDescriptor) {
    if (!each) continue;
    each->announced_ = 0;
    each->Change();
  }
}
const bool Watched::begun_ = (Begin(), pthread_atfork(nullptr, nullptr, BeginInChild), true);

// A shorter wait only gives events or threads their turn, in the midst of a save perhaps.
static bool IsSleep(Clock::Span until) { return until - Clock::Now() >= std::chrono::milliseconds(20); }

bool WaitUntil(Clock::Span time) {
  Lists& watches = Watches();
  const bool standsStill = Clock::StandsStill(), sleeps = IsSleep(time);
  for (Clock::Span log = SettleFiles(LookAt::kOthers);;) {
    const Clock::Span stop = std::min(time, log);
    for (Watched* each : watches.ready) each->ready_ = 0;
    watches.ready.clear();
    bool isReady = false;
    for (Watched* each : watches.changed) isReady |= !each->Announce();
    // Emptied before the wait, as Note may add to it below.
    watches.changed.clear();

    ++currentFileGeneration;  // others may tell now that they have changed files
    epoll_event events[64];   // what finds no room here is told by the next wait
    Timeout timeout(standsStill || isReady ? Clock::Span(0) : Until(stop));
    int count = epoll_pwait2(interest, events, std::size(events), timeout.get(), nullptr);
    for (int i = 0; i < count; ++i) {
      int descriptor = events[i].data.fd;
      uint64_t wakeUps;
      // Reading sets the counter back to 0, or each further wait would end at once. Several calls
      // of Wake before that count as one.
      if (descriptor == wakeUp)
        (void)!read(wakeUp, &wakeUps, sizeof wakeUps);
      else if (Watched* watched = watches.byDescriptor[static_cast<size_t>(descriptor)])
        watched->Note(events[i].events);
    }
    if (count > 0 || isReady) return true;
    if (standsStill && stop == kForever) FailForEver();
    if (standsStill) Clock::SkipTo(stop);
    const bool isOver = time != kForever && Clock::Now() >= time;
    // An unfinished wait needs a new time here, or it would go round on the old one without
    // sleeping. A short wait that is over leaves the logs alone.
    if (sleeps || !isOver) log = SettleFiles(LookAt::kLogs);
    if (isOver) return false;
  }
}

bool WaitFor(int descriptor, bool toRead, bool toWrite, Clock::Span time) {
  pollfd polled = {descriptor, static_cast<short>((toRead ? POLLIN : 0) | (toWrite ? POLLOUT : 0)), 0};
  return WaitFor({&polled, 1}, time);
}
bool WaitFor(std::span<pollfd> any, Clock::Span time) {
  // Only the caller's descriptors or the time end this wait; Wake and the Watched objects don't
  // reach it.
  const bool standsStill = Clock::StandsStill(), sleeps = IsSleep(time);
  for (Clock::Span log = SettleFiles(LookAt::kOthers);;) {
    const Clock::Span stop = std::min(time, log);
    ++currentFileGeneration;
    Timeout timeout(standsStill ? Clock::Span(0) : Until(stop));
    if (PollAndAnswer(any, timeout.get()) > 0) return true;
    if (standsStill) Clock::SkipTo(stop);
    const bool isOver = Clock::Now() >= time;
    if (sleeps || !isOver) log = SettleFiles(LookAt::kLogs);
    if (isOver) return false;
  }
}

Answering::Answering(int descriptor, std::function<bool()> answer) {
  Desktop() = {this, descriptor, std::move(answer)};
}
Answering::~Answering() {
  // A later Answering may have taken over, and its questions must stay.
  if (Desktop().owner == this) Desktop() = {};
}

void SleepUntil(Clock::Span time) { WaitFor(-1, false, false, time); }

bool SendAll(Clock::Span patience, const std::function<Unsent(bool)>& send) {
  using namespace std::chrono_literals;
  SettleFiles(LookAt::kOthers);
  size_t last = SIZE_MAX;
  // While nothing moves and there is no room to wait for, the step doubles from 50 us over 100 and
  // 200 up to 10 ms.
  Clock::Span end{}, step{};
  // POLLIN is set from the start, so that the first call of send gets true.
  for (pollfd polled = {-1, 0, POLLIN};;) {
    const Unsent left = send(polled.revents & ~POLLOUT);
    if (!left.bytes) return true;
    const Clock::Span now = Clock::Now();
    // Any first amount is below SIZE_MAX, so the patience starts here, and starts again whenever
    // less is left.
    const bool hasLeft = left.bytes < std::exchange(last, left.bytes);
    if (hasLeft) end = now + patience;
    if (now >= end) return false;
    // The system tells when it has room, but not when the other side takes what it has.
    step = left.toWrite ? 10ms : hasLeft ? 50us : std::min<Clock::Span>(2 * step, 10ms);
    polled = {left.descriptor, static_cast<short>((left.toRead ? POLLIN : 0) | (left.toWrite ? POLLOUT : 0)), 0};
    WaitFor({&polled, 1}, now + step);
  }
}

void Wake() {
  // With a full counter the write fails, but then a wake-up is waiting anyway.
  uint64_t one = 1;
  (void)!write(wakeUp, &one, sizeof one);
}
}  // namespace qz
