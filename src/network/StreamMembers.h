// What the classes TCPSocket and IPCSocket of the language have in common. `socketOf` finds the socket behind an
// object, of either kind; null: there is none, and the members answer nothing.
#pragma once
#include <algorithm>

#include "qzruntime/strings/encodings.h"
#include "strings/KOVAstring.h"

namespace qz {
template <auto socketOf>
struct StreamMembers {
  static stringStorage* Read(RuntimeObject* object, int32_t count, RuntimeObject* encoding) {
    auto* socket = socketOf(object);
    return socket ? socket->ReadData(count, GetEncodingFromTEObject(encoding)).Detach() : nullptr;
  }
  static stringStorage* Lookahead(RuntimeObject* object, RuntimeObject* encoding) {
    auto* socket = socketOf(object);
    return socket ? socket->Lookahead(GetEncodingFromTEObject(encoding)).Detach() : nullptr;
  }
  static void Write(RuntimeObject* object, stringStorage* text) {
    if (auto* socket = socketOf(object)) socket->SendData(Bytes(text));
  }
  static int32_t BytesAvailable(RuntimeObject* object) {
    auto* socket = socketOf(object);
    return socket ? AsInteger(socket->BytesAvailable()) : 0;
  }
  static int32_t BytesLeftToSend(RuntimeObject* object) {
    auto* socket = socketOf(object);
    return socket ? AsInteger(socket->BytesLeftToSend()) : 0;
  }
  static uint8_t IsAtEnd(RuntimeObject* object) {  // nothing more can come, and everything was read
    auto* socket = socketOf(object);
    return !socket || (!socket->IsConnected() && !socket->BytesAvailable());
  }
  static uint8_t IsConnected(RuntimeObject* object) {
    auto* socket = socketOf(object);
    return socket && socket->IsConnected();
  }
  static int32_t Handle(RuntimeObject* object) {
    auto* socket = socketOf(object);
    return socket ? socket->GetHandle() : 0;
  }

 private:
  static int32_t AsInteger(size_t count) { return static_cast<int32_t>(std::min(count, kLongestText)); }
};
}  // namespace qz
