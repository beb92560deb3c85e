#pragma once

#include <string_view>

#include "model/audio/AudioRef.h"

// The catalogue of music tracks.
class MusicBook {
 public:
  static constexpr const char* FOLDER = "zembo_assets/audio/music/";

  static void init();                                  // also starts loading all tracks
  static Ref<MusicRef> lookup(std::string_view link);  // ignores case
};
