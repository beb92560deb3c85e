/*
 * Declares the messages about the player's account, character, settings and tutorial, and sends
 * the requests among them. A Sender writes its arguments under fixed keys, and the functions cover
 * requests that need other data or a different answer code. When a message comes back, `access`
 * looks for the open request with a matching code, dispatches the event to listeners, and then
 * calls the handler that was given to ask(). A request that was never passed to ask() is still
 * tracked, but its answer reaches just the listeners.
 */
#pragma once

#include "dalcs/DataAccess.h"
#include "es/EsConstants.h"

// Declarations are enough here, but code that calls doUseTimedModifier needs the full definition
// of TimedModifierRef, because the Sender looks for uid() or id() in it.
class Character;
class TimedModifierRef;
class ZoneDifficultyRef;

class CharacterDALC : public DALC<CharacterDALC, ServerPlugin::CHARACTER_DALC> {
 public:
  // The codes are sent to the server and have gaps, so they can't be renumbered. The event name
  // may differ from the constant: SEND_ERROR_REPORT dispatches "SEND_CLIENT_ERROR". Listeners
  // should therefore be registered with the constant. Actions without a name, such as SAVE_CONFIG,
  // have no event to listen to.
  static constexpr Action LOGIN_PLATFORM{1, "LOGIN_PLATFORM"}, LOGIN_EMAIL{2, "LOGIN_EMAIL"},
      CREATE{3, "CREATE"}, LOGOUT{4, "LOGOUT"}, CUSTOMIZE{5, "CUSTOMIZE"}, SAVE_CONFIG{7},
      RESET_ZONE{8, "RESET_ZONE"}, CHANGE_PLAYER_ID{12, "CHANGE_PLAYER_ID"},
      UPDATE_CURRENCY{13, "UPDATE_CURRENCY"}, DAILY_REWARD{14, "DAILY_REWARD"},
      LINK_PLATFORM{15, "LINK_PLATFORM"}, SELECT_PLATFORM{16, "SELECT_PLATFORM"},
      GET_PUBLIC_PROFILE{17, "GET_PUBLIC_PROFILE"}, USE_TIMED_MODIFIER{18, "USE_TIMED_MODIFIER"},
      CHECK_PAYMENT{19, "CHECK_PAYMENT"}, GET_PROFILE_TEAM{21, "GET_PROFILE_TEAM"},
      SET_TEAM_PETS{22, "SET_TEAM_PETS"}, REMOVE_GOLD{23},
      CLAIM_STAR_REWARDS{24, "CLAIM_STAR_REWARDS"}, NOT_USED1{25}, NOT_USED2{26},
      UPDATE_TUTORIAL_STATUS{27, "UPDATE_TUTORIAL_STATUS"}, UPDATE_TUTORIAL_COMPLETE{28},
      SEND_RAIL_INFO{29}, REMOVE_CREDITS{30}, TUTORIAL_GET_RAVADAZO{31, "TUTORIAL_GET_RAVADAZO"},
      NEW_STARTERPACK{32, "NEW_STARTERPACK"}, PRIOR_NAME{33, "PRIOR_NAME"},
      SEND_ERROR_REPORT{34, "SEND_CLIENT_ERROR"},
      GRIND_MAX_FUSION_SHARDS{37, "GRIND_MAX_FUSION_SHARDS"}, VORN_CHAT_ID{39, "VORNCHAT_REFERRAL"},
      GET_ELEMENTAL_BOOSTS{40, "GET_ELEMENTAL_BOOSTS"};
  // The base class refers to this member as T::access, so its name is fixed.
  static inline DataAccess access{CLASS_ID};

