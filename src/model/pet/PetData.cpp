#include "model/pet/PetData.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "es/EsConstants.h"
#include "es/PetBonusKeys.h"
#include "model/character/Character.h"
#include "model/item/SkinBook.h"
#include "model/pet/PetBook.h"
#include "model/pet/PetCollection.h"
#include "model/pet/PetRankBook.h"
#include "model/variable/VariableBook.h"
#include "runtime/core/Numbers.h"

using namespace EsConstants;

namespace {

static_assert(std::size(PET_BONUS_KEYS) == PetStats::STAT_COUNT);

EquipmentList readEquipment(const ServerObject& object, const EquipmentList* owned) {
  EquipmentList worn;
  if (object.has(PET_EQUIPMENT)) {
    for (const ServerObject& piece : object.getObjects(PET_EQUIPMENT))
      worn.push_back(piece.empty() ? nullptr : EquipmentData::fromEsObject(piece));
  } else if (owned && object.has(PET_EQUIPMENT_UIDS)) {
    for (int uid : object.getIntegers(PET_EQUIPMENT_UIDS))
      worn.push_back(uid ? EquipmentData::getEquipmentFromList(*owned, uid) : nullptr);
  }
  return worn;
}

constexpr int MAX_BONUS = 100'000'000;

// Limits a level or upgrade step to a range that can't cause an overflow.
int bounded(int step) { return std::clamp(step, -1, 1000); }

double average(const PetList& team, int (PetData::*value)() const) {
  double sum = 0;
  for (const Ref<PetData>& pet : team)
    if (pet) sum += (pet->*value)();
  return sum / team.size();
}

}  // namespace

PetData::PetData(Record<PetRef> petRef, PetState state)
    : ItemData(petRef, 1, state.skinID), petRef_(std::move(petRef)), state_(std::move(state)) {
  updatePowerLevel();
}

Ref<PetData> PetData::fromEsObject(const ServerObject& object, const EquipmentList* equipment) {
  const int uid = object.getInteger(PET_UID), id = object.getInteger(PET_ID);
  PetState state{.uid = uid,
                 .name = object.getString(PET_NAME),
                 .rank = bounded(object.getInteger(PET_RANK)),
                 .fusion = bounded(object.getInteger(PET_FUSION)),
                 .training = bounded(object.getInteger(PET_TRAINING)),
                 .level = bounded(object.getInteger(PET_LEVEL)),
                 .exp = std::max(object.getInteger(PET_EXP), 0),
                 .skillSlots = object.getIntegers(PET_SKILL_SLOTS),
                 .skinID = object.getInteger(PET_SKIN)};
  std::array<int, PetStats::STAT_COUNT> bonuses{};
  for (int stat = PetStats::STAT_ATTACK; stat < PetStats::STAT_COUNT; ++stat)
    bonuses[stat] = std::clamp(object.getInteger(PET_BONUS_KEYS[stat]), -MAX_BONUS, MAX_BONUS);

  Record<PetRef> petRef = PetBook::lookup(id);
  if (!petRef) {
    ItemRef::warnMissing(id, ItemRef::ITEM_TYPE_PET);
    return nullptr;
  }
  if (state.name.empty()) state.name = petRef->name();
  const auto pet = make<PetData>(std::move(petRef), std::move(state));
  pet->statBonuses_ = bonuses;
  pet->setEquipment(readEquipment(object, equipment));
  // Prefer the server's value, because it includes the bonuses of the pet's owner.
  pet->powerlevel_ = object.getNumber(PET_POWER_LEVEL, pet->powerlevel_);
  return pet;
}

Ref<PetData> PetData::copy() const {
  const auto copy = make<PetData>(petRef_, state_);
  copy->statBonuses_ = statBonuses_;
  copy->setEquipment(equipment_);
  copy->powerlevel_ = powerlevel_;
  return copy;
}

int PetData::rarity() const { return petRef_->rarityID(); }
Record<PetRankRef> PetData::rankRef() const { return PetRankBook::lookup(rank()); }

