// Plays the campaign on the server.

#include "dalcs/CharacterDALC.h"
#include "dalcs/GameDALC.h"
#include "es/BattleAction.h"
#include "localserver/game/Battles.h"
#include "localserver/game/Books.h"
#include "localserver/game/Holdings.h"
#include "localserver/game/PetValues.h"
#include "model/book/Catalogues.h"
#include "model/character/Character.h"
#include "model/error/ErrorCode.h"
#include "model/item/CurrencyBook.h"
#include "model/pet/PetData.h"
#include "model/pet/PetTeam.h"
#include "model/skill/SkillBook.h"
#include "plugins/ServerPlugin.h"
#include "tests/server/SharedPlayground.h"

using namespace EsConstants;
using testing::Contains, testing::ElementsAre, testing::Gt, testing::IsEmpty;

namespace {

enum { STORY, HARD, HEROIC };

// A place on the campaign's map. By default, the first battle.
struct Node {
  int zone = 1, difficulty = STORY, node = 1;
};
constexpr Node FIRST_NODE{}, SECOND_NODE{.node = 2};
constexpr int NOT_OPEN = ErrorCode::INVALID_BATTLEFIELD_BATTLE;

using LocalBattles = WithServer;

TEST_F(LocalBattles, ContainNoUnknownKeywords) {
  EXPECT_THAT(combatRules(*server).unsupportedWords(), IsEmpty());
}

// Compares what battles earn with the price of the energy or tokens that they cost.
struct LocalPrices : WithSharedServer {
  static double amountIn(const pugi::xml_node& items, int currency) {
    double sum = 0;
    for (const pugi::xml_node& element : items.children("item")) {
      const Item item(element);
      const double chance = element.attribute("perc").as_double(100) / 100;
      if (item.type == CURRENCY && item.id == currency) sum += item.count * chance;
    }
    return sum;
  }
  static double priceOf(const pugi::xml_node& bundle) {
    return bundle.child("cost").attribute("qty").as_double();
  }

  // Gold buys Daily Bags, which may hold diamonds.
  double diamondsPerGold() const {
    constexpr double BONUS = 2;  // with the highest VIP level and a potion
    const pugi::xml_node bag = withId(server->data.root("BundleBook.xml"), 1);
    const double price = priceOf(bag) - amountIn(bag.child("items"), GOLD);
    return BONUS * amountIn(bag.child("items"), CREDITS) / price;
  }

  // Returns the value of a battle's loot in diamonds.
  double earnings(const pugi::xml_node& battle) const {
    double sum = 0;
    for (const std::string& link : XMLReader::texts(battle, "loot")) {
      const pugi::xml_node table =
          server->data.root("LootBook.xml").find_child_by_attribute("link", link.c_str());
      const pugi::xml_node loot = table.child("loot");
      sum += amountIn(loot, CREDITS) + amountIn(loot, GOLD) * diamondsPerGold();
    }
    return sum;
  }

  // Returns the diamonds that the best battle earns for each point that it costs. `cost` leads from
  // the battle to its cost. Skips battles with a health value, because players can't repeat them
  // without a reset.
  double bestEarnings(const char* zoneBook, const char* cost) const {
    double best = 0;
    for (const pugi::xpath_node& file : server->data.root(zoneBook).select_nodes("//zone/@xml")) {
      const pugi::xml_node zone = server->data.root(file.attribute().value());
      for (const pugi::xpath_node& battle : zone.select_nodes("//battle[not(@health)]")) {
        const double points = battle.node().select_node(cost).attribute().as_double();
        best = std::max(best, earnings(battle.node()) / points);
      }
    }
    return best;
  }

