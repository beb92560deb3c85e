/*
 * Reads the rarities from RarityBook.xml into a table that is searched by link or by id. The id
 * isn't read from the element but follows from its place, so the order in the file matters.
 */
#include "model/rarity/RarityBook.h"

#include "model/assets/AssetURL.h"

using namespace XMLReader;

RarityRef::RarityRef(int id, const pugi::xml_node& rarity)
    : LinkedRef(id, rarity, {AssetURL::RARITY_THUMBNAIL, AssetURL::RARITY_ICON}),
      exchangeExpBase_(integer(rarity, "exchangeExpBase")),
      exchangeExpMult_(real(rarity, "exchangeExpMult")),
      exchangeConfirm_(flag(rarity, "exchangeConfirm")),
      unbindCostGold_(integer(rarity, "unbindCostGold")),
      fusionDust_(integer(rarity, "fusionDust")),
      fusionDustToBuy_(integer(rarity, "fusionDustToBuy")),
      fusionGold_(integer(rarity, "fusionGold")),
      trainingGold_(integer(rarity, "trainingGold")),
      stoneGold_(integer(rarity, "stoneGold")),
      shards_(integer(rarity, "shards")) {
  // Whatever the spelling in the file, link() returns lower case.
  link_ = lowerCase(link_);
}

void RarityBook::init() {
  rarities_.buildByPlace(elements(XMLBook::needXML("RarityBook.xml"), "raritys", "rarity"));
}
