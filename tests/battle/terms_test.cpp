// Plays battles that aren't part of the campaign, such as duels, against the local server.

#include "localserver/game/Battles.h"
#include "model/error/ErrorCode.h"
#include "model/pet/PetTeam.h"
#include "plugins/ServerPlugin.h"
#include "tests/battle/Stadium.h"

using namespace localserver;
using testing::ElementsAre, testing::IsEmpty;

namespace {

struct ServerBattle : Stadium {
  enum {
    CINDERCUB = 2,
    PEBBLIT,
    GLIMMOTH,
    BOLTBEAK,
    COGSNOUT = 9,
    MURKLING = 11,
    PUFFCAP,
    QUILLOW,
    STATICAT,
    TWIRLWISP,
    BRAWLBAT,
    PRISMOOSE = 26,
    AURORIX = 36,
    PARADOXA = 40
  };
  static constexpr int REWARD = 7;  // gold for each player

  ~ServerBattle() override {
    tellServer("drop");  // ends a running battle while `ends` still exists
  }

  // Returns a team of these kinds of pets. `skills` lists the skills of each pet.
  std::vector<Fighter> team(std::initializer_list<int> kinds, int level, const char* skills = "1") {
    pugi::xml_document document;
    pugi::xml_node battle = document.append_child("battle");
    battle.append_attribute("level") = level;
    pugi::xml_node pets = battle.append_child("pets");
    for (int kind : kinds) {
      pugi::xml_node pet = pets.append_child("pet");
      pet.append_attribute("id") = kind;
      pet.append_attribute("skillSlots") = skills;
    }
    return enemiesOf(game.server(), battle).at(0);
  }

  // Returns the terms of a battle that adds its outcome to `ends`.
  BattleTerms terms(int type, BattleSide first, BattleSide second) {
    return {type, {}, {std::move(first), std::move(second)}, [this](const BattleEnd& end) {
              ends.push_back(describe(end));
              return Json{{BATTLE_GOLD, REWARD}};
            }};
  }
  // Returns text such as "veteran won, fought out".
  std::string describe(const BattleEnd& end) {
    const char* ways[] = {"fought out", "conceded", "left"};
    const std::string name = &end.player == &game.account("veteran") ? "veteran" : "newcomer";
    return name + (end.won ? " won, " : " lost, ") + ways[end.how];
  }

  BattleTerms againstComputer(int type, Waves own, Waves enemies) {
    return terms(type, BattleSide::playedBy(session(), std::move(own)), {std::move(enemies)});
  }
  BattleTerms againstComputer(const std::vector<Fighter>& own,
                              const std::vector<Fighter>& enemies) {
    return againstComputer(BattleType::TYPE_PVP_LIVE, {own}, {enemies});
  }

  struct Levels {
    int other, own;
  };
  // Describes a battle between two players, with one pet each. The other player starts.
  BattleTerms duel(Levels levels) {
    other = &game.as("newcomer");
    Session& session = *game.account("newcomer").session;
    return terms(BattleType::TYPE_PVP_LIVE,
                 BattleSide::playedBy(session, {team({CINDERCUB}, levels.other)}),
                 BattleSide::playedBy(this->session(), {team({CINDERCUB}, levels.own)}));
  }

