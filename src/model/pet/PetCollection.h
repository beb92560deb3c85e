#pragma once

#include <array>

#include "es/ServerObject.h"
#include "model/pet/PetCollectionBook.h"
#include "runtime/core/Dispatcher.h"

class PetData;
class PetRef;

// How far the player is with one collection.
struct PetCollectionData {
  Record<PetCollectionRef> collectionRef;
  Record<PetCollectionRankRef> currentRankRef;  // none before the first
  Record<PetCollectionRankRef> nextRankRef;     // none after the last
  int nextRankCount = 0;                        // the kinds of pets that count for the next rank
};

// How far the player has ever raised each kind of pet, and the bonuses that this brings. It raises
// event::change when the counts of all reached ranks add up to more.
class PetCollection : public Dispatcher {
 public:
  using BestValues = std::vector<int>;  // by the pets' catalogue numbers

  PetCollection(BestValues levels, BestValues fusions, BestValues trainings);
  static Ref<PetCollection> fromEsObject(const ServerObject& answer);

  // 0 for a number that is no pet.
  int getPetLevel(int petId) const { return best(LEVEL, petId); }
  int getPetFusion(int petId) const { return best(FUSION, petId); }
  int getPetTraining(int petId) const { return best(TRAINING, petId); }

  // To be called when pets have grown. Whether that raised any best value.
  bool checkPet(const Ref<PetData>& pet) { return checkPets({pet}); }
  bool checkPets(const std::vector<Ref<PetData>>& pets);

  // The highest rank that is reached along with all those before it, or none.
  Record<PetCollectionRankRef> getCollectionRank(const PetCollectionRef& collection) const;
  // How many kinds of pets count for a rank.
  int getCollectionCount(const PetCollectionRankRef& rank) const;
  PetCollectionData getCollectionData(const Record<PetCollectionRef>& collection) const;

  // The sum of the reached bonuses for pets of this element and grade.
  PetBonusStats getBonusStats(const Record<PetTypeRef>& type,
                              const Record<RarityRef>& rarity) const;
  PetBonusStats getPetBonusStats(const PetRef& pet) const;

 private:
  enum Value { LEVEL, FUSION, TRAINING };

  int best(Value value, int petId) const;
  bool raise(Value value, int petId, int reached);
  void update();

  std::array<BestValues, 3> best_;
  std::vector<Record<PetCollectionRankRef>> reachedRanks_;  // one for each collection begun
  int reachedTotal_ = 0;
};
