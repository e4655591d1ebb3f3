#include "qzruntime/network/addressrecords.h"

#include <arpa/inet.h>
#include <sys/un.h>

#include <cstring>
#include <vector>

#include "network/NetworkUtilities.h"
#include "runtime/alert.h"

namespace qz {
namespace {
constexpr char kFile[] = "addressrecords";

socklen_t SizeOf(const sockaddr_storage* record) {  // 0: there is none, or its family isn't known here
  if (!record) return 0;
  return record->ss_family == AF_INET ? sizeof(sockaddr_in) : record->ss_family == AF_UNIX ? sizeof(sockaddr_un) : 0;
}
const sockaddr* Plain(const sockaddr_storage* record) { return reinterpret_cast<const sockaddr*>(record); }
}  // namespace

QZ_EXPORT uint8_t FillSocketAddress(const char* host, sockaddr_storage* record) {
  if (!record) return FailedAssertion(kFile, 0, "sa"), 0;
  if (record->ss_family == AF_UNIX) {
    auto* local = reinterpret_cast<sockaddr_un*>(record);
    const bool hasRoom = host && strlen(host) < sizeof local->sun_path;
    strcpy(local->sun_path, hasRoom ? host : "");  // a part of the path would lead elsewhere
  }
  if (record->ss_family != AF_INET) return 0;
  std::vector<uint32_t> found = host ? ResolveIPv4Addresses(host) : std::vector<uint32_t>{INADDR_ANY};
  if (found.empty()) return 0;
  reinterpret_cast<sockaddr_in*>(record)->sin_addr.s_addr = htonl(found.front());
  return 1;
}

QZ_EXPORT uint8_t setup_socket(sockaddr_storage* record, const char* host, int32_t port) {
  if (record && record->ss_family != AF_INET) return 0;
  if (record) reinterpret_cast<sockaddr_in*>(record)->sin_port = htons(static_cast<uint16_t>(port));
  return FillSocketAddress(host, record);
}

QZ_EXPORT int32_t Connect(int32_t descriptor, const sockaddr_storage* record) {
  return SizeOf(record) ? connect(descriptor, Plain(record), SizeOf(record)) : -1;
}
QZ_EXPORT int32_t Bind(int32_t descriptor, const sockaddr_storage* record) {
  return record && record->ss_family == AF_INET ? bind(descriptor, Plain(record), SizeOf(record)) : -1;
}
QZ_EXPORT int32_t GetPeerName(int32_t descriptor, sockaddr_storage* record) {
  if (descriptor == -1) return 0;
  socklen_t size = SizeOf(record);
  const auto family = size ? record->ss_family : sa_family_t{};
  if (!size || getpeername(descriptor, reinterpret_cast<sockaddr*>(record), &size) != 0) return -1;
  return record->ss_family == family ? 0 : -1;  // of another one only a part has room
}

QZ_EXPORT stringStorage* AddressToString(const sockaddr_storage* record) {
  if (!record) return nullptr;
  char text[INET6_ADDRSTRLEN];
  const void* address = record->ss_family == AF_INET6
                            ? static_cast<const void*>(&reinterpret_cast<const sockaddr_in6*>(record)->sin6_addr)
                            : &reinterpret_cast<const sockaddr_in*>(record)->sin_addr;
  return inet_ntop(record->ss_family, address, text, sizeof text) ? string(text).Detach() : nullptr;
}

QZ_EXPORT int32_t socketfd_to_family(int32_t descriptor) {
  sockaddr_storage record;
  socklen_t size = sizeof record;
  return getsockname(descriptor, reinterpret_cast<sockaddr*>(&record), &size) == 0 ? record.ss_family : -1;
}
}  // namespace qz
