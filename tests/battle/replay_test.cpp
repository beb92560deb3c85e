// Lets the server send the actions of a battle, and checks how the game shows them.

#include <sstream>

#include "Droskans.h"
#include "dalcs/GuildRaidDALC.h"
#include "events/battle/BattleEvent.h"
#include "model/battle/BattleTarget.h"
#include "model/battle/ExpSplit.h"
#include "model/pet/PetData.h"
#include "model/utility/SaveState.h"
#include "model/variable/VariableBook.h"
#include "model/zone/ZoneBook.h"
#include "tests/battle/Stadium.h"
#include "tools/Sight.h"
#include "ui/assets/AssetLoader.h"
#include "ui/assets/SWFAsset.h"
#include "ui/battle/BattlePetBuff.h"
#include "ui/battle/BattlePetStatusBar.h"
#include "ui/battle/BattleTypeFX.h"
#include "ui/dialog/DialogManager.h"
#include "ui/game/GameContainer.h"
#include "ui/skill/SkillTiles.h"

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

constexpr int MARTIAL = 2;  // an element that is strong against the player's first pet
// The tests on replaced battles tell the two nodes apart by the text "1 / 1" or "1 / 3", so these
// constants must match the number of waves that the data gives the nodes.
constexpr int NODE_WITH_ONE_WAVE = 1, NODE_WITH_THREE_WAVES = 3;

TEST(ExpSplit, PetsReceiveEqualSharesUpToWhatTheyNeed) {
  // An equal share would be 333. The first and third pet need only 100 and 50, so they get just
  // that, and the second pet receives the other 850, which is still below the 2000 it needs.
  EXPECT_THAT(splitExp(1000, {100, 2000, 50}), ElementsAre(100, 1000 - 100 - 50, 50));
  // Both needs are met with 300. The other 700 don't appear in the result, which only lists what
  // the pets receive.
  EXPECT_THAT(splitExp(1000, {100, 200}), ElementsAre(100, 200));
  // Pets that need nothing, or less than nothing, must not count when the shares are formed.
  // Otherwise the third pet would get 30 instead of all 90.
  EXPECT_THAT(splitExp(90, {0, -5, 200}), ElementsAre(0, 0, 90));
  // Without pets, there is no number to divide by, so the function must return before it forms a
  // share.
  EXPECT_THAT(splitExp(7, {}), IsEmpty());
}

// A remainder isn't divided further. It goes to the first pet that needs all of it. If there is no
// such pet, the player keeps it.
TEST(ExpSplit, RemainderGoesToOnePetOrStaysWithPlayer) {
  // Each pet gets 10 / 3 = 3, and 1 is left. The first pet still needs 96, so it takes the
  // remainder.
  EXPECT_THAT(splitExp(10, {99, 99, 99}), ElementsAre(3 + 1, 3, 3));
  // The equal share is 2 / 3 = 0, so the remainder is the whole 2. The first pet needs only 1 and
  // can't take all of it, so it goes to the second pet.
  EXPECT_THAT(splitExp(2, {1, 99, 99}), ElementsAre(0, 2, 0));
  // After 3 for each, 2 are left, but every pet needs just 1 more. No pet can take the whole
  // remainder, so the result adds up to 9 and not to 11.
  EXPECT_THAT(splitExp(11, {4, 4, 4}), ElementsAre(3, 3, 3));
}

// The start of a battle

// Returns how often the condition becomes true or false during the next seconds.
int countChanges(Driver& game, const std::function<bool()>& condition) {
  int changes = 0;
  // The state before the first wait is the starting point, so a change during the first frame
  // counts too.
  bool before = condition();
  // 200 frames of 33 ms cover 6.6 seconds. The condition is checked once per step, so a change
  // that is undone within the same step isn't counted.
  for (int frame = 0; frame < 200; ++frame) {
    game.wait(33);
    const bool now = condition();
    if (now != before) ++changes;
    before = now;
  }
  return changes;
}

TEST_F(Stadium, SkillButtonsAppearWithoutFlickering) {
  const auto hasSkills = [this] { return !screen().abilityTiles().empty(); };
  tellServer("fight veteran 1 0 3");  // at the third node of the first isle
  game.until("BattleScreen");
  // The count below starts from this state. As the buttons are absent now, one change means that
  // they appeared and stayed, while 2 or 3 would mean that they vanished again in between.
  ASSERT_FALSE(hasSkills());

  EXPECT_EQ(countChanges(game, hasSkills), 1);
}

TEST_F(Stadium, EveryBattlePaysPlayer) {
  for (const Json& battle : allBattles()) {
    SCOPED_TRACE(battle[BATTLE_TYPE]);
    startBattle(battle);
    // The gold is read anew for each battle, because the earlier rounds of the loop have already
    // paid their rewards.
    const int gold = player().gold();

    win();

    EXPECT_EQ(player().gold(), gold + BATTLE_REWARD);
    // The battle must be left before the next round starts one. Otherwise, the next battle would
    // replace a running one, which is a different case.
    game.click("RevampedVictoryWindow/nextBtn");
    game.untilGone("BattleScreen");
  }
}

TEST_F(Stadium, EveryBattleHasBackground) {
  for (const Json& battle : allBattles()) {
    SCOPED_TRACE(battle[BATTLE_TYPE]);

    startBattle(battle);

    const auto background = screen().asset();
    EXPECT_TRUE(background);
  }
}

TEST_F(Stadium, PauseButtonLeavesBattleWithoutVictoryWindow) {
  for (const Json& battle : battlesWithoutVictoryWindow()) {
    SCOPED_TRACE(battle[BATTLE_TYPE]);
    startBattle(battle);
    win();
    // The click below only proves something if no window is open. In a node battle that has lost
    // its victory window, the same button opens the window instead of leaving.
    ASSERT_FALSE(game.has("RevampedVictoryWindow"));

    game.click("quitBtn");  // the pause button

    game.untilGone("BattleScreen");
  }
}

// The server can start battles that the game's data files don't contain yet.
TEST_F(Stadium, UnknownBattlesAppearWithoutBackground) {
  constexpr int unknownType = 77, unknownNode = 99;
  // The two messages fail at different lookups: the first has a type that the game doesn't know,
  // the second has a known type but a node without data.
  for (const Json& battle : {battleMessage(unknownType), nodeBattle(unknownNode)}) {
    startBattle(battle);

    ASSERT_TRUE(game.has("BattleScreen"));
    const auto background = screen().asset();
    EXPECT_FALSE(background);
    // A battle that is newer than the data is an expected case, so the game must not report it as
    // a flaw either.
    EXPECT_THAT(game.flaws(), IsEmpty());
  }
}

TEST_F(Stadium, VictoryAtUnknownNodeIsPaid) {
  constexpr int unknownNode = 99;
  // The data files have no entry for this node, so the reward has to come from the server's
  // results alone, and recording the victory must cope with a node that can't be found.
  startBattle(nodeBattle(unknownNode));
  const int gold = player().gold();

  win();

  EXPECT_TRUE(game.has("RevampedVictoryWindow"));
  EXPECT_EQ(player().gold(), gold + BATTLE_REWARD);
}

TEST_F(Stadium, PointsAppearOnlyInEventsThatCountThem) {
  startBattle(eventBattle(BattleType::TYPE_PVE_EVENT, EventRef::EVENT_TYPE_PVE));
  EXPECT_TRUE(game.has("pointTxt"));

  // The arena battle belongs to an event as well, so being in an event is not enough to show the
  // points. It also replaces the running battle, whose points must not stay on the screen.
  startBattle(eventBattle(BattleType::TYPE_ARENA, EventRef::EVENT_TYPE_ARENA));
  EXPECT_FALSE(game.has("pointTxt"));
}

TEST_F(Stadium, EndlessWavesAreAnnounced) {
  startBattle(eventBattle(BattleType::TYPE_PVE_EVENT, EventRef::EVENT_TYPE_PVE));
  EXPECT_TRUE(game.has("infiniteWavesTxt"));

  startNodeBattle();
  EXPECT_FALSE(game.has("infiniteWavesTxt"));
}

