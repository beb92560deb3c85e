/*
 * Builds the character requests that need more than their plain arguments: account data from
 * AppInfo, settings converted from the model, or keys that are sent only in some cases. Each
 * function fills a ServerObject and hands it to send(), which adds the action code and the class
 * id and returns the Request for ask(). The requests for logging in, creating a character and
 * linking accounts start from identity(), so a key added there reaches all of them.
 */
#include "dalcs/CharacterDALC.h"

#include "model/app/AppInfo.h"
#include "model/character/Character.h"
#include "model/zone/ZoneBook.h"
#include "runtime/core/Numbers.h"
#include "utility/Dates.h"

namespace {

// Returns the player's account on the platform and the selected game server.
ServerObject identity() {
  // AppInfo is read again on each call, so a request carries the account and server that are
  // selected when it is built.
  return ServerObject()
      .setString(EsConstants::USER_ID, AppInfo::userID())
      .setString(EsConstants::USER_TOKEN, AppInfo::userToken())
      .setInteger(EsConstants::USER_PLATFORM, AppInfo::platform())
      .setInteger(EsConstants::USER_SERVER_ID, AppInfo::serverID());
}

// The message names two accounts: the current one under the USER keys from identity(), and the one
// to be linked under the LINK keys. `platform` belongs to the second account and may differ from
// AppInfo::platform().
ServerObject link(std::string_view id, std::string_view token, int platform) {
  return identity()
      .setString(EsConstants::LINK_ID, id)
      .setString(EsConstants::LINK_TOKEN, token)
      .setInteger(EsConstants::LINK_PLATFORM, platform);
}

}  // namespace

Request CharacterDALC::doLoginPlatform(std::string_view advertisingID, bool optout) {
  // USER_PLATFORM is written a second time below to replace the value from identity(). The other
  // requests that use identity() keep the standalone platform as it is.
  ServerObject request = identity();
  // On the standalone page, players log in with their account at the social network.
  if (AppInfo::platform() == AppInfo::PLATFORM_STANDALONE)
    request.setInteger(EsConstants::USER_PLATFORM, AppInfo::PLATFORM_FACEBOOK);

  request.setString(EsConstants::CHARACTER_REFER_ID, AppInfo::referID())
      .setString(EsConstants::CHARACTER_REREFER_ID, AppInfo::rereferID());
  // Without an advertising id, neither key is sent and `optout` has no effect, even if it is true.
  if (!advertisingID.empty()) {
    request.setString(EsConstants::CHARACTER_ADVERTISING_ID, advertisingID)
        .setBoolean(EsConstants::CHARACTER_ADVERTISING_OPTOUT, optout);
  }
  return send(LOGIN_PLATFORM, std::move(request));
}

// Expects a password that has already been hashed, unlike doCreate(), which does the hashing
// itself. A hash passed to doCreate() would be hashed twice.
Request CharacterDALC::doLoginEmail(std::string_view email, std::string_view passwordHash) {
  return send(LOGIN_EMAIL, identity()
                               .setString(EsConstants::CHARACTER_EMAIL, email)
                               .setString(EsConstants::CHARACTER_PASSWORD, passwordHash)
                               .setString(EsConstants::CHARACTER_REREFER_ID, AppInfo::rereferID()));
}

Request CharacterDALC::doCreate(std::string_view email, const std::string& password,
                                std::string_view adminPassword) {
  return send(CREATE,
              identity()
                  .setString(EsConstants::CHARACTER_EMAIL, email)
                  .setString(EsConstants::CHARACTER_PASSWORD, ServerPlugin::generateHash(password))
                  .setString(EsConstants::CHARACTER_REFER_ID, AppInfo::referID())
                  .setString(EsConstants::CHARACTER_REREFER_ID, AppInfo::rereferID())
                  .setString(EsConstants::ADMIN_PASSWORD, adminPassword));
}

