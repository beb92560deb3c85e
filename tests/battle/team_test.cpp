// Tests the team editor, which opens before most battles.

#include "dalcs/CharacterDALC.h"
#include "dalcs/EventDALC.h"
#include "dalcs/GameDALC.h"
#include "localserver/Wire.h"
#include "model/arena/ArenaBattleRef.h"
#include "model/dailydungeon/DailyDungeonEventBook.h"
#include "model/error/ErrorCode.h"
#include "model/pet/PetBook.h"
#include "model/pet/PetTeam.h"
#include "model/pet/PetTypeBook.h"
#include "model/zone/ZoneBook.h"
#include "model/zone/Zones.h"
#include "runtime/core/Numbers.h"
#include "tests/SharedServer.h"
#include "tools/Sight.h"
#include "ui/battle/prebattle/RevampedPreBattleSelectContent.h"
#include "ui/dialog/DialogManager.h"
#include "ui/pet/PetPortrait.h"
#include "ui/utility/Layout.h"

using namespace EsConstants;
using localserver::Json;
using testing::Contains, testing::ElementsAre, testing::IsEmpty, testing::Not;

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
void forgetRequests() { sent.clear(); }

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
Json saveDungeonTeam(const std::vector<int>& uids) {
  Json save = saveTeam(PetTeam::TYPE_DAILY_DUNGEON, uids);
  save.update({{EVENT_TYPE, EventRef::EVENT_TYPE_DAILY_DUNGEON}, {EVENT_ID, 1}});
  return save;
}
Json leaveEvent(int eventType) { return request(EventDALC::EVENT_FLEE, {{EVENT_TYPE, eventType}}); }
Json startEvent(int eventType) {
  return request(EventDALC::EVENT_BATTLE, {{EVENT_TYPE, eventType}});
}

// The answers of the server

