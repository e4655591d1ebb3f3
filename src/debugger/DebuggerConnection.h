// The link between a debugged application and its debugger, and what both ends of it say.
//
//   struct Ear : DebuggerConnectionDelegate { ... } ear;
//   SmartRef<DebuggerConnection> connection = DebuggerConnection::New("127.0.0.1");
//   connection->AddDelegate(&ear);
//   connection->Connect();              the application; its debugger calls Listen
//   connection->SendStackCrawl();       Ear hears of the answers from the main loop
//
// A line is a word; where it has an argument, a space and the argument; and a carriage return: "BR 0000000A\r". Numbers
// are hexadecimal digits, two for each byte, the most significant byte first. Everything is UTF-8.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "debugger/SmartRef.h"
#include "network/RunIPCSocket.h"
#include "network/TCPSocket.h"
#include "platform/ByteOrder.h"
#include "strings/KOVAstring.h"

namespace qz {
// The commands of the debugger, with what follows them. Those marked with "resumes" let a stopped application go on.
namespace command {
inline constexpr char kRun[] = "RUN";              // resumes
inline constexpr char kQuit[] = "QUIT";            // the application ends
inline constexpr char kBreakpoint[] = "BR";        // line
inline constexpr char kClearBreakpoint[] = "BRC";  // line
inline constexpr char kAllocateLines[] = "BRLA";   // how many lines can have breakpoints; all are cleared
inline constexpr char kStepInto[] = "STEP";        // resumes
inline constexpr char kStepOver[] = "STEPOVER";    // resumes
inline constexpr char kStepOut[] = "STEPOUT";      // resumes
inline constexpr char kPause[] = "BREAK";          // resumes, and stops as soon as possible
inline constexpr char kTrap[] = "TRAP";            // flag: whether raised exceptions stop
// Questions. The answer repeats the argument, so that it finds its question; what can't be answered gets none.
inline constexpr char kByte[] = "DB";  // address
inline constexpr char kHalf[] = "DH";
inline constexpr char kWord[] = "DW";
inline constexpr char kLong[] = "DL";
inline constexpr char kString[] = "DS";  // address of a variable
inline constexpr char kObject[] = "DO";  // also for that of an array
inline constexpr char kVariant[] = "DV";
inline constexpr char kObjectClass[] = "DOC";       // object
inline constexpr char kBytes[] = "DSS";             // address, length
inline constexpr char kBufferAndBounds[] = "DABB";  // array
inline constexpr char kGetByte[] = "DPVB";          // object, name of the getter, parameter
inline constexpr char kGetHalf[] = "DPVH";
inline constexpr char kGetInteger[] = "DPVI";
inline constexpr char kGetLong[] = "DPVL";
inline constexpr char kGetSingle[] = "DPVF";
inline constexpr char kGetDouble[] = "DPVD";
inline constexpr char kGetObject[] = "DPVO";
inline constexpr char kGetVariant[] = "DPVV";
inline constexpr char kGetString[] = "DPVS";
inline constexpr char kProcess[] = "PID";
inline constexpr char kGlobalBase[] = "TOC";  // with a symbol's value from the executable's file: a variable's address
inline constexpr char kStackCrawl[] = "SC";
// Changes.
inline constexpr char kSetByte[] = "SB";  // address, value
inline constexpr char kSetHalf[] = "SH";
inline constexpr char kSetWord[] = "SW";
inline constexpr char kSetLong[] = "SL";
inline constexpr char kSetString[] = "SS";
inline constexpr char kWatchObject[] = "OWLS";  // object: its end is told
inline constexpr char kForgetObject[] = "OWLR";
inline constexpr char kWatchArray[] = "AWLS";
inline constexpr char kForgetArray[] = "AWLR";
}  // namespace command

class DebuggerConnectionDelegate {  // not owned by the connection
 public:
  virtual ~DebuggerConnectionDelegate() = default;
  virtual void DebuggerConnectionMessage(const std::string& command, const std::string& argument) = 0;
  virtual void DebuggerConnectionOpened() {}
  virtual void DebuggerConnectionClosed() {}  // by the other end
};

class DebuggerConnection {
 public:
  static constexpr int32_t kPort = 13897;
  static SmartRef<DebuggerConnection> New(const std::string& address);

  DebuggerConnection() = default;
  virtual ~DebuggerConnection() = default;
  DebuggerConnection(const DebuggerConnection&) = delete;
  DebuggerConnection& operator=(const DebuggerConnection&) = delete;

