// Tests the team editor, which opens before most battles.

#include "dalcs/CharacterDALC.h"
#include "dalcs/EventDALC.h"
#include "dalcs/GameDALC.h"
#include "localserver/Wire.h"
#include "model/arena/ArenaBattleRef.h"
#include "model/dailydungeon/DailyDungeonEventBook.h"
#include "model/pet/PetBook.h"
#include "model/pet/PetTeam.h"
#include "model/pet/PetTypeBook.h"
#include "model/zone/ZoneBook.h"
#include "model/zone/Zones.h"
#include "runtime/core/Numbers.h"
#include "tests/PlayTest.h"
#include "tools/Sight.h"
#include "ui/battle/prebattle/RevampedPreBattleSelectContent.h"
#include "ui/dialog/DialogManager.h"
#include "ui/pet/PetPortrait.h"
#include "ui/utility/Layout.h"

using namespace EsConstants;
using localserver::Json;
using testing::ElementsAre, testing::IsEmpty;

namespace {

using Choice = RevampedPreBattleSelectWindow;
using Editor = RevampedPreBattleSelectContent;

// Requests that save a team or start, enter or leave a battle. The test answers them itself.
std::vector<Json> sent;

void capture(const ServerObject& request) {
  const int dalc = request.getInteger(DALC_ID), action = request.getInteger(ACTION_TYPE);
  const auto is = [=](const DALCAction& kind) { return dalc == kind.dalc && action == kind.code; };
  if (dalc == EventDALC::CLASS_ID || is(CharacterDALC::SET_TEAM_PETS) || is(GameDALC::NODE_BATTLE))
    sent.push_back(Json::parse(request.dump()));
}

// Returns the captured requests, and forgets them.
std::vector<Json> taken() { return std::exchange(sent, {}); }

// The requests of the game

Json request(const DALCAction& action, Json values) {
  values.update({{DALC_ID, action.dalc}, {ACTION_TYPE, action.code}});
  return values;
}
Json saveTeam(int kind, const std::vector<int>& uids) {
  return request(CharacterDALC::SET_TEAM_PETS, {{TEAM_ID, kind}, {TEAM_PET_UIDS, uids}});
}
Json saveEventTeam(int eventType, int kind, const std::vector<int>& uids) {
  return request(EventDALC::EVENT_SAVE_TEAM,
                 {{EVENT_TYPE, eventType}, {TEAM_ID, kind}, {TEAM_PET_UIDS, uids}});
}
Json startNode(int node) {
  return request(GameDALC::NODE_BATTLE, {{ZONE_ID, 1}, {ZONE_DIFFICULTY, 0}, {ZONE_NODE_ID, node}});
}
Json startEvent(int eventType) {
  return request(EventDALC::EVENT_BATTLE, {{EVENT_TYPE, eventType}});
}

// The answers of the server

Json team(int kind, const std::vector<int>& uids) {
  return {{TEAM_ID, kind}, {TEAM_NAME, ""}, {TEAM_PET_UIDS, uids}};
}
Json refusal() { return {{ACTION_ERROR, 30}}; }
Json arenaState() {
  return {{EVENT_POINTS, 7},
          {EVENT_STREAK, 3},
          {EVENT_REPICK, 0},
          {EVENT_OPPONENTS, Json::array()},
          {EVENT_MULTIPLIER, 1.5}};
}

struct PreBattle : PlayTest {
  PreBattle() {
    game.login("veteran");
    sent.clear();
    DataAccess::transport = capture;
  }
  ~PreBattle() override {
    EXPECT_THAT(game.flaws(), IsEmpty());
    DataAccess::transport = ServerPlugin::send;
    Editor::openers() = {};
  }

  void open(Choice::Location location, Record<BattleRef> battle = {},
            Record<ZoneNodeRef> node = {}) {
    DialogManager::clearDialogs();
    window = make<Choice>(location, node, battle);
    DialogManager::showDialog(window);
    game.wait(600);
  }
  // Opens the editor for a node on the first isle. The veteran's team contains the pets 36 to 39.
  void openNode(int node, int difficulty = ZoneDifficultyRef::TYPE_STORY) {
    open(Choice::ZONE_NODE_TILE, {}, ZoneBook::lookupDifficulty(1, difficulty)->getNode(node));
  }
  // Returns an arena battle for which a pet needs a rest.
  static Record<BattleRef> arena(int restingPet = 0, double seconds = 0) {
    const double end = ServerPlugin::getDate() / 1000 + seconds;
    Json state = arenaState();
    state[EVENT_COOLDOWNS] = {{{PET_UID, restingPet}, {EVENT_COOLDOWN_TIME, end}}};
    const auto standing = ArenaPlayerInfo::fromEsob(localserver::toServerObject(state));
    return std::make_shared<ArenaBattleRef>(standing, nullptr);
  }
  static Record<BattleRef> dungeon(int teamSize) {
    const auto event = DailyDungeonEventBook::lookup(1);
    return std::make_shared<DailyDungeonBattleRef>(1, *event->challenges().lookup(1), teamSize);
  }

