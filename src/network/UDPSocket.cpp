#include "network/UDPSocket.h"

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>
#include <charconv>
#include <map>
#include <utility>
#include <vector>

#include "network/RuntimeSocketAccessors.h"
#include "qzruntime/network/RuntimeSocketAccessors.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"

namespace qz {
namespace {
int32_t KnownError(int32_t number) {
  switch (number) {
    case 1:
    case 13:
    case 49:
      return kInvalidPortError;
    case 12:
    case 23:
    case 55:
      return kOutOfMemoryError;
    case 32:
    case 53:
      return kLostConnection;
    case 48:
      return kAddressInUseError;
    case 50:
    case 51:
    case 57:
    case 60:
    case 61:
    case 64:
    case 65:
      return kNameResolutionError;
    default:
      return number;
  }
}
constexpr size_t kLongestDatagram = 65536;

int Bind(int descriptor, uint32_t address, int32_t port) {
  sockaddr_in own = {};
  own.sin_family = AF_INET;
  own.sin_port = htons(static_cast<uint16_t>(port));
  own.sin_addr.s_addr = htonl(address);
  return bind(descriptor, reinterpret_cast<sockaddr*>(&own), sizeof own);
}

// The addresses that names had within the last minute: many datagrams go to the same few.
class KnownNames {
 public:
  std::optional<uint32_t> Find(const std::string& nameOrAddress) const {
    in_addr address;
    if (inet_aton(nameOrAddress.c_str(), &address)) return ntohl(address.s_addr);
    auto found = names_.find(nameOrAddress);
    if (found == names_.end() || found->second.end < Clock::Now()) return {};
    return found->second.address;
  }
  void Note(const std::string& name, uint32_t address) {
    std::erase_if(names_, [now = Clock::Now()](const auto& each) { return each.second.end < now; });
    names_[name] = {address, Clock::Now() + std::chrono::minutes(1)};
  }

