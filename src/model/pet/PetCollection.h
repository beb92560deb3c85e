#pragma once

#include <array>

#include "es/ServerObject.h"
#include "model/pet/PetCollectionBook.h"
#include "runtime/core/Dispatcher.h"

class PetData;
class PetRef;

// The player's progress in one collection.
struct PetCollectionData {
  Record<PetCollectionRef> collectionRef;
  Record<PetCollectionRankRef> currentRankRef;  // null before the first rank
  Record<PetCollectionRankRef> nextRankRef;     // null after the last rank
  int nextRankCount = 0;  // number of pets that meet the requirements of the next rank
};

// Stores the highest level, fusion and training that the player has reached with each kind of pet,
// and calculates the resulting bonuses. Dispatches event::change when the total `count` of the
// reached ranks rises.
class PetCollection : public Dispatcher {
 public:
  using BestValues = std::vector<int>;  // indexed by pet id

  PetCollection(BestValues levels, BestValues fusions, BestValues trainings);
  static Ref<PetCollection> fromEsObject(const ServerObject& answer);

  // These functions return 0 for an unknown pet.
  int getPetLevel(int petId) const { return best(LEVEL, petId); }
  int getPetFusion(int petId) const { return best(FUSION, petId); }
  int getPetTraining(int petId) const { return best(TRAINING, petId); }

  // Records the level, fusion and training of upgraded pets. Returns true if any value is higher
  // than before.
  bool checkPet(const Ref<PetData>& pet) { return checkPets({pet}); }
  bool checkPets(const std::vector<Ref<PetData>>& pets);

  // Returns the player's current rank, or null. Each rank also requires all lower ranks.
  Record<PetCollectionRankRef> getCollectionRank(const PetCollectionRef& collection) const;
  // Returns the number of pets that meet the requirements of a rank.
  int getCollectionCount(const PetCollectionRankRef& rank) const;
  PetCollectionData getCollectionData(const Record<PetCollectionRef>& collection) const;

  // Returns the total bonuses for pets with this element and rarity.
  PetBonusStats getBonusStats(const Record<PetTypeRef>& type,
                              const Record<RarityRef>& rarity) const;
  PetBonusStats getPetBonusStats(const PetRef& pet) const;

 private:
  enum Value { LEVEL, FUSION, TRAINING };

  int best(Value value, int petId) const;
  void raise(Value value, int petId, int reached);
  void update();
  bool meets(const PetCollectionRankRef& rank, const PetRef& pet) const;

  std::array<BestValues, 3> best_;
  // The highest rank reached in each collection, if any.
  std::vector<Record<PetCollectionRankRef>> reachedRanks_;
  int reachedTotal_ = 0;
};
