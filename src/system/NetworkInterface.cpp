#include "system/NetworkInterface.h"

#include <algorithm>

#include "network/NetworkUtilities.h"
#include "network/UDPSocket.h"
#include "qzruntime/system/NetworkInterface.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/ObjectModel/RuntimeExceptionFoundation.h"
#include "runtime/alert.h"

namespace qz {
namespace {
struct NetworkInterface {
  RuntimeObject object;
  int32_t index;
};

// "" for Nil.
template <class Answer>
stringStorage* Ask(RuntimeObject* object, Answer answer) {
  if (object) return string(answer(Instance<NetworkInterface>(object)->index)).Detach();
  FailedAssertion("RunSystem", 0, "networkInterfaceObject");
  return nullptr;
}
stringStorage* AskAddress(RuntimeObject* object, uint32_t (*addressOf)(int32_t)) {
  return Ask(object, [=](int32_t index) { return DottedAddress(addressOf(index)); });
}
}  // namespace

ObjectDefinition* NetworkInterfaceClass() {
  static ObjectDefinition* const definition =
      Define({.name = "NetworkInterface",
              .objectSize = sizeof(NetworkInterface),
              .properties = {Property<SystemGetMACAddress>("MACAddress As String"),
                             Property<SystemGetIPAddress>("IPAddress As String"),
                             Property<SystemGetSubnetMask>("SubnetMask As String")},
              .methods = {Method<NetworkInterfaceCtor>("NetworkInterface()")},
              .entryPoints = {Code<SystemGetPrimaryDNSAddress>(), Code<SystemGetRouterAddress>()}});
  return definition;
}

ObjectDefinition* NetworkClass() {
  static ObjectDefinition* const definition =
      Define({.name = "Network",
              .objectSize = sizeof(RuntimeObject),
              .methods = {Method<NetworkSafeToConnect>("IsConnected() As Boolean"),
                          Method<NetworkLookupIPAddress>("LookupIPAddress(DNSAddress As String) As String"),
                          Method<NetworkLookupDNSAddress>("LookupDNSAddress(IPAddress As String) As String"),
                          Method<NetworkWakeOnLAN>("WakeOnLAN(Address As String, MACAddress As String)")}});
  return definition;
}

QZ_EXPORT int32_t SystemGetNetworkInterfaceCount(RuntimeObject*, intptr_t) { return GetNetworkInterfaceCount(); }
QZ_EXPORT RuntimeObject* GetNetworkInterfaceObject(RuntimeObject*, int32_t index) {
  if (index < -1 || index >= GetNetworkInterfaceCount()) return RaiseOutOfBounds();
  RuntimeObject* made = CreateInstance(NetworkInterfaceClass());
  if (made) Instance<NetworkInterface>(made)->index = std::max(index, 0);
  return made;
}

QZ_EXPORT void NetworkInterfaceCtor(RuntimeObject*) {}
QZ_EXPORT stringStorage* SystemGetMACAddress(RuntimeObject* object, intptr_t) { return Ask(object, GetMACAddress); }
QZ_EXPORT stringStorage* SystemGetIPAddress(RuntimeObject* object, intptr_t) {
  return AskAddress(object, GetLocalIPAddress);
}
QZ_EXPORT stringStorage* SystemGetSubnetMask(RuntimeObject* object, intptr_t) {
  return AskAddress(object, GetNetworkInterfaceSubnetMask);
}
QZ_EXPORT stringStorage* SystemGetPrimaryDNSAddress(RuntimeObject* object, intptr_t) {
  return AskAddress(object, GetPrimaryDNSAddress);
}
QZ_EXPORT stringStorage* SystemGetRouterAddress(RuntimeObject* object, intptr_t) {
  return AskAddress(object, GetRouterAddress);
}

QZ_EXPORT RuntimeObject* SystemGetNetwork(RuntimeObject*, intptr_t) { return CreateInstance(NetworkClass()); }
QZ_EXPORT uint8_t NetworkSafeToConnect(RuntimeObject*) {
  return SafeToConnect("192.0.2.1");  // which belongs to nobody, for ever
}
QZ_EXPORT stringStorage* NetworkLookupIPAddress(RuntimeObject*, stringStorage* hostName) {
  return DNSAddressToIP(string(hostName)).Detach();
}
QZ_EXPORT stringStorage* NetworkLookupDNSAddress(RuntimeObject*, stringStorage* address) {
  return IPAddressToDNS(string(address)).Detach();
}
QZ_EXPORT void NetworkWakeOnLAN(RuntimeObject*, stringStorage* address, stringStorage* hardwareAddress) {
  WakeOnLAN(string(address), string(hardwareAddress));
}
}  // namespace qz
