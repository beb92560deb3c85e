/*
 * Builds star levels from XML or from a server object and works out which level a number of stars
 * reaches. Both sources end in the same constructor, which converts the rewards to display data.
 * The lookup by stars stops at the first level that is out of reach, so the levels must be stored
 * in order of rising minStars.
 */
#include "model/starLevel/StarLevelBook.h"

#include <limits>

#include "es/EsConstants.h"
#include "model/character/Character.h"
#include "model/item/DisplayData.h"
#include "model/zone/Zones.h"

using namespace XMLReader;

StarLevelData::StarLevelData(int level, int minStars, int maxPetLevel, const ItemList& rewards)
    : level_(level), minStars_(minStars), maxPetLevel_(maxPetLevel) {
  for (const Ref<ItemData>& item : rewards) rewards_.push_back(Util::getDisplayData(item));
}

StarLevelData::StarLevelData(const pugi::xml_node& starLevel)
    : StarLevelData(integer(starLevel, "id"), integer(starLevel, "minStars"),
                    integer(starLevel, "maxPetLevel"),
                    ItemData::fromXMLList(elements(starLevel, "rewards", "item"))) {}

Record<StarLevelData> StarLevelData::fromEsObject(const ServerObject& object) {
  return std::make_shared<const StarLevelData>(
      object.getInteger(EsConstants::STAR_LEVEL),
      object.getInteger(EsConstants::STAR_LEVEL_MIN_STARS),
      object.getInteger(EsConstants::STAR_MAX_PET_LEVEL),
      ItemData::listFromEsObject(object).value_or(ItemList()));
}

// This file is optional.
void StarLevelBook::init() { build(elements(XMLBook::getXML("StarLevelBook.xml"), "starLevel")); }

// Returns the only level of a game without a data file.
static const Record<StarLevelData>& onlyLevel() {
  constexpr int level = 0, minStars = 0, maxPetLevel = std::numeric_limits<int>::max();
  // Created on the first call and kept from then on, so the returned reference stays valid.
  static const Record<StarLevelData> data =
      std::make_shared<const StarLevelData>(level, minStars, maxPetLevel, ItemList());
  return data;
}

Record<StarLevelData> StarLevelBook::lookupByStars(int stars) {
  Record<StarLevelData> reached;
  for (const Record<StarLevelData>& level : records_) {
    if (!level) continue;
    // Every player has reached the first level, whatever stars it requires.
    const bool isFirst = !reached;
    // With minimums of 5, 10 and 20, 12 stars pass 10 and stop at 20, which gives the second
    // level. With 3 stars the first level is still returned.
    const bool isReached = isFirst || level->minStars() <= stars;
    if (!isReached) break;
    reached = level;
  }
  return reached ? reached : onlyLevel();
}

Record<StarLevelData> StarLevelBook::lookupByCharacter(const Character& character) {
  return lookupByStars(character.zones()->getStarCount());
}

int StarLevelBook::getNextLevelStars(int level) {
  // A gap in the ids also gives -1, even if a higher level follows it.
  const Record<StarLevelData> next = level < size() ? lookup(level + 1) : nullptr;
  return next ? next->minStars() : -1;
}