TEST_F(Stadium, ClosedBattleIsReportedWithItsEvent) {
  int closedEvent = 0;
  const auto listener = make<Sprite>();
  // The listener is registered before the battle starts, and on the screen that is current at that
  // moment. The event carries the type of the battle's event, which must still be known when the
  // battle closes.
  MenuScreen::current()->on(BattleEvent::BATTLE_CLOSED, listener,
                            [&](BattleEvent& event) { closedEvent = event.params.eventType; });
  startBattle(eventBattle(BattleType::TYPE_BOSS_PVP, EventRef::EVENT_TYPE_BOSS_PVP));

  win();
  game.click("nextBtn");
  game.untilGone("BattleScreen");

  EXPECT_EQ(closedEvent, EventRef::EVENT_TYPE_BOSS_PVP);
}

TEST_F(Stadium, VictoryInRaidIsAnnounced) {
  int announced = 0;
  const auto listener = make<Object>();
  // The listener counts the calls instead of setting a flag, so the test also fails if the victory
  // is announced twice.
  GuildRaidDALC::on(GuildRaidDALC::GUILD_RAID_BATTLE_COMPLETE, listener.get(),
                    [&] { ++announced; });
  startBattle(raidBattle());

  win();

  EXPECT_EQ(announced, 1);
}

TEST_F(Stadium, NewEnemyWaitsForNextWave) {
  startNodeBattle();
  // In a battle with waves, a pet that joins belongs to the next wave. The game has to keep it
  // back until the action for that wave arrives, or it would stand among the enemies of the
  // current one.
  serverSends({addPet(ENEMY, pet(THIRD))});
  EXPECT_FALSE(game.has(figure(ENEMY, THIRD)));

  serverSends({nextWave()});
  EXPECT_TRUE(game.has(figure(ENEMY, THIRD)));
}

TEST_F(Stadium, NewEnemyAppearsAtOnceInBattleWithoutWaves) {
  startLiveBattle();

  // No further action follows that could bring the pet in, so the game must not hold it back as it
  // does in a battle with waves.
  serverSends({addPet(ENEMY, pet(THIRD))});

  EXPECT_TRUE(game.has(figure(ENEMY, THIRD)));
}

TEST_F(Stadium, NewBattleReplacesRunningOne) {
  startNodeBattle(NODE_WITH_THREE_WAVES);
  // This check makes sure that the first battle was really on the screen, so that the text below
  // can only come from the second one.
  game.expect("waveNumberTxt", "1 / 3");

  startNodeBattle(NODE_WITH_ONE_WAVE);

  game.expect("waveNumberTxt", "1 / 1");
}

TEST_F(Stadium, NewBattleReplacesOneThatIsStillOpening) {
  announceBattle(nodeBattle(NODE_WITH_THREE_WAVES));
  game.wait(900);  // the transition to the battle has begun

  startNodeBattle(NODE_WITH_ONE_WAVE);

  // If the opening of the first battle went on in spite of the second one, its screen would appear
  // later and the text would say "1 / 3".
  game.expect("waveNumberTxt", "1 / 1");
  EXPECT_THAT(game.flaws(), IsEmpty());
}

TEST_F(Stadium, InvalidBattleDataKeepsPlayerOnMainScreen) {
  for (const auto key : {BATTLE_PLAYERS, BATTLE_CURRENT_PLAYER_INDEX, ZONE_NODE_ID}) {
    SCOPED_TRACE(key);
    // Each round starts from a complete message, so exactly one key is missing at a time and each
    // key is shown to be required by itself.
    Json incomplete = nodeBattle();
    incomplete.erase(std::string(key));

    startBattle(incomplete);

    dismiss("won't count");
    EXPECT_FALSE(game.has("BattleScreen"));
    EXPECT_THAT(room->sessions, IsEmpty()) << "the game must leave the battle's room";
  }
}

TEST_F(Stadium, InvalidBattleDataClosesWindowsThatWaitForBattle) {
  const auto teamEditor = make<GameSprite>();  // any window will do
  DialogManager::showDialog(teamEditor);
  DialogManager::showLoading();

  Json withoutSides = nodeBattle();
  withoutSides.erase(std::string(BATTLE_PLAYERS));
  startBattle(withoutSides);
  dismiss("won't count");  // says that the battle can't be shown

  EXPECT_FALSE(DialogManager::hasPopup());
  EXPECT_FALSE(DialogManager::isLoading());
}

// The battle can't appear without its background and figures, so they have to be requested before
// the art of the skills. In this battle, the game fails between the two.
TEST_F(Stadium, BackgroundAndFiguresLoadFirst) {
  // Earlier tests have loaded the same art. Without an empty cache, the checks at the end would
  // pass even if this battle requested nothing.
  AssetLoader::clearCache();
  Json message = nodeBattle();
  // The missing health makes the game throw while it builds the player's first pet. What is in the
  // cache afterwards must have been requested before that point.
  petsIn(message, OWN)[FIRST].erase(std::string(BATTLE_PET_TOTAL_HEALTH));
  const ServerObject battle = localserver::toServerObject(message);

  EXPECT_ANY_THROW(BattleScreen::fromEsObject(battle));

  const auto scenery = BattleKind::of(BattleType::TYPE_NODE).find(battle).scenery;
  EXPECT_TRUE(AssetLoader::urlIsCached(scenery->getBattleBGAsset().path));
  // This is the figure of the very pet whose data is incomplete. So the figures have to be
  // requested in a step of their own, before the pets are built.
  EXPECT_TRUE(AssetLoader::urlIsCached(player().getPet(MOSSBACK)->getAsset().path));
}

// Skills and targets

TEST_F(Stadium, SkillIsSentOnceDespiteSecondTap) {
  startNodeBattle();

  game.click("ability0");
  clickAnyway("ability0");  // before the server has answered

  EXPECT_THAT(sentActions(), ElementsAre(BattleAction::SKILL));
}

// The server plays a turn as soon as auto-play is switched on.
TEST_F(Stadium, ImpatientClicksOnAutoPlayRequestOneTurn) {
  startNodeBattle();

  game.click("autoPlayBtn");
  clickAnyway("autoPlayBtn");  // off
  // The button is on again, but the first request is still unanswered. The game must remember that
  // it has already asked for this turn, whatever the state of the button.
  clickAnyway("autoPlayBtn");  // on again, before the server has answered

  EXPECT_THAT(sentActions(), ElementsAre(BattleAction::AUTO_PLAY));
}

TEST_F(Stadium, SkillCannotBeUsedInTurnThatServerPlays) {
  startNodeBattle();
  game.click("autoPlayBtn");

  clickAnyway("ability0");

  // The only message is the request from the auto-play button. A skill sent now would compete with
  // the move that the server is about to make.
  EXPECT_THAT(sentActions(), ElementsAre(BattleAction::AUTO_PLAY));
}

TEST_F(Stadium, PlayerCanActAfterSwitchingAutoPlayOff) {
  startNodeBattle();
  game.click("autoPlayBtn");
  game.click("autoPlayBtn");

  // Switching auto-play off doesn't take back the turn that was already requested. The player
  // regains control with the next turn, and the game must not request that one as well.
  serverSends({turnOf(OWN)});
  game.click("ability0");

  EXPECT_THAT(sentActions(), ElementsAre(BattleAction::AUTO_PLAY, BattleAction::SKILL));
}

TEST_F(Stadium, SkillHitsMarkedPet) {
  startNodeBattle();
  // The first enemy is marked from the start. Marking the second one shows that the skill follows
  // the player's choice and not the default.
  game.click(figure(ENEMY, SECOND));  // marks the pet

  game.click("ability0");

  ASSERT_THAT(sentActions(), ElementsAre(BattleAction::SKILL));
  EXPECT_EQ(moves[0].getInteger(BATTLE_SKILL_ID), VINE_WHIP);
  EXPECT_EQ(moves[0].getInteger(BATTLE_TARGET_PLAYER_INDEX), ENEMY);
  EXPECT_EQ(moves[0].getInteger(BATTLE_TARGET_PET_INDEX), SECOND);
}

TEST_F(Stadium, EnemyStaysMarkedAfterSkill) {
  startNodeBattle();
  game.click(figure(ENEMY, SECOND));

  game.click("ability0");
  // The new turn must not reset the mark to the first enemy, which would be the default.
  serverSends({turnOf(OWN)});

  EXPECT_EQ(screen().getCurrentTarget(), &enemyPet(SECOND));
}

TEST_F(Stadium, PetIsMarkedEvenIfPressMoves) {
  startNodeBattle();

  // The press begins on the status bar of the second enemy, and ends on its figure.
  game.drag("foe1/statusBarSmall", "foe1/hitbox");

  EXPECT_EQ(screen().getCurrentTarget(), &enemyPet(SECOND));
}

