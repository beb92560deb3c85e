/*
 * Reads daily dungeons and their difficulty levels from XML, and creates the battle for a level on
 * request. The battle combines two sources: the level supplies the pets and waves, the event
 * schedule the team size.
 */
#include "model/dailydungeon/DailyDungeonEventBook.h"

#include "model/event/EventInfoBook.h"

using namespace XMLReader;

DailyDungeonChallengeRef::DailyDungeonChallengeRef(const pugi::xml_node& challenge)
    : id_(integer(challenge, "id")),
      minStars_(integer(challenge, "minStars")),
      battlePets_(ZoneNodePetRef::petPoolFromXML(challenge.child("pets"))),
      loot_(LootBook::parseString(text(challenge, "loot"))) {}

DailyDungeonEventRef::DailyDungeonEventRef(const pugi::xml_node& event)
    : EventRef(EVENT_TYPE_DAILY_DUNGEON, readTexts(event), event),
      maxAttempts_(integer(event, "maxAttempts")) {
  challenges_.build(elements(event.child("challenges"), "challenge"));
}

Record<DailyDungeonBattleRef> DailyDungeonEventRef::getBattleRef(int challengeID) const {
  // The schedule is searched by event type and id together. Without an entry there is no team
  // size, so no battle can be created.
  const Record<EventInfoRef> occurrence = EventInfoBook::lookupByEventID(type(), id());
  const Record<DailyDungeonChallengeRef> challenge = challenges_.lookup(challengeID);
  if (!occurrence || !challenge) return nullptr;
  return std::make_shared<const DailyDungeonBattleRef>(id(), *challenge, occurrence->teamSize());
}

void DailyDungeonEventBook::init() {
  build(elements(XMLBook::getXML("DailyDungeonEventBook.xml"), "events", "event"));
}
