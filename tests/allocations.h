// Counts the allocations of the current thread. Include it in only one file of a test program or benchmark, because it
// replaces operator new and delete.
#pragma once

#include <cstdint>
#include <cstdlib>
#include <new>

inline constinit thread_local int64_t allocations = 0;

// Replaces all forms of new and delete. Otherwise the address sanitizer would use its own functions for the other
// forms, and report memory that is allocated by one function and freed by another.
[[gnu::noinline]] void* operator new(size_t size, const std::nothrow_t&) noexcept {
  ++allocations;
  return std::malloc(size);
}
[[gnu::noinline]] void* operator new(size_t size) {
  if (void* memory = operator new(size, std::nothrow)) return memory;
  throw std::bad_alloc();
}
void* operator new[](size_t size) { return operator new(size); }
void* operator new[](size_t size, const std::nothrow_t&) noexcept { return operator new(size, std::nothrow); }
[[gnu::noinline]] void operator delete(void* memory) noexcept { std::free(memory); }
[[gnu::noinline]] void operator delete(void* memory, size_t) noexcept { std::free(memory); }
void operator delete[](void* memory) noexcept { operator delete(memory); }
void operator delete[](void* memory, size_t) noexcept { operator delete(memory); }
