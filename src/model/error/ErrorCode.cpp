/*
 * Turns error codes into messages for the player and tells which errors are final.
 * getErrorMessage() needs two things for a code: the key of a text and the word to insert into it.
 * Most keys are simply the code's name in lower case, and getKey() lists the exceptions. An empty
 * key means that there is nothing to show. isFinal() is a separate list that doesn't depend on the
 * messages.
 */
#include "model/error/ErrorCode.h"

#include "model/app/AppInfo.h"
#include "model/character/Character.h"
#include "model/event/EventRef.h"
#include "model/item/CurrencyBook.h"
#include "model/item/ServiceBook.h"
#include "model/lang/LangBook.h"
#include "model/variable/VariableBook.h"
#include "runtime/core/Text.h"

namespace {

bool friendListIsFull() {
  const Character* player = Character::current();
  // Without a current character, the result is false, and getKey() chooses the general message.
  return player && std::ssize(player->friends()) >= VariableBook::friendsMax();
}

// Returns the name of an error code in lower case, or an empty string for an unknown code.
std::string nameOf(int code) {
// ERROR_CODES applies this macro to its entries, and each becomes a case that returns its own
// name. For example, NOT_ENOUGH_GOLD gives "not_enough_gold". Since the name serves as a message
// key, renaming a constant also changes the key that is looked up.
#define NAME(name, number) \
  case number:             \
    return lowerCase(#name);
  switch (code) { ERROR_CODES(NAME) }
#undef NAME
  return "";
}

// Returns the key of the message for an error code, or an empty string if there is no message.
std::string getKey(int code) {
  switch (code) {
    // These four failures share one message, so the player can't tell them apart.
    case ErrorCode::UNABLE_TO_ENCODE:
    case ErrorCode::MALFORMED_URL_FOR_TRANSLATION:
    case ErrorCode::IO_EXCEPTION_IN_TRANSLATION:
    case ErrorCode::TRANSLATION_URL_GET_FAILED:
      return "translation_failed";
    case ErrorCode::MAX_FRIENDS:  // the code doesn't say whose list is full
      // The list is checked when the message is built, not when the error occurred.
      return friendListIsFull() ? "max_own_friends" : "max_friends";
    case ErrorCode::NO_VALID_RAID_UPGRADE:
      return "no_raid_upgrade";
    case ErrorCode::NOT_ENOUGH_BATTLEFIELD_TOKENS:
      return "insufficient_battlefield_token";
    // There are no messages for these errors.
    case ErrorCode::ERROR_CLAIMING_DAILY_REWARD:
    case ErrorCode::NO_CURRENT_BOSS_PVP_EVENT:
    case ErrorCode::NO_GUILD_BOOST:
      return "";
    default:
      // A new code needs no case here if its message key equals its name in lower case. For an
      // unknown code, nameOf() returns an empty string, which also means no message.
      return nameOf(code);
  }
}

// Returns the word that replaces the placeholder in the message.
std::string getSubject(int code) {
  // A code needs a case here only if its message has a placeholder. The others leave the switch
  // and get an empty string. Singular and plural are chosen for each code, so a new case must fit
  // the wording of its message.
  switch (code) {
    case ErrorCode::INVALID_PET:
    case ErrorCode::MIN_CAPACITY:
    case ErrorCode::NOT_ENOUGH_TEAM_PETS:
    case ErrorCode::MAX_PET_LEVEL:
    case ErrorCode::PET_ON_OFFENSE_TEAM:
    case ErrorCode::PET_ON_DEFENSE_TEAM:
    case ErrorCode::DOESNT_NEED_CONSUMABLE:
    case ErrorCode::ALREADY_EQUIPPED:
    case ErrorCode::CANNOT_EQUIP:
      return ItemRef::getItemName(ItemRef::ITEM_TYPE_PET);
    case ErrorCode::MAX_CAPACITY:
    case ErrorCode::PET_ON_TEAM:
    case ErrorCode::PET_LIMIT:
      return ItemRef::getItemNamePlural(ItemRef::ITEM_TYPE_PET);
    case ErrorCode::INVALID_GEM_SLOT:
      return ItemRef::getItemName(ItemRef::ITEM_TYPE_GEM);
    case ErrorCode::INVALID_GEM_COUNT:
      return ItemRef::getItemNamePlural(ItemRef::ITEM_TYPE_GEM);
    case ErrorCode::EQUIPMENT_MAX_QUALITY:
      return ItemRef::getItemName(ItemRef::ITEM_TYPE_EQUIPMENT);
    // These codes insert the same event name. Their messages differ only by the key.
    case ErrorCode::GVG_EVENT_ACTIVE:
    case ErrorCode::GVG_EVENT_INACTIVE:
    case ErrorCode::GVG_EVENT_UPDATING:
    case ErrorCode::GVG_NO_BRACKET:
    case ErrorCode::ALREADY_LOOTED_GVG_EVENT:
      return EventRef::getEventName(EventRef::EVENT_TYPE_GVG);
    case ErrorCode::NO_CURRENT_PVE_EVENT:
    case ErrorCode::ALREADY_LOOTED_PVE_EVENT:
      return EventRef::getEventName(EventRef::EVENT_TYPE_PVE);
    case ErrorCode::NO_CURRENT_FVF_EVENT:
    case ErrorCode::ALREADY_LOOTED_FVF_EVENT:
      return EventRef::getEventName(EventRef::EVENT_TYPE_FVF);
    case ErrorCode::GVE_EVENT_ACTIVE:
    case ErrorCode::GVE_EVENT_INACTIVE:
    case ErrorCode::GVE_EVENT_UPDATING:
    case ErrorCode::GVE_NO_BRACKET:
    case ErrorCode::ALREADY_LOOTED_GVE_EVENT:
    case ErrorCode::NO_CURRENT_GVE_EVENT:
      return EventRef::getEventName(EventRef::EVENT_TYPE_GVE);
    case ErrorCode::NO_CURRENT_ARENA_EVENT:
      return EventRef::getEventName(EventRef::EVENT_TYPE_ARENA);
    case ErrorCode::NO_CURRENT_DAILYDUNGEON_EVENT:
      return EventRef::getEventName(EventRef::EVENT_TYPE_DAILY_DUNGEON);
    case ErrorCode::NOT_ENOUGH_TOKENS:
      return ServiceRef::getServiceName(ServiceRef::SERVICE_TYPE_TOKENS);
    case ErrorCode::NOT_ENOUGH_GOLD:
      return lowerCase(CurrencyRef::getCurrencyName(CurrencyRef::CURRENCY_GOLD));
    case ErrorCode::NOT_ENOUGH_GUILD_RESOURCES:
      return lowerCase(CurrencyRef::getCurrencyName(CurrencyRef::CURRENCY_GUILD_RESOURCES));
    case ErrorCode::INSUFFICIENT_REFRESH_SHOP:
      return CurrencyRef::getCurrencyName(CurrencyRef::CURRENCY_FUSION_DUST);
    case ErrorCode::TEAMS_MAX:
      // This placeholder takes a number, the current limit from VariableBook, instead of a name.
      return std::to_string(VariableBook::teamsMax());
    case ErrorCode::SWF_VERSION:
      return AppInfo::GAME_NAME();
  }
  return "";
}

}  // namespace

std::string ErrorCode::getErrorMessage(int code) {
  // Stops here if there is no message, so that LangBook is never asked for an empty key.
  if (getKey(code).empty()) return "";
  // Only this message gets a second word: the first is the name for a pet, the second the name for
  // a consumable.
  const std::string second =
      code == DOESNT_NEED_CONSUMABLE ? ItemRef::getItemName(ItemRef::ITEM_TYPE_CONSUMABLE) : "";
  return LangBook::lookupString("general", getKey(code), getSubject(code), second);
}

// True if repeating the request can't succeed, for example because an event has ended.
bool ErrorCode::isFinal(int code) {
  // Codes that aren't listed, including unknown ones, count as worth repeating. A new code that
  // can't succeed later must be added here.
  switch (code) {
    case PLAYER_DOESNT_EXIST:
    case NOT_CURRENTLY_FRIENDS:
    case NO_CURRENT_PVP_EVENT:
    case NO_OPPONENT_FOUND:
    case NOT_IN_A_GUILD:
    case GUILD_PERMISSIONS:
    case NOT_IN_GUILD:
    case INVALID_PLAYER:
    case NO_CURRENT_PVE_EVENT:
    case NO_CURRENT_FVF_EVENT:
    case NO_CURRENT_GVE_EVENT:
    case GUILD_STORY_EXPIRED:
    case INVALID_EVENT:
    case NO_CURRENT_ARENA_EVENT:
    case BAD_CLIENT_DATA:
    case NO_CURRENT_DAILYDUNGEON_EVENT:
    case INVALID_VIDEO_OFFER:
    // This code and the next have no message but are final, so an empty message doesn't tell
    // whether to try again.
    case NO_CURRENT_BOSS_PVP_EVENT:
    case NO_GUILD_BOOST:
      return true;
  }
  return false;
}
