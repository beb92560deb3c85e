/*
 * Builds the player from the server's answer to a login. fromEsObject() creates the object with
 * its id and name, lets read() fill in the rest, and then subscribes it to achievement updates.
 * read() assigns plain fields directly, so that no change events go out for them, and uses setters
 * where they do more than store, such as dropping expired boosts or starting countdowns. Later
 * steps use earlier results: readTeams() needs teamsMax_, for example. The result isn't made the
 * current player here.
 */
#include "dalcs/AchievementDALC.h"
#include "es/EsConstants.h"
#include "es/Lists.h"
#include "model/achievements/Achievements.h"
#include "model/bundles/Bundles.h"
#include "model/character/Character.h"
#include "model/chat/ChatData.h"
#include "model/friend/FriendData.h"
#include "model/guild/GuildData.h"
#include "model/item/ElementalBoostBook.h"
#include "model/item/TimedModifierBook.h"
#include "model/job/Jobs.h"
#include "model/pet/PetCollection.h"
#include "model/pet/PetData.h"
#include "model/pet/PetTeam.h"
#include "model/starLevel/StarLevelBook.h"
#include "model/starterPack/StarterPacks.h"
#include "model/tutorial/TutorialRailManager.h"
#include "model/zone/Zones.h"
#include "utility/Dates.h"

using namespace EsConstants;

Ref<Character> Character::fromEsObject(const ServerObject& answer) {
  // Forget the previous player first. Otherwise, the power of the pets could include bonuses of
  // that player's collection.
  setCurrent(nullptr);
  const auto player =
      make<Character>(answer.getInteger(CHARACTER_ID), answer.getString(CHARACTER_NAME));
  // If this throws because required data is missing, nobody is logged in: the current player is
  // already null and the new one isn't returned.
  player->read(answer);
  // Subscribes only after reading, so that achievements_ is already set when the first update
  // arrives.
  AchievementDALC::on(AchievementDALCEvent::UPDATE_ACHIEVEMENT, player.get(),
                      &Character::onAchievements);
  return player;
}

