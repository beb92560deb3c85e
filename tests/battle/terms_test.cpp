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

  void TearDown() override {
    // End the battle while `ends` still exists.
    if (newcomer) newcomer->leave();
    if (localserver::Session* veteran = game.account("veteran").session) veteran->leaveRoom();
    game.server().battlesEnabled = true;
    Stadium::TearDown();
  }

  // Skills of a pet, as in the data files. All pets start with an attack.
  static constexpr const char *ATTACK = "1", *SECOND = "2", *THIRD = "3";
  static constexpr const char* ATTACK_AND_THIRD = "1,3";

  // Returns a team of these kinds of pets, which all use the same skills.
  std::vector<Fighter> team(std::initializer_list<int> kinds, int level,
                            const char* skills = ATTACK) {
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
    int newcomer, veteran;
  };
  // Describes a battle between the newcomer, who starts, and the veteran, who plays the game. Each
  // of them has one pet.
  BattleTerms duel(Levels levels) {
    newcomer = &game.as("newcomer");
    Session& first = *game.account("newcomer").session;
    return terms(BattleType::TYPE_PVP_LIVE,
                 BattleSide::playedBy(first, {team({CINDERCUB}, levels.newcomer)}),
                 BattleSide::playedBy(session(), {team({CINDERCUB}, levels.veteran)}));
  }

  void start(const BattleTerms& terms) {
    game.server().change([&] { localserver::startBattle(game.server(), terms); });
    game.wait(4000);
    if (newcomer) newcomer->catchUp();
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

  Client* newcomer = nullptr;     // the opponent in a duel
  std::vector<std::string> ends;  // how the battle has ended for each player
};

// Duels

TEST_F(ServerBattle, VictoryIsOpponentsDefeat) {
  start(duel({.newcomer = 1, .veteran = 60}));
  newcomer->move(A::AUTO_PLAY);
  game.wait(3000);  // the game shows the newcomer's move

  game.click("ability0");

  game.until("RevampedVictoryWindow");
  EXPECT_THAT(ends, ElementsAre("newcomer lost, fought out", "veteran won, fought out"));
}

TEST_F(ServerBattle, OnlyOwnTurnsAreAutoPlayed) {
  start(duel({.newcomer = 1, .veteran = 60}));

  newcomer->move(A::AUTO_PLAY);
  newcomer->move(A::AUTO_PLAY);  // it's the veteran's turn now

  EXPECT_THAT(ends, IsEmpty()) << "the veteran's first hit would win";
}

TEST_F(ServerBattle, DefeatRewardIsAddedToPlayer) {
  const int gold = player().gold();
  start(duel({.newcomer = 60, .veteran = 1}));

  newcomer->move(A::AUTO_PLAY);
  game.until("RevampedDefeatWindow");
  game.wait(1000);

  EXPECT_FALSE(game.has("RevampedVictoryWindow"));
  EXPECT_EQ(player().gold(), gold + REWARD);
  EXPECT_THAT(ends, ElementsAre("newcomer won, fought out", "veteran lost, fought out"));
  game.check();
}

// The server answers such a move by repeating whose turn it is.
TEST_F(ServerBattle, MoveOutOfTurnHasNoEffect) {
  start(duel({.newcomer = 10, .veteran = 10}));
  newcomer->move(A::AUTO_PLAY);  // the server plays the newcomer's turn, and the veteran's begins
  newcomer->unread.clear();

  const Json attack{{PET_NAME, CINDERCUB}, {BATTLE_SKILL_ID, 1}};
  newcomer->move(A::SKILL, toServerObject(attack));

  EXPECT_FALSE(newcomer->heard(ServerPlugin::BATTLE_PLUGIN, A::SKILL));
  const Json veteransTurn{{BATTLE_CURRENT_PLAYER_INDEX, 1}};
  EXPECT_TRUE(newcomer->heard(ServerPlugin::BATTLE_PLUGIN, A::CURRENT_PLAYER, veteransTurn));
}

