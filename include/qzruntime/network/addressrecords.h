/* Addresses as the system's own socket calls take them: records whose `ss_family` is set first, to AF_INET or, for a
 * path, AF_UNIX. What fails answers -1, or 0 where the answer is a Boolean.
 *
 * Programs have functions called Connect, too: no other header includes this one. */
#pragma once
#include <sys/socket.h>

#include "qzruntime/abi.h"

/* The host is a name, for which it waits, or an address; null: any address. Of a local record it is the path, which
 * has up to 107 bytes, and the answer is 0 all the same. */
QZ_EXPORT uint8_t FillSocketAddress(const char* host, struct sockaddr_storage* record);
QZ_EXPORT uint8_t setup_socket(struct sockaddr_storage* record, const char* host, int32_t port); /* IPv4 only */

QZ_EXPORT int32_t Connect(int32_t descriptor, const struct sockaddr_storage* record);
QZ_EXPORT int32_t Bind(int32_t descriptor, const struct sockaddr_storage* record);  /* IPv4 only */
QZ_EXPORT int32_t GetPeerName(int32_t descriptor, struct sockaddr_storage* record); /* 0 for descriptor -1 */
QZ_EXPORT stringStorage* AddressToString(const struct sockaddr_storage* record);    /* "127.0.0.1"; null for a path */
QZ_EXPORT int32_t socketfd_to_family(int32_t descriptor);
