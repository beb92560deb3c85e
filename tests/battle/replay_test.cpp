#include <sstream>

#include "Droskans.h"
#include "dalcs/EventDALC.h"
#include "dalcs/GuildRaidDALC.h"
#include "es/EsConstants.h"
#include "events/battle/BattleEvent.h"
#include "model/arena/ArenaPlayerInfo.h"
#include "model/arena/ArenaVictoryData.h"
#include "model/battle/BattleTarget.h"
#include "model/battle/ExpSplit.h"
#include "model/dialog/DialogBook.h"
#include "model/event/EventInfoBook.h"
#include "model/pet/PetData.h"
#include "model/skill/SkillBook.h"
#include "model/utility/SaveState.h"
#include "model/zone/ZoneBook.h"
#include "model/zone/Zones.h"
#include "runtime/display/TextField.h"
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

int buffID(std::string_view link) {
  int id = 0;
  while (SkillBook::lookupBuff(id)->link() != link) ++id;
  return id;
}

Json buff(int side, int pet, int index, std::string_view link) {
  return Stadium::action(A::BUFF_ADD, side, pet,
                         {{"bat23", index}, {"bat24", buffID(link)}, {"bat25", 2}});
}

Json runOf(int eventType) {
  for (const auto& run : EventInfoBook::records())
    if (run->type() == eventType) return {{"eve2", run->id()}, {"dd0", 1}};
  return {{"eve2", 1}};
}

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

TEST_F(Stadium, SkillButtonsAppearOnce) {
  play({"server fight veteran 1 0 3", "until BattleScreen"});
  int changes = 0;
  bool shown = false;
  for (int frame = 0; frame < 200; ++frame) {
    game.wait(33);
    const bool before = std::exchange(shown, !screen().abilityTiles().empty());
    changes += shown != before;
  }
  EXPECT_EQ(changes, 1);
}

TEST_F(Stadium, EveryBattleTypeCanBeWonAndLeft) {
  using E = EventRef;
  const struct {
    int type;
    Json keys;
    bool background, points, window;
    int eventType = 0;
  } cases[] = {
      {T::TYPE_NODE, node(), true, false, true},
      {T::TYPE_NODE, node(99), false, false, true},
      {T::TYPE_PVP_EVENT, runOf(E::EVENT_TYPE_PVP), true, false, true, E::EVENT_TYPE_PVP},
      {T::TYPE_PVP_LIVE, Json::object(), true, false, true},
      {T::TYPE_GVG_EVENT, runOf(E::EVENT_TYPE_GVG), false, false, true},
      {T::TYPE_PVE_EVENT, runOf(E::EVENT_TYPE_PVE), false, true, false},
      {T::TYPE_FVF_EVENT, runOf(E::EVENT_TYPE_FVF), false, true, false},
      {T::TYPE_GVE_EVENT, runOf(E::EVENT_TYPE_GVE), false, true, false},
      {T::TYPE_GUILD_RAID, {{"guz02", 1}, {"grb01", 0}}, true, false, true},
      {T::TYPE_ARENA, runOf(E::EVENT_TYPE_ARENA), true, false, true, E::EVENT_TYPE_ARENA},
      {T::TYPE_ARENA_GUILD, runOf(E::EVENT_TYPE_ARENA_GUILD), true, false, true,
       E::EVENT_TYPE_ARENA_GUILD},
      {T::TYPE_DAILY_DUNGEON, runOf(E::EVENT_TYPE_DAILY_DUNGEON), true, false, true,
       E::EVENT_TYPE_DAILY_DUNGEON},
      {T::TYPE_BOSS_PVP, runOf(E::EVENT_TYPE_BOSS_PVP), true, false, true, E::EVENT_TYPE_BOSS_PVP},
      {T::TYPE_BATTLEFIELD, {{"bfb03", 1}, {"bfb04", 1}}, true, false, false},
      {77, Json::object(), false, false, false}};
  const auto listener = make<Sprite>();
  int closedFor = -1, raids = 0;
  MenuScreen::current()->on(BattleEvent::BATTLE_CLOSED, listener,
                            [&](BattleEvent& event) { closedFor = event.params.eventType; });
  GuildRaidDALC::on(GuildRaidDALC::GUILD_RAID_BATTLE_COMPLETE, listener.get(), [&] { ++raids; });
  game.allow("victory screen never displayed");

  for (const auto& each : cases) {
    SCOPED_TRACE(each.type);
    const int gold = Character::current()->gold();
    startBattle(each.type, each.keys);
    EXPECT_EQ(screen().asset() != nullptr, each.background);
    EXPECT_EQ(game.has("pointTxt"), each.points);
    EXPECT_EQ(game.has("infiniteWavesTxt"), each.type == T::TYPE_PVE_EVENT);
    EXPECT_EQ(game.has("PlayerWaves"), each.type == T::TYPE_DAILY_DUNGEON);
    EXPECT_THAT(game.flaws(), IsEmpty());

    // A new pet appears immediately or, in battles with waves, together with its wave.
    Json late = pet(7, 3);
    late.update({{"act0", A::PET_ADD}, {"bat1", 1}});
    serverSends({late}, 1000);
    EXPECT_EQ(game.has("foe7"), !screen().kind().comesInWaves());
    serverSends({{{"act0", A::ADVANCE_WAVE}}, turnOf(0)});
    EXPECT_TRUE(game.has("foe7"));

    serverSends({battleWonBy(0), results()}, 4000);
    EXPECT_EQ(Character::current()->gold(), gold + 50);
    ASSERT_EQ(game.has("RevampedVictoryWindow"), each.window);
    game.click(each.window ? "nextBtn" : "quitBtn");
    game.untilGone("BattleScreen");
    game.wait(1500);
    EXPECT_EQ(closedFor, each.eventType);
    EXPECT_FALSE(MenuScreen::current()->battleScreen());
    DialogManager::clearDialogs();
  }
  EXPECT_EQ(raids, 1);
}

