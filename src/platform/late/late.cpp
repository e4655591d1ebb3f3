// The drawing libraries, loaded when the first of their functions is called. A console application calls none: it
// starts twice as fast without them, and runs where they aren't installed.
//
// Each function that the library uses has a stub here of the same name, which only this library sees. It jumps to the
// real one; the first stub that is called loads them all. Programs that link the objects themselves, as the tests do,
// link the drawing libraries as usual.
#include <dlfcn.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <initializer_list>

#ifndef __x86_64__
#error "The stubs are for x86-64. Elsewhere the build links the drawing libraries."
#endif

extern "C" {
extern __attribute__((visibility("hidden"))) void* lateFunctions[];   // null until they are loaded
extern __attribute__((visibility("hidden"))) const char lateNames[];  // one behind the other, then an empty one
__attribute__((visibility("hidden"), used)) void LoadLateLibraries();
}

asm(R"(
  .macro LATE name
  .section .rodata.lateNames, "a"
  .asciz "\name"
  .text
  .globl \name
  .hidden \name
  .type \name, @function
\name:
  mov lateFunctions + 8 * \@(%rip), %r11
  test %r11, %r11
  jz 1f
  jmp *%r11
1:
  call lateLoad
  jmp \name
  .endm

  .macro END_OF_LATE
  .section .rodata.lateNames, "a"
  .byte 0
  .bss
  .balign 8
  .globl lateFunctions
  .hidden lateFunctions
lateFunctions:
  .zero 8 * \@
  .endm

  .section .rodata.lateNames, "a"
  .globl lateNames
  .hidden lateNames
lateNames:
)"
#include "late_names.inc"  // "LATE cairo_arc\n" and so on; the build writes it
    R"(
  END_OF_LATE

  # Calls LoadLateLibraries, and keeps all registers in which arguments may be on their way.
  .text
lateLoad:
  push %rbp
  mov %rsp, %rbp
  push %rax
  push %rdi
  push %rsi
  push %rdx
  push %rcx
  push %r8
  push %r9
  push %r10
  sub $128, %rsp
  and $-16, %rsp
  movaps %xmm0, (%rsp)
  movaps %xmm1, 16(%rsp)
  movaps %xmm2, 32(%rsp)
  movaps %xmm3, 48(%rsp)
  movaps %xmm4, 64(%rsp)
  movaps %xmm5, 80(%rsp)
  movaps %xmm6, 96(%rsp)
  movaps %xmm7, 112(%rsp)
  call LoadLateLibraries
  movaps (%rsp), %xmm0
  movaps 16(%rsp), %xmm1
  movaps 32(%rsp), %xmm2
  movaps 48(%rsp), %xmm3
  movaps 64(%rsp), %xmm4
  movaps 80(%rsp), %xmm5
  movaps 96(%rsp), %xmm6
  movaps 112(%rsp), %xmm7
  lea -64(%rbp), %rsp
  pop %r10
  pop %r9
  pop %r8
  pop %rcx
  pop %rdx
  pop %rsi
  pop %rdi
  pop %rax
  pop %rbp
  ret
)");

void LoadLateLibraries() {
  // With the others that these need, which dlsym searches too.
  for (const char* file : {"libpangocairo-1.0.so.0", "libXrender.so.1", "libXext.so.6"}) {
    void* library = dlopen(file, RTLD_LAZY);
    if (!library) {
      fprintf(stderr, "This program draws, and lacks a library for it: %s.\n", dlerror());
      exit(EXIT_FAILURE);
    }
    void** function = lateFunctions;
    for (const char* name = lateNames; *name; name += strlen(name) + 1, ++function)
      if (!*function) *function = dlsym(library, name);
  }
}
