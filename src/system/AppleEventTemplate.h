// Descriptions of an event's parameters as text: qzruntime/system/AppleEventTemplate.h tells the format.
#pragma once
#include "runtime/ObjectModel/ObjectDefinition.h"

namespace qz {
ObjectDefinition* AppleEventTemplateClass();
}
