#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "model/audio/AudioRef.h"

// Finds sound effects by their links, ignoring case.
class SoundBook {
 public:
  static constexpr const char* FOLDER = "zembo_assets/audio/sound/";

  // Adds the sounds in the static data, and keeps the sounds that were added earlier.
  static void init();
  static Ref<SoundRef> lookup(std::string_view link);
  // Returns the sounds in the same order, with null for unknown links.
  static std::vector<Ref<SoundRef>> lookupList(const std::vector<std::string>& links);
};
