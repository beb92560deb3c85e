#pragma once

#include "model/item/ItemData.h"

class Character;

// What a number of campaign stars brings: how far pets may rise, and rewards to claim once.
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
  // The highest level that the stars reach; the first one for too few. Without any levels pets may
  // rise as far as they can.
  static Record<StarLevelData> lookupByStars(int stars);
  static Record<StarLevelData> lookupByCharacter(const Character& character);
  // -1 when there is no further level.
  static int getNextLevelStars(int level);
  // A level that the server names, kept from lying far beyond the last.
  static int bounded(int level) { return std::clamp(level, 0, size()); }
};
