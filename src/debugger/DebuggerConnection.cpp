#include "debugger/DebuggerConnection.h"

#include "platform/ownership.h"
#include "platform/process.h"
#include "platform/wait.h"

namespace qz {
namespace {
constexpr std::string_view kDigits = "0123456789ABCDEF";
unsigned Digit(char character) {  // 0 for what isn't one
  if (character >= 'a' && character <= 'f') character = static_cast<char>(character - 'a' + 'A');
  size_t value = kDigits.find(character);
  return value == kDigits.npos ? 0 : static_cast<unsigned>(value);
}
}  // namespace

SmartRef<DebuggerConnection> DebuggerConnection::New(const std::string& address) {
  return SmartRef<DebuggerConnection>(std::make_unique<TCPSocketConnection>(address));
}

std::string DebuggerConnection::enhex(const void* bytes, size_t count) {
  std::string digits(2 * count, '0');
  auto* from = static_cast<const unsigned char*>(bytes);
  for (size_t i = 0; i < count; ++i) {
    digits[2 * i] = kDigits[from[i] >> 4];
    digits[2 * i + 1] = kDigits[from[i] & 15];
  }
  return digits;
}

void DebuggerConnection::dehex(std::string_view digits, void* bytes, size_t count) {
  auto* to = static_cast<unsigned char*>(bytes);
  for (size_t i = 0; i < 2 * count; ++i) {  // from the last digit back
    unsigned digit = i < digits.size() ? Digit(digits[digits.size() - 1 - i]) : 0;
    unsigned char& byte = to[count - 1 - i / 2];
    byte = static_cast<unsigned char>(i % 2 ? byte | digit << 4 : digit);
  }
}

std::string DebuggerConnection::TransferEncodeString(const string& text) {
  return Digits<uint32_t>(text.Encoding()) + ':' + enhex(text.CString(), text.Length());
}

string DebuggerConnection::TransferDecodeString(std::string_view transferred) {
  size_t colon = transferred.find(':');
  std::string_view digits = colon == transferred.npos ? "" : transferred.substr(colon + 1);
  digits = digits.substr(0, digits.find(':'));
  digits = digits.substr(0, digits.find_last_not_of(" \t") + 1);
  std::string bytes((digits.size() + 1) / 2, '\0');
  for (size_t i = 0; i < digits.size(); ++i)
    bytes[i / 2] = static_cast<char>(bytes[i / 2] | Digit(digits[i]) << (i % 2 ? 0 : 4));
  return bytes.empty() ? string() : string(bytes, NumberIn<uint32_t>(transferred.substr(0, colon)));
}

// The newest first. They may come and go meanwhile.
template <class Tell>
void DebuggerConnection::ForEachDelegate(Tell tell) {
  for (size_t i = delegates_.size(); i > 0; i = std::min(i - 1, delegates_.size())) tell(delegates_[i - 1]);
}
void DebuggerConnection::DelegateMessage(const std::string& command, const std::string& argument) {
  ForEachDelegate([&](auto* each) { each->DebuggerConnectionMessage(command, argument); });
}
void DebuggerConnection::DelegateOpened() {
  ForEachDelegate([](auto* each) { each->DebuggerConnectionOpened(); });
}
void DebuggerConnection::DelegateClosed() {
  ForEachDelegate([](auto* each) { each->DebuggerConnectionClosed(); });
}

// Whoever is told of a line may wait for the next one.
void DebuggerConnection::Receive(std::string_view bytes) {
  received_ += bytes;
  for (size_t end; (end = received_.find('\r', searched_)) != received_.npos;) {
    std::string line = received_.substr(lineBegin_, end - lineBegin_);
    lineBegin_ = searched_ = end + 1;
    size_t space = std::min(line.find(' '), line.size());
    DelegateMessage(line.substr(0, space), line.substr(std::min(space + 1, line.size())));
  }
  received_.erase(0, lineBegin_);
  lineBegin_ = 0;
  searched_ = received_.size();
}

void TCPSocketConnection::WaitForNews(Clock::Span until) {
  WaitFor(mWire->GetHandle(), true, mWire->BytesLeftToSend() > 0, until);
}
void TCPSocketConnection::SocketConnected(TCPSocket*) {
  if (IsTrustedConnection(mWire->GetHandle())) return DelegateOpened();
  mWire->Close();
}
void TCPSocketConnection::SocketError(TCPSocket*, int32_t code) {
  if (code == kLostConnection) DelegateClosed();
  mWire->Close();
}

void IPCSocketConnection::WaitForNews(Clock::Span until) {
  WaitFor(mSocket.GetHandle(), true, mSocket.BytesLeftToSend() > 0, until);
}
void IPCSocketConnection::IPCSocketConnected(IPCSocket*) {
  if (IsOfThisUser(mSocket.GetHandle())) return DelegateOpened();
  mSocket.Close();
  if (listens_) mSocket.Listen();
}
void IPCSocketConnection::IPCSocketError(IPCSocket*, int32_t code) {
  if (code == kLostConnection) DelegateClosed();
  mSocket.Close();
}
}  // namespace qz
