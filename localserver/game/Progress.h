#pragma once

#include "localserver/Server.h"

namespace localserver {

// Something that a player has done, `count` times. Each kind names the fields that it needs.
struct Deed {
  enum Kind {  // stored by number: new ones go to the end
    WIN_NODE,  // a battle of the campaign: zone, node, difficulty
    DEAL_DAMAGE,
    DEFEAT_PETS,  // pet, and as WIN_NODE in the campaign
    LEVEL_PET,    // pet, by its number in the catalogue; counts the levels
    EQUIP_PET,    // pet
    TRAIN_PET,    // pet
    FUSE_PET,     // pet
    UPGRADE_EQUIPMENT,
    BUY_BUNDLE,  // bundle, summon; the free first summon is bundle 0
    CLAIM_STAR_REWARDS,
    SOCIAL_LOG_IN,
    SOCIAL_LIKE,
    JOIN_GUILD,
    USE_BUILDING,  // building: collects from the treasury, or buys in a store
    GET_PET,       // give() reports these two itself
    GET_ITEM,
    FIGHT_IN_EVENT,
    BEAT_PLAYER,  // in an event
    WIN_RAID,     // a battle against its boss: zone, as in GuildZoneBook.xml
    WIN_WELL,     // zone
    DONATE,       // counts the Spirit Stones
  };

  Kind kind = WIN_NODE;
  int count = 1;
  int zone = 0, node = 0, difficulty = 0;
  int pet = 0, bundle = 0, building = 0;
  bool summon = false;  // the bundle can hold a pet
};

// The one place that counts progress: moves the player's quests, daily tasks and achievements on
// and pushes what has changed. Call it within an answer, a move in a room or Server::change(); the
// deed counts when that is over, so a reward never changes the record under the caller's hands,
// and not before the player has left a battle.
//
//   reportDeed(player, {.kind = Deed::WIN_NODE, .zone = 1, .node = 2});
void reportDeed(Player& player, const Deed& deed);

// For the server itself: counts what was reported.
void settleProgress(const Server& server, Player& player);

// Whether the player has this active job done as soon as the deed counts.
bool isDoneWith(const Server& server, const Player& player, int job, const Deed& deed);

// Whether any deed brings this job of JobBook.xml on. Other jobs are given to nobody.
bool canBeDone(const pugi::xml_node& job);

}  // namespace localserver
