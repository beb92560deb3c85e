#include "ui/assets/AssetLoader.h"

#include <map>

#include "ui/assets/AssetFiles.h"

namespace {

template <class File>
std::map<std::string, Ref<File>>& files() {
  static auto* files = new std::map<std::string, Ref<File>>;
  return *files;
}

template <class Call>
void eachKind(Call call) {
  call(files<PictureFile>());
  call(files<ClipFile>());
  call(files<FigureFile>());
}

template <class File>
Ref<File> file(const std::string& path, bool loadLocal) {
  Ref<File>& file = files<File>()[path];
  if (!file) {
    file = make<File>(path, loadLocal);
    file->load();
  }
  return file;
}

}  // namespace

Ref<DisplayAsset> AssetLoader::getDisplayAsset(const std::string& path, bool center,
                                               bool loadLocal) {
  if (path.empty()) return nullptr;
  return make<DisplayAsset>(file<PictureFile>(path, loadLocal), center);
}

Ref<SWFAsset> AssetLoader::getSWFAsset(const std::string& path, bool loadLocal) {
  if (path.empty()) return nullptr;
  return make<SWFAsset>(file<ClipFile>(path, loadLocal));
}

Ref<SpineAsset> AssetLoader::getSpineAsset(const std::string& path, bool loadLocal) {
  if (path.empty()) return nullptr;
  return make<SpineAsset>(file<FigureFile>(path, loadLocal));
}

Ref<Asset> AssetLoader::getAsset(const AssetPath& art, bool center) {
  if (AssetPath::urlIsSWF(art.path)) return getSWFAsset(art.path, art.loadLocal);
  if (AssetPath::urlIsSpine(art.path)) return getSpineAsset(art.path, art.loadLocal);
  return getDisplayAsset(art.path, center, art.loadLocal);
}

void AssetLoader::preload(const AssetPaths& art) {
  for (const AssetPath& path : art) getAsset(path);
}

bool AssetLoader::urlIsCached(const std::string& path) {
  return AssetPath::urlIsSWF(path) ? files<ClipFile>().contains(path)
                                   : files<PictureFile>().contains(path);
}

void AssetLoader::clearCache() {
  eachKind([](auto& files) { files.clear(); });
  ContentFile::allBytesLoaded = 0;
}

void AssetLoader::clearLocalCache() {
  eachKind([](auto& files) {
    std::erase_if(files, [](const auto& entry) {
      const ContentFile& file = *entry.second;
      if (file.local())
        ContentFile::allBytesLoaded -= static_cast<std::int64_t>(file.bytesLoaded());
      return file.local();
    });
  });
}