TEST_F(Stadium, SkillHitsMarkedPetOrAsksForTarget) {
  startNodeBattle();
  game.drag("foe1/statusBarSmall", "foe1/hitbox");
  game.click("ability0");
  game.click(game.aim("ability0"));  // taps again before the server has answered
  ASSERT_THAT(actionsFromGame(), ElementsAre(A::SKILL));
  EXPECT_EQ(heard[0].getInteger("bat29"), VINE_WHIP);
  EXPECT_EQ(heard[0].getInteger("pet4"), MOSSBACK);
  EXPECT_EQ(heard[0].getInteger("bat15"), 1);
  EXPECT_EQ(heard[0].getInteger("bat16"), 1);

  serverSends({turnOf(0)});
  EXPECT_EQ(screen().getCurrentTarget(), &enemyPet(1));
  game.click("own1/hitbox");
  game.click("ability0");
  game.expect("BattlePetSelectWindow", "Choose a target for Vine Whip");
  serverSends({health(1, 0, 90, -10)});  // any action closes the window
  EXPECT_FALSE(game.has("BattlePetSelectWindow"));
  EXPECT_TRUE(game.has("BattleScreen/foe1"));
  EXPECT_EQ(heard.size(), 1u);

  game.click("own1/hitbox");
  game.click("ability0");
  game.click("BattlePetSelectWindow/foe1/hitbox");
  EXPECT_EQ(heard.back().getInteger("bat16"), 1);
  EXPECT_EQ(screen().getCurrentTarget(), &enemyPet(1));
}

TEST_F(Stadium, TargetsMatchSkill) {
  startNodeBattle();
  serverSends({health(1, 0, 0, -100)});
  using K = BattleTarget;
  const auto targets = [&](int kind, bool dead, bool alive, BattlePet* selected = nullptr,
                           int count = 0) {
    std::string names;
    for (const auto& pet : screen().plugin().getTargets(kind, count, screen().battlePlayer(), dead,
                                                        alive, alive, selected))
      names += pet->name + " ";
    return names;
  };
  EXPECT_EQ(targets(K::TYPE_ALL, false, true), "own0 own1 foe1 ");
  EXPECT_EQ(targets(K::TYPE_ALL, true, false), "foe0 ");
  EXPECT_EQ(targets(K::TYPE_ALL, true, true), "");
  EXPECT_EQ(targets(K::TYPE_SELF, false, true), "own0 ");
  EXPECT_EQ(targets(K::TYPE_SELF_TEAM_OTHERS, false, true), "own1 ");
  EXPECT_EQ(targets(K::TYPE_SELECT, false, true), "");
  EXPECT_EQ(targets(K::TYPE_SELECT_TEAM_OTHERS, false, true, &ownPet(1)), "own0 ");
  EXPECT_EQ(targets(K::TYPE_ENEMY_TEAM, false, true, nullptr, 3), "foe1 foe1 foe1 ");
  enemyPet(0).leave();
  EXPECT_EQ(targets(K::TYPE_ALL, true, false), "");
}

TEST_F(Stadium, ActionsAppearOnScreenAndInLog) {
  startNodeBattle();
  Json strong = health(1, 0, 0, -130);
  strong.update({{"bat17", 30}, {"bat26", true}, {"bat18", 2}});  // martial beats mundane
  serverSends({strong}, 100);
  for (const char* text : {"Critical!", "Strong", "-130"})
    EXPECT_THAT(game.tree("BattleScreen"), HasSubstr(text));
  EXPECT_EQ(screen().getCurrentTarget(), &enemyPet(1));

  serverSends({health(1, 0, 500, 40), buff(0, 0, 4, "guarded"), buff(0, 0, 5, "poisoned"),
               action(A::BUFF_REMOVE, 0, 0, {{"bat23", 4}}),
               action(A::BUFF_DURATIONS, 0, 0, {{"bat22", {{{"bat23", 5}, {"bat25", 1}}}}}),
               action(A::SHIELD, 0, 0, {{"bat44", 1250}}),
               action(A::COOLDOWNS, 0, 0, {{"bat31", {0, 0, 3}}}),
               action(A::COOLDOWNS, 0, 1, {{"bat31", {0, 0, 3}}}),
               action(A::SKILL_DISABLE, 0, 0, {{"bat32", GUARD}, {"bat33", 2}}),
               action(A::DEFEND, 0, 0, {{"bat34", true}})});
  for (const char* line :
       {"Enemy's Mossback loses 130 (+30) health. Critical Hit!", "Mossback has fainted.",
        "gains 40 health.", "has revived.", "gains Guarded.", "'s Guarded fades.",
        "'s Guard is disabled for 2 turns.", "is now defending."})
    EXPECT_THAT(battleLog(), HasSubstr(line));
  EXPECT_EQ(enemyPet(0).currentHealth(), 100);
  EXPECT_TRUE(enemyPet(0).deadTriggered);
  ASSERT_EQ(ownPet(0).buffs().size(), 1u);
  EXPECT_EQ(ownPet(0).getBuff(5)->duration(), 1);
  game.expect("own0/manaTxt", "1,250");
  EXPECT_EQ(screen().abilityTiles()[1]->cooldown(), 2);
  EXPECT_FALSE(screen().abilityTiles()[1]->tile().clickable());
  EXPECT_EQ(ownPet(1).getSkillCooldown(GUARD), 3);

  serverSends({turnOf(1)});
  EXPECT_FALSE(enemyPet(0).deadTriggered);
  EXPECT_TRUE(enemyPet(0).getTurn() && !ownPet(0).getTurn());
  EXPECT_THAT(game.flaws(), IsEmpty());

  for (int i = 1; i <= 200; ++i) screen().battleLog().addText(std::to_string(i));
  EXPECT_EQ(screen().battleLog().lines().front(), "50");
}

