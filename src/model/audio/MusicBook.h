#pragma once

#include <string_view>

#include "model/audio/AudioRef.h"

// The music, which is the same in every game.
class MusicBook {
 public:
  static constexpr const char* FOLDER = "zembo_assets/audio/music/";

  static void init();                                  // and starts loading all of it
  static Ref<MusicRef> lookup(std::string_view link);  // in any letter case
};