// An attack can't hit the player's own pets.
TEST_F(Stadium, SkillAsksForTargetIfOwnPetIsMarked) {
  startNodeBattle();
  game.click(figure(OWN, SECOND));  // marks the pet
  game.click("ability0");
  game.expect("BattlePetSelectWindow", "Choose a target for Vine Whip");

  // While the question is open, the figures are found below this window instead of on the field.
  // That is why the path starts with the window's name.
  game.click("BattlePetSelectWindow/" + figure(ENEMY, SECOND));

  ASSERT_THAT(sentActions(), ElementsAre(BattleAction::SKILL));
  EXPECT_EQ(moves[0].getInteger(BATTLE_TARGET_PET_INDEX), SECOND);
}

TEST_F(Stadium, NextActionClosesQuestionForTarget) {
  startNodeBattle();
  game.click(figure(OWN, SECOND));  // an attack can't hit this pet
  game.click("ability0");
  game.expect("BattlePetSelectWindow");  // so the game asks for a target

  // This action is not an answer to the question. Any figures in the window have to go back to the
  // field first, because the hit is shown on one of them.
  serverSends({hit(ENEMY, FIRST)});

  EXPECT_FALSE(game.has("BattlePetSelectWindow"));
  EXPECT_TRUE(game.has("BattleScreen/foe1")) << "the pets must return to the field";
}

TEST_F(Stadium, TargetsBelongToGroupOfQuery) {
  startNodeBattle();
  const BattlePlayer& me = screen().battlePlayer();

  EXPECT_THAT(targetsOf({.kind = BattleTarget::TYPE_ALL, .side = me}),
              ElementsAre("own0", "own1", "foe0", "foe1"));
  // The query names a side and no pet, so "self" is the acting pet. At the start of a battle, that
  // is the first pet of the player, own0.
  EXPECT_THAT(targetsOf({.kind = BattleTarget::TYPE_SELF, .side = me}), ElementsAre("own0"));
  EXPECT_THAT(targetsOf({.kind = BattleTarget::TYPE_SELF_TEAM_OTHERS, .side = me}),
              ElementsAre("own1"));
}

TEST_F(Stadium, TargetsCanBeTeammatesOfSelectedPet) {
  startNodeBattle();
  TargetQuery teammates{.kind = BattleTarget::TYPE_SELECT_TEAM_OTHERS,
                        .side = screen().battlePlayer()};
  EXPECT_THAT(targetsOf(teammates), IsEmpty()) << "no pet is selected";

  teammates.selected = &ownPet(SECOND);
  // The teammates are those of the selected pet and not of the acting one. With the second pet
  // selected, own0 is left, although own0 is the pet whose turn it is.
  EXPECT_THAT(targetsOf(teammates), ElementsAre("own0"));
}

TEST_F(Stadium, TargetsExcludeFaintedPetsByDefault) {
  startNodeBattle();
  serverSends({faint(ENEMY, FIRST)});

  // The query sets neither `dead` nor `alive`, so this also pins their defaults: living pets are
  // included and fainted ones are not.
  EXPECT_THAT(targetsOf({.kind = BattleTarget::TYPE_ALL, .side = screen().battlePlayer()}),
              ElementsAre("own0", "own1", "foe1"));
}

// A fainted pet can be chased off the field.
TEST_F(Stadium, TargetsExcludeFaintedPetsThatHaveLeft) {
  startNodeBattle();
  serverSends({faint(ENEMY, FIRST)});
  const TargetQuery fainted{.kind = BattleTarget::TYPE_ALL,
                            .side = screen().battlePlayer(),
                            .dead = true,
                            .alive = false};
  // A fainted pet stays on the field and can still be a target, for example for a skill that
  // revives it. Only leave() takes it out of the candidates.
  EXPECT_THAT(targetsOf(fainted), ElementsAre("foe0"));

  enemyPet(FIRST).leave();

  EXPECT_THAT(targetsOf(fainted), IsEmpty());
}

// A skill can hit several times, each time a random enemy. Here, only one enemy is left.
TEST_F(Stadium, TargetsCanBeDrawnRepeatedly) {
  startNodeBattle();
  serverSends({faint(ENEMY, FIRST)});

  // The draws are random, so a single candidate makes the result predictable. The same pet has to
  // come up three times, which means that a draw must not remove it from the candidates.
  const TargetQuery threeDraws{
      .kind = BattleTarget::TYPE_ENEMY_TEAM, .side = screen().battlePlayer(), .count = 3};
  EXPECT_THAT(targetsOf(threeDraws), ElementsAre("foe1", "foe1", "foe1"));
}

TEST_F(Stadium, ServerPlaysOnceForStunnedPet) {
  startNodeBattle();

  // The first pet is already acting when the buff arrives, and then its turn is announced again.
  // Both actions find a stunned pet on its turn, but only one request may be sent.
  serverSends({addBuff(OWN, FIRST, 1, "stunned"), turnOf(OWN)});

  EXPECT_THAT(sentActions(), ElementsAre(BattleAction::AUTO_PLAY));
  EXPECT_TRUE(game.has("ability0/disableIcon"));
}

TEST_F(Stadium, AutoPlayWaitsUntilHitWasShown) {
  startNodeBattle();
  startShowing({hit(ENEMY, FIRST)});

  clickAnyway("autoPlayBtn");
  // There is no wait between the click and this check. The request has to be kept and sent by the
  // game itself once the hit is over, without a second click.
  EXPECT_THAT(moves, IsEmpty()) << "the hit is still being shown";

  game.wait(1000);
  EXPECT_THAT(sentActions(), ElementsAre(BattleAction::AUTO_PLAY));
}

TEST_F(Stadium, AutoPlayWaitsForBannerOfWave) {
  startNodeBattle();
  startShowing({nextWave()});

  clickAnyway("autoPlayBtn");
  game.wait(500);
  EXPECT_THAT(moves, IsEmpty()) << "the banner is still visible";

  // Together with the 500 ms above, this is long enough for the banner to disappear, after which
  // the kept request must go out by itself.
  game.wait(2000);
  EXPECT_THAT(sentActions(), ElementsAre(BattleAction::AUTO_PLAY));
}

TEST_F(Stadium, AutoPlayDoesNotAnswerReviveOffer) {
  startNodeBattle();
  game.click("autoPlayBtn");
  // The click has already sent a request for the current turn. It is dropped here, so that the
  // check at the end sees only what is sent after the offer.
  moves.clear();

  serverSends({reviveOffer()});
  game.wait(2000);

  EXPECT_TRUE(game.has("BattleRevivePopup"));
  EXPECT_THAT(moves, IsEmpty());
}

// Adds skill features that the local data doesn't use. Cindercub's Strike is free, its Heavy Strike
// costs mana, and its Flurry costs health. Mossback's Guard is passive.
struct OtherSkills : Stadium {
  // GoogleTest calls this once, before it creates the first fixture of the suite. So the hook is
  // set before any SetUp() starts a battle.
  static void SetUpTestSuite() { changeData = changeSkills; }
  static void changeSkills(localserver::Server& server) {
    pugi::xml_node book = server.data.root("SkillBook.xml");
    // A pugixml node is a handle, so edits through the returned node change the tree of `book`
    // itself. For an unknown link, the handle is empty and pugixml ignores the edits without an
    // error, so a misspelt link shows up only in the tests' results.
    const auto skill = [&](const char* link) {
      return book.child("skills").find_child_by_attribute("link", link);
    };
    skill("heavystrike").append_attribute("manaCost") = HEAVY_STRIKE_MANA;
    skill("flurry").append_attribute("healthCost") = FLURRY_HEALTH;

    // Guard gives further buffs, each with the effect that it is named after.
    pugi::xml_node action = skill("guard").child("action");
    pugi::xml_node guarded = action.child("buff");
    for (const char* effect : {"silence", "sleep", "untargetable"}) {
      // The copy is appended behind the existing buffs, so `guarded` stays the first one. Only its
      // link and its effect are changed, and everything else is as in Guarded.
      pugi::xml_node copy = action.append_copy(guarded);
      copy.attribute("link") = effect;
      copy.child("effect").attribute("type") = effect;
    }
    // This has to come after the loop. If the buff became passive earlier, the copies would be
    // passive too, and the game would treat silence and sleep as buffs that depend on their
    // source.
    guarded.attribute("type") = "passive";

    std::ostringstream text;
    book.print(text);
    server.data.put("SkillBook.xml", text.str());
  }

