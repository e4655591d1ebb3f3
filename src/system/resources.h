// Resources as the application's ResourceFork finds them: in its own file, then in all that are open.
#pragma once
#include "files/FileIO/runFileAccess.h"
#include "qzruntime/files/FileIO/ResourceForks.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "strings/KOVAstring.h"

namespace qz {
inline string ReadResource(RuntimeObject* fork, const char* type, int32_t id) {  // empty: it has none
  return string::Adopt(resourceForkGetResource(fork, string(type).storage(), id));
}
inline string ReadResource(const char* type, int32_t id) {  // of the ID only the lower 16 bits count
  return ReadResource(Object::Adopt(CreateInstance(ResourceForkClass())).get(), type, static_cast<int16_t>(id));
}
}  // namespace qz
