/*
 * Builds the areas of the battlefield from XML, each with its own list of difficulties. A
 * difficulty reads its enemies and waves through BattleRef, and init() has to run before areas can
 * be looked up.
 */
#include "model/battlefield/BattlefieldAreaBook.h"

#include "model/battlefield/BattlefieldUnitBook.h"

using namespace XMLReader;

BattlefieldAreaDifficultyRef::BattlefieldAreaDifficultyRef(const pugi::xml_node& difficulty)
    : BattleRef(difficulty),
      id_(integer(difficulty, "id")),
      points_(integer(difficulty, "points")) {}

BattlefieldAreaRef::BattlefieldAreaRef(const pugi::xml_node& area)
    : id_(integer(area, "id")), name_(text(area, "name")), battleBG_(text(area, "battleBG")) {
  // The names of unit types are converted to numbers once, while loading.
  for (const std::string& type : texts(area, "unitType"))
    unitTypes_.push_back(BattlefieldUnitRef::getType(type));
  difficulties_.build(elements(area, "difficulty"));
}

void BattlefieldAreaBook::init() {
  build(elements(XMLBook::getXML("BattlefieldAreaBook.xml"), "areas", "area"));
}
