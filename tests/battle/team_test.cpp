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
#include "tests/SharedGame.h"
#include "tests/SharedServer.h"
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

// The veteran's pets by their uid
enum {
  NOBODY = -1,  // an empty slot
  BOSS = 0,
  CINDERCUB = 2,
  MURKLING = 11,
  BLAZEWARDEN = 29,
  TIDESAGE = 31,
  BRAMBLORD,
  AURORIX = 36,
  VOIDMAW,
  TITANBLOOM,
  OMEGEAR,
  PARADOXA,
  SECOND_CINDERCUB
};
const std::vector<int> ATTACK_TEAM{AURORIX, VOIDMAW, TITANBLOOM, OMEGEAR};  // saved before

// Requests that save a team or start, enter or leave a battle. The test answers them itself.
std::vector<Json> sent;

void capture(const ServerObject& request) {
  const int dalc = request.getInteger(DALC_ID), action = request.getInteger(ACTION_TYPE);
  const auto is = [=](const DALCAction& kind) { return dalc == kind.dalc && action == kind.code; };
  if (dalc == EventDALC::CLASS_ID || is(CharacterDALC::SET_TEAM_PETS) || is(GameDALC::NODE_BATTLE))
    sent.push_back(Json::parse(request.dump()));
}

// Returns the requests that were captured since the last call.
std::vector<Json> newRequests() { return std::exchange(sent, {}); }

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

struct PreBattle : SharedServer {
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
  // Opens the editor for a node on the first isle, with the ATTACK_TEAM.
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

  // Lets the server save the team for a campaign battle, which requests the battle.
  void confirmTeam(const std::vector<int>& uids = ATTACK_TEAM) {
    EXPECT_THAT(newRequests(), ElementsAre(saveTeam(PetTeam::TYPE_ATTACK, uids)));
    answer(CharacterDALC::SET_TEAM_PETS, team(PetTeam::TYPE_ATTACK, uids));
  }

  // Clicks through the conversation that is open.
  void readStory() {
    constexpr int mostSentences = 30;
    for (int i = 0; i < mostSentences && game.has("DialogPopup"); ++i)
      play({"click 400 240", "wait 600"});
  }

  // Returns the uids of the pets in the slots.
  std::vector<int> slots() const {
    std::vector<int> uids;
    for (const auto& slot : window->pbsContent().mainPetTiles())
      uids.push_back(slot->petData() ? slot->petData()->uid() : NOBODY);
    return uids;
  }

  Ref<Choice> window;
};

// The roster

// Returns the names of the player's pets as the roster lists them for an empty team.
std::vector<std::string> namesInRoster(int filter, int sort) {
  std::vector<std::string> names;
  for (const auto& pet : Roster::offer(player().pets(), {}, filter, sort))
    names.push_back(pet->name());
  return names;
}

struct RosterOfVeteran : SharedGame {};

// All orders are descending, so names run from Z to A.
TEST_F(RosterOfVeteran, IsFilteredAndSorted) {
  EXPECT_THAT(namesInRoster(Roster::filterFor("dark"), Roster::SORT_NAME),
              ElementsAre("Voidmaw", "Murkling"));
  EXPECT_EQ(namesInRoster(Roster::FILTER_COMMON, Roster::SORT_LEVEL).at(0), "Boltbeak");

  const PetList byPower =
      Roster::offer(player().pets(), {}, Roster::FILTER_ALL, Roster::SORT_POWERLEVEL);
  EXPECT_TRUE(std::ranges::is_sorted(byPower, std::greater(), &PetData::powerlevel));
}

// The player owns two Cindercubs, but a team can contain only one.
TEST_F(RosterOfVeteran, OmitsKindsInTeam) {
  const Ref<PetData> emptySlot;
  const PetList team{emptySlot, player().getPet(SECOND_CINDERCUB)};

  const PetList offered =
      Roster::offer(player().pets(), team, Roster::FILTER_ALL, Roster::SORT_NAME);

  EXPECT_EQ(offered.size(), player().pets().size() - 2);
  EXPECT_FALSE(std::ranges::count(offered, player().getPet(CINDERCUB)));
}