  void expectRefillsCostMore(int currency, double diamondsPerPoint) const {
    int refills = 0;
    for (const pugi::xml_node& bundle : server->data.root("BundleBook.xml").children("bundle")) {
      const double points = amountIn(bundle.child("items"), currency);
      const bool costsDiamonds =
          bundle.child("cost").attribute("name").value() == std::string("Diamonds");
      if (points == 0 || !costsDiamonds) continue;
      ++refills;
      EXPECT_GT(priceOf(bundle), diamondsPerPoint * points) << bundle.attribute("name").value();
    }
    EXPECT_GT(refills, 0);
  }
};

TEST_F(LocalPrices, RefillingEnergyCostsMoreThanCampaignEarns) {
  expectRefillsCostMore(CurrencyRef::CURRENCY_ENERGY,
                        bestEarnings("ZoneBook.xml", "ancestor::node/@energy"));
}

TEST_F(LocalPrices, RefillingTokensCostsMoreThanRaidsEarn) {
  expectRefillsCostMore(CurrencyRef::CURRENCY_TOKENS, bestEarnings("GuildZoneBook.xml", "@honor"));
}

struct Campaign : WithSharedServer {
  static constexpr int FIRST_PET = 1;
  static constexpr int NEW_SKILL = 4;

  void logIn(const std::string& name) {
    client = make<Client>(*server);
    loginReply = client->logIn(name + "@local.test");
    player = &account(name);
  }
  void set(std::string_view key, const Json& value) {
    player->state()[key] = value;
    server->accounts.save();
  }
  // Returns the player as the game sees them after the log-in.
  Ref<Character> characterInGame() {
    Catalogues::build(client->login);
    return Character::fromEsObject(loginReply);
  }
  void setTeam(const std::vector<int>& uids) {
    client->ask(CharacterDALC::SET_TEAM_PETS, {{TEAM_ID, 0}, {TEAM_PET_UIDS, uids}});
  }
  int amount(std::string_view key) { return player->state().at(key); }
  // Adds a skill to the definition of the newcomer's first pet, which has two others.
  void teachFirstPet(const std::string& skill) {
    const std::string element =
        "<skill id='" + std::to_string(NEW_SKILL) + "' link='" + skill + "'/>";
    replaceInData("PetBook.xml", "</skills>", element + "</skills>");
  }
  // Returns the player's progress in a zone.
  const Json& progress(int zone, int difficulty) {
    for (const Json& each : player->state().at(CHARACTER_ZONES))
      if (each.at(ZONE_ID) == zone && each.at(ZONE_DIFFICULTY) == difficulty) return each;
    throw std::out_of_range("the player hasn't been there");
  }

  // Starts a battle. Returns the error code, or 0.
  int enter(const Node& place) {
    const int error = client->errorFor(
        GameDALC::NODE_BATTLE,
        {{ZONE_ID, place.zone}, {ZONE_DIFFICULTY, place.difficulty}, {ZONE_NODE_ID, place.node}});
    if (error == 0) battleStart = client->messages.at(1);
    return error;
  }
  // Returns what happens in a new battle before the player's first move.
  std::vector<ServerObject> firstActions() {
    return client->messages.at(2).getObjects(MESSAGE_LIST);
  }

  // Makes a move, and returns the server's battle actions in reply.
  std::vector<ServerObject> send(int action, const Json& values = Json::object()) {
    client->unread.clear();
    client->move(action, toServerObject(values));
    std::erase_if(client->unread, [](const ServerObject& message) {
      return message.getInteger(DALC_ID) != ServerPlugin::BATTLE_PLUGIN;
    });
    return client->unread;
  }

  // Plays automatically, and returns the last action: the results, the offer to revive, or the end
  // of the battle.
  ServerObject playOut() {
    for (int turn = 0; turn < 1000; ++turn) {
      const std::vector<ServerObject> actions = send(BattleAction::AUTO_PLAY);
      if (actions.empty()) break;
      const ServerObject& last = actions.back();
      const int type = last.getInteger(ACTION_TYPE);
      const bool isOver = type == BattleAction::RESULTS || type == BattleAction::COMPLETE;
      if (isOver || last.has(BATTLE_REVIVE_ACTION)) return last;
    }
    return {};
  }

  // Wins a battle there, and returns the number of stars that the victory earns.
  int winAt(const Node& place) {
    EXPECT_EQ(enter(place), 0);
    return playOut().getInteger(ZONE_STARS);
  }