TEST_F(Stadium, ElementIconsFollowActivePet) {
  const auto marked = [this](int index) {
    return enemyPet(index).statusBarSmall()->child("modifierIcon").visible();
  };
  startBattle(T::TYPE_PVP_LIVE, Json::object());
  serverSends({turnOf(0, 0)});
  EXPECT_TRUE(!marked(0) && marked(1));
  Json third = pet(2);
  third.update({{"act0", A::PET_ADD}, {"bat1", 1}});
  serverSends({{{"act0", A::CURRENT_PET}, {"bat1", 0}, {"bat9", 1}}, third});
  EXPECT_TRUE(marked(0) && !marked(1) && marked(2));
}

TEST_F(Stadium, BattleSpeedControlsReplayAndIsSaved) {
  session().player->state()["cha39"] = 1;
  startNodeBattle();
  const auto timeOf = [&] {
    const Json skill = action(A::SKILL, 1, 0, {{"bat29", VINE_WHIP}, {"bat31", {0, 0}}});
    serverSends({skill, action(A::FX, 0, 0, {{"bat27", 0}}), health(0, 0, 90, -10), turnOf(0)}, 1);
    const double start = Loop::now();
    while (!screen().plugin().isIdle()) game.wait(5);
    return Loop::now() - start;
  };
  EXPECT_NEAR(timeOf(), 700 + 750, 50);  // the attack animation lasts 700 ms
  game.click("battleSpeedBtn");
  game.expect("battleSpeedBtn", "2X");
  EXPECT_NEAR(timeOf(), (500 + 750) / 2, 50);
  Droskans::SAVE_STATE().setReducedAnimations(true);
  EXPECT_NEAR(timeOf(), (500 + 500) / 2, 50);

  // The death of a boss slows down the rest of this battle, but doesn't change the saved speed.
  enemyPet(1).isBoss = true;
  serverSends({health(1, 1, 0, -100)});
  game.expect("battleSpeedBtn", "1X");
  EXPECT_EQ(screen().currentBattleSpeed(), 1);

  serverSends({battleWonBy(1)});
  game.click("nextBtn");
  game.untilGone("BattleScreen");
  EXPECT_EQ(session().player->state()["cha39"], 2);
}

TEST_F(Stadium, HitPetFlinchesUnlessAttacking) {
  startNodeBattle();
  const auto movement = [this] { return dynamic_cast<SWFAsset&>(*enemyPet(0).asset()).label(); };
  serverSends({health(1, 0, 90, -10)}, 100);
  EXPECT_EQ(movement(), "hit");
  game.wait(700);
  EXPECT_EQ(movement(), "idle");
  enemyPet(0).playAnimation("Dance");  // an unknown animation
  EXPECT_EQ(movement(), "idle");

  enemyPet(0).playAnimation(PetRef::ANIMATION_ATTACK);
  serverSends({health(1, 0, 80, -10)}, 100);
  EXPECT_EQ(movement(), "attack");
}

TEST_F(Stadium, PetFlashesAtMostThreeTimesPerSecond) {
  startNodeBattle();
  std::vector<Json> blows(6, health(1, 0, 90, -10));
  blows.insert(blows.begin(), action(A::FX, 1, 0, {{"bat27", 0}}));
  serverSends(blows, 1);
  std::vector<double> flashes;
  bool white = false;
  while (!screen().plugin().isIdle()) {
    const bool before = std::exchange(white, enemyPet(0).asset()->parent()->color().redOffset > 0);
    if (white && !before) flashes.push_back(Loop::now());
    game.wait(5);
  }
  ASSERT_GE(flashes.size(), 2u);
  for (std::size_t i = 1; i < flashes.size(); ++i) EXPECT_GT(flashes[i] - flashes[i - 1], 330);
}

TEST_F(Stadium, ServerPlaysOnceForStunnedPet) {
  startNodeBattle();
  serverSends({buff(0, 0, 1, "stunned"), turnOf(0)});
  EXPECT_THAT(actionsFromGame(), ElementsAre(A::AUTO_PLAY));
  EXPECT_TRUE(game.has("ability0/disableIcon"));
}

// Adds skill features that the local data doesn't use. Cindercub's Strike is free, its Heavy Strike
// costs mana, and its Flurry costs health. Mossback's Guard is passive.
struct OtherSkills : Stadium {
  void SetUp() override {
    pugi::xml_node book = game.server().data.root("SkillBook.xml"), skills = book.child("skills");
    const auto skill = [&](const char* link) {
      return skills.find_child_by_attribute("link", link);
    };
    skill("heavystrike").append_attribute("manaCost") = 3;
    skill("flurry").append_attribute("healthCost") = 20;
    pugi::xml_node action = skill("guard").child("action"), guarded = action.child("buff");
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

    Json message = battleMessage(T::TYPE_NODE, node());
    message["bat0"][0]["bat2"][1].update({{"bat6", 20}, {"bat7", 12}});
    startBattle(message);
  }

  // Returns a character for each skill: + if it can be used, x if it is disabled, $ if it costs too
  // much.
  std::string tiles() {
    std::string marks;
    for (const auto& tile : screen().abilityTiles())
      marks += tile->child("disableIcon").visible() ? 'x'
               : tile->tile().alpha() < 1           ? '$'
               : tile->tile().clickable()           ? '+'
                                                    : '?';
    return marks;
  }
  static Json mana(int left, int change) {
    return action(A::MANA_CHANGE, 0, 1, {{"bat7", left}, {"bat11", change}, {"bat17", 0}});
  }
  static Json end(int side, int pet, int buff) {
    return action(A::BUFF_REMOVE, side, pet, {{"bat23", buff}});
  }
};

