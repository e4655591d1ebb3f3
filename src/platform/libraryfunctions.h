// The functions of a library that is loaded when somebody needs it. The list names each once:
//
//   #define FUNCTIONS(EACH) EACH(snd_pcm_open) EACH(snd_pcm_close)
//   QZ_LIBRARY(Alsa, FUNCTIONS, "libasound.so.2")
//   ...
//   if (const Alsa* alsa = Alsa::Get()) alsa->snd_pcm_close(device);  // null: it isn't installed, or lacks one of them
#pragma once
#include <initializer_list>

#include "platform/libraries.h"

namespace qz {
// In the first of the libraries that has it.
template <class Function>
bool FindAmong(std::initializer_list<Library> libraries, const char* name, Function& function) {
  function = nullptr;
  for (Library library : libraries)
    if (library && !function) function = reinterpret_cast<Function>(FindInLibrary(library, name));
  return function;
}
}  // namespace qz

#define QZ_DECLARE_FUNCTION(name) decltype(&::name) name;
#define QZ_FIND_FUNCTION(name) &&qz::FindAmong(libraries, #name, made.name)
#define QZ_LIBRARY(Type, FUNCTIONS, ...)                                         \
  struct Type {                                                                  \
    FUNCTIONS(QZ_DECLARE_FUNCTION)                                               \
    static const Type* Get() {                                                   \
      static Type made;                                                          \
      static const bool isThere = [] {                                           \
        const std::initializer_list<const char*> names = {__VA_ARGS__};          \
        qz::Library found[4] = {};                                               \
        size_t count = 0;                                                        \
        for (const char* each : names) found[count++] = qz::FindLibrary(each);   \
        const std::initializer_list<qz::Library> libraries = {found[0], found[1], found[2], found[3]}; \
        return true FUNCTIONS(QZ_FIND_FUNCTION);                                 \
      }();                                                                       \
      return isThere ? &made : nullptr;                                          \
    }                                                                            \
  };