  Ref<Client> client;
  Player* player = nullptr;
  ServerObject loginReply, battleStart;  // the player's record, and both teams of a new battle
};

std::vector<int> typesOf(const std::vector<ServerObject>& actions) {
  std::vector<int> types;
  for (const ServerObject& action : actions) types.push_back(action.getInteger(ACTION_TYPE));
  return types;
}

// Returns the types of the items in a reply.
std::vector<int> typesOfItems(const ServerObject& reply) {
  std::vector<int> types;
  for (const ServerObject& item : reply.getObjects(ITEM_LIST))
    types.push_back(item.getInteger(ITEM_TYPE));
  return types;
}

// Returns the stats of a pet, as the game calculates them.
Stats statsInGame(const Character& character, int pet) {
  const Ref<PetData> shown = character.getPet(pet);
  Stats stats{};
  for (int stat = ATTACK; stat < STAT_COUNT; ++stat)
    stats[stat] = shown->getStatTotal(stat, character.petCollection());
  return stats;
}

TEST_F(Campaign, PetStatsMatchClient) {
  logIn("veteran");
  const Ref<Character> character = characterInGame();
  const Json& pets = player->state().at(CHARACTER_PETS);
  ASSERT_THAT(pets, Not(IsEmpty()));

  for (const Json& pet : pets)
    EXPECT_EQ(statsOf(*server, pet, player), statsInGame(*character, pet.at(PET_UID))) << pet;
}

// The server and the game each number the buffs and effects in the data file.
TEST_F(Campaign, IdsOfBuffsAndEffectsMatchClient) {
  Catalogues::build(make<Client>(*server)->login);
  const CombatRules rules = combatRules(*server);

  const int buffId = rules.skill("stun").actions[0].buffs[0].id;
  const int effectId = rules.skill("meteor").actions[0].effect;

  EXPECT_EQ(SkillBook::lookupBuff(buffId)->link(), "stunned");
  EXPECT_EQ(SkillBook::lookupFX(effectId)->link(), "meteor");
}

TEST_F(Campaign, PetsLearnSkillsAddedToCatalogue) {
  logIn("newcomer");

  teachFirstPet("hush");

  const Fighter pet = fightersOf(*server, *player, std::vector{FIRST_PET}).at(0);
  EXPECT_EQ(pet.skills.at(NEW_SKILL), "hush");
  EXPECT_THAT(pet.record.at(PET_SKILL_SLOTS), Contains(NEW_SKILL)) << "the player can't use it";
}

// The player's pet has a skill that defeats all enemies as soon as the battle starts.
struct DeadlyAura : Campaign {
  DeadlyAura() {
    logIn("newcomer");
    setTeam({FIRST_PET});
    teachFirstPet("aura");
    replaceInData("SkillBook.xml", "</skills>", R"(
        <skill link="aura"><action target="self"><buff type="passive"><trigger type="turnstart">
          <action type="healthchange" minAmount="-9999" maxAmount="-9999" target="enemyteam"/>
        </trigger></buff></action></skill></skills>)");
  }
  // Returns the health that the enemies have when the battle appears on the screen.
  std::vector<int> healthOfEnemies() {
    std::vector<int> health;
    const ServerObject enemies = battleStart.getObjects(BATTLE_PLAYERS)[1];
    for (const ServerObject& pet : enemies.getObjects(BATTLE_PETS))
      health.push_back(pet.getInteger(BATTLE_PET_CURRENT_HEALTH));
    return health;
  }
};

TEST_F(DeadlyAura, ActsOnlyAfterEnemiesHaveAppeared) {
  ASSERT_EQ(enter(FIRST_NODE), 0);

  EXPECT_THAT(healthOfEnemies(), ElementsAre(Gt(0), Gt(0)));
  EXPECT_TRUE(client->heard(ServerPlugin::BATTLE_PLUGIN, BattleAction::RESULTS)) << "already won";
}

TEST_F(Campaign, BattleStartsWithPlayersTurn) {
  logIn("newcomer");

  ASSERT_EQ(enter(FIRST_NODE), 0);

  EXPECT_THAT(typesOf(firstActions()),
              ElementsAre(BattleAction::START_BATTLE, BattleAction::CURRENT_PLAYER));
}

TEST_F(Campaign, BattleCostsEnergyUnlessStaffCallsItOff) {
  logIn("newcomer");
  constexpr int PRICE = 3;  // of the first node
  const int energy = amount(CHARACTER_ENERGY);

  ASSERT_EQ(enter(FIRST_NODE), 0);
  EXPECT_EQ(amount(CHARACTER_ENERGY), energy - PRICE);

  server->change([&] { callOffBattles(*server); });
  EXPECT_EQ(amount(CHARACTER_ENERGY), energy);
}

TEST_F(Campaign, VictoryPaysOnce) {
  constexpr int GOLD_REWARD = 80, EXPERIENCE_REWARD = 55;  // of the first node
  logIn("newcomer");
  const int goldBefore = amount(CHARACTER_GOLD), experienceBefore = amount(CHARACTER_EXP);
  ASSERT_EQ(enter(FIRST_NODE), 0);

  const ServerObject results = playOut();
  EXPECT_THAT(send(BattleAction::AUTO_PLAY), IsEmpty()) << "the battle is over";

  EXPECT_EQ(results.getInteger(BATTLE_GOLD), GOLD_REWARD);
  EXPECT_EQ(results.getInteger(BATTLE_EXP), EXPERIENCE_REWARD);
  EXPECT_EQ(amount(CHARACTER_GOLD), goldBefore + GOLD_REWARD);
  EXPECT_EQ(amount(CHARACTER_EXP), experienceBefore + EXPERIENCE_REWARD);
}

TEST_F(Campaign, VictoryUnlocksNextNode) {
  logIn("newcomer");
  ASSERT_EQ(enter(SECOND_NODE), NOT_OPEN);
  ASSERT_EQ(enter(FIRST_NODE), 0);

  ASSERT_EQ(playOut().getInteger(ZONE_STARS), 3);

  const Json& zone = progress(1, STORY);
  EXPECT_EQ(zone.at(ZONE_NODE_COMPLETES).at(FIRST_NODE.node), 1);
  EXPECT_EQ(zone.at(ZONE_STARS).at(FIRST_NODE.node), 3);
  EXPECT_EQ(enter(SECOND_NODE), 0);
}

// A victory earns three stars, or fewer if pets have fainted.
TEST_F(Campaign, WorseVictoryDoesNotTakeAwayStars) {
  constexpr Node NODE{.zone = 3, .difficulty = HARD};
  constexpr int WEAK_PET = 6, STRONG_PET = 20;
  logIn("veteran");
  ASSERT_EQ(winAt(NODE), 3);

  setTeam({WEAK_PET, STRONG_PET});
  ASSERT_EQ(winAt(NODE), 2);

  EXPECT_EQ(progress(NODE.zone, HARD).at(ZONE_STARS).at(NODE.node), 3);
}

// Each star of a victory draws an item. In this data file, only the gem exists.
TEST_F(Campaign, LootSkipsUnknownItems) {
  logIn("newcomer");
  server->data.put("LootBook.xml", R"(<x><table link="Zone1_STORY"><loot>
      <item type="hat" id="1"/>
      <item type="shoe" id="1"/>
      <item type="gem" id="1"/>
      <item type="sock" id="1"/>
      </loot></table></x>)");
  ASSERT_EQ(enter(FIRST_NODE), 0);

  const ServerObject results = playOut();

  ASSERT_EQ(results.getInteger(ZONE_STARS), 3);
  EXPECT_THAT(typesOfItems(results), ElementsAre(GEM, GEM, GEM));
}

TEST_F(Campaign, RejectedBattleCostsNoEnergy) {
  logIn("newcomer");
  set(CHARACTER_ENERGY, 2);  // a battle costs 3

  EXPECT_EQ(enter({.zone = 2}), NOT_OPEN);
  EXPECT_EQ(enter({.difficulty = HARD}), NOT_OPEN);
  EXPECT_EQ(enter({.node = 99}), NOT_OPEN);
  EXPECT_EQ(enter({.zone = 9}), ErrorCode::BAD_CLIENT_DATA);
  EXPECT_EQ(enter(FIRST_NODE), ErrorCode::NOT_ENOUGH_ENERGY);
  setTeam({});
  EXPECT_EQ(enter(FIRST_NODE), ErrorCode::NOT_ENOUGH_TEAM_PETS);

  EXPECT_EQ(amount(CHARACTER_ENERGY), 2);
  EXPECT_FALSE(player->session->room) << "there is no battle";
}

// The player's team has one martial pet and two mundane ones, all with one star and at level 1.
struct RestrictedBattle : Campaign {
  RestrictedBattle() { logIn("newcomer"); }

