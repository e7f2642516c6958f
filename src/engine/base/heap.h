// Limits and measures the memory that the program occupies.
#pragma once

#include <cstddef>

// Makes the C library return freed memory to the system. Otherwise it would keep most of it, in one heap for each
// thread. Must be the first call in main().
void LimitHeapSize();

struct HeapUsage {
  // All values are in bytes.
  size_t resident = 0;      // occupied by the program now
  size_t peakResident = 0;  // the highest value of `resident` since the program's start
  size_t allocated = 0;     // in use by the game and its libraries
  size_t free = 0;          // freed by them, but kept by the C library
};
HeapUsage MeasureHeap();
