/*
 * Checks how potions and elemental boosts are read from server messages, how long they last, and
 * how the effects of modifiers are put into words. Each fixture first loads a tiny catalogue,
 * because entries with an id that the catalogue lacks are dropped while a message is read. Potions
 * arrive with the time they have left and run down with the steps of the Loop, whereas boosts
 * arrive with the date of their end and are compared with the server's clock. The tests of texts
 * need no catalogue, as they call static functions with a type and a value.
 */
#include <gmock/gmock.h>

#include "es/EsConstants.h"
#include "es/ServerObject.h"
#include "model/character/Character.h"
#include "model/item/ElementalBoostBook.h"
#include "model/item/TimedModifierBook.h"
#include "model/rarity/RarityBook.h"
#include "plugins/ServerPlugin.h"
#include "tests/Load.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::SizeIs;

namespace {

class Potions : public testing::Test {
 protected:
  // The potion has two groups of modifiers, types in mixed case, and one type that doesn't exist.
  // It gives neither a duration nor whether it can be used, which leaves those to the defaults.
  Potions() {
    load<TimedModifierBook>("TimedModifierBook.xml", R"(<x>
      <timedmodifier id="1" name="Wits">
        <modifiers><modifier type="ExpMult" value="0.25"/></modifiers>
        <modifiers><modifier type="goldmult" value="1"/><modifier type="luck"/></modifiers>
      </timedmodifier></x>)");
  }

