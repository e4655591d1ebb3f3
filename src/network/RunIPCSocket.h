// A connection to another process of this machine, for the library itself and for the language's IPCSocket.
#pragma once
#include <string>

#include "network/TCPSocket.h"
#include "runtime/ObjectModel/ObjectDefinition.h"

namespace qz {
class IPCSocket;

// The reports do nothing by default, so a delegate overrides just those that it needs.
class IPCSocketDelegate {  // not owned by the socket; each may end the socket
 public:
  virtual ~IPCSocketDelegate() = default;
  virtual void IPCSocketConnected(IPCSocket*) {}
  virtual void IPCSocketDataReceived(IPCSocket*) {}
  virtual void IPCSocketError(IPCSocket*, int32_t /*code*/) {}
};

// Drives a TCPSocket that uses a path in place of an address and port. It makes itself that
// socket's delegate and passes each report on with itself as the sender; the base is private, so
// users of the class don't see those callbacks.
class IPCSocket : private TCPSocketDelegate {
 public:
  explicit IPCSocket(IPCSocketDelegate* delegate) : delegate_(delegate) {}

  // Has to come before Connect or Listen, which do nothing and report nothing while the path is
  // empty.
  void SetPipeName(const std::string& path) {
    path_ = path;
    socket_->SetPipeName(path);
  }
  void Connect() {
    if (!path_.empty()) socket_->Connect("", 0);
  }
  void Listen() {
    if (!path_.empty()) socket_->Listen(0);
  }
  void Close() { socket_->Close(); }
  void Poll() { socket_->Poll(); }

  void SendData(std::string_view data) { socket_->SendData(data); }
  string ReadData(int64_t count, uint32_t encoding = kUnknownEncoding) { return socket_->ReadData(count, encoding); }
  string Lookahead(uint32_t encoding = kUnknownEncoding) { return socket_->Lookahead(encoding); }
  size_t BytesAvailable() const { return socket_->BytesAvailable(); }
  size_t BytesLeftToSend() const { return socket_->BytesLeftToSend(); }
  int32_t GetHandle() const { return socket_->GetHandle(); }
  bool IsConnected() const { return socket_->IsConnected(); }
  int32_t GetLastError() const { return socket_->GetLastError(); }
  void SetLastError(int32_t code) { socket_->SetLastError(code); }  // tells nobody

 private:
  void SocketConnected(TCPSocket*) override { delegate_->IPCSocketConnected(this); }
  void SocketDataReceived(TCPSocket*) override { delegate_->IPCSocketDataReceived(this); }
  void SocketError(TCPSocket*, int32_t code) override { delegate_->IPCSocketError(this, code); }

  // Has to be set and to outlive the socket, because the callbacks use it unchecked.
  IPCSocketDelegate* delegate_;
  std::string path_;
  // No object of the language belongs to this socket, hence the null; its events reach this class
  // as the delegate.
  SocketOwner<TCPSocket> socket_ = CreateTCPSocket(nullptr, this);
};

ObjectDefinition* IPCSocketClass();
}  // namespace qz
