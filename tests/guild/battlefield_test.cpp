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

// The battlefield has lent the player a titan and an ordinary pet.
struct BattlefieldPets : PlayTest {
  static constexpr int TITAN = 901, ORDINARY_PET = 902;  // ids of these two pets

  BattlefieldPets() {
    game.server().data.put("BattlefieldUnitBook.xml",
                           "<x><units><unit id='19' exp='20000' type='titan'/></units></x>");
    game.login("veteran");

    const Json none = Json::array();
    const Json stones = Item(CURRENCY, SPIRIT_STONES, 3).toJson();  // aren't a pet
    const Json inventory = {pet(ItemRef::ITEM_TYPE_BATTLEFIELD_UNIT, 19, TITAN), stones,
                            pet(PET, 1, ORDINARY_PET)};
    const Json battlefield = {
        {BATTLEFIELD_AREA_DATA, none},    {BATTLEFIELD_NODE_DATA, none},
        {BATTLEFIELD_PERSONAL_POINTS, 0}, {BATTLEFIELD_GUILD_TOTAL_POINTS, 0},
        {EVENT_COOLDOWNS, none},          {CHARACTER_INVENTORY_ITEMS, inventory}};
    player().setBattlefieldData(BattlefieldData::fromEsObject(toServerObject(battlefield)));
  }

  // Returns a pet in the battlefield's inventory. Its other values are those of a newcomer's pet.
  Json pet(int type, int species, int id) {
    Json pet = game.account("newcomer").saved().at(CHARACTER_PETS).at(0);
    pet.update(
        {{ITEM_TYPE, type}, {ITEM_ID, species}, {ITEM_QTY, 1}, {PET_ID, species}, {PET_UID, id}});
    return pet;
  }
};

TEST_F(BattlefieldPets, AreListedBeforeOwnPets) {
  std::vector<int> expected = {TITAN, ORDINARY_PET};
  for (const Ref<PetData>& own : player().pets()) expected.push_back(own->uid());

  std::vector<int> listed;
  for (const Ref<PetData>& each : getAllPetsAndBattlefieldUnits(player()))
    listed.push_back(each->uid());

  EXPECT_EQ(listed, expected);
}

TEST_F(BattlefieldPets, HaveExperienceOfTheirUnit) {
  const PetList pets = getAllPetsAndBattlefieldUnits(player());

  EXPECT_EQ(pets[0]->exp(), 20000);
  EXPECT_GT(pets[0]->level(), 1);
  EXPECT_EQ(pets[1]->level(), 1) << "an ordinary pet isn't a unit of the battlefield";
}

TEST(BattlefieldBattleRequest, SurvivesRoundTrip) {
  ServerObject message;
  const BattlefieldBattleRequestData request{
      .nodeID = 1,
      .areaID = 2,
      .difficultyID = 3,
      .pets = {{.id = 14, .uid = 900}, {.id = 5, .uid = 901}}};
  request.toEsObject(message);

  const auto read = BattlefieldBattleRequestData::fromEsObject(message);

  using testing::ElementsAre, testing::FieldsAre;
  EXPECT_THAT(read, FieldsAre(1, 2, 3, ElementsAre(FieldsAre(14, 900), FieldsAre(5, 901))));
}

}  // namespace