  // True if the team may enter a battle with this rule.
  bool admits(const std::string& rule) {
    // The required nodes don't exist, so they don't matter.
    server->data.put("Zone1.xml", R"(
        <data><zone><difficulty type="story"><nodes><node id="1" requiredNodes="8, 9">
        <battles><battle>
          <restrictions><restriction )" +
                                      rule + R"(/></restrictions>
          <pets><pet id="1" skillSlots="1"/></pets>
        </battle></battles></node></nodes></difficulty></zone></data>)");
    const int error = enter(FIRST_NODE);
    EXPECT_THAT(error, testing::AnyOf(0, ErrorCode::BATTLE_RESTRICTIONS));
    return error == 0;
  }
};

TEST_F(RestrictedBattle, RejectsUnsuitableTeam) {
  EXPECT_FALSE(admits("type='petcount' maxAmount='2'")) << "three pets";
  EXPECT_FALSE(admits("type='pettypelimit' maxAmount='0' value='martial'")) << "a martial pet";
  EXPECT_FALSE(admits("type='pettypeforce' value='martial'")) << "not only martial pets";
  EXPECT_FALSE(admits("type='petlevel' minAmount='2'")) << "pets at level 1";
  EXPECT_FALSE(admits("type='petrarity' maxAmount='2' value='1star'")) << "three pets with a star";
}

