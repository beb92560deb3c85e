#include "ui/utility/Memory.h"

#include <malloc.h>

#include "model/app/AppInfo.h"
#include "model/assets/ContentFile.h"
#include "ui/assets/AssetLoader.h"

// Each drawing thread would otherwise keep a heap of its own as large as its largest picture.
void Util::tuneMemory() { mallopt(M_ARENA_MAX, 2); }

void Util::runGarbageCollection() {
  constexpr std::int64_t much = 20'000'000;  // bytes
  if (ContentFile::allBytesLoaded >= much)
    AssetLoader::clearCache();
  else if (!AppInfo::isDesktop())
    AssetLoader::clearLocalCache();
  malloc_trim(0);
}
