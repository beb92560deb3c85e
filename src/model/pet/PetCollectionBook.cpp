/*
 * Reads the collections, their ranks and the bonuses of each rank from PetCollectionBook.xml. The
 * books of pet types and rarities must be filled before init() runs, because each filter looks up
 * its records while it is read.
 */
#include "model/pet/PetCollectionBook.h"

#include "model/assets/AssetURL.h"
#include "model/pet/PetTypeBook.h"
#include "model/rarity/RarityBook.h"

using namespace XMLReader;

namespace {

constexpr PictureFolders pictures{AssetURL::COLLECTION_THUMBNAIL, AssetURL::COLLECTION_ICON};

}  // namespace

PetFilter::PetFilter(const pugi::xml_node& element)
    : type(PetTypeBook::getTypeRef(text(element, "type"))),
      rarity(RarityBook::lookup(text(element, "rarity"))) {}

// A rank without a "level" attribute asks for level 1.
PetCollectionRankRef::PetCollectionRankRef(int id, const pugi::xml_node& rank)
    : BaseRef(readRef(id, rank, pictures)),
      pets_(rank),
      count_(integer(rank, "count")),
      level_(integer(rank, "level", 1)),
      training_(integer(rank, "training")),
      fusion_(integer(rank, "fusion")) {
  for (const pugi::xml_node& bonus : rank.children("bonus")) bonuses_.emplace_back(bonus);
}

PetCollectionRef::PetCollectionRef(int id, const pugi::xml_node& collection)
    : BaseRef(readRef(id, collection, pictures)) {
  for (const pugi::xml_node& rank : collection.children("rank")) {
    // Ids count from 0 in the order of the file. PetCollection::getCollectionData() relies on this
    // when it takes id + 1 as the index of the next rank.
    const int id = int(ranks_.size());
    ranks_.push_back(std::make_shared<const PetCollectionRankRef>(id, rank));
  }
}

void PetCollectionBook::init() {
  records_.buildByPlace(
      elements(XMLBook::needXML("PetCollectionBook.xml"), "collections", "collection"));
}
