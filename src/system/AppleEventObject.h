// The language's AppleEvent, AppleEventRecord, AppleEventDescList and AppleEventObjectSpecifier: objects that each hold
// a descriptor.
#pragma once
#include "platform/toolbox/AppleEvents.h"
#include "runtime/ObjectModel/ObjectDefinition.h"

namespace qz {
ObjectDefinition* AppleEventClass();
ObjectDefinition* AppleEventRecordClass();
ObjectDefinition* AppleEventDescListClass();
ObjectDefinition* AppleEventObjectSpecifierClass();
ObjectDefinition* AppleEventTargetClass();

// Both stay where they are while the object lives, and are null where it has none, also for Nil. An event that is being
// handled has its reply only until LoseReply.
AEDesc* DescriptorOf(RuntimeObject* object);
AEDesc* ReplyOf(RuntimeObject* event);

// An object of one of these classes with that descriptor; a reference for the caller.
RuntimeObject* NewDescriptorObject(ObjectDefinition* itsClass, AEDesc descriptor);

// For HandleAppleEvent, with a copy of the event. The application may keep the object, but not the reply.
RuntimeObject* NewAppleEventObject(const AppleEvent& event, AppleEvent& reply);
void LoseReply(RuntimeObject* event);

// Text in the system's encoding where that holds it, otherwise in UTF-16. Bytes without an encoding travel as they are.
AEDesc TextDescriptor(const string& text);
string TextIn(const AEDesc& desc);

// A file of the system, by its path. Nothing for Nil and for what lies in a virtual volume.
std::optional<AEDesc> FileDescriptor(RuntimeObject* folderItem);
RuntimeObject* FolderItemIn(const AEDesc& desc);  // for the caller
}  // namespace qz
