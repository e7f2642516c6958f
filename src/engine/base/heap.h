// The program's memory as the system sees it.
#pragma once

#include <cstddef>

// Call it first in a program. From then on, freed memory goes back to the system. Without it the C library keeps most
// of it, in as many heaps as there are threads.
void KeepHeapSmall();

struct HeapReport {
  size_t program = 0;    // bytes that the program occupies now
  size_t most = 0;       // bytes that it ever occupied at once
  size_t allocated = 0;  // bytes in use by its own code and by libraries
  size_t freed = 0;      // bytes that are free, but kept by the heap
};
HeapReport ReportHeap();
