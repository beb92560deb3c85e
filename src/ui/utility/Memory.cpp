#include "ui/utility/Memory.h"

#include <malloc.h>
#include <memory>
#include <thread>

#include "model/app/AppInfo.h"
#include "model/assets/ContentFile.h"
#include "ui/assets/AssetLoader.h"

namespace {

constexpr int MEGABYTE = 1 << 20;

// Allocates memory, and frees it after a background thread has written to each of its pages. The
// heap can then reuse it without the delay of a first access.
void touchMemory(int size) {
  constexpr int page = 4096;
  // Allocate it before the thread starts, because the caller then changes the heap's settings.
  auto memory = std::make_unique_for_overwrite<char[]>(size);
  std::thread([size, memory = std::move(memory)] {
    volatile char* bytes = memory.get();  // otherwise the compiler could drop the writes
    for (int at = 0; at < size; at += page) bytes[at] = 0;
  }).detach();
}

// Makes the heap grow by this size, so that it can provide the memory later without a delay.
void growHeap(int size) {
  mallopt(M_MMAP_MAX, 0);  // don't allocate the memory outside the heap, although it is large
  touchMemory(size);
}

}  // namespace

// The first access to new memory is slow and would delay drawing. Therefore, the heap keeps freed
// memory, and a background thread touches new memory in advance.
void Util::tuneMemory() {
  constexpr int reserve = 176 * MEGABYTE;  // about what a battle and the cached pictures need
  mallopt(M_ARENA_MAX, 1);                 // one heap for all drawing threads
  mallopt(M_TRIM_THRESHOLD, 2 * reserve);  // keep the reserve when it is freed
  growHeap(reserve);

  // From now on, allocate large pictures outside the heap if they don't fit. Otherwise the heap
  // would become fragmented and keep growing.
  mallopt(M_MMAP_MAX, 1024);
  mallopt(M_MMAP_THRESHOLD, MEGABYTE / 4);
}

void Util::runGarbageCollection() {
  constexpr std::int64_t limit = 20'000'000;  // bytes
  if (ContentFile::allBytesLoaded >= limit)
    AssetLoader::clearCache();
  else if (!AppInfo::isDesktop())
    AssetLoader::clearLocalCache();
}
