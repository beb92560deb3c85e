/*
 * Reads the boss gauntlets from their XML book and creates the boss of a team, whose strength
 * follows from the averages of that team.
 */
#include "model/bosspvp/BossPvPEventBook.h"

#include "model/pet/PetBook.h"
#include "runtime/core/Numbers.h"

using namespace XMLReader;

BossPvPEventRef::BossPvPEventRef(const pugi::xml_node& event)
    : PvPEventRef(event, EVENT_TYPE_BOSS_PVP),
      bossID_(integer(event, "bossID")),
      skillSlots_(ids(event, "skillSlots")),
      bossLevelMult_(real(event, "bossLevelMult")),
      bossScaleAmount_(real(event, "bossScale", 1)) {}

// Rank, fusion and training are the team's plain averages. Only the level is scaled, before it
// becomes an int: an average level of 40 with a multiplier of 1.5 gives 60.
Ref<PetData> BossPvPEventRef::createBoss(const PetList& team) const {
  const Record<PetRef> pet = PetBook::lookup(bossID_);
  if (!pet) return nullptr;
  return make<PetData>(
      pet, PetState{.name = pet->name(),
                    .rank = toInt(PetData::calculateTeamAverageRank(team)),
                    .fusion = toInt(PetData::calculateTeamAverageFusion(team)),
                    .training = toInt(PetData::calculateTeamAverageTraining(team)),
                    .level = toInt(PetData::calculateTeamAverageLevel(team) * bossLevelMult_),
                    .skillSlots = skillSlots_});
}

void BossPvPEventBook::init() {
  build(elements(XMLBook::getXML("BossPvPEventBook.xml"), "events", "event"));
}
