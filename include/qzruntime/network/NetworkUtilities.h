/* Names of hosts and their addresses. */
#pragma once
#include "qzruntime/abi.h"

/* The address of a name, or the name of an address. Waits for the name server; empty: unknown. */
QZ_EXPORT stringStorage* DNSLookup(stringStorage* host, int32_t port, uint8_t preferIPv6);
