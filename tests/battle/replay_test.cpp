// Lets the server send the actions of a battle, and checks how the game shows them.

#include <sstream>

#include "Droskans.h"
#include "dalcs/GuildRaidDALC.h"
#include "events/battle/BattleEvent.h"
#include "model/battle/BattleTarget.h"
#include "model/battle/ExpSplit.h"
#include "model/pet/PetData.h"
#include "model/utility/SaveState.h"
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

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using T = BattleType;

namespace {

constexpr int MARTIAL = 2;  // an element that is strong against the player's first pet

TEST(ExpSplit, SplitsEvenlyUpToWhatEachPetNeeds) {
  const struct {
    int exp;
    std::vector<int> needs, shares;
  } cases[] = {{1000, {100, 2000, 50}, {100, 850, 50}},
               {1000, {100, 200}, {100, 200}},
               {10, {99, 99, 99}, {4, 3, 3}},
               {2, {1, 99, 99}, {0, 2, 0}},
               {11, {4, 4, 4}, {3, 3, 3}},
               {90, {0, -5, 200}, {0, 0, 90}},
               {7, {}, {}}};
  for (const auto& each : cases) EXPECT_EQ(splitExp(each.exp, each.needs), each.shares);
}

// The start of a battle

TEST_F(Stadium, SkillButtonsAppearWithoutFlickering) {
  play({"server fight veteran 1 0 3", "until BattleScreen"});

  int changes = 0;
  bool visible = false;
  for (int frame = 0; frame < 200; ++frame) {
    game.wait(33);
    const bool nowVisible = !screen().abilityTiles().empty();
    if (nowVisible != visible) ++changes;
    visible = nowVisible;
  }

  EXPECT_EQ(changes, 1);
}

// Every type of battle, with the values that its message contains.
struct EveryType : Stadium {
  struct Case {
    int type;
    Json keys;
    bool background, points, victoryWindow;
    int eventType = 0;
  };

  static Json nodeKeys(int node) {
    return {{ZONE_ID, 1}, {ZONE_DIFFICULTY, 0}, {ZONE_NODE_ID, node}, {ZONE_NODE_BATTLE_INDEX, 0}};
  }