  virtual void Connect() = 0;
  virtual void Listen() = 0;
  virtual void Close() = 0;  // after a last SendWaiting
  virtual bool IsOpen() const = 0;
  virtual void SendWaiting() = 0;                   // what was said leaves now, as far as the system takes it
  virtual void WaitForNews(Clock::Span until) = 0;  // or until it can go on sending

  void SendMessage(std::string_view command) { SendLine(std::string(command) + '\r'); }
  void SendMessage(std::string_view command, std::string_view argument) {
    SendLine(std::string(command).append(1, ' ').append(argument) + '\r');
  }

  void AddDelegate(DebuggerConnectionDelegate* delegate) {
    if (delegate) delegates_.push_back(delegate);
  }
  void RemoveDelegate(DebuggerConnectionDelegate* delegate) { std::erase(delegates_, delegate); }

  // Texts of numbers and back. Where there are more digits than the bytes take, the last ones count.
  static std::string enhex(const void* bytes, size_t count);
  static void dehex(std::string_view digits, void* bytes, size_t count);
  template <Number T>
  static std::string Digits(std::type_identity_t<T> number) {
    unsigned char bytes[sizeof(T)];
    StoreBig<T>(bytes, number);
    return enhex(bytes, sizeof bytes);
  }
  template <Number T>
  static T NumberIn(std::string_view digits) {
    unsigned char bytes[sizeof(T)];
    dehex(digits, bytes, sizeof bytes);
    return LoadBig<T>(bytes);
  }

  // A text crosses as its encoding, a colon, and its own bytes: "00000600:6F6B" is "ok".
  static std::string TransferEncodeString(const string& text);
  static string TransferDecodeString(std::string_view transferred);

  // What the debugger says.
  void SendSetBreakpoint(int32_t line) { Send(command::kBreakpoint, line); }
  void SendClearBreakpoint(int32_t line) { Send(command::kClearBreakpoint, line); }
  void SendBreakLineAllocate(int32_t count) { Send(command::kAllocateLines, count); }
  void SendRun() { SendMessage(command::kRun); }
  void SendPause() { SendMessage(command::kPause); }
  void SendStepInto() { SendMessage(command::kStepInto); }
  void SendStepOver() { SendMessage(command::kStepOver); }
  void SendStepOut() { SendMessage(command::kStepOut); }
  void SendGetPID() { SendMessage(command::kProcess); }
  void SendGetGlobalBase() { SendMessage(command::kGlobalBase); }
  void SendStackCrawl() { SendMessage(command::kStackCrawl); }
  void SendQuit() { SendMessage(command::kQuit); }
  void SendSetTrapFlag(uint8_t flag) { Send(command::kTrap, flag); }
  void SendGetMemoryByte(int32_t address) { Send(command::kByte, address); }
  void SendGetMemoryWord(int32_t address) { Send(command::kWord, address); }
  void SendGetMemoryLong(int32_t address) { Send(command::kLong, address); }
  void SendGetMemoryString(int32_t address) { Send(command::kString, address); }
  void SendGetMemoryObject(int32_t address) { Send(command::kObject, address); }
  void SendGetMemoryVariant(int32_t address) { Send(command::kVariant, address); }
  void SendGetObjectClass(int32_t object) { Send(command::kObjectClass, object); }
  void SendGetArrayBufferAndBounds(int32_t array) { Send(command::kBufferAndBounds, array); }
  void SendSetMemoryByte(int32_t address, int32_t value) { Send(command::kSetByte, address, Digits<int32_t>(value)); }
  void SendSetMemoryWord(int32_t address, int32_t value) { Send(command::kSetWord, address, Digits<int32_t>(value)); }
  void SendSetMemoryLong(int32_t address, double value) { Send(command::kSetLong, address, Digits<double>(value)); }
  void SendSetMemoryString(int32_t address, const string& value) {
    Send(command::kSetString, address, TransferEncodeString(value));
  }
  void SendObjectWatchListSet(int32_t object) { Send(command::kWatchObject, object); }
  void SendObjectWatchListRemove(int32_t object) { Send(command::kForgetObject, object); }
  void SendArrayWatchListSet(int32_t array) { Send(command::kWatchArray, array); }
  void SendArrayWatchListRemove(int32_t array) { Send(command::kForgetArray, array); }
  void SendCallByteGetter(int32_t object, const std::string& name, int32_t parameter) {
    SendCall(command::kGetByte, object, name, parameter);
  }
  void SendCallIntegerGetter(int32_t object, const std::string& name, int32_t parameter) {
    SendCall(command::kGetInteger, object, name, parameter);
  }
  void SendCallSingleGetter(int32_t object, const std::string& name, int32_t parameter) {
    SendCall(command::kGetSingle, object, name, parameter);
  }
  void SendCallDoubleGetter(int32_t object, const std::string& name, int32_t parameter) {
    SendCall(command::kGetDouble, object, name, parameter);
  }
  void SendCallStringGetter(int32_t object, const std::string& name, int32_t parameter) {
    SendCall(command::kGetString, object, name, parameter);
  }
  void SendCallObjectGetter(int32_t object, const std::string& name, int32_t parameter) {
    SendCall(command::kGetObject, object, name, parameter);
  }
  void SendCallVariantGetter(int32_t object, const std::string& name, int32_t parameter) {
    SendCall(command::kGetVariant, object, name, parameter);
  }