TEST_F(RestrictedBattle, AdmitsSuitableTeam) {
  EXPECT_TRUE(admits("type='petcount' maxAmount='3'"));
  EXPECT_TRUE(admits("type='pettypelimit' maxAmount='1' value='martial'"));
  EXPECT_TRUE(admits("type='petlevel' minAmount='2' value='dark'")) << "only for dark pets";
  EXPECT_TRUE(admits("type='petrarity' maxAmount='0' value='5star'"));
  EXPECT_TRUE(admits("type='petduplicates' maxAmount='1'")) << "three different pets";
}

TEST_F(RestrictedBattle, IgnoresRuleForUnknownTypeOfPet) {
  EXPECT_TRUE(admits("type='pettypeforce' value='marshal'"));  // instead of "martial"
}

struct FirstTurn : Campaign {
  static constexpr int ACTIVE_PET = 36, NEXT_PET = 37;  // ids in the catalogue
  enum Side { OWN_TEAM, ENEMIES };

  FirstTurn() {
    logIn("veteran");
    EXPECT_EQ(enter({.zone = 3, .difficulty = HARD}), 0);
  }
  // Describes the first skill of a pet, aimed at the first pet of a side.
  static Json firstSkill(int pet, Side target) {
    return {{PET_NAME, pet},
            {BATTLE_SKILL_ID, 1},
            {BATTLE_TARGET_PLAYER_INDEX, target},
            {BATTLE_TARGET_PET_INDEX, 0}};
  }
  // Makes a move. Returns true if the server only answers that it is still the first pet's turn.
  bool isRejected(int action, const Json& values = Json::object()) {
    const std::vector<ServerObject> answer = send(action, values);
    return typesOf(answer) == std::vector<int>{BattleAction::CURRENT_PLAYER} &&
           answer[0].getInteger(BATTLE_CURRENT_PET_INDEX) == 0;
  }
};

