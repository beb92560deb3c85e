#include "model/chat/ChatData.h"

#include "es/EsConstants.h"

using namespace EsConstants;

ChatData ChatData::fromEsObject(const ServerObject& object) {
  return {object.getInteger(CHARACTER_ID), object.getString(CHARACTER_NAME),
          object.getString(GUILD_INITIALS, "")};
}
