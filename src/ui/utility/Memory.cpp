#include "ui/utility/Memory.h"

#include <malloc.h>
#include <memory>
#include <thread>

#include "model/app/AppInfo.h"
#include "model/assets/ContentFile.h"
#include "ui/assets/AssetLoader.h"

// The first access to new memory is slow and would delay drawing. Therefore, the heap keeps freed
// memory, and a background thread touches new memory in advance.
void Util::tuneMemory() {
  constexpr int megabyte = 1 << 20, page = 4096;
  constexpr int reserve = 176 * megabyte;  // about what a battle and the cached pictures need
  mallopt(M_ARENA_MAX, 1);                 // one heap for all drawing threads
  mallopt(M_TRIM_THRESHOLD, 2 * reserve);  // keep the reserve when it is freed

  mallopt(M_MMAP_MAX, 0);  // take the reserve from the heap, although it is large
  std::thread([block = std::make_unique_for_overwrite<char[]>(reserve)] {
    volatile char* bytes = block.get();
    for (int at = 0; at < reserve; at += page) bytes[at] = 0;
  }).detach();

  // From now on, allocate large pictures outside the heap if they don't fit. Otherwise the heap
  // would become fragmented and keep growing.
  mallopt(M_MMAP_MAX, 1024);
  mallopt(M_MMAP_THRESHOLD, megabyte / 4);
}

void Util::runGarbageCollection() {
  constexpr std::int64_t limit = 20'000'000;  // bytes
  if (ContentFile::allBytesLoaded >= limit)
    AssetLoader::clearCache();
  else if (!AppInfo::isDesktop())
    AssetLoader::clearLocalCache();
}
