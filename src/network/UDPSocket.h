// Datagrams: sent to anybody, received whole, in order of arrival. One that can't be sent is an error and dropped, and
// the socket goes on. One that can't receive any more is unbound, but its port stays taken until it is closed.
#pragma once
#include <deque>
#include <memory>
#include <string>
#include <vector>

#include "network/NetworkUtilities.h"
#include "network/SocketCore.h"
#include "strings/KOVAstring.h"

namespace qz {
struct Datagram {
  std::string address;  // dotted where it was received; a name will do to send
  uint32_t port = 0;
  string data;
};

class UDPSocket;
class UDPSocketDelegate {  // not owned by the socket
 public:
  virtual ~UDPSocketDelegate() = default;
  virtual void UDPSocketSendComplete(UDPSocket*) {}
  virtual void UDPSocketError(UDPSocket*, int32_t /*code*/) {}
  virtual void UDPSocketDataReceived(UDPSocket*) {}
};

class UDPSocket final : public SocketCore {
 public:
  void Open(int32_t port);  // closes what was open
  void Send(Datagram datagram);
  std::optional<Datagram> Read();  // the oldest
  int32_t PacketsAvailable() const { return static_cast<int32_t>(received_.size()); }
  int32_t PacketsLeftToSend() const { return static_cast<int32_t>(toSend_.size()); }

  bool JoinMulticastGroup(const string& group);
  void LeaveMulticastGroup(const string& group);
  // Without a port these do nothing.
  void SetMulticastLoopback(bool sendToSelf);
  void SetMulticastTTL(int32_t hops, bool alsoOrdinary);  // also of datagrams to one receiver

  void TakeTurn() override;
  void Purge() override { received_.clear(); }

 private:
  friend SocketOwner<UDPSocket> CreateUDPSocket(RuntimeObject*, UDPSocketDelegate*);
  UDPSocket(RuntimeObject* control, UDPSocketDelegate* delegate) : SocketCore(control), delegate_(delegate) {}

  void Shutdown(bool final) override;
  void Reset(bool full) override;
  Waits WaitsFor() const override;
  size_t LeftToSend() const override { return connected_ ? toSend_.size() : 0; }
  bool HasDelegate() const override { return delegate_; }
  void Follow() override;
  // From the chosen interface. Without one the socket's own descriptor hears all. False and errno: it failed.
  bool HearWhatGoesTo(uint32_t address);
  bool ChangeMembership(int option, const string& group);
  void SetOption(int option, int value);
  void SendNext();  // asks first for its address, where that isn't known
  void SendNextTo(uint32_t address);
  void Receive();
  bool ReceiveFrom(int descriptor);  // false: nothing was there
  void FireError(int32_t code);      // a number of BSD or one of ours
  void FireEvents();

  // A socket with a NetworkInterface is bound to the address of that. What goes to many has another one: for each group
  // that the socket has joined, and for broadcasts, it has one of these.
  struct Ear {
    Ear(int descriptor, uint32_t address, UDPSocket* owner) : descriptor(descriptor), address(address) {
      watched.emplace(descriptor, owner);
    }
    ~Ear();
    const int descriptor;
    const uint32_t address;
    std::optional<Descriptor> watched;
  };

  UDPSocketDelegate* delegate_;
  std::vector<std::unique_ptr<Ear>> ears_;
  size_t lastHeard_ = 0;  // the number of an ear, from 1; 0: its own descriptor
  std::deque<Datagram> received_, toSend_;
  std::optional<NameLookup> lookup_;  // of the first to send
};

SocketOwner<UDPSocket> CreateUDPSocket(RuntimeObject* control, UDPSocketDelegate* delegate);

// Wakes the computer with that hardware address ("00:0A:95:9D:68:16"), by a datagram to `address`.
void WakeOnLAN(const string& address, const string& macAddress);
}  // namespace qz
