/*
 * A game sprite whose banner text can be passed at construction and replaced later.
 */
#pragma once

#include <string_view>

#include "ui/game/GameSprite.h"

class PurpleBanner : public GameSprite {
 public:
  explicit PurpleBanner(std::string_view text = {});

  void setBannerText(std::string_view text);
};