  void start(const BattleTerms& terms) {
    game.server().change([&] { localserver::startBattle(game.server(), terms); });
    game.wait(4000);
    if (other) other->catchUp();
  }
  // Returns the error with which the server rejects the battle, or 0.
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

// Duels

TEST_F(ServerBattle, VictoryIsOpponentsDefeat) {
  start(duel({.other = 1, .own = 60}));
  game.expect("playerNameTxt", player().name());
  other->move(A::AUTO_PLAY);
  other->move(A::AUTO_PLAY);
  EXPECT_THAT(ends, IsEmpty()) << "nobody may move for the veteran";
  game.wait(3000);

  game.click("ability0");
  game.until("RevampedVictoryWindow");
  other->leave();

  EXPECT_TRUE(other->heard(ServerPlugin::BATTLE_PLUGIN, A::COMPLETE, {{BATTLE_PLAYER_INDEX, 1}}));
  EXPECT_THAT(ends, ElementsAre("newcomer lost, fought out", "veteran won, fought out"));
}

TEST_F(ServerBattle, DefeatRewardIsAddedToPlayer) {
  const int gold = player().gold();
  start(duel({.other = 60, .own = 1}));

  other->move(A::AUTO_PLAY);
  game.until("RevampedDefeatWindow");
  game.wait(1000);

  EXPECT_FALSE(game.has("RevampedVictoryWindow"));
  EXPECT_EQ(player().gold(), gold + REWARD);
  EXPECT_THAT(ends, ElementsAre("newcomer won, fought out", "veteran lost, fought out"));
  game.check();
}

TEST_F(ServerBattle, MoveOutOfTurnHasNoEffect) {
  start(duel({.other = 10, .own = 10}));
  other->move(A::AUTO_PLAY);
  other->unread.clear();

  const Json skill{{PET_NAME, CINDERCUB},
                   {BATTLE_SKILL_ID, 1},
                   {BATTLE_TARGET_PLAYER_INDEX, 0},
                   {BATTLE_TARGET_PET_INDEX, 0}};
  other->move(A::SKILL, toServerObject(skill));

  EXPECT_FALSE(other->heard(ServerPlugin::BATTLE_PLUGIN, A::SKILL));
  const Json veteransTurn{{BATTLE_CURRENT_PLAYER_INDEX, 1}};
  EXPECT_TRUE(other->heard(ServerPlugin::BATTLE_PLUGIN, A::CURRENT_PLAYER, veteransTurn));
}

TEST_F(ServerBattle, PlayerCanConcedeOnceDuringOpponentsTurn) {
  start(duel({.other = 10, .own = 10}));
  other->move(A::AUTO_PLAY);

  other->move(A::CONCEDE);
  other->move(A::CONCEDE);

  game.until("RevampedVictoryWindow");
  EXPECT_THAT(ends, ElementsAre("newcomer lost, conceded", "veteran won, conceded"));
}

TEST_F(ServerBattle, LostConnectionLosesBattle) {
  start(duel({.other = 60, .own = 1}));

  other->leave();

  game.until("RevampedVictoryWindow");
  EXPECT_THAT(ends, ElementsAre("newcomer lost, left", "veteran won, left"));
  EXPECT_FALSE(game.account("veteran").session->room);
}

TEST_F(ServerBattle, BattleIsRejectedDuringAnotherOrWhileDisabled) {
  const BattleTerms terms = duel({.other = 1, .own = 1});
  game.server().battlesEnabled = false;
  EXPECT_EQ(refusalOf(terms), ErrorCode::BATTLES_DISABLED);

  game.server().battlesEnabled = true;
  start(terms);
  EXPECT_NE(refusalOf(terms), 0);
  EXPECT_THAT(ends, IsEmpty());
}

// Battles against the computer

TEST_F(ServerBattle, ComputerPlaysForAbsentPlayer) {
  const auto absent = make<Session>(game.server(), game.account("newcomer"));

  start(terms(BattleType::TYPE_GUILD_RAID, BattleSide::playedBy(*absent, {team({CINDERCUB}, 30)}),
              {{team({MOSSBACK}, 1)}}));

  EXPECT_THAT(ends, ElementsAre("newcomer won, fought out"));
  EXPECT_FALSE(absent->room);
}

TEST_F(ServerBattle, ReviveInDungeonRestoresFirstTeam) {
  // These pets fight in two teams, of four and one.
  const auto pets = team({MOSSBACK, CINDERCUB, PEBBLIT, GLIMMOTH, BOLTBEAK}, 1);
  player().getTeam(PetTeam::TYPE_DAILY_DUNGEON)->setPetUIDs({1, 2, 3, 4, 5});
  BattleTerms dungeon = againstComputer(BattleType::TYPE_DAILY_DUNGEON,
                                        inTeams(game.server(), pets), {team({AURORIX}, 60, "1,2")});
  dungeon.keys = {{EVENT_ID, 1}, {DAILY_DUNGEON_CHALLENGE_ID, 1}};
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
  BattleTerms terms = againstComputer(BattleType::TYPE_FVF_EVENT,
                                      {team({PARADOXA, PRISMOOSE, BRAWLBAT, COGSNOUT}, 14, "1,3")},
                                      {team({MURKLING, PUFFCAP, QUILLOW, STATICAT}, 30, "1,3")});
  terms.keys = {{EVENT_ID, 1}};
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
  const Fighter weakling = team({CINDERCUB}, 1)[0], healer = team({PRISMOOSE}, 60, "1,3")[0];
  start(againstComputer({weakling, healer}, team({AURORIX}, 55, "2")));
  game.click("ability0");
  ASSERT_TRUE(game.waitFor(20'000, [&] { return ownPet(0).isDead() && screen().canAttack(); }));

  game.click("ability1");
  game.click("BattlePetSelectWindow/BattlePet");

  EXPECT_TRUE(game.waitFor(20'000, [&] { return ownPet(0).isAlive(); }));
}

TEST_F(ServerBattle, SleepingPetSkipsItsTurn) {
  start(againstComputer(team({MOSSBACK}, 30),
                        team({PUFFCAP}, 30, "3")));  // the enemy's skill sends to sleep

  game.click("ability0");
  ASSERT_TRUE(
      game.waitFor(20'000, [&] { return battleLog().find("Asleep fades") != std::string::npos; }));

  game.click("ability0");  // possible again without any move in between
}

TEST_F(ServerBattle, HiddenPetIsNotTargeted) {
  const Fighter hiding = team({TWIRLWISP}, 30, "1,3")[0], other = team({MOSSBACK}, 30)[0];
  start(againstComputer(team({MOSSBACK, PEBBLIT}, 10), {hiding, other}));
  game.click("ability0");
  ASSERT_TRUE(
      game.waitFor(20'000, [&] { return !enemyPet(0).isTargetable() && screen().canAttack(); }));
  EXPECT_TRUE(enemyPet(1).getTarget());

  screen().setCurrentTarget(&enemyPet(0));
  game.click("ability0");

  game.expect("BattlePetSelectWindow");
}

}  // namespace
