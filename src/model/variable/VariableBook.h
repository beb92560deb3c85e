#pragma once

#include <functional>
#include <string>
#include <vector>

#include "model/xml/XMLReader.h"

using VariableReader = std::function<void(const pugi::xml_node& variables)>;
std::vector<VariableReader>& variableReaders();

// A variable that is called like a function, for example VariableBook::energyMax(). It is 0, empty
// or false until the static data has been loaded.
template <class T>
class Variable {
 public:
  explicit Variable(const char* name) {
    variableReaders().push_back([this, name](const pugi::xml_node& variables) {
      if constexpr (std::is_same_v<T, int>)
        value_ = XMLReader::integer(variables, name);
      else if constexpr (std::is_same_v<T, double>)
        value_ = XMLReader::real(variables, name);
      else if constexpr (std::is_same_v<T, bool>)
        value_ = XMLReader::flag(variables, name);
      else if constexpr (std::is_same_v<T, std::string>)
        value_ = XMLReader::content(variables.child(name));
      else if constexpr (std::is_same_v<T, std::vector<int>>)
        value_ = XMLReader::integers(variables, name);
      else
        value_ = XMLReader::texts(variables, name);
    });
  }
  Variable(const Variable&) = delete;

  const T& operator()() const { return value_; }

 private:
  T value_{};
};

// Settings with which the server configures the game.
class VariableBook {
  using Integers = std::vector<int>;
  using Texts = std::vector<std::string>;

 public:
  static void init();

  // Currencies that refill over time. Cooldowns are in milliseconds per point.
  static inline Variable<int> energyMax{"energyMax"}, energyCooldown{"energyCooldown"};
  static inline Variable<int> tokenMax{"tokenMax"}, tokenCooldown{"tokenCooldown"};
  static inline Variable<int> ticketMax{"ticketMax"}, ticketCooldown{"ticketCooldown"};
  static int bossTicketMax();  // same as ticketMax() by default
  static inline Variable<int> pvpEventBattleTickets{"pvpEventBattleTickets"};
  static inline Variable<int> lowEnergy{"lowEnergy"};

  // Pets and teams
  static inline Variable<int> petTeamSize{"petTeamSize"}, teamsMax{"teamsMax"};
  static inline Variable<int> petDuplicateMax{"petDuplicateMax"};  // maximum copies of a pet
  static inline Variable<double> petStatBonusMaxMult{"petStatBonusMaxMult"};
  static inline Variable<int> skillSlots{"skillSlots"};

  // Equipment upgrades. A sacrificed piece adds its quality times the multiplier, limited to the
  // minimum and maximum below.
  static inline Variable<double> equipmentUpgradeMult{"equipmentUpgradeMult"};
  static inline Variable<double> equipmentUpgradeBonusMult{"equipmentUpgradeBonusMult"};
  static inline Variable<int> equipmentUpgradeValueMin{"equipmentUpgradeValueMin"};
  static inline Variable<int> equipmentUpgradeValueMax{"equipmentUpgradeValueMax"};
  static inline Variable<int> upgradeCost{"upgradeCost"};

  // Content
  static inline Variable<std::string> loadingTag{"loadingTag"};  // changing it reloads all content
  static std::string season();                                   // a Seasonal constant

  // Guilds, friends and chat
  static inline Variable<int> guildInitialChars{"guildInitialChars"};
  static inline Variable<int> guildCreateCost{"guildCreateCost"};
  static inline Variable<Integers> guildRecruitmentStars{"guildRecruitmentStars"};
  static int getGuildRecruitmentStars(int index);
  static int guildRecruitmentStarsCount();
  static inline Variable<int> maxGuildAnnouncement{"maxGuildAnnouncement"};
  static inline Variable<int> friendsMax{"friendsMax"};
  static inline Variable<bool> chatEnabled{"chatEnabled"};
  static inline Variable<std::string> chatAgeConfirm{"chatAgeConfirm"};  // may be empty
  static inline Variable<std::string> chatAgeDoubleConfirm{"chatAgeDoubleConfirm"};
  static inline Variable<std::string> chatTermsOfService{"chatTermsOfService"};
  static inline Variable<Texts> chatChannels{"chatChannels"};
  static inline Variable<Integers> chatMuteSeconds{"chatMuteSeconds"};
  static inline Variable<Texts> chatMuteReasons{"chatMuteReasons"};
  static std::string getChatMuteReason(int index);

  // Ids of records with a special role
  static inline Variable<int> notificationBundleID{"notificationBundleID"};    // the daily free bag
  static inline Variable<int> completeAllTasksJobID{"completeAllTasksJobID"};  // a daily task
  static inline Variable<int> rateGameZoneComplete{"rateGameZoneComplete"};
  static inline Variable<int> autoPlayUnlock{"autoPlayUnlock"};  // id of a node
  static inline Variable<Integers> notificationRetentionSeconds{"notificationRetentionSeconds"};

  // Arena and fusion-dust store
  static inline Variable<int> arenaPetCooldoownCost{"arenaPetCooldoownCost"};
  static inline Variable<Integers> arenaRepickCost{"arenaRepickCost"};
  static int getArenaRepickCost(int repicks);
  static inline Variable<Texts> arenaBackgroundPool{"arenaBackgroundPool"};
  static inline Variable<int> fusionDustShopSlots{"fusionDustShopSlots"};
  static inline Variable<Integers> fusionDustRefreshCosts{"fusionDustRefreshCost"};

  // Battle
  static double battleSpeed();  // factor for all durations, 0.5 at double speed
  static inline Variable<double> waveDelay{"waveDelay"};  // seconds
  // Time limit in seconds for the server's answers in a battle, or 0 for none.
  static inline Variable<int> battleTimeoutConstant{"battleTimeoutConstant"};
  static inline Variable<int> battleReviveCost{"battleReviveCost"};
  static inline Variable<std::string> battleDefendName{"battleDefendName"};
  static inline Variable<std::string> battleDefendFX{"battleDefendFX"};
  static inline Variable<int> attackSpeed{"attackSpeed"};    // distance per second
  static inline Variable<int> attackOffset{"attackOffset"};  // distance from the target
  static inline Variable<int> attackJumpInFrames{"attackJumpInFrames"};
  static inline Variable<int> attackJumpOutFrames{"attackJumpOutFrames"};
  static inline Variable<int> attackReadyFrames{"attackReadyFrames"};
  // The area in which a team stands: its distances from the edge and the centre of the screen, and
  // the heights of its top and bottom.
  static inline Variable<int> battleBoundsOffsetSide{"battleBoundsOffsetSide"};
  static inline Variable<int> battleBoundsOffsetCenter{"battleBoundsOffsetCenter"};
  static inline Variable<int> battleBoundsOffsetTop{"battleBoundsOffsetTop"};
  static inline Variable<int> battleBoundsOffsetBottom{"battleBoundsOffsetBottom"};
  static inline Variable<bool> battleBoundsVisible{"battleBoundsVisible"};
  static inline Variable<bool> battleHitboxVisible{"battleHitboxVisible"};

 private:
  static inline Variable<std::string> bossTickets{"bossTicketMax"};
  static inline Variable<std::string> seasonName{"season"};
  static inline Variable<double> speed{"battleSpeed"};
};
