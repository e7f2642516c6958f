// The program's memory as the system sees it.
#pragma once

#include <cstddef>

// To be called first in a program: from then on, what is freed goes back to the system. By itself the library keeps
// most of it, in as many heaps as there are threads.
void KeepHeapSmall();

struct HeapReport {
  size_t program = 0;    // bytes of it that are in memory
  size_t most = 0;       // that ever were
  size_t allocated = 0;  // by its own code and libraries
  size_t freed = 0;      // and kept by the heap nevertheless
};
HeapReport ReportHeap();
