/* Network and NetworkInterface: the state of the network, and the machine's addresses. Accessors take a parameter,
 * which is 0. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT int32_t SystemGetNetworkInterfaceCount(RuntimeObject* system, intptr_t parameter); /* without the loopback */
/* From 0; -1 is the first, too. Any other number raises OutOfBoundsException. */
QZ_EXPORT RuntimeObject* GetNetworkInterfaceObject(RuntimeObject* system, int32_t index);

QZ_EXPORT void NetworkInterfaceCtor(RuntimeObject* networkInterface); /* number 0 */
QZ_EXPORT stringStorage* SystemGetMACAddress(RuntimeObject* networkInterface, intptr_t parameter);
QZ_EXPORT stringStorage* SystemGetIPAddress(RuntimeObject* networkInterface, intptr_t parameter);
QZ_EXPORT stringStorage* SystemGetSubnetMask(RuntimeObject* networkInterface, intptr_t parameter);
QZ_EXPORT stringStorage* SystemGetPrimaryDNSAddress(RuntimeObject* networkInterface, intptr_t parameter); /* 0.0.0.0 */
QZ_EXPORT stringStorage* SystemGetRouterAddress(RuntimeObject* networkInterface, intptr_t parameter);     /* 0.0.0.0 */

QZ_EXPORT RuntimeObject* SystemGetNetwork(RuntimeObject* system, intptr_t parameter); /* a new Network */
QZ_EXPORT uint8_t NetworkSafeToConnect(RuntimeObject* network); /* a route leads out; nothing is sent */
QZ_EXPORT stringStorage* NetworkLookupIPAddress(RuntimeObject* network, stringStorage* hostName);
QZ_EXPORT stringStorage* NetworkLookupDNSAddress(RuntimeObject* network, stringStorage* address);
/* Wakes the machine with that hardware address ("00:0A:95:9D:68:16") by a packet to a broadcast address. */
QZ_EXPORT void NetworkWakeOnLAN(RuntimeObject* network, stringStorage* address, stringStorage* hardwareAddress);
