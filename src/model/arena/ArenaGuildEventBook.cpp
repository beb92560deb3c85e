/*
 * Reads guild arena events, which add rewards for guild points to those of ordinary arena events.
 */
#include "model/arena/ArenaGuildEventBook.h"

using namespace XMLReader;

// An event without "guildPoints" rewards gets an empty EventRewards.
ArenaGuildEventRef::ArenaGuildEventRef(const pugi::xml_node& event)
    : ArenaEventRef(EVENT_TYPE_ARENA_GUILD, event, ANY_VALUE),
      guildPointRewards_(
          EventRewards::lastOf(event, "guildPoints", ANY_VALUE).value_or(EventRewards())) {}

void ArenaGuildEventBook::init() {
  build(elements(XMLBook::getXML("ArenaGuildEventBook.xml"), "events", "event"));
}
