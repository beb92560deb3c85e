/*
 * Keeps the state of one piece of equipment and the stats that follow from it. The constructor,
 * setQuality() and setGems() all call updateBonuses(), which rebuilds the stored totals that
 * getStatTotal() and getPowerLevel() read. Bonuses for sets depend on several pieces, so they are
 * computed from a list on request and aren't part of a piece's own totals.
 */
#include "model/equipment/EquipmentData.h"

#include <algorithm>

#include "es/EsConstants.h"
#include "model/equipment/EquipmentSetBook.h"
#include "model/pet/PetData.h"
#include "model/variable/VariableBook.h"
#include "runtime/core/Numbers.h"
#include "runtime/display/Events.h"

namespace {

// The quality is rounded to 0.01%.
constexpr double STEPS_PER_PERCENT = 100;
constexpr double MAX_STEPS = 100 * STEPS_PER_PERCENT;

template <class T>
void addOnce(std::vector<T>& list, const T& entry) {
  if (!std::ranges::count(list, entry)) list.push_back(entry);
}

// Returns how many of the pieces belong to the set.
int countMembers(const EquipmentSetRef& set, const std::vector<Record<EquipmentRef>>& pieces) {
  // Goes by the set's own list, not by the set that a piece refers to. A piece listed in two sets
  // therefore counts for both.
  int count = 0;
  for (const Record<EquipmentRef>& piece : pieces)
    if (std::ranges::count(set.equipment(), piece)) ++count;
  return count;
}

}  // namespace

// The record must not be null, because updateBonuses() reads its stats. The base class is
// initialized first, so it gets the record before the move into record_.
EquipmentData::EquipmentData(Record<EquipmentRef> record, int uid, int quality, Gems gems)
    : ItemData(record),
      record_(std::move(record)),
      uid_(uid),
      quality_(quality),
      gems_(std::move(gems)) {
  updateBonuses();
}

Ref<EquipmentData> EquipmentData::fromEsObject(const ServerObject& object) {
  const int id = object.getInteger(EsConstants::EQUIPMENT_ID);
  const int uid = object.getInteger(EsConstants::EQUIPMENT_UID);
  const int quality = object.getInteger(EsConstants::EQUIPMENT_QUALITY);
  Gems gems;
  // Each gem ID adds one entry, whatever the lookup returns, so that the index stays the number of
  // the socket.
  for (int gem : object.getIntegers(EsConstants::EQUIPMENT_GEMS))
    gems.push_back(GemBook::lookup(gem));

  Record<EquipmentRef> record = EquipmentBook::lookup(id);
  if (!record) {
    ItemRef::warnMissing(id, ItemRef::ITEM_TYPE_EQUIPMENT);
    return nullptr;
  }
  return make<EquipmentData>(std::move(record), uid, quality, std::move(gems));
}

Ref<EquipmentData> EquipmentData::copy() const {
  return make<EquipmentData>(record_, uid_, quality_, gems_);
}

Ref<EquipmentData> EquipmentData::sample(Record<EquipmentRef> record) {
  constexpr int noOwner = 0;
  // This must come before the next line, which moves the record away. A maximum of 100 gives a
  // quality of 80.
  const int quality = toInt(record->maxQuality() * 0.8);
  return make<EquipmentData>(std::move(record), noOwner, quality);
}

void EquipmentData::setQuality(int quality) {
  quality_ = quality;
  // The totals must be current before the event goes out, because listeners may read them.
  updateBonuses();
  dispatch(event::change);
}

void EquipmentData::setGems(Gems gems) {
  gems_ = std::move(gems);
  updateBonuses();
  dispatch(event::change);
}

// Returns the quality in steps. MAX_STEPS is the maximum quality.
double EquipmentData::qualitySteps() const {
  const int maxQuality = std::max(record_->maxQuality(), 1);  // the data file may contain 0
  // For example, 67 of 90 is 74.444...%, which becomes 7444 steps. qualityPerc() then returns
  // 0.7444 and qualityDisplay() shows 74.44%, so the stats use the same rounded value that the
  // player sees.
  return roundHalfUp(double(quality_) / maxQuality * MAX_STEPS);
}

double EquipmentData::qualityPerc() const { return qualitySteps() / MAX_STEPS; }

std::string EquipmentData::qualityDisplay() const {
  return decimal(qualitySteps() / STEPS_PER_PERCENT) + "%";
}

