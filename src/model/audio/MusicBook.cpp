/*
 * Holds the music tracks, which init() creates and starts to load, and lookup() finds by name.
 * Before init(), the list is empty and each lookup returns null.
 */
#include "model/audio/MusicBook.h"

#include <algorithm>
#include <vector>

#include "runtime/core/Text.h"

namespace {
std::vector<Ref<MusicRef>>& tracks() {
  // Never deleted, so the list stays usable while the program exits.
  static auto* tracks = new std::vector<Ref<MusicRef>>;
  return *tracks;
}
}  // namespace

void MusicBook::init() {
  // Makes a repeated init() replace the tracks instead of adding duplicates.
  tracks().clear();
  constexpr struct {
    const char *link, *file;
  } music[] = {{MusicRef::LINK_MENU, "Menu.mp3"},
               {MusicRef::LINK_THEME, "Theme.mp3"},
               {MusicRef::LINK_BOSS, "Boss.mp3"}};
  constexpr double fullVolume = 1;
  constexpr bool loadLocal = true;

  for (const auto& [link, file] : music) {
    tracks().push_back(make<MusicRef>(link, std::string(FOLDER) + file, fullVolume, loadLocal));
    tracks().back()->load();
  }
}

Ref<MusicRef> MusicBook::lookup(std::string_view link) {
  const auto found = std::ranges::find_if(
      tracks(), [&](const auto& track) { return sameIgnoringCase(track->link(), link); });
  return found == tracks().end() ? nullptr : *found;
}