TEST_F(PreBattle, PetSummonedWhileWindowIsOpenCanBeChosen) {
  openNode(2);

  player().addItem(make<PetData>(PetBook::lookup(25), PetState{.uid = 900, .level = 60}));

  game.expect("roster/Orchidra");
}

// Campaign battles

TEST_F(PreBattle, ChangedTeamIsSavedOnceBeforeBattle) {
  openNode(2);
  game.drag("slot2", "hintTxt");  // removes Voidmaw from the team

  play({"double fightIcon"});  // clicks twice
  confirmTeam({AURORIX, TITANBLOOM, OMEGEAR});

  EXPECT_THAT(player().getTeam(PetTeam::TYPE_ATTACK)->petUIDs(),
              ElementsAre(AURORIX, TITANBLOOM, OMEGEAR));
  EXPECT_THAT(newRequests(), ElementsAre(startNode(2)));
}

TEST_F(PreBattle, TeamThatServerRejectsDoesNotFight) {
  openNode(2);
  game.click("fightIcon");
  EXPECT_THAT(newRequests(), ElementsAre(saveTeam(PetTeam::TYPE_ATTACK, ATTACK_TEAM)));

  answer(CharacterDALC::SET_TEAM_PETS, refusal());

  dismiss("team");
  EXPECT_THAT(newRequests(), IsEmpty());
}

TEST_F(PreBattle, CampaignBattleNeedsEnergy) {
  openNode(2);
  const int cost =
      ZoneBook::lookupDifficulty(1, ZoneDifficultyRef::TYPE_STORY)->getNode(2)->energy();

  player().setEnergy(cost - 1);
  game.click("fightIcon");
  confirmTeam();
  game.expect("RevampedDialogWindow", "energy");
  game.click("noBtn");
  EXPECT_THAT(newRequests(), IsEmpty());

  player().setEnergy(cost);
  game.click("fightIcon");
  confirmTeam();
  EXPECT_THAT(newRequests(), ElementsAre(startNode(2)));
}

// The player hasn't reached the heroic difficulty yet.
TEST_F(PreBattle, ClosedNodeCannotBeFought) {
  openNode(1, ZoneDifficultyRef::TYPE_HEROIC);

  game.click("fightIcon");
  confirmTeam();

  dismiss("isn't open");
  EXPECT_THAT(newRequests(), IsEmpty());
}

TEST_F(PreBattle, ClosingWindowCancelsBattle) {
  openNode(2);
  game.click("fightIcon");

  window->close();
  confirmTeam();  // the server's answer arrives late

  EXPECT_THAT(newRequests(), IsEmpty()) << "the battle must not be requested";
}

TEST_F(PreBattle, BattleStartsAfterItsStory) {
  openNode(3);
  game.click("fightIcon");
  confirmTeam();
  game.expect("DialogPopup");
  EXPECT_THAT(newRequests(), IsEmpty());

  readStory();

  EXPECT_THAT(newRequests(), ElementsAre(startNode(3)));
}

// Dragging a member onto a pet in the roster exchanges the two, if that pet may join. At this node,
// only mystic pets may.
TEST_F(PreBattle, PetOfWrongElementCannotJoinTeam) {
  // The battle can be won only once, so forget that the player has won it.
  player().zones()->getZoneData(1, ZoneDifficultyRef::TYPE_HEROIC)->clearNodes();
  openNode(6, ZoneDifficultyRef::TYPE_HEROIC);

  game.drag("slot2", "roster/Paradoxa");  // Paradoxa may not join, so the slot stays empty
  EXPECT_THAT(slots(), ElementsAre(AURORIX, NOBODY, TITANBLOOM, OMEGEAR));

  game.click("mysticTab");
  game.drag("slot3", "roster/Tidesage");
  EXPECT_THAT(slots(), ElementsAre(AURORIX, NOBODY, TIDESAGE, OMEGEAR));
}

// Raids and events