TEST_F(OtherSkills, CostsSilenceAndSleepDisableSkills) {
  EXPECT_FALSE(game.has("BattleManaCost"));
  const struct {
    std::vector<Json> actions;
    const char *tiles, *mana;
  } steps[] = {{{turnOf(0, 1)}, "+++", "12"},
               {{buff(0, 1, 1, "silence")}, "+xx", "12"},
               {{end(0, 1, 1), buff(0, 1, 2, "sleep")}, "xxx", "12"},
               {{end(0, 1, 2), mana(3, -9), health(0, 1, 20, -80)}, "+++", "3 / 20"},
               {{mana(99, 5), health(0, 1, 19, -1)}, "++$", "20"},
               {{mana(2, -18)}, "+$$", "2 / 20"}};
  for (const auto& step : steps) {
    serverSends(step.actions);
    EXPECT_EQ(tiles(), step.tiles);
    game.expect("BattleManaCost", step.mana);
    game.check();
  }
  game.click(game.find("ability1").toGlobal({}));
  EXPECT_THAT(heard, IsEmpty());
  EXPECT_THAT(battleLog(), HasSubstr("Cindercub loses 18 mana."));
}

TEST_F(OtherSkills, PassiveSkillOnlyShowsDescriptionAndLastsUntilPetFaints) {
  game.click("ability1");
  game.expect("SkillBubble/cooldownTxt", "-");
  EXPECT_THAT(heard, IsEmpty());
  game.setSize(1024, 768);
  game.wait(100);
  EXPECT_NEAR(Sight::shownBox(game.find("SkillBubble/hook")).center().x,
              Sight::shownBox(game.find("ability1")).center().x, 5);

  Json aura = buff(0, 1, 1, "guarded");
  aura["bat14"] = 0;
  serverSends({aura, end(0, 1, 1)});
  EXPECT_TRUE(ownPet(1).getBuff(1));
  serverSends({health(0, 0, 0, -100), end(0, 1, 1)});
  EXPECT_FALSE(ownPet(1).getBuff(1));
}

TEST_F(OtherSkills, UntargetablePetCannotBeMarked) {
  serverSends({buff(1, 1, 1, "untargetable")});
  game.click("foe1/hitbox");
  EXPECT_EQ(screen().getCurrentTarget(), &enemyPet(0));
}

TEST_F(Stadium, LockedButtonsNameIsleThatUnlocksThem) {
  Character::current()->setBattleSpeed(0.5);
  startNodeBattle();
  screen().lockAutoplay();
  for (const auto& [button, zone] : {std::pair("autoPlayBtn", 1), {"battleSpeedBtn", 2}}) {
    game.click(game.find(button).toGlobal({}));
    game.expect("RevampedDialogWindow", ZoneBook::lookup(zone)->name());
    game.click("RevampedDialogWindow/closeBtn");
    game.gone("RevampedDialogWindow");
  }
  EXPECT_THAT(heard, IsEmpty());
  EXPECT_EQ(screen().currentBattleSpeed(), 1);
  EXPECT_EQ(Character::current()->battleSpeed(), 0.5);
}

TEST_F(Stadium, LayoutsMirrorBothSides) {
  startNodeBattle();
  const BattlePlayer &left = *screen().getBattlePlayer(0), &right = *screen().getBattlePlayer(1);
  // The field is 262 x 164 units large and starts at (66, 236).
  const Point three[] = {{197, 236}, {328, 318}, {66, 400}}, two[] = {{131, 277}, {262, 359}};
  for (int i = 0; i < 5; ++i) {
    const Point own = left.evalPetTargetPositionZembo(i, 5);
    EXPECT_NEAR(right.evalPetTargetPositionZembo(i, 5).x, 802 - own.x, 1);
    EXPECT_EQ(right.evalPetTargetPositionZembo(i, 5).y, own.y);
  }
  for (int i = 0; i < 3; ++i) EXPECT_EQ(left.evalPetTargetPositionHeroes(i, 3), three[i]);
  for (int i = 0; i < 2; ++i) EXPECT_EQ(left.evalPetTargetPositionHeroes(i, 2), two[i]);
  EXPECT_EQ(right.evalPetTargetPositionHeroes(1, 3).x, 474);
}

TEST_F(Stadium, BuffsDoNotOverlapAfterQuickChanges) {
  startNodeBattle();
  serverSends({buff(0, 0, 1, "guarded"), buff(0, 0, 2, "poisoned"), buff(0, 0, 3, "guarded")});
  ownPet(0).removeBuff(1, true);
  game.wait(100);
  ownPet(0).addBuff(ownPet(0).removeBuff(2, false), false);
  const double first = ownPet(0).buffs()[0]->x(), second = ownPet(0).buffs()[1]->x();
  game.wait(1000);
  EXPECT_EQ(ownPet(0).buffs()[0]->x(), first);
  EXPECT_EQ(ownPet(0).buffs()[1]->x(), second);
}

TEST_F(Stadium, PetsBarsAndBuffsDoNotOverlapInAnyTeamSize) {
  constexpr int BOSS = 42, largest[] = {36, 37, 22, 40, 30};
  constexpr double feet = 12;
  for (int count = 1; count <= 5; ++count) {
    Json message = battleMessage(T::TYPE_NODE, node());
    std::vector<Json> actions;
    for (int side : {0, 1}) {
      Json& pets = message["bat0"][side]["bat2"] = Json::array();
      for (int i = 0; i < count; ++i) {
        pets.push_back(pet(i));
        const int kind = side && i == count - 1 ? BOSS : largest[i];
        pets.back().update({{"pet0", kind}, {"pet8", 0}, {"pet25", 0}});
        actions.push_back(action(A::SHIELD, side, i, {{"bat44", 1250}}));
        for (const char* link : {"guarded", "warded", "poisoned", "rallied", "weakened", "stunned"})
          actions.push_back(buff(side, i, std::ssize(actions), link));
      }
    }
    startBattle(message);
    serverSends(actions, 9000);

    std::vector<std::pair<std::string, Rect>> boxes;
    for (const auto& side : screen().players()) {
      for (const auto& pet : side->pets()) {
        pet->setTarget(true);  // shows the large status bar
        Rect figure = pet->hitbox().bounds(&screen());
        figure.height -= feet;
        boxes.emplace_back(pet->name, figure);
        boxes.emplace_back(pet->name + "'s bar",
                           pet->statusBarLarge()->child("barWithMana").bounds(&screen()));
        Rect row = pet->buffs().front()->child("border").bounds(&screen());
        for (const auto& each : pet->buffs())
          row = row.united(each->child("border").bounds(&screen()));
        boxes.emplace_back(pet->name + "'s buffs", row);
      }
    }
    for (const auto& [name, box] : boxes) {
      EXPECT_TRUE(box.x >= 0 && box.y >= 0 && box.right() <= 800) << name << " of " << count;
      for (const auto& [other, otherBox] : boxes)
        EXPECT_TRUE(name <= other || !box.intersects(otherBox))
            << name << " and " << other << " of " << count;
    }
  }
}