  // Reads potions that the player has used, each with its id and the milliseconds left.
  static TimedModifierData::List running(const std::vector<std::pair<int, double>>& potions) {
    std::vector<ServerObject> entries;
    for (const auto& [id, left] : potions)
      entries.push_back(ServerObject()
                            .setInteger(EsConstants::ITEM_ID, id)
                            .setNumber(EsConstants::ITEM_MILLISECONDS, left));
    return TimedModifierData::listFromEsObject(
        ServerObject().setObjects(EsConstants::CHARACTER_TIMED_MODIFIERS, entries));
  }
};

TEST_F(Potions, CombineTheirModifiers) {
  std::vector<int> types;
  for (const GameModifier& modifier : TimedModifierBook::lookup(1)->modifiers())
    types.push_back(modifier.type);

  // Both groups end up in one list in the order of the file. The unknown type "luck" is kept as
  // TYPE_NONE instead of being dropped.
  EXPECT_THAT(types, ElementsAre(GameModifier::TYPE_EXP_MULT, GameModifier::TYPE_GOLD_MULT,
                                 GameModifier::TYPE_NONE));
}

TEST_F(Potions, AreUsableAndExpireImmediatelyByDefault) {
  EXPECT_TRUE(TimedModifierBook::lookup(1)->usable());
  EXPECT_EQ(TimedModifierBook::lookup(1)->milliseconds(), 1);
}

TEST_F(Potions, ExpireWhenTheirTimeIsOver) {
  const auto potion = running({{1, 60'000}}).front();

  // One millisecond before the end the potion still works. The two further milliseconds bring the
  // total to 60,001, just past it.
  Loop::step(59'999);
  EXPECT_TRUE(potion->isActive());

  Loop::step(2);
  EXPECT_FALSE(potion->isActive());
}

TEST_F(Potions, IgnoreCorrectionOfServersDate) {
  constexpr double day = 24 * 3'600'000;
  constexpr const char* serverVersion = "1.0";
  const auto potion = running({{1, 60'000}}).front();

  // Moves the server's date a day ahead, far beyond the potion's minute. It stays active because
  // its time isn't measured by that date.
  ServerPlugin::setDate(ServerPlugin::getDate() + day, serverVersion);

  EXPECT_TRUE(potion->isActive());
}

TEST_F(Potions, FromServerIncludeExpiredButNotUnknownOnes) {
  constexpr int unknown = 99;

  const TimedModifierData::List potions = running({{1, 60'000}, {unknown, 60'000}, {1, 0}});

  // Only the potion with the unknown id is dropped, so index 1 is the third entry, which had no
  // time left.
  ASSERT_THAT(potions, SizeIs(2));
  EXPECT_TRUE(potions[0]->isActive());
  EXPECT_FALSE(potions[1]->isActive());
}

TEST_F(Potions, AreRequiredInServerMessage) {
  // An empty message lacks the list of potions and is an error, unlike for elemental boosts, which
  // are optional.
  EXPECT_ANY_THROW(TimedModifierData::listFromEsObject({}));
}

TEST(ModifierTexts, NameBonus) {
  const std::string text = GameModifier::getTypeDescriptionShort(GameModifier::TYPE_EXP_MULT, 0.25);

  EXPECT_THAT(text, testing::StartsWith("+"));
  EXPECT_THAT(text, HasSubstr("25"));
  EXPECT_THAT(text, testing::EndsWith("% Experience"));
}

TEST(ModifierTexts, ShowDecimalsOnlyIfNeeded) {
  const auto shortText = [](double value) {
    return GameModifier::getTypeDescriptionShort(GameModifier::TYPE_EXP_MULT, value);
  };

  // The tiny excess must not turn into decimals, while the half percent of 0.125 has to stay
  // visible.
  EXPECT_THAT(shortText(0.07), testing::Not(HasSubstr(".")));  // 0.07 * 100 is 7.000000000000001
  EXPECT_THAT(shortText(0.125), HasSubstr("12.5"));
}

TEST(ModifierTexts, SeparateThousands) {
  // A factor of 12 is 1200 percent, which is enough to need a separator.
  EXPECT_THAT(GameModifier::getTypeDescriptionLong(GameModifier::TYPE_GOLD_MULT, 12),
              HasSubstr("1,200"));
}

TEST(ModifierTexts, ShowQuestionMarksForUnknownTypes) {
  // Relies on TYPE_GOLD_MULT being the last type. If one is added after it, this constant has to
  // move along.
  constexpr int beyondLast = GameModifier::TYPE_GOLD_MULT + 1;

  EXPECT_EQ(GameModifier::getTypeDescriptionShort(GameModifier::TYPE_NONE, 1), "???");
  EXPECT_EQ(GameModifier::getTypeDescriptionLong(beyondLast, 1), "???");
}

class ElementalBoosts : public testing::Test {
 protected:
  ElementalBoosts() {
    load<ElementalBoostBook>("ElementalBoostBook.xml",
                             "<x><boosts><boost id='1' name='a'/></boosts></x>");
  }

  // Returns a boost as the server sends it.
  ServerObject boost(int id, double secondsLeft) const {
    // The message holds the moment at which the boost ends, as a date in milliseconds. With 0.2
    // seconds left, that is 200 after "now".
    return ServerObject()
        .setInteger(EsConstants::ELEMENTAL_BOOST_REF_ID, id)
        .setNumber(EsConstants::ELEMENTAL_BOOST_MILLISECONDS, now + secondsLeft * 1000);
  }
  static std::vector<ElementalBoostData> read(const std::vector<ServerObject>& boosts) {
    return ElementalBoostData::listFromEsObject(
        ServerObject().setObjects(EsConstants::ELEMENTAL_BOOSTS, boosts));
  }

  // Read once, so that the boosts of a test share the same starting point. The exact comparison
  // with 0.2 depends on the server's date staying at this value.
  const double now = ServerPlugin::getDate();
};

TEST_F(ElementalBoosts, ExpireByServerClock) {
  const auto boosts = read({boost(1, 0.2), boost(1, 0)});

  EXPECT_EQ(boosts[0].getSecondsRemaining(), 0.2);
  EXPECT_FALSE(boosts[0].isExpired());
  // A boost that ends at this very moment already counts as expired.
  EXPECT_TRUE(boosts[1].isExpired());
}

TEST_F(ElementalBoosts, OfPlayerBeginWithLongestTimeLeft) {
  const auto player = make<Character>(7, "Rowan");

  // The times are given out of order, so the descending result shows that the character sorts
  // them.
  player->setElementalBoosts(read({boost(1, 20), boost(1, 30), boost(1, 10)}));

  std::vector<double> secondsLeft;
  for (const ElementalBoostData& boost : player->elementalBoosts())
    secondsLeft.push_back(boost.getSecondsRemaining());
  EXPECT_THAT(secondsLeft, ElementsAre(30, 20, 10));
}

TEST_F(ElementalBoosts, UnknownOnesAreSkipped) {
  constexpr int unknown = 5;

  EXPECT_THAT(read({boost(unknown, 1), boost(1, 1)}), SizeIs(1));
}

TEST_F(ElementalBoosts, MayBeMissingInServerMessage) {
  EXPECT_TRUE(ElementalBoostData::listFromEsObject({}).empty());
}

}  // namespace
