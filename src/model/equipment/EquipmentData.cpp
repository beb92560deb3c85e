#include "model/equipment/EquipmentData.h"

#include <algorithm>

#include "es/EsConstants.h"
#include "model/equipment/EquipmentSetBook.h"
#include "model/pet/PetData.h"
#include "model/variable/VariableBook.h"
#include "runtime/core/Numbers.h"
#include "runtime/display/Events.h"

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
  const int quality = toInt(record->maxQuality() * 0.8);
  return make<EquipmentData>(std::move(record), 0, quality);
}

void EquipmentData::setQuality(int quality) {
  quality_ = quality;
  updateBonuses();
  dispatch(event::change);
}

void EquipmentData::setGems(Gems gems) {
  gems_ = std::move(gems);
  updateBonuses();
  dispatch(event::change);
}

// Returns the quality in units of 0.01%, where 10000 is the maximum quality.
double EquipmentData::qualitySteps() const {
  return roundHalfUp(double(quality_) / std::max(record_->maxQuality(), 1) * 10000);
}

double EquipmentData::qualityPerc() const { return qualitySteps() / 10000; }

std::string EquipmentData::qualityDisplay() const { return decimal(qualitySteps() / 100) + "%"; }

std::vector<int> EquipmentData::getGemIDs() const {
  std::vector<int> ids;
  for (const Record<GemRef>& gem : gems_)
    if (gem) ids.push_back(gem->id());
  return ids;
}

double EquipmentData::getPowerLevel(const PetData* pet) const {
  const int attack = getStatTotal(PetStats::STAT_ATTACK);
  const int magic = getStatTotal(PetStats::STAT_MAGIC);
  const bool usesMagic = pet ? pet->characterMagic() > pet->characterAttack() : magic > attack;
  return roundHalfUp((usesMagic ? magic : attack) + getStatTotal(PetStats::STAT_ARMOR) / 4.0 +
                     getStatTotal(PetStats::STAT_RESIST) / 4.0 +
                     getStatTotal(PetStats::STAT_HEALTH) / 6.0 +
                     getStatTotal(PetStats::STAT_LUCK) * 0.7);
}

int EquipmentData::getUpgradeValue(const EquipmentData& target) const {
  const Record<EquipmentSubtypeRef>& subtype = record_->equipmentSubtype();
  double mult = VariableBook::equipmentUpgradeMult();
  if (subtype && subtype == target.record_->equipmentSubtype())
    mult += VariableBook::equipmentUpgradeBonusMult();
  const int value =
      std::max(toInt(roundHalfUp(quality_ * mult)), VariableBook::equipmentUpgradeValueMin());
  return std::min(value, VariableBook::equipmentUpgradeValueMax());
}

Ref<EquipmentData> EquipmentData::getEquipmentFromList(const EquipmentList& pieces, int uid) {
  for (const Ref<EquipmentData>& piece : pieces)
    if (piece && piece->uid() == uid) return piece;
  return nullptr;
}

PetBonusStats EquipmentData::getEquipmentSetBonusStats(const EquipmentList& pieces) {
  const auto addOnce = [](auto& records, const auto& record) {
    if (record && !std::ranges::count(records, record)) records.push_back(record);
  };
  std::vector<Record<EquipmentRef>> worn;
  std::vector<Record<EquipmentSetRef>> sets;
  for (const Ref<EquipmentData>& piece : pieces) {
    if (!piece) continue;
    addOnce(worn, piece->record_);
    addOnce(sets, piece->record_->equipmentSetRef());
  }

  PetBonusStats total;
  for (const Record<EquipmentSetRef>& set : sets) {
    const auto members = std::ranges::count_if(worn, [&](const Record<EquipmentRef>& piece) {
      return std::ranges::count(set->equipment(), piece) > 0;
    });
    for (const EquipmentSetBonusRef& bonus : set->bonuses())
      if (bonus.count <= members) total.addBonuses(bonus.stats);
  }
  return total;
}

void EquipmentData::updateBonuses() {
  bonuses_.clear();
  bonuses_.addBonuses(record_->stats(), qualityPerc());
  gemBonuses_.clear();
  for (const Record<GemRef>& gem : gems_) {
    if (!gem) continue;
    const PetBonusStats& stats = gem->getStatsForEquipType(record_->equipmentType());
    gemBonuses_.addBonuses(stats);
    bonuses_.addBonuses(stats);
  }
}
