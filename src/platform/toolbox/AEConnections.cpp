/*
 * Carries Apple events between programs of the same user over Unix sockets, which stand in a
 * common folder under names made of creator code and process. A Receiver listens on one and keeps
 * a Sender for each connection, which reads one event, posts it and writes the answer back. On the
 * other side an AEConnection finds the oldest fitting name, connects, sends and waits. While it
 * waits it also serves this program's own Receiver, so two programs that ask each other both get
 * on. Events and answers have the same form, made by WriteMessage and taken apart by Incoming and
 * ReadAEMessage.
 */
#include "platform/toolbox/AEConnections.h"

#include <dirent.h>
#include <fcntl.h>
#include <poll.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <tuple>
#include <utility>

#include "platform/files.h"
#include "platform/ownership.h"
#include "platform/process.h"
#include "platform/toolbox/Resources.h"
#include "platform/wait.h"

namespace qz {
namespace {
using namespace std::chrono_literals;
// 67,108,864 bytes. It holds for both directions: WriteMessage makes nothing longer, and Incoming
// gives up on what claims to be longer.
constexpr size_t kLongestMessage = 64 << 20;
// The mark and the length, four bytes each with the highest first. The length counts what follows:
// the number and the flattened content.
constexpr size_t kHead = 8;
constexpr uint32_t kMark = "QZAE"_type;

// ---- Where they meet ----

bool IsUsable(const char* folder) { return folder && *folder == '/' && access(folder, W_OK | X_OK) == 0; }

// The user's run-time folder. Who was started by a timer isn't told of it, and who has changed the user is told of
// another one's.
std::string FolderOfSession() {
  const std::string usual = "/run/user/" + std::to_string(geteuid());
  // A variable that isn't set gives null, which IsUsable turns down. A folder of another user is
  // passed over.
  for (const char* each : {static_cast<const char*>(getenv("XDG_RUNTIME_DIR")), usual.c_str()}) {
    struct stat found;
    if (IsUsable(each) && stat(each, &found) == 0 && IsOwn(found)) return each;
  }
  const char* temporary = getenv("TMPDIR");
  return IsUsable(temporary) ? temporary : "/tmp";
}

Descriptor OpenMeetingFolder() {
  // The user's number keeps users apart where they share a folder such as /tmp.
  const std::string path = FolderOfSession() + "/qzruntime-" + std::to_string(geteuid());
  // Usually it exists already, so the result doesn't matter. The checks below decide.
  mkdir(path.c_str(), 0700);
  // A symbolic link isn't followed. Owner and mode are then asked of the open folder rather than
  // of the path, so what is checked is also what is used.
  Descriptor folder(open(path.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC));
  struct stat found;
  if (lstat(path.c_str(), &found) == 0 && !IsOwn(found)) TellRefused(path, found.st_uid);
  // Rights of others are taken away before the folder is used: a mode of 0755 has 055 too much and
  // becomes 0700. If that fails, there is no folder.
  bool isOurs = folder && fstat(folder.get(), &found) == 0 && IsOwn(found) &&
                (!(found.st_mode & 077) || fchmod(folder.get(), 0700) == 0);
  return isOurs ? std::move(folder) : Descriptor();
}

// By way of the open folder: so its path can have any length, and nobody can put another one in its place.
sockaddr_un AddressIn(const Descriptor& folder, const std::string& name) {
  sockaddr_un address{};
  address.sun_family = AF_UNIX;
  // The address is good only while the folder stays open, as it goes by the number of its
  // descriptor.
  snprintf(address.sun_path, sizeof address.sun_path, "/proc/self/fd/%d/%s", folder.get(), name.c_str());
  return address;
}
const sockaddr* Plain(const sockaddr_un& address) { return reinterpret_cast<const sockaddr*>(&address); }

struct Place {
  std::string name;
  int32_t process;
  timespec since;
};
std::string NameOf(OSType code, int32_t process) {
  char name[32];
  // The code 0x54455854 of process 123 gives "54455854-123".
  snprintf(name, sizeof name, "%08X-%d", code, process);
  return name;
}
std::vector<Place> PlacesOf(bool isCode, uint32_t wanted, const Descriptor& folder) {  // the oldest first
  std::vector<Place> places;
  // closedir closes the descriptor it works on, so it gets a duplicate. Both share one position,
  // which an earlier listing may have left at the end; hence the rewinding.
  DIR* list = fdopendir(dup(folder.get()));
  if (!list) return places;
  rewinddir(list);
  while (dirent* each = readdir(list)) {
    unsigned code;
    int process;
    // Only names that NameOf would write exactly so are taken. Others, such as the unfinished
    // "new-123", are passed over.
    if (sscanf(each->d_name, "%8X-%d", &code, &process) != 2 || NameOf(code, process) != each->d_name) continue;
    struct stat file;
    bool fits = isCode ? code == wanted : static_cast<uint32_t>(process) == wanted;
    if (fits && fstatat(folder.get(), each->d_name, &file, AT_SYMLINK_NOFOLLOW) == 0)
      places.push_back({each->d_name, process, file.st_mtim});
  }
  closedir(list);
  std::sort(places.begin(), places.end(), [](const Place& a, const Place& b) {
    // The process decides between equal times, so the order is always definite.
    return std::tie(a.since.tv_sec, a.since.tv_nsec, a.process) < std::tie(b.since.tv_sec, b.since.tv_nsec, b.process);
  });
  return places;
}

// ---- Messages ----

void Add(std::string& bytes, uint32_t number) {
  char four[4];
  StoreBig<uint32_t>(four, number);
  bytes.append(four, sizeof four);
}
std::string WriteMessage(uint32_t number, const AEDesc& content) {  // empty: it is too long
  // The 4 is for the number. Content of 100 bytes gives a length of 104 and a message of 112.
  size_t length = 4 + AESizeOfFlattenedDesc(content);
  if (length > kLongestMessage) return {};
  std::string message;
  message.reserve(kHead + length);
  Add(message, kMark);
  Add(message, static_cast<uint32_t>(length));
  Add(message, number);
  AEFlattenDesc(content, message);
  return message;
}

// Takes a message in pieces.
class Incoming {
 public:
  enum State { kPart, kWhole, kBroken };
  State Receive(int descriptor) {  // all that is there
    for (;;) {
      char block[1 << 16];
      ssize_t count = recv(descriptor, block, sizeof block, MSG_DONTWAIT);
      if (count < 0 && errno == EINTR) continue;
      if (count < 0) return errno == EAGAIN ? kPart : kBroken;
      if (count == 0) return kBroken;  // it ended too early
      bytes_.append(block, static_cast<size_t>(count));
      // Returns as soon as the message is whole, without waiting for the connection to end: the
      // sender keeps it open for the answer.
      if (State state = StateNow(); state != kPart) return state;
    }
  }
  // Only for a whole message, as it needs the eight bytes of the head. The view points into bytes_
  // and is lost when those change.
  std::string_view Content() const { return std::string_view(bytes_).substr(kHead); }

