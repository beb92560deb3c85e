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

// Declares a value that doesn't dispatch an event. The last argument is its initial value.
#define VALUE(type, getter, setter, ...)    \
 private:                                   \
  type getter##_{__VA_ARGS__};              \
                                            \
 public:                                    \
  type getter() const { return getter##_; } \
  void setter(type value) { getter##_ = std::move(value); }
// Declares a value that dispatches `event` when it is set.
#define OBSERVED(type, getter, setter, event) \
 private:                                     \
  type getter##_{};                           \
                                              \
 public:                                      \
  type getter() const { return getter##_; }   \
  void setter(type value) {                   \
    getter##_ = std::move(value);             \
    dispatch(event);                          \
  }
// Declares a resource that refills over time.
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

// The player who is logged in. All data comes from the server. Most setters dispatch a
// CharacterEvent or event::change.
class Character : public Dispatcher {
  using Equipment = std::vector<Ref<EquipmentData>>;
  using Pets = std::vector<Ref<PetData>>;
  using TimedModifiers = std::vector<Record<TimedModifierData>>;

 public:
  Character(int id, std::string name);
  ~Character() override;
  // Reads the answer to a login request. Throws if required data is missing.
  static Ref<Character> fromEsObject(const ServerObject& answer);

  // Returns the player who is logged in, or null if nobody is.
  static Character* current();
  static void setCurrent(Character* player);

  int id() const { return id_; }
  OBSERVED(std::string, name, setName, CharacterEvent::NAME_CHANGE)
  OBSERVED(std::string, userName, setUserName, event::change)  // identifies the player in battles
  VALUE(std::string, playerID, setPlayerID)  // public id, which the player can change
  OBSERVED(int, rating, setRating, event::change)
  VALUE(bool, moderator, setModerator)
  VALUE(bool, admin, setAdmin)
  VALUE(bool, adminLoggedIn, setAdminLoggedIn)  // whether the staff password was entered

  // Level and currencies
  static int getLevelBPs(int level);  // battle points needed for a level
  int bps() const { return bps_; }
  void setBps(int bps);  // may raise the level but never lowers it
  OBSERVED(int, level, setLevel, CharacterEvent::LEVEL_CHANGE)
  OBSERVED(int, gold, setGold, event::change)
  OBSERVED(int, credits, setCredits, event::change)
  OBSERVED(int, exp, setExp, CharacterEvent::EXP_CHANGE)  // experience not yet given to pets
  OBSERVED(int, numSpins, setNumSpins, CharacterEvent::SPIN_CHANGE)
  OBSERVED(int, numFreeSpins, setNumFreeSpins, CharacterEvent::SPIN_CHANGE)
  // Set the amount before the clock, because setting the clock restarts the countdown.
  REFILL(energy, setEnergy, energyMilliseconds, setEnergyMilliseconds, energySeconds)
  REFILL(tokens, setTokens, tokenMilliseconds, setTokenMilliseconds, tokenSeconds)
  REFILL(tickets, setTickets, ticketMilliseconds, setTicketMilliseconds, ticketSeconds)
  REFILL(bossTickets, setBossTickets, bossTicketMilliseconds, setBossTicketMilliseconds,
         bossTicketSeconds)
  double spinMilliseconds() const { return spinClock_.now(); }
  void setSpinMilliseconds(double milliseconds);

  // Items of all types, including pets, equipment and currencies
  int getItemQty(const Record<ItemRef>& item) const;
  // Sets the quantity of a currency, or of an item that the player already has.
  void setItemQty(const Record<ItemRef>& item, int qty);
  // Pets and equipment must be passed as PetData and EquipmentData.
  void addItem(const Ref<ItemData>& item);
  void addItems(const ItemList& items);
  // Don't use this for pets or equipment, which are identified by their uid.
  void removeItem(const ItemData& item);
  bool canAddItem(const Record<ItemRef>& item, int count = 1) const;
  const Inventory& inventory() const { return inventory_; }
  Inventory& inventory() { return inventory_; }

  const Pets& pets() const { return pets_; }
  // These functions return the first matching pet, or null.
  Ref<PetData> getPet(int uid) const;
  Ref<PetData> getPetByID(int petId) const;
  Ref<PetData> getEquippedPet(int equipmentUID) const;
  void addPet(const Ref<PetData>& pet);
  // Updates the pet collection and the list of fully fused pets. Call this after upgrading a pet.
  void recordGrowth(const Ref<PetData>& pet);
  PetCollection* petCollection() const;  // null only while the login data is being read
  void setPetCollection(const Ref<PetCollection>& collection);
  // Returns the ids of the player's fully fused pets.
  const std::vector<int>& maxFusionPets() const { return maxFusionPets_; }
  void addMaxFusionPet(int petId);
  // Returns the amount of fusion dust that the player would get for the shards of fully fused pets.
  int futureShardDust() const;

  const Equipment& equipment() const { return equipment_; }
  Ref<EquipmentData> getEquipment(int uid) const;
  void removeEquipment(int uid, bool notify = true);
  void dispatchEquipmentChange() { dispatch(CharacterEvent::EQUIPMENT_CHANGE); }

  // Teams. `kind` is a PetTeam constant such as PetTeam::TYPE_ATTACK.
  const std::vector<Ref<PetTeam>>& teams() const { return teams_; }
  Ref<PetTeam> getTeam(int kind);  // creates the team if it doesn't exist
  void addTeam(const Ref<PetTeam>& team);
  Ref<PetTeam> getTeamForBattleType(int battleType);
  Pets getTeamList(int kind);
  // Updates a team from the answer, if it contains one.
  void checkAutoAssignPet(const ServerObject& answer);
  VALUE(int, teamsMax, setTeamsMax)

  // Campaign, jobs and daily rewards
  VALUE(int, zoneID, setZoneID)
  VALUE(int, zoneDifficulty, setZoneDifficulty)
  VALUE(int, nodeID, setNodeID)  // node that the player is entering
  VALUE(std::shared_ptr<Zones>, zones, setZones)
  VALUE(Record<StarLevelData>, starLevelData, setStarLevelData)
  VALUE(int, lastStarLevelClaimed, setLastStarLevelClaimed)
  OBSERVED(std::shared_ptr<Jobs>, jobs, setJobs, CharacterEvent::JOB_CHANGE)
  VALUE(std::vector<std::shared_ptr<QuestlineData>>, questlines, setQuestlines)
  // Does nothing if the object contains no questlines.
  void setQuestlinesFromEsObject(const ServerObject& object);
  std::shared_ptr<QuestlineData> getQuestlineDataByQuestlineID(int id) const;
  VALUE(int, daily, setDaily)                // current day of the daily rewards
  VALUE(int, dailyOneWeek, setDailyOneWeek)  // 0 during the first week
  VALUE(double, dailyTime, setDailyTime, NAN)
  VALUE(double, dailyJobUpdateTime, setDailyJobUpdateTime, NAN)
  VALUE(std::shared_ptr<Achievements>, achievements, setAchievements)
  TutorialRailManager* railManager() const;

  // Battles
  VALUE(double, battleSpeed, setBattleSpeed, 1)  // factor for all durations in battles
  OBSERVED(bool, inQueue, setInQueue, CharacterEvent::QUEUE_CHANGE)
  OBSERVED(std::shared_ptr<BattlefieldData>, battlefieldData, setBattlefieldData, event::change)

  // Active boosts
  OBSERVED(TimedModifiers, timedModifiers, setTimedModifiers, CharacterEvent::TIMED_MODIFIER_CHANGE)
  // Returns the player's potions that share an effect with `modifiers`, including expired ones.
  TimedModifiers getTimedModifiersWithMatchingModifiers(
      const std::vector<GameModifier>& modifiers) const;
  const std::vector<ElementalBoostData>& elementalBoosts() const { return elementalBoosts_; }
  // Stores the boosts that haven't expired, sorted by expiration date with the latest first.
  void setElementalBoosts(std::vector<ElementalBoostData> boosts);

  // The player's guild, or null.
  const std::shared_ptr<GuildData>& guildData() const { return guildData_; }
  void setGuildData(std::shared_ptr<GuildData> guild, std::shared_ptr<GuildPlayerData> member);
  // Returns null if the building can't be upgraded.
  Ref<GuildBuildingData> getGuildBuildingData(int type);
  VALUE(std::shared_ptr<GuildPlayerData>, guildPlayerData, setGuildPlayerData)

  // Friends and chat. Each list contains a character at most once.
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
  Ref<Conversation> conversationWith(int charID, const std::string& name);  // created if necessary
  VALUE(bool, globalChatEnabled, setGlobalChatEnabled)
  VALUE(bool, friendRequestsEnabled, setFriendRequestsEnabled)
  VALUE(int, chatChannel, setChatChannel)
  VALUE(double, chatMuteTime, setChatMuteTime, NAN)

  // Shop
  VALUE(int, vipLevel, setVipLevel)
  OBSERVED(int, vipCurrentExperience, setVipCurrentExperience,
           CharacterEvent::VIP_EXPERIENCE_GAINED)
  void checkVIP(const ServerObject& answer);
  VALUE(std::shared_ptr<Bundles>, bundles, setBundles)  // null until received from the server
  VALUE(std::shared_ptr<StarterPacks>, starterPacks, setStarterPacks)
  VideoOffers& videoOffers() const { return *videoOffers_; }

  VALUE(double, createTime, setCreateTime, NAN)
  VALUE(double, lastLoginTime, setLastLoginTime, NAN)
  // Warnings for staff, sent by the server when the player logs in.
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
#undef OBSERVED
#undef REFILL
