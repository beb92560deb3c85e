#include <gmock/gmock.h>

#include "dalcs/CharacterDALC.h"
#include "dalcs/EventDALC.h"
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
using testing::ElementsAre, testing::IsEmpty;

namespace {

using Choice = RevampedPreBattleSelectWindow;
using Editor = RevampedPreBattleSelectContent;

std::vector<std::string> sent;

// Captures battle requests instead of sending them, so that each test can supply the answers.
struct PreBattle : PlayTest {
  PreBattle() {
    game.login("veteran");
    sent.clear();
    DataAccess::transport = [](const ServerObject& request) {
      const int dalc = request.getInteger(DALC_ID), action = request.getInteger(ACTION_TYPE);
      if (dalc == ServerPlugin::EVENT_DALC || (dalc == 2 && action == 22) ||
          (dalc == 1 && action == 1))
        sent.push_back(request.dump());
    };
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
  void openNode(int difficulty, int node) {
    open(Choice::ZONE_NODE_TILE, {}, ZoneBook::lookupDifficulty(1, difficulty)->getNode(node));
  }
  static Record<BattleRef> arena(int restingPet = 0, double seconds = 0) {
    const ServerObject rest =
        ServerObject()
            .setInteger(PET_UID, restingPet)
            .setNumber(EVENT_COOLDOWN_TIME, ServerPlugin::getDate() / 1000 + seconds);
    return std::make_shared<ArenaBattleRef>(
        ArenaPlayerInfo::fromEsob(arenaState().setObjects(EVENT_COOLDOWNS, {rest})), nullptr);
  }
  static ServerObject arenaState() {
    return ServerObject()
        .setInteger(EVENT_POINTS, 7)
        .setInteger(EVENT_STREAK, 3)
        .setInteger(EVENT_REPICK, 0)
        .setObjects(EVENT_OPPONENTS, {})
        .setNumber(EVENT_MULTIPLIER, 1.5);
  }
  static Record<BattleRef> dungeon(int teamSize) {
    const auto event = DailyDungeonEventBook::lookup(1);
    return std::make_shared<DailyDungeonBattleRef>(1, *event->challenges().lookup(1), teamSize);
  }

  template <class DALC>
  void answer(const DALCAction& action, ServerObject reply = {}) {
    DALC::parse(reply.setInteger(ACTION_TYPE, action.code));
    game.wait(100);
  }
  static ServerObject team(int kind, const std::vector<int>& uids, ServerObject reply = {}) {
    return reply.setInteger(TEAM_ID, kind)
        .setString(TEAM_NAME, "")
        .setIntegers(TEAM_PET_UIDS, uids);
  }
  static ServerObject refusal() { return ServerObject().setInteger(ACTION_ERROR, 30); }
  static std::vector<std::string> taken() { return std::exchange(sent, {}); }

  std::vector<int> slots() const {  // -1 for an empty slot
    std::vector<int> uids;
    for (const auto& slot : window->pbsContent().mainPetTiles())
      uids.push_back(slot->petData() ? slot->petData()->uid() : -1);
    return uids;
  }

  Ref<Choice> window;
};

TEST_F(PreBattle, RosterIsFilteredAndSortedWithoutKindsInTeam) {
  const PetList pets = player().pets(), team{nullptr, player().getPet(41)};
  const PetList all = Roster::offer(pets, team, Roster::FILTER_ALL, Roster::SORT_POWERLEVEL);
  EXPECT_EQ(std::ssize(all),
            std::ranges::count_if(pets, [](auto& pet) { return pet->petID() != 2; }));
  EXPECT_TRUE(std::ranges::is_sorted(all, std::greater(), &PetData::powerlevel));
  const auto names = [&](int filter, int sort) {
    std::vector<std::string> names;
    for (const auto& pet : Roster::offer(pets, team, filter, sort)) names.push_back(pet->name());
    return names;
  };
  EXPECT_THAT(names(Roster::filterFor("dark"), Roster::SORT_NAME),
              ElementsAre("Voidmaw", "Murkling"));
  EXPECT_EQ(names(Roster::FILTER_COMMON, Roster::SORT_LEVEL).at(0), "Boltbeak");
}

TEST_F(PreBattle, PetSummonedWhileWindowIsOpenCanBeChosen) {
  openNode(0, 2);
  player().addItem(make<PetData>(PetBook::lookup(25), PetState{.uid = 900, .level = 60}));
  game.expect("roster/Orchidra");
}

TEST_F(PreBattle, CampaignBattleSavesTeamBeforeItStarts) {
  openNode(0, 2);
  play({"drag slot2 hintTxt", "drag roster/Voidmaw hintTxt", "double fightIcon"});
  EXPECT_THAT(taken(), ElementsAre(R"({"act0":22,"dal0":2,"tea0":0,"tea2":[36,38,39]})"));
  answer<CharacterDALC>(CharacterDALC::SET_TEAM_PETS, refusal());
  dismiss("team");
  EXPECT_THAT(taken(), IsEmpty());

  player().setEnergy(2);
  game.click("fightIcon");
  answer<CharacterDALC>(CharacterDALC::SET_TEAM_PETS, team(0, {36, 38, 39}));
  EXPECT_THAT(player().getTeam(0)->petUIDs(), ElementsAre(36, 38, 39));
  play({"expect RevampedDialogWindow energy", "click noBtn"});

  player().setEnergy(3);
  game.click("fightIcon");
  taken();
  answer<CharacterDALC>(CharacterDALC::SET_TEAM_PETS, team(0, {36, 38, 39}));
  EXPECT_THAT(taken(), ElementsAre(R"({"act0":1,"dal0":1,"zon0":1,"zon2":2,"zon4":0})"));
}

TEST_F(PreBattle, BattleIsRequestedOnlyIfOpenAndAfterItsStory) {
  const auto fight = [&](const std::function<void()>& then) {
    game.click("fightIcon");
    then();
    taken();
    answer<CharacterDALC>(CharacterDALC::SET_TEAM_PETS, team(0, {36}));
    EXPECT_THAT(taken(), IsEmpty());
  };
  openNode(2, 1);
  fight([] {});
  dismiss("isn't open");
  openNode(0, 2);
  fight([&] { window->close(); });
  openNode(0, 3);
  fight([] {});
  for (int i = 0; i < 30 && sent.empty(); ++i)
    play({"expect DialogPopup", "click 400 240", "wait 600"});
  EXPECT_THAT(taken(), ElementsAre(R"({"act0":1,"dal0":1,"zon0":1,"zon2":3,"zon4":0})"));
}

TEST_F(PreBattle, LockedPetCannotJoinTeam) {
  player().zones()->getZoneData(1, 2)->clearNodes();
  openNode(2, 6);  // only mystic pets may fight here
  play({"drag slot2 roster/Paradoxa"});
  EXPECT_THAT(slots(), ElementsAre(36, -1, 38, 39));
  play({"click mysticTab", "drag slot3 roster/Tidesage"});
  EXPECT_THAT(slots(), ElementsAre(36, -1, 31, 39));
}

TEST_F(PreBattle, RaidIsNotifiedOnlyOfSavedTeam) {
  open(Choice::GUILD_ZONE_TILE, dungeon(1));
  int heard = 0;
  window->pbsContent().on(Editor::TEAM_SAVED, window.get(), [&] {
    ++heard;
    window->remove();
  });
  play({"drag slot1 hintTxt", "click fightIcon"});
  dismiss("at least one");
  EXPECT_EQ(heard, 0);
  play({"drag roster/Paradoxa slot1", "click fightIcon"});
  answer<CharacterDALC>(CharacterDALC::SET_TEAM_PETS, refusal());
  game.click("RevampedDialogWindow/closeBtn");
  EXPECT_EQ(heard, 0);
  play({"gone RevampedDialogWindow", "click fightIcon"});
  answer<CharacterDALC>(CharacterDALC::SET_TEAM_PETS, team(0, {40}));
  EXPECT_EQ(heard, 1);
  EXPECT_THAT(player().getTeam(0)->petUIDs(), ElementsAre(40));
}

TEST_F(PreBattle, ClosingFleesOnceAndOnlyFromArenasAndDungeons) {
  const std::tuple<Choice::Location, Record<BattleRef>, int> cases[] = {
      {Choice::GUILD_ZONE_TILE, dungeon(4), 0},
      {Choice::PVP_FIGHT, nullptr, 0},
      {Choice::ARENA_FIGHT, arena(), 8},
      {Choice::GUILD_ARENA_FIGHT, nullptr, 9},
      {Choice::DAILY_DUNGEON_FIGHT, dungeon(4), 10},
      {Choice::BOSS_PVP_FIGHT, nullptr, 0}};
  for (const auto& [location, battle, type] : cases) {
    open(location, battle);
    game.check();
    window->close();
    window->close();
    const std::string flee = R"({"act0":2,"dal0":21,"eve1":)" + std::to_string(type) + "}";
    EXPECT_EQ(taken(), std::vector<std::string>(type ? 1 : 0, flee)) << location;
  }
}

TEST_F(PreBattle, GauntletRequiresFullTeamAndStaysOpenAfterRejection) {
  open(Choice::PVP_FIGHT);
  window->setCustomEnemiesList({player().getPet(2), player().getPet(41), player().getPet(3)});
  EXPECT_EQ(Sight::search(*window, "ZoneNodePetTypeTile").size(), 2u);
  play({"drag slot1 hintTxt", "click fightIcon"});
  dismiss("four pets");
  play({"drag roster/Omegear slot1"});
  for (const bool accepted : {false, true}) {
    game.click("fightIcon");
    answer<EventDALC>(EventDALC::EVENT_SAVE_TEAM, team(2, {39, 37, 35, 38}));
    EXPECT_THAT(taken(),
                ElementsAre(R"({"act0":7,"dal0":21,"eve1":1,"tea0":2,"tea2":[39,37,35,38]})",
                            R"({"act0":4,"dal0":21,"eve1":1})"));
    answer<EventDALC>(EventDALC::EVENT_BATTLE, accepted ? ServerObject() : refusal());
    if (!accepted) dismiss("team");
    EXPECT_EQ(window->isRemoved(), accepted);
    // Until the battle starts, the loading window must block the team window behind it.
    EXPECT_EQ(DialogManager::isLoading(), accepted);
  }
}

TEST_F(PreBattle, BossLeadsTeamAndIsSavedOnlyForDefense) {
  open(Choice::BOSS_PVP_FIGHT);
  EXPECT_THAT(slots(), ElementsAre(0, 36, 37, 40));
  const auto boss = [&] { return window->pbsContent().mainPetTiles()[0]->petData(); };
  const int level = boss()->level();
  play({"click slot1", "gone PetWindow", "click darkTab", "drag roster/Murkling slot1"});
  EXPECT_THAT(slots(), ElementsAre(0, 11, 36, 37));
  EXPECT_LT(boss()->level(), level);
  game.click("fightIcon");
  EXPECT_THAT(taken(), ElementsAre(R"({"act0":7,"dal0":21,"eve1":11,"tea0":7,"tea2":[11,36,37]})"));
  answer<EventDALC>(EventDALC::EVENT_SAVE_TEAM, refusal());

  open(Choice::BOSS_PVP_FIGHT);
  window->setUpForTeam(PetTeam::TYPE_BOSS_PVP_DEFENSE);
  play({"drag slot2 hintTxt", "click fightIcon"});
  dismiss("You cannot save a partial team.");
  play({"drag roster/Aurorix slot4", "click fightIcon"});
  answer<EventDALC>(EventDALC::EVENT_SAVE_TEAM, refusal());
  dismiss("team");
  taken();
  const Point save = game.aim("fightIcon");
  for (int i = 0; i < 2; ++i) game.click(save);
  EXPECT_THAT(taken(),
              ElementsAre(R"({"act0":7,"dal0":21,"eve1":11,"tea0":6,"tea2":[0,32,29,36]})"));
  answer<EventDALC>(EventDALC::EVENT_SAVE_TEAM, team(6, {0, 32, 29, 36}));
  game.gone("RevampedPreBattleSelectWindow");
}

TEST_F(PreBattle, PetsCanBeDraggedFromEitherEndOfRoster) {
  openNode(0, 1);
  for (const auto& [tile, slot] : {std::pair(12, 0), {0, 3}}) {
    const Ref<PetData> pet = window->pbsContent().getNonTeamPets()[tile];
    game.drag("roster/\"" + decimal(pet->powerlevel()) + "\"", "slot" + std::to_string(slot + 1));
    EXPECT_EQ(slots()[slot], pet->uid());
  }
}

TEST_F(PreBattle, PetCanBeDraggedWhileProfileCloses) {
  openNode(0, 1);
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
  openNode(0, 1);
  Editor& editor = window->pbsContent();
  for (int slot = 0; slot < 4; ++slot) editor.onLargePetClick(slot);
  play({"greyed fightIcon"});
  editor.onTinyPetClick(player().getPet(41));
  editor.onTinyPetClick(player().getPet(2));  // another pet of the same kind
  dismiss("");
  EXPECT_THAT(slots(), ElementsAre(41, -1, -1, -1));
  game.click("fightIcon");
  EXPECT_THAT(taken(), ElementsAre(testing::HasSubstr(R"("tea2":[41])")));
}

TEST_F(PreBattle, RestingPetsCannotEnterArena) {
  int rest = 0, points = 0;
  Editor::openers() = {
      .heroCooldown = [&](int, PetPortrait& resting,
                          auto&) { return rest = toInt(resting.cooldown()), nullptr; },
      .opponentSelect = [&](auto&, auto& state) { return points = state->points, nullptr; }};
  open(Choice::ARENA_FIGHT, arena(37, 30));
  game.expect("noteTxt", "WIN STREAK: 3 MULTIPLIER: 1.5x");
  EXPECT_THAT(slots(), ElementsAre(-1, -1, -1, -1));
  EXPECT_EQ(window->pbsContent().getNonTeamPets().back()->uid(), 37);
  play({"drag roster/Aurorix slot1", "drag roster/Omegear slot2", "drag roster/Titanbloom slot3",
        "click darkTab", "drag roster/Voidmaw slot4", "click slot4", "click fightIcon"});
  EXPECT_NEAR(rest, 27, 2);
  dismiss("need a rest");
  EXPECT_THAT(taken(), IsEmpty());
  play({"expect slot4/lockIcon", "wait 30000", "gone slot4/lockIcon", "click fightIcon"});
  answer<EventDALC>(EventDALC::EVENT_SAVE_TEAM, team(3, {36, 39, 38, 37}, arenaState()));
  EXPECT_THAT(taken(),
              ElementsAre(R"({"act0":7,"dal0":21,"eve1":8,"tea0":3,"tea2":[36,39,38,37]})"));
  EXPECT_TRUE(window->isRemoved());
  EXPECT_EQ(points, 7);
}

TEST_F(PreBattle, LargeDungeonTeamHasPagesAndMayBeIncomplete) {
  open(Choice::DAILY_DUNGEON_FIGHT, dungeon(8));
  play({"expect teamTxt TEAM: 1 of 2", "greyed teamLeftBtn", "click teamRightBtn",
        "expect teamTxt TEAM: 2 of 2", "wait 600", "drag roster/Paradoxa slot6", "check",
        "click fightIcon", "click noBtn"});
  EXPECT_THAT(taken(), IsEmpty());
  play({"click fightIcon", "click yesBtn"});
  answer<CharacterDALC>(CharacterDALC::SET_TEAM_PETS, team(5, {36, 37, 38, 39, 40}));
  EXPECT_THAT(
      taken(),
      ElementsAre(R"({"act0":22,"dal0":2,"eve1":10,"eve2":1,"tea0":5,"tea2":[36,37,38,39,40]})",
                  R"({"act0":4,"dal0":21,"eve1":10})"));
}

}  // namespace