TEST_F(PreBattle, RaidIsNotifiedOnlyOfSavedTeam) {
  open(Choice::GUILD_ZONE_TILE, dungeon(1));
  int notified = 0;
  window->pbsContent().on(Editor::TEAM_SAVED, window.get(), [&] {
    ++notified;
    window->remove();
  });

  game.drag("slot1", "hintTxt");
  game.click("fightIcon");
  dismiss("at least one");
  EXPECT_EQ(notified, 0) << "the team is empty";

  game.drag("roster/Paradoxa", "slot1");
  game.click("fightIcon");
  answer(CharacterDALC::SET_TEAM_PETS, refusal());
  dismiss("team");
  EXPECT_EQ(notified, 0) << "the server rejected the team";

  game.click("fightIcon");
  answer(CharacterDALC::SET_TEAM_PETS, team(PetTeam::TYPE_ATTACK, {PARADOXA}));
  EXPECT_EQ(notified, 1);
  EXPECT_THAT(player().getTeam(PetTeam::TYPE_ATTACK)->petUIDs(), ElementsAre(PARADOXA));
}

TEST_F(PreBattle, ClosingFleesOnceAndOnlyFromArenasAndDungeons) {
  using Requests = std::vector<Json>;
  const auto fleeFrom = [](int eventType) {
    return Requests{request(EventDALC::EVENT_FLEE, {{EVENT_TYPE, eventType}})};
  };
  const struct {
    Choice::Location location;
    Record<BattleRef> battle;
    Requests requests;
  } cases[] = {
      {Choice::GUILD_ZONE_TILE, dungeon(4), {}},
      {Choice::PVP_FIGHT, nullptr, {}},
      {Choice::ARENA_FIGHT, arena(), fleeFrom(EventRef::EVENT_TYPE_ARENA)},
      {Choice::GUILD_ARENA_FIGHT, nullptr, fleeFrom(EventRef::EVENT_TYPE_ARENA_GUILD)},
      {Choice::DAILY_DUNGEON_FIGHT, dungeon(4), fleeFrom(EventRef::EVENT_TYPE_DAILY_DUNGEON)},
      {Choice::BOSS_PVP_FIGHT, nullptr, {}}};
  for (const auto& [location, battle, requests] : cases) {
    SCOPED_TRACE(location);
    open(location, battle);
    game.check();

    window->close();
    window->close();

    EXPECT_EQ(newRequests(), requests);
  }
}

// The enemies are two Cindercubs and a Pebblit.
TEST_F(PreBattle, GauntletShowsEachKindOfEnemyOnce) {
  constexpr int pebblit = 3;
  open(Choice::PVP_FIGHT);

  window->setCustomEnemiesList(
      {player().getPet(CINDERCUB), player().getPet(SECOND_CINDERCUB), player().getPet(pebblit)});

  EXPECT_EQ(Sight::search(*window, "ZoneNodePetTypeTile").size(), 2u);
}

TEST_F(PreBattle, GauntletRequiresFullTeam) {
  open(Choice::PVP_FIGHT);

  game.drag("slot1", "hintTxt");
  game.click("fightIcon");

  dismiss("four pets");
  EXPECT_THAT(newRequests(), IsEmpty());
}

struct GauntletTeam : PreBattle {
  GauntletTeam() { open(Choice::PVP_FIGHT); }

  // Lets the server save the team, which requests the battle.
  void requestBattle() {
    game.click("fightIcon");
    answer(EventDALC::EVENT_SAVE_TEAM, team(PetTeam::TYPE_PVP, slots()));
    EXPECT_THAT(newRequests(),
                ElementsAre(saveEventTeam(EventRef::EVENT_TYPE_PVP, PetTeam::TYPE_PVP, slots()),
                            startEvent(EventRef::EVENT_TYPE_PVP)));
  }
};

TEST_F(GauntletTeam, StaysOpenIfServerRejectsBattle) {
  requestBattle();

  answer(EventDALC::EVENT_BATTLE, refusal());

  dismiss("team");
  EXPECT_FALSE(window->isRemoved());
  EXPECT_FALSE(DialogManager::isLoading());
}

TEST_F(GauntletTeam, ClosesWhenServerAcceptsBattle) {
  requestBattle();

  answer(EventDALC::EVENT_BATTLE);

  EXPECT_TRUE(window->isRemoved());
  EXPECT_TRUE(DialogManager::isLoading()) << "the screen must be blocked until the battle starts";
}

