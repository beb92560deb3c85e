/*
 * Declares the requests about a battlefield event: reading its state, buying for it, removing a
 * cooldown and fighting a battle. All of them carry the id of the event under the same key. Most
 * are Sender constants, whose arguments fill the listed keys in order. Only doBattle() builds its
 * request by hand, because the battle data writes its own fields.
 */
#pragma once

#include "dalcs/DataAccess.h"
#include "es/EsConstants.h"
#include "model/battlefield/BattlefieldData.h"

class BattlefieldDALC : public DALC<BattlefieldDALC, ServerPlugin::BATTLEFIELD_DALC> {
 public:
  /* A request is identified by its code, so keep the existing numbers when adding an action. */
  static constexpr Action GET_BATTLEFIELD_DATA{1, "GET_BATTLEFIELD_DATA"},
      GET_BATTLEFIELD_GUILD_POINTS{2, "GET_BATTLEFIELD_GUILD_POINTS"},
      GET_BATTLEFIELD_PERSONAL_POINTS{3, "GET_BATTLEFIELD_PERSONAL_POINTS"},
      GET_BATTLEFIELD_INVENTORY{4, "GET_BATTLEFIELD_INVENTORY"},
      GET_BATTLEFIELD_NODE_STATUS{5, "GET_BATTLEFIELD_NODE_STATUS"},
      GET_BATTLEFIELD_COOLDOWNS{6, "GET_BATTLEFIELD_COOLDOWNS"},
      GET_BATTLEFIELD_AREA_STATUS{7, "GET_BATTLEFIELD_AREA_STATUS"},
      PURCHASE_TITAN{8, "PURCHASE_TITAN"}, PURCHASE_TROOP{9, "PURCHASE_TROOP"},
      PURCHASE_POTION{10, "PURCHASE_POTION"}, REMOVE_COOLDOWN{11, "REMOVE_COOLDOWN"},
      DO_BATTLE{12, "DO_BATTLE"};
  /* AchievementDALC passes a second argument here to keep early messages. This class passes none. */
  static inline DataAccess access{CLASS_ID};

  /* For example, getBattlefieldData(7) stands for action 1 with BATTLEFIELD_EVENT_ID set to 7. */
  static constexpr Sender<int> getBattlefieldData{GET_BATTLEFIELD_DATA,
                                                  EsConstants::BATTLEFIELD_EVENT_ID};
  static constexpr Sender<int> getBattlefieldGuildPoints{GET_BATTLEFIELD_GUILD_POINTS,
                                                         EsConstants::BATTLEFIELD_EVENT_ID};
  static constexpr Sender<int> getBattlefieldPersonalPoints{GET_BATTLEFIELD_PERSONAL_POINTS,
                                                            EsConstants::BATTLEFIELD_EVENT_ID};
  static constexpr Sender<int> getBattlefieldInventory{GET_BATTLEFIELD_INVENTORY,
                                                       EsConstants::BATTLEFIELD_EVENT_ID};
  static constexpr Sender<int> getBattlefieldNodeStatus{GET_BATTLEFIELD_NODE_STATUS,
                                                        EsConstants::BATTLEFIELD_EVENT_ID};
  static constexpr Sender<int> getBattlefieldCooldowns{GET_BATTLEFIELD_COOLDOWNS,
                                                       EsConstants::BATTLEFIELD_EVENT_ID};
  static constexpr Sender<int> getBattlefieldAreaStatus{GET_BATTLEFIELD_AREA_STATUS,
                                                        EsConstants::BATTLEFIELD_EVENT_ID};
  /* The three purchases send nothing but the event id, so the request itself names no particular
     item or amount. */
  static constexpr Sender<int> doPurchaseTitan{PURCHASE_TITAN, EsConstants::BATTLEFIELD_EVENT_ID};
  static constexpr Sender<int> doPurchaseTroop{PURCHASE_TROOP, EsConstants::BATTLEFIELD_EVENT_ID};
  static constexpr Sender<int> doPurchasePotion{PURCHASE_POTION, EsConstants::BATTLEFIELD_EVENT_ID};
  /* The order is event id, pet id, pet uid. All are integers, so swapped arguments would still
     compile. */
  static constexpr Sender<int, int, int> doRemoveCooldown{
      REMOVE_COOLDOWN, EsConstants::BATTLEFIELD_EVENT_ID, EsConstants::PET_ID,
      EsConstants::PET_UID};
  /* The event id is set first, and toEsObject() then receives the request that already contains
     it. What toEsObject() returns is sent. */
  static Request doBattle(int battlefieldID, const BattlefieldBattleRequestData& battle) {
    ServerObject request;
    request.setInteger(EsConstants::BATTLEFIELD_EVENT_ID, battlefieldID);
    return send(DO_BATTLE, battle.toEsObject(request));
  }
};

using BattlefieldDALCEvent = BattlefieldDALC;