  static std::vector<Case> cases() {
    using E = EventRef;
    constexpr int unknownNode = 99, unknownType = 77;
    const Json raid{{GUILD_ZONE_RAID_ID, 1}, {GUILD_RAID_BATTLE_NODEID, 0}};
    const Json battlefield{{BATTLEFIELD_BATTLE_AREA_ID, 1}, {BATTLEFIELD_BATTLE_DIFFICULTY_ID, 1}};
    const Json none = Json::object();
    // clang-format off
    return {
        // type                 keys                                    background points window
        {T::TYPE_NODE,          nodeKeys(3),                            true,  false, true},
        {T::TYPE_NODE,          nodeKeys(unknownNode),                  false, false, true},
        {T::TYPE_PVP_EVENT,     eventOf(E::EVENT_TYPE_PVP),             true,  false, true, E::EVENT_TYPE_PVP},
        {T::TYPE_PVP_LIVE,      none,                                   true,  false, true},
        {T::TYPE_GVG_EVENT,     eventOf(E::EVENT_TYPE_GVG),             false, false, true},
        {T::TYPE_PVE_EVENT,     eventOf(E::EVENT_TYPE_PVE),             false, true,  false},
        {T::TYPE_FVF_EVENT,     eventOf(E::EVENT_TYPE_FVF),             false, true,  false},
        {T::TYPE_GVE_EVENT,     eventOf(E::EVENT_TYPE_GVE),             false, true,  false},
        {T::TYPE_GUILD_RAID,    raid,                                   true,  false, true},
        {T::TYPE_ARENA,         eventOf(E::EVENT_TYPE_ARENA),           true,  false, true, E::EVENT_TYPE_ARENA},
        {T::TYPE_ARENA_GUILD,   eventOf(E::EVENT_TYPE_ARENA_GUILD),     true,  false, true, E::EVENT_TYPE_ARENA_GUILD},
        {T::TYPE_DAILY_DUNGEON, eventOf(E::EVENT_TYPE_DAILY_DUNGEON),   true,  false, true, E::EVENT_TYPE_DAILY_DUNGEON},
        {T::TYPE_BOSS_PVP,      eventOf(E::EVENT_TYPE_BOSS_PVP),        true,  false, true, E::EVENT_TYPE_BOSS_PVP},
        {T::TYPE_BATTLEFIELD,   battlefield,                            true,  false, false},
        {unknownType,           none,                                   false, false, false}};
    // clang-format on
  }
};

TEST_F(EveryType, ShowsItsBackgroundPointsAndWaves) {
  for (const Case& each : cases()) {
    SCOPED_TRACE(each.type);

    startBattle(battleMessage(each.type, each.keys));

    EXPECT_EQ(screen().asset() != nullptr, each.background);
    EXPECT_EQ(game.has("pointTxt"), each.points);
    EXPECT_EQ(game.has("infiniteWavesTxt"), each.type == T::TYPE_PVE_EVENT);
    EXPECT_EQ(game.has("PlayerWaves"), each.type == T::TYPE_DAILY_DUNGEON);
    EXPECT_THAT(game.flaws(), IsEmpty());
  }
}

TEST_F(EveryType, CanBeWonAndLeft) {
  const auto listener = make<Sprite>();
  int closedFor = -1, raids = 0;
  MenuScreen::current()->on(BattleEvent::BATTLE_CLOSED, listener,
                            [&](BattleEvent& event) { closedFor = event.params.eventType; });
  GuildRaidDALC::on(GuildRaidDALC::GUILD_RAID_BATTLE_COMPLETE, listener.get(), [&] { ++raids; });
  game.allow("victory screen never displayed");  // some types have no victory window

  for (const Case& each : cases()) {
    SCOPED_TRACE(each.type);
    const int gold = player().gold();
    startBattle(battleMessage(each.type, each.keys));

    serverSends({battleWonBy(OWN), results()}, 4000);
    EXPECT_EQ(player().gold(), gold + BATTLE_REWARD);
    ASSERT_EQ(game.has("RevampedVictoryWindow"), each.victoryWindow);
    game.click(each.victoryWindow ? "nextBtn" : "quitBtn");
    game.untilGone("BattleScreen");
    game.wait(1500);

    EXPECT_EQ(closedFor, each.eventType);
    EXPECT_FALSE(MenuScreen::current()->battleScreen());
    DialogManager::clearDialogs();
  }
  EXPECT_EQ(raids, 1);
}

TEST_F(Stadium, NewPetWaitsForNextWaveIfThereAreWaves) {
  startLiveBattle();
  serverSends({addPet(ENEMY, pet(7, 3))}, 1000);
  EXPECT_TRUE(game.has("foe7")) << "a live battle has no waves";

  startNodeBattle();
  serverSends({addPet(ENEMY, pet(7, 3))}, 1000);
  EXPECT_FALSE(game.has("foe7"));

  serverSends({nextWave(), turnOf(OWN)});
  EXPECT_TRUE(game.has("foe7"));
}

TEST_F(Stadium, NewBattleReplacesRunningOne) {
  for (int after : {100, 900, 4000}) {  // during and after the transition to the first battle
    announceBattle(nodeBattle());
    game.wait(after);

    startNodeBattle(1);
    game.expect("waveNumberTxt", "1 / 1");
    serverSends({battleWonBy(ENEMY)});
    game.click("nextBtn");
    game.wait(after / 2);
  }

  game.untilGone("BattleScreen");
  game.click("storyBtn");
  EXPECT_THAT(game.flaws(), IsEmpty());
}

TEST_F(Stadium, InvalidBattleDataKeepsPlayerOnMainScreen) {
  for (const auto key : {BATTLE_PLAYERS, BATTLE_CURRENT_PLAYER_INDEX, ZONE_NODE_ID}) {
    SCOPED_TRACE(key);
    Json message = nodeBattle();
    message.erase(std::string(key));
    DialogManager::showDialog(make<GameSprite>());  // a window that waits for the battle
    DialogManager::showLoading();

    startBattle(message);

    dismiss("won't count");
    EXPECT_FALSE(game.has("BattleScreen") || DialogManager::hasPopup());
    EXPECT_THAT(room->sessions, IsEmpty());
  }
}

// The battle can't appear without its background and pets, and only a few downloads run at once.
TEST_F(Stadium, BackgroundAndPetsLoadBeforeSkills) {
  AssetLoader::clearCache();
  Json message = nodeBattle();
  // Without the pet's total health, the battle fails before the skills are loaded.
  petsIn(message, OWN)[0].erase(std::string(BATTLE_PET_TOTAL_HEALTH));
  const ServerObject incomplete = localserver::toServerObject(message);

  EXPECT_ANY_THROW(BattleScreen::fromEsObject(incomplete));

  const auto scenery = BattleKind::of(T::TYPE_NODE).find(incomplete).scenery;
  EXPECT_TRUE(AssetLoader::urlIsCached(scenery->getBattleBGAsset().path));
  for (const ServerObject& side : incomplete.getObjects(BATTLE_PLAYERS))
    for (const ServerObject& pet : side.getObjects(BATTLE_PETS))
      EXPECT_TRUE(AssetLoader::urlIsCached(PetData::fromEsObject(pet)->getAsset().path));
}

// Skills and targets

TEST_F(Stadium, SkillIsSentOnceAndHitsMarkedPet) {
  startNodeBattle();
  game.drag("foe1/statusBarSmall", "foe1/hitbox");  // marks the second enemy

  game.click("ability0");
  game.click(game.aim("ability0"));  // taps again before the server has answered

  ASSERT_THAT(sentActions(), ElementsAre(A::SKILL));
  EXPECT_EQ(moves[0].getInteger(BATTLE_SKILL_ID), VINE_WHIP);
  EXPECT_EQ(moves[0].getInteger(PET_NAME), MOSSBACK);
  EXPECT_EQ(moves[0].getInteger(BATTLE_TARGET_PLAYER_INDEX), ENEMY);
  EXPECT_EQ(moves[0].getInteger(BATTLE_TARGET_PET_INDEX), 1);
  serverSends({turnOf(OWN)});
  EXPECT_EQ(screen().getCurrentTarget(), &enemyPet(1));
}

TEST_F(Stadium, SkillAsksForTargetIfOwnPetIsMarked) {
  startNodeBattle();
  game.click("own1/hitbox");

  game.click("ability0");
  game.expect("BattlePetSelectWindow", "Choose a target for Vine Whip");
  EXPECT_THAT(moves, IsEmpty());

  game.click("BattlePetSelectWindow/foe1/hitbox");
  EXPECT_EQ(moves.back().getInteger(BATTLE_TARGET_PET_INDEX), 1);
  EXPECT_EQ(screen().getCurrentTarget(), &enemyPet(1));
}

TEST_F(Stadium, AnyActionClosesQuestionForTarget) {
  startNodeBattle();
  game.click("own1/hitbox");
  game.click("ability0");
  game.expect("BattlePetSelectWindow");

  serverSends({health(ENEMY, 0)});

  EXPECT_FALSE(game.has("BattlePetSelectWindow"));
  EXPECT_TRUE(game.has("BattleScreen/foe1")) << "the pets must return to the field";
  EXPECT_THAT(moves, IsEmpty());
}

TEST_F(Stadium, TargetsMatchQuery) {
  startNodeBattle();
  serverSends({faint(ENEMY, 0)});
  using K = BattleTarget;
  const BattlePlayer& me = screen().battlePlayer();
  const BattlePet* second = &ownPet(1);
  const struct {
    TargetQuery query;
    std::vector<std::string> targets;
  } cases[] = {{{.kind = K::TYPE_ALL, .side = me}, {"own0", "own1", "foe1"}},
               {{.kind = K::TYPE_ALL, .side = me, .dead = true, .alive = false}, {"foe0"}},
               {{.kind = K::TYPE_ALL, .side = me, .dead = true, .alive = true}, {}},
               {{.kind = K::TYPE_SELF, .side = me}, {"own0"}},
               {{.kind = K::TYPE_SELF_TEAM_OTHERS, .side = me}, {"own1"}},
               {{.kind = K::TYPE_SELECT, .side = me}, {}},
               {{.kind = K::TYPE_SELECT_TEAM_OTHERS, .side = me, .selected = second}, {"own0"}},
               {{.kind = K::TYPE_ENEMY_TEAM, .side = me, .count = 3}, {"foe1", "foe1", "foe1"}}};

  for (const auto& each : cases) {
    std::vector<std::string> names;
    for (const auto& pet : screen().plugin().getTargets(each.query)) names.push_back(pet->name);
    EXPECT_EQ(names, each.targets) << each.query.kind;
  }

  enemyPet(0).leave();
  const TargetQuery fainted = cases[1].query;
  EXPECT_THAT(screen().plugin().getTargets(fainted), IsEmpty()) << "the pet has left";
}

TEST_F(Stadium, ServerPlaysOnceForStunnedPet) {
  startNodeBattle();

  serverSends({addBuff(OWN, 0, 1, "stunned"), turnOf(OWN)});

  EXPECT_THAT(sentActions(), ElementsAre(A::AUTO_PLAY));
  EXPECT_TRUE(game.has("ability0/disableIcon"));
}

TEST_F(Stadium, AutoPlayWaitsForReplayBannerAndReviveOffer) {
  startNodeBattle();
  serverSends({health(ENEMY, 0)}, 50);
  clickAnyway("autoPlayBtn");
  EXPECT_THAT(moves, IsEmpty()) << "the hit is still being shown";
  game.wait(1000);
  EXPECT_THAT(sentActions(), ElementsAre(A::AUTO_PLAY));

  serverSends({nextWave()}, 500);
  EXPECT_EQ(moves.size(), 1u) << "the banner of the wave is still visible";
  game.wait(2000);
  EXPECT_EQ(moves.size(), 2u);

  serverSends({reviveOffer()});
  EXPECT_EQ(moves.size(), 2u) << "the player has to answer the offer first";
}

// Adds skill features that the local data doesn't use. Cindercub's Strike is free, its Heavy Strike
// costs mana, and its Flurry costs health. Mossback's Guard is passive.
struct OtherSkills : Stadium {
  void SetUp() override {
    pugi::xml_node book = game.server().data.root("SkillBook.xml");
    const auto skill = [&](const char* link) {
      return book.child("skills").find_child_by_attribute("link", link);
    };
    skill("heavystrike").append_attribute("manaCost") = 3;
    skill("flurry").append_attribute("healthCost") = 20;

    // Guard gives further buffs, each with the effect that it is named after.
    pugi::xml_node action = skill("guard").child("action");
    pugi::xml_node guarded = action.child("buff");
    for (const char* effect : {"silence", "sleep", "untargetable"}) {
      pugi::xml_node copy = action.append_copy(guarded);
      copy.attribute("link") = effect;
      copy.child("effect").attribute("type") = effect;
    }
    guarded.attribute("type") = "passive";

    std::ostringstream text;
    book.print(text);
    game.server().data.put("SkillBook.xml", text.str());
    game.restart();
    Stadium::SetUp();

    Json message = nodeBattle();
    petsIn(message, OWN)[1].update({{BATTLE_PET_TOTAL_MANA, 20}, {BATTLE_PET_CURRENT_MANA, 12}});
    startBattle(message);
  }