TEST_F(PreBattle, BossStaysFirstAndIsAsStrongAsItsTeam) {
  open(Choice::BOSS_PVP_FIGHT);
  EXPECT_THAT(slots(), ElementsAre(BOSS, AURORIX, VOIDMAW, PARADOXA));
  const auto levelOfBoss = [this] {
    return window->pbsContent().mainPetTiles()[0]->petData()->level();
  };
  const int level = levelOfBoss();

  game.click("darkTab");
  game.drag("roster/Murkling", "slot1");  // drops a weak pet on the boss

  EXPECT_THAT(slots(), ElementsAre(BOSS, MURKLING, AURORIX, VOIDMAW));
  EXPECT_LT(levelOfBoss(), level);
}

TEST_F(PreBattle, AttackTeamIsSavedWithoutItsBoss) {
  open(Choice::BOSS_PVP_FIGHT);
  ASSERT_THAT(slots(), ElementsAre(BOSS, AURORIX, VOIDMAW, PARADOXA));

  game.click("fightIcon");

  EXPECT_THAT(newRequests(), ElementsAre(saveEventTeam(EventRef::EVENT_TYPE_BOSS_PVP,
                                                       PetTeam::TYPE_BOSS_PVP_ATTACK,
                                                       {AURORIX, VOIDMAW, PARADOXA})));
}

TEST_F(PreBattle, DefenseTeamIsSavedOnceWithItsBoss) {
  open(Choice::BOSS_PVP_FIGHT);
  window->setUpForTeam(PetTeam::TYPE_BOSS_PVP_DEFENSE);
  const std::vector<int> defenders{BOSS, OMEGEAR, BRAMBLORD, BLAZEWARDEN};
  EXPECT_EQ(slots(), defenders);

  play({"double fightIcon"});
  EXPECT_THAT(newRequests(), ElementsAre(saveEventTeam(EventRef::EVENT_TYPE_BOSS_PVP,
                                                       PetTeam::TYPE_BOSS_PVP_DEFENSE, defenders)));

  answer(EventDALC::EVENT_SAVE_TEAM, team(PetTeam::TYPE_BOSS_PVP_DEFENSE, defenders));
  game.gone("RevampedPreBattleSelectWindow");
}

TEST_F(PreBattle, PartialDefenseTeamCannotBeSaved) {
  open(Choice::BOSS_PVP_FIGHT);
  window->setUpForTeam(PetTeam::TYPE_BOSS_PVP_DEFENSE);

  game.drag("slot2", "hintTxt");  // removes a pet from the team
  game.click("fightIcon");

  dismiss("You cannot save a partial team.");
  EXPECT_THAT(newRequests(), IsEmpty());
}

// In the arena, Voidmaw needs a rest of half a minute.
struct ArenaTeam : PreBattle {
  static constexpr int REST = 30;  // seconds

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
    open(Choice::ARENA_FIGHT, arena(VOIDMAW, REST));
  }
  void chooseTeamWithVoidmaw() {
    game.drag("roster/Aurorix", "slot1");
    game.drag("roster/Omegear", "slot2");
    game.drag("roster/Titanbloom", "slot3");
    game.click("darkTab");
    game.drag("roster/Voidmaw", "slot4");
  }

  int shownRest = 0;    // seconds, as shown by the window of a resting pet
  int shownPoints = 0;  // as shown by the choice of opponents
};

TEST_F(ArenaTeam, StartsEmptyWithRestingPetsAtEndOfRoster) {
  game.expect("noteTxt", "WIN STREAK: 3 MULTIPLIER: 1.5x");
  EXPECT_THAT(slots(), ElementsAre(NOBODY, NOBODY, NOBODY, NOBODY));
  EXPECT_EQ(window->pbsContent().getNonTeamPets().back()->uid(), VOIDMAW);
}

TEST_F(ArenaTeam, CannotFightWhilePetRests) {
  chooseTeamWithVoidmaw();

  game.click("fightIcon");
  dismiss("need a rest");
  EXPECT_THAT(newRequests(), IsEmpty());

  game.click("slot4");  // shows how long Voidmaw still has to rest
  EXPECT_GT(shownRest, 0);
  EXPECT_LT(shownRest, REST);
}