template <class T>
void PetData::change(T PetState::*field, const T& value, Name event) {
  state_.*field = value;
  if (event == PetEvent::FUSION_CHANGE || event == PetEvent::LEVEL_CHANGE) updatePowerLevel();
  dispatch(event::change);
  dispatch(event);
}

void PetData::setName(const std::string& name) {
  change(&PetState::name, name, PetEvent::NAME_CHANGE);
}
void PetData::setRank(int rank) { change(&PetState::rank, bounded(rank), PetEvent::RANK_CHANGE); }
void PetData::setFusion(int fusion) {
  change(&PetState::fusion, bounded(fusion), PetEvent::FUSION_CHANGE);
}
void PetData::setTraining(int training) {
  change(&PetState::training, bounded(training), PetEvent::TRAINING_CHANGE);
}
void PetData::setSkinID(int skinID) { change(&PetState::skinID, skinID, PetEvent::SKIN_CHANGE); }
void PetData::setLevel(int level) {
  if (level != state_.level) change(&PetState::level, bounded(level), PetEvent::LEVEL_CHANGE);
}

void PetData::setExp(int exp) {
  state_.exp = std::max(exp, 0);
  dispatch(PetEvent::EXP_CHANGE);
}

int PetData::getMaxLevel() const {
  const Record<PetFusionRef> step = fusionRef();
  return step ? step->maxLevel() : level();
}

int PetData::getMaxFusion() const { return std::max(petRef_->fusions().size() - 1, 0); }

int PetData::getStatBase(int stat) const {
  const PetStats& stats = petRef_->stats();
  return toInt(stats.getStatBase(stat) + double(stats.getStatGain(stat)) * (level() - 1));
}

PetBonusStats PetData::bonusesOf(const PetCollection* collection) const {
  return collection ? collection->getPetBonusStats(*petRef_) : PetBonusStats();
}

int PetData::getStatTotal(int stat, const PetCollection* collection, BonusSources flat) const {
  return total(stat, bonusesOf(collection), flat);
}

int PetData::getStatGainTotal(int stat, const PetCollection* collection) const {
  return toInt(growth(stat, bonusesOf(collection)).gain);
}

double PetData::getStatPercTotal(int stat, const PetCollection* collection) const {
  return growth(stat, bonusesOf(collection)).percent;
}

PetData::Growth PetData::growth(int stat, const PetBonusStats& collection) const {
  const Record<PetFusionRef> fusion = fusionRef();
  const Record<PetTrainingRef> training = trainingRef();
  const Record<PetRankRef> rank = rankRef();

  Growth sum;
  for (const PetBonusStats* grown : {static_cast<const PetBonusStats*>(fusion.get()),
                                     static_cast<const PetBonusStats*>(training.get()),
                                     static_cast<const PetBonusStats*>(rank.get())})
    if (grown) {
      sum.gain += grown->getStatGain(stat);
      sum.percent += grown->getStatPerc(stat);
    }
  sum.gain += collection.getStatGain(stat);
  for (const PetBonusStats* added : {&equipmentBonuses_, &setBonuses_, &collection})
    sum.percent += added->getStatPerc(stat);
  return sum;
}

int PetData::total(int stat, const PetBonusStats& collection, BonusSources flat) const {
  const Growth grown = growth(stat, collection);
  return toInt((getStatBase(stat) + grown.gain) * (1 + grown.percent) + getStatBonuses(stat, flat));
}

int PetData::getStatBonuses(int stat, BonusSources sources) const {
  double sum = sources.pet ? statBonus(stat) : 0;
  if (sources.equipment)
    for (const PetBonusStats* added : {&equipmentBonuses_, &setBonuses_})
      sum += added->getStatGain(stat);
  return toInt(sum);
}

int PetData::characterStat(int stat) const {
  const Character* player = Character::current();
  return getStatTotal(stat, player ? player->petCollection() : nullptr);
}

