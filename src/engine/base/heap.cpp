/*
 * Tunes the C library's allocator, and combines figures from the kernel and the allocator into one
 * measurement.
 */
#include "engine/base/heap.h"

#include <malloc.h>
#include <sys/resource.h>
#include <unistd.h>

#include <cstdio>

void LimitHeapSize() {
  // Blocks from 256 KiB get their own mapping, which is unmapped when freed.
  mallopt(M_MMAP_THRESHOLD, 256 << 10);
  mallopt(M_ARENA_MAX, 2);
}

HeapUsage MeasureHeap() {
  size_t totalPages = 0, residentPages = 0;
  if (FILE* file = std::fopen("/proc/self/statm", "r")) {
    if (std::fscanf(file, "%zu %zu", &totalPages, &residentPages) != 2) residentPages = 0;
    std::fclose(file);
  }
  const struct mallinfo2 heap = mallinfo2();
  rusage usage{};
  getrusage(RUSAGE_SELF, &usage);
  // `uordblks` leaves out separately mapped blocks, so `hblkhd` is added.
  return {.resident = residentPages * size_t(sysconf(_SC_PAGESIZE)),
          .peakResident = size_t(usage.ru_maxrss) * 1024,
          .allocated = heap.uordblks + heap.hblkhd,
          .free = heap.fordblks};
}
