#include "model/event/EventProcessor.h"

#include "dalcs/EventDALC.h"
#include "model/character/CurrentPlayer.h"
#include "model/item/ItemData.h"

// Also called after an error, because the server may already have charged the fee.
static constexpr auto deductFee = [](DALCEvent& reply) {
  const Ref<ItemData> fee = ItemData::fromEsObject(reply.esob);
  if (fee && Character::current()) player().removeItem(*fee);
};

void EventProcessor::askToEnter(int eventType, int challengeID, const Object* owner,
                                Handler entered) {
  player().setInQueue(false);
  ask(EventDALC::doEventEnter(eventType, challengeID), owner, std::move(entered),
      {.apply = deductFee, .failed = deductFee});
}