int PetData::getStatMult(int stat, int percent, const PetCollection* collection) const {
  return toInt(double(getStatTotal(stat, collection)) * percent / 100);
}

void PetData::setStatBonus(int stat, int bonus) {
  if (!PetStats::isStat(stat)) return;
  statBonuses_[stat] = bonus;
  dispatch(PetEvent::STATS_CHANGE);
}

int PetData::getStatBonusMax(int stat) const {
  return toInt(getStatBase(stat) * VariableBook::petStatBonusMaxMult());
}

double PetData::powerlevel() const {
  if (std::isnan(powerlevel_)) powerlevel_ = calculatePowerLevel();
  return powerlevel_;
}

double PetData::calculatePowerLevel() const {
  const Character* player = Character::current();
  if (!player) return powerlevel_;
  const PetBonusStats bonuses = bonusesOf(player->petCollection());
  const auto stat = [&](int stat) { return total(stat, bonuses, ALL_BONUSES); };
  return roundHalfUp(std::max(stat(PetStats::STAT_ATTACK), stat(PetStats::STAT_MAGIC)) +
                     stat(PetStats::STAT_ARMOR) / 4.0 + stat(PetStats::STAT_RESIST) / 4.0 +
                     stat(PetStats::STAT_HEALTH) / 9.0 + stat(PetStats::STAT_LUCK) * 0.7);
}

void PetData::setSkillSlots(std::vector<int> slots) {
  state_.skillSlots = std::move(slots);
  dispatch(PetEvent::SKILL_SLOTS_CHANGE);
}

void PetData::setSkillSlot(int slot, int skill) {
  std::vector<int> slots = skillSlots();
  if (setValueAt(slots, slot, skill)) setSkillSlots(std::move(slots));
}

bool PetData::skillIsLocked(int skill) const {
  const Record<PetSkillRef> ref = petRef_->getSkillRef(skill);
  return ref && (ref->levelReq() > level() || ref->trainingReq() > training());
}

bool PetData::skillIsLockedTraining(int skill) const {
  const Record<PetSkillRef> ref = petRef_->getSkillRef(skill);
  return ref && ref->trainingReq() > training();
}

bool PetData::skillIsEquipped(int skill) const {
  return std::ranges::count(skillSlots(), skill) > 0;
}

PetData::Skills PetData::getSkills() const {
  Skills skills;
  for (int id : skillSlots())
    if (Record<PetSkillRef> skill = petRef_->getSkillRef(id)) skills.push_back(std::move(skill));
  return skills;
}

PetData::Skills PetData::getUnequipedSkills() const {
  Skills skills;
  for (const Record<PetSkillRef>& skill : petRef_->skills())
    if (skill && !skillIsEquipped(skill->id())) skills.push_back(skill);
  return skills;
}

PetData::Skills PetData::getKnownSkills() const {
  const auto learnt = [](int required, int reached, int fromTheStart) {
    return required > fromTheStart && reached >= required;
  };
  Skills skills;
  for (const Record<PetSkillRef>& skill : petRef_->skills())
    if (skill &&
        (learnt(skill->levelReq(), level(), 1) || learnt(skill->trainingReq(), training(), 0)))
      skills.push_back(skill);
  return skills;
}

void PetData::setEquipment(EquipmentList equipment) {
  equipment_ = std::move(equipment);
  equipment_.resize(EquipmentRef::typeSize);
  updateEquipmentBonuses();
}

int PetData::getEquipmentSlotUID(int slot) const {
  const Ref<EquipmentData> piece = getEquipmentSlot(slot);
  return piece ? piece->uid() : 0;
}

void PetData::setEquipmentSlot(const Ref<EquipmentData>& piece, int slot) {
  if (slot < 0 || slot >= EquipmentRef::typeSize) return;
  equipment_[slot] = piece;
  sumEquipment();
  updatePowerLevel();
  dispatch(PetEvent::EQUIPMENT_CHANGE);
}