 private:
  State StateNow() const {
    if (bytes_.size() < kHead) return kPart;
    size_t length = LoadBig<uint32_t>(bytes_.data() + 4);
    // Checked as soon as the head is there, so a wrong one isn't followed by collecting its
    // content.
    if (LoadBig<uint32_t>(bytes_.data()) != kMark || length > kLongestMessage) return kBroken;
    if (bytes_.size() < kHead + length) return kPart;
    // Bytes behind the message break it: a connection carries one message in each direction.
    return bytes_.size() == kHead + length ? kWhole : kBroken;
  }
  std::string bytes_;
};

// ---- Receiving ----

// Somebody who has sent an event, or is about to.
class Sender : public std::enable_shared_from_this<Sender> {
 public:
  explicit Sender(Descriptor descriptor) : descriptor_(std::move(descriptor)), watched_(descriptor_.get()) {
    watched_.Want(true, false);
  }

  bool Continue() {  // false: there is nothing left to do
    if (stage_ == kAsking) Receive();
    // Asked after Receive, which may have changed the stage, so an answer that is there already
    // goes out in the same call.
    if (stage_ == kAnswered) Write();
    return stage_ != kDone;
  }
  pollfd Polled() const {  // for what it can continue
    // poll passes over a negative descriptor. While the application works on the event, nothing is
    // expected from this connection.
    if (stage_ == kWaiting) return {-1, 0, 0};
    return {descriptor_.get(), static_cast<short>(stage_ == kAsking ? POLLIN : POLLOUT), 0};
  }
  void Finish(Clock::Span until) {  // what is left of the answer
    while (stage_ == kAnswered && WaitFor(descriptor_.get(), false, true, until)) Write();
  }

