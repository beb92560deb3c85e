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

// A cached file. `kept` is null after the cache has released the file. `file` remains valid as long
// as the file is shown.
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
void trim() {
  std::vector<Cached<File>*> kept;
  for (auto& [path, cached] : files<File>()) {
    if (cached.kept && cached.kept->decodedBytes()) kept.push_back(&cached);
  }
  std::ranges::sort(kept, std::greater(), &Cached<File>::lastRequest);

  std::size_t total = 0;
  for (Cached<File>* cached : kept) {
    total += cached->kept->decodedBytes();
    if (total > budget) cached->kept = nullptr;
  }
}

// Returns a file, and starts to load it if necessary.
template <class File>
Ref<File> file(const std::string& path, bool loadLocal) {
  static std::uint64_t requestCount = 0;
  Cached<File>& cached = files<File>()[path];
  Ref<File> file = cached.file.get();
  if (!file) {
    file = make<File>(path, loadLocal);
    file->on(event::complete, nullptr, [] { trim<File>(); });
  }

  cached = {.file = file, .kept = file, .lastRequest = ++requestCount};
  file->load();
  return file;
}

template <class File>
bool isCached(const std::string& path) {
  const auto cached = files<File>().find(path);
  return cached != files<File>().end() && cached->second.file;
}

std::int64_t bytesLoaded(const ContentFile& file) {
  return static_cast<std::int64_t>(file.bytesLoaded());
}

}  // namespace

Ref<DisplayAsset> AssetLoader::getDisplayAsset(const std::string& path,
                                               const DisplayAssetOptions& options) {
  if (path.empty()) return nullptr;
  return make<DisplayAsset>(file<PictureFile>(path, options.loadLocal), options.center);
}

Ref<SWFAsset> AssetLoader::getSWFAsset(const std::string& path, bool loadLocal) {
  if (path.empty()) return nullptr;
  return make<SWFAsset>(file<ClipFile>(path, loadLocal));
}

Ref<SpineAsset> AssetLoader::getSpineAsset(const std::string& path, bool loadLocal) {
  if (path.empty()) return nullptr;
  return make<SpineAsset>(file<FigureFile>(path, loadLocal));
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

  whenLoaded(figure, figure, [picture = figure.get()] {
    if (DisplayObject* bitmap = picture->object()) bitmap->setY(-bitmap->height());
  });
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
  const auto isLocal = [](const auto& entry) {
    const ContentFile* file = entry.second.file.get();
    return file && file->local();
  };
  const auto isGone = [](const auto& entry) { return !entry.second.file; };
  eachKind([&](auto& files) {
    for (const auto& entry : files) {
      if (isLocal(entry)) ContentFile::allBytesLoaded -= bytesLoaded(*entry.second.file.get());
    }
    std::erase_if(files, [&](const auto& entry) { return isGone(entry) || isLocal(entry); });
  });
}
