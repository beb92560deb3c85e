#pragma once

#include <string_view>

#include "ui/game/GameSprite.h"

// A ribbon with a name.
class PurpleBanner : public GameSprite {
 public:
  explicit PurpleBanner(std::string_view text = {});

  void setBannerText(std::string_view text);
};
