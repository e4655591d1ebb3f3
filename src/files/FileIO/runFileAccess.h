// The language's stream classes, as far as other folders make their objects.
#pragma once
#include <memory>

#include "files/FileIO/RandomAccessMechanism.h"
#include "runtime/ObjectModel/ObjectDefinition.h"

namespace qz {
ObjectDefinition* BinaryStreamClass();
ObjectDefinition* TextInputStreamClass();
ObjectDefinition* TextOutputStreamClass();
ObjectDefinition* ResourceForkClass();

// Each with a reference for the caller; null for null.
RuntimeObject* NewBinaryStream(std::unique_ptr<RandomAccessMechanism> mechanism);
RuntimeObject* NewTextInputStream(std::unique_ptr<RandomAccessMechanism> mechanism);
RuntimeObject* NewTextOutputStream(std::unique_ptr<RandomAccessMechanism> mechanism);
}  // namespace qz
