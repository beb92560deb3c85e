#pragma once

#include "model/item/ItemData.h"

class Character;

// A level that the player reaches by collecting stars in the campaign. It limits the level of pets
// and has rewards that can be claimed once.
class StarLevelData {
 public:
  StarLevelData(int level, int minStars, int maxPetLevel, const ItemList& rewards);
  explicit StarLevelData(const pugi::xml_node& starLevel);
  static Record<StarLevelData> fromEsObject(const ServerObject& object);

  int id() const { return level_; }
  int level() const { return level_; }
  int minStars() const { return minStars_; }
  int maxPetLevel() const { return maxPetLevel_; }
  const ItemList& rewards() const { return rewards_; }

 private:
  int level_, minStars_, maxPetLevel_;
  ItemList rewards_;
};

class StarLevelBook : public Catalogue<StarLevelData> {
 public:
  static void init();
  // Returns the highest level that can be reached with this number of stars, but at least the first
  // level. If there are no levels, returns a level that doesn't limit pets.
  static Record<StarLevelData> lookupByStars(int stars);
  static Record<StarLevelData> lookupByCharacter(const Character& character);
  // Returns -1 if there is no higher level.
  static int getNextLevelStars(int level);
  // Limits a level received from the server to the valid range.
  static int bounded(int level) { return std::clamp(level, 0, size()); }
};