  void SetUp() override {
    // Only Cindercub receives mana. The 12 are the starting point for mana(), and
    // ManaIsShownForPetThatHasSome relies on the first pet having none.
    Json message = nodeBattle();
    petsIn(message, OWN)[CINDERCUB].update(
        {{BATTLE_PET_TOTAL_MANA, 20}, {BATTLE_PET_CURRENT_MANA, 12}});
    startBattle(message);
  }

  enum SkillState { USABLE, DISABLED, TOO_EXPENSIVE };
  // Returns the state of each skill of the acting pet.
  std::vector<SkillState> skillStates() {
    std::vector<SkillState> states;
    for (const auto& tile : screen().abilityTiles()) {
      // The icon is checked first, so a skill that is both disabled and too expensive counts as
      // DISABLED. The lower alpha alone means that the pet can't pay for it.
      if (tile->child("disableIcon").visible()) {
        states.push_back(DISABLED);
      } else if (tile->tile().alpha() < 1) {
        states.push_back(TOO_EXPENSIVE);
      } else {
        // A tile that looks usable must also react to clicks. This is checked here, so every test
        // that asks for the states covers it.
        EXPECT_TRUE(tile->tile().clickable());
        states.push_back(USABLE);
      }
    }
    return states;
  }
  // Cindercub's mana changes from 12 to `left`.
  static Json mana(int left) {
    // The change is always counted from 12: mana(2) sends 2 as the new mana and -10 as the change.
    // After an earlier call in the same test, the new mana is still right, but the change no
    // longer matches the step.
    return petAction(BattleAction::MANA_CHANGE, OWN, CINDERCUB,
                     {{BATTLE_PET_CURRENT_MANA, left},
                      {BATTLE_MANA_CHANGE, left - 12},
                      {BATTLE_EFFECT_MODIFIER, 0}});
  }

  static constexpr int CINDERCUB = 1;  // its index in the team
  // The same constants go into the server's data and into the tests, so that the tests can set a
  // pet to exactly the price of a skill or to one less.
  static constexpr int HEAVY_STRIKE_MANA = 3, FLURRY_HEALTH = 20;
};

TEST_F(OtherSkills, SilenceDisablesSkillsThatCostSomething) {
  serverSends({turnOf(OWN, CINDERCUB)});
  // At the start, 12 mana covers the price of 3. So the skills that are disabled below are
  // disabled by the buff and not by their cost.
  EXPECT_THAT(skillStates(), ElementsAre(USABLE, USABLE, USABLE));

  serverSends({addBuff(OWN, CINDERCUB, 1, "silence")});

  EXPECT_THAT(skillStates(), ElementsAre(USABLE, DISABLED, DISABLED));
}

TEST_F(OtherSkills, SleepDisablesAllSkills) {
  serverSends({turnOf(OWN, CINDERCUB), addBuff(OWN, CINDERCUB, 1, "sleep")});

  EXPECT_THAT(skillStates(), ElementsAre(DISABLED, DISABLED, DISABLED));
}

// The first skill is free, the second one costs mana, and the third one costs health.
TEST_F(OtherSkills, SkillNeedsItsManaAndHealth) {
  // The pet has exactly what the skills cost: 3 mana and 20 health. This must be enough, so the
  // game has to compare with "at least" and not with "more than".
  serverSends({turnOf(OWN, CINDERCUB), mana(HEAVY_STRIKE_MANA),
               hit(OWN, CINDERCUB, {.left = FLURRY_HEALTH})});
  EXPECT_THAT(skillStates(), ElementsAre(USABLE, USABLE, USABLE));

  // One less of each, 2 mana and 19 health, is the first amount that is too small.
  serverSends({mana(HEAVY_STRIKE_MANA - 1), hit(OWN, CINDERCUB, {.left = FLURRY_HEALTH - 1})});
  EXPECT_THAT(skillStates(), ElementsAre(USABLE, TOO_EXPENSIVE, TOO_EXPENSIVE));
}

TEST_F(OtherSkills, SkillThatIsTooExpensiveCannotBeUsed) {
  serverSends({turnOf(OWN, CINDERCUB), mana(0)});

  clickAnyway("ability1");  // costs mana

  EXPECT_THAT(moves, IsEmpty());
}

TEST_F(OtherSkills, ManaIsShownForPetThatHasSome) {
  EXPECT_FALSE(game.has("BattleManaCost")) << "the first pet has no mana";

  serverSends({turnOf(OWN, CINDERCUB), mana(2)});

  // The two numbers are the current and the total mana. The pet had 12, so the log reports a loss
  // of 10.
  game.expect("BattleManaCost", "2 / 20");
  EXPECT_THAT(battleLog(), HasSubstr("Cindercub loses 10 mana."));
}

TEST_F(OtherSkills, PassiveSkillOnlyShowsItsDescription) {
  // It is the first pet's turn, so this button is Mossback's Guard and not Cindercub's Heavy
  // Strike. Guard is passive only because changeSkills() has made it so.
  game.click("ability1");

  game.expect("SkillBubble/cooldownTxt", "-");
  EXPECT_THAT(moves, IsEmpty());
}

// A larger screen moves the skills.
TEST_F(OtherSkills, DescriptionPointsAtItsSkillAfterResize) {
  game.click("ability1");
  game.expect("SkillBubble");

  game.setSize(1024, 768);
  game.wait(100);

  const auto middleOf = [this](const char* path) {
    return Sight::shownBox(game.find(path)).center().x;
  };
  EXPECT_NEAR(middleOf("SkillBubble/hook"), middleOf("ability1"), 5);
}

// The server can't remove a passive buff while the pet that causes it is alive.
TEST_F(OtherSkills, PassiveBuffLastsUntilItsSourceFaints) {
  constexpr int aura = 1;  // the buff's index on its pet
  // "guarded" is a passive buff only in this fixture. In BuffsAppearAndFade, the same buff is an
  // ordinary one, and the server can remove it at once.
  Json addAura = addBuff(OWN, SECOND, aura, "guarded");
  addAura[BATTLE_SOURCE_PET_INDEX] = FIRST;

  serverSends({addAura, removeBuff(OWN, SECOND, aura)});
  EXPECT_TRUE(ownPet(SECOND).getBuff(aura));

  // The order matters: the game must have registered that the source has fainted before it handles
  // the removal, or it would refuse it again.
  serverSends({faint(OWN, FIRST), removeBuff(OWN, SECOND, aura)});
  EXPECT_FALSE(ownPet(SECOND).getBuff(aura));
}

TEST_F(OtherSkills, UntargetablePetCannotBeMarked) {
  serverSends({addBuff(ENEMY, SECOND, 1, "untargetable")});

  game.click("foe1/hitbox");

  // The first enemy was marked before the click. The click on the second one must leave that mark
  // alone instead of moving or clearing it.
  EXPECT_EQ(screen().getCurrentTarget(), &enemyPet(FIRST));
}

TEST_F(OtherSkills, SkillAsksForTargetIfMarkedPetCannotBeHit) {
  serverSends({addBuff(ENEMY, FIRST, 1, "untargetable")});
  // The mark is set directly, because a click can't mark an untargetable pet. A marked pet can
  // still be out of reach, and then the skill must ask instead of being sent.
  screen().setCurrentTarget(&enemyPet(FIRST));

  game.click("ability0");

  game.expect("BattlePetSelectWindow");
}

// The replay of actions

TEST_F(Stadium, HitIsDescribedAbovePet) {
  startNodeBattle();

  startShowing({hit(ENEMY, FIRST, {.change = -130, .critical = true, .attackerType = MARTIAL})});

  game.expect("BattleDisplayText", "Critical!");
  game.expect("BattleDisplayText", "Strong");  // martial against mundane
  game.expect("BattleDisplayText", "-130");
}

TEST_F(Stadium, FatalHitIsDescribedInLog) {
  constexpr int extraDamage = 30;  // because of the attacker's element
  startNodeBattle();

  serverSends(
      {hit(ENEMY, FIRST, {.change = -130, .left = 0, .critical = true, .modifier = extraDamage})});

  // The 30 appear next to the 130 and are not added to them, because they are already part of the
  // change.
  EXPECT_THAT(battleLog(), HasSubstr("Enemy's Mossback loses 130 (+30) health. Critical Hit!"));
  // The server has sent no separate action for the fainting. The game concludes it from the health
  // of 0 that the hit leaves.
  EXPECT_THAT(battleLog(), HasSubstr("Mossback has fainted."));
}

