// The pool of a listening server: sockets that the application has supplied, and those that were given a client.
#pragma once
#include <cstdint>
#include <vector>

#include "qzruntime/abi.h"

namespace qz {
class TCPSocket;

class ServerSocketPackage {
 public:
  explicit ServerSocketPackage(TCPSocket* listener);  // reads the limits of its ServerSocket object

  // Asks the application for sockets. Where it has none, which raises, it is asked again for the next client, and when
  // a connection has closed.
  void Fill();
  bool IsFilling() const { return isFilling_; }  // clients wait meanwhile
  void TakeClient(int descriptor);               // turned away where no socket waits or the maximum is reached
  void Remove(TCPSocket* socket);                // which is being closed
  void Close();                                  // the sockets that wait; connections go on by themselves

  const std::vector<TCPSocket*>& Connections() const { return connected_; }

 private:
  bool AddSockets(int64_t count);
  void WantSockets();

  TCPSocket* listener_;  // null: closed
  std::vector<TCPSocket*> available_, connected_;
  int32_t minimum_, remaining_;
  bool isFilled_ = false;  // once, beyond the minimum
  bool isFilling_ = false;
};
}  // namespace qz
