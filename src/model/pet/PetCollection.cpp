#include "model/pet/PetCollection.h"

#include "es/EsConstants.h"
#include "model/pet/PetBook.h"
#include "model/pet/PetData.h"
#include "runtime/display/Events.h"

PetCollection::PetCollection(BestValues levels, BestValues fusions, BestValues trainings)
    : best_{std::move(levels), std::move(fusions), std::move(trainings)} {
  for (BestValues& values : best_)
    if (std::ssize(values) < PetBook::size()) values.resize(PetBook::size());
  update();
}

Ref<PetCollection> PetCollection::fromEsObject(const ServerObject& answer) {
  const ServerObject& collection = answer.getObject(EsConstants::PET_COLLECTION);
  return make<PetCollection>(collection.getIntegers(EsConstants::PET_LEVELS),
                             collection.getIntegers(EsConstants::PET_FUSIONS),
                             collection.getIntegers(EsConstants::PET_TRAINING));
}

int PetCollection::best(Value value, int petId) const { return valueAt(best_[value], petId); }

bool PetCollection::raise(Value value, int petId, int reached) {
  return reached > best(value, petId) && setValueAt(best_[value], petId, reached);
}

bool PetCollection::checkPets(const std::vector<Ref<PetData>>& pets) {
  bool raised = false;
  for (const Ref<PetData>& pet : pets) {
    if (!pet) continue;
    raised |= raise(LEVEL, pet->petID(), pet->level());
    raised |= raise(FUSION, pet->petID(), pet->fusion());
    raised |= raise(TRAINING, pet->petID(), pet->training());
  }
  if (raised) update();
  return raised;
}

void PetCollection::update() {
  const int before = reachedTotal_;
  reachedTotal_ = 0;
  reachedRanks_.clear();
  for (const Record<PetCollectionRef>& collection : PetCollectionBook::records())
    if (Record<PetCollectionRankRef> rank = getCollectionRank(*collection)) {
      reachedTotal_ += rank->count();
      reachedRanks_.push_back(std::move(rank));
    }
  if (reachedTotal_ > before) dispatch(event::change);
}

Record<PetCollectionRankRef> PetCollection::getCollectionRank(
    const PetCollectionRef& collection) const {
  Record<PetCollectionRankRef> reached;
  for (const Record<PetCollectionRankRef>& rank : collection.ranks()) {
    if (getCollectionCount(*rank) < rank->count()) break;
    reached = rank;
  }
  return reached;
}

int PetCollection::getCollectionCount(const PetCollectionRankRef& rank) const {
  int count = 0;
  for (const Record<PetRef>& pet : PetBook::records())
    if (pet && rank.pets().matches(pet->petTypeRef(), pet->rarityRef()) &&
        getPetLevel(pet->id()) >= rank.level() && getPetTraining(pet->id()) >= rank.training() &&
        getPetFusion(pet->id()) >= rank.fusion())
      ++count;
  return count;
}

PetCollectionData PetCollection::getCollectionData(
    const Record<PetCollectionRef>& collection) const {
  const Record<PetCollectionRankRef> current = getCollectionRank(*collection);
  const Record<PetCollectionRankRef> next = collection->getRankRef(current ? current->id() + 1 : 0);
  return {collection, current, next, next ? getCollectionCount(*next) : 0};
}

PetBonusStats PetCollection::getBonusStats(const Record<PetTypeRef>& type,
                                           const Record<RarityRef>& rarity) const {
  PetBonusStats sum;
  for (const Record<PetCollectionRankRef>& rank : reachedRanks_)
    for (const PetCollectionBonusRef& bonus : rank->bonuses())
      if (bonus.matches(type, rarity)) sum.addBonuses(bonus);
  return sum;
}

PetBonusStats PetCollection::getPetBonusStats(const PetRef& pet) const {
  return getBonusStats(pet.petTypeRef(), pet.rarityRef());
}