TEST_F(FirstTurn, GoesOnAfterInvalidMoves) {
  EXPECT_TRUE(isRejected(BattleAction::SKILL, firstSkill(NEXT_PET, ENEMIES))) << "not its turn";
  EXPECT_TRUE(isRejected(BattleAction::SKILL, firstSkill(ACTIVE_PET, OWN_TEAM))) << "hits a friend";
  EXPECT_TRUE(isRejected(BattleAction::SKILL)) << "no skill";
  EXPECT_TRUE(isRejected(BattleAction::REVIVE)) << "nobody has fainted";
  EXPECT_TRUE(isRejected(BattleAction::SEND_CURRENT_PET, {{BATTLE_CURRENT_PET_INDEX, 1}}))
      << "only allowed in the tutorial";

  const std::vector<ServerObject> answer =
      send(BattleAction::SKILL, firstSkill(ACTIVE_PET, ENEMIES));
  EXPECT_EQ(typesOf(answer).at(0), BattleAction::SKILL);
}

TEST_F(FirstTurn, IsRepeatedForGameThatMissedIt) {
  EXPECT_TRUE(isRejected(BattleAction::SKILL_TIMEOUT));
}

TEST_F(FirstTurn, ConcedingEndsBattleWithoutProgress) {
  const Json before = player->state().at(CHARACTER_ZONES);

  EXPECT_THAT(typesOf(send(BattleAction::CONCEDE)),
              ElementsAre(BattleAction::CONCEDE, BattleAction::COMPLETE));

  EXPECT_EQ(player->state().at(CHARACTER_ZONES), before);
}

struct Revival : Campaign {
  static constexpr int PRICE = 20;

  // Plays a battle that a single weak pet loses. The player is then offered a revival.
  void loseWithDiamonds(int diamonds) {
    logIn("veteran");
    setTeam({6});
    set(CHARACTER_CREDITS, diamonds);
    ASSERT_EQ(enter({.zone = 3, .difficulty = HARD}), 0);
    ASSERT_EQ(playOut().getInteger(ACTION_TYPE), BattleAction::REVIVE);
  }
  void loseAndRevive() {
    loseWithDiamonds(PRICE);
    send(BattleAction::REVIVE);
    ASSERT_EQ(amount(CHARACTER_CREDITS), 0);
  }
  // The game sends this when it waits for the next turn. So it must have received the revival.
  void confirmRevival() { send(BattleAction::SKILL_TIMEOUT); }
};

TEST_F(Revival, CostsDiamonds) {
  loseWithDiamonds(PRICE + 5);

  const std::vector<ServerObject> answer = send(BattleAction::REVIVE);

  EXPECT_THAT(typesOf(answer), ElementsAre(BattleAction::REVIVE, BattleAction::HEALTH_CHANGE,
                                           BattleAction::CURRENT_PLAYER));
  EXPECT_EQ(answer.at(0).getInteger(CHARACTER_CREDITS), 5);
}

TEST_F(Revival, IsOfferedOnlyOnce) {
  loseWithDiamonds(2 * PRICE);
  EXPECT_THAT(send(BattleAction::AUTO_PLAY), IsEmpty()) << "the player has to choose first";
  send(BattleAction::REVIVE);

  const ServerObject end = playOut();

  EXPECT_EQ(end.getInteger(ACTION_TYPE), BattleAction::COMPLETE);
  EXPECT_EQ(end.getInteger(BATTLE_PLAYER_INDEX), 1) << "the enemies have won";
}

TEST_F(Revival, IsRejectedWithoutEnoughDiamonds) {
  loseWithDiamonds(PRICE - 1);

  EXPECT_EQ(errorOf(send(BattleAction::REVIVE).at(0)), ErrorCode::INSUFFICIENT_FUNDS);

  EXPECT_EQ(amount(CHARACTER_CREDITS), PRICE - 1);
}