// A duration factor of 0.5 is saved as speed 2. A factor of 0.33 gives about 3.03, which is
// rounded to 3. The factor must not be 0, because it is the divisor. The message holds all four
// settings, so changing one of them sends the others again with their current values.
Request CharacterDALC::doSaveConfig(const Character& player) {
  // The server stores the speed as a multiplier, but battleSpeed() is a factor for durations.
  const int speed = toInt(roundHalfUp(1 / player.battleSpeed()));
  return send(
      SAVE_CONFIG,
      ServerObject()
          .setBoolean(EsConstants::CHARACTER_GLOBAL_CHAT_ENABLED, player.globalChatEnabled())
          .setInteger(EsConstants::CHARACTER_CHAT_CHANNEL, player.chatChannel())
          .setBoolean(EsConstants::CHARACTER_FRIEND_REQUESTS_ENABLED,
                      player.friendRequestsEnabled())
          .setInteger(EsConstants::CHARACTER_BATTLE_SPEED, speed));
}

Request CharacterDALC::doResetZone(const ZoneDifficultyRef& zone) {
  // These constants only name the positional arguments of the call below. The whole timer is
  // passed as hours, so a timer of 48 stays 48 hours and isn't split into days.
  constexpr int days = 0, minutes = 0, seconds = 0;
  const int hours = toInt(zone.resetTimer());
  const double nextReset = Util::dateToFutureNumber(days, hours, minutes, seconds);
  // The stamp is converted to an integer first, because std::to_string() writes a double with six
  // decimals: 5.0 would become "5.000000" instead of "5".
  return send(RESET_ZONE,
              ServerObject()
                  .setInteger(EsConstants::ZONE_ID, zone.zoneID())
                  .setInteger(EsConstants::ZONE_DIFFICULTY, zone.type())
                  .setString(EsConstants::ZONE_RESET_STAMP, std::to_string(toInt64(nextReset))));
}

Request CharacterDALC::doLinkPlatform(std::string_view id, std::string_view token, int platform) {
  return send(LINK_PLATFORM, link(id, token, platform));
}

// Sends the same fields as doLinkPlatform(), plus the id of the chosen character.
Request CharacterDALC::doSelectPlatform(std::string_view id, std::string_view token, int platform,
                                        int charID) {
  return send(SELECT_PLATFORM,
              link(id, token, platform).setInteger(EsConstants::CHARACTER_ID, charID));
}

// Both profile lookups use the same action and differ only in the key that identifies the
// character. If one of each is open, their answers have the same code, so `accepts` in AskOptions
// can be used to tell them apart.
Request CharacterDALC::doGetPublicProfileFromCharID(int charID) {
  return send(GET_PUBLIC_PROFILE,
              ServerObject()
                  .setInteger(EsConstants::CHARACTER_ID, charID)
                  .setInteger(EsConstants::USER_SERVER_ID, AppInfo::serverID()));
}

Request CharacterDALC::doGetPublicProfileFromPlayerID(std::string_view playerID) {
  return send(GET_PUBLIC_PROFILE,
              ServerObject()
                  .setString(EsConstants::CHARACTER_PLAYER_ID, playerID)
                  .setInteger(EsConstants::USER_SERVER_ID, AppInfo::serverID()));
}

Request CharacterDALC::doSetTeamPets(int team, const std::vector<int>& petUIDs, int eventType,
                                     int eventID) {
  ServerObject request;
  request.setInteger(EsConstants::TEAM_ID, team).setIntegers(EsConstants::TEAM_PET_UIDS, petUIDs);
  // With an event type of 0, the default, `eventID` is ignored and the request contains just the
  // team and its pets.
  if (eventType > 0) {  // the team is for an event
    request.setInteger(EsConstants::EVENT_TYPE, eventType)
        .setInteger(EsConstants::EVENT_ID, eventID);
  }
  return send(SET_TEAM_PETS, std::move(request));
}
