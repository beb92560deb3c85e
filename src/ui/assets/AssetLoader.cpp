#include "ui/assets/AssetLoader.h"

#include <algorithm>
#include <map>

#include "ui/assets/AssetFiles.h"
#include "ui/assets/WhenLoaded.h"

namespace {

// Maximum number of decoded bytes to cache for each kind of file. This is enough for the largest
// picture allowed by Budget::pictures.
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
  for (auto& [path, cached] : files<File>())
    if (cached.kept && cached.kept->decodedBytes()) kept.push_back(&cached);
  std::ranges::sort(kept, std::greater(), &Cached<File>::lastRequest);
  std::size_t total = 0;
  for (Cached<File>* cached : kept)
    if ((total += cached->kept->decodedBytes()) > budget) cached->kept = nullptr;
}

template <class File>
Ref<File> file(const std::string& path, bool loadLocal) {
  static std::uint64_t count = 0;
  Cached<File>& cached = files<File>()[path];
  const bool known = bool(cached.file);
  const Ref<File> file = known ? Ref<File>(cached.file.get()) : make<File>(path, loadLocal);
  cached = {file, file, ++count};
  if (!known) file->on(event::complete, nullptr, [] { trim<File>(); });
  file->load();
  return file;
}

template <class File>
bool isCached(const std::string& path) {
  const auto cached = files<File>().find(path);
  return cached != files<File>().end() && cached->second.file;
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
  if (dynamic_cast<DisplayAsset*>(figure.get()))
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
  eachKind([](auto& files) {
    std::erase_if(files, [](const auto& entry) {
      const ContentFile* file = entry.second.file.get();
      return !file || !file->loaded() || file->failed();
    });
  });
}

void AssetLoader::clearLocalCache() {
  eachKind([](auto& files) {
    std::erase_if(files, [](const auto& entry) {
      if (!entry.second.file) return true;
      const ContentFile& file = *entry.second.file.get();
      if (file.local())
        ContentFile::allBytesLoaded -= static_cast<std::int64_t>(file.bytesLoaded());
      return file.local();
    });
  });
}
