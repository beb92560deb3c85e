#pragma once

#include <cmath>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "model/character/CharacterEvent.h"
#include "model/character/Refill.h"
#include "model/item/Inventory.h"
#include "runtime/display/Events.h"

class Achievements;
class BattlefieldData;
class Bundles;
class Conversation;
class DALCEvent;
class ElementalBoostData;
class EquipmentData;
class FriendData;
class GuildBuildingData;
class Jobs;
class PetCollection;
class PetData;
class PetTeam;
class StarLevelData;
class StarterPacks;
class TimedModifierData;
class TutorialRailManager;
class VideoOffers;
class Zones;
struct ChatData;
struct GameModifier;
struct GuildData;
struct GuildPlayerData;
struct QuestlineData;
struct RequestData;

// Declares a value that is only kept here, with its first value behind.
#define VALUE(type, getter, setter, ...)    \
 private:                                   \
  type getter##_{__VA_ARGS__};              \
                                            \
 public:                                    \
  type getter() const { return getter##_; } \
  void setter(type value) { getter##_ = std::move(value); }
// Declares a value whose changes are told.
#define NEWS(type, getter, setter, event)   \
 private:                                   \
  type getter##_{};                         \
                                            \
 public:                                    \
  type getter() const { return getter##_; } \
  void setter(type value) {                 \
    getter##_ = std::move(value);           \
    dispatch(event);                        \
  }
// Declares a resource that refills.
#define REFILL(getter, setter, clock, setClock, secondsLeft)        \
 private:                                                           \
  Refill getter##_;                                                 \
                                                                    \
 public:                                                            \
  int getter() const { return getter##_.amount(); }                 \
  void setter(int value) { getter##_.setAmount(value); }            \
  double clock() const { return getter##_.milliseconds(); }         \
  void setClock(double value) { getter##_.setMilliseconds(value); } \
  int secondsLeft() const { return getter##_.seconds(); }

// The record of the player who is logged in. Everything in it comes from the server and is kept up
// to date by whoever hears news. Most changes raise one of the events of CharacterEvent, or else
// event::change.
class Character : public Dispatcher {
  using Equipment = std::vector<Ref<EquipmentData>>;
  using Pets = std::vector<Ref<PetData>>;
  using TimedModifiers = std::vector<Record<TimedModifierData>>;

 public:
  Character(int id, std::string name);
  ~Character() override;
  // From the answer to a log-in. Throws when it lacks what a record needs.
  static Ref<Character> fromEsObject(const ServerObject& answer);

  // The player who is logged in. There is none before, nor while the answer to a log-in is read.
  static Character* current();
  static void setCurrent(Character* player);

  int id() const { return id_; }
  NEWS(std::string, name, setName, CharacterEvent::NAME_CHANGE)
  NEWS(std::string, userName, setUserName, event::change)  // on the game server, as in battles
  VALUE(std::string, playerID, setPlayerID)                // public; the player may change it
  NEWS(int, rating, setRating, event::change)
  VALUE(bool, moderator, setModerator)
  VALUE(bool, admin, setAdmin)
  VALUE(bool, adminLoggedIn, setAdminLoggedIn)  // has given the staff password as well

  // Level and currencies
  static int getLevelBPs(int level);  // the battle points at which a level is reached
  int bps() const { return bps_; }
  void setBps(int bps);  // may raise the level, never lowers it
  NEWS(int, level, setLevel, CharacterEvent::LEVEL_CHANGE)
  NEWS(int, gold, setGold, event::change)
  NEWS(int, credits, setCredits, event::change)
  NEWS(int, exp, setExp, CharacterEvent::EXP_CHANGE)  // won, but not yet given to pets
  NEWS(int, numSpins, setNumSpins, CharacterEvent::SPIN_CHANGE)
  NEWS(int, numFreeSpins, setNumFreeSpins, CharacterEvent::SPIN_CHANGE)
  // News of both is to be set in this order: the amount, then the clock.
  REFILL(energy, setEnergy, energyMilliseconds, setEnergyMilliseconds, energySeconds)
  REFILL(tokens, setTokens, tokenMilliseconds, setTokenMilliseconds, tokenSeconds)
  REFILL(tickets, setTickets, ticketMilliseconds, setTicketMilliseconds, ticketSeconds)
  REFILL(bossTickets, setBossTickets, bossTicketMilliseconds, setBossTicketMilliseconds,
         bossTicketSeconds)
  double spinMilliseconds() const { return spinClock_.now(); }
  void setSpinMilliseconds(double milliseconds);

  // Items: pets, pieces of equipment, currencies and the stacks of everything else
  int getItemQty(const Record<ItemRef>& item) const;  // 0 for none
  // Changes what there is; makes no new stack.
  void setItemQty(const Record<ItemRef>& item, int qty);
  // A pet or a piece of equipment has to come as a PetData or EquipmentData of its own.
  void addItem(const Ref<ItemData>& item);
  void addItems(const ItemList& items);
  // For what is counted. Pets and pieces go by their uids.
  void removeItem(const ItemData& item);
  bool canAddItem(const Record<ItemRef>& item, int count = 1) const;
  const Inventory& inventory() const { return inventory_; }
  Inventory& inventory() { return inventory_; }

  // Pets. A search gives the first one, or none.
  const Pets& pets() const { return pets_; }
  Ref<PetData> getPet(int uid) const;
  Ref<PetData> getPetByID(int petId) const;
  Ref<PetData> getEquippedPet(int equipmentUID) const;
  void addPet(const Ref<PetData>& pet);
  // A pet that is new or has grown may be fully fused, and may complete a collection, which makes
  // the others stronger too.
  void recordGrowth(const Ref<PetData>& pet);
  PetCollection* petCollection() const;  // none only while the record is read
  void setPetCollection(const Ref<PetCollection>& collection);
  // The kinds of pets of which the player has brought one to its last fusion step.
  const std::vector<int>& maxFusionPets() const { return maxFusionPets_; }
  void addMaxFusionPet(int petId);
  int futureShardDust() const;  // what their spare shards would give

  const Equipment& equipment() const { return equipment_; }
  Ref<EquipmentData> getEquipment(int uid) const;
  void removeEquipment(int uid, bool tell = true);
  void dispatchEquipmentChange() { dispatch(CharacterEvent::EQUIPMENT_CHANGE); }

  // Teams, by the kinds of PetTeam
  const std::vector<Ref<PetTeam>>& teams() const { return teams_; }
  Ref<PetTeam> getTeam(int kind);  // made when there is none
  void addTeam(const Ref<PetTeam>& team);
  Ref<PetTeam> getTeamForBattleType(int battleType);
  Pets getTeamList(int kind);
  // Takes over the team in which the server has put a new pet, if the answer names one.
  void checkAutoAssignPet(const ServerObject& answer);
  VALUE(int, teamsMax, setTeamsMax)

  // Campaign, jobs and daily rewards
  VALUE(int, zoneID, setZoneID)
  VALUE(int, zoneDifficulty, setZoneDifficulty)
  VALUE(int, nodeID, setNodeID)  // the node being entered
  VALUE(std::shared_ptr<Zones>, zones, setZones)
  VALUE(Record<StarLevelData>, starLevelData, setStarLevelData)
  VALUE(int, lastStarLevelClaimed, setLastStarLevelClaimed)
  NEWS(std::shared_ptr<Jobs>, jobs, setJobs, CharacterEvent::JOB_CHANGE)
  VALUE(std::vector<std::shared_ptr<QuestlineData>>, questlines, setQuestlines)
  // Nothing changes for an object without questlines.
  void setQuestlinesFromEsObject(const ServerObject& object);
  std::shared_ptr<QuestlineData> getQuestlineDataByQuestlineID(int id) const;
  VALUE(int, daily, setDaily)                // the day on the track of daily rewards
  VALUE(int, dailyOneWeek, setDailyOneWeek)  // 0 on the track of the first week
  VALUE(double, dailyTime, setDailyTime, NAN)
  VALUE(double, dailyJobUpdateTime, setDailyJobUpdateTime, NAN)
  VALUE(std::shared_ptr<Achievements>, achievements, setAchievements)
  TutorialRailManager* railManager() const;

  // Battles
  VALUE(double, battleSpeed, setBattleSpeed, 1)  // the factor on every time
  NEWS(bool, inQueue, setInQueue, CharacterEvent::QUEUE_CHANGE)
  NEWS(std::shared_ptr<BattlefieldData>, battlefieldData, setBattlefieldData, event::change)

  // Boosts in force
  NEWS(TimedModifiers, timedModifiers, setTimedModifiers, CharacterEvent::TIMED_MODIFIER_CHANGE)
  // Those of the player that change any of the same things, run out or not.
  TimedModifiers getTimedModifiersWithMatchingModifiers(
      const std::vector<GameModifier>& modifiers) const;
  const std::vector<ElementalBoostData>& elementalBoosts() const { return elementalBoosts_; }
  // Keeps those that have not expired, the one that lasts longest first.
  void setElementalBoosts(std::vector<ElementalBoostData> boosts);

  // Guild
  const std::shared_ptr<GuildData>& guildData() const { return guildData_; }  // may be none
  void setGuildData(std::shared_ptr<GuildData> guild, std::shared_ptr<GuildPlayerData> member);
  // None for a building that can't be upgraded.
  Ref<GuildBuildingData> getGuildBuildingData(int type);
  VALUE(std::shared_ptr<GuildPlayerData>, guildPlayerData, setGuildPlayerData)

  // Friends and chat. Nobody is in a list twice.
  const std::vector<Ref<FriendData>>& friends() const { return friends_; }
  Ref<FriendData> getFriendData(int charID) const;
  void addFriendData(const Ref<FriendData>& data);
  void removeFriendData(int charID);
  void setFriendOnline(int charID, bool online);
  const std::vector<RequestData>& requests() const { return requests_; }
  void addRequestData(const RequestData& request);
  void removeRequestData(int charID);
  const std::vector<ChatData>& chatIgnores() const { return chatIgnores_; }
  const ChatData* getChatData(int charID) const;
  void addChatData(const ChatData& entry);
  void removeChatData(int charID);
  Ref<Conversation> getConversation(int charID) const;
  Ref<Conversation> addConversation(const Ref<Conversation>& conversation);
  Ref<Conversation> conversationWith(int charID, const std::string& name);  // begun now if need be
  VALUE(bool, globalChatEnabled, setGlobalChatEnabled)
  VALUE(bool, friendRequestsEnabled, setFriendRequestsEnabled)
  VALUE(int, chatChannel, setChatChannel)
  VALUE(double, chatMuteTime, setChatMuteTime, NAN)

  // Shop
  VALUE(int, vipLevel, setVipLevel)
  NEWS(int, vipCurrentExperience, setVipCurrentExperience, CharacterEvent::VIP_EXPERIENCE_GAINED)
  void checkVIP(const ServerObject& answer);
  VALUE(std::shared_ptr<Bundles>, bundles, setBundles)  // none until the server has told
  VALUE(std::shared_ptr<StarterPacks>, starterPacks, setStarterPacks)
  VideoOffers& videoOffers() const { return *videoOffers_; }

  VALUE(double, createTime, setCreateTime, NAN)
  VALUE(double, lastLoginTime, setLastLoginTime, NAN)
  // For staff, as the server told them at the log-in.
  VALUE(std::vector<std::string>, serverWarnings, setServerWarnings)
  VALUE(std::string, serverException, setServerException)

 private:
  void read(const ServerObject& answer);
  void readTeams(const ServerObject& answer);
  bool putTeam(const Ref<PetTeam>& team);
  void onAchievements(DALCEvent& message);

  int id_, bps_ = 0;
  RefillClock spinClock_;
  Inventory inventory_;
  Equipment equipment_;
  Pets pets_;
  Ref<PetCollection> petCollection_;
  std::vector<int> maxFusionPets_;
  std::vector<Ref<PetTeam>> teams_;
  Ref<TutorialRailManager> railManager_;
  std::vector<ElementalBoostData> elementalBoosts_;
  std::shared_ptr<GuildData> guildData_;
  std::map<int, Ref<GuildBuildingData>> guildBuildings_;
  std::vector<Ref<FriendData>> friends_;
  std::vector<RequestData> requests_;
  std::vector<ChatData> chatIgnores_;
  std::vector<Ref<Conversation>> conversations_;
  std::shared_ptr<VideoOffers> videoOffers_;
};

#undef VALUE
#undef NEWS
#undef REFILL