TEST_F(ServerBattle, PlayerCanConcedeOnceDuringOpponentsTurn) {
  start(duel({.newcomer = 10, .veteran = 10}));
  newcomer->move(A::AUTO_PLAY);  // the server plays the newcomer's turn, and the veteran's begins

  newcomer->move(A::CONCEDE);
  newcomer->move(A::CONCEDE);

  game.until("RevampedVictoryWindow");
  EXPECT_THAT(ends, ElementsAre("newcomer lost, conceded", "veteran won, conceded"));
}

TEST_F(ServerBattle, LostConnectionLosesBattle) {
  start(duel({.newcomer = 60, .veteran = 1}));

  newcomer->leave();

  game.until("RevampedVictoryWindow");
  EXPECT_THAT(ends, ElementsAre("newcomer lost, left", "veteran won, left"));
  EXPECT_FALSE(game.account("veteran").session->room);
}

TEST_F(ServerBattle, BattleIsRejectedWhileBattlesAreDisabled) {
  game.server().battlesEnabled = false;

  EXPECT_EQ(refusalOf(duel({.newcomer = 1, .veteran = 1})), ErrorCode::BATTLES_DISABLED);
}

TEST_F(ServerBattle, BattleIsRejectedDuringAnother) {
  const BattleTerms terms = duel({.newcomer = 1, .veteran = 1});
  start(terms);

  EXPECT_EQ(refusalOf(terms), ErrorCode::INVALID_BATTLEFIELD_BATTLE);

  EXPECT_THAT(ends, IsEmpty()) << "the first battle must go on";
}

// Battles against the computer

TEST_F(ServerBattle, ComputerPlaysForAbsentPlayer) {
  const auto absent = make<Session>(game.server(), game.account("newcomer"));
  const BattleSide own = BattleSide::playedBy(*absent, {team({CINDERCUB}, 30)});
  const BattleSide enemies{{team({MOSSBACK}, 1)}};

  start(terms(BattleType::TYPE_GUILD_RAID, own, enemies));

  EXPECT_THAT(ends, ElementsAre("newcomer won, fought out"));
  EXPECT_FALSE(absent->room);
}

// The player's five pets fight in two teams, of four and one. The enemy defeats all of them.
TEST_F(ServerBattle, ReviveInDungeonRestoresFirstTeam) {
  player().getTeam(PetTeam::TYPE_DAILY_DUNGEON)->setPetUIDs({1, 2, 3, 4, 5});
  const Waves teams =
      inTeams(game.server(), team({MOSSBACK, CINDERCUB, PEBBLIT, GLIMMOTH, BOLTBEAK}, 1));
  BattleTerms dungeon =
      againstComputer(BattleType::TYPE_DAILY_DUNGEON, teams, {team({AURORIX}, 60)});
  dungeon.keys = {{EVENT_ID, 1}, {DAILY_DUNGEON_CHALLENGE_ID, 1}};
  dungeon.mayRevive = true;
  start(dungeon);
  game.click("autoPlayBtn");
  game.until("BattleRevivePopup");
  game.expect("playerWavePlaceholder", "2/2");

  game.click("BattleRevivePopup/acceptBtn");

  game.until("playerWavePlaceholder", "1/2");
  EXPECT_EQ(screen().battlePlayer().getAlivePets().size(), 4u);
}

