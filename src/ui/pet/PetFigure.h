#pragma once

#include <string_view>

#include "ui/game/GameSprite.h"

class Asset;
class PetDisplayRef;
class PetTypeRef;

// A pet's full figure, which plays its idle animation. The origin is at the pet's feet.
class PetFigure : public GameSprite {
 public:
  explicit PetFigure(const PetDisplayRef& look);
  // Adds a figure to a placeholder. The figure stands on the lower edge and is scaled to fit.
  static PetFigure& in(DisplayObject& placeholder, const PetDisplayRef& look);

  // Plays an animation once and then returns to the idle animation. Returns false if the artwork
  // isn't animated or hasn't loaded yet.
  bool play(std::string_view animation, std::function<void()> ended = {});

 private:
  void showLoadingIcon(double y);
  void onLoaded();

  Asset* asset_ = nullptr;
};

// Colours a HeroElementalBackground to match an element.
void tintScene(Sprite& scene, const PetTypeRef* element);