TEST_F(Stadium, DamageNumberNeverHidesTextsAboveIt) {
  startNodeBattle();
  Json blow = health(1, 0, 50, -12345);
  blow.update({{"bat26", true}, {"bat18", 2}});
  serverSends({blow}, 40);
  const Sprite& layer = screen().container().getLayer(BattleContainer::LAYER_TEXTS);
  ASSERT_EQ(layer.count(), 3);
  constexpr double halfOfALetter = 12;
  for (int frame = 0; frame < 20; ++frame, game.wait(33))
    for (int i : {0, 1})
      EXPECT_LE(layer.at(i)->y() + halfOfALetter * layer.at(i)->scaleY(),
                layer.at(i + 1)->y() - halfOfALetter * layer.at(i + 1)->scaleY());
}

TEST_F(Stadium, OnlyNewestDamageNumberIsLarge) {
  Character::current()->setBattleSpeed(0.33);
  startNodeBattle();
  serverSends(std::vector(8, health(1, 0, 90, -1)), 650);
  std::vector<double> sizes;
  const Sprite& layer = screen().container().getLayer(BattleContainer::LAYER_TEXTS);
  for (int i = 0; i < layer.count(); ++i) sizes.push_back(layer.at(i)->scaleX());
  EXPECT_THAT(sizes, ElementsAre(0.75, 0.75, 0.75, 0.75, testing::Gt(1)));
}

TEST_F(Stadium, AutoPlayWaitsForReplayBannerAndReviveOffer) {
  startNodeBattle();
  serverSends({health(1, 0, 90, -10)}, 50);
  game.click(game.find("autoPlayBtn").toGlobal({}));
  EXPECT_THAT(heard, IsEmpty());
  game.wait(1000);
  EXPECT_THAT(actionsFromGame(), ElementsAre(A::AUTO_PLAY));
  serverSends({{{"act0", A::ADVANCE_WAVE}}}, 500);
  EXPECT_EQ(heard.size(), 1u);
  game.wait(2000);
  EXPECT_EQ(heard.size(), 2u);
  serverSends({{{"act0", A::REVIVE}, {"bat43", A::RES_CHECK}}});
  EXPECT_EQ(heard.size(), 2u);
}