 private:
  void Receive() {
    Incoming::State state = event_.Receive(descriptor_.get());
    if (state == Incoming::kPart) return;
    // Whatever returns below has finished with this sender. Only an event that wants an answer
    // sets another stage.
    stage_ = kDone;
    auto message = state == Incoming::kWhole ? ReadAEMessage(event_.Content()) : std::nullopt;
    event_ = {};
    if (!message || !IsAppleEvent(message->content)) return;
    // The number 0 says that no answer is wanted, so the connection can go at once.
    if (!message->number) return PostAppleEvent(std::move(message->content));
    // Before the event is posted: set afterwards, it could overwrite the stage of an answer that
    // had already been given.
    stage_ = kWaiting;
    watched_.Want(false, false);
    // The answer may come when the receiver and its senders are gone. The weak pointer is empty
    // then, and the answer is dropped.
    auto answered = [sender = weak_from_this()](int32_t answer, const AppleEvent& reply) {
      if (auto waiting = sender.lock()) waiting->Answer(answer, reply);
    };
    PostAppleEvent(std::move(message->content), answered, ProcessAtEnd(descriptor_.get()));
  }
  void Answer(int32_t answer, const AppleEvent& reply) {
    toSend_ = WriteMessage(static_cast<uint32_t>(answer), reply);
    // An answer that is too long is replaced by an error with an empty record, since the other
    // side accepts nothing but records.
    if (toSend_.empty()) toSend_ = WriteMessage(static_cast<uint32_t>(kAENoMemory), AECreateRecord());
    stage_ = kAnswered;
    Write();
  }
  void Write() {
    // MSG_NOSIGNAL makes a vanished reader an error here instead of a SIGPIPE, which would end the
    // program.
    ssize_t count =
        send(descriptor_.get(), toSend_.data() + sent_, toSend_.size() - sent_, MSG_NOSIGNAL | MSG_DONTWAIT);
    if (count > 0) sent_ += static_cast<size_t>(count);
    bool isBlocked = count < 0 && (errno == EAGAIN || errno == EINTR);
    if (sent_ == toSend_.size() || (count < 0 && !isBlocked)) stage_ = kDone;
    // Watched for writing only while something is left. A socket that has room would otherwise
    // wake the application all the time.
    watched_.Want(false, stage_ == kAnswered);
  }

  // Declared before watched_, which is made from it and so is also gone before the descriptor is
  // closed.
  Descriptor descriptor_;
  Watched watched_;
  enum { kAsking, kWaiting, kAnswered, kDone } stage_ = kAsking;
  Incoming event_;
  std::string toSend_;
  size_t sent_ = 0;
};

class Receiver {
 public:
  static std::unique_ptr<Receiver> Open(OSType code) {
    std::unique_ptr<Receiver> made(new Receiver(code));
    return made->Listen() ? std::move(made) : nullptr;
  }
  ~Receiver() {
    // It has a copy of this object, but the name and the senders are still its parent's.
    if (process_ != getpid()) return;  // the child of a fork
    // The name goes first, so that nobody new finds it. Then all senders together have two seconds
    // to take the rest of their answers.
    if (folder_) unlinkat(folder_.get(), name_.c_str(), 0);
    const Clock::Span until = Clock::Now() + 2s;
    for (auto& each : senders_) each->Finish(until);
  }

  void Continue(bool mayHaveSenders) {
    if (tryAgain_ != Clock::Span() && Clock::Now() >= tryAgain_) {
      tryAgain_ = {};
      watched_->Want(true, false);
    }
    // After a poll of its own the caller says that there may be senders. Otherwise watched_ knows.
    if (mayHaveSenders || watched_->CanRead()) Accept();
    ContinueSenders();
  }
  void AddPolled(std::vector<pollfd>& polled) const {
    // Left out during a pause: a connection that can't be accepted would end each poll at once.
    if (tryAgain_ == Clock::Span()) polled.push_back({listener_.get(), POLLIN, 0});
    for (auto& each : senders_) polled.push_back(each->Polled());
  }

 private:
  explicit Receiver(OSType code)
      : process_(getpid()),
        name_(NameOf(code, process_)),
        folder_(OpenMeetingFolder()),
        listener_(socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0)) {}

  // It gets its name once somebody answers there: whoever finds one where nobody does takes it for a crashed one's.
  bool Listen() {
    if (!folder_ || !listener_) return false;
    const std::string unfinished = "new-" + std::to_string(process_);
    // A process that had the same number may have left it, and bind fails where a file exists.
    unlinkat(folder_.get(), unfinished.c_str(), 0);
    const sockaddr_un address = AddressIn(folder_, unfinished);
    if (bind(listener_.get(), Plain(address), sizeof address) != 0) return false;
    if (listen(listener_.get(), SOMAXCONN) != 0 ||
        renameat(folder_.get(), unfinished.c_str(), folder_.get(), name_.c_str()) != 0) {
      unlinkat(folder_.get(), unfinished.c_str(), 0);
      return false;
    }
    // Kept in reserve for when no descriptor is free. That it is the listener's duplicate doesn't
    // matter, only that it can be given up.
    spare_ = Descriptor(fcntl(listener_.get(), F_DUPFD_CLOEXEC, 0));
    watched_.emplace(listener_.get());
    watched_->Want(true, false);
    return true;
  }