// The order matters. Equipment must be read before the pets that wear it, and amounts must be set
// before the clocks that refill them.
void Character::read(const ServerObject& answer) {
  const auto integer = [&](std::string_view key) { return answer.getInteger(key); };
  const auto date = [&](std::string_view key) {
    return Util::parseServerDate(answer.getString(key));
  };

  setBps(integer(CHARACTER_BPS));
  // Replaces the level that setBps() has calculated.
  level_ = std::max(integer(CHARACTER_LEVEL), 0);
  rating_ = integer(CHARACTER_RATING);
  gold_ = integer(CHARACTER_GOLD);
  credits_ = integer(CHARACTER_CREDITS);
  exp_ = integer(CHARACTER_EXP);
  zoneID_ = integer(CHARACTER_ZONE_ID);
  zoneDifficulty_ = integer(CHARACTER_ZONE_DIFFICULTY);
  teamsMax_ = integer(CHARACTER_TEAMS_MAX);
  moderator_ = answer.getBoolean(CHARACTER_MODERATOR);
  admin_ = answer.getBoolean(CHARACTER_ADMIN);
  userName_ = answer.getString(CHARACTER_USERNAME);
  playerID_ = answer.getString(CHARACTER_PLAYER_ID);
  numSpins_ = integer(CHARACTER_NUM_SPINS);
  numFreeSpins_ = integer(CHARACTER_NUM_FREE_SPINS);
  daily_ = integer(CHARACTER_DAILY);
  dailyOneWeek_ = integer(CHARACTER_DAILY_ONE_WEEK);
  createTime_ = date(CHARACTER_CREATE_TIME);
  dailyTime_ = date(CHARACTER_DAILY_TIME);
  chatMuteTime_ = date(CHARACTER_CHAT_MUTE_TIME);
  dailyJobUpdateTime_ = date(CHARACTER_LAST_DAILY_JOB_UPDATE);
  lastLoginTime_ = date(CHARACTER_LAST_LOGIN);
  chatChannel_ = integer(CHARACTER_CHAT_CHANNEL);
  // The server's value is a speed, but battleSpeed_ is a factor for durations, so it is inverted:
  // 2 gives 0.5, which halves them. Values below 1 count as 1, which also rules out a division by
  // zero.
  battleSpeed_ = 1.0 / std::max(integer(CHARACTER_BATTLE_SPEED), 1);
  globalChatEnabled_ = answer.getBoolean(CHARACTER_GLOBAL_CHAT_ENABLED);
  friendRequestsEnabled_ = answer.getBoolean(CHARACTER_FRIEND_REQUESTS_ENABLED);

  inventory_ = Inventory::fromEsObject(answer);
  equipment_ = readList(answer, CHARACTER_EQUIPMENT, EquipmentData::fromEsObject);
  pets_ = readList(answer, CHARACTER_PETS, [this](const ServerObject& object) {
    return PetData::fromEsObject(object, &equipment_);
  });
  // recordGrowth() doesn't fit here, because it also updates the pet collection, which is still
  // null at this point.
  for (const Ref<PetData>& pet : pets_)
    if (pet->fusion() == pet->getMaxFusion()) addMaxFusionPet(pet->petID());
  readTeams(answer);

  friends_ = readList(answer, CHARACTER_FRIENDS, FriendData::fromEsObject);
  requests_ = readList(answer, CHARACTER_REQUESTS, RequestData::fromEsObject);
  chatIgnores_ = readList(answer, CHARACTER_CHAT_IGNORES, ChatData::fromEsObject);

  zones_ = std::make_shared<Zones>(readList(answer, CHARACTER_ZONES, ZoneData::fromEsObject));
  // The lookup receives a half-read player, so it can rely only on fields that are assigned above.
  starLevelData_ = StarLevelBook::lookupByCharacter(*this);
  lastStarLevelClaimed_ = StarLevelBook::bounded(integer(STAR_LAST_LEVEL_CLAIMED));
  jobs_ = std::make_shared<Jobs>(Jobs::activeJobsFromEsObject(answer),
                                 Jobs::completeJobsFromEsObject(answer));
  setQuestlinesFromEsObject(answer);
  achievements_ = std::make_shared<Achievements>(Achievements::achievesFromEsObject(answer));

  timedModifiers_ = TimedModifierData::listFromEsObject(answer);
  setElementalBoosts(ElementalBoostData::listFromEsObject(answer));
  setGuildData(GuildData::fromEsObject(answer), GuildPlayerData::fromEsObject(answer));
  setPetCollection(PetCollection::fromEsObject(answer));
  vipLevel_ = answer.getInteger(CHARACTER_VIP_LEVEL, 0);
  checkVIP(answer);
  starterPacks_ = std::make_shared<StarterPacks>(StarterPacks::fromEsObject(answer));
  starterPacks_->updateFromEsob(answer);
  bundles_ = Bundles::fromEsObject(answer);
  if (bundles_) bundles_->updateFromEsob(answer);
  if (answer.has(SERVER_WARNINGS)) serverWarnings_ = answer.getStrings(SERVER_WARNINGS);
  serverException_ = answer.getString(SERVER_EXCEPTION, "");

  // Setting a clock adds the points that are already due. With 3 of 5 points, a cooldown of 60
  // seconds and a clock of 10000, the clock setter raises the amount to 4 and moves the clock to
  // -50000, so 50 seconds remain. Setting the amount afterwards would put it back to 3.
  setEnergy(integer(CHARACTER_ENERGY));
  setTokens(integer(CHARACTER_TOKENS));
  setTickets(integer(CHARACTER_TICKETS));
  setBossTickets(answer.getInteger(CHARACTER_BOSS_TICKETS, 0));
  setSpinMilliseconds(answer.getNumber(CHARACTER_SPIN_MILLISECONDS));
  setEnergyMilliseconds(answer.getNumber(CHARACTER_ENERGY_MILLISECONDS));
  setTokenMilliseconds(answer.getNumber(CHARACTER_TOKEN_MILLISECONDS));
  setTicketMilliseconds(answer.getNumber(CHARACTER_TICKET_MILLISECONDS));
  setBossTicketMilliseconds(answer.getNumber(CHARACTER_BOSS_TICKET_MILLISECONDS, 0));
  railManager_ = make<TutorialRailManager>(answer);
}

void Character::readTeams(const ServerObject& answer) {
  for (const ServerObject& team : answer.getObjects(CHARACTER_TEAMS))
    putTeam(PetTeam::fromEsObject(team));

  // Add a default team for each team that the player may have but hasn't saved yet.
  while (std::ssize(teams_) < teamsMax_) {
    // The current size selects the next default: with two saved teams and a limit of 4, this
    // passes 2 and then 3. A team that isn't added leaves the size unchanged, so without the
    // return the loop would never end.
    const bool added = putTeam(PetTeam::createDefault(std::ssize(teams_)));
    if (!added) return;  // the server allows more teams than the game
  }
}
