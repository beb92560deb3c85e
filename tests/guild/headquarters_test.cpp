// Tests the headquarters with missing rights, simultaneous changes, slow connections and errors.

#include "localserver/game/Headquarters.h"

#include "dalcs/GuildDALC.h"
#include "localserver/game/Holdings.h"
#include "model/battlefield/BattlefieldData.h"
#include "model/battlefield/BattlefieldStatusCache.h"
#include "model/error/ErrorCode.h"
#include "model/item/CurrencyBook.h"
#include "model/job/JobRef.h"
#include "model/pet/PetData.h"
#include "tests/PlayTest.h"
#include "ui/guild/RevampedGuildPage.h"
#include "ui/menu/MenuScreen.h"

using namespace EsConstants;
using namespace localserver;

namespace {

constexpr int STONES = CurrencyRef::CURRENCY_GUILD_RESOURCES;

struct Headquarters : PlayTest {
  Json reply(const std::string& name, Action action, const Json& request = Json::object()) {
    Client& client = game.as(name);
    client.catchUp();
    client.unread.clear();
    client.ask(ServerPlugin::GUILD_DALC, action.code, toServerObject(request));
    return client.heard(ServerPlugin::GUILD_DALC, action.code).value();
  }
  int refusal(const std::string& name, Action action, const Json& request = Json::object()) {
    return reply(name, action, request).value(ACTION_ERROR, 0);
  }

  static Json donation(int building, int level, std::int64_t stones) {
    return {{GUILD_BUILDING_TYPE, building},
            {GUILD_BUILDING_LEVEL, level},
            {GUILD_BUILDING_RESOURCES, stones}};
  }
  // Returns a request to buy the item in this slot of the trading post.
  Json purchase(const std::string& name, int slot) {
    const Json store = {{GUILD_BUILDING_TYPE, TRADING}};
    Json offer =
        reply(name, GuildDALC::GET_GUILD_STORE_ITEMS, store).at(GUILD_STORE_ITEMS).at(slot);
    offer.update(store);
    return offer;
  }

  int owned(const std::string& name, int currency) {
    int count = 0;
    game.server().change([&] { count = countOf(game.account(name), CURRENCY, currency); });
    return count;
  }
  void enrich(const std::string& name) {
    for (const char* wealth : {"1 100000", "2 1000", "9 5000"})
      tellServer("give " + name + " currency " + wealth);
  }
  void visit(const std::string& building) {
    game.login("veteran");
    play({"click guildBtn", "click " + building});
  }
  void expectTrueRecord() {
    EXPECT_EQ(player().gold(), owned("veteran", GOLD));
    EXPECT_EQ(player().credits(), owned("veteran", CREDITS));
    EXPECT_EQ(player().getItemQty(CurrencyBook::lookup(STONES)), owned("veteran", STONES));
    const localserver::Player& veteran = game.account("veteran");
    EXPECT_EQ(player().guildPlayerData()->resourcesDonated,
              Guild::of(game.server(), veteran)->donated(veteran));
  }
};

}  // namespace

TEST_F(Headquarters, AreOpenToMembersAndPartlyToGuests) {
  const Json store = {{GUILD_BUILDING_TYPE, TRADING}, {GUILD_STORE_REFRESH_COUNT, 0}};
  const auto refusals = [&](const std::string& name, const Json& offer) {
    return std::vector{refusal(name, GuildDALC::GET_ALL_BUILDINGS),
                       refusal(name, GuildDALC::UPGRADE_BUILDING, donation(HALL, 6, 1)),
                       refusal(name, GuildDALC::GET_TREASURY_INFO),
                       refusal(name, GuildDALC::COLLECT_TREASURY_GOLD),
                       refusal(name, GuildDALC::GET_GUILD_STORE_ITEMS, store),
                       refusal(name, GuildDALC::BUY_GUILD_STORE_ITEM, offer),
                       refusal(name, GuildDALC::FORCE_REFRESH_STORE_ITEMS, store)};
  };
  const auto story = [&] {
    return reply("newcomer", GuildDALC::CHECK_STORY_GUILD, {{GUILD_STORY_TRY_START, true}})
        .at(GUILD_STORY_STATUS);
  };
  constexpr int out = ErrorCode::NOT_IN_A_GUILD, over = ErrorCode::GUILD_STORY_EXPIRED;
  using testing::Each, testing::ElementsAre;
  enrich("newcomer");
  enrich("Sorrel");
  const Json offer = purchase("Sorrel", 0);
  EXPECT_THAT(refusals("Sorrel", offer), Each(0)) << "a recruit may do everything";

  EXPECT_EQ(story(), GuildStoryGuildStatus::NOT_STARTED) << "before the first zone is won";
  EXPECT_THAT(refusals("newcomer", offer), Each(out));
  tellServer("copy veteran newcomer cha13");
  EXPECT_EQ(story(), GuildStoryGuildStatus::STARTED);
  EXPECT_THAT(refusals("newcomer", purchase("newcomer", 0)), ElementsAre(out, out, 0, 0, 0, 0, 0));
  tellServer("clock +259200");
  EXPECT_EQ(story(), GuildStoryGuildStatus::EXPIRED);
  EXPECT_THAT(refusals("newcomer", offer), ElementsAre(out, out, over, over, over, over, over));

  tellServer("guild Sorrel none");
  EXPECT_THAT(refusals("Sorrel", offer), Each(out));
}