TEST_F(Stadium, InvalidActionsAreReportedAndSkipped) {
  Json message = battleMessage(T::TYPE_NODE, node());
  message["bat0"][1]["bat2"][0]["pet0"] = 9999;
  message["bat0"][0]["bat2"][0]["bat22"] = {{{"bat23", 1}, {"bat24", 9999}, {"bat25", 1}}};
  startBattle(message);
  Json stranger = pet(5);
  stranger.update({{"act0", A::PET_ADD}, {"bat1", 1}, {"pet0", 9999}});

  std::vector<Json> actions = {
      stranger,
      health(7, 0, 1, -1),
      health(1, 44, 1, -1),
      action(A::FX, 0, 0, {{"bat27", 9999}}),
      action(A::SKILL, 0, 0, {{"bat29", 9999}}),
      action(A::BUFF_ADD, 0, 0, {{"bat23", 1}, {"bat24", 9999}, {"bat25", 1}}),
      action(A::BUFF_REMOVE, 0, 0, {{"bat23", 9}}),
      turnOf(9),
      turnOf(0, 44),
      {{"act0", "seven"}}};
  for (int code = 0; code <= A::SHIELD + 1; ++code) {
    if (code == A::SKILL_TIMEOUT || code == A::COMPLETE) continue;
    actions.push_back({{"act0", code}});
    if (code != A::PET_REMOVE) actions.push_back(action(code, 0, 1));
  }
  actions.push_back(health(1, 1, 60, -40));
  actions.push_back(turnOf(0));
  serverSends(actions, 20'000);

  EXPECT_EQ(enemyPet(1).currentHealth(), 60);
  EXPECT_THAT(ownPet(0).buffs(), IsEmpty());
  EXPECT_THAT(game.unseenFlaws(), testing::Not(IsEmpty()));  // malformed actions are reported
  game.click("ability0");
  EXPECT_THAT(actionsFromGame(), ElementsAre(A::SKILL));
}

TEST_F(Stadium, BattleWithoutWinnerCanBeLeft) {
  startNodeBattle();
  game.allow("victory screen never displayed");
  serverSends({{{"act0", A::COMPLETE}}});
  game.click("quitBtn");
  game.untilGone("BattleScreen");
}

TEST_F(Stadium, UnreadableTurnOffersReconnect) {
  startNodeBattle();
  serverSends({turnOf(0)});
  room->send({{"mes0", {1, 2}}});
  game.expect("RevampedDialogWindow", "Reconnect");
}

TEST_F(Stadium, InvalidBattleDataKeepsPlayerOnMainScreen) {
  for (const char* key : {"bat0", "bat8", "zon2"}) {
    Json message = battleMessage(T::TYPE_NODE, node());
    message.erase(key);
    DialogManager::showDialog(make<GameSprite>());  // a window that waits for the battle
    DialogManager::showLoading();
    startBattle(message);
    game.expect("RevampedDialogWindow", "won't count");
    game.click("RevampedDialogWindow/closeBtn");
    game.gone("RevampedDialogWindow");
    EXPECT_FALSE(game.has("BattleScreen") || DialogManager::hasPopup()) << key;
    EXPECT_THAT(room->sessions, IsEmpty());
  }
}

// The battle can't appear without its background and pets, and only a few downloads run at once.
TEST_F(Stadium, BackgroundAndPetsLoadBeforeSkills) {
  AssetLoader::clearCache();
  Json message = battleMessage(T::TYPE_NODE, node());
  message["bat0"][0]["bat2"][0].erase("bat4");
  const ServerObject cut = localserver::toServerObject(message);
  EXPECT_ANY_THROW(BattleScreen::fromEsObject(cut));
  EXPECT_TRUE(AssetLoader::urlIsCached(
      BattleKind::of(T::TYPE_NODE).find(cut).scenery->getBattleBGAsset().path));
  for (const ServerObject& side : cut.getObjects(EsConstants::BATTLE_PLAYERS))
    for (const ServerObject& pet : side.getObjects(EsConstants::BATTLE_PETS))
      EXPECT_TRUE(AssetLoader::urlIsCached(PetData::fromEsObject(pet)->getAsset().path));
}

TEST_F(Stadium, MarkupInNamesIsRemovedFromLog) {
  Json message = battleMessage(T::TYPE_PVP_LIVE, Json::object());
  message["bat0"][1].update({{"cha35", "X1"}, {"cha1", "<a href='event:x'>D'Arcy</a>"}});
  message["bat0"][1]["bat2"][0]["pet4"] = "<font size='90'>Rex";
  startBattle(message);
  serverSends({turnOf(1)});
  game.expect("opponentNameTxt", "D'Arcy");
  EXPECT_THAT(screen().battleLog().lines().back(),
              testing::Not(testing::ContainsRegex("href|size=")));
}

TEST_F(Stadium, RejectedMoveCanBeRepeated) {
  startNodeBattle();
  game.click("ability0");
  room->send({{"act1", "Not now."}});
  game.expect("RevampedDialogWindow", "Not now.");
  game.click("RevampedDialogWindow/closeBtn");
  game.click("ability0");
  EXPECT_THAT(actionsFromGame(), ElementsAre(A::SKILL, A::SKILL));
}

TEST_F(Stadium, UnansweredMoveIsReportedAndCanEndBattle) {
  startNodeBattle();
  game.click("ability0");
  game.wait(31'000);
  ASSERT_THAT(actionsFromGame(), ElementsAre(A::SKILL, A::SKILL_TIMEOUT));
  EXPECT_EQ(heard[1].getObject("ski0").getInteger("bat29"), VINE_WHIP);
  room->send({{"act0", A::SKILL_TIMEOUT}});
  game.click("RevampedDialogWindow/closeBtn");
  EXPECT_EQ(actionsFromGame().back(), A::CONCEDE);
}

TEST_F(Stadium, OnlyUnansweredMovesTimeOut) {
  startNodeBattle();
  game.wait(130'000);
  serverSends({turnOf(1)}, 130'000);
  serverSends({turnOf(0)});
  game.click("ability0");
  game.wait(59'000);
  EXPECT_TRUE(game.has("BattleScreen"));
  game.until("RevampedDialogWindow", "disconnected");
}

TEST_F(Stadium, LogOpensAtNewestLine) {
  startNodeBattle();
  for (int i = 0; i < 50; ++i) screen().battleLog().addText("line");
  const auto line = [&] {
    game.wait(100);
    return dynamic_cast<TextField&>(game.find("BattleLog/logTxt")).scrollLine();
  };
  game.click("logBtn");
  const int last = line();
  play({"wheel BattleLog/logTxt 10"});
  EXPECT_LT(line(), last);
  play({"click BattleLog/closeBtn", "click logBtn"});
  EXPECT_EQ(line(), last);
}

TEST_F(Stadium, BackKeyClosesLogAndPausesOnlyOnOwnTurn) {
  startNodeBattle();
  game.click("logBtn");
  MenuScreen::current()->doBack();
  EXPECT_FALSE(game.has("BattleLog") || DialogManager::hasPopup());
  serverSends({turnOf(1)});
  MenuScreen::current()->doBack();
  EXPECT_FALSE(DialogManager::hasPopup());
  serverSends({turnOf(0)});
  MenuScreen::current()->doBack();
  game.expect("supportBtn", "Quit");
}

TEST_F(Stadium, AutoPlayedBattleCanBeQuitDuringBanner) {
  startNodeBattle();
  game.click("autoPlayBtn");
  MenuScreen::current()->doBack();  // the server is playing this turn
  EXPECT_FALSE(DialogManager::hasPopup());

  serverSends({{{"act0", A::ADVANCE_WAVE}}, health(1, 0, 90, -10)}, 300);
  heard.clear();
  MenuScreen::current()->doBack();
  game.wait(5000);
  game.click("supportBtn");
  game.click("yesBtn");
  game.wait(2000);
  EXPECT_THAT(actionsFromGame(), ElementsAre(A::AUTO_PLAY, A::CONCEDE));
}

TEST_F(Stadium, QuitStillWorksAfterOwnTurnHasEnded) {
  startNodeBattle();
  game.click("quitBtn");
  game.click("supportBtn");
  serverSends({turnOf(1)});
  game.click("yesBtn");
  game.wait(100);
  EXPECT_THAT(actionsFromGame(), ElementsAre(A::CONCEDE));
}

TEST_F(Stadium, ConfirmingQuitAfterVictoryKeepsSession) {
  startNodeBattle();
  game.click("quitBtn");
  game.click("supportBtn");
  serverSends({battleWonBy(0), results()}, 0);
  game.click("yesBtn");
  game.wait(62'000);
  EXPECT_TRUE(game.has("RevampedVictoryWindow"));
}

TEST_F(Stadium, VictoryClosesChatAndIgnoresClicksMeantForIt) {
  play({"click Chat", "click yesBtn", "click RevampedChatAgreementWindow/yesBtn",
        "click RevampedChatWindow/closeBtn"});
  startNodeBattle();
  play({"as Tansy enter", "click chatBtn", "type Well pl", "profile K100005"});
  const Point button = game.aim("addFriendBtn");
  serverSends({battleWonBy(0), results()}, 0);
  while (!game.has("RevampedVictoryWindow")) game.wait(33);
  game.click(button);
  play({"as Tansy heard 6 2", "click RevampedDialogWindow/closeBtn", "gone RevampedChatWindow",
        "click nextBtn", "until gone BattleScreen", "click Chat",
        "expect RevampedChatWindow/inputTxt Well pl"});
}

TEST_F(Stadium, PauseClickDoesNotCloseNewVictoryWindow) {
  startBattle(T::TYPE_PVP_LIVE, Json::object());
  const Point pause = game.aim("quitBtn");
  serverSends({battleWonBy(0), results()}, 0);
  while (!game.has("RevampedVictoryWindow") || !screen().plugin().isIdle()) game.wait(33);
  game.click(pause);
  EXPECT_THAT(game.flaws(), IsEmpty());
  game.click("nextBtn");
  game.untilGone("BattleScreen");
}

TEST_F(Stadium, BattleCanBeLeftAfterServerHasClosedIt) {
  startNodeBattle();
  session().leaveRoom();
  game.click("autoPlayBtn");
  game.click("ability0");
  game.click("quitBtn");
  game.click("supportBtn");
  game.click("yesBtn");
  game.click("RevampedDefeatWindow/homeBtn");
  game.untilGone("BattleScreen");
  EXPECT_THAT(heard, IsEmpty());
  game.expect("storyBtn");
}

TEST_F(Stadium, ReviveOfferWaitsForAnswer) {
  startNodeBattle();
  serverSends({health(0, 0, 0, -100), health(0, 1, 0, -100), {{"act0", A::REVIVE}, {"bat43", 0}}});
  dynamic_cast<GameSprite&>(game.find("BattleRevivePopup")).doBack();
  game.wait(70'000);
  game.click("acceptBtn");
  EXPECT_EQ(heard.back().getInteger("bat43"), A::RES_BUY);
  serverSends({{{"act0", A::REVIVE}, {"bat43", A::RES_CHECK}}});  // repeated, as after a reconnect
  EXPECT_FALSE(game.has("BattleRevivePopup"));
  serverSends({{{"act0", A::REVIVE}, {"bat43", A::RES_STATUS}, {"act1", 5}, {"cha9", 3}}});
  EXPECT_EQ(Character::current()->credits(), 3);
  game.click("RevampedDialogWindow/closeBtn");
  game.click("cancelBtn");
  serverSends({action(A::CONCEDE, 0, 0), battleWonBy(1)});
  EXPECT_THAT(actionsFromGame(), ElementsAre(A::REVIVE, A::CONCEDE, A::RESULTS));
  EXPECT_TRUE(heard.back().getBoolean("bat42"));
  EXPECT_THAT(room->sessions, IsEmpty());
}

TEST_F(Stadium, ReviveOfferAcceptsOneAnswerOnceVisible) {
  startNodeBattle();
  const Json offer{{"act0", A::REVIVE}, {"bat43", A::RES_CHECK}};
  serverSends({offer, offer}, 0);  // sent twice, as after a reconnect
  game.until("BattleRevivePopup");
  game.click(game.find("quitBtn").toGlobal({}));
  game.wait(100);
  game.click(game.find("acceptBtn").toGlobal({}));
  EXPECT_THAT(heard, IsEmpty());
  EXPECT_FALSE(game.has("RevampedOptionsWindow"));
  game.wait(1000);
  const Point accept = game.aim("acceptBtn"), cancel = game.aim("cancelBtn");
  for (const Point at : {cancel, accept, cancel}) game.click(at);
  game.wait(1000);
  EXPECT_THAT(actionsFromGame(), ElementsAre(A::CONCEDE));
  EXPECT_FALSE(game.has("BattleRevivePopup"));
}

TEST_F(Stadium, VictoryCountsOnceEvenIfItsWindowCloses) {
  const auto progress = Character::current()->zones()->getZoneData(1, 0);
  const int wins = progress->getNodeCompleteCount(10), zones = progress->completes();
  const int gold = Character::current()->gold();
  progress->setStarsForNode(10, 2);
  startNodeBattle(10);  // a battle with three waves and a boss
  serverSends({battleWonBy(0), results({{"zon7", 1}}), battleWonBy(1), results({{"zon7", 3}})}, 50);
  game.click(game.find("quitBtn").toGlobal({}));  // before the results are shown
  game.wait(2000);
  EXPECT_FALSE(game.has("RevampedVictoryWindow"));  // the boss is still falling
  game.expect("RevampedVictoryWindow");

  DialogManager::clearDialogs();
  game.wait(3000);
  game.click("quitBtn");
  EXPECT_THAT(game.unseenFlaws(), ElementsAre(HasSubstr("victory screen never displayed")));
  game.click("nextBtn");
  game.untilGone("BattleScreen");
  EXPECT_EQ(progress->getNodeCompleteCount(10), wins + 1);
  EXPECT_EQ(progress->completes(), zones + 1);
  EXPECT_EQ(progress->getStarsForNode(10), 2);
  EXPECT_EQ(Character::current()->gold(), gold + 50);
}

TEST_F(Stadium, StoryOfEachOutcomeIsShownOnce) {
  const auto battle = ZoneBook::lookupDifficulty(1, 0)->getNode(10)->getBattleRef(0);
  const Record<DialogRef> stories[] = {battle->dialogVictory(), battle->dialogDefeat()};
  for (const auto& story : stories) story->setShown(false);
  for (const auto& [winner, told] : {std::pair(1, true), {1, false}, {0, true}}) {
    startNodeBattle(10);
    serverSends({battleWonBy(winner), results()}, 6000);
    game.click("nextBtn");
    game.untilGone("BattleScreen");
    game.wait(2000);
    EXPECT_EQ(game.has("DialogPopup"), told);
    EXPECT_EQ(stories[0]->shown(), winner == 0);
    DialogManager::clearDialogs();
  }
}

TEST_F(Stadium, InvalidResultsPayNothingAndLetPlayerLeave) {
  const int gold = player().gold();
  const Json flaws[] = {{{"act1", 1}},        {{"bat19", nullptr}}, {{"bat20", "much"}},
                        {{"bat28", nullptr}}, {{"zon7", "three"}},  {{"ite4", {{{"ite1", 1}}}}}};
  for (const Json& flaw : flaws) {
    SCOPED_TRACE(flaw.dump());
    Json spoilt = results();
    spoilt.merge_patch(flaw);
    startNodeBattle();
    serverSends({battleWonBy(0), spoilt});
    game.click("RevampedDialogWindow/closeBtn");
    game.untilGone("BattleScreen");
    EXPECT_EQ(player().gold(), gold);
  }
}

TEST_F(Stadium, GoldInLootIsAddedToBattleGold) {
  startNodeBattle();
  serverSends({battleWonBy(0), results({{"ite4", {{{"ite1", 1}, {"ite2", 3}, {"ite3", 200}}}}})});
  game.expect("RevampedVictoryWindow/loot", "x250");
}

TEST_F(Stadium, ArenaVictoryWithoutNewStandingSkipsItsWindow) {
  game.allow("eve4");
  startBattle(BattleScreen::TYPE_ARENA, runOf(EventRef::EVENT_TYPE_ARENA));
  EventDALC::createArenaVictoryData(std::make_shared<ArenaPlayerInfo>(), nullptr);
  serverSends({battleWonBy(0), results({{"eve3", 2}, {"eve19", 1.5}})}, 4000);
  game.click("nextBtn");
  game.untilGone("BattleScreen");
  EXPECT_FALSE(game.has("ArenaVictoryWindow"));
}

TEST_F(Stadium, GoldTotalSentAfterResultsIncludesReward) {
  const int gold = player().gold();
  startNodeBattle();
  serverSends({health(1, 0, 0, -100), battleWonBy(0), results()}, 0);
  session().push(13, 1, {{"ach0", 9999}, {"ach1", 1}, {"ach2", 1}, {"cha7", gold + 50 + 7}});
  game.until("RevampedVictoryWindow");
  EXPECT_EQ(player().gold(), gold + 57);
}

TEST_F(Stadium, HugeRewardsDoNotOverflow) {
  Json huge = results();
  for (const char* key : {"bat19", "bat20", "bat28", "zon7"}) huge[key] = INT_MAX;
  startNodeBattle();
  serverSends({battleWonBy(0), huge}, 8000);
  game.expect("RevampedVictoryWindow");
  EXPECT_EQ(player().gold(), INT_MAX);
}

TEST_F(Stadium, NewBattleReplacesRunningOne) {
  for (int after : {100, 900, 4000}) {
    const Json first = battleMessage(T::TYPE_NODE, node());
    room->enter(session());
    session().push(1, 0, first);
    game.wait(after);
    startNodeBattle(1);
    game.expect("waveNumberTxt", "1 / 1");
    serverSends({battleWonBy(1)});
    game.click("nextBtn");
    game.wait(after / 2);
  }
  game.untilGone("BattleScreen");
  game.click("storyBtn");
  EXPECT_THAT(game.flaws(), IsEmpty());
}

TEST_F(Stadium, ResizingDuringAttackRepositionsPets) {
  startNodeBattle();
  const double gap = 480 - ownPet(1).y();
  serverSends({action(A::FX, 1, 1, {{"bat27", 0}}), health(1, 1, 60, -40), turnOf(0)}, 300);
  game.setSize(1000, 1000);
  game.wait(4000);
  EXPECT_EQ(Droskans::BOUNDS().height - ownPet(1).y(), gap);
  game.setSize(1600, 600);
  game.wait(2000);
  const Rect bounds = Droskans::BOUNDS();
  EXPECT_NEAR(enemyPet(1).x() + enemyPet(1).shift().x, bounds.width - ownPet(1).x(), 3);
  const Rect scenery = screen().asset()->bounds(&screen());
  EXPECT_EQ(scenery.intersection(bounds), bounds);
  game.click("foe1/hitbox");
  game.click("ability0");
  EXPECT_EQ(heard.back().getInteger("bat16"), 1);
  EXPECT_THAT(game.flaws(), IsEmpty());
}

TEST_F(Stadium, LeapAndPreRenderedEffectFinish) {
  startNodeBattle();
  ownPet(0).attackTarget(enemyPet(1));
  const Weak<BattleTypeFX> effect = make<BattleTypeFX>(SkillBook::lookupFX(0), &enemyPet(1),
                                                       enemyPet(1).position(), 1, true, true);
  game.wait(600);
  EXPECT_NEAR(ownPet(0).x(), enemyPet(1).x() - 90, 1);
  ASSERT_TRUE(effect);
  EXPECT_FALSE(effect->bounds().empty());
  game.wait(2000);
  EXPECT_EQ(ownPet(0).position(), ownPet(0).start());
  EXPECT_FALSE(ownPet(0).jumping() || effect);
}

}  // namespace