TEST_F(Stadium, NextEnemyIsMarkedWhenOneFaints) {
  startNodeBattle();
  EXPECT_EQ(screen().getCurrentTarget(), &enemyPet(FIRST));

  serverSends({faint(ENEMY, FIRST)});

  EXPECT_EQ(screen().getCurrentTarget(), &enemyPet(SECOND));
}

TEST_F(Stadium, HealingRevivesPetWithAtMostItsTotalHealth) {
  startNodeBattle();
  serverSends({faint(ENEMY, FIRST)});

  // There is no action for a revival here. The pet revives because its health rises above 0.
  serverSends({healthChange(ENEMY, FIRST, {.change = 500, .left = 500})});

  EXPECT_EQ(enemyPet(FIRST).currentHealth(), 100) << "the pet can't have more than 100 health";
  // The log repeats the amount that the server has sent, while the pet's health is limited to its
  // total.
  EXPECT_THAT(battleLog(), HasSubstr("gains 500 health."));
  EXPECT_THAT(battleLog(), HasSubstr("has revived."));
}

TEST_F(Stadium, BuffsAppearAndFade) {
  constexpr int buff = 1;  // its index on the pet
  startNodeBattle();

  serverSends({addBuff(OWN, FIRST, buff, "guarded")});
  EXPECT_TRUE(ownPet(FIRST).getBuff(buff));
  EXPECT_THAT(battleLog(), HasSubstr("gains Guarded."));

  serverSends({removeBuff(OWN, FIRST, buff)});
  EXPECT_FALSE(ownPet(FIRST).getBuff(buff));
  EXPECT_THAT(battleLog(), HasSubstr("'s Guarded fades."));
}

// Tells the game how many turns are left of a buff on the player's first pet.
Json remainingTurns(int buff, int turns) {
  // Several buffs can change in one action, so the values form a list. Json::array keeps it a list
  // even with a single entry.
  const Json change{{BATTLE_PET_BUFF_INDEX, buff}, {BATTLE_PET_BUFF_DURATION, turns}};
  return Stadium::petAction(BattleAction::BUFF_DURATIONS, Stadium::OWN, Stadium::FIRST,
                            {{BATTLE_PET_BUFFS, Json::array({change})}});
}

TEST_F(Stadium, ServerCanShortenBuff) {
  constexpr int buff = 1;  // its index on the pet
  startNodeBattle();
  serverSends({addBuff(OWN, FIRST, buff, "poisoned")});
  // If the buff lasted just one turn to begin with, the check at the end would pass without any
  // change.
  ASSERT_GT(ownPet(FIRST).getBuff(buff)->duration(), 1);

  serverSends({remainingTurns(buff, 1)});

  EXPECT_EQ(ownPet(FIRST).getBuff(buff)->duration(), 1);
}

TEST_F(Stadium, ShieldIsShownOnPet) {
  startNodeBattle();

  serverSends({shield(OWN, FIRST, 1250)});

  game.expect("own0/manaTxt", "1,250");  // the shield takes the place of the mana
}

TEST_F(Stadium, LogMentionsDisabledSkill) {
  startNodeBattle();

  const Json guardForTwoTurns{{BATTLE_PET_SKILL_ID, GUARD}, {BATTLE_PET_SKILL_DURATION, 2}};
  serverSends({petAction(BattleAction::SKILL_DISABLE, OWN, FIRST, guardForTwoTurns)});

  EXPECT_THAT(battleLog(), HasSubstr("'s Guard is disabled for 2 turns."));
}

TEST_F(Stadium, LogMentionsDefence) {
  startNodeBattle();

  serverSends({petAction(BattleAction::DEFEND, OWN, FIRST, {{BATTLE_PET_DEFENDING, true}})});

  EXPECT_THAT(battleLog(), HasSubstr("is now defending."));
}

// Guard can't be used for this many turns.
Json cooldownOfGuard(int pet, int turns) {
  // The position in the list is the skill's id, so the list needs GUARD + 1 entries to reach
  // Guard. The others are 0, which means that those skills are ready.
  std::vector<int> cooldowns(Stadium::GUARD + 1);
  cooldowns[Stadium::GUARD] = turns;
  return Stadium::petAction(BattleAction::COOLDOWNS, Stadium::OWN, pet,
                            {{BATTLE_PET_COOLDOWNS, cooldowns}});
}

TEST_F(Stadium, CurrentTurnCountsForCooldownOfActingPet) {
  startNodeBattle();

  serverSends({cooldownOfGuard(FIRST, 3), cooldownOfGuard(SECOND, 3)});

  EXPECT_EQ(ownPet(FIRST).getSkillCooldown(GUARD), 3 - 1) << "this is one of the pet's three turns";
  EXPECT_EQ(ownPet(SECOND).getSkillCooldown(GUARD), 3) << "it isn't this pet's turn";
}

TEST_F(Stadium, SkillIsDisabledDuringCooldown) {
  startNodeBattle();

  // The first pet is acting, so one of the three turns is already counted and two are left. That
  // still keeps the button from being clicked.
  serverSends({cooldownOfGuard(FIRST, 3)});

  const auto guard = screen().abilityTiles()[1];
  EXPECT_FALSE(guard->tile().clickable());
}

// A side loses when `deadTriggered` is true for all of its pets. A revival clears it only at the
// start of the side's next turn.
TEST_F(Stadium, RevivedPetCountsAsAliveFromNextTurnOfItsSide) {
  startNodeBattle();
  serverSends({faint(ENEMY, FIRST), revive(ENEMY, FIRST)});
  EXPECT_TRUE(enemyPet(FIRST).deadTriggered);

  serverSends({turnOf(ENEMY)});

  EXPECT_FALSE(enemyPet(FIRST).deadTriggered);
}

TEST_F(Stadium, OnlyPetOfCurrentSideIsActing) {
  startNodeBattle();

  serverSends({turnOf(ENEMY)});

  // Each side keeps a current pet of its own. The turn has to be taken from the player's pet when
  // it is given to the enemy's.
  EXPECT_TRUE(enemyPet(FIRST).getTurn());
  EXPECT_FALSE(ownPet(FIRST).getTurn());
}

// The icon marks enemies whose element is strong or weak against that of the acting pet.
bool hasElementIcon(const BattlePet& pet) {
  return pet.statusBarSmall()->child("modifierIcon").visible();
}

// The first pet of each side is mundane, and the second one is martial.
TEST_F(Stadium, ElementIconMarksEnemiesOfOtherElement) {
  startLiveBattle();

  serverSends({turnOf(OWN, FIRST)});
  EXPECT_FALSE(hasElementIcon(enemyPet(FIRST))) << "both are mundane";
  EXPECT_TRUE(hasElementIcon(enemyPet(SECOND))) << "mundane against martial";

  serverSends({turnOf(OWN, SECOND)});
  EXPECT_TRUE(hasElementIcon(enemyPet(FIRST))) << "martial against mundane";
  EXPECT_FALSE(hasElementIcon(enemyPet(SECOND))) << "both are martial";
}

TEST_F(Stadium, ElementIconsFollowChangeOfActingPet) {
  startLiveBattle();
  serverSends({turnOf(OWN, FIRST)});
  EXPECT_FALSE(hasElementIcon(enemyPet(FIRST))) << "both are mundane";

  const Json change{{BATTLE_PLAYER_INDEX, OWN}, {BATTLE_CURRENT_PET_INDEX, SECOND}};
  // This changes the acting pet without starting a turn. If the icons were updated only when a
  // turn begins, they would still compare with the first pet.
  serverSends({action(BattleAction::CURRENT_PET, change)});

  EXPECT_TRUE(hasElementIcon(enemyPet(FIRST))) << "martial against mundane";
}

TEST_F(Stadium, ElementIconMarksEnemyThatJoinsLater) {
  startLiveBattle();
  serverSends({turnOf(OWN, SECOND)});

  // In a live battle, the pet joins at once and in the middle of a turn, so its icon has to be set
  // when it joins and not at the next turn.
  serverSends({addPet(ENEMY, pet(THIRD, MOSSBACK))});

  EXPECT_TRUE(hasElementIcon(enemyPet(THIRD))) << "martial against mundane";
}

