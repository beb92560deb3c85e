// Plays battles that aren't part of the campaign, such as duels, against the local server.

#include "localserver/game/Battles.h"
#include "model/error/ErrorCode.h"
#include "model/pet/PetTeam.h"
#include "plugins/ServerPlugin.h"
#include "tests/battle/Stadium.h"

using namespace localserver;
using testing::ElementsAre, testing::HasSubstr, testing::IsEmpty;

namespace {

struct ServerBattle : Stadium {
  enum {
    CINDERCUB = 2,
    COGSNOUT = 9,
    MURKLING = 11,
    PUFFCAP,
    QUILLOW,
    TWIRLWISP = 15,
    BRAWLBAT,
    PRISMOOSE = 26,
    AURORIX = 36,
    PARADOXA = 40
  };
  enum Level { WEAK = 1, AVERAGE = 30, STRONG = 60 };
  enum { NEWCOMER, VETERAN };       // the players of a duel
  static constexpr int REWARD = 7;  // gold for each player

  void TearDown() override {
    // End the battle while `ends` still exists.
    if (newcomer) newcomer->leave();
    if (localserver::Session* veteran = game.account("veteran").session) veteran->leaveRoom();
    game.server().battlesEnabled = true;
    Stadium::TearDown();
  }

  // Returns a pet that can only attack.
  Fighter fighter(int kind, Level level) { return petWithSkill(kind, level, 1); }
  // Returns a pet that can only use the special skill of its kind.
  Fighter specialist(int kind, Level level = AVERAGE) { return petWithSkill(kind, level, 3); }

  Fighter petWithSkill(int kind, Level level, int skill) {
    pugi::xml_document document;
    pugi::xml_node battle = document.append_child("battle");
    battle.append_attribute("level") = level;
    pugi::xml_node pet = battle.append_child("pets").append_child("pet");
    pet.append_attribute("id") = kind;
    pet.append_attribute("skillSlots") = skill;
    return enemiesOf(game.server(), battle).at(0).at(0);
  }

  // Returns the terms of a battle that adds its outcome to `ends`.
  BattleTerms terms(int type, BattleSide first, BattleSide second) {
    return {type, {}, {std::move(first), std::move(second)}, [this](const BattleEnd& end) {
              ends.push_back(describe(end));
              return Json{{BATTLE_GOLD, REWARD}};
            }};
  }
  // Returns text such as "veteran won by knockout".
  std::string describe(const BattleEnd& end) {
    const char* ways[] = {"by knockout", "by concession", "by disconnection"};
    const std::string name = &end.player == &game.account("veteran") ? "veteran" : "newcomer";
    return name + (end.won ? " won " : " lost ") + ways[end.how];
  }

  BattleTerms againstComputer(int type, Waves own, Waves enemies) {
    return terms(type, BattleSide::playedBy(session(), std::move(own)), {std::move(enemies)});
  }

  struct Levels {
    Level newcomer, veteran;
  };
  // Describes a battle between the newcomer, who starts, and the veteran, who plays the game. Each
  // of them has one pet.
  BattleTerms duel(Levels levels) {
    newcomer = &game.as("newcomer");
    Session& first = *game.account("newcomer").session;
    return terms(BattleType::TYPE_PVP_LIVE,
                 BattleSide::playedBy(first, {{fighter(CINDERCUB, levels.newcomer)}}),
                 BattleSide::playedBy(session(), {{fighter(CINDERCUB, levels.veteran)}}));
  }

