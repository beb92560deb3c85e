// Plays battles that aren't part of the campaign, such as duels.

#include "localserver/game/Battles.h"
#include "model/error/ErrorCode.h"
#include "model/pet/PetTeam.h"
#include "plugins/ServerPlugin.h"
#include "tests/battle/Stadium.h"

using namespace localserver;
using testing::ElementsAre, testing::IsEmpty;

namespace {

constexpr int ROOM = ServerPlugin::BATTLE_PLUGIN;

struct ServerBattle : Stadium {
  ~ServerBattle() override {
    tellServer("drop");  // ends a running battle while `ends` still exists
  }

  std::vector<Fighter> team(std::initializer_list<int> kinds, int level, const char* slots = "1") {
    pugi::xml_document battle;
    battle.append_child("battle").append_attribute("level") = level;
    pugi::xml_node pets = battle.first_child().append_child("pets");
    for (int kind : kinds) {
      pugi::xml_node pet = pets.append_child("pet");
      pet.append_attribute("id") = kind;
      pet.append_attribute("skillSlots") = slots;
    }
    return enemiesOf(game.server(), battle.first_child()).at(0);
  }

  // Returns the terms of a battle that pays 7 gold to each player and adds its outcome to `ends`.
  BattleTerms terms(int type, BattleSide first, BattleSide second) {
    return {type, {}, {std::move(first), std::move(second)}, [this](const BattleEnd& end) {
              const char* ways[] = {"fought out", "conceded", "left"};
              ends.push_back(
                  std::string(&end.player == &game.account("veteran") ? "veteran" : "newcomer") +
                  (end.won ? " won, " : " lost, ") + ways[end.how]);
              return Json{{"bat19", 7}};
            }};
  }
  BattleTerms alone(int type, Waves own, Waves enemies) {
    return terms(type, BattleSide::playedBy(session(), std::move(own)), {std::move(enemies)});
  }
  // Describes a battle between two players. The game under test plays the second side.
  BattleTerms duel(int otherLevel, int ownLevel) {
    other = &game.as("newcomer");
    return terms(BattleType::TYPE_PVP_LIVE,
                 BattleSide::playedBy(*game.account("newcomer").session, {team({2}, otherLevel)}),
                 BattleSide::playedBy(session(), {team({2}, ownLevel)}));
  }
  void start(const BattleTerms& terms) {
    game.server().change([&] { localserver::startBattle(game.server(), terms); });
    game.wait(4000);
    if (other) other->catchUp();
  }
  int refusalOf(const BattleTerms& terms) {
    try {
      localserver::startBattle(game.server(), terms);
    } catch (const Refusal& refusal) {
      return refusal.code;
    }
    return 0;
  }

