#include "ui/assets/AssetLoader.h"

#include <algorithm>
#include <map>

#include "ui/assets/AssetFiles.h"
#include "ui/assets/WhenLoaded.h"

namespace {

// Maximum number of decoded bytes to cache for each kind of file. This leaves room in
// Budget::pictures for a picture of Budget::pixelsToRead. Otherwise, new pictures would be scaled
// down.
constexpr std::size_t budget = 128 << 20;

// A cached file. `kept` keeps it in memory until the cache needs the space. After that, `file`
// still finds it as long as it is shown.
template <class File>
struct Cached {
  Weak<File> file;
  Ref<File> kept;
  std::uint64_t lastRequest = 0;
};

template <class File>
std::map<std::string, Cached<File>>& files() {
  static auto* files = new std::map<std::string, Cached<File>>;
  return *files;
}

template <class Call>
void eachKind(Call call) {
  call(files<PictureFile>());
  call(files<ClipFile>());
  call(files<FigureFile>());
}

// Releases the least recently requested files if the cache exceeds its budget.
template <class File>
void releaseOldFiles() {
  std::vector<Cached<File>*> newestFirst;
  for (auto& [path, cached] : files<File>()) {
    if (cached.kept && cached.kept->decodedBytes()) newestFirst.push_back(&cached);
  }
  std::ranges::sort(newestFirst, std::greater(), &Cached<File>::lastRequest);

  std::size_t total = 0;
  for (Cached<File>* cached : newestFirst) {
    total += cached->kept->decodedBytes();
    const bool fits = total <= budget;
    if (!fits) cached->kept = nullptr;
  }
}

// Returns a file, and starts to load it if necessary. `loadLocal` has no effect on a file that is
// still in memory.
template <class File>
Ref<File> request(const std::string& path, bool loadLocal) {
  static std::uint64_t requestCount = 0;
  ++requestCount;

  Cached<File>& cached = files<File>()[path];
  Ref<File> file = cached.file.get();
  if (!file) {
    file = make<File>(path, loadLocal);
    // Once it has been decoded, it may need the space of other files.
    file->on(event::complete, nullptr, [] { releaseOldFiles<File>(); });
  }

  // Keep the file in memory again, even if releaseOldFiles() had released it.
  cached = {.file = file, .kept = file, .lastRequest = requestCount};
  file->load();
  return file;
}

template <class File>
bool isCached(const std::string& path) {
  const auto cached = files<File>().find(path);
  return cached != files<File>().end() && cached->second.file;
}

// Removes the files that were installed with the game.
template <class File>
void forgetInstalled(std::map<std::string, Cached<File>>& files) {
  for (const auto& [path, cached] : files) {
    const ContentFile* file = cached.file.get();
    const bool isInstalled = file && file->local();
    if (isInstalled) ContentFile::allBytesLoaded -= static_cast<std::int64_t>(file->bytesLoaded());
  }

  std::erase_if(files, [](const auto& entry) {
    const ContentFile* file = entry.second.file.get();
    const bool isGone = !file;  // such an entry is useless
    return isGone || file->local();
  });
}

}  // namespace

Ref<DisplayAsset> AssetLoader::getDisplayAsset(const std::string& path,
                                               const DisplayAssetOptions& options) {
  if (path.empty()) return nullptr;
  return make<DisplayAsset>(request<PictureFile>(path, options.loadLocal), options.center);
}

Ref<SWFAsset> AssetLoader::getSWFAsset(const std::string& path, bool loadLocal) {
  if (path.empty()) return nullptr;
  return make<SWFAsset>(request<ClipFile>(path, loadLocal));
}

Ref<SpineAsset> AssetLoader::getSpineAsset(const std::string& path, bool loadLocal) {
  if (path.empty()) return nullptr;
  return make<SpineAsset>(request<FigureFile>(path, loadLocal));
}

Ref<Asset> AssetLoader::getAsset(const AssetPath& art) {
  if (AssetPath::urlIsSWF(art.path)) return getSWFAsset(art.path, art.loadLocal);
  if (AssetPath::urlIsSpine(art.path)) return getSpineAsset(art.path, art.loadLocal);
  return getDisplayAsset(art.path, {.loadLocal = art.loadLocal});
}

Ref<Asset> AssetLoader::getCenteredAsset(const AssetPath& art) {
  const bool isPicture = !AssetPath::urlIsSWF(art.path) && !AssetPath::urlIsSpine(art.path);
  if (!isPicture) return getAsset(art);
  return getDisplayAsset(art.path, {.center = true, .loadLocal = art.loadLocal});
}

Ref<Asset> AssetLoader::getFigure(const AssetPath& art) {
  const Ref<Asset> figure = getCenteredAsset(art);
  const bool isPicture = dynamic_cast<DisplayAsset*>(figure.get());
  if (!isPicture) return figure;

  // The middle of a centred picture is at the origin. Place its bottom edge there instead.
  const auto standAtOrigin = [picture = figure.get()] {
    if (DisplayObject* bitmap = picture->object()) bitmap->setY(-bitmap->height());
  };
  const Object* listener = figure;
  whenLoaded(figure, listener, standAtOrigin);
  return figure;
}

void AssetLoader::preload(const AssetPaths& art) {
  for (const AssetPath& path : art) getAsset(path);
}

bool AssetLoader::urlIsCached(const std::string& path) {
  return AssetPath::urlIsSWF(path) ? isCached<ClipFile>(path) : isCached<PictureFile>(path);
}

void AssetLoader::clearCache() {
  eachKind([](auto& files) { files.clear(); });
  ContentFile::allBytesLoaded = 0;
}

void AssetLoader::clearFailures() {
  const auto isUseless = [](const auto& entry) {
    const ContentFile* file = entry.second.file.get();
    return !file || !file->loaded() || file->failed();
  };
  eachKind([&](auto& files) { std::erase_if(files, isUseless); });
}

void AssetLoader::clearLocalCache() {
  eachKind([](auto& files) { forgetInstalled(files); });
}
