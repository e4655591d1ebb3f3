// The functions of a library that is loaded when somebody needs it. A list names each once:
//
//   #define FUNCTIONS(EACH) EACH(snd_pcm_open) EACH(snd_pcm_close)
//   QZ_LIBRARY(Alsa, FUNCTIONS, "libasound.so.2")
//   ...
//   if (const Alsa* alsa = Alsa::Get()) alsa->snd_pcm_close(device);  // null: it isn't installed, or lacks one of them
//
// Those of libraries that it needs itself can be among them.
#pragma once
#include "platform/libraries.h"

#define QZ_DECLARE_FUNCTION(name) decltype(&::name) name;
#define QZ_FIND_FUNCTION(name) \
  &&(made.name = reinterpret_cast<decltype(&::name)>(qz::FindInLibrary(library, #name))) != nullptr
#define QZ_LIBRARY(Type, FUNCTIONS, file)                      \
  struct Type {                                                \
    FUNCTIONS(QZ_DECLARE_FUNCTION)                             \
    static const Type* Get() {                                 \
      static Type made;                                        \
      static const bool isThere = [] {                         \
        const qz::Library library = qz::FindLibrary(file);     \
        return library != nullptr FUNCTIONS(QZ_FIND_FUNCTION); \
      }();                                                     \
      return isThere ? &made : nullptr;                        \
    }                                                          \
  };
