#pragma once

/// ALSO_FOR("avx2") before a function adds a version of it for x86 processors that have these instructions. Compilers
/// for other processors would refuse that.
#if defined(__x86_64__) || defined(__i386__)
#define ALSO_FOR(instructions) [[gnu::target_clones(instructions, "default")]]
#else
#define ALSO_FOR(instructions)
#endif
