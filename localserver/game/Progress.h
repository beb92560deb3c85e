#pragma once

#include "localserver/Server.h"

namespace localserver {

// Something that a player has done `count` times. `pet` is an id in the catalogue.
struct Deed {
  enum Kind {  // these numbers are stored, so add new kinds at the end
    WIN_NODE,  // requires `zone`, `node` and `difficulty`
    DEAL_DAMAGE,
    DEFEAT_PETS,  // requires `pet`; in the campaign, also `zone`, `node` and `difficulty`
    LEVEL_PET,    // requires `pet`; `count` is the number of levels
    EQUIP_PET,    // requires `pet`
    TRAIN_PET,    // requires `pet`
    FUSE_PET,     // requires `pet`
    UPGRADE_EQUIPMENT,
    BUY_BUNDLE,  // requires `bundle` and `summon`; the free first summon is bundle 0
    CLAIM_STAR_REWARDS,
    SOCIAL_LOG_IN,
    SOCIAL_LIKE,
    JOIN_GUILD,
    USE_BUILDING,  // collecting from the treasury, or buying in a store; requires `building`
    GET_PET,       // reported by give(), like GET_ITEM
    GET_ITEM,
    FIGHT_IN_EVENT,
    BEAT_PLAYER,  // only in events
    WIN_RAID,     // a single battle against the boss; requires `zone`, an id in GuildZoneBook.xml
    WIN_WELL,     // requires `zone`
    DONATE,       // `count` is the number of spirit stones
  };

  Kind kind = WIN_NODE;
  int count = 1;
  int zone = 0, node = 0, difficulty = 0;
  int pet = 0, bundle = 0, building = 0;
  bool summon = false;  // true if the bundle can contain a pet
};

// Reports a deed, which can advance the player's quests, daily tasks and achievements. Call it
// within a request or Server::change(). Deeds are counted at the end of the request or change, or
// after the player's battle.
//
//   reportDeed(player, {.kind = Deed::WIN_NODE, .zone = 1, .node = 2});
void reportDeed(Player& player, const Deed& deed);

// Counts the reported deeds. Only called by the server itself.
void settleProgress(const Server& server, Player& player);

// True if the player has this job, and the deed completes it.
bool isDoneWith(const Server& server, const Player& player, int job, const Deed& deed);

// True if this server can count the job's progress. Players only receive such jobs.
bool canBeDone(const pugi::xml_node& job);

}  // namespace localserver