  // Answers the last request of this kind.
  void answer(const DALCAction& action, Json reply = Json::object()) {
    reply[ACTION_TYPE] = action.code;
    DataAccess::find(action.dalc)->parse(localserver::toServerObject(reply));
    game.wait(100);
  }

  // Returns the uids of the pets in the slots, or -1 for an empty slot.
  std::vector<int> slots() const {
    std::vector<int> uids;
    for (const auto& slot : window->pbsContent().mainPetTiles())
      uids.push_back(slot->petData() ? slot->petData()->uid() : -1);
    return uids;
  }

  Ref<Choice> window;
};

// The roster

TEST_F(PreBattle, RosterIsFilteredAndSortedWithoutKindsInTeam) {
  constexpr int cindercub = 2;
  const PetList team{nullptr, player().getPet(41)};  // an empty slot and a Cindercub
  const auto isOther = [](const Ref<PetData>& pet) { return pet->petID() != cindercub; };
  const auto names = [&](int filter, int sort) {
    std::vector<std::string> names;
    for (const auto& pet : Roster::offer(player().pets(), team, filter, sort))
      names.push_back(pet->name());
    return names;
  };

  const PetList all =
      Roster::offer(player().pets(), team, Roster::FILTER_ALL, Roster::SORT_POWERLEVEL);
  EXPECT_EQ(std::ssize(all), std::ranges::count_if(player().pets(), isOther));
  EXPECT_TRUE(std::ranges::all_of(all, isOther));
  EXPECT_TRUE(std::ranges::is_sorted(all, std::greater(), &PetData::powerlevel));

  EXPECT_THAT(names(Roster::filterFor("dark"), Roster::SORT_NAME),
              ElementsAre("Voidmaw", "Murkling"));
  EXPECT_EQ(names(Roster::FILTER_COMMON, Roster::SORT_LEVEL).at(0), "Boltbeak");
}

TEST_F(PreBattle, PetSummonedWhileWindowIsOpenCanBeChosen) {
  openNode(2);

  player().addItem(make<PetData>(PetBook::lookup(25), PetState{.uid = 900, .level = 60}));

  game.expect("roster/Orchidra");
}

// Campaign battles

TEST_F(PreBattle, CampaignBattleStartsOnlyWhenTeamIsSaved) {
  const Json save = saveTeam(PetTeam::TYPE_ATTACK, {36, 38, 39});
  openNode(2);
  play({"drag slot2 hintTxt",           // removes the pet 37 from the team
        "drag roster/Voidmaw hintTxt",  // has no effect
        "double fightIcon"});
  EXPECT_THAT(taken(), ElementsAre(save));
  answer(CharacterDALC::SET_TEAM_PETS, refusal());
  dismiss("team");
  EXPECT_THAT(taken(), IsEmpty());

  game.click("fightIcon");
  EXPECT_THAT(taken(), ElementsAre(save));
  answer(CharacterDALC::SET_TEAM_PETS, team(PetTeam::TYPE_ATTACK, {36, 38, 39}));
  EXPECT_THAT(player().getTeam(PetTeam::TYPE_ATTACK)->petUIDs(), ElementsAre(36, 38, 39));
  EXPECT_THAT(taken(), ElementsAre(startNode(2)));
}

TEST_F(PreBattle, CampaignBattleNeedsEnergy) {
  constexpr int cost = 3;
  openNode(2);
  const auto fightWithEnergy = [&](int energy) {
    player().setEnergy(energy);
    game.click("fightIcon");
    taken();
    answer(CharacterDALC::SET_TEAM_PETS, team(PetTeam::TYPE_ATTACK, {36, 38, 39}));
  };

  fightWithEnergy(cost - 1);
  play({"expect RevampedDialogWindow energy", "click noBtn"});
  EXPECT_THAT(taken(), IsEmpty());

  fightWithEnergy(cost);
  EXPECT_THAT(taken(), ElementsAre(startNode(2)));
}

TEST_F(PreBattle, ClosedNodeCannotBeFought) {
  openNode(1, ZoneDifficultyRef::TYPE_HEROIC);
  game.click("fightIcon");
  taken();

  answer(CharacterDALC::SET_TEAM_PETS, team(PetTeam::TYPE_ATTACK, {36}));

  dismiss("isn't open");
  EXPECT_THAT(taken(), IsEmpty());
}

TEST_F(PreBattle, ClosingWindowCancelsBattle) {
  openNode(2);
  game.click("fightIcon");
  window->close();
  taken();

  answer(CharacterDALC::SET_TEAM_PETS, team(PetTeam::TYPE_ATTACK, {36}));

  EXPECT_THAT(taken(), IsEmpty());
}

TEST_F(PreBattle, BattleStartsAfterItsStory) {
  openNode(3);
  game.click("fightIcon");
  taken();
  answer(CharacterDALC::SET_TEAM_PETS, team(PetTeam::TYPE_ATTACK, {36}));
  EXPECT_THAT(taken(), IsEmpty());

  for (int i = 0; i < 30 && sent.empty(); ++i)
    play({"expect DialogPopup", "click 400 240", "wait 600"});

  EXPECT_THAT(taken(), ElementsAre(startNode(3)));
}

TEST_F(PreBattle, LockedPetCannotJoinTeam) {
  player().zones()->getZoneData(1, ZoneDifficultyRef::TYPE_HEROIC)->clearNodes();
  openNode(6, ZoneDifficultyRef::TYPE_HEROIC);  // only mystic pets may fight here

  play({"drag slot2 roster/Paradoxa"});
  EXPECT_THAT(slots(), ElementsAre(36, -1, 38, 39));

  play({"click mysticTab", "drag slot3 roster/Tidesage"});
  EXPECT_THAT(slots(), ElementsAre(36, -1, 31, 39));
}

// Raids and events

TEST_F(PreBattle, RaidIsNotifiedOnlyOfSavedTeam) {
  open(Choice::GUILD_ZONE_TILE, dungeon(1));
  int notified = 0;
  window->pbsContent().on(Editor::TEAM_SAVED, window.get(), [&] {
    ++notified;
    window->remove();
  });

  play({"drag slot1 hintTxt", "click fightIcon"});
  dismiss("at least one");
  EXPECT_EQ(notified, 0) << "the team is empty";

  play({"drag roster/Paradoxa slot1", "click fightIcon"});
  answer(CharacterDALC::SET_TEAM_PETS, refusal());
  dismiss("");
  EXPECT_EQ(notified, 0) << "the server rejected the team";

  game.click("fightIcon");
  answer(CharacterDALC::SET_TEAM_PETS, team(PetTeam::TYPE_ATTACK, {40}));
  EXPECT_EQ(notified, 1);
  EXPECT_THAT(player().getTeam(PetTeam::TYPE_ATTACK)->petUIDs(), ElementsAre(40));
}

TEST_F(PreBattle, ClosingFleesOnceAndOnlyFromArenasAndDungeons) {
  constexpr int nothing = EventRef::EVENT_TYPE_NONE;
  const struct {
    Choice::Location location;
    Record<BattleRef> battle;
    int fleesFrom;
  } cases[] = {{Choice::GUILD_ZONE_TILE, dungeon(4), nothing},
               {Choice::PVP_FIGHT, nullptr, nothing},
               {Choice::ARENA_FIGHT, arena(), EventRef::EVENT_TYPE_ARENA},
               {Choice::GUILD_ARENA_FIGHT, nullptr, EventRef::EVENT_TYPE_ARENA_GUILD},
               {Choice::DAILY_DUNGEON_FIGHT, dungeon(4), EventRef::EVENT_TYPE_DAILY_DUNGEON},
               {Choice::BOSS_PVP_FIGHT, nullptr, nothing}};
  for (const auto& [location, battle, fleesFrom] : cases) {
    SCOPED_TRACE(location);
    open(location, battle);
    game.check();

    window->close();
    window->close();

    if (fleesFrom == nothing)
      EXPECT_THAT(taken(), IsEmpty());
    else
      EXPECT_THAT(taken(), ElementsAre(request(EventDALC::EVENT_FLEE, {{EVENT_TYPE, fleesFrom}})));
  }
}

TEST_F(PreBattle, GauntletShowsEachKindOfEnemyOnce) {
  open(Choice::PVP_FIGHT);

  window->setCustomEnemiesList({player().getPet(2), player().getPet(41), player().getPet(3)});

  EXPECT_EQ(player().getPet(2)->petID(), player().getPet(41)->petID());
  EXPECT_EQ(Sight::search(*window, "ZoneNodePetTypeTile").size(), 2u);
}

TEST_F(PreBattle, GauntletRequiresFullTeam) {
  open(Choice::PVP_FIGHT);

  play({"drag slot1 hintTxt", "click fightIcon"});

  dismiss("four pets");
  EXPECT_THAT(taken(), IsEmpty());
}

TEST_F(PreBattle, GauntletStaysOpenUntilServerAcceptsBattle) {
  open(Choice::PVP_FIGHT);
  const std::vector<int> uids = slots();
  for (const bool accepted : {false, true}) {
    game.click("fightIcon");
    answer(EventDALC::EVENT_SAVE_TEAM, team(PetTeam::TYPE_PVP, uids));
    EXPECT_THAT(taken(),
                ElementsAre(saveEventTeam(EventRef::EVENT_TYPE_PVP, PetTeam::TYPE_PVP, uids),
                            startEvent(EventRef::EVENT_TYPE_PVP)));

    answer(EventDALC::EVENT_BATTLE, accepted ? Json::object() : refusal());
    if (!accepted) dismiss("team");

    EXPECT_EQ(window->isRemoved(), accepted);
    // Until the battle starts, the loading window must block the screen.
    EXPECT_EQ(DialogManager::isLoading(), accepted);
  }
}

// The boss has the uid 0.
TEST_F(PreBattle, BossLeadsTeamButIsNotSavedForAttack) {
  open(Choice::BOSS_PVP_FIGHT);
  EXPECT_THAT(slots(), ElementsAre(0, 36, 37, 40));
  const auto levelOfBoss = [&] {
    return window->pbsContent().mainPetTiles()[0]->petData()->level();
  };
  const int level = levelOfBoss();

  play({"click slot1", "gone PetWindow", "click darkTab", "drag roster/Murkling slot1"});
  EXPECT_THAT(slots(), ElementsAre(0, 11, 36, 37)) << "the boss keeps the first place";
  EXPECT_LT(levelOfBoss(), level) << "the boss is as strong as its team";

  game.click("fightIcon");
  EXPECT_THAT(taken(), ElementsAre(saveEventTeam(EventRef::EVENT_TYPE_BOSS_PVP,
                                                 PetTeam::TYPE_BOSS_PVP_ATTACK, {11, 36, 37})));
  answer(EventDALC::EVENT_SAVE_TEAM, refusal());
}

TEST_F(PreBattle, DefenseTeamIsSavedOnceWithItsBoss) {
  open(Choice::BOSS_PVP_FIGHT);
  window->setUpForTeam(PetTeam::TYPE_BOSS_PVP_DEFENSE);
  play({"drag slot2 hintTxt", "click fightIcon"});
  dismiss("You cannot save a partial team.");

  play({"drag roster/Aurorix slot4", "click fightIcon"});
  answer(EventDALC::EVENT_SAVE_TEAM, refusal());
  dismiss("team");
  taken();

  const Point save = game.aim("fightIcon");
  for (int i = 0; i < 2; ++i) game.click(save);
  EXPECT_THAT(taken(), ElementsAre(saveEventTeam(EventRef::EVENT_TYPE_BOSS_PVP,
                                                 PetTeam::TYPE_BOSS_PVP_DEFENSE, {0, 32, 29, 36})));
  answer(EventDALC::EVENT_SAVE_TEAM, team(PetTeam::TYPE_BOSS_PVP_DEFENSE, {0, 32, 29, 36}));
  game.gone("RevampedPreBattleSelectWindow");
}

struct ArenaTeam : PreBattle {
  static constexpr int VOIDMAW = 37;  // uid of the pet that needs a rest of half a minute

