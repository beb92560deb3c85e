// Tests the records of the guild battlefield, which this server doesn't hold.

#include "localserver/game/Holdings.h"
#include "model/battlefield/BattlefieldData.h"
#include "model/battlefield/BattlefieldStatusCache.h"
#include "model/error/ErrorCode.h"
#include "tests/PlayTest.h"

using namespace EsConstants;
using namespace localserver;

namespace {

// A cache which says that the Owls hold node 7. Tests answer its requests themselves.
struct BattlefieldStatus : testing::Test {
  BattlefieldStatus() {
    requests = 0;
    DataAccess::transport = [](const ServerObject&) { ++requests; };
    setTime(0);
    const Json owls = {{BATTLEFIELD_AREA_ID, 2},  {BATTLEFIELD_AREA_POINTS, 30},
                       {BATTLEFIELD_NODE_ID, 7},  {BATTLEFIELD_NODE_POINTS, 12.5},
                       {BATTLEFIELD_GUILD_ID, 1}, {GUILD_NAME, "Owls"},
                       {GUILD_INITIALS, "OWL"}};
    cache->updateStatusesFromEsObject(toServerObject(
        {{BATTLEFIELD_GUILD_NODE_STATUS, {owls}}, {BATTLEFIELD_GUILD_AREA_STATUS, {owls}}}));
  }
  ~BattlefieldStatus() override {
    forgetRequests();
    DataAccess::transport = ServerPlugin::send;
  }

  static void setTime(double seconds) { ServerPlugin::setDate(1.8e12 + seconds * 1000, "1.0"); }
  static void answer(Json reply) {
    reply[ACTION_TYPE] = BattlefieldDALC::GET_BATTLEFIELD_NODE_STATUS.code;
    BattlefieldDALC::parse(toServerObject(reply));
  }

  static inline int requests;
  const int battlefield = 1;
  const Ref<BattlefieldStatusCache> cache = make<BattlefieldStatusCache>();
};

TEST_F(BattlefieldStatus, IsKeptForTwoMinutes) {
  setTime(119);

  const auto& nodes = cache->getNodeStatus(battlefield);
  const auto& areas = cache->getAreaStatus(battlefield);

  EXPECT_EQ(requests, 0);
  EXPECT_EQ(nodes.at(0).controlID, 7);
  EXPECT_EQ(areas.at(0).points, 30);
}

TEST_F(BattlefieldStatus, IsReplacedAfterTwoMinutes) {
  setTime(121);
  const auto& nodes = cache->getNodeStatus(battlefield);
  EXPECT_EQ(requests, 1);
  EXPECT_EQ(nodes.size(), 1) << "the old status is shown until the answer arrives";

  answer({{BATTLEFIELD_GUILD_NODE_STATUS, Json::array()}});

  EXPECT_TRUE(nodes.empty());
}

TEST_F(BattlefieldStatus, IsKeptAfterFailedRequest) {
  setTime(121);
  const auto& nodes = cache->getNodeStatus(battlefield);

  answer({{ACTION_ERROR, ErrorCode::NOT_IN_A_GUILD}});

  EXPECT_EQ(nodes.size(), 1) << "an error must not look like an empty battlefield";
}

struct BattlefieldPets : PlayTest {
  // Returns one of the newcomer's pets as an item in the battlefield's inventory.
  Json item(int type, int id, int uid) {
    Json pet = game.account("newcomer").saved().at(CHARACTER_PETS).at(0);
    pet.update({{ITEM_TYPE, type}, {ITEM_ID, id}, {ITEM_QTY, 1}, {PET_ID, id}, {PET_UID, uid}});
    return pet;
  }
};

TEST_F(BattlefieldPets, AreListedBeforeOwnPets) {
  constexpr int titan = 19, titanUid = 901, petUid = 902;
  tellServer(
      "spoil BattlefieldUnitBook.xml <x><units><unit id='19' exp='20000' "
      "type='titan'/></units></x>");
  game.login("veteran");
  const PetList own = player().pets();
  ASSERT_EQ(getAllPetsAndBattlefieldUnits(player()), own);

  const Json none = Json::array();
  const Json inventory = {item(ItemRef::ITEM_TYPE_BATTLEFIELD_UNIT, titan, titanUid),
                          Item(CURRENCY, SPIRIT_STONES, 3).toJson(), item(PET, 1, petUid)};
  player().setBattlefieldData(
      BattlefieldData::fromEsObject(toServerObject({{BATTLEFIELD_AREA_DATA, none},
                                                    {BATTLEFIELD_NODE_DATA, none},
                                                    {BATTLEFIELD_PERSONAL_POINTS, 0},
                                                    {BATTLEFIELD_GUILD_TOTAL_POINTS, 0},
                                                    {EVENT_COOLDOWNS, none},
                                                    {CHARACTER_INVENTORY_ITEMS, inventory}})));

  const PetList all = getAllPetsAndBattlefieldUnits(player());
  ASSERT_EQ(all.size(), 2 + own.size());
  EXPECT_EQ(all[0]->uid(), titanUid);
  EXPECT_EQ(all[0]->exp(), 20000);
  EXPECT_GT(all[0]->level(), 1);
  EXPECT_EQ(all[1]->uid(), petUid);
  EXPECT_EQ(all[1]->level(), 1) << "an ordinary pet has no experience from BattlefieldUnitBook.xml";
  EXPECT_EQ(PetList(all.begin() + 2, all.end()), own);
}

TEST(BattlefieldBattleRequest, SurvivesRoundTrip) {
  ServerObject message;
  const BattlefieldBattleRequestData request{
      .nodeID = 1,
      .areaID = 2,
      .difficultyID = 3,
      .pets = {{.id = 14, .uid = 900}, {.id = 5, .uid = 901}}};
  request.toEsObject(message);
  EXPECT_EQ(
      message.getObjects(BATTLEFIELD_BATTLE_PETS).at(0).getInteger(BATTLEFIELD_BATTLE_PET_UID),
      900);

  const auto read = BattlefieldBattleRequestData::fromEsObject(message);

  using testing::ElementsAre, testing::FieldsAre;
  EXPECT_THAT(read, FieldsAre(1, 2, 3, ElementsAre(FieldsAre(14, 900), FieldsAre(5, 901))));
}

}  // namespace
