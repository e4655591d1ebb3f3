// Names, addresses and interfaces. An IPv4 address held as a number has its first octet on top; 0 means none.
#pragma once
#include <atomic>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "strings/KOVAstring.h"

namespace qz {
// Errors of the system keep the numbers that applications know, whatever they are here: EADDRINUSE is 48.
int32_t BSDErrorNumber(int error);

string IPAddressToDNS(const string& address);   // unchanged where the address has no name
string DNSAddressToIP(const string& hostName);  // IPv4 if there is one; empty: unknown
struct AddressKind {
  bool isName = false, isAddress = false;
};
AddressKind ClassifyAddressString(const string& text);
std::vector<uint32_t> ResolveIPv4Addresses(const std::string& nameOrAddress);  // waits for the name server
bool SafeToConnect(const string& hostName);                                    // a route leads there; waits as well

// The same without waiting: a thread asks, and wakes the application once it knows.
class NameLookup {
 public:
  explicit NameLookup(const std::string& nameOrAddress);
  bool IsDone() const { return answer_->isDone; }
  const std::vector<uint32_t>& Addresses() const { return answer_->addresses; }  // once it is done

 private:
  struct Answer {
    std::atomic<bool> isDone = false;
    std::vector<uint32_t> addresses;
  };
  std::shared_ptr<Answer> answer_ = std::make_shared<Answer>();
};

string DottedAddress(uint32_t address);

// Interfaces count from 0, in the system's order, without the loopback; -1 is the first.
int32_t GetNetworkInterfaceCount();
std::string GetNetworkInterfaceName(int32_t index);  // "eth0"
uint32_t GetLocalIPAddress(int32_t index);
uint32_t GetNetworkInterfaceSubnetMask(int32_t index);
uint32_t GetBroadcastAddress(int32_t index);
string GetMACAddress(int32_t index);  // "00:0A:95:9D:68:16"; empty: none
inline uint32_t GetRouterAddress(int32_t) { return 0; }
inline uint32_t GetPrimaryDNSAddress(int32_t) { return 0; }
}  // namespace qz
