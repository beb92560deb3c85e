/*
 * Turns the best values of each kind of pet into collection ranks and stat bonuses. checkPets()
 * raises the values and, if one rose, lets update() work out the reached ranks again. Bonus
 * queries read these stored ranks, while rank and count queries walk the catalogues each time.
 * PetBook and PetCollectionBook must be filled before an object is made, because the constructor
 * already calls update().
 */
#include "model/pet/PetCollection.h"

#include "es/EsConstants.h"
#include "model/pet/PetBook.h"
#include "model/pet/PetData.h"
#include "runtime/display/Events.h"

PetCollection::PetCollection(BestValues levels, BestValues fusions, BestValues trainings)
    : best_{std::move(levels), std::move(fusions), std::move(trainings)} {
  update();
}

Ref<PetCollection> PetCollection::fromEsObject(const ServerObject& answer) {
  const ServerObject& collection = answer.getObject(EsConstants::PET_COLLECTION);
  return make<PetCollection>(collection.getIntegers(EsConstants::PET_LEVELS),
                             collection.getIntegers(EsConstants::PET_FUSIONS),
                             collection.getIntegers(EsConstants::PET_TRAINING));
}

int PetCollection::best(Value value, int petId) const { return valueAt(best_[value], petId); }

// Keeps the maximum, so a weaker pet of the same kind never lowers the progress.
void PetCollection::raise(Value value, int petId, int reached) {
  if (reached > best(value, petId)) setValueAt(best_[value], petId, reached);
}

bool PetCollection::checkPets(const std::vector<Ref<PetData>>& pets) {
  // Comparing with a copy also covers values that setValueAt() doesn't store: they don't count as
  // progress.
  const auto before = best_;

  for (const Ref<PetData>& pet : pets) {
    if (!pet) continue;
    raise(LEVEL, pet->petID(), pet->level());
    raise(FUSION, pet->petID(), pet->fusion());
    raise(TRAINING, pet->petID(), pet->training());
  }
  const bool hasHigherValue = best_ != before;
  if (!hasHigherValue) return false;

  update();
  return true;
}

void PetCollection::update() {
  const int totalBefore = reachedTotal_;

  reachedTotal_ = 0;
  reachedRanks_.clear();
  for (const Record<PetCollectionRef>& collection : PetCollectionBook::records()) {
    const Record<PetCollectionRankRef> rank = getCollectionRank(*collection);
    if (!rank) continue;
    reachedTotal_ += rank->count();
    reachedRanks_.push_back(rank);
  }

  // Each collection adds only the count of its highest rank. Moving from a rank that needs 3 pets
  // to one that needs 5 raises the total by 2.
  if (reachedTotal_ > totalBefore) dispatch(event::change);
}

Record<PetCollectionRankRef> PetCollection::getCollectionRank(
    const PetCollectionRef& collection) const {
  Record<PetCollectionRankRef> reached;
  for (const Record<PetCollectionRankRef>& rank : collection.ranks()) {
    // Stop at the first rank that isn't met. If ranks 0 and 2 are met but rank 1 isn't, the result
    // is rank 0.
    if (getCollectionCount(*rank) < rank->count()) break;
    reached = rank;
  }
  return reached;
}

int PetCollection::getCollectionCount(const PetCollectionRankRef& rank) const {
  int count = 0;
  for (const Record<PetRef>& pet : PetBook::records())
    if (pet && meets(rank, *pet)) ++count;
  return count;
}

bool PetCollection::meets(const PetCollectionRankRef& rank, const PetRef& pet) const {
  return rank.pets().matches(pet.petTypeRef(), pet.rarityRef()) &&
         getPetLevel(pet.id()) >= rank.level() && getPetTraining(pet.id()) >= rank.training() &&
         getPetFusion(pet.id()) >= rank.fusion();
}

PetCollectionData PetCollection::getCollectionData(
    const Record<PetCollectionRef>& collection) const {
  const Record<PetCollectionRankRef> current = getCollectionRank(*collection);
  // The id of a rank is its index in the collection, so the next rank is at id + 1, or at 0 before
  // the first.
  const int nextId = current ? current->id() + 1 : 0;
  const Record<PetCollectionRankRef> next = collection->getRankRef(nextId);
  const int nextRankCount = next ? getCollectionCount(*next) : 0;
  return {collection, current, next, nextRankCount};
}

PetBonusStats PetCollection::getBonusStats(const Record<PetTypeRef>& type,
                                           const Record<RarityRef>& rarity) const {
  PetBonusStats sum;
  // The list holds one rank per collection, so the bonuses of lower ranks are replaced and not
  // added.
  for (const Record<PetCollectionRankRef>& rank : reachedRanks_)
    for (const PetCollectionBonusRef& bonus : rank->bonuses())
      if (bonus.matches(type, rarity)) sum.addBonuses(bonus);
  return sum;
}

PetBonusStats PetCollection::getPetBonusStats(const PetRef& pet) const {
  return getBonusStats(pet.petTypeRef(), pet.rarityRef());
}