TEST_F(Headquarters, RejectedRequestsCostNothing) {
  using E = ErrorCode;
  enrich("Sorrel");
  tellServer("building veteran 1 2200");  // raises the building to the level of the hall
  const auto changed = [&](const char* place, const Json& value) {
    Json offer = purchase("Sorrel", 0);
    offer[Json::json_pointer(place)] = value;
    return offer;
  };
  const Action donate = GuildDALC::UPGRADE_BUILDING, buy = GuildDALC::BUY_GUILD_STORE_ITEM;
  const struct {
    Action action;
    Json request;
    int code;
  } rows[] = {
      {donate, donation(HALL, 6, -5), E::BAD_CLIENT_DATA},
      {donate, donation(BUILDINGS, 1, 5), E::BAD_CLIENT_DATA},
      {donate, donation(HALL, 5, 5), E::STALE_CLIENT_DATA},
      {donate, donation(TRAINING, 6, 5), E::GUILD_NEED_UPGRADE_HALL},
      {buy, purchase("Sorrel", 2), E::GUILD_STORE_SLOT_NOT_AVAILABLE},  // her reputation is too low
      {buy, changed("/gui44", -1), E::GUILD_STORE_SLOT_NOT_AVAILABLE},
      {buy, changed("/bun06/ite3", 1), E::STALE_CLIENT_DATA},
      {buy, changed("/ite0/ite3", 99999), E::STALE_CLIENT_DATA},
      {buy, changed("/gui33", TREASURY), E::BAD_CLIENT_DATA},
      {GuildDALC::FORCE_REFRESH_STORE_ITEMS, changed("/gui47", -1), E::STALE_CLIENT_DATA},
  };
  const Json before = game.account("Sorrel").saved();
  for (const auto& [action, request, code] : rows)
    EXPECT_EQ(refusal("Sorrel", action, request), code) << request;
  EXPECT_EQ(game.account("Sorrel").saved(), before);
  EXPECT_EQ(refusal("Quill", donate, donation(HALL, 6, 2000)), E::NOT_ENOUGH_GUILD_RESOURCES);
}

TEST_F(Headquarters, TreasuryPaysOncePerDayEvenAfterChangingGuild) {
  EXPECT_EQ(reply("Quill", GuildDALC::COLLECT_TREASURY_GOLD).at(GUILD_TREASURY_GOLD_COLLECTED), 750)
      << "reputation 2 at a treasury of level 5";
  tellServer("guild Quill StormCrown");
  EXPECT_EQ(refusal("Quill", GuildDALC::COLLECT_TREASURY_GOLD),
            ErrorCode::GUILD_TREASURY_CANNOT_COLLECT);
  // The treasury also pays again when the clock is set back.
  for (const char* another : {"+43200", "2026-11-01 12:00:00"}) {
    tellServer(std::string("clock ") + another);
    EXPECT_EQ(refusal("Quill", GuildDALC::COLLECT_TREASURY_GOLD), 0) << another;
  }
}

