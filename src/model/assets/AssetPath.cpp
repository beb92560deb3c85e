/*
 * Chooses a content folder by the type of the file and puts it before the name.
 */
#include "model/assets/AssetPath.h"

AssetPath AssetPath::in(const Folders& folders, const std::string& file, bool loadLocal) {
  if (file.empty()) return {};

  std::string_view folder = folders.pictures;
  if (urlIsSWF(file))
    folder = folders.clips;
  else if (urlIsSpine(file))
    folder = folders.figures;
  return {std::string(folder) + file, loadLocal};
}

// Matches anywhere in the path and respects case: "a.swf?x" counts as a clip, "a.SWF" doesn't.
bool AssetPath::urlIsSWF(std::string_view path) {
  return path.find(".svg") != path.npos || path.find(".swf") != path.npos;
}

bool AssetPath::urlIsSpine(std::string_view path) { return path.find(".dat") != path.npos; }