 private:
  struct Known {
    uint32_t address;
    Clock::Span end;
  };
  std::map<std::string, Known> names_;
};
KnownNames& Names() {
  static auto& names = *new KnownNames;
  return names;
}
}  // namespace

SocketOwner<UDPSocket> CreateUDPSocket(RuntimeObject* control, UDPSocketDelegate* delegate) {
  return SocketOwner<UDPSocket>(new UDPSocket(control, delegate));
}

void UDPSocket::Shutdown(bool final) {
  if (final) delegate_ = nullptr;
  lookup_.reset();
  ears_.clear();
  SocketCore::Shutdown(final);
}
void UDPSocket::Reset(bool full) {
  SocketCore::Reset(full);
  if (full) received_.clear();
  toSend_.clear();
}

void UDPSocket::Open(int32_t port) {
  Pass pass(this);
  Close();
  Register(port, false);
  if (port < 0 || port > 65535) return FireError(kInvalidPortError);
  descriptor_ = socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
  if (descriptor_ < 0) return FireError(kOpenDriverError);
  const int yes = 1, no = 0;
  if (Bind(descriptor_, ChosenAddress(control_), port) ||
      setsockopt(descriptor_, SOL_SOCKET, SO_BROADCAST, &yes, sizeof yes))
    return FireError(BSDErrorNumber(errno));
  // Otherwise it hears each group that any program of the machine has joined.
  setsockopt(descriptor_, IPPROTO_IP, IP_MULTICAST_ALL, &no, sizeof no);
  Adopt(descriptor_);
  connected_ = mayWrite_ = true;
  for (uint32_t all : {GetBroadcastAddress(ChosenInterface(control_)), INADDR_BROADCAST})
    if (all) HearWhatGoesTo(all);
  Follow();
}

UDPSocket::Ear::~Ear() {
  watched.reset();
  close(descriptor);
}
bool UDPSocket::HearWhatGoesTo(uint32_t address) {
  sockaddr_in own = {};
  socklen_t size = sizeof own;
  if (getsockname(descriptor_, reinterpret_cast<sockaddr*>(&own), &size) == 0 && !own.sin_addr.s_addr) return true;
  const int descriptor = socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
  if (descriptor < 0) return false;
  auto ear = std::make_unique<Ear>(descriptor, address, this);
  const std::string interface = GetNetworkInterfaceName(ChosenInterface(control_));
  const int yes = 1;
  setsockopt(descriptor, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);  // each that listens there gets all
  setsockopt(descriptor, SOL_SOCKET, SO_BINDTODEVICE, interface.c_str(), static_cast<socklen_t>(interface.size()));
  if (Bind(descriptor, address, ntohs(own.sin_port))) return false;
  ears_.push_back(std::move(ear));
  return true;
}
void UDPSocket::Follow() {
  SocketCore::Follow();
  for (auto& each : ears_) each->watched->Want(connected_ && CanTell(), false);
}

SocketCore::Waits UDPSocket::WaitsFor() const {
  if (!connected_) return {};
  return {.toRead = true, .toWrite = !toSend_.empty() && !lookup_, .forPasses = lookup_.has_value()};
}

void UDPSocket::Send(Datagram datagram) {
  Pass pass(this);
  if (!connected_) return FireError(kInvalidStateError);
  if (datagram.port > 65535) return FireError(kInvalidPortError);
  toSend_.push_back(std::move(datagram));
  if (toSend_.size() == 1) SendNext();
}

void UDPSocket::SendNext() {
  if (!connected_ || toSend_.empty() || !MayWrite()) return;
  const std::string& name = toSend_.front().address;
  if (std::optional<uint32_t> known = Names().Find(name)) return SendNextTo(*known);
  if (!lookup_) {
    lookup_.emplace(name);
    return Attend();
  }
  if (!lookup_->IsDone()) return;
  std::vector<uint32_t> found = lookup_->Addresses();
  lookup_.reset();
  if (!found.empty()) {
    Names().Note(name, found.front());
    return SendNextTo(found.front());
  }
  toSend_.pop_front();
  FireError(kNameResolutionError);
}

void UDPSocket::SendNextTo(uint32_t address) {
  const Datagram& next = toSend_.front();
  sockaddr_in to = {};
  to.sin_family = AF_INET;
  to.sin_port = htons(static_cast<uint16_t>(next.port));
  to.sin_addr.s_addr = htonl(address);
  std::string_view data = next.data.Bytes();
  bool isSent =
      sendto(descriptor_, data.data(), data.size(), MSG_NOSIGNAL, reinterpret_cast<sockaddr*>(&to), sizeof to) >= 0;
  int error = errno;
  mayWrite_ = isSent || error != EAGAIN;
  if (mayWrite_) toSend_.pop_front();
  Follow();
  Attend();
  if (isSent) return Note(kSocketSendComplete);
  if (mayWrite_) FireError(BSDErrorNumber(error));
}

std::optional<Datagram> UDPSocket::Read() {
  if (received_.empty()) return {};
  Datagram oldest = std::move(received_.front());
  received_.pop_front();
  return oldest;
}

void UDPSocket::TakeTurn() {
  Pass pass(this);
  if (connected_ && MayRead()) Receive();
  for (size_t before = SIZE_MAX; toSend_.size() < before;) {
    before = toSend_.size();
    SendNext();
  }
  FireEvents();
}

void UDPSocket::Receive() {
  mayRead_ = false;
  for (size_t i = 0; i <= ears_.size(); ++i) {  // in turn, so that none waits for all that another one hears
    lastHeard_ = (lastHeard_ + 1) % (ears_.size() + 1);
    if (ReceiveFrom(lastHeard_ ? ears_[lastHeard_ - 1]->descriptor : descriptor_)) return;
  }
}
bool UDPSocket::ReceiveFrom(int descriptor) {
  static char* const room = new char[kLongestDatagram];
  sockaddr_in sender = {};
  socklen_t size = sizeof sender;
  ssize_t count = recvfrom(descriptor, room, kLongestDatagram, 0, reinterpret_cast<sockaddr*>(&sender), &size);
  if (count < 0) {
    const int error = errno;
    if (descriptor != descriptor_ || error == EAGAIN || error == EINTR) return false;
    connected_ = false;
    ears_.clear();
    watched_.reset();
    FireError(BSDErrorNumber(error));
    return true;
  }
  if (!count) return true;  // an empty one says nothing
  received_.push_back({std::string(DottedAddress(ntohl(sender.sin_addr.s_addr)).Bytes()), ntohs(sender.sin_port),
                       string({room, static_cast<size_t>(count)}, kUnknownEncoding)});
  Note(kSocketDataReceived);
  return true;
}

bool UDPSocket::ChangeMembership(int option, const string& group) {
  Pass pass(this);
  if (!connected_) {
    FireError(kInvalidStateError);
    return false;
  }
  ip_mreq request = {{inet_addr(group.CString())}, {htonl(ChosenAddress(control_))}};
  if (setsockopt(descriptor_, IPPROTO_IP, option, &request, sizeof request) == 0) return true;
  FireError(BSDErrorNumber(errno));
  return false;
}
bool UDPSocket::JoinMulticastGroup(const string& group) {
  if (!ChangeMembership(IP_ADD_MEMBERSHIP, group)) return false;
  const bool isHeard = HearWhatGoesTo(ntohl(inet_addr(group.CString())));
  const int error = errno;
  Follow();
  if (isHeard) return true;
  LeaveMulticastGroup(group);
  FireError(BSDErrorNumber(error));
  return false;
}
void UDPSocket::LeaveMulticastGroup(const string& group) {
  if (!ChangeMembership(IP_DROP_MEMBERSHIP, group)) return;
  std::erase_if(ears_, [left = ntohl(inet_addr(group.CString()))](auto& each) { return each->address == left; });
}

void UDPSocket::SetOption(int option, int value) {
  Pass pass(this);
  if (ActualPortBoundTo() == -1) return;
  if (!connected_) return FireError(kInvalidStateError);
  if (setsockopt(descriptor_, IPPROTO_IP, option, &value, sizeof value) && errno != ENOPROTOOPT)
    FireError(BSDErrorNumber(errno));
}
void UDPSocket::SetMulticastLoopback(bool sendToSelf) { SetOption(IP_MULTICAST_LOOP, sendToSelf); }
void UDPSocket::SetMulticastTTL(int32_t hops, bool alsoOrdinary) {
  if (alsoOrdinary) setsockopt(descriptor_, IPPROTO_IP, IP_TTL, &hops, sizeof hops);
  SetOption(IP_MULTICAST_TTL, hops);
}

void UDPSocket::FireError(int32_t code) {
  SetError(KnownError(code));
  if (!tellsError_) FireEvents();
}

// One event in each pass.
void UDPSocket::FireEvents() {
  Pass pass(this);
  Object held(control_);
  if (Take(kSocketDataReceived)) {
    delegate_ ? delegate_->UDPSocketDataReceived(this) : socketFireDataReceivedEvent(control_);
  } else if (Take(kSocketError)) {
    bool isNested = std::exchange(tellsError_, true);
    delegate_ ? delegate_->UDPSocketError(this, lastError_) : socketFireErrorEvent(control_);
    tellsError_ = isNested;
  } else if (Take(kSocketSendComplete)) {
    delegate_ ? delegate_->UDPSocketSendComplete(this) : socketFireSendCompleteEvent(control_, false);
  }
}

// ---- Wake-on-LAN ----

namespace {
std::string HardwareAddress(std::string_view text) {  // six bytes, from pairs of digits with or without signs between
  std::string digits, part;
  bool hasParts = text.find_first_of("-:.") != text.npos;
  auto endPart = [&] {
    std::string padded = "00" + std::exchange(part, "");
    digits += padded.substr(padded.size() - 2);
  };
  for (char each : text) {
    if (!hasParts)
      digits += each;
    else if (each == '-' || each == ':' || each == '.')
      endPart();
    else
      part += each;
  }
  if (hasParts) endPart();
  digits.resize(12, ' ');

  std::string bytes;
  for (size_t i = 0; i < 12; i += 2) {
    uint8_t value = 0;
    std::from_chars(&digits[i], &digits[i] + 2, value, 16);
    bytes += static_cast<char>(value);
  }
  return bytes;
}
}  // namespace

void WakeOnLAN(const string& address, const string& macAddress) {
  std::string packet(6, '\xFF');
  for (int i = 0; i < 16; ++i) packet += HardwareAddress(macAddress.Bytes());
  SocketOwner<UDPSocket> socket = CreateUDPSocket(nullptr, nullptr);
  socket->Open(0);
  socket->Send({std::string(address.Bytes()), 9, string(packet, kUnknownEncoding)});
  socket->Flush();
}
}  // namespace qz