  void Accept() {
    for (;;) {
      Descriptor client(accept4(listener_.get(), nullptr, nullptr, SOCK_CLOEXEC | SOCK_NONBLOCK));
      if (!client && (errno == EMFILE || errno == ENFILE) && spare_) {
        client = AcceptWithSpare();
        // One sender was turned away, but others may still be queued.
        if (!client && errno == 0) continue;
      }
      if (client) {
        // A connection of another user is closed when `client` goes out of scope.
        if (IsOfThisUser(client.get())) senders_.push_back(std::make_shared<Sender>(std::move(client)));
        continue;
      }
      if (errno == EINTR || errno == ECONNABORTED) continue;
      if (errno != EAGAIN) {  // it would wake the application again and again
        tryAgain_ = Clock::Now() + 1s;
        watched_->Want(false, false);
      }
      return;
    }
  }
  // No descriptor is free but the spare one. Unless one becomes free with senders that are gone by now, the new sender
  // learns at once that nobody takes its event: null and no error.
  Descriptor AcceptWithSpare() {
    // Giving up the spare one makes room for the client. Finished senders then release theirs, and
    // the spare one is taken again. If that fails, the client is closed and its descriptor becomes
    // the spare one.
    spare_ = Descriptor();
    Descriptor client(accept4(listener_.get(), nullptr, nullptr, SOCK_CLOEXEC | SOCK_NONBLOCK));
    // Kept because the calls below change errno, by which Accept decides what to do next.
    const int error = client ? 0 : errno;
    if (client) ContinueSenders();
    spare_ = Descriptor(fcntl(listener_.get(), F_DUPFD_CLOEXEC, 0));
    if (client && !spare_) {
      client = Descriptor();
      spare_ = Descriptor(fcntl(listener_.get(), F_DUPFD_CLOEXEC, 0));
    }
    errno = error;
    return client;
  }
  void ContinueSenders() {
    std::erase_if(senders_, [](auto& each) { return !each->Continue(); });
  }

  // Declared before name_, which is made from it.
  const int32_t process_;
  const std::string name_;
  Descriptor folder_, listener_, spare_;
  std::optional<Watched> watched_;
  Clock::Span tryAgain_{};
  std::vector<std::shared_ptr<Sender>> senders_;
};
std::unique_ptr<Receiver>& OwnReceiver() {
  // Never destroyed by itself when the program ends. Without EndReceiving the name stays in the
  // folder until somebody is refused there and removes it.
  static auto& receiver = *new std::unique_ptr<Receiver>;
  return receiver;
}
}  // namespace

OSType OwnCreatorCode() {
  auto bundle = Get1Resource("BNDL"_type, 128);
  if (bundle && bundle->size() >= 4) return LoadBig<uint32_t>(bundle->data());
  OSType creator = ReadAttributes(ExecutablePath()).creator;
  return creator == "????"_type ? 0 : creator;
}

void BeginToReceive() {
  OSType code = OwnCreatorCode();
  // A second call changes nothing once there is a receiver. If opening failed, it tries again.
  if (code && !OwnReceiver()) OwnReceiver() = Receiver::Open(code);
}
void EndReceiving() { OwnReceiver().reset(); }
void PostReceivedEvents() {
  if (OwnReceiver()) OwnReceiver()->Continue(false);
}

AEConnection::AEConnection(const AEDesc& address, Clock::Span until) : error_(Open(address, until)) {}

int32_t AEConnection::Open(const AEDesc& address, Clock::Span until) {
  // Either four bytes with a creator code, or eight with a process, whose number is in the last
  // four. So `wanted` is read from the end in both cases.
  const bool isCode = address.type == "sign"_type && address.data.size() == 4;
  if (!isCode && (address.type != "psn "_type || address.data.size() != 8)) return kAEWrongParameter;
  const auto wanted = LoadBig<uint32_t>(address.data.data() + address.data.size() - 4);
  const auto self = static_cast<uint32_t>(getpid());
  // A first half of 0, or the own number, means this program. The result 0 without a connection
  // says so.
  if (!isCode && (!LoadBig<uint32_t>(address.data.data()) || wanted == self)) return 0;

  Descriptor folder = OpenMeetingFolder();
  for (const Place& place : folder ? PlacesOf(isCode, wanted, folder) : std::vector<Place>()) {
    const auto process = static_cast<uint32_t>(place.process);
    // The oldest fitting program is taken, even if it is this one.
    if (process == self) return 0;
    int32_t error = ConnectTo(folder, place.name, until);
    // Nobody answers there, so the next oldest has its turn. A timeout ends the search instead, as
    // the time is used up.
    if (error == kAEConnectionInvalid) continue;
    // The first half is 1 because 0 would mean this program itself.
    process_ = {1, process};
    return error;
  }
  return isCode && wanted && wanted == OwnCreatorCode() ? 0 : kAEConnectionInvalid;  // before it receives
}