TEST_F(Headquarters, EachMemberHasOwnStore) {
  enrich("Petra");
  visit("trading");
  EXPECT_EQ(refusal("Petra", GuildDALC::BUY_GUILD_STORE_ITEM, purchase("Petra", 0)), 0);
  EXPECT_EQ(refusal("Petra", GuildDALC::FORCE_REFRESH_STORE_ITEMS,
                    {{GUILD_BUILDING_TYPE, TRADING}, {GUILD_STORE_REFRESH_COUNT, 0}}),
            0);
  play({"gone \"SOLD\"", "click slot0", "click buyBtn", "click yesBtn",
        "click RevampedDialogWindow/closeBtn", "expect slot0 SOLD",
        "expect GuildStoreRefreshButtonWrapper 10"});
  player().dispatch(CharacterEvent(CharacterEvent::VIP_LEVEL));  // as if diamonds had been bought
  game.expect("slot0", "SOLD");
  expectTrueRecord();
}

TEST_F(Headquarters, StoreSellsPetsAndEquipmentButNoUnusableItems) {
  std::string book =
      "<x><trading><upgrades><upgrade level='1'/></upgrades><slotSizes>"
      "<upgrade level='1'><slotSize size='9'/></upgrade></slotSizes>"
      "<slotItems><upgrade level='1'>";
  for (const char* goods : {"'Pet' itemID='21'", "'Equipment' itemID='3' itemQty='4'",
                            "'grabbag' itemID='3'", "'boost' itemID='1'", "'pet' itemID='999'"})
    book += std::string("<slotItem gold='5' itemType=") + goods + "/>";
  game.server().data.put("GuildTradingPostBook.xml", book + "</upgrade></slotItems></trading></x>");
  const auto own = [&] {
    const Json& state = std::as_const(game.account("veteran")).state();
    return state.at("cha12").size() + state.at("cha60").size();
  };
  const std::size_t before = own();
  visit("trading");
  EXPECT_TRUE(game.has("PetFigure"));
  for (const char* slot : {"slot0", "slot1"})
    play({std::string("click ") + slot, "click buyBtn", "click yesBtn",
          "click RevampedDialogWindow/closeBtn", std::string("expect ") + slot + " SOLD"});
  play({"expect slot2 EMPTY"});
  EXPECT_EQ(own(), before + 2);
  expectTrueRecord();
}

