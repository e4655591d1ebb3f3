#include "network/ServerSocketPackage.h"

#include <unistd.h>

#include <algorithm>
#include <utility>

#include "network/RuntimeSocketAccessors.h"
#include "network/TCPSocket.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"

namespace qz {
namespace {
constexpr int32_t kMore = 10;  // sockets that a refill asks for
}

ServerSocketPackage::ServerSocketPackage(TCPSocket* listener)
    : listener_(listener),
      minimum_(std::max(Instance<ServerSocketControl>(listener->Control())->minimum, 1)),  // or no client finds one
      remaining_(Instance<ServerSocketControl>(listener->Control())->maximum) {}

void ServerSocketPackage::WantSockets() {
  if (!isFilling_) listener_->Note(kSocketAddSocket);  // a refill looks by itself
}

void ServerSocketPackage::Fill() {
  if (isFilling_ || !listener_) return;
  auto isShort = [&] { return listener_ && static_cast<int64_t>(available_.size()) < minimum_; };
  isFilling_ = true;
  listener_->Follow();
  bool goesOn = isFilled_ || AddSockets(int64_t{minimum_} + kMore);
  isFilled_ |= goesOn;
  for (size_t before = ~size_t{0}; goesOn && isShort() && available_.size() != before;) {
    before = available_.size();
    goesOn = AddSockets(kMore);
  }
  isFilling_ = false;
  if (listener_) listener_->Follow();
}

bool ServerSocketPackage::AddSockets(int64_t count) {
  for (; count > 0 && listener_; --count) {
    Object made = Object::Adopt(ServerSocketFireAddSocketEvent(listener_->Control()));
    if (!made) return false;
    auto* socket = static_cast<TCPSocket*>(Instance<SocketCoreControl>(made.get())->socket);
    if (!listener_ || !socket || socket->IsInUse()) continue;  // or waits already
    socket->Close();
    socket->Register(0, true);
    socket->parent_ = listener_;
    available_.push_back(socket);
  }
  return true;
}

void ServerSocketPackage::TakeClient(int descriptor) {
  if (available_.empty() && remaining_ > 0) Fill();  // it came first, or the application had none the last time
  if (!listener_ || available_.empty() || remaining_ <= 0) {
    close(descriptor);
    return;
  }
  TCPSocket* socket = available_.back();
  available_.pop_back();
  connected_.push_back(socket);
  --remaining_;
  WantSockets();
  socket->Adopt(descriptor);
  socket->BecomeConnected();
}

void ServerSocketPackage::Remove(TCPSocket* socket) {
  if (std::erase(connected_, socket)) ++remaining_;
  std::erase(available_, socket);
  WantSockets();
}

void ServerSocketPackage::Close() {
  listener_ = nullptr;
  for (TCPSocket* each : connected_) each->parent_ = nullptr;
  std::vector<Object> waiting;  // closing one may run code that releases others
  for (TCPSocket* each : available_) {
    each->parent_ = nullptr;
    waiting.emplace_back(each->Control());
  }
  available_.clear();
  connected_.clear();
  for (const Object& each : waiting)
    if (SocketCore* socket = Instance<SocketCoreControl>(each.get())->socket) socket->Close();
}
}  // namespace qz
