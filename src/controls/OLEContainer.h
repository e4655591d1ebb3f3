// The language's OLEContainer, for applications that were written for systems with such components: this one has none.
#pragma once
#include "controls/RuntimeControl.h"

namespace qz {
struct OLEContainerEvents {  // never: there is no component that would tell of anything
  Event<void()> ShowObject{"ShowObject()"};
  Event<RuntimeObject*(stringStorage*, RuntimeArray*)> EventTriggered{
      "EventTriggered(eventName As String, parameters() As Variant) As Variant"};
  Event<void()> GotFocus{"GotFocus()"};
  Event<void()> LostFocus{"LostFocus()"};
};
inline OLEContainerEvents OLEContainerHooks;

ObjectDefinition* OLEContainerClass();
}  // namespace qz