// The connection drops before the client has reacted, so the player may never see the revived pets.
TEST_F(Revival, IsRefundedIfClientMayNotKnowOfIt) {
  loseAndRevive();

  tellServer("drop");

  EXPECT_EQ(amount(CHARACTER_CREDITS), PRICE);
}

TEST_F(Revival, IsNotRefundedIfPlayerLeavesBattleLater) {
  loseAndRevive();
  confirmRevival();

  tellServer("drop");

  EXPECT_EQ(amount(CHARACTER_CREDITS), 0);
}

TEST_F(Revival, IsRefundedIfStaffCallsOffBattle) {
  loseAndRevive();
  confirmRevival();

  server->change([&] { callOffBattles(*server); });

  EXPECT_EQ(amount(CHARACTER_CREDITS), PRICE);
}

TEST_F(Campaign, LastNodeCompletesZone) {
  logIn("veteran");
  const int before = progress(1, STORY).at(ZONE_COMPLETES);
  ASSERT_EQ(enter({.node = 10}), 0);

  playOut();

  EXPECT_EQ(progress(1, STORY).at(ZONE_COMPLETES), before + 1);
}

// The veteran has won all nodes of this zone, so they are closed until it is reset. That is
// possible every half hour.
struct HeroicZone : Campaign {
  static constexpr Node FIRST_HEROIC_NODE{.difficulty = HEROIC};
  static constexpr int HALF_AN_HOUR = 30 * 60;  // in seconds

  HeroicZone() {
    replaceInData("Zone1.xml", "resetTimer=\"8\"", "resetTimer=\"0.5\"");  // in hours
    logIn("veteran");
  }
  // Returns the error code, or 0.
  int reset(int difficulty = HEROIC) {
    return client->errorFor(CharacterDALC::RESET_ZONE,
                            {{ZONE_ID, 1}, {ZONE_DIFFICULTY, difficulty}});
  }
  void winFirstNode() {
    ASSERT_EQ(enter(FIRST_HEROIC_NODE), 0);
    ASSERT_EQ(playOut().getInteger(ACTION_TYPE), BattleAction::RESULTS);
  }
};

TEST_F(HeroicZone, NodesCanBeWonOncePerReset) {
  EXPECT_EQ(enter(FIRST_HEROIC_NODE), NOT_OPEN) << "already won";
  ASSERT_EQ(reset(), 0);

  EXPECT_EQ(enter(FIRST_HEROIC_NODE), 0);
  playOut();

  EXPECT_EQ(enter(FIRST_HEROIC_NODE), NOT_OPEN);
}

TEST_F(HeroicZone, ResetClosesLaterNodes) {
  ASSERT_EQ(reset(), 0);

  EXPECT_EQ(enter({.difficulty = HEROIC, .node = 2}), NOT_OPEN);
}

TEST_F(HeroicZone, CanBeResetAgainAfterHalfAnHour) {
  ASSERT_EQ(reset(), 0);
  winFirstNode();
  EXPECT_EQ(reset(), ErrorCode::SERVICE_COOLDOWN);

  tellServer("clock +" + std::to_string(HALF_AN_HOUR + 1));

  EXPECT_EQ(reset(), 0);
}

TEST_F(HeroicZone, ResetKeepsStars) {
  const Json stars = progress(1, HEROIC).at(ZONE_STARS);
  ASSERT_THAT(stars, Contains(1));

  ASSERT_EQ(reset(), 0);

  EXPECT_EQ(progress(1, HEROIC).at(ZONE_STARS), stars);
}

TEST_F(HeroicZone, StoresTimeOfNextReset) {
  ASSERT_EQ(reset(), 0);

  EXPECT_NEAR(progress(1, HEROIC).at(ZONE_RESET_STAMP), Loop::wallClock() + HALF_AN_HOUR * 1000, 1);
}