Json team(int kind, const std::vector<int>& uids) {
  return {{TEAM_ID, kind}, {TEAM_NAME, ""}, {TEAM_PET_UIDS, uids}};
}
Json invalidTeam() { return {{ACTION_ERROR, ErrorCode::INVALID_TEAM}}; }
Json arenaState(int points = 0) {
  return {{EVENT_POINTS, points},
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

  // Answers the request to save the team for a campaign battle.
  void serverSavesTeam() {
    EXPECT_THAT(newRequests(), ElementsAre(saveTeam(PetTeam::TYPE_ATTACK, ATTACK_TEAM)));
    answer(CharacterDALC::SET_TEAM_PETS, team(PetTeam::TYPE_ATTACK, ATTACK_TEAM));
  }

  // Drags the pet out of its slot, and drops it beside the team.
  void removeFromTeam(const std::string& slot) { game.drag(slot, "hintTxt"); }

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

  // Locks all nodes of the first isle's heroic difficulty, except the first one.
  static void forgetHeroicVictories() {
    player().zones()->getZoneData(1, ZoneDifficultyRef::TYPE_HEROIC)->clearNodes();
  }
  // Opens the editor for a battle in which only mystic pets may fight.
  void openMysticBattle() {
    forgetHeroicVictories();  // because the battle can be won only once
    openNode(6, ZoneDifficultyRef::TYPE_HEROIC);
  }

  // Opens the editor of a raid for a team of one pet, which the player has already chosen. As in
  // the game, the battle starts when the team is saved.
  void openRaid() {
    open(Choice::GUILD_ZONE_TILE, dungeon(1));
    window->pbsContent().on(Editor::TEAM_SAVED, window.get(), [this] {
      ++startedBattles;
      window->remove();
    });
  }
  int startedBattles = 0;

  void openGauntlet() { open(Choice::PVP_FIGHT); }

  // Lets the server save the team for the gauntlet, which requests the battle.
  void requestBattle() {
    game.click("fightIcon");
    answer(EventDALC::EVENT_SAVE_TEAM, team(PetTeam::TYPE_PVP, slots()));
    EXPECT_THAT(newRequests(),
                ElementsAre(saveEventTeam(EventRef::EVENT_TYPE_PVP, PetTeam::TYPE_PVP, slots()),
                            startEvent(EventRef::EVENT_TYPE_PVP)));
  }

  // Opens the editor for a team that follows a boss, which is as strong as the average pet.
  void openBossTeam() { open(Choice::BOSS_PVP_FIGHT); }
  int levelOfBoss() { return window->pbsContent().mainPetTiles()[0]->petData()->level(); }
  void dropMurklingOnBoss() {
    game.click("darkTab");
    game.drag("roster/Murkling", "slot1");
  }

  static constexpr int REST = 30;  // seconds that Voidmaw needs

  // Opens the editor of the arena, where Voidmaw can't fight before it has rested.
  void openArena() {
    Editor::openers() = {.heroCooldown =
                             [this](int, PetPortrait& resting, const Editor::Arena&) {
                               secondsInRestWindow = toInt(resting.cooldown());
                               return nullptr;
                             },
                         .opponentSelect =
                             [this](const Record<EventInfoRef>&, const Editor::Arena& state) {
                               pointsInOpponentWindow = state->points;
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
  // Also waits until Voidmaw may fight again.
  void chooseRestedTeam() {
    chooseTeamWithVoidmaw();
    game.wait(REST * 1000);
  }

  struct Standing {
    int points;
  };
  // Answers the request to save the team. The answer contains the player's standing in the arena.
  void serverSavesArenaTeam(const Standing& standing) {
    Json savedTeam = team(PetTeam::TYPE_ARENA, slots());
    savedTeam.update(arenaState(standing.points));
    answer(EventDALC::EVENT_SAVE_TEAM, savedTeam);
  }

  int secondsInRestWindow = 0;     // shown when the player clicks a resting pet
  int pointsInOpponentWindow = 0;  // shown when the player chooses an opponent

  // Opens the editor for a team of eight. The player has saved only four pets.
  void openDungeon() { open(Choice::DAILY_DUNGEON_FIGHT, dungeon(8)); }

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

// The order is descending, so names run from Z to A.
TEST_F(PreBattle, RosterShowsOnlyPetsOfChosenElement) {
  EXPECT_THAT(namesInRoster(Roster::filterFor("dark"), Roster::SORT_NAME),
              ElementsAre("Voidmaw", "Murkling"));
}

TEST_F(PreBattle, RosterShowsStrongestPetsFirst) {
  const PetList pets =
      Roster::offer(player().pets(), {}, Roster::FILTER_ALL, Roster::SORT_POWERLEVEL);

  EXPECT_TRUE(std::ranges::is_sorted(pets, std::greater(), &PetData::powerlevel));
}

TEST_F(PreBattle, RosterShowsOnlyPetsOfChosenRarity) {
  const PetList common =
      Roster::offer(player().pets(), {}, Roster::FILTER_COMMON, Roster::SORT_NAME);

  ASSERT_FALSE(common.empty());
  EXPECT_LT(common.size(), player().pets().size());
  for (const Ref<PetData>& pet : common) EXPECT_EQ(pet->rarity(), common.front()->rarity());
}

TEST_F(PreBattle, RosterShowsHighestLevelsFirst) {
  const PetList pets = Roster::offer(player().pets(), {}, Roster::FILTER_ALL, Roster::SORT_LEVEL);

  EXPECT_TRUE(std::ranges::is_sorted(pets, std::greater(), &PetData::level));
}

// The player owns two Cindercubs, but a team can contain only one.
TEST_F(PreBattle, RosterOmitsKindsInTeam) {
  const PetList team{player().getPet(SECOND_CINDERCUB)};

  const PetList offered =
      Roster::offer(player().pets(), team, Roster::FILTER_ALL, Roster::SORT_NAME);

  EXPECT_EQ(offered.size(), player().pets().size() - 2);
  EXPECT_THAT(offered, Not(Contains(player().getPet(CINDERCUB))));
}

TEST_F(PreBattle, PetSummonedWhileWindowIsOpenCanBeChosen) {
  constexpr int orchidra = 25;  // isn't among the player's pets yet
  openNode(2);

  player().addItem(make<PetData>(PetBook::lookup(orchidra), PetState{.uid = 900, .level = 60}));

  game.expect("roster/Orchidra");
}

// Campaign battles

TEST_F(PreBattle, ChangedTeamIsSavedOnceBeforeBattle) {
  openNode(2);
  removeFromTeam("slot2");  // Voidmaw

  play({"double fightIcon"});  // clicks twice

  EXPECT_THAT(newRequests(),
              ElementsAre(saveTeam(PetTeam::TYPE_ATTACK, {AURORIX, TITANBLOOM, OMEGEAR})));
}

TEST_F(PreBattle, TeamThatServerRejectsDoesNotFight) {
  openNode(2);
  game.click("fightIcon");
  forgetRequests();

  answer(CharacterDALC::SET_TEAM_PETS, invalidTeam());

  dismiss("team");  // an error message about the team
  EXPECT_THAT(newRequests(), IsEmpty());
}

TEST_F(PreBattle, CampaignBattleNeedsEnergy) {
  const auto story = ZoneBook::lookupDifficulty(1, ZoneDifficultyRef::TYPE_STORY);
  player().setEnergy(story->getNode(2)->energy() - 1);
  openNode(2);

  game.click("fightIcon");
  serverSavesTeam();

  game.expect("RevampedDialogWindow", "energy");
  EXPECT_THAT(newRequests(), IsEmpty());
}

TEST_F(PreBattle, PlayerCanSpendAllEnergyOnBattle) {
  const auto story = ZoneBook::lookupDifficulty(1, ZoneDifficultyRef::TYPE_STORY);
  player().setEnergy(story->getNode(2)->energy());
  openNode(2);

  game.click("fightIcon");
  serverSavesTeam();

  EXPECT_THAT(newRequests(), ElementsAre(startNode(2)));
}

// This battle can be won only once, and the veteran has won it.
TEST_F(PreBattle, HeroicBattleCannotBeRepeated) {
  openNode(1, ZoneDifficultyRef::TYPE_HEROIC);

  game.click("fightIcon");
  serverSavesTeam();

  dismiss("isn't open");
  EXPECT_THAT(newRequests(), IsEmpty());
}

TEST_F(PreBattle, LockedNodeCannotBeFought) {
  forgetHeroicVictories();
  openNode(2, ZoneDifficultyRef::TYPE_HEROIC);  // needs a victory at the first node

  game.click("fightIcon");
  serverSavesTeam();

  dismiss("isn't open");
  EXPECT_THAT(newRequests(), IsEmpty());
}

TEST_F(PreBattle, ClosingWindowCancelsBattle) {
  openNode(2);
  game.click("fightIcon");

  window->close();
  serverSavesTeam();  // the answer arrives late

  EXPECT_THAT(newRequests(), IsEmpty()) << "the battle must not be requested";
}

TEST_F(PreBattle, BattleStartsAfterItsStory) {
  openNode(3);
  game.click("fightIcon");
  serverSavesTeam();
  game.expect("DialogPopup");
  EXPECT_THAT(newRequests(), IsEmpty());

  readStory();

  EXPECT_THAT(newRequests(), ElementsAre(startNode(3)));
}

// Dragging a member onto a pet in the roster exchanges the two, if that pet may join.
TEST_F(PreBattle, MysticBattleDoesNotExchangeMemberForOtherPet) {
  openMysticBattle();

  game.drag("slot2", "roster/Paradoxa");  // may not join, so the slot stays empty

  EXPECT_THAT(slots(), ElementsAre(AURORIX, NOBODY, TITANBLOOM, OMEGEAR));
}

TEST_F(PreBattle, MysticBattleExchangesMemberForMysticPet) {
  openMysticBattle();
  game.click("mysticTab");

  game.drag("slot2", "roster/Tidesage");

  EXPECT_THAT(slots(), ElementsAre(AURORIX, TIDESAGE, TITANBLOOM, OMEGEAR));
}

// Raids and events

TEST_F(PreBattle, RaidTeamCannotBeEmpty) {
  openRaid();
  removeFromTeam("slot1");
  ASSERT_THAT(slots(), ElementsAre(NOBODY));

  game.click("fightIcon");

  dismiss("at least one");
  EXPECT_THAT(newRequests(), IsEmpty());
}

TEST_F(PreBattle, RaidTeamDoesNotFightIfServerRejectsIt) {
  openRaid();
  game.click("fightIcon");

  answer(CharacterDALC::SET_TEAM_PETS, invalidTeam());

  dismiss("team");  // an error message about the team
  EXPECT_EQ(startedBattles, 0);
}

TEST_F(PreBattle, RaidTeamFightsWhenItIsSaved) {
  openRaid();
  removeFromTeam("slot1");
  game.drag("roster/Paradoxa", "slot1");
  game.click("fightIcon");

  answer(CharacterDALC::SET_TEAM_PETS, team(PetTeam::TYPE_ATTACK, {PARADOXA}));

  EXPECT_EQ(startedBattles, 1);
  EXPECT_THAT(player().getTeam(PetTeam::TYPE_ATTACK)->petUIDs(), ElementsAre(PARADOXA));
}

// Players pay to enter an arena or a dungeon. Closing the window forfeits this entry.
TEST_F(PreBattle, ClosingWindowLeavesArenaOnce) {
  open(Choice::ARENA_FIGHT, arena());

  play({"double RevampedPreBattleSelectWindow/closeBtn"});  // clicks twice

  EXPECT_THAT(newRequests(), ElementsAre(leaveEvent(EventRef::EVENT_TYPE_ARENA)));
}

TEST_F(PreBattle, ClosingWindowLeavesGuildArena) {
  open(Choice::GUILD_ARENA_FIGHT);

  window->close();

  EXPECT_THAT(newRequests(), ElementsAre(leaveEvent(EventRef::EVENT_TYPE_ARENA_GUILD)));
}

TEST_F(PreBattle, ClosingWindowLeavesDungeon) {
  open(Choice::DAILY_DUNGEON_FIGHT, dungeon(4));

  window->close();

  EXPECT_THAT(newRequests(), ElementsAre(leaveEvent(EventRef::EVENT_TYPE_DAILY_DUNGEON)));
}

// In these events, players only pay when a battle starts.
TEST_F(PreBattle, ClosingWindowDoesNotLeaveOtherEvents) {
  for (const auto event : {Choice::PVP_FIGHT, Choice::BOSS_PVP_FIGHT}) {
    open(event);
    window->close();
  }

  EXPECT_THAT(newRequests(), IsEmpty());
}

TEST_F(PreBattle, GauntletShowsEachKindOfEnemyOnce) {
  openGauntlet();

  window->setCustomEnemiesList(
      {player().getPet(CINDERCUB), player().getPet(SECOND_CINDERCUB), player().getPet(MURKLING)});

  const auto enemies = Sight::search(*window, "ZoneNodePetTypeTile");
  EXPECT_EQ(enemies.size(), 2u) << "a Cindercub and a Murkling";
}

TEST_F(PreBattle, GauntletRequiresFullTeam) {
  openGauntlet();
  removeFromTeam("slot1");

  game.click("fightIcon");

  dismiss("four pets");
  EXPECT_THAT(newRequests(), IsEmpty());
}

TEST_F(PreBattle, GauntletTeamStaysOpenIfServerRejectsBattle) {
  openGauntlet();
  requestBattle();

  answer(EventDALC::EVENT_BATTLE, invalidTeam());

  dismiss("team");  // an error message about the team
  EXPECT_FALSE(window->isRemoved());
  EXPECT_FALSE(DialogManager::isLoading());
}

TEST_F(PreBattle, GauntletTeamClosesWhenServerAcceptsBattle) {
  openGauntlet();
  requestBattle();

  answer(EventDALC::EVENT_BATTLE);

  EXPECT_TRUE(window->isRemoved());
  EXPECT_TRUE(DialogManager::isLoading()) << "the screen must be blocked until the battle starts";
}

TEST_F(PreBattle, BossTeamKeepsItsBossInFrontOfNewPet) {
  openBossTeam();

  dropMurklingOnBoss();

  EXPECT_THAT(slots(), ElementsAre(BOSS, MURKLING, AURORIX, VOIDMAW));
}

TEST_F(PreBattle, BossTeamHasWeakerBossWithWeakPet) {
  openBossTeam();
  const int level = levelOfBoss();

  dropMurklingOnBoss();  // replaces a strong pet

  EXPECT_LT(levelOfBoss(), level);
}

// The server adds the boss again before the attack.
TEST_F(PreBattle, BossTeamIsSavedWithoutBossForAttack) {
  openBossTeam();
  ASSERT_THAT(slots(), ElementsAre(BOSS, AURORIX, VOIDMAW, PARADOXA));

  game.click("fightIcon");

  EXPECT_THAT(newRequests(), ElementsAre(saveEventTeam(EventRef::EVENT_TYPE_BOSS_PVP,
                                                       PetTeam::TYPE_BOSS_PVP_ATTACK,
                                                       {AURORIX, VOIDMAW, PARADOXA})));
}

TEST_F(PreBattle, BossTeamIsSavedWithBossForDefense) {
  openBossTeam();
  window->setUpForTeam(PetTeam::TYPE_BOSS_PVP_DEFENSE);
  const std::vector<int> defenders{BOSS, OMEGEAR, BRAMBLORD, BLAZEWARDEN};
  EXPECT_EQ(slots(), defenders);

  game.click("fightIcon");

  EXPECT_THAT(newRequests(), ElementsAre(saveEventTeam(EventRef::EVENT_TYPE_BOSS_PVP,
                                                       PetTeam::TYPE_BOSS_PVP_DEFENSE, defenders)));
}

TEST_F(PreBattle, BossTeamClosesWhenDefenseIsSaved) {
  openBossTeam();
  window->setUpForTeam(PetTeam::TYPE_BOSS_PVP_DEFENSE);
  game.click("fightIcon");

  answer(EventDALC::EVENT_SAVE_TEAM, team(PetTeam::TYPE_BOSS_PVP_DEFENSE, slots()));
  game.wait(1000);

  EXPECT_FALSE(game.has("RevampedPreBattleSelectWindow"));
}

TEST_F(PreBattle, BossTeamMustBeFullForDefense) {
  openBossTeam();
  window->setUpForTeam(PetTeam::TYPE_BOSS_PVP_DEFENSE);
  removeFromTeam("slot2");

  game.click("fightIcon");

  dismiss("You cannot save a partial team.");
  EXPECT_THAT(newRequests(), IsEmpty());
}

TEST_F(PreBattle, ArenaTeamStartsEmptyWithRestingPetsAtEndOfRoster) {
  openArena();

  game.expect("noteTxt", "WIN STREAK: 3 MULTIPLIER: 1.5x");
  EXPECT_THAT(slots(), ElementsAre(NOBODY, NOBODY, NOBODY, NOBODY));
  EXPECT_EQ(window->pbsContent().getNonTeamPets().back()->uid(), VOIDMAW);
}

TEST_F(PreBattle, ArenaTeamCannotFightWhilePetRests) {
  openArena();
  chooseTeamWithVoidmaw();

  game.click("fightIcon");

  dismiss("need a rest");
  EXPECT_THAT(newRequests(), IsEmpty());
}

TEST_F(PreBattle, ClickOnRestingPetShowsHowLongItRests) {
  openArena();
  chooseTeamWithVoidmaw();

  game.click("slot4");  // Voidmaw

  EXPECT_GT(secondsInRestWindow, 0);
  EXPECT_LE(secondsInRestWindow, REST);
}

TEST_F(PreBattle, ArenaTeamCanBeSavedAfterRest) {
  openArena();
  chooseRestedTeam();

  game.click("fightIcon");

  EXPECT_THAT(newRequests(),
              ElementsAre(saveEventTeam(EventRef::EVENT_TYPE_ARENA, PetTeam::TYPE_ARENA, slots())));
}

TEST_F(PreBattle, SavedArenaTeamOpensChoiceOfOpponents) {
  openArena();
  chooseRestedTeam();
  game.click("fightIcon");

  serverSavesArenaTeam({.points = 7});

  EXPECT_TRUE(window->isRemoved());
  EXPECT_EQ(pointsInOpponentWindow, 7) << "the next window must show the player's new points";
}

TEST_F(PreBattle, DungeonTeamHasSecondPageForItsLastFourPets) {
  openDungeon();
  game.expect("teamTxt", "TEAM: 1 of 2");

  game.click("teamRightBtn");
  game.expect("teamTxt", "TEAM: 2 of 2");
  game.wait(600);  // the slots slide in
  game.drag("roster/Paradoxa", "slot6");

  EXPECT_EQ(slots()[5], PARADOXA);  // counted from 0
  game.check();
}

TEST_F(PreBattle, DungeonTeamIsNotSavedIncompleteIfPlayerDeclines) {
  openDungeon();
  game.click("fightIcon");
  game.expect("RevampedDialogWindow", "still room on your team");

  game.click("noBtn");

  EXPECT_THAT(newRequests(), IsEmpty());
}

TEST_F(PreBattle, DungeonTeamIsSavedIncompleteIfPlayerAgrees) {
  openDungeon();
  game.click("fightIcon");
  game.click("yesBtn");

  EXPECT_THAT(newRequests(), ElementsAre(saveDungeonTeam(ATTACK_TEAM)));
}

TEST_F(PreBattle, DungeonTeamFightsWhenItIsSaved) {
  openDungeon();
  game.click("fightIcon");
  game.click("yesBtn");  // saves the team, although it is incomplete
  forgetRequests();

  answer(CharacterDALC::SET_TEAM_PETS, team(PetTeam::TYPE_DAILY_DUNGEON, ATTACK_TEAM));

  EXPECT_THAT(newRequests(), ElementsAre(startEvent(EventRef::EVENT_TYPE_DAILY_DUNGEON)));
}

// Choosing pets

TEST_F(PreBattle, PetsCanBeDraggedFromEitherEndOfRoster) {
  openNode(1);
  const PetList roster = window->pbsContent().getNonTeamPets();
  constexpr int visible = 13;  // pets that are visible without scrolling
  const Ref<PetData> first = roster[0], last = roster[visible - 1];

  game.drag("roster/" + last->name(), "slot1");
  game.drag("roster/" + first->name(), "slot4");

  EXPECT_THAT(slots(), ElementsAre(last->uid(), VOIDMAW, TITANBLOOM, first->uid()));
}

TEST_F(PreBattle, PetCanBeDraggedWhileProfileCloses) {
  openNode(1);
  const Point paradoxa = game.aim("roster/Paradoxa"), slot = game.aim("slot1");
  game.click("roster/Murkling");  // opens its profile
  game.click("PetWindow/closeBtn");
  game.wait(350);  // less than the profile needs to disappear
  ASSERT_TRUE(game.has("PetWindow"));

  game.drag(paradoxa, slot);

  EXPECT_THAT(slots(), ElementsAre(PARADOXA, VOIDMAW, TITANBLOOM, OMEGEAR));
}

TEST_F(PreBattle, ChosenPetFillsFirstFreeSlot) {
  openNode(1);
  removeFromTeam("slot2");
  removeFromTeam("slot3");

  window->pbsContent().onTinyPetClick(player().getPet(PARADOXA));

  EXPECT_THAT(slots(), ElementsAre(AURORIX, PARADOXA, NOBODY, OMEGEAR));
}

// The player owns two Cindercubs.
TEST_F(PreBattle, TeamCannotContainTwoPetsOfSameKind) {
  openNode(1);
  removeFromTeam("slot1");
  removeFromTeam("slot2");

  window->pbsContent().onTinyPetClick(player().getPet(CINDERCUB));
  window->pbsContent().onTinyPetClick(player().getPet(SECOND_CINDERCUB));

  game.click("RevampedDialogWindow/closeBtn");  // explains the rule
  EXPECT_THAT(slots(), ElementsAre(CINDERCUB, NOBODY, TITANBLOOM, OMEGEAR));
}

TEST_F(PreBattle, EmptyTeamCannotFight) {
  openNode(1);

  for (int slot = 0; slot < 4; ++slot)
    window->pbsContent().onLargePetClick(slot);  // removes the pet

  EXPECT_THAT(slots(), ElementsAre(NOBODY, NOBODY, NOBODY, NOBODY));
  game.expectGreyed("fightIcon");
}

}  // namespace
