#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "model/audio/AudioRef.h"

// The sound effects, by their links in any letter case.
class SoundBook {
 public:
  static constexpr const char* FOLDER = "zembo_assets/audio/sound/";

  // Those that a later log-in does not name stay.
  static void init();
  static Ref<SoundRef> lookup(std::string_view link);
  // In the same order, with none for a link that names nothing.
  static std::vector<Ref<SoundRef>> lookupList(const std::vector<std::string>& links);
};