  ArenaTeam() {
    Editor::openers() = {.heroCooldown =
                             [this](int, PetPortrait& resting, const Editor::Arena&) {
                               shownRest = toInt(resting.cooldown());
                               return nullptr;
                             },
                         .opponentSelect =
                             [this](const Record<EventInfoRef>&, const Editor::Arena& state) {
                               shownPoints = state->points;
                               return nullptr;
                             }};
    open(Choice::ARENA_FIGHT, arena(VOIDMAW, 30));
  }
  void chooseTeam() {
    play({"drag roster/Aurorix slot1", "drag roster/Omegear slot2", "drag roster/Titanbloom slot3",
          "click darkTab", "drag roster/Voidmaw slot4"});
  }

  int shownRest = 0;    // seconds, as shown by the window of a resting pet
  int shownPoints = 0;  // as shown by the choice of opponents
};

TEST_F(ArenaTeam, StartsEmptyWithRestingPetsAtEndOfRoster) {
  game.expect("noteTxt", "WIN STREAK: 3 MULTIPLIER: 1.5x");
  EXPECT_THAT(slots(), ElementsAre(-1, -1, -1, -1));
  EXPECT_EQ(window->pbsContent().getNonTeamPets().back()->uid(), VOIDMAW);
}

TEST_F(ArenaTeam, CanFightOnlyWhenAllPetsHaveRested) {
  chooseTeam();
  play({"click slot4", "click fightIcon"});
  EXPECT_NEAR(shownRest, 27, 2);
  dismiss("need a rest");
  EXPECT_THAT(taken(), IsEmpty());

  play({"expect slot4/lockIcon", "wait 30000", "gone slot4/lockIcon", "click fightIcon"});
  EXPECT_THAT(taken(), ElementsAre(saveEventTeam(EventRef::EVENT_TYPE_ARENA, PetTeam::TYPE_ARENA,
                                                 {36, 39, 38, VOIDMAW})));
  Json reply = team(PetTeam::TYPE_ARENA, {36, 39, 38, VOIDMAW});
  reply.update(arenaState());
  answer(EventDALC::EVENT_SAVE_TEAM, reply);
  EXPECT_TRUE(window->isRemoved());
  EXPECT_EQ(shownPoints, arenaState()[EVENT_POINTS]);
}

struct DungeonTeam : PreBattle {
  DungeonTeam() { open(Choice::DAILY_DUNGEON_FIGHT, dungeon(8)); }
};

TEST_F(DungeonTeam, IsShownInPages) {
  play({"expect teamTxt TEAM: 1 of 2", "greyed teamLeftBtn", "click teamRightBtn",
        "expect teamTxt TEAM: 2 of 2", "wait 600", "drag roster/Paradoxa slot6", "check"});

  EXPECT_EQ(slots()[5], 40);
}

TEST_F(DungeonTeam, MayBeIncompleteIfPlayerAgrees) {
  play({"click fightIcon", "click noBtn"});
  EXPECT_THAT(taken(), IsEmpty());

  play({"click fightIcon", "click yesBtn"});
  Json save = saveTeam(PetTeam::TYPE_DAILY_DUNGEON, {36, 37, 38, 39});
  save.update({{EVENT_TYPE, EventRef::EVENT_TYPE_DAILY_DUNGEON}, {EVENT_ID, 1}});
  EXPECT_THAT(taken(), ElementsAre(save));

  answer(CharacterDALC::SET_TEAM_PETS, team(PetTeam::TYPE_DAILY_DUNGEON, {36, 37, 38, 39}));
  EXPECT_THAT(taken(), ElementsAre(startEvent(EventRef::EVENT_TYPE_DAILY_DUNGEON)));
}

// Choosing pets

TEST_F(PreBattle, PetsCanBeDraggedFromEitherEndOfRoster) {
  openNode(1);
  for (const auto& [tile, slot] : {std::pair(12, 0), {0, 3}}) {
    const Ref<PetData> pet = window->pbsContent().getNonTeamPets()[tile];

    game.drag("roster/\"" + decimal(pet->powerlevel()) + "\"", "slot" + std::to_string(slot + 1));

    EXPECT_EQ(slots()[slot], pet->uid());
  }
}

TEST_F(PreBattle, PetCanBeDraggedWhileProfileCloses) {
  openNode(1);
  const Ref<PetData> next = window->pbsContent().getNonTeamPets()[1];
  const Point at = game.aim("roster/PetPortraitSmall#2"), slot = game.aim("slot1");
  play({"click roster/PetPortraitSmall#1", "click PetWindow/closeBtn"});
  game.wait(350);
  EXPECT_TRUE(game.has("PetWindow"));

  game.drag(at, slot);

  EXPECT_FALSE(game.has("PetWindow"));
  EXPECT_EQ(slots()[0], next->uid());
}

TEST_F(PreBattle, TapFillsFirstFreeSlotUnlessKindIsInTeam) {
  openNode(1);
  Editor& editor = window->pbsContent();
  for (int slot = 0; slot < 4; ++slot) editor.onLargePetClick(slot);
  play({"greyed fightIcon"});

  editor.onTinyPetClick(player().getPet(41));
  editor.onTinyPetClick(player().getPet(2));  // another pet of the same kind
  dismiss("");

  EXPECT_THAT(slots(), ElementsAre(41, -1, -1, -1));
  game.click("fightIcon");
  EXPECT_THAT(taken(), ElementsAre(saveTeam(PetTeam::TYPE_ATTACK, {41})));
}

}  // namespace