TEST_F(HeroicZone, StoryZoneCannotBeReset) { EXPECT_EQ(reset(STORY), ErrorCode::SERVICE_COOLDOWN); }

// The machine's clock was years fast at the last reset. So the next one would be possible in 2040.
TEST_F(HeroicZone, CanBeResetAfterFastClockWasCorrected) {
  tellServer("clock 2040-01-01 12:00:00");
  ASSERT_EQ(reset(), 0);
  winFirstNode();

  tellServer("clock 2027-01-01 12:00:00");
  logIn("veteran");

  EXPECT_EQ(reset(), 0);
}

// Simulates the battles of the campaign for the veteran.
struct StrongestTeam : Campaign {
  StrongestTeam() { logIn("veteran"); }

  std::vector<pugi::xml_node> allBattles() {
    std::vector<pugi::xml_node> battles;
    for (const pugi::xml_node& zone : server->data.root("ZoneBook.xml").child("zones")) {
      const pugi::xml_node file = server->data.root(zone.attribute("xml").value());
      for (const pugi::xpath_node& battle : file.select_nodes("//battle"))
        battles.push_back(battle.node());
    }
    return battles;
  }
  bool wins(const pugi::xml_node& battle) {
    Combat combat(rules, team, enemiesOf(*server, battle), /*seed=*/1);
    combat.begin();
    while (!combat.winner()) combat.autoMove();  // battles have a maximum number of turns
    constexpr int VETERANS_SIDE = 0;
    return combat.winner() == VETERANS_SIDE;
  }

  const Waves team{fightersOf(*server, account("veteran"), PetTeam::TYPE_ATTACK)};
  const CombatRules rules = combatRules(*server);
};

TEST_F(StrongestTeam, WinsEveryBattle) {
  const std::vector<pugi::xml_node> battles = allBattles();

  ASSERT_THAT(battles, Not(IsEmpty()));
  for (const pugi::xml_node& battle : battles) EXPECT_TRUE(wins(battle)) << battle.path();
}

// Quests for defeating pets. Each counts only certain pets.
struct DefeatQuests : Campaign {
  enum Quest { ANY_PET = 1, PET_3, FIRST_NODE_ONLY, OTHER_ZONE, OTHER_DIFFICULTY };

  DefeatQuests() {
    server->data.put("JobBook.xml",
                     "<x><jobs>" + quest(ANY_PET, "") + quest(PET_3, "petID='3'") +
                         quest(FIRST_NODE_ONLY, "zoneID='1' nodeID='1' difficulty='0'") +
                         quest(OTHER_ZONE, "zoneID='2'") +
                         quest(OTHER_DIFFICULTY, "difficulty='1'") + "</jobs></x>");
  }
  static std::string quest(Quest id, const std::string& condition) {
    return "<job id='" + std::to_string(id) + "' objective='defeat' target='pet' count='9' " +
           condition + "/>";
  }
  int progressOf(Quest quest) {
    return findEntry(player->state().at(CHARACTER_JOBS_ACTIVE), JOB_ID, quest)->at(JOB_PROGRESS);
  }
};

// There are two enemies, and one of them is pet 3.
TEST_F(DefeatQuests, CountPetsByKindAndPlace) {
  logIn("newcomer");
  ASSERT_EQ(enter(FIRST_NODE), 0);

  playOut();
  logIn("newcomer");  // quests progress only after the player has left the battle

  EXPECT_EQ(progressOf(ANY_PET), 2);
  EXPECT_EQ(progressOf(PET_3), 1);
  EXPECT_EQ(progressOf(FIRST_NODE_ONLY), 2);
  EXPECT_EQ(progressOf(OTHER_ZONE), 0);
  EXPECT_EQ(progressOf(OTHER_DIFFICULTY), 0);
}

TEST_F(Campaign, LostConnectionEndsBattle) {
  logIn("veteran");
  ASSERT_EQ(enter(FIRST_NODE), 0);
  const Weak<GameRoom> room = player->session->room;

  tellServer("drop");

  EXPECT_FALSE(room);
}

}  // namespace
