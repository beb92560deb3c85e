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
using testing::Not;
using T = BattleType;

namespace {

constexpr int MARTIAL = 2;  // an element that is strong against the player's first pet

TEST(ExpSplit, PetsReceiveEqualSharesUpToWhatTheyNeed) {
  EXPECT_THAT(splitExp(1000, {100, 2000, 50}), ElementsAre(100, 1000 - 100 - 50, 50));
  EXPECT_THAT(splitExp(1000, {100, 200}), ElementsAre(100, 200));
  EXPECT_THAT(splitExp(90, {0, -5, 200}), ElementsAre(0, 0, 90));
  EXPECT_THAT(splitExp(7, {}), IsEmpty());
}

// A remainder isn't divided further. It goes to the first pet that needs all of it. If there is no
// such pet, the player keeps it.
TEST(ExpSplit, RemainderGoesToOnePetOrStaysWithPlayer) {
  EXPECT_THAT(splitExp(10, {99, 99, 99}), ElementsAre(3 + 1, 3, 3));
  EXPECT_THAT(splitExp(2, {1, 99, 99}), ElementsAre(0, 2, 0));
  EXPECT_THAT(splitExp(11, {4, 4, 4}), ElementsAre(3, 3, 3));
}

// The start of a battle

TEST_F(Stadium, SkillButtonsAppearWithoutFlickering) {
  tellServer("fight veteran 1 0 3");  // at node 3 of the first isle
  game.until("BattleScreen");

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
        {T::TYPE_PVP_EVENT,     eventOf(E::EVENT_TYPE_PVP),             true,  false, true},
        {T::TYPE_PVP_LIVE,      none,                                   true,  false, true},
        {T::TYPE_GVG_EVENT,     eventOf(E::EVENT_TYPE_GVG),             false, false, true},
        {T::TYPE_PVE_EVENT,     eventOf(E::EVENT_TYPE_PVE),             false, true,  false},
        {T::TYPE_FVF_EVENT,     eventOf(E::EVENT_TYPE_FVF),             false, true,  false},
        {T::TYPE_GVE_EVENT,     eventOf(E::EVENT_TYPE_GVE),             false, true,  false},
        {T::TYPE_GUILD_RAID,    raid,                                   true,  false, true},
        {T::TYPE_ARENA,         eventOf(E::EVENT_TYPE_ARENA),           true,  false, true},
        {T::TYPE_ARENA_GUILD,   eventOf(E::EVENT_TYPE_ARENA_GUILD),     true,  false, true},
        {T::TYPE_DAILY_DUNGEON, eventOf(E::EVENT_TYPE_DAILY_DUNGEON),   true,  false, true},
        {T::TYPE_BOSS_PVP,      eventOf(E::EVENT_TYPE_BOSS_PVP),        true,  false, true},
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
  game.allow("victory screen never displayed");  // some types have no victory window
  for (const Case& each : cases()) {
    SCOPED_TRACE(each.type);
    const int gold = player().gold();
    startBattle(battleMessage(each.type, each.keys));

    serverSends({battleWonBy(OWN), results()}, 4000);

    EXPECT_EQ(player().gold(), gold + BATTLE_REWARD);
    ASSERT_EQ(game.has("RevampedVictoryWindow"), each.victoryWindow);
    // Without a victory window, the pause button leaves the battle.
    game.click(each.victoryWindow ? "nextBtn" : "quitBtn");
    game.untilGone("BattleScreen");
    DialogManager::clearDialogs();
  }
}

TEST_F(Stadium, ClosedBattleNamesItsEvent) {
  int closedEvent = 0;
  const auto listener = make<Sprite>();
  MenuScreen::current()->on(BattleEvent::BATTLE_CLOSED, listener,
                            [&](BattleEvent& event) { closedEvent = event.params.eventType; });
  startBattle(battleMessage(T::TYPE_BOSS_PVP, eventOf(EventRef::EVENT_TYPE_BOSS_PVP)));

  serverSends({battleWonBy(OWN), results()}, 4000);
  game.click("nextBtn");
  game.untilGone("BattleScreen");

  EXPECT_EQ(closedEvent, EventRef::EVENT_TYPE_BOSS_PVP);
}

TEST_F(Stadium, VictoryInRaidIsAnnounced) {
  int announced = 0;
  const auto listener = make<Object>();
  GuildRaidDALC::on(GuildRaidDALC::GUILD_RAID_BATTLE_COMPLETE, listener.get(),
                    [&] { ++announced; });
  startBattle(
      battleMessage(T::TYPE_GUILD_RAID, {{GUILD_ZONE_RAID_ID, 1}, {GUILD_RAID_BATTLE_NODEID, 0}}));

  serverSends({battleWonBy(OWN), results()});

  EXPECT_EQ(announced, 1);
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
  // The first two times are during the transition to the first battle.
  for (const int milliseconds : {100, 900, 4000}) {
    SCOPED_TRACE(milliseconds);
    announceBattle(nodeBattle(3));
    game.wait(milliseconds);

    startNodeBattle(1);

    game.expect("waveNumberTxt", "1 / 1");  // the first battle has three waves
    EXPECT_THAT(game.flaws(), IsEmpty());
  }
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
// Here, an incomplete message makes the game fail before it requests the skills.
TEST_F(Stadium, BackgroundAndPetsLoadBeforeSkills) {
  AssetLoader::clearCache();
  Json message = nodeBattle();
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

TEST_F(Stadium, SkillIsSentOnceDespiteSecondTap) {
  startNodeBattle();

  game.click("ability0");
  game.click(game.aim("ability0"));  // before the server has answered

  EXPECT_THAT(sentActions(), ElementsAre(A::SKILL));
}

// The press begins on the enemy's status bar, and ends on its figure.
TEST_F(Stadium, SkillHitsMarkedPet) {
  startNodeBattle();
  game.drag("foe1/statusBarSmall", "foe1/hitbox");  // marks the second enemy

  game.click("ability0");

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

struct Targets : Stadium {
  void SetUp() override {
    startNodeBattle();
    serverSends({faint(ENEMY, 0)});
  }
  // Returns the names of the targets, such as "own0" for the player's first pet, which is acting.
  std::vector<std::string> find(const TargetQuery& query) {
    std::vector<std::string> names;
    for (const auto& pet : screen().plugin().getTargets(query)) names.push_back(pet->name);
    return names;
  }
};

TEST_F(Targets, BelongToGroupOfQuery) {
  using K = BattleTarget;
  const BattlePlayer& me = screen().battlePlayer();

  EXPECT_THAT(find({.kind = K::TYPE_ALL, .side = me}), ElementsAre("own0", "own1", "foe1"));
  EXPECT_THAT(find({.kind = K::TYPE_SELF, .side = me}), ElementsAre("own0"));
  EXPECT_THAT(find({.kind = K::TYPE_SELF_TEAM_OTHERS, .side = me}), ElementsAre("own1"));
  EXPECT_THAT(find({.kind = K::TYPE_SELECT, .side = me}), IsEmpty()) << "nothing is selected";
  EXPECT_THAT(find({.kind = K::TYPE_SELECT_TEAM_OTHERS, .side = me, .selected = &ownPet(1)}),
              ElementsAre("own0"));
}

TEST_F(Targets, IncludeFaintedPetsOnRequestUntilTheyLeave) {
  const TargetQuery fainted{.kind = BattleTarget::TYPE_ALL,
                            .side = screen().battlePlayer(),
                            .dead = true,
                            .alive = false};
  EXPECT_THAT(find(fainted), ElementsAre("foe0"));

  enemyPet(0).leave();

  EXPECT_THAT(find(fainted), IsEmpty());
}

// Each draw chooses among all targets again, and only one enemy is alive.
TEST_F(Targets, CanBeDrawnRepeatedly) {
  EXPECT_THAT(
      find({.kind = BattleTarget::TYPE_ENEMY_TEAM, .side = screen().battlePlayer(), .count = 3}),
      ElementsAre("foe1", "foe1", "foe1"));
}

TEST_F(Stadium, ServerPlaysOnceForStunnedPet) {
  startNodeBattle();

  serverSends({addBuff(OWN, 0, 1, "stunned"), turnOf(OWN)});

  EXPECT_THAT(sentActions(), ElementsAre(A::AUTO_PLAY));
  EXPECT_TRUE(game.has("ability0/disableIcon"));
}

TEST_F(Stadium, AutoPlayWaitsForReplay) {
  startNodeBattle();
  serverSends({health(ENEMY, 0)}, 50);

  clickAnyway("autoPlayBtn");
  EXPECT_THAT(moves, IsEmpty()) << "the hit is still being shown";

  game.wait(1000);
  EXPECT_THAT(sentActions(), ElementsAre(A::AUTO_PLAY));
}

TEST_F(Stadium, AutoPlayWaitsForBannerOfWave) {
  startNodeBattle();
  serverSends({nextWave()}, 50);

  clickAnyway("autoPlayBtn");
  game.wait(500);
  EXPECT_THAT(moves, IsEmpty()) << "the banner is still visible";

  game.wait(2000);
  EXPECT_THAT(sentActions(), ElementsAre(A::AUTO_PLAY));
}

TEST_F(Stadium, AutoPlayDoesNotAnswerReviveOffer) {
  startNodeBattle();
  game.click("autoPlayBtn");
  moves.clear();

  serverSends({reviveOffer()});

  EXPECT_THAT(moves, IsEmpty());
}

// Adds skill features that the local data doesn't use. Cindercub's Strike is free, its Heavy Strike
// costs mana, and its Flurry costs health. Mossback's Guard is passive.
struct OtherSkills : Stadium {
  static void SetUpTestSuite() { changeData = changeSkills; }
  static void changeSkills(localserver::Server& server) {
    pugi::xml_node book = server.data.root("SkillBook.xml");
    const auto skill = [&](const char* link) {
      return book.child("skills").find_child_by_attribute("link", link);
    };
    skill("heavystrike").append_attribute("manaCost") = HEAVY_STRIKE_MANA;
    skill("flurry").append_attribute("healthCost") = FLURRY_HEALTH;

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
    server.data.put("SkillBook.xml", text.str());
  }

  void SetUp() override {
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
      if (tile->child("disableIcon").visible()) {
        states.push_back(DISABLED);
      } else if (tile->tile().alpha() < 1) {
        states.push_back(TOO_EXPENSIVE);
      } else {
        EXPECT_TRUE(tile->tile().clickable());
        states.push_back(USABLE);
      }
    }
    return states;
  }
  // Cindercub's mana changes from 12 to `left`.
  static Json mana(int left) {
    return petAction(A::MANA_CHANGE, OWN, CINDERCUB,
                     {{BATTLE_PET_CURRENT_MANA, left},
                      {BATTLE_MANA_CHANGE, left - 12},
                      {BATTLE_EFFECT_MODIFIER, 0}});
  }

  static constexpr int CINDERCUB = 1;  // its index in the team
  static constexpr int HEAVY_STRIKE_MANA = 3, FLURRY_HEALTH = 20;
};

TEST_F(OtherSkills, SilenceDisablesSkillsThatCostSomething) {
  serverSends({turnOf(OWN, CINDERCUB)});
  EXPECT_THAT(skillStates(), ElementsAre(USABLE, USABLE, USABLE));

  serverSends({addBuff(OWN, CINDERCUB, 1, "silence")});

  EXPECT_THAT(skillStates(), ElementsAre(USABLE, DISABLED, DISABLED));
}

TEST_F(OtherSkills, SleepDisablesAllSkills) {
  serverSends({turnOf(OWN, CINDERCUB), addBuff(OWN, CINDERCUB, 1, "sleep")});

  EXPECT_THAT(skillStates(), ElementsAre(DISABLED, DISABLED, DISABLED));
}

TEST_F(OtherSkills, SkillNeedsItsManaAndHealth) {
  serverSends({turnOf(OWN, CINDERCUB), mana(HEAVY_STRIKE_MANA),
               health(OWN, CINDERCUB, {.left = FLURRY_HEALTH})});
  EXPECT_THAT(skillStates(), ElementsAre(USABLE, USABLE, USABLE));

  serverSends({mana(HEAVY_STRIKE_MANA - 1), health(OWN, CINDERCUB, {.left = FLURRY_HEALTH - 1})});

  EXPECT_THAT(skillStates(), ElementsAre(USABLE, TOO_EXPENSIVE, TOO_EXPENSIVE));
  clickAnyway("ability1");
  EXPECT_THAT(moves, IsEmpty());
}

TEST_F(OtherSkills, ManaIsShownForPetThatHasSome) {
  EXPECT_FALSE(game.has("BattleManaCost")) << "the first pet has no mana";

  serverSends({turnOf(OWN, CINDERCUB), mana(2)});

  game.expect("BattleManaCost", "2 / 20");
  EXPECT_THAT(battleLog(), HasSubstr("Cindercub loses 10 mana."));
}

TEST_F(OtherSkills, PassiveSkillOnlyShowsItsDescription) {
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

// The first pet gives the second one a passive buff, which the server can't remove before the first
// pet has fainted.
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

  const HealthChange hit{
      .change = -130, .left = 0, .critical = true, .modifier = 30, .attackerType = MARTIAL};
  serverSends({health(ENEMY, 0, hit)}, 100);

  for (const char* text : {"Critical!", "Strong", "-130"})
    EXPECT_THAT(game.tree("BattleScreen"), HasSubstr(text));
  EXPECT_THAT(battleLog(), HasSubstr("Enemy's Mossback loses 130 (+30) health. Critical Hit!"));
  EXPECT_THAT(battleLog(), HasSubstr("Mossback has fainted."));
  EXPECT_EQ(screen().getCurrentTarget(), &enemyPet(1));
}

TEST_F(Stadium, HealingRevivesPetWithAtMostItsTotalHealth) {
  startNodeBattle();
  serverSends({faint(ENEMY, 0)});

  serverSends({health(ENEMY, 0, {.change = 40, .left = 500})});

  EXPECT_EQ(enemyPet(0).currentHealth(), enemyPet(0).totalHealth());
  EXPECT_THAT(battleLog(), HasSubstr("gains 40 health."));
  EXPECT_THAT(battleLog(), HasSubstr("has revived."));
}

TEST_F(Stadium, BuffsAppearAndFade) {
  startNodeBattle();

  serverSends({addBuff(OWN, 0, 1, "guarded")});
  EXPECT_TRUE(ownPet(0).getBuff(1));
  EXPECT_THAT(battleLog(), HasSubstr("gains Guarded."));

  serverSends({removeBuff(OWN, 0, 1)});
  EXPECT_FALSE(ownPet(0).getBuff(1));
  EXPECT_THAT(battleLog(), HasSubstr("'s Guarded fades."));
}

TEST_F(Stadium, ServerCanShortenBuff) {
  startNodeBattle();
  serverSends({addBuff(OWN, 0, 1, "poisoned")});
  ASSERT_EQ(ownPet(0).getBuff(1)->duration(), 2);

  const Json shorter{{BATTLE_PET_BUFF_INDEX, 1}, {BATTLE_PET_BUFF_DURATION, 1}};
  serverSends({petAction(A::BUFF_DURATIONS, OWN, 0, {{BATTLE_PET_BUFFS, {shorter}}})});

  EXPECT_EQ(ownPet(0).getBuff(1)->duration(), 1);
}

TEST_F(Stadium, ShieldIsShownOnPet) {
  startNodeBattle();

  serverSends({shield(OWN, 0, 1250)});

  game.expect("own0/manaTxt", "1,250");  // the shield takes the place of the mana
}

TEST_F(Stadium, LogMentionsDisabledSkillAndDefence) {
  startNodeBattle();

  serverSends({petAction(A::SKILL_DISABLE, OWN, 0,
                         {{BATTLE_PET_SKILL_ID, GUARD}, {BATTLE_PET_SKILL_DURATION, 2}}),
               petAction(A::DEFEND, OWN, 0, {{BATTLE_PET_DEFENDING, true}})});

  EXPECT_THAT(battleLog(), HasSubstr("'s Guard is disabled for 2 turns."));
  EXPECT_THAT(battleLog(), HasSubstr("is now defending."));
}

// It's the first pet's turn.
TEST_F(Stadium, CurrentTurnCountsForCooldownsOfActingPet) {
  startNodeBattle();
  const Json threeTurnsForGuard{{BATTLE_PET_COOLDOWNS, {0, 0, 3}}};  // indexed by the skill's id

  serverSends({petAction(A::COOLDOWNS, OWN, 0, threeTurnsForGuard),
               petAction(A::COOLDOWNS, OWN, 1, threeTurnsForGuard)});

  EXPECT_EQ(ownPet(0).getSkillCooldown(GUARD), 3 - 1);
  EXPECT_FALSE(screen().abilityTiles()[1]->tile().clickable()) << "Guard is the second skill";
  EXPECT_EQ(ownPet(1).getSkillCooldown(GUARD), 3);
}

// A side has lost when `deadTriggered` is true for all of its pets.
TEST_F(Stadium, RevivedPetCountsAsAliveFromNextTurnOfItsSide) {
  startNodeBattle();
  serverSends({faint(ENEMY, 0), health(ENEMY, 0, {.change = 40, .left = 40})});
  EXPECT_TRUE(enemyPet(0).deadTriggered);

  serverSends({turnOf(ENEMY)});

  EXPECT_FALSE(enemyPet(0).deadTriggered);
}

TEST_F(Stadium, OnlyPetOfCurrentSideIsActing) {
  startNodeBattle();

  serverSends({turnOf(ENEMY)});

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

// The log colours names with markup of its own, so the names themselves must not contain any.
TEST_F(Stadium, MarkupInNamesIsRemovedFromLog) {
  Json message = battleMessage(T::TYPE_PVP_LIVE);
  message[BATTLE_PLAYERS][ENEMY].update(
      {{CHARACTER_PLAYER_ID, "X1"}, {CHARACTER_NAME, "<a href='event:x'>D'Arcy</a>"}});
  petsIn(message, ENEMY)[0][PET_NAME] = "<font size='90'>Rex";

  startBattle(message);
  serverSends({turnOf(ENEMY)});

  game.expect("opponentNameTxt", "D'Arcy");
  const std::string turnBegins = screen().battleLog().lines().back();
  EXPECT_THAT(turnBegins, HasSubstr("D&#8217;Arcy"));  // with a typographic apostrophe
  EXPECT_THAT(turnBegins, Not(HasSubstr("href")));
  EXPECT_THAT(turnBegins, HasSubstr("Rex"));
  EXPECT_THAT(turnBegins, Not(HasSubstr("size=")));
}

TEST_F(Stadium, UnknownPetsAndBuffsAreLeftOut) {
  constexpr int unknown = 9999;
  Json message = nodeBattle();
  petsIn(message, ENEMY)[0][PET_ID] = unknown;
  petsIn(message, OWN)[0][BATTLE_PET_BUFFS] = {
      {{BATTLE_PET_BUFF_INDEX, 1}, {BATTLE_PET_BUFF_ID, unknown}, {BATTLE_PET_BUFF_DURATION, 1}}};

  startBattle(message);

  EXPECT_EQ(screen().getBattlePlayer(ENEMY)->pets().size(), 1u);
  EXPECT_THAT(ownPet(0).buffs(), IsEmpty());
}

TEST_F(Stadium, ActionsWithUnknownIdsAreSkipped) {
  constexpr int unknown = 9999;
  startNodeBattle();
  Json stranger = pet(5);
  stranger[PET_ID] = unknown;
  const Json strangeBuff{
      {BATTLE_PET_BUFF_INDEX, 1}, {BATTLE_PET_BUFF_ID, unknown}, {BATTLE_PET_BUFF_DURATION, 1}};

  serverSends({addPet(ENEMY, stranger), health(Side(7), 0), health(ENEMY, unknown),
               petAction(A::FX, OWN, 0, {{BATTLE_FX, unknown}}),
               petAction(A::SKILL, OWN, 0, {{BATTLE_SKILL_ID, unknown}}),
               petAction(A::BUFF_ADD, OWN, 0, strangeBuff), removeBuff(OWN, 0, unknown),
               turnOf(unknown), health(ENEMY, 1, {.left = 60}), turnOf(OWN)},
              5000);

  EXPECT_EQ(enemyPet(1).currentHealth(), 60) << "the valid action must take effect";
  game.click("ability0");
  EXPECT_THAT(sentActions(), ElementsAre(A::SKILL));
}

TEST_F(Stadium, ActionsWithoutValuesAreReportedAndSkipped) {
  startNodeBattle();
  std::vector<Json> actions;
  for (int code = A::START_BATTLE; code <= A::SHIELD; ++code) {
    const bool endsBattle = code == A::SKILL_TIMEOUT || code == A::COMPLETE;
    const bool needsNoValues = code == A::PET_REMOVE;
    if (!endsBattle && !needsNoValues) actions.push_back(petAction(code, OWN, 1));
  }
  actions.push_back(health(ENEMY, 1, {.left = 60}));
  actions.push_back(turnOf(OWN));

  serverSends(actions, 20'000);

  EXPECT_THAT(game.unseenFlaws(), Not(IsEmpty()));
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

TEST_F(BattleSpeed, IsDoubledByButton) {
  startNodeBattle();
  EXPECT_NEAR(timeOfAttack(), ANIMATION + EFFECT + HIT + NEXT_TURN, 50);

  game.click("battleSpeedBtn");

  game.expect("battleSpeedBtn", "2X");
  // Above normal speed, the next action doesn't wait for the end of the animation.
  EXPECT_NEAR(timeOfAttack(), (QUICK_ANIMATION + EFFECT + HIT + NEXT_TURN) / 2, 50);
}

TEST_F(BattleSpeed, DoesNotIncludeTimeForDisabledEffects) {
  startNodeBattle();

  Droskans::SAVE_STATE().setReducedAnimations(true);
  const double time = timeOfAttack();
  Droskans::SAVE_STATE().setReducedAnimations(false);

  EXPECT_NEAR(time, ANIMATION + HIT + NEXT_TURN, 50);
}

TEST_F(BattleSpeed, ReturnsToNormalWhenBossFalls) {
  startNodeBattle();
  game.click("battleSpeedBtn");
  game.expect("battleSpeedBtn", "2X");
  enemyPet(1).isBoss = true;

  serverSends({faint(ENEMY, 1)});

  game.expect("battleSpeedBtn", "1X");
  EXPECT_EQ(screen().currentBattleSpeed(), 1);
}

TEST_F(BattleSpeed, IsSavedAfterBattle) {
  session().player->state()[CHARACTER_BATTLE_SPEED] = 1;  // earlier tests have saved 2
  startNodeBattle();
  game.click("battleSpeedBtn");

  serverSends({battleWonBy(ENEMY)});
  game.click("nextBtn");
  game.untilGone("BattleScreen");

  EXPECT_EQ(session().player->state()[CHARACTER_BATTLE_SPEED], 2);
}

TEST_F(Stadium, LockedButtonsNameIsleThatUnlocksThem) {
  startNodeBattle();
  screen().lockAutoplay();  // also locks the speed

  clickAnyway("autoPlayBtn");
  dismiss(ZoneBook::lookup(1)->name());

  clickAnyway("battleSpeedBtn");
  dismiss(ZoneBook::lookup(2)->name());

  EXPECT_THAT(moves, IsEmpty());
}

TEST_F(Stadium, LockedBattleIsSlowButKeepsPlayersChoice) {
  constexpr double twiceAsFast = 0.5;  // a factor for all durations
  player().setBattleSpeed(twiceAsFast);
  startNodeBattle();

  screen().lockAutoplay();

  EXPECT_EQ(screen().currentBattleSpeed(), 1);
  EXPECT_EQ(player().battleSpeed(), twiceAsFast);
}

// Animations

struct HitPet : Stadium {
  void SetUp() override { startNodeBattle(); }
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

// Faster flashes can trigger seizures. Effects make the pet flash, too.
TEST_F(HitPet, FlashesAtMostThreeTimesPerSecond) {
  const Json blow = health(ENEMY, 0);
  constexpr double justReceived = 1;  // milliseconds, so that the test sees the first flash
  serverSends({effect(ENEMY, 0), blow, blow, blow, blow, blow, blow}, justReceived);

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

  // The effect adds itself to the field.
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

  constexpr int pets = 5;
  for (int i = 0; i < pets; ++i) {
    const Point own = left.evalPetTargetPositionZembo(i, pets);
    const Point foe = right.evalPetTargetPositionZembo(i, pets);
    EXPECT_NEAR(foe.x, width - own.x, 1);
    EXPECT_EQ(foe.y, own.y);
  }
}

TEST_F(Stadium, HeroesSpreadOverTheirHalf) {
  startNodeBattle();
  const BattlePlayer& left = *screen().getBattlePlayer(OWN);
  // Returns a point of the player's half. The arguments are between 0 and 1.
  const auto at = [](double x, double y) {
    constexpr Rect half{66, 236, 262, 164};
    return Point{std::floor(half.x + x * half.width), half.y + y * half.height};
  };

  EXPECT_EQ(left.evalPetTargetPositionHeroes(0, 2), at(0.25, 0.25));
  EXPECT_EQ(left.evalPetTargetPositionHeroes(1, 2), at(0.75, 0.75));

  EXPECT_EQ(left.evalPetTargetPositionHeroes(0, 3), at(0.5, 0));
  EXPECT_EQ(left.evalPetTargetPositionHeroes(1, 3), at(1, 0.5));
  EXPECT_EQ(left.evalPetTargetPositionHeroes(2, 3), at(0, 1));
}

TEST_F(Stadium, BuffsDoNotOverlapAfterQuickChanges) {
  startNodeBattle();
  serverSends({addBuff(OWN, 0, 1, "guarded"), addBuff(OWN, 0, 2, "poisoned"),
               addBuff(OWN, 0, 3, "guarded")});

  ownPet(0).removeBuff(1);
  game.wait(100);  // the other buffs are sliding to their new places
  const Ref<BattlePetBuff> moved = ownPet(0).removeBuff(2, {.animated = false});
  ownPet(0).addBuff(moved, {.animated = false});
  game.wait(1000);

  const BattlePetBuff &first = *ownPet(0).buffs()[0], &second = *ownPet(0).buffs()[1];
  const double width = first.child("border").bounds(first.parent()).width;
  EXPECT_GE(std::abs(second.x() - first.x()), width);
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
      const bool fitsWidth = box.x >= 0 && box.right() <= 800;
      const bool fitsHeight = box.y >= 0 && box.bottom() <= 480;
      EXPECT_TRUE(fitsWidth && fitsHeight) << name << " must be on the screen";
      for (std::size_t other = 0; other < i; ++other)
        EXPECT_FALSE(box.intersects(all[other].box)) << name << " and " << all[other].name;
    }
  }
}

// "Critical!", "Strong" and the number rise above the pet, one below the other.
TEST_F(Stadium, DamageNumberNeverHidesTextsAboveIt) {
  startNodeBattle();
  constexpr double untilTextsAppear = 40;
  serverSends(
      {health(ENEMY, 0, {.change = -12345, .left = 50, .critical = true, .attackerType = MARTIAL})},
      untilTextsAppear);
  const Sprite& texts = screen().container().getLayer(BattleContainer::LAYER_TEXTS);
  ASSERT_EQ(texts.count(), 3);
  const DisplayObject &critical = *texts.at(0), &strong = *texts.at(1), &number = *texts.at(2);

  constexpr double halfOfALetter = 12;
  const auto topOf = [](const DisplayObject& text) {
    return text.y() - halfOfALetter * text.scaleY();
  };
  const auto bottomOf = [](const DisplayObject& text) {
    return text.y() + halfOfALetter * text.scaleY();
  };
  for (int frame = 0; frame < 20; ++frame) {
    EXPECT_LE(bottomOf(critical), topOf(strong));
    EXPECT_LE(bottomOf(strong), topOf(number));
    game.wait(33);
  }
}

// At triple speed, the hits follow each other before the numbers of earlier ones have disappeared.
TEST_F(Stadium, OnlyNewestDamageNumberIsLarge) {
  player().setBattleSpeed(0.33);
  startNodeBattle();

  serverSends(std::vector(8, health(ENEMY, 0)), 650);

  const Sprite& texts = screen().container().getLayer(BattleContainer::LAYER_TEXTS);
  const int newest = texts.count() - 1;
  ASSERT_GE(newest, 1);
  EXPECT_GT(texts.at(newest)->scaleX(), 1);
  for (int i = 0; i < newest; ++i) EXPECT_LT(texts.at(i)->scaleX(), 1);
}

TEST_F(Stadium, ResizingDuringAttackKeepsPetsAboveBottom) {
  startNodeBattle();
  const auto distanceFromBottom = [this] { return Droskans::BOUNDS().height - ownPet(1).y(); };
  const double distance = distanceFromBottom();
  constexpr double duringAttack = 300;
  serverSends({effect(ENEMY, 1), health(ENEMY, 1)}, duringAttack);

  game.setSize(1000, 1000);
  game.wait(4000);

  EXPECT_EQ(distanceFromBottom(), distance);
}

TEST_F(Stadium, BattleFillsWideScreen) {
  startNodeBattle();

  game.setSize(1600, 600);
  game.wait(2000);

  const Rect bounds = Droskans::BOUNDS();
  EXPECT_EQ(screen().asset()->bounds(&screen()).intersection(bounds), bounds);
  const double ownDistance = ownPet(1).x();
  const double enemyDistance = bounds.width - (enemyPet(1).x() + enemyPet(1).shift().x);
  EXPECT_NEAR(ownDistance, enemyDistance, 3) << "both sides are equally far from the edges";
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
  const auto showsEnd = [this] {
    game.wait(100);
    const TextField& log = field("BattleLog/logTxt");
    return log.scrollLine() == log.maxScrollLine();
  };

  game.click("logBtn");
  EXPECT_TRUE(showsEnd());

  play({"wheel BattleLog/logTxt 10"});
  EXPECT_FALSE(showsEnd());

  game.click("BattleLog/closeBtn");
  game.click("logBtn");
  EXPECT_TRUE(showsEnd());
}

}  // namespace
