// Limits and measures the memory that the program occupies.
#pragma once

#include <cstddef>

// Makes the C library return freed memory to the operating system. Must be the first call in main().
void LimitHeapSize();

struct HeapUsage {
  // All values are in bytes.
  size_t resident = 0;      // the physical memory that the program uses now
  size_t peakResident = 0;  // the highest value of `resident` since the program's start
  size_t allocated = 0;     // allocated with `new` or malloc, and not freed yet
  size_t free = 0;          // freed, but not returned to the operating system yet
};
HeapUsage MeasureHeap();