  void start(const BattleTerms& terms) {
    game.server().change([&] { localserver::startBattle(game.server(), terms); });
    game.wait(4000);
    if (newcomer) newcomer->catchUp();
  }
  void fightComputer(const std::vector<Fighter>& own, const std::vector<Fighter>& enemies) {
    start(againstComputer(BattleType::TYPE_PVP_LIVE, {own}, {enemies}));
  }
  // Starts an event in which the player receives a point for each damage point.
  void startEventWithPointsForDamage() {
    BattleTerms event = againstComputer(BattleType::TYPE_FVF_EVENT, {{fighter(MOSSBACK, AVERAGE)}},
                                        {{fighter(MOSSBACK, AVERAGE)}});
    event.keys = {{EVENT_ID, 1}};
    event.points = [](const Combat::Tally& own) { return own.damage; };
    start(event);
  }
  // Lets Cindercub faint. Then it is Prismoose's turn, which can revive a teammate.
  void fightUntilCindercubFaints() {
    const Fighter enemyThatHitsBoth = petWithSkill(AURORIX, STRONG, 2);
    fightComputer({fighter(CINDERCUB, WEAK), specialist(PRISMOOSE, STRONG)}, {enemyThatHitsBoth});
    game.click("ability0");  // Cindercub attacks, and faints in the enemy's turn
    ASSERT_TRUE(
        game.waitFor(20'000, [this] { return ownPet(FIRST).isDead() && screen().canAttack(); }));
  }
  void startDungeonWithWeakPets(int count) {
    const std::vector<Fighter> pets(count, fighter(CINDERCUB, WEAK));
    BattleTerms dungeon = againstComputer(
        BattleType::TYPE_DAILY_DUNGEON, inTeams(game.server(), pets), {{fighter(AURORIX, STRONG)}});
    dungeon.keys = {{EVENT_ID, 1}, {DAILY_DUNGEON_CHALLENGE_ID, 1}};
    dungeon.mayRevive = true;

    // The game counts the teams itself.
    std::vector<int> uids(count);
    std::iota(uids.begin(), uids.end(), 1);
    player().getTeam(PetTeam::TYPE_DAILY_DUNGEON)->setPetUIDs(uids);
    start(dungeon);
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

  // The newcomer's pet attacks. Then it is the veteran's turn.
  void newcomerAttacks() { newcomer->move(BattleAction::AUTO_PLAY); }

  // Starts another battle, in which the player's only pet can do nothing else.
  void autoPlaySpecialSkillOf(int kind) {
    session().leaveRoom();
    fightComputer({specialist(kind)}, {fighter(MOSSBACK, AVERAGE)});
    game.click("autoPlayBtn");
  }

  // Lets the battle go on until this happens, and fails if it takes too long.
  void expectSoon(const std::function<bool()>& happens) {
    EXPECT_TRUE(game.waitFor(120'000, happens));
  }
  void expectInLog(const std::string& text) {
    SCOPED_TRACE(text);
    expectSoon([&] { return battleLog().find(text) != std::string::npos; });
  }

  Client* newcomer = nullptr;     // the opponent in a duel
  std::vector<std::string> ends;  // how the battle has ended for each player
};

// Duels

TEST_F(ServerBattle, VictoryIsOpponentsDefeat) {
  start(duel({.newcomer = WEAK, .veteran = STRONG}));
  newcomerAttacks();
  expectSoon([this] { return screen().canAttack(); });

  game.click("ability0");  // the veteran attacks

  game.until("RevampedVictoryWindow");
  EXPECT_THAT(ends, ElementsAre("newcomer lost by knockout", "veteran won by knockout"));
}

TEST_F(ServerBattle, OnlyOwnTurnsAreAutoPlayed) {
  start(duel({.newcomer = WEAK, .veteran = STRONG}));
  newcomerAttacks();

  newcomer->move(BattleAction::AUTO_PLAY);  // it's the veteran's turn

  EXPECT_THAT(ends, IsEmpty()) << "the veteran's first hit would win";
}

TEST_F(ServerBattle, LoserReceivesRewardToo) {
  const int gold = player().gold();  // of the veteran
  start(duel({.newcomer = STRONG, .veteran = WEAK}));

  newcomerAttacks();
  game.until("RevampedDefeatWindow");
  game.wait(1000);  // the reward arrives

  EXPECT_THAT(ends, ElementsAre("newcomer won by knockout", "veteran lost by knockout"));
  EXPECT_EQ(player().gold(), gold + REWARD);
  EXPECT_FALSE(game.has("RevampedVictoryWindow"));
  game.check();
}

// Otherwise, players could waste the turns of their opponents.
TEST_F(ServerBattle, MoveOutOfTurnHasNoEffect) {
  start(duel({.newcomer = AVERAGE, .veteran = AVERAGE}));
  newcomerAttacks();
  newcomer->unread.clear();

  newcomer->move(BattleAction::DEFEND);  // it's the veteran's turn

  EXPECT_FALSE(newcomer->heard(ServerPlugin::BATTLE_PLUGIN, BattleAction::DEFEND));
  const auto turn = newcomer->heard(ServerPlugin::BATTLE_PLUGIN, BattleAction::CURRENT_PLAYER);
  ASSERT_TRUE(turn) << "the server must repeat whose turn it is";
  EXPECT_EQ(turn->at(BATTLE_CURRENT_PLAYER_INDEX), VETERAN);
}

TEST_F(ServerBattle, PlayerCanConcedeDuringOpponentsTurn) {
  start(duel({.newcomer = AVERAGE, .veteran = AVERAGE}));
  newcomerAttacks();

  newcomer->move(BattleAction::CONCEDE);

  game.until("RevampedVictoryWindow");
  EXPECT_THAT(ends, ElementsAre("newcomer lost by concession", "veteran won by concession"));
}

TEST_F(ServerBattle, SecondConcessionDoesNotPayRewardsAgain) {
  start(duel({.newcomer = AVERAGE, .veteran = AVERAGE}));

  newcomer->move(BattleAction::CONCEDE);
  newcomer->move(BattleAction::CONCEDE);

  EXPECT_EQ(ends.size(), 2u) << "the battle ends once for each player";
}

TEST_F(ServerBattle, LostConnectionLosesBattle) {
  start(duel({.newcomer = STRONG, .veteran = WEAK}));

  newcomer->leave();

  game.until("RevampedVictoryWindow");
  EXPECT_THAT(ends, ElementsAre("newcomer lost by disconnection", "veteran won by disconnection"));
}

TEST_F(ServerBattle, BattleIsRejectedWhileBattlesAreDisabled) {
  game.server().battlesEnabled = false;

  EXPECT_EQ(refusalOf(duel({.newcomer = WEAK, .veteran = WEAK})), ErrorCode::BATTLES_DISABLED);
}

TEST_F(ServerBattle, BattleIsRejectedDuringAnother) {
  const BattleTerms terms = duel({.newcomer = WEAK, .veteran = WEAK});
  start(terms);

  EXPECT_EQ(refusalOf(terms), ErrorCode::INVALID_BATTLEFIELD_BATTLE);

  EXPECT_THAT(ends, IsEmpty()) << "the first battle must go on";
}

// Battles against the computer

TEST_F(ServerBattle, ComputerPlaysForAbsentPlayer) {
  const auto withoutClient = make<Session>(game.server(), game.account("newcomer"));
  const Waves newcomersTeam{{fighter(CINDERCUB, STRONG)}}, enemies{{fighter(MOSSBACK, WEAK)}};

  start(terms(BattleType::TYPE_GUILD_RAID, BattleSide::playedBy(*withoutClient, newcomersTeam),
              {enemies}));

  EXPECT_THAT(ends, ElementsAre("newcomer won by knockout"));
}

// In a dungeon, the player's pets fight in teams of four, one team after the other.
TEST_F(ServerBattle, RevivalInDungeonBringsBackFirstTeam) {
  startDungeonWithWeakPets(4 + 1);
  game.click("autoPlayBtn");
  game.until("BattleRevivePopup");
  game.expect("playerWavePlaceholder", "2/2");  // the second team has lost, too

  game.click("BattleRevivePopup/acceptBtn");

  game.until("playerWavePlaceholder", "1/2");
  EXPECT_EQ(screen().battlePlayer().getAlivePets().size(), 4u);
}

// The data files define what the special skill of each pet does.
TEST_F(ServerBattle, EffectsOfSpecialSkillsAppearInLog) {
  autoPlaySpecialSkillOf(PARADOXA);
  expectInLog("Paradoxa loses 50 mana");

  autoPlaySpecialSkillOf(BRAWLBAT);
  expectInLog("Brawlbat loses 120 health");

  autoPlaySpecialSkillOf(COGSNOUT);
  expectInLog("Cogsnout gains Inspired");

  autoPlaySpecialSkillOf(QUILLOW);
  expectInLog("Mossback gains Silenced");
}

// Murkling's special skill chases a fainted enemy off the field.
TEST_F(ServerBattle, FaintedEnemyCanBeRemoved) {
  fightComputer({fighter(CINDERCUB, STRONG), specialist(MURKLING, STRONG)},
                {fighter(MOSSBACK, AVERAGE), fighter(MOSSBACK, AVERAGE)});

  game.click("autoPlayBtn");

  expectInLog("Mossback is removed from the battle");
  EXPECT_EQ(screen().getBattlePlayer(ENEMY)->pets().size(), 1u);
}

TEST_F(ServerBattle, PointsRiseWithDamage) {
  startEventWithPointsForDamage();
  EXPECT_EQ(screen().battlePlayer().points, 0);

  game.click("ability0");

  expectSoon([this] { return screen().battlePlayer().points > 0; });
}

TEST_F(ServerBattle, FaintedTeammateCanBeChosenForRevival) {
  fightUntilCindercubFaints();

  game.click("ability0");                         // Prismoose's skill, which revives a teammate
  game.click("BattlePetSelectWindow/BattlePet");  // the only choice is Cindercub

  const BattlePet& cindercub = ownPet(FIRST);
  expectSoon([&] { return cindercub.isAlive(); });
}

// Puffcap's special skill sends its target to sleep.
TEST_F(ServerBattle, PlayerCanActWhenPetWakesUp) {
  fightComputer({fighter(MOSSBACK, AVERAGE)}, {specialist(PUFFCAP)});
  game.click("ability0");
  expectInLog("Mossback gains Asleep");

  expectInLog("Asleep fades");

  expectSoon([this] { return screen().canAttack(); });
}

// Twirlwisp's special skill hides it.
TEST_F(ServerBattle, NextEnemyIsMarkedWhenOneHides) {
  fightComputer({fighter(MOSSBACK, AVERAGE)}, {specialist(TWIRLWISP), fighter(MOSSBACK, WEAK)});
  EXPECT_TRUE(enemyPet(FIRST).getTarget());

  game.click("ability0");

  expectSoon([this] { return enemyPet(SECOND).getTarget(); });
}

}  // namespace