// Each pet knows only its special skill, so the server has to use it.
TEST_F(ServerBattle, SpecialSkillsAreReplayed) {
  start(againstComputer(team({PARADOXA, BRAWLBAT, COGSNOUT}, 30, THIRD),
                        team({QUILLOW, MOSSBACK, MOSSBACK}, 30, THIRD)));

  // This happens at the start, so the log may have dropped it at the end.
  const auto isInspired = [this] {
    return battleLog().find("Cogsnout gains Inspired") != std::string::npos;
  };
  ASSERT_TRUE(game.waitFor(10'000, isInspired));

  game.click("autoPlayBtn");
  ASSERT_TRUE(game.waitFor(600'000, [this] { return screen().plugin().battleComplete(); }));
  game.wait(3000);  // the result window appears

  for (const char* effect : {"Paradoxa loses 50 mana", "Paradoxa gains 10 mana",
                             "Brawlbat loses 120 health", "gains Silenced"})
    EXPECT_THAT(battleLog(), HasSubstr(effect));
  game.check();
}

// Murkling's only skill here chases a fainted enemy off the field. The enemies can only guard
// themselves.
TEST_F(ServerBattle, RemovalOfPetIsReplayed) {
  const Fighter attacker = team({CINDERCUB}, 60)[0];
  const Fighter chaser = team({MURKLING}, 60, THIRD)[0];
  start(againstComputer({attacker, chaser}, team({MOSSBACK, MOSSBACK}, 30, SECOND)));

  game.click("autoPlayBtn");

  const BattlePets& enemies = screen().getBattlePlayer(ENEMY)->pets();
  ASSERT_TRUE(game.waitFor(120'000, [&] { return enemies.size() == 1; }));
  EXPECT_THAT(battleLog(), HasSubstr("Mossback is removed from the battle"));
}

// In some events, players receive points for the damage that they do.
TEST_F(ServerBattle, PointsRiseDuringBattle) {
  BattleTerms event =
      againstComputer(BattleType::TYPE_FVF_EVENT, {team({MOSSBACK}, 30)}, {team({MOSSBACK}, 30)});
  event.keys = {{EVENT_ID, 1}};
  event.points = [](const Combat::Tally& own) { return own.damage; };
  start(event);

  game.click("ability0");

  EXPECT_TRUE(game.waitFor(20'000, [this] { return screen().battlePlayer().points > 0; }));
}

// Prismoose can revive a teammate with its third skill.
TEST_F(ServerBattle, FaintedTeammateCanBeChosenForRevival) {
  const Fighter weakling = team({CINDERCUB}, 1)[0];
  const Fighter healer = team({PRISMOOSE}, 60, ATTACK_AND_THIRD)[0];
  constexpr const char* hitsAll = SECOND;  // Aurorix's second skill
  start(againstComputer({weakling, healer}, team({AURORIX}, 55, hitsAll)));
  game.click("ability0");
  ASSERT_TRUE(game.waitFor(20'000, [&] { return ownPet(0).isDead() && screen().canAttack(); }));

  game.click("ability1");
  game.click("BattlePetSelectWindow/BattlePet");

  EXPECT_TRUE(game.waitFor(20'000, [&] { return ownPet(0).isAlive(); }));
}

// Puffcap's only skill here sends its target to sleep.
TEST_F(ServerBattle, PlayerCanActWhenPetWakesUp) {
  start(againstComputer(team({MOSSBACK}, 30), team({PUFFCAP}, 30, THIRD)));

  game.click("ability0");

  ASSERT_TRUE(game.waitFor(20'000, [&] { return !ownPet(0).buffs().empty(); }));  // falls asleep

  EXPECT_TRUE(game.waitFor(20'000, [&] { return screen().canAttack(); }));
  EXPECT_THAT(battleLog(), HasSubstr("Asleep fades"));
}

// Twirlwisp's only skill here hides it.
TEST_F(ServerBattle, HiddenPetIsNotTargeted) {
  const Fighter hiding = team({TWIRLWISP}, 30, THIRD)[0];
  const Fighter visible = team({MOSSBACK}, 30)[0];
  start(againstComputer(team({MOSSBACK, PEBBLIT}, 10), {hiding, visible}));

  game.click("ability0");
  ASSERT_TRUE(
      game.waitFor(20'000, [&] { return !enemyPet(0).isTargetable() && screen().canAttack(); }));

  EXPECT_TRUE(enemyPet(1).getTarget()) << "the visible enemy must be marked instead";
  screen().setCurrentTarget(&enemyPet(0));
  game.click("ability0");
  game.expect("BattlePetSelectWindow");  // asks for another target
}

}  // namespace
