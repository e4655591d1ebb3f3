#pragma once
#include "runtime/ObjectModel/ObjectDefinition.h"

namespace qz {
ObjectDefinition* TextEncodingClass();
ObjectDefinition* TextConverterClass();
ObjectDefinition* EncodingsClass();
}  // namespace qz
