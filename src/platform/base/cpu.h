#pragma once

// CANVORA_WIDE_LOOPS before a function builds it again for AVX2 and AVX-512 and chooses
// at program start. It pays for loops over pixels that the compiler vectorises; all other
// code stays with SSE2. Sanitizer builds keep the plain form, since the choice runs
// before they are ready.

#if defined(__x86_64__) && defined(__GNUC__) && !defined(__clang__) && !defined(__SANITIZE_ADDRESS__)
#define CANVORA_WIDE_LOOPS __attribute__((target_clones("arch=x86-64-v4", "avx2", "default")))
#else
#define CANVORA_WIDE_LOOPS
#endif