// The log colours the names with markup of its own, so the names must not contain any.
TEST_F(Stadium, MarkupInPetNameIsRemovedFromLog) {
  Json message = nodeBattle();
  petsIn(message, ENEMY)[FIRST][PET_NAME] = "<font size='90'>Rex";
  startBattle(message);

  serverSends({turnOf(ENEMY)});

  const std::string turnBegins = screen().battleLog().lines().back();
  EXPECT_THAT(turnBegins, HasSubstr("Rex"));
  // The log's own markup may be in the line, so the check looks for an attribute that can only
  // come from the name.
  EXPECT_THAT(turnBegins, Not(HasSubstr("size=")));
}

TEST_F(Stadium, LinkInPlayerNameIsRemovedFromLog) {
  Json message = battleMessage(BattleType::TYPE_PVP_LIVE);
  message[BATTLE_PLAYERS][ENEMY].update(
      {{CHARACTER_PLAYER_ID, "X1"}, {CHARACTER_NAME, "<a href='event:x'>Arcy</a>"}});
  startBattle(message);

  serverSends({turnOf(ENEMY)});

  const std::string turnBegins = screen().battleLog().lines().back();
  EXPECT_THAT(turnBegins, HasSubstr("Arcy"));
  EXPECT_THAT(turnBegins, Not(HasSubstr("href")));
}

TEST_F(Stadium, UnknownPetIsLeftOut) {
  Json message = nodeBattle();
  petsIn(message, ENEMY)[FIRST][PET_ID] = 9999;  // doesn't exist

  startBattle(message);

  EXPECT_FALSE(game.has(figure(ENEMY, FIRST)));
  // The second enemy keeps its index although the first one is missing. The server addresses pets
  // by index, so if the others moved up, its actions would reach the wrong pet.
  EXPECT_TRUE(game.has(figure(ENEMY, SECOND)));
}

TEST_F(Stadium, UnknownBuffIsLeftOut) {
  const Json unknownBuff{
      {BATTLE_PET_BUFF_INDEX, 1}, {BATTLE_PET_BUFF_ID, 9999}, {BATTLE_PET_BUFF_DURATION, 1}};
  Json message = nodeBattle();
  petsIn(message, OWN)[FIRST][BATTLE_PET_BUFFS] = Json::array({unknownBuff});

  startBattle(message);

  EXPECT_THAT(ownPet(FIRST).buffs(), IsEmpty());
}

TEST_F(Stadium, ActionsWithUnknownIdsAreSkipped) {
  startNodeBattle();

  serverSends(actionsWithUnknownIds());
  // The invalid actions must not hold up those behind them. A pet with 60 of its 100 health shows
  // that the hit was applied, and the turn gives control back to the player.
  serverSends({hit(ENEMY, SECOND, {.left = 60}), turnOf(OWN)});  // valid

  EXPECT_EQ(enemyPet(SECOND).currentHealth(), 60);
  game.click("ability0");
  EXPECT_THAT(sentActions(), ElementsAre(BattleAction::SKILL))
      << "the player must be able to go on";
}

// Returns an action of each kind, except those that end the battle or need no values.
std::vector<Json> actionsWithoutValues() {
  using B = BattleAction;
  std::vector<Json> actions;
  // The loop goes through the codes as consecutive numbers, so a new kind within the range is
  // included by itself. A new kind after SHIELD needs a new upper limit here.
  for (int code = B::START_BATTLE; code <= B::SHIELD; ++code)
    if (code != B::SKILL_TIMEOUT && code != B::COMPLETE && code != B::PET_REMOVE)
      actions.push_back(Stadium::petAction(code, Stadium::OWN, Stadium::SECOND));
  return actions;
}

TEST_F(Stadium, ActionsWithoutValuesAreSkippedAndReported) {
  startNodeBattle();
  const std::vector<Json> actions = actionsWithoutValues();
  constexpr double toShowAll = 20'000;  // milliseconds

  serverSends(actions, toShowAll);
  serverSends({hit(ENEMY, SECOND, {.left = 60})});  // valid

  EXPECT_EQ(enemyPet(SECOND).currentHealth(), 60);
  EXPECT_THAT(game.unseenFlaws(), Contains(HasSubstr("is missing")));
}

TEST_F(Stadium, UnreadableTurnOffersReconnect) {
  startNodeBattle();
  serverSends({turnOf(OWN)});

  // The entries of the list are numbers and not objects, so the game can't even tell which actions
  // it has missed. Unlike an action with missing values, this can't be skipped, because the game
  // would no longer match the server.
  room->send({{MESSAGE_LIST, {1, 2}}});

  game.expect("RevampedDialogWindow", "Reconnect");
}

// The speed of a battle

struct BattleSpeed : Stadium {
  // Earlier tests may have saved other settings.
  void SetUp() override {
    // The settings outlive a single test, so they are reset before the test body starts its
    // battle.
    session().player->state()[CHARACTER_BATTLE_SPEED] = 1;
    Droskans::SAVE_STATE().setReducedAnimations(false);
  }

  // Returns the milliseconds in which the game shows an attack.
  double timeOfAttack() {
    const Json skill = petAction(BattleAction::SKILL, ENEMY, FIRST,
                                 {{BATTLE_SKILL_ID, VINE_WHIP}, {BATTLE_PET_COOLDOWNS, {0, 0}}});
    // The last argument keeps serverSends() from waiting until everything was shown. It returns
    // after 1 ms, and the measurement starts while the attack is still at its beginning.
    serverSends({skill, effect(OWN, FIRST), hit(OWN, FIRST), turnOf(OWN)}, 1);
    // The loop checks every 5 ms whether all actions have been shown, so the result can be a few
    // milliseconds off. The tolerances of the tests allow for that.
    const double start = Loop::now();
    while (!screen().plugin().isIdle()) game.wait(5);
    return Loop::now() - start;
  }
  // The saved speed is the multiplier on the button, 1 or 2. Player and screen instead use a
  // factor for durations, where 0.5 means twice as fast.
  int savedSpeed() { return session().player->state()[CHARACTER_BATTLE_SPEED]; }
};

TEST_F(BattleSpeed, LeavesTimeToWatchAttack) {
  startNodeBattle();

  constexpr double animation = 700, effect = 250, hit = 250, nextTurn = 250;  // milliseconds
  // One part for each of the four actions that timeOfAttack() sends: 700 + 250 + 250 + 250 = 1450
  // ms.
  EXPECT_NEAR(timeOfAttack(), animation + effect + hit + nextTurn, 50);
}

TEST_F(BattleSpeed, IsDoubledByButton) {
  startNodeBattle();
  const double normalTime = timeOfAttack();

  game.click("battleSpeedBtn");

  game.expect("battleSpeedBtn", "2X");
  EXPECT_NEAR(timeOfAttack(), normalTime / 2, 120);  // milliseconds
}

TEST_F(BattleSpeed, IsHigherWithoutEffects) {
  startNodeBattle();
  const double timeWithEffect = timeOfAttack();

  Droskans::SAVE_STATE().setReducedAnimations(true);

  // The effect takes 250 ms of the normal time, and 50 ms are left as tolerance. The setting was
  // changed during the battle, so the game has to read it for each attack and not just at the
  // start.
  EXPECT_LT(timeOfAttack(), timeWithEffect - 200);  // milliseconds
}

TEST_F(BattleSpeed, ReturnsToNormalWhenBossFalls) {
  startNodeBattle();
  game.click("battleSpeedBtn");
  game.expect("battleSpeedBtn", "2X");
  // The flag alone makes a pet the boss here, so a battle at an ordinary node is enough.
  enemyPet(SECOND).isBoss = true;

  serverSends({faint(ENEMY, SECOND)});

  game.expect("battleSpeedBtn", "1X");
  EXPECT_EQ(screen().currentBattleSpeed(), 1);
}

TEST_F(BattleSpeed, IsSavedAfterBattle) {
  startNodeBattle();
  game.click("battleSpeedBtn");
  // During the battle, the new speed applies only to the screen. It is saved when the battle ends,
  // and a defeat must save it as well.
  EXPECT_EQ(savedSpeed(), 1);

  serverSends({battleWonBy(ENEMY)});
  game.click("nextBtn");
  game.untilGone("BattleScreen");

  EXPECT_EQ(savedSpeed(), 2);
}

TEST_F(Stadium, LockedButtonsExplainWhereToUnlockThem) {
  startNodeBattle();
  screen().lockAutoplay();  // also locks the speed

  clickAnyway("autoPlayBtn");
  dismiss("Verdant Steps");

  clickAnyway("battleSpeedBtn");
  dismiss("Ember Hollow");
}

