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

Ref<Asset> AssetLoader::getAsset(const Folders& folders, const std::string& file, bool center,
                                 bool loadLocal) {
  if (file.empty()) return nullptr;
  if (urlIsSWF(file)) return getSWFAsset(std::string(folders.clips) + file, loadLocal);
  if (urlIsSpine(file)) return getSpineAsset(std::string(folders.figures) + file, loadLocal);
  return getDisplayAsset(std::string(folders.pictures) + file, center, loadLocal);
}

bool AssetLoader::urlIsSWF(std::string_view path) {
  return path.find(".svg") != path.npos || path.find(".swf") != path.npos;
}

bool AssetLoader::urlIsSpine(std::string_view path) { return path.find(".dat") != path.npos; }

bool AssetLoader::urlIsCached(const std::string& path) {
  return urlIsSWF(path) ? files<ClipFile>().contains(path) : files<PictureFile>().contains(path);
}

void AssetLoader::clearCache() {
  eachKind([](auto& files) { files.clear(); });
  bytesLoaded = 0;
}

void AssetLoader::clearLocalCache() {
  eachKind([](auto& files) {
    std::erase_if(files, [](const auto& entry) {
      const ContentFile& file = *entry.second;
      if (file.local()) bytesLoaded -= static_cast<std::int64_t>(file.bytesLoaded());
      return file.local();
    });
  });
}
