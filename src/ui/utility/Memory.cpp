#include "ui/utility/Memory.h"

#include <malloc.h>
#include <memory>
#include <thread>

#include "model/app/AppInfo.h"
#include "model/assets/ContentFile.h"
#include "ui/assets/AssetLoader.h"

// Memory that comes fresh from the system is slow at its first touch: in a virtual machine, one
// picture of the screen's size costs half a frame. So the heap keeps what is freed, and as much as
// a battle and the pictures seen before need is touched beside the loop while the game starts.
void Util::tuneMemory() {
  constexpr int megabyte = 1 << 20, page = 4096, reserve = 176 * megabyte;
  mallopt(M_ARENA_MAX, 1);  // the drawing threads share it
  mallopt(M_TRIM_THRESHOLD, 2 * reserve);
  mallopt(M_MMAP_MAX, 0);
  std::thread([block = std::make_unique_for_overwrite<char[]>(reserve)] {
    volatile char* bytes = block.get();
    for (int at = 0; at < reserve; at += page) bytes[at] = 0;
  }).detach();
  // Pictures that find no room in the heap are kept apart. They would make it grow for good, and
  // further with every screen, for what lies between them is soon too small for the next.
  mallopt(M_MMAP_MAX, 1024);
  mallopt(M_MMAP_THRESHOLD, megabyte / 4);
}

void Util::runGarbageCollection() {
  constexpr std::int64_t much = 20'000'000;  // bytes
  if (ContentFile::allBytesLoaded >= much)
    AssetLoader::clearCache();
  else if (!AppInfo::isDesktop())
    AssetLoader::clearLocalCache();
}
