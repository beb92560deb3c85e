#pragma once

#include "model/book/Catalogue.h"
#include "model/pet/PetBonusStats.h"

class PetTypeRef;
class RarityRef;

// Selects pets by element and rarity. A null field matches all pets.
struct PetFilter {
  Record<PetTypeRef> type;
  Record<RarityRef> rarity;

  explicit PetFilter(const pugi::xml_node& element);
  bool matches(const Record<PetTypeRef>& petType, const Record<RarityRef>& petRarity) const {
    return (!type || type == petType) && (!rarity || rarity == petRarity);
  }
};

// A bonus that a rank adds to the stats of all matching pets.
struct PetCollectionBonusRef : PetBonusStats, PetFilter {
  explicit PetCollectionBonusRef(const pugi::xml_node& bonus)
      : PetBonusStats(bonus), PetFilter(bonus) {}
};

// A rank in a collection. The player reaches it by raising `count` different pets to the required
// level, training and fusion.
class PetCollectionRankRef : public BaseRef {
 public:
  PetCollectionRankRef(int id, const pugi::xml_node& rank);

  const PetFilter& pets() const { return pets_; }
  int count() const { return count_; }
  int level() const { return level_; }
  int training() const { return training_; }
  int fusion() const { return fusion_; }
  const std::vector<PetCollectionBonusRef>& bonuses() const { return bonuses_; }

 private:
  PetFilter pets_;
  int count_, level_, training_, fusion_;
  std::vector<PetCollectionBonusRef> bonuses_;
};

class PetCollectionRef : public BaseRef {
 public:
  PetCollectionRef(int id, const pugi::xml_node& collection);

  const std::vector<Record<PetCollectionRankRef>>& ranks() const { return ranks_; }
  Record<PetCollectionRankRef> getRankRef(int index) const { return valueAt(ranks_, index); }

 private:
  std::vector<Record<PetCollectionRankRef>> ranks_;
};

class PetCollectionBook : public Catalogue<PetCollectionRef> {
 public:
  static void init();
};
