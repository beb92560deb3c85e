#pragma once

#include "localserver/Server.h"

namespace localserver {

// Something that a player has done `count` times. `pet` is an id in the catalogue.
struct Deed {
  enum Kind {  // these numbers are stored, so add new kinds at the end
    WIN_NODE,  // uses zone, node and difficulty
    DEAL_DAMAGE,
    DEFEAT_PETS,  // uses pet, and in the campaign also zone, node and difficulty
    LEVEL_PET,    // uses pet; `count` is the number of levels
    EQUIP_PET,    // uses pet
    TRAIN_PET,    // uses pet
    FUSE_PET,     // uses pet
    UPGRADE_EQUIPMENT,
    BUY_BUNDLE,  // uses bundle and summon; the free first summon is bundle 0
    CLAIM_STAR_REWARDS,
    SOCIAL_LOG_IN,
    SOCIAL_LIKE,
    JOIN_GUILD,
    USE_BUILDING,  // uses building; collecting from the treasury, or buying in a store
    GET_PET,       // reported by give(), like GET_ITEM
    GET_ITEM,
    FIGHT_IN_EVENT,
    BEAT_PLAYER,  // only in events
    WIN_RAID,     // uses zone, an id in GuildZoneBook.xml; a single battle against the boss
    WIN_WELL,     // uses zone
    DONATE,       // `count` is the number of spirit stones
  };

  Kind kind = WIN_NODE;
  int count = 1;
  int zone = 0, node = 0, difficulty = 0;
  int pet = 0, bundle = 0, building = 0;
  bool summon = false;  // the bundle can contain a pet
};

// Reports a deed, which can advance the player's quests, daily tasks and achievements. Call it
// within an answer, a move in a room, or Server::change(). Deeds are counted when that ends, so
// that rewards don't change the player's record while the caller is using it. Deeds in a battle are
// counted when the player leaves it.
//
//   reportDeed(player, {.kind = Deed::WIN_NODE, .zone = 1, .node = 2});
void reportDeed(Player& player, const Deed& deed);

// Counts the reported deeds. Only called by the server itself.
void settleProgress(const Server& server, Player& player);

// True if the player has this job, and the deed completes it.
bool isDoneWith(const Server& server, const Player& player, int job, const Deed& deed);

// True if this server can count the progress of a job in JobBook.xml. Players don't get other jobs.
bool canBeDone(const pugi::xml_node& job);

}  // namespace localserver
