// Counts what a thread allocates, whatever others do meanwhile. For one file of a test or benchmark program.
#pragma once

#include <cstdint>
#include <cstdlib>
#include <new>

inline constinit thread_local int64_t allocations = 0;

[[gnu::noinline]] void* operator new(size_t size) {
  ++allocations;
  if (void* memory = std::malloc(size)) return memory;
  throw std::bad_alloc();
}
[[gnu::noinline]] void operator delete(void* memory) noexcept { std::free(memory); }
[[gnu::noinline]] void operator delete(void* memory, size_t) noexcept { std::free(memory); }
