// Tests the records of the guild battlefield, which this server doesn't hold.

#include "localserver/game/Holdings.h"
#include "model/battlefield/BattlefieldData.h"
#include "model/battlefield/BattlefieldStatusCache.h"
#include "model/error/ErrorCode.h"
#include "tests/PlayTest.h"

using namespace EsConstants;
using namespace localserver;

namespace {

// The game's copy of the status of the battlefield, where the Owls hold a node and lead in an area.
struct BattlefieldStatus : testing::Test {
  static constexpr int BATTLEFIELD = 1, NODE_OF_OWLS = 7, POINTS_OF_OWLS = 30;

  BattlefieldStatus() {
    requests = 0;
    DataAccess::transport = [](const ServerObject&) { ++requests; };
    setSecondsSinceUpdate(0);
    const Json owls = {{BATTLEFIELD_AREA_ID, 2},
                       {BATTLEFIELD_AREA_POINTS, POINTS_OF_OWLS},
                       {BATTLEFIELD_NODE_ID, NODE_OF_OWLS},
                       {BATTLEFIELD_NODE_POINTS, 12.5},
                       {BATTLEFIELD_GUILD_ID, 1},
                       {GUILD_NAME, "Owls"},
                       {GUILD_INITIALS, "OWL"}};
    cache->updateStatusesFromEsObject(toServerObject(
        {{BATTLEFIELD_GUILD_NODE_STATUS, {owls}}, {BATTLEFIELD_GUILD_AREA_STATUS, {owls}}}));
  }
  ~BattlefieldStatus() override {
    forgetRequests();
    DataAccess::transport = ServerPlugin::send;
  }

  static void setSecondsSinceUpdate(double seconds) {
    constexpr double lastUpdate = 1.8e12;  // any date
    ServerPlugin::setDate(lastUpdate + seconds * 1000, "1.0");
  }
  // Answers the game's request for the status of the nodes.
  static void answer(Json reply) {
    reply[ACTION_TYPE] = BattlefieldDALC::GET_BATTLEFIELD_NODE_STATUS.code;
    BattlefieldDALC::parse(toServerObject(reply));
  }

  // Returns how many nodes the game shows. Also requests them again if that was long ago.
  std::size_t shownNodes() { return cache->getNodeStatus(BATTLEFIELD).size(); }

  static inline int requests;  // sent to the server
  const Ref<BattlefieldStatusCache> cache = make<BattlefieldStatusCache>();
};

TEST_F(BattlefieldStatus, ListsNodesAndAreas) {
  EXPECT_EQ(cache->getNodeStatus(BATTLEFIELD).at(0).controlID, NODE_OF_OWLS);
  EXPECT_EQ(cache->getAreaStatus(BATTLEFIELD).at(0).points, POINTS_OF_OWLS);
}

TEST_F(BattlefieldStatus, IsRequestedAgainAfterTwoMinutes) {
  setSecondsSinceUpdate(119);
  cache->getNodeStatus(BATTLEFIELD);
  EXPECT_EQ(requests, 0);

  setSecondsSinceUpdate(121);
  cache->getNodeStatus(BATTLEFIELD);
  EXPECT_EQ(requests, 1);
}

TEST_F(BattlefieldStatus, StaysVisibleUntilNewOneArrives) {
  setSecondsSinceUpdate(121);
  EXPECT_EQ(shownNodes(), 1) << "the game has only just sent its request";

  answer({{BATTLEFIELD_GUILD_NODE_STATUS, Json::array()}});

  EXPECT_EQ(shownNodes(), 0);
}

TEST_F(BattlefieldStatus, StaysVisibleAfterFailedRequest) {
  setSecondsSinceUpdate(121);
  EXPECT_EQ(shownNodes(), 1);

  answer({{ACTION_ERROR, ErrorCode::NOT_IN_A_GUILD}});

  EXPECT_EQ(shownNodes(), 1) << "an error must not look like an empty battlefield";
}

// The battlefield has lent the player a titan and an ordinary pet. All tests share one game,
// because they change nothing.
struct BattlefieldPets : PlayTest {
  static constexpr int LENT_TITAN = 901, LENT_PET = 902;  // ids of these two pets
  static constexpr int EXPERIENCE_OF_TITANS = 20000;

  static void SetUpTestSuite() {
    shared = std::make_shared<Driver>();
    shared->server().data.put("BattlefieldUnitBook.xml",
                              "<x><units><unit id='19' type='titan' exp='" +
                                  std::to_string(EXPERIENCE_OF_TITANS) + "'/></units></x>");
    shared->login("veteran");

    const Json none = Json::array();
    const Json stones = Item(CURRENCY, SPIRIT_STONES, 3).toJson();  // aren't a pet
    const Json inventory = {pet(ItemRef::ITEM_TYPE_BATTLEFIELD_UNIT, 19, LENT_TITAN), stones,
                            pet(PET, 1, LENT_PET)};
    const Json battlefield = {
        {BATTLEFIELD_AREA_DATA, none},    {BATTLEFIELD_NODE_DATA, none},
        {BATTLEFIELD_PERSONAL_POINTS, 0}, {BATTLEFIELD_GUILD_TOTAL_POINTS, 0},
        {EVENT_COOLDOWNS, none},          {CHARACTER_INVENTORY_ITEMS, inventory}};
    player().setBattlefieldData(BattlefieldData::fromEsObject(toServerObject(battlefield)));
  }
  static void TearDownTestSuite() { shared.reset(); }

  BattlefieldPets() : PlayTest(shared) {}

  // Returns a pet in the battlefield's inventory. Its other values are those of a newcomer's pet.
  static Json pet(int type, int species, int id) {
    Json pet = shared->account("newcomer").saved().at(CHARACTER_PETS).at(0);
    pet.update(
        {{ITEM_TYPE, type}, {ITEM_ID, species}, {ITEM_QTY, 1}, {PET_ID, species}, {PET_UID, id}});
    return pet;
  }

  static inline std::shared_ptr<Driver> shared;
};

TEST_F(BattlefieldPets, AreListedBeforeOwnPets) {
  const PetList own = player().pets();

  const PetList all = getAllPetsAndBattlefieldUnits(player());

  ASSERT_EQ(all.size(), 2 + own.size());
  EXPECT_EQ(all[0]->uid(), LENT_TITAN);
  EXPECT_EQ(all[1]->uid(), LENT_PET);
  EXPECT_EQ(all[2]->uid(), own[0]->uid());
}

TEST_F(BattlefieldPets, HaveExperienceOfTheirUnit) {
  const PetList pets = getAllPetsAndBattlefieldUnits(player());

  EXPECT_EQ(pets[0]->exp(), EXPERIENCE_OF_TITANS);
  EXPECT_GT(pets[0]->level(), 1);
  EXPECT_EQ(pets[1]->level(), 1) << "an ordinary pet isn't a unit of the battlefield";
}

TEST(BattlefieldBattleRequest, SurvivesRoundTrip) {
  const BattlefieldBattleRequestData request{
      .nodeID = 1, .areaID = 2, .difficultyID = 3, .pets = {{.id = 14, .uid = 900}}};
  ServerObject message;
  request.toEsObject(message);

  const auto read = BattlefieldBattleRequestData::fromEsObject(message);

  EXPECT_EQ(read.nodeID, request.nodeID);
  EXPECT_EQ(read.areaID, request.areaID);
  EXPECT_EQ(read.difficultyID, request.difficultyID);
  EXPECT_EQ(read.pets.at(0).id, request.pets[0].id);
  EXPECT_EQ(read.pets.at(0).uid, request.pets[0].uid);
}

}  // namespace