TEST_F(ArenaTeam, RestedTeamOpensChoiceOfOpponents) {
  chooseTeamWithVoidmaw();
  game.wait(REST * 1000);
  const std::vector<int> uids{AURORIX, OMEGEAR, TITANBLOOM, VOIDMAW};

  game.click("fightIcon");
  EXPECT_THAT(newRequests(),
              ElementsAre(saveEventTeam(EventRef::EVENT_TYPE_ARENA, PetTeam::TYPE_ARENA, uids)));

  Json savedTeam = team(PetTeam::TYPE_ARENA, uids);
  savedTeam.update(arenaState());
  answer(EventDALC::EVENT_SAVE_TEAM, savedTeam);
  EXPECT_TRUE(window->isRemoved());
  EXPECT_EQ(shownPoints, arenaState()[EVENT_POINTS]);
}

struct DungeonTeam : PreBattle {
  DungeonTeam() { open(Choice::DAILY_DUNGEON_FIGHT, dungeon(8)); }
};

TEST_F(DungeonTeam, IsShownInPages) {
  game.expect("teamTxt", "TEAM: 1 of 2");
  game.expectGreyed("teamLeftBtn");
  game.click("teamRightBtn");
  game.expect("teamTxt", "TEAM: 2 of 2");
  game.wait(600);
  game.drag("roster/Paradoxa", "slot6");
  game.check();

  EXPECT_EQ(slots()[5], PARADOXA);
}

// The team has eight slots, but the player has saved only four pets.
TEST_F(DungeonTeam, MayBeIncompleteIfPlayerAgrees) {
  game.click("fightIcon");
  game.click("noBtn");
  EXPECT_THAT(newRequests(), IsEmpty());

  game.click("fightIcon");
  game.click("yesBtn");
  Json save = saveTeam(PetTeam::TYPE_DAILY_DUNGEON, ATTACK_TEAM);
  save.update({{EVENT_TYPE, EventRef::EVENT_TYPE_DAILY_DUNGEON}, {EVENT_ID, 1}});
  EXPECT_THAT(newRequests(), ElementsAre(save));

  answer(CharacterDALC::SET_TEAM_PETS, team(PetTeam::TYPE_DAILY_DUNGEON, ATTACK_TEAM));
  EXPECT_THAT(newRequests(), ElementsAre(startEvent(EventRef::EVENT_TYPE_DAILY_DUNGEON)));
}

// Choosing pets

TEST_F(PreBattle, PetsCanBeDraggedFromEitherEndOfRoster) {
  openNode(1);
  const PetList roster = window->pbsContent().getNonTeamPets();
  const Ref<PetData> first = roster.front();
  const Ref<PetData> last = roster[12];  // the last one that is visible without scrolling

  game.drag("roster/" + last->name(), "slot1");
  game.drag("roster/" + first->name(), "slot4");

  EXPECT_THAT(slots(), ElementsAre(last->uid(), VOIDMAW, TITANBLOOM, first->uid()));
}

TEST_F(PreBattle, PetCanBeDraggedWhileProfileCloses) {
  constexpr double nearlyClosed = 350;  // milliseconds
  openNode(1);
  const Ref<PetData> second = window->pbsContent().getNonTeamPets()[1];
  const Point secondTile = game.aim("roster/PetPortraitSmall#2"), slot = game.aim("slot1");
  game.click("roster/PetPortraitSmall#1");
  game.click("PetWindow/closeBtn");
  game.wait(nearlyClosed);
  ASSERT_TRUE(game.has("PetWindow")) << "the profile must still be closing";

  game.drag(secondTile, slot);

  EXPECT_EQ(slots()[0], second->uid());
}

TEST_F(PreBattle, TapFillsFirstFreeSlotUnlessKindIsInTeam) {
  openNode(1);
  Editor& editor = window->pbsContent();
  for (int slot = 0; slot < std::ssize(ATTACK_TEAM); ++slot)
    editor.onLargePetClick(slot);  // removes the pet
  EXPECT_THAT(slots(), ElementsAre(NOBODY, NOBODY, NOBODY, NOBODY));
  game.expectGreyed("fightIcon");

  editor.onTinyPetClick(player().getPet(SECOND_CINDERCUB));
  editor.onTinyPetClick(player().getPet(CINDERCUB));

  game.click("RevampedDialogWindow/closeBtn");  // says that this kind is already in the team
  EXPECT_THAT(slots(), ElementsAre(SECOND_CINDERCUB, NOBODY, NOBODY, NOBODY));
}

}  // namespace
