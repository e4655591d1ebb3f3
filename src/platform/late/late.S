// The stubs. See late.cpp.
#ifndef __x86_64__
#error "The stubs are for x86-64. Elsewhere the build links the drawing libraries."
#endif

  .macro LATE number, name
  .section .rodata.lateNames, "a"
  .asciz "\name"
  .text
  .globl \name
  .hidden \name
  .type \name, @function
\name:
  mov lateFunctions + 8 * \number(%rip), %r11
  test %r11, %r11
  jz 1f
  jmp *%r11
1:
  call lateLoad
  jmp \name
  .size \name, . - \name
  .endm

  .section .rodata.lateNames, "a"
  .globl lateNames
  .hidden lateNames
lateNames:
#include "late_names.inc"  // "LATE 0, cairo_arc" and so on; the build writes it
  .section .rodata.lateNames, "a"
  .byte 0

  .bss
  .balign 8
  .globl lateFunctions
  .hidden lateFunctions
lateFunctions:
  .zero 8 * lateCount

// Calls LoadLateLibraries, and keeps all registers in which arguments may be on their way.
  .text
  .type lateLoad, @function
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
  .size lateLoad, . - lateLoad

  .section .note.GNU-stack, "", @progbits