std::vector<int> PetData::getEquipmentUIDs() const {
  std::vector<int> uids;
  for (int slot = 0; slot < EquipmentRef::typeSize; ++slot)
    uids.push_back(getEquipmentSlotUID(slot));
  return uids;
}

bool PetData::hasEquipment(int uid) const {
  return EquipmentData::getEquipmentFromList(equipment_, uid);
}

void PetData::updateEquipmentBonuses() {
  sumEquipment();
  updatePowerLevel();
  dispatch(PetEvent::EQUIPMENT_CHANGE);
}

void PetData::sumEquipment() {
  equipmentBonuses_.clear();
  for (const Ref<EquipmentData>& piece : equipment_)
    if (piece) equipmentBonuses_.addBonuses(piece->bonuses());
  setBonuses_ = EquipmentData::getEquipmentSetBonusStats(equipment_);
}

EquipmentList PetData::getEquippableItems(const EquipmentList& pieces) const {
  std::set<int> worn;
  if (const Character* player = Character::current())
    for (const Ref<PetData>& pet : player->pets())
      for (const Ref<EquipmentData>& piece : pet->equipment())
        if (piece) worn.insert(piece->uid());

  EquipmentList fitting;
  for (const Ref<EquipmentData>& piece : pieces)
    if (piece && !getEquipmentSlot(piece->equipmentRef()->equipmentType()) &&
        petRef_->allowEquipmentSubtype(piece->equipmentRef()->equipmentSubtype()) &&
        !worn.contains(piece->uid()))
      fitting.push_back(piece);
  return fitting;
}

bool PetData::hasEquippableItemSlot(int slot, const EquipmentList& pieces) const {
  return std::ranges::any_of(getEquippableItems(pieces), [=](const Ref<EquipmentData>& piece) {
    return piece->equipmentRef()->equipmentType() == slot;
  });
}

Ref<EquipmentData> PetData::getFirstEquippableItem(const EquipmentList& pieces) const {
  const EquipmentList fitting = getEquippableItems(pieces);
  return fitting.empty() ? nullptr : fitting.front();
}

Record<PetDisplayRef> PetData::getDisplay() const {
  // The returned pointer keeps the record that contains the display alive.
  const Record<SkinRef> skin = skinID() > 0 ? SkinBook::lookup(skinID()) : nullptr;
  if (const auto tier = skin ? skin->getTrainingRef(training()) : nullptr)
    return {tier, &tier->display()};
  // Fall back to the last tier, because the server may know more tiers than the catalogue.
  for (const auto& tier : {trainingRef(), petRef_->getLastTrainingRef()})
    if (tier) return {tier, &tier->display()};
  return nullptr;
}

Rect PetData::getHitbox() const {
  const Record<PetDisplayRef> display = getDisplay();
  return display ? display->hitbox() : Rect{0, 0, 48, 48};
}

AssetPath PetData::getAsset() const {
  const Record<PetDisplayRef> display = getDisplay();
  return display ? display->getAsset() : AssetPath{};
}
AssetPath PetData::getThumbnailAsset() const {
  const Record<PetDisplayRef> display = getDisplay();
  return display ? display->getThumbnailAsset() : AssetPath{};
}
AssetPath PetData::getIconAsset() const {
  const Record<PetDisplayRef> display = getDisplay();
  return display ? display->getIconAsset() : AssetPath{};
}

double PetData::calculateTeamPowerLevel(const PetList& team) {
  double sum = 0;
  for (const Ref<PetData>& pet : team)
    if (pet) sum += pet->calculatePowerLevel();
  return sum;
}

double PetData::calculateTeamAverageLevel(const PetList& team) {
  return average(team, &PetData::level);
}
double PetData::calculateTeamAverageRank(const PetList& team) {
  return average(team, &PetData::rank);
}
double PetData::calculateTeamAverageFusion(const PetList& team) {
  return average(team, &PetData::fusion);
}
double PetData::calculateTeamAverageTraining(const PetList& team) {
  return average(team, &PetData::training);
}
