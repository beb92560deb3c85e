/*
 * Reads players from the objects of a chat list, where a muted player is a ChatData with the
 * duration and reason added.
 */
#include "model/chat/ChatData.h"

#include "es/EsConstants.h"
#include "es/Lists.h"
#include "utility/UntrustedText.h"

using namespace EsConstants;

ChatData ChatData::fromEsObject(const ServerObject& object) {
  // Guild initials fall back to an empty string, while the id and the name are read without a
  // default.
  return {object.getInteger(CHARACTER_ID), Util::plainName(object.getString(CHARACTER_NAME)),
          Util::plainName(object.getString(GUILD_INITIALS, ""))};
}

ChatMuteData ChatMuteData::fromEsObject(const ServerObject& object) {
  return {ChatData::fromEsObject(object), object.getNumber(CHARACTER_CHAT_MUTE_TIME),
          object.getInteger(CHARACTER_CHAT_MUTE_REASON)};
}

std::vector<ChatMuteData> ChatMuteData::listFromEsObject(const ServerObject& reply) {
  std::vector<ChatMuteData> list;
  eachObject(reply, CHAT_LIST,
             [&](const ServerObject& muted) { list.push_back(fromEsObject(muted)); });
  return list;
}
