#include "engine/base/heap.h"

#include <malloc.h>
#include <sys/resource.h>
#include <unistd.h>

#include <cstdio>

void KeepHeapSmall() {
  mallopt(M_MMAP_THRESHOLD, 256 << 10);
  mallopt(M_ARENA_MAX, 2);
}

HeapReport ReportHeap() {
  size_t all = 0, resident = 0;
  if (FILE* file = std::fopen("/proc/self/statm", "r")) {
    if (std::fscanf(file, "%zu %zu", &all, &resident) != 2) resident = 0;
    std::fclose(file);
  }
  const struct mallinfo2 heap = mallinfo2();
  rusage usage{};
  getrusage(RUSAGE_SELF, &usage);
  return {resident * size_t(sysconf(_SC_PAGESIZE)), size_t(usage.ru_maxrss) << 10, heap.uordblks + heap.hblkhd,
          heap.fordblks};
}
