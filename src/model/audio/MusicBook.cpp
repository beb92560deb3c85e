#include "model/audio/MusicBook.h"

#include <algorithm>
#include <vector>

#include "runtime/core/Text.h"

namespace {
std::vector<Ref<MusicRef>>& tracks() {
  static auto* tracks = new std::vector<Ref<MusicRef>>;
  return *tracks;
}
}  // namespace

void MusicBook::init() {
  tracks().clear();
  constexpr std::pair<const char*, const char*> files[] = {{MusicRef::LINK_MENU, "Menu.mp3"},
                                                           {MusicRef::LINK_THEME, "Theme.mp3"},
                                                           {MusicRef::LINK_BOSS, "Boss.mp3"}};
  for (const auto& [link, file] : files) {
    tracks().push_back(make<MusicRef>(link, std::string(FOLDER) + file, 1, true));
    tracks().back()->load();
  }
}

Ref<MusicRef> MusicBook::lookup(std::string_view link) {
  const auto found = std::ranges::find_if(
      tracks(), [&](const auto& track) { return sameIgnoringCase(track->link(), link); });
  return found == tracks().end() ? nullptr : *found;
}
