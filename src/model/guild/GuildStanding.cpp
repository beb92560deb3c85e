/*
 * Combines the player's membership with the guild books to find the reputation level and the daily
 * treasury gold.
 */
#include "model/guild/GuildStanding.h"

#include "es/EsConstants.h"
#include "model/character/CurrentPlayer.h"
#include "model/guild/GuildBuildingBook.h"
#include "model/guild/GuildData.h"
#include "model/guild/GuildReputationBook.h"

int playerReputationLevel() {
  const auto member = player().guildPlayerData();
  return member ? GuildReputationBook::repRef()->getRepLevelForResources(member->resourcesDonated)
                : 1;
}

int calculateTreasuryGold(int treasuryLevel) {
  // GuildBuildingBook::init must have run, because its fallback building isn't a treasury and the
  // cast would give null.
  const auto treasury = std::dynamic_pointer_cast<const GuildBuildingTreasuryRef>(
      GuildBuildingBook::lookup(GuildBuildingRef::GUILD_BUILDING_TREASURY));
  // The lower level counts: a level 5 treasury pays a player of reputation 3 as level 3.
  return treasury->getPayoutForLevel(std::min(treasuryLevel, playerReputationLevel()));
}

void noteTreasuryCollect(const ServerObject& message) {
  const auto member = player().guildPlayerData();
  if (!member) return;
  member->lastTreasuryCollect =
      message.getNumber(EsConstants::GUILD_TREASURY_LAST_COLLECT, member->lastTreasuryCollect);
  if (player().guildData()) player().dispatch(CharacterEvent::GUILD_CHANGE);
}