  Client* other = nullptr;
  std::vector<std::string> ends;
};

TEST_F(ServerBattle, VictoryIsOpponentsDefeat) {
  start(duel(1, 60));
  game.expect("playerNameTxt", player().name());
  other->move(A::AUTO_PLAY);
  other->move(A::AUTO_PLAY);
  EXPECT_THAT(ends, IsEmpty()) << "nobody moves for the other side";
  game.wait(3000);
  game.click("ability0");
  game.until("RevampedVictoryWindow");
  other->leave();
  EXPECT_TRUE(other->heard(ROOM, A::COMPLETE, {{"bat1", 1}}));
  EXPECT_THAT(ends, ElementsAre("newcomer lost, fought out", "veteran won, fought out"));
}

TEST_F(ServerBattle, DefeatRewardIsAddedToPlayer) {
  const int gold = player().gold();
  start(duel(60, 1));
  other->move(A::AUTO_PLAY);
  game.until("RevampedDefeatWindow");
  game.wait(1000);
  EXPECT_FALSE(game.has("RevampedVictoryWindow"));
  EXPECT_EQ(player().gold(), gold + 7);
  EXPECT_THAT(ends, ElementsAre("newcomer won, fought out", "veteran lost, fought out"));
  game.check();
}

TEST_F(ServerBattle, PlayerCanConcedeButNotMoveOutOfTurn) {
  start(duel(10, 10));
  other->move(A::AUTO_PLAY);
  other->unread.clear();
  other->move(A::SKILL, toServerObject({{"pet4", 2}, {"bat29", 1}, {"bat15", 0}, {"bat16", 0}}));
  EXPECT_FALSE(other->heard(ROOM, A::SKILL));
  EXPECT_TRUE(other->heard(ROOM, A::CURRENT_PLAYER, {{"bat8", 1}}));
  other->move(A::CONCEDE);
  other->move(A::CONCEDE);
  game.until("RevampedVictoryWindow");
  EXPECT_THAT(ends, ElementsAre("newcomer lost, conceded", "veteran won, conceded"));
}

TEST_F(ServerBattle, LostConnectionLosesBattle) {
  start(duel(60, 1));
  other->leave();
  game.until("RevampedVictoryWindow");
  EXPECT_THAT(ends, ElementsAre("newcomer lost, left", "veteran won, left"));
  EXPECT_FALSE(game.account("veteran").session->room);
}

TEST_F(ServerBattle, BattleIsRejectedDuringAnotherOrWhileDisabled) {
  const BattleTerms terms = duel(1, 1);
  game.server().battlesEnabled = false;
  EXPECT_EQ(refusalOf(terms), ErrorCode::BATTLES_DISABLED);
  game.server().battlesEnabled = true;
  start(terms);
  EXPECT_NE(refusalOf(terms), 0);
  EXPECT_THAT(ends, IsEmpty());
}

TEST_F(ServerBattle, ComputerPlaysForAbsentPlayer) {
  const auto absent = make<Session>(game.server(), game.account("newcomer"));
  start(terms(BattleType::TYPE_GUILD_RAID, BattleSide::playedBy(*absent, {team({2}, 30)}),
              {{team({1}, 1)}}));
  EXPECT_THAT(ends, ElementsAre("newcomer won, fought out"));
  EXPECT_FALSE(absent->room);
}

TEST_F(ServerBattle, ReviveInDungeonRestoresFirstTeam) {
  const auto pets = team({1, 2, 3, 4, 5}, 1);
  player().getTeam(5)->setPetUIDs({1, 2, 3, 4, 5});
  BattleTerms dungeon =
      alone(BattleType::TYPE_DAILY_DUNGEON, inTeams(game.server(), pets), {team({36}, 60, "1,2")});
  dungeon.keys = {{"eve2", 1}, {"dd0", 1}};
  dungeon.mayRevive = true;
  start(dungeon);
  game.click("autoPlayBtn");
  game.until("BattleRevivePopup");
  game.expect("playerWavePlaceholder", "2/2");
  game.click("BattleRevivePopup/acceptBtn");
  game.until("playerWavePlaceholder", "1/2");
  EXPECT_EQ(screen().battlePlayer().pets().size(), 4u);
  EXPECT_EQ(screen().battlePlayer().getAlivePets().size(), 4u);
  game.click("autoPlayBtn");
  game.until("RevampedDefeatWindow");
  EXPECT_THAT(ends, ElementsAre("veteran lost, fought out"));
}

TEST_F(ServerBattle, SpecialSkillsAreReplayed) {
  BattleTerms terms = alone(BattleType::TYPE_FVF_EVENT, {team({40, 26, 16, 9}, 14, "1,3")},
                            {team({11, 12, 13, 14}, 30, "1,3")});
  terms.keys = {{"eve2", 1}};
  terms.points = [](const Combat::Tally& own) { return own.damage; };
  start(terms);
  game.click("autoPlayBtn");
  std::string seen;
  ASSERT_TRUE(game.waitFor(600'000, [&] {
    if (screen().plugin().isIdle()) seen += battleLog();
    return screen().plugin().battleComplete();
  }));
  seen += battleLog();
  for (const char* line : {"loses 50 mana", "gains 10 mana", "loses 120 health", "gains Inspired",
                           "gains Asleep", "gains Silenced", "is removed from the battle"})
    EXPECT_TRUE(seen.find(line) != seen.npos) << line;
  EXPECT_GT(screen().battlePlayer().points, 0);
  game.check();
}

TEST_F(ServerBattle, FaintedTeammateCanBeChosenForRevival) {
  start(alone(BattleType::TYPE_PVP_LIVE, {{team({2}, 1)[0], team({26}, 60, "1,3")[0]}},
              {team({36}, 55, "2")}));
  game.click("ability0");
  ASSERT_TRUE(game.waitFor(20'000, [&] { return ownPet(0).isDead() && screen().canAttack(); }));
  game.click("ability1");
  game.click("BattlePetSelectWindow/BattlePet");
  EXPECT_TRUE(game.waitFor(20'000, [&] { return ownPet(0).isAlive(); }));
}

TEST_F(ServerBattle, SleepingPetSkipsItsTurn) {
  start(alone(BattleType::TYPE_PVP_LIVE, {team({1}, 30)}, {team({12}, 30, "3")}));
  game.click("ability0");
  ASSERT_TRUE(
      game.waitFor(20'000, [&] { return battleLog().find("Asleep fades") != std::string::npos; }));
  game.click("ability0");
}

TEST_F(ServerBattle, HiddenPetIsNotTargeted) {
  start(alone(BattleType::TYPE_PVP_LIVE, {team({1, 3}, 10)},
              {{team({15}, 30, "1,3")[0], team({1}, 30)[0]}}));
  game.click("ability0");
  ASSERT_TRUE(
      game.waitFor(20'000, [&] { return !enemyPet(0).isTargetable() && screen().canAttack(); }));
  EXPECT_TRUE(enemyPet(1).getTarget());
  screen().setCurrentTarget(&enemyPet(0));
  game.click("ability0");
  game.expect("BattlePetSelectWindow");
}

}  // namespace