TEST_F(Headquarters, StockReplacedAtMidnightCostsNothing) {
  visit("trading");
  play({"click GuildStoreRefreshButtonWrapper", "wait 600"});
  tellServer("clock +43260");  // the player answers before the server announces the new stock
  play({"click yesBtn", "until gone RevampedDialogWindow", "wait 500", "click slot2",
        "click buyBtn"});
  tellServer("clock +86400");
  game.click("yesBtn");
  dismiss("new goods");
  game.gone("\"SOLD\"");
  EXPECT_EQ(player().credits(), 20'000);
  expectTrueRecord();
}

TEST_F(Headquarters, SimultaneousDonationsChargeOnlyWhatLevelNeeds) {
  enrich("Petra");
  tellServer("building veteran 0 5400");
  visit("hall");
  play({"click upgradeBtn", "drag Slider/slider 300 0", "expect stoneCountText 100"});
  tellServer("lag 3000");
  EXPECT_EQ(refusal("Petra", GuildDALC::UPGRADE_BUILDING, donation(HALL, 6, 70)), 0);
  play({"click contributeBtn", "until buildingIconLevelText LVL 7", "server lag 0",
        "until gone LoadingWindow", "expect buildingExpText 0 / 3,500"});
  EXPECT_EQ(owned("veteran", STONES), 4970);
  EXPECT_EQ(player().guildData()->maxMembers, 22);
  expectTrueRecord();

  play({"drag Slider/slider 20 0", "server lag 3000"});
  EXPECT_EQ(reply("Petra", GuildDALC::UPGRADE_BUILDING, donation(HALL, 7, 1LL << 40))
                .at(GUILD_BUILDING_RESOURCES),
            3500);
  play({"click contributeBtn", "until RevampedDialogWindow was faster",
        "expect GuildBuildingUpgradeWindow/buildingIconLevelText LVL 8"});
  EXPECT_EQ(owned("veteran", STONES), 4970);
  expectTrueRecord();
}

TEST_F(Headquarters, LevelReachedByOthersAppearsInOpenWindows) {
  enrich("Petra");
  visit("trading");
  play({"expect slot3 REQ Facility Level 5"});
  EXPECT_EQ(refusal("Petra", GuildDALC::UPGRADE_BUILDING, donation(TRADING, 4, 460)), 0);
  play({"expect slot3 EMPTY", "click RefreshShopStoreWindow/closeBtn", "click treasury",
        "expect goldTxt 2,000 Gold"});
  EXPECT_EQ(refusal("Petra", GuildDALC::UPGRADE_BUILDING, donation(TREASURY, 5, 700)), 0);
  play({"expect goldTxt 3,000 Gold", "click upgradeBtn", "expect stoneDescText Command Center"});
  EXPECT_EQ(refusal("Petra", GuildDALC::UPGRADE_BUILDING, donation(HALL, 6, 2100)), 0);
  play({"expect sliderHighNum 1,800"});
}

TEST_F(Headquarters, DonatingIsDisabledUntilHallIsUpgraded) {
  enrich("Petra");
  visit("treasury");
  play({"click upgradeBtn", "drag Slider/slider 300 0", "expect contributeBtn"});
  EXPECT_EQ(refusal("Petra", GuildDALC::UPGRADE_BUILDING, donation(TREASURY, 5, 700)), 0);
  play({"expect stoneDescText Command Center", "greyed contributeBtn"});
  EXPECT_EQ(refusal("Petra", GuildDALC::UPGRADE_BUILDING, donation(HALL, 6, 2100)), 0);
  play({"expect sliderHighNum 1,800", "click contributeBtn", "until gone LoadingWindow"});
  expectTrueRecord();
}

TEST_F(Headquarters, BuildingsWithoutLevelsOrWithLongTextsWork) {
  const std::string line = "<message desc='More room, more tea, and more of everything else'/>";
  tellServer("spoil GuildTradingPostBook.xml <x><trading/></x>");
  tellServer("spoil GuildTreasuryBook.xml <x><treasury/></x>");
  tellServer(
      "spoil GuildTrainingGroundBook.xml <x><training><upgrades><upgrade level='1' frame='1'/>"
      "</upgrades><messages><upgrade level='1'>" +
      line + line + line + line + "</upgrade></messages></training></x>");
  visit("trading");
  play({"click GuildStoreRefreshButtonWrapper", "click yesBtn",
        "expect GuildStoreRefreshButtonWrapper 20", "click RefreshShopStoreWindow/closeBtn",
        "click treasury", "expect goldTxt", "click GuildTreasuryWindow/closeBtn", "click training",
        "click upgradeBtn", "expect upgradeDescription"});
  const TextField& lines = field("upgradeDescription");
  EXPECT_LE(lines.y() + lines.textHeight(), game.find("placeholderLook").y());
}

TEST_F(Headquarters, StonesReceivedWhileWindowIsOpenCanBeDonated) {
  tellServer("set veteran cha19 []");
  visit("training");
  play({"click upgradeBtn", "expect stoneDescText collect more"});
  player().addItem(make<ItemData>(CurrencyBook::lookup(STONES), 25));
  play({"gone stoneDescText\"collect\"", "drag Slider/slider 300 0", "expect stoneCountText 25"});
}

TEST_F(Headquarters, RejectedVisitDoesNotOpenBuildingLater) {
  game.login("veteran");
  refuseNext(game.server(), GuildDALC::GET_ALL_BUILDINGS, ErrorCode::EVENT_ERROR);
  game.click("guildBtn");
  dismiss("Something went wrong");
  refuseNext(game.server(), GuildDALC::GET_ALL_BUILDINGS, ErrorCode::EVENT_ERROR);
  game.click("portal");
  dismiss("Something went wrong");
  play({R"(as Petra ask 11 16 {"gui42": 1, "gui30": "News"})", "wait 1000",
        "gone RevampedGuildZonePage", "click portal", "expect RevampedGuildZonePage"});
}

TEST_F(Headquarters, AnswerCountsAfterItsWindowHasClosed) {
  visit("treasury");
  play({"expect goldBtn", "server lag 2000", "click goldBtn", "click GuildTreasuryWindow/closeBtn",
        "until gone treasury/glow", "until gone LoadingWindow", "click trading", "until slot0",
        "click GuildStoreRefreshButtonWrapper", "click yesBtn",
        "click RefreshShopStoreWindow/closeBtn", "wait 2500", "check"});
  EXPECT_EQ(player().gold(), 5'002'000);
  EXPECT_EQ(player().credits(), 19'990);
  expectTrueRecord();
}

TEST_F(Headquarters, RestockingIsDisabledUntilStockIsLoaded) {
  game.login("veteran");
  play({"click guildBtn", "wait 100", "server lag 5000", "click trading",
        "expect RefreshShopStoreWindow/loadingIcon", "greyed GuildStoreRefreshButtonWrapper",
        "until slot0", "gone RefreshShopStoreWindow/loadingIcon",
        "click GuildStoreRefreshButtonWrapper", "expect RevampedDialogWindow 10 Diamonds"});
}

TEST_F(Headquarters, OpenStoreRestocksAtMidnight) {
  visit("trading");
  play({"expect slot0", "drag slot2 -300 0", "gone slot0", "skip 43260000", "wait 1000", "check",
        "click slot0", "click buyBtn"});
}

TEST_F(Headquarters, GuestStaysInTreasuryAfterCollecting) {
  play({"server set staff _storyGuildEnds " + std::to_string(Loop::wallClock() + 1e7),
        "login staff", "click guildBtn"});
  player().setGuildPlayerData(std::make_shared<GuildPlayerData>());  // some servers send no data
  play({"click treasury", "click goldBtn", "until availableTxt"});
}

TEST_F(Headquarters, TreasuryErrorIsShownOnce) {
  visit("treasury");
  play(
      {"expect goldBtn", "server set veteran _lastTreasuryCollect 1798286400000", "click goldBtn"});
  dismiss("nothing to collect");
  play({"expect availableTxt", "gone treasury/glow", "server push 11 24 {\"act1\": 42}"});
  dismiss("not currently in a guild");
  game.gone("GuildTreasuryWindow");
  expectTrueRecord();
}

TEST_F(Headquarters, RejectedChangeOfLeaderShowsError) {
  visit("hall");
  play({"click optionsBtn", "click leaderBtn", "click GuildChangeTile\"Petra\"/changeBtn"});
  refuseNext(game.server(), GuildDALC::SWITCH_GUILD_LEADER, ErrorCode::GUILD_PERMISSIONS);
  play({"click yesBtn", "expect RevampedDialogWindow permissions",
        "click RevampedDialogWindow/closeBtn", "gone GuildChangeTile", "click leaderBtn",
        "click GuildChangeTile\"Petra\"/changeBtn", "click yesBtn", "gone GuildChangeTile",
        "greyed leaderBtn"});
}

TEST_F(Headquarters, WindowsStayOpenAfterChangeOfRankButNotAfterKick) {
  const struct {
    const char *building, *click, *window;
  } rows[] = {{"treasury", "goldBtn", "GuildTreasuryWindow"},
              {"training", "slot0", "GuildStoreBundlePopup"},
              {"trading", "upgradeBtn", "GuildBuildingUpgradeWindow"},
              {"battlefield", "statusTxt", "BattlefieldNoCurrentWindow"}};
  const auto change = [&](int how) {
    ASSERT_EQ(refusal("Hazel", GuildDALC::CHANGE_RANK,
                      {{CHARACTER_ID, game.account("veteran").id}, {GUILD_CHANGERANK, how}}),
              0);
  };
  constexpr int demote = 2, kick = 3;
  game.login("veteran");
  for (const auto& [building, click, window] : rows) {
    SCOPED_TRACE(window);
    play({"server guild veteran MossyPaws 2", "click guildBtn", std::string("click ") + building,
          std::string("click ") + click});
    change(demote);
    play({"wait 500", std::string("expect ") + window, "gone LoadingWindow"});
    change(kick);
    play({"expect HomePage", std::string("gone ") + window, "gone LoadingWindow", "check"});
  }
}

TEST_F(Headquarters, QuestOpensItsBuildingAndCountsActionsThere) {
  tellServer("set veteran cha38 [1,2,3,4,5,6,7,8,9,10,11,12,13,14,15]");
  game.login("veteran");
  pugi::xml_document text;
  text.load_string("<job objective='obtain' target='building' buildingID='3'/>");
  JobRef(text.document_element()).gotoObjective();
  game.click("goldBtn");
  game.wait(100);
  const Json jobs = game.account("veteran").saved().at(CHARACTER_JOBS_ACTIVE);
  const auto progress = [&](int id) {
    return std::ranges::find(jobs, id, [](const Json& job) { return job.at(JOB_ID).get<int>(); })
        ->at(JOB_PROGRESS);
  };
  EXPECT_EQ(progress(41), 1);
  EXPECT_EQ(progress(42), 0);
}

TEST_F(Headquarters, OnlyMembersGetDailyGuildTasks) {
  const auto payday = [&](const std::string& name) {
    const Json jobs = game.account(name).saved().at(CHARACTER_JOBS_ACTIVE);
    const auto found = std::ranges::find(jobs, Json(111), [](auto& job) { return job.at(JOB_ID); });
    return found == jobs.end() ? -1 : found->at(JOB_PROGRESS).get<int>();
  };
  int days = 0;
  for (int day = 0; day < 12; ++day, tellServer("clock +86400")) {
    game.as("newcomer").catchUp();
    game.as("veteran").catchUp();
    game.wait(1100);
    EXPECT_EQ(payday("newcomer"), -1);
    if (payday("veteran") != 0) continue;
    ++days;
    EXPECT_EQ(refusal("veteran", GuildDALC::COLLECT_TREASURY_GOLD), 0);
    EXPECT_EQ(payday("veteran"), 1);
  }
  EXPECT_GT(days, 0);
}

TEST_F(Headquarters, ResidentsDonateToLowestBuilding) {
  visit("trading");
  game.expect("buildingExpText", "140 / 600");
  tellServer("residents donate Iris");
  game.gone("\"140 / 600\"");
  game.expect("buildingExpText", "/ 600");

  // Residents don't donate towards the last level.
  for (int building = HALL; building < BUILDINGS; ++building)
    tellServer("building veteran " + std::to_string(building) + " 15000");
  const auto given = [&] {
    return Guild::of(game.server(), game.account("veteran"))->donated(game.account("Iris"));
  };
  const int before = given();
  tellServer("residents donate Iris");
  EXPECT_EQ(given(), before);
}

TEST_F(Headquarters, FailedVisitDoesNotAskGuestToJoinGuild) {
  tellServer("guild veteran none");
  game.login("veteran");
  play({"server refuse 92 11 27", "click guildBtn"});
  dismiss("short break");
  play({"expect HomePage", "gone RevampedGuildJoinWindow", "click guildBtn",
        "until RevampedGuildJoinWindow"});
}

TEST_F(Headquarters, StoryGuildStatusIsNotRequestedTooOften) {
  tellServer("guild veteran none");
  game.login("veteran");
  int asked = 0;
  const auto owner = make<Object>();
  GuildDALC::on(GuildDALCEvent::CHECK_STORY_GUILD, owner, [&] { ++asked; });
  tellServer("set veteran _storyGuildEnds " + Json(Loop::wallClock() + 900).dump());
  MenuScreen::current()->setPage(Page::PAGE_GUILD);
  game.until("RevampedGuildJoinWindow");
  EXPECT_EQ(asked, 2);
  play({"click RevampedGuildJoinWindow/closeBtn", "expect HomePage"});
}

TEST_F(Headquarters, GuideStaysBetweenSentences) {
  for (const char* record : {"rail1/0", "rail1/1", "cha1", "cha13"})
    tellServer("copy veteran newcomer " + std::string(record));
  game.login("newcomer");
  play({"click guildBtn", "expect OracleLarge headquarters!", "wait 1000", "click 400 100"});
  EXPECT_EQ(game.find("OracleLarge").shift(), Point());
  EXPECT_EQ(game.find("OracleLarge").alpha(), 1);
  play({"expect OracleLarge lending", "wait 500", "click 400 100", "wait 500", "click 400 100",
        "gone OracleLarge", "click hall", "wait 1000", "click 400 100",
        "expect GuildBuildingChatBubble Only members of a guild may open", "wait 1000"});
  const ColorTransform before = game.find("hall").color();
  game.wait(100);
  EXPECT_NE(game.find("hall").color(), before) << "the building no longer pulses";
}

// The server confirms each step, and finally the whole rail, while the guide is still speaking.
TEST_F(Headquarters, GuideExplainsBuildingUntilPlayerHasReadIt) {
  tellServer("copy newcomer veteran rail1/2");
  for (bool isLast : {false, true}) {
    SCOPED_TRACE(isLast);
    std::vector<bool> done(12, isLast);
    done[6] = false;
    tellServer("set veteran rail1/2/tut2 " + Json(done).dump());
    game.restart();
    game.login("veteran");
    play({"server lag 1500", "click guildBtn", "click treasury", "wait 7000",
          "expect GuildBuildingChatBubble", "click 400 100", "until GuildTreasuryWindow",
          "server lag 0"});
  }
}

TEST_F(Headquarters, BattlefieldStatusIsRequestedOnlyWhenOutdated) {
  visit("battlefield");
  game.expect("statusTxt", "No Battlefield is scheduled");
  const auto cache = make<BattlefieldStatusCache>();
  const Json holder = {{"baf04", 2}, {"baf05", 30},    {"baf06", 7},   {"baf07", 12.5},
                       {"baf08", 1}, {"gui2", "Owls"}, {"gui3", "OWL"}};
  cache->updateStatusesFromEsObject(toServerObject({{"baf11", {holder}}, {"baf12", {holder}}}));
  const auto& nodes = cache->getNodeStatus(1);
  game.skip(119'000);
  cache->getNodeStatus(1);
  game.wait(100);
  ASSERT_EQ(nodes.size(), 1);
  EXPECT_EQ(nodes[0].controlID, 7);
  EXPECT_EQ(cache->getAreaStatus(1).at(0).points, 30);

  play({"skip 2000", "server refuse 42"});
  cache->getNodeStatus(1);
  game.wait(100);
  EXPECT_EQ(nodes.size(), 1) << "an error must not look like an empty battlefield";
  cache->getNodeStatus(1);
  game.wait(100);
  EXPECT_TRUE(nodes.empty());
}

TEST_F(Headquarters, BattlefieldUnitsAreListedBeforePets) {
  tellServer(
      "spoil BattlefieldUnitBook.xml <x><units><unit id='19' exp='20000' "
      "type='titan'/></units></x>");
  game.login("veteran");
  const PetList own = player().pets();
  EXPECT_EQ(getAllPetsAndBattlefieldUnits(player()), own);

  const auto pet = [&](int kind, int uid, int type) {
    Json entry = game.account("newcomer").saved().at(CHARACTER_PETS).at(0);
    entry.update(
        {{PET_ID, kind}, {PET_UID, uid}, {ITEM_ID, kind}, {ITEM_TYPE, type}, {ITEM_QTY, 1}});
    return entry;
  };
  const Json none = Json::array();
  player().setBattlefieldData(BattlefieldData::fromEsObject(
      toServerObject({{"baf01", none},
                      {"baf02", none},
                      {"baf03", 0},
                      {"baf10", 0},
                      {"eve17", none},
                      {"cha19",
                       {pet(19, 901, ItemRef::ITEM_TYPE_BATTLEFIELD_UNIT),
                        Item(CURRENCY, STONES, 3).toJson(), pet(1, 902, PET)}}})));

  const PetList all = getAllPetsAndBattlefieldUnits(player());
  ASSERT_EQ(all.size(), own.size() + 2);
  EXPECT_EQ(PetList(all.begin() + 2, all.end()), own);
  EXPECT_EQ(all[0]->exp(), 20000);
  EXPECT_GT(all[0]->level(), 1);
  EXPECT_EQ(all[1]->uid(), 902);
  EXPECT_EQ(all[1]->level(), 1) << "not a battlefield unit";
}

TEST(BattlefieldBattleRequest, SurvivesRoundTrip) {
  ServerObject wire;
  BattlefieldBattleRequestData{1, 2, 3, {{14, 900}, {5, 901}}}.toEsObject(wire);
  EXPECT_EQ(wire.getObjects("bfb01").at(0).getInteger("bfb06"), 900);
  const auto read = BattlefieldBattleRequestData::fromEsObject(wire);
  EXPECT_THAT(read, testing::FieldsAre(1, 2, 3,
                                       testing::ElementsAre(testing::FieldsAre(14, 900),
                                                            testing::FieldsAre(5, 901))));
}