 protected:
  virtual void SendLine(std::string_view line) = 0;
  void Receive(std::string_view bytes);  // tells of the lines that are complete now
  void DelegateMessage(const std::string& command, const std::string& argument);
  void DelegateOpened();
  void DelegateClosed();

 private:
  void Send(const char* word, int32_t number) { SendMessage(word, Digits<int32_t>(number)); }
  void Send(const char* word, int32_t address, const std::string& value) {
    SendMessage(word, Digits<int32_t>(address) + ' ' + value);
  }
  void SendCall(const char* word, int32_t object, const std::string& name, int32_t parameter) {
    Send(word, object, name + ' ' + Digits<int32_t>(parameter));
  }
  template <class Tell>
  void ForEachDelegate(Tell tell);

  std::vector<DebuggerConnectionDelegate*> delegates_;
  std::string received_;                 // the lines that weren't told yet
  size_t lineBegin_ = 0, searched_ = 0;  // in it: of the next line, and up to where it has no end
};

// To another machine, or to a process of the same user or of root on this one.
class TCPSocketConnection : public DebuggerConnection, private TCPSocketDelegate {
 public:
  explicit TCPSocketConnection(std::string address) : address_(std::move(address)) {}
  void Connect() override { mWire->Connect(address_, kPort); }
  void Listen() override { mWire->Listen(kPort); }
  void Close() override {
    SendWaiting();
    mWire->ExpectNoMore();
    mWire->Close();
  }
  bool IsOpen() const override { return mWire->IsConnected(); }
  void SendWaiting() override {
    if (mWire->BytesLeftToSend()) mWire->TakeTurn();
  }
  void WaitForNews(Clock::Span until) override;

 private:
  void SendLine(std::string_view line) override { mWire->SendData(line); }
  void SocketConnected(TCPSocket*) override;
  void SocketDataReceived(TCPSocket*) override { Receive(mWire->ReadData(-1).Bytes()); }
  void SocketError(TCPSocket*, int32_t code) override;

  std::string address_;
  SocketOwner<TCPSocket> mWire = CreateTCPSocket(nullptr, this);
};

// To a process of the same user on this machine; it talks to no other.
class IPCSocketConnection : public DebuggerConnection, private IPCSocketDelegate {
 public:
  static constexpr char kPath[] = "/tmp/MTLocalDebug";
  explicit IPCSocketConnection(const std::string& path = kPath) { mSocket.SetPipeName(path); }
  void Connect() override { mSocket.Connect(); }
  void Listen() override {
    listens_ = true;
    mSocket.Listen();
  }
  void Close() override {
    listens_ = false;
    SendWaiting();
    mSocket.Close();
  }
  bool IsOpen() const override { return mSocket.IsConnected(); }
  void SendWaiting() override {
    if (mSocket.BytesLeftToSend()) mSocket.Poll();
  }
  void WaitForNews(Clock::Span until) override;

 private:
  void SendLine(std::string_view line) override { mSocket.SendData(line); }
  void IPCSocketConnected(IPCSocket*) override;
  void IPCSocketDataReceived(IPCSocket*) override { Receive(mSocket.ReadData(-1).Bytes()); }
  void IPCSocketError(IPCSocket*, int32_t code) override;

  bool listens_ = false;
  IPCSocket mSocket{this};
};
}  // namespace qz