int32_t AEConnection::ConnectTo(const Descriptor& folder, const std::string& name, Clock::Span until) {
  Descriptor made(socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0));
  const sockaddr_un address = AddressIn(folder, name);
  while (connect(made.get(), Plain(address), sizeof address) != 0) {
    // Comes before the other checks, as an interruption says nothing about the other side.
    if (errno == EINTR) continue;
    if (errno == ECONNREFUSED) unlinkat(folder.get(), name.c_str(), 0);  // a crashed one's
    if (errno != EAGAIN) return kAEConnectionInvalid;
    if (Clock::Now() >= until) return kAETimeout;  // others wait there, too
    // EAGAIN means that the listener's queue is full, and there is no descriptor to watch for a
    // free place. So it tries again every 10 ms, or sooner if the time ends before.
    qz::WaitFor(-1, false, false, std::min(until, Clock::Now() + 10ms));
  }
  if (!IsOfThisUser(made.get())) return kAEConnectionInvalid;
  // Kept only after the check of the user; on any failure before, the socket closes with `made`.
  descriptor_ = std::move(made);
  return 0;
}

// What the other one asks meanwhile is answered here: it can't go on without.
bool AEConnection::WaitFor(short events, Clock::Span until) {
  for (;;) {
    while (AEProcessEventOf(static_cast<int32_t>(process_.lowLong))) {
    }
    // The own connection is always the first entry, so polled[0] tells whether it is ready. The
    // rest belong to the receiver.
    std::vector<pollfd> polled = {{descriptor_.get(), events, 0}};
    if (OwnReceiver()) OwnReceiver()->AddPolled(polled);
    if (!qz::WaitFor(polled, until)) return false;
    if (polled[0].revents) return true;
    if (Clock::Now() >= until) return false;  // however much the others send
    // True, because this poll has seen the listener and watched_ may not know of it yet.
    OwnReceiver()->Continue(true);
  }
}

int32_t AEConnection::Send(const AppleEvent& event, AppleEvent* reply, Clock::Span until) {
  // The number is 1 if an answer is wanted and 0 if not. In an answer the same field holds the
  // result.
  const std::string message = WriteMessage(reply != nullptr, event);
  if (message.empty()) return kAENoMemory;
  for (size_t sent = 0; sent < message.size();) {
    ssize_t count = send(descriptor_.get(), message.data() + sent, message.size() - sent, MSG_NOSIGNAL | MSG_DONTWAIT);
    if (count > 0) sent += static_cast<size_t>(count);
    // Part of the message may have gone, so the loop goes on from `sent`. It waits only when the
    // socket takes nothing more.
    if (count >= 0 || errno == EINTR) continue;
    if (errno != EAGAIN) return kAEConnectionInvalid;
    if (!WaitFor(POLLOUT, until)) return kAETimeout;
  }
  if (!reply) return 0;

  Incoming answer;
  Incoming::State state;
  do {
    if (!WaitFor(POLLIN, until)) return kAETimeout;
    state = answer.Receive(descriptor_.get());
  } while (state == Incoming::kPart);
  auto read = state == Incoming::kWhole ? ReadAEMessage(answer.Content()) : std::nullopt;
  // An answer has to be a record. Until this is certain, the caller's reply isn't touched.
  if (!read || read->content.form != AEDesc::kRecord) return kAEConnectionInvalid;
  *reply = std::move(read->content);
  // The sign survives the way through 32 bits: -1712 travels as 4294965584 and is -1712 again
  // here.
  return static_cast<int32_t>(read->number);
}

std::optional<AEMessage> ReadAEMessage(std::string_view bytes) {
  // The number takes four bytes. With fewer there is no message, and substr below would throw.
  if (bytes.size() < 4) return {};
  auto content = AEUnflattenDesc(bytes.substr(4));
  return content ? std::optional(AEMessage{LoadBig<uint32_t>(bytes.data()), std::move(*content)}) : std::nullopt;
}
}  // namespace qz