  // Returns a character for each skill: + if it can be used, x if it is disabled, $ if it costs too
  // much.
  std::string skillStates() {
    std::string states;
    for (const auto& tile : screen().abilityTiles()) {
      if (tile->child("disableIcon").visible())
        states += 'x';
      else if (tile->tile().alpha() < 1)
        states += '$';
      else
        states += tile->tile().clickable() ? '+' : '?';
    }
    return states;
  }
  static Json mana(int left, int change) {
    return petAction(A::MANA_CHANGE, OWN, 1,
                     {{BATTLE_PET_CURRENT_MANA, left},
                      {BATTLE_MANA_CHANGE, change},
                      {BATTLE_EFFECT_MODIFIER, 0}});
  }
};

TEST_F(OtherSkills, CostsSilenceAndSleepDisableSkills) {
  EXPECT_FALSE(game.has("BattleManaCost")) << "the first pet has no mana";
  const struct {
    std::vector<Json> actions;
    const char *skills, *mana;
  } steps[] = {{{turnOf(OWN, 1)}, "+++", "12"},
               {{addBuff(OWN, 1, 1, "silence")}, "+xx", "12"},
               {{removeBuff(OWN, 1, 1), addBuff(OWN, 1, 2, "sleep")}, "xxx", "12"},
               {{removeBuff(OWN, 1, 2), mana(3, -9), health(OWN, 1, {.change = -80, .left = 20})},
                "+++",
                "3 / 20"},
               {{mana(99, 5), health(OWN, 1, {.change = -1, .left = 19})}, "++$", "20"},
               {{mana(2, -18)}, "+$$", "2 / 20"}};

  for (const auto& step : steps) {
    serverSends(step.actions);
    EXPECT_EQ(skillStates(), step.skills);
    game.expect("BattleManaCost", step.mana);
    game.check();
  }

  EXPECT_THAT(battleLog(), HasSubstr("Cindercub loses 18 mana."));
  clickAnyway("ability1");  // costs too much now
  EXPECT_THAT(moves, IsEmpty());
}

TEST_F(OtherSkills, PassiveSkillOnlyShowsDescriptionThatPointsAtIt) {
  game.click("ability1");
  game.expect("SkillBubble/cooldownTxt", "-");
  EXPECT_THAT(moves, IsEmpty());

  game.setSize(1024, 768);
  game.wait(100);
  EXPECT_NEAR(Sight::shownBox(game.find("SkillBubble/hook")).center().x,
              Sight::shownBox(game.find("ability1")).center().x, 5);
}

TEST_F(OtherSkills, PassiveBuffLastsUntilItsSourceFaints) {
  Json aura = addBuff(OWN, 1, 1, "guarded");
  aura[BATTLE_SOURCE_PET_INDEX] = 0;

  serverSends({aura, removeBuff(OWN, 1, 1)});
  EXPECT_TRUE(ownPet(1).getBuff(1));

  serverSends({faint(OWN, 0), removeBuff(OWN, 1, 1)});
  EXPECT_FALSE(ownPet(1).getBuff(1));
}

TEST_F(OtherSkills, UntargetablePetCannotBeMarked) {
  serverSends({addBuff(ENEMY, 1, 1, "untargetable")});

  game.click("foe1/hitbox");

  EXPECT_EQ(screen().getCurrentTarget(), &enemyPet(0));
}

// The replay of actions

TEST_F(Stadium, FatalHitIsDescribedAndMarksNextEnemy) {
  startNodeBattle();

  serverSends(
      {health(
          ENEMY, 0,
          {.change = -130, .left = 0, .critical = true, .modifier = 30, .attackerType = MARTIAL})},
      100);

  for (const char* text : {"Critical!", "Strong", "-130"})
    EXPECT_THAT(game.tree("BattleScreen"), HasSubstr(text));
  EXPECT_THAT(battleLog(), HasSubstr("Enemy's Mossback loses 130 (+30) health. Critical Hit!"));
  EXPECT_THAT(battleLog(), HasSubstr("Mossback has fainted."));
  EXPECT_EQ(screen().getCurrentTarget(), &enemyPet(1));
}

TEST_F(Stadium, ActionsAreShownAndLogged) {
  startNodeBattle();
  serverSends({faint(ENEMY, 0)});

  serverSends({health(ENEMY, 0, {.change = 40, .left = 500}), addBuff(OWN, 0, 4, "guarded"),
               addBuff(OWN, 0, 5, "poisoned"), removeBuff(OWN, 0, 4),
               petAction(A::BUFF_DURATIONS, OWN, 0,
                         {{BATTLE_PET_BUFFS,
                           {{{BATTLE_PET_BUFF_INDEX, 5}, {BATTLE_PET_BUFF_DURATION, 1}}}}}),
               shield(OWN, 0, 1250),
               petAction(A::SKILL_DISABLE, OWN, 0,
                         {{BATTLE_PET_SKILL_ID, GUARD}, {BATTLE_PET_SKILL_DURATION, 2}}),
               petAction(A::DEFEND, OWN, 0, {{BATTLE_PET_DEFENDING, true}})});

  EXPECT_EQ(enemyPet(0).currentHealth(), 100) << "can't exceed the total health";
  ASSERT_EQ(ownPet(0).buffs().size(), 1u);
  EXPECT_EQ(ownPet(0).getBuff(5)->duration(), 1);
  game.expect("own0/manaTxt", "1,250");
  for (const char* line :
       {"gains 40 health.", "has revived.", "gains Guarded.", "'s Guarded fades.",
        "'s Guard is disabled for 2 turns.", "is now defending."})
    EXPECT_THAT(battleLog(), HasSubstr(line));
  EXPECT_THAT(game.flaws(), IsEmpty());
}

TEST_F(Stadium, CurrentTurnCountsForCooldownsOfActingPet) {
  startNodeBattle();
  const Json cooldowns{{BATTLE_PET_COOLDOWNS, {0, 0, 3}}};  // of Guard

  serverSends(
      {petAction(A::COOLDOWNS, OWN, 0, cooldowns), petAction(A::COOLDOWNS, OWN, 1, cooldowns)});

  const BattleAbilityTile& guard = *screen().abilityTiles()[1];
  EXPECT_EQ(guard.cooldown(), 3 - 1);
  EXPECT_FALSE(guard.tile().clickable());
  EXPECT_EQ(ownPet(1).getSkillCooldown(GUARD), 3);
}

TEST_F(Stadium, RevivedPetCountsAsAliveFromItsNextTurn) {
  startNodeBattle();
  serverSends({faint(ENEMY, 0), health(ENEMY, 0, {.change = 40, .left = 40})});
  EXPECT_TRUE(enemyPet(0).deadTriggered);

  serverSends({turnOf(ENEMY)});

  EXPECT_FALSE(enemyPet(0).deadTriggered);
  EXPECT_TRUE(enemyPet(0).getTurn());
  EXPECT_FALSE(ownPet(0).getTurn());
}

// Each side has a mundane and a martial pet. The icons mark opponents of the other element.
TEST_F(Stadium, ElementIconsFollowActivePet) {
  const auto marked = [this](int index) {
    return enemyPet(index).statusBarSmall()->child("modifierIcon").visible();
  };
  startLiveBattle();

  serverSends({turnOf(OWN, 0)});
  EXPECT_FALSE(marked(0));
  EXPECT_TRUE(marked(1));

  const Json secondPetActs =
      action(A::CURRENT_PET, {{BATTLE_PLAYER_INDEX, OWN}, {BATTLE_CURRENT_PET_INDEX, 1}});
  serverSends({secondPetActs, addPet(ENEMY, pet(2))});
  EXPECT_TRUE(marked(0));
  EXPECT_FALSE(marked(1));
  EXPECT_TRUE(marked(2)) << "pets that join later are marked, too";
}

TEST_F(Stadium, MarkupInNamesIsRemovedFromLog) {
  Json message = battleMessage(T::TYPE_PVP_LIVE);
  message[BATTLE_PLAYERS][ENEMY].update(
      {{CHARACTER_PLAYER_ID, "X1"}, {CHARACTER_NAME, "<a href='event:x'>D'Arcy</a>"}});
  petsIn(message, ENEMY)[0][PET_NAME] = "<font size='90'>Rex";

  startBattle(message);
  serverSends({turnOf(ENEMY)});

  game.expect("opponentNameTxt", "D'Arcy");
  EXPECT_THAT(screen().battleLog().lines().back(),
              testing::Not(testing::ContainsRegex("href|size=")));
}

TEST_F(Stadium, InvalidActionsAreReportedAndSkipped) {
  constexpr int unknown = 9999;
  Json message = nodeBattle();
  petsIn(message, ENEMY)[0][PET_ID] = unknown;
  petsIn(message, OWN)[0][BATTLE_PET_BUFFS] = {
      {{BATTLE_PET_BUFF_INDEX, 1}, {BATTLE_PET_BUFF_ID, unknown}, {BATTLE_PET_BUFF_DURATION, 1}}};
  startBattle(message);

  Json stranger = pet(5);
  stranger[PET_ID] = unknown;
  std::vector<Json> actions = {addPet(ENEMY, stranger),
                               health(Side(7), 0),
                               health(ENEMY, 44),
                               petAction(A::FX, OWN, 0, {{BATTLE_FX, unknown}}),
                               petAction(A::SKILL, OWN, 0, {{BATTLE_SKILL_ID, unknown}}),
                               petAction(A::BUFF_ADD, OWN, 0,
                                         {{BATTLE_PET_BUFF_INDEX, 1},
                                          {BATTLE_PET_BUFF_ID, unknown},
                                          {BATTLE_PET_BUFF_DURATION, 1}}),
                               removeBuff(OWN, 0, 9),
                               turnOf(9),
                               turnOf(OWN, 44),
                               {{ACTION_TYPE, "seven"}}};
  // All actions without their values, except those that would end the battle.
  for (int code = 0; code <= A::SHIELD + 1; ++code) {
    if (code == A::SKILL_TIMEOUT || code == A::COMPLETE) continue;
    actions.push_back(action(code));
    if (code != A::PET_REMOVE) actions.push_back(petAction(code, OWN, 1));
  }
  actions.push_back(health(ENEMY, 1, {.change = -40, .left = 60}));
  actions.push_back(turnOf(OWN));
  serverSends(actions, 20'000);

  EXPECT_THAT(game.unseenFlaws(), testing::Not(IsEmpty())) << "malformed actions are reported";
  EXPECT_THAT(ownPet(0).buffs(), IsEmpty());
  EXPECT_EQ(enemyPet(1).currentHealth(), 60) << "the valid action must take effect";
  game.click("ability0");
  EXPECT_THAT(sentActions(), ElementsAre(A::SKILL));
}

TEST_F(Stadium, UnreadableTurnOffersReconnect) {
  startNodeBattle();
  serverSends({turnOf(OWN)});

  room->send({{MESSAGE_LIST, {1, 2}}});

  game.expect("RevampedDialogWindow", "Reconnect");
}

// The speed of a battle

struct BattleSpeed : Stadium {
  // Returns the milliseconds in which the game shows an attack.
  double timeOfAttack() {
    const Json skill = petAction(A::SKILL, ENEMY, 0,
                                 {{BATTLE_SKILL_ID, VINE_WHIP}, {BATTLE_PET_COOLDOWNS, {0, 0}}});
    serverSends({skill, effect(OWN, 0), health(OWN, 0), turnOf(OWN)}, 1);
    const double start = Loop::now();
    while (!screen().plugin().isIdle()) game.wait(5);
    return Loop::now() - start;
  }

  // Milliseconds at normal speed
  static constexpr double ANIMATION = 700, QUICK_ANIMATION = 500;
  static constexpr double EFFECT = 250, HIT = 250, NEXT_TURN = 250;
};

TEST_F(BattleSpeed, ControlsReplay) {
  startNodeBattle();
  EXPECT_NEAR(timeOfAttack(), ANIMATION + EFFECT + HIT + NEXT_TURN, 50);

  game.click("battleSpeedBtn");
  game.expect("battleSpeedBtn", "2X");
  EXPECT_NEAR(timeOfAttack(), (QUICK_ANIMATION + EFFECT + HIT + NEXT_TURN) / 2, 50);

  Droskans::SAVE_STATE().setReducedAnimations(true);
  EXPECT_NEAR(timeOfAttack(), (QUICK_ANIMATION + HIT + NEXT_TURN) / 2, 50) << "without effects";
}

TEST_F(BattleSpeed, ReturnsToNormalWhenBossFallsButChoiceIsSaved) {
  session().player->state()[CHARACTER_BATTLE_SPEED] = 1;
  startNodeBattle();
  game.click("battleSpeedBtn");
  game.expect("battleSpeedBtn", "2X");

  enemyPet(1).isBoss = true;
  serverSends({faint(ENEMY, 1)});
  game.expect("battleSpeedBtn", "1X");
  EXPECT_EQ(screen().currentBattleSpeed(), 1);

  serverSends({battleWonBy(ENEMY)});
  game.click("nextBtn");
  game.untilGone("BattleScreen");
  EXPECT_EQ(session().player->state()[CHARACTER_BATTLE_SPEED], 2);
}

TEST_F(Stadium, LockedButtonsNameIsleThatUnlocksThem) {
  player().setBattleSpeed(0.5);
  startNodeBattle();
  screen().lockAutoplay();  // also locks the speed

  for (const auto& [button, zone] : {std::pair("autoPlayBtn", 1), {"battleSpeedBtn", 2}}) {
    clickAnyway(button);
    dismiss(ZoneBook::lookup(zone)->name());
  }

  EXPECT_THAT(moves, IsEmpty());
  EXPECT_EQ(screen().currentBattleSpeed(), 1);
  EXPECT_EQ(player().battleSpeed(), 0.5) << "the player's choice must survive";
}

// Animations

struct HitPet : Stadium {
  void SetUp() override {
    Stadium::SetUp();
    startNodeBattle();
  }
  std::string animation() { return dynamic_cast<SWFAsset&>(*enemyPet(0).asset()).label(); }
};

TEST_F(HitPet, FlinchesForMoment) {
  serverSends({health(ENEMY, 0)}, 100);
  EXPECT_EQ(animation(), "hit");

  game.wait(700);
  EXPECT_EQ(animation(), "idle");
}

TEST_F(HitPet, FinishesItsAttackWithoutFlinching) {
  enemyPet(0).playAnimation(PetRef::ANIMATION_ATTACK);

  serverSends({health(ENEMY, 0)}, 100);

  EXPECT_EQ(animation(), "attack");
}

TEST_F(HitPet, IgnoresUnknownAnimation) {
  enemyPet(0).playAnimation("Dance");

  EXPECT_EQ(animation(), "idle");
}

// Faster flashes can trigger seizures.
TEST_F(HitPet, FlashesAtMostThreeTimesPerSecond) {
  std::vector<Json> blows(6, health(ENEMY, 0));
  blows.insert(blows.begin(), effect(ENEMY, 0));
  serverSends(blows, 1);

  std::vector<double> flashes;  // times at which the figure turned white
  bool white = false;
  while (!screen().plugin().isIdle()) {
    const bool nowWhite = enemyPet(0).asset()->parent()->color().redOffset > 0;
    if (nowWhite && !white) flashes.push_back(Loop::now());
    white = nowWhite;
    game.wait(5);
  }

  ASSERT_GE(flashes.size(), 2u);
  for (std::size_t i = 1; i < flashes.size(); ++i) EXPECT_GT(flashes[i] - flashes[i - 1], 330);
}

TEST_F(Stadium, LeapEndsWhereItStarted) {
  startNodeBattle();

  ownPet(0).attackTarget(enemyPet(1));
  game.wait(600);
  EXPECT_NEAR(ownPet(0).x(), enemyPet(1).x() - 90, 1) << "the pet stands in front of its target";

  game.wait(2000);
  EXPECT_EQ(ownPet(0).position(), ownPet(0).start());
  EXPECT_FALSE(ownPet(0).jumping());
}

TEST_F(Stadium, PreRenderedEffectRemovesItself) {
  startNodeBattle();

  const Weak<BattleTypeFX> shown =
      make<BattleTypeFX>(SkillBook::lookupFX(0), &enemyPet(1), enemyPet(1).position(),
                         EffectOptions{.flipped = true, .preRender = true});
  game.wait(600);
  ASSERT_TRUE(shown);
  EXPECT_FALSE(shown->bounds().empty());

  game.wait(2000);
  EXPECT_FALSE(shown);
}

// Layout

TEST_F(Stadium, FormationsMirrorBothSides) {
  startNodeBattle();
  const BattlePlayer& left = *screen().getBattlePlayer(OWN);
  const BattlePlayer& right = *screen().getBattlePlayer(ENEMY);
  constexpr double width = 800 + 2;  // of the screen, and of the line around the field

  for (int i = 0; i < 5; ++i) {
    const Point own = left.evalPetTargetPositionZembo(i, 5);
    const Point foe = right.evalPetTargetPositionZembo(i, 5);
    EXPECT_NEAR(foe.x, width - own.x, 1);
    EXPECT_EQ(foe.y, own.y);
  }

  // The field is 262 x 164 units large and starts at (66, 236).
  const Point three[] = {{197, 236}, {328, 318}, {66, 400}};
  for (int i = 0; i < 3; ++i) EXPECT_EQ(left.evalPetTargetPositionHeroes(i, 3), three[i]);
  EXPECT_EQ(right.evalPetTargetPositionHeroes(1, 3).x, width - three[1].x);
  const Point two[] = {{131, 277}, {262, 359}};
  for (int i = 0; i < 2; ++i) EXPECT_EQ(left.evalPetTargetPositionHeroes(i, 2), two[i]);
}

TEST_F(Stadium, BuffsDoNotOverlapAfterQuickChanges) {
  startNodeBattle();
  serverSends({addBuff(OWN, 0, 1, "guarded"), addBuff(OWN, 0, 2, "poisoned"),
               addBuff(OWN, 0, 3, "guarded")});

  ownPet(0).removeBuff(1);
  game.wait(100);  // the other buffs are sliding
  const Ref<BattlePetBuff> moved = ownPet(0).removeBuff(2, {.animated = false});
  ownPet(0).addBuff(moved, {.animated = false});
  const double first = ownPet(0).buffs()[0]->x(), second = ownPet(0).buffs()[1]->x();
  game.wait(1000);

  EXPECT_EQ(ownPet(0).buffs()[0]->x(), first);
  EXPECT_EQ(ownPet(0).buffs()[1]->x(), second);
}

// Fills the field with the largest pets. Each has a shield and six buffs, and the last enemy is a
// boss.
struct CrowdedField : Stadium {
  struct Part {
    std::string name;
    Rect box;
  };

  void startCrowdedBattle(int petsPerSide) {
    constexpr int boss = 42, largest[] = {36, 37, 22, 40, 30};
    Json message = nodeBattle();
    std::vector<Json> actions;
    for (const Side side : {OWN, ENEMY}) {
      Json& pets = petsIn(message, side) = Json::array();
      for (int i = 0; i < petsPerSide; ++i) {
        const bool isBoss = side == ENEMY && i == petsPerSide - 1;
        Json huge = pet(i);
        huge.update({{PET_ID, isBoss ? boss : largest[i]}, {PET_SKIN, 0}, {PET_TRAINING, 0}});
        pets.push_back(huge);
        actions.push_back(shield(side, i, 1250));
        for (const char* link : {"guarded", "warded", "poisoned", "rallied", "weakened", "stunned"})
          actions.push_back(addBuff(side, i, std::ssize(actions), link));
      }
    }
    startBattle(message);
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
};

TEST_F(CrowdedField, HasRoomForPetsBarsAndBuffsInAnyTeamSize) {
  for (int count = 1; count <= 5; ++count) {
    SCOPED_TRACE(count);
    startCrowdedBattle(count);

    const std::vector<Part> all = parts();
    for (std::size_t i = 0; i < all.size(); ++i) {
      const auto& [name, box] = all[i];
      EXPECT_TRUE(box.x >= 0 && box.y >= 0 && box.right() <= 800) << name;
      for (std::size_t other = 0; other < i; ++other)
        EXPECT_FALSE(box.intersects(all[other].box)) << name << " and " << all[other].name;
    }
  }
}

TEST_F(Stadium, DamageNumberNeverHidesTextsAboveIt) {
  startNodeBattle();
  serverSends(
      {health(ENEMY, 0, {.change = -12345, .left = 50, .critical = true, .attackerType = MARTIAL})},
      40);
  const Sprite& texts = screen().container().getLayer(BattleContainer::LAYER_TEXTS);
  ASSERT_EQ(texts.count(), 3) << "Critical!, Strong and the number";

  constexpr double halfOfALetter = 12;
  const auto topOf = [](const DisplayObject& text) {
    return text.y() - halfOfALetter * text.scaleY();
  };
  const auto bottomOf = [](const DisplayObject& text) {
    return text.y() + halfOfALetter * text.scaleY();
  };
  for (int frame = 0; frame < 20; ++frame) {
    EXPECT_LE(bottomOf(*texts.at(0)), topOf(*texts.at(1)));
    EXPECT_LE(bottomOf(*texts.at(1)), topOf(*texts.at(2)));
    game.wait(33);
  }
}

TEST_F(Stadium, OnlyNewestDamageNumberIsLarge) {
  player().setBattleSpeed(0.33);
  startNodeBattle();

  serverSends(std::vector(8, health(ENEMY, 0)), 650);

  std::vector<double> sizes;
  const Sprite& texts = screen().container().getLayer(BattleContainer::LAYER_TEXTS);
  for (int i = 0; i < texts.count(); ++i) sizes.push_back(texts.at(i)->scaleX());
  EXPECT_THAT(sizes, ElementsAre(0.75, 0.75, 0.75, 0.75, testing::Gt(1)));
}

TEST_F(Stadium, ResizingDuringAttackRepositionsPetsAndBackground) {
  startNodeBattle();
  const double distanceFromBottom = 480 - ownPet(1).y();
  serverSends({effect(ENEMY, 1), health(ENEMY, 1, {.change = -40, .left = 60}), turnOf(OWN)}, 300);

  game.setSize(1000, 1000);
  game.wait(4000);
  EXPECT_EQ(Droskans::BOUNDS().height - ownPet(1).y(), distanceFromBottom);

  game.setSize(1600, 600);
  game.wait(2000);
  const Rect bounds = Droskans::BOUNDS();
  EXPECT_NEAR(enemyPet(1).x() + enemyPet(1).shift().x, bounds.width - ownPet(1).x(), 3);
  const Rect scenery = screen().asset()->bounds(&screen());
  EXPECT_EQ(scenery.intersection(bounds), bounds) << "the background must cover the screen";
  game.click("foe1/hitbox");
  game.click("ability0");
  EXPECT_EQ(moves.back().getInteger(BATTLE_TARGET_PET_INDEX), 1);
  EXPECT_THAT(game.flaws(), IsEmpty());
}

// The log

TEST_F(Stadium, LogKeepsNewestLines) {
  startNodeBattle();
  constexpr int last = 200;

  for (int line = 1; line <= last; ++line) screen().battleLog().addText(std::to_string(line));

  EXPECT_EQ(screen().battleLog().lines().front(), std::to_string(last - BattleLog::MAX_LINES));
}

TEST_F(Stadium, LogOpensAtNewestLine) {
  startNodeBattle();
  for (int i = 0; i < 50; ++i) screen().battleLog().addText("line");
  const auto scrolledTo = [&] {
    game.wait(100);
    return field("BattleLog/logTxt").scrollLine();
  };

  game.click("logBtn");
  const int end = scrolledTo();
  play({"wheel BattleLog/logTxt 10"});
  EXPECT_LT(scrolledTo(), end);

  play({"click BattleLog/closeBtn", "click logBtn"});
  EXPECT_EQ(scrolledTo(), end);
}

}  // namespace
