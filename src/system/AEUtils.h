// Descriptors as values of the library, and back. Each answers 0 or an error, and then leaves the result as it was.
#pragma once
#include "platform/toolbox/AppleEvents.h"
#include "qzruntime/abi.h"
#include "strings/KOVAstring.h"

namespace qz {
// The element of that class and index in the application, or a property of it.
int32_t CreatePropSpecifier(OSType desiredClass, int32_t index, OSType property, AEDesc* result);

int32_t DescToPString(const AEDesc* desc, unsigned char* text, int16_t longest);  // in the system's encoding
int32_t DescToDescType(const AEDesc* desc, OSType* type);
int32_t DescToFSSpec(const AEDesc* desc, FSSpec* file);
int32_t DescToBoolean(const AEDesc* desc, unsigned char* value);
int32_t DescToInteger(const AEDesc* desc, int32_t* value);
int32_t DescToAlias(const AEDesc* desc, std::string* path);
int32_t DescToTextHandle(const AEDesc* desc, std::string* text, uint32_t* encoding);  // the encoding may be null
int32_t DescToString(const AEDesc* desc, string* text);

// A URL is a text, whose reference the caller gets. What has no place in one is escaped.
int32_t DescToCFURL(const AEDesc* desc, CFStringRef* url);
AEDesc URLDescriptor(CFStringRef url);

int32_t InstallAEHandler(OSType eventClass, OSType eventID, AppleEventHandler handler);
}  // namespace qz