TEST_F(Stadium, LockedBattleIsSlowButKeepsPlayersChoice) {
  constexpr double twiceAsFast = 0.5;  // a factor for all durations
  player().setBattleSpeed(twiceAsFast);
  startNodeBattle();

  screen().lockAutoplay();

  EXPECT_EQ(screen().currentBattleSpeed(), 1);
  // The lock may slow down only this battle. If it overwrote the player's setting, later battles
  // would be slow too.
  EXPECT_EQ(player().battleSpeed(), twiceAsFast);
}

// Animations

std::string animationOf(const BattlePet& pet) {
  // The cast to a reference throws if the asset is of another class, so the test fails instead of
  // reading a wrong object.
  return dynamic_cast<SWFAsset&>(*pet.asset()).label();
}

TEST_F(Stadium, HitPetFlinchesForMoment) {
  startNodeBattle();
  startShowing({hit(ENEMY, FIRST)});
  EXPECT_EQ(animationOf(enemyPet(FIRST)), "hit");

  game.wait(700);
  EXPECT_EQ(animationOf(enemyPet(FIRST)), "idle");
}

TEST_F(Stadium, HitPetFinishesItsAttack) {
  startNodeBattle();
  enemyPet(FIRST).playAnimation(PetRef::ANIMATION_ATTACK);

  startShowing({hit(ENEMY, FIRST)});

  // A flinch must not cut off an attack that is already playing, so the attack takes precedence
  // over the hit.
  EXPECT_EQ(animationOf(enemyPet(FIRST)), "attack");
}

TEST_F(Stadium, PetIgnoresUnknownAnimation) {
  startNodeBattle();
  enemyPet(FIRST).playAnimation("Dance");

  EXPECT_EQ(animationOf(enemyPet(FIRST)), "idle");
}

// Faster flashes can trigger seizures. Hits and effects make a pet flash.
TEST_F(Stadium, PetFlashesAtMostThreeTimesPerSecond) {
  startNodeBattle();
  // Hits are shown 250 ms apart, which would be four flashes per second. Several in a row
  // therefore force the game to leave some flashes out.
  const Json blow = hit(ENEMY, FIRST);

  const std::vector<double> times =
      flashesDuring({effect(ENEMY, FIRST), blow, blow, blow, blow}, enemyPet(FIRST));

  // With fewer than two flashes, there would be no interval to compare, and the loop would pass
  // without checking anything.
  ASSERT_GE(times.size(), 2u);
  for (std::size_t i = 1; i < times.size(); ++i)
    EXPECT_GT(times[i] - times[i - 1], 330);  // milliseconds
}

TEST_F(Stadium, LeapEndsWhereItStarted) {
  startNodeBattle();

  ownPet(FIRST).attackTarget(enemyPet(SECOND));
  game.wait(600);  // the pet is striking now
  EXPECT_NEAR(ownPet(FIRST).x(), enemyPet(SECOND).x() - VariableBook::attackOffset(), 1)
      << "the pet must stand in front of its target";

  game.wait(2000);
  // The positions must be equal and not just close. A small error would add up with each attack,
  // and the pet would drift across the field.
  EXPECT_EQ(ownPet(FIRST).position(), ownPet(FIRST).start());
  EXPECT_FALSE(ownPet(FIRST).jumping());
}

TEST_F(Stadium, PreRenderedEffectRemovesItself) {
  startNodeBattle();
  BattlePet& target = enemyPet(SECOND);
  const EffectOptions options{.preRender = true};

  // The field owns the effect from now on.
  const Weak<BattleTypeFX> effect =
      BattleTypeFX::playOver(target, SkillBook::lookupFX(0), target.position(), options);
  game.wait(600);
  EXPECT_TRUE(effect) << "the effect is playing";

  game.wait(2000);
  EXPECT_FALSE(effect);
}

// Layout

TEST_F(Stadium, EnemiesStandLikeOwnPetsInMirror) {
  startNodeBattle();
  const BattlePlayer& left = *screen().getBattlePlayer(OWN);
  const BattlePlayer& right = *screen().getBattlePlayer(ENEMY);

  // The team size is an argument of the method, so the places for five pets can be checked in a
  // battle with smaller teams.
  constexpr int pets = 5;
  for (int i = 0; i < pets; ++i) {
    const Point own = left.evalPetTargetPositionZembo(i, pets);
    const Point enemy = right.evalPetTargetPositionZembo(i, pets);
    EXPECT_NEAR(own.x, 800 - enemy.x, 3);  // the screen is 800 wide, and has a narrow border
    EXPECT_EQ(own.y, enemy.y);
  }
}

// Returns where the pets of a team stand in their half of the field. {0, 0} is its top left corner,
// and {1, 1} the bottom right one.
std::vector<Point> placesOfHeroes(const BattlePlayer& side, int teamSize) {
  constexpr Rect half{66, 236, 262, 164};
  // Two decimals absorb small deviations of the positions, so that the tests can compare the
  // points exactly.
  const auto rounded = [](double share) { return std::round(share * 100) / 100; };
  std::vector<Point> places;
  for (int pet = 0; pet < teamSize; ++pet) {
    const Point at = side.evalPetTargetPositionHeroes(pet, teamSize);
    // For example, a pet at {131.5, 277} is 65.5 of 262 to the right and 41 of 164 down, which
    // gives {0.25, 0.25}.
    places.push_back(
        {rounded((at.x - half.x) / half.width), rounded((at.y - half.y) / half.height)});
  }
  return places;
}

TEST_F(Stadium, HeroesSpreadOverTheirHalf) {
  startNodeBattle();
  const BattlePlayer& side = *screen().getBattlePlayer(OWN);

  EXPECT_THAT(placesOfHeroes(side, 2), ElementsAre(Point{0.25, 0.25}, Point{0.75, 0.75}));

  constexpr Point topCenter{0.5, 0}, middleRight{1, 0.5}, bottomLeft{0, 1};
  EXPECT_THAT(placesOfHeroes(side, 3), ElementsAre(topCenter, middleRight, bottomLeft));
}

// When a buff is removed, the next one slides to its place.
TEST_F(Stadium, BuffDoesNotOverlapOneThatIsStillSliding) {
  startNodeBattle();
  serverSends({addBuff(OWN, FIRST, 1, "guarded"), addBuff(OWN, FIRST, 2, "poisoned")});

  // Both actions arrive together, so the new buff gets its place while "poisoned" is still moving.
  // The place must follow from where the row will end up, not from where "poisoned" is at the
  // moment.
  serverSends({removeBuff(OWN, FIRST, 1), addBuff(OWN, FIRST, 3, "rallied")});

  const BattlePetBuff& poisoned = *ownPet(FIRST).getBuff(2);
  const BattlePetBuff& rallied = *ownPet(FIRST).getBuff(3);
  EXPECT_GE(std::abs(rallied.x() - poisoned.x()), poisoned.child("border").width());
}

// Fills the field with the largest pets. Each has a shield and six buffs, and the last enemy is a
// boss.
struct CrowdedField : Stadium {
  // The box is in the coordinates of the screen, so that parts of different pets can be compared.
  // The name appears in the message of a failed check.
  struct Part {
    std::string name;
    Rect box;
  };

  void startCrowdedBattle(int petsPerSide) {
    // The five entries limit a side to five pets. The last enemy is the boss, so the enemies never
    // use the fifth entry.
    constexpr int boss = 42, largest[] = {36, 37, 22, 40, 30};
    Json message = nodeBattle();
    std::vector<Json> actions;
    for (const Side side : {OWN, ENEMY}) {
      // The assignment empties the team and returns a reference into the message, so the pets that
      // are added below go straight into it.
      Json& pets = petsIn(message, side) = Json::array();
      for (int i = 0; i < petsPerSide; ++i) {
        const bool isBoss = side == ENEMY && i == petsPerSide - 1;
        Json huge = pet(i);
        huge.update({{PET_ID, isBoss ? boss : largest[i]}, {PET_SKIN, 0}, {PET_TRAINING, 0}});
        pets.push_back(huge);
        actions.push_back(shield(side, i, 1250));
        // The number of actions so far serves as the index of the buff, so no two buffs share one.
        // The first pet's shield is action 0 and its buffs get 1 to 6. The next pet's shield comes
        // next, and its buffs start at 8.
        for (const char* link : {"guarded", "warded", "poisoned", "rallied", "weakened", "stunned"})
          actions.push_back(addBuff(side, i, std::ssize(actions), link));
      }
    }
    startBattle(message);
    // Two teams of five need 10 * 7 = 70 actions, so showing them takes longer than in other
    // tests.
    serverSends(actions, 9000);
  }