  // Phones send the device's advertising id and whether the player has opted out of tracking.
  static Request doLoginPlatform(std::string_view advertisingID = "", bool optout = false);
  static Request doLoginEmail(std::string_view email, std::string_view passwordHash);
  static Request doCreate(std::string_view email, const std::string& password,
                          std::string_view adminPassword);
  // A Sender without arguments still sends the action code and the class id, here code 4 for
  // LOGOUT.
  static constexpr Sender<> doLogout{LOGOUT};
  static constexpr Sender<std::string_view> doCustomize{CUSTOMIZE, EsConstants::CHARACTER_NAME};
  static Request doSaveConfig(const Character& player);
  static Request doResetZone(const ZoneDifficultyRef& zone);
  static constexpr Sender<std::string_view> doChangePlayerID{CHANGE_PLAYER_ID,
                                                             EsConstants::CHARACTER_PLAYER_ID};
  static constexpr Sender<> doUpdateCurrency{UPDATE_CURRENCY};
  static constexpr Sender<> doDailyReward{DAILY_REWARD};
  static Request doLinkPlatform(std::string_view id, std::string_view token, int platform);
  static Request doSelectPlatform(std::string_view id, std::string_view token, int platform,
                                  int charID);
  static Request doGetPublicProfileFromCharID(int charID);
  static Request doGetPublicProfileFromPlayerID(std::string_view playerID);
  // Takes the record itself and sends its uid() if it has one, otherwise its id().
  static constexpr Sender<TimedModifierRef> doUseTimedModifier{USE_TIMED_MODIFIER,
                                                               EsConstants::ITEM_ID};
  static constexpr Sender<> doCheckPayment{CHECK_PAYMENT};
  static constexpr Sender<int> doGetProfileTeam{GET_PROFILE_TEAM, EsConstants::CHARACTER_ID};
  static Request doSetTeamPets(int team, const std::vector<int>& petUIDs, int eventType = 0,
                               int eventID = 0);
  static constexpr Sender<int> doRemoveGold{REMOVE_GOLD, EsConstants::CHARACTER_GOLD};
  static constexpr Sender<> doClaimStarRewards{CLAIM_STAR_REWARDS};
  // The three numbers are the rail, the step and the blob id, in this order. The compiler can't
  // notice if they are swapped.
  static constexpr Sender<int, int, int> doUpdateTutorialStatus{
      UPDATE_TUTORIAL_STATUS, EsConstants::RAIL_ID, EsConstants::TUTORIAL_STEP,
      EsConstants::TUTORIAL_BLOB_ID};
  // The request goes out with code 28, but its answer is expected with code 27. Without the last
  // argument, an answer with code 27 wouldn't be matched to this request. Listeners of
  // UPDATE_TUTORIAL_STATUS also receive it.
  static Request doUpdateTutorialCompleted(int railID) {
    return send(UPDATE_TUTORIAL_COMPLETE, ServerObject().setInteger(EsConstants::RAIL_ID, railID),
                UPDATE_TUTORIAL_STATUS);
  }
  // The caller chooses the keys, except for ACTION_TYPE and DALC_ID, which are written when the
  // request is sent.
  static Request doSendRailInfo(ServerObject info) { return send(SEND_RAIL_INFO, std::move(info)); }
  static constexpr Sender<> doGetRavadazo{TUTORIAL_GET_RAVADAZO};
  // Sends a request like the others, despite its name. The result comes with the answer and isn't
  // returned here.
  static constexpr Sender<int> getPriorNameChanges{PRIOR_NAME, EsConstants::CHARACTER_ID};
  static Request doSendErrorReport(std::vector<ServerObject> errors) {
    return send(SEND_ERROR_REPORT,
                ServerObject().setObjects(EsConstants::ERR_LOG_LIST, std::move(errors)));
  }
  static constexpr Sender<> doGrindMaxFusionShards{GRIND_MAX_FUSION_SHARDS};
  static constexpr Sender<std::string_view> doVornChatID{VORN_CHAT_ID,
                                                         EsConstants::CHARACTER_VORN_CHAT};
  static constexpr Sender<> doGetElementalBoosts{GET_ELEMENTAL_BOOSTS};
};

using CharacterDALCEvent = CharacterDALC;
