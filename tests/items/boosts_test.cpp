#include <algorithm>
#include <gmock/gmock.h>

#include "../Load.h"
#include "es/EsConstants.h"
#include "es/ServerObject.h"
#include "model/item/ElementalBoostBook.h"
#include "model/item/TimedModifierBook.h"
#include "model/rarity/RarityBook.h"
#include "plugins/ServerPlugin.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

TEST(Boosts, PotionsExpireByLocalClock) {
  load<TimedModifierBook>("TimedModifierBook.xml", R"(<x>
    <timedmodifier id="1" name="Wits"><modifiers><modifier type="ExpMult" value="0.25"/></modifiers>
      <modifiers><modifier type="goldmult" value="1"/><modifier type="luck"/></modifiers>
    </timedmodifier></x>)");
  const Record<TimedModifierRef> wits = TimedModifierBook::lookup(1);
  EXPECT_EQ(wits->milliseconds(), 1);
  EXPECT_TRUE(wits->usable());
  std::vector<int> types;
  for (const GameModifier& modifier : wits->modifiers()) types.push_back(modifier.type);
  EXPECT_THAT(types, ElementsAre(1, 2, 0));

  const auto entry = [](int id, double left) {
    return ServerObject()
        .setInteger(EsConstants::ITEM_ID, id)
        .setNumber(EsConstants::ITEM_MILLISECONDS, left);
  };
  ServerObject reply;
  reply.setObjects(EsConstants::CHARACTER_TIMED_MODIFIERS,
                   {entry(1, 60000), entry(99, 60000), entry(1, 0)});
  const TimedModifierData::List running = TimedModifierData::listFromEsObject(reply);
  ASSERT_EQ(running.size(), 2u);
  EXPECT_FALSE(running[1]->isActive());
  ServerPlugin::setDate(ServerPlugin::getDate() + 1e9, "1.0");
  Loop::step(59999);
  EXPECT_EQ(running[0]->getMillisecondsRemaining(), 1);
  EXPECT_TRUE(running[0]->isActive());
  Loop::step(2);
  EXPECT_FALSE(running[0]->isActive());
  EXPECT_ANY_THROW(TimedModifierData::listFromEsObject({}));
}

TEST(Boosts, ModifiersHaveDescriptions) {
  const std::string experience = GameModifier::getTypeDescriptionShort(1, 0.25);
  EXPECT_THAT(experience, testing::StartsWith("+"));
  EXPECT_THAT(experience, HasSubstr("25"));
  EXPECT_THAT(experience, testing::EndsWith("% Experience"));
  EXPECT_THAT(GameModifier::getTypeDescriptionLong(2, 12), HasSubstr("1,200"));
  EXPECT_THAT(GameModifier::getTypeDescriptionShort(1, 0.07), testing::Not(HasSubstr(".")));
  EXPECT_THAT(GameModifier::getTypeDescriptionShort(1, 0.125), HasSubstr("12.5"));
  EXPECT_EQ(GameModifier::getTypeDescriptionShort(0, 1), "???");
  EXPECT_EQ(GameModifier::getTypeDescriptionLong(3, 1), "???");
}

TEST(Boosts, ElementalBoostsExpireByServerClock) {
  load<ElementalBoostBook>("ElementalBoostBook.xml",
                           "<x><boosts><boost id='1' name='a'/></boosts></x>");
  const double now = ServerPlugin::getDate();
  const auto entry = [](int id, double end) {
    return ServerObject()
        .setInteger(EsConstants::ELEMENTAL_BOOST_REF_ID, id)
        .setNumber(EsConstants::ELEMENTAL_BOOST_MILLISECONDS, end);
  };
  ServerObject reply;
  reply.setObjects(EsConstants::ELEMENTAL_BOOSTS,
                   {entry(1, now), entry(1, now + 1500), entry(5, now), entry(1, now + 200)});
  auto boosts = ElementalBoostData::listFromEsObject(reply);
  std::ranges::sort(boosts, [](const auto& a, const auto& b) {
    return ElementalBoostData::compareExpire(a, b) < 0;
  });
  ASSERT_EQ(boosts.size(), 3u);
  EXPECT_EQ(boosts[0].getSecondsRemaining(), 1.5);
  EXPECT_EQ(boosts[1].getSecondsRemaining(), 0.2);
  EXPECT_FALSE(boosts[1].isExpired());
  EXPECT_TRUE(boosts[2].isExpired());
  EXPECT_TRUE(ElementalBoostData::listFromEsObject({}).empty());
}

}  // namespace