std::vector<int> EquipmentData::getGemIDs() const {
  // Skipping empty sockets shifts the later gems, so an index in this list isn't a socket number.
  std::vector<int> ids;
  for (const Record<GemRef>& gem : gems_)
    if (gem) ids.push_back(gem->id());
  return ids;
}

// The stats have different weights, and only the sum is rounded. For example, without a pet,
// attack 120, magic 40, armor 40, resist 20, health 60 and luck 10 give 120 + 10 + 5 + 10 + 7 =
// 152. A tie between attack and magic counts attack.
double EquipmentData::getPowerLevel(const PetData* pet) const {
  const int attack = getStatTotal(PetStats::STAT_ATTACK);
  const int magic = getStatTotal(PetStats::STAT_MAGIC);

  // Only one kind of attack counts: the pet's stronger one, or without a pet, the piece's.
  const bool usesMagic = pet ? pet->characterMagic() > pet->characterAttack() : magic > attack;
  const int strength = usesMagic ? magic : attack;

  const double armor = getStatTotal(PetStats::STAT_ARMOR) / 4.0;
  const double resist = getStatTotal(PetStats::STAT_RESIST) / 4.0;
  const double health = getStatTotal(PetStats::STAT_HEALTH) / 6.0;
  const double luck = getStatTotal(PetStats::STAT_LUCK) * 0.7;
  return roundHalfUp(strength + armor + resist + health + luck);
}

int EquipmentData::getUpgradeValue(const EquipmentData& target) const {
  double multiplier = VariableBook::equipmentUpgradeMult();
  const Record<EquipmentSubtypeRef>& subtype = record_->equipmentSubtype();
  // Two pieces without a subtype don't count as matching, so they get no extra multiplier.
  const bool sameSubtype = subtype && subtype == target.record_->equipmentSubtype();
  if (sameSubtype) multiplier += VariableBook::equipmentUpgradeBonusMult();

  // Don't use std::clamp() here, because the data file may contain a minimum above the maximum.
  int value = toInt(roundHalfUp(quality_ * multiplier));
  // The maximum is applied last, so it wins if the limits contradict each other. For example,
  // quality 50 with multipliers 0.2 + 0.1 gives 15 before the limits.
  value = std::max(value, VariableBook::equipmentUpgradeValueMin());
  return std::min(value, VariableBook::equipmentUpgradeValueMax());
}

Ref<EquipmentData> EquipmentData::getEquipmentFromList(const EquipmentList& pieces, int uid) {
  for (const Ref<EquipmentData>& piece : pieces)
    if (piece && piece->uid() == uid) return piece;
  return nullptr;
}

PetBonusStats EquipmentData::getEquipmentSetBonusStats(const EquipmentList& pieces) {
  // Several pieces of the same kind count only once.
  std::vector<Record<EquipmentRef>> worn;
  // Each set is listed once, however many of its pieces are worn. Otherwise, its bonuses would be
  // added again for each piece.
  std::vector<Record<EquipmentSetRef>> sets;
  for (const Ref<EquipmentData>& piece : pieces) {
    if (!piece) continue;
    addOnce(worn, piece->equipmentRef());
    const Record<EquipmentSetRef> set = piece->equipmentRef()->equipmentSetRef();
    if (set) addOnce(sets, set);
  }

  PetBonusStats total;
  for (const Record<EquipmentSetRef>& set : sets) {
    const int count = countMembers(*set, worn);
    // Bonuses add up: with four different pieces, the bonuses for two and for four both apply.
    for (const EquipmentSetBonusRef& bonus : set->bonuses())
      if (count >= bonus.count) total.addBonuses(bonus.stats);
  }
  return total;
}

void EquipmentData::updateBonuses() {
  // addBonuses() adds to what is there, so both totals must start empty.
  gemBonuses_.clear();
  bonuses_.clear();
  // The record holds the stats at maximum quality, so they are scaled by the fraction reached. The
  // gems below count in full at any quality.
  bonuses_.addBonuses(record_->stats(), qualityPerc());

  for (const Record<GemRef>& gem : gems_) {
    if (!gem) continue;
    const PetBonusStats& stats = gem->getStatsForEquipType(record_->equipmentType());
    gemBonuses_.addBonuses(stats);
    bonuses_.addBonuses(stats);
  }
}
