// Names of functions by the addresses of their code, as the loaded programs and libraries list them. Functions that
// aren't exported are named too, unless the file was stripped.
#pragma once
#include <cstddef>
#include <optional>
#include <string>

namespace qz {
struct CodePlace {
  std::string function;
  size_t offset;  // from its beginning
};
std::optional<CodePlace> FindFunction(const void* code);

// What a person calls the function: "_ZNK2qz6string6LengthEv" is "Length". For C functions the symbol itself.
std::string ReadableName(const char* symbol);
}  // namespace qz
