// A stream of bytes to one peer: another computer, or, with a path, a process of this one. What is sent and received
// waits in buffers and moves in Poll.
//
//   struct Line : TCPSocketDelegate { void SocketDataReceived(TCPSocket* socket) override { ... } };
//   SocketOwner<TCPSocket> socket = CreateTCPSocket(nullptr, &line);
//   socket->Connect("127.0.0.1", 8080);       Line hears of the rest from the main loop
//
// A plain listener becomes the connection to its first client. One with a pool hands each client to a socket of it.
#pragma once
#include <string>
#include <string_view>

#include "network/LocalAddress.h"
#include "network/MemoryManager.h"
#include "network/NetworkUtilities.h"
#include "network/SocketCore.h"
#include "qzruntime/network/RuntimeSocketAccessors.h"
#include "strings/KOVAstring.h"

namespace qz {
class TCPSocket;
class ServerSocketPackage;

// Not owned by the socket. Each may end the socket or the delegate.
class TCPSocketDelegate {
 public:
  virtual ~TCPSocketDelegate() = default;
  virtual void SocketConnected(TCPSocket*) {}
  virtual void SocketDataReceived(TCPSocket*) {}
  virtual void SocketSendComplete(TCPSocket*) {}
  virtual void SocketError(TCPSocket*, int32_t /*code*/) {}
  virtual void SocketSendProgress(TCPSocket*, uint32_t /*bytesSent*/, uint32_t /*bytesLeft*/) {}
};

class TCPSocket final : public SocketCore {
 public:
  // Of another computer, or at a path of this one. Both close what was open; what goes wrong is told as an error.
  void Connect(const std::string& address, int32_t port);
  void Listen(int32_t port);
  void SetPipeName(const std::string& path) { pipeName_ = path; }  // from now on it is a local socket

  void SendData(std::string_view data);  // leaves in later polls
  // As many bytes as there are, and all of them for a negative count.
  string ReadData(int64_t count, uint32_t encoding = kUnknownEncoding) { return received_.Take(count, encoding); }
  string Lookahead(uint32_t encoding = kUnknownEncoding) {
    return received_.Look(encoding);
  }  // all of them, which stay
  size_t BytesAvailable() const { return received_.Count(); }
  size_t BytesLeftToSend() const { return toSend_.Count(); }
  string GetRemoteAddress();  // of a local socket its path
  void Flush();               // until all is sent, the connection ends, or ten seconds pass in which nothing moves

  void TakeTurn() override;
  void Purge() override { received_.Clear(); }
  bool TriesAgain() const override { return tryAgain_ != Clock::Span(0); }
  bool IsListening() const { return listening_; }
  ServerSocketPackage* Server() const { return server_.get(); }  // null: it is no server

 private:
  friend SocketOwner<TCPSocket> CreateTCPSocket(RuntimeObject*, TCPSocketDelegate*);
  friend class ServerSocketPackage;
  TCPSocket(RuntimeObject* control, TCPSocketDelegate* delegate);
  ~TCPSocket() override;

  void Shutdown(bool final) override;
  void Reset(bool full) override;
  void FollowDescriptor() override;
  bool HasDelegate() const override { return delegate_; }
  bool IsLocal() const { return !pipeName_.empty(); }

  bool OpenDescriptor();
  void StartConnecting(uint32_t address);
  void ConnectLocally();
  void FinishConnecting();
  void Accept();
  void BecomeConnected();
  bool Receive();  // false: the connection has ended
  void Send();
  void FireEvents();
  void TellEvents();
  void TellProgress();
  void FillServer();
  void TryLater();
  bool SocketError(int32_t code);  // false: 0, which is none

  TCPSocketDelegate* delegate_;
  std::string pipeName_;
  LocalPlace place_;
  std::optional<NameLookup> lookup_;
  MemoryBuffer received_, toSend_;
  uint32_t sent_ = 0;  // since that was last told
  bool listening_ = false;
  bool sendIsBlocked_ = false;
  bool sendWasAborted_ = false;
  Clock::Span tryAgain_{0};  // it waits until then; 0: for the system
  std::shared_ptr<ServerSocketPackage> server_;
  TCPSocket* parent_ = nullptr;  // the server whose pool has this one
};

SocketOwner<TCPSocket> CreateTCPSocket(RuntimeObject* control, TCPSocketDelegate* delegate);
}  // namespace qz
