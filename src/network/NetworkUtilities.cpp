/*
 * Turns names into addresses and back, lists the machine's IPv4 interfaces and translates error
 * numbers of the system. Questions about names go through Resolve, whose list frees itself; a
 * failed question gives an empty list, so the loops over it do nothing and the caller gets an
 * empty answer. These calls wait for the resolver, except NameLookup, which puts
 * ResolveIPv4Addresses on a thread of its own. The interface functions rest on Interfaces(), which
 * asks the system anew at each call, so an index holds only while the set of interfaces stays the
 * same.
 */
#include "network/NetworkUtilities.h"

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <net/if_arp.h>
#include <netdb.h>
#include <netpacket/packet.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <cstdio>
#include <cstring>
#include <system_error>
#include <thread>
#include <vector>

#include "platform/wait.h"
#include "qzruntime/network/NetworkUtilities.h"

namespace qz {
// Looks the error up by its value on this system: ECONNREFUSED, 111 on Linux, becomes 61. A number
// that isn't in the table comes back unchanged.
int32_t BSDErrorNumber(int error) {
  constexpr struct {
    int here, known;
  } kNumbers[] = {{EAGAIN, 35},          {EINPROGRESS, 36},  {EALREADY, 37},     {ENOTSOCK, 38},
                  {EDESTADDRREQ, 39},    {EMSGSIZE, 40},     {EPROTOTYPE, 41},   {ENOPROTOOPT, 42},
                  {EPROTONOSUPPORT, 43}, {EOPNOTSUPP, 45},   {EAFNOSUPPORT, 47}, {EADDRINUSE, 48},
                  {EADDRNOTAVAIL, 49},   {ENETDOWN, 50},     {ENETUNREACH, 51},  {ENETRESET, 52},
                  {ECONNABORTED, 53},    {ECONNRESET, 54},   {ENOBUFS, 55},      {EISCONN, 56},
                  {ENOTCONN, 57},        {ESHUTDOWN, 58},    {ETIMEDOUT, 60},    {ECONNREFUSED, 61},
                  {ELOOP, 62},           {ENAMETOOLONG, 63}, {EHOSTDOWN, 64},    {EHOSTUNREACH, 65}};
  for (auto [here, known] : kNumbers)
    if (here == error) return known;
  return error;
}

// ---- Names ----

namespace {
uint32_t IPv4Address(const sockaddr* address) {  // 0: of another kind
  return address && address->sa_family == AF_INET
             ? ntohl(reinterpret_cast<const sockaddr_in*>(address)->sin_addr.s_addr)
             : 0;
}

struct FreeAddresses {
  void operator()(addrinfo* list) const { freeaddrinfo(list); }
};
using Addresses = std::unique_ptr<addrinfo, FreeAddresses>;
Addresses Resolve(const char* host, int family = AF_UNSPEC, const char* port = nullptr) {
  addrinfo hints = {};
  hints.ai_family = family;
  // Without a socket type, getaddrinfo would list the same address once for each type.
  hints.ai_socktype = SOCK_STREAM;
  addrinfo* list = nullptr;
  return Addresses(getaddrinfo(host, port, &hints, &list) == 0 ? list : nullptr);
}

std::string NumericText(const addrinfo& entry) {
  // Starts empty, so that a failing getnameinfo yields an empty text.
  char text[NI_MAXHOST] = "";
  getnameinfo(entry.ai_addr, entry.ai_addrlen, text, sizeof text, nullptr, 0, NI_NUMERICHOST);
  return text;
}

// The first address of that family, or else the last one; empty: unknown.
std::string AddressOf(const char* host, const char* port, int preferredFamily) {
  std::string found;
  Addresses list = Resolve(host, AF_UNSPEC, port);
  for (const addrinfo* each = list.get(); each; each = each->ai_next) {
    found = NumericText(*each);
    if (each->ai_family == preferredFamily) break;
  }
  return found;
}

std::string NameOf(const char* address) {  // empty: it has none, or is no address
  Addresses list = Resolve(address);
  char name[NI_MAXHOST] = "";
  // NI_NAMEREQD makes the call fail for an address without a name; otherwise it would write the
  // digits of the address, and they would pass for a name.
  if (list) getnameinfo(list->ai_addr, list->ai_addrlen, name, sizeof name, nullptr, 0, NI_NAMEREQD);
  return name;
}

string Made(const std::string& text) { return string(text, kASCII); }

// Yields one field more than there are separators, so an empty text gives one empty field. The
// fields point into the bytes of `text`, which must outlive them.
std::vector<std::string_view> Split(std::string_view text, std::string_view separator) {
  std::vector<std::string_view> fields;
  for (size_t end; (end = text.find(separator)) != text.npos; text.remove_prefix(end + separator.size()))
    fields.push_back(text.substr(0, end));
  fields.push_back(text);
  return fields;
}
// The whole text has to be a number: "12a" leaves a rest behind `end`, and an empty text is an
// error for from_chars.
bool IsNumber(std::string_view text) {
  double number;
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  return error == std::errc() && end == text.data() + text.size();
}
}  // namespace

string IPAddressToDNS(const string& address) {
  // A text that isn't an address comes back as it is, without a question to the resolver.
  bool isAddress = ClassifyAddressString(address).isAddress;
  std::string name = isAddress ? NameOf(address.CString()) : "";
  return name.empty() ? address : Made(name);
}
string DNSAddressToIP(const string& hostName) { return Made(AddressOf(hostName.CString(), nullptr, AF_INET)); }

// The host decides the direction: an address is answered with its name, a name with its address.
// Either way an empty text means that nothing was found.
QZ_EXPORT stringStorage* DNSLookup(stringStorage* host, int32_t port, uint8_t preferIPv6) {
  if (ClassifyAddressString(string(host)).isAddress) return Made(NameOf(CString(host))).Detach();
  int family = preferIPv6 ? AF_INET6 : AF_INET;
  return Made(AddressOf(CString(host), std::to_string(port).c_str(), family)).Detach();
}

// Judges by shape and asks nobody. Four numbers between dots are IPv4. For IPv6 there are eight
// groups, or fewer with a single "::": "fe80::1" splits into three groups and has one "::", so it
// is an address, while "host:80" has two groups and none, so it is a name.
AddressKind ClassifyAddressString(const string& text) {
  auto parts = Split(text.Bytes(), ".");
  if (parts.size() == 4 && std::all_of(parts.begin(), parts.end(), IsNumber)) return {.isAddress = true};
  size_t groups = Split(text.Bytes(), ":").size();
  bool isAddress = groups == 8 || (groups < 8 && Split(text.Bytes(), "::").size() == 2);
  return {.isName = !isAddress, .isAddress = isAddress};
}

std::vector<uint32_t> ResolveIPv4Addresses(const std::string& nameOrAddress) {
  in_addr address;
  // Digits are read here without the resolver, so a numeric address is answered at once.
  if (inet_aton(nameOrAddress.c_str(), &address)) return {ntohl(address.s_addr)};
  std::vector<uint32_t> found;
  Addresses list = Resolve(nameOrAddress.c_str(), AF_INET);
  for (const addrinfo* each = list.get(); each; each = each->ai_next) found.push_back(IPv4Address(each->ai_addr));
  return found;
}

bool SafeToConnect(const string& hostName) {
  Addresses list = Resolve(hostName.CString(), AF_UNSPEC, "9");
  for (const addrinfo* each = list.get(); each; each = each->ai_next) {
    int descriptor = socket(each->ai_family, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    // The system may lack this address family; the next address can still have a route.
    if (descriptor < 0) continue;
    // On a datagram socket, connect only sets the peer, for which the system has to find a route;
    // it fails where there is none.
    bool isRouted = connect(descriptor, each->ai_addr, each->ai_addrlen) == 0;  // sends nothing
    close(descriptor);
    if (isRouted) return true;
  }
  return false;
}

NameLookup::NameLookup(const std::string& nameOrAddress) {
  in_addr address;
  if (inet_aton(nameOrAddress.c_str(), &address)) {  // no name server is needed
    answer_->addresses = {ntohl(address.s_addr)};
    answer_->isDone = true;
    return;
  }
  // The thread holds the answer through its own shared_ptr, and the name as a copy, so the
  // NameLookup may be destroyed while the question is still running.
  auto ask = [answer = answer_, nameOrAddress] {
    answer->addresses = ResolveIPv4Addresses(nameOrAddress);
    // Set after the addresses, because whoever sees isDone reads them without a lock; and before
    // Wake, so that the application finds the lookup done when it looks.
    answer->isDone = true;
    Wake();
  };
  try {
    std::thread(ask).detach();
  } catch (const std::system_error&) {  // no thread is to be had
    // Done with no addresses, which looks the same as a name that nobody knows.
    answer_->isDone = true;
  }
}

string DottedAddress(uint32_t address) {
  char text[16];
  snprintf(text, sizeof text, "%u.%u.%u.%u", address >> 24, address >> 16 & 255, address >> 8 & 255, address & 255);
  return text;
}

// ---- Interfaces ----

namespace {
struct Interface {
  std::string name;  // of the device
  uint32_t address, mask, broadcast;
};

struct FreeInterfaces {
  void operator()(ifaddrs* list) const { freeifaddrs(list); }
};
using InterfaceList = std::unique_ptr<ifaddrs, FreeInterfaces>;
InterfaceList ListInterfaces() {
  ifaddrs* list = nullptr;
  return InterfaceList(getifaddrs(&list) == 0 ? list : nullptr);
}

std::vector<Interface> Interfaces() {
  std::vector<Interface> found;
  InterfaceList list = ListInterfaces();
  for (const ifaddrs* each = list.get(); each; each = each->ifa_next) {
    const uint32_t address = IPv4Address(each->ifa_addr);
    // IPv4Address gives 0 for entries of other families and for those without an address, so they
    // drop out here.
    if (!address || address == INADDR_LOOPBACK) continue;
    const std::string label = each->ifa_name;  // "eth0:1" for a further address of eth0
    const uint32_t mask = IPv4Address(each->ifa_netmask);
    uint32_t broadcast = IPv4Address(each->ifa_broadaddr);
    if (broadcast == address) broadcast |= ~mask;  // nobody has set one
    found.push_back({label.substr(0, label.find(':')), address, mask, broadcast});
  }
  return found;
}
Interface InterfaceAt(int32_t index) {
  std::vector<Interface> all = Interfaces();
  // Any negative index but -1 becomes a huge size_t and fails the test below, as does one past the
  // end. Both give an empty name and zeros.
  size_t at = index == -1 ? 0 : static_cast<size_t>(index);
  return at < all.size() ? all[at] : Interface{};
}
}  // namespace

int32_t GetNetworkInterfaceCount() { return static_cast<int32_t>(Interfaces().size()); }
std::string GetNetworkInterfaceName(int32_t index) { return InterfaceAt(index).name; }
uint32_t GetLocalIPAddress(int32_t index) { return InterfaceAt(index).address; }
uint32_t GetNetworkInterfaceSubnetMask(int32_t index) { return InterfaceAt(index).mask; }
uint32_t GetBroadcastAddress(int32_t index) { return InterfaceAt(index).broadcast; }

string GetMACAddress(int32_t index) {
  std::string name = InterfaceAt(index).name;
  std::string text;
  InterfaceList list = ListInterfaces();
  for (const ifaddrs* each = list.get(); each; each = each->ifa_next) {
    // The hardware address stands in a separate AF_PACKET entry under the name of the device,
    // which is why Interfaces() cuts the label at its colon. An unknown index has an empty name
    // and matches nothing.
    if (name != each->ifa_name || !each->ifa_addr || each->ifa_addr->sa_family != AF_PACKET) continue;
    auto* link = reinterpret_cast<const sockaddr_ll*>(each->ifa_addr);
    // sll_addr has room for 8 bytes, while sll_halen may state a greater length.
    for (int i = 0; i < link->sll_halen && i < 8; ++i) {
      char digits[4];
      snprintf(digits, sizeof digits, i ? ":%02X" : "%02X", link->sll_addr[i]);
      text += digits;
    }
    break;
  }
  return Made(text);
}
}  // namespace qz
