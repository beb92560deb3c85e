#pragma once

#include <string_view>

#include "ui/game/GameSprite.h"

class Asset;
class PetDisplayRef;
class PetTypeRef;

// A pet in full, at rest unless it is told to move. Its feet are at its origin.
class PetFigure : public GameSprite {
 public:
  explicit PetFigure(const PetDisplayRef& look);
  // A figure that stands on the lower edge of a placeholder, as large as that allows.
  static PetFigure& in(DisplayObject& placeholder, const PetDisplayRef& look);

  // Once, and then it rests again. False where the art can't move, or is not there yet.
  bool play(std::string_view animation, std::function<void()> ended = {});

 private:
  void onLoaded();

  Asset* asset_ = nullptr;
};

// Gives the scene in which a pet stands, a HeroElementalBackground, the colour of an element.
void tintScene(Sprite& scene, const PetTypeRef* element);