  // Returns the boxes of all figures, bars and rows of buffs.
  std::vector<Part> parts() {
    constexpr double feet = 12;  // may be covered
    std::vector<Part> parts;
    for (const auto& side : screen().players()) {
      for (const auto& pet : side->pets()) {
        pet->setTarget(true);  // shows the large status bar
        Rect figure = pet->hitbox().bounds(&screen());
        figure.height -= feet;
        const Rect bar = pet->statusBarLarge()->child("barWithMana").bounds(&screen());
        // The row starts with the box of the first buff and grows with the others. front() needs a
        // buff on each pet, so the battle must have been started by startCrowdedBattle().
        Rect buffs = pet->buffs().front()->child("border").bounds(&screen());
        for (const auto& buff : pet->buffs())
          buffs = buffs.united(buff->child("border").bounds(&screen()));

        parts.push_back({pet->name, figure});
        parts.push_back({pet->name + "'s bar", bar});
        parts.push_back({pet->name + "'s buffs", buffs});
      }
    }
    return parts;
  }

  void expectPartsOnScreen() {
    for (const auto& [name, box] : parts()) {
      SCOPED_TRACE(name);
      EXPECT_GE(box.x, 0);
      EXPECT_GE(box.y, 0);
      EXPECT_LE(box.right(), 800);
      EXPECT_LE(box.bottom(), 480);
    }
  }
  void expectNoOverlaps() {
    const std::vector<Part> all = parts();
    // The inner loop stops before `part`, so each pair is checked once and no part is compared
    // with itself. Ten pets have 30 parts, which makes 435 pairs.
    for (auto part = all.begin(); part != all.end(); ++part)
      for (auto other = all.begin(); other != part; ++other)
        EXPECT_FALSE(part->box.intersects(other->box)) << part->name << " and " << other->name;
  }
};

TEST_F(CrowdedField, HasRoomForPetsBarsAndBuffsInAnyTeamSize) {
  for (int teamSize = 1; teamSize <= 5; ++teamSize) {
    SCOPED_TRACE(teamSize);
    startCrowdedBattle(teamSize);

    expectPartsOnScreen();
    expectNoOverlaps();
  }
}

// The position of a text is its centre.
double topOf(const DisplayObject& text) { return text.y() - 12 * text.scaleY(); }
// 12 is half the height of a text at scale 1. At scale 1.5, a text reaches from 18 above its
// position to 18 below it.
double bottomOf(const DisplayObject& text) { return text.y() + 12 * text.scaleY(); }

// After such a hit, "Critical!", "Strong" and the damage rise above the pet.
TEST_F(Stadium, TextsOfCriticalHitDoNotOverlap) {
  startNodeBattle();
  const HealthChange critical{.change = -12345, .critical = true, .attackerType = MARTIAL};

  startShowing({hit(ENEMY, FIRST, critical)});

  const Sprite& texts = screen().container().getLayer(BattleContainer::LAYER_TEXTS);
  // The loop reads three texts by index, so the test must stop here if there are fewer.
  ASSERT_EQ(texts.count(), 3);
  // The texts move and change their size, so the distances are checked in each of 20 frames. The
  // layer holds them from top to bottom, and y grows downwards.
  for (int frame = 0; frame < 20; ++frame) {
    EXPECT_LE(bottomOf(*texts.at(0)), topOf(*texts.at(1)));
    EXPECT_LE(bottomOf(*texts.at(1)), topOf(*texts.at(2)));
    game.wait(33);
  }
}

// At triple speed, the hits follow each other before the numbers of earlier ones have disappeared.
TEST_F(Stadium, OnlyNewestDamageNumberIsLarge) {
  player().setBattleSpeed(0.33);
  startNodeBattle();
  const Json blow = hit(ENEMY, FIRST);

  startShowing({blow, blow, blow});
  const Sprite& numbers = screen().container().getLayer(BattleContainer::LAYER_TEXTS);
  // The numbers appear one after another. Once there are three, the last child is the newest, and
  // the older ones must have shrunk by then.
  ASSERT_TRUE(game.waitFor(1000, [&] { return numbers.count() == 3; }));

  EXPECT_LT(numbers.at(0)->scaleX(), 1);
  EXPECT_LT(numbers.at(1)->scaleX(), 1);
  EXPECT_GT(numbers.at(2)->scaleX(), 1);
}

// The pets stand near the bottom of the screen.
TEST_F(Stadium, PetReturnsToBottomIfScreenGrowsDuringAttack) {
  startNodeBattle();
  // A pet's y is measured from the top and changes with the height of the screen, so the test
  // compares the distance from the bottom instead.
  const double distanceFromBottom = Droskans::BOUNDS().height - ownPet(SECOND).y();

  ownPet(SECOND).attackTarget(enemyPet(FIRST));
  game.wait(900);  // the pet has reached the enemy
  // The screen has to grow in the middle of the leap. The place to which the pet returns must then
  // be the one in the new layout, and not the one it started from.
  ASSERT_TRUE(ownPet(SECOND).jumping());

  game.setSize(1000, 1000);
  game.wait(4000);

  EXPECT_EQ(Droskans::BOUNDS().height - ownPet(SECOND).y(), distanceFromBottom);
}

TEST_F(Stadium, BackgroundFillsWideScreen) {
  startNodeBattle();

  game.setSize(1600, 600);

  const Rect all = Droskans::BOUNDS();
  // The background may extend beyond the screen. If its intersection with the screen is the whole
  // screen, no edge is left uncovered.
  EXPECT_EQ(screen().asset()->bounds(&screen()).intersection(all), all);
}

TEST_F(Stadium, BothSidesMoveToEdgesOfWideScreen) {
  startNodeBattle();

  game.setSize(1600, 600);
  game.wait(2000);

  const Rect own = ownPet(SECOND).hitbox().bounds(&screen());
  const Rect enemy = enemyPet(SECOND).hitbox().bounds(&screen());
  EXPECT_LT(own.x, 200);
  // The gap between the player's pet and the left edge must be as wide as the gap between the
  // enemy and the right edge.
  EXPECT_NEAR(own.x, Droskans::BOUNDS().width - enemy.right(), 3);
}

// The log

TEST_F(Stadium, LogKeepsNewestLines) {
  startNodeBattle();
  BattleLog& log = screen().battleLog();

  for (int line = 1; line <= 200; ++line) log.addText(std::to_string(line));

  // The limit applies to the older lines, so the log holds MAX_LINES + 1 lines in total with the
  // newest one.
  const int olderLines = std::ssize(log.lines()) - 1;
  EXPECT_EQ(olderLines, BattleLog::MAX_LINES);
  EXPECT_EQ(log.lines().back(), "200");
}

TEST_F(Stadium, LogOpensAtNewestLine) {
  startNodeBattle();
  for (int i = 0; i < 50; ++i) screen().battleLog().addText("line");

  game.click("logBtn");
  game.wait(100);

  const TextField& log = field("BattleLog/logTxt");
  // The text has to be longer than its field. Otherwise the first line would also be the last
  // scroll position, and the comparison below would prove nothing.
  EXPECT_GT(log.scrollLine(), 1);
  EXPECT_EQ(log.scrollLine(), log.maxScrollLine());
}

TEST_F(Stadium, LogOpensAtNewestLineAgainAfterScrolling) {
  startNodeBattle();
  for (int i = 0; i < 50; ++i) screen().battleLog().addText("line");
  game.click("logBtn");
  // The reference is used again after the log was closed and reopened, so the test relies on
  // closing the log without destroying its text field.
  const TextField& log = field("BattleLog/logTxt");
  game.wheel(game.aim("BattleLog/logTxt"), 10);  // scrolls up
  game.wait(100);
  // The wheel must really have moved the text away from the end, or reopening would have nothing
  // to correct.
  ASSERT_LT(log.scrollLine(), log.maxScrollLine());

  game.click("BattleLog/closeBtn");
  game.click("logBtn");
  game.wait(100);

  EXPECT_EQ(log.scrollLine(), log.maxScrollLine());
}

}  // namespace
